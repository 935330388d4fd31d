#include "curves/SimplifyCurve.h"

#include <algorithm>
#include <cmath>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

constexpr double ARC_TOL = TessDefaults::VertexEps / 10;  // how far a spline may lie from its arc

bool isBoundSpline(GCurve const& curve) {
  return curve.isBound() && (curve.curveType() == GCT_HERMITE || curve.curveType() == GCT_NURBS);
}

}

Owner<GCurve> simplifySplineCurve(GCurve const& spline) {
  if (!isBoundSpline(spline)) return A_FAIL(nullptr, 8, "Invalid input for simplifySplineCurve.");
  AffineSpan span;
  if (spline.findAffineSpan(&span)) return A_FAIL(nullptr, 8, "Could not find the affine span of a curve.");
  switch (span.dimension()) {
    case 0:
      return spline.isDegenerate(DOUBLE_EPS) ? A_FAIL(nullptr, 8, "Degenerate curve in simplifySplineCurve.")
                                             : A_FAIL(nullptr, 5, "Very short curve in simplifySplineCurve.");
    case 1:
      return simplifySplineCurveToLine(spline, &span);
    case 2:
      return simplifySplineCurveToArc(spline, &span);
    default:
      return nullptr;
  }
}

Owner<GCurve> simplifyEllipse(GCurve const& ellipse) { return simplifyEllipseToArc(ellipse); }

Owner<GCurve> simplifyCurve(GCurve const& curve) {
  if (!curve.isBound()) return A_FAIL(nullptr, 8, "Invalid input for simplifyCurve.");
  int const type = curve.curveType();
  if (type == GCT_ELLIPSE) return simplifyEllipse(curve);
  return type == GCT_HERMITE || type == GCT_NURBS ? simplifySplineCurve(curve) : nullptr;
}

Owner<GArc> simplifyEllipseToArc(GCurve const& curve) {
  auto const* ellipse = dynamic_cast<GEllipse const*>(&curve);
  if (!ellipse || !ellipse->isBound()) return A_FAIL(nullptr, 8, "Invalid input for simplifyEllipseToArc.");
  double x[3], y[3], centre[3], rx, ry, range[2];
  ellipse->getRadii(&rx, &ry);
  if (!almostEqual(rx, ry)) return nullptr;
  ellipse->getVecs(x, y, centre);
  ellipse->getEndParams(range);
  return Owner<GArc>(new GArc(centre, rx, x, y, range));
}

Owner<GLine> simplifySplineCurveToLine(GCurve const& spline, AffineSpan const* span) {
  if (!isBoundSpline(spline)) return A_FAIL(nullptr, 8, "Invalid input for simplifySplineCurveToLine.");
  AffineSpan own;
  if (!span && spline.findAffineSpan(&own))
    return A_FAIL(nullptr, 8, "Could not find the affine span of a splineCurve.");
  int const dimension = span ? span->dimension() : own.dimension();
  if (dimension == 0)
    return A_FAIL(nullptr, 8, "Invalid input for simplifySplineCurveToLine - the curve is degenerate.");
  bool isClosed = false;
  if (dimension != 1 || spline.computeCurveClosure(TessEpsCntrl(), &isClosed)) return nullptr;
  if (isClosed) return A_FAIL(nullptr, 8, "A curve is linear and doubles back on itself.");
  GLine line;
  return convertSplineToLine(&spline, &line) ? line.copy() : nullptr;
}

namespace {

// How far points in the plane turn about a centre; 0 when they don't do so steadily.
double findSweep(Arr<double[2]> const& pnts, double const* centre) {
  double sweep = 0;
  for (int i = 1; i < pnts.size(); ++i) {
    double const from[2] = {pnts[i - 1][0] - centre[0], pnts[i - 1][1] - centre[1]};
    double const to[2] = {pnts[i][0] - centre[0], pnts[i][1] - centre[1]};
    double const step = std::atan2(vecCross2d(from, to), vecDot2d(from, to));
    if (step * sweep < 0) return 0;
    sweep += step;
  }
  return sweep;
}

}

Owner<GArc> simplifySplineCurveToArc(GCurve const& spline, AffineSpan const* span) {
  if (!isBoundSpline(spline)) return A_FAIL(nullptr, 8, "Invalid input for simplifySplineCurveToArc.");
  AffineSpan own;
  if (!span && spline.findAffineSpan(&own))
    return A_FAIL(nullptr, 8, "Could not find the affine span of a splineCurve.");
  AffineSpan const& plane = span ? *span : own;
  if (plane.dimension() == 0)
    return A_FAIL(nullptr, 8, "Invalid input for simplifySplineCurveToArc - the curve is degenerate.");
  if (plane.dimension() != 2) return nullptr;
  if (!(spline.getEndParam(1) - spline.getEndParam(0) > DOUBLE_EPS))
    return A_FAIL(nullptr, 8, "Invalid input for simplifySplineCurveToArc: spline's parameter range is invalid.");

  // Three points of a flat curve always lie on a circle.
  constexpr int MIN_COUNT = 17;
  int count = 0;
  if (spline.getNumTessPnts(TessellationTols(TessDefaults::VertexEps), &count)) return nullptr;
  count = std::max(count, MIN_COUNT);
  Arr<double[2]> inPlane(count);
  for (int i = 0; i < count; ++i) {
    double pnt[3], fromOrigin[3];
    spline.evaluate(true, double(i) / (count - 1), pnt);
    vecSub(pnt, plane.origin(), fromOrigin);
    if (std::abs(vecDot(fromOrigin, plane[2])) > ARC_TOL) return nullptr;
    for (int k = 0; k < 2; ++k) inPlane[i][k] = vecDot(fromOrigin, plane[k]);
  }
  double centre[2], radius = 0, deviation = 0;
  if (fitCircleToPoints2d(inPlane, centre, &radius, &deviation) || deviation > ARC_TOL || radius <= DOUBLE_EPS)
    return nullptr;
  double const sweep = findSweep(inPlane, centre);
  if (sweep == 0) return nullptr;
  if (std::abs(sweep) > TWO_PI - DOUBLE_EPS)
    return A_FAIL(nullptr, 8, "Inconsistency in simplifySplineCurveToArc - invalid bounds for the approximating arc.");

  XYZ const arcCentre = plane.origin() + XYZ(plane[0]) * centre[0] + XYZ(plane[1]) * centre[1];
  XYZ const normal = XYZ(plane[2]) * (sweep > 0 ? 1 : -1);
  XYZ start, tangent, toStart, along;
  spline.evaluate(true, 0, start, nullptr, nullptr, tangent);
  toStart = start - arcCentre;
  vecCross(normal, toStart, along);
  if (along.unit() || !almostEqual(vecDot(along, tangent), 1)) return nullptr;
  Owner<GArc> arc(new GArc(arcCentre, normal, toStart, radius));
  arc->boundCurve(0, std::abs(sweep));
  return arc;
}
