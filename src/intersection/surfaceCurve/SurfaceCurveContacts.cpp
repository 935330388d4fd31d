// Followed along the curve, its distance from the surface is a function of one parameter. It changes no faster than the
// curve runs, which leaves out all stretches far from the surface, and it is smooth near the others.
#include "intersection/surfaceCurve/SurfaceCurveContacts.h"

#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceSurface/SurfaceGap.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/Surface.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

constexpr double MEETING_GAP = 1e-10;  // rounding leaves no more where a curve meets a surface

// A place on the curve and, once measured, against the surface.
struct Place {
  double t = 0;
  XYZ pnt, deriv;
  bool isMeasured = false;
  SurfaceGap::Gap gap;
  bool isLinked = false;  // known all the way from the place before

  double getSlope() const { return vecDot(deriv, gap.way); }  // of the gap's size, by the curve's parameter
};

class ContactSearch {
 public:
  ContactSearch(Surface const& surface, GCurve const& curve, Arr<SurfaceCurveContact>* contacts)
      : m_surface(surface), m_curve(curve), m_contacts(contacts), m_gap(surface) {}

  CompareSetResult run(double const* range) {
    followCurve(range);
    bool hasOverlap = false;
    for (int first = 0, last; first < m_path.size(); first = last + 1) {
      last = first;
      if (!isNear(m_path[first])) continue;
      while (last + 1 < m_path.size() && m_path[last + 1].isLinked && isNear(m_path[last + 1])) ++last;
      if (m_path[first].t == range[0] && m_path[last].t == range[1] && !m_hasFailed) return CSR_WHOLE_A;
      if (isOverlap(first, last))
        hasOverlap = true;
      else
        addContacts(first, last);
    }
    if (m_hasFailed) return A_FAIL(CSR_FAILURE, 5, "projectPntToSurf failed in intSurfWithComplexCurve.");
    return hasOverlap ? CSR_OVERLAP : m_contacts->empty() ? CSR_DISJOINT : CSR_POINTS;
  }

 private:
  void followCurve(double const* range) {
    // A straight piece stays within its chord's ball; another one may leave it, but hardly once it is cut.
    bool const isStraight = m_curve.curveType() == GCT_LINE;
    constexpr double CORNER_STEP = 1e-9;  // a knot may be a corner: its own derivative belongs to what follows
    int const steps = isStraight ? 1 : m_curve.curveType() == GCT_OTHER ? 16 : 2;
    Place start = placeAt(range[0]);
    if (!(range[0] < range[1])) m_path.append(measuredPlaceAt(range[0]));
    while (start.t < range[1]) {
      double const from = start.t, to = std::min(m_curve.getNextKnot(from), range[1]);
      for (int i = 1; i <= steps; ++i) {
        Place end = placeAt(i < steps ? std::lerp(from, to, double(i) / steps) : to);
        XYZ const derivAbove = end.deriv;
        if (i == steps) m_curve.evaluate(false, to - CORNER_STEP * (to - from), nullptr, end.deriv);
        searchPiece(start, end, isStraight ? 0 : 0.5);
        start = end;
        start.deriv = derivAbove;
      }
    }
  }

  Place placeAt(double t) const {
    Place place;
    place.t = t;
    m_curve.evaluate(false, t, place.pnt, place.deriv);
    return place;
  }

  void measure(Place* place) {
    if (place->isMeasured) return;
    place->isMeasured = true;
    if (m_gap.measure(place->pnt, &place->gap)) m_hasFailed = true;
  }

  Place measuredPlaceAt(double t) {
    Place place = placeAt(t);
    measure(&place);
    return place;
  }

  // Slack: by how much of its reach the piece may leave the ball about its middle.
  void searchPiece(Place& start, Place& end, double slack) {
    if (m_hasFailed) return;
    Place middle = placeAt((start.t + end.t) / 2);
    double const reach = (1 + slack) * std::max(vecDist(middle.pnt, start.pnt), vecDist(middle.pnt, end.pnt));
    if (vecDist(middle.pnt, m_clearCentre) + reach < m_clearRadius) return;
    measure(&middle);
    if (std::abs(middle.gap.size) > reach + m_tol) {
      m_clearCentre = middle.pnt;
      m_clearRadius = std::abs(middle.gap.size) - m_tol;
      return;
    }
    measure(&start);
    measure(&end);
    // Longer than the surface takes to bend away, the piece may pass by another part of it unseen.
    double const radius = std::min({start.gap.radius, middle.gap.radius, end.gap.radius});
    double const doubt = reach > radius ? UNSET_DOUBLE : measureDoubt(start, middle, end);
    searchHalf(start, middle, reach, slack, doubt);
    searchHalf(middle, end, reach, slack, doubt);
  }

  // How far the gap in the middle is from that of the cubic between the ends. Where the gap is smooth, the cubics on the
  // halves are more than ten times as near to the truth.
  double measureDoubt(Place const& a, Place const& m, Place const& b) const {
    if (!isComparable(a, m) || !isComparable(m, b)) return UNSET_DOUBLE;
    double const step = b.t - a.t;
    double const gap = (a.gap.size + b.gap.size) / 2 + step * (a.getSlope() - b.getSlope()) / 8;
    double const rise = 1.5 * (b.gap.size - a.gap.size) - step * (a.getSlope() + b.getSlope()) / 4;
    return std::max(std::abs(gap - m.gap.size), std::abs(rise - step * m.getSlope()) / 4);
  }

  // Within the tolerance it makes no difference whether the surface ends there.
  bool isComparable(Place const& a, Place const& b) const {
    return a.gap.atBorder == b.gap.atBorder || (isNear(a) && isNear(b));
  }

  void searchHalf(Place& a, Place& b, double reach, double slack, double doubt) {
    double const third = (b.t - a.t) / 3;
    double const hull[4] = {a.gap.size, a.gap.size + a.getSlope() * third, b.gap.size - b.getSlope() * third,
                            b.gap.size};
    auto const isEach = [](auto test) { return test(0) && test(1) && test(2); };
    double const margin = 4 * doubt;
    bool const isAbove = *std::min_element(hull, hull + 4) > m_tol + margin;
    bool const isBelow = *std::max_element(hull, hull + 4) < -m_tol - margin;
    if (isAbove || isBelow) return;
    bool const rises = isEach([&](int i) { return hull[i + 1] - hull[i] > margin; });
    bool const falls = isEach([&](int i) { return hull[i] - hull[i + 1] > margin; });
    bool const isSmooth = doubt <= std::min(m_tol, reach / 20);
    double const middle = (a.t + b.t) / 2;
    // Far from the origin the points are too coarse for pieces that are short enough.
    bool const canBeHalved = a.t < middle && middle < b.t;
    if (rises || falls || isSmooth || reach <= 0.1 * m_tol || !canBeHalved)
      follow(a, b);
    else
      searchPiece(a, b, slack / 4);
  }

  // Adds a stretch to the path, with the places where the gap turns round or vanishes.
  void follow(Place const& a, Place const& b) {
    if (m_path.empty() || m_path.back().t != a.t) m_path.append(a);
    double const step = b.t - a.t, rise = b.gap.size - a.gap.size,
                 slopes[2] = {a.getSlope() * step, b.getSlope() * step};
    double const bend = 2 * (3 * rise - 2 * slopes[0] - slopes[1]), twist = 3 * (slopes[0] + slopes[1] - 2 * rise);
    double turns[2];
    int const count = quadraticEqnRoots(slopes[0], bend, twist, turns);
    for (int i = 0; i < count; ++i) {
      if (!(turns[i] > 0 && turns[i] < 1)) continue;
      Place turn = measuredPlaceAt(a.t + turns[i] * step);
      bool const mayMeet =
          std::abs(turn.gap.size) <= 2 * m_tol || turn.gap.size * a.gap.size < 0 || turn.gap.size * b.gap.size < 0;
      if (mayMeet) addToPath(findTurn(a, turn, b, (bend + 2 * twist * turns[i]) / (step * step)));
    }
    addToPath(b);
  }

  Place findTurn(Place const& a, Place turn, Place const& b, double curvature) {
    for (int i = 0; i < 3; ++i) {
      double const next = turn.t - turn.getSlope() / curvature;
      if (!(next > a.t && next < b.t)) break;
      Place const place = measuredPlaceAt(next);
      if (std::abs(place.getSlope()) >= std::abs(turn.getSlope())) break;
      turn = place;
    }
    return turn;
  }

  void addToPath(Place place) {
    Place const last = m_path.back();
    place.isLinked = true;
    if (last.gap.size * place.gap.size < 0) {
      m_path.append(findCrossing(last, place));
      m_path.back().isLinked = true;
    }
    m_path.append(place);
  }

  // Newton's steps, kept between two places on different sides.
  Place findCrossing(Place a, Place b) {
    constexpr int MAX_STEPS = 60;
    double next = a.t + (b.t - a.t) * a.gap.size / (a.gap.size - b.gap.size);
    for (int i = 0;; ++i) {
      Place const found = measuredPlaceAt(next);
      if (std::abs(found.gap.size) <= MEETING_GAP || i == MAX_STEPS) return found;
      (found.gap.size * a.gap.size > 0 ? a : b) = found;
      next = found.t - found.gap.size / found.getSlope();
      if (!(next > a.t && next < b.t)) next = (a.t + b.t) / 2;
    }
  }

  bool isNear(Place const& place) const { return std::abs(place.gap.size) <= m_tol; }

  // While a curve that crosses or touches the surface is within the tolerance, it is farther off than half of that for at
  // least a tenth of the way. One that lies on the surface is not.
  bool isOverlap(int first, int last) {
    double length = 0;
    for (int i = first; i < last; ++i) length += vecDist(m_path[i].pnt, m_path[i + 1].pnt);
    if (length <= std::sqrt(m_tol)) return false;
    double const start = m_path[first].isLinked ? findExit(m_path[first], m_path[first - 1]) : m_path[first].t;
    double const end = last + 1 < m_path.size() && m_path[last + 1].isLinked ? findExit(m_path[last], m_path[last + 1])
                                                                             : m_path[last].t;
    constexpr int NUM_LOOKS = 40;
    int numOff = 0;
    for (int i = 0; i < NUM_LOOKS; ++i)
      numOff += std::abs(measuredPlaceAt(std::lerp(start, end, (i + 0.5) / NUM_LOOKS)).gap.size) > m_tol / 2;
    return numOff <= NUM_LOOKS / 20;
  }

  // The parameter at which the curve leaves the tolerance.
  double findExit(Place const& near, Place const& off) {
    double inside = near.t, outside = off.t;
    for (int i = 0; i < 10; ++i) {
      double const middle = (inside + outside) / 2;
      (isNear(measuredPlaceAt(middle)) ? inside : outside) = middle;
    }
    return inside;
  }

  // Along a stretch within the tolerance the curve meets the surface, once or more often, or passes nearest to it.
  void addContacts(int first, int last) {
    auto const meets = [&](int i) { return std::abs(m_path[i].gap.size) <= MEETING_GAP; };
    int nearest = first;
    for (int i = first; i <= last; ++i)
      if (std::abs(m_path[i].gap.size) < std::abs(m_path[nearest].gap.size)) nearest = i;
    if (!meets(nearest)) return addContact(m_path[nearest]);
    for (int i = first; i <= last; ++i) {
      if (!meets(i)) continue;
      int end = i;
      for (int k = i + 1; k <= last && vecDist(m_path[i].pnt, m_path[k].pnt) <= std::sqrt(m_tol); ++k)
        if (meets(k)) end = k;
      addContact(m_path[(i + end) / 2]);
      i = end;
    }
  }

  void addContact(Place const& place) {
    UV uv;
    Err const err = m_surface.projectPntToSurf(place.pnt - place.gap.way * place.gap.size, uv);
    if (err && err != ERR_SINGULAR) m_hasFailed = true;
    m_contacts->append({place.t, place.pnt, uv});
  }

  Surface const& m_surface;
  GCurve const& m_curve;
  Arr<SurfaceCurveContact>* m_contacts;
  SurfaceGap const m_gap;
  double const m_tol = TessEpsCntrl().getVertexEps();

  XYZ m_clearCentre;  // of a ball that holds nothing of the surface
  double m_clearRadius = 0;
  Arr<Place> m_path;  // all of the curve that lies near the surface
  bool m_hasFailed = false;
};

}

CompareSetResult findSurfaceCurveContacts(Surface const& surface, GCurve const& curve, double const* range,
                                          Arr<SurfaceCurveContact>* contacts) {
  contacts->clear();
  return ContactSearch(surface, curve, contacts).run(range);
}
