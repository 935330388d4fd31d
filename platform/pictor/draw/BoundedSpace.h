// A box at any angle, with sides that may be open.
#pragma once

#include <algorithm>

#include "basalt/Geometry.h"

// Three axes, each with two bounds at offsets from the origin. Side 0 has the larger offset, side 1 the smaller one.
class BoundedSpace {
 public:
  // World axes; every offset 0 and no bound active.
  BoundedSpace() = default;
  explicit BoundedSpace(Outline const& box);  // all bounds active

  void setOrig(double const p[3]) { m_origin = p; }
  void getOrig(double out[3]) const { std::copy_n(&m_origin.x, 3, out); }
  void setBasis(int axis, double const v[3]) { m_basis[axis] = v; }
  void getBasis(int axis, double out[3]) const { std::copy_n(&m_basis[axis].x, 3, out); }
  double const* basis(int axis) const { return m_basis[axis]; }

  void setBoundOffset(int axis, int side, double offset, bool activate = false);
  double getBoundOffset(int axis, int side) const { return m_bounds[axis][side].offset; }
  void setBoundActive(int axis, int side, bool isActive) { m_bounds[axis][side].isActive = isActive; }
  bool getBoundActive(int axis, int side) const { return m_bounds[axis][side].isActive; }
  // By the part of the vector along the axis.
  void moveBound(int axis, int side, double const vec[3], bool activate = false);

  // The normal is a unit vector that points into the space.
  void getPlane(int axis, int side, double point[3], double normal[3]) const;
  void getCenterPoint(double out[3]) const;
  Trf getInvertedTrf() const;  // takes offsets along the axes to the model
  // Only active bounds count.
  bool pointInsideBoundedSpace(double const p[3]) const;
  // The box around the corners. False when a bound is inactive, unless those count as unlimited, or the space is empty.
  bool getOutline(bool unlimited, Outline* out, bool = false) const;

  // Kept for the caller; no query looks at it.
  bool isOn() const { return m_isOn; }
  void setOn(bool on) { m_isOn = on; }

 private:
  struct Bound {
    double offset = 0;
    bool isActive = false;
  };

  XYZ m_origin;
  XYZ m_basis[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  Bound m_bounds[3][2];
  bool m_isOn = true;
};
