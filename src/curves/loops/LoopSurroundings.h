// The band along a loop that its offsets must keep clear of.
#pragma once

#include <vector>

#include "basalt/Geometry.h"

class CurveLoop;
class GCurve;

// All places that are nearer to the loop than a distance, which the loop must outlive.
class LoopSurroundings {
 public:
  LoopSurroundings(CurveLoop const& loop, double distance);

  bool contain(XYZ const& pnt) const;
  // These look at some places along the curve.
  bool touch(GCurve const& curve) const;
  bool bury(GCurve const& curve) const;  // all of it, but perhaps its ends

 private:
  struct Zone {
    GCurve const* curve;
    Outline box;
    double farthest;  // the highest x up to here
  };

  double m_distance;
  std::vector<Zone> m_zones;  // by their lowest x
};
