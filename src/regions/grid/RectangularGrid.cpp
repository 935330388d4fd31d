/*
 * Creates, copies and clears the lists of segments and regions, and answers questions by id. The
 * two lists refer to each other by id: a region names the segments of its boundary, a segment the
 * regions beside it. Lookups search the lists and return -1 or null; the getters for the host
 * build on them and throw where an id isn't found or a calculation returns an error code. Cached
 * cells are copied with the grid and dropped when it is cleared.
 */
#include "regions/grid/RectangularGrid.h"

#include <algorithm>

#include "basalt/diagnostics/Exceptions.h"
#include "regions/grid/GridCoordinates.h"

static char const A_SOURCE[] = "RectangularGrid";

static char const NO_REGION[] = "No grid region has the specified id.";

// The cell cache isn't among the fields; it follows from the segments and regions.
A_CLASS(RectangularGrid, ADDTable{8,
                                  1,
                                  {A_FIELD(RectangularGrid, m_segments), A_FIELD(RectangularGrid, m_regions),
                                   A_FIELD(RectangularGrid, m_tol)}})

RectangularGrid::RectangularGrid(double left, double right, double bottom, double top) {
  (void)createSimpleGrid(left, right, bottom, top);
}

RectangularGrid::RectangularGrid(RectangularGrid const& other) { clone(other); }

Err RectangularGrid::createSimpleGrid(double left, double right, double bottom, double top) {
  using enum RectangularGridSegmentOrientation::Enum;
  clear();
  RectGridRegion& region = addRegion();
  int const id = region.getId();
  // The ids go in counter-clockwise: down the left side, right along the bottom, up the right side
  // and back along the top. All four segments have the region on side 0 and nothing, -1, on side
  // 1.
  region.m_segmentIds.append(addSegment(Vertical, left, id, -1).getId());
  region.m_segmentIds.append(addSegment(Horizontal, bottom, id, -1).getId());
  region.m_segmentIds.append(addSegment(Vertical, right, id, -1).getId());
  region.m_segmentIds.append(addSegment(Horizontal, top, id, -1).getId());
  return ERR_SUCCESS;
}

void RectangularGrid::clone(RectangularGrid const& other) {
  if (&other == this) return;
  m_tol = other.m_tol;
  m_segments = other.m_segments;
  m_regions = other.m_regions;
  // Each grid owns its cells, so they are copied, not shared; a null cache stays null.
  m_blockGrid.reset(other.m_blockGrid ? new BlockGrid(*other.m_blockGrid) : nullptr);
}

// Leaves the tolerance as it is. Ids start from 0 again, as they derive from the lists.
void RectangularGrid::clear() {
  m_segments.clear();
  m_regions.clear();
  invalidateBlockGrid();
}

// Lookup

template <class T>
static int findIdx(Arr<T> const& list, int id) {
  // A linear search; of items with the same id the first one wins.
  auto const found = std::find_if(list.begin(), list.end(), [id](T const& item) { return item.getId() == id; });
  return found == list.end() ? -1 : static_cast<int>(found - list.begin());
}

template <class T>
static int getMaxId(Arr<T> const& list) {
  // An empty list gives -1, so the first id handed out is 0. With ids 0 and 3 the next is 4; once
  // 3 is removed, it is 1.
  int max = -1;
  for (T const& item : list) max = std::max(max, item.getId());
  return max;
}

int RectangularGrid::getMaxRegionId() const { return getMaxId(m_regions); }
int RectangularGrid::findSegmentIdx(int id) const { return findIdx(m_segments, id); }
int RectangularGrid::findRegionIdx(int id) const { return findIdx(m_regions, id); }

// The pointer leads into the list, so don't keep it while segments are added or removed.
GridSegment const* RectangularGrid::findSegment(int id) const {
  int const i = findSegmentIdx(id);
  return i < 0 ? nullptr : &m_segments[i];
}
GridSegment* RectangularGrid::findSegment(int id) {
  return const_cast<GridSegment*>(std::as_const(*this).findSegment(id));
}
RectGridRegion const* RectangularGrid::findRegion(int id) const {
  int const i = findRegionIdx(id);
  return i < 0 ? nullptr : &m_regions[i];
}
RectGridRegion* RectangularGrid::findRegion(int id) {
  return const_cast<RectGridRegion*>(std::as_const(*this).findRegion(id));
}

// The new region has no boundary yet, and the cell cache isn't dropped here; both are left to the
// caller.
RectGridRegion& RectangularGrid::addRegion() { return m_regions.append(RectGridRegion(getMaxId(m_regions) + 1)); }

GridSegment& RectangularGrid::addSegment(GridSegment::Orientation orientation, double coordinate, int regionId0,
                                         int regionId1) {
  return m_segments.append(GridSegment(getMaxId(m_segments) + 1, orientation, coordinate, regionId0, regionId1));
}

// Adds to what the lists hold already, so values from before are sorted and merged with the new
// ones. A null ys sends both directions to xs; xs itself must not be null.
void RectangularGrid::getDistinctCoordinates(double tol, Arr<double>* xs, Arr<double>* ys) const {
  for (GridSegment const& segment : m_segments)
    (segment.getAxis() == 1 && ys ? ys : xs)->append(segment.getCoordinate());
  sortAndMergeCoordinates(xs, tol);
  if (ys) sortAndMergeCoordinates(ys, tol);
}

// By id, for the host

RectGridRegion RectangularGrid::getRectangularGridRegion(int regionId) const {
  static char const signature[] = "class RectGridRegion __cdecl RectangularGrid::getRectangularGridRegion(int) const";
  RectGridRegion const* const region = findRegion(regionId);
  if (!region) throw ArgumentOutOfRangeException(FunctionId(A_SOURCE, __LINE__, signature), "regionId", NO_REGION);
  return *region;
}

GridSegment RectangularGrid::getRectangularGridSegment(int segmentId) const {
  static char const signature[] = "class GridSegment __cdecl RectangularGrid::getRectangularGridSegment(int) const";
  GridSegment const* const segment = findSegment(segmentId);
  if (!segment)
    throw ArgumentOutOfRangeException(FunctionId(A_SOURCE, __LINE__, signature), "segmentId",
                                      "No grid segment has the specified id.");
  return *segment;
}

Envelope RectangularGrid::getEnvelope(int regionId) const {
  static char const signature[] = "class Envelope __cdecl RectangularGrid::getEnvelope(int) const";
  RectGridRegion const* const region = findRegion(regionId);
  if (!region) throw ArgumentOutOfRangeException(FunctionId(A_SOURCE, __LINE__, signature), "regionId", NO_REGION);
  double min[2], max[2];
  // The id is known to exist by now, so an error code means that the boundary couldn't be
  // measured, and is reported as internal.
  if (getEnvelope(*region, min, max))
    throw InternalException(FunctionId(A_SOURCE, __LINE__, signature),
                            "RectangularGrid unable to compute envelope of specified region. Report as bug.");
  return Envelope(min, max);
}

static char const NO_EXTENT[] = "Failed to find envelope of rectangular region for unspecified reason. File as a bug.";

double RectangularGrid::getLength(int regionId) const {
  static char const signature[] = "double __cdecl RectangularGrid::getLength(int) const";
  if (!isValidRegionId(regionId))
    throw ArgumentOutOfRangeException(FunctionId(A_SOURCE, __LINE__, signature), "regionId", NO_REGION);
  double length;
  if (getLength(regionId, &length)) throw InternalException(FunctionId(A_SOURCE, __LINE__, signature), NO_EXTENT);
  return length;
}

double RectangularGrid::getWidth(int regionId) const {
  static char const signature[] = "double __cdecl RectangularGrid::getWidth(int) const";
  if (!isValidRegionId(regionId))
    throw ArgumentOutOfRangeException(FunctionId(A_SOURCE, __LINE__, signature), "regionId", NO_REGION);
  double width;
  if (getWidth(regionId, &width)) throw InternalException(FunctionId(A_SOURCE, __LINE__, signature), NO_EXTENT);
  return width;
}

bool RectangularGrid::areBoundarySegmentIdsValid(int regionId) const {
  static char const signature[] = "bool __cdecl RectangularGrid::areBoundarySegmentIdsValid(const int) const";
  RectGridRegion const* const region = findRegion(regionId);
  // An unknown region throws, so false is left for a boundary whose ids fail the check.
  if (!region) throw ArgumentOutOfRangeException(FunctionId(A_SOURCE, __LINE__, signature), "regionId", NO_REGION);
  return areSegmentIdsValid(*region);
}

static char const NO_ENDS[] = "Failed to find ends of RectangularGrid segment for unspecified reason. File as bug.";

void RectangularGrid::getSegmentEndPoints(int segmentId, int regionId, UV* pEnd1, UV* pEnd2) const {
  static char const signature[] =
      "void __cdecl RectangularGrid::getSegmentEndPoints(int,int,class UV *,class UV *) const";
  // Null outputs are refused first, then unknown ids: the two getters further down are called for
  // their exceptions alone.
  if (!pEnd1) throw ArgumentNullException(FunctionId(A_SOURCE, __LINE__, signature), "pEnd1");
  if (!pEnd2) throw ArgumentNullException(FunctionId(A_SOURCE, __LINE__, signature), "pEnd2");
  (void)getRectangularGridRegion(regionId);
  (void)getRectangularGridSegment(segmentId);
  if (getEndPoints(segmentId, regionId, *pEnd1, *pEnd2))
    throw InternalException(FunctionId(A_SOURCE, __LINE__, signature), NO_ENDS);
}

void RectangularGrid::getSegmentEndPoints(int segmentId, UV* pEnd1, UV* pEnd2) const {
  static char const signature[] = "void __cdecl RectangularGrid::getSegmentEndPoints(int,class UV *,class UV *) const";
  (void)getRectangularGridSegment(segmentId);
  // The tests for null stand first, so that neither pointer is followed when null. A null output
  // and a failed calculation throw the same exception.
  if (!pEnd1 || !pEnd2 || getEndPoints(segmentId, *pEnd1, *pEnd2))
    throw InternalException(FunctionId(A_SOURCE, __LINE__, signature), NO_ENDS);
}
