/*
 * Intersects, merges and sorts intervals and numbers, and finds the whole periods that bring
 * intervals of a periodic parameter together. For the latter, each interval becomes an arc that
 * starts in the first period. The sorted arcs are cut at the widest gap, and those before the cut
 * move up one period.
 */
#include "basalt/planar/Intervals.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace {

// An interval on the circle of one period, moved so that it starts in [0, period).
struct Arc {
  double start, end;
  int index;
  int periodsAdded;
};

bool startsEarlier(Arc const& a, Arc const& b) {
  return a.start < b.start || (a.start == b.start && a.index < b.index);
}

// The first arc after the widest gap, in ascending arcs; -1 when they cover the whole circle.
int findArcAfterGap(std::vector<Arc> const& arcs, double period) {
  // The ends are taken one period back first, so that the gap before the first arc is measured
  // across the seam. With period 10 and arcs 1 to 2 and 8 to 9, reach starts at -1 and the gaps
  // are 2 and 6. The second arc is returned, and the first moves to 11 to 12, for a span of 4.
  double reach = -period;
  for (Arc const& arc : arcs) reach = std::max(reach, arc.end - period);
  // Starting slightly below zero still accepts arcs that fill the circle and overlap by no more
  // than rounding.
  double widest = -DOUBLE_EPS;
  int after = -1;
  for (int i = 0; i < static_cast<int>(arcs.size()); ++i) {
    double const gap = arcs[i].start - reach;
    if (gap > widest || (after < 0 && gap == widest)) {
      widest = gap;
      after = i;
    }
    reach = std::max(reach, arcs[i].end);
  }
  return after;
}

}

bool intersectTwoIntervals(Interval const& a, Interval const& b, double tol, Interval* out) {
  double const lo = std::max(a.m_lo, b.m_lo), hi = std::min(a.m_hi, b.m_hi);
  if (a.isEmpty() || b.isEmpty() || hi < lo - tol) return false;
  // Intervals apart by no more than tol have no common stretch, so the middle of the gap stands
  // for it.
  if (out) *out = hi < lo ? Interval((lo + hi) / 2, (lo + hi) / 2) : Interval(lo, hi);
  return true;
}

void mergeIvls(Arr<Interval>* ivls, double tol, bool) {
  std::vector<Interval> sorted;
  for (Interval const& ivl : *ivls) {
    if (!ivl.isEmpty()) sorted.push_back(ivl);
  }
  std::sort(sorted.begin(), sorted.end(), [](Interval const& a, Interval const& b) { return a.m_lo < b.m_lo; });
  ivls->clear();
  for (Interval const& ivl : sorted) {
    if (!ivls->empty() && ivl.m_lo <= ivls->back().m_hi + tol) {
      // A contained interval must not shorten the joined one: 0 to 5 followed by 1 to 2 stays 0 to
      // 5.
      ivls->back().m_hi = std::max(ivls->back().m_hi, ivl.m_hi);
    } else {
      ivls->append(ivl);
    }
  }
}

Err normalizeIntervalsForPeriodicCoord(Arr<Interval> const& ivls, double period, Arr<int>* periodsToAdd) {
  constexpr double MOST_PERIODS = 1e9;
  if (!periodsToAdd || !(period > DOUBLE_EPS) || !std::isfinite(period)) return ERR_BAD_ARGUMENTS;
  Interval whole;
  std::vector<Arc> arcs;
  for (Interval const& ivl : ivls) {
    double const turns = std::floor(ivl.m_lo / period);
    // The negated comparison also rejects NaN, and the bound keeps the casts to int in range.
    if (ivl.isEmpty() || !(std::fabs(turns) <= MOST_PERIODS)) return ERR_BAD_ARGUMENTS;
    double const start = ivl.m_lo - turns * period;
    arcs.push_back({start, start + ivl.m_hi - ivl.m_lo, static_cast<int>(arcs.size()), -static_cast<int>(turns)});
    whole.add(ivl.m_lo);
    whole.add(ivl.m_hi);
  }

  Arr<int> added(ivls.size());
  if (whole.m_hi - whole.m_lo > period + DOUBLE_EPS) {
    std::sort(arcs.begin(), arcs.end(), startsEarlier);
    int const first = findArcAfterGap(arcs, period);
    if (first < 0) return ERR_NOT_APPLICABLE;
    for (int i = 0; i < static_cast<int>(arcs.size()); ++i) added[arcs[i].index] = arcs[i].periodsAdded + (i < first);
    // The first interval stays where it is.
    int const reference = added[0];
    for (int& count : added) count -= reference;
  }
  // Swapped in only on success, so an error leaves the caller's array untouched.
  periodsToAdd->swap(added);
  return ERR_SUCCESS;
}

void sortDoubleArr(Arr<double>& values) {
  // Values that are no numbers go last: they have no order of their own.
  std::sort(values.begin(), values.end(),
            [](double a, double b) { return a < b || (std::isnan(b) && !std::isnan(a)); });
}
