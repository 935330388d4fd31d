// Upright faces that cut sheets on z = 0.
#pragma once

#include <vector>

#include "topology/SampleSolids.h"

// Each stands on a line that has the back of the face on its left.
inline Owner<Geometry> makeWalls(std::vector<std::pair<UV, UV>> const& lines) {
  std::vector<XYZ> corners;
  std::vector<CornerLoops> faces;
  for (auto const& [start, end] : lines) {
    int const first = static_cast<int>(corners.size());
    corners.insert(corners.end(),
                   {{start.u, start.v, -5}, {end.u, end.v, -5}, {end.u, end.v, 5}, {start.u, start.v, 5}});
    faces.push_back({{first, first + 1, first + 2, first + 3}});
  }
  return makePolyhedron(corners, faces);
}
