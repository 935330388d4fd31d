/*
 * Turns the normal behind a corner back by the smallest rotation between the tangents, measures
 * its angle to the normal before the corner, and derives a vector and a scalar from half that
 * angle.
 */
#include "solids/transports/CornerCorrection.h"

#include <cmath>

#include "basalt/Geometry.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "Transport";

namespace {

// The cross product must not vanish, which rules out tangents that are parallel or opposite and so
// define no corner axis.
bool areUnitFramesOfCorner(XYZ const& T0, XYZ const& T1, XYZ const& N0, XYZ const& N1) {
  XYZ axis;
  vecCross(T0, T1, axis);
  return T0.isUnit() && T1.isUnit() && N0.isUnit() && N1.isUnit() && !axis.isZero() && vecsAreOrthogonal(N0, T0) &&
         vecsAreOrthogonal(N1, T1);
}

}

Err getCornerTranportCorrectionCondition(double const* T0, double const* T1, double const* N0, double const* N1,
                                         double* vec, double* scalar) {
  if (vec) vecZero(vec);
  if (scalar) *scalar = 0;
  if (!T0 || !T1 || !N0 || !N1 || !vec || !scalar || !areUnitFramesOfCorner(T0, T1, N0, N1))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for getCornerTranportCorrectionCondition.");

  Trf turnBack;
  if (turnBack.setToMinimalTransform(T1, T0)) return A_FAIL(ERR_FAILURE, 5, "setToMinimalTransform failed.");
  XYZ turned, side, axis;
  turnBack.transformVector(N1, turned);
  if (std::abs(vecDot(turned, T0)) > DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency in getCornerTranportCorrectionCondition.");

  vecCross(T0, N0, side);
  // The angle lies between 0 and two pi, so a tiny negative twist shows up just below two pi;
  // hence the test at both ends.
  double const twist = putInRange(std::atan2(vecDot(turned, side), vecDot(turned, N0)), PI, TWO_PI);
  if (std::abs(twist) <= DOUBLE_EPS || std::abs(TWO_PI - twist) <= DOUBLE_EPS) return ERR_NOT_APPLICABLE;

  vecCross(T0, T1, axis);
  // With T0 = x, T1 = y, N0 = z and N1 = x the twist is pi/2, the vector about (0.71, 0.71, 0.71)
  // and the scalar about -0.71, below the vector's length of 1.22.
  XYZ const condition = std::cos(twist / 2) * axis + std::sin(twist / 2) * (XYZ(T0) + XYZ(T1));
  vecAdd(vec, condition, vec);
  *scalar = -(vecDot(T0, T1) + 1) * std::sin(twist / 2);
  if (std::abs(*scalar) >= condition.length())
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency in getCornerTranportCorrectionCondition.");
  return ERR_SUCCESS;
}

void setMirrorTrf(Plane const& plane, Trf* trf) {
  XYZ normal, origin;
  plane.getVecs(nullptr, nullptr, normal, origin);
  trf->setMirrorTrf(origin, normal);
}
