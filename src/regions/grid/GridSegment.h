// A piece of a line of a rectangular grid.
#pragma once

#include "basalt/Objects.h"
#include "gensrc/PublicEnums.h"

// Knows the regions on its two sides, in no particular order, but not how far it reaches: its ends are where it meets its
// neighbours in the boundary of a region.
class GridSegment {
  A_RUNTIME_PLAIN(GridSegment)

  using Orientation = RectangularGridSegmentOrientation::Enum;

  GridSegment() = default;
  GridSegment(int id, Orientation orientation, double coordinate, int regionId0, int regionId1)
      : m_coordinate(coordinate), m_id(id), m_orientation(orientation), m_regionId{regionId0, regionId1} {}

  int getId() const { return m_id; }
  void setId(int id) { m_id = id; }
  Orientation getOrientation() const { return m_orientation; }
  void setOrientation(Orientation orientation) { m_orientation = orientation; }
  // x of a vertical segment, y of a horizontal one.
  double getCoordinate() const { return m_coordinate; }
  void setCoordinate(double coordinate) { m_coordinate = coordinate; }
  // The axis of the coordinate: 0 for x, 1 for y.
  int getAxis() const { return m_orientation == RectangularGridSegmentOrientation::Horizontal ? 1 : 0; }

  // Side 0 or 1; -1 where there is no region. Any other side has none and takes none.
  int getRegionId(int side) const { return side == 0 || side == 1 ? m_regionId[side] : -1; }
  void setRegionId(int side, int id) {
    if (side == 0 || side == 1) m_regionId[side] = id;
  }
  bool boundsRegion(int id) const { return m_regionId[0] == id || m_regionId[1] == id; }

 private:
  double m_coordinate = 0;
  int m_id = -1;
  Orientation m_orientation = RectangularGridSegmentOrientation::Vertical;
  int m_regionId[2] = {-1, -1};
};
