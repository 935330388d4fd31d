#include "solids/sweptSurfaces/MultiSectionSweptBlendSurfApproximator.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/VecLinCom3.h"
#include "pictor/curves/CurveValidation.h"
#include "solids/sweeps/CreateSweptSolidOptions.h"
#include "solids/sweptSurfaces/MultiSectionInterpolationHelper.h"
#include "solids/sweptSurfaces/SweepFolds.h"
#include "solids/sweptSurfaces/TravellingFrame.h"
#include "solids/transports/AdaptedFrame.h"
#include "solids/transports/Transport.h"

static char const A_SOURCE[] = "SweepUtils";

MultiSectionSweptBlendSurfApproximator::MultiSectionSweptBlendSurfApproximator(
    Arr<GCurve const*> const& profiles, Arr<double> const& sectionParams, GCurve const* path,
    MultiSectionInterpolationHelper const& interpolation, Transport const* transport, TessEpsCntrl const* tols,
    double const* extendedPathParams, CreateSweptSolidOptions const* options)
    : HermiteSrfApproximatorHelper(nullptr),
      m_pPath(path),
      m_interpolation(interpolation),
      m_pTransport(transport),
      m_pOptions(options) {
  m_constructedOK = !construct(profiles, sectionParams, tols, extendedPathParams);
}

Err MultiSectionSweptBlendSurfApproximator::construct(Arr<GCurve const*> const& profiles,
                                                      Arr<double> const& sectionParams, TessEpsCntrl const* tols,
                                                      double const* extendedPathParams) {
  if (!m_pPath || !m_pPath->isBound() || !m_pTransport || !tols ||
      (extendedPathParams && !(extendedPathParams[1] - DOUBLE_EPS > extendedPathParams[0])))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for MultiSectionSweptBlendSurfApproximator");
  if (profiles.size() < 2 || sectionParams.size() != profiles.size() ||
      !std::all_of(profiles.begin(), profiles.end(), GNodeInputValidation::isBoundCurve))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for MultiSectionSweptBlendSurfApproximator");

  m_startParam = sectionParams[0];
  if (Err const err = makeLocalProfiles(profiles, sectionParams)) return err;
  setInitialUParams(profiles, *tols);
  setInitialVParams(sectionParams, extendedPathParams);
  return ERR_SUCCESS;
}

Err MultiSectionSweptBlendSurfApproximator::makeLocalProfiles(Arr<GCurve const*> const& profiles,
                                                              Arr<double> const& sectionParams) {
  if (Err const err = getAdaptedFrame(m_pPath, m_startParam, &m_startFrame)) return err;
  for (int i = 0; i < profiles.size(); ++i) {
    Frame frame = m_startFrame;
    if (i > 0) {
      if (Err const err = m_pTransport->transportFrame(m_startFrame, m_pPath, m_startParam, sectionParams[i], frame))
        return err;
      if (!frame.isOrthonormal() || !frame.isRightHanded())
        return A_FAIL(ERR_FAILURE, 8, "Internal error constructing profile frame.");
    }
    Owner<GCurve> profile = profiles[i]->copy();
    if (!profile) return A_FAIL(ERR_FAILURE, 8, "Cannot copy profile curve.");
    Trf toLocal;
    if (frame.getTransformToCanonical_(&toLocal)) return A_FAIL(ERR_FAILURE, 8, "Cannot transform profile frame.");
    if (profile->transform(toLocal)) return A_FAIL(ERR_FAILURE, 8, "Cannot transform profile curve.");
    m_localProfiles.append(std::move(profile));
  }
  m_pnts.resize(profiles.size());
  m_derivs.resize(profiles.size());
  return ERR_SUCCESS;
}

void MultiSectionSweptBlendSurfApproximator::setInitialUParams(Arr<GCurve const*> const& profiles,
                                                               TessEpsCntrl const& tols) {
  int count = 2;
  if (m_pOptions && m_pOptions->getUsePreComputedUParameters()) {
    for (GCurve const* profile : profiles) {
      int profileCount = 0;
      if (profile->getNumTessPnts(tols, &profileCount))
        A_WARN(5, "getNumTessPnts failed; proceeding with two tessellation points initially.");
      else
        count = std::max(count, profileCount);
    }
  }
  // Added up: the last one may miss 1 by a rounding error, and surfaces keep it.
  m_InitUParamSet.append(0);
  for (int i = 1; i < count; ++i) m_InitUParamSet.append(m_InitUParamSet.back() + 1.0 / (count - 1));
}

void MultiSectionSweptBlendSurfApproximator::setInitialVParams(Arr<double> const& sectionParams,
                                                               double const* extendedPathParams) {
  m_InitVParamSet = sectionParams;
  if (!extendedPathParams) return;
  double &first = m_InitVParamSet.front(), &last = m_InitVParamSet.back();
  if (first + DOUBLE_EPS <= extendedPathParams[0] || extendedPathParams[1] <= last - DOUBLE_EPS)
    A_WARN(5, "extendedPathParams does not contain the path curve's domain");
  first = std::min(first, extendedPathParams[0]);
  last = std::max(last, extendedPathParams[1]);
}

Err MultiSectionSweptBlendSurfApproximator::evaluateFcn(double const* uv, double* P, double (*D1)[3],
                                                        double* twist) const {
  if (!m_constructedOK || !uv)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for MultiSectionSweptBlendSurfApproximator::evaluateFcn.");
  double const u = uv[0], v = uv[1];
  bool const needsDerivs = D1 || twist;
  for (int i = 0; i < m_localProfiles.size(); ++i) m_localProfiles[i]->evaluate(true, u, m_pnts[i], m_derivs[i]);
  XYZ local, localV, localU, localUV;
  if (m_interpolation.evaluate(m_pnts, v, local, localV)) return ERR_FAILURE;
  if (needsDerivs && m_interpolation.evaluate(m_derivs, v, localU, localUV)) return ERR_FAILURE;
  Frame frame, velocity;
  if (getTravellingFrame(*m_pTransport, *m_pPath, m_startFrame, m_startParam, v, &frame,
                         needsDerivs ? &velocity : nullptr))
    return ERR_FAILURE;

  auto const toWorld = [](XYZ const& vec, Frame const& axes) {
    XYZ out;
    vecLinCom3(vec.x, axes.m_x, vec.y, axes.m_y, vec.z, axes.m_z, out);
    return out;
  };
  if (Err const err = checkForFold(*m_pPath, v, toWorld(local, frame), m_pOptions)) return err;
  // Old surfaces ignore how far the profiles lie off their planes.
  if (m_pOptions && m_pOptions->getUseOldCreateSweptBlendSurface()) local.y = localV.y = localU.y = localUV.y = 0;

  if (P) vecAdd(frame.m_origin, toWorld(local, frame), P);
  if (D1) {
    vecScale(toWorld(localU, frame), 1, D1[0]);
    vecAdd(velocity.m_origin, toWorld(local, velocity) + toWorld(localV, frame), D1[1]);
  }
  if (twist) vecAdd(toWorld(localU, velocity), toWorld(localUV, frame), twist);
  return ERR_SUCCESS;
}

// A wide cell may be right in its middle and still lean. Its edges would then part from those of the next face.
// Fixed steps along a curved profile lean by themselves, and no refinement along the path would help.
Err MultiSectionSweptBlendSurfApproximator::checkFcn(double const* uv, double const* P, double const (*D1)[3],
                                                     bool tight, double const* scale, bool* fails,
                                                     double* distSq) const {
  if (m_refusesHairs && scale && isHair(uv[1], scale[1])) return ERR_FAILURE;
  if (Err const err = HermiteSrfApproximatorHelper::checkFcn(uv, P, D1, tight, scale, fails, distSq)) return err;
  if (*fails || !tight || m_InitUParamSet.size() > 2) return ERR_SUCCESS;
  double fcnD1[2][3];
  if (Err const err = evaluateFcn(uv, nullptr, fcnD1, nullptr)) return err;
  *fails = !(vecDist(D1[0], fcnD1[0]) * (scale ? scale[0] : 1) <= m_vertexTol);
  return ERR_SUCCESS;
}

// A step that is too small a share of the path. The whole way between two sections is none, however close they are.
bool MultiSectionSweptBlendSurfApproximator::isHair(double v, double step) const {
  constexpr double LEAST_SHARE = 1. / (1 << 15), BUT_FOR_ROUNDING = 0.999;
  auto const next = std::upper_bound(m_InitVParamSet.begin() + 1, m_InitVParamSet.end() - 1, v);
  double const path = m_InitVParamSet.back() - m_InitVParamSet.front(), gap = *next - *(next - 1);
  return step < BUT_FOR_ROUNDING * std::min(LEAST_SHARE * path, gap);
}
