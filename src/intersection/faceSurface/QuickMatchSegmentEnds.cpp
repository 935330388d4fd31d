#include "intersection/faceSurface/QuickMatchSegmentEnds.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/containers/Sort.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "FaceInt";

namespace {

// The surface in whose parameters the intersection runs along parallel straight lines; null: there is none.
Surface const* getQuickMatchSurface(Surface const& faceSurface, Surface const& surface, bool* circle) {
  *circle = false;
  SurfaceType const faceType = faceSurface.surfaceType(), type = surface.surfaceType();
  if (faceType == SURF_TYPE_PLANE && type == SURF_TYPE_PLANE) return &faceSurface;
  bool const isPlaneFirst = faceType == SURF_TYPE_PLANE && type == SURF_TYPE_CYLSURF;
  if (!isPlaneFirst && !(faceType == SURF_TYPE_CYLSURF && type == SURF_TYPE_PLANE)) return nullptr;

  auto const* const plane = surfaceCast<Plane>(isPlaneFirst ? &faceSurface : &surface);
  auto const* const cylinder = surfaceCast<CylSurf>(isPlaneFirst ? &surface : &faceSurface);
  if (!plane || !cylinder) return A_FAIL(nullptr, 5, "Inconsistency between surfaceType and downcast.");
  XYZ const norm = plane->getNorm(), axis = cylinder->getAxis();
  if (std::abs(vecDot(axis, norm)) <= DOUBLE_EPS) return plane;
  if (!vecsAreParallel(axis, norm)) return nullptr;
  *circle = true;
  return cylinder;
}

struct QuickMatchKey {
  int idx;        // in the list of directions
  double along;   // the place on its line
  double across;  // the place of the line
  bool isEnd;
  bool runsAhead;  // the oriented curve runs towards larger values of `along`
};

// Line by line, and on each as the curve runs. Where one piece ends and the next one starts, the end comes first.
bool compareQuickMatchKeys(QuickMatchKey const& a, QuickMatchKey const& b, double tol) {
  if (std::abs(a.across - b.across) > tol) return a.across < b.across;
  if (std::abs(b.along - a.along) > DOUBLE_EPS) return (b.along > a.along) == a.runsAhead;
  return a.isEnd && !b.isEnd;
}

Err makeKeys(Arr<EdgePntVec> const& dirs, Arr<int> const& entryKinds, int side, bool isOneLine,
             Arr<QuickMatchKey>* keys) {
  UV along;
  (void)vecUnit2d(dirs[0].m_dir[side], along);
  UV const across(-along.v, along.u);
  for (int i = 0; i < dirs.size(); ++i) {
    if (entryKinds[i] == 0) return ERR_NOT_APPLICABLE;
    double const sense = vecDot2d(along, dirs[i].m_dir[side]);
    if (std::abs(sense) <= DOUBLE_EPS)
      return A_FAIL(ERR_FAILURE, 5, "Expected intersection direction to be parallel to sorting direction.");
    double const* const uv = dirs[i].m_pnt[side];
    bool const isEnd = entryKinds[i] == -1;
    double const line = isOneLine ? 0 : vecDot2d(uv, across);  // corners may lie beside it
    // A direction leads into the face: at the end of a piece that is against the curve.
    keys->append({i, vecDot2d(uv, along), line, isEnd, isEnd != (sense > 0)});
  }
  return ERR_SUCCESS;
}

}

Err quickMatchSegmentEnds(Surface const& faceSurface, Surface const& surface, Arr<EdgePntVec> const& dirs,
                          Arr<int> const& entryKinds, TessEpsCntrl const& tols, bool noDirection,
                          Arr<XSegEnds>* pairs) {
  pairs->clear();
  bool circle;
  Surface const* const sortSurface = getQuickMatchSurface(faceSurface, surface, &circle);
  if (!sortSurface || (circle && noDirection)) return ERR_NOT_APPLICABLE;
  bool const arePlanes = faceSurface.surfaceType() == SURF_TYPE_PLANE && surface.surfaceType() == SURF_TYPE_PLANE;
  Arr<QuickMatchKey> keys;
  if (Err const err = makeKeys(dirs, entryKinds, sortSurface == &faceSurface ? 0 : 1, arePlanes, &keys)) return err;
  double const tol = tols.getVertexEps();
  stableInsertionSort(keys.begin(), keys.end(), [tol](QuickMatchKey const& a, QuickMatchKey const& b) {
    return compareQuickMatchKeys(a, b, tol);
  });

  int const n = keys.size();
  if (n % 2 != 0) return ERR_NOT_APPLICABLE;
  int first = 0;
  if (circle)
    while (first < n && keys[first].isEnd) ++first;
  if (first == n) return ERR_NOT_APPLICABLE;
  for (int i = 0; i < n; i += 2) {
    QuickMatchKey const &start = keys[(first + i) % n], &end = keys[(first + i + 1) % n];
    // A circle that touches the boundary once would become a piece without length.
    if (start.isEnd || !end.isEnd || (circle && std::abs(start.along - end.along) <= DOUBLE_EPS)) {
      pairs->clear();
      return ERR_NOT_APPLICABLE;
    }
    pairs->append({start.idx, end.idx});
  }
  return ERR_SUCCESS;
}
