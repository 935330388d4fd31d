/*
 * Converts lines in the plane between point with direction and equation, intersects rays, measures
 * the distance of lines in space, and compares and fits planes. The functions share no state, only
 * the rule that a number below DOUBLE_EPS in size counts as zero. Equations made here are scaled
 * so that b is 1, or a is 1 for an upright line.
 */
#include "gnodeutil/LinesAndPlanes.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/diagnostics/Validation.h"
#include "basalt/geometry/UV.h"
#include "basalt/planar/Lines2d.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/analytic/PlaneUtil.h"

static char const A_SOURCE[] = "MockUtils";

static bool isZero(double x) { return std::abs(x) < DOUBLE_EPS; }

Err getParametricEquationForLine(double const pnt[2], double const dir[2], double& a, double& b, double& c) {
  if (!pnt || !dir || (isZero(dir[0]) && isZero(dir[1]))) return A_FAIL(ERR_FAILURE, 8, "Abused by bad arguments");
  if (isZero(dir[0])) {
    a = 1;
    b = 0;
    c = -pnt[0];
  } else {
    // Through (1, 5) along (2, 4): a = -2, b = 1 and c = 2 - 5 = -3, and indeed -2 + 5 - 3 = 0.
    a = isZero(dir[1]) ? 0 : -dir[1] / dir[0];
    b = 1;
    c = -(pnt[0] * a) - pnt[1];
  }
  return ERR_SUCCESS;
}

Err parametric2dLineToVec(double a, double b, double c, double* pnt, double* dir) {
  if (!pnt || !dir || (isZero(a) && isZero(b))) return A_FAIL(ERR_FAILURE, 8, "Abused by bad arguments");
  bool const isUpright = isZero(b);
  // The point is where the line meets an axis: v = 0 for an upright line, otherwise u = 0. The
  // line -2u + v - 3 = 0 gives the point (0, 3) and the direction (1, 2).
  pnt[0] = isUpright ? -c / a : 0;
  pnt[1] = isUpright ? 0 : -c / b;
  dir[0] = isUpright ? 0 : 1;
  dir[1] = isUpright ? 1 : isZero(a) ? 0 : -a / b;
  return ERR_SUCCESS;
}

Err getUvForPntOnALine(int index, double value, double a, double b, double c, double uv[2]) {
  if (!uv || index < 0 || index > 1) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Abused by bad arguments");
  double const coefficients[2] = {a, b};
  int const other = 1 - index;
  uv[index] = value;
  // The given coordinate is already stored at this point, so it is set even when the call fails.
  if (isZero(coefficients[other])) {
    uv[other] = 0;
    return A_FAIL(ERR_FAILURE, 8, "Abused by bad arguments");
  }
  // A coefficient that counts as zero is dropped entirely, so a large value can't turn its
  // rounding error into an offset.
  double const known = isZero(coefficients[index]) ? 0 : value * coefficients[index];
  uv[other] = -(known + c) / coefficients[other];
  return ERR_SUCCESS;
}

// Coordinate by coordinate, where 0 agrees with either sign.
static bool isAhead(UV const& offset, double const* dir) {
  // The crossing lies on the ray's line, so its offset is a multiple of the direction and
  // comparing signs is enough.
  for (int i = 0; i < 2; ++i)
    if ((offset[i] < 0 && dir[i] > 0) || (offset[i] > 0 && dir[i] < 0)) return false;
  return true;
}

bool raysIntersect2d(double const* p1, double const* d1, double const* p2, double const* d2, double* crossing) {
  if (!linesIntersect2d(p1, d1, p2, d2, crossing)) return false;
  UV const offset1 = UV(crossing) - UV(p1), offset2 = UV(crossing) - UV(p2);
  // Must come before the sign test: at a ray's start the offset is mere rounding and may have
  // either sign.
  for (UV const& offset : {offset1, offset2})
    if (isZero(offset.u) && isZero(offset.v)) return true;
  return isAhead(offset1, d1) && isAhead(offset2, d2);
}

double lineLineMinDist(double const* p1, double const* d1, double const* p2, double const* d2, bool* areParallel,
                       double* t1, double* t2) {
  if (!p1 || !d1 || !p2 || !d2) return A_FAIL(0.0, 8, "Bad input for lineLineMinDist()");
  double const lengthSqr1 = vecDot(d1, d1), lengthSqr2 = vecDot(d2, d2), product = vecDot(d1, d2);
  // Not by the products above: for long directions their rounding exceeds the tolerance.
  XYZ const cross = vecCross(XYZ(d1), XYZ(d2));
  // The squared length of the cross product equals lengthSqr1 * lengthSqr2 - product * product,
  // the determinant of the equations for the closest points.
  double const determinant = vecDot(cross, cross);
  bool const parallel = isZero(determinant);
  if (areParallel) *areParallel = parallel;
  // Parallel lines are equally far apart everywhere, so one point of the second line will do.
  if (parallel) return linePntDist(p2, p1, d1);

  XYZ const between = XYZ(p1) - XYZ(p2);
  double const along1 = vecDot(between, d1), along2 = vecDot(between, d2);
  // Both parameters follow from the connection being perpendicular to both lines. For the x axis
  // and the line through (3, -2, 1) along y they are 3 and 2: the points (3, 0, 0) and (3, 0, 1),
  // at distance 1.
  double const closest1 = (along2 * product - along1 * lengthSqr2) / determinant;
  double const closest2 = (along2 * lengthSqr1 - along1 * product) / determinant;
  if (t1) *t1 = closest1;
  if (t2) *t2 = closest2;
  return vecDist(XYZ(p1) + closest1 * XYZ(d1), XYZ(p2) + closest2 * XYZ(d2));
}

Err findVecComponents3(double const* v, double const* e1, double const* e2, double* c1, double* c2, double* c3) {
  if (Err const err = findVecComponents2(v, e1, e2, c1, c2)) return err;
  if (c3) *c3 = vecVolume(v, e1, e2);
  return ERR_SUCCESS;
}

bool arePlanesEqual(Plane const* a, Plane const* b) {
  // Two null planes count as equal, without a report.
  if (a == b) return true;
  if (!a || !b) return A_FAIL(false, 8, "Abused by bad arguments - persevering");
  XYZ vecsOfA[4], vecsOfB[4];
  a->getVecs(vecsOfA[0], vecsOfA[1], vecsOfA[2], vecsOfA[3]);
  b->getVecs(vecsOfB[0], vecsOfB[1], vecsOfB[2], vecsOfB[3]);
  // Origins are compared as points, so two planes that cover the same points from different
  // origins aren't equal.
  return std::equal(vecsOfA, vecsOfA + 4, vecsOfB, [](XYZ const& x, XYZ const& y) { return vecAlmostEqual(x, y); });
}

Err mock_computeBestFitPlane(Arr<XYZ> const& pnts, Plane* plane, double* largestDeviation) {
  if (Err const err = computeBestFitPlane(XYZConversion::convertXYZArrToVec3ds_(pnts), plane, /*orient=*/true))
    return err;
  if (!largestDeviation) return ERR_SUCCESS;
  *largestDeviation = -UNSET_DOUBLE;
  for (XYZ const& pnt : pnts) {
    double const deviation = distPointToPlane(pnt, *plane);
    // The negated comparison also holds for a deviation that isn't a number, which therefore
    // becomes the result.
    if (!(deviation <= *largestDeviation)) *largestDeviation = deviation;
    if (std::isnan(deviation)) break;  // no later point may hide it
  }
  return ERR_SUCCESS;
}
