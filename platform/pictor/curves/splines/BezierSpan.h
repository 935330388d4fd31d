// One span of a NURBS curve in Bernstein form.
#pragma once

#include "basalt/Geometry.h"

// The span stays within the hull of its control points, which closes in on it when the span is cut.
struct BezierSpan {
  static constexpr int MAX_DEGREE = 25;

  int degree;
  double length;                   // of the parameter range
  double origin[3];                // the points are relative to it, so that distant spans keep their digits
  double pnts[MAX_DEGREE + 1][4];  // homogeneous: weight times point, weight

  // Upper bound of the length of a derivative, of order 1 to 3, over the span.
  double getDerivBound(int order) const;

  // Grows a box, in which both ends lie already, to the smallest one around the span.
  void growBox(Outline* box) const;
};
