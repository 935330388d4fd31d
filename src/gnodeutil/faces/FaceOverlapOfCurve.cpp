/*
 * Finds the part of a curve that overlaps a face, as one interval of raw parameters or none. A
 * bounded curve with both ends in the face is taken whole. Otherwise the curve is intersected with
 * the boundary loops, the caller's or freshly collected ones, and the interval spans from the
 * lowest to the highest crossing, widened to an end that lies in the face.
 */
#include "gnodeutil/faces/FaceOverlapOfCurve.h"

#include <algorithm>

#include "basalt/Geometry.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/crossings/IntersectCurves.h"
#include "curves/loops/CurveLoop.h"
#include "gnodeutil/faces/CurveLoopsOfFace.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "MockUtils";

static bool isEndInFace(Face const& face, GCurve const& curve, int end) {
  XYZ pnt;
  UV uv;
  double dist;
  curve.getEnd(end, pnt);
  // An end counts only if it lies on the surface within the tolerance; a failed projection means
  // outside.
  if (face.projectPntToSurf(pnt, uv, &dist) || dist > DOUBLE_EPS) return false;
  PntWithinState state;
  if (face.isPntWithinFace(uv, DOUBLE_EPS, &state))
    return A_FAIL(false, 8, "The test whether an end of the curve lies within the face failed");
  return state != PNT_OUTSIDE;
}

static void widenByCrossings(GCurve const& curve, CurveLoop const& loop, double range[2]) {
  for (Owner<GCurve> const& side : loop.getCurves()) {
    Arr<double> params;
    CompareSetResult const result = intersectCurves(&curve, side.get(), /*withinBounds1=*/curve.isBound(),
                                                    /*withinBounds2=*/true, /*normalized1=*/false,
                                                    /*normalized2=*/false, &params, /*params2=*/nullptr,
                                                    /*points=*/nullptr);
    if (result == CSR_FAILURE) A_WARN(8, "intersectCurves() failed. Should not be a case");
    if (result == CSR_FAILURE || result == CSR_DISJOINT) continue;
    for (double const t : params) {
      range[0] = std::min(range[0], t);
      range[1] = std::max(range[1], t);
    }
  }
}

static void setInterval(Arr<double[2]>& intervals, double const range[2]) {
  intervals.clear();
  intervals.append(range);
}

Err findFaceOverlappingIntervalsForCurve(Face const* face, GCurve const* curve, Arr<double[2]>& intervals,
                                         OwnerArr<CurveLoop> const* loops) {
  if (!face || !curve)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "findFaceOverlappingIntervalsForCurve() is being abused by bad arguments");
  double ends[2];
  // Stays false for an unbound curve, which has no ends to test.
  bool isInside[2] = {false, false};
  if (curve->isBound()) {
    curve->getEndParams(ends);
    for (int const end : {1, 0}) isInside[end] = isEndInFace(*face, *curve, end);
  }
  if (isInside[0] && isInside[1]) {
    setInterval(intervals, ends);
    return ERR_SUCCESS;
  }

  OwnerArr<CurveLoop> ofFace;
  if (!loops) {
    if (Err const err = collectCurveLoopsOfFaceEdges(face, ofFace)) return err;
    loops = &ofFace;
  }
  // Starts reversed, so that the first crossing sets both limits and no crossing leaves the range
  // empty.
  double range[2] = {UNSET_DOUBLE, -UNSET_DOUBLE};
  for (int i = loops->size() - 1; i >= 0; --i)
    if ((*loops)[i]) widenByCrossings(*curve, *(*loops)[i], range);
  if (range[1] > -5e29 && curve->isBound()) {
    range[0] = std::max(range[0], ends[0]);
    range[1] = std::min(range[1], ends[1]);
  }
  // On a curve from 0 to 10 that starts in the face and crosses the boundary at 4, the range 4 to
  // 4 becomes 0 to 4.
  if (isInside[0]) range[0] = std::min(range[0], ends[0]);
  if (isInside[1]) range[1] = std::max(range[1], ends[1]);

  // An empty range fails this test, and so does a single touch, which has no length.
  if (range[0] + DOUBLE_EPS <= range[1]) {
    setInterval(intervals, range);
    return ERR_SUCCESS;
  }
  // An end in the face should come with a stretch of some length, so its absence is an error and
  // the caller's intervals stay as they were.
  if (isInside[0] || isInside[1])
    return A_FAIL(ERR_FAILURE, 8, "Should not be the case. Is it a problem in logic or in used geom utilities?");
  intervals.clear();
  return ERR_SUCCESS;
}
