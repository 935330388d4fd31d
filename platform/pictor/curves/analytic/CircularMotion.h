// What arcs, ellipses and helices share.
#pragma once

#include <cmath>

#include "basalt/Codes.h"

class Trf;

// P(t) = centre + cos t a + sin t b + t rise.
class CircularMotion {
 public:
  double centre[3], a[3], b[3], rise[3];

  // Each output may be null; derivatives grow by the scale of the parameter.
  void evaluate(double t, double scale, double* P, double* D1, double* D2) const {
    evaluate(t, std::cos(t), std::sin(t), scale, P, D1, D2);
  }
  void evaluate(double t, double c, double s, double scale, double* P, double* D1, double* D2) const {
    for (int i = 0; i < 3; ++i) {
      double const across = c * a[i] + s * b[i];
      if (P) P[i] = centre[i] + across + t * rise[i];
      if (D1) D1[i] = scale * (c * b[i] - s * a[i] + rise[i]);
      if (D2) D2[i] = -scale * scale * across;
    }
  }
  void evaluateThirdDerivative(double t, double scale, double* D3) const;

  // The smallest box around the stretch between two parameters, in any order.
  void getBox(double t0, double t1, double* min, double* max) const;
};

// Whether a place lies at the centre, by its distances from there along two axes. Most are clearly elsewhere, which is
// known without the slow hypot.
inline bool isAtCentre(double x, double y) {
  return std::fabs(x) <= DOUBLE_EPS && std::fabs(y) <= DOUBLE_EPS && std::hypot(x, y) <= DOUBLE_EPS;
}

// Makes two directions unit and orthogonal, the first one leading. A null or zero vector leaves the former direction.
// ERR_SINGULAR, with both unchanged, when they are parallel.
Err setOrthonormal(double const* newX, double const* newY, double* x, double* y);

// The same for constructors, which always end up with a frame: any y across x serves when they are parallel.
void initOrthonormal(double const* newX, double const* newY, double* x, double* y);

// Carries a centre and two unit directions along by a similarity, mirrors included. ERR_FAILURE, with nothing changed, for
// any other map.
Err transformCircle(Trf const& trf, double* centre, double* x, double* y, double* scale, bool* mirrors = nullptr);

// A radius to store: never negative. Reports one that is negative by more than rounding.
double checkedRadius(double radius);
