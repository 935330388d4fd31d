#include "surfaces/analytic/Plane.h"

#include <algorithm>
#include <cmath>

#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/ImplementationId.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/SurfaceOffsetOptions.h"

static char const A_SOURCE[] = "Plane";

A_CLASS(Plane, ADDTable{8, 3, {A_FIELD(Plane, m_origin), A_FIELD(Plane, m_xVec), A_FIELD(Plane, m_yVec)}})

void Plane::constructor_() { setVecs(vecGetBasis(0), vecGetBasis(1), vecGetBasis(2), vecGetZero()); }
void Plane::constructor_(Plane const& other) { assign(other, true); }

void Plane::constructor_(double const* xVec, double const* yVec, double const* zVec, double const* origin) {
  if (xVec || yVec || zVec || origin) setVecs(xVec, yVec, zVec, origin);
}

void Plane::constructor_(double const* xVec, double const* yVec, double const* origin) {
  if (!xVec || !yVec) {
    if (origin) setVecs(xVec, yVec, nullptr, origin);
    return;
  }
  double normal[3];
  vecCross(xVec, yVec, normal);
  setVecs(xVec, yVec, normal, origin);
}

void Plane::constructor_(double const* normal, double const* origin) { setArbitraryPlane(normal, origin); }

Owner<Plane> Plane::create_(Frame const& frame) {
  return Owner<Plane>(new Plane(frame.m_x, frame.m_y, frame.m_z, frame.m_origin));
}

Owner<Plane> Plane::createByNormalAndOrigin_(XYZ normal, XYZ origin) { return Owner<Plane>(new Plane(normal, origin)); }

Owner<Plane> Plane::createByOriginAndBasis_(XYZ origin, XYZ basisX, XYZ basisY) {
  double normal[3];
  vecCross(basisX, basisY, normal);
  return Owner<Plane>(new Plane(basisX, basisY, normal, origin));
}

Owner<Plane> Plane::createByThreePoints_(XYZ point1, XYZ point2, XYZ point3) {
  char const noPlane[] = "The input points do not define a unique plane.";
  double const eps = TessEpsCntrl().getVertexEps();
  XYZ const a = point2 - point1, b = point3 - point1, c = point3 - point2;
  XYZ unitA = a, unitB = b;
  if (unitA.unit() || unitB.unit() || a.length() < eps || b.length() < eps || c.length() < eps ||
      vecsAreDependent(unitA, unitB)) {
    A_WARN(5, "createByThreePoints_: the input points do not form a valid basis");
    throw ArgumentsInconsistentException(getImplementationId(A_SOURCE), "point2", noPlane);
  }
  XYZ normal;
  vecCross(a, b, normal);
  if (normal.unit() || std::abs(vecDot(normal, a)) > DOUBLE_EPS || std::abs(vecDot(normal, b)) > DOUBLE_EPS)
    throw ArgumentsInconsistentException(getImplementationId(A_SOURCE), "point3", noPlane);
  return createByNormalAndOrigin(normal, point1);
}

Owner<Plane> Plane::copy(bool copyEnvelope) const {
  return Owner<Plane>(static_cast<Plane*>(copyVirtual(copyEnvelope)));
}
Owner<Plane> Plane::copyPlane() const { return Owner<Plane>(new Plane(*this)); }
Surface* Plane::copyVirtual() const { return new Plane(*this); }

Surface* Plane::copyVirtual(bool copyEnvelope) const {
  auto* result = new Plane(*this);
  if (!copyEnvelope) result->unsetEnvelope();
  return result;
}

void Plane::assign(Plane const& other, bool copyEnvelope) {
  std::copy(other.m_origin, other.m_origin + 3, m_origin);
  std::copy(other.m_xVec, other.m_xVec + 3, m_xVec);
  std::copy(other.m_yVec, other.m_yVec + 3, m_yVec);
  m_orientFlag = other.m_orientFlag;
  if (copyEnvelope) m_Envelope = other.m_Envelope;
}

double* Plane::getNorm(double* out) const {
  vecCross(m_xVec, m_yVec, out);
  if (!m_orientFlag) vecScale(out, -1, out);
  return out;
}

XYZ Plane::getNorm() const {
  XYZ normal;
  getNorm(normal);
  return normal;
}

double* Plane::getOrigin(double* out) const {
  std::copy(m_origin, m_origin + 3, out);
  return out;
}

void Plane::getVecs(double* x, double* y, double* normal, double* origin) const {
  if (x) std::copy(m_xVec, m_xVec + 3, x);
  if (y) std::copy(m_yVec, m_yVec + 3, y);
  if (normal) getNorm(normal);
  if (origin) getOrigin(origin);
}

void Plane::getVecsDEPRECATED_(double* x, double* y, double* normal, double* origin, int, char const*) const {
  getVecs(x, y, nullptr, origin);
  if (normal) vecCross(m_xVec, m_yVec, normal);
}

void Plane::resetToWorld() {
  vecZero(m_origin);
  std::copy(vecGetBasis(0), vecGetBasis(0) + 3, m_xVec);
  std::copy(vecGetBasis(1), vecGetBasis(1) + 3, m_yVec);
  m_orientFlag = true;
}

void Plane::setVecs(double const* xVec, double const* yVec, double const* zVec, double const* origin) {
  double const* const given[3] = {xVec, yVec, zVec};
  for (int i = 0; i < 3; ++i) {
    double const *a = given[i], *b = given[(i + 1) % 3];
    if (a && b && !vecsAreOrthogonal(a, b)) {
      A_WARN(8, "Non-orthogonal input vectors for plane constructor.");
      return resetToWorld();
    }
  }
  int const count = (xVec != nullptr) + (yVec != nullptr) + (zVec != nullptr);
  if (count == 1) {
    A_WARN(8, "Only one basis vector supplied for Plane::setVecs.");
    return;
  }

  double newOrigin[3];  // the origin may be one of this plane's own vectors
  std::copy(origin ? origin : m_origin, (origin ? origin : m_origin) + 3, newOrigin);
  if (count > 0) {
    double unit[3][3];
    for (int i = 0; i < 3; ++i)
      if (given[i] && vecUnit(given[i], unit[i])) {
        A_WARN(8, "Degenerate basis vector for Plane::setVecs");
        return resetToWorld();
      }
    if (!xVec) vecCross(unit[1], unit[2], unit[0]);
    if (!yVec) vecCross(unit[2], unit[0], unit[1]);
    m_orientFlag = count < 3 || !(vecVolume(xVec, yVec, zVec) < DOUBLE_EPS);
    std::copy(unit[0], unit[0] + 3, m_xVec);
    std::copy(unit[1], unit[1] + 3, m_yVec);
  }
  std::copy(newOrigin, newOrigin + 3, m_origin);
}

void Plane::setArbitraryPlane(double const* normal, double const* origin) {
  double unit[3];
  if (!normal || vecUnit(normal, unit)) {
    A_WARN(8, "Zero input vector for Plane::setArbitraryPlane; using arbitrary normal.");
    std::copy(vecGetBasis(2), vecGetBasis(2) + 3, unit);
  }
  setVecs(getOrientedOrthoVecFrom(unit), nullptr, unit, origin);
}

XYZ Plane::projectPntToPlane(XYZ const& pnt) const {
  XYZ foot;
  (void)projectPntToPlane(pnt, foot);
  return foot;
}

Err Plane::projectPntToPlane(double const* pnt, double* out) const {
  double uv[2];
  (void)projectPntToSurf_(pnt, uv, nullptr);
  evaluate(uv, out);
  return ERR_SUCCESS;
}

void Plane::offset(double distance) { vecLinCom(1, m_origin, distance, getNorm(), m_origin); }

void Plane::evaluate(double const* uv, double* P, double (*D1)[3], double (*D2)[2][3], double* N) const {
  if (P)
    for (int i = 0; i < 3; ++i) P[i] = m_origin[i] + uv[0] * m_xVec[i] + uv[1] * m_yVec[i];
  if (D1) {
    std::copy(m_xVec, m_xVec + 3, D1[0]);
    std::copy(m_yVec, m_yVec + 3, D1[1]);
  }
  if (D2) std::fill(&D2[0][0][0], &D2[0][0][0] + 12, 0.0);
  if (N) getNorm(N);
}

Err Plane::projectPntToSurf_(double const* pnt, double* uv, double* dist) const {
  double fromOrigin[3];
  vecSub(pnt, m_origin, fromOrigin);
  double const foot[2] = {vecDot(fromOrigin, m_xVec), vecDot(fromOrigin, m_yVec)};
  writeFoot(pnt, foot, uv, dist);
  return ERR_SUCCESS;
}

Err Plane::getPointPositionWithRespectToSurface(double const* pnt, PntWithinState* state) const {
  double fromOrigin[3];
  vecSub(pnt, m_origin, fromOrigin);
  double const height = vecDot(fromOrigin, getNorm());
  if (state) *state = height > DOUBLE_EPS ? PNT_OUTSIDE : height < -DOUBLE_EPS ? PNT_INSIDE : PNT_ON_BOUNDARY;
  return ERR_SUCCESS;
}

SurfaceType Plane::surfaceType() const { return SURF_TYPE_PLANE; }
bool Plane::isParamCyclic(int, double*) const { return false; }
bool Plane::isParallelToVec(double const* vec) const { return std::abs(vecDot(getNorm(), vec)) <= DOUBLE_EPS; }

bool Plane::isSingularPoint(double const* uv, double (*D1)[3]) const {
  if (!uv) return A_FAIL(false, 5, "Invalid input for Plane::isSingularPoint.");
  evaluate(uv, nullptr, D1);
  return false;
}

Err Plane::findSingularities(bool* found, Arr<UV>* pnts, bool) const {
  if (found) *found = false;
  if (pnts) pnts->clear();
  return ERR_SUCCESS;
}

Err Plane::mayHaveConvexities(bool* may) const {
  if (!may) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Plane::mayHaveConvexities.");
  *may = false;
  return ERR_SUCCESS;
}

Err Plane::mayHaveConcavities(bool, bool* may) const {
  if (!may) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Plane::mayHaveConcavities.");
  *may = false;
  return ERR_SUCCESS;
}

Err Plane::getMeshStep(double, double, bool, bool, double* steps, bool* straight) const {
  if (straight) straight[0] = straight[1] = true;
  if (!steps) return ERR_BAD_ARGUMENTS;
  if (m_Envelope.getDimensions(steps)) steps[0] = steps[1] = UNSET_DOUBLE;
  return ERR_SUCCESS;
}

Err Plane::getUVGridDimsFor3DSizeBound(double const* sizeBound, double* steps, Envelope const*) const {
  if (steps) steps[0] = steps[1] = 0;
  if (!sizeBound || !steps || !(sizeBound[0] > DOUBLE_EPS) || !(sizeBound[1] > DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Plane::getUVGridDimsFor3DSizeBound.");
  std::copy(sizeBound, sizeBound + 2, steps);
  return ERR_SUCCESS;
}

Err Plane::getIsoLineDerivBound(int fixedIndex, double, int order, double* bound) const {
  if (bound) *bound = 0;
  if (fixedIndex < 0 || fixedIndex > 1 || order < 1)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to Plane::getIsoLineDerivBound.");
  if (bound) *bound = order == 1 ? 1 : 0;
  return ERR_SUCCESS;
}

Err Plane::isIsoparametricCurveLinear(int fixedIndex, double, bool* linear) const {
  if (linear) *linear = true;
  if (fixedIndex < 0 || fixedIndex > 1 || !linear)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Plane::isIsoparametricCurveLinear.");
  return ERR_SUCCESS;
}

Err Plane::createIsoparametricCurve(int varyingIndex, double start, double end, double value, Owner<GCurve>* out, bool,
                                    TrfParam* origToFlipped, bool* exact) const {
  if (out) out->reset();
  if (origToFlipped) origToFlipped->setToZero();
  if (exact) *exact = false;
  if (varyingIndex < 0 || varyingIndex > 1 || !out)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Plane::createIsoparametricCurve.");
  double ends[2][3];
  for (int i = 0; i < 2; ++i) {
    double uv[2];
    uv[varyingIndex] = i == 0 ? start : end;
    uv[1 - varyingIndex] = value;
    evaluate(uv, ends[i]);
  }
  Owner<GLine> line(new GLine(ends[0], ends[1]));
  if (line->isDegenerate(TessEpsCntrl().getVertexEps())) return ERR_SINGULAR;
  if (origToFlipped) origToFlipped->setVectors(end >= start ? 1 : -1, start);
  if (exact) *exact = true;
  *out = std::move(line);
  return ERR_SUCCESS;
}

Err Plane::getIsoparametricCurveLength(double start, double end, bool, double& length, bool& exact, double) const {
  exact = true;
  length = (end - start) * vecLength(m_xVec);
  return ERR_SUCCESS;
}

Owner<Surface> Plane::offset(double distance, SurfaceOffsetOptions const* options, Err* err, bool* hasMap,
                             TrfUV* trf) const {
  if (err) *err = ERR_BAD_ARGUMENTS;
  if (hasMap) *hasMap = false;
  if (trf) trf->identity();
  if ((hasMap != nullptr) != (trf != nullptr)) return A_FAIL(nullptr, 8, "Invalid input for Plane::offset.");
  Owner<Plane> result = copy(options ? options->getSetEnvelope() : SurfaceOffsetOptions().getSetEnvelope());
  result->offset(distance);
  if (err) *err = ERR_SUCCESS;
  if (hasMap) *hasMap = true;
  return result;
}

Err Plane::transformWithHints(Trf const& trf, bool conformal, bool mirrors, double scale, TrfUV* trfUV) {
  if (!conformal || !(scale > DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Plane::transformWithHints");
  double x[3], y[3], origin[3];
  trf.transformVector(m_xVec, x);
  trf.transformVector(m_yVec, y);
  trf.transformPoint(m_origin, origin);
  bool const scales = !almostEqual(scale, 1.0);
  if (scales && (vecUnit(x) || vecUnit(y))) return A_FAIL(ERR_FAILURE, 8, "Degenerate transform?");
  bool const oriented = m_orientFlag != mirrors;
  setVecs(x, y, nullptr, origin);
  m_orientFlag = oriented;
  if (trfUV) {
    trfUV->identity();
    if (scales) trfUV->setVectors(UV(scale, 0), UV(0, scale));
  }
  return ERR_SUCCESS;
}

void Plane::dump(ADumpContext& context) const {
  XYZ const normal = getNorm();
  context.printf("Surface type = Plane:\n");
  context.changeIndent(2);
  context.printf("origin = (%f, %f, %f)\n", m_origin[0], m_origin[1], m_origin[2]);
  context.printf("xVec = (%f, %f, %f)\n", m_xVec[0], m_xVec[1], m_xVec[2]);
  context.printf("yVec = (%f, %f, %f)\n", m_yVec[0], m_yVec[1], m_yVec[2]);
  context.printf("zVec = (%f, %f, %f)\n", normal.x, normal.y, normal.z);
  Surface::dump(context);
  context.changeIndent(-2);
}

namespace {

class Area1FormPlane : public ParamOneForm {
 public:
  int operator()(double const* uv, double* out) const override {
    out[0] = -uv[1] / 2;
    out[1] = uv[0] / 2;
    return 0;
  }
};

// A third of the height of the reference point over the plane, times the area. The height counts along x cross y,
// whatever the orientation flag: the loops of faces turn with the normal.
class Volume1FormPlane : public ParamOneForm {
 public:
  explicit Volume1FormPlane(double height) : m_third(height / 3) {}
  int operator()(double const* uv, double* out) const override {
    out[0] = m_third * uv[1];
    out[1] = 0;
    return 0;
  }

 private:
  double m_third;
};

}

Err Plane::getArea1Form(Owner<ParamOneForm>* form) const {
  if (!form) return ERR_BAD_ARGUMENTS;
  form->reset(new Area1FormPlane);
  return ERR_SUCCESS;
}

Err Plane::getVolume1Form(double const* pnt, Owner<ParamOneForm>* form) const {
  if (!form) return ERR_BAD_ARGUMENTS;
  double toReference[3];
  vecSub(pnt ? pnt : vecGetZero(), m_origin, toReference);
  form->reset(new Volume1FormPlane(vecVolume(m_xVec, m_yVec, toReference)));
  return ERR_SUCCESS;
}
