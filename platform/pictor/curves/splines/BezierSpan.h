// One span of a spline in Bernstein form.
#pragma once

#include "basalt/Geometry.h"

class GCurve;

// The span stays within the hull of its control points, which closes in on it when the span is cut.
struct BezierSpan {
  static constexpr int MAX_DEGREE = 25;

  int degree;
  double length;                   // of the parameter range
  double origin[3];                // the points are relative to it, so that distant spans keep their digits
  double pnts[MAX_DEGREE + 1][4];  // homogeneous: weight times point, weight

  // The continuation of a span may run through infinity.
  bool hasPole() const;

  // Upper bound of the length of a derivative, of order 1 to 3, over the span.
  double getDerivBound(int order) const;

  // Grows a box, in which both ends lie already, to the smallest one around the span.
  void growBox(Outline* box) const;
};

// Of a stretch that lies within one span of a spline or its continuation. False for any other curve.
bool getBezierSpan(GCurve const& curve, double t0, double t1, BezierSpan* span);

// Cuts a polynomial in Bernstein form in the middle. The second half stays in place.
void splitOffFirstHalf(int degree, double* coeffs, double* first);
