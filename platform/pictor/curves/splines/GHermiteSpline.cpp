/*
 * Holds a cubic spline as nodes with a point and a derivative each, and builds, evaluates, bounds
 * and changes it. interpolate works out the tangents for given points and serves the constructors
 * from points alone, assign and compute; the two approximations take over arrays from a fit or
 * from a finished helper spline. Evaluation finds the span of a parameter and hands its two nodes
 * to a HermiteSpan. The three arrays must have equal length and the nodes must ascend, so
 * interpolate and transform finish their checks before they touch a member.
 */
#include "pictor/curves/splines/GHermiteSpline.h"

#include <algorithm>
#include <cmath>

#include "basalt/Utilities.h"
#include "basalt/Vectors.h"
#include "basalt/solvers/Roots.h"
#include "pictor/curves/CurveParams.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/HermiteSpan.h"
#include "pictor/curves/splines/SplineFit.h"
#include "pictor/curves/splines/SplineFunctions.h"
#include "pictor/curves/splines/SplineInterpolation.h"

A_CLASS(GHermiteSpline,
        ADDTable{alignof(GHermiteSpline),
                 0,
                 {A_FIELD(GHermiteSpline, m_nodes), A_FIELD(GHermiteSpline, m_pnts),
                  A_FIELD(GHermiteSpline, m_tangents), A_FIELD(GHermiteSpline, m_periodic)},
                 {},
                 nullptr,
                 [](void const* spline) { return static_cast<GHermiteSpline const*>(spline)->isSound(); }})

namespace {
bool areFinite(Arr<double[3]> const& rows) {
  return std::all_of(rows.begin(), rows.end(), [](auto const& row) { return XYZ(row).isFinite(); });
}

bool isMissingOrFinite(double const* vec) { return !vec || XYZ(vec).isFinite(); }

// Points without a parameter get the running chord length; one that repeats the point before it is left out.
void takeChordLengths(Arr<double[3]>* pnts, Arr<double>* params) {
  int count = 0;
  for (int i = 0; i < pnts->size(); ++i) {
    // Measured from the last point kept, not the last one read, so many tiny steps still add up to
    // a new node. Points at 0, 3, 3 and 7 along x give the parameters 0, 3, 7.
    double const step = count > 0 ? vecDist((*pnts)[count - 1], (*pnts)[i]) : 0;
    if (count > 0 && step <= DOUBLE_EPS) continue;
    params->append(count > 0 ? params->back() + step : 0);
    // Compacts in place: count never runs ahead of i, so no unread point is overwritten.
    vecScale((*pnts)[i], 1, (*pnts)[count++]);
  }
  pnts->resize(count);
}

// The last point of a periodic spline becomes its first one exactly, so that it wraps without a gap.
bool closePoints(Arr<double[3]>* pnts) {
  if (vecDist(pnts->front(), pnts->back()) > TessDefaults::VertexEps) return false;
  vecScale(pnts->front(), 1, pnts->back());
  return true;
}
}  // namespace

GHermiteSpline::GHermiteSpline(int tag) : GSpline(tag) {}

GHermiteSpline::GHermiteSpline(Arr<double[3]> const& pnts, double const* startTangent, double const* endTangent,
                               bool periodic, Arr<double> const* params, int tag)
    : GSpline(tag) {
  // The error is dropped here; on failure the flag stays false, and isConstructed is how a caller
  // learns of it.
  m_constructed = false;
  (void)interpolate(pnts, startTangent, endTangent, periodic, params);
}

GHermiteSpline::GHermiteSpline(Arr<XYZ> const& pnts, double const* startTangent, double const* endTangent,
                               bool periodic, Arr<double> const* params, int tag)
    : GHermiteSpline(XYZConversion::convertXYZArrToVec3ds_(pnts), startTangent, endTangent, periodic, params, tag) {}

GHermiteSpline::GHermiteSpline(Arr<double[3]> const& pnts, Arr<double[3]> const& tangents, Arr<double> const& params,
                               bool periodic, int tag)
    : GSpline(tag) {
  m_nodes = params;
  m_pnts = pnts;
  m_tangents = tangents;
  m_periodic = periodic;
  // Empty arrays pass isSound but make no curve, hence the extra test.
  m_constructed = !params.empty() && isSound();
  if (!m_constructed) clear();
}

GHermiteSpline::GHermiteSpline(Arr<XYZ> const& pnts, Arr<XYZ> const& tangents, Arr<double> const& params, bool periodic,
                               int tag)
    : GHermiteSpline(XYZConversion::convertXYZArrToVec3ds_(pnts), XYZConversion::convertXYZArrToVec3ds_(tangents),
                     params, periodic, tag) {}

// Holds for an empty spline too.
bool GHermiteSpline::isSound() const {
  return m_nodes.size() != 1 && m_pnts.size() == m_nodes.size() && m_tangents.size() == m_nodes.size() &&
         areAscending(m_nodes) && areFinite(m_pnts) && areFinite(m_tangents);
}

// Leaves m_constructed alone, so whoever calls this has to set the flag to match.
void GHermiteSpline::clear() {
  m_nodes.clear();
  m_pnts.clear();
  m_tangents.clear();
  m_periodic = false;
  unBoundCurve();
}

Err GHermiteSpline::interpolate(Arr<double[3]> const& givenPnts, double const* startTangent, double const* endTangent,
                                bool periodic, Arr<double> const* givenParams) {
  if (!areFinite(givenPnts) || !isMissingOrFinite(startTangent) || !isMissingOrFinite(endTangent))
    return ERR_BAD_ARGUMENTS;

  // Copies, because compute passes the members themselves as arguments and because a refused call
  // must leave the spline as it was.
  Arr<double[3]> pnts = givenPnts;
  Arr<double> params;
  XYZ directions[2];
  if (givenParams) {
    // With given parameters the end vectors count as derivatives, length included; they aren't
    // made unit as they are for chord lengths.
    params = *givenParams;
  } else {
    takeChordLengths(&pnts, &params);
    // Chord lengths make the spline run at unit speed. A null vector is no direction: that end stays free.
    if (startTangent) startTangent = vecUnit(startTangent, directions[0]) ? nullptr : &directions[0].x;
    if (endTangent) endTangent = vecUnit(endTangent, directions[1]) ? nullptr : &directions[1].x;
  }
  // Has to come before closePoints, which reads the first and last point. Dropping repeated points
  // may have left fewer than two.
  if (params.size() < 2 || params.size() != pnts.size() || !areAscending(params)) return ERR_BAD_ARGUMENTS;
  if (periodic && !closePoints(&pnts)) return ERR_BAD_ARGUMENTS;

  interpolateSplineDerivatives(params, pnts, startTangent, endTangent, periodic, &m_tangents);
  m_nodes.swap(params);
  m_pnts.swap(pnts);
  m_periodic = periodic;
  m_constructed = true;
  return ERR_SUCCESS;
}

Err GHermiteSpline::assign(Arr<double[3]> const& pnts) {
  Err const err = interpolate(pnts, nullptr, nullptr, m_periodic, nullptr);
  // The new parameters start at 0 and run by chord length, so bounds from the old ones have lost
  // their meaning. After an error the old curve and its bounds stay.
  if (!err) unBoundCurve();
  return err;
}

Err GHermiteSpline::assign(Arr<XYZ> const& pnts) { return assign(XYZConversion::convertXYZArrToVec3ds_(pnts)); }

// Works the tangents out anew for the present nodes and points. The parameters don't change, so
// the bounds are left alone; a null derivative leaves its end free.
Err GHermiteSpline::compute(double const* startDeriv, double const* endDeriv) {
  return interpolate(m_pnts, startDeriv, endDeriv, m_periodic, &m_nodes);
}

bool GHermiteSpline::isConstructed() const { return m_constructed; }
bool GHermiteSpline::isPeriodic() const { return m_periodic; }
int GHermiteSpline::getNumParams() const { return m_nodes.size(); }
Arr<double> const& GHermiteSpline::getParams() const { return m_nodes; }
Arr<double[3]> const& GHermiteSpline::getPnts() const { return m_pnts; }
Arr<double[3]> const& GHermiteSpline::getTangents() const { return m_tangents; }
// These hand out the arrays for direct writing, with no check and no update of m_constructed.
// getSpanKnots decides afterwards whether they form a curve.
Arr<double>& GHermiteSpline::getParamsFW() { return m_nodes; }
Arr<double[3]>& GHermiteSpline::getPntsFW() { return m_pnts; }
Arr<double[3]>& GHermiteSpline::getTangentsFW() { return m_tangents; }

int GHermiteSpline::curveType() const { return GCT_HERMITE; }
GHermiteSpline* GHermiteSpline::copyVirtual() const { return new GHermiteSpline(*this); }
Owner<GHermiteSpline> GHermiteSpline::copy() const { return Owner<GHermiteSpline>(copyVirtual()); }

// While a caller fills the arrays one by one they may not fit together: until then the spline counts as empty.
std::span<double const> GHermiteSpline::getSpanKnots() const {
  bool const fits = m_nodes.size() >= 2 && m_pnts.size() == m_nodes.size() && m_tangents.size() == m_nodes.size();
  // Only the ends are compared here; the order of the nodes between them is left to isSound. The
  // result is a view into m_nodes and lasts no longer than that array's storage.
  if (!fits || !(m_nodes.front() < m_nodes.back())) return {};
  return {m_nodes.begin(), m_nodes.end()};
}

// Writes order + 1 rows, the point first. At a node the side chooses which of the two neighbouring
// spans answers; an empty spline gives zeros.
void GHermiteSpline::evaluateSide(double t, ParamSide side, int order, double (*derivs)[3]) const {
  SpanPlace const place = findSpan(t, side);
  if (place.knotIdx < 0) {
    for (int k = 0; k <= order; ++k) vecZero(derivs[k]);
    return;
  }
  int const i = place.knotIdx;
  HermiteSpan const span{m_nodes.data()[i],    m_nodes.data()[i + 1], m_pnts.data()[i],
                         m_pnts.data()[i + 1], m_tangents.data()[i],  m_tangents.data()[i + 1]};
  // The place found by findSpan counts, not t itself, since the two may differ.
  span.evaluate(place.t, order, derivs);
}

Err GHermiteSpline::move(double const* vec) {
  if (!vec || !XYZ(vec).isFinite()) return ERR_BAD_ARGUMENTS;
  // A shift leaves derivatives unchanged, so the tangents need no update.
  for (auto& pnt : m_pnts) vecAdd(pnt, vec, pnt);
  return ERR_SUCCESS;
}

Err GHermiteSpline::transform(Trf const& trf, TrfParam* oldToNew) {
  Arr<double[3]> pnts = m_pnts;
  Arr<double[3]> tangents = m_tangents;
  for (auto& pnt : pnts) trf.transformPoint(pnt);
  for (auto& tangent : tangents) trf.transformVector(tangent);
  // A transformation may overflow, so the results are tested in the copies and the members change
  // only when all of them are finite. The nodes stay, hence the plain parameter map.
  if (!areFinite(pnts) || !areFinite(tangents)) return ERR_BAD_ARGUMENTS;
  m_pnts.swap(pnts);
  m_tangents.swap(tangents);
  if (oldToNew) *oldToNew = TrfParam();
  return ERR_SUCCESS;
}

void GHermiteSpline::flip(TrfParam* oldToNew) {
  // Mirrors the nodes within their own range: 1, 2, 4 have the shift 5 and become 1, 3, 4, so they
  // still ascend and keep their spacing in reverse.
  double const shift = m_nodes.empty() ? 0 : m_nodes.front() + m_nodes.back();
  std::reverse(m_nodes.begin(), m_nodes.end());
  for (double& param : m_nodes) param = shift - param;
  // Rows of numbers can't be swapped as elements.
  auto const reverseRows = [](Arr<double[3]>* rows, double sign) {
    // The copy is needed because the rows are overwritten from the front while they are read from
    // the back.
    Arr<double[3]> const old = *rows;
    for (int i = 0; i < old.size(); ++i) vecScale(old[old.size() - 1 - i], sign, (*rows)[i]);
  };
  reverseRows(&m_pnts, 1);
  // Running backwards turns each derivative round, so the tangents change sign as well as order.
  reverseRows(&m_tangents, -1);
  reverseBounds(shift, oldToNew);
}

// Within one span the second derivative is linear and the third constant, so their greatest length
// lies at an end. The first needs the middle control point too: a span of length 1 that goes from
// 0 to 1 with zero end derivatives gets the bound 3, while its true peak is 1.5.
double GHermiteSpline::getSpanDerivBound(int order, double t0, double t1) const {
  double start[4][3], end[4][3];
  evaluateSide(t0, PS_ABOVE, 3, start);
  evaluateSide(t1, PS_BELOW, 3, end);
  double const bound = std::max(vecLength(start[order]), vecLength(end[order]));
  if (order != 1) return bound;
  // A parabola stays within its control triangle.
  double middle[3];
  vecLinCom(1, start[1], (t1 - t0) / 2, start[2], middle);
  return std::max(bound, vecLength(middle));
}

void GHermiteSpline::growSpanBox(double t0, double t1, Outline* box) const {
  double derivs[4][3];
  evaluateSide(t0, PS_ABOVE, 3, derivs);
  for (int axis = 0; axis < 3; ++axis) {
    double turns[2];
    // In s = t - t0 the first derivative is D1 + D2 s + D3 s² / 2, taken per axis. Its roots are
    // the places where that coordinate turns.
    int const count = quadraticEqnRoots(derivs[1][axis], derivs[2][axis], derivs[3][axis] / 2, turns);
    for (int i = 0; i < count; ++i) {
      // Roots outside belong to the polynomial's continuation. The ends themselves aren't added,
      // so the box must hold them already.
      if (!(turns[i] > 0 && turns[i] < t1 - t0)) continue;
      double extreme[1][3];
      evaluateSide(t0 + turns[i], PS_ABOVE, 0, extreme);
      box->addPoint(extreme[0]);
    }
  }
}

// The ball encloses the four Bézier control points, and so the span. The centre is the middle of
// the chord, which puts both ends at the same distance; thus one half chord and the two inner
// control points suffice. knotIdx must have a successor.
void GHermiteSpline::getSpanBall(int knotIdx, double* centre, double* radius) const {
  double const third = (m_nodes.data()[knotIdx + 1] - m_nodes.data()[knotIdx]) / 3;
  double const *p0 = m_pnts.data()[knotIdx], *p1 = m_pnts.data()[knotIdx + 1];
  double half[3], handles[2][3];  // from the centre to the control points
  vecLinCom(0.5, p0, 0.5, p1, centre);
  vecSub(p1, centre, half);
  vecLinCom(third, m_tangents.data()[knotIdx], -1, half, handles[0]);
  vecLinCom(-third, m_tangents.data()[knotIdx + 1], 1, half, handles[1]);
  *radius = std::sqrt(std::max({vecDot(half, half), vecDot(handles[0], handles[0]), vecDot(handles[1], handles[1])}));
}

// Returns null if the spline isn't straight within the tolerance; one that isn't positive is
// replaced by the default. The line carries over the tag.
Owner<GLine> GHermiteSpline::convertToLine(double tol) const {
  Owner<GLine> line(new GLine(getTag()));
  return convertSplineToLine(this, line.get(), tol > 0 ? tol : TessDefaults::VertexEps) ? std::move(line) : nullptr;
}

Err GHermiteSpline::approximateFcn(SplineApproximatorHelper& helper, Err* evalErr) {
  SplineFit fit(helper);
  Err const err = fit.run();
  if (evalErr) *evalErr = fit.getFcnErr();
  // Refused arguments leave the old spline alone, whereas any other failure empties it. The
  // function's own error is reported in either case.
  if (err == ERR_BAD_ARGUMENTS) return err;

  clear();
  m_constructed = !err;
  if (err) return err;
  fit.getNodes(&m_nodes, &m_pnts, &m_tangents);
  m_periodic = fit.isPeriodic();
  // Comes after clear, which takes the bounds away, and sets them to the full range of the fitted
  // nodes.
  boundCurve(m_nodes.front(), m_nodes.back());
  return ERR_SUCCESS;
}

namespace {
// A helix about the z axis through 0, with the angle as parameter; rise is the height gained per
// radian, not per turn.
struct Helix {
  double radius, rise;

  void evaluate(double angle, double* pnt, double* deriv) const {
    double const x = radius * std::cos(angle), y = radius * std::sin(angle);
    vecScale(XYZ(x, y, rise * angle), 1, pnt);
    vecScale(XYZ(-y, x, rise), 1, deriv);
  }

  // An upper bound that is exact for points near the given angle.
  double getDistance(double const* pnt, double angle) const {
    double foot[3], deriv[3], gap[3];
    // Each step slides the foot along the tangent by the gap's share in that direction. The gap
    // always belongs to a real point of the helix, so it can't fall below the true distance.
    // radius and rise must not both be zero, or the division fails.
    for (int step = 0; step < 3; ++step) {
      evaluate(angle, foot, deriv);
      vecSub(pnt, foot, gap);
      angle += vecDot(gap, deriv) / vecDot(deriv, deriv);
    }
    return vecLength(gap);
  }
};

GHermiteSpline interpolateHelix(Helix const& helix, double angle0, double angle1, int numNodes) {
  Arr<double[3]> pnts(numNodes), derivs(numNodes);
  for (int i = 0; i < numNodes; ++i)
    helix.evaluate(std::lerp(angle0, angle1, double(i) / (numNodes - 1)), pnts[i], derivs[i]);
  // No parameters are passed, so interpolate uses chord lengths and takes only the directions of
  // the end derivatives. It may also drop points that lie too close together.
  return GHermiteSpline(pnts, derivs.front(), derivs.back(), false);
}

double getLargestDistance(GHermiteSpline const& spline, Helix const& helix, double angle0, double angle1) {
  // Four steps per span: three nodes give eight steps and seven inner places. Both ends are
  // skipped, as the spline passes through them. Equal chords let the same fraction serve for the
  // spline and for the angle.
  int const numSteps = 4 * (spline.getNumParams() - 1);
  double largest = 0;
  for (int i = 1; i < numSteps; ++i) {
    double const place = double(i) / numSteps;
    double pnt[3];
    spline.evaluate(true, place, pnt);
    largest = std::max(largest, helix.getDistance(pnt, std::lerp(angle0, angle1, place)));
  }
  return largest;
}
}  // namespace

// Whoever knows the number of nodes makes the same spline again from equal steps and the end directions.
Err GHermiteSpline::approximateHelix(double radius, double rise, double angle0, double angle1, double tol) {
  Helix const helix{radius, rise};
  // One test covers four numbers, since an infinite or NaN term makes the sum non-finite. The
  // negated comparison also refuses a NaN tolerance.
  if (!std::isfinite(radius + rise + angle0 + angle1) || angle1 - angle0 <= DOUBLE_EPS || !(tol > 0) ||
      std::hypot(radius, rise) <= DOUBLE_EPS)
    return ERR_BAD_ARGUMENTS;

  auto const isGood = [&](int numNodes) {
    GHermiteSpline const spline = interpolateHelix(helix, angle0, angle1, numNodes);
    // The count must be tested first: a spline that failed to build has no nodes, so the distance
    // loop wouldn't run and its result of 0 would look perfect.
    return spline.getNumParams() == numNodes && getLargestDistance(spline, helix, angle0, angle1) <= tol;
  };
  int constexpr maxNodes = 1 << 14;
  int enough = 2;
  while (enough < maxNodes && !isGood(enough)) enough *= 2;
  // The upper limit itself is never tried, so reaching it means that no tested count was enough.
  if (enough == maxNodes) return ERR_FAILURE;
  // Bisects between a count that failed and one that passed, on the premise that more nodes fit
  // better. If 11 is the least, 8 and 16 lead to 12, 10 and 11. When 2 is enough already, tooFew
  // is 1 and the loop doesn't run.
  for (int tooFew = enough / 2; enough - tooFew > 1;) {
    int const middle = (tooFew + enough) / 2;
    (isGood(middle) ? enough : tooFew) = middle;
  }

  // Rebuilds the spline that passed the test and swaps its arrays in. Its parameters are chord
  // lengths from 0, not angles, so old bounds are removed.
  GHermiteSpline spline = interpolateHelix(helix, angle0, angle1, enough);
  m_nodes.swap(spline.m_nodes);
  m_pnts.swap(spline.m_pnts);
  m_tangents.swap(spline.m_tangents);
  m_periodic = false;
  m_constructed = true;
  unBoundCurve();
  return ERR_SUCCESS;
}
