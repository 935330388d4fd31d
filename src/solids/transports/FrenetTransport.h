// Frames that turn with the curve's tangent, principal normal and binormal.
#pragma once

#include <map>

#include "pictor/curves/GCurve.h"
#include "solids/transports/CurveFingerprint.h"
#include "solids/transports/Transport.h"

class FrenetTransport : public Transport {
  A_RUNTIME(FrenetTransport, Transport)

  explicit FrenetTransport(TessEpsCntrl const& tols) : Transport(tols) {}

  TransportType transportType() const override { return TRANSPORT_FRENET; }
  Err getCurveTransportTrf(GCurve const* curve, double startPar, double endPar, Trf* trf, Trf* dTrf) const override;
  // True for a curve that lies in a plane or on a line.
  Err isParallel(GCurve const* curve, bool* parallel) const override;

 private:
  // A straight stretch has no principal normal, so a curve is cut into segments that are straight, planar or twisted as a
  // whole; the frame travels from one to the next.
  class FrenetTransportCurveInfo {
   public:
    // Covers the ascending range at least. Nothing happens when it does already.
    Err setCurveInfo(TessEpsCntrl const& tols, GCurve const* curve, double const range[2]);

    double getStart() const { return m_segments.front().start; }
    double getEnd() const { return m_segments.back().end; }

    // From the start of the first segment to a parameter, and the derivative by that parameter unless dTrf is null.
    Err computeTrfFromStart(double par, Trf* trf, Trf* dTrf) const;

   private:
    bool covers(double const range[2]) const;
    int findSegForParam(double par) const;
    double getBoundaryParam(int i) const { return i < m_segments.size() ? m_segments[i].start : m_segments.back().end; }

    // From the start of the segment.
    Err computeTrfForSegment(EquidimensionalCurveSegment const& segment, double par, Trf* trf, Trf* dTrf) const;

    GCurve const* m_pCurve = nullptr;
    CurveFingerprint m_fingerprint;
    Arr<EquidimensionalCurveSegment> m_segments;  // empty unless set
    Arr<Trf> m_cumulativeTrfs;                    // from the start of the first segment to the end of each but the last
  };

  FrenetTransport() = default;

  mutable std::map<GCurve const*, FrenetTransportCurveInfo> m_curveInfos;
};

OwnerArr<Transport> getTransportersListFrenet(TessEpsCntrl const& tols, Arr<GCurve const*> const& pathCurves);
