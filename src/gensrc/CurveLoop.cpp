#include "curves/loops/CurveLoop.h"

#include "gensrc/PublicCall.h"
#include "surfaces/analytic/Plane.h"

CurveLoop::CurveLoop() { constructor_(); }

Owner<CurveLoop> CurveLoop::create(Arr<GCurve const*> const& curves) {
  PublicCall const call;
  call.checkNoHelices(curves, "curves");
  return call.translate([&] { return create_(curves); });
}

Owner<CurveLoop> CurveLoop::createViaCopy(CurveLoop const& other) {
  PublicCall const call;
  return call.translate([&] { return createViaCopy_(other); });
}

Owner<CurveLoop> CurveLoop::createViaTransform(CurveLoop const& other, Trf const& transform) {
  PublicCall const call;
  call.checkConformal(transform);
  call.checkScalePositive(transform);
  return call.translate([&] { return createViaTransform_(other, transform); });
}

Owner<CurveLoop> CurveLoop::createViaOffset(CurveLoop const& other, double offsetDist, XYZ const& normal) {
  PublicCall const call;
  return call.translate([&] { return createViaOffset_(other, offsetDist, normal); });
}

Owner<CurveLoop> CurveLoop::createViaThicken(CurveLoop* curveLoop, double thickness, XYZ const& normal) {
  PublicCall const call;
  call.checkNotNull(curveLoop, "curveLoop");
  call.checkLongEnoughForCurve(thickness, "thickness");
  call.checkArgument(curveLoop->isOpen(), "curveLoop", "the curve loop is not marked as open.");
  return call.translate([&] { return createViaThicken_(curveLoop, thickness, normal); });
}

Owner<CurveLoop> CurveLoop::createViaThicken(GCurve* pCurve, double thickness, XYZ const& normal) {
  PublicCall const call;
  call.checkNotNull(pCurve, "pCurve");
  call.checkLongEnoughForCurve(thickness, "thickness");
  call.checkNotHelical(pCurve, "pCurve");
  return call.translate([&] { return createViaThicken_(pCurve, thickness, normal); });
}

GCurve* CurveLoop::appendCopy(GCurve const* curve) {
  PublicCall const call;
  call.checkNotNull(curve, "curve");
  return appendCopy_(curve);
}

void CurveLoop::appendCopyWithValidation(GCurve const* curve) {
  PublicCall const call;
  call.checkNotNull(curve, "curve");
  call.checkNotHelical(curve, "curve");
  call.translate([&] { appendCopyWithValidation_(curve); });
}

void CurveLoop::flip() {
  PublicCall const call;
  call.translate([&] { flip_(); });
}

void CurveLoop::transform(Trf const& transform) {
  PublicCall const call;
  call.checkConformal(transform);
  call.checkScalePositive(transform);
  call.translate([&] { transform_(transform); });
}

CurveLoopCIter CurveLoop::getCurveLoopIterator() {
  PublicCall const call;
  return call.translate([&] { return getCurveLoopIterator_(); });
}

bool CurveLoop::isOpen() const {
  PublicCall const call;
  return call.translate([&] { return isOpen_(); });
}

bool CurveLoop::isCounterclockwise(XYZ const& normal) const {
  PublicCall const call;
  call.checkState(areCurvesAppropriateForCounterclockwiseDetermination_(),
                  "The curve loop is open or consists of a single unbound curve; counterclockwise determination has no "
                  "meaning.");
  return call.translate([&] { return isCounterclockwise_(normal); });
}

bool CurveLoop::hasPlane() const {
  PublicCall const call;
  return call.translate([&] { return hasPlane_(); });
}

Owner<Plane> CurveLoop::getCurveLoopPlane() const {
  PublicCall const call;
  return call.translate([&] { return getCurveLoopPlane_(); });
}

bool CurveLoop::isCurveLoopRectangular(Plane const& plane) const {
  PublicCall const call;
  return call.translate([&] { return isCurveLoopRectangular_(plane); });
}

double CurveLoop::getRectangularWidth(Plane const& plane) const {
  PublicCall const call;
  call.checkState(isCurveLoopRectangular(plane),
                  "The curve loop is not rectangular when projected to the input plane.");
  return call.translate([&] { return getRectangularWidth_(plane); });
}

double CurveLoop::getRectangularHeight(Plane const& plane) const {
  PublicCall const call;
  call.checkState(isCurveLoopRectangular(plane),
                  "The curve loop is not rectangular when projected to the input plane.");
  return call.translate([&] { return getRectangularHeight_(plane); });
}

double CurveLoop::exactLengthSlowlyComputed() const {
  PublicCall const call;
  return call.translate([&] { return exactLengthSlowlyComputed_(); });
}

bool CurveLoopCIter::moveNext() {
  PublicCall const call;
  return call.translate([&] { return moveNext_(); });
}

Owner<GCurve> CurveLoopCIter::getCurrent() const {
  PublicCall const call;
  return call.translate([&] { return getCurrent_(); });
}

void CurveLoopCIter::reset() {
  PublicCall const call;
  call.translate([&] { reset_(); });
}
