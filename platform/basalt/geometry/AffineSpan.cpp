/*
 * Builds and queries flat spans by splitting vectors into a part along the span's axes and a part
 * across them. Widening, joining and measuring distance rest on partAcross, which needs the
 * spanning axes to be unit and orthogonal to each other; widen prepares each new axis accordingly.
 * The origin stays where it is while a span widens.
 */
#include "basalt/geometry/AffineSpan.h"

#include "basalt/geometry/Directions.h"

namespace {

XYZ const& axis(AffineSpan const& span, int i) {
  return i == 0 ? span.m_frame.m_x : i == 1 ? span.m_frame.m_y : span.m_frame.m_z;
}

// What is left of v across the first axes.
XYZ partAcross(AffineSpan const& span, XYZ v) {
  for (int i = 0; i < span.m_dimension; ++i) v = v - axis(span, i) * vecDot(v, axis(span, i));
  return v;
}

void setAxes(AffineSpan* span, XYZ const& x, XYZ const& y) {
  span->m_frame.m_x = x;
  span->m_frame.m_y = y;
  vecCross(x, y, span->m_frame.m_z);
}

// Adds the part of v that is longer than `allowed` as a new axis.
bool widen(AffineSpan* span, XYZ const& v, double allowed) {
  if (span->m_dimension < 0 || span->m_dimension > 2) return false;
  XYZ across = partAcross(*span, v);
  // Negated so that a length that is no number is refused too.
  if (!(across.length() > allowed) || across.unit()) return false;
  // Once more: a short remainder carries the rounding of all of v.
  across = partAcross(*span, across);
  if (across.unit()) return false;
  // For a plane no axis changes: axis 2 is already its normal, so raising the dimension is enough.
  if (span->m_dimension == 0) setAxes(span, across, getOrientedOrthoVecFrom(across));
  if (span->m_dimension == 1) setAxes(span, span->m_frame.m_x, across);
  ++span->m_dimension;
  return true;
}

}

double const* AffineSpan::operator[](int i) const { return axis(*this, i); }

Err AffineSpan::isVecOrthogonalOrTangentToSpan(double const v[3], bool* orthogonal, bool* tangent) const {
  if (m_dimension < 0 || m_dimension > 3 || vecIsNull(v)) return ERR_BAD_ARGUMENTS;
  bool isOrthogonal = m_dimension == 0, isTangent = m_dimension == 3;
  if (m_dimension == 1) {
    isOrthogonal = vecsAreOrthogonal(v, m_frame.m_x);
    isTangent = vecsAreParallel(v, m_frame.m_x) != 0;
  } else if (m_dimension == 2) {
    // A plane is judged by its normal, which swaps the two tests.
    isOrthogonal = vecsAreParallel(v, m_frame.m_z) != 0;
    isTangent = vecsAreOrthogonal(v, m_frame.m_z);
  }
  if (orthogonal) *orthogonal = isOrthogonal;
  if (tangent) *tangent = isTangent;
  return ERR_SUCCESS;
}

Err combineAffineSpans(double eps, AffineSpan* combined, AffineSpan const& other) {
  if (!combined || other.m_dimension < 0 || other.m_dimension > 3) return ERR_BAD_ARGUMENTS;
  if (combined->m_dimension < 0) {
    *combined = other;
    return ERR_SUCCESS;
  }
  // The direction that leaves the span most comes first: the others then count only for what it doesn't explain.
  for (int added = 0; added < other.m_dimension; ++added) {
    XYZ farthest;
    for (int i = 0; i < other.m_dimension; ++i) {
      if (partAcross(*combined, axis(other, i)).length() > partAcross(*combined, farthest).length()) {
        farthest = axis(other, i);
      }
    }
    // Once no axis of the other span leaves this one by more than eps, further rounds would find
    // nothing either.
    if (!widen(combined, farthest, eps)) break;
  }
  widen(combined, other.origin() - combined->origin(), eps);
  return ERR_SUCCESS;
}

Err projectPointToAffineSpan(double const p[3], AffineSpan const& span, double* dist) {
  if (span.m_dimension < 0 || span.m_dimension > 3) return ERR_BAD_ARGUMENTS;
  if (dist) *dist = span.m_dimension == 3 ? 0.0 : partAcross(span, XYZ(p) - span.origin()).length();
  return ERR_SUCCESS;
}

bool addVectorToBasis(AffineSpan* span, double const v[3], double tol) {
  // The tolerance is relative to v: with length 200 and tol 0.01, more than 2 must lie across the
  // span.
  return span && !vecIsNull(v) && widen(span, v, tol * vecLength(v));
}
