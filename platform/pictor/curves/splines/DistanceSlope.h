// Where along a span the distance from a point, or from a line, grows and where it shrinks.
#pragma once

#include "basalt/geometry/SignOf.h"
#include "pictor/curves/splines/BezierSpan.h"

// A polynomial in Bernstein form that has the sign of the distance's derivative. It has no more roots than its coefficients
// have changes of sign, and both numbers meet when the span is cut: so no two roots can hide each other.
class DistanceSlope {
 public:
  // With a direction the distance is that from the line through the point.
  DistanceSlope(BezierSpan const& span, double const* pnt, double const* unitDir);

  // No fewer than there are.
  int countRoots() const;

  // At the start or end; 0 for what may be rounding.
  int getSign(int end) const { return signOf(m_coeffs[end * m_degree], m_rounding); }

  // There is nothing but rounding.
  bool vanishes() const;

  // Keeps the second half.
  DistanceSlope splitOffFirstHalf();

 private:
  static constexpr int MAX_DEGREE = 3 * BezierSpan::MAX_DEGREE - 1;

  DistanceSlope() = default;

  int m_degree;
  double m_rounding;
  double m_coeffs[MAX_DEGREE + 1];
};
