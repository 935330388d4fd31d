#include "curves/CurveChords.h"

#include <algorithm>
#include <bit>

#include "basalt/LinesAndPlanes.h"
#include "basalt/Reports.h"
#include "curves/CurveKind.h"
#include "curves/CurvePair.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/GCylindricalHelix.h"
#include "pictor/curves/GLine.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

constexpr double LENGTH_BEYOND_ENDS = 0.1;
constexpr int MIN_NUM_POINTS_TO_KEEP = 11;  // fewer are made as fast as found

// Counts never exceed this, whatever a curve needs: a longer one is counted in parts.
constexpr int GREATEST_COUNT = 10001;
constexpr int MOST_PARTS = 64;

int countPoints(GCurve const& curve, double const range[2]) {
  for (int numParts = 1;; numParts *= 2) {
    int count = 3;
    for (int i = 0; i < numParts; ++i) {
      double const part[2] = {std::lerp(range[0], range[1], double(i) / numParts),
                              std::lerp(range[0], range[1], double(i + 1) / numParts)};
      int inPart = 3;
      if (curve.getNumTessPnts(TessellationTols(), &inPart, part))
        A_WARN(5, "getNumTessPnts failed in intersectComplexCurveWithCurve.");
      count = std::max(count, inPart);
    }
    if (count < GREATEST_COUNT || numParts == MOST_PARTS) return numParts * (count - 1) + 1;
  }
}

// The parameters at which the helix is as high above its base as the box.
void findRangeAtBox(GCylindricalHelix const& helix, Outline const& box, double range[2]) {
  XYZ axis, base;
  helix.getVecs(nullptr, nullptr, axis, base);
  Interval heights;
  for (int k = 0; k < 8; ++k) heights.add(vecDot(box.getCorner(k) - base, axis));
  double const rise = helix.getRise();
  range[0] = std::min(heights.m_lo / rise, heights.m_hi / rise);
  range[1] = std::max(heights.m_lo / rise, heights.m_hi / rise);
}

}

bool CurveChords::isEndless(IntersectedCurve const& side) {
  CurveKind const kind = getCurveKind(*side.curve);
  if (side.withinBounds) return false;
  return kind == CurveKind::line ||
         (kind == CurveKind::helix &&
          std::abs(static_cast<GCylindricalHelix const&>(*side.curve).getRise()) > DOUBLE_EPS);
}

Err CurveChords::init(IntersectedCurve const& side, Outline const* reach) {
  m_curve = side.curve;
  m_isWhole = !side.withinBounds && (reach || m_curve->isParamCyclic());
  double range[2];
  if (Err const err = findRange(side, reach, range)) return err;
  sample(side.pMapForPoints, range);
  if (!side.withinBounds && !m_isWhole && !isClosed(TessEpsCntrl().getVertexEps())) extend();
  int const numChords = m_points.size() - 1;
  for (int i = 0; i < numChords; ++i) m_longest = std::max(m_longest, vecDist(m_points[i], m_points[i + 1]));
  m_boxes.resize(2 * int(std::bit_ceil(unsigned(numChords + 3) / 4)));
  buildBox(getWhole());
  return ERR_SUCCESS;
}

Err CurveChords::findRange(IntersectedCurve const& side, Outline const* reach, double range[2]) const {
  double period;
  if (!side.withinBounds && m_curve->isParamCyclic(&period)) {
    if (Err const err = m_curve->getGeomParamRange(range)) return err;
    double const middle = (range[0] + range[1]) / 2;
    range[0] = middle - period / 2;
    range[1] = middle + period / 2;
    return ERR_SUCCESS;
  }
  if (!reach) {
    Err const err = m_curve->getGeomParamRange(range);
    if (err) A_WARN(5, "Inappropriate call to getEndParams.");
    return err;
  }
  if (getCurveKind(*m_curve) == CurveKind::helix) {
    findRangeAtBox(static_cast<GCylindricalHelix const&>(*m_curve), *reach, range);
    return ERR_SUCCESS;
  }
  auto const& line = static_cast<GLine const&>(*m_curve);
  bool const isNear =
      lineIntersectBox(line.getOrigin(), line.getVec(), 0, reach->m_min, reach->m_max, &range[1], &range[0]);
  return isNear ? ERR_SUCCESS : ERR_OUTSIDE;
}

void CurveChords::sample(CurvePointsMap* pMapForPoints, double const range[2]) {
  double bounds[2];
  m_curve->getEndParams(bounds);
  bool const mayKeep = pMapForPoints && m_curve->isBound() && bounds[0] == range[0] && bounds[1] == range[1];
  auto const kept = mayKeep ? pMapForPoints->find(m_curve) : CurvePointsMap::iterator();
  if (mayKeep && kept != pMapForPoints->end() && kept->second.size() > 1) {
    m_points = kept->second;
  } else {
    int const count = countPoints(*m_curve, range);
    m_points.resize(count);
    for (int i = 0; i < count; ++i)
      m_curve->evaluate(false, std::lerp(range[0], range[1], double(i) / (count - 1)), m_points[i]);
    if (mayKeep && count >= MIN_NUM_POINTS_TO_KEEP) (*pMapForPoints)[m_curve] = m_points;
  }
  int const last = m_points.size() - 1;
  m_params.resize(last + 1);
  for (int i = 0; i <= last; ++i) m_params[i] = std::lerp(range[0], range[1], double(i) / last);
}

void CurveChords::extend() {
  for (int end = 0; end < 2; ++end) {
    double D1[3], pnt[3];
    m_curve->evaluate(false, getEndParam(end), nullptr, D1);
    double const speed = vecLength(D1);
    if (speed <= DOUBLE_EPS) continue;
    double const param = getEndParam(end) + (end ? 1 : -1) * LENGTH_BEYOND_ENDS / speed;
    m_curve->evaluate(false, param, pnt);
    m_params.insert(end ? m_params.size() : 0, param);
    m_points.insert(end ? m_points.size() : 0, pnt);
  }
}

bool CurveChords::holds(double param, double tol) const {
  int const end = param < getEndParam(0) ? 0 : 1;
  if (m_isWhole || (end ? param <= getEndParam(1) + DOUBLE_EPS : param >= getEndParam(0) - DOUBLE_EPS)) return true;
  double pnt[3];
  m_curve->evaluate(false, param, pnt);
  return vecDist(pnt, getEnd(end)) <= tol;
}

void CurveChords::buildBox(Part const& part) {
  Outline& box = m_boxes[part.box];
  if (part.isLeaf()) {
    for (int i = 0; i <= part.count; ++i) box.addPoint(m_points[part.first + i]);
    return;
  }
  for (int k = 0; k < 2; ++k) {
    Part const half = part.getHalf(k);
    buildBox(half);
    box.add(m_boxes[half.box]);
  }
}
