/*
 * Brings arcs and ellipses into one form of centre, axes, normal and radii, so that the other
 * methods serve both. crossPlane reduces a plane to a line in the conic's own plane, crossLine
 * meets that line with the curve, and getParam turns the points found into parameters.
 */
#include "curves/Conic.h"

#include <cmath>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GEllipse.h"

// Keeps a pointer, so the curve must outlive this object. Whatever isn't a GArc is taken for a
// GEllipse unchecked.
Conic::Conic(GCurve const& arcOrEllipse) : m_curve(&arcOrEllipse) {
  if (arcOrEllipse.isKindOf(GArc::s_GetARunTimeClass())) {
    auto const& arc = static_cast<GArc const&>(arcOrEllipse);
    arc.getVecs(m_x, m_y, m_normal, m_centre);
    m_radii[0] = m_radii[1] = arc.getRadius();
  } else {
    auto const& ellipse = static_cast<GEllipse const&>(arcOrEllipse);
    ellipse.getVecs(m_x, m_y, m_centre);
    ellipse.getNorm(m_normal);
    ellipse.getRadii(&m_radii[0], &m_radii[1]);
  }
}

Ellipse2d Conic::project(double const* origin, double const* x, double const* y) const {
  auto const see = [&](XYZ const& vec) { return UV(vecDot(vec, x), vecDot(vec, y)); };
  return {see(m_centre - XYZ(origin)), see(m_x * m_radii[0]), see(m_y * m_radii[1])};
}

double Conic::getParam(UV const& coords) const {
  // Multiplying by the other radius evens out the axes: with radii 2 and 1, the point (0, 1) gives
  // atan2(2, 0), a quarter turn.
  double param = std::atan2(coords.v * m_radii[0], coords.u * m_radii[1]);
  m_curve->adjustParamForPeriodicities(&param);
  return param;
}

int Conic::crossPlane(double const* origin, double const* normal, double params[2]) const {
  // The plane's trace in the conic's frame: a u + b v = height.
  XYZ const slope = getCoords(normal);
  // The plane mustn't be parallel to the conic's own, or steepness is zero.
  double const height = vecDot(XYZ(origin) - m_centre, normal), steepness = slope.x * slope.x + slope.y * slope.y;
  // The point of the trace nearest the centre: slope (2, 0) and height 4 give (2, 0).
  UV const foot(slope.x * height / steepness, slope.y * height / steepness), dir(-slope.y, slope.x);
  double s[2];
  int const count = crossLine(foot, dir, s);
  for (int i = 0; i < count; ++i) params[i] = getParam(foot + dir * s[i]);
  return count;
}

int Conic::crossLine(UV const& origin, UV const& dir, double s[2]) const {
  return m_radii[0] == m_radii[1] ? circXLine2d(m_radii[0], origin, dir, DOUBLE_EPS, s)
                                  : ellipseXLine2d(m_radii[0], m_radii[1], origin, dir, s, DOUBLE_EPS);
}
