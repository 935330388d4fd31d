// A region of a rectangular grid.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Objects.h"

class RectangularGrid;
struct GridDescription;

// The boundary runs counter-clockwise and alternates vertical and horizontal segments. Where a line of a neighbour ends on a
// side of the region, its last segment stands between the two pieces of that side, though it doesn't bound the region.
class RectGridRegion {
  A_RUNTIME_PLAIN(RectGridRegion)

  RectGridRegion() = default;
  explicit RectGridRegion(int id) : m_id(id) {}

  int getId() const { return m_id; }
  Arr<int> getSegmentIds() const { return m_segmentIds; }

 private:
  friend class RectangularGrid;
  friend Err produceTopologicalDescription(GridDescription const& description, RectangularGrid* grid);
  friend struct SampleGrid;  // lets tests lay out boundaries by hand

  int m_id = -1;
  Arr<int> m_segmentIds;
};
