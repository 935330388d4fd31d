// Newton solvers for the places where an edge passes through a surface.
#pragma once

#include "basalt/Solvers.h"
#include "basalt/geometry/XYZ.h"

class Edge;
class Face;
class GCurve;
class Surface;

// x = (edge parameter, u, v): the edge's point is the surface's.
class OneSidedEdgeIntSurfSolver : public NewtonSolver {
 public:
  // The curve, if there is one, stands for the edge, at normalised parameters.
  OneSidedEdgeIntSurfSolver(Edge const* edge, Surface const* surface, GCurve const* curve)
      : NewtonSolver(3, 3, 10, 2), m_edge(edge), m_surface(surface), m_curve(curve) {}

  Err eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian, double* scale) override;

 private:
  Edge const* m_edge;
  Surface const* m_surface;
  GCurve const* m_curve;
  XYZ m_tangent;
  double m_D1[2][3] = {};
};

// x = (w, u, v), for an edge that runs along a parameter line of one of its faces: w is the parameter that varies there.
class TangentIsoEdgeIntSurfSolver : public NewtonSolver {
 public:
  TangentIsoEdgeIntSurfSolver(Edge const* edge, Surface const* surface, int side, int isoIdx, double isoValue);

  Err eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian, double* scale) override;

 private:
  Surface const* m_surface;
  int m_isoIdx;
  double m_isoValue;
  Face const* m_face;
  XYZ m_tangent;
  double m_D1[2][3] = {};
};
