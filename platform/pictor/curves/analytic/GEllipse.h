// An ellipse or elliptic arc.
#pragma once

#include "pictor/curves/GCurve.h"

class CircularMotion;

// P(t) = centre + rx cos t x + ry sin t y. Either radius may be the greater one. Full and unbound unless a range is given;
// bounds never span more than a turn.
class GEllipse : public GCurve {
  A_RUNTIME(GEllipse, GCurve)

 public:
  explicit GEllipse(int tag = -1);  // unit circle
  GEllipse(double const* centre, double rx, double ry, double const* x, double const* y, double const* range = 0,
           int tag = -1);
  GEllipse(double const* centre, double const* axisX, double const* axisY, double const* range = 0,
           int tag = -1);  // the vectors carry the radii

  void getVecs(double* x, double* y, double* centre) const;  // unit; each may be null. CENTRE THIRD, no normal
  void getNorm(double* normal) const;
  void getRadii(double* rx, double* ry) const;
  Owner<GEllipse> copy() const;

  using GCurve::findAffineSpan;
  void evaluate(bool normalized, double t, double* P, double* D1 = 0, double* D2 = 0,
                double* unitTangent = 0) const override;
  Err evaluateThirdDerivative(bool normalized, double t, double* d3) const override;
  Err projectPoint(double const* pnt, double* foot, double* t, bool normalized = false, double* dist = 0,
                   bool* inside = 0, bool extended = false) const override;
  Err move(double const* vec) override;
  double approxLength(double const range[2] = 0, bool* exact = 0) const override;
  Err computeSegmentBBox(double t0, double t1, double* min, double* max) const override;
  Err findAffineSpan(AffineSpan* span) const override;
  bool isParamCyclic(double* period = 0) const override;
  void flip(TrfParam* oldToNew = 0) override;
  GEllipse* copyVirtual() const override;
  Err transform(Trf const& trf, TrfParam* oldToNew = 0) override;
  double getDerivBound(int order) const override;
  int curveType() const override;
  double lengthSlowlyComputed(double const range[2] = 0, double tol = 1e-6) const override;
  Err findSingularitiesAndSelfIntersections(bool* singular, bool* selfIntersects,
                                            Arr<double>* params = 0) const override;

 private:
  CircularMotion getMotion() const;

  double m_center[3] = {0, 0, 0};
  double m_x[3] = {1, 0, 0}, m_y[3] = {0, 1, 0};
  double m_rx = 1, m_ry = 1;
};
