#include "curves/loops/LoopSurroundings.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "curves/distance/LineSegments.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/analytic/GArc.h"

LoopSurroundings::LoopSurroundings(CurveLoop const& loop, double distance, XYZ const& normal, double trace)
    : m_distance(std::abs(distance) - CurveLoop::getGapTol()),
      m_trace(trace),
      m_normal(distance < 0 ? -normal : normal) {
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    Outline box;
    if (!curve || !curve->getBoundingBoxDirectly(&box)) continue;
    box.addMargin(m_distance);
    m_zones.push_back({curve.get(), box, 0});
  }
  std::sort(m_zones.begin(), m_zones.end(),
            [](Zone const& a, Zone const& b) { return a.box.m_min[0] < b.box.m_min[0]; });
  double farthest = -UNSET_DOUBLE;
  for (Zone& zone : m_zones) zone.farthest = farthest = std::max(farthest, zone.box.m_max[0]);
}

bool LoopSurroundings::touch(CurveLoop const& offset) const {
  auto const& sides = offset.getCurves();
  return m_distance > 0 && std::any_of(sides.begin(), sides.end(), [&](auto const& side) { return touch(*side); });
}

template <class Predicate>
bool LoopSurroundings::anyZoneIn(Outline const& box, Predicate isWanted) const {
  auto zone = std::upper_bound(m_zones.begin(), m_zones.end(), box.m_max[0],
                               [](double x, Zone const& zone) { return x < zone.box.m_min[0]; });
  while (zone != m_zones.begin() && (--zone)->farthest >= box.m_min[0])
    if (zone->box.intersects(box) && isWanted(*zone)) return true;
  return false;
}

// Lines and concentric arcs tell at once how near they come; 0 for others.
static double getLeastDist(GCurve const& a, GCurve const& b) {
  if (a.curveType() == GCT_LINE && b.curveType() == GCT_LINE) {
    XYZ ends[4];
    a.getEnds(ends[0], ends[1]);
    b.getEnds(ends[2], ends[3]);
    double fractions[2];
    return findNearestOnSegments(ends[0], ends[1], ends[2], ends[3], fractions);
  }
  if (a.curveType() != GCT_ARC || b.curveType() != GCT_ARC) return 0;
  auto const &arcA = static_cast<GArc const&>(a), &arcB = static_cast<GArc const&>(b);
  return vecDist(arcA.getCenter(), arcB.getCenter()) > DOUBLE_EPS ? 0 : std::abs(arcA.getRadius() - arcB.getRadius());
}

bool LoopSurroundings::touch(GCurve const& side) const {
  Outline box;
  if (!side.getBoundingBoxDirectly(&box)) return false;
  double const length = side.approxLength();
  return anyZoneIn(
      box, [&](Zone const& zone) { return getLeastDist(side, *zone.curve) < m_distance && touch(side, length, zone); });
}

static constexpr int NUM_STEPS = 8;

// Looks at places that are no farther apart than the distance, but for those that one before them shows to be clear.
bool LoopSurroundings::touch(GCurve const& side, double length, Zone const& zone) const {
  // The parameters of other curves run unevenly. Those curves never get miles long.
  bool const isEven = side.curveType() == GCT_LINE || side.curveType() == GCT_ARC;
  double const mostSteps = isEven ? 1e9 : 1000;
  if (!isEven && runsAlongside(side, zone)) return false;
  double const numSteps = NUM_STEPS * std::ceil(std::clamp(length / m_distance, 1.0, mostSteps) / NUM_STEPS);
  double const longestStep = (isEven ? 1 : 2) * length / numSteps;
  for (double step = 0; step <= numSteps;) {
    double const clearance = getClearance(side, step / numSteps, zone);
    if (clearance < 0) return true;
    step += std::max(1.0, std::floor(clearance / longestStep));
  }
  return false;
}

// Keeps the distance all along, as from the curve that the side comes from.
bool LoopSurroundings::runsAlongside(GCurve const& side, Zone const& zone) const {
  for (int step = 1; step < NUM_STEPS; ++step) {
    double const clearance = getClearance(side, double(step) / NUM_STEPS, zone);
    if (clearance < 0 || clearance > 2 * CurveLoop::getGapTol()) return false;
  }
  return true;
}

bool LoopSurroundings::bury(GCurve const& side) const {
  for (int step = 1; step < NUM_STEPS; ++step)
    if (!buryAt(side, double(step) / NUM_STEPS)) return false;
  return true;
}

bool LoopSurroundings::buryAt(GCurve const& side, double param) const {
  XYZ pnt;
  side.evaluate(true, param, pnt);
  return anyZoneIn(Outline(pnt, pnt), [&](Zone const& zone) { return getClearance(side, param, zone) < 0; });
}

// How much farther than the distance a place of the side is at least away; below 0: it is too near.
double LoopSurroundings::getClearance(GCurve const& side, double param, Zone const& zone) const {
  XYZ pnt;
  side.evaluate(true, param, pnt);
  double fromBox = 0;
  for (int i = 0; i < 3; ++i) fromBox = std::max({fromBox, zone.box.m_min[i] - pnt[i], pnt[i] - zone.box.m_max[i]});
  double t, dist;
  if (fromBox > 0 || zone.curve->invertPoint(pnt, &t, &dist)) return fromBox;
  double const clearance = dist - m_distance;
  if (clearance >= 0 || clearance < -m_trace) return clearance;

  // Sides that face each other would cross, but behind a side a trace does no harm.
  XYZ foot, tangent, outwards;
  zone.curve->evaluate(false, t, foot);
  side.evaluate(true, param, nullptr, nullptr, nullptr, tangent);
  bool const isFacing = vecCrossUnit(tangent, m_normal, outwards) || vecDot(foot - pnt, outwards) > dist / 2;
  return isFacing ? clearance : 0;
}
