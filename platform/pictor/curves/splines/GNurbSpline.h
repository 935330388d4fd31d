// A NURBS curve.
#pragma once

#include "pictor/curves/splines/GSpline.h"
#include "pictor/curves/splines/NurbsCurveDataAccessor.h"

struct BezierSpan;

// A Cartesian point, not multiplied by its weight.
struct WPoint {
  double x = 0, y = 0, z = 0, w = 1;
  static ARuntimeClass const* s_GetARunTimeClass();
};

class GNurbSpline : public GSpline {
  A_RUNTIME(GNurbSpline, GCurve)

  explicit GNurbSpline(int tag = -1);
  GNurbSpline(int degree, bool rational, bool periodic, Arr<WPoint> const& ctrlPnts, Arr<double> const& knots,
              int tag = -1);

  // Knots = points + degree + 1, not descending, weights above 0, degree 1 to 25.
  bool isConstructed() const;
  int getDegree() const;
  bool isRational() const;
  bool isPeriodic() const override;
  Arr<WPoint> const& getCtrlPnts() const;
  Arr<double> const& getKnots() const;

  // The range on which the control points define the curve: knots[degree] to knots[count - degree - 1].
  Err getDefinitionBounds(double r[2]) const;

  // Knots strictly inside the range where the curve breaks; an empty list and ERR_SUCCESS when it is smooth. checkG2
  // compares unit tangents and curvatures in place of derivatives. `minContinuity` is 2 when nothing is found.
  Err findC2Discontinuities(Arr<ContinuityInfo>* infos, int* minContinuity = 0, double const range[2] = 0,
                            SplineContinuityToleranceInfo const* tols = 0, bool checkG2 = false) const;

  // Cuts at a raw inner parameter. Both pieces keep the parameters.
  Err split(double t, Owner<GCurve>* before, Owner<GCurve>* after) const;

  // The points at raw parameters, bit for bit those of `evaluate`. Each span's control points are looked up once.
  void evaluatePoints(double const* params, int count, double (*pnts)[3]) const;

  // Of a stretch that lies within one span or its continuation.
  BezierSpan getBezierSpan(double t0, double t1) const;

  Owner<GNurbSpline> copy() const;

  Err move(double const* vec) override;
  void flip(TrfParam* oldToNew = 0) override;
  GNurbSpline* copyVirtual() const override;
  Err transform(Trf const& trf, TrfParam* oldToNew = 0) override;
  int curveType() const override;

  std::span<double const> getSpanKnots() const override;
  void evaluateSide(double t, ParamSide side, int order, double (*derivs)[3]) const override;

 protected:
  double getSpanDerivBound(int order, double t0, double t1) const override;
  void growSpanBox(double t0, double t1, Outline* box) const override;
  void getSpanBall(int knotIdx, double* centre, double* radius) const override;

 private:
  bool isSound() const;

  // An open curve for a stretch, which may run over several turns of a periodic one.
  Owner<GNurbSpline> copyBetween(double t0, double t1) const;
  void appendStretch(double t0, double t1, double shift, Arr<WPoint>* partPnts, Arr<double>* partKnots) const;

  void evaluateWithinSpan(int knotIdx, double const* params, int count, double (*pnts)[3]) const;

  // The control points that a span depends on, relative to an origin nearby and multiplied by their weights.
  void getActivePoints(int knotIdx, double* origin, double (*rows)[4]) const;

  int m_degree = 0;
  bool m_rational = false;
  bool m_periodic = false;
  Arr<WPoint> m_ctrlPnts;
  Arr<double> m_knots;
};
