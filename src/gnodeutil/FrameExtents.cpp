/*
 * Measures how far boxes, curves and edge loops reach by projecting them onto directions and
 * keeping the lowest and highest values. Ranges that are gathered piece by piece start out
 * inverted and are widened with each piece. For curves there are two ways: a plane whose axes are
 * the world's can use the curve's own bounding box, while another plane needs a projection onto
 * each of its three axes.
 */
#include "gnodeutil/FrameExtents.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/projection/CurveProjection.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "MockUtils";

static double const MAX_ANGLE = 1.5690509975429008;  // 89.9 degrees

// The low end lies above the high end, so the first widening replaces both, and a range that was
// never widened can be recognized by its order.
static void setEmpty(double range[2]) {
  range[0] = 5e29;
  range[1] = -5e29;
}

static void widen(double range[2], double low, double high) {
  range[0] = std::min(range[0], low);
  range[1] = std::max(range[1], high);
}

double maxDiagonalLengthOfBBoxProjection(Plane const* plane, double const (*box)[3], Err* err) {
  if (err) *err = plane && box ? ERR_SUCCESS : ERR_BAD_ARGUMENTS;
  if (!plane || !box) return A_FAIL(0.0, 8, "Abused by bad arguments");

  UV sides[3];
  for (int axis = 2; axis >= 0; --axis) {
    XYZ side;
    side[axis] = box[1][axis] - box[0][axis];
    (void)findVecComponents2(side, plane->getXDir(), plane->getYDir(), sides[axis]);
  }
  double longest = -1;
  for (double const s : {1.0, -1.0}) {
    for (double const r : {1.0, -1.0}) {
      // A box has four diagonals up to sign, so the first side keeps its sign and only the other
      // two vary. For the same reason it doesn't matter which corner of the box is the lower one.
      UV const diagonal = sides[0] + sides[1] * s + sides[2] * r;
      longest = std::max(longest, guardedSqrt(diagonal.u * diagonal.u + diagonal.v * diagonal.v));
    }
  }
  return longest;
}

Err mockFindEdgeLoopAngledEnvelope(EdgeLoop const* loop, double const (*axes)[3], double angle,
                                   TessEpsCntrl const& tols, double (*ranges)[2], double const* origin) {
  // The limit on the angle keeps its cosine, by which the ranges are divided at the end, away from
  // zero.
  if (!loop || !axes || !vecsAreOrthogonal(axes[0], axes[1]) || std::abs(angle) > MAX_ANGLE || !ranges)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");

  bool const isOblique = std::abs(angle) > TENTH_DEGREE;
  XYZ dirs[2] = {axes[0], axes[1]};
  // This direction is perpendicular to the turned second axis, so a projection onto it depends
  // only on the coordinate along the first axis. The second direction is already perpendicular to
  // the first axis and stays.
  if (isOblique) dirs[0] = dirs[0] * std::cos(angle) + dirs[1] * std::sin(angle);

  for (int i = 0; i < 2; ++i) setEmpty(ranges[i]);
  while (!loop->first() && loop->nextLoop()) loop = loop->nextLoop();
  for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
    for (int i = 1; i >= 0; --i) {
      double extremes[2];
      // Extremes in reverse order are accepted within the tolerance, as for an edge perpendicular
      // to the direction; the range is put in order after the loop.
      if (it.data()->findExtremaInDirection(dirs[i], tols, extremes, origin) || extremes[0] - extremes[1] > DOUBLE_EPS)
        return A_FAIL(ERR_FAILURE, 8, "Utility failure");
      widen(ranges[i], extremes[0], extremes[1]);
    }
  }
  for (int i = 1; i >= 0; --i) {
    if (ranges[i][0] > ranges[i][1]) {
      // A loop without edges still has its inverted start values here and fails. A reversal within
      // the tolerance is only rounding and is swapped.
      if (ranges[i][0] - ranges[i][1] > DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 8, "Failure");
      std::swap(ranges[i][0], ranges[i][1]);
    }
    if (!isOblique) continue;
    // Turns perpendicular distances into coordinates along the slanted axes. At 60 degrees the
    // cosine is 0.5, so a range from 1 to 3 becomes 2 to 6.
    ranges[i][0] /= std::cos(angle);
    ranges[i][1] /= std::cos(angle);
  }
  return ERR_SUCCESS;
}

// The origin isn't compared, so each caller has to deal with it.
static bool hasWorldAxes(Plane const& plane) {
  return vecAlmostEqual(plane.getXDir(), vecGetBasis(0)) && vecAlmostEqual(plane.getYDir(), vecGetBasis(1)) &&
         vecAlmostEqual(plane.getNorm(), vecGetBasis(2));
}

static Err projectOntoAxes(GCurve const& curve, Plane const& plane, double (*box)[3], double (*params)[3]) {
  XYZ axes[3], origin;
  plane.getVecs(axes[0], axes[1], axes[2], origin);
  for (int i = 0; i < 3; ++i) {
    // The line is unbounded and starts at the plane's origin, so its parameter is the coordinate
    // along that axis.
    GLine const line(/*bounded=*/false, origin, axes[i], -1);
    if (Err const err = projectCurveOnLine(&curve, &line, &box[0][i], &box[1][i], params ? &params[0][i] : nullptr,
                                           params ? &params[1][i] : nullptr))
      return err;
  }
  return ERR_SUCCESS;
}

Err mockProjectCurveOnCoordinateSystem(GCurve const* curve, Plane const* plane, double (*box)[3], double (*params)[3]) {
  if (!curve || !curve->isBound() || !box) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  if (plane && !hasWorldAxes(*plane)) {
    if (projectOntoAxes(*curve, *plane, box, params))
      return A_FAIL(ERR_FAILURE, 8, "mockProjectCurveOnCoordinateSystem() failed");
    return ERR_SUCCESS;
  }
  if (curve->computeSegmentBBox(curve->getEndParam(0), curve->getEndParam(1), box[0], box[1]))
    return A_FAIL(ERR_FAILURE, 8, "computeSegmentBBox() failed");
  // With the same axes the frames differ only by a shift, so moving both corners is enough.
  if (plane)
    for (int i = 0; i < 2; ++i) vecSub(box[i], plane->getOrigin(), box[i]);
  return ERR_SUCCESS;
}

static bool isBoundTo(GCurve const& curve, double t0, double t1) {
  double ends[2];
  bool isStartOpen;
  curve.getEndParams(ends, &isStartOpen);
  return !isStartOpen && almostEqual(ends[0], t0) && almostEqual(ends[1], t1);
}

Err mockProjectCurveSegmentOnCoordinateSystem(GCurve const* curve, double t0, double t1, Plane const* plane,
                                              double (*box)[3], double (*params)[3]) {
  if (!curve || !box || t0 > t1) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  // Nothing is shifted on this path, so the origin has to be the world's too; a plane that is
  // merely moved goes through the projection.
  if (!plane || (hasWorldAxes(*plane) && vecAlmostEqual(plane->getOrigin(), vecGetZero()))) {
    if (curve->computeSegmentBBox(t0, t1, box[0], box[1])) return A_FAIL(ERR_FAILURE, 8, "computeSegmentBBox() failed");
    return ERR_SUCCESS;
  }
  Owner<GCurve> segment;
  // The caller's curve must not change, so a copy is cut to the stretch. Its owner lives until the
  // function returns, and a copy that comes back null is caught by the test below.
  if (!isBoundTo(*curve, t0, t1)) {
    segment = curve->copy();
    if (segment) segment->boundCurve(t0, t1);
    curve = segment.get();
  }
  if (!curve || projectOntoAxes(*curve, *plane, box, params))
    return A_FAIL(ERR_FAILURE, 8, "mockProjectCurveSegmentOnCoordinateSystem() failed");
  return ERR_SUCCESS;
}

Err projectBoxToLine2d(double const (*box)[2], double const* pnt, double const* dir, double* range) {
  if (!box || !pnt || !dir || !range) return A_FAIL(ERR_FAILURE, 8, "Abused by bad arguments");
  setEmpty(range);
  for (int corner = 0; corner < 4; ++corner) {
    double t;
    // The low bit picks u and the high bit v: corner 2 is the low u with the high v.
    projectPointToLine2d(UV(box[corner & 1][0], box[corner >> 1][1]), pnt, dir, &t);
    widen(range, t, t);
  }
  return ERR_SUCCESS;
}

Err transformBBox(Trf const* trf, double* minCorner, double* maxCorner) {
  if (!trf || !minCorner || !maxCorner) return A_FAIL(ERR_FAILURE, 8, "Abused by bad arguments");
  // A translation keeps the corners in order, so moving the two of them gives the exact box.
  if (trf->isTranslation()) {
    trf->transformPoint(minCorner);
    trf->transformPoint(maxCorner);
    return ERR_SUCCESS;
  }
  // Copies, because the loop overwrites both corners while it still needs the old ones.
  XYZ const ends[2] = {minCorner, maxCorner};
  for (int corner = 7; corner >= 0; --corner) {
    // One bit for each axis: corner 5, binary 101, has the high x, the low y and the high z.
    XYZ pnt(ends[corner & 1].x, ends[corner >> 1 & 1].y, ends[corner >> 2].z);
    trf->transformPoint(pnt);
    for (int i = 0; i < 3; ++i) {
      // The first corner visited, 7, replaces the old values; otherwise the box would also cover
      // its place before the transform.
      minCorner[i] = corner == 7 ? pnt[i] : std::min(minCorner[i], pnt[i]);
      maxCorner[i] = corner == 7 ? pnt[i] : std::max(maxCorner[i], pnt[i]);
    }
  }
  return ERR_SUCCESS;
}
