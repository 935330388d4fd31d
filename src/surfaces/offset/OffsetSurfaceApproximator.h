// The offset of a surface as a function that a bicubic spline surface is fitted to.
#pragma once

#include "surfaces/hermite/HermiteSrfApproximatorHelper.h"

class HermiteSurf;
class Surface;

class OffsetSurfaceApproximator : public HermiteSrfApproximatorHelper {
 public:
  // Along the basis surface's own normal. The basis stays the caller's and must outlive this. domain: the low and the high
  // corner; a HermiteSurf needs none, as its parameters make the first grid.
  OffsetSurfaceApproximator(double distance, Surface const* basis, double const (*domain)[2]);

  Err evaluateFcn(double const* uv, double* P, double (*D1)[3], double* twist) const override;
  // With the parameters and the orientation of the basis, and its envelope if that is wanted. Empty: it can't be fitted.
  Owner<HermiteSurf> fitSurface(bool setsEnvelope);

 private:
  struct BasisPoint;

  void takeParamsOfHermiteSurf();
  void makeEvenParams(double const (*domain)[2]);
  void computeTangents(double const* uv, BasisPoint const& at, double (*tangents)[3]) const;
  void computeTwist(double const* uv, double const (*tangents)[3], double* twist) const;

  Surface const* m_basis;
  double m_distance;
};
