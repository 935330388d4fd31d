/*
 * Stores a curve as weighted control points over a knot list, and evaluates, bounds, cuts and
 * reverses it. Data that fail the soundness check leave the spline empty, and the span code relies
 * on that when it divides by weights and knot differences. The span index from findSpan counts
 * from knots[degree] and is also the index of the first control point the span depends on. The
 * points of a span become rows of four weighted coordinates, from which de Boor's steps make
 * points, derivatives or Bezier control points. Cutting instead repeats knots until a piece can be
 * copied out.
 */
#include "pictor/curves/splines/GNurbSpline.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/splines/BezierSpan.h"

A_VALUE_CLASS(WPoint,
              ADDTable{
                  alignof(WPoint), 0, {A_FIELD(WPoint, x), A_FIELD(WPoint, y), A_FIELD(WPoint, z), A_FIELD(WPoint, w)}})
A_CLASS(GNurbSpline,
        ADDTable{alignof(GNurbSpline),
                 0,
                 {A_FIELD(GNurbSpline, m_degree), A_FIELD(GNurbSpline, m_rational), A_FIELD(GNurbSpline, m_periodic),
                  A_FIELD(GNurbSpline, m_ctrlPnts), A_FIELD(GNurbSpline, m_knots)},
                 {},
                 nullptr,
                 [](void const* object) {
                   auto const& spline = *static_cast<GNurbSpline const*>(object);
                   return spline.m_knots.empty() ? spline.m_ctrlPnts.empty() : spline.isSound();
                 }})

namespace {
constexpr int MAX_DEGREE = BezierSpan::MAX_DEGREE;

// Takes some of de Boor's steps, which evaluate the polynomial of a span. The span runs from knots[0] to knots[1]. With one
// parameter in all steps the last row becomes a point of the curve, with two a control point of the part between them.
void blend(double (*rows)[4], int degree, double const* knots, double t, int first, int last) {
  // i runs downwards because a row is mixed with the one before it, which must still hold its
  // value from the previous step. The two knots of a share are at knots[0] or before and at
  // knots[1] or after, so a span that has a length never gives a zero divisor. With degree 1, rows
  // 2 and 6 and a span from 0 to 4, t = 1 gives the share 0.25 and the value 3.
  for (int step = first; step <= last; ++step) {
    for (int i = degree; i >= step; --i) {
      double const start = knots[i - degree];
      double const share = (t - start) / (knots[i - step + 1] - start);
      for (int k = 0; k < 4; ++k) rows[i][k] = (1 - share) * rows[i - 1][k] + share * rows[i][k];
    }
  }
}

// Turns the control points of a span into those of its derivative.
void differentiate(double (*rows)[4], int degree, double const* knots) {
  // i runs upwards here, as row i needs the old row i + 1. The last row is left stale, so whoever
  // goes on must pass degree - 1. With degree 1, rows 2 and 6 and a span from 0 to 4 leave 0.25 *
  // 4 = 1.
  for (int i = 0; i < degree; ++i) {
    double const factor = degree / (knots[i + 1] - knots[i + 1 - degree]);
    for (int k = 0; k < 4; ++k) rows[i][k] = factor * (rows[i + 1][k] - rows[i][k]);
  }
}
}  // namespace

GNurbSpline::GNurbSpline(int tag) : GSpline(tag) {}

GNurbSpline::GNurbSpline(int degree, bool rational, bool periodic, Arr<WPoint> const& ctrlPnts,
                         Arr<double> const& knots, int tag)
    : GSpline(tag), m_degree(degree), m_rational(rational), m_periodic(periodic), m_ctrlPnts(ctrlPnts), m_knots(knots) {
  // Unusable data are dropped as a whole, so that empty knots alone mark a spline without a curve.
  if (isSound()) return;
  m_degree = 0;
  m_rational = m_periodic = false;
  m_ctrlPnts.clear();
  m_knots.clear();
}

bool GNurbSpline::isSound() const {
  if (m_degree < 1 || m_degree > MAX_DEGREE || m_ctrlPnts.size() <= m_degree ||
      m_knots.size() != m_ctrlPnts.size() + m_degree + 1)
    return false;
  for (WPoint const& pnt : m_ctrlPnts)
    if (!std::isfinite(pnt.x + pnt.y + pnt.z + pnt.w) || !(pnt.w > 0)) return false;
  for (int i = 0; i < m_knots.size(); ++i)
    if (!std::isfinite(m_knots[i]) || (i > 0 && m_knots[i] < m_knots[i - 1])) return false;
  return m_knots[m_degree] < m_knots[m_ctrlPnts.size()];
}

bool GNurbSpline::isConstructed() const { return !m_knots.empty(); }
int GNurbSpline::getDegree() const { return m_degree; }
bool GNurbSpline::isRational() const { return m_rational; }
bool GNurbSpline::isPeriodic() const { return m_periodic; }
Arr<WPoint> const& GNurbSpline::getCtrlPnts() const { return m_ctrlPnts; }
Arr<double> const& GNurbSpline::getKnots() const { return m_knots; }

int GNurbSpline::curveType() const { return GCT_NURBS; }
GNurbSpline* GNurbSpline::copyVirtual() const { return new GNurbSpline(*this); }
Owner<GNurbSpline> GNurbSpline::copy() const { return Owner<GNurbSpline>(copyVirtual()); }

std::span<double const> GNurbSpline::getSpanKnots() const {
  if (m_knots.empty()) return {};
  // Degree 3 with 9 knots leaves knots[3] to knots[5], the range that has enough control points.
  return {m_knots.begin() + m_degree, m_knots.end() - m_degree};
}

Err GNurbSpline::getDefinitionBounds(double r[2]) const {
  if (!r) return ERR_BAD_ARGUMENTS;
  if (m_knots.empty()) return ERR_FAILURE;
  getNaturalRange(r);
  return ERR_SUCCESS;
}

void GNurbSpline::getActivePoints(int knotIdx, double* origin, double (*rows)[4]) const {
  WPoint const* pnts = m_ctrlPnts.data() + knotIdx;
  // Far from zero, coordinates relative to a nearby point keep digits that the steps would
  // otherwise lose.
  vecScale(&pnts->x, 1, origin);
  for (int i = 0; i <= m_degree; ++i) {
    // Weights stored in a spline that isn't rational are ignored; appendStretch has to do the
    // same.
    double const weight = m_rational ? pnts[i].w : 1;
    rows[i][0] = weight * (pnts[i].x - origin[0]);
    rows[i][1] = weight * (pnts[i].y - origin[1]);
    rows[i][2] = weight * (pnts[i].z - origin[2]);
    rows[i][3] = weight;
  }
}

void GNurbSpline::evaluateSide(double t, ParamSide side, int order, double (*derivs)[3]) const {
  for (int k = 0; k <= order; ++k) vecZero(derivs[k]);
  SpanPlace const place = findSpan(t, side);
  if (place.knotIdx < 0) return;
  // Shares its arithmetic with evaluatePoints, whose results must have the very same bits.
  if (order == 0) return evaluateWithinSpan(place.knotIdx, &place.t, 1, derivs);
  double const* knots = m_knots.data() + m_degree + place.knotIdx;
  double origin[3], rows[MAX_DEGREE + 1][4], blended[MAX_DEGREE + 1][4];
  getActivePoints(place.knotIdx, origin, rows);

  // Derivatives of the numerator and of the weight.
  double products[4][4] = {};
  // Each pass lowers the degree by one. Derivatives above the curve's degree are not reached and
  // stay 0.
  for (int k = 0, degree = m_degree; k <= order && degree >= 0; ++k, --degree) {
    std::copy_n(rows[0], 4 * (degree + 1), blended[0]);
    blend(blended, degree, knots, place.t, 1, degree);
    std::copy_n(blended[degree], 4, products[k]);
    if (k < order) differentiate(rows, degree, knots);
  }

  // The numerator is the product of curve and weight: its derivatives, solved for those of the curve.
  static constexpr int binomials[4][4] = {{1}, {1, 1}, {1, 2, 1}, {1, 3, 3, 1}};
  // With numerator A, weight w and curve C, k = 2 gives C'' = (A'' - 2 w' C' - w'' C) / w, so the
  // lower derivatives must be finished first.
  for (int k = 0; k <= order; ++k) {
    vecScale(products[k], 1, derivs[k]);
    for (int j = 1; j <= k && m_rational; ++j)
      vecLinCom(1, derivs[k], -binomials[k][j] * products[j][3], derivs[k - j], derivs[k]);
    vecScale(derivs[k], 1 / products[0][3], derivs[k]);
  }
  // Not earlier: the loop needs the point relative to the origin, as the products are.
  vecAdd(derivs[0], origin, derivs[0]);
}

void GNurbSpline::evaluatePoints(double const* params, int count, double (*pnts)[3]) const {
  std::span<double const> const knots = getSpanKnots();
  for (int first = 0, end; first < count; first = end) {
    auto const next = std::upper_bound(knots.begin(), knots.end(), params[first]);
    auto const isInSpan = [&](double t) { return t > next[-1] && t < *next; };
    end = first + 1;
    // The two end tests come first because isInSpan reads the knots on both sides of next.
    // Parameters outside the natural range are handled here too, wrapped or continued by evaluate.
    if (next == knots.begin() || next == knots.end() || !isInSpan(params[first])) {
      evaluate(false, params[first], pnts[first]);  // two spans may answer there
      continue;
    }
    while (end < count && isInSpan(params[end])) ++end;
    evaluateWithinSpan(int(next - knots.begin()) - 1, params + first, end - first, pnts + first);
  }
}

void GNurbSpline::evaluateWithinSpan(int knotIdx, double const* params, int count, double (*pnts)[3]) const {
  double const* knots = m_knots.data() + m_degree + knotIdx;
  double origin[3], rows[MAX_DEGREE + 1][4], blended[MAX_DEGREE + 1][4];
  getActivePoints(knotIdx, origin, rows);
  for (int i = 0; i < count; ++i) {
    std::copy_n(rows[0], 4 * (m_degree + 1), blended[0]);
    blend(blended, m_degree, knots, params[i], 1, m_degree);
    vecLinCom(1 / blended[m_degree][3], blended[m_degree], 1, origin, pnts[i]);
  }
}

// The steps may take their parameters in any order, so those with the end come first and stay in
// rows for the next control point. For degree 2 the three points take (start, start), (end, start)
// and (end, end).
BezierSpan GNurbSpline::getBezierSpan(double t0, double t1) const {
  BezierSpan bezier;
  bezier.degree = m_degree;
  bezier.length = t1 - t0;
  SpanPlace const place = findSpan(t0, PS_ABOVE);
  double const* knots = m_knots.data() + m_degree + place.knotIdx;
  double rows[MAX_DEGREE + 1][4], blended[MAX_DEGREE + 1][4];
  getActivePoints(place.knotIdx, bezier.origin, rows);
  // Control point i takes i steps with the end of the part, and the others with its start.
  for (int i = 0; i <= m_degree; ++i) {
    // The end is place.t plus the length, not t1, because findSpan may have taken periods off the
    // start.
    if (i > 0) blend(rows, m_degree, knots, place.t + bezier.length, i, i);
    std::copy_n(rows[0], 4 * (m_degree + 1), blended[0]);
    blend(blended, m_degree, knots, place.t, i + 1, m_degree);
    std::copy_n(blended[m_degree], 4, bezier.pnts[i]);
  }
  return bezier;
}

double GNurbSpline::getSpanDerivBound(int order, double t0, double t1) const {
  // The bound contains rounding, divided by powers of the length. Over a trace of a span, as a cut at a knot leaves it, that
  // would be all there is: so the bound holds for a small share of the span at least.
  constexpr double leastShare = 1e-4;
  SpanPlace const place = findSpan(t0, PS_ABOVE);
  double const* knots = m_knots.data() + m_degree + place.knotIdx;
  double const least = leastShare * (knots[1] - knots[0]);
  // In a span from 0 to 1, the stretch 0.99999 to 1 has no room ahead and becomes 0.9999 to 1.
  if (t1 - t0 < least) {
    if (place.t + least <= knots[1])
      t1 = t0 + least;
    else
      t0 = t1 - least;
  }

  // The weights of a part vary less, so that its bound is closer.
  int const parts = m_rational ? 4 : 1;
  double bound = 0;
  for (int i = 0; i < parts; ++i) {
    BezierSpan const part =
        getBezierSpan(std::lerp(t0, t1, double(i) / parts), std::lerp(t0, t1, double(i + 1) / parts));
    bound = std::max(bound, part.getDerivBound(order));
  }
  return bound;
}

void GNurbSpline::growSpanBox(double t0, double t1, Outline* box) const { getBezierSpan(t0, t1).growBox(box); }

void GNurbSpline::getSpanBall(int knotIdx, double* centre, double* radius) const {
  WPoint const* pnts = m_ctrlPnts.data() + knotIdx;
  // Positive weights keep the span in the convex hull of its control points, so a ball that holds
  // these holds the span. This is not true of its continuation.
  vecLinCom(0.5, &pnts[0].x, 0.5, &pnts[m_degree].x, centre);
  double radiusSqr = 0;
  for (int i = 0; i <= m_degree; ++i) radiusSqr = std::max(radiusSqr, vecDistSqr(&pnts[i].x, centre));
  *radius = std::sqrt(radiusSqr);
}

Err GNurbSpline::move(double const* vec) {
  if (!vec || !XYZ(vec).isFinite()) return ERR_BAD_ARGUMENTS;
  for (WPoint& pnt : m_ctrlPnts) vecAdd(&pnt.x, vec, &pnt.x);
  return ERR_SUCCESS;
}

Err GNurbSpline::transform(Trf const& trf, TrfParam* oldToNew) {
  // Works on a copy, so that a failure halfway leaves the curve as it was.
  Arr<WPoint> pnts = m_ctrlPnts;
  for (WPoint& pnt : pnts) {
    trf.transformPoint(&pnt.x);
    if (!XYZ(&pnt.x).isFinite()) return ERR_BAD_ARGUMENTS;
  }
  m_ctrlPnts.swap(pnts);
  if (oldToNew) *oldToNew = TrfParam();
  return ERR_SUCCESS;
}

void GNurbSpline::flip(TrfParam* oldToNew) {
  // The shift maps the range onto itself: for 2 to 5 it is 7, and an inner knot 3 becomes 4.
  // Subtracting turns the order round, so the knots are reversed as well to stay ascending.
  double range[2];
  getNaturalRange(range);
  double const shift = range[0] + range[1];
  std::reverse(m_ctrlPnts.begin(), m_ctrlPnts.end());
  std::reverse(m_knots.begin(), m_knots.end());
  for (double& knot : m_knots) knot = shift - knot;
  reverseBounds(shift, oldToNew);
}

namespace {
// The curve keeps its shape. The knot must lie in the definition range.
void insertKnot(double t, int degree, Arr<WPoint>* pnts, Arr<double>* knots) {
  int span = int(std::upper_bound(knots->begin(), knots->end(), t) - knots->begin()) - 1;
  // At the end of the range only the span before the knot is there.
  if (span >= pnts->size()) span = int(std::lower_bound(knots->begin(), knots->end(), t) - knots->begin()) - 1;
  Arr<WPoint> const old = *pnts;
  // Moves the points from span on up by one; the loop then rewrites the places up to span. With
  // degree 1, points 0 and 10 and knots 0 0 1 1, inserting 0.25 gives the points 0, 2.5 and 10.
  pnts->insert(span, old[span]);
  for (int i = span - degree + 1; i <= span; ++i) {
    double const share = (t - (*knots)[i]) / ((*knots)[i + degree] - (*knots)[i]);
    WPoint const& a = old[i - 1];
    WPoint const& b = old[i];
    WPoint& mixed = (*pnts)[i];
    // Points are stored without their weights, so each share is multiplied by its weight and
    // divided by the new one.
    mixed.w = (1 - share) * a.w + share * b.w;
    vecLinCom((1 - share) * a.w / mixed.w, &a.x, share * b.w / mixed.w, &b.x, &mixed.x);
  }
  // Last, since the shares above need the old knots.
  knots->insert(span + 1, t);
}

// Repeats a knot until nothing but a point joins the curve's parts on both sides. Finds the first copy and the end of them.
void separateAt(double t, int degree, Arr<WPoint>* pnts, Arr<double>* knots, int* first, int* end) {
  // Compares exactly, so a parameter that nearly equals a knot must be snapped to it first.
  auto const copies = std::equal_range(knots->begin(), knots->end(), t);
  int multiplicity = int(copies.second - copies.first);
  *first = int(copies.first - knots->begin());
  for (; multiplicity < degree; ++multiplicity) insertKnot(t, degree, pnts, knots);
  *end = *first + multiplicity;
}

// Without this, a cut within rounding of a knot would leave a sliver of a span.
double snapToKnot(double t, std::span<double const> knots) {
  for (double const knot : knots)
    if (std::fabs(knot - t) <= DOUBLE_EPS) return knot;
  return t;
}
}  // namespace

// The last knot is left to the caller: the next stretch may start there.
void GNurbSpline::appendStretch(double t0, double t1, double shift, Arr<WPoint>* partPnts,
                                Arr<double>* partKnots) const {
  Arr<WPoint> pnts = m_ctrlPnts;
  // Knot insertion mixes by weight, so weights that evaluation ignores must become 1 first.
  for (WPoint& pnt : pnts)
    if (!m_rational) pnt.w = 1;
  Arr<double> knots = m_knots;
  int first, end, last, unused;
  // In this order: repeating t1 leaves the indices at t0 as they are, while repeating t0
  // afterwards would move those at t1.
  separateAt(t0, m_degree, &pnts, &knots, &first, &end);
  separateAt(t1, m_degree, &pnts, &knots, &last, &unused);
  // Takes the points from the one at t0 to the one at t1. With degree 2 and knots 0 0 0 1 1 1, a
  // stretch from 0 to 0.5 gives end = 3 and last = 3, hence the points 0 to 2.
  for (int i = end - m_degree - 1; i < last; ++i) partPnts->append(pnts[i]);
  for (int i = 0; i <= m_degree; ++i) partKnots->append(t0 + shift);
  for (int i = end; i < last; ++i) partKnots->append(knots[i] + shift);
}

Owner<GNurbSpline> GNurbSpline::copyBetween(double t0, double t1) const {
  Arr<WPoint> pnts;
  Arr<double> knots;
  double natural[2];
  getNaturalRange(natural);
  double const period = natural[1] - natural[0];
  // Turn by turn: a periodic curve need not be smooth at its joint.
  for (double turn = std::floor((t0 - natural[0]) / period); natural[0] + turn * period < t1 - DOUBLE_EPS; ++turn) {
    // With a natural range of 0 to 10, the stretch 8 to 12 becomes 8 to 10 and then, with the
    // shift 10, 0 to 2.
    double const shift = turn * period;
    double const start = snapToKnot(std::max(t0 - shift, natural[0]), getSpanKnots());
    double const end = snapToKnot(std::min(t1 - shift, natural[1]), getSpanKnots());
    if (start < end) appendStretch(start, end, shift, &pnts, &knots);
  }
  // Only now are there as many knots as points + degree + 1.
  for (int i = 0; i <= m_degree; ++i) knots.append(t1);
  Owner<GNurbSpline> part(new GNurbSpline(m_degree, m_rational, false, pnts, knots));
  part->assignGInfo(*this);
  return part;
}

Err GNurbSpline::split(double t, Owner<GCurve>* before, Owner<GCurve>* after) const {
  double range[2], whole[2];
  if ((!before && !after) || !isConstructed()) return ERR_BAD_ARGUMENTS;
  (void)getGeomParamRange(range);
  getNaturalRange(whole);
  // Bounds of a periodic curve may leave its first turn, and the pieces must cover them. Another
  // curve goes on by its end polynomials, which the pieces keep.
  if (m_periodic) {
    whole[0] = std::min(whole[0], range[0]);
    whole[1] = std::max(whole[1], range[1]);
  }
  // The margin is wider than the snap below, so that neither piece becomes empty. A NaN is refused
  // here too.
  bool const isInner = t > std::max(range[0], whole[0]) + DOUBLE_EPS && t < std::min(range[1], whole[1]) - DOUBLE_EPS;
  if (!isInner) return ERR_BAD_ARGUMENTS;

  SpanPlace const place = findSpan(t, PS_ABOVE);
  // The snap is found in the natural range, but only its difference is added, so that t stays in
  // its own turn.
  t += snapToKnot(place.t, getSpanKnots()) - place.t;
  double const ends[] = {whole[0], t, whole[1]}, bounds[] = {range[0], t, range[1]};
  Owner<GCurve>* const parts[] = {before, after};
  Owner<GNurbSpline> pieces[2];
  for (int i = 0; i < 2; ++i) {
    if (!parts[i]) continue;
    pieces[i] = copyBetween(ends[i], ends[i + 1]);
    if (m_bound) pieces[i]->boundCurve(bounds[i], bounds[i + 1]);
  }
  // Not before both are there: either may replace this very curve.
  for (int i = 0; i < 2; ++i)
    if (parts[i]) *parts[i] = std::move(pieces[i]);
  return ERR_SUCCESS;
}
