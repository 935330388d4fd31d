#include "VHLR/clipping/GNodeClipper.h"

static double getDistance(XYZ const& pnt, double const planePnt[3], double const planeNormal[3]) {
  return vecDot(pnt - XYZ(planePnt), planeNormal);
}

NodeClipStatus GNodeClipper::clipLine(double p0[3], double p1[3], double const planePnt[3],
                                      double const planeNormal[3]) {
  double const d0 = getDistance(p0, planePnt, planeNormal), d1 = getDistance(p1, planePnt, planeNormal);
  bool const isOutside0 = d0 < -DOUBLE_EPS, isOutside1 = d1 < -DOUBLE_EPS;
  if (isOutside0 && isOutside1) return NodeClipOutside;
  if (!isOutside0 && !isOutside1) return NodeClipInside;
  XYZ const crossing = XYZ(p0) + (XYZ(p1) - XYZ(p0)) * std::abs(d0 / (d0 - d1));
  std::copy_n(&crossing.x, 3, isOutside0 ? p0 : p1);
  return NodeClipClipped;
}

NodeClipStatus GNodeClipper::clipPoint(double const pnt[3], double const planePnt[3], double const planeNormal[3]) {
  return getDistance(pnt, planePnt, planeNormal) < -DOUBLE_EPS ? NodeClipOutside : NodeClipInside;
}
