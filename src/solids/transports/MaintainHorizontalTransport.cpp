#include "solids/transports/MaintainHorizontalTransport.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GEllipse.h"

static char const A_SOURCE[] = "MaintainHorizontalTransport";

A_CLASS(MaintainHorizontalTransport, ADDTable{8, 0, {}})

MaintainHorizontalTransport::MaintainHorizontalTransport(TessEpsCntrl const& tols, XYZ const* dirVec)
    : Transport(tols) {
  if (dirVec && vecUnit(*dirVec, m_dirVec))
    A_WARN(8, "Invalid input for MaintainHorizontalTransport constructor - pDirVec has zero length.");
}

Err MaintainHorizontalTransport::getCurveTransportTrf(GCurve const* curve, double t0, double t1, Trf* trf,
                                                      Trf* derivTrf) const {
  if (!curve || !curve->isBound() || (!trf && !derivTrf))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input to MaintainHorizontalTransport::getCurveTransportTrf.");
  MHTCurveInfo& info = m_oCurveInfos[curve];
  Frame from, to, toDeriv;
  if (info.setCurveInfo(m_dirVec, curve) || computeAlignedFrame(info, *curve, t0, &from, nullptr) ||
      computeAlignedFrame(info, *curve, t1, &to, derivTrf ? &toDeriv : nullptr) ||
      computeTrfFromFrames(from, to, &toDeriv, trf, derivTrf))
    return ERR_FAILURE;
  return ERR_SUCCESS;
}

Err MaintainHorizontalTransport::isParallel(GCurve const* curve, bool* isParallel) const {
  if (isParallel) *isParallel = false;
  if (!curve || !isParallel)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for MaintainHorizontalTransport::isParallel.");
  MHTCurveInfo& info = m_oCurveInfos[curve];
  if (info.setCurveInfo(m_dirVec, curve)) return ERR_FAILURE;
  *isParallel = info.m_bIsParallel;
  return ERR_SUCCESS;
}

Err MaintainHorizontalTransport::isSweepPathCurveAcceptable(GCurve const* curve, bool* ok) const {
  if (ok) *ok = false;
  if (!curve || !ok || !curve->isBound())
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for MaintainHorizontalTransport::isSweepPathCurveAcceptable.");
  *ok = true;
  return ERR_SUCCESS;
}

namespace {

// A very flat conic may look straight; its own plane is the true one. A helix is never straight.
Err correctInaccurateAffineSpan(GCurve const& curve, AffineSpan* span) {
  if (span->dimension() != 1) return ERR_SUCCESS;
  Frame& frame = span->m_frame;
  switch (curve.curveType()) {
    case GCT_ARC:
      static_cast<GArc const&>(curve).getVecs(frame.m_x, frame.m_y, nullptr, frame.m_origin);
      break;
    case GCT_ELLIPSE:
      static_cast<GEllipse const&>(curve).getVecs(frame.m_x, frame.m_y, frame.m_origin);
      break;
    case GCT_HELIX:
      span->m_dimension = 3;
      return ERR_SUCCESS;
    case GCT_LINE:
    case GCT_HERMITE:
    case GCT_NURBS:
      return ERR_SUCCESS;
    default:
      return A_FAIL(ERR_UNSUPPORTED, 8,
                    "Unrecognized curve type in correctInaccurateAffineSpan; this function needs to be updated.");
  }
  span->m_dimension = 2;
  vecCross(frame.m_x, frame.m_y, frame.m_z);
  return ERR_SUCCESS;
}

}

Err MaintainHorizontalTransport::MHTCurveInfo::setCurveInfo(XYZ const& up, GCurve const* curve) {
  CurveFingerprint const fingerprint(*curve);
  if (m_bSet && fingerprint == m_fingerprint) return ERR_SUCCESS;

  *this = MHTCurveInfo();
  m_fingerprint = fingerprint;
  m_curveType = curve->curveType();
  if (curve->findAffineSpan(&m_affineSpan)) return ERR_FAILURE;
  (void)correctInaccurateAffineSpan(*curve, &m_affineSpan);
  int const dimension = m_affineSpan.dimension();
  if (dimension == 0) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Degenerate path curve for sweep.");
  if (dimension == 1) {
    m_bDirOrthogonalToSpan = vecsAreOrthogonal(m_affineSpan[0], up);
    m_bDirTangentToSpan = true;
  } else if (dimension == 2 &&
             m_affineSpan.isVecOrthogonalOrTangentToSpan(up, &m_bDirOrthogonalToSpan, &m_bDirTangentToSpan)) {
    return ERR_FAILURE;
  }
  m_bIsParallel = m_curveType == GCT_LINE || dimension == 1 || m_bDirOrthogonalToSpan || m_bDirTangentToSpan;
  m_bSet = true;
  return ERR_SUCCESS;
}

namespace {

struct PathPoint {
  double t;
  XYZ d1, d2, tangent;
};

// At an end where the tangent is upright. The derivative is made unless null.
Err findLevelVecAtUprightEnd(GCurve const& curve, PathPoint const& at, XYZ const& up, XYZ* level, XYZ* deriv) {
  bool const isStart = almostEqual(at.t, curve.getEndParam(0));
  if (!isStart && !almostEqual(at.t, curve.getEndParam(1)))
    return A_FAIL(
        ERR_FAILURE, 5,
        "MaintainHorizontalTransport mode for sweeps does not yet handle cases where a path curve's tangent is "
        "\"vertical\" at an interior point of the curve.");
  XYZ bend;
  if (GCurve::curvature(at.d1, at.d2, nullptr, nullptr, bend) || bend.unit())
    return A_FAIL(ERR_FAILURE, 8,
                  "Not yet implemented - MaintainHorizontalTransport with a non-linear path curve having a vertical "
                  "tangent and zero curvature at some point.");
  vecCross(up, bend, *level);
  if (level->unit())
    return A_FAIL(
        ERR_FAILURE, 8,
        "Unexpected: curveNormalVec X m_dirVec cannot be unitized, although the curve is tangent to m_dirVec.");
  // Before the end the tangent leans the other way than behind the start.
  if (!isStart) *level = -*level;
  if (deriv) {
    Err err = ERR_SUCCESS;
    double const torsion = curve.torsion(at.t, nullptr, nullptr, isStart ? 2 : 1, /*normalized=*/false, &err);
    if (err) return ERR_FAILURE;
    double const sense = vecsAreParallel(at.tangent, up) * (isStart ? 1 : -1);
    *deriv = -0.5 * sense * at.d1.length() * torsion * bend;
  }
  return ERR_SUCCESS;
}

Err findLevelVec(PathPoint const& at, XYZ const& up, XYZ const* tangentDeriv, XYZ* level, XYZ* deriv) {
  XYZ side, turning;
  vecCross(up, at.tangent, *level);
  double const length = level->length();
  if (level->unit())
    return A_FAIL(ERR_FAILURE, 8,
                  "Unexpected: m_dirVec X crvTan cannot be unitized, even though vecsAreParallel says the two vectors "
                  "are not parallel. This may be due to inconsistent tolerances being used in a nearly-parallel case.");
  if (!tangentDeriv) return ERR_SUCCESS;
  vecCross(at.tangent, *level, side);
  vecCross(up, *tangentDeriv, turning);
  *deriv = -vecDot(*tangentDeriv, *level) * at.tangent + vecDot(turning, side) / length * side;
  return ERR_SUCCESS;
}

}

Err MaintainHorizontalTransport::computeAlignedFrame(MHTCurveInfo const& info, GCurve const& curve, double t,
                                                     Frame* frame, Frame* deriv) const {
  PathPoint at{t, {}, {}, {}};
  curve.evaluate(false, t, frame->m_origin, at.d1, at.d2, at.tangent);
  XYZ tangentDeriv, level, levelDeriv;
  if (deriv) {
    if (GCurve::curvature(at.d1, at.d2, nullptr, nullptr, tangentDeriv)) return ERR_FAILURE;
    vecScale(tangentDeriv, at.d1.length(), tangentDeriv);
  }

  Err err = ERR_SUCCESS;
  if (info.m_curveType == GCT_LINE) {
    level = info.m_affineSpan[1];
  } else if (info.m_bDirTangentToSpan && info.m_affineSpan.dimension() == 2) {
    level = info.m_affineSpan[2];
  } else if (vecsAreParallel(at.tangent, m_dirVec)) {
    err = findLevelVecAtUprightEnd(curve, at, m_dirVec, &level, deriv ? &levelDeriv : nullptr);
  } else {
    err = findLevelVec(at, m_dirVec, deriv ? &tangentDeriv : nullptr, &level, &levelDeriv);
  }
  if (err) return err;

  frame->m_x = at.tangent;
  frame->m_y = level;
  vecCross(at.tangent, level, frame->m_z);
  if (!frame->isOrthonormal() || !frame->isRightHanded())
    return A_FAIL(ERR_FAILURE, 8,
                  "Internal inconsistency: MaintainHorizontalTransport.m_initialFrame is not orthonormal and "
                  "right-handed.");
  if (deriv) {
    XYZ const z = frame->m_z;
    *deriv = {at.d1, tangentDeriv, levelDeriv, -vecDot(tangentDeriv, z) * at.tangent - vecDot(levelDeriv, z) * level};
  }
  return ERR_SUCCESS;
}

OwnerArr<Transport> getTransportersListMaintainHorizontal(TessEpsCntrl const& tols,
                                                          Arr<GCurve const*> const& pathCurves, XYZ const* dirVec) {
  OwnerArr<Transport> transports;
  if (pathCurves.empty()) A_WARN(8, "Invalid input for getTransportersListMaintainHorizontal.");
  for (int i = 0; i < pathCurves.size(); ++i) transports.append(new MaintainHorizontalTransport(tols, dirVec));
  return transports;
}

OwnerArr<Transport> getTransportersListMaintainHorizontal(TessEpsCntrl const& tols, CurveLoop const& path,
                                                          XYZ const* dirVec) {
  Arr<GCurve const*> curves;
  path.getCurveArray(&curves);
  return getTransportersListMaintainHorizontal(tols, curves, dirVec);
}
