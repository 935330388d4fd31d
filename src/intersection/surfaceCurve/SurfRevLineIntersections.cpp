// Lines with surfaces whose profile isn't straight.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "intersection/surfaceCurve/SurfaceCurveContacts.h"
#include "intersection/surfaceCurve/SurfaceCurveHits.h"
#include "intersection/surfaceCurve/SurfaceCurveWorkers.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/revolved/SurfRev.h"

namespace {

// The stretch on which a line can meet the surface: that in a ball around it. ERR_OUTSIDE: there is none.
Err findReach(SurfRev const& surf, GLine const& line, double* range) {
  GCurve const& profile = *surf.getProfile();
  double period = 0, lo[3], hi[3];
  profile.getEndParams(range);
  if (profile.isParamCyclic(&period)) range[1] = range[0] + period;
  if (profile.computeSegmentBBox(range[0], range[1], lo, hi)) return ERR_FAILURE;
  double const radius = std::hypot(std::max(std::abs(lo[0]), std::abs(hi[0])), (hi[2] - lo[2]) / 2);
  XYZ const centre = surf.getCenter() + surf.getAxis() * ((lo[2] + hi[2]) / 2);

  constexpr double MARGIN = 1;  // so that no end of the stretch comes near the surface
  double const nearest = vecDot(centre - XYZ(line.getOrigin()), line.getVec()), dist = line.pntLineDist(centre);
  if (dist > radius + MARGIN) return ERR_OUTSIDE;
  double const half = std::sqrt((radius + MARGIN) * (radius + MARGIN) - dist * dist) + MARGIN;
  range[0] = nearest - half;
  range[1] = nearest + half;
  return ERR_SUCCESS;
}

}

CompareSetResult intSurfRevWithLine(SurfRev const* surf, GLine const* line, bool bounded, bool normalized,
                                    Arr<double[2]>* uvs, Arr<double>* params, Arr<double[3]>* pnts) {
  if (!surf || !surf->getProfile() || !line) return CSR_FAILURE;
  SurfaceCurveHits hits(*surf, *line, bounded, normalized, uvs, params, pnts);
  double range[2], bounds[2];
  if (Err const err = findReach(*surf, *line, range)) return err == ERR_OUTSIDE ? CSR_DISJOINT : CSR_FAILURE;
  if (bounded && line->isBound()) {
    line->getEndParams(bounds);
    range[0] = std::max(range[0], bounds[0]);
    range[1] = std::min(range[1], bounds[1]);
    if (range[0] > range[1]) return CSR_DISJOINT;
  }
  Arr<SurfaceCurveContact> contacts;
  CompareSetResult const result = findSurfaceCurveContacts(*surf, *line, range, &contacts);
  for (SurfaceCurveContact const& contact : contacts) hits.add(contact.param, contact.pnt, contact.uv);
  // A profile may be straight for a while, and the line a ruling there.
  return result == CSR_OVERLAP ? CSR_WHOLE_A : result;
}
