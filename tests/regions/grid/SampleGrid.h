// Grids laid out by hand.
#pragma once

#include "regions/grid/RectangularGrid.h"

struct SampleGrid {
  static constexpr auto V = RectangularGridSegmentOrientation::Vertical;
  static constexpr auto H = RectangularGridSegmentOrientation::Horizontal;

  struct Segment {
    GridSegment::Orientation orientation;
    double coordinate;
    int regionId0, regionId1;
  };

  // Segments and regions get the ids 0, 1, ... in their order.
  static RectangularGrid make(std::initializer_list<Segment> segments,
                              std::initializer_list<std::initializer_list<int>> boundaries) {
    RectangularGrid grid;
    grid.clear();
    for (Segment const& s : segments) grid.addSegment(s.orientation, s.coordinate, s.regionId0, s.regionId1);
    for (auto const& boundary : boundaries) {
      RectGridRegion& region = grid.addRegion();
      for (int const id : boundary) region.m_segmentIds.append(id);
    }
    return grid;
  }

  // [0,1]²: region 0 is left of x = 0.4, region 1 right of it and below y = 0.5, region 2 above that. Segment 3 ends on the
  // right side of region 0.
  static RectangularGrid makeThreeRegions() {
    return make({{V, 0, 0, -1},
                 {H, 0, 0, -1},
                 {V, 0.4, 0, 1},
                 {H, 0.5, 1, 2},
                 {V, 0.4, 0, 2},
                 {H, 1, 0, -1},
                 {H, 0, 1, -1},
                 {V, 1, 1, -1},
                 {V, 1, 2, -1},
                 {H, 1, 2, -1}},
                {{0, 1, 2, 3, 4, 5}, {2, 6, 7, 3}, {4, 3, 8, 9}});
  }

  // One region, and further horizontal lines that bound nothing.
  static RectangularGrid makeCrowded(int numLines) {
    RectangularGrid grid;
    for (int i = 2; i < numLines; ++i) grid.addSegment(H, i, -1, -1);
    return grid;
  }
};
