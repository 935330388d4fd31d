// A circle or ellipse taken apart, whole, as intersections look at it.
#pragma once

#include <algorithm>

#include "basalt/Geometry.h"
#include "curves/crossings/EllipseContacts.h"

class GCurve;

// P(t) = centre + rx cos t x + ry sin t y
class Conic {
 public:
  explicit Conic(GCurve const& arcOrEllipse);

  GCurve const& getCurve() const { return *m_curve; }
  XYZ const& getCentre() const { return m_centre; }
  XYZ const& getXDir() const { return m_x; }
  XYZ const& getYDir() const { return m_y; }
  XYZ const& getNormal() const { return m_normal; }
  XYZ const& getMajorDir() const { return m_radii[0] < m_radii[1] ? m_y : m_x; }
  double getXRadius() const { return m_radii[0]; }
  double getYRadius() const { return m_radii[1]; }
  double getSmallerRadius() const { return std::min(m_radii[0], m_radii[1]); }
  double getLargerRadius() const { return std::max(m_radii[0], m_radii[1]); }
  double getRoundness() const { return getSmallerRadius() / getLargerRadius(); }  // 1 for a circle

  // In the conic's frame: along x, along y and out of the plane.
  XYZ getCoords(double const* vec) const { return {vecDot(vec, m_x), vecDot(vec, m_y), vecDot(vec, m_normal)}; }

  // As seen along x cross y of another frame.
  Ellipse2d project(double const* origin, double const* x, double const* y) const;

  // The raw parameter of a point of the plane that is on the conic, within the curve's bounds if possible.
  double getParam(UV const& coords) const;

  // Raw parameters where a plane that isn't parallel cuts the conic, along the conic's normal cross the plane's.
  int crossPlane(double const* origin, double const* normal, double params[2]) const;

  // Where the line crosses the conic in its plane, in units of `dir`.
  int crossLine(UV const& origin, UV const& dir, double s[2]) const;

 private:
  GCurve const* m_curve;
  XYZ m_centre, m_x, m_y, m_normal;
  double m_radii[2];
};
