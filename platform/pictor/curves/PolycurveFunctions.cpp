/*
 * Works on places of a chain of curves, each given as a curve index and a parameter on that curve.
 * One function finds the place nearest to a point; another moves the ends of an interval off the
 * joints. Chain holds the rules for joints, for closed chains that run on from the last curve to
 * the first, and for parameters normalized to 0 to 1.
 */
#include "pictor/curves/PolycurveFunctions.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "pictor/curves/GCurve.h"

Err makePolycurve(OwnerArr<GCurve> const& curves, Arr<GCurve const*>& polycurve) {
  // Filled aside, so that a null entry leaves the caller's chain as it was. The pointers are
  // borrowed and last no longer than the curves.
  Arr<GCurve const*> chain;
  chain.reserve(curves.size());
  for (int i = 0; i < curves.size(); ++i) {
    if (!curves[i]) return ERR_FAILURE;
    chain.append(curves[i]);
  }
  polycurve.swap(chain);
  return ERR_SUCCESS;
}

Err invertPointOnPolycurve(Arr<GCurve const*> const& curves, double const* pnt, PolycurveParam& raw) {
  if (curves.empty() || !pnt || curves.find(nullptr) >= 0) return ERR_BAD_ARGUMENTS;
  PolycurveParam nearest;
  double nearestDist = UNSET_DOUBLE;
  for (int i = 0; i < curves.size(); ++i) {
    double t, dist;
    if (Err const err = curves[i]->invertPoint(pnt, &t, &dist)) return err;
    // Of equal distances the first curve wins.
    if (dist >= nearestDist) continue;
    nearestDist = dist;
    nearest = PolycurveParam(i, t);
  }
  if (nearest.curve < 0) return ERR_FAILURE;

  double const tol = TessEpsCntrl().getVertexEps();
  int const next = nearest.curve + 1;
  int which = -1;
  curves[nearest.curve]->isParamWithin(nearest.param, &which);
  // A joint belongs to the start of the next curve, provided that the two ends really meet. The
  // last curve doesn't run on to the first here.
  if (which == 1 && next < curves.size()) {
    XYZ end, start;
    curves[nearest.curve]->getEnd(1, end);
    curves[next]->getEnd(0, start);
    if (vecDist(end, start) <= tol) nearest = PolycurveParam(next, curves[next]->getEndParam(0));
  }
  // The place is handed out even when the point is too far away.
  raw = nearest;
  return nearestDist <= tol ? ERR_SUCCESS : ERR_FAR_POINT;
}

namespace {

// Refers to the caller's curves without owning them. snap() must come first, since the other
// methods index the curves unchecked and compare with the end parameters exactly.
class Chain {
 public:
  Chain(OwnerArr<GCurve> const& curves, bool open, bool normalized)
      : m_curves(curves), m_open(open), m_normalized(normalized) {}

  // Moves a parameter next to an end onto it. False for a place that isn't on the chain.
  bool snap(PolycurveParam* place) const {
    if (place->curve < 0 || place->curve >= m_curves.size() || !m_curves[place->curve]) return false;
    double const first = getEndParam(place->curve, 0), last = getEndParam(place->curve, 1);
    // Written so that NaN fails too.
    if (!(place->param >= first - DOUBLE_EPS && place->param <= last + DOUBLE_EPS)) return false;
    if (place->param <= first + DOUBLE_EPS)
      place->param = first;
    else if (place->param >= last - DOUBLE_EPS)
      place->param = last;
    return true;
  }

  // Whether an interval can run from start to end, over curves that are all there.
  bool isInterval(PolycurveParam const& start, PolycurveParam const& end) const {
    bool const wraps = end < start && !isSameParam(start, end);
    if (wraps && m_open) return false;
    // With four curves, an interval from curve 3 to curve 1 wraps: 1 - 3 + 4 = 2, so curve 0
    // between them is looked at. The outer two have passed snap().
    int const count = end.curve - start.curve + (wraps ? m_curves.size() : 0);
    for (int i = 1; i < count; ++i) {
      if (!m_curves[(start.curve + i) % m_curves.size()]) return false;
    }
    return true;
  }

  bool isOnePlace(PolycurveParam const& start, PolycurveParam const& end) const {
    if (isSameParam(start, end)) return true;
    // On a closed chain the start of the first curve and the end of the last meet in one point,
    // yet between them lies the whole loop. This has to be asked before the joint test, which
    // would call them one place.
    bool const wholeLoop = isStart(start) && start.curve == 0 && isEnd(end) && end.curve == m_curves.size() - 1;
    if (!m_open && wholeLoop) return false;
    return (isEnd(start) && isStart(end) && getNext(start.curve) == end.curve) ||
           (isStart(start) && isEnd(end) && getNext(end.curve) == start.curve);
  }

  // The same place as seen from the next or the previous curve.
  void leaveEnd(PolycurveParam* place) const {
    // Behind the last curve of an open chain there is no next one, and the place stays.
    if (!isEnd(*place) || getNext(place->curve) < 0) return;
    place->curve = getNext(place->curve);
    place->param = getEndParam(place->curve, 0);
  }
  void leaveStart(PolycurveParam* place) const {
    int const previous = place->curve > 0 ? place->curve - 1 : m_open ? -1 : m_curves.size() - 1;
    if (!isStart(*place) || previous < 0) return;
    *place = PolycurveParam(previous, getEndParam(previous, 1));
  }

 private:
  OwnerArr<GCurve> const& m_curves;
  bool m_open, m_normalized;

  double getEndParam(int curve, int end) const { return m_normalized ? end : m_curves[curve]->getEndParam(end); }
  bool isStart(PolycurveParam const& place) const { return place.param == getEndParam(place.curve, 0); }
  bool isEnd(PolycurveParam const& place) const { return place.param == getEndParam(place.curve, 1); }
  static bool isSameParam(PolycurveParam const& a, PolycurveParam const& b) {
    return a.curve == b.curve && std::fabs(a.param - b.param) <= DOUBLE_EPS;
  }
  // Gives -1 at the end of an open chain.
  int getNext(int curve) const { return curve + 1 < m_curves.size() ? curve + 1 : m_open ? -1 : 0; }
};

}

Err tightenPolycurveInterval(OwnerArr<GCurve> const& curves, bool open, bool normalized, PolycurveParam& start,
                             PolycurveParam& end, bool* collapsed, bool* moved) {
  Chain const chain(curves, open, normalized);
  PolycurveParam from = start, to = end;
  // Up to here only copies have changed, so bad arguments leave all outputs untouched.
  if (!chain.snap(&from) || !chain.snap(&to) || !chain.isInterval(from, to)) return ERR_BAD_ARGUMENTS;
  bool const onePlace = chain.isOnePlace(from, to);
  if (collapsed) *collapsed = onePlace;
  if (moved) *moved = false;
  // Leaving the joint would turn a collapsed interval inside out, so start and end stay as given.
  if (onePlace) return ERR_SUCCESS;

  // With three normalized curves, an interval from (0, 1) to (2, 0) becomes (1, 0) to (1, 1): just
  // the middle curve.
  chain.leaveEnd(&from);
  chain.leaveStart(&to);
  // Tells of a change of curve; a parameter that was merely snapped to an end doesn't count.
  if (moved) *moved = from.curve != start.curve || to.curve != end.curve;
  start = from;
  end = to;
  return ERR_SUCCESS;
}
