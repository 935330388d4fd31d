// Points, lines, planes and all of space as one kind of value.
#pragma once

#include "basalt/geometry/Frame.h"

// The dimension is -1 when invalid, 0 for a point, 1 a line, 2 a plane, 3 space. The axes are always a full
// right-handed frame: the first ones span it, so a line has its direction in axis 0, a plane its normal in axis 2.
class AffineSpan {
 public:
  int m_dimension = -1;
  Frame m_frame;

  void clear() { *this = AffineSpan(); }
  int dimension() const { return m_dimension; }
  XYZ const& origin() const { return m_frame.m_origin; }
  double const* operator[](int i) const;

  // A point is orthogonal to every vector, space is tangent to every one.
  Err isVecOrthogonalOrTangentToSpan(double const v[3], bool* orthogonal, bool* tangent = nullptr) const;
};

// Widens `combined` until it holds `other` too. A direction of `other` counts when it leaves the span by more than eps per
// unit length, the way to its origin when that lies farther than eps outside.
Err combineAffineSpans(double eps, AffineSpan* combined, AffineSpan const& other);
Err projectPointToAffineSpan(double const p[3], AffineSpan const& span, double* dist);
// True when the dimension rises.
bool addVectorToBasis(AffineSpan* span, double const v[3], double tol);
