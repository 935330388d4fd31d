// Frames that turn about the tangent as little as possible.
#pragma once

#include <map>
#include <memory>

#include "pictor/curves/splines/GHermiteSpline.h"
#include "solids/transports/CurveFingerprint.h"
#include "solids/transports/Transport.h"

// The frame has the tangent as x. Its y is the normal of a planar curve's plane. Along other curves a normal is turned from
// sample to sample, and interpolated between them.
class InterpolatedClosestFrameTransport : public Transport {
  A_RUNTIME(InterpolatedClosestFrameTransport, Transport)

  explicit InterpolatedClosestFrameTransport(TessEpsCntrl const& tols) : Transport(tols) {}

  TransportType transportType() const override { return TRANSPORT_CLOSEST_FRAME; }
  // The curve must be bounded, here and below.
  Err getCurveTransportTrf(GCurve const* curve, double t0, double t1, Trf* trf, Trf* derivTrf) const override;
  // True for a curve that lies in a plane or on a line.
  Err isParallel(GCurve const* curve, bool* isParallel) const override;

 private:
  class ICFTCurveInfo {
   public:
    Err setCurveInfo(TessEpsCntrl const& tols, GCurve const* curve);
    bool isPlanar() const { return m_affineSpan.dimension() < 3; }
    // The frame at a parameter and, unless null, its derivative.
    Err computeFrame(GCurve const& curve, double t, Frame* frame, Frame* deriv) const;

   private:
    Err chooseVecNormalToCurve(XYZ const& tangent, XYZ* normal) const;
    Err interpolateNormals(TessEpsCntrl const& tols, GCurve const& curve);
    // The normal at a place, and its derivative by the parameter when kVec is given, the curvature vector.
    Err evaluateNormal(double t, XYZ const& tangent, double speed, XYZ const* kVec, XYZ* normal, XYZ* deriv) const;

    bool m_bSet = false;
    CurveFingerprint m_fingerprint;
    AffineSpan m_affineSpan;
    std::shared_ptr<GHermiteSpline const> m_oInterpolatedNormal;  // by the curve's parameter; null for planar curves
  };

  InterpolatedClosestFrameTransport() = default;

  mutable std::map<GCurve const*, ICFTCurveInfo> m_oCurveInfos;
};
