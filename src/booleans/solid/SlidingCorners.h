// Corners of faces that move by a trace, so that they fit a face of the other operand.
#pragma once

#include <vector>

#include "basalt/geometry/XYZ.h"

class BooleanController;
class Edge;
class Face;

// Where a neighbour meets the moved face at a flat angle, as in a strip that tapers, their corner slides along it.
class SlidingCorners {
 public:
  void add(Face const* face, Face const* other);  // before the face moves to the other one
  // Once the vertices have followed. It does no harm on the other face, if one of the bodies still reaches the old place.
  bool haveSlidAway(BooleanController const& controller, double maxGap) const;

 private:
  struct Corner {
    Edge const* edge;
    int end;
    XYZ before;
    Face const* other;
  };
  std::vector<Corner> m_corners;
};
