/*
 * Judges deviations and directions against a tolerance for a pair of surfaces, remembering whether
 * the agreement was exact, and stores the resulting parameter map with the orientation.
 */
#include "intersection/surfaceSurface/SurfaceComparison.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "SurfaceUtil";

// A mirror reverses the flag of the surface that it moves.
SurfaceComparison::SurfaceComparison(Surface const& surf1, Surface const& surf2, Trf const* trf,
                                     TessEpsCntrl const* tols, bool* foundMap, TrfUV* map, bool* orientationsAgree)
    : m_trf(trf),
      m_tols(tols),
      m_tol(tols ? tols->getVertexEps() : DOUBLE_EPS),
      m_flagsDiffer((surf1.getOrientFlag() != surf2.getOrientFlag()) != (trf && trf->determinant() < 0)),
      m_foundMap(foundMap),
      m_map(map),
      m_orientationsAgree(orientationsAgree) {}

bool SurfaceComparison::accepts(double deviation) {
  // The negation also turns away a deviation that is not a number. A rejected deviation leaves the
  // exactness untouched.
  if (!(deviation <= m_tol)) return false;
  noteExactness(deviation <= DOUBLE_EPS);
  return true;
}

int SurfaceComparison::compareDirections(double const* dir1, double const* dir2) {
  bool isExact = true;
  int const sense = vecsAreParallel(dir1, dir2, &isExact);
  noteExactness(isExact);
  return sense;
}

void SurfaceComparison::storeMap(TrfUV const& map, char const* kinds) {
  if (m_map) *m_map = map;
  if (!m_orientationsAgree) return;
  double const determinant = map.determinant();
  // The map is already stored and only a warning follows; such a determinant then counts as not
  // positive. Otherwise a positive one means equal orientation, unless the flags differ.
  if (std::abs(determinant) <= DOUBLE_EPS)
    A_WARN(5, "Singular parameter transformation for %s! pOrientationsAgree may be incorrect.", kinds);
  *m_orientationsAgree = (determinant > DOUBLE_EPS) != m_flagsDiffer;
}
