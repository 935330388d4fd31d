// The loops of a face as polygons that are asked about many points.
#pragma once

#include <unordered_map>
#include <vector>

#include "regions/polygons/SegmentTree.h"
#include "topology/PntWithinState.h"

class GEdgeLoop;

// Sorts the sides of a loop when a point first comes near it. The loops must stay as they are.
class LoopPolygons {
 public:
  PntWithinState classifyPoint(GEdgeLoop const* loop, double const uv[2]);  // as classifyPointInLoop does

 private:
  class Polygon {
   public:
    explicit Polygon(std::vector<Segment2d> sides);
    PntWithinState classifyPoint(UV const& pnt) const;

   private:
    std::vector<Segment2d> m_sides;
    SegmentTree m_tree;
    double m_minU = UNSET_DOUBLE;
  };

  std::unordered_map<GEdgeLoop const*, Polygon> m_polygons;
};
