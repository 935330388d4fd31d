// How the profile of a helix solid travels: it turns about an axis and rises with the angle.
#pragma once

#include "basalt/Geometry.h"
#include "pictor/curves/GCurve.h"

class CurveLoop;

// The profile is given at angle 0, on the x side of the frame's z axis, which is that of the helix.
struct HelixMotion {
  Frame m_frame;
  double m_startAngle = 0, m_endAngle = 0;  // ascending
  double m_rise = 0;                        // per radian, signed
  double m_axisTol = DOUBLE_EPS;            // ends of the profile within it lie on the axis

  double getAngle() const { return m_endAngle - m_startAngle; }
  // From angle 0 to that angle.
  Err findPlacement(double angle, Trf* placement) const;
  Trf getFrameTrf() const { return Trf(m_frame.m_x, m_frame.m_y, m_frame.m_z, m_frame.m_origin); }

  // Of a point in the frame at angle 0.
  double getRadius(XYZ const& pnt) const { return vecDot(pnt - m_frame.m_origin, m_frame.m_x); }
  double getHeight(XYZ const& pnt) const { return vecDot(pnt - m_frame.m_origin, m_frame.m_z); }
};

// How far the start (end 0) or the end of the curve is from the axis.
double getHelixRadiusAtStartOrEndOfCurve(GCurve const& curve, HelixMotion const& motion, int end);

// The largest distance from the axis that an end of a line has; 0 without lines.
double getMaxHelixProfileRadius(OwnerArr<CurveLoop> const& loops, HelixMotion const& motion);
