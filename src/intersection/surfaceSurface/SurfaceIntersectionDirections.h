// The directions in which two surfaces go on intersecting from a common point.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Surface;
struct EdgePntVec;

// What is known of a tangent contact: the eigenvalues of the quadratic form by which the surfaces part.
class TangentSurfIntInfo {
 public:
  void clear();
  Err set(bool tangent, double const* coeffs);
  bool tangentIntersection() const { return m_tangent; }
  bool degenerateIntersection() const;  // the surfaces agree to second order
  // How far the surfaces have parted after a step in either principal direction.
  Err estimateDeviations(double step, double* deviation1, double* deviation2) const;

 private:
  bool m_tangent = false;
  double m_coeffs[2] = {0, 0};
};

// Directions come in opposite pairs, except from the apex of a cone; at least one output is given. No direction and
// ERR_SUCCESS: the surfaces touch at this point alone. ERR_SINGULAR: both are singular there, or agree to second order.
Err findSurfIntDirs(Surface const* s1, double const* uv1, Surface const* s2, double const* uv2,
                    Arr<EdgePntVec>* pntVecs, Arr<double[3]>* dirs = nullptr, TangentSurfIntInfo* info = nullptr);
