// What the boundaries of a rectangular grid's regions give: corners, ends and extents.
#include <algorithm>
#include <cmath>

#include "basalt/planar/Polygons.h"
#include "regions/grid/RectangularGrid.h"

// Extents

static void unsetBox(double min[2], double max[2]) {
  // The box starts inside out, so the first coordinate widenBox meets on an axis replaces both
  // limits. An axis without segments keeps these unset values.
  min[0] = min[1] = UNSET_DOUBLE;
  max[0] = max[1] = -UNSET_DOUBLE;
}

static void widenBox(GridSegment const& segment, double min[2], double max[2]) {
  int const axis = segment.getAxis();
  min[axis] = std::min(min[axis], segment.getCoordinate());
  max[axis] = std::max(max[axis], segment.getCoordinate());
}

// The box is reset before the ids are checked, so a failure leaves none of the caller's old
// numbers in it.
Err RectangularGrid::getEnvelope(RectGridRegion const& region, double min[2], double max[2]) const {
  unsetBox(min, max);
  if (!areSegmentIdsValid(region)) return ERR_FAILURE;
  // The result of findSegment is dereferenced unchecked, so the id check has to come first.
  for (int const id : region.m_segmentIds) widenBox(*findSegment(id), min, max);
  return ERR_SUCCESS;
}

Err RectangularGrid::getEnvelope(int regionId, double min[2], double max[2]) const {
  unsetBox(min, max);
  RectGridRegion const* const region = findRegion(regionId);
  return region ? getEnvelope(*region, min, max) : ERR_FAILURE;
}

void RectangularGrid::getEnvelope(double min[2], double max[2]) const {
  unsetBox(min, max);
  for (GridSegment const& segment : m_segments) widenBox(segment, min, max);
}

void RectangularGrid::getEnvelope(Envelope* envelope) const {
  if (!envelope) return;
  double min[2], max[2];
  getEnvelope(min, max);
  envelope->set(min, max);
}

// Backs getLength and getWidth: axis 1 measures along v, axis 0 along u. If the envelope fails,
// the extent stays 0.
static Err getExtent(RectangularGrid const& grid, int regionId, int axis, double* extent) {
  if (!extent) return ERR_BAD_ARGUMENTS;
  *extent = 0;
  double min[2], max[2];
  if (Err const err = grid.getEnvelope(regionId, min, max)) return err;
  *extent = max[axis] - min[axis];
  return ERR_SUCCESS;
}

Err RectangularGrid::getLength(int regionId, double* length) const { return getExtent(*this, regionId, 1, length); }
Err RectangularGrid::getWidth(int regionId, double* width) const { return getExtent(*this, regionId, 0, width); }

Err RectangularGrid::getTotalLength(double* length) const {
  *length = getUpperRightCorner().v - getLowerLeftCorner().v;
  return ERR_SUCCESS;
}

Err RectangularGrid::getTotalWidth(double* width) const {
  *width = getUpperRightCorner().u - getLowerLeftCorner().u;
  return ERR_SUCCESS;
}

UV RectangularGrid::getLowerLeftCorner() const {
  UV min, max;
  getEnvelope(min, max);
  return min;
}

UV RectangularGrid::getUpperRightCorner() const {
  UV min, max;
  getEnvelope(min, max);
  return max;
}

// Neighbours in a boundary

Err RectangularGrid::getPrevAndNextSegmentsInBoundary(int regionId, int segmentId, int* prev, int* next) const {
  if (prev) *prev = -1;
  if (next) *next = -1;
  RectGridRegion const* const region = findRegion(regionId);
  if (!region) return ERR_FAILURE;
  Arr<int> const& ids = region->m_segmentIds;
  int const i = ids.find(segmentId);
  if (i < 0) return ERR_FAILURE;
  // Adding the size before taking the remainder keeps the index from going negative. With 4 ids
  // and i = 0, prev is index 3 and next is index 1. A lone id is its own neighbour on both sides.
  if (prev) *prev = ids[(i + ids.size() - 1) % ids.size()];
  if (next) *next = ids[(i + 1) % ids.size()];
  return ERR_SUCCESS;
}

Err RectangularGrid::getPrevAndNextSegmentsInBoundaryIdx(int regionId, int segmentId, int* prev, int* next) const {
  if (prev) *prev = -1;
  if (next) *next = -1;
  int prevId, nextId;
  if (Err const err = getPrevAndNextSegmentsInBoundary(regionId, segmentId, &prevId, &nextId)) return err;
  // Both positions are looked up before either output is written, so the caller gets two valid
  // indices or -1 in both.
  int const prevIdx = findSegmentIdx(prevId), nextIdx = findSegmentIdx(nextId);
  if (prevIdx < 0 || nextIdx < 0) return ERR_FAILURE;
  if (prev) *prev = prevIdx;
  if (next) *next = nextIdx;
  return ERR_SUCCESS;
}

Err RectangularGrid::getPrevAndNextSegmentsInBoundary(int regionId, int segmentId, GridSegment const** prev,
                                                      GridSegment const** next) const {
  if (prev) *prev = nullptr;
  if (next) *next = nullptr;
  int prevIdx, nextIdx;
  if (Err const err = getPrevAndNextSegmentsInBoundaryIdx(regionId, segmentId, &prevIdx, &nextIdx)) return err;
  // These point into m_segments, so they must not be kept across a change to that array.
  if (prev) *prev = &m_segments[prevIdx];
  if (next) *next = &m_segments[nextIdx];
  return ERR_SUCCESS;
}

// Ends of segments

Err RectangularGrid::getStartAndEndCoords(int segmentId, int regionId, double* start, double* end) const {
  if (!start || !end) return ERR_BAD_ARGUMENTS;
  *start = *end = 0;
  // The neighbours are perpendicular to the segment, so their coordinates are where it begins and
  // ends. That holds only while the boundary alternates between orientations, which
  // verifyAlternatingSegmentsInRegions checks.
  GridSegment const *prev, *next;
  if (Err const err = getPrevAndNextSegmentsInBoundary(regionId, segmentId, &prev, &next)) return err;
  *start = prev->getCoordinate();
  *end = next->getCoordinate();
  return ERR_SUCCESS;
}

Err RectangularGrid::getEndPoints(int segmentId, int regionId, double start[2], double end[2]) const {
  if (!start || !end) return ERR_BAD_ARGUMENTS;
  GridSegment const* const segment = findSegment(segmentId);
  if (!segment) return ERR_FAILURE;
  double from, to;
  if (Err const err = getStartAndEndCoords(segmentId, regionId, &from, &to)) return err;
  // The axis is the one the coordinate fixes, 1 for a horizontal segment. One at y = 2 whose
  // neighbours lie at x = 5 and x = 1 starts at (5, 2) and ends at (1, 2).
  int const axis = segment->getAxis();
  start[axis] = end[axis] = segment->getCoordinate();
  start[1 - axis] = from;
  end[1 - axis] = to;
  return ERR_SUCCESS;
}

Err RectangularGrid::getEndPoints(int segmentId, double lo[2], double hi[2]) const {
  if (!lo || !hi) return ERR_BAD_ARGUMENTS;
  GridSegment const* const segment = findSegment(segmentId);
  if (!segment) return ERR_FAILURE;
  // Takes the region on side 0, or the one on side 1 if side 0 has none. The direction depends on
  // that choice, so the ends are sorted afterwards.
  int const regionId = segment->getRegionId(segment->getRegionId(0) != -1 ? 0 : 1);
  if (Err const err = getEndPoints(segmentId, regionId, lo, hi)) return err;
  int const along = 1 - segment->getAxis();
  if (lo[along] > hi[along]) std::swap(lo[along], hi[along]);
  return ERR_SUCCESS;
}

// Corners

Err RectangularGrid::getBoundaryPoints(RectGridRegion const& region, Arr<double[2]>* points) const {
  if (!points) return ERR_BAD_ARGUMENTS;
  if (region.m_segmentIds.size() < 2 || !areSegmentIdsValid(region)) return ERR_FAILURE;
  // The list is a closed loop, so the first corner is where the last segment meets the first.
  GridSegment const* prev = findSegment(region.m_segmentIds.back());
  UV lastCorner;
  bool isFirst = true;
  for (int const id : region.m_segmentIds) {
    GridSegment const* const cur = findSegment(id);
    bool const prevIsHorizontal = prev->getAxis() == 1;
    // The vertical segment of the pair gives u and the horizontal one gives v. With prev at y = 0
    // and cur at x = 3, the corner is (3, 0). If cur is a line that merely ends there, the next
    // piece of the side at y = 0 gives (3, 0) again, and that one is dropped.
    UV const corner((prevIsHorizontal ? cur : prev)->getCoordinate(), (prevIsHorizontal ? prev : cur)->getCoordinate());
    // A line that ends on this side gives the same corner twice.
    if (isFirst || std::abs(corner.u - lastCorner.u) + std::abs(corner.v - lastCorner.v) > 2 * m_tol)
      points->append(corner);
    lastCorner = corner;
    isFirst = false;
    prev = cur;
  }
  return ERR_SUCCESS;
}

// Checks

bool RectangularGrid::areSegmentIdsValid(RectGridRegion const& region) const {
  return std::all_of(region.m_segmentIds.begin(), region.m_segmentIds.end(),
                     [this](int id) { return isValidGridSegmentId(id); });
}

bool RectangularGrid::isBndyCcw(RectGridRegion const& region) const {
  Arr<double[2]> corners;
  // getBoundaryPoints returns zero on success, so a region whose corners can't be found counts as
  // not counter-clockwise.
  return !getBoundaryPoints(region, &corners) && !isPolygonClockwise(corners);
}

bool RectangularGrid::verifyCcwBoundaries() const {
  return std::all_of(m_regions.begin(), m_regions.end(), [this](auto const& region) { return isBndyCcw(region); });
}

bool RectangularGrid::verifyAlternatingSegmentsInRegions() const {
  crs::Map<int, int> axisOfId;
  for (GridSegment const& segment : m_segments) axisOfId[segment.getId()] = segment.getAxis();
  for (RectGridRegion const& region : m_regions) {
    // Beginning with the last id also checks the step from the end of the loop back to its start.
    // An empty boundary passes, while a single segment fails because it is its own predecessor.
    int prevId = region.m_segmentIds.empty() ? -1 : region.m_segmentIds.back();
    for (int const id : region.m_segmentIds) {
      auto const prev = axisOfId.find(prevId), cur = axisOfId.find(id);
      if (prev == axisOfId.end() || cur == axisOfId.end() || prev->second == cur->second) return false;
      prevId = id;
    }
  }
  return true;
}
