#include "surfaces/analytic/CylSurf.h"

#include <algorithm>
#include <cmath>

#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceQueries.h"
#include "pictor/curves/analytic/GArc.h"

static char const A_SOURCE[] = "CylSurf";

A_CLASS(CylSurf, ADDTable{8,
                          2,
                          {A_FIELD(CylSurf, m_center), A_FIELD(CylSurf, m_xVec), A_FIELD(CylSurf, m_yVec),
                           A_FIELD(CylSurf, m_zVec), A_FIELD(CylSurf, m_radius)}})

namespace {

// A caller's number must not end the process: a radius that is really negative is reported and becomes 0.
double checkRadius(double radius) {
  A_REQUIRE(radius >= -DOUBLE_EPS, 0);
  return std::max(radius, 0.0);
}

}

void CylSurf::constructor_(GArc const* baseCircle) {
  m_radius = checkRadius(baseCircle->getRadius());
  baseCircle->getVecs(m_xVec, m_yVec, m_zVec, m_center);
}

void CylSurf::constructor_(double const* xVec, double const* yVec, double const* zVec, double const* center,
                           double radius) {
  m_radius = checkRadius(radius);
  setVecs(xVec, yVec, zVec, center);
}

Owner<CylSurf> CylSurf::create_(Frame const& frame, double radius) {
  return Owner<CylSurf>(new CylSurf(frame.m_x, frame.m_y, frame.m_z, frame.m_origin, radius));
}

void CylSurf::setVecs(double const* xVec, double const* yVec, double const* zVec, double const* center) {
  bool const none = !xVec && !yVec && !zVec && !center;
  A_REQUIRE(none || (xVec && yVec && zVec && center));
  double const* const zero = vecGetZero();
  if (none)
    storeVecs(zero, zero, zero, zero);
  else
    storeVecs(xVec, yVec, zVec, center);
}

Owner<CylSurf> CylSurf::copy(bool copyEnvelope) const {
  return Owner<CylSurf>(static_cast<CylSurf*>(copyVirtual(copyEnvelope)));
}
Owner<CylSurf> CylSurf::copyCylSurf() const { return Owner<CylSurf>(new CylSurf(*this)); }
Surface* CylSurf::copyVirtual() const { return new CylSurf(*this); }

Surface* CylSurf::copyVirtual(bool copyEnvelope) const {
  auto* result = new CylSurf(*this);
  if (!copyEnvelope) result->unsetEnvelope();
  return result;
}

void CylSurf::getBaseCircle(GArc* arc, bool bounded) const {
  if (!arc) {
    A_WARN(8, "Null input to CylSurf::getBaseCircle.");
    return;
  }
  arc->setRadius(m_radius);
  (void)arc->setVecs(m_xVec, m_yVec, m_center);
  if (bounded && isEnvelopeSet()) arc->boundCurve(m_Envelope[0][0], m_Envelope[1][0]);
}

SurfaceType CylSurf::surfaceType() const { return SURF_TYPE_CYLSURF; }
bool CylSurf::isParallelToVec(double const* vec) const { return vecsAreParallel(vec, m_zVec) != 0; }

bool CylSurf::isParamCyclic(int index, double* period) const {
  if (index != 0) return false;
  if (period) *period = TWO_PI;
  return true;
}

void CylSurf::evaluate(double const* uv, double* P, double (*D1)[3], double (*D2)[2][3], double* N) const {
  XYZ radial, turning;
  getDirs(uv[0], radial, turning);
  if (P)
    for (int i = 0; i < 3; ++i) P[i] = m_center[i] + m_radius * radial[i] + uv[1] * m_zVec[i];
  if (D1) {
    vecScale(turning, m_radius, D1[0]);
    std::copy(m_zVec, m_zVec + 3, D1[1]);
  }
  if (D2) {
    std::fill(&D2[0][0][0], &D2[0][0][0] + 12, 0.0);
    vecScale(radial, -m_radius, D2[0][0]);
  }
  if (N) vecScale(radial, isNormalOutward() ? 1 : -1, N);
}

Err CylSurf::projectPntToSurf_(double const* pnt, double* uv, double* dist) const {
  if (dist) *dist = UNSET_DOUBLE;
  XYZ const local = getFrameCoords(pnt);
  bool const onAxis = std::hypot(local.x, local.y) <= DOUBLE_EPS;
  double const foot[2] = {adjustAngleToEnvelope(getAngleOf(local)), local.z};
  writeFoot(pnt, foot, uv, dist);
  return onAxis ? ERR_SINGULAR : ERR_SUCCESS;
}

Err CylSurf::getMeshStep(double tolerance, double maxAngle, bool, bool, double* steps, bool* straight) const {
  if (straight) {
    straight[0] = false;
    straight[1] = true;
  }
  if (!steps || !(tolerance > DOUBLE_EPS)) return ERR_BAD_ARGUMENTS;
  steps[0] = UNSET_DOUBLE;
  steps[1] = isEnvelopeSet() ? m_Envelope[1][1] - m_Envelope[0][1] : UNSET_DOUBLE;
  if (m_radius <= DOUBLE_EPS) return ERR_FAILURE;
  steps[0] = guardedSqrt(8 * tolerance / m_radius);
  if (steps[0] <= maxAngle) return ERR_SUCCESS;
  if (maxAngle <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "maxAngle is too small for CylSurf::getMeshStep");
  steps[0] = maxAngle;
  return ERR_SUCCESS;
}

Err CylSurf::getUVGridDimsFor3DSizeBound(double const* sizeBound, double* steps, Envelope const* env) const {
  if (steps) steps[0] = steps[1] = 0;
  if (!sizeBound || !steps || !(sizeBound[0] > DOUBLE_EPS) || !(sizeBound[1] > DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for CylSurf::getUVGridDimsFor3DSizeBound.");
  Envelope used;
  double extent[2];
  if (getEnvToUse(this, env, &used, extent)) return ERR_BAD_ARGUMENTS;
  if (extent[0] <= DOUBLE_EPS || extent[1] <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Degenerate cylinder.");
  if (getCircleGridDimFor3DSizeBound(m_radius, sizeBound[0], extent[0], &steps[0])) return ERR_FAILURE;
  steps[1] = sizeBound[1];
  return ERR_SUCCESS;
}

Err CylSurf::getPointPositionWithRespectToSurface(double const* pnt, PntWithinState* state) const {
  // Near the surface this is the distance from it, without a root.
  XYZ const local = getFrameCoords(pnt);
  double const acrossSqr = local.x * local.x + local.y * local.y;
  double height = m_radius > DOUBLE_EPS ? (acrossSqr - m_radius * m_radius) / (2 * m_radius) : std::sqrt(acrossSqr);
  if (!isNormalOutward()) height = -height;
  if (state) *state = height > DOUBLE_EPS ? PNT_OUTSIDE : height < -DOUBLE_EPS ? PNT_INSIDE : PNT_ON_BOUNDARY;
  return ERR_SUCCESS;
}

bool CylSurf::isSingularPoint(double const* uv, double (*D1)[3]) const {
  if (D1) evaluate(uv, nullptr, D1);
  return m_radius < DOUBLE_EPS;
}

Err CylSurf::findSingularities(bool* found, Arr<UV>* pnts, bool) const {
  if (found) *found = false;
  if (pnts) pnts->clear();
  return m_radius < DOUBLE_EPS ? ERR_SINGULAR : ERR_SUCCESS;
}

Err CylSurf::mayHaveConvexities(bool* may) const {
  if (!may) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for CylSurf::mayHaveConvexities.");
  *may = false;
  return ERR_SUCCESS;
}

Err CylSurf::mayHaveConcavities(bool flip, bool* may) const {
  if (!may) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for CylSurf::mayHaveConcavities.");
  double centre[2];
  if (Err const err = getCenterOfEnvelope(centre)) return err;
  return isConcavePoint(flip, centre, may);
}

Err CylSurf::isIsoparametricCurveLinear(int fixedIndex, double, bool* linear) const {
  if (fixedIndex < 0 || fixedIndex > 1 || !linear)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for CylSurf::isIsoparametricCurveLinear.");
  *linear = fixedIndex == 0;
  return ERR_SUCCESS;
}

Err CylSurf::getIsoLineDerivBound(int fixedIndex, double, int order, double* bound) const {
  if (bound) *bound = 0;
  if (fixedIndex < 0 || fixedIndex > 1 || order < 1 || !bound)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to CylSurf::getIsoLineDerivBound.");
  *bound = fixedIndex == 1 ? m_radius : order == 1 ? 1 : 0;
  return ERR_SUCCESS;
}

Err CylSurf::getIsoparametricCurveLength(double start, double end, bool varyingIndex, double& length, bool& exact,
                                         double) const {
  exact = true;
  length = (end - start) * (varyingIndex ? vecLength(m_zVec) : m_radius);
  return ERR_SUCCESS;
}

Err CylSurf::transformWithHints(Trf const& trf, bool conformal, bool mirrors, double scale, TrfUV* trfUV) {
  if (!conformal || !(scale > DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for CylSurf::transformWithHints");
  if (transformFrame(trf, scale)) return A_FAIL(ERR_FAILURE, 8, "Degenerate transform?");
  // A mirror turns the frame's hand over as well, so that the flag keeps the normal on its side.
  if (mirrors) m_orientFlag = !m_orientFlag;
  bool const scales = !almostEqual(scale, 1.0);
  if (scales) m_radius *= scale;
  if (trfUV) {
    trfUV->identity();
    if (scales) trfUV->setVectors(UV(1, 0), UV(0, scale));
  }
  return ERR_SUCCESS;
}

void CylSurf::dump(ADumpContext& context) const {
  context.printf("Surface type = CylSurf: radius=%f\n", m_radius);
  dumpFrame(context);
  Surface::dump(context);
}

namespace {

// Its exterior derivative is the area element r du dv.
class Area1FormCylSurf : public ParamOneForm {
 public:
  explicit Area1FormCylSurf(double radius) : m_half(radius / 2) {}
  int operator()(double const* uv, double* out) const override {
    out[0] = -m_half * uv[1];
    out[1] = m_half * uv[0];
    return 0;
  }

 private:
  double m_half;
};

// Its exterior derivative is a third of (S - reference) . (Su x Sv) du dv.
class Volume1FormCylSurf : public ParamOneForm {
 public:
  Volume1FormCylSurf(XYZ const& reference, double radius, bool rightHanded)
      : m_reference(reference), m_radius(radius), m_factor((rightHanded ? 1 : -1) * radius / 3) {}
  int operator()(double const* uv, double* out) const override {
    out[0] = uv[1] * m_factor * (m_reference.x * std::cos(uv[0]) + m_reference.y * std::sin(uv[0]) - m_radius);
    out[1] = 0;
    return 0;
  }

 private:
  XYZ m_reference;
  double m_radius, m_factor;
};

}

Err CylSurf::getArea1Form(Owner<ParamOneForm>* form) const {
  if (!form) return ERR_BAD_ARGUMENTS;
  form->reset(new Area1FormCylSurf(m_radius));
  return ERR_SUCCESS;
}

Err CylSurf::getVolume1Form(double const* pnt, Owner<ParamOneForm>* form) const {
  if (!form) return ERR_BAD_ARGUMENTS;
  form->reset(new Volume1FormCylSurf(getFrameCoords(pnt), m_radius, isRightHanded()));
  return ERR_SUCCESS;
}
