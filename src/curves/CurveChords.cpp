#include "curves/CurveChords.h"

#include <algorithm>
#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "curves/CurveJoint.h"
#include "curves/CurveKind.h"
#include "curves/crossings/CurvePair.h"
#include "curves/crossings/IntersectionPoints.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/splines/GNurbSpline.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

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

// Whether the curve is known to have neither corners nor gaps in the range.
bool hasNoBreaks(GCurve const& curve, double const range[2]) {
  int const type = curve.curveType();
  if (type != GCT_HERMITE && type != GCT_NURBS) return type != GCT_OTHER;
  auto const& spline = static_cast<GSpline const&>(curve);
  std::span<double const> const knots = spline.getSpanKnots();
  // Where a periodic spline starts anew, rounding may hide knots from the count of points, which is too low then.
  if (spline.isPeriodic() && (knots.empty() || range[0] < knots.front() || range[1] > knots.back())) return false;
  bool const isPolyline = type == GCT_NURBS && static_cast<GNurbSpline const&>(curve).getDegree() == 1;
  for (size_t i = 1; i + 1 < knots.size(); ++i) {
    if (knots[i] < knots[i + 1] && !isPolyline) continue;  // only a repeated knot may break other splines
    double before[2][3], after[2][3];
    spline.evaluateSide(knots[i], PS_BELOW, 1, before);
    spline.evaluateSide(knots[i], PS_ABOVE, 1, after);
    double const corner = vecDist(before[1], after[1]) * (range[1] - range[0]);
    if (!vecAlmostEqual(before[0], after[0]) || !(corner <= DOUBLE_EPS)) return false;
  }
  return true;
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
  return !side.withinBounds && getCurveKind(*side.curve) == CurveKind::helix &&
         std::abs(static_cast<GCylindricalHelix const&>(*side.curve).getRise()) > DOUBLE_EPS;
}

Err CurveChords::init(IntersectedCurve const& side, Outline const* reach) {
  m_curve = side.curve;
  if (Err const err = findRange(side, reach)) return err;
  bool const hasOwnBounds =
      m_curve->isBound() && m_range[0] == m_curve->getEndParam(0) && m_range[1] == m_curve->getEndParam(1);
  if (!hasOwnBounds) {
    m_standIn = m_curve->copy();
    if (!m_standIn) return ERR_FAILURE;
    m_standIn->boundCurve(m_range);
  }
  CurvePointsMap* const pMapForPoints = hasOwnBounds ? side.pMapForPoints : nullptr;
  GCurve const& curve = m_standIn ? *m_standIn : *m_curve;
  bool const isUnbroken = hasNoBreaks(curve, m_range);
  if (!pMapForPoints || !findKeptPoints(*pMapForPoints))
    if (Err const err = makePoints(curve, isUnbroken, pMapForPoints)) return err;
  if (!isUnbroken) addBreaks(curve);
  return ERR_SUCCESS;
}

Err CurveChords::makePoints(GCurve const& curve, bool isUnbroken, CurvePointsMap* pMapForPoints) {
  int numPoints;
  if (Err const err = countPoints(curve, m_range, &numPoints)) return err;
  // Three points also stand for a curve whose bends can't be measured.
  m_isSmooth = numPoints > 3 && isUnbroken;
  bool const isToBeKept = pMapForPoints && numPoints >= MIN_NUM_POINTS_TO_KEEP;
  if (m_isSmooth && !isToBeKept) {
    m_ownPoints.resize(numPoints);
    for (double* const pnt : m_ownPoints) pnt[0] = NAN;
    return ERR_SUCCESS;
  }
  m_ownPoints.reserve(numPoints);
  if (Err const err = tessellateCurveAtEqualParams(&curve, numPoints, &m_ownPoints)) return err;
  if (!isToBeKept) return ERR_SUCCESS;
  Arr<double[3]>& kept = (*pMapForPoints)[m_curve];
  kept.swap(m_ownPoints);
  m_points = &kept;
  return ERR_SUCCESS;
}

// A chord from step to step may cut corners off or lead across a gap. Where it doesn't, it stays as it is.
void CurveChords::addBreaks(GCurve const& curve) {
  Arr<double> params;
  Arr<double[3]> points;
  auto const append = [&](double param, double const* pnt) {
    params.append(param);
    points.append(pnt);
  };
  // The first and the last chord go on beyond the curve's ends, and need a length for that.
  double const last = m_range[1] - DOUBLE_EPS;
  double knot = curve.getNextKnot(m_range[0] + DOUBLE_EPS);
  for (int i = 0; i < size(); ++i) {
    append(getParam(i), getPoint(i));
    int const numBefore = params.size();
    bool isFollowed = true;
    for (double const end = std::min(getParam(i + 1), last); knot <= end; knot = curve.getNextKnot(knot)) {
      CurveJoint const joint(curve, knot);
      if (joint.hasGap()) append(joint.params[0], joint.pnts[0]);
      append(joint.params[1], joint.pnts[1]);
      // A corner may lie on the chord at quite another parameter: the search for a crossing near it would start far away.
      double const share = (knot - getParam(i)) / (getParam(i + 1) - getParam(i));
      XYZ onChord;
      vecLinCom(1 - share, getPoint(i), share, getPoint(i + 1), onChord);
      isFollowed = isFollowed && !joint.hasGap() && vecDist(onChord, joint.pnts[1]) <= TessEpsCntrl().getTessTol();
    }
    if (!isFollowed) continue;
    params.resize(numBefore);
    points.resize(numBefore);
  }
  if (params.size() == size()) return;
  append(getParam(size()), getPoint(size()));
  m_params.swap(params);
  m_ownPoints.swap(points);
  m_points = &m_ownPoints;
}

Err CurveChords::findRange(IntersectedCurve const& side, Outline const* reach) {
  if (reach) {
    findRangeAtBox(static_cast<GCylindricalHelix const&>(*m_curve), *reach, m_range);
    return ERR_SUCCESS;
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

// A curve may have gone and another one taken its place in memory: then the points are not its own.
bool CurveChords::findKeptPoints(CurvePointsMap const& kept) {
  auto const found = kept.find(m_curve);
  if (found == kept.end() || found->second.size() < MIN_NUM_POINTS_TO_KEEP) return false;
  Arr<double[3]> const& points = found->second;
  int const last = points.size() - 1;
  for (int const i : {0, last / 3, last}) {
    double pnt[3];
    m_curve->evaluate(true, double(i) / last, pnt);
    if (!vecAlmostEqual(pnt, points[i])) return false;
  }
  m_points = &points;
  return true;
}

double const* CurveChords::getPoint(int i) const {
  if (m_points != &m_ownPoints) return (*m_points)[i];
  double* const pnt = m_ownPoints[i];
  if (std::isnan(pnt[0])) (m_standIn ? *m_standIn : *m_curve).evaluate(/*normalized=*/true, double(i) / size(), pnt);
  return pnt;
}

double CurveChords::getParam(double chord) const {
  if (m_params.empty()) return std::lerp(m_range[0], m_range[1], chord / size());
  int const i = std::clamp(static_cast<int>(chord), 0, size() - 1);
  return std::lerp(m_params[i], m_params[i + 1], chord - i);
}

bool CurveChords::haveLength() const {
  for (int i = 0; i < size(); ++i)
    if (vecDist(getPoint(i), getPoint(i + 1)) > DOUBLE_EPS) return true;
  return false;
}

Outline CurveChords::getBox() const {
  Outline box;
  for (int i = 0; i <= size(); ++i) box.addPoint(getPoint(i));
  return box;
}

// The distance grows with the square of the length.
double CurveChords::getStray(int first, int end) const {
  double const length = end - first;
  return length == 1 ? 0 : length * length * TessEpsCntrl().getTessTol();
}

Outline CurveChords::getBox(int first, int end) const {
  Outline box;
  for (int i = first; i <= end; i += m_isSmooth ? end - first : 1) box.addPoint(getPoint(i));
  if (m_isSmooth) box.addMargin(getStray(first, end));
  return box;
}
