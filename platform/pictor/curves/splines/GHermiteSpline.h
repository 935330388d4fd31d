// A spline of cubic Hermite spans.
#pragma once

#include "pictor/curves/splines/GSpline.h"

class GLine;
class SplineApproximatorHelper;

// Cubic between ascending nodes, with a point and a derivative at each: C1, or C2 when interpolated.
// A new spline is unbound, so that its nodes give its range. An empty one evaluates to 0 and is degenerate.
class GHermiteSpline : public GSpline {
  A_RUNTIME(GHermiteSpline, GCurve)

  explicit GHermiteSpline(int tag = -1);  // empty, to be filled

  // Interpolates with a C2 spline. Without `params` the nodes are the running chord lengths and the end tangents mere
  // directions; with `params` they are derivatives. A missing end tangent leaves that end free. A periodic spline needs
  // its first point again as its last.
  GHermiteSpline(Arr<double[3]> const& pnts, double const* startTangent, double const* endTangent, bool periodic,
                 Arr<double> const* params = 0, int tag = -1);
  GHermiteSpline(Arr<XYZ> const& pnts, double const* startTangent, double const* endTangent, bool periodic,
                 Arr<double> const* params = 0, int tag = -1);

  // Takes the data as given.
  GHermiteSpline(Arr<double[3]> const& pnts, Arr<double[3]> const& tangents, Arr<double> const& params, bool periodic,
                 int tag = -1);
  GHermiteSpline(Arr<XYZ> const& pnts, Arr<XYZ> const& tangents, Arr<double> const& params, bool periodic,
                 int tag = -1);

  bool isConstructed() const;  // false after unusable input
  bool isPeriodic() const override;
  int getNumParams() const;  // nodes
  Arr<double> const& getParams() const;
  Arr<double[3]> const& getPnts() const;
  Arr<double[3]> const& getTangents() const;
  Arr<double>& getParamsFW();  // FW: for writing
  Arr<double[3]>& getPntsFW();
  Arr<double[3]>& getTangentsFW();

  Err assign(Arr<double[3]> const& pnts);  // interpolates again: free ends, chord lengths as nodes
  Err assign(Arr<XYZ> const& pnts);
  Err compute(double const* startDeriv, double const* endDeriv);  // new tangents for the present nodes; null: free end

  // Fits the spline to a function and binds it to the function's range. `evalErr` gets the function's own error.
  Err approximateFcn(SplineApproximatorHelper& helper, Err* evalErr = 0);

  // The helix about z through (radius, 0, 0) at angle 0, with as few equal steps as keep it within the tolerance.
  Err approximateHelix(double radius, double rise, double angle0, double angle1, double tol);

  // Null unless the spline is straight within the tolerance (0: the vertex tolerance) and never turns back.
  Owner<GLine> convertToLine(double tol = 0) const;

  Owner<GHermiteSpline> copy() const;

  Err move(double const* vec) override;
  void flip(TrfParam* oldToNew = 0) override;
  GHermiteSpline* copyVirtual() const override;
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
  void clear();
  Err interpolate(Arr<double[3]> const& pnts, double const* startTangent, double const* endTangent, bool periodic,
                  Arr<double> const* params);

  Arr<double> m_nodes;
  Arr<double[3]> m_pnts;
  Arr<double[3]> m_tangents;
  bool m_periodic = false;
  bool m_constructed = true;
};
