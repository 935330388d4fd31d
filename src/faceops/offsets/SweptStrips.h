// What the straight sides of an outline leave of it when they move inwards: all points that no side has passed.
#pragma once

#include <vector>

#include "basalt/Containers.h"
#include "basalt/geometry/UV.h"
#include "basalt/planar/VecArithmetic2d.h"

class CurveLoop;
class GapTagHelper;
class Plane;

// Each side passes a strip. At a corner it reaches on to where the moved sides meet. At an inner corner, or where they would
// meet far off, it may also end before: wide strips do reach there, narrow ones don't. What is left lies in no narrow strip,
// and all that lies in no wide one is left.
class SweptStrips {
 public:
  // In the parameters of the plane, which must outlive this, an outline runs counter-clockwise, that of a hole clockwise.
  // distances: into the face, one for each line.
  // withSteps: a side doesn't take all of a neighbour with it that it only meets far off.
  SweptStrips(CurveLoop const& outline, Arr<double> const& distances, Plane const& plane, bool withSteps);

  // Whether the loops bound what is left. Those that run around none of it are taken out first.
  // mayLeaveLess: it is enough that they bound nothing else.
  bool leave(OwnerArr<CurveLoop>* loops, bool mayLeaveLess) const;

  // The borders of the strips and the sides that stay, with what is left on their left. Not for holes.
  // tags: of the moved sides. The lines across the strips get theirs from the helper.
  Owner<CurveLoop> makeBorders(std::vector<int> const& tags, GapTagHelper* gapTags) const;

 private:
  using Polygon = std::vector<UV>;
  enum Width { NARROW, MEDIUM, WIDE };
  // One for each side, empty where its neighbours have passed all of it. The points: the start and the end of the side, the
  // end and the start of the inner border. Others follow that fill gaps at inner corners.
  std::vector<Polygon> makeStrips(Width width) const;

  struct Side {
    UV m_start, m_end, m_dir;
    double m_distance;

    double getLength() const { return vecDist2d(m_start, m_end); }
  };
  bool isAlmostStraight(Side const& side, Side const& next) const;
  Side const& getNext(size_t i) const { return m_sides[(i + 1) % m_sides.size()]; }

  Plane const& m_plane;
  bool const m_withSteps;
  std::vector<Side> m_sides;
  double m_extent;  // of the outline
  bool m_isHole;
};
