// Fits splines to isolines.
#pragma once

#include "pictor/curves/splines/SplineApproximatorHelper.h"

class Surface;

// The spline's parameter is the surface parameter that varies. The range may be given in either order.
class IsolineApproximator : public SplineApproximatorHelper {
 public:
  IsolineApproximator(Surface const* surface, int varyingIndex, double start, double end, double value);

  Err evaluateFcn(double t, double* pnt, double* deriv) override;

  // Samples at the surface's own mesh step and keeps those between which the isoline turns.
  void computeInitialParams();

 protected:
  void evaluateOnSurface(double t, double* pnt, double (*D1)[3], double (*D2)[2][3], double* normal = nullptr) const;
  UV getUV(double t) const;

  int const m_varying;
  Surface const* const m_surface;

 private:
  int getNumSamples() const;
  double getCurvature(double const* first, double const* second) const;

  double const m_start, m_end, m_value;
};
