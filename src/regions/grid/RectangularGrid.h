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

class Geometry;
class Plane;
struct GridDescription;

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

  // --- Points and lines

  // The first region that contains the point, and the segment of its boundary that the point lies on or next to.
  Err pick(double x, double y, int* pRegionId, int* pSegmentId) const;
  // The region around the point, and the two segments on which a new segment through the point would end, the lower or left
  // one first.
  Err findEnclosingRegionAndSegments(double x, double y, GridSegment::Orientation orientation, int* pRegionId,
                                     int* pSeg1, int* pSeg2) const;
  // The closest lines of the region's boundary above and below a coordinate, 1e30 and -1e30 where there is none, and whether
  // it has one there.
  Err getTransverseSplitExtents(int regionId, GridSegment::Orientation orientation, double coordinate, double* pAbove,
                                double* pBelow, bool* pOnSegment) const;
  // The closest lines of the grid at or above the value, and below it; the outermost line where there is none.
  void getExactCutOffCoords(GridSegment::Orientation orientation, double value, double* pUpper, double* pLower) const;

  // --- Outside and neighbours

  // Appends the segments that bound the region, or only those with a region on either side.
  Err findBoundarySegIds(int regionId, Arr<int>* out, bool interiorOnly) const;
  Err findCommonBndySegids(int regionId1, int regionId2, Arr<int>* out) const;
  Err findCommonOrientedBndySegIds(int regionId1, int regionId2, GridSegment::Orientation orientation,
                                   Arr<int>* out) const;
  // The runs of the boundary that have no region on the other side. A region without neighbours has none.
  Err findExteriorBoundary(RectGridRegion const& region, Arr<Arr<int>>* out) const;
  // Cuts the boundary into runs with and without regions on the other side, as corners and as segments. The neighbours may
  // be null; there is one for each segment.
  Err decomposeBoundaryPolygon(RectGridRegion const& region, Arr<Arr<double[2]>>* exteriorPoints,
                               Arr<Arr<double[2]>>* interiorPoints, Arr<Arr<int>>* exteriorIds,
                               Arr<Arr<int>>* interiorIds, Arr<int>* neighbourIds = nullptr) const;

  // --- Layers

  bool isRectangularRegion(int regionId) const;
  // A rectangle of the grid's full height.
  bool isSimpleRegion(int regionId) const;
  bool isSimpleLayerStructureGrid() const;

  // --- Cells

  // Null when the regions overlap or leave a gap.
  BlockGrid const* getBlockGrid() const;
  // The regions that a horizontal or vertical line crosses, from the left or the bottom; -1 for a gap. On a line of the grid,
  // those below or left of it.
  Arr<int> getRegionsAlongLevel(double levelCoord, GridSegment::Orientation orientation) const;
  // Also where each of them ends, how long the line is within it, and the segments between them. Only the regions are needed.
  Err getRegionsAlongLevelEx(double level, GridSegment::Orientation orientation, Arr<int>* regionIds,
                             Arr<double>* endCoords, Arr<double>* lengths, Arr<int>* separatingSegIds) const;
  // The column right of which a new layer keeps the labels ascending; -1 for none.
  int findInsertionColumnInBlockGridForSimpleRegionAssignedToLayerIndex(
      int layerIndex, crs::Map<int, int> const& regionIdToLabel) const;

  // --- Faces

  // Replaces what the geometry holds by a face for each region, x and y being the plane's (u, v). Regions that share a segment
  // share its edge. The history keys tell the ids of both. A failure keeps what was made before.
  Err getGeometry(Plane const& plane, crs::Map<int, ElementId> const& regionIdToStyle, Geometry* pGeometry) const;

  // --- Edits. One that fails changes nothing.

  // Cuts a region in two along a line. The outputs may be null. By its id a region isn't cut at a coordinate where the grid
  // has a line already, be it elsewhere; by a point it is.
  Err splitRegion(int regionId, double coordinate, GridSegment::Orientation orientation, int* pNewRegionId,
                  int* pNewSegmentId);
  Err splitRegion(double x, double y, GridSegment::Orientation orientation, int* pNewRegionId, int* pNewSegmentId);
  // The first region takes over the second. They must share one stretch of boundary.
  Err mergeRegions(int regionId1, int regionId2);
  // Leaves a hole.
  Err removeRegionFromGrid(int regionId);
  // Without regen the grid may be out of order afterwards.
  Err moveSegment(int segmentId, double coordinate, bool skipRegen);

  // --- Layers, from the left. Those that throw change nothing then.

  // Starts anew with a layer for each width that isn't 0; the labels are their places in the list.
  Err initFromLayerWidths(double height, Arr<double> const& widths, crs::Map<int, int>* regionIdToLabel);
  // Puts a layer where the labels stay in order; what lies right of it moves.
  void insertSimpleRegion(double width, int layerForNewRegion, crs::Map<int, int> const& regionIdToLabel,
                          int* pNewRegionId);
  // A layer without width is deleted.
  void changeRegionWidth(int regionId, double width, bool* pRegionDeleted);
  bool isWidthValidForRegion(int regionId, double width) const;
  // Moves the horizontal lines from the cut on up by the difference of the values.
  Err rescaleGrid(double fromValue, double cut, double toValue, double* pNewPosition, bool allowClamp);
  Err getRescaledGrid(double fromValue, double toValue, double cut, Owner<RectangularGrid>* pResult) const;
  // Puts the middle of the bottom on the target.
  Err shiftGrid(double const target[2], bool mirror, bool doRegen);

  // Brings the grid in order after an edit: cuts segments where others end on them, drops what has no extent, and finds anew
  // what bounds each region. A failure leaves the grid half done.
  Err regen();

  bool isValid() const;
  // Whether the same regions cover the same cells. Segments may differ.
  bool isEqual(RectangularGrid const& other) const;
  void dump() const;  // to the standard output

 private:
  friend Err produceTopologicalDescription(GridDescription const& description, RectangularGrid* grid);
  friend struct SampleGrid;  // lets tests lay out segments by hand

  RectGridRegion& addRegion();
  GridSegment& addSegment(GridSegment::Orientation orientation, double coordinate, int regionId0, int regionId1);
  Err rebuild();  // one pass of regen
  bool generateBlockGrid() const;
  void invalidateBlockGrid() const { m_blockGrid.reset(); }

  Err getEnvelope(RectGridRegion const& region, double min[2], double max[2]) const;
  bool areSegmentIdsValid(RectGridRegion const& region) const;
  bool verifyAlternatingSegmentsInRegions() const;
  bool verifyCcwBoundaries() const;

  Err splitRegionInternal(double x, double y, GridSegment::Orientation orientation, int* pNewRegionId,
                          int* pNewSegmentId);
  Err mergeRegionsInternal(int regionId1, int regionId2);
  // Turns the boundary until the position is the last, and drops lines of neighbours at its ends.
  Err prepBndyFragmentsForMerge(int position, int regionId, Arr<int>* boundary) const;
  Err repairMergeJoint(int position, int stemId, Arr<int>* boundary);
  void deleteRegion(int regionId);
  // Leaves one segment of a side that lines of neighbours divide.
  Err removeTJoinsAlongCoord(GridSegment::Orientation orientation, double coordinate, int regionId);
  Err moveSegmentInternal(int segmentId, double coordinate, bool skipRegen);

  Err insertSimpleRegionInternal(double width, int side, int* pNewRegionId);
  Err insertSimpleRegionInternal(double width, int layerIndex, crs::Map<int, int> const& regionIdToLabel,
                                 int* pNewRegionId);
  Err changeRegionWidthInternal(int regionId, double width, bool* pRegionDeleted);
  void moveLinesFrom(double cut, double delta);
  Err rescaleGridHeight(double fromValue, double toValue, double cut);

  // False when the boundary names a segment that doesn't exist.
  bool findBoundarySegments(RectGridRegion const& region, Arr<GridSegment const*>* segments) const;
  bool isPointInRegion(double x, double y, RectGridRegion const& region, int* pSegmentId) const;
  Err findEnclosingRegionAndSegments(double x, double y, GridSegment::Orientation orientation,
                                     RectGridRegion const** region, GridSegment const** seg1,
                                     GridSegment const** seg2) const;
  // The region on a side of both segments, -1 for none, and whether both lie on the outside.
  Err findCommonRegion(int segmentId1, int segmentId2, int* pRegion, bool* pBothExterior) const;
  // Whether the boundary runs towards lower coordinates along the segment.
  Err findCoordDirForRegionInterior(int regionId, int segmentId, bool* out) const;
  // The runs of the first region's boundary that the second shares. Takes indices.
  Err findSharedBoundary(int regionIndex1, int regionIndex2, Arr<Arr<int>>* out) const;
  // One segment between each region and the next, where the level line crosses.
  Err findSeparatingSegments(double level, GridSegment::Orientation orientation, Arr<int> const& regionIds,
                             Arr<int>* segmentIds) const;
  Err findWhetherRectangular(RectGridRegion const& region, bool* isRectangular) const;
  bool isExteriorSegment(GridSegment const& segment) const;

  Arr<GridSegment> m_segments;
  Arr<RectGridRegion> m_regions;
  mutable Owner<BlockGrid> m_blockGrid;  // null, or what the two lists give
  double m_tol = DOUBLE_EPS;
};

// The smallest and the largest label; both -1 for none.
void findMinAndMaxAssignedLayerIndex(crs::Map<int, int> const& regionIdToLabel, int* pMin, int* pMax);
