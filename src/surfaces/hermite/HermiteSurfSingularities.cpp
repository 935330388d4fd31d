// Where a side of a bicubic spline surface has shrunk to a point: the point, its tangent cone and what leaves it.
#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/hermite/HermiteSurf.h"

// Finds the singular corners of the surface and describes how the surface leaves a singular point.
// findSingularities tests only the four corners of the parameter domain, while the other methods
// take one parameter point and ask isSingularPoint about it. For the cut of the tangent cone with
// a plane, computeTangentConeGeneratorAtSingularPnt supplies a curve one derivative away from the
// apex, the plane cuts that curve, and each crossing away from the apex becomes a direction in the
// parameters of both surfaces. The methods change nothing in the surface, and they clear their
// outputs before the first check.
static char const A_SOURCE[] = "HermiteSurf";

// Either pointer may be null. Corners at the same point in space aren't merged, so a shrunk side
// can contribute both of its ends.
Err HermiteSurf::findSingularities(bool* found, Arr<UV>* pnts, bool) const {
  if (found) *found = false;
  if (pnts) pnts->clear();
  if (m_uParams.size() < 2 || m_vParams.size() < 2)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "HermiteSurf has too few parameters.");
  double const extent[2] = {m_uParams.back() - m_uParams.front(), m_vParams.back() - m_vParams.front()};
  if (extent[0] < 0 || extent[1] < 0) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "HermiteSurf has invalid parameters.");
  // A descending range is reported as a bad argument above, but one that is merely too short, or
  // zero, returns ERR_SINGULAR without a report.
  if (extent[0] < DOUBLE_EPS || extent[1] < DOUBLE_EPS) return ERR_SINGULAR;

  double const eps = TessEpsCntrl().getVertexEps();
  for (int i = 0; i < 2; ++i)
    for (int j = 0; j < 2; ++j) {
      UV corner(i == 0 ? m_uParams.front() : m_uParams.back(), j == 0 ? m_vParams.front() : m_vParams.back());
      if (!isSingularPoint(corner)) continue;
      if (found) *found = true;
      if (!pnts) continue;
      // The first index of m_Envelope chooses the low or high bound, the second u or v: i = 1, j =
      // 0 gives high u and low v.
      UV const inEnvelope(m_Envelope[i][0], m_Envelope[j][1]);
      if (isEnvelopeSet() && sameSingularPoint(this, corner, inEnvelope, eps)) corner = inEnvelope;
      pnts->append(corner);
    }
  return ERR_SUCCESS;
}

// The silhouette leaves across the side that has shrunk.
Err HermiteSurf::findSingularSilhouetteDir(double const* uv, double const* viewDir, double* uvDir) const {
  if (uvDir) uvDir[0] = uvDir[1] = 0;
  if (!uv || !viewDir || !uvDir)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for HermiteSurf::findSingularSilhouetteDir.");
  double D1[2][3];
  if (!isSingularPoint(uv, D1))
    return A_FAIL(ERR_FAILURE, 5, "HermiteSurf::findSingularSilhouetteDir called for a non-singular point.");
  // Equal answers mean that both derivatives vanish or neither does, and then no single parameter
  // direction leads away from the point.
  if (isNegligible(D1[0]) == isNegligible(D1[1]))
    return A_FAIL(ERR_FAILURE, 5, "Unhandled type of singularity for HermiteSurf::findSingularSilhouetteDir.");
  // If the derivative by u vanishes, a step in u stays at the point, so the direction is (0, 1);
  // otherwise it is (1, 0).
  uvDir[isNegligible(D1[0]) ? 1 : 0] = 1;
  return ERR_SUCCESS;
}

// The generator is built on the surface's own parameters along the shrunk side, so its parameter
// is also a surface parameter; intersectTangentConeWithPlane relies on that. A regular point
// returns ERR_NOT_APPLICABLE without a report. Only atStart may be null.
Err HermiteSurf::computeTangentConeGeneratorAtSingularPnt(double const* uv, XYZ* apex, Owner<GHermiteSpline>* generator,
                                                          int* generatorDir, TrfParam* trf, bool* atStart) const {
  if (apex) *apex = XYZ();
  if (generator) generator->reset();
  if (generatorDir) *generatorDir = 0;
  if (trf) *trf = TrfParam();
  if (atStart) *atStart = true;
  if (!uv || !apex || !generator || !generatorDir || !trf)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for HermiteSurf::getTangentConeAtSingularPnt");
  double at[2], P[3], D1[2][3];
  if (adjustUVParamsForPeriodicity(uv, m_uParams.size(), m_vParams.size(), at))
    return A_FAIL(ERR_FAILURE, 8,
                  "HermiteSurf::getTangentConeAtSingularPnt cannot adjust input parameters for periodicity.");
  if (!isSingularPoint(at)) return ERR_NOT_APPLICABLE;
  evaluate(at, P, D1);
  if (isNegligible(D1[0]) == isNegligible(D1[1])) return A_FAIL(ERR_FAILURE, 5, "Unhandled type of singularity.");

  // The direction whose derivative vanishes runs along the shrunk side: no derivative by u gives
  // along = 0 and across = 1.
  int const along = isNegligible(D1[0]) ? 0 : 1, across = 1 - along;
  bool const isAtStart = isOnEndLine(across, 0, at[across], D1[across]);
  // The cone is read from the nodes of a border line, so a singular point between the borders
  // can't be handled.
  if (!isAtStart && !isOnEndLine(across, 1, at[across], D1[across]))
    return A_FAIL(ERR_FAILURE, 5, "Singularity at interior point of surface.");

  // The nodes of that side stand at the apex; their derivatives across it, which lead into the surface, make the cone.
  double const inwards = isAtStart ? 1 : -1;
  Arr<double> const& params = getParamArr(along);
  Arr<double[3]> pnts(params.size()), tangents(params.size());
  for (int k = 0; k < params.size(); ++k) {
    int index[2];
    // Where there are more parameters than nodes, the modulo returns to the first node: with 4
    // nodes and 5 parameters, k = 4 takes node 0.
    index[along] = k % getNumNodes(along);
    index[across] = isAtStart ? 0 : getNumNodes(across) - 1;
    SplineSrfNode const& node = *getSplineSrfNode(index[0], index[1]);
    // Derivatives point towards rising parameters, so at the upper end they are reversed. With the
    // apex at z = 5 and a derivative of -2 in z there, the generator's point is at z = 7.
    vecLinCom(1, P, inwards, node.m_iTangent[across], pnts[k]);
    // The mixed derivative tells how the derivative across the side changes along it, which makes
    // it the generator's tangent; it needs the same sign as the point.
    vecScale(node.m_iMixedDer, inwards, tangents[k]);
  }
  Owner<GHermiteSpline> spline(new GHermiteSpline(pnts, tangents, params, m_periodic[along]));
  if (!spline->isConstructed())
    return A_FAIL(ERR_FAILURE, 5, "Cannot construct Hermite spline representing tangent cone generator.");
  spline->boundCurve(params.front(), params.back());

  *apex = XYZ(P);
  *generator = std::move(spline);
  *generatorDir = along;
  if (atStart) *atStart = isAtStart;
  return ERR_SUCCESS;
}

// The result is meaningful for a plane through the apex: only then does the line from the apex to
// a crossing lie in the plane. No crossing is a success with an empty list. An error inside the
// last loop leaves the entries appended so far in out.
Err HermiteSurf::intersectTangentConeWithPlane(double const* uv, Plane const* plane, Arr<EdgePntVec>* out) const {
  if (out) out->clear();
  if (!uv || !plane || !out)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for HermiteSurf::intersectTangentConeWithPlane");
  double at[2];
  if (adjustUVParamsForPeriodicity(uv, m_uParams.size(), m_vParams.size(), at))
    return A_FAIL(ERR_FAILURE, 8,
                  "HermitSurf::intersectTangentConeWithPlane cannot adjust input parameters for periodicity.");
  if (!isSingularPoint(at)) return Surface::intersectTangentConeWithPlane(at, plane, out);

  XYZ apex;
  Owner<GHermiteSpline> generator;
  int along = 0;
  TrfParam toSurface;
  bool isAtStart = true;
  if (computeTangentConeGeneratorAtSingularPnt(uv, &apex, &generator, &along, &toSurface, &isAtStart))
    return A_FAIL(ERR_FAILURE, 5,
                  "computeTangentConeGeneratorAtSingularPnt failed in adjustSurfSingularCrvProjectionUV.");

  Arr<double> params;
  Arr<double[3]> pnts;
  Err err = ERR_SUCCESS;
  // Parameters that aren't normalized are needed here, because they are used below as surface
  // parameters.
  CompareSetResult const result = intersectSurfWithCurve(plane, generator.get(), /*bounded=*/true, /*normalized=*/false,
                                                         /*uvs=*/nullptr, &params, &pnts, &err);
  if (result == CSR_DISJOINT || result == CSR_WHOLE_A) return ERR_SUCCESS;
  if (result != CSR_POINTS || err) return A_FAIL(ERR_FAILURE, 5, "Cannot intersect tangent cone generator with plane.");

  // On a closed generator a crossing at the seam is found at both ends.
  auto const isFound = [&](double end) {
    return std::any_of(params.begin(), params.end(), [&](double param) { return almostEqual(param, end); });
  };
  double const first = generator->getEndParam(0), last = generator->getEndParam(1);
  // With a range from 0 to 4 and crossings at 0, 2 and 4, the one at 4 is dropped. If only one end
  // was found it must stay, or its direction would be lost.
  bool const skipsEnd = m_periodic[along] && isFound(first) && isFound(last);

  double planeUV[2];
  if (plane->projectPntToSurf(apex, planeUV)) return ERR_FAILURE;
  for (int k = 0; k < params.size(); ++k) {
    if (skipsEnd && almostEqual(params[k], last)) continue;
    // A crossing at the apex defines no direction. Written as a negation, the test also skips a
    // distance that is NaN.
    if (!(vecDist(pnts[k], apex) > TessEpsCntrl().getVertexEps())) continue;
    double surfUV[2] = {at[0], at[1]}, surfDir[2] = {0, 0}, tangent[3], planeDir[2];
    // Points along the shrunk side coincide in space, but each has its own direction into the
    // surface, so the crossing's parameter has to be kept.
    surfUV[along] = params[k];
    surfDir[1 - along] = isAtStart ? 1 : -1;
    if (evaluateVec(surfUV, surfDir, tangent)) return ERR_FAILURE;
    // The crossing is the apex plus this tangent and lies further off than the tolerance, so a
    // vanishing tangent contradicts the generator.
    if (isNegligible(tangent))
      return A_FAIL(ERR_FAILURE, 5, "Inconsistency in HermiteSurf::intersectTangentConeWithPlane.");
    if (plane->projectVec(planeUV, tangent, planeDir))
      return A_FAIL(ERR_FAILURE, 5, "Cannot determine EdgePntVec for plane.");
    out->extend().set(EdgePnt(surfUV, planeUV), surfDir, planeDir);
  }
  return ERR_SUCCESS;
}
