#include "intersection/surfaceSurface/IntersectSurfacesBetweenPoints.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceQueries.h"
#include "intersection/surfaceSurface/IntersectSurfacesNumeric.h"
#include "intersection/surfaceSurface/IntersectSurfacesThroughPoint.h"
#include "intersection/surfaceSurface/IntersectionPiece.h"
#include "intersection/surfaceSurface/SurfaceIntersectionDirections.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

int getSimplerSide(Surface const& s1, Surface const& s2) {
  int side = 0;
  return chooseSimplerSurface(&s1, &s2, &side) ? 0 : side;
}

// The whole curve of both surfaces, cut to the piece and running from its start to its end.
Err findExactCurve(Surface const& s1, Surface const& s2, IntersectionPiece const& piece, TessEpsCntrl const& tol,
                   Owner<GCurve>* curve) {
  int const side = getSimplerSide(s1, s2);
  Surface const& simpler = side == 0 ? s1 : s2;
  XYZ ends[2];
  simpler.evaluate(piece.start.m_pnt[side], ends[0]);
  simpler.evaluate(piece.end[side], ends[1]);
  Owner<GCurve> found;
  double t0 = 0, t1 = 0, period = 0;
  if (intersectSurfacesThroughPoint(&s1, &s2, ends[0], tol, true, &found, &t0, &ends[1]) ||
      found->projectPoint(ends[1], nullptr, &t1))
    return ERR_FAILURE;
  double dir[3], tangent[3];
  if (simpler.evaluateVec(piece.start.m_pnt[side], piece.start.m_dir[side], dir)) return ERR_FAILURE;
  if (vecIsNull(dir)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Zero input direction vector.");
  found->evaluate(false, t0, nullptr, tangent);
  if (vecDot(dir, tangent) < 0) {
    TrfParam oldToNew;
    found->flip(&oldToNew);
    t0 = oldToNew.transformPoint(t0);
    t1 = oldToNew.transformPoint(t1);
  }
  if (t1 < t0) {
    if (!found->isParamCyclic(&period)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Expected a periodic curve.");
    t1 += period;
    if (t1 < t0) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inverted curve parameters.");
  }
  found->boundCurve(t0, t1);
  *curve = std::move(found);
  return ERR_SUCCESS;
}

// On a round surface an end ahead may have the parameters of a place behind the start.
IntersectionPiece putEndAhead(Surface const& s1, Surface const& s2, IntersectionPiece piece) {
  EdgePnt const change = piece.getChange();
  for (int side : {0, 1})
    for (int i : {0, 1}) {
      double const sense = piece.start.m_dir[side][i];
      double period = 0;
      if (change[side][i] * sense < -DOUBLE_EPS && (side == 0 ? s1 : s2).isParamCyclic(i, &period))
        piece.end[side][i] += std::copysign(period, sense);
    }
  return piece;
}

Err tracePoints(Surface const& s1, Surface const& s2, IntersectionPiece const& piece, TessEpsCntrl const& tol,
                Arr<EdgePnt>* pnts, bool* isArc) {
  Err err = traceClosedForm(s1, s2, piece, tol, pnts, isArc);
  if (err != ERR_NOT_APPLICABLE) return err;
  if (!piece.hasDir) return A_FAIL(ERR_FAILURE, 5, "Start direction is needed for surface intersection.");
  if (!traceTangentIsoline(s1, s2, piece, tol, /*atAnyAngle=*/false, pnts, isArc)) return ERR_SUCCESS;
  err = intersectSurfacesNumeric(s1, s2, piece.start, piece.end, tol, pnts, isArc);
  // Surfaces that nearly touch all along give the march no direction.
  if (err && !traceTangentIsoline(s1, s2, putEndAhead(s1, s2, piece), tol, /*atAnyAngle=*/true, pnts, isArc))
    return ERR_SUCCESS;
  return err;
}

// The direction at an end of a row of points, by a spline through the three points there.
Err estimateEndDir(Arr<double[3]> const& pnts, int end, double* dir) {
  Arr<double[3]> three;
  for (int i = 0; i < 3; ++i) three.append(pnts[end == 0 ? i : pnts.size() - 3 + i]);
  GHermiteSpline spline;
  if (spline.assign(three)) return ERR_FAILURE;
  spline.evaluate(true, end, nullptr, dir);
  return ERR_SUCCESS;
}

// Of the directions that the surfaces allow at an end of the trace, the one nearest to what the points suggest. False: the
// spline's end has to stay free.
bool findEndTangent(Surface const& s1, Surface const& s2, Arr<EdgePnt> const& trace, Arr<double[3]> const& pnts,
                    int end, double* tangent) {
  if (pnts.size() < 3) return false;
  EdgePnt const& pnt = end == 0 ? trace.front() : trace.back();
  Arr<double[3]> dirs;
  double approx[3];
  if (findSurfIntDirs(&s1, pnt[0], &s2, pnt[1], nullptr, &dirs)) {
    A_WARN(5,
           "findSurfIntDirs failed in intersectSurfacesBetweenPoints; proceeding without start/end tangent direction.");
    return false;
  }
  if (estimateEndDir(pnts, end, approx)) {
    A_WARN(5,
           "GHermiteSpline::splineForApproxTan failed in intersectSurfacesBetweenPoints; proceeding without start/end "
           "tangent direction.");
    return false;
  }
  // An apex gives each direction in one sense only.
  bool const isSingular = s1.isSingularPoint(pnt[0]) || s2.isSingularPoint(pnt[1]);
  double best = -UNSET_DOUBLE;
  for (auto const& dir : dirs) {
    double const agreement = vecDot(approx, dir), sense = isSingular && agreement < 0 ? -1 : 1;
    if (sense * agreement <= best) continue;
    best = sense * agreement;
    vecScale(dir, sense, tangent);
  }
  return !dirs.empty();
}

Err fitSpline(Surface const& s1, Surface const& s2, Arr<EdgePnt> const& trace, Owner<GCurve>* curve) {
  if (trace.size() < 2) return A_FAIL(ERR_FAILURE, 5, "Too few intersection points.");
  int const side = getSimplerSide(s1, s2);
  Arr<double[3]> pnts(trace.size());
  for (int i = 0; i < trace.size(); ++i) (side == 0 ? s1 : s2).evaluate(trace[i][side], pnts[i]);
  double tangents[2][3];
  bool const isFixed[2] = {findEndTangent(s1, s2, trace, pnts, 0, tangents[0]),
                           findEndTangent(s1, s2, trace, pnts, 1, tangents[1])};
  Owner<GHermiteSpline> spline(
      new GHermiteSpline(pnts, isFixed[0] ? tangents[0] : nullptr, isFixed[1] ? tangents[1] : nullptr, false));
  if (!spline->isConstructed()) return A_FAIL(ERR_FAILURE, 5, "Cannot create a Hermite spline.");
  *curve = std::move(spline);
  return ERR_SUCCESS;
}

}

Err intersectSurfacesBetweenPoints(Surface const* s1, Surface const* s2, EdgePnt const& start,
                                   double const (*startDir)[2], EdgePnt const& end, TessEpsCntrl const& tol,
                                   Arr<EdgePnt>* pnts, bool* isArc, Owner<GCurve>* curve) {
  if (pnts) pnts->clear();
  if (isArc) *isArc = false;
  if (curve) curve->reset();
  if (!s1 || !s2 || (!pnts && (!curve || isArc)))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for intersectSurfacesBetweenPoints.");

  IntersectionPiece piece(start, startDir, end);
  Arr<EdgePnt> trace;
  bool isCircle = false;
  if (pnts || !piece.hasDir)
    if (Err const err = tracePoints(*s1, *s2, piece, tol, &trace, &isCircle)) return err;
  if (curve) {
    if (!piece.hasDir) piece.setDir(EdgePnt::linCom(trace[1], 1, trace[0], -1));
    if (findExactCurve(*s1, *s2, piece, tol, curve)) {
      A_WARN(5, "Analytic surface intersection failed; will resort to numeric method.");
      if (trace.empty())
        if (Err const err = tracePoints(*s1, *s2, piece, tol, &trace, &isCircle)) return err;
      if (fitSpline(*s1, *s2, trace, curve)) return ERR_FAILURE;
      trace.clear();
    }
  }
  if (pnts) pnts->swap(trace);
  if (isArc) *isArc = isCircle;
  return ERR_SUCCESS;
}
