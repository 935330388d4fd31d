// How large a break in a spline must be for the builder to call it one.
#pragma once

#include "pictor/curves/Tolerances.h"

enum SplineToForBRepBuilderType : int {
  SPLINE_TOL_FIXED = 0,        // 1/160 inch, for derivatives too
  SPLINE_TOL_FINE = 1,         // a tenth of the vertex tolerance
  SPLINE_TOL_VERTEX_SIZE = 2,  // the vertex tolerance
};

class SplineTolInfoForBRepBuilder : public SplineContinuityToleranceInfo {
 public:
  SplineTolInfoForBRepBuilder(SplineToForBRepBuilderType type, TessEpsCntrl const& tols);

  double getTol() const override { return m_tol; }
  double getDerivTolMultiplier() const override { return m_useDerivMultipliers ? 10.0 : 1.0; }
  double getDeriv2TolMultiplier() const override { return m_useDerivMultipliers ? 100.0 : 1.0; }

 private:
  double m_tol;
  bool m_useDerivMultipliers;
};
