#include "surfaces/analytic/ConeSurf.h"

#include <algorithm>
#include <cmath>

#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceQueries.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"

static char const A_SOURCE[] = "ConeSurf";

static constexpr double LARGEST_HALF_ANGLE = 1.5690509975429008;  // 89.9 degrees

A_CLASS(ConeSurf, ADDTable{8,
                           2,
                           {A_FIELD(ConeSurf, m_center), A_FIELD(ConeSurf, m_xVec), A_FIELD(ConeSurf, m_yVec),
                            A_FIELD(ConeSurf, m_zVec), A_FIELD(ConeSurf, m_halfAngle)}})

void ConeSurf::constructor_(double const* xVec, double const* yVec, double const* zVec, double const* apex,
                            double halfAngle) {
  if (halfAngle < DOUBLE_EPS || halfAngle > HALF_PI - DOUBLE_EPS)
    A_WARN(5, "ConeSurf constructor called with a half-angle not in the range (0, PI/2): %lf.", halfAngle);
  m_halfAngle = halfAngle;
  setVecs(xVec, yVec, zVec, apex);
}

// The ruling stands at u = 0, and the axis points to its side.
void ConeSurf::constructor_(GLine const* ruling, double const* axis) {
  double unitAxis[3], along[3], x[3], y[3], z[3];
  if (vecUnit(axis, unitAxis)) vecScale(axis, 1, unitAxis);
  double const* dir = ruling->getVec();
  double const cosine = vecDot(dir, unitAxis);
  vecScale(unitAxis, cosine < 0 ? -1 : 1, z);
  m_halfAngle = guardedAcos(std::abs(cosine));
  vecDecompose(dir, unitAxis, along, x);
  if (vecUnit(x)) {
    A_WARN(5, "Degenerate cone.");
    getOrientedOrthoVecFrom(z, x);
  }
  vecCross(unitAxis, x, y);
  storeVecs(x, y, z, ruling->getOrigin());
}

Owner<ConeSurf> ConeSurf::create_(Frame const& frame, double halfAngle) {
  return Owner<ConeSurf>(new ConeSurf(frame.m_x, frame.m_y, frame.m_z, frame.m_origin, halfAngle));
}

bool ConeSurf::isValidConeAngle_(double angle) {
  return std::abs(angle) > DOUBLE_EPS && std::abs(angle) < LARGEST_HALF_ANGLE;
}

void ConeSurf::setVecs(double const* xVec, double const* yVec, double const* zVec, double const* apex) {
  if (xVec && yVec && zVec && apex)
    storeVecs(xVec, yVec, zVec, apex);
  else if (apex)
    std::copy(apex, apex + 3, m_center);
  else
    A_WARN(8, "Invalid input for ConeSurf::setVecs.");
}

Owner<ConeSurf> ConeSurf::copy(bool copyEnvelope) const {
  return Owner<ConeSurf>(static_cast<ConeSurf*>(copyVirtual(copyEnvelope)));
}
Owner<ConeSurf> ConeSurf::copyConeSurf() const { return Owner<ConeSurf>(new ConeSurf(*this)); }
Surface* ConeSurf::copyVirtual() const { return new ConeSurf(*this); }

Surface* ConeSurf::copyVirtual(bool copyEnvelope) const {
  auto* result = new ConeSurf(*this);
  if (!copyEnvelope) result->unsetEnvelope();
  return result;
}

bool ConeSurf::setHalfAngle(double angle) {
  if (!(std::abs(angle) <= LARGEST_HALF_ANGLE)) return false;
  m_halfAngle = angle;
  return true;
}

double ConeSurf::getRadius(double v) const { return std::abs(std::sin(m_halfAngle) * v); }

Err ConeSurf::getCircle(double v, GArc* arc) const {
  if (!arc) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for ConeSurf::getCircle");
  double centre[3];
  vecLinCom(1, m_center, v * std::cos(m_halfAngle), m_zVec, centre);
  arc->setRadius(getRadius(v));
  (void)arc->setVecs(m_xVec, m_yVec, centre);
  return ERR_SUCCESS;
}

XYZ ConeSurf::getRulingDir(double u) const {
  XYZ dir;
  vecLinCom(std::sin(m_halfAngle), getRadialDir(u), std::cos(m_halfAngle), m_zVec, dir);
  return dir;
}

void ConeSurf::getLine(double u, GLine* line) const {
  line->setOrigin(m_center);
  (void)line->changeVec(getRulingDir(u));
}

SurfaceType ConeSurf::surfaceType() const { return SURF_TYPE_CONESURF; }
bool ConeSurf::isParallelToVec(double const*) const { return false; }

bool ConeSurf::isParamCyclic(int index, double* period) const {
  if (index != 0) return false;
  if (period) *period = TWO_PI;
  return true;
}

void ConeSurf::evaluate(double const* uv, double* P, double (*D1)[3], double (*D2)[2][3], double* N) const {
  double const s = std::sin(m_halfAngle), v = uv[1];
  XYZ radial, turning, ruling;
  getDirs(uv[0], radial, turning);
  vecLinCom(s, radial, std::cos(m_halfAngle), m_zVec, ruling);
  if (P) vecLinCom(1, m_center, v, ruling, P);
  if (D1) {
    vecScale(turning, v * s, D1[0]);
    vecScale(ruling, 1, D1[1]);
  }
  if (D2) {
    vecScale(radial, -v * s, D2[0][0]);
    vecScale(turning, s, D2[0][1]);
    vecScale(turning, s, D2[1][0]);
    vecZero(D2[1][1]);
  }
  if (!N) return;
  // Without the factor v: the normal stays defined, and the same, through the apex.
  vecZero(N);
  vecCross(turning * s, ruling, N);
  if (vecUnit(N))
    A_WARN(8, "Cannot evaluate unit normal of ConeSurf.");
  else if (!m_orientFlag)
    vecScale(N, -1, N);
}

Err ConeSurf::projectPntToSurf_(double const* pnt, double* uv, double* dist) const {
  if (uv) uv[0] = uv[1] = 0;
  if (dist) *dist = UNSET_DOUBLE;
  double const s = std::sin(m_halfAngle), c = std::cos(m_halfAngle);
  if (std::abs(s) <= DOUBLE_EPS)
    return A_FAIL(ERR_SINGULAR, 8, "Invalid input for ConeSurf::projectPntToSurf: singular cone.");
  XYZ const local = getFrameCoords(pnt);
  double const across = std::hypot(local.x, local.y);
  bool const onAxis = across <= DOUBLE_EPS;

  // The nappe is that on the point's side of the apex. On the one with v < 0, or with a negative half-angle, the ruling
  // towards the point has its parameter half a turn away.
  double v = std::abs(local.z * c) + std::abs(s) * across;
  if (std::abs(c) > DOUBLE_EPS && std::abs(local.z) > DOUBLE_EPS && (c < 0) != (local.z < 0)) v = -v;
  double foot[2] = {0, v};
  if (onAxis)
    foot[0] = isEnvelopeSet() ? (m_Envelope[0][0] + m_Envelope[1][0]) / 2 : 0;
  else
    foot[0] = std::atan2(local.y, local.x) - (v * s < 0 ? PI : 0);
  adjustUVForPeriodicities(foot, foot);

  writeFoot(pnt, foot, uv, dist);
  if (v <= -DOUBLE_EPS)
    A_WARN(5,
           "ConeSurf::projectPntToSurf: the input point lies on the v < 0 side of the cone - this function should "
           "return ERR_FAILURE.");
  return onAxis ? ERR_SINGULAR : ERR_SUCCESS;
}

Err ConeSurf::getMeshStep(double tolerance, double maxAngle, bool, bool, double* steps, bool* straight) const {
  if (straight) {
    straight[0] = false;
    straight[1] = true;
  }
  if (!steps || !(tolerance > DOUBLE_EPS)) return ERR_BAD_ARGUMENTS;
  steps[0] = steps[1] = UNSET_DOUBLE;
  double farthest = 1;
  if (isEnvelopeSet()) {
    steps[1] = m_Envelope[1][1] - m_Envelope[0][1];
    farthest = std::max(std::abs(m_Envelope[0][1]), std::abs(m_Envelope[1][1]));
  } else {
    A_WARN(5, "getMeshStep called for a cone with unset envelope.");
  }
  double const radius = getRadius(farthest);
  if (radius <= DOUBLE_EPS) return ERR_FAILURE;
  steps[0] = guardedSqrt(8 * tolerance / radius);

  // Rolled out flat, a cone turns its normal by less than u.
  double const turning = 1 - 2 * std::abs(m_halfAngle) / PI;
  if (maxAngle < TWO_PI - DOUBLE_EPS && maxAngle < steps[0] * turning) {
    if (maxAngle <= DOUBLE_EPS || turning <= DOUBLE_EPS)
      return A_FAIL(ERR_FAILURE, 5, "maxAngle is too small for ConeSurf::getMeshStep");
    steps[0] = maxAngle / turning;
  }
  return ERR_SUCCESS;
}

Err ConeSurf::getUVGridDimsFor3DSizeBound(double const* sizeBound, double* steps, Envelope const* env) const {
  if (steps) steps[0] = steps[1] = 0;
  if (!sizeBound || !steps || !(sizeBound[0] > DOUBLE_EPS) || !(sizeBound[1] > DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for ConeSurf::getUVGridDimsFor3DSizeBound.");
  Envelope used;
  double extent[2];
  if (getEnvToUse(this, env, &used, extent)) return ERR_BAD_ARGUMENTS;
  if (extent[0] <= DOUBLE_EPS || extent[1] <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Degenerate cone.");
  double const radius = std::max(getRadius(used[0][1]), getRadius(used[1][1]));
  if (getCircleGridDimFor3DSizeBound(radius, sizeBound[0], extent[0], &steps[0])) return ERR_FAILURE;
  steps[1] = sizeBound[1];
  return ERR_SUCCESS;
}

Err ConeSurf::findSingularities(bool* found, Arr<UV>* pnts, bool) const {
  if (found) *found = false;
  if (pnts) pnts->clear();
  if (m_halfAngle < TENTH_DEGREE) return ERR_SINGULAR;
  if (found) *found = true;
  bool const apexInside = isEnvelopeSet() && m_Envelope[0][1] <= DOUBLE_EPS && m_Envelope[1][1] >= -DOUBLE_EPS;
  if (pnts) pnts->append(UV(apexInside ? m_Envelope[0][0] : 0, 0));
  return ERR_SUCCESS;
}

Err ConeSurf::findSingularSilhouetteDir(double const* uv, double const*, double* uvDir) const {
  if (uvDir) uvDir[0] = uvDir[1] = 0;
  if (!isSingularPoint(uv)) return ERR_FAILURE;
  if (uvDir) uvDir[1] = 1;
  return ERR_SUCCESS;
}

Err ConeSurf::mayHaveConvexities(bool* may) const {
  if (!may) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for ConeSurf::mayHaveConvexities.");
  *may = false;
  return ERR_SUCCESS;
}

Err ConeSurf::mayHaveConcavities(bool flip, bool* may) const {
  if (!may) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for ConeSurf::mayHaveConcavities.");
  double centre[2];
  if (Err const err = getCenterOfEnvelope(centre)) return err;
  return isConcavePoint(flip, centre, may);
}

Err ConeSurf::isIsoparametricCurveLinear(int fixedIndex, double, bool* linear) const {
  if (fixedIndex < 0 || fixedIndex > 1 || !linear)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for ConeSurf::isIsoparametricCurveLinear.");
  *linear = fixedIndex == 0;
  return ERR_SUCCESS;
}

Err ConeSurf::getIsoLineDerivBound(int fixedIndex, double value, int order, double* bound) const {
  if (bound) *bound = 0;
  if (fixedIndex < 0 || fixedIndex > 1 || order < 1 || !bound)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for ConeSurf::getIsoLineDerivBound");
  *bound = fixedIndex == 1 ? getRadius(value) : order == 1 ? 1 : 0;
  return ERR_SUCCESS;
}

Err ConeSurf::getIsoparametricCurveLength(double start, double end, bool varyingIndex, double& length, bool& exact,
                                          double value) const {
  exact = varyingIndex;
  length = varyingIndex ? std::abs(end - start) : getRadius(value) * (end - start);
  return ERR_SUCCESS;
}

Err ConeSurf::transformWithHints(Trf const& trf, bool conformal, bool mirrors, double scale, TrfUV* trfUV) {
  if (!conformal || !(scale > DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for ConeSurf::transformWithHints");
  if (transformFrame(trf, scale)) return A_FAIL(ERR_FAILURE, 8, "Degenerate transform?");
  if (mirrors) m_orientFlag = !m_orientFlag;
  if (trfUV) {
    trfUV->identity();
    if (!almostEqual(scale, 1.0)) trfUV->setVectors(UV(1, 0), UV(0, scale));
  }
  return ERR_SUCCESS;
}

void ConeSurf::dump(ADumpContext& context) const {
  context.printf("Surface type = ConeSurf:\n");
  dumpFrame(context);
  context.printf("Half Angle = %f\n", m_halfAngle);
  Surface::dump(context);
}

namespace {

// Its exterior derivative is the area element, which is positive below the apex too.
class Area1FormConeSurf : public ParamOneForm {
 public:
  explicit Area1FormConeSurf(double sine) : m_sine(sine) {}
  int operator()(double const* uv, double* out) const override {
    out[0] = 0;
    out[1] = m_sine * uv[0] * std::abs(uv[1]);
    return 0;
  }

 private:
  double m_sine;
};

// Its exterior derivative is a third of (S - reference) . (Su x Sv) du dv.
class Volume1FormConeSurf : public ParamOneForm {
 public:
  Volume1FormConeSurf(XYZ const& reference, double sine, double cosine, bool rightHanded)
      : m_reference(reference),
        m_sineCosine(sine * cosine),
        m_sineSqr(sine * sine),
        m_third((rightHanded ? 1 : -1) / 3.0) {}
  int operator()(double const* uv, double* out) const override {
    out[0] = 0;
    out[1] = m_third * uv[1] *
             (m_sineCosine * (m_reference.y * std::cos(uv[0]) - m_reference.x * std::sin(uv[0])) +
              m_sineSqr * m_reference.z * uv[0]);
    return 0;
  }

 private:
  XYZ m_reference;
  double m_sineCosine, m_sineSqr, m_third;
};

}

Err ConeSurf::getArea1Form(Owner<ParamOneForm>* form) const {
  if (!form) return ERR_BAD_ARGUMENTS;
  form->reset(new Area1FormConeSurf(std::abs(std::sin(m_halfAngle))));
  return ERR_SUCCESS;
}

Err ConeSurf::getVolume1Form(double const* pnt, Owner<ParamOneForm>* form) const {
  if (!form) return ERR_BAD_ARGUMENTS;
  form->reset(
      new Volume1FormConeSurf(getFrameCoords(pnt), std::sin(m_halfAngle), std::cos(m_halfAngle), isRightHanded()));
  return ERR_SUCCESS;
}
