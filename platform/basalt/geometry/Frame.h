// A point with three axes.
#pragma once

#include "basalt/geometry/Trf.h"
#include "basalt/geometry/XYZ.h"

// The world frame at first. Setting the members neither normalises nor refuses: the derivative of a moving frame is
// kept in one too.
class Frame {
 public:
  XYZ m_origin, m_x = {1, 0, 0}, m_y = {0, 1, 0}, m_z = {0, 0, 1};

  Frame() = default;
  Frame(XYZ const& origin, XYZ const& x, XYZ const& y, XYZ const& z) : m_origin(origin), m_x(x), m_y(y), m_z(z) {}

  // Refuses axes that are not orthonormal; either hand will do.
  Err set_(XYZ const& origin, XYZ const& x, XYZ const& y, XYZ const& z);
  // Never refused: the axes go by the linear part and may lose their lengths and right angles.
  Err transform(Trf const& trf);
  // The transform from a point of the world to its coordinates in the frame. Dependent axes fail.
  Err getTransformToCanonical_(Trf* out) const;

  bool isOrthonormal() const;
  bool isRightHanded() const { return vecVolume(m_x, m_y, m_z) > 0; }
  // Orthonormal, of either hand, with the origin inside the design limits.
  bool canDefineTavroGeometry() const;
};

// The rigid transform that carries frame f0 onto f1, both orthonormal. With `deriv`, the derivative of f1 by some
// parameter, also the derivative of that transform.
Err computeTrfFromFrames(Frame const& f0, Frame const& f1, Frame const* deriv, Trf* trf, Trf* dTrf);
