// Isolines as curves in space, fitted where a kind has no exact ones.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/SplineApproximatorHelper.h"
#include "surfaces/Surface.h"
#include "surfaces/parameters/IsolineCurve.h"

static char const A_SOURCE[] = "Surface";

namespace {

// The spline's parameter is the surface parameter that varies.
class SrfIsolineApproximator : public SplineApproximatorHelper {
 public:
  SrfIsolineApproximator(Surface const* surface, int varying, double start, double end, double value)
      : m_surface(surface),
        m_varying(varying),
        m_start(std::min(start, end)),
        m_end(std::max(start, end)),
        m_value(value) {}

  Err evaluateFcn(double t, double* pnt, double* deriv) override {
    double D1[2][3];
    evaluateOnSurface(t, pnt, deriv ? D1 : nullptr, nullptr);
    if (deriv) vecScale(D1[m_varying], 1, deriv);
    return ERR_SUCCESS;
  }

  // Samples at the surface's own mesh step and keeps those between which the isoline turns.
  void computeInitialParams() {
    int const n = getNumSamples();
    Arr<double[3]> tangents(n);
    Arr<double> curvatures(n);
    m_InitParamSet.resize(n);
    for (int i = 0; i < n; ++i) {
      double const s = static_cast<double>(i) / (n - 1);
      m_InitParamSet[i] = i == n - 1 ? m_end : m_start + s * (m_end - m_start);
      double D1[2][3], D2[2][2][3];
      evaluateOnSurface(m_InitParamSet[i], nullptr, D1, D2);
      double const* first = D1[m_varying];
      (void)vecUnit(first, tangents[i]);
      curvatures[i] = getCurvature(first, D2[m_varying][m_varying]);
    }
    (void)reduceInitParamSet(tangents, curvatures);
  }

 private:
  void evaluateOnSurface(double t, double* pnt, double (*D1)[3], double (*D2)[2][3]) const {
    double uv[2];
    uv[m_varying] = t;
    uv[1 - m_varying] = m_value;
    m_surface->evaluate(uv, pnt, D1, D2);
  }

  int getNumSamples() const {
    double steps[2] = {0, 0};
    Err const err = m_surface->getMeshStep(m_tessEpsCntrl.getVertexEps(), TWO_PI, /*useTessGrid=*/true,
                                           /*gridMode=*/false, steps, nullptr);
    if (err || steps[m_varying] < DOUBLE_EPS) return 20;
    return static_cast<int>(std::clamp(std::trunc((m_end - m_start) / steps[m_varying]) + 2, 4.0, 100.0));
  }

  // Where the isoline stands still the curvature counts as high, so that the sample stays.
  double getCurvature(double const* first, double const* second) const {
    double cross[3];
    vecCross(first, second, cross);
    double const area = vecLength(cross), length = vecLength(first), cube = length * length * length;
    return cube < DOUBLE_EPS * area || cube < 1e-18 ? 1 / m_tessEpsCntrl.getVertexEps() : area / cube;
  }

  Surface const* m_surface;
  int m_varying;
  double m_start, m_end, m_value;
};

}

Err Surface::isIsoparametricCurveLinear(int fixedIndex, double, bool* linear) const {
  if (fixedIndex < 0 || fixedIndex > 1 || !linear)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Surface::isIsoparametricCurveLinear.");
  *linear = false;
  return ERR_SUCCESS;
}

Err Surface::getNumTessPntsForIsoline(TessellationTols const& tols, int fixedIndex, double value, double const* range,
                                      int* count) const {
  if (count) *count = 0;
  if (!range || !count) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for getNumTessPntsForIsoline.");
  double const ascending[2] = {std::min(range[0], range[1]), std::max(range[0], range[1])};
  IsolineCurve const isoline(this, fixedIndex, value, ascending);
  if (!isoline.isValid()) return A_FAIL(ERR_FAILURE, 5, "Cannot construct an IsolineCurve.");
  return isoline.getNumTessPnts(tols, count, ascending, false) ? ERR_FAILURE : ERR_SUCCESS;
}

Err Surface::createIsoparametricCurve(int varyingIndex, double start, double end, double value, Owner<GCurve>* out,
                                      bool exactOnly, TrfParam* origToFlipped, bool* exact) const {
  if (out) out->reset();
  if (origToFlipped) origToFlipped->setToZero();
  if (exact) *exact = false;
  if (varyingIndex < 0 || varyingIndex > 1 || !out || exactOnly)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for Surface::createIsoparametricCurve.");
  if (almostEqual(start, end)) return A_FAIL(ERR_SINGULAR, 5, "Degenerate isoparametric curve requested.");
  SrfIsolineApproximator approximator(this, varyingIndex, start, end, value);
  approximator.computeInitialParams();
  Owner<GHermiteSpline> spline(new GHermiteSpline(-1));
  if (Err const err = spline->approximateFcn(approximator)) return err == ERR_SINGULAR ? ERR_SINGULAR : ERR_FAILURE;
  if (spline->isDegenerate(TessEpsCntrl().getVertexEps())) return ERR_SINGULAR;
  if (Err const err = orientIsoline(*spline, start, end, origToFlipped)) return err;
  *out = std::move(spline);
  return ERR_SUCCESS;
}

Err Surface::getIsoparametricCurveLength(double start, double end, bool varyingIndex, double& length, bool& exact,
                                         double value) const {
  length = 0;
  exact = false;
  Owner<GCurve> curve;
  Err const err = createIsoparametricCurve(varyingIndex, start, end, value, &curve, false);
  if (err == ERR_SINGULAR) return ERR_SUCCESS;
  if (err || !curve) return ERR_FAILURE;
  length = curve->exactLengthSlowlyComputed();
  return ERR_SUCCESS;
}
