// What the sides of an outline leave of it when they move inwards: all points that no side has passed.
#pragma once

#include <vector>

#include "basalt/Containers.h"
#include "basalt/geometry/UV.h"

class CurveLoop;
class Plane;

// The outline runs counter-clockwise in the parameters of the plane. At a corner a strip reaches on to where the moved sides
// meet. At an inner corner, or where they would meet far off, it may also end before: wide strips do reach there, narrow ones
// don't. What is left lies in no narrow strip, and all that lies in no wide one is left.
class SweptStrips {
 public:
  // distances: inwards, one for each curve.
  SweptStrips(CurveLoop const& outline, Arr<double> const& distances, Plane const& plane);

  // Whether the loops bound what is left. Those that run around nothing of it are taken out first.
  bool leave(OwnerArr<CurveLoop>* loops) const;

 private:
  using Polygon = std::vector<UV>;
  std::vector<Polygon> makeStrips(bool areNarrow) const;

  Plane const& m_plane;
  Polygon m_corners;
  std::vector<double> m_distances;  // of the sides that start there
};
