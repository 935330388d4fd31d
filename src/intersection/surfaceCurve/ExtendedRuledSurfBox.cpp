// The box of a ruled surface as far as its profiles go on by nature.
#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceCurve/SurfaceCurveWorkers.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

// Where a profile starts and ends by nature, as the surface counts along it.
bool findNaturalRange(GCurve const& profile, double range[2]) {
  if (!profile.getNaturalRange(range)) return false;
  for (int end = 0; end < 2; ++end) range[end] = profile.isBound() ? profile.normalizeParam(range[end]) : end;
  return true;
}

Err addSide(RuledSurf const& surf, double start, double end, double v, Outline* box) {
  Owner<GCurve> side;
  if (surf.createIsoparametricCurve(0, start, end, v, &side) || !side) return ERR_NOT_APPLICABLE;
  if (!side->isBound()) return A_FAIL(ERR_FAILURE, 5, "Unbounded isoparametric curve.");
  Outline ofSide;
  if (side->computeSegmentBBox(side->getEndParam(0), side->getEndParam(1), ofSide.m_min, ofSide.m_max))
    return A_FAIL(ERR_FAILURE, 5, "Cannot compute bounding box of curve segment.");
  box->add(ofSide);
  return ERR_SUCCESS;
}

}

Err computeBBoxOfExtendedRuledSurf(RuledSurf const* surf, Outline* box) {
  if (box) box->makeEmpty();
  if (!surf || !box) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for computeBBoxOfExtendedRuledSurf.");
  double corners[2][2], ranges[2][2];
  if (surf->getEnvelopeCorners(corners)) return ERR_NOT_APPLICABLE;
  for (int i = 0; i < 2; ++i) {
    GCurve const* const profile = surf->getProfileCurve(i);
    if (!profile || !findNaturalRange(*profile, ranges[i])) return ERR_NOT_APPLICABLE;
  }
  double const start = std::min(std::max(ranges[0][0], ranges[1][0]), corners[0][0]);
  double const end = std::max(std::min(ranges[0][1], ranges[1][1]), corners[1][0]);
  for (double const v : {corners[0][1], corners[1][1]})
    if (Err const err = addSide(*surf, start, end, v, box)) return err;
  return ERR_SUCCESS;
}
