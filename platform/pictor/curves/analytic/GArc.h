// A circle or circular arc.
#pragma once

#include "pictor/curves/GCurve.h"

class CircularMotion;

// P(t) = centre + r cos t x + r sin t y. The normal is always x × y. Full and unbound unless a range is given; bounds never
// span more than a turn.
class GArc : public GCurve {
  A_RUNTIME(GArc, GCurve)

 public:
  explicit GArc(int tag = -1);                                                                        // unit circle
  GArc(double const* centre, double const* normal, double const* xVec, double radius, int tag = -1);  // y = normal × x
  GArc(double const* centre, double radius, double const* x, double const* y, double const* range = 0, int tag = -1);

  void getVecs(double* x, double* y, double* normal, double* centre) const;  // unit; each may be null
  // Made unit and orthogonal; radius and bounds stay. A zero vector leaves the former direction.
  Err setVecs(double const* x, double const* y, double const* centre = 0);
  double const* getCenter() const { return m_center; }
  void setCenter(double const* centre);
  double getRadius() const { return m_radius; }
  void setRadius(double radius);
  Owner<GArc> copy() const;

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
  GArc* copyVirtual() const override;
  Err transform(Trf const& trf, TrfParam* oldToNew = 0) override;
  Owner<GCurve> offset(double dist, double const* normal, Err* err = 0) const override;
  double getDerivBound(int order) const override;
  int curveType() const override;

 protected:
  double getTurning(double t0, double t1) const override;

 private:
  CircularMotion getMotion() const;

  double m_center[3] = {0, 0, 0};
  double m_x[3] = {1, 0, 0}, m_y[3] = {0, 1, 0};
  double m_radius = 1;
};
