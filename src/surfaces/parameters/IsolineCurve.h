// An isoline of a surface as a light curve: it evaluates on the surface and owns nothing.
#pragma once

#include "pictor/curves/GCurve.h"

class Surface;

// Runs along one parameter while the other keeps its value, in the order of the range given. It serves to be sampled:
// what would change or copy it is refused.
class IsolineCurve : public GCurve {
 public:
  IsolineCurve(Surface const* surface, int fixedIndex, double value, double const* range);
  bool isValid() const { return m_valid; }

  void evaluate(bool normalized, double t, double* P, double* D1, double* D2, double* unitTangent) const override;
  bool isParamCyclic(double* period) const override;
  double getDerivBound(int order) const override;
  int curveType() const override { return m_linear ? 1 : 0; }

  Err move(double const* vec) override;
  double approxLength(double const range[2], bool* exact) const override;
  void flip(TrfParam* oldToNew) override;
  GCurve* copyVirtual() const override;
  Err transform(Trf const& trf, TrfParam* oldToNew) override;
  Err findSingularitiesAndSelfIntersections(bool* singular, bool* selfIntersects, Arr<double>* params) const override;
  Err findEquidimensionalPartition(TessEpsCntrl const& tols, Arr<EquidimensionalCurveSegment>* segments,
                                   double const range[2], bool withFrames, bool beyondBounds) const override;

 private:
  bool checkValid(int severity) const;
  Err refuse(char const* operation, int severity) const;

  Surface const* m_surface;
  int m_fixed;
  double m_value;
  double m_start = 0;
  double m_end = 0;
  bool m_reversed = false;
  bool m_linear = false;
  bool m_valid = false;
};

// Binds a curve whose parameter is the surface's, and lets it run from start to end, in either order. The map takes its
// parameter back to the surface's.
Err orientIsoline(GCurve& curve, double start, double end, TrfParam* toSurface);
