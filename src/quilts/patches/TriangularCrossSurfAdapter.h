// The unit square laid over a triangle of a plane.
#pragma once

#include "basalt/planar/VecArithmetic2d.h"
#include "quilts/patches/SurfaceAdapter.h"

// The sides b = 0 and a = 0 of the square run from the corner O to the corners U and V. The sides a = 1 and b = 1 collapse into
// U and V, and the corner (1, 1) opens into the segment between them.
class TriangularCrossSurfAdapter : public SurfaceAdapter {
 public:
  A_RUNTIME(TriangularCrossSurfAdapter, SurfaceAdapter)

  TriangularCrossSurfAdapter() = default;
  // Corners in the plane's parameters. A degenerate triangle becomes the unit triangle at O.
  TriangularCrossSurfAdapter(double const* uvO, double const* uvU, double const* uvV);

  SurfaceAdapter* copy() const override;
  int getTotalSingulNumber(SingularityType type) const override;
  Err evaluateUVa(Surface const* seed, double const* uv, double* pnt, double* normal, SingularityType* type,
                  int* index) const override;
  Err projectPntToSurf(Surface const* seed, double const* pnt, double* uv, double* pntOnSurf, double* dist,
                       SingularityType* type, int* index) const override;
  Err createIsoparametricCurve(Surface const* seed, int idx, double t0, double t1, double value, Owner<GCurve>* curve,
                               bool exactOnly) const override;
  Err createLinearParametricCurve(Surface const* seed, int idx, double t0, double t1, double a, double b, double c,
                                  Owner<GCurve>* curve, bool exactOnly) const override;
  void dumpSurfaceAdapter(ADumpContext& context, Surface const* seed) const override;
  Err generateDebugGraphicsForFaces(Surface const* seed, double const (*envelope)[2], int hist0, int hist2,
                                    Geometry* geometry, OwnerArr<GNode>* nodes) const override;

  // By difference quotients; derivs are by a and by b.
  Err computeApproximateDeriv(Surface const* seed, double const* uv, double (*derivs)[3]) const;

 private:
  double const* getUvO() const { return m_uvO; }
  double const* getUvU() const { return m_uvU; }
  double const* getUvV() const { return m_uvV; }

  double m_uvO[2] = {0, 0};
  double m_uvU[2] = {1, 0};
  double m_uvV[2] = {0, 1};
};
