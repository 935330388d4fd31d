// What both kinds of spline share: a chain of smooth spans that meet at knots.
#pragma once

#include <span>

#include "basalt/solvers/Interpolation.h"
#include "pictor/curves/GCurve.h"

// A spline goes on by the polynomial of its end spans, a periodic one by wrapping. At a knot the answer belongs to the
// span that starts there, at the end of the bounds to the span inside them.
class GSpline : public GCurve {
 public:
  using GCurve::findAffineSpan;
  using GCurve::GCurve;

  bool getNaturalRange(double r[2]) const override;
  void evaluate(bool normalized, double t, double* P, double* D1 = 0, double* D2 = 0,
                double* unitTangent = 0) const override;
  Err evaluateThirdDerivative(bool normalized, double t, double* d3) const override;
  double approxLength(double const range[2] = 0, bool* exact = 0) const override;
  bool isParamCyclic(double* period = 0) const override;
  double torsion(double t, double const* d1 = 0, double const* d2 = 0, int side = 0, bool normalized = false,
                 Err* err = 0) const override;
  double getDerivBound(int order) const override;
  double getBendBound(double t0, double t1) const override;
  Err computeSegmentBBox(double t0, double t1, double* min, double* max) const override;
  bool isC3Continuous() const override;
  Err findAffineSpan(AffineSpan* span) const override;
  Err findSingularitiesAndSelfIntersections(bool* singular, bool* selfIntersects,
                                            Arr<double>* params = 0) const override;
  Err findEquidimensionalPartition(TessEpsCntrl const& tols, Arr<EquidimensionalCurveSegment>* segments,
                                   double const range[2], bool withFrames, bool beyondBounds) const override;

  // Also on the continuation of a periodic spline.
  double getNextKnot(double t) const override;

  virtual bool isPeriodic() const = 0;

  // Ascending parameters at which spans meet, from the first to the last; repeats are allowed. Empty for an empty spline,
  // else the first is below the last.
  virtual std::span<double const> getSpanKnots() const = 0;

  // Derivatives 0 to `order` (at most 3) at the raw parameter t, taken from the span on that side of it.
  virtual void evaluateSide(double t, ParamSide side, int order, double (*derivs)[3]) const = 0;

 protected:
  // The span that holds a raw parameter, and where it lies in the natural range; -1 for an empty spline.
  struct SpanPlace {
    int knotIdx;
    double t;
  };
  SpanPlace findSpan(double t, ParamSide side) const;

  // Both take a stretch of one span or of its continuation. The box holds the ends of the stretch already.
  virtual double getSpanDerivBound(int order, double t0, double t1) const = 0;
  virtual void growSpanBox(double t0, double t1, Outline* box) const = 0;

  // A ball around the span between this knot and the next.
  virtual void getSpanBall(int knotIdx, double* centre, double* radius) const = 0;

  void searchNearestPlace(double t0, double t1, NearestPlace* nearest) const override;

  // Completes a reversal of the parameter, t' = shift - t.
  void reverseBounds(double shift, TrfParam* oldToNew);

 private:
  double approxSpanLength(double t0, double t1, int depth) const;

  // The smallest affine space around a stretch, with its origin at the start.
  Err findSpanBetween(double t0, double t1, double tol, AffineSpan* span) const;
  double getDerivBoundBetween(int order, double t0, double t1) const;
  ParamSide getInnerSide(double t) const;
  void findTangent(double t, ParamSide side, double const* d1, double* tangent) const;
};
