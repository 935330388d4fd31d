#include "solids/sweptSurfaces/MultiSectionSweptBlendCurveApproximator.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/VecLinCom3.h"
#include "pictor/curves/GCurve.h"
#include "solids/sweeps/CreateSweptSolidOptions.h"
#include "solids/sweptSurfaces/MultiSectionInterpolationHelper.h"
#include "solids/sweptSurfaces/TravellingFrame.h"
#include "solids/transports/AdaptedFrame.h"
#include "solids/transports/Transport.h"

static char const A_SOURCE[] = "SweepUtils";

MultiSectionSweptBlendCurveApproximator::MultiSectionSweptBlendCurveApproximator(
    GCurve const* path, double const* extendedPathParams, Arr<double> const& sectionParams,
    Arr<double[3]> const& sectionPnts, MultiSectionInterpolationHelper const& interpolation, Transport const& transport,
    CreateSweptSolidOptions const* options)
    : m_pPath(path), m_interpolation(interpolation), m_transport(transport), m_pOptions(options) {
  m_constructedOK = !construct(extendedPathParams, sectionParams, sectionPnts);
}

Err MultiSectionSweptBlendCurveApproximator::construct(double const* extendedPathParams,
                                                       Arr<double> const& sectionParams,
                                                       Arr<double[3]> const& sectionPnts) {
  int const numSections = sectionParams.size();
  if (!m_pPath || numSections < 2 || sectionPnts.size() != numSections)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for MultiSectionSweptBlendCurveApproximator");
  double const start = m_startParam = sectionParams.front();

  if (Err const err = getAdaptedFrame(m_pPath, start, &m_startFrame)) return err;
  m_localPnts.resize(numSections);
  m_localTangents.resize(numSections);
  for (int i = 0; i < numSections; ++i) {
    Frame frame = m_startFrame;
    if (i > 0)
      if (Err const err = m_transport.transportFrame(m_startFrame, m_pPath, start, sectionParams[i], frame)) return err;
    Trf toLocal;
    if (frame.getTransformToCanonical_(&toLocal)) return A_FAIL(ERR_FAILURE, 8, "Cannot transform profile frame.");
    toLocal.transformPoint(sectionPnts[i], m_localPnts[i]);
  }
  if (m_interpolation.computeTangents(m_localPnts, m_localTangents))
    return A_FAIL(ERR_FAILURE, 8, "Could not compute tangents in frame coordinates.");

  m_InitParamSet = sectionParams;
  if (extendedPathParams) {
    m_InitParamSet.front() = std::min(start, extendedPathParams[0]);
    m_InitParamSet.back() = std::max(sectionParams.back(), extendedPathParams[1]);
  }
  return ERR_SUCCESS;
}

Err MultiSectionSweptBlendCurveApproximator::evaluateFcn(double t, double* pnt, double* deriv) {
  if (!m_constructedOK) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid MultiSectionSweptBlendCurveApproximator.");
  if (!(t >= m_InitParamSet.front() - DOUBLE_EPS && t <= m_InitParamSet.back() + DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid parameter for MultiSectionSweptBlendCurveApproximator::evaluateFcn.");
  Frame frame, velocity;
  if (getTravellingFrame(m_transport, *m_pPath, m_startFrame, m_startParam, t, &frame, deriv ? &velocity : nullptr))
    return ERR_FAILURE;
  XYZ local, localDeriv;
  if (m_interpolation.evaluateWithTangents(m_localPnts, m_localTangents, t, local, localDeriv)) return ERR_FAILURE;
  // Old surfaces ignore how far the sections lie off their planes.
  if (m_pOptions && m_pOptions->getUseOldCreateSweptBlendSurface()) local.y = localDeriv.y = 0;

  XYZ part;
  if (pnt) vecAdd(frame.m_origin, vecLinCom3(local.x, frame.m_x, local.y, frame.m_y, local.z, frame.m_z, part), pnt);
  if (!deriv) return ERR_SUCCESS;
  vecAdd(velocity.m_origin, vecLinCom3(local.x, velocity.m_x, local.y, velocity.m_y, local.z, velocity.m_z, part),
         deriv);
  vecAdd(deriv, vecLinCom3(localDeriv.x, frame.m_x, localDeriv.y, frame.m_y, localDeriv.z, frame.m_z, part), deriv);
  return ERR_SUCCESS;
}
