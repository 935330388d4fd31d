#include "curves/loops/LoopSurroundings.h"

#include <algorithm>

#include "curves/loops/CurveLoop.h"

LoopSurroundings::LoopSurroundings(CurveLoop const& loop, double distance) : m_distance(distance) {
  for (Owner<GCurve> const& curve : loop.getCurves()) {
    Outline box;
    if (!curve || !curve->getBoundingBoxDirectly(&box)) continue;
    box.addMargin(distance);
    m_zones.push_back({curve.get(), box, 0});
  }
  std::sort(m_zones.begin(), m_zones.end(),
            [](Zone const& a, Zone const& b) { return a.box.m_min[0] < b.box.m_min[0]; });
  double farthest = -UNSET_DOUBLE;
  for (Zone& zone : m_zones) zone.farthest = farthest = std::max(farthest, zone.box.m_max[0]);
}

bool LoopSurroundings::contain(XYZ const& pnt) const {
  auto zone = std::upper_bound(m_zones.begin(), m_zones.end(), pnt.x,
                               [](double x, Zone const& zone) { return x < zone.box.m_min[0]; });
  while (zone != m_zones.begin() && (--zone)->farthest >= pnt.x) {
    double t, dist;
    if (zone->box.contains(pnt) && !zone->curve->invertPoint(pnt, &t, &dist) && dist < m_distance) return true;
  }
  return false;
}

static constexpr int NUM_STEPS = 8;

static XYZ getPlace(GCurve const& curve, int step) {
  XYZ pnt;
  curve.evaluate(true, double(step) / NUM_STEPS, pnt);
  return pnt;
}

bool LoopSurroundings::touch(GCurve const& curve) const {
  for (int step = 0; step <= NUM_STEPS; ++step)
    if (contain(getPlace(curve, step))) return true;
  return false;
}

bool LoopSurroundings::bury(GCurve const& curve) const {
  for (int step = 1; step < NUM_STEPS; ++step)
    if (!contain(getPlace(curve, step))) return false;
  return true;
}
