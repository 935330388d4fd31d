#include "curves/distance/ClosestPointsPairBetweenTwoCurves.h"

#include "gensrc/PublicCall.h"

ClosestPointsPairBetweenTwoCurves::ClosestPointsPairBetweenTwoCurves() = default;
ClosestPointsPairBetweenTwoCurves::ClosestPointsPairBetweenTwoCurves(ClosestPointsPairBetweenTwoCurves const& other) =
    default;

XYZ ClosestPointsPairBetweenTwoCurves::getXYZPointOnFirstCurve() const {
  PublicCall const call;
  return call.translate([&] { return getXYZPointOnFirstCurve_(); });
}

XYZ ClosestPointsPairBetweenTwoCurves::getXYZPointOnSecondCurve() const {
  PublicCall const call;
  return call.translate([&] { return getXYZPointOnSecondCurve_(); });
}

double ClosestPointsPairBetweenTwoCurves::getParameterOnFirstCurve() const {
  PublicCall const call;
  return call.translate([&] { return getParameterOnFirstCurve_(); });
}

double ClosestPointsPairBetweenTwoCurves::getParameterOnSecondCurve() const {
  PublicCall const call;
  return call.translate([&] { return getParameterOnSecondCurve_(); });
}

double ClosestPointsPairBetweenTwoCurves::getDistance() const {
  PublicCall const call;
  return call.translate([&] { return getDistance_(); });
}

void ClosestPointsPairBetweenTwoCurves::setXYZPointOnFirstCurve(XYZ const& point) {
  PublicCall const call;
  call.translate([&] { setXYZPointOnFirstCurve_(point); });
}

void ClosestPointsPairBetweenTwoCurves::setXYZPointOnSeconCurve(XYZ const& point) {
  PublicCall const call;
  call.translate([&] { setXYZPointOnSeconCurve_(point); });
}

void ClosestPointsPairBetweenTwoCurves::setParameterOnFirstCurve(double param) {
  PublicCall const call;
  call.translate([&] { setParameterOnFirstCurve_(param); });
}

void ClosestPointsPairBetweenTwoCurves::setParameterOnSecondCurve(double param) {
  PublicCall const call;
  call.translate([&] { setParameterOnSecondCurve_(param); });
}

void ClosestPointsPairBetweenTwoCurves::setDistance(double distance) {
  PublicCall const call;
  call.translate([&] { setDistance_(distance); });
}
