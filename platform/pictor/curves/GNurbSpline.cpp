/*
 * Evaluates, bounds, moves, reverses and cuts a spline with weighted control points. The
 * constructor passes its data through isSound() and leaves an empty spline when they fail, so the
 * other code can build on knots that don't descend and weights above 0. To evaluate, findSpan()
 * turns a parameter into a knot index, getActivePoints() loads the degree + 1 control points of
 * that span as weighted rows around a local origin, and blend() reduces them. Boxes and derivative
 * bounds take the same path to a Bezier form. flip() and split() rework control points and knots
 * together.
 */
#include "pictor/curves/GNurbSpline.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/BezierSpan.h"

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
                   // Without knots there may be no control points either; with knots the data must
                   // pass the constructor's test.
                   return spline.m_knots.empty() ? spline.m_ctrlPnts.empty() : spline.isSound();
                 }})

namespace {
constexpr int MAX_DEGREE = BezierSpan::MAX_DEGREE;

// Evaluates the polynomial of a span by de Boor's steps. The span runs from knots[0] to knots[1]. Each step has a parameter
// of its own: with all of them equal the result is a point of the curve, with mixed ones a control point of a part of it.
void blend(double (*rows)[4], int degree, double const* knots, double const* params) {
  // The result ends up in rows[degree]. The inner loop runs downwards because row i needs row i -
  // 1 as the previous step left it. Every divisor spans at least knots[0] to knots[1], so it is
  // above 0 as long as the span isn't empty.
  for (int step = 1; step <= degree; ++step) {
    for (int i = degree; i >= step; --i) {
      double const start = knots[i - degree];
      double const share = (params[step - 1] - start) / (knots[i - step + 1] - start);
      for (int k = 0; k < 4; ++k) rows[i][k] = (1 - share) * rows[i - 1][k] + share * rows[i][k];
    }
  }
}

// Turns the control points of a span into those of its derivative.
void differentiate(double (*rows)[4], int degree, double const* knots) {
  // One row fewer is left, for a degree lower by one. The same knots pointer fits the next
  // blend(), since knots[0] is still the start of the span.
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
  if (isSound()) return;
  m_degree = 0;
  m_rational = m_periodic = false;
  m_ctrlPnts.clear();
  m_knots.clear();
}

bool GNurbSpline::isSound() const {
  // The sizes come first because the last line indexes the knots by them.
  if (m_degree < 1 || m_degree > MAX_DEGREE || m_ctrlPnts.size() <= m_degree ||
      m_knots.size() != m_ctrlPnts.size() + m_degree + 1)
    return false;
  // One infinite or NaN member makes the whole sum not finite, so a single test covers all four.
  for (WPoint const& pnt : m_ctrlPnts)
    if (!std::isfinite(pnt.x + pnt.y + pnt.z + pnt.w) || !(pnt.w > 0)) return false;
  for (int i = 0; i < m_knots.size(); ++i)
    if (!std::isfinite(m_knots[i]) || (i > 0 && m_knots[i] < m_knots[i - 1])) return false;
  // The definition range must have a length, or there would be no span to evaluate.
  return m_knots[m_degree] < m_knots[m_ctrlPnts.size()];
}

bool GNurbSpline::isConstructed() const { return !m_knots.empty(); }
int GNurbSpline::getDegree() const { return m_degree; }
bool GNurbSpline::isRational() const { return m_rational; }
bool GNurbSpline::isPeriodic() const { return m_periodic; }
Arr<WPoint> const& GNurbSpline::getCtrlPnts() const { return m_ctrlPnts; }
Arr<double> const& GNurbSpline::getKnots() const { return m_knots; }

int GNurbSpline::curveType() const { return 5; }
GNurbSpline* GNurbSpline::copyVirtual() const { return new GNurbSpline(*this); }
Owner<GNurbSpline> GNurbSpline::copy() const { return Owner<GNurbSpline>(copyVirtual()); }

std::span<double const> GNurbSpline::getSpanKnots() const {
  if (m_knots.empty()) return {};
  // Both ends of the definition range are included. Degree 3 with 7 control points has 11 knots,
  // of which those at 3 to 7 remain: four spans.
  return {m_knots.begin() + m_degree, m_knots.end() - m_degree};
}

Err GNurbSpline::getDefinitionBounds(double r[2]) const {
  if (!r) return ERR_BAD_ARGUMENTS;
  if (m_knots.empty()) return ERR_FAILURE;
  getNaturalRange(r);
  return ERR_SUCCESS;
}

// knotIdx counts from the first knot of the definition range, so it is also the index of the first
// control point that acts on the span. Coordinates relative to that point stay small and lose
// fewer digits far from zero. The stored weights of a spline that isn't rational are ignored.
void GNurbSpline::getActivePoints(int knotIdx, double* origin, double (*rows)[4]) const {
  WPoint const* pnts = m_ctrlPnts.data() + knotIdx;
  vecScale(&pnts->x, 1, origin);
  for (int i = 0; i <= m_degree; ++i) {
    double const weight = m_rational ? pnts[i].w : 1;
    rows[i][0] = weight * (pnts[i].x - origin[0]);
    rows[i][1] = weight * (pnts[i].y - origin[1]);
    rows[i][2] = weight * (pnts[i].z - origin[2]);
    rows[i][3] = weight;
  }
}

void GNurbSpline::evaluateSide(double t, ParamSide side, int order, double (*derivs)[3]) const {
  // These zeros are the result when no span is found.
  for (int k = 0; k <= order; ++k) vecZero(derivs[k]);
  SpanPlace const place = findSpan(t, side);
  if (place.knotIdx < 0) return;
  double const* knots = m_knots.data() + m_degree + place.knotIdx;
  double origin[3], rows[MAX_DEGREE + 1][4], blended[MAX_DEGREE + 1][4], params[MAX_DEGREE];
  getActivePoints(place.knotIdx, origin, rows);
  std::fill_n(params, m_degree, place.t);

  // Derivatives of the numerator and of the weight.
  double products[4][4] = {};
  // An order above the degree leaves its products at zero, as the loop ends once the degree is
  // used up. blend() works on a copy because differentiate() still needs the rows as they were.
  for (int k = 0, degree = m_degree; k <= order && degree >= 0; ++k, --degree) {
    std::copy_n(rows[0], 4 * (degree + 1), blended[0]);
    blend(blended, degree, knots, params);
    std::copy_n(blended[degree], 4, products[k]);
    if (k < order) differentiate(rows, degree, knots);
  }

  // The numerator is the product of curve and weight: its derivatives, solved for those of the curve.
  static constexpr int binomials[4][4] = {{1}, {1, 1}, {1, 2, 1}, {1, 3, 3, 1}};
  // For order 2 this is C2 = (A2 - 2 w1 C1 - w2 C0) / w0, with A as the numerator. The lower
  // derivatives must be finished first, and C0 must still be relative to the origin here, as A is;
  // hence the origin is added after the loop.
  for (int k = 0; k <= order; ++k) {
    vecScale(products[k], 1, derivs[k]);
    for (int j = 1; j <= k && m_rational; ++j)
      vecLinCom(1, derivs[k], -binomials[k][j] * products[j][3], derivs[k - j], derivs[k]);
    vecScale(derivs[k], 1 / products[0][3], derivs[k]);
  }
  vecAdd(derivs[0], origin, derivs[0]);
}

// Both parameters must belong to one knot span, because a single set of control points serves the
// whole part.
BezierSpan GNurbSpline::getBezierSpan(double t0, double t1) const {
  BezierSpan bezier;
  bezier.degree = m_degree;
  bezier.length = t1 - t0;
  SpanPlace const place = findSpan(t0, PS_ABOVE);
  double const* knots = m_knots.data() + m_degree + place.knotIdx;
  double rows[MAX_DEGREE + 1][4], blended[MAX_DEGREE + 1][4], params[MAX_DEGREE];
  getActivePoints(place.knotIdx, bezier.origin, rows);
  std::fill_n(params, m_degree, place.t);
  // Control point i takes the end parameter i times and the start for the rest. Degree 2 gives
  // (t0, t0), (t1, t0) and (t1, t1): the first and last are points of the curve. The end is
  // measured from place.t, so both ends stay in the span that was found.
  for (int i = 0; i <= m_degree; ++i) {
    if (i > 0) params[i - 1] = place.t + bezier.length;
    std::copy_n(rows[0], 4 * (m_degree + 1), blended[0]);
    blend(blended, m_degree, knots, params);
    std::copy_n(blended[m_degree], 4, bezier.pnts[i]);
  }
  return bezier;
}

double GNurbSpline::getSpanDerivBound(int order, double t0, double t1) const {
  // The weights of a part vary less, so that its bound is closer.
  int const parts = m_rational ? 4 : 1;
  double bound = 0;
  // The greatest bound of the parts holds for the whole. With four parts from 0 to 1 the first
  // covers 0 to 0.25.
  for (int i = 0; i < parts; ++i) {
    BezierSpan const part =
        getBezierSpan(std::lerp(t0, t1, double(i) / parts), std::lerp(t0, t1, double(i + 1) / parts));
    bound = std::max(bound, part.getDerivBound(order));
  }
  return bound;
}

void GNurbSpline::growSpanBox(double t0, double t1, Outline* box) const { getBezierSpan(t0, t1).growBox(box); }

void GNurbSpline::getSpanBall(int knotIdx, double* centre, double* radius) const {
  // With weights above 0 the span lies in the convex hull of its control points, so a ball around
  // these holds it too. For (0, 0), (1, 3) and (4, 0) the centre is (2, 0) and the radius
  // sqrt(10), set by the middle point.
  WPoint const* pnts = m_ctrlPnts.data() + knotIdx;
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
  // Works on a copy, so that a result that isn't finite leaves the spline unchanged. Weights and
  // knots stay, and with them the parameters.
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
  double range[2];
  getNaturalRange(range);
  // Old parameter t becomes shift - t, which maps the definition range onto itself. Knots 2 2 3 5
  // 5 with range 2 to 5 have shift 7 and become 2 2 4 5 5; reversing them keeps them ascending
  // after the change of sign.
  double const shift = range[0] + range[1];
  std::reverse(m_ctrlPnts.begin(), m_ctrlPnts.end());
  std::reverse(m_knots.begin(), m_knots.end());
  for (double& knot : m_knots) knot = shift - knot;
  reverseBounds(shift, oldToNew);
}

namespace {
// The curve keeps its shape. The knot must lie inside the definition range.
void insertKnot(double t, int degree, Arr<WPoint>* pnts, Arr<double>* knots) {
  // The last knot not above t, so that copies of t already there are counted in.
  int const span = int(std::upper_bound(knots->begin(), knots->end(), t) - knots->begin()) - 1;
  Arr<WPoint> const old = *pnts;
  // This only makes room: the points behind move up by one, and the loop overwrites the degree
  // points up to span, reading from old because their neighbours change too.
  pnts->insert(span, old[span]);
  for (int i = span - degree + 1; i <= span; ++i) {
    double const share = (t - (*knots)[i]) / ((*knots)[i + degree] - (*knots)[i]);
    WPoint const& a = old[i - 1];
    WPoint const& b = old[i];
    WPoint& mixed = (*pnts)[i];
    mixed.w = (1 - share) * a.w + share * b.w;
    // The points aren't multiplied by their weights, so the mix has to weigh them. Weights 1 and 3
    // with share 0.5 give weight 2 and the point 0.25 a + 0.75 b.
    vecLinCom((1 - share) * a.w / mixed.w, &a.x, share * b.w / mixed.w, &b.x, &mixed.x);
  }
  knots->insert(span + 1, t);
}

template <class T>
Arr<T> slice(Arr<T> const& items, int first, int end) {
  Arr<T> part;
  for (int i = first; i < end; ++i) part.append(items[i]);
  return part;
}
}  // namespace

Err GNurbSpline::split(double t, Owner<GCurve>* before, Owner<GCurve>* after) const {
  double range[2], natural[2];
  if ((!before && !after) || !isConstructed()) return ERR_BAD_ARGUMENTS;
  getGeomParamRange(range);
  getNaturalRange(natural);
  bool const isInner =
      t > std::max(range[0], natural[0]) + DOUBLE_EPS && t < std::min(range[1], natural[1]) - DOUBLE_EPS;
  if (!isInner) return ERR_BAD_ARGUMENTS;
  // A part that runs across the joint would need the control points of two turns.
  if (m_periodic && (range[0] < natural[0] - DOUBLE_EPS || range[1] > natural[1] + DOUBLE_EPS)) return ERR_FAILURE;

  Arr<WPoint> pnts = m_ctrlPnts;
  // insertKnot() uses the weights, which a spline that isn't rational must not let count.
  for (WPoint& pnt : pnts)
    if (!m_rational) pnt.w = 1;
  Arr<double> knots = m_knots;
  // A cut next to a knot goes exactly onto it, as otherwise a span of almost no length would
  // arise.
  for (double const knot : m_knots)
    if (std::fabs(knot - t) <= DOUBLE_EPS) t = knot;
  auto const [first, last] = std::equal_range(knots.begin(), knots.end(), t);
  int const firstIdx = int(first - knots.begin());
  int multiplicity = int(last - first);
  // With degree copies of t the curve passes through a control point there, at which it can be
  // cut. New copies go behind the present ones, so firstIdx stays valid.
  for (; multiplicity < m_degree; ++multiplicity) insertKnot(t, m_degree, &pnts, &knots);
  int const endIdx = firstIdx + multiplicity;  // behind the last copy

  auto const makePart = [&](Arr<WPoint> const& partPnts, Arr<double> const& partKnots, double t0, double t1) {
    Owner<GNurbSpline> part(new GNurbSpline(m_degree, m_rational, false, partPnts, partKnots));
    part->assignGInfo(*this);
    if (m_bound) part->boundCurve(t0, t1);
    return part;
  };
  // Each part gets degree + 1 copies of t at the cut. Cubic knots 0 0 0 0 1 1 1 1 cut at 0.5 have
  // firstIdx 4 and endIdx 7: the first part takes control points 0 to 3, the second 3 to 6,
  // sharing the point at the cut.
  Arr<double> cutEnd;
  for (int i = 0; i <= m_degree; ++i) cutEnd.append(t);
  if (before) {
    Arr<double> partKnots = slice(knots, 0, firstIdx);
    partKnots.appendAll(cutEnd);
    *before = makePart(slice(pnts, 0, firstIdx), partKnots, range[0], t);
  }
  if (after) {
    Arr<double> partKnots = cutEnd;
    partKnots.appendAll(slice(knots, endIdx, knots.size()));
    *after = makePart(slice(pnts, endIdx - m_degree - 1, pnts.size()), partKnots, t, range[1]);
  }
  return ERR_SUCCESS;
}
