// A rectangle cut into regions with vertical and horizontal sides.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Objects.h"
#include "basalt/geometry/Envelope.h"
#include "basalt/geometry/UV.h"
#include "regions/grid/BlockGrid.h"
#include "regions/grid/GridSegment.h"
#include "regions/grid/RectGridRegion.h"

// Describes the layers of a wall: regions of full height side by side, which further lines may divide. The width of a region
// is its extent in x, its length that in y.
//
// The public operations that answer no code throw for an id that doesn't exist. Const ones may fill the cache of cells: one
// grid is not for several threads at a time.
class RectangularGrid {
  A_RUNTIME_PLAIN(RectangularGrid)

  explicit RectangularGrid(double left = 0, double right = 1, double bottom = 0, double top = 1);
  RectangularGrid(RectangularGrid const& other);

  // One region, 0, within the segments 0 to 3: left, bottom, right, top.
  Err createSimpleGrid(double left, double right, double bottom, double top);
  void clone(RectangularGrid const& other);
  void clear();

  // --- Lookup. Nothing here throws; what isn't found is -1 or null.

  Arr<GridSegment> const& getSegments() const { return m_segments; }
  Arr<RectGridRegion> const& getRegions() const { return m_regions; }
  Arr<GridSegment> getRectangularGridSegments() const { return m_segments; }
  Arr<RectGridRegion> getRectangularGridRegions() const { return m_regions; }
  int numRegions() const { return m_regions.size(); }
  int getMaxRegionId() const;
  double getTolerance() const { return m_tol; }

  int findSegmentIdx(int id) const;
  int findRegionIdx(int id) const;
  GridSegment const* findSegment(int id) const;
  GridSegment* findSegment(int id);
  RectGridRegion const* findRegion(int id) const;
  RectGridRegion* findRegion(int id);
  bool isValidGridSegmentId(int id) const { return findSegmentIdx(id) >= 0; }
  bool isValidRectGridRegionId(int id) const { return findRegionIdx(id) >= 0; }
  bool isValidRegionId(int id) const { return findRegionIdx(id) >= 0; }
  bool segmentIdxInRange(int i) const { return i >= 0 && i < m_segments.size(); }
  bool regionIdxInRange(int i) const { return i >= 0 && i < m_regions.size(); }

  // --- Regions and segments by id, for the host

  RectGridRegion getRectangularGridRegion(int regionId) const;
  GridSegment getRectangularGridSegment(int segmentId) const;
  Envelope getEnvelope(int regionId) const;
  double getLength(int regionId) const;
  double getWidth(int regionId) const;
  bool areBoundarySegmentIdsValid(int regionId) const;
  // In the direction of the region's boundary.
  void getSegmentEndPoints(int segmentId, int regionId, UV* pEnd1, UV* pEnd2) const;
  // The lower or left end first.
  void getSegmentEndPoints(int segmentId, UV* pEnd1, UV* pEnd2) const;

  // --- Extents

  // The unset corners, 1e30 and -1e30, where there is nothing to measure.
  Err getEnvelope(int regionId, double min[2], double max[2]) const;
  void getEnvelope(double min[2], double max[2]) const;
  void getEnvelope(Envelope* envelope) const;
  Err getLength(int regionId, double* length) const;
  Err getWidth(int regionId, double* width) const;
  Err getTotalLength(double* length) const;
  Err getTotalWidth(double* width) const;
  UV getLowerLeftCorner() const;
  UV getUpperRightCorner() const;

  // --- Boundaries

  // The neighbours of a segment in the boundary of a region, as ids, segments or indices. Either output may be null.
  Err getPrevAndNextSegmentsInBoundary(int regionId, int segmentId, int* prev, int* next) const;
  Err getPrevAndNextSegmentsInBoundary(int regionId, int segmentId, GridSegment const** prev,
                                       GridSegment const** next) const;
  Err getPrevAndNextSegmentsInBoundaryIdx(int regionId, int segmentId, int* prev, int* next) const;
  Err getEndPoints(int segmentId, int regionId, double start[2], double end[2]) const;
  Err getEndPoints(int segmentId, double lo[2], double hi[2]) const;
  // The coordinates along the segment at which it starts and ends.
  Err getStartAndEndCoords(int segmentId, int regionId, double* start, double* end) const;
  // Appends the corners, from the one between the last and the first segment on.
  Err getBoundaryPoints(RectGridRegion const& region, Arr<double[2]>* points) const;
  bool isBndyCcw(RectGridRegion const& region) const;

  // Appends the distinct coordinates of the vertical lines to xs, those of the horizontal ones to ys, or to xs without ys,
  // and sorts both lists.
  void getDistinctCoordinates(double tol, Arr<double>* xs, Arr<double>* ys) const;

 private:
  friend struct SampleGrid;  // lets tests lay out segments by hand

  RectGridRegion& addRegion();
  GridSegment& addSegment(GridSegment::Orientation orientation, double coordinate, int regionId0, int regionId1);
  void invalidateBlockGrid() const { m_blockGrid.reset(); }

  Err getEnvelope(RectGridRegion const& region, double min[2], double max[2]) const;
  bool areSegmentIdsValid(RectGridRegion const& region) const;
  bool verifyAlternatingSegmentsInRegions() const;
  bool verifyCcwBoundaries() const;

  Arr<GridSegment> m_segments;
  Arr<RectGridRegion> m_regions;
  mutable Owner<BlockGrid> m_blockGrid;  // null, or what the two lists give
  double m_tol = DOUBLE_EPS;
};
