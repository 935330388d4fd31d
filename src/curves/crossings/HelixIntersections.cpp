// Helices with curves of any kind, which meet the helix where they pass its cylinder.
#include <algorithm>
#include <cmath>
#include <limits>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/diagnostics/Validation.h"
#include "curves/CurveKind.h"
#include "curves/crossings/CurveIntersectionWorkers.h"
#include "curves/crossings/CurvePair.h"
#include "curves/crossings/RefineCurveIntersection.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/CylSurf.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

constexpr double MAX_NUM_TURNS = 16777216;

GCylindricalHelix const& getHelix(CurvePair const& pair) {
  return static_cast<GCylindricalHelix const&>(*pair.first.curve);
}

// Keeps the numbers k for which start + k step lies within the bounds that count.
Err limitTurns(IntersectedCurve const& side, double start, double step, Interval* turns) {
  if (!side.withinBounds) return ERR_SUCCESS;
  Interval own;
  for (int end = 0; end < 2; ++end) own.add((side.curve->getEndParam(end) - start) / step);
  if (std::max(-own.m_lo, own.m_hi) > std::numeric_limits<int>::max())
    return A_FAIL(ERR_FAILURE, 8, "Shift count exceeds limits of int type.");
  double const slack = DOUBLE_EPS / std::abs(step);
  turns->m_lo = std::max(turns->m_lo, std::ceil(own.m_lo - slack));
  turns->m_hi = std::min(turns->m_hi, std::floor(own.m_hi + slack));
  return ERR_SUCCESS;
}

// The line runs along the axis on the cylinder, and so meets the helix once in every turn.
CompareSetResult intersectWithRuling(CurvePair const& pair) {
  GCylindricalHelix const& helix = getHelix(pair);
  auto const& line = static_cast<GLine const&>(*pair.second.curve);
  if (!helix.isBound() && !line.isBound())
    return A_FAIL(CSR_FAILURE, 8, "Invalid input in intersectHelixWithLineOverSameCylinder");
  if (!pair.first.withinBounds && !pair.second.withinBounds)
    return A_FAIL(CSR_FAILURE, 8, "Atleast one withinBounds should be true in intersectHelixWithLineOverSameCylinder");
  if (std::abs(helix.getRise()) <= DOUBLE_EPS) return A_FAIL(CSR_FAILURE, 8, "Invalid Pitch");
  XYZ x, y, axis, base;
  helix.getVecs(x, y, axis, base);
  XYZ const fromBase = XYZ(line.getOrigin()) - base;
  double const angle = std::atan2(vecDot(fromBase, y), vecDot(fromBase, x));
  double const sense = vecDot(line.getVec(), axis) > 0 ? 1 : -1;
  double const lineStart = sense * (helix.getRise() * angle - vecDot(fromBase, axis));
  double const lineStep = sense * helix.getRise() * TWO_PI;

  Interval turns(-MAX_NUM_TURNS, MAX_NUM_TURNS);
  if (limitTurns(pair.first, angle, TWO_PI, &turns) || limitTurns(pair.second, lineStart, lineStep, &turns))
    return A_FAIL(CSR_FAILURE, 8, "Unexpected error in intersectHelixWithLineOverSameCylinder");
  if (turns.isEmpty()) return CSR_DISJOINT;
  for (double turn = turns.m_lo; turn <= turns.m_hi; ++turn) {
    double pnt[3];
    line.evaluate(false, lineStart + lineStep * turn, pnt);
    pair.append(angle + TWO_PI * turn, lineStart + lineStep * turn, pnt);
  }
  return CSR_POINTS;
}

// The circle runs around the axis on the cylinder, and so meets the helix at its own height.
CompareSetResult intersectWithCrossSection(CurvePair const& pair) {
  GCylindricalHelix const& helix = getHelix(pair);
  if (std::abs(helix.getRise()) <= DOUBLE_EPS)
    return A_FAIL(CSR_FAILURE, 8, "Invalid pitch over 2PI in intersectHelixWithArcOverSameCylinder");
  XYZ axis, base, pnt;
  helix.getVecs(nullptr, nullptr, axis, base);
  auto const& arc = static_cast<GArc const&>(*pair.second.curve);
  double const param = vecDot(XYZ(arc.getCenter()) - base, axis) / helix.getRise();
  double arcParam;
  helix.evaluate(false, param, pnt);
  (void)arc.projectPoint(pnt, nullptr, &arcParam);
  if (!pair.first.accepts(param) || !pair.second.accepts(arcParam)) return CSR_DISJOINT;
  pair.append(param, arcParam, pnt);
  return CSR_POINTS;
}

// A curve that all but touches the cylinder lies on it for a while, and may meet the helix anywhere there. Other meetings,
// to which the way may lead as well, have hits of their own.
bool moveHitToHelix(CurvePair const& pair, double tol, double* helixParam, double* param, Arr<double[3]>* hits, int i) {
  double dist;
  XYZ meeting;
  if (refineProjectedCurveIntersection(&getHelix(pair), pair.second.curve, nullptr, helixParam, param, pair.tols,
                                       meeting, &dist) ||
      !(dist < tol) || !pair.second.accepts(*param))
    return false;
  double const near = pair.getTol(TessDefaults::VertexEps);
  for (int k = 0; k < hits->size(); ++k)
    if (k != i && vecDist((*hits)[k], meeting) < near) return false;
  std::copy_n(&meeting.x, 3, (*hits)[i]);
  return true;
}

CompareSetResult intersectThroughCylinder(CurvePair const& pair) {
  GCylindricalHelix const& helix = getHelix(pair);
  XYZ x, y, axis, base;
  helix.getVecs(x, y, axis, base);
  if (!DoubleValidation::isPositiveLength_(helix.getRadius()) || !XYZValidation::isWithinLengthLimits_(base))
    return A_FAIL(CSR_FAILURE, 8, "Invalid cylinder in intersectCylindricalHelixWithCurve");
  CylSurf const cylinder(x, y, axis, base, helix.getRadius());
  Arr<double> params;
  Arr<double[3]> pnts;
  CompareSetResult const onCylinder =
      intersectSurfWithCurve(&cylinder, pair.second.curve, pair.second.withinBounds, false, nullptr, &params, &pnts);
  if (onCylinder == CSR_WHOLE_A || onCylinder == CSR_FAILURE) {
    // A spline may also run along the cylinder for a while only.
    CurveKind const kind = getCurveKind(*pair.second.curve);
    if (kind == CurveKind::line) return onCylinder == CSR_FAILURE ? onCylinder : intersectWithRuling(pair);
    if (kind == CurveKind::arc) return onCylinder == CSR_FAILURE ? onCylinder : intersectWithCrossSection(pair);
    return intersectComplexCurveWithCurve(pair);
  }
  if (onCylinder != CSR_POINTS) return onCylinder;

  double const tol = pair.getTol(DOUBLE_EPS);
  CompareSetResult result = CSR_DISJOINT;
  for (int i = 0; i < params.size(); ++i) {
    double param, dist;
    if (helix.projectPoint(pnts[i], nullptr, &param, /*normalized=*/false, &dist)) continue;
    if (!(dist < tol) && !moveHitToHelix(pair, tol, &param, &params[i], &pnts, i)) continue;
    if (!pair.first.accepts(param)) continue;
    pair.append(param, params[i], pnts[i]);
    result = CSR_POINTS;
  }
  return result;
}

}

CompareSetResult intersectCylindricalHelixWithCurve(CurvePair const& pair) {
  if (pair.first.pMapForPoints || pair.second.pMapForPoints)
    A_WARN(8, "pMapForPoints is not yet handled in intersectCylindricalHelixWithCurve");
  if (getCurveKind(*pair.second.curve) == CurveKind::helix) {
    auto const& other = static_cast<GCylindricalHelix const&>(*pair.second.curve);
    // Of two helices, callers know the codes for a whole curve the other way round than of lines and circles.
    if (cylindricalHelixesAreCoincident(&getHelix(pair), &other, nullptr, nullptr, nullptr, pair.tols))
      return compareOnOneCarrier(pair.swapped(), /*touchingEndsCount=*/true);
    // Nothing but a chord search can follow an endless curve.
    if (!pair.second.withinBounds) return intersectComplexCurveWithCurve(pair);
  }
  return intersectThroughCylinder(pair);
}
