// Frames that stay level.
#pragma once

#include <map>

#include "basalt/Containers.h"
#include "pictor/curves/GCurve.h"
#include "solids/transports/CurveFingerprint.h"
#include "solids/transports/Transport.h"

class CurveLoop;

// The frame has the tangent as x, y at right angles to the up direction too, and z on its upper side. Where the tangent runs
// along the up direction, y is the limit from inside the curve at its ends; between them there is no telling.
class MaintainHorizontalTransport : public Transport {
  A_RUNTIME(MaintainHorizontalTransport, Transport)

  // Up is z unless a direction is given.
  MaintainHorizontalTransport(TessEpsCntrl const& tols, XYZ const* dirVec);

  TransportType transportType() const override { return TRANSPORT_HORIZONTAL; }
  // The curve must be bounded, here and below.
  Err getCurveTransportTrf(GCurve const* curve, double t0, double t1, Trf* trf, Trf* derivTrf) const override;
  // True for lines, level curves and those in an upright plane.
  Err isParallel(GCurve const* curve, bool* isParallel) const override;
  Err isSweepPathCurveAcceptable(GCurve const* curve, bool* ok) const override;

 private:
  struct MHTCurveInfo {
    Err setCurveInfo(XYZ const& up, GCurve const* curve);

    bool m_bSet = false;
    CurveFingerprint m_fingerprint;
    int m_curveType = GCT_OTHER;
    AffineSpan m_affineSpan;
    bool m_bDirOrthogonalToSpan = false;  // level
    bool m_bDirTangentToSpan = false;     // upright; every line
    bool m_bIsParallel = false;
  };

  MaintainHorizontalTransport() = default;

  // The frame at a parameter and, unless null, its derivative.
  Err computeAlignedFrame(MHTCurveInfo const& info, GCurve const& curve, double t, Frame* frame, Frame* deriv) const;

  XYZ m_dirVec = {0, 0, 1};
  mutable std::map<GCurve const*, MHTCurveInfo> m_oCurveInfos;
};

// One for each curve.
OwnerArr<Transport> getTransportersListMaintainHorizontal(TessEpsCntrl const& tols,
                                                          Arr<GCurve const*> const& pathCurves, XYZ const* dirVec);
OwnerArr<Transport> getTransportersListMaintainHorizontal(TessEpsCntrl const& tols, CurveLoop const& path,
                                                          XYZ const* dirVec);
