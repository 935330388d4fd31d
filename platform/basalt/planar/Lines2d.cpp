/*
 * Compares directions and intersects segments, lines, boxes, circles and ellipses in the plane.
 * Segments are first mapped to a plane with true lengths, then tested for an overlap, a proper
 * crossing and their closest ends, in that order. Projection onto a line supplies the feet and
 * distances for both the segment and the circle tests, and an ellipse is squeezed to the unit
 * circle to reuse the latter.
 */
#include "basalt/planar/Lines2d.h"

#include <algorithm>
#include <limits>

#include "basalt/geometry/Directions.h"
#include "basalt/geometry/Periods.h"
#include "basalt/geometry/UV.h"

namespace {

constexpr double SAME_BOUND = EXACT_DIRECTION_TOL;  // angle between two bounds that are one direction
constexpr double SIDE_ROUNDING = 1e-14;             // distance from a line, against the size of the figure

// Written as a negation so that a NaN length counts as short too.
bool isShort(double const* v, double const (*metric)[2]) { return !(vecLength2d(v, metric) > DOUBLE_EPS); }

bool isParallelToRounding(double const* d, double const* e) {
  return std::fabs(vecCross2d(d, e)) <= EXACT_DIRECTION_TOL * vecLength2d(d) * vecLength2d(e);
}

double angleInMetric(double const* a, double const* b, double const (*metric)[2]) {
  if (!metric) return vecAngle2d(a, b);
  return intoTurn(std::atan2(vecCross2d(a, b, metric), vecDotInMetric(a, b, metric)));
}

// The second test closes the circle: with bound 0 and tol 0.01, an angle of 6.28 lies just short
// of a full turn and is near.
bool isNearAngle(double angle, double bound, double tol) {
  double const apart = std::fabs(angle - bound);
  return apart <= tol || apart >= TWO_PI - tol;
}

// Two segments in a plane where lengths are true, whatever metric the parameters have.
class SegmentPair {
 public:
  SegmentPair(double const* a0, double const* a1, double const* b0, double const* b1, double const (*metric)[2])
      : m_a(flatten(UV(a1) - UV(a0), metric)),
        m_b(flatten(UV(b1) - UV(b0), metric)),
        m_toB(flatten(UV(b0) - UV(a0), metric)) {}

  bool isFinite() const {
    return std::isfinite(vecLength2dSqr(m_a)) && std::isfinite(vecLength2dSqr(m_b)) &&
           std::isfinite(vecLength2dSqr(m_toB));
  }

  // The stretch where both run side by side, when they stay within tol there and it is longer than tol.
  bool findOverlap(double tol, double overlap[4]) const {
    if (!vecsAreParallel2d(m_a, m_b)) return false;
    // Positions on a of the two ends of b, with end below start when b runs the other way. For a
    // from (0, 0) to (4, 0) and b from (6, 0) to (2, 0) they are 1.5 and 0.5. The stretch on a is
    // then 0.5 to 1, and on b it is 1 to 0.5.
    double const start = footOnA(m_toB), end = footOnA(m_toB + m_b);
    double const ta[2] = {std::max(0.0, std::min(start, end)), std::min(1.0, std::max(start, end))};
    // With tol not negative, passing this also means that start and end differ, which the division
    // below needs.
    if (!((ta[1] - ta[0]) * vecLength2d(m_a) > tol)) return false;
    for (int i = 0; i < 2; ++i) {
      double const tb = std::clamp((ta[i] - start) / (end - start), 0.0, 1.0);
      // Both positions change linearly along the stretch, so the distance is greatest at one of
      // its ends and checking these two is enough.
      if (vecDist2d(m_a * ta[i], m_toB + m_b * tb) > tol) return false;
      overlap[i] = ta[i];
      overlap[2 + i] = tb;
    }
    return true;
  }

  // Each segment must have its ends on both sides of the other's line, clear of rounding: the side of an end on the line
  // means nothing. Such an end is within any tolerance, and findClosestEnds tells whether it touches.
  bool findCrossing(double* ta, double* tb) const {
    // A cross product is a distance times a length, so this distance is multiplied by the size of
    // the other segment below. The offset between the segments counts as well, since it brings its
    // own rounding when they are far apart.
    double const noise = SIDE_ROUNDING * (size(m_a) + size(m_b) + size(m_toB));
    // These change linearly along a segment, so the zero between two opposite signs gives the
    // crossing. For a from (0, 0) to (4, 0) and b from (1, -1) to (1, 1), the values for a are 2
    // and -6, and ta is 2 / 8 = 0.25.
    double const startOfA = vecCross2d(m_toB, m_b), endOfA = vecCross2d(m_toB - m_a, m_b);
    double const startOfB = vecCross2d(m_a, m_toB), endOfB = vecCross2d(m_a, m_toB + m_b);
    if (!areOnBothSides(startOfA, endOfA, noise * size(m_b)) || !areOnBothSides(startOfB, endOfB, noise * size(m_a)))
      return false;
    *ta = startOfA / (startOfA - endOfA);
    // The same point on b, also where both run in nearly one direction.
    *tb = std::clamp(foot(m_a * *ta - m_toB, m_b), 0.0, 1.0);
    return true;
  }

  // Segments that don't cross are closest at an end of one of them.
  double findClosestEnds(double* ta, double* tb) const {
    double closest = std::numeric_limits<double>::max();
    auto const consider = [&](double atA, double atB) {
      double const dist = vecDist2d(m_a * atA, m_toB + m_b * atB);
      // At equal distances the earlier candidate stays, in the order start of a, start of b, end
      // of a, end of b.
      if (dist >= closest) return;
      closest = dist;
      *ta = atA;
      *tb = atB;
    };
    for (double const end : {0.0, 1.0}) {
      consider(end, std::clamp(foot(m_a * end - m_toB, m_b), 0.0, 1.0));
      consider(std::clamp(footOnA(m_toB + m_b * end), 0.0, 1.0), end);
    }
    return closest;
  }

 private:
  // Keeps the length that the metric gives: the squares of the result add up to E u² + 2 F u v + G
  // v². With E = 4, F = 2 and G = 5, the vector (1, 1) becomes (3, 2), and both ways the square is
  // 13. The clamps to zero keep rounding in a degenerate metric from putting a negative number
  // under the root.
  static UV flatten(UV const& v, double const (*metric)[2]) {
    if (!metric) return v;
    double const e = metric[0][0], f = metric[0][1], g = metric[1][1];
    if (!(e > 0)) return {0, v.v * std::sqrt(std::max(0.0, g))};
    double const root = std::sqrt(e);
    return {root * v.u + f / root * v.v, std::sqrt(std::max(0.0, g - f * f / e)) * v.v};
  }
  static double size(UV const& v) { return std::fabs(v.u) + std::fabs(v.v); }
  static bool areOnBothSides(double start, double end, double noise) {
    return std::min(start, end) < -noise && std::max(start, end) > noise;
  }
  // A direction too short to be a line gives 0, so a segment shrunk to a point is still handled as
  // its start.
  static double foot(UV const& p, UV const& dir) {
    double t;
    projectPointToLine2d(p, UV(), dir, &t);
    return t;
  }
  double footOnA(UV const& p) const { return foot(p, m_a); }

  UV m_a, m_b, m_toB;
};

}

int vecsAreParallel2d(double const* a, double const* b, double const (*metric)[2]) {
  if (isShort(a, metric) || isShort(b, metric)) return 0;
  double const sine = vecCross2d(a, b, metric) / (vecLength2d(a, metric) * vecLength2d(b, metric));
  if (!(std::fabs(sine) <= DIRECTION_TOL)) return 0;
  return (metric ? vecDotInMetric(a, b, metric) : vecDot2d(a, b)) > 0 ? 1 : -1;
}

double vecAngle2d(double const* a, double const* b) { return intoTurn(std::atan2(vecCross2d(a, b), vecDot2d(a, b))); }

VecBetweenType vecBetween2d(double const* first, double const* second, double const* tested, double angleTol,
                            double const (*metric)[2]) {
  // Both angles are counted counter-clockwise from first, so one comparison also serves sectors
  // beyond a half turn: with second at 270 degrees, a direction at 180 is inside.
  double const sector = angleInMetric(first, second, metric), angle = angleInMetric(first, tested, metric);
  if (isNearAngle(angle, 0, angleTol)) return VBT_ALONG_FIRST;
  if (isNearAngle(angle, sector, angleTol)) return VBT_ALONG_SECOND;
  return angle < sector || sector <= SAME_BOUND ? VBT_INSIDE : VBT_OUTSIDE;
}

CurveIntersectionType boundLinesIntersect2d(double const* a0, double const* a1, double const* b0, double const* b1,
                                            double tol, double const (*metric)[2], double* ta, double* tb,
                                            double overlap[4]) {
  if (!a0 || !a1 || !b0 || !b1) return CIT_FAILURE;
  SegmentPair const pair(a0, a1, b0, b1, metric);
  if (!pair.isFinite()) return CIT_FAILURE;
  double stretch[4], atA = 0, atB = 0;
  // Must come first, because segments side by side within tol would otherwise pass the
  // closest-ends test as a point. On an overlap ta and tb are left unwritten.
  if (pair.findOverlap(tol, stretch)) {
    if (overlap) std::copy(stretch, stretch + 4, overlap);
    return CIT_OVERLAP;
  }
  if (!pair.findCrossing(&atA, &atB) && pair.findClosestEnds(&atA, &atB) > tol) return CIT_NONE;
  if (ta) *ta = atA;
  if (tb) *tb = atB;
  return CIT_POINT;
}

bool boundLinesIntersect2dOLD(double const* a0, double const* a1, double const* b0, double const* b1, double relTol,
                              double* ta, double* tb) {
  UV const a = UV(a1) - UV(a0), b = UV(b1) - UV(b0), toB = UV(b0) - UV(a0);
  if (isParallelToRounding(a, b)) return false;
  double const cross = vecCross2d(a, b), atA = vecCross2d(toB, b) / cross, atB = vecCross2d(toB, a) / cross;
  // relTol is a fraction of each segment's own length: 0.01 allows 2 units beyond the ends of a
  // segment 200 long.
  if (!(atA >= -relTol && atA <= 1 + relTol && atB >= -relTol && atB <= 1 + relTol)) return false;
  if (ta) *ta = atA;
  if (tb) *tb = atB;
  return true;
}

bool linesIntersect2d(double const* p, double const* d, double const* q, double const* e, double* out) {
  if (isParallelToRounding(d, e)) return false;
  double const s = vecCross2d(UV(q) - UV(p), e) / vecCross2d(d, e);
  if (out) vecLinCom2d(1, p, s, d, out);
  return true;
}

void projectPointToLine2d(double const* pnt, double const* linePnt, double const* dir, double* t, double* dist) {
  UV const offset = UV(pnt) - UV(linePnt);
  double const square = vecLength2dSqr(dir);
  // When dir is too short, the line shrinks to linePnt: t is 0 and dist is the distance to that
  // point.
  bool const isLine = square >= DOUBLE_EPS * DOUBLE_EPS;
  if (t) *t = isLine ? vecDot2d(offset, dir) / square : 0.0;
  if (dist) *dist = isLine ? std::fabs(vecCross2d(offset, dir)) / std::sqrt(square) : vecLength2d(offset);
}

int lineOverlapsBoxIn2D(double a, double b, double c, double const box[2][2], int& idx, double& t0, double& t1) {
  double const size = std::hypot(a, b);
  bool const isBox = box[0][0] <= box[1][0] && box[0][1] <= box[1][1] && std::isfinite(box[0][0] + box[0][1]) &&
                     std::isfinite(box[1][0] + box[1][1]);
  if (!(size > 0) || !std::isfinite(size) || !std::isfinite(c) || !isBox) return 3;
  // Dividing by the larger coefficient keeps the slope of height within -1 to 1 and the divisor
  // away from zero.
  idx = std::fabs(b) >= std::fabs(a) ? 0 : 1;
  int const other = 1 - idx;
  double const along = idx == 0 ? a : b, across = idx == 0 ? b : a;
  double const lo = box[0][idx], hi = box[1][idx];
  auto const height = [&](double t) { return -(along * t + c) / across; };
  t0 = lo;
  t1 = hi;

  // A line that stays level may run along a side, where rounding must not decide.
  double const atLow = height(lo), atHigh = height(hi);
  if (std::fabs(atHigh - atLow) <= DOUBLE_EPS) {
    double const level = (atLow + atHigh) / 2;
    if (level < box[0][other] - DOUBLE_EPS || level > box[1][other] + DOUBLE_EPS) return 0;
  } else {
    // Cuts the range where the line passes the box's other two sides. For u + v - 2 = 0 and the
    // unit box these are at 2 and 1, so t0 and t1 both become 1 and the corner (1, 1) is touched.
    // The division is sound because differing heights mean along isn't zero.
    double const atBottom = -(across * box[0][other] + c) / along, atTop = -(across * box[1][other] + c) / along;
    t0 = std::max(lo, std::min(atBottom, atTop));
    t1 = std::min(hi, std::max(atBottom, atTop));
  }
  if (t1 < t0 - DOUBLE_EPS) return 0;
  return t1 <= t0 + DOUBLE_EPS ? 1 : 2;
}

int circXLine2d(double r, double const* origin, double const* dir, double tol, double s[2]) {
  double foot, height;
  projectPointToLine2d(UV(), origin, dir, &foot, &height);
  double const length = vecLength2d(dir);
  if (!(length >= DOUBLE_EPS && height <= r + tol)) return 0;
  if (height >= r - tol) {
    s[0] = foot;
    return 1;
  }
  // The product loses less to rounding near a tangent than a difference of squares would. Dividing
  // by length gives units of dir: for r = 5, origin (0, 3) and dir (2, 0), half is 4 / 2 = 2 and
  // the results are -2 and 2.
  double const half = std::sqrt((r - height) * (r + height)) / length;
  s[0] = foot - half;
  s[1] = foot + half;
  return 2;
}

int ellipseXLine2d(double rx, double ry, double const* origin, double const* dir, double s[2], double tol) {
  if (!(rx > 0 && ry > 0)) return 0;
  // Squeezed to the unit circle, where the tolerance depends on the line's direction.
  UV const start(origin[0] / rx, origin[1] / ry);
  UV along(dir[0] / rx, dir[1] / ry);
  double const length = vecLength2d(along);
  if (!(vecLength2d(dir) >= DOUBLE_EPS)) return 0;
  // Squeezing scales distances across the line by an amount that depends on its direction. With rx
  // = 2 and ry = 1, a horizontal line keeps tol, while a vertical one gets tol / 2.
  double const squeezedTol = tol * std::hypot(along.v / rx, along.u / ry) / length;
  // A unit direction keeps large radii from making the line look too short to circXLine2d; the
  // results are divided by length afterwards to return to units of dir.
  along = along * (1 / length);
  int const count = circXLine2d(1, start, along, squeezedTol, s);
  for (int i = 0; i < count; ++i) s[i] /= length;
  return count;
}
