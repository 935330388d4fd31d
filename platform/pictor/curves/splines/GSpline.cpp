/*
 * Answers questions of position, length, size and distance for a chain of spans, and leaves the
 * formula of a span to the derived class. A query at a parameter picks a side and goes through
 * evaluateSide. A query over a stretch walks from knot to knot with getNextKnot, so that a step
 * stays within one smooth span; the walks end only because that knot lies strictly above the
 * argument. An empty spline has no knots and the range 0 to 0.
 */
#include "pictor/curves/splines/GSpline.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Crash.h"
#include "pictor/curves/NearestPlace.h"

static char const A_SOURCE[] = "GSpline";

namespace {
// Whole periods to take off a parameter so that it lies between the knots; at their ends the side decides.
double getPeriodShift(std::span<double const> knots, double t, ParamSide side) {
  // With knots from 0 to 10, t = 20 loses 20 from above and lands on 0, but loses 10 from below
  // and lands on 10. t = 23 loses 20 either way.
  double const period = knots.back() - knots.front();
  double const turns = (t - knots.front()) / period;
  return period * (side == PS_ABOVE ? std::floor(turns) : std::ceil(turns) - 1);
}
}  // namespace

bool GSpline::getNaturalRange(double r[2]) const {
  std::span<double const> const knots = getSpanKnots();
  r[0] = knots.empty() ? 0 : knots.front();
  r[1] = knots.empty() ? 0 : knots.back();
  return true;
}

bool GSpline::isParamCyclic(double* period) const {
  double range[2];
  getNaturalRange(range);
  bool const cyclic = isPeriodic() && range[0] < range[1];
  if (period) *period = cyclic ? range[1] - range[0] : 0;
  return cyclic;
}

bool GSpline::isC3Continuous() const {
  double range[2];
  getNaturalRange(range);
  // Looks for an inner knot, not for a real break: spans that join smoothly still give false.
  return getNextKnot(range[0]) >= range[1];
}

GSpline::SpanPlace GSpline::findSpan(double t, ParamSide side) const {
  std::span<double const> const knots = getSpanKnots();
  if (knots.empty()) return {-1, t};
  if (isPeriodic()) t -= getPeriodShift(knots, t, side);
  // Outside the range the end spans go on.
  double const inner = std::clamp(t, knots.front(), knots.back());
  // The first knot has no span below it and the last none above, so the given side is overruled
  // there.
  bool const above = inner == knots.front() || (side == PS_ABOVE && inner < knots.back());
  auto const next =
      above ? std::upper_bound(knots.begin(), knots.end(), inner) : std::lower_bound(knots.begin(), knots.end(), inner);
  // With knots 0 1 1 2, t = 1 gives index 2 from above and 0 from below, never the span without
  // length. t is returned unclamped, so that the end polynomials can go on.
  return {int(next - knots.begin()) - 1, t};
}

double GSpline::getNextKnot(double t) const {
  std::span<double const> const knots = getSpanKnots();
  if (knots.empty()) return UNSET_DOUBLE;
  double const shift = isPeriodic() ? getPeriodShift(knots, t, PS_ABOVE) : 0;
  auto next = std::upper_bound(knots.begin(), knots.end(), t - shift);
  // Taking the periods off and adding them again may round a knot down to t itself.
  while (next != knots.end() && *next + shift <= t) ++next;
  // Callers take the smaller of this and their own end, so without a further knot their last step
  // runs to that end.
  return next == knots.end() ? UNSET_DOUBLE : *next + shift;
}

// At its end a curve shows the span inside its bounds, though another one may start there.
ParamSide GSpline::getInnerSide(double t) const {
  if (m_bound) return t == m_params[1] ? PS_BELOW : PS_ABOVE;
  // An unbound periodic spline would otherwise wrap to its start at the last knot.
  std::span<double const> const knots = getSpanKnots();
  return !knots.empty() && t == knots.back() ? PS_BELOW : PS_ABOVE;
}

void GSpline::evaluate(bool normalized, double t, double* P, double* D1, double* D2, double* unitTangent) const {
  // toRawParam rewrites t and returns the factor of the chain rule. With a factor of 4, D1 grows
  // by 4 and D2 by 16.
  double const unit = toRawParam(normalized, &t);
  ParamSide const side = getInnerSide(t);
  double derivs[3][3];
  evaluateSide(t, side, D2 ? 2 : D1 || unitTangent ? 1 : 0, derivs);
  if (P) vecScale(derivs[0], 1, P);
  if (D1) vecScale(derivs[1], unit, D1);
  if (D2) vecScale(derivs[2], unit * unit, D2);
  if (unitTangent) findTangent(t, side, derivs[1], unitTangent);
}

// Where the first derivative vanishes, the first one that doesn't gives the direction. Measured over the whole spline, so
// that the length of its parameter range doesn't matter.
void GSpline::findTangent(double t, ParamSide side, double const* d1, double* tangent) const {
  double range[2];
  getNaturalRange(range);
  double const length = range[1] - range[0];
  vecScale(d1, length, tangent);
  if (!vecUnit(tangent)) return;

  double derivs[4][3];
  evaluateSide(t, side, 3, derivs);
  // Just after such a point the curve moves along the second derivative, just before it against
  // it. For x = t * t at 0 the tangent is +x from above and -x from below.
  vecScale(derivs[2], side == PS_ABOVE ? length * length : -length * length, tangent);
  if (!vecUnit(tangent)) return;
  // The third derivative acts through the square of the distance, so its sign suits both sides. If
  // it vanishes too, the tangent is 0.
  vecScale(derivs[3], length * length * length, tangent);
  if (vecUnit(tangent)) vecZero(tangent);
}

Err GSpline::evaluateThirdDerivative(bool normalized, double t, double* d3) const {
  if (!d3 || !std::isfinite(t)) return ERR_BAD_ARGUMENTS;
  double const unit = toRawParam(normalized, &t);
  double derivs[4][3];
  evaluateSide(t, getInnerSide(t), 3, derivs);
  vecScale(derivs[3], unit * unit * unit, d3);
  return ERR_SUCCESS;
}

// The derivatives are taken from each side anew: given ones belong to one side at most.
double GSpline::torsion(double t, double const*, double const*, int side, bool normalized, Err* err) const {
  toRawParam(normalized, &t);
  double sum = 0;
  int count = 0;
  for (ParamSide const from : {PS_BELOW, PS_ABOVE}) {
    // Side 1 asks for the value from below, 2 for that from above, others for the mean.
    if (side == (from == PS_BELOW ? 2 : 1)) continue;
    double derivs[4][3], binormal[3];
    evaluateSide(t, from, 3, derivs);
    vecCross(derivs[1], derivs[2], binormal);
    double const speed = vecLength(derivs[1]);
    double const area = vecLength(binormal);
    // The area over the cubed speed is the curvature. Where that is almost 0, or the speed is,
    // torsion has no meaning and this side doesn't count.
    if (area <= DOUBLE_EPS * speed * speed * speed) continue;
    sum += vecDot(binormal, derivs[3]) / (area * area);
    ++count;
  }
  if (err) *err = count > 0 ? ERR_SUCCESS : ERR_SINGULAR;
  return count > 0 ? sum / count : 0;
}

double GSpline::approxLength(double const range[2], bool* exact) const {
  if (exact) *exact = false;
  double ends[2];
  if (range) {
    ends[0] = std::min(range[0], range[1]);
    ends[1] = std::max(range[0], range[1]);
  } else {
    (void)getGeomParamRange(ends);
  }
  if (!std::isfinite(ends[0]) || !std::isfinite(ends[1])) return UNSET_DOUBLE;
  double length = 0;
  // Stops at the knots, because the rules below need a smooth speed to be accurate.
  for (double t0 = ends[0], t1; t0 < ends[1]; t0 = t1) {
    t1 = std::min(getNextKnot(t0), ends[1]);
    length += approxSpanLength(t0, t1, 0);
  }
  return length;
}

// Gauss's rules with three and five places share one. When they nearly agree the second is far more accurate still. Near a
// cusp they never do, but little length is left there.
double GSpline::approxSpanLength(double t0, double t1, int depth) const {
  constexpr double agreement = 1e-5;
  constexpr int maxDepth = 16;
  constexpr double places[] = {0, 0.7745966692414834, 0.5384693101056831, 0.9061798459386640};
  // Halved from the usual weights for -1 to 1, so that they multiply the whole length t1 - t0:
  // 8/18 + 2 * 5/18 = 1.
  constexpr double weights3[] = {8 / 18.0, 5 / 18.0, 0, 0};
  constexpr double weights5[] = {0.2844444444444444, 0, 0.2393143352496832, 0.1184634425280945};
  double const middle = (t0 + t1) / 2, half = (t1 - t0) / 2;
  auto const getSpeed = [&](double t) {
    double derivs[2][3];
    evaluateSide(t, PS_ABOVE, 1, derivs);
    return vecLength(derivs[1]);
  };
  double length3 = 0, length5 = 0;
  for (int i = 0; i < 4; ++i) {
    double const speed =
        i == 0 ? getSpeed(middle) : getSpeed(middle - places[i] * half) + getSpeed(middle + places[i] * half);
    length3 += weights3[i] * speed * (t1 - t0);
    length5 += weights5[i] * speed * (t1 - t0);
  }
  // Equality counts as agreement, so that a stretch where the curve stands still ends at once.
  if (std::fabs(length5 - length3) <= agreement * length5 || depth >= maxDepth) return length5;
  return approxSpanLength(t0, middle, depth + 1) + approxSpanLength(middle, t1, depth + 1);
}

double GSpline::getDerivBoundBetween(int order, double t0, double t1) const {
  double bound = 0;
  for (double start = t0, end; start < t1; start = end) {
    end = std::min(getNextKnot(start), t1);
    bound = std::max(bound, getSpanDerivBound(order, start, end));
  }
  return bound;
}

double GSpline::getDerivBound(int order) const {
  A_REQUIRE(order >= 1 && order <= 3, UNSET_DOUBLE);
  double range[2];
  getNaturalRange(range);
  if (range[0] == range[1]) return 0;
  // Bounds may reach past the knots, where the end polynomials can have larger derivatives than
  // between them.
  if (m_bound) {
    range[0] = std::min(range[0], m_params[0]);
    range[1] = std::max(range[1], m_params[1]);
  }
  return getDerivBoundBetween(order, range[0], range[1]);
}

double GSpline::getBendBound(double t0, double t1) const {
  return getSpanKnots().empty() ? 0 : getDerivBoundBetween(2, t0, t1);
}

Err GSpline::computeSegmentBBox(double t0, double t1, double* min, double* max) const {
  if (!min || !max || !std::isfinite(t0) || !std::isfinite(t1)) return ERR_BAD_ARGUMENTS;
  if (t1 < t0) std::swap(t0, t1);
  Outline box;
  double ends[2][1][3];
  // The only point for a stretch without length or an empty spline, where the loop doesn't run.
  evaluateSide(t0, PS_ABOVE, 0, ends[0]);
  for (double start = t0, end; start < t1 && !getSpanKnots().empty(); start = end) {
    end = std::min(getNextKnot(start), t1);
    // Both ends are taken from inside the span, so that a jump at a knot puts both its places into
    // the box.
    evaluateSide(start, PS_ABOVE, 0, ends[0]);
    evaluateSide(end, PS_BELOW, 0, ends[1]);
    for (auto const& pnt : ends) box.addPoint(pnt[0]);
    growSpanBox(start, end, &box);
  }
  box.addPoint(ends[0][0]);
  std::copy_n(box.m_min, 3, min);
  std::copy_n(box.m_max, 3, max);
  return ERR_SUCCESS;
}

// Balls around the spans show which of them can hold the nearest place: a few of a long spline.
void GSpline::searchNearestPlace(double t0, double t1, NearestPlace* nearest) const {
  std::span<double const> const knots = getSpanKnots();
  // The balls hold only between the knots, not on a continuation, and a single span leaves nothing
  // to rule out.
  if (knots.size() <= 2 || t0 < knots.front() || t1 > knots.back()) return GCurve::searchNearestPlace(t0, t1, nearest);
  int const first = findSpan(t0, PS_ABOVE).knotIdx;
  int const last = findSpan(t1, PS_BELOW).knotIdx;

  int closest = first;
  double reach = UNSET_DOUBLE;
  for (int i = first; i <= last; ++i) {
    if (knots[i] == knots[i + 1]) continue;
    double centre[3], radius;
    getSpanBall(i, centre, &radius);
    // The span has no point farther away than this, so the nearest place is within the least such
    // value. A ball of radius 2 at distance 10 gives 12; one of radius 3 at distance 20 starts at
    // 17 and is left out below.
    double const farthest = nearest->getDistance(centre) + radius;
    if (farthest >= reach) continue;
    reach = farthest;
    closest = i;
  }
  // A place of that span is nearer than its ball tells.
  for (double const end : {std::max(t0, knots[closest]), std::min(t1, knots[closest + 1])}) {
    double pnt[3];
    evaluate(false, end, pnt);
    reach = std::min(reach, nearest->getDistance(pnt));
  }

  for (int i = first; i <= last; ++i) {
    if (knots[i] == knots[i + 1]) continue;
    double centre[3], radius;
    getSpanBall(i, centre, &radius);
    // Grows with the coordinates, as the error of a distance does, so that a span that ties is
    // still searched.
    double const rounding = std::max(DOUBLE_EPS, 1e-14 * vecLength(centre));
    if (nearest->getDistance(centre) - radius > std::min(reach, nearest->dist) + rounding) {
      // What is left out is farther than the best place, so the stretch can't be equally far
      // throughout.
      nearest->equallyFar = false;
    } else {
      nearest->searchAllWithin(std::max(t0, knots[i]), std::min(t1, knots[i + 1]));
    }
  }
}

void GSpline::reverseBounds(double shift, TrfParam* oldToNew) {
  // The old end becomes the new start: with the shift 7, bounds 3 to 5 become 2 to 4.
  if (m_bound) boundCurve(shift - m_params[1], shift - m_params[0]);
  if (oldToNew) *oldToNew = TrfParam(-1, shift);
}
