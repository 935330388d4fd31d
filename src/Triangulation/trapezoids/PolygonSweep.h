// Triangulates the inside of a polygon in one pass from its lowest to its highest corner.
//
// Level lines from each corner to the sides left and right of it cut the inside into trapezoids. A line from the bottom
// to the top corner of each trapezoid then cuts it into polygons that have one side of the given polygon on their left
// or right, and a chain of corners, each higher than the last one, across from it.
#pragma once

#include <set>
#include <vector>

#include "basalt/containers/Arr.h"
#include "basalt/geometry/UV.h"

// The inside lies to the left of the side that leads to the next corner.
struct PolygonCorner {
  UV point;
  int number;      // given by the caller
  int prev, next;  // indices of the corners beside it in its loop
};

class PolygonSweep {
 public:
  explicit PolygonSweep(std::vector<PolygonCorner> const& corners);

  // Appends triangles of corner numbers, counter-clockwise. False when sides cross or touch each other, or when a loop
  // has the wrong sense.
  bool run(Arr<int[3]>& triangles);

 private:
  static constexpr int NONE = -1;

  // A side is known by the corner where it starts. Its chain is kept as far as it is not triangulated yet.
  struct Side {
    UV lower, upper;
    int lastLink;
  };
  struct ChainLink {
    int corner;
    int below;
  };

  // A series of rising sides, of which the sweep has reached one.
  struct Wall {
    bool isLeft;  // of the inside
    mutable Side side;
  };
  struct RunsLeftOf {
    using is_transparent = void;
    bool operator()(UV const& point, Wall const& wall) const;
    bool operator()(Wall const& a, Wall const& b) const;
  };
  using Walls = std::multiset<Wall, RunsLeftOf>;

  bool visitCorner(int corner);
  bool openWalls(int corner);
  bool continueWall(int corner, int sideBelow, int sideAbove);
  bool closeWalls(int corner);

  Side startSide(int side);
  void extendChain(Wall const& wall, int corner);
  bool finishSide(Wall const& wall, int corner);

  std::vector<PolygonCorner> const& m_corners;
  std::vector<int> m_order, m_heights;        // the corners from the lowest on, and the place of each one there
  Walls m_walls;                              // from left to right; the first, third... gap between them is inside
  std::vector<Walls::iterator> m_wallOfSide;  // for sides that the sweep has reached
  std::vector<ChainLink> m_links;
  Arr<int[3]>* m_triangles = nullptr;
};
