/*
 * Applies, multiplies and inverts 4 by 4 matrices, where the last row gives a point its weight.
 * Mapping a point and mapping its attached vector share divisor, so both use the same weight.
 */
#include "basalt/geometry/Trf4.h"

#include <Eigen/LU>

Trf4::Trf4(Trf const& trf) {
  for (int i = 0; i < 3; ++i) {
    for (int j = 0; j < 3; ++j) m[i][j] = trf.m[i][j];
    m[i][3] = trf.t[i];
  }
}

Trf4* Trf4::concatTrf(Trf4 const& a, Trf4 const& b, Trf4* out) {
  Trf4 product;
  for (int i = 0; i < 4; ++i) {
    for (int j = 0; j < 4; ++j) {
      product.m[i][j] = a.m[i][0] * b.m[0][j] + a.m[i][1] * b.m[1][j] + a.m[i][2] * b.m[2][j] + a.m[i][3] * b.m[3][j];
    }
  }
  *out = product;
  return out;
}

Err Trf4::invert() {
  using Rows = Eigen::Matrix<double, 4, 4, Eigen::RowMajor>;
  // A view of m, so the assignment at the end writes the transform itself; a failure returns
  // before that.
  Eigen::Map<Rows> matrix(&m[0][0]);
  Eigen::FullPivLU<Rows> const decomposition(matrix);
  if (!matrix.allFinite() || !decomposition.isInvertible()) return ERR_SINGULAR;
  Rows const inverse = decomposition.inverse();
  matrix = inverse;
  return ERR_SUCCESS;
}

double Trf4::divisor(double const p[3]) const {
  double const weight = vecDot(m[3], p) + m[3][3];
  return std::fabs(weight) > DOUBLE_EPS ? weight : 1.0;
}

void Trf4::transformPoint(double const p[3], double out[3]) const {
  // Taken before out is written, since out may be p.
  double const weight = divisor(p);
  transformVector(p, out);
  for (int i = 0; i < 3; ++i) out[i] = (out[i] + m[i][3]) / weight;
}

void Trf4::transformVector(double const v[3], double out[3]) const {
  double const x = vecDot(m[0], v), y = vecDot(m[1], v), z = vecDot(m[2], v);
  out[0] = x;
  out[1] = y;
  out[2] = z;
}

void Trf4::transformPointAndAttachedVector(double p[3], double v[3]) const {
  double const weight = divisor(p), weightChange = vecDot(m[3], v);
  transformPoint(p, p);
  transformVector(v, v);
  // The quotient rule, which needs p already mapped: weight 2, weightChange 1, p[0] = 0.5 and v[0]
  // = 0 give -0.25.
  for (int i = 0; i < 3; ++i) v[i] = (v[i] - weightChange * p[i]) / weight;
}
