// A straight line.
#pragma once

#include "pictor/curves/GCurve.h"

// P(t) = origin + t dir, so that t is the signed distance from the origin. A segment of zero length keeps a direction.
class GLine : public GCurve {
  A_RUNTIME(GLine, GCurve)

 public:
  explicit GLine(int tag = -1);                             // through 0 along x, unbound
  GLine(double const* p0, double const* p1, int tag = -1);  // segment
  GLine(XYZ const pnts[2], int tag = -1);
  GLine(bool bounded, double const* p, double const* q, int tag = -1);  // false: unbound through p with DIRECTION q

  double const* getOrigin() const { return m_origin; }
  double const* getVec() const { return m_dir; }
  void setOrigin(double const* origin);             // direction and bounds stay
  Err changeVec(double const* dir);                 // made unit; bounds stay
  Err setEnds(double const* p0, double const* p1);  // origin p0, bounds [0, |p1 - p0|]
  Err setEnd(int end, double const* p);             // setEnds with the other end kept
  double pntLineDist(double const* pnt) const;      // from the infinite line, never negative
  void assign(GLine const& other);                  // geometry and bounds; tag and graphics stay
  Owner<GLine> copy() const;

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
  GLine* copyVirtual() const override;
  Err transform(Trf const& trf, TrfParam* oldToNew = 0) override;
  Owner<GCurve> offset(double dist, double const* normal, Err* err = 0) const override;
  double getDerivBound(int order) const override;
  int curveType() const override;

 private:
  double m_origin[3] = {0, 0, 0};
  double m_dir[3] = {1, 0, 0};
};
