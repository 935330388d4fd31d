#include "surfaces/parameters/IsolineApproximator.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "surfaces/Surface.h"

IsolineApproximator::IsolineApproximator(Surface const* surface, int varyingIndex, double start, double end,
                                         double value)
    : m_varying(varyingIndex),
      m_surface(surface),
      m_start(std::min(start, end)),
      m_end(std::max(start, end)),
      m_value(value) {}

Err IsolineApproximator::evaluateFcn(double t, double* pnt, double* deriv) {
  double D1[2][3];
  evaluateOnSurface(t, pnt, deriv ? D1 : nullptr, nullptr);
  if (deriv) vecScale(D1[m_varying], 1, deriv);
  return ERR_SUCCESS;
}

void IsolineApproximator::computeInitialParams() {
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

void IsolineApproximator::evaluateOnSurface(double t, double* pnt, double (*D1)[3], double (*D2)[2][3],
                                            double* normal) const {
  m_surface->evaluate(getUV(t), pnt, D1, D2, normal);
}

UV IsolineApproximator::getUV(double t) const { return m_varying == 0 ? UV(t, m_value) : UV(m_value, t); }

int IsolineApproximator::getNumSamples() const {
  double steps[2] = {0, 0};
  Err const err = m_surface->getMeshStep(m_tessEpsCntrl.getVertexEps(), TWO_PI, /*useTessGrid=*/true,
                                         /*gridMode=*/false, steps, nullptr);
  if (err || steps[m_varying] < DOUBLE_EPS) return 20;
  return static_cast<int>(std::clamp(std::trunc((m_end - m_start) / steps[m_varying]) + 2, 4.0, 100.0));
}

// Where the isoline stands still the curvature counts as high, so that the sample stays.
double IsolineApproximator::getCurvature(double const* first, double const* second) const {
  double cross[3];
  vecCross(first, second, cross);
  double const area = vecLength(cross), length = vecLength(first), cube = length * length * length;
  return cube < DOUBLE_EPS * area || cube < 1e-18 ? 1 / m_tessEpsCntrl.getVertexEps() : area / cube;
}
