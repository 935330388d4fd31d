#include "VHLR/quadtree/GQuadTreeLine.h"

#include <algorithm>
#include <cmath>

#include "basalt/Planar.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/SignOf.h"

static char const A_SOURCE[] = "GQuadTreeLine";
static constexpr double ALMOST_ONE = 0.999999999;

static int dominantAxis(double const* a, double const* b) {
  return std::fabs(b[0] - a[0]) >= std::fabs(b[1] - a[1]) ? 0 : 1;
}

void GQuadTreeLine::getMinMax(int axis, double* lo, double* hi) const {
  *lo = std::min(m_start[axis], m_end[axis]);
  *hi = std::max(m_start[axis], m_end[axis]);
}

bool GQuadTreeLine::intersect(int, double const (*box)[3], bool*) const {
  return clip(box, m_start[0], m_start[1], m_end[0], m_end[1]);
}

void GQuadTreeLine::appendParam(double t, Arr<double>& params) const {
  double const param = toPolylineParam(std::clamp(t, 0.0, 1.0));
  if (DOUBLE_EPS < param && param < ALMOST_ONE) params.append(param);
}

void GQuadTreeLine::appendParam(double const* pnt, Arr<double>& params) const {
  int const axis = dominantAxis(m_start, m_end);
  double const extent = m_end[axis] - m_start[axis];
  appendChecked(toPolylineParam(std::fabs(extent) < DOUBLE_EPS ? 0 : (pnt[axis] - m_start[axis]) / extent), params);
}

void GQuadTreeLine::appendChecked(double param, Arr<double>& params) const {
  if (param < 0 || param > 1) {
    A_WARN(8, "Invalid parameter was calculated for intersection point.");
    param = param < 0 ? 0 : 1;
  }
  params.append(param);
}

FindIntersectionResult GQuadTreeLine::findIntersections(GQuadTreeLine const& other, Arr<double>& params) const {
  XYZ const &a = m_start, &b = m_end, &c = other.m_start, &d = other.m_end;
  double const denom = a.x * (d.y - c.y) + b.x * (c.y - d.y) + d.x * (b.y - a.y) + c.x * (a.y - b.y);
  if (std::fabs(denom) < 1e-18) return findParallelIntersections(other, params);

  double const s = (a.x * (d.y - c.y) + c.x * (a.y - d.y) + d.x * (c.y - a.y)) / denom;
  if (!(DOUBLE_EPS <= s && s <= ALMOST_ONE)) return FIR_NONE;
  double const t = -(a.x * (c.y - b.y) + b.x * (a.y - c.y) + c.x * (b.y - a.y)) / denom;
  if (t < -DOUBLE_EPS || t > 1 + DOUBLE_EPS) return FIR_NONE;

  appendChecked(toPolylineParam(s), params);
  auto const isInner = [](double param) { return DOUBLE_EPS < param && param < ALMOST_ONE; };
  return isInner(s) && isInner(t) ? FIR_CROSSING : FIR_VERTEX;
}

FindIntersectionResult GQuadTreeLine::findParallelIntersections(GQuadTreeLine const& other, Arr<double>& params) const {
  if (!collinear(m_start, m_end, other.m_start)) return FIR_NONE;
  FindIntersectionResult result = FIR_NONE;
  for (XYZ const* end : {&other.m_start, &other.m_end}) {
    if (!between(m_start, m_end, *end)) continue;
    appendParam(&end->x, params);
    result = FIR_OVERLAP;
  }
  return result;
}

// Segments, seen as lines: the unit normal and the distances from it.
static bool findNormal(double const* a, double const* b, double normal[2]) {
  double const d[2] = {b[1] - a[1], a[0] - b[0]}, length = vecLength2d(d);
  if (!std::isfinite(length)) reportMathProblem("length of a segment");
  if (!(length >= DOUBLE_EPS && std::isfinite(length))) return false;
  vecScale2d(d, 1 / length, normal);
  return true;
}

FindIntersectionResult GQuadTreeLine::findIntersections(GQuadTreeLine const& other, Arr<double>& params,
                                                        double tol) const {
  for (int axis : {0, 1}) {
    double lo, hi, otherLo, otherHi;
    getMinMax(axis, &lo, &hi);
    other.getMinMax(axis, &otherLo, &otherHi);
    if (otherHi + tol < lo || hi < otherLo - tol) return FIR_NONE;
  }
  double normal[2];
  if (!findNormal(m_start, m_end, normal)) return FIR_NONE;
  double const offset = vecDot2d(normal, m_start);
  double const dists[2] = {vecDot2d(normal, other.m_start) - offset, vecDot2d(normal, other.m_end) - offset};
  int const sides[2] = {signOf(dists[0], tol), signOf(dists[1], tol)};
  if (sides[0] == sides[1] && sides[0] != 0) return FIR_NONE;

  int const axis = dominantAxis(m_start, m_end);
  double const from = m_start[axis], extent = m_end[axis] - from;
  double lo, hi;
  getMinMax(axis, &lo, &hi);
  bool touches = false;
  for (int i : {0, 1}) {
    double const place = (i == 0 ? other.m_start : other.m_end)[axis];
    if (sides[i] != 0 || !(lo - tol < place && place < hi + tol)) continue;
    // Straight across from the end: other points of this line may be farther from it than the tolerance.
    appendParam((place - dists[i] * normal[axis] - from) / extent, params);
    touches = true;
  }
  if (touches) return FIR_VERTEX;
  if (sides[0] * sides[1] >= 0) return FIR_NONE;
  return findCrossing(other, params, tol);
}

// The other segment has its ends on both sides of this one's line.
FindIntersectionResult GQuadTreeLine::findCrossing(GQuadTreeLine const& other, Arr<double>& params, double tol) const {
  double normal[2];
  if (!findNormal(other.m_start, other.m_end, normal)) return FIR_NONE;
  double const offset = vecDot2d(normal, other.m_start);
  double const distA = vecDot2d(normal, m_start) - offset, distB = vecDot2d(normal, m_end) - offset;
  int const sideA = signOf(distA, tol), sideB = signOf(distB, tol);
  if (sideA != 0 && sideA == sideB) return FIR_NONE;
  if (sideA != 0 && sideB != 0) {
    appendParam(std::fabs(distA / (distA - distB)), params);
    return FIR_CROSSING;
  }
  if (sideA == 0) appendParam(0.0, params);
  if (sideB == 0) appendParam(1.0, params);
  return FIR_VERTEX;
}
