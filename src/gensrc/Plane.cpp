#include "surfaces/analytic/Plane.h"

#include "gensrc/PublicCall.h"

Plane::Plane() { constructor_(); }
Plane::Plane(Plane const& other) : Surface(other) { constructor_(other); }
Plane::Plane(double const* xVec, double const* yVec, double const* zVec, double const* origin) {
  constructor_(xVec, yVec, zVec, origin);
}
Plane::Plane(double const* xVec, double const* yVec, double const* origin) { constructor_(xVec, yVec, origin); }
Plane::Plane(double const* normal, double const* origin) { constructor_(normal, origin); }

Owner<Plane> Plane::create(Frame const& frameOfReference) {
  PublicCall const call;
  call.checkFrame(frameOfReference);
  return call.translate([&] { return create_(frameOfReference); });
}

Owner<Plane> Plane::createByNormalAndOrigin(XYZ normal, XYZ origin) {
  PublicCall const call;
  call.checkWithinLengthLimits(origin, "origin");
  call.checkNotZero(normal, "normal");
  return call.translate([&] { return createByNormalAndOrigin_(normal, origin); });
}

Owner<Plane> Plane::createByOriginAndBasis(XYZ origin, XYZ basisX, XYZ basisY) {
  PublicCall const call;
  call.checkWithinLengthLimits(origin, "origin");
  call.checkUnit(basisX, "basisX");
  call.checkUnit(basisY, "basisY");
  call.checkOrthogonal(basisX, basisY, "basisX", "basisY");
  return call.translate([&] { return createByOriginAndBasis_(origin, basisX, basisY); });
}

Owner<Plane> Plane::createByThreePoints(XYZ point1, XYZ point2, XYZ point3) {
  PublicCall const call;
  call.checkWithinLengthLimits(point1, "point1");
  call.checkWithinLengthLimits(point2, "point2");
  call.checkWithinLengthLimits(point3, "point3");
  return call.translate([&] { return createByThreePoints_(point1, point2, point3); });
}

XYZ Plane::getNormalProperty() const { return getNorm(); }
XYZ Plane::getOriginProperty() const { return getOrigin(); }
XYZ Plane::getXVecProperty() const { return getXDir(); }
XYZ Plane::getYVecProperty() const { return getYDir(); }
