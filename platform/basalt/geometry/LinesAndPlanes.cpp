/*
 * Measures and projects points against lines, planes and boxes given as raw coordinate triples.
 * The line functions split the offset from a reference point into a part along the direction and a
 * rest, while plane distances and side tests go through one signed distance that divides by the
 * normal's length. Nothing is kept between calls. Directions need no scaling beforehand, but line
 * parameters come out in multiples of dir.
 */
#include "basalt/geometry/LinesAndPlanes.h"

#include <algorithm>
#include <limits>

#include "basalt/geometry/Directions.h"

namespace {

// Along the unit normal; 0 when the normal is null.
double signedDistance(double const* pnt, double const* origin, double const* normal) {
  double const offset[3] = {pnt[0] - origin[0], pnt[1] - origin[1], pnt[2] - origin[2]};
  double const length = vecLength(normal);
  return length >= DOUBLE_EPS ? vecDot(offset, normal) / length : 0.0;
}

}

double linePntDist(double const* pnt, double const* linePnt, double const* dir) {
  double foot[3];
  projectOnLine(pnt, linePnt, dir, foot);
  return vecDist(pnt, foot);
}

void projectOnLine(double const* pnt, double const* linePnt, double const* dir, double* foot) {
  XYZ const offset = XYZ(pnt) - XYZ(linePnt);
  XYZ along;
  vecDecompose(offset, dir, along);
  vecAdd(linePnt, along, foot);
}

double planePntDist(double const* pnt, double const* origin, double const* normal) {
  return std::fabs(signedDistance(pnt, origin, normal));
}

void projectOnPlane(double const* pnt, double const* origin, double const* normal, double* foot) {
  XYZ const offset = XYZ(pnt) - XYZ(origin);
  XYZ along;
  vecDecompose(offset, normal, along);
  vecSub(pnt, along, foot);
}

double planePlaneDist(double const* o1, double const* n1, double const* o2, double const* n2) {
  // Parallel planes keep one distance everywhere, so the origin of the second stands for the whole
  // plane.
  return vecsAreParallel(n1, n2) ? planePntDist(o2, o1, n1) : 0.0;
}

bool pntsOnSameSideOfPlane(double const* p, double const* q, double const* origin, double const* normal) {
  double const atP = signedDistance(p, origin, normal), atQ = signedDistance(q, origin, normal);
  // A null normal puts both distances at 0 and so gives true.
  return std::fabs(atP) <= DOUBLE_EPS || std::fabs(atQ) <= DOUBLE_EPS || (atP > 0) == (atQ > 0);
}

Err computeNormalToTriangle(double const* p0, double const* p1, double const* p2, double* normal) {
  XYZ const a = XYZ(p1) - XYZ(p0), b = XYZ(p2) - XYZ(p0);
  double const longest = std::max({a.length(), b.length(), vecDist(p1, p2)});
  XYZ cross;
  vecCross(a, b, cross);
  double const twiceArea = cross.length();
  // Twice the area over the longest side is the smallest height: legs 3 and 4 give 12 / 5 = 2.4.
  // The negated test also turns away NaN.
  if (!(longest >= DOUBLE_EPS && twiceArea / longest >= DOUBLE_EPS)) return ERR_SINGULAR;
  if (normal) vecScale(cross, 1 / twiceArea, normal);
  return ERR_SUCCESS;
}

bool lineIntersectBox(double const* origin, double const* dir, double tol, double const* lo, double const* hi,
                      double* tHigh, double* tLow) {
  double const infinity = std::numeric_limits<double>::infinity();
  double low = -infinity, high = infinity;
  for (int i = 0; i < 3; ++i) {
    double const toLow = lo[i] - tol - origin[i], toHigh = hi[i] + tol - origin[i];
    if (!(toLow <= toHigh)) return false;  // the box is empty
    if (dir[i] == 0) {
      if (toLow > 0 || toHigh < 0) return false;
      continue;
    }
    // A negative component swaps entry and exit, hence the min and max below.
    double const a = toLow / dir[i], b = toHigh / dir[i];
    low = std::max(low, std::min(a, b));
    high = std::min(high, std::max(a, b));
  }
  // The lower end stays at minus infinity when dir is null, as no coordinate bounds the line then.
  if (!(low <= high) || low == -infinity) return false;
  if (tHigh) *tHigh = high;
  if (tLow) *tLow = low;
  return true;
}

int bboxPositionWithRespectToPlane(double const* lo, double const* hi, double const* point, double const* normal) {
  // The corners farthest along the normal and against it.
  double ahead[3], behind[3];
  for (int i = 0; i < 3; ++i) {
    ahead[i] = normal[i] > 0 ? hi[i] : lo[i];
    behind[i] = normal[i] > 0 ? lo[i] : hi[i];
  }
  // The rear corner is tested first, so a flat box lying in the plane gives 1.
  if (signedDistance(behind, point, normal) >= 0) return 1;
  return signedDistance(ahead, point, normal) <= 0 ? -1 : 0;
}
