// A bent surface as a function that a Hermite surface is fitted to.
#pragma once

#include "surfaces/hermite/HermiteSrfApproximatorHelper.h"

class GeometryBender;
class Surface;

// Over the parameters of the surface to bend, within its envelope.
class BentSurfApproximatorHelper : public HermiteSrfApproximatorHelper {
 public:
  // Both must outlive this. The envelope must be set.
  BentSurfApproximatorHelper(Surface const& surf, GeometryBender const& bender);

  Err evaluateFcn(double const* uv, double* pnt, double (*derivs)[3], double* mixedDeriv) const override;

 private:
  void evaluateMixedDeriv(double const* uv, double* mixedDeriv) const;

  Surface const& m_surfToBend;
  GeometryBender const& m_bender;
};
