// The bicubic spline surface over a grid of nodes.
#pragma once

#include "surfaces/Surface.h"

class GHermiteSpline;

class HermiteSurf : public Surface {
 public:
  A_RUNTIME(HermiteSurf, Surface)

  // The tangent cone where a side has shrunk to a point: its apex and a curve that its rulings lead to. generatorDir is
  // the parameter that runs along that curve; the map takes the curve's parameter to it.
  Err computeTangentConeGeneratorAtSingularPnt(double const* uv, XYZ* apex, Owner<GHermiteSpline>* generator,
                                               int* generatorDir, TrfParam* trf, bool* atStart = nullptr) const;
};
