// Projective transforms of space.
#pragma once

#include "basalt/geometry/Trf.h"

// Row by row, for columns (x, y, z, 1). The identity at first.
class Trf4 {
 public:
  double m[4][4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};

  Trf4() = default;
  explicit Trf4(Trf const& t);

  // b is applied first; out may be a or b and is returned.
  static Trf4* concatTrf(Trf4 const& a, Trf4 const& b, Trf4* out);
  Err invert();

  // Divides by the weight only when its size is above 1e-9.
  void transformPoint(double const p[3], double out[3]) const;
  // The linear part only.
  void transformVector(double const v[3], double out[3]) const;
  // The vector is mapped as a direction that starts in p, by the derivative there.
  void transformPointAndAttachedVector(double p[3], double v[3]) const;

 private:
  // The factor that brings the image of p to weight 1.
  double divisor(double const p[3]) const;
};
