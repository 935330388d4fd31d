// Newton solvers for the places where a curve or an edge touches a surface.
#pragma once

#include "basalt/Solvers.h"

class GCurve;
class GEdge;
class Surface;

// Finds a parameter of the curve and a point of the surface such that the curve's point lies on the surface's normal and
// its tangent in the tangent plane. The two points may be apart: the caller tests the gap.
class TangentSurfCurveOrEdgeIntSolver : public NewtonSolver {
 public:
  // With an edge its parameter runs from 0 to 1; a curve given with it stands for the edge, at normalised parameters.
  TangentSurfCurveOrEdgeIntSolver(Surface const* surface, GEdge const* edge, GCurve const* curve, Err* err);
  TangentSurfCurveOrEdgeIntSolver(Surface const* surface, GCurve const* curve, Err* err);  // raw parameters

  // x = (t, u, v)
  Err eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian, double* scale) override;

 private:
  void initialize(bool complete, Err* err);
  Err evaluateAt(Arr<double> const& x);
  double getScale() const;

  bool m_initialized = false;
  Surface const* m_surface;
  GCurve const* m_curve;
  GEdge const* m_edge;

  // The last evaluation.
  double m_curvePnt[3] = {}, m_surfPnt[3] = {};
  double m_gap[3] = {};  // curve point less surface point
  double m_curveD1[3] = {}, m_curveD2[3] = {};
  double m_D1[2][3] = {}, m_D2[2][2][3] = {};
  double m_normal[3] = {};  // Su x Sv
};

// The same for an edge that is known only as the intersection of its two faces' surfaces.
class TwoSidedEdgeSurfTangentIntEdgePntSolver : public NewtonSolver {
 public:
  TwoSidedEdgeSurfTangentIntEdgePntSolver(GEdge const* edge, Surface const* surface, Err* err);

  // x = the parameter pairs on the surface, on face 0 and on face 1
  Err eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian, double* scale) override;

 private:
  struct SurfacePoint {
    double pnt[3] = {}, D1[2][3] = {}, D2[2][2][3] = {};
    double normal[3] = {};  // Su x Sv
    void evaluate(Surface const& surface, double const* uv);
    void getNormalDeriv(int param, double* out) const;
  };

  bool m_initialized = false;
  Surface const* m_surfaces[3] = {nullptr, nullptr, nullptr};  // the surface, face 0's, face 1's
  SurfacePoint m_points[3];
  double m_gap[3] = {};  // edge point less surface point
};
