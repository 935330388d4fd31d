#include "curves/distance/CurveClosestPointsSolver.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/distance/ClosestPoints.h"
#include "pictor/curves/GCurve.h"

static char const A_SOURCE[] = "CurveUtil";

bool paramIsWithinBounds(double t, double const* bounds) {
  if (bounds[1] + DOUBLE_EPS < bounds[0]) return A_FAIL(false, 5, "Reversed bounds!");
  return bounds[0] - DOUBLE_EPS <= t && t <= bounds[1] + DOUBLE_EPS;
}

CurveClosestPointsSolver::CurveClosestPointsSolver(GCurve const& curve1, GCurve const& curve2)
    : NewtonSolver(2, 2, 15, 2), m_sides{{&curve1}, {&curve2}}, m_vars(2) {}

Err CurveClosestPointsSolver::findClosestPoints(double const* window1, double const* window2, double* param1,
                                                double* param2, MatrixRankType* rank) {
  if (rank) *rank = MRT_UNSET;
  double const* const windows[2] = {window1, window2};
  double* const params[2] = {param1, param2};
  for (int i = 0; i < 2; ++i) {
    Side& side = m_sides[i];
    double deriv[3];
    side.curve->evaluate(false, *params[i], nullptr, deriv);
    side.speed = vecLength(deriv);
    if (side.speed < DOUBLE_EPS) side.speed = 1;
    std::copy_n(windows[i], 2, side.window);
    m_vars[i] = *params[i] * side.speed;
  }
  if (Err const err = solve(m_vars, &m_vars, nullptr, nullptr, nullptr, rank)) return err;
  for (int i = 0; i < 2; ++i) *params[i] = m_vars[i] / m_sides[i].speed;
  return ERR_SUCCESS;
}

Err CurveClosestPointsSolver::eval(Arr<double> const& vars, Arr<double>* values, Matrix* jacobian, double* scale) {
  for (int i = 0; i < 2; ++i)
    if (!paramIsWithinBounds(vars[i] / m_sides[i].speed, m_sides[i].window)) return ERR_LEFT_WINDOW;
  if (values || scale) evalSides(vars);

  Side const &a = m_sides[0], &b = m_sides[1];
  double way[3];
  vecSub(b.pnt, a.pnt, way);
  if (values) {
    (*values)[0] = vecDot(way, a.deriv) / a.speed;
    (*values)[1] = vecDot(way, b.deriv) / b.speed;
  }
  if (scale)
    *scale = std::max(maxScaledCoordinateOfVectors(b.pnt, a.pnt, 3, a.deriv) / a.speed,
                      maxScaledCoordinateOfVectors(b.pnt, a.pnt, 3, b.deriv) / b.speed);
  if (jacobian) {
    double const mixed = vecDot(a.deriv, b.deriv) / (a.speed * b.speed);
    (*jacobian)[0][0] = (vecDot(way, a.deriv2) - vecDot(a.deriv, a.deriv)) / (a.speed * a.speed);
    (*jacobian)[0][1] = mixed;
    (*jacobian)[1][0] = -mixed;
    (*jacobian)[1][1] = (vecDot(way, b.deriv2) + vecDot(b.deriv, b.deriv)) / (b.speed * b.speed);
  }
  return ERR_SUCCESS;
}

void CurveClosestPointsSolver::evalSides(Arr<double> const& vars) {
  for (int i = 0; i < 2; ++i) {
    Side& side = m_sides[i];
    side.curve->evaluate(false, vars[i] / side.speed, side.pnt, side.deriv, side.deriv2);
  }
}

Err refineCurveClosestPoints(GCurve const* curve1, GCurve const* curve2, double const* window1, double const* window2,
                             double* param1, double* param2, double* point1, double* point2, double* distance,
                             bool* singular) {
  if (distance) *distance = 0;
  if (singular) *singular = false;
  for (double* const point : {point1, point2})
    if (point) vecZero(point);
  if (!curve1 || !curve2 || !window1 || !window2 || !param1 || !param2)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for refineCurveClosestPoints.");

  MatrixRankType rank;
  double t1 = *param1, t2 = *param2;
  Err const err = CurveClosestPointsSolver(*curve1, *curve2).findClosestPoints(window1, window2, &t1, &t2, &rank);
  if (singular) *singular = err != ERR_LEFT_WINDOW && rank == MRT_SUBMAXIMAL;
  if (err) return err;
  if (!paramIsWithinBounds(t1, window1) || !paramIsWithinBounds(t2, window2)) return ERR_LEFT_WINDOW;
  *param1 = t1;
  *param2 = t2;

  double pnt1[3], pnt2[3];
  curve1->evaluate(false, t1, pnt1);
  curve2->evaluate(false, t2, pnt2);
  if (point1) std::copy_n(pnt1, 3, point1);
  if (point2) std::copy_n(pnt2, 3, point2);
  if (distance) *distance = vecDist(pnt1, pnt2);
  return ERR_SUCCESS;
}
