#include "surfaces/parameters/PathIntegral.h"

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"
#include "pictor/nodes/brep/GFace.h"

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

}

int pathIntegral(Form const& form, GCurve const& curve, bool normalized, double t0, double t1, double* result) {
  return integrate(PathIntegrand(form, curve, normalized), 1, t0, t1, result, TOLERANCE);
}

int pathIntegral(Form const& form, GEdge const* edge, bool inParameterSpace, double t0, double t1, int side,
                 double* result) {
  return integrate(PathIntegrand(form, edge, side, inParameterSpace), 1, t0, t1, result, TOLERANCE);
}
