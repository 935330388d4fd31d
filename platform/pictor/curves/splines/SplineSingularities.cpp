// Cusps of splines and places where they meet themselves.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/solvers/BracketedRoot.h"
#include "pictor/curves/SelfIntersections.h"
#include "pictor/curves/splines/GSpline.h"

namespace {
// Stops of a spline are minima of its speed.
class StopSearch : BracketedRoot {
 public:
  // The length of the parameter range makes the speed a length.
  StopSearch(GSpline const& spline, double rangeLength) : m_spline(spline), m_rangeLength(rangeLength) {}

  // Looks at nine parameters of one knot span. A change of the speed from falling to rising
  // brackets a minimum, which solve narrows down through f; it counts only if the curve really
  // stands there.
  void searchSpan(double t0, double t1, Arr<double>* stops) {
    constexpr int steps = 8;
    double last = t0, lastChange = 0;
    for (int i = 0; i <= steps; ++i) {
      double const t = i < steps ? std::lerp(t0, t1, double(i) / steps) : t1;
      // The end is evaluated from below, since its derivatives from above belong to the next span.
      m_side = i < steps ? PS_ABOVE : PS_BELOW;
      double change, root;
      (void)f(t, &change);
      // Tested before the signs: where the first derivative vanishes the change is 0, which is
      // neither falling nor rising.
      if (stands(t)) {
        addStop(t, stops);
      } else if (i > 0 && lastChange < 0 && change > 0 && !solve(last, t, &root) && stands(root)) {
        addStop(root, stops);
      }
      last = t;
      lastChange = change;
    }
  }

 private:
  // Half the change of the squared speed.
  Err f(double t, double* change) override {
    double derivs[3][3];
    m_spline.evaluateSide(t, m_side, 2, derivs);
    *change = vecDot(derivs[1], derivs[2]);
    return ERR_SUCCESS;
  }

  bool stands(double t) const {
    double derivs[2][3];
    m_spline.evaluateSide(t, m_side, 1, derivs);
    // Independent of the parametrization: speed 10 over a range of 1 and speed 0.1 over a range of
    // 100 both give 10.
    return vecLength(derivs[1]) * m_rangeLength <= DOUBLE_EPS;
  }

  // Neighbouring spans both find a stop at their common knot. Comparing with the last entry is
  // enough because spans and steps are searched in ascending order.
  static void addStop(double t, Arr<double>* stops) {
    if (stops->empty() || t > stops->back() + DOUBLE_EPS) stops->append(t);
  }

  GSpline const& m_spline;
  double m_rangeLength;
  // Set by searchSpan before each evaluation; f and stands read it, also while solve runs.
  ParamSide m_side = PS_ABOVE;
};
}  // namespace

Err GSpline::findSingularitiesAndSelfIntersections(bool* singular, bool* selfIntersects, Arr<double>* params) const {
  if (Err const err = GCurve::findSingularitiesAndSelfIntersections(singular, selfIntersects, params)) return err;
  double range[2];
  (void)getGeomParamRange(range);
  Arr<double> found;
  if (singular) {
    StopSearch search(*this, range[1] - range[0]);
    for (double t0 = range[0], t1; t0 < range[1]; t0 = t1) {
      t1 = std::min(getNextKnot(t0), range[1]);
      search.searchSpan(t0, t1, &found);
    }
    *singular = !found.empty();
  }
  // Comes after *singular is set, because found may now receive parameters that aren't stops.
  if (selfIntersects) *selfIntersects = findSelfIntersections(*this, range[0], range[1], params ? &found : nullptr);
  if (params) {
    // Stops are in the list only when the caller also asked for singular.
    std::sort(found.begin(), found.end());
    params->swap(found);
  }
  return ERR_SUCCESS;
}
