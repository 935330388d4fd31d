/*
 * Turns rough parameter pairs into a clean list of contacts, or finds that the curves share a
 * stretch. Each candidate is first tested for a shared stretch, then refined, and lands among the
 * accepted points, among the meetings or nowhere. Once a shared stretch is known, further work on
 * points is pointless and the report gives only the overlap result. Otherwise the report merges
 * what was found more than once, adds meetings that no point accounts for, and writes to the pair.
 * Parameters and points lie in parallel arrays that must change together.
 */
#include "curves/crossings/CurveContacts.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "curves/compare/CurveOverlaps.h"
#include "curves/crossings/IntersectionPoints.h"
#include "curves/crossings/RefineCurveIntersection.h"
#include "pictor/curves/GCurve.h"

CurveContacts::CurveContacts(CurvePair const& pair, CurveChords const* chords1, CurveChords const* chords2,
                             int pointSide, double const* projDir)
    : m_pair(pair),
      m_sides{pair.first, pair.second},
      m_chords{chords1, chords2},
      m_pointSide(pointSide),
      m_projDir(projDir),
      m_tol(pair.getTol(TessEpsCntrl().getVertexEps())) {}

XYZ CurveContacts::getPoint(int side, double param) const {
  XYZ pnt;
  m_sides[side].curve->evaluate(false, param, pnt);
  return pnt;
}

double CurveContacts::getGap(double const params[2]) const {
  return vecDist(getPoint(0, params[0]), getPoint(1, params[1]));
}

void CurveContacts::addCandidate(double t1, double t2) {
  double const start[2] = {t1, t2}, gapAtStart = getGap(start);
  bool const isExact = gapAtStart < DOUBLE_EPS;
  checkSharedStretch(start);
  if (m_runTogether) return;

  double refined[2] = {t1, t2}, gap = 0;
  bool const isRefined = !refineProjectedCurveIntersection(m_sides[0].curve, m_sides[1].curve, m_projDir, &refined[0],
                                                           &refined[1], m_pair.tols, /*point=*/nullptr, &gap);
  // A start that was exact already is kept if the refinement has moved to a place with a wider
  // gap.
  if (isRefined && accepts(0, refined[0]) && accepts(1, refined[1])) {
    accept(isExact && gap > DOUBLE_EPS ? start : refined);
  } else if (accepts(0, t1) && accepts(1, t2)) {
    // If the refinement succeeded but left the bounds, a start that is merely near is dropped,
    // since its crossing lies outside. Only a failed refinement makes it a meeting.
    if (isExact)
      accept(start);
    else if (!isRefined && gapAtStart <= m_tol)
      m_meetings.append({{t1, t2}, gapAtStart});
  }
}

// A place beyond an end counts as long as it is within the tolerance of that end.
bool CurveContacts::accepts(int side, double param) const {
  IntersectedCurve const& searched = m_sides[side];
  if (searched.accepts(param)) return true;
  XYZ const pnt = getPoint(side, param);
  searched.curve->adjustParamForPeriodicities(&param);
  if (searched.accepts(param)) return true;
  XYZ ends[2];
  searched.curve->getEnds(ends[0], ends[1]);
  return std::min(vecDist(pnt, ends[0]), vecDist(pnt, ends[1])) <= m_tol;
}

void CurveContacts::accept(double const params[2]) {
  for (int side = 0; side < 2; ++side) {
    double param = params[side];
    m_sides[side].curve->adjustParamForPeriodicities(&param);
    m_params[side].append(param);
    // Just one side supplies the point, so that there is one point for each pair of parameters.
    if (side == m_pointSide) m_points.append(getPoint(side, param));
  }
}

void CurveContacts::remove(int i) {
  for (Arr<double>& params : m_params) params.remove(i);
  m_points.remove(i);
}

// Curves that bend alike where they touch may share a whole stretch.
void CurveContacts::checkSharedStretch(double const start[2]) {
  constexpr double SHALLOW_SINE = 0.1;  // chords lead to places that are some way apart along the curves
  struct {
    XYZ pnt, deriv, bend;
  } places[2];
  double params[2] = {start[0], start[1]};
  auto const look = [&](int side) {
    XYZ deriv2;
    m_sides[side].curve->evaluate(false, params[side], places[side].pnt, places[side].deriv, deriv2);
    (void)GCurve::curvature(places[side].deriv, deriv2, nullptr, nullptr, places[side].bend);
  };
  look(0);
  look(1);
  XYZ cross;
  vecCross(places[0].deriv, places[1].deriv, cross);
  // The sine of 0.1 allows about 5.7 degrees between the curves, in the same or in opposite
  // directions.
  if (cross.length() > SHALLOW_SINE * places[0].deriv.length() * places[1].deriv.length()) return;
  double dist = UNSET_DOUBLE;
  (void)m_sides[1].curve->projectPoint(places[0].pnt, nullptr, &params[1], /*normalized=*/false, &dist);
  if (!(dist <= m_tol)) return;
  look(1);

  double lengths[2];
  // A curve without chords gets an unset length, so that the side chosen below is one that has
  // chords, which stayTogether needs.
  for (int side = 0; side < 2; ++side)
    lengths[side] = m_chords[side] ? places[side].deriv.length() * m_chords[side]->getStep() : UNSET_DOUBLE;
  int const shorter = lengths[0] <= lengths[1] ? 0 : 1;
  // An arc rises above its chord by curvature times length squared over 8. A difference in bend of
  // 0.01 over a chord of length 2 parts the curves by 0.005.
  double const parting = vecDist(places[0].bend, places[1].bend) * lengths[shorter] * lengths[shorter] / 8;
  if (!(parting <= m_tol)) return;
  // This test doesn't depend on the candidate, so once is enough for all of them.
  if (!m_hasCheckedEnds) m_runTogether = shareStretchFromEnd();
  m_hasCheckedEnds = true;
  if (!m_runTogether) m_runTogether = stayTogether(shorter, params[shorter]);
}

bool CurveContacts::shareStretchFromEnd() const {
  Owner<GCurve> bound[2];
  for (int side = 0; side < 2; ++side) {
    // The bounds are set on copies, as the curves themselves belong to the caller.
    bound[side] = m_sides[side].curve->copy();
    if (!bound[side]) return false;
    if (m_sides[side].withinBounds) continue;
    if (m_chords[side]) {
      bound[side]->boundCurve(m_chords[side]->getRange());
    } else {
      // What isn't cut goes on as far as the other curve reaches.
      CurveChords const& other = *m_chords[1 - side];
      Outline const box = other.getBox();
      double foot;
      (void)m_sides[side].curve->projectPoint((box.getMinimumPoint() + box.getMaximumPoint()) * 0.5, nullptr, &foot);
      // On a cyclic parameter PI to both sides makes a full turn. Otherwise a foot at 3 and a
      // diagonal of 10 give the range from -7 to 13.
      double const reach = m_sides[side].curve->isParamCyclic() ? PI : box.getDiagonalLength();
      bound[side]->boundCurve(foot - reach, foot + reach);
    }
  }
  Arr<Interval> overlaps[2];
  (void)findCurveOverlaps(bound[0].get(), bound[1].get(), m_tol, false, &overlaps[0], &overlaps[1]);
  return !overlaps[0].empty();
}

// Over several chords both ways, and as closely as splines are fitted. Where curves only touch, however flatly, the gap
// grows with the distance.
bool CurveContacts::stayTogether(int side, double param) const {
  CurveChords const& chords = *m_chords[side];
  double const distance = 5 * chords.getStep();
  // Without room for the full distance on both sides there is no proof of a shared stretch.
  if (param - distance < chords.getRange()[0] || param + distance > chords.getRange()[1]) return false;
  auto const getGapAt = [&](double place) {
    double gap = UNSET_DOUBLE;
    (void)m_sides[1 - side].curve->projectPoint(getPoint(side, place), nullptr, nullptr, /*normalized=*/false, &gap);
    return gap;
  };
  for (double const way : {-distance, distance}) {
    double const gap = getGapAt(param + way);
    // A gap that grows evenly doubles from halfway to the full distance, and one that grows with
    // the square becomes four times as wide. Both exceed the factor 1.5, while a steady gap
    // passes.
    if (gap > 0.1 * m_tol || gap > 1.5 * getGapAt(param + way / 2) + DOUBLE_EPS) return false;
  }
  return true;
}

CompareSetResult CurveContacts::report() {
  if (m_runTogether) return m_pair.getOverlapResult();
  // Meetings are settled after all merging, because they are compared with the points that remain.
  if (removeDuplicates() || mergeNearTangencies()) return CSR_FAILURE;
  mergeWideContacts();
  settleMeetings();
  for (int i = 0; i < m_points.size(); ++i) m_pair.append(m_params[0][i], m_params[1][i], m_points[i]);
  return m_points.empty() ? CSR_DISJOINT : CSR_POINTS;
}

// The one that was found last stays.
Err CurveContacts::removeDuplicates() {
  for (int last = m_points.size() - 1; last > 0; --last)
    for (int i = last - 1; i >= 0; --i) {
      int verdict;
      if (Err const err = intersectionPointsAreDuplicates(m_sides[0].curve, m_sides[1].curve, &m_points, getWanted(0),
                                                          getWanted(1), /*normalized1=*/false, /*normalized2=*/false, i,
                                                          last, &verdict, m_pair.tols))
        return err;
      if (verdict != 2) continue;
      remove(i);
      // The removal shifts the later entries down, so the place that stays is now one index lower.
      // With last at 4 and i at 2 it moves to 3.
      --last;
    }
  return ERR_SUCCESS;
}

Err CurveContacts::mergeNearTangencies() {
  for (int last = m_points.size() - 1; last > 0; --last) {
    bool isOne;
    double pnt[3], params[2];
    // Only places next to each other in the order of finding are compared.
    if (Err const err = intersectionIsANearTangency(m_sides[0].curve, m_sides[1].curve, &m_points, getWanted(0),
                                                    getWanted(1), /*normalized1=*/false, /*normalized2=*/false,
                                                    last - 1, last, &isOne, pnt, &params[0], &params[1], m_pair.tols))
      return err;
    if (!isOne) continue;
    std::copy_n(pnt, 3, m_points[last]);
    for (int side = 0; side < 2; ++side) m_params[side][last] = params[side];
    remove(--last);
  }
  return ERR_SUCCESS;
}

// Curves that bend alike where they touch are within the tolerance over some length, and any place there may have come out.
void CurveContacts::mergeWideContacts() {
  // Going backwards keeps the indices still to be visited valid after a removal. One point is left
  // in any case.
  for (int i = m_points.size() - 1; i >= 0 && m_points.size() > 1; --i) {
    double const params[2] = {m_params[0][i], m_params[1][i]};
    if (!curvesAreTangentAt(*m_sides[0].curve, *m_sides[1].curve, params[0], params[1])) continue;
    for (int k = 0; k < m_points.size(); ++k) {
      double const others[2] = {m_params[0][k], m_params[1][k]};
      // A place gives way only to one with a gap no wider than its own. Of two equal ones the
      // later goes, as it is visited first.
      if (k == i || getGap(others) > getGap(params) ||
          !curvesStayTogether(*m_sides[0].curve, *m_sides[1].curve, params, others, m_tol))
        continue;
      remove(i);
      break;
    }
  }
}

// Where no equation tells the place, the closest ones seen have to do.
void CurveContacts::settleMeetings() {
  std::stable_sort(m_meetings.begin(), m_meetings.end(),
                   [](Candidate const& a, Candidate const& b) { return a.gap < b.gap; });
  for (Candidate const& meeting : m_meetings) {
    bool isKnown = false;
    for (int i = 0; i < m_points.size() && !isKnown; ++i) {
      double const known[2] = {m_params[0][i], m_params[1][i]};
      isKnown = curvesStayTogether(*m_sides[0].curve, *m_sides[1].curve, meeting.params, known, m_tol);
    }
    // Accepted meetings join the known points at once, so that wider ones on the same stretch are
    // passed over.
    if (!isKnown) accept(meeting.params);
  }
}
