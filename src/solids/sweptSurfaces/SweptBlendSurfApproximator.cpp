#include "solids/sweptSurfaces/SweptBlendSurfApproximator.h"

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/CurveValidation.h"
#include "solids/sweptSurfaces/SweepFolds.h"
#include "solids/sweptSurfaces/TravellingFrame.h"
#include "solids/transports/AdaptedFrame.h"
#include "solids/transports/Transport.h"

static char const A_SOURCE[] = "SweepUtils_OLD";

using GNodeInputValidation::isBoundCurve;

SweptBlendSurfApproximator::SweptBlendSurfApproximator(GCurve const* startProfile, GCurve const* endProfile,
                                                       GCurve const* path, Transport const* transport,
                                                       TessEpsCntrl const* tols, double const* extendedPathParams,
                                                       CreateSweptSolidOptions const* options)
    : HermiteSrfApproximatorHelper(nullptr), m_pPath(path), m_pTransport(transport), m_pOptions(options) {
  if (!isBoundCurve(startProfile) || !isBoundCurve(endProfile) || !isBoundCurve(path) || !transport || !tols ||
      (extendedPathParams && !(extendedPathParams[1] - DOUBLE_EPS > extendedPathParams[0])))
    A_WARN(8, "Invalid input for SweptBlendSurfApproximator constructor");
  else
    m_constructedOK = !makeLocalProfiles({startProfile, endProfile}) && !setInitialParams(extendedPathParams);
}

Err SweptBlendSurfApproximator::makeLocalProfiles(GCurve const* const (&profiles)[2]) {
  m_pPath->getEndParams(m_pathParams);
  m_pathLength = m_pathParams[1] - m_pathParams[0];
  if (!(m_pathLength > DOUBLE_EPS)) return A_FAIL(ERR_FAILURE, 8, "Degenerate path curve for swept blend.");
  Frame endFrame;
  if (Err const err = getAdaptedFrame(m_pPath, m_pathParams[0], &m_startFrame)) return err;
  if (Err const err = m_pTransport->transportFrame(m_startFrame, m_pPath, m_pathParams[0], m_pathParams[1], endFrame))
    return err;
  if (!endFrame.isOrthonormal() || !endFrame.isRightHanded())
    return A_FAIL(ERR_FAILURE, 8, "Internal error constructing profile frame.");
  for (int end = 0; end < 2; ++end) {
    m_localProfiles[end] = profiles[end]->copy();
    if (!m_localProfiles[end]) return A_FAIL(ERR_FAILURE, 8, "Cannot copy profile curve.");
    Trf toLocal;
    if ((end == 0 ? m_startFrame : endFrame).getTransformToCanonical_(&toLocal))
      return A_FAIL(ERR_FAILURE, 8, "Cannot transform profile frame.");
    if (m_localProfiles[end]->transform(toLocal)) return A_FAIL(ERR_FAILURE, 8, "Cannot transform profile curve.");
  }
  return ERR_SUCCESS;
}

Err SweptBlendSurfApproximator::setInitialParams(double const* extendedPathParams) {
  double const* const range = extendedPathParams ? extendedPathParams : m_pathParams;
  if (!(range[0] < m_pathParams[0] + DOUBLE_EPS && range[1] > m_pathParams[1] - DOUBLE_EPS))
    return A_FAIL(ERR_FAILURE, 8, "Input extendedPathParams must contain the sweep path's domain.");
  if (!(range[1] > range[0] + DOUBLE_EPS)) return A_FAIL(ERR_FAILURE, 8, "Degenerate or inverted domain.");
  for (int end = 0; end < 2; ++end) {
    m_InitUParamSet.append(end);
    m_InitVParamSet.append(range[end]);
  }
  return ERR_SUCCESS;
}

Err SweptBlendSurfApproximator::evaluateFcn(double const* uv, double* P, double (*D1)[3], double* twist) const {
  if (!m_constructedOK || !uv)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SweptBlendSurfApproximator::evaluateFcn.");
  double const u = uv[0], v = uv[1];
  XYZ pnts[2], derivs[2];
  for (int end = 0; end < 2; ++end) m_localProfiles[end]->evaluate(/*normalized=*/true, u, pnts[end], derivs[end]);
  Frame frame, velocity;
  if (getTravellingFrame(*m_pTransport, *m_pPath, m_startFrame, m_pathParams[0], v, &frame,
                         D1 || twist ? &velocity : nullptr))
    return ERR_FAILURE;

  // Beyond the path's ends the weights go on.
  double const startWeight = (m_pathParams[1] - v) / m_pathLength, endWeight = (v - m_pathParams[0]) / m_pathLength;
  XYZ const local = startWeight * pnts[0] + endWeight * pnts[1],
            localU = startWeight * derivs[0] + endWeight * derivs[1], localV = (pnts[1] - pnts[0]) * (1 / m_pathLength),
            localUV = (derivs[1] - derivs[0]) * (1 / m_pathLength);
  auto const toWorld = [](XYZ const& vec, Frame const& axes) { return vec.x * axes.m_x + vec.z * axes.m_z; };

  XYZ const offset = toWorld(local, frame);
  if (Err const err = checkForFold(*m_pPath, v, offset, m_pOptions)) return err;
  if (P) vecAdd(frame.m_origin, offset, P);
  if (D1) {
    vecScale(toWorld(localU, frame), 1, D1[0]);
    vecAdd(velocity.m_origin, toWorld(local, velocity) + toWorld(localV, frame), D1[1]);
  }
  if (twist) vecAdd(toWorld(localU, velocity), toWorld(localUV, frame), twist);
  return ERR_SUCCESS;
}
