// The band along a loop that its offset must keep clear of.
#pragma once

#include <vector>

#include "basalt/Geometry.h"

class CurveLoop;
class GCurve;

// All places that are nearer to the loop than the distance of the offset, which the loop must outlive.
class LoopSurroundings {
 public:
  // Behind a side, where the two never cross, the loop may be nearer by a trace.
  LoopSurroundings(CurveLoop const& loop, double distance, XYZ const& normal, double trace);

  // These look at some places along the sides.
  bool touch(CurveLoop const& offset) const;
  bool bury(GCurve const& side) const;  // all of it, but perhaps its ends
  bool buryAt(GCurve const& side, double param) const;

 private:
  struct Zone {
    GCurve const* curve;
    Outline box;
    double farthest;  // the highest x up to here
  };

  bool touch(GCurve const& side) const;
  bool touch(GCurve const& side, double length, Zone const& zone) const;
  bool runsAlongside(GCurve const& side, Zone const& zone) const;
  double getClearance(GCurve const& side, double param, Zone const& zone) const;
  template <class Predicate>
  bool anyZoneIn(Outline const& box, Predicate isWanted) const;

  double m_distance, m_trace;
  XYZ m_normal;               // seen from its tip, an offset runs with the loop on its left
  std::vector<Zone> m_zones;  // by their lowest x
};
