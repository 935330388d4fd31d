// Curves of any kinds with each other: chords that come near each other show where to refine.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveChords.h"
#include "curves/CurveKind.h"
#include "curves/compare/CurveOverlaps.h"
#include "curves/crossings/CurveContactSolver.h"
#include "curves/crossings/CurveIntersectionWorkers.h"
#include "curves/crossings/CurvePair.h"
#include "curves/distance/LineSegments.h"
#include "pictor/curves/GCurve.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

// Chords turn by up to 15 degrees each. At a greater angle than both together two curves can't cross twice along them.
constexpr double SHALLOW_SINE = 0.5;

class ContactSearch {
 public:
  explicit ContactSearch(CurvePair const& pair)
      : m_pair(pair),
        m_sides{pair.first, pair.second},
        m_solver(*pair.first.curve, *pair.second.curve),
        m_tol(pair.getTol(TessEpsCntrl().getVertexEps())),
        m_reach(2 * TessEpsCntrl().getTessTol() + m_tol) {}

  CompareSetResult run() {
    if (areApart()) return CSR_DISJOINT;
    if (Err const err = makeChords()) return err == ERR_OUTSIDE ? CSR_DISJOINT : CSR_FAILURE;
    searchParts(m_chords[0].getWhole(), m_chords[1].getWhole());
    if (m_runTogether) return m_pair.getOverlapResult();
    settleMeetings();
    searchEnds();
    report();
    return m_contacts.empty() ? CSR_DISJOINT : CSR_POINTS;
  }

 private:
  struct Found {
    CurveContact contact;
    XYZ pnt;
  };

  // A start of the refinement at which the curves are within the tolerance already.
  struct Meeting {
    Found place;
    double gap;
  };

  // Most pairs are told apart by their boxes, which cost much less than chords.
  bool areApart() const {
    Outline boxes[2];
    for (int side = 0; side < 2; ++side) {
      double range[2];
      GCurve const& curve = *m_sides[side].curve;
      if (!m_sides[side].withinBounds || curve.getGeomParamRange(range) ||
          curve.computeSegmentBBox(range[0], range[1], boxes[side].m_min, boxes[side].m_max))
        return false;
    }
    return !boxes[0].intersects(boxes[1], m_tol);
  }

  // A curve without ends is followed where the other one is.
  Err makeChords() {
    bool const isEndless[2] = {CurveChords::isEndless(m_sides[0]), CurveChords::isEndless(m_sides[1])};
    int const follower = isEndless[0] ? 0 : 1;
    CurveChords &first = m_chords[1 - follower], &second = m_chords[follower];
    if (Err const err = first.init(m_sides[1 - follower])) return err;
    Outline reach = first.getBox(first.getWhole());
    reach.addMargin(m_reach);
    if (Err const err = second.init(m_sides[follower], isEndless[0] != isEndless[1] ? &reach : nullptr)) return err;
    auto const getSize = [](CurveChords const& chain) { return chain.getBox(chain.getWhole()).getDiagonalLength(); };
    if (std::min(getSize(first), getSize(second)) > DOUBLE_EPS) return ERR_SUCCESS;
    A_WARN(5, "Degenerate input curve for intersectComplexCurveWithCurve.");
    return ERR_SINGULAR;
  }

  void searchParts(CurveChords::Part const& a, CurveChords::Part const& b) {
    if (m_runTogether || !m_chords[0].getBox(a).intersects(m_chords[1].getBox(b), m_reach)) return;
    if (a.isLeaf() && b.isLeaf()) return compareLeaves(a, b);
    bool const splitsFirst = a.count >= b.count;
    for (int k = 0; k < 2; ++k) searchParts(splitsFirst ? a.getHalf(k) : a, splitsFirst ? b : b.getHalf(k));
  }

  void compareLeaves(CurveChords::Part const& a, CurveChords::Part const& b) {
    double const(*first)[3] = m_chords[0].getPoints(a);
    double const(*second)[3] = m_chords[1].getPoints(b);
    for (int i = 0; i < a.count; ++i) {
      Outline chord;
      chord.addPoint(first[i]);
      chord.addPoint(first[i + 1]);
      if (!chord.intersects(m_chords[1].getBox(b), m_reach)) continue;
      for (int j = 0; j < b.count; ++j) {
        double fractions[2];
        if (findNearestOnSegments(first[i], first[i + 1], second[j], second[j + 1], fractions) > m_reach) continue;
        CurveContact const start = {
            {m_chords[0].getParam(a.first + i + fractions[0]), m_chords[1].getParam(b.first + j + fractions[1])}};
        for (int side = 0; side < 2; ++side)
          for (int end = 0; end < 2; ++end)
            if (start.params[side] == m_chords[side].getRange()[end]) m_isNearEnd[side][end] = true;
        refine(start);
      }
    }
  }

  void refine(CurveContact const& start) {
    CurvePlace const first(*m_sides[0].curve, start.params[0]), second(*m_sides[1].curve, start.params[1]);
    XYZ cross;
    vecCross(first.tangent, second.tangent, cross);
    if (cross.length() < SHALLOW_SINE) {
      CurveContact tangency = start;
      if (!m_solver.findTangency(&tangency)) {
        examineTangency(tangency);
      } else {
        checkOverlap(start, first, second);
      }
    }
    CurveContact crossing = start;
    if (!m_solver.findCrossing(&crossing)) add(crossing);
    double const gap = vecDist(first.pnt, second.pnt);
    if (gap <= m_tol) m_meetings.append({{start, first.pnt}, gap});
  }

  // Between two crossings the curves face each other in parallel. Within the tolerance that is where they touch.
  void examineTangency(CurveContact const& tangency) {
    CurvePlace const first(*m_sides[0].curve, tangency.params[0]), second(*m_sides[1].curve, tangency.params[1]);
    checkOverlap(tangency, first, second);
    XYZ const gap = second.pnt - first.pnt, bend = second.curvature - first.curvature;
    // The gap closes at this distance to both sides, if the curves bend towards each other.
    double const closing = -vecDot(gap, bend) / vecDot(bend, bend);
    double const halfWidth = closing > 0 ? std::sqrt(2 * closing) : 0;
    if (gap.length() <= m_tol && 2 * halfWidth <= std::sqrt(m_tol)) {
      add(tangency);
    } else if (halfWidth > 0) {
      double const sense = vecDot(first.tangent, second.tangent) > 0 ? 1 : -1;
      for (double const way : {-halfWidth, halfWidth}) {
        CurveContact crossing = {
            {tangency.params[0] + way / first.speed, tangency.params[1] + sense * way / second.speed}};
        if (!m_solver.findCrossing(&crossing)) add(crossing);
      }
    }
  }

  // Curves that bend alike where they touch may share a whole stretch.
  void checkOverlap(CurveContact const& contact, CurvePlace const& first, CurvePlace const& second) {
    double const lengths[2] = {first.speed * m_chords[0].getStep(), second.speed * m_chords[1].getStep()};
    int const shorter = lengths[0] <= lengths[1] ? 0 : 1;
    double const parting = vecDist(first.curvature, second.curvature) * lengths[shorter] * lengths[shorter] / 8;
    if (m_runTogether || !(vecDist(first.pnt, second.pnt) <= m_tol && parting <= m_tol)) return;
    if (!m_hasCheckedEnds) m_runTogether = shareStretchFromEnd();
    m_hasCheckedEnds = true;
    if (!m_runTogether) m_runTogether = stayTogether(shorter, contact.params[shorter]);
  }

  bool shareStretchFromEnd() const {
    Owner<GCurve> bound[2];
    for (int side = 0; side < 2; ++side) {
      bound[side] = m_sides[side].curve->copy();
      if (!bound[side]) return false;
      if (!m_sides[side].withinBounds) bound[side]->boundCurve(m_chords[side].getRange());
    }
    Arr<Interval> overlaps[2];
    (void)findCurveOverlaps(bound[0].get(), bound[1].get(), m_tol, false, &overlaps[0], &overlaps[1]);
    return !overlaps[0].empty();
  }

  // Over several chords both ways, and as closely as splines are fitted: a mere contact has parted by then.
  bool stayTogether(int side, double param) const {
    double const distance = 5 * m_chords[side].getStep();
    for (double const place : {param - distance, param + distance}) {
      double pnt[3], dist = UNSET_DOUBLE;
      if (place < m_chords[side].getRange()[0] || place > m_chords[side].getRange()[1]) return false;
      m_sides[side].curve->evaluate(false, place, pnt);
      (void)m_sides[1 - side].curve->projectPoint(pnt, nullptr, nullptr, /*normalized=*/false, &dist);
      if (!(dist <= 0.1 * m_tol)) return false;
    }
    return true;
  }

  // Where curves touch and bend alike no equation tells the place. The closest ones seen have to do.
  void settleMeetings() {
    std::stable_sort(m_meetings.begin(), m_meetings.end(),
                     [](Meeting const& a, Meeting const& b) { return a.gap < b.gap; });
    for (Meeting const& meeting : m_meetings) {
      bool const isExplained = std::any_of(m_contacts.begin(), m_contacts.end(),
                                           [&](Found const& known) { return areJoined(known, meeting.place); });
      if (!isExplained) add(meeting.place.contact);
    }
  }

  // An end that only just reaches the other curve, along it, leads to no crossing.
  void searchEnds() {
    for (int side = 0; side < 2; ++side)
      for (int end = 0; end < 2; ++end) {
        if (!m_sides[side].withinBounds || !m_isNearEnd[side][end]) continue;
        XYZ pnt;
        m_sides[side].curve->getEnd(end, pnt);
        bool const hasContact = std::any_of(m_contacts.begin(), m_contacts.end(), [&](Found const& found) {
          return vecDist(found.pnt, pnt) <= std::sqrt(m_tol);
        });
        CurveContact contact;
        contact.params[side] = m_sides[side].curve->getEndParam(end);
        if (!hasContact && !m_sides[1 - side].curve->projectPoint(pnt, nullptr, &contact.params[1 - side]))
          add(contact);
      }
  }

  void add(CurveContact contact) {
    XYZ pnts[2];
    for (int side = 0; side < 2; ++side) {
      m_sides[side].curve->adjustParamForPeriodicities(&contact.params[side]);
      m_sides[side].curve->evaluate(false, contact.params[side], pnts[side]);
    }
    if (!(vecDist(pnts[0], pnts[1]) <= m_tol) || !m_chords[0].holds(contact.params[0], m_tol) ||
        !m_chords[1].holds(contact.params[1], m_tol))
      return;
    Found const found = {contact, pnts[0]};
    if (!isKnown(found)) m_contacts.insert(findFrom(contact.params[0]), found);
  }

  // The first contact at or beyond a parameter of the first curve.
  int findFrom(double param) const {
    auto const isBefore = [](Found const& found, double limit) { return found.contact.params[0] < limit; };
    return int(std::lower_bound(m_contacts.begin(), m_contacts.end(), param, isBefore) - m_contacts.begin());
  }

  bool isKnown(Found const& found) const {
    if (m_contacts.empty()) return false;
    double const param = found.contact.params[0];
    double const window = 4 * std::sqrt(m_tol) / CurvePlace(*m_sides[0].curve, param).speed;
    for (int i = findFrom(param - window); i < m_contacts.size(); ++i) {
      if (m_contacts[i].contact.params[0] > param + window) break;
      if (isSame(m_contacts[i], found)) return true;
    }
    return isSame(m_contacts.front(), found) || isSame(m_contacts.back(), found);  // across the seam
  }

  // One intersection, found twice or on both sides of a place where the curves touch within the tolerance.
  bool isSame(Found const& a, Found const& b) const {
    return vecDist(a.pnt, b.pnt) <= std::sqrt(m_tol) && areJoined(a, b);
  }

  // Whether the curves stay together from one place to the other.
  bool areJoined(Found const& a, Found const& b) const {
    double const dist = vecDist(a.pnt, b.pnt);
    XYZ middles[2];
    bool isAtSeam = false;
    for (int side = 0; side < 2; ++side) {
      GCurve const& curve = *m_sides[side].curve;
      CurveChords const& chain = m_chords[side];
      double const from = a.contact.params[side], to = b.contact.params[side];
      double const apart = std::abs(to - from), apartAcrossSeam = chain.getRange()[1] - chain.getRange()[0] - apart;
      bool const leadsAcrossSeam = apartAcrossSeam < apart && chain.isClosed(m_tol);
      double const length = CurvePlace(curve, from).speed * (leadsAcrossSeam ? apartAcrossSeam : apart);
      if (length > 2 * (dist + m_tol)) return false;  // the curve comes here twice
      isAtSeam |= leadsAcrossSeam;
      curve.evaluate(false, (from + to) / 2, middles[side]);
    }
    return isAtSeam ? dist <= m_tol : vecDist(middles[0], middles[1]) <= m_tol;
  }

  // In the order of the curve that has no closed form, the first one if neither has.
  void report() {
    bool const secondLeads =
        getCurveKind(*m_sides[0].curve) != CurveKind::general && getCurveKind(*m_sides[1].curve) == CurveKind::general;
    if (secondLeads)
      std::sort(m_contacts.begin(), m_contacts.end(),
                [](Found const& a, Found const& b) { return a.contact.params[1] < b.contact.params[1]; });
    for (Found const& found : m_contacts) m_pair.append(found.contact.params[0], found.contact.params[1], found.pnt);
  }

  CurvePair const& m_pair;
  IntersectedCurve const m_sides[2];
  CurveContactSolver m_solver;
  double const m_tol;
  double const m_reach;  // chords that lie farther apart belong to curves that don't meet there
  CurveChords m_chords[2];
  Arr<Found> m_contacts;  // along the first curve
  Arr<Meeting> m_meetings;
  bool m_isNearEnd[2][2] = {};
  bool m_hasCheckedEnds = false;
  bool m_runTogether = false;
};

}

CompareSetResult intersectGeneralCurves(CurvePair const& pair) { return ContactSearch(pair).run(); }
