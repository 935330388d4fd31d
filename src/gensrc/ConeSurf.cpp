#include "surfaces/analytic/ConeSurf.h"

#include "gensrc/PublicCall.h"

static char const INVALID_ANGLE[] = "The supplied value must be not 0, lesser than PI/2 and greater than -PI/2.";

ConeSurf::ConeSurf() = default;
ConeSurf::ConeSurf(ConeSurf const& other) = default;

ConeSurf::ConeSurf(GLine const* ruling, double const* axis) {
  PublicCall const call;
  call.checkNotNull(axis, "axis");
  call.checkNotNull(ruling, "ruling");
  constructor_(ruling, axis);
}

ConeSurf::ConeSurf(double const* xVec, double const* yVec, double const* zVec, double const* apex, double halfAngle) {
  PublicCall const call;
  call.checkNotNull(xVec, "xVec");
  call.checkNotNull(yVec, "yVec");
  call.checkNotNull(zVec, "zVec");
  call.checkNotNull(apex, "origin");
  constructor_(xVec, yVec, zVec, apex, halfAngle);
}

ConeSurf::ConeSurf(XYZ const& xVec, XYZ const& yVec, XYZ const& zVec, XYZ const& origin, double halfAngle) {
  PublicCall const call;
  call.checkWithinLengthLimits(origin, "origin");
  call.checkBasis(xVec, yVec, zVec);
  call.checkArgument(isValidConeAngle(halfAngle), "halfAngle", INVALID_ANGLE);
  constructor_(xVec, yVec, zVec, origin, halfAngle);
}

Owner<ConeSurf> ConeSurf::create(Frame frameOfReference, double halfAngle) {
  PublicCall const call;
  call.checkFrame(frameOfReference);
  call.checkArgument(isValidConeAngle(halfAngle), "halfAngle", INVALID_ANGLE);
  return call.translate([&] { return create_(frameOfReference, halfAngle); });
}

bool ConeSurf::isValidConeAngle(double angle) {
  return PublicCall().translate([&] { return isValidConeAngle_(angle); });
}

Frame ConeSurf::getFrameOfReference() const {
  return Frame(getCenter(), getXDirProperty(), getYDirProperty(), getAxis());
}

double ConeSurf::getHalfAngleProperty() const { return m_halfAngle; }
