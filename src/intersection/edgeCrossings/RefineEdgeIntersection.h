// Approximate crossings of two edges made exact.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Solvers.h"
#include "pictor/nodes/brep/EdgePnt.h"

class Edge;
class Face;
class GCurve;
class TessEpsCntrl;

// The sides are those on which the edges have their common face. Parameters and points come in approximate; after a
// failure they may have changed.
Err refinedEdgeIntersection(Edge const* edge1, Edge const* edge2, int side1, int side2, double* param1, double* param2,
                            EdgePnt* pnt1, EdgePnt* pnt2, TessEpsCntrl const& tols);

// Whether all faces of both edges tell the same place for the crossing, within tol.
bool facesAgreeOnCrossing(Edge const* edge1, EdgePnt const& pnt1, Edge const* edge2, EdgePnt const& pnt2, double tol);

// In the parameter plane alone. The two faces are one, or have one parameter plane.
Err refineEdgeIntersectionForOneSidedEdges(Edge const* edge1, double param1, Face const* face1, Edge const* edge2,
                                           double param2, Face const* face2, double* newParam1, double* newParam2,
                                           double* uv, TessEpsCntrl const& tols);

// Solves for the parameters at which two edges have one point in the parameter plane of a face.
class OneSidedEdgeIntSolver : public NewtonSolver {
 public:
  // Both edges are needed, with the sides on which they have the face. The shift, whole periods, brings edge 1's points
  // onto the sheet of edge 2's.
  OneSidedEdgeIntSolver(Edge const* edge1, int side1, Edge const* edge2, int side2, double const* shift);

  Err eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian, double* scale) override;
  Err go(double start1, double start2, double* param1, double* param2, double* uv);

 private:
  Edge const* m_edges[2];
  int m_sides[2];
  EdgePnt m_derivs[2];
  double m_midpoint[2] = {UNSET_DOUBLE, UNSET_DOUBLE};
  double m_lastParams[2] = {UNSET_DOUBLE, UNSET_DOUBLE};
  double m_shift[2];
  bool m_isShifted[2];  // only these parameters are moved
};

// Takes over a parameter point, each cyclic parameter on the sheet where it was.
void setRefinedCoords(double const* newUV, bool const* isCyclic, double const* periods, double* uv);

// Whether a normalised parameter is in [0, 1], or so little outside that the curve's point is within tol of the end;
// accepted then takes the end.
bool normalisedParameterIsWithinCurveBounds(GCurve const* curve, double t, double tol, double* accepted = nullptr);
