#include "surfaces/parameters/PathIntegral.h"

#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"
#include "pictor/nodes/brep/GFace.h"
#include "pictor/nodes/brep/StoredRun.h"
#include "surfaces/SurfaceType.h"

static char const A_SOURCE[] = "PathIntegral";

namespace {

constexpr double TOLERANCE = 1e-6;

using Form = crs::Closure2<double const*, double*, int>;

// The form at a point of the path, applied to the path's derivative.
class PathIntegrand : public crs::Closure2<double, double*, int> {
 public:
  PathIntegrand(Form const& form, GCurve const& curve, bool normalized)
      : m_form(form), m_curve(&curve), m_normalized(normalized) {}
  PathIntegrand(Form const& form, GEdge const* edge, int side, bool inParameterSpace)
      : m_form(form), m_edge(edge), m_side(side), m_inParameterSpace(inParameterSpace) {}

  int operator()(double t, double* value) const override {
    double pnt[3] = {0, 0, 0}, deriv[3] = {0, 0, 0}, form[3] = {0, 0, 0};
    if (int const err = evaluatePath(t, pnt, deriv)) return err;
    if (int const err = m_form(pnt, form)) return err;
    *value = vecDot(form, deriv);
    return 0;
  }

 private:
  int evaluatePath(double t, double* pnt, double* deriv) const {
    if (m_curve) {
      m_curve->evaluate(m_normalized, t, pnt, deriv);
      return 0;
    }
    if (m_inParameterSpace) {
      Err const err = m_edge->evalUVAlongFaceLoop(t, m_side, pnt, deriv);
      if (err) A_WARN(5, "evalUVAlongFaceLoop failed in a path integral computation.");
      return err;
    }
    bool const reversed = !m_edge->runsWithLoop(m_side);
    Err const err = m_edge->evalxyz(reversed ? 1 - t : t, pnt, deriv, nullptr);
    if (err) A_WARN(5, "Edge::evalxyz failed in a path integral computation.");
    if (reversed) vecScale(deriv, -1, deriv);
    return err;
  }

  Form const& m_form;
  GCurve const* m_curve = nullptr;
  bool m_normalized = false;
  GEdge const* m_edge = nullptr;
  int m_side = 0;
  bool m_inParameterSpace = false;
};

// The same on the straight way between two places of a parameter plane.
class StraightIntegrand : public crs::Closure2<double, double*, int> {
 public:
  StraightIntegrand(Form const& form, UV const& from, UV const& to) : m_form(form), m_from(from), m_way(to - from) {}

  int operator()(double t, double* value) const override {
    UV form;
    if (int const err = m_form(m_from + m_way * t, form)) return err;
    *value = vecDot2d(form, m_way);
    return 0;
  }

 private:
  Form const& m_form;
  UV m_from, m_way;
};

// The same between two neighbouring points of an edge.
class IntervalIntegrand : public crs::Closure2<double, double*, int> {
 public:
  IntervalIntegrand(Form const& form, RunInterval const& interval) : m_form(form), m_interval(interval) {}

  int operator()(double s, double* value) const override {
    double uv[3] = {0, 0, 0}, deriv[2], form[3] = {0, 0, 0};
    m_interval.eval(s, uv, deriv, nullptr);
    if (int const err = m_form(uv, form)) return err;
    *value = vecDot2d(form, deriv);
    return 0;
  }

 private:
  Form const& m_form;
  RunInterval m_interval;
};

// Over 0 to 1, from seven places; *error: how far that is from the result of three of them.
int integrateSmooth(crs::Closure2<double, double*, int> const& f, double* result, double* error) {
  constexpr double NODES[] = {0.960491268708020283, 0.774596669241483377, 0.434243749346802558, 0};
  constexpr double WEIGHTS[] = {0.104656226026467265, 0.268488089868333441, 0.401397414775962223, 0.450916538658474142};
  constexpr double WEIGHTS_OF_THREE[] = {0, 5 / 9.0, 0, 8 / 9.0};
  double sum = 0, sumOfThree = 0;
  for (int i = 0; i < 4; ++i) {
    double values[2] = {0, 0};
    for (int const side : {0, 1}) {
      if (NODES[i] == 0 && side == 1) continue;
      if (int const code = f(0.5 + (side - 0.5) * NODES[i], &values[side])) return code;
    }
    sum += WEIGHTS[i] / 2 * (values[0] + values[1]);
    sumOfThree += WEIGHTS_OF_THREE[i] / 2 * (values[0] + values[1]);
  }
  *result = sum;
  *error = std::abs(sum - sumOfThree);
  return 0;
}

// Over 0 to 1, which stands for one of so many smooth pieces of a path.
int integratePiece(crs::Closure2<double, double*, int> const& f, int numPieces, double* result) {
  double error = 0;
  if (int const code = integrateSmooth(f, result, &error)) return code;
  return error * numPieces <= TOLERANCE ? 0 : integrate(f, 1, 0, 1, result, TOLERANCE);
}

// An arc in its plane is as smooth as one interval.
bool isSmoothThroughout(GEdge const& edge, int side) {
  if (edge.numPnts() < 3) return true;
  return (edge.m_edgeFlags & EF_ARC) && edge.m_face[side] && edge.m_face[side]->surfaceType() == SURF_TYPE_PLANE;
}

// Over all of an edge that bends, two rules may agree on a wrong value by chance. Between its points it's smooth.
int integrateByIntervals(Form const& form, GEdge const& edge, int side, double* result) {
  int const count = edge.numPnts() - 1;
  StoredRun run(edge, 0);
  double sum = 0;
  for (int i = 0; i < count; ++i) {
    if (i > 0) run.moveToNextInterval();
    double part = 0;
    if (int const code = integratePiece(IntervalIntegrand(form, run.getInterval(side)), count, &part)) return code;
    sum += part;
  }
  *result = edge.runsWithLoop(side) ? sum : -sum;
  return 0;
}

}

int pathIntegral(Form const& form, GCurve const& curve, bool normalized, double t0, double t1, double* result) {
  return integrate(PathIntegrand(form, curve, normalized), 1, t0, t1, result, TOLERANCE);
}

int pathIntegral(Form const& form, UV const& from, UV const& to, int numPieces, double* result) {
  StraightIntegrand const f(form, from, to);
  return numPieces > 1 ? integratePiece(f, numPieces, result) : integrate(f, 1, 0, 1, result, TOLERANCE);
}

int pathIntegral(Form const& form, GEdge const* edge, bool inParameterSpace, double t0, double t1, int side,
                 double* result) {
  if (inParameterSpace && t0 == 0 && t1 == 1 && !isSmoothThroughout(*edge, side))
    return integrateByIntervals(form, *edge, side, result);
  return integrate(PathIntegrand(form, edge, side, inParameterSpace), 1, t0, t1, result, TOLERANCE);
}
