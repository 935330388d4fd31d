// The parameter domain of bicubic spline surfaces.
#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceQueries.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/hermite/HermiteSurf.h"

static char const A_SOURCE[] = "HermiteSurf";

Err HermiteSurf::getParamDomain(double (*corners)[2]) const {
  if (!corners) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for HermiteSurf::getParamDomain.");
  // The corners are unset first, so a caller that goes on after a failure finds no stale domain.
  Envelope::unsetCorners(corners);
  if (m_uParams.size() < 2 || m_vParams.size() < 2)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid HermiteSurf for HermiteSurf::getParamDomain.");
  for (int i = 0; i < 2; ++i) {
    corners[0][i] = getParamArr(i).front();
    corners[1][i] = getParamArr(i).back();
  }
  return ERR_SUCCESS;
}

Err HermiteSurf::getWorkingCorners(double (*corners)[2]) const {
  if (!corners) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for HermiteSurf::getWorkingCorners.");
  Envelope::unsetCorners(corners);
  if (m_uParams.empty() || m_vParams.empty()) return A_FAIL(ERR_FAILURE, 5, "Invalid grid dimensions.");
  (void)m_Envelope.getCorners(corners);  // the unset ones give way to any parameter
  for (int i = 0; i < 2; ++i) {
    // The result covers both the envelope and the parameters: an envelope from 1 to 6 and
    // parameters from 0 to 4 give 0 to 6. Unlike getParamDomain, this accepts a single parameter
    // per direction.
    corners[0][i] = std::min(corners[0][i], getParamArr(i).front());
    corners[1][i] = std::max(corners[1][i], getParamArr(i).back());
  }
  return ERR_SUCCESS;
}

Err HermiteSurf::getDomainForUniformizedParameterization(double (*corners)[2]) const {
  if (!corners)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for HermiteSurf::getDomainForUniformizedParameterization.");
  Envelope::unsetCorners(corners);
  if (m_periodic[0] || m_periodic[1]) return ERR_NOT_APPLICABLE;

  constexpr double MOST_LENGTH_PER_PARAMETER = 10;
  double domain[2][2], widths[2], lengths[2];
  if (getParamDomain(domain)) return ERR_FAILURE;
  for (int i = 0; i < 2; ++i) {
    widths[i] = domain[1][i] - domain[0][i];
    // Refuses empty, reversed and NaN widths, which are divisors below.
    if (!(widths[i] > DOUBLE_EPS))
      return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                    "Invalid HermiteSurf for HermiteSurf::getDomainForUniformizedParameterization.");
  }
  for (int i = 0; i < 2; ++i) {
    Owner<GCurve> curve;
    // Each direction is measured along a single curve, through the middle of the other direction.
    double const centre = (domain[0][1 - i] + domain[1][1 - i]) * 0.5;
    if (createIsoparametricCurve(i, domain[0][i], domain[1][i], centre, &curve)) return ERR_FAILURE;
    if (!curve)
      return A_FAIL(ERR_FAILURE, 8,
                    "HermiteSurf::getDomainForUniformizedParameterization: createIsoparametricCurve returned a null "
                    "curve.");
    lengths[i] = curve->approxLength();
  }
  // A new domain is proposed as soon as one direction is too long for its parameters. Widths 1 and
  // 1 with lengths 25 and 4 give ratios 25 and 4, so the proposal is 0 to 25 by 0 to 4.
  if (lengths[0] / widths[0] <= MOST_LENGTH_PER_PARAMETER && lengths[1] / widths[1] <= MOST_LENGTH_PER_PARAMETER)
    return ERR_NOT_APPLICABLE;
  for (int i = 0; i < 2; ++i) {
    corners[0][i] = 0;
    corners[1][i] = lengths[i];
  }
  return ERR_SUCCESS;
}

Err HermiteSurf::reparameterizeForNewDomain(double const (*corners)[2], TrfUV* uvTrf) {
  if (uvTrf) uvTrf->identity();
  if (!corners || !(corners[0][0] <= corners[1][0] && corners[0][1] <= corners[1][1]))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for HermiteSurf::reparameterizeForNewDomain.");
  if (m_periodic[0] || m_periodic[1])
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "HermiteSurf::reparameterizeForNewDomain does not currently handle periodic surfaces.");

  double domain[2][2];
  if (getParamDomain(domain)) return ERR_FAILURE;
  TrfParam maps[2];
  for (int i = 0; i < 2; ++i) {
    double const from[2] = {domain[0][i], domain[1][i]}, to[2] = {corners[0][i], corners[1][i]};
    if (maps[i].setFromSpanningPoints(from, to)) return ERR_FAILURE;
  }
  TrfUV toNew;
  if (toNew.setFromTrfParams(maps[0], maps[1])) return ERR_FAILURE;
  if (toNew.isIdentity())
    return A_FAIL(ERR_SUCCESS, 8, "Unexpected: identity domain transform in HermiteSurf::reparameterizeForNewDomain.");

  TrfUV toOld = toNew;
  if (toOld.invert())
    return A_FAIL(ERR_FAILURE, 8,
                  "HermiteSurf::reparameterizeForNewDomain cannot invert the parameter domain, probably because it is "
                  "degenerate.");
  // By the chain rule, derivatives scale with the inverse map. Stretching 0 to 1 into 0 to 25
  // gives a factor of 0.04, so a tangent of length 50 shrinks to 2 while the points keep their
  // places.
  double const scales[2] = {toOld.m_u.u, toOld.m_v.v};
  if (!(scales[0] > DOUBLE_EPS && scales[1] > DOUBLE_EPS))
    return A_FAIL(ERR_FAILURE, 8, "Invalid scaling factors in HermiteSurf::reparameterizeForNewDomain.");
  if (m_NodeArray.size() < 4)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid HermiteSurf in HermiteSurf::reparameterizeForNewDomain.");

  // Up to here nothing in the surface has changed, so the returns above leave it as it was.
  releaseTessGrid();
  for (int i = 0; i < 2; ++i)
    if (!maps[i].isIdentity())
      for (double& param : i == 0 ? m_uParams : m_vParams) param = maps[i].transformPoint(param);
  for (SplineSrfNode& node : m_NodeArray) {
    for (int i = 0; i < 2; ++i) vecScale(node.m_iTangent[i], scales[i], node.m_iTangent[i]);
    // The mixed derivative is taken once in each direction, so it needs both factors.
    vecScale(node.m_iMixedDer, scales[0] * scales[1], node.m_iMixedDer);
  }
  // The envelope lies in parameter space and must move with the same map, or it would bound a
  // different part of the surface.
  if (isEnvelopeSet()) {
    Envelope mapped;
    if (transformUVDomainIfPossible(toNew, m_Envelope, &mapped)) return ERR_TOPOLOGY;
    setEnvelope(mapped);
  }
  // The map is handed out only at the end; earlier returns leave the identity set at the top.
  if (uvTrf) *uvTrf = toNew;
  return ERR_SUCCESS;
}
