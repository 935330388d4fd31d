// Affine transforms of space.
#pragma once

#include "basalt/geometry/VecArithmetic.h"

class ARuntimeClass;

// p' = M p + t. M stands row by row, so the images of the x, y and z axes are its columns. The identity at first.
class Trf {
 public:
  double m[3][3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};
  double t[3] = {0, 0, 0};

  // Any type is the identity.
  Trf(int = 0) {}
  // The images of the three axes and of the origin.
  Trf(double const x[3], double const y[3], double const z[3], double const origin[3]);

  void identity() { *this = Trf(); }
  // M and t zero: everything goes to the origin.
  void setToZero();
  void setToTranslation(double const v[3]);
  // Right-handed, in radians; a null axis fails.
  Err setToRotation(double angle, double const axis[3]);
  Err setToRotationAtPoint(double angle, double const axis[3], double const point[3]);
  // A null normal gives the identity.
  void setMirrorTrf(double const point[3], double const normal[3]);
  // The smallest rotation that turns direction d1 into d2 about an axis through p1, then p1 moved onto p2. Without p1
  // the axis passes through the origin, without p2 the point p1 stays. Opposite directions: ERR_SINGULAR, yet the
  // transform is the half turn about getOrientedOrthoVecFrom(d1), so that a caller may go on.
  Err setToMinimalTransform(double const d1[3], double const d2[3], double const p1[3] = nullptr,
                            double const p2[3] = nullptr);
  // Takes p to q, direction main to main2 and the half-plane of second to that of second2; only the planes of the
  // second directions count, not their slant. Null when a direction vanishes or main and second are parallel.
  static Trf* findRigidBodyTrf(double const p[3], double const main[3], double const second[3], double const q[3],
                               double const main2[3], double const second2[3], Trf* out);

  void transformPoint(double p[3]) const { transformPoint(p, p); }
  void transformPoint(double const p[3], double out[3]) const {
    transformVector(p, out);
    vecAdd(out, t, out);
  }
  // The linear part only.
  void transformVector(double v[3]) const { transformVector(v, v); }
  void transformVector(double const v[3], double out[3]) const {
    double const x = vecDot(m[0], v), y = vecDot(m[1], v), z = vecDot(m[2], v);
    out[0] = x;
    out[1] = y;
    out[2] = z;
  }

  // out = a after b: b is applied first. out may be a or b and is returned.
  static Trf* concatTrf(Trf const& a, Trf const& b, Trf* out);
  // A uniform scaling about the origin after what is there.
  void scaleLeft(double s);
  // ERR_SINGULAR when the determinant vanishes against the lengths of the columns.
  Err invert() { return getInverse(this); }
  Err getInverse(Trf* out) const;

  double determinant() const { return vecVolume(m[0], m[1], m[2]); }
  // M is a rotation or a mirror times one scale. The scale is never negative, a mirror is told by its flag alone. A
  // zero M is conformal with scale 0.
  bool isConformal(bool* mirrors = nullptr, double* scale = nullptr) const;
  bool isIdentity(double tol = DOUBLE_EPS) const;
  // The identity is a translation.
  bool isTranslation(double tol = DOUBLE_EPS) const;

  static ARuntimeClass const* s_GetARunTimeClass();
};
