#include "solids/sweptSurfaces/SweptBlendCurveApproximator.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"
#include "solids/sweptSurfaces/TravellingFrame.h"
#include "solids/transports/AdaptedFrame.h"
#include "solids/transports/Transport.h"

static char const A_SOURCE[] = "SweepUtils_OLD";

SweptBlendCurveApproximator::SweptBlendCurveApproximator(GCurve const* path, double const* sweepParams,
                                                         double const (*points)[3], Transport const* transport,
                                                         TessEpsCntrl const* tols)
    : m_pPath(path), m_pTransport(transport) {
  if (path && points && transport && tols) {
    m_constructedOK = prepare(sweepParams, points) == ERR_SUCCESS;
  } else {
    A_WARN(8, "Invalid input for SweptBlendCurveApproximator constructor.");
  }
}

Err SweptBlendCurveApproximator::prepare(double const* sweepParams, double const (*points)[3]) {
  m_pPath->getEndParams(m_pathParams);
  m_pathLength = m_pathParams[1] - m_pathParams[0];
  if (!(m_pathLength > DOUBLE_EPS)) return A_FAIL(ERR_FAILURE, 8, "Degenerate path curve for swept blend.");
  std::copy_n(sweepParams ? sweepParams : m_pathParams, 2, m_sweepParams);
  if (!(m_sweepParams[1] > m_sweepParams[0] + DOUBLE_EPS))
    return A_FAIL(ERR_FAILURE, 8, "Degenerate or inverted sweepParams.");

  Frame endFrame;
  if (getAdaptedFrame(m_pPath, m_pathParams[0], &m_startFrame) ||
      m_pTransport->transportFrame(m_startFrame, m_pPath, m_pathParams[0], m_pathParams[1], endFrame))
    return ERR_FAILURE;
  for (int end = 0; end < 2; ++end) {
    Trf toLocal;
    if ((end == 0 ? m_startFrame : endFrame).getTransformToCanonical_(&toLocal))
      return A_FAIL(ERR_FAILURE, 8, "Cannot transform profile frame.");
    toLocal.transformPoint(points[end], m_localPoints[end]);
  }
  for (double const param : m_sweepParams) m_InitParamSet.append(param);
  return ERR_SUCCESS;
}

Err SweptBlendCurveApproximator::evaluateFcn(double t, double* pnt, double* tangent) {
  if (!m_constructedOK) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid SweptBlendCurveApproximator.");
  if (!(t >= m_sweepParams[0] - DOUBLE_EPS && t <= m_sweepParams[1] + DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid parameter for SweptBlendCurveApproximator::evaluateFcn.");
  Frame frame, velocity;
  if (getTravellingFrame(*m_pTransport, *m_pPath, m_startFrame, m_pathParams[0], t, &frame,
                         tangent ? &velocity : nullptr))
    return ERR_FAILURE;

  // Beyond the path's ends the weights go on.
  XYZ const local =
      (m_pathParams[1] - t) / m_pathLength * m_localPoints[0] + (t - m_pathParams[0]) / m_pathLength * m_localPoints[1];
  if (pnt) vecScale(frame.m_origin + local.x * frame.m_x + local.z * frame.m_z, 1, pnt);
  if (!tangent) return ERR_SUCCESS;
  XYZ const localDeriv = (m_localPoints[1] - m_localPoints[0]) * (1 / m_pathLength);
  vecScale(velocity.m_origin + local.x * velocity.m_x + local.z * velocity.m_z + localDeriv.x * frame.m_x +
               localDeriv.z * frame.m_z,
           1, tangent);
  return ERR_SUCCESS;
}
