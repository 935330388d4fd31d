// The poles of surfaces of revolution: where the profile meets the axis.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/crossings/IntersectCurves.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/revolved/SurfRev.h"

static char const A_SOURCE[] = "SurfRev";

Err SurfRev::findAxisCrossings(bool withinBounds, Arr<double>* params) const {
  GLine const axis(false, vecGetZero(), vecGetBasis(2));
  switch (intersectCurves(m_pProfileCurve.get(), &axis, withinBounds, /*withinBounds2=*/false, /*normalized1=*/false,
                          /*normalized2=*/false, params, nullptr, nullptr)) {
    case CSR_DISJOINT:
      params->clear();
      return ERR_SUCCESS;
    case CSR_POINTS:
      return ERR_SUCCESS;
    case CSR_FAILURE:
      return ERR_FAILURE;
    default:
      return ERR_SINGULAR;
  }
}

Err SurfRev::findSingularities(bool* found, Arr<UV>* pnts, bool includeExtension) const {
  if (found) *found = false;
  if (pnts) pnts->clear();
  if (!m_pProfileCurve) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SurfRev::findSingularities.");
  Arr<double> params, ownParams;
  if (Err const err = findAxisCrossings(!includeExtension, &params)) return err;
  bool isSingular = false;
  if (Err const err = m_pProfileCurve->findSingularitiesAndSelfIntersections(&isSingular, nullptr, &ownParams))
    return err == ERR_SINGULAR ? ERR_SINGULAR : ERR_FAILURE;
  if (isSingular) params.appendAll(ownParams);
  std::sort(params.begin(), params.end());

  double const tol = TessEpsCntrl().getVertexEps();
  XYZ last;
  bool isFirst = true;
  for (double const v : params) {
    XYZ pnt;
    evaluate(UV(0, v), pnt);
    bool const repeats = !isFirst && vecDist(pnt, last) <= tol;
    last = pnt;
    isFirst = false;
    if (repeats) continue;
    if (found) *found = true;
    bool const isInEnvelope =
        isEnvelopeSet() && v >= m_Envelope[0][1] - DOUBLE_EPS && v <= m_Envelope[1][1] + DOUBLE_EPS;
    if (pnts) pnts->append(UV(isInEnvelope ? m_Envelope[0][0] : 0, v));
  }
  return ERR_SUCCESS;
}

Err SurfRev::getPoles(bool* startPole, bool* endPole, double* startV, double* endV, bool withinEnvelope) const {
  bool* const isPole[2] = {startPole, endPole};
  double* const poleV[2] = {startV, endV};
  for (int i = 0; i < 2; ++i) {
    if (isPole[i]) *isPole[i] = false;
    if (poleV[i]) *poleV[i] = 0;
  }
  if (!startPole || !endPole) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for SurfRev::getPoles.");
  if (withinEnvelope && !isEnvelopeSet())
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for SurfRev::getPoles: the surface's envelope is unset.");
  if (!m_pProfileCurve || !m_pProfileCurve->isBound())
    return A_FAIL(ERR_BAD_ARGUMENTS, 8,
                  "Invalid input for SurfRev::getPoles: the surface's profile curve is unbounded.");
  auto const accept = [&](int end, double v) {
    if (withinEnvelope && !(v > m_Envelope[0][1] - DOUBLE_EPS && v < m_Envelope[1][1] + DOUBLE_EPS)) return;
    *isPole[end] = true;
    if (poleV[end]) *poleV[end] = v;
  };
  double const ends[2] = {m_pProfileCurve->getEndParam(0), m_pProfileCurve->getEndParam(1)};
  for (int i = 0; i < 2; ++i)
    if (isSingularPoint(UV(0, ends[i]))) accept(i, ends[i]);
  Arr<double> crossings;
  if ((*startPole && *endPole) || findAxisCrossings(false, &crossings)) return ERR_SUCCESS;

  // The first crossing beyond each end. On a closed carrier each crossing lies beyond both.
  double beyond[2] = {-UNSET_DOUBLE, UNSET_DOUBLE}, period = 0;
  bool const isCyclic = m_pProfileCurve->isParamCyclic(&period);
  for (double v : crossings) {
    m_pProfileCurve->adjustParamForPeriodicities(&v);
    if (v > ends[0] + DOUBLE_EPS && v < ends[1] - DOUBLE_EPS)
      return A_FAIL(ERR_FAILURE, 8,
                    "Invalid input for SurfRev::getPoles: surface has an interior singularity. Please file a SPR.");
    for (double const candidate : {v, isCyclic ? v - period : v, isCyclic ? v + period : v}) {
      if (candidate < ends[0]) beyond[0] = std::max(beyond[0], candidate);
      if (candidate > ends[1]) beyond[1] = std::min(beyond[1], candidate);
    }
  }
  for (int i = 0; i < 2; ++i)
    if (!*isPole[i] && std::abs(beyond[i]) < UNSET_DOUBLE) accept(i, beyond[i]);
  return ERR_SUCCESS;
}

Err SurfRev::findPoleDir(double const* uv, double* pole, double* dir, double* vPerLength) const {
  if (!isSingularPoint(uv)) return ERR_BAD_ARGUMENTS;
  double const v = uv[1];
  bool const isStart = v <= getProfileEndParam(0) + DOUBLE_EPS;
  if (!isStart && v < getProfileEndParam(1) - DOUBLE_EPS)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Singular point of SurfRev at interior of profile curve.");
  double D1[2][3], length = 0;
  evaluate(UV(0, v), pole, D1);
  if (vecUnit(D1[1], dir, &length)) return A_FAIL(ERR_SINGULAR, 5, "SurfRev has a singular profile curve.");
  if (!isStart) vecScale(dir, -1, dir);
  *vPerLength = (isStart ? 1 : -1) / length;
  return ERR_SUCCESS;
}

Err SurfRev::getTangentConeAtSingularPnt(double const* uv, Owner<ConeSurf>* cone, TrfUV* trf) const {
  if (!uv || !cone) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to SurfRev::getTangentConeAtSingularPnt.");
  double pole[3], dir[3], vPerLength = 0;
  if (Err const err = findPoleDir(uv, pole, dir, &vPerLength)) return err;
  // The axis points to the cone's side, since half-angles stay below a quarter turn.
  double const rise = vecDot(dir, m_zVec);
  double axis[3];
  vecScale(m_zVec, rise < 0 ? -1 : 1, axis);
  cone->reset(new ConeSurf(m_xVec, m_yVec, axis, pole, guardedAcos(std::abs(rise))));
  if (trf) trf->setVectors(UV(1, 0), UV(0, vPerLength), UV(0, uv[1]));
  return ERR_SUCCESS;
}

Err SurfRev::intersectTangentConeWithPlane(double const* uv, Plane const* plane, Arr<EdgePntVec>* out) const {
  if (out) out->clear();
  if (!uv || !plane || !out)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to SurfRev::intersectTangentConeWithPlane.");
  if (!isSingularPoint(uv)) return Surface::intersectTangentConeWithPlane(uv, plane, out);
  double pole[3], dir[3], vPerLength = 0;
  if (findPoleDir(uv, pole, dir, &vPerLength)) return ERR_FAILURE;

  // A ruling sin a (cos u x + sin u y) + cos a z lies in the plane where it is orthogonal to the normal.
  XYZ const normal = plane->getNorm();
  double const rise = vecDot(dir, m_zVec), spread = vecCross(XYZ(dir), XYZ(m_zVec)).length();
  // Where the profile runs out along the axis the cone has no width. A plane through the axis still holds two opposite
  // rulings of it, as of any other cone there.
  double const width = spread <= DOUBLE_EPS && vecsAreOrthogonalExact(normal, m_zVec) ? 1 : spread;
  double const a = width * vecDot(normal, m_xVec), b = width * vecDot(normal, m_yVec);
  double const reach = std::hypot(a, b), height = -rise * vecDot(normal, m_zVec);
  if (reach <= DOUBLE_EPS || std::abs(height) > reach + DOUBLE_EPS) return ERR_SUCCESS;
  // A plane that touches the cone holds one ruling, whichever way its normal points.
  bool const touches = std::abs(height) >= reach - DOUBLE_EPS;
  double const middle = std::atan2(b, a), half = std::acos(std::clamp(height / reach, -1.0, 1.0));

  double planeUV[2];
  if (plane->projectPntToSurf(pole, planeUV)) return ERR_FAILURE;
  for (double const u : {middle - half, middle + half}) {
    double ruling[3], planeDir[2];
    vecLinCom(spread, getRadialDir(u), rise, m_zVec, ruling);
    if (plane->projectVec(planeUV, ruling, planeDir)) return ERR_FAILURE;
    UV surfUV(u, uv[1]);
    adjustUVForPeriodicities(surfUV, surfUV);
    out->extend().set(EdgePnt(surfUV, planeUV), UV(0, vPerLength), planeDir);
    if (touches) break;
  }
  return ERR_SUCCESS;
}

Err SurfRev::findSingularSilhouetteDir(double const* uv, double const*, double* uvDir) const {
  if (!isSingularPoint(uv)) return ERR_FAILURE;
  if (uvDir) {
    uvDir[0] = 0;
    uvDir[1] = 1;
  }
  return ERR_SUCCESS;
}
