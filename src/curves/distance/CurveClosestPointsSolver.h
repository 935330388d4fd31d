// Newton's method for the closest points of two curves.
#pragma once

#include "basalt/geometry/XYZ.h"
#include "basalt/solvers/NewtonSolver.h"

class GCurve;

// Within 1e-9. Reversed bounds hold nothing.
bool paramIsWithinBounds(double t, double const* bounds);

// Looks for parameters at which the way from one curve to the other is at right angles to both. An object may search any
// number of places.
class CurveClosestPointsSolver : public NewtonSolver {
 public:
  CurveClosestPointsSolver(GCurve const& curve1, GCurve const& curve2);

  // The parameters carry the start in and the result out. ERR_LEFT_WINDOW when the search leaves a window. The rank tells
  // whether the place is isolated: MRT_SUBMAXIMAL where the curves run along each other.
  Err findClosestPoints(double const* window1, double const* window2, double* param1, double* param2,
                        MatrixRankType* rank = nullptr);

  Err eval(Arr<double> const& vars, Arr<double>* values, Matrix* jacobian, double* scale) override;

 private:
  // The unknowns are parameters times the speed at the start, so that both behave like lengths.
  struct Side {
    GCurve const* curve;
    double speed = 1;
    double window[2] = {0, 0};
    XYZ pnt = {}, deriv = {}, deriv2 = {};  // at the latest place
  };
  void evalSides(Arr<double> const& vars);

  Side m_sides[2];
  Arr<double> m_vars;
};
