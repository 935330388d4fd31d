#include "surfaces/Surface.h"

#include <cmath>

#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "surfaces/TessGrid.h"

static char const A_SOURCE[] = "Surface";

// Read where faces are made from pixels.
static DebugModes::DebugMode const s_doNotSimplifyFaces(
    "AV_DO_NOT_SimplifyFacesWithRDP", 5,
    "DO NOT Apply Ramer-Douglas-Peucker algorithm to simplify pixellated face boundaries.");

namespace {

// Older documents store the envelope as an object of its own.
struct LegacySurfaceFields {
  Owner<Envelope> m_pEnvelope;
};

void convertLegacyEnvelope(void* scratch, void* object) {
  auto const* legacy = static_cast<LegacySurfaceFields const*>(scratch);
  if (legacy->m_pEnvelope && legacy->m_pEnvelope->isSet())
    static_cast<Surface*>(object)->setEnvelope(*legacy->m_pEnvelope);
}

ADetached const* getLegacySurfaceFields() {
  static ADDTable const fields{8, 0, {A_FIELD(LegacySurfaceFields, m_pEnvelope)}};
  static ADetached const detached{AClassFactory<LegacySurfaceFields>::create,
                                  AClassFactory<LegacySurfaceFields>::destroy, &fields, convertLegacyEnvelope};
  return &detached;
}

}

A_CLASS(Surface,
        ADDTable{8, 4, {A_FIELD(Surface, m_Envelope), A_FIELD(Surface, m_orientFlag)}, {}, getLegacySurfaceFields()})

Surface::Surface() { constructor_(); }
Surface::Surface(Surface const& other) : AObject(other) { constructor_(other); }
Surface::~Surface() = default;

void Surface::constructor_() {
  m_orientFlag = true;
  m_Envelope.unset();
}

void Surface::constructor_(Surface const& other) {
  m_orientFlag = other.m_orientFlag;
  m_Envelope = other.m_Envelope;
}

Owner<Surface> Surface::copy(bool copyEnvelope) const { return Owner<Surface>(copyVirtual(copyEnvelope)); }
Owner<Surface> Surface::copySurface() const { return Owner<Surface>(copyVirtual()); }

void Surface::dump(ADumpContext& context) const {
  context.printf("OrientFlag:%d\n", m_orientFlag);
  if (!isEnvelopeSet()) {
    context.printf("Not bound by envelope.\n");
    return;
  }
  for (int corner = 0; corner < 2; ++corner)
    for (int i = 0; i < 2; ++i) context.printf("Envelope[%d][%d] = %f\n", corner, i, m_Envelope[corner][i]);
}

void Surface::unsetEnvelope() { m_Envelope.unset(); }
void Surface::updateEnvelopeForPnt(double const* uv) { m_Envelope.updateEnvelopeForPnt(uv); }
void Surface::updateEnvelopeForEnv(Envelope const& env) { m_Envelope.updateEnvelopeForEnv(env); }

void Surface::setEnvelope(Envelope const& env) {
  Envelope const wanted = env;  // the caller may pass this surface's own
  unsetEnvelope();
  if (wanted.isSet()) updateEnvelopeForEnv(wanted);
}

bool Surface::isEnvelopeSet() const { return m_Envelope.isSet(); }

Err Surface::getEnvelope(Envelope* out) const {
  if (!out) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Surface::getEnvelope.");
  *out = m_Envelope;
  return m_Envelope.isSet() ? ERR_SUCCESS : ERR_FAILURE;
}

Err Surface::getEnvelopeCorners(double (*corners)[2]) const {
  if (!corners) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for Surface::getEnvelopeCorners.");
  return m_Envelope.getCorners(corners);
}

Err Surface::getCenterOfEnvelope(double* uv) const {
  if (!uv) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null input to Surface::getCenterOfEnvelope.");
  return m_Envelope.getCenter(uv);
}

Err Surface::isEnvelopeDegenerate(bool* degenerate) const {
  if (!degenerate) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input to Surface::isEnvelopeDegenerate.");
  *degenerate = false;
  double extent[2];
  if (m_Envelope.getDimensions(extent)) return ERR_FAILURE;
  *degenerate = extent[0] <= DOUBLE_EPS || extent[1] <= DOUBLE_EPS;
  return ERR_SUCCESS;
}

Err Surface::isPntWithinEnvelope(double const* uv, double tol, bool* inside, double const (*metric)[2]) const {
  if (inside) *inside = true;
  if (!isEnvelopeSet()) return ERR_FAILURE;
  double first[2][2];
  if (!metric) {
    if (computeFundamentalForms(this, uv, first, nullptr))
      A_WARN(5, "Performing envelope check at singular point of surface.");
    else
      metric = first;
  }
  if (inside) *inside = m_Envelope.pntInside(uv, tol, metric);
  return ERR_SUCCESS;
}

void Surface::adjustUVForPeriodicities(double const* uvIn, double* uvOut) const {
  for (int i = 0; i < 2; ++i) {
    double period = 0;
    bool const moves = isEnvelopeSet() && isParamCyclic(i, &period);
    double const centre = moves ? (m_Envelope[0][i] + m_Envelope[1][i]) * 0.5 : 0;
    uvOut[i] = moves ? putInRange(uvIn[i], centre, period) : uvIn[i];
  }
}

void Surface::setOrientFlag(bool flag) { m_orientFlag = flag; }
void Surface::reverseOrientation() { setOrientFlag(!m_orientFlag); }
bool Surface::getOrientationMatchesParametricOrientation_() const { return m_orientFlag; }

Err Surface::evaluateAtCenterOfEnvelope(double* P, double (*D1)[3], double (*D2)[2][3], double* N,
                                        double (*firstForm)[2]) const {
  double uv[2];
  if (m_Envelope.getCenter(uv)) return ERR_FAILURE;
  if (!firstForm) {
    evaluate(uv, P, D1, D2, N);
    return ERR_SUCCESS;
  }
  double ownD1[2][3];
  double(*firstDerivs)[3] = D1 ? D1 : ownD1;
  evaluate(uv, P, firstDerivs, D2, N);
  return computeFundamentalForms(firstDerivs, nullptr, nullptr, firstForm, nullptr) ? ERR_FAILURE : ERR_SUCCESS;
}

Err Surface::evaluateVec(double const* uv, double const* uvDir, double* tangent, double* P, double const* uvDir2,
                         double* second, double* normalDeriv) const {
  for (double* out : {tangent, P, second, normalDeriv})
    if (out) vecZero(out);
  if ((uvDir2 != nullptr) != (second != nullptr))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input to Surface::evaluateVec.");

  double D1[2][3], D2[2][2][3], N[3];
  bool const needsSecond = second || normalDeriv;
  evaluate(uv, P, tangent || needsSecond ? D1 : nullptr, needsSecond ? D2 : nullptr, normalDeriv ? N : nullptr);

  double const du = uvDir[0], dv = uvDir[1];
  if (tangent) vecLinCom(du, D1[0], dv, D1[1], tangent);
  if (second)
    for (int i = 0; i < 3; ++i)
      second[i] = D2[0][0][i] * du * du + (D2[0][1][i] + D2[1][0][i]) * du * dv + D2[1][1][i] * dv * dv +
                  D1[0][i] * uvDir2[0] + D1[1][i] * uvDir2[1];
  if (normalDeriv) {
    double normalDerivs[2][3];
    if (computeSurfaceNormalDerivatives(D1, D2, N, normalDerivs)) return ERR_FAILURE;
    vecLinCom(du, normalDerivs[0], dv, normalDerivs[1], normalDeriv);
  }
  return ERR_SUCCESS;
}

Err Surface::transform(Trf const& trf, TrfUV* trfUV) {
  bool mirrors = false;
  double scale = 1;
  bool const conformal = trf.isConformal(&mirrors, &scale);
  return transformWithHints(trf, conformal, mirrors, scale, trfUV);
}

bool Surface::isSingularPoint(double const* uv, double (*D1)[3]) const {
  double own[2][3];
  double(*derivs)[3] = D1 ? D1 : own;
  evaluate(uv, nullptr, derivs);
  return vecsAreDependent(derivs[0], derivs[1]);
}

bool Surface::isValidBasis(XYZ const& a, XYZ const& b, XYZ const& c) { return isValidBasis_(a, b, c); }

bool Surface::isValidBasis_(XYZ const& a, XYZ const& b, XYZ const& c) {
  auto const orthogonal = [](XYZ const& p, XYZ const& q) { return std::abs(vecDot(p, q)) <= DOUBLE_EPS; };
  return a.isUnit() && b.isUnit() && c.isUnit() && orthogonal(a, b) && orthogonal(b, c) && orthogonal(a, c);
}
