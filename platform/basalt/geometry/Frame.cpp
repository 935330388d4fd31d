/*
 * Checks frames, moves them and turns them into transforms by using their axes as the columns of a
 * matrix.
 */
#include "basalt/geometry/Frame.h"

#include "basalt/diagnostics/Validation.h"

namespace {

// M = A B^T with the axes of each frame as columns, t = a - M b.
Trf carryFrame(Frame const& b, Frame const& a) {
  // The transpose undoes b's axes only if they are orthonormal; a has no such limit, so a
  // derivative may stand in its place.
  Trf axesA(a.m_x, a.m_y, a.m_z, XYZ()), axesBTransposed, result;
  for (int j = 0; j < 3; ++j) {
    axesBTransposed.m[0][j] = b.m_x[j];
    axesBTransposed.m[1][j] = b.m_y[j];
    axesBTransposed.m[2][j] = b.m_z[j];
  }
  Trf::concatTrf(axesA, axesBTransposed, &result);
  double moved[3];
  result.transformVector(b.m_origin, moved);
  vecSub(a.m_origin, moved, result.t);
  return result;
}

}

Err Frame::set_(XYZ const& origin, XYZ const& x, XYZ const& y, XYZ const& z) {
  // Built and checked apart, so a refusal changes nothing and the arguments may be this frame's
  // own members.
  Frame const frame(origin, x, y, z);
  if (!frame.isOrthonormal() || !origin.isFinite()) return ERR_BAD_ARGUMENTS;
  *this = frame;
  return ERR_SUCCESS;
}

Err Frame::transform(Trf const& trf) {
  trf.transformPoint(m_origin);
  trf.transformVector(m_x);
  trf.transformVector(m_y);
  trf.transformVector(m_z);
  return ERR_SUCCESS;
}

// Axes and origin lead from coordinates to the world, hence the inverse: with world axes at (5, 0,
// 0), the point (7, 1, 0) becomes (2, 1, 0).
Err Frame::getTransformToCanonical_(Trf* out) const { return Trf(m_x, m_y, m_z, m_origin).getInverse(out); }

bool Frame::isOrthonormal() const {
  return m_x.isUnit() && m_y.isUnit() && m_z.isUnit() && almostEqual(vecDot(m_x, m_y), 0.0) &&
         almostEqual(vecDot(m_y, m_z), 0.0) && almostEqual(vecDot(m_z, m_x), 0.0);
}

bool Frame::canDefineTavroGeometry() const { return XYZValidation::isWithinLengthLimits_(m_origin) && isOrthonormal(); }

Err computeTrfFromFrames(Frame const& f0, Frame const& f1, Frame const* deriv, Trf* trf, Trf* dTrf) {
  if (dTrf && !deriv) return ERR_BAD_ARGUMENTS;
  if (trf) *trf = carryFrame(f0, f1);
  // f0 is held constant, so differentiating M and t only replaces f1's axes and origin by their
  // derivatives, and the same formula serves.
  if (dTrf) *dTrf = carryFrame(f0, *deriv);
  return ERR_SUCCESS;
}
