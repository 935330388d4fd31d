// Values that change smoothly from section to section.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/geometry/XYZ.h"
#include "basalt/solvers/Matrix.h"

// Each section has a parameter and a value, a point or a vector. Between two sections the value is linear, through more a
// cubic spline with continuous second derivatives, whose end slopes are those of parabolas through the three values there.
// Made once for the parameters, it serves any values. Parameters that don't ascend leave it unconstructed, and then all
// operations fail.
class MultiSectionInterpolationHelper {
 public:
  explicit MultiSectionInterpolationHelper(Arr<double> const& params);
  bool isConstructed() const { return m_constructedOK; }

  // The derivatives at all sections, by the parameter. The output has as many entries as the values already.
  Err computeTangents(Arr<double[3]> const& values, Arr<double[3]>& tangents) const;

  // The value and its derivative at any parameter, also beyond the sections; either output may be null. With the tangents
  // of these values it is cheap, so compute them once for many evaluations.
  Err evaluateWithTangents(Arr<double[3]> const& values, Arr<double[3]> const& tangents, double t, double* pnt,
                           double* deriv) const;
  Err evaluate(Arr<double[3]> const& values, double t, double* pnt, double* deriv) const;

  // The right-hand side of the system for the tangents, for three sections or more.
  Err computeTangentRhs(Arr<double[3]> const& values, Arr<double[3]>& rhs) const;
  // The derivatives at the ends of segment `index`, between that section and the next.
  Err getSegmentTangents(Arr<double[3]> const& values, int index, double* startTangent, double* endTangent) const;

 private:
  bool accepts(Arr<double[3]> const& values) const { return m_constructedOK && values.size() == m_numParams; }
  void invertTangentSystem();
  void setTriDiagonals(Arr<double>& diagonal, Arr<double>& upper, Arr<double>& lower) const;
  XYZ getTangentRhs(Arr<double[3]> const& values, int i) const;
  int findSegment(double t) const;
  void evaluateLinear(Arr<double[3]> const& values, double t, double* pnt, double* deriv) const;

  int m_numParams;
  Arr<double> m_params;
  Arr<double> m_segLengths;
  Matrix m_invTriDiag;  // takes the right-hand side to the tangents
  bool m_constructedOK = false;
};

// Row i has upper[i] to the right of its diagonal entry and lower[i] to the left. The first two arrays are overwritten. The
// result has its size already. ERR_SINGULAR: a pivot vanishes.
Err invertTriDiagonalMatrix(Arr<double>& diagonal, Arr<double>& upper, Arr<double> const& lower, Matrix& result);

// A segment of length h at the share s of it, 0 to 1; derivatives are by the length. Either output may be null.
void evalHermiteSegment(double const* startValue, double const* endValue, double const* startTangent,
                        double const* endTangent, double s, double h, double* pnt, double* deriv);
void evalLinearSegment(double const* startValue, double const* endValue, double h, double s, double* pnt,
                       double* deriv);
