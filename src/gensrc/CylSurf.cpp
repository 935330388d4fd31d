#include "surfaces/analytic/CylSurf.h"

#include "gensrc/PublicCall.h"

CylSurf::CylSurf() = default;
CylSurf::CylSurf(CylSurf const& other) = default;

CylSurf::CylSurf(GArc const* baseCircle) {
  PublicCall().checkNotNull(baseCircle, "baseCircle");
  constructor_(baseCircle);
}

CylSurf::CylSurf(double const* xVec, double const* yVec, double const* zVec, double const* center, double radius) {
  constructor_(xVec, yVec, zVec, center, radius);
}

CylSurf::CylSurf(XYZ const& xVec, XYZ const& yVec, XYZ const& zVec, XYZ const& origin, double radius) {
  PublicCall const call;
  call.checkPositiveLength(radius, "radius");
  call.checkWithinLengthLimits(origin, "origin");
  call.checkBasis(xVec, yVec, zVec);
  constructor_(xVec, yVec, zVec, origin, radius);
}

Owner<CylSurf> CylSurf::create(Frame frameOfReference, double radius) {
  PublicCall const call;
  call.checkPositiveLength(radius, "radius");
  call.checkFrame(frameOfReference);
  return call.translate([&] { return create_(frameOfReference, radius); });
}

Frame CylSurf::getFrameOfReference() const {
  return Frame(getCenter(), getXDirProperty(), getYDirProperty(), getAxis());
}

double CylSurf::getRadiusProperty() const { return m_radius; }
