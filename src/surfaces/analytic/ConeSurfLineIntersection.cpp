// Where a line meets a cone.
#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceCurve/SurfaceCurveWorkers.h"
#include "intersection/surfaceSurface/SurfaceGap.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/ConeSurf.h"

static char const A_SOURCE[] = "ConeSurf";

namespace {

// A ruling passes the apex at the half-angle from the axis, in either sense. On a slim cone the axis itself must not pass
// for one.
bool runsAlongRuling(ConeSurf const& cone, GLine const& line) {
  double const halfAngle = std::abs(cone.getHalfAngle());
  double const toAxis = vecAngle(line.getVec(), cone.getAxis());
  double const tol = std::min(TENTH_DEGREE, halfAngle / 2);
  return std::abs(std::min(toAxis, PI - toAxis) - halfAngle) < tol && line.pntLineDist(cone.getCenter()) <= DOUBLE_EPS;
}

constexpr double TOUCHING = DOUBLE_EPS;  // rounding would split or lose a double root, also that at the apex

// Raw parameters where the line meets the double cone x^2 + y^2 = (t z)^2, in the cone's frame.
int findCrossings(ConeSurf const& cone, GLine const& line, SurfaceGap const& gauge, double roots[2]) {
  double frame[3][3], fromApex[3], p[3], d[3];
  cone.getVecs(frame[0], frame[1], frame[2], nullptr);
  vecSub(line.getOrigin(), cone.getCenter(), fromApex);
  for (int i = 0; i < 3; ++i) {
    p[i] = vecDot(fromApex, frame[i]);
    d[i] = vecDot(line.getVec(), frame[i]);
  }
  double const t = std::tan(cone.getHalfAngle()), tSqr = t * t;
  double const alongSqr = tSqr * d[2] * d[2], acrossSqr = d[0] * d[0] + d[1] * d[1];
  // Parallel to a ruling the line crosses only once: rounding alone would add a crossing far outside the model.
  constexpr double ROUNDING = 1e-12;
  bool const isParallel = std::abs(alongSqr - acrossSqr) <= ROUNDING * acrossSqr;
  double const c0 = tSqr * p[2] * p[2] - p[0] * p[0] - p[1] * p[1];
  double const c1 = 2 * (tSqr * p[2] * d[2] - p[0] * d[0] - p[1] * d[1]), c2 = isParallel ? 0 : alongSqr - acrossSqr;
  if (c2 != 0) {
    // Rounding splits a double root, or loses it.
    XYZ middle;
    SurfaceGap::Gap gap;
    roots[0] = -c1 / (2 * c2);
    line.evaluate(false, roots[0], middle);
    (void)gauge.measure(middle, &gap);
    if (std::abs(gap.size) <= TOUCHING) return 1;
  }
  return quadraticEqnRoots(c0, c1, c2, roots);
}

}

CompareSetResult intConeSurfWithLine(ConeSurf const* cone, GLine const* line, bool bounded, bool normalized,
                                     Arr<double[2]>* uvs, Arr<double>* params, Arr<double[3]>* pnts, Err* err) {
  if (uvs) uvs->clear();
  if (params) params->clear();
  if (pnts) pnts->clear();
  if (err) *err = ERR_SUCCESS;
  if (!cone || !line) return CSR_FAILURE;
  if (runsAlongRuling(*cone, *line)) return CSR_WHOLE_A;
  constexpr double FLATTEST = 3.139847324337796;
  if (std::abs(cone->getHalfAngle()) > FLATTEST)
    return A_FAIL(CSR_FAILURE, 5, "Flat ConeSurf: a plane should be used instead.");

  SurfaceGap const gauge(*cone);
  double roots[2];
  int const count = findCrossings(*cone, *line, gauge, roots);
  CompareSetResult result = CSR_DISJOINT;
  for (int i = 0; i < count; ++i) {
    double const param = normalized || bounded ? line->normalizeParam(roots[i]) : 0;
    if (bounded && (param < -DOUBLE_EPS || param > 1 + DOUBLE_EPS)) continue;
    XYZ pnt;
    SurfaceGap::Gap gap;
    line->evaluate(false, roots[i], pnt);
    (void)gauge.measure(pnt, &gap);
    bool const isBelowApex = vecDot(pnt - cone->getCenter(), cone->getAxis()) * std::cos(cone->getHalfAngle()) < 0;
    if (isBelowApex != cone->isBelowApex() && std::abs(gap.size) > TOUCHING) continue;  // on the other nappe
    double uv[2];
    Err const projected = cone->projectPntToSurf(pnt - gap.way * gap.size, uv);
    if (projected && err) *err = projected;
    if (projected && projected != ERR_SINGULAR)
      return A_FAIL(CSR_FAILURE, 5, "Error from projectPntToSurf in intConeSurfWithLine");
    result = CSR_POINTS;
    if (uvs) uvs->append(uv);
    if (params) params->append(normalized ? param : roots[i]);
    if (pnts) pnts->append(pnt);
  }
  return result;
}
