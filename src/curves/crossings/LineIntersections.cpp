// Lines with lines, circles and ellipses.
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/Conic.h"
#include "curves/crossings/CurveIntersectionWorkers.h"
#include "curves/crossings/CurvePair.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GLine.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

// Which ends of the shorter segment lie on the longer one decides how they meet.
CompareSetResult compareCollinearSegments(CurvePair const& pair, GLine const& line1, GLine const& line2) {
  bool const firstIsLonger = line1.approxLength() > line2.approxLength() + DOUBLE_EPS;
  GLine const &longer = firstIsLonger ? line1 : line2, &shorter = firstIsLonger ? line2 : line1;
  int numEndsOn = 0, touchingEnd = 0;
  for (int end = 0; end < 2; ++end) {
    double pnt[3], dist;
    bool inside;
    shorter.getEnd(end, pnt);
    if (longer.projectPoint(pnt, nullptr, nullptr, /*normalized=*/false, &dist, &inside) || !inside ||
        dist >= DOUBLE_EPS)
      continue;
    ++numEndsOn;
    touchingEnd = end;
  }
  if (numEndsOn == 0) return CSR_DISJOINT;
  if (numEndsOn == 2) return CSR_OVERLAP;

  double pnt[3];
  shorter.getEnd(touchingEnd, pnt);
  for (int end = 0; end < 2; ++end) {
    double longerEnd[3];
    longer.getEnd(end, longerEnd);
    if (!vecAlmostEqual(pnt, longerEnd)) continue;
    double const onLonger = longer.getEndParam(end), onShorter = shorter.getEndParam(touchingEnd);
    pair.append(firstIsLonger ? onLonger : onShorter, firstIsLonger ? onShorter : onLonger,
                firstIsLonger ? longerEnd : pnt);
    return CSR_WHOLE_A;
  }
  return CSR_OVERLAP;
}

CompareSetResult compareParallelLines(CurvePair const& pair, GLine const& line1, GLine const& line2, double dist) {
  if (pair.first.withinBounds && pair.second.withinBounds) return compareCollinearSegments(pair, line1, line2);
  return dist < DOUBLE_EPS ? pair.getOverlapResult() : CSR_DISJOINT;
}

// A line as the conic sees it: along x, along y and out of the plane.
class LineSeenByConic {
 public:
  LineSeenByConic(GLine const& line, Conic const& conic) : m_conic(conic), m_dir(conic.getCoords(line.getVec())) {
    // From the point nearest to the centre: the line's own origin may be far away, where the least tilt counts.
    XYZ const fromCentre = conic.getCoords(XYZ(line.getOrigin()) - conic.getCentre());
    m_start = -vecDot(fromCentre, m_dir);
    m_origin = fromCentre + m_dir * m_start;
  }

  bool isParallel() const { return std::abs(m_dir.z) <= DOUBLE_EPS; }
  bool isInPlane() const {
    double const rise = isParallel() ? 0 : std::abs(m_dir.z) * m_conic.getLargerRadius();
    return std::abs(m_origin.z) + rise <= DOUBLE_EPS;
  }
  double getParamInPlane() const { return m_start - m_origin.z / m_dir.z; }
  int cross(double params[2]) const {
    int const count = m_conic.crossLine(UV(m_origin), UV(m_dir), params);
    for (int i = 0; i < count; ++i) params[i] += m_start;
    return count;
  }
  UV getCoordsAt(double param) const { return UV(m_origin + m_dir * (param - m_start)); }

 private:
  Conic const& m_conic;
  XYZ m_dir, m_origin;
  double m_start;
};

// The line leaves the conic's plane, so that they meet in one point or none.
CompareSetResult intersectAcrossPlane(CurvePair const& pair, double lineParam, double tol) {
  if (!pair.first.accepts(lineParam)) return CSR_DISJOINT;
  double pnt[3], foot[3], param, dist;
  pair.first.curve->evaluate(false, lineParam, pnt);
  Err const err = pair.second.curve->projectPoint(pnt, foot, &param, false, &dist);
  if (dist > tol) return CSR_DISJOINT;
  if (err) return A_FAIL(CSR_DISJOINT, 8, "is projectErr handled properly?");
  if (!pair.second.accepts(param)) return CSR_DISJOINT;
  pair.append(lineParam, param, foot);
  return CSR_POINTS;
}

}

CompareSetResult intersectTwoLines(CurvePair const& pair, bool findLineOverlaps) {
  auto const &line1 = static_cast<GLine const&>(*pair.first.curve),
             &line2 = static_cast<GLine const&>(*pair.second.curve);
  double param1, param2, dist;
  if (lineXline(&line1, &line2, &param1, &param2, &dist))
    return findLineOverlaps ? compareParallelLines(pair, line1, line2, dist) : CSR_DISJOINT;
  if (dist > pair.getTol(DOUBLE_EPS) || !pair.first.accepts(param1) || !pair.second.accepts(param2))
    return CSR_DISJOINT;
  double pnt[3];
  line1.evaluate(false, param1, pnt);
  pair.append(param1, param2, pnt);
  return CSR_POINTS;
}

CompareSetResult intersectLineWithConic(CurvePair const& pair) {
  auto const& line = static_cast<GLine const&>(*pair.first.curve);
  Conic const conic(*pair.second.curve);
  bool const isCircle = pair.second.curve->curveType() == GCT_ARC;
  bool const isSingular = conic.getSmallerRadius() <= DOUBLE_EPS;
  if (isSingular && !isCircle) return A_FAIL(CSR_FAILURE, 5, "Singular conic");
  LineSeenByConic const seen(line, conic);
  if (!seen.isInPlane())
    return seen.isParallel() ? CSR_DISJOINT
                             : intersectAcrossPlane(pair, seen.getParamInPlane(), pair.getTol(DOUBLE_EPS));

  double crossings[2];
  int const count = seen.cross(crossings);
  if (count && isSingular && (pair.second.withinBounds || pair.second.params))
    return A_FAIL(CSR_FAILURE, 8,
                  "Circle with zero radius in intersectLineWithCircle, with circle parameters requested.");
  CompareSetResult result = CSR_DISJOINT;
  for (int i = 0; i < count; ++i) {
    double const param = conic.getParam(seen.getCoordsAt(crossings[i]));
    if (!pair.first.accepts(crossings[i]) || !pair.second.accepts(param)) continue;
    double pnt[3];
    line.evaluate(false, crossings[i], pnt);
    pair.append(crossings[i], param, pnt);
    result = CSR_POINTS;
  }
  return result;
}
