#include "curves/CurveChords.h"

#include <algorithm>
#include <bit>

#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/LinesAndPlanes.h"
#include "curves/CurveKind.h"
#include "curves/crossings/CurvePair.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GLine.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

constexpr double LENGTH_BEYOND_ENDS = 0.1;
constexpr int MIN_NUM_POINTS_TO_KEEP = 11;  // fewer are made as fast as found

// Counts never exceed this, whatever a curve needs: a longer one is counted in parts.
constexpr int GREATEST_COUNT = 10001;
constexpr int MOST_PARTS = 64;

Err countPoints(GCurve const& curve, double const range[2], int* count) {
  for (int numParts = 1; numParts <= MOST_PARTS; numParts *= 2) {
    int most = 3;
    for (int i = 0; i < numParts; ++i) {
      double const part[2] = {std::lerp(range[0], range[1], double(i) / numParts),
                              std::lerp(range[0], range[1], double(i + 1) / numParts)};
      int inPart = 3;
      if (curve.getNumTessPnts(TessellationTols(), &inPart, part))
        A_WARN(5, "getNumTessPnts failed in intersectComplexCurveWithCurve.");
      most = std::max(most, inPart);
    }
    *count = numParts * (most - 1) + 1;
    if (most < GREATEST_COUNT) return ERR_SUCCESS;
  }
  return A_FAIL(ERR_TOO_LARGE, 5, "A curve is too long for its bends in intersectComplexCurveWithCurve.");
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
  if (Err const err = findRange(side, reach)) return err;
  findEnds();
  if (!side.withinBounds && !m_isWhole && !isClosed(TessEpsCntrl().getVertexEps())) {
    extendRange();
    findEnds();
  }
  CurvePointsMap* const pMapForPoints = side.withinBounds ? side.pMapForPoints : nullptr;
  if (pMapForPoints) findKeptPoints(*pMapForPoints);
  if (!m_keptPoints) {
    int numPoints;
    if (Err const err = countPoints(*m_curve, m_range, &numPoints)) return err;
    m_numChords = numPoints - 1;
    if (pMapForPoints) keepPoints(pMapForPoints);
  }

  int const numBoxes = 2 * int(std::bit_ceil(unsigned(m_numChords + MAX_CHORDS_IN_LEAF - 1) / MAX_CHORDS_IN_LEAF));
  m_boxes.resize(numBoxes);
  m_firstPoints.resize(numBoxes);
  std::fill(m_firstPoints.begin(), m_firstPoints.end(), -1);
  buildBox(getWhole());
  return ERR_SUCCESS;
}

Err CurveChords::findRange(IntersectedCurve const& side, Outline const* reach) {
  if (reach && getCurveKind(*m_curve) == CurveKind::helix) {
    findRangeAtBox(static_cast<GCylindricalHelix const&>(*m_curve), *reach, m_range);
    return ERR_SUCCESS;
  }
  if (reach) {
    auto const& line = static_cast<GLine const&>(*m_curve);
    bool const isNear =
        lineIntersectBox(line.getOrigin(), line.getVec(), 0, reach->m_min, reach->m_max, &m_range[1], &m_range[0]);
    return isNear ? ERR_SUCCESS : ERR_OUTSIDE;
  }
  if (Err const err = m_curve->getGeomParamRange(m_range)) return A_FAIL(err, 5, "Inappropriate call to getEndParams.");
  double period;
  if (!side.withinBounds && m_curve->isParamCyclic(&period)) {
    double const middle = (m_range[0] + m_range[1]) / 2;
    m_range[0] = middle - period / 2;
    m_range[1] = middle + period / 2;
  }
  return ERR_SUCCESS;
}

void CurveChords::extendRange() {
  for (int end = 0; end < 2; ++end) {
    double D1[3];
    m_curve->evaluate(false, m_range[end], nullptr, D1);
    double const speed = vecLength(D1);
    if (speed > DOUBLE_EPS) m_range[end] += (end ? 1 : -1) * LENGTH_BEYOND_ENDS / speed;
  }
}

void CurveChords::findEnds() {
  for (int end = 0; end < 2; ++end) m_curve->evaluate(false, m_range[end], m_ends[end]);
}

// A curve may have gone and another one taken its place in memory: then the points are not its own.
void CurveChords::findKeptPoints(CurvePointsMap const& kept) {
  auto const found = kept.find(m_curve);
  if (found == kept.end() || found->second.size() < MIN_NUM_POINTS_TO_KEEP) return;
  Arr<double[3]> const& points = found->second;
  m_numChords = points.size() - 1;
  for (int const i : {0, m_numChords / 3, m_numChords}) {
    double pnt[3];
    m_curve->evaluate(false, getParam(i), pnt);
    if (!vecAlmostEqual(pnt, points[i])) return;
  }
  m_keptPoints = &points;
}

void CurveChords::keepPoints(CurvePointsMap* pMapForPoints) {
  if (m_numChords + 1 < MIN_NUM_POINTS_TO_KEEP) return;
  Arr<double[3]>& points = (*pMapForPoints)[m_curve];
  points.resize(m_numChords + 1);
  for (int i = 0; i <= m_numChords; ++i) m_curve->evaluate(false, getParam(i), points[i]);
  m_keptPoints = &points;
}

double const (*CurveChords::getPoints(Part const& leaf))[3] {
  if (m_keptPoints) return m_keptPoints->begin() + leaf.first;
  int& first = m_firstPoints[leaf.box];
  if (first < 0) {
    first = m_points.size();
    for (int i = 0; i <= leaf.count; ++i) m_curve->evaluate(false, getParam(leaf.first + i), m_points.extend());
  }
  return m_points.begin() + first;
}

bool CurveChords::holds(double param, double tol) const {
  int const end = param < m_range[0] ? 0 : 1;
  if (m_isWhole || (end ? param <= m_range[1] + DOUBLE_EPS : param >= m_range[0] - DOUBLE_EPS)) return true;
  double pnt[3];
  m_curve->evaluate(false, param, pnt);
  return vecDist(pnt, m_ends[end]) <= tol;
}

void CurveChords::buildBox(Part const& part) {
  Outline& box = m_boxes[part.box];
  if (!part.isLeaf()) {
    for (int k = 0; k < 2; ++k) {
      Part const half = part.getHalf(k);
      buildBox(half);
      box.add(m_boxes[half.box]);
    }
    return;
  }
  if (!m_keptPoints &&
      !m_curve->computeSegmentBBox(getParam(part.first), getParam(part.first + part.count), box.m_min, box.m_max))
    return;
  double const(*points)[3] = getPoints(part);
  for (int i = 0; i <= part.count; ++i) box.addPoint(points[i]);
}
