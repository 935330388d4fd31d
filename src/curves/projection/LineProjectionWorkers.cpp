/*
 * Computes in closed form which stretch of a line is covered by a bound line, a circle or ellipse,
 * or a helix. A line needs only its two ends. The others are reduced to a TurningProjection, a
 * sinusoid plus a steady climb, whose findExtent compares the ends of the range with the turning
 * points inside it. Results travel in a LineExtent, and its write skips outputs that are null. The
 * outputs get defaults before the deeper checks, so they are defined after those fail.
 */
#include "curves/projection/LineProjectionWorkers.h"

#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/Conic.h"
#include "curves/CurveKind.h"
#include "curves/projection/LineExtent.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GLine.h"

static char const A_SOURCE[] = "CurveUtilInternal";

Err projectLineOnLine(GLine const* boundLine, GLine const* line, double* tMin, double* tMax, double* atMin,
                      double* atMax) {
  LineExtent().write(tMin, tMax, atMin, atMax);
  if (!boundLine || !boundLine->isBound() || !line || !(tMin || tMax || atMin || atMax))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for projectLineOnLine.");
  double ends[2][3], range[2];
  boundLine->getEnds(ends[0], ends[1]);
  boundLine->getEndParams(range);
  // The projection is linear, so the ends are the extremes, and LineExtent puts them in order. A
  // segment that runs from place 5 to place 2 over parameters 0 to 3 yields lowest 2 at 3 and
  // highest 5 at 0.
  LineExtent(getLineParam(*line, ends[0]), range[0], getLineParam(*line, ends[1]), range[1])
      .write(tMin, tMax, atMin, atMax);
  return ERR_SUCCESS;
}

namespace {

// The line parameter of a point that circles and climbs: centre + a cos t + b sin t + rise t.
struct TurningProjection {
  // rise is the climb per radian; it stays zero for circles and ellipses.
  double centre = 0, a = 0, b = 0, rise = 0;

  double operator()(double t) const { return centre + a * std::cos(t) + b * std::sin(t) + rise * t; }

  // Extremes of one sort come once in each turn and climb steadily: the first or the last one of a range is the farthest.
  LineExtent findExtent(double const* range) const {
    // In this order ends that are level, as those of a full turn are, keep the lowest place at the start.
    LineExtent extent((*this)(range[1]), range[1], (*this)(range[0]), range[0]);
    Arr<double> stationary;
    // The derivative is b cos t - a sin t + rise, hence the coefficients. If the solver gives no
    // roots, the ends stand as the extremes.
    if (linearTrigonometricEqnRoots(b, -a, rise, &stationary)) return extent;
    // Each root is shifted by whole turns into the first and into the last turn of the range. For
    // a range of 0 to 5 PI, a root at PI/2 is tried there and at 4.5 PI; the one at 2.5 PI lies
    // between them in height. In a range shorter than a turn a shifted root can fall outside, so
    // it is tested before it counts.
    for (double const root : stationary)
      for (double const t : {putInRange(root, range[0] + PI, TWO_PI), putInRange(root, range[1] - PI, TWO_PI)})
        if (t >= range[0] + DOUBLE_EPS && t <= range[1] - DOUBLE_EPS) extent.include((*this)(t), t);
    return extent;
  }
};

}

Err projectCircleOrEllipseOnLine(GCurve const* curve, double const* range, GLine const* line, double* tMin,
                                 double* tMax, double* atMin, double* atMax) {
  if (!curve || !line || !(tMin || tMax || atMin || atMax))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for projectCircleOrEllipseOnLine.");
  double ends[2] = {range ? range[0] : curve->getEndParam(0), range ? range[1] : curve->getEndParam(1)};
  LineExtent(0, ends[0], 0, ends[0]).write(tMin, tMax, atMin, atMax);

  int const type = curve->curveType();
  if (type != GCT_ARC && type != GCT_ELLIPSE)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid curve type for projectCircleOrEllipseOnLine");
  if (getCurveKind(*curve) == CurveKind::unsound)
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency between curveType and downcast.");
  // Equal bounds pass and give a single point; reversed or NaN bounds fail.
  if (!(ends[1] >= ends[0])) return A_FAIL(ERR_FAILURE, 5, "Invalid curve bounds.");

  Conic const conic(*curve);
  // In the conic's own frame the line's direction gives the two amplitudes directly. A full circle
  // of radius 2 about (5, 0, 0), with its x axis along a line through the origin, has a = 2 and b
  // = 0 and covers 3 to 7.
  XYZ const dir = conic.getCoords(line->getVec());
  TurningProjection const projection = {getLineParam(*line, conic.getCentre()), conic.getXRadius() * dir.x,
                                        conic.getYRadius() * dir.y};
  // Seen along its normal the conic falls on its centre. Both amplitudes vanish, there is no
  // turning point to solve for, and the start parameter is reported for both extremes.
  bool const isPoint =
      vecsAreParallel(line->getVec(), conic.getNormal()) || std::hypot(projection.a, projection.b) <= DOUBLE_EPS;
  LineExtent const extent =
      isPoint ? LineExtent(projection.centre, ends[0], projection.centre, ends[0]) : projection.findExtent(ends);
  extent.write(tMin, tMax, atMin, atMax);
  return ERR_SUCCESS;
}

Err projectCylindricalHelixOnLine(GCylindricalHelix const* helix, double const* range, GLine const* line, double* tMin,
                                  double* tMax, double* atMin, double* atMax) {
  LineExtent().write(tMin, tMax, atMin, atMax);
  if (!helix || !line || !(tMin || tMax || atMin || atMax))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input in projectCylindricalHelixOnLine");
  double x[3], y[3], axis[3], base[3];
  helix->getVecs(x, y, axis, base);
  double const* dir = line->getVec();

  // One turn stands for an unbound helix: across the axis the climb doesn't show, so each turn
  // covers the same stretch.
  double ends[2] = {0, TWO_PI};
  if (range || helix->isBound()) {
    for (int i = 0; i < 2; ++i) ends[i] = range ? range[i] : helix->getEndParam(i);
  } else if (!vecsAreOrthogonal(axis, dir)) {
    return A_FAIL(ERR_FAILURE, 8, "Unbounded Helix with non-perpendicular axis in projectCylindricalHelixOnLine().");
  }
  TurningProjection const projection = {getLineParam(*line, base), helix->getRadius() * vecDot(x, dir),
                                        helix->getRadius() * vecDot(y, dir), helix->getRise() * vecDot(axis, dir)};
  projection.findExtent(ends).write(tMin, tMax, atMin, atMax);
  return ERR_SUCCESS;
}
