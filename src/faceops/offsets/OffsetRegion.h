// What the last offset of its boundary leaves of a plate, a planar face with holes.
#pragma once

#include <vector>

#include "basalt/geometry/UV.h"

class Face;
class OffsetBoundaryBySideFaceHelper;
class Plane;

// The cut beside a part of a plate doesn't tell whether the part is left: the offset loops of holes and outlines run on beyond
// each other.
class OffsetRegion {
 public:
  // Of other faces nothing is known. The offsetter must outlive it.
  explicit OffsetRegion(OffsetBoundaryBySideFaceHelper const& offsetter);

  bool isKnown() const { return m_plane; }

  struct Place {
    bool m_isLeft, m_isPassed;  // both where the part reaches across the boundary, none where it is too thin
  };
  // Of a part within the region that was left before, if that is known. withHoles: else their offset loops don't count.
  Place findPlace(Face const& part, OffsetRegion const& former, bool withHoles) const;

 private:
  Plane const* m_plane = nullptr;
  std::vector<std::vector<UV>> m_outlines, m_holes;
};
