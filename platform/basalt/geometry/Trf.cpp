/*
 * Builds, combines, inverts and classifies affine maps made of a matrix M and a shift t. Builders
 * that work about a point set M first and then let turnAbout derive t, so the order matters.
 * Frames and bisectors are made from unit vectors, and a vanishing length is reported as an error.
 * Inputs that may lie in the transform being written are copied, or the result is built apart,
 * before it is stored.
 */
#include "basalt/geometry/Trf.h"

#include "basalt/Objects.h"
#include "basalt/geometry/Directions.h"
#include "basalt/geometry/XYZ.h"

A_VALUE_CLASS(Trf, ADDTable{8, 0, {A_FIELD(Trf, m), A_FIELD(Trf, t)}})

namespace {

constexpr double SINGULAR_DETERMINANT = 1e-12;  // against the product of the column lengths

XYZ column(Trf const& trf, int j) { return {trf.m[0][j], trf.m[1][j], trf.m[2][j]}; }

// Fixes the point that M would move.
void turnAbout(double const point[3], Trf* trf) {
  // With t = point - M * point, the sum M * point + t is the point again; the old t plays no part.
  double moved[3];
  trf->transformVector(point, moved);
  vecSub(point, moved, trf->t);
}

// Unit axes of a right-handed frame: x along `main`, y on the side of `second`.
Err makeAxes(double const main[3], double const second[3], XYZ axes[3]) {
  if (vecUnit(main, axes[0]) || vecUnit(second, axes[1])) return ERR_SINGULAR;
  // Twice: one pass leaves the rounding of nearly parallel directions, magnified.
  for (int pass = 0; pass < 2; ++pass) {
    axes[1] = axes[1] - axes[0] * vecDot(axes[1], axes[0]);
    if (axes[1].unit()) return ERR_SINGULAR;
  }
  vecCross(axes[0], axes[1], axes[2]);
  return ERR_SUCCESS;
}

// Of unit vectors; fails for opposite ones.
Err findBisector(XYZ const& a, XYZ const& b, XYZ* out) {
  *out = a + b;
  if (out->unit()) return ERR_SINGULAR;
  // Up to a right angle the sum is at least as long as the square root of 2, so it needs no
  // correction.
  if (vecDot(a, b) >= 0) return ERR_SUCCESS;
  // Close to a half turn the sum is short and its rounding tilts it; the difference is not.
  XYZ apart = b - a;
  (void)apart.unit();
  *out = *out - apart * vecDot(*out, apart);
  // The part removed is pure rounding, as the sum and difference of unit vectors are
  // perpendicular.
  return out->unit();
}

}

Trf::Trf(double const x[3], double const y[3], double const z[3], double const origin[3]) {
  for (int i = 0; i < 3; ++i) {
    m[i][0] = x[i];
    m[i][1] = y[i];
    m[i][2] = z[i];
    t[i] = origin[i];
  }
}

void Trf::setToZero() { *this = Trf(XYZ(), XYZ(), XYZ(), XYZ()); }

void Trf::setToTranslation(double const v[3]) {
  // Copied before identity() clears t, as v may be that t.
  XYZ const by = v;
  identity();
  vecAdd(t, by, t);
}

Err Trf::setToRotation(double angle, double const axis[3]) {
  double a[3];
  if (vecUnit(axis, a) || !std::isfinite(angle)) return ERR_BAD_ARGUMENTS;
  double const c = std::cos(angle), s = std::sin(angle);
  double const turn[3][3] = {{0, -a[2], a[1]}, {a[2], 0, -a[0]}, {-a[1], a[0], 0}};
  for (int i = 0; i < 3; ++i) {
    // The cosine, outer-product and cross-product terms of a rotation: a quarter turn about z
    // gives m[1][0] = 1 and m[0][1] = -1, so x goes to y.
    for (int j = 0; j < 3; ++j) m[i][j] = (i == j ? c : 0) + (1 - c) * a[i] * a[j] + s * turn[i][j];
  }
  vecZero(t);
  return ERR_SUCCESS;
}

Err Trf::setToRotationAtPoint(double angle, double const axis[3], double const point[3]) {
  XYZ const centre = point;
  if (Err const err = setToRotation(angle, axis)) return err;
  turnAbout(centre, this);
  return ERR_SUCCESS;
}

void Trf::setMirrorTrf(double const point[3], double const normal[3]) {
  XYZ const centre = point;
  double n[3];
  if (vecUnit(normal, n)) return identity();
  for (int i = 0; i < 3; ++i) {
    // Takes off the component along n twice; for n along z only m[2][2] becomes -1.
    for (int j = 0; j < 3; ++j) m[i][j] = (i == j) - 2 * n[i] * n[j];
  }
  turnAbout(centre, this);
}

Err Trf::setToMinimalTransform(double const d1[3], double const d2[3], double const p1[3], double const p2[3]) {
  XYZ from, to;
  if (vecUnit(d1, from) || vecUnit(d2, to)) return ERR_BAD_ARGUMENTS;
  XYZ const centre = p1 ? XYZ(p1) : XYZ(), target = p2 ? XYZ(p2) : centre;

  XYZ bisector;
  bool const isHalfTurn = findBisector(from, to, &bisector) != ERR_SUCCESS;
  if (isHalfTurn) {
    (void)setToRotation(PI, getOrientedOrthoVecFrom(from));
  } else {
    // Two mirrors, across `from` and across the bisector, are a rotation to full precision.
    Trf first, second;
    // The first mirror sends the starting direction to its opposite, and the second sends that to
    // the wanted one.
    first.setMirrorTrf(XYZ(), from);
    second.setMirrorTrf(XYZ(), bisector);
    concatTrf(second, first, this);
  }
  turnAbout(centre, this);
  vecAdd(t, target - centre, t);
  return isHalfTurn ? ERR_SINGULAR : ERR_SUCCESS;
}

Trf* Trf::findRigidBodyTrf(double const p[3], double const main[3], double const second[3], double const q[3],
                           double const main2[3], double const second2[3], Trf* out) {
  XYZ from[3], to[3];
  if (!out || makeAxes(main, second, from) || makeAxes(main2, second2, to)) return nullptr;
  XYZ const start = p, end = q;
  for (int i = 0; i < 3; ++i) {
    // Multiplies the second frame by the transpose of the first, which is its inverse because the
    // axes are orthonormal.
    for (int j = 0; j < 3; ++j) out->m[i][j] = to[0][i] * from[0][j] + to[1][i] * from[1][j] + to[2][i] * from[2][j];
  }
  double moved[3];
  out->transformVector(start, moved);
  vecSub(end, moved, out->t);
  return out;
}

Trf* Trf::concatTrf(Trf const& a, Trf const& b, Trf* out) {
  Trf product;
  for (int i = 0; i < 3; ++i) {
    for (int j = 0; j < 3; ++j) {
      product.m[i][j] = a.m[i][0] * b.m[0][j] + a.m[i][1] * b.m[1][j] + a.m[i][2] * b.m[2][j];
    }
  }
  // The shift of b is mapped by all of a, because a(b(p)) holds M of a times t of b, plus t of a.
  a.transformPoint(b.t, product.t);
  *out = product;
  return out;
}

void Trf::scaleLeft(double s) {
  for (auto& row : m) vecScale(row, s, row);
  vecScale(t, s, t);
}

Err Trf::getInverse(Trf* out) const {
  double const det = determinant();
  double const size = column(*this, 0).length() * column(*this, 1).length() * column(*this, 2).length();
  // Relative to the columns, a scale of 1e-6 passes: determinant and size are both 1e-18. A zero
  // matrix fails, as 0 > 0 is false.
  if (!(std::fabs(det) > SINGULAR_DETERMINANT * size) || !std::isfinite(det)) return ERR_SINGULAR;
  // The columns of the inverse are the cross products of the rows.
  Trf inverse;
  for (int j = 0; j < 3; ++j) {
    double c[3];
    vecCross(m[(j + 1) % 3], m[(j + 2) % 3], c);
    // For a diagonal of 2, 4, 5 the determinant is 40 and the first column starts with 20 / 40 =
    // 0.5.
    for (int i = 0; i < 3; ++i) inverse.m[i][j] = c[i] / det;
  }
  inverse.transformVector(t, inverse.t);
  vecScale(inverse.t, -1, inverse.t);
  if (out) *out = inverse;
  return ERR_SUCCESS;
}

bool Trf::isConformal(bool* mirrors, double* scale) const {
  XYZ const axes[3] = {column(*this, 0), column(*this, 1), column(*this, 2)};
  double const s = (axes[0].length() + axes[1].length() + axes[2].length()) / 3;
  if (!std::isfinite(s)) return false;
  for (int i = 0; i < 3; ++i) {
    // Both tolerances grow with the scale, lengths by s and dot products by s * s, so large and
    // small transforms are judged alike.
    if (std::fabs(axes[i].length() - s) > DOUBLE_EPS * s) return false;
    if (std::fabs(vecDot(axes[i], axes[(i + 1) % 3])) > DOUBLE_EPS * s * s) return false;
  }
  if (mirrors) *mirrors = determinant() < 0;
  if (scale) *scale = s;
  return true;
}

bool Trf::isIdentity(double tol) const {
  return isTranslation(tol) && std::fabs(t[0]) <= tol && std::fabs(t[1]) <= tol && std::fabs(t[2]) <= tol;
}

bool Trf::isTranslation(double tol) const {
  for (int i = 0; i < 3; ++i) {
    for (int j = 0; j < 3; ++j) {
      if (!(std::fabs(m[i][j] - (i == j)) <= tol)) return false;
    }
  }
  return true;
}
