#include "surfaces/ruled/RuledSurf.h"

#include <algorithm>

#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/ProfileCurve.h"

static char const A_SOURCE[] = "RuledSurf";

A_CLASS(RuledSurf, ADDTable{8,
                            2,
                            {A_FIELD(RuledSurf, m_pProfileCurve1), A_FIELD(RuledSurf, m_pProfileCurve2),
                             A_FIELD(RuledSurf, m_Point1), A_FIELD(RuledSurf, m_Point2)},
                            {{1, upgradePointProfiles}}})

// Once a profile without length was stored as a curve.
void RuledSurf::upgradePointProfiles(void* object) {
  auto* const surface = static_cast<RuledSurf*>(object);
  if (!surface) return;
  for (int i = 0; i < 2; ++i) {
    Owner<GCurve>& curve = i == 0 ? surface->m_pProfileCurve1 : surface->m_pProfileCurve2;
    if (!curve || !curve->isDegenerate(DOUBLE_EPS)) continue;
    if (!curve->isBound()) {
      A_WARN(5, "Ruled surface being upgraded has an unbounded (and unboundable) profile curve.");
      continue;
    }
    curve->evaluate(false, curve->getEndParam(0), i == 0 ? surface->m_Point1 : surface->m_Point2);
    curve.reset();
  }
}

namespace {

void setProfile(GCurve const* curve, double const* point, Owner<GCurve>* storedCurve, double* storedPoint) {
  vecZero(storedPoint);
  if (!curve) {
    if (point) vecScale(point, 1, storedPoint);
  } else if (curve->isDegenerate(DOUBLE_EPS)) {
    double range[2] = {0, 0};
    (void)curve->getGeomParamRange(range);
    curve->evaluate(false, range[0], storedPoint);
  } else {
    *storedCurve = copyAsProfile(*curve);
    A_REQUIRE(*storedCurve);
  }
}

}

void RuledSurf::constructor_(GCurve const* curve1, double const* point1, GCurve const* curve2, double const* point2) {
  for (GCurve const* curve : {curve1, curve2}) {
    double range[2];
    if (!curve || !curve->getGeomParamRange(range)) continue;
    A_WARN(8, "Unbounded (and unboundable) curve passed to RuledSurf constructor.");
    return;
  }
  setProfile(curve1, point1, &m_pProfileCurve1, m_Point1);
  setProfile(curve2, point2, &m_pProfileCurve2, m_Point2);
}

bool RuledSurf::isValidRuledSurfGeomType(RuledSurfGeomType type) {
  return type != RuledSurfBad && type != RuledSurfSingular;
}

Owner<RuledSurf> RuledSurf::copy(bool copyEnvelope) const {
  return Owner<RuledSurf>(static_cast<RuledSurf*>(copyVirtual(copyEnvelope)));
}
Owner<RuledSurf> RuledSurf::copyRuledSurf() const { return Owner<RuledSurf>(new RuledSurf(*this)); }
Surface* RuledSurf::copyVirtual() const { return new RuledSurf(*this); }

Surface* RuledSurf::copyVirtual(bool copyEnvelope) const {
  auto* result = new RuledSurf(*this);
  if (!copyEnvelope) result->unsetEnvelope();
  return result;
}

Owner<GCurve> RuledSurf::getFirstProfileCurve_() const { return m_pProfileCurve1 ? m_pProfileCurve1->copy() : nullptr; }
Owner<GCurve> RuledSurf::getSecondProfileCurve_() const {
  return m_pProfileCurve2 ? m_pProfileCurve2->copy() : nullptr;
}

GCurve const* RuledSurf::getProfileCurve(int index) const {
  if (index == 0 || index == 1) return curveAt(index);
  return A_FAIL(nullptr, 5, "Bad input to RuledSurf::getProfileCurve.");
}

Err RuledSurf::getProfilePoint(int index, double* pnt) const {
  if (index < 0 || index > 1 || !pnt) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to RuledSurf::getProfilePoint.");
  if (!isPoint(index)) return ERR_NOT_APPLICABLE;
  vecScale(pointAt(index), 1, pnt);
  return ERR_SUCCESS;
}

bool RuledSurf::isPoint(int index) const { return (index == 0 || index == 1) && !curveAt(index); }
bool RuledSurf::isLine(int index) const { return curveAt(index) && curveAt(index)->curveType() == GCT_LINE; }
bool RuledSurf::isArc(int index) const { return curveAt(index) && curveAt(index)->curveType() == GCT_ARC; }
bool RuledSurf::isSpline(int index) const {
  int const kind = curveAt(index) ? curveAt(index)->curveType() : GCT_OTHER;
  return kind == GCT_HERMITE || kind == GCT_NURBS;
}

bool RuledSurf::findApex(double* apex, double* v) const {
  if (isPoint(0) == isPoint(1)) return false;
  int const index = isPoint(0) ? 0 : 1;
  vecScale(pointAt(index), 1, apex);
  *v = index;
  return true;
}

void RuledSurf::evaluateProfile(int index, double u, double* P, double* D1, double* D2) const {
  if (GCurve const* curve = curveAt(index)) return curve->evaluate(true, u, P, D1, D2);
  if (P) vecScale(pointAt(index), 1, P);
  if (D1) vecZero(D1);
  if (D2) vecZero(D2);
}

void RuledSurf::evaluate(double const* uv, double* P, double (*D1)[3], double (*D2)[2][3], double* N) const {
  double const u = uv[0], v = uv[1];
  double C[2][3], first[2][3], second[2][3];
  for (int i = 0; i < 2; ++i) evaluateProfile(i, u, C[i], D1 || D2 || N ? first[i] : nullptr, D2 ? second[i] : nullptr);
  if (P) vecLinCom(1 - v, C[0], v, C[1], P);
  if (D2) {
    vecLinCom(1 - v, second[0], v, second[1], D2[0][0]);
    vecSub(first[1], first[0], D2[0][1]);
    vecSub(first[1], first[0], D2[1][0]);
    vecZero(D2[1][1]);
  }
  if (!D1 && !N) return;

  double own[2][3];
  double(*derivs)[3] = D1 ? D1 : own;
  vecLinCom(1 - v, first[0], v, first[1], derivs[0]);
  vecSub(C[1], C[0], derivs[1]);
  if (!N) return;
  vecCross(derivs[0], derivs[1], N);
  if (vecUnit(N)) findSingularNormal(UV(u, v), derivs, N);
  if (!m_orientFlag) vecScale(N, -1, N);
}

// To first order, the derivative that vanishes at a side of the domain grows along its own derivative across that side.
void RuledSurf::findSingularNormal(double const* uv, double const (*D1)[3], double* N) const {
  double const eps = TessEpsCntrl().getVertexEps();
  double corners[2][2], C[3], first[2][3], second[2][3], Puu[3], Puv[3];
  (void)getWorkingCorners(corners);
  for (int i = 0; i < 2; ++i) evaluateProfile(i, uv[0], C, first[i], second[i]);
  vecLinCom(1 - uv[1], second[0], uv[1], second[1], Puu);
  vecSub(first[1], first[0], Puv);

  bool const uIsShort = eps > (corners[1][0] - corners[0][0]) * vecLength(D1[0]);
  bool const vIsShort = eps > (corners[1][1] - corners[0][1]) * vecLength(D1[1]);
  bool const curvesStandStill = vecIsNull(first[0]) && vecIsNull(first[1]);
  auto const isAtSide = [&](int i) { return uv[i] <= DOUBLE_EPS || uv[i] >= 1 - DOUBLE_EPS; };
  auto const isAtFarSide = [&](int i) { return uv[i] >= 1 - DOUBLE_EPS; };

  vecCross(D1[0], D1[1], N);
  if (uIsShort == vIsShort) {
    if (!uIsShort || curvesStandStill) vecCross(Puu, D1[1], N);
  } else if (vIsShort) {
    if (isAtSide(0)) vecCross(D1[0], Puv, N);
    if (isAtFarSide(0)) vecScale(N, -1, N);
  } else if (curvesStandStill) {
    vecCross(Puu, D1[1], N);
  } else {
    if (isAtSide(1)) vecCross(Puv, D1[1], N);
    if (isAtFarSide(1)) vecScale(N, -1, N);
  }
  if (!vecUnit(N)) return;
  vecZero(N);
  A_WARN(5, "Zero normal vector for ruled surface.");
}

Err RuledSurf::evaluateThirdOrderPartialDerivatives(double const* uv, double (*D3)[2][2][3]) const {
  if (!D3) return ERR_SUCCESS;
  double second[2][3], third[2][3];
  for (int i = 0; i < 2; ++i) {
    evaluateProfile(i, uv[0], nullptr, nullptr, second[i]);
    vecZero(third[i]);
    if (!curveAt(i)) continue;
    if (Err const err = curveAt(i)->evaluateThirdDerivative(true, uv[0], third[i])) return err;
  }
  std::fill_n(&D3[0][0][0][0], 2 * 2 * 2 * 3, 0.0);
  vecLinCom(1 - uv[1], third[0], uv[1], third[1], D3[0][0][0]);
  for (double* uuv : {D3[0][0][1], D3[0][1][0], D3[1][0][0]}) vecSub(second[1], second[0], uuv);
  return ERR_SUCCESS;
}

SurfaceType RuledSurf::surfaceType() const { return SURF_TYPE_RULEDSURF; }

Err RuledSurf::getWorkingCorners(double (*corners)[2]) const {
  if (!corners) return ERR_BAD_ARGUMENTS;
  for (int i = 0; i < 2; ++i) {
    corners[0][i] = isEnvelopeSet() ? std::min(m_Envelope[0][i], 0.0) : 0;
    corners[1][i] = isEnvelopeSet() ? std::max(m_Envelope[1][i], 1.0) : 1;
  }
  return ERR_SUCCESS;
}

Err RuledSurf::findSingularities(bool* found, Arr<UV>* pnts, bool) const {
  if (found) *found = false;
  if (pnts) pnts->clear();
  if (isPoint(0) && isPoint(1)) return ERR_SINGULAR;
  for (int v = 0; v < 2; ++v) {
    if (!isPoint(v)) continue;
    if (found) *found = true;
    bool const isInEnvelope =
        isEnvelopeSet() && v >= m_Envelope[0][1] - DOUBLE_EPS && v <= m_Envelope[1][1] + DOUBLE_EPS;
    if (pnts) pnts->append(UV(isInEnvelope ? m_Envelope[0][0] : 0, v));
  }
  return ERR_SUCCESS;
}

Err RuledSurf::transformWithHints(Trf const& trf, bool conformal, bool mirrors, double scale, TrfUV* trfUV) {
  if (!conformal || !(scale > DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for RuledSurf::transformWithHints");
  // Both curves move or none.
  Owner<GCurve> moved[2];
  for (int i = 0; i < 2; ++i) {
    if (!curveAt(i)) continue;
    moved[i] = curveAt(i)->copy();
    if (!moved[i] || moved[i]->transform(trf)) return ERR_FAILURE;
  }
  if (isPoint(0)) trf.transformPoint(m_Point1);
  if (isPoint(1)) trf.transformPoint(m_Point2);
  m_pProfileCurve1 = std::move(moved[0]);
  m_pProfileCurve2 = std::move(moved[1]);
  if (mirrors) m_orientFlag = !m_orientFlag;
  if (trfUV) trfUV->identity();
  releaseTessGrid();
  m_projectionGrid.set(nullptr);
  m_profileStations.set(nullptr);
  m_isGeneric = false;
  return ERR_SUCCESS;
}

void RuledSurf::dump(ADumpContext& context) const {
  context.printf("Surface type = RuledSurf:\n");
  for (int i = 0; i < 2; ++i) {
    double const* const p = pointAt(i);
    if (curveAt(i))
      curveAt(i)->dump(context);
    else
      context.printf("Point%d = (%f, %f, %f)\n", i + 1, p[0], p[1], p[2]);
  }
  Surface::dump(context);
}
