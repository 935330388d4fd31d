// Where two ellipses in one plane meet.
#pragma once

#include "basalt/containers/Arr.h"
#include "basalt/geometry/UV.h"

// p(t) = centre + cos t a + sin t b. a and b need not be at right angles, so that an ellipse keeps its parameter when it
// is seen from elsewhere.
struct Ellipse2d {
  UV centre, a, b;

  UV pointAt(double t) const { return centre + a * std::cos(t) + b * std::sin(t); }
  // In coordinates in which this ellipse is the unit circle. The ellipse must not be flat.
  UV toUnitCircle(UV const& vec) const;
};

struct EllipseContacts {
  bool coincide = false;         // then there are no angles
  BoundedArr<double, 4> angles;  // ascending parameters of the first ellipse, from -PI to PI
};

// The first ellipse may be flat, the other not. Crossings so near to each other that the ellipses stay within 1e-9 between
// them are one contact. Ellipses that miss each other touch where they come nearest, if that is within tol.
EllipseContacts findEllipseContacts(Ellipse2d const& ellipse, Ellipse2d const& other, double tol);
