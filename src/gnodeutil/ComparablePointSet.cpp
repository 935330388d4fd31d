/*
 * Keeps points in a map ordered by grid cells and finds close ones by distance. Two points within
 * the tolerance can lie in neighbouring cells, so equal keys aren't enough: lookups start a
 * tolerance below the point and walk up the map, testing real distances. addPoint and
 * getAssociatedValues enter points by this search, and compare runs it from each set against the
 * other. Beside the map there is a box that addPoint alone widens and doBoundingBoxesMatch alone
 * reads.
 */
#include "gnodeutil/ComparablePointSet.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"

static char const A_SOURCE[] = "XyzUtils";

double ComparablePointSet::getTolerance() { return TessDefaults::VertexEps; }

// Far apart, the coordinates decide as they are; otherwise both are cut to multiples of the
// tolerance. With a tolerance t, 1.1t and 1.9t are equal, while 0.9t comes before 1.1t although
// these two are closer.
static int compareCoordinates(double p, double q) {
  double const tol = TessDefaults::VertexEps;
  double const difference = q - p;
  if (std::abs(difference) > 2 * tol) return difference > 0 ? -1 : 1;
  double const snapped = (q - std::fmod(q, tol)) - (p - std::fmod(p, tol));
  // Snapped values differ by whole tolerances, apart from rounding, so half of one tells equal
  // cells from different ones.
  if (std::abs(snapped) <= tol / 2) return 0;
  return snapped > 0 ? -1 : 1;
}

bool XyzLt::operator()(XYZ const& p, XYZ const& q) const {
  for (int i = 0; i < 3; ++i)
    if (int const order = compareCoordinates(p[i], q[i])) return order < 0;
  return false;
}

bool ComparablePointSet::areClose(XYZ const& p, XYZ const& q) {
  return vecDistSqr(p, q) <= getTolerance() * getTolerance();
}

ComparablePointSet::Iterator ComparablePointSet::lowerBoundIterator(XYZ const& pnt) const {
  double const tol = getTolerance();
  // A close point is at most one tolerance lower in each coordinate, so none can order before this
  // key.
  return m_points.lower_bound(pnt - XYZ(tol, tol, tol));
}

bool ComparablePointSet::findWithTol(XYZ const& pnt, Iterator* found) const {
  for (Iterator it = lowerBoundIterator(pnt); it != m_points.end(); ++it) {
    // Keys run by x first, but only cell by cell; the second tolerance leaves room for that.
    if (pnt.x + 2 * getTolerance() < it->first.x) return false;
    if (!areClose(it->first, pnt)) continue;
    if (found) *found = it;
    return true;
  }
  return false;
}

bool ComparablePointSet::previousPointWithinTol(XYZ const& pnt) const {
  for (Iterator it = lowerBoundIterator(pnt); it != m_points.end() && XyzLt()(it->first, pnt); ++it)
    if (areClose(it->first, pnt)) return true;
  return false;
}

void ComparablePointSet::addPoint(XYZ pnt, void const* value) {
  if (!pnt.isFinite()) {
    A_WARN(8, "Bad point in addPoint().");
    return;
  }
  // The box takes the point as given, also when its value joins the list of a nearby key.
  m_box.addPoint(pnt);
  Iterator found;
  m_points[findWithTol(pnt, &found) ? found->first : pnt].append(value);
}

Arr<void const*> const& ComparablePointSet::getAssociatedValues(XYZ& pnt) {
  // As a key it would equal every other point.
  static Arr<void const*> const none;
  if (std::isnan(pnt.x) || std::isnan(pnt.y) || std::isnan(pnt.z)) return none;
  Iterator found;
  // A point entered here counts in size() but doesn't widen m_box.
  return findWithTol(pnt, &found) ? found->second : m_points[pnt];
}

bool ComparablePointSet::comparePointsToOther(ComparablePointSet const& other, Arr<XYZ>* missing,
                                              Arr<XYZ>* found) const {
  bool hasAll = true;
  for (Iterator it = m_points.begin(); it != m_points.end();) {
    XYZ const& pnt = it->first;
    bool const isThere = other.findWithTol(pnt);
    hasAll = hasAll && isThere;
    Arr<XYZ>* const list = isThere ? found : missing;
    if (list && !previousPointWithinTol(pnt)) list->append(pnt);
    // Steps over the keys right after pnt that are close to it, without looking them up in the
    // other set.
    do ++it;
    while (it != m_points.end() && areClose(it->first, pnt));
  }
  return hasAll;
}

void ComparablePointSet::listPoints(Arr<XYZ>* out) const {
  if (!out) return;
  for (auto const& [pnt, values] : m_points) {
    if (pnt.isFinite())
      out->append(pnt);
    else
      A_WARN(8, "CPS::compare() encounterd a bad point.");
  }
}

bool ComparablePointSet::compare(ComparablePointSet& a, ComparablePointSet& b, Arr<XYZ>* missingFromB,
                                 Arr<XYZ>* missingFromA, Arr<XYZ>* common) {
  if (a.size() && b.size()) {
    bool const hasBAll = a.comparePointsToOther(b, missingFromB, common);
    // No list for the common points here, as the first pass has already filled it.
    bool const hasAAll = b.comparePointsToOther(a, missingFromA, nullptr);
    return hasBAll && hasAAll;
  }
  a.listPoints(missingFromB);
  b.listPoints(missingFromA);
  return !a.size() && !b.size();
}

void ComparablePointSet::doBoundingBoxesMatch(ComparablePointSet& a, ComparablePointSet& b, double* distance,
                                              double* mismatch) {
  *distance = *mismatch = 0;
  Outline const &boxA = a.m_box, &boxB = b.m_box;
  if (boxA.isEmpty() && boxB.isEmpty()) return;
  if (boxA.isEmpty() || boxB.isEmpty()) {
    *distance = 1e30;
    *mismatch = 1e28;
    return;
  }
  double const tol = getTolerance();
  XYZ between;
  double size = 0, difference = 0;
  for (int i = 0; i < 3; ++i) {
    between[i] = (boxA.m_min[i] + boxA.m_max[i]) / 2 - (boxB.m_min[i] + boxB.m_max[i]) / 2;
    if (std::abs(between[i]) < tol) between[i] = 0;
    double const sizeA = boxA.m_max[i] - boxA.m_min[i], sizeB = boxB.m_max[i] - boxB.m_min[i];
    size += sizeA;
    // Extents of 2, 3, 5 against 2, 3, 6 give 1 / 10 = 0.1. Only the size of a counts: swapped, it
    // is 1 / 11.
    if (std::abs(sizeA - sizeB) > tol) difference += std::abs(sizeA - sizeB);
  }
  *distance = between.length();
  *mismatch = size > 3 * tol ? difference / size : 1.0;
}
