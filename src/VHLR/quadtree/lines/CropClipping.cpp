#include "VHLR/quadtree/lines/CropClipping.h"

bool isTestPointBehindPlane(LineVHLR const& line, double const planePnt[3], double const planeNormal[3]) {
  XYZ pnt;
  line.getTestPoint(pnt, line.m_start, line.m_end);
  return vecDot(pnt - XYZ(planePnt), planeNormal) <= -DOUBLE_EPS;
}
