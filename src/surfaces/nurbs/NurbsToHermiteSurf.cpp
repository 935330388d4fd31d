// Bicubic spline surfaces in place of imported NURBS surfaces.
#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/nurbs/TempImportNurbsSurf.h"
#include "surfaces/parameters/SurfParamTrf.h"

static char const A_SOURCE[] = "TempImportNurbsSurf";

namespace {

class NurbsToHermiteSrfApproximatorHelper : public HermiteSrfApproximatorHelper {
 public:
  // exact: the first grid gives the surface itself, so that nothing need be measured.
  NurbsToHermiteSrfApproximatorHelper(TempImportNurbsSurf const& surface, Arr<double> const (&params)[2], bool exact)
      : HermiteSrfApproximatorHelper(nullptr), m_exact(exact), m_surface(surface) {
    m_InitUParamSet = params[0];
    m_InitVParamSet = params[1];
    for (int i = 0; i < 2; ++i) {
      m_low[i] = params[i].front();
      m_high[i] = params[i].back();
    }
  }

  // At the end of the domain the derivatives are those inside it.
  Err evaluateFcn(double const* uv, double* P, double (*D1)[3], double* twist) const override {
    UV at;
    bool fromLeft[2];
    for (int i = 0; i < 2; ++i) {
      at[i] = std::clamp(uv[i], m_low[i], m_high[i]);
      fromLeft[i] = at[i] > (m_low[i] + m_high[i]) / 2;
    }
    double D2[2][2][3];
    m_surface.eval(at, fromLeft, P, D1, twist ? D2 : nullptr);
    if (twist) std::copy_n(D2[0][1], 3, twist);
    return ERR_SUCCESS;
  }

  Err checkFcn(double const* uv, double const* P, double const (*D1)[3], bool tight, double const* scale, bool* fails,
               double* distSq) const override {
    if (!m_exact || !fails) return HermiteSrfApproximatorHelper::checkFcn(uv, P, D1, tight, scale, fails, distSq);
    *fails = false;
    if (distSq) *distSq = 0;
    return ERR_SUCCESS;
  }

 private:
  bool m_exact;
  TempImportNurbsSurf const& m_surface;
  double m_low[2], m_high[2];
};

// Leaves the last value up to the low end, the first from the high end on, and all between them.
void trimToRange(double low, double high, Arr<double>* values) {
  int const first = int(std::upper_bound(values->begin(), values->end(), low + DOUBLE_EPS) - values->begin());
  if (first >= 2 && first < values->size()) values->removeRange(0, first - 1);
  int const end = int(std::lower_bound(values->begin(), values->end(), high - DOUBLE_EPS) - values->begin());
  if (end >= 1 && end + 1 < values->size()) values->removeRange(end + 1, values->size() - end - 1);
}

}

// The distinct knots; the counts include those that the envelope leaves out.
Err TempImportNurbsSurf::buildHermiteSurfParamSet(Arr<double> (&params)[2], int* counts) const {
  Envelope domain;
  bool usedEnvelope = false;
  if (getEnvelopeOrKnotDomain(&domain, &usedEnvelope)) return ERR_FAILURE;
  for (int i = 0; i < 2; ++i) {
    params[i].clear();
    for (double const knot : m_knots[i])
      if (params[i].empty() || !almostEqual(knot, params[i].back())) params[i].append(knot);
    counts[i] = params[i].size();
    if (usedEnvelope) trimToRange(domain[0][i], domain[1][i], &params[i]);
  }
  if (params[0].size() >= 2 && params[1].size() >= 2) return ERR_SUCCESS;
  return A_FAIL(ERR_FAILURE, 8,
                "TempImportNurbsSurf::buildHermiteSurfParamSet did not set uParamSet and/or vParamSet correctly.");
}

// Nodes at the knots give the surface back when it is made of cubic polynomials that join with equal curvature.
bool TempImportNurbsSurf::isBicubicSpline(int const* counts) const {
  for (int i = 0; i < 2; ++i) {
    bool const isClampedWithSingleKnots = m_knots[i].size() == counts[i] + 2 * m_degrees[i];
    bool const isSmooth = m_degrees[i] == 3 || (m_degrees[i] < 3 && counts[i] == 2);
    if (!isClampedWithSingleKnots || !isSmooth) return false;
  }
  return !m_isRational;
}

Owner<HermiteSurf> TempImportNurbsSurf::convertToHermiteSurf(Owner<SurfParamTrf>* trf, bool reparameterize) const {
  if (trf) trf->reset();
  if (isEmpty()) return A_FAIL(nullptr, 8, "Invalid input for TempImportNurbsSurf::convertToHermiteSurf.");
  Arr<double> params[2];
  int counts[2];
  if (buildHermiteSurfParamSet(params, counts)) return nullptr;

  NurbsToHermiteSrfApproximatorHelper helper(*this, params, isBicubicSpline(counts));
  Owner<HermiteSurf> surface(new HermiteSurf);
  TrfUV uvTrf;
  if (surface->approximateFcn(helper, nullptr, nullptr, reparameterize, &uvTrf)) return nullptr;
  surface->setOrientFlag(m_orientFlag);
  Owner<SurfParamTrf> toHermite = uvTrf.isIdentity() ? SurfParamTrf::createIdentity() : SurfParamTrf::create(uvTrf);

  surface->unsetEnvelope();
  Envelope env;
  if (isEnvelopeSet() && toHermite && !toHermite->transformUVDomainIfPossible(m_Envelope, &env))
    surface->setEnvelope(env);
  if (trf) *trf = std::move(toHermite);
  return surface;
}
