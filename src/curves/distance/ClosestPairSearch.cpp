#include "curves/distance/ClosestPairSearch.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "basalt/Vectors.h"
#include "basalt/containers/Sort.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/Conic.h"
#include "curves/CurveJoint.h"
#include "curves/Wave.h"
#include "curves/distance/ClosestPoints.h"
#include "curves/distance/CurveClosestPointsSolver.h"
#include "curves/distance/StretchTree.h"
#include "curves/projection/LineExtent.h"
#include "pictor/curves/analytic/GLine.h"

static char const A_SOURCE[] = "CurveUtil";

ClosestPair::ClosestPair(GCurve const& curve1, GCurve const& curve2, double param1, double param2)
    : params{param1, param2} {
  curve1.evaluate(false, param1, pnts[0]);
  curve2.evaluate(false, param2, pnts[1]);
  dist = vecDist(pnts[0], pnts[1]);
}

namespace {

bool isClosed(GCurve const& curve, double const range[2]) {
  double ends[2][3];
  for (int end = 0; end < 2; ++end) curve.evaluate(false, range[end], ends[end]);
  return vecDist(ends[0], ends[1]) <= TessDefaults::VertexEps;
}

// A place where the curve ends or has a corner, with the directions in which it leaves.
struct Vertex {
  double param;
  bool isEnd;
  XYZ pnt, ways[2];

  Vertex(GCurve const& curve, double param, bool isEnd) : param(param), isEnd(isEnd) {
    curve.evaluate(false, param, pnt);
  }

  // Whether the curve comes no nearer to the point when it leaves the vertex.
  bool isNearestTo(XYZ const& to) const {
    XYZ const way = to - pnt;
    return std::all_of(ways, ways + 2, [&](XYZ const& leaving) {
      return vecDot(way, leaving) <= DOUBLE_EPS * way.length() * leaving.length();
    });
  }
};

struct Side {
  GCurve const& curve;
  GCurve const& original;  // with the bounds that may not count
  double range[2] = {-UNSET_DOUBLE, UNSET_DOUBLE};
  std::optional<StretchTree> tree;

  Side(GCurve const& curve, GCurve const& original) : curve(curve), original(original) {
    (void)curve.getGeomParamRange(range);
  }

  bool isLine() const { return curve.curveType() == GCT_LINE; }
  bool isConic() const { return curve.curveType() == GCT_ARC || curve.curveType() == GCT_ELLIPSE; }
  bool isEndless() const { return isLine() && !curve.isBound(); }

  // A line counts where the other curve projects onto it.
  void cutLine(StretchTree const& other) {
    CurveStretch const& whole = other[other.getRoot()];
    double foot;
    (void)curve.projectPoint(whole.centre, nullptr, &foot);
    double const reached[2] = {std::max(range[0], foot - whole.radius), std::min(range[1], foot + whole.radius)};
    tree.emplace(curve, reached, reached[0] < reached[1] ? other.getNumStretches() : 0);
  }

  Arr<Vertex> getVertices() const;
};

XYZ getWay(GCurve const& curve, double from, double towards) {
  XYZ deriv;
  curve.evaluate(false, std::nextafter(from, towards), nullptr, deriv);
  return towards > from ? deriv : -deriv;
}

Arr<Vertex> Side::getVertices() const {
  Arr<Vertex> vertices;
  if (isEndless()) return vertices;
  bool const closed = isClosed(curve, range);
  for (int end = 0; end < 2; ++end) {
    XYZ const way = getWay(curve, range[end], range[1 - end]);
    if (end == 0 || !closed) vertices.append(Vertex(curve, range[end], curve.isBound() && !closed));
    vertices.back().ways[end] = way;
  }
  for (double const corner : tree ? tree->getCorners() : Arr<double>()) {
    XYZ const ways[2] = {getWay(curve, corner, range[0]), getWay(curve, corner, range[1])};
    CurveJoint const joint(curve, corner);
    if (!joint.hasGap()) {
      std::copy_n(ways, 2, vertices.append(Vertex(curve, corner, false)).ways);
      continue;
    }
    // There the curve ends on both sides.
    for (int side = 0; side < 2; ++side)
      std::fill_n(vertices.append(Vertex(curve, joint.params[side], false)).ways, 2, ways[side]);
  }
  // The ends of a curve are told even where it goes on beyond them.
  if (!original.isBound() || curve.isBound()) return vertices;
  double ends[2];
  original.getEndParams(ends);
  if (isClosed(original, ends)) return vertices;
  for (double end : ends) {
    curve.adjustParamForPeriodicities(&end);
    vertices.append(Vertex(curve, end, true));
  }
  return vertices;
}

class ClosestPairSearch {
 public:
  ClosestPairSearch(GCurve const* const curves[2], GCurve const* const originals[2], bool critical,
                    Arr<ClosestPair>* pairs)
      : m_sides{Side(*curves[0], *originals[0]), Side(*curves[1], *originals[1])},
        m_critical(critical),
        m_pairs(*pairs),
        m_solver(*curves[0], *curves[1]) {
    for (ClosestPair const& known : m_pairs) m_least = std::min(m_least, known.dist);
  }

  Err run() {
    for (int i = 0; i < 2; ++i)
      if (m_sides[i].isLine() && m_sides[1 - i].isConic()) return searchLineAndConic(i);
    for (Side& side : m_sides)
      if (!side.isLine()) side.tree.emplace(side.curve);
    for (int i = 0; i < 2; ++i)
      if (m_sides[i].isLine()) m_sides[i].cutLine(*m_sides[1 - i].tree);
    searchVertices();
    if (!m_sides[0].tree->empty() && !m_sides[1].tree->empty())
      searchNodes(m_sides[0].tree->getRoot(), m_sides[1].tree->getRoot());
    if (m_pairs.empty()) return ERR_FAILURE;
    return checkAnswer();
  }

 private:
  // The square of the distance from a line is a wave along the conic, and where it turns there is a pair.
  Err searchLineAndConic(int line) {
    int const other = 1 - line;
    searchVertices();
    Conic const conic(m_sides[other].curve);
    auto const& carrier = static_cast<GLine const&>(m_sides[line].curve);
    XYZ const dir(carrier.getVec());
    auto const getAcross = [&](XYZ const& vec) { return vec - dir * vecDot(vec, dir); };
    XYZ const centre = getAcross(conic.getCentre() - XYZ(carrier.getOrigin()));
    XYZ const a = getAcross(conic.getXDir()) * conic.getXRadius(), b = getAcross(conic.getYDir()) * conic.getYRadius();
    Wave const slope = {vecDot(centre, b), -vecDot(centre, a), vecDot(a, b), (vecDot(b, b) - vecDot(a, a)) / 2};
    double angles[4];
    int const count = slope.findRoots(angles);
    for (int i = 0; i < count; ++i) {
      double params[2], pnt[3];
      params[other] = angles[i];
      m_sides[other].curve.adjustParamForPeriodicities(&params[other]);
      m_sides[other].curve.evaluate(false, params[other], pnt);
      params[line] = getLineParam(carrier, pnt);
      // However polished, a place that is clearly farther away than another one isn't taken.
      double const greatestGain = 2 * NEAR * std::max(1.0, conic.getLargerRadius());
      double const dist = carrier.pntLineDist(pnt);
      if (!m_critical && dist - greatestGain > m_least + m_eps) continue;
      polish(params);
      add(params);
    }
    return m_pairs.empty() ? ERR_FAILURE : checkAnswer();
  }

  // Polishing moves both parameters by less than this together.
  static constexpr double NEAR = 1e-3;

  // A double root has only half of its digits.
  void polish(double params[2]) {
    double const anywhere[2] = {-UNSET_DOUBLE, UNSET_DOUBLE};
    double polished[2] = {params[0], params[1]};
    if (!m_solver.findClosestPoints(anywhere, anywhere, &polished[0], &polished[1]) &&
        std::abs(polished[0] - params[0]) + std::abs(polished[1] - params[1]) < NEAR)
      std::copy_n(polished, 2, params);
  }

  void searchVertices() {
    Arr<Vertex> const vertices[2] = {m_sides[0].getVertices(), m_sides[1].getVertices()};
    for (int i = 0; i < 2; ++i)
      for (Vertex const& vertex : vertices[i]) {
        double params[2] = {vertex.param, vertex.param};
        if (m_sides[1 - i].curve.invertPoint(vertex.pnt, &params[1 - i])) continue;
        XYZ nearest;
        m_sides[1 - i].curve.evaluate(false, params[1 - i], nearest);
        if (vertex.isEnd || vertex.isNearestTo(nearest)) add(params);
      }
    for (Vertex const& a : vertices[0])
      for (Vertex const& b : vertices[1]) {
        double const params[2] = {a.param, b.param};
        if ((a.isEnd && b.isEnd) || (a.isNearestTo(b.pnt) && b.isNearestTo(a.pnt))) add(params);
      }
  }

  void searchNodes(int node1, int node2) {
    int const nodes[2] = {node1, node2};
    StretchTree const* const trees[2] = {&*m_sides[0].tree, &*m_sides[1].tree};
    CurveStretch const &a = (*trees[0])[node1], &b = (*trees[1])[node2];
    if (!mayHoldPair(a, b)) return;
    bool const isStretch[2] = {trees[0]->isStretch(node1), trees[1]->isStretch(node2)};
    if (isStretch[0] && isStretch[1]) return searchStretches(a, b, 0, UNSET_DOUBLE);

    int const split = isStretch[0] || (!isStretch[1] && b.radius > a.radius) ? 1 : 0;
    std::array<int, 2> children = trees[split]->getChildren(nodes[split]);
    XYZ const& other = split ? a.centre : b.centre;
    auto const getDist = [&](int child) { return vecDistSqr((*trees[split])[child].centre, other); };
    // What lies nearer first: it excludes more of the rest.
    if (getDist(children[1]) < getDist(children[0])) std::swap(children[0], children[1]);
    for (int const child : children) searchNodes(split ? node1 : child, split ? child : node2);
  }

  bool mayHoldPair(CurveStretch const& a, CurveStretch const& b) const {
    double const nearest = vecDist(a.centre, b.centre) - a.radius - b.radius;
    return (m_critical || nearest <= m_least + m_eps) && mayBePerpendicular(a, b);
  }

  void searchStretches(CurveStretch const& a, CurveStretch const& b, int numHalvings, double lastError) {
    double windows[2][2], params[2] = {a.getMiddle(), b.getMiddle()};
    a.getWindow(windows[0]);
    b.getWindow(windows[1]);
    Err const err = m_solver.findClosestPoints(windows[0], windows[1], &params[0], &params[1]);
    if (!err) add(params);
    if (!err && a.holds(params[0]) && b.holds(params[1])) return;

    // Where Newton's method fails from the middle, or is drawn to a place outside, a half may still hold a pair.
    constexpr int enoughHalvings = 5;
    double const chordError = a.chordError + b.chordError;
    if (numHalvings >= enoughHalvings) {
      // Where a curve runs through infinity the error of its chords doesn't shrink.
      bool const isDone = chordError <= m_eps / 2 || (!m_critical && !(chordError < lastError));
      if (err && isDone) leaveOpen(a, b);
      if (!err || isDone || m_critical) return;
    }
    CurveStretch const halves[2] = {b.getHalf(m_sides[1].curve, 0), b.getHalf(m_sides[1].curve, 1)};
    for (int i = 0; i < 2; ++i) {
      CurveStretch const half = a.getHalf(m_sides[0].curve, i);
      for (CurveStretch const& otherHalf : halves)
        if (mayHoldPair(half, otherHalf)) searchStretches(half, otherHalf, numHalvings + 1, chordError);
    }
  }

  void add(double const params[2]) {
    double inside[2];
    for (int i = 0; i < 2; ++i) {
      double const* range = m_sides[i].range;
      if (!paramIsWithinBounds(params[i], range)) return;
      inside[i] = std::clamp(params[i], range[0], range[1]);
    }
    ClosestPair const pair(m_sides[0].curve, m_sides[1].curve, inside[0], inside[1]);
    if (!m_critical && pair.dist > m_least + m_eps) return;
    m_least = std::min(m_least, pair.dist);
    m_pairs.append(pair);
  }

  void leaveOpen(CurveStretch const& a, CurveStretch const& b) {
    double const windows[2][2] = {{a.start, a.end}, {b.start, b.end}};
    double bound = 0;
    (void)getLowerBoundOfMinDistBetweenCrvSegs(&m_sides[0].curve, &m_sides[1].curve, windows[0], windows[1], &bound);
    m_leastOpen = std::min(m_leastOpen, bound);
  }

  Err checkAnswer() const {
    if (m_least > m_leastOpen + m_eps) return ERR_SINGULAR;
    auto const best = std::min_element(m_pairs.begin(), m_pairs.end(),
                                       [](ClosestPair const& a, ClosestPair const& b) { return a.dist < b.dist; });
    if (!goesOnEquallyNear(0, *best) && !goesOnEquallyNear(1, *best)) return ERR_SUCCESS;
    return isEquallyNear(0) || isEquallyNear(1) ? ERR_PARALLEL : ERR_SINGULAR;
  }

  double getDistFromOther(int side, double param) const {
    double pnt[3], foot, dist = UNSET_DOUBLE;
    m_sides[side].curve.evaluate(false, param, pnt);
    (void)m_sides[1 - side].curve.invertPoint(pnt, &foot, &dist);
    return dist;
  }

  // A single pair is left behind within a twentieth of the curve, even where both bend alike. Just there another one may
  // follow, as on the crests of a wave: then a place on the way is farther off, as no simple fraction leads there.
  bool goesOnEquallyNear(int side, ClosestPair const& pair) const {
    constexpr double step = 0.05, stepOnTheWay = 0.382 * step, rounding = 1e-10;
    double range[2];
    if (!getSearchedRange(side, range)) return false;
    auto const isAsNear = [&](double way) {
      double const param = pair.params[side] + way * (range[1] - range[0]);
      return param >= range[0] && param <= range[1] && getDistFromOther(side, param) <= pair.dist + rounding;
    };
    return (isAsNear(-step) && isAsNear(-stepOnTheWay)) || (isAsNear(step) && isAsNear(stepOnTheWay));
  }

  bool getSearchedRange(int side, double range[2]) const {
    Side const& searched = m_sides[side];
    if (!searched.tree) {
      std::copy_n(searched.range, 2, range);
      return !searched.isLine();  // a conic is never equally near to more than one place on a line
    }
    if (searched.tree->empty()) return false;
    CurveStretch const& whole = (*searched.tree)[searched.tree->getRoot()];
    range[0] = whole.start;
    range[1] = whole.end;
    return true;
  }

  bool isEquallyNear(int side) const {
    constexpr int numSteps = 8;
    if (m_sides[side].isEndless()) return false;
    double const* range = m_sides[side].range;
    for (int i = 0; i <= numSteps; ++i)
      if (getDistFromOther(side, std::lerp(range[0], range[1], double(i) / numSteps)) > m_least + m_eps) return false;
    return true;
  }

  Side m_sides[2];
  bool const m_critical;
  Arr<ClosestPair>& m_pairs;
  CurveClosestPointsSolver m_solver;
  double const m_eps = TessEpsCntrl().getVertexEps();
  double m_least = UNSET_DOUBLE;
  double m_leastOpen = UNSET_DOUBLE;  // lower bound where the search gave up
};

bool isSamePlace(GCurve const& curve, double param1, double param2, double tol) {
  double range[2], deriv[3], apart = std::abs(param1 - param2);
  if (!curve.getGeomParamRange(range) && isClosed(curve, range)) apart = std::min(apart, range[1] - range[0] - apart);
  curve.evaluate(false, param1, nullptr, deriv);
  return apart <= DOUBLE_EPS || apart * vecLength(deriv) <= tol;
}

}

Err findClosestPairs(GCurve const* const curves[2], GCurve const* const originals[2], bool critical,
                     Arr<ClosestPair>* pairs) {
  return ClosestPairSearch(curves, originals, critical, pairs).run();
}

Err getLowerBoundOfMinDistBetweenCrvSegs(GCurve const* curve1, GCurve const* curve2, double const window1[2],
                                         double const window2[2], double* lowerBound) {
  if (lowerBound) *lowerBound = 0;
  if (!curve1 || !curve2 || !window1 || !window2 || !lowerBound || !(window1[1] > window1[0]) ||
      !(window2[1] > window2[0]))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for getLowerBoundOfMinDistBetweenCrvSegs.");
  GCurve const* const curves[2] = {curve1, curve2};
  double const* const windows[2] = {window1, window2};
  GLine chords[2];
  double deviation = 0;
  for (int i = 0; i < 2; ++i) {
    XYZ ends[2];
    for (int end = 0; end < 2; ++end) curves[i]->evaluate(false, windows[i][end], ends[end]);
    (void)chords[i].setEnds(ends[0], ends[1]);
    double const length = windows[i][1] - windows[i][0];
    deviation += length * length * curves[i]->getBendBound(windows[i][0], windows[i][1]) / 8;
  }
  double dist;
  Err const err =
      closestPointsOnLines(&chords[0], &chords[1], /*withinBounds1=*/true, /*withinBounds2=*/true,
                           /*normalized1=*/false, /*normalized2=*/false, nullptr, nullptr, nullptr, nullptr, &dist);
  if (err && err != ERR_PARALLEL) return err;  // parallel chords have a distance all the same
  *lowerBound = dist - deviation < DOUBLE_EPS ? 0 : dist - deviation;
  return ERR_SUCCESS;
}

void selectClosestPairs(GCurve const& curve1, GCurve const& curve2, bool critical, int numSettled,
                        Arr<ClosestPair>* pairs) {
  double const eps = TessEpsCntrl().getVertexEps();
  double least = UNSET_DOUBLE;
  for (ClosestPair const& pair : *pairs) least = std::min(least, pair.dist);
  Arr<ClosestPair> selected;
  for (int i = 0; i < numSettled; ++i) selected.append((*pairs)[i]);
  for (int i = numSettled; i < pairs->size(); ++i) {
    ClosestPair const& pair = (*pairs)[i];
    if (!critical && pair.dist > least + eps) continue;
    auto const same = std::find_if(selected.begin(), selected.end(), [&](ClosestPair const& other) {
      return isSamePlace(curve1, pair.params[0], other.params[0], eps) &&
             isSamePlace(curve2, pair.params[1], other.params[1], eps);
    });
    if (same == selected.end()) {
      selected.append(pair);
    } else if (pair.dist < same->dist && same - selected.begin() >= numSettled) {
      *same = pair;
    }
  }
  stableInsertionSort(selected.begin() + numSettled, selected.end(), [](ClosestPair const& a, ClosestPair const& b) {
    return almostEqual(a.dist, b.dist) ? a.params[0] < b.params[0] : a.dist < b.dist;
  });
  pairs->swap(selected);
}
