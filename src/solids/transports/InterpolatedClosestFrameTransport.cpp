/*
 * Moves frames along a curve with a normal that avoids needless roll about the tangent. A planar
 * curve uses the normal of its plane; for others, normals are carried from sample to sample by the
 * smallest rotation and joined by a spline over the curve's parameter. At a query the normal is
 * made orthogonal to the actual tangent, completed to a frame, and two such frames give the
 * motion. What was computed is kept by the curve's address and reused while the fingerprint
 * matches.
 */
#include "solids/transports/InterpolatedClosestFrameTransport.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "InterpolatedClosestFrameTransport";

A_CLASS(InterpolatedClosestFrameTransport, ADDTable{8, 0, {}})

Err InterpolatedClosestFrameTransport::getCurveTransportTrf(GCurve const* curve, double t0, double t1, Trf* trf,
                                                            Trf* derivTrf) const {
  if (!curve || (!trf && !derivTrf))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for InterpolatedClosestFrameTransport::getCurveTransportTrf.");
  ICFTCurveInfo& info = m_oCurveInfos[curve];
  Frame from, to, toDeriv;
  // The order matters: computeFrame reads the span and the spline that setCurveInfo prepares, and
  // the motion needs both frames.
  if (info.setCurveInfo(m_tessEpsCntrl, curve) || info.computeFrame(*curve, t0, &from, nullptr) ||
      info.computeFrame(*curve, t1, &to, derivTrf ? &toDeriv : nullptr) ||
      computeTrfFromFrames(from, to, &toDeriv, trf, derivTrf))
    return ERR_FAILURE;
  // Both frames are the same here, so the motion is set to the exact identity instead of one with
  // rounding errors. The derivative stays as computed, since the frame still moves.
  if (trf && std::abs(t1 - t0) < DOUBLE_EPS) trf->identity();
  return ERR_SUCCESS;
}

Err InterpolatedClosestFrameTransport::isParallel(GCurve const* curve, bool* isParallel) const {
  if (isParallel) *isParallel = false;
  if (!curve || !isParallel)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for InterpolatedClosestFrameTransport::isParallel.");
  // This runs the full setup, so a later transport along the same curve finds its normals ready.
  ICFTCurveInfo& info = m_oCurveInfos[curve];
  if (info.setCurveInfo(m_tessEpsCntrl, curve)) return ERR_FAILURE;
  *isParallel = info.isPlanar();
  return ERR_SUCCESS;
}

Err InterpolatedClosestFrameTransport::ICFTCurveInfo::setCurveInfo(TessEpsCntrl const& tols, GCurve const* curve) {
  // The samples are spread between the two end parameters, so an unbounded curve cannot be
  // handled.
  if (!curve->isBound())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for InterpolatedClosestFrameTransport::setCurveInfo.");
  CurveFingerprint const fingerprint(*curve);
  if (m_bSet && fingerprint == m_fingerprint) return ERR_SUCCESS;

  *this = ICFTCurveInfo();
  m_fingerprint = fingerprint;
  if (curve->findAffineSpan(&m_affineSpan)) return ERR_FAILURE;
  if (!isPlanar()) {
    if (Err const err = interpolateNormals(tols, *curve)) return err;
  }
  // Set only at the end, so that a setup that failed midway is done again on the next call.
  m_bSet = true;
  return ERR_SUCCESS;
}

namespace {

// By the curve's parameter, of a normal that turns only about the tangent.
Err deriveNormal(XYZ const& d1, XYZ const& d2, XYZ const& tangent, XYZ const& normal, XYZ* deriv) {
  double curvature;
  XYZ kVec;
  // The normal stays orthogonal to the tangent, so its derivative along the tangent is minus the
  // normal times the tangent's derivative, which is speed times kVec. On a circle of radius 2 at
  // speed 4, a normal towards the centre gives -2 times the tangent.
  if (GCurve::curvature(d1, d2, nullptr, &curvature, kVec)) return ERR_FAILURE;
  *deriv = curvature > DOUBLE_EPS ? -(d1.length() * vecDot(normal, kVec)) * tangent : XYZ();
  return ERR_SUCCESS;
}

}

Err InterpolatedClosestFrameTransport::ICFTCurveInfo::interpolateNormals(TessEpsCntrl const& tols,
                                                                         GCurve const& curve) {
  double const range[2] = {curve.getEndParam(0), curve.getEndParam(1)};
  int numSamples = 0;
  // Two samples are the least, as the step below divides by numSamples - 1.
  if (curve.getNumTessPnts(TessellationTols(tols), &numSamples, range) || numSamples < 2) return ERR_FAILURE;

  Arr<double> params(numSamples);
  Arr<XYZ> normals(numSamples);
  XYZ lastTangent, endDerivs[2];
  for (int i = 0; i < numSamples; ++i) {
    double const t = double(i) / (numSamples - 1) * (range[1] - range[0]) + range[0];
    XYZ d1, d2, tangent;
    curve.evaluate(false, t, nullptr, d1, d2, tangent);
    if (i == 0) {
      if (chooseVecNormalToCurve(tangent, &normals[i])) return ERR_FAILURE;
    } else {
      Trf turn;
      // If the tangent turns from x to y, a normal along z stays and one along y becomes -x. Each
      // normal builds on the one before, so the samples must be taken in order.
      if (turn.setToMinimalTransform(lastTangent, tangent)) return ERR_FAILURE;
      turn.transformVector(normals[i - 1], normals[i]);
    }
    bool const isLast = i == numSamples - 1;
    if ((i == 0 || isLast) && deriveNormal(d1, d2, tangent, normals[i], &endDerivs[isLast])) return ERR_FAILURE;
    params[i] = t;
    lastTangent = tangent;
  }

  // The parameters go in with the normals, so the spline can be evaluated directly at a parameter
  // of the curve.
  auto const spline =
      std::make_shared<GHermiteSpline>(normals, endDerivs[0], endDerivs[1], /*periodic=*/false, &params);
  if (!spline->isConstructed()) return A_FAIL(ERR_FAILURE, 5, "Cannot create a Hermite spline curve.");
  m_oInterpolatedNormal = spline;
  return ERR_SUCCESS;
}

// Chosen in the axes of the curve's span, so that it moves and turns with the curve.
Err InterpolatedClosestFrameTransport::ICFTCurveInfo::chooseVecNormalToCurve(XYZ const& tangent, XYZ* normal) const {
  Trf toSpan;
  if (m_affineSpan.m_frame.getTransformToCanonical_(&toSpan)) return ERR_FAILURE;
  XYZ local;
  toSpan.transformVector(tangent, local);
  // The same transform is inverted in place, so the tangent has to be in local axes before this.
  if (toSpan.invert()) return ERR_FAILURE;
  toSpan.transformVector(getOrientedOrthoVecFrom(local), *normal);
  return ERR_SUCCESS;
}

Err InterpolatedClosestFrameTransport::ICFTCurveInfo::evaluateNormal(double t, XYZ const& tangent, double speed,
                                                                     XYZ const* kVec, XYZ* normal, XYZ* deriv) const {
  if (isPlanar()) {
    *normal = m_affineSpan[2];
    // The plane's normal is constant, so deriv is not written on this path and must come in as
    // zero. Only a deviation of the tangent from the plane is taken out of the normal.
    if (vecsAreOrthogonalExact(*normal, tangent)) return ERR_SUCCESS;
    vecDecompose(*normal, tangent, nullptr, *normal);
    if (normal->unit())
      return A_FAIL(ERR_FAILURE, 5, "Gross inaccuracy in InterpolatedClosestFrameTransport::getCurveTransportTrf.");
    return ERR_SUCCESS;
  }

  XYZ raw, rawDeriv;
  m_oInterpolatedNormal->evaluate(false, t, raw, rawDeriv);
  // Between samples the spline's value is neither exactly orthogonal to the tangent nor of unit
  // length, so the part along the tangent is removed and the rest scaled.
  double const along = vecDot(raw, tangent);
  XYZ const across = raw - along * tangent;
  double const length = across.length();
  if (length < DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Interpolated normal has zero length.");
  *normal = across * (1 / length);
  if (!kVec) return ERR_SUCCESS;
  // Product rule for raw - (raw · tangent) tangent, with speed times kVec as the tangent's
  // derivative. Scaling to unit length then removes the part along the normal and divides by the
  // length.
  XYZ const acrossDeriv =
      rawDeriv - (vecDot(rawDeriv, tangent) + speed * vecDot(raw, *kVec)) * tangent - speed * along * *kVec;
  *deriv = (acrossDeriv - vecDot(acrossDeriv, *normal) * *normal) * (1 / length);
  return ERR_SUCCESS;
}

Err InterpolatedClosestFrameTransport::ICFTCurveInfo::computeFrame(GCurve const& curve, double t, Frame* frame,
                                                                   Frame* deriv) const {
  XYZ d1, d2, kVec, normalDeriv;
  curve.evaluate(false, t, frame->m_origin, d1, d2, frame->m_x);
  if (deriv && GCurve::curvature(d1, d2, nullptr, nullptr, kVec)) return ERR_FAILURE;
  double const speed = d1.length();
  if (Err const err = evaluateNormal(t, frame->m_x, speed, deriv ? &kVec : nullptr, &frame->m_y, &normalDeriv))
    return err;
  vecCross(frame->m_x, frame->m_y, frame->m_z);
  if (!deriv) return ERR_SUCCESS;

  XYZ turning, rolling;
  deriv->m_origin = d1;
  deriv->m_x = speed * kVec;
  deriv->m_y = normalDeriv;
  // Since z is x cross y, its derivative is the sum of two cross products: one with the derivative
  // of x, one with that of y.
  vecCross(deriv->m_x, frame->m_y, turning);
  vecCross(frame->m_x, normalDeriv, rolling);
  deriv->m_z = turning + rolling;
  return ERR_SUCCESS;
}
