// Newton refinement of places where two curves meet.
#pragma once

#include "basalt/Geometry.h"
#include "basalt/Solvers.h"

class GCurve;

struct CurvePlace {
  XYZ pnt, tangent, curvature;
  double speed;  // of the raw parameter

  CurvePlace() = default;
  CurvePlace(GCurve const& curve, double param);
};

// A place on each of two curves. Raw parameters.
struct CurveContact {
  double params[2];
};

// Keeps its working space from one solution to the next.
class CurveContactSolver : private NewtonSolver {
 public:
  CurveContactSolver(GCurve const& curve1, GCurve const& curve2);

  // Moves both places to where the tangents meet, or come nearest to each other in space: a crossing, if the curves have
  // one there. On failure the contact stays as it is.
  Err findCrossing(CurveContact* contact);

  // Moves both places to where the curves face each other in parallel: the middle between two crossings, the place where
  // they touch, or the narrowest gap.
  Err findTangency(CurveContact* contact);

 private:
  Err eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian, double* scale) override;
  Err writeCrossingEquations(Arr<double>* values, Matrix* jacobian) const;
  Err writeTangencyEquations(Arr<double>* values, Matrix* jacobian) const;
  Err run(CurveContact* contact);

  GCurve const* m_curves[2];
  bool m_seeksTangency = false;
  XYZ m_normal;  // of the plane in which the tangents turn
  CurvePlace m_places[2];
  Arr<double> m_params;
};
