// Which parts of the boundaries in a rectangular grid lie outside, and which between two regions.
#include <cmath>

#include "basalt/diagnostics/Exceptions.h"
#include "regions/grid/GridCoordinates.h"
#include "regions/grid/RectangularGrid.h"

// Sorts the segments around regions into exterior ones and ones between two regions, singly or in
// runs, and tells from the segments whether a region is a rectangle or a full layer.
// findBoundarySegments() turns a region's ids into a ring of segments, which the run methods walk
// once around. The list may begin in the middle of a run, so each walk first picks a start that
// cuts no run in two. A ring can also hold lines that only end at the region; boundsRegion() tells
// them from its real sides.
static char const A_SOURCE[] = "RectangularGrid";

// Region id -1 on either side marks the outside of the grid.
bool RectangularGrid::isExteriorSegment(GridSegment const& segment) const { return segment.boundsRegion(-1); }

// Keeps the order of the ids, on which callers rely to find a segment's neighbours. An unknown id
// gives false and leaves the segments found so far in the list.
bool RectangularGrid::findBoundarySegments(RectGridRegion const& region, Arr<GridSegment const*>* segments) const {
  segments->reserve(region.m_segmentIds.size());
  for (int const id : region.m_segmentIds) {
    GridSegment const* const segment = findSegment(id);
    if (!segment) return false;
    segments->append(segment);
  }
  return true;
}

// Single segments

Err RectangularGrid::findBoundarySegIds(int regionId, Arr<int>* out, bool interiorOnly) const {
  // The ids are appended to what the list already holds; it is not cleared here, unlike in the
  // methods for common segments.
  if (!out) return ERR_BAD_ARGUMENTS;
  RectGridRegion const* const region = findRegion(regionId);
  Arr<GridSegment const*> boundary;
  if (!region || !findBoundarySegments(*region, &boundary)) return ERR_FAILURE;
  for (GridSegment const* const s : boundary)
    if (s->boundsRegion(regionId) && !(interiorOnly && isExteriorSegment(*s))) out->append(s->getId());
  return ERR_SUCCESS;
}

Err RectangularGrid::findCommonBndySegids(int regionId1, int regionId2, Arr<int>* out) const {
  if (!out) return ERR_BAD_ARGUMENTS;
  out->clear();
  // The result follows the order of m_segments, not the way around a region. Passing -1 as one of
  // the ids yields the exterior segments of the other region.
  for (GridSegment const& s : m_segments)
    if (s.boundsRegion(regionId1) && s.boundsRegion(regionId2)) out->append(s.getId());
  return ERR_SUCCESS;
}

Err RectangularGrid::findCommonOrientedBndySegIds(int regionId1, int regionId2, GridSegment::Orientation orientation,
                                                  Arr<int>* out) const {
  if (!out) return ERR_BAD_ARGUMENTS;
  out->clear();
  for (GridSegment const& s : m_segments)
    if (s.getOrientation() == orientation && s.boundsRegion(regionId1) && s.boundsRegion(regionId2))
      out->append(s.getId());
  return ERR_SUCCESS;
}

Err RectangularGrid::findCommonRegion(int segmentId1, int segmentId2, int* pRegion, bool* pBothExterior) const {
  if (!pRegion || !pBothExterior) return ERR_BAD_ARGUMENTS;
  *pRegion = -1;
  *pBothExterior = false;
  GridSegment const *const s1 = findSegment(segmentId1), *const s2 = findSegment(segmentId2);
  if (!s1 || !s2) return ERR_FAILURE;
  // Slot 0 is looked at last, so its region wins when the two segments share both. The outside is
  // not reported as a common region but through *pBothExterior, and segments with nothing in
  // common still give success, with -1.
  for (int const side : {1, 0}) {
    int const id = s1->getRegionId(side);
    if (id != -1 && s2->boundsRegion(id)) *pRegion = id;
  }
  *pBothExterior = isExteriorSegment(*s1) && isExteriorSegment(*s2);
  return ERR_SUCCESS;
}

// The result is true when the boundary runs towards lower coordinates along the segment. As the
// region lies to the left of its boundary, it is then below a horizontal segment but to the right
// of a vertical one.
Err RectangularGrid::findCoordDirForRegionInterior(int regionId, int segmentId, bool* out) const {
  if (!out) return ERR_BAD_ARGUMENTS;
  GridSegment const *prev, *next;
  if (getPrevAndNextSegmentsInBoundary(regionId, segmentId, &prev, &next)) return ERR_FAILURE;
  *out = prev->getCoordinate() > next->getCoordinate();
  return ERR_SUCCESS;
}

// Runs of segments

Err RectangularGrid::findSharedBoundary(int regionIndex1, int regionIndex2, Arr<Arr<int>>* out) const {
  // Takes positions in m_regions, not region ids.
  if (!out || !regionIdxInRange(regionIndex1) || !regionIdxInRange(regionIndex2)) return ERR_BAD_ARGUMENTS;
  out->clear();
  int const id1 = m_regions[regionIndex1].getId(), id2 = m_regions[regionIndex2].getId();
  Arr<GridSegment const*> boundary;
  if (!findBoundarySegments(m_regions[regionIndex1], &boundary)) return ERR_FAILURE;
  int const count = boundary.size();
  // Starting at a segment that does not touch the second region keeps a run from being split
  // between the end and the start of the list. If there is no such segment, the call fails.
  int start = 0;
  while (start < count && boundary[start]->boundsRegion(id2)) ++start;
  if (start == count) return ERR_FAILURE;

  bool isInRun = false;
  // The start itself is not shared, so the walk begins one further on. A segment that only ends at
  // the first region is not shared either and breaks the run.
  for (int walked = 1; walked < count; ++walked) {
    GridSegment const& s = *boundary[(start + walked) % count];
    bool const isShared = s.boundsRegion(id1) && s.boundsRegion(id2);
    if (isShared && !isInRun) out->extend();
    if (isShared) out->back().append(s.getId());
    isInRun = isShared;
  }
  return ERR_SUCCESS;
}

Err RectangularGrid::findExteriorBoundary(RectGridRegion const& region, Arr<Arr<int>>* out) const {
  if (!out) return ERR_BAD_ARGUMENTS;
  out->clear();
  Arr<GridSegment const*> boundary;
  if (!findBoundarySegments(region, &boundary)) return ERR_FAILURE;
  int const count = boundary.size();
  // Looks for the last interior segment, from which no exterior run can wrap around. A boundary
  // without one returns success with an empty list.
  int start = count - 1;
  while (start >= 0 && !(boundary[start]->boundsRegion(region.getId()) && !isExteriorSegment(*boundary[start])))
    --start;
  if (start < 0) return ERR_SUCCESS;

  out->extend();
  // An empty run stays open at the back until an exterior segment fills it. For exterior,
  // exterior, interior, interior, the start is index 3, the run gets 0 and 1, and index 2 opens
  // another run, which is removed below because it stays empty.
  for (int walked = 1; walked < count; ++walked) {
    GridSegment const& s = *boundary[(start + walked) % count];
    if (!s.boundsRegion(region.getId())) continue;
    if (isExteriorSegment(s))
      out->back().append(s.getId());
    else if (!out->back().empty())
      out->extend();
  }
  if (out->back().empty()) out->remove(out->size() - 1);
  return ERR_SUCCESS;
}

// The first segment of the run that holds the first interior one; 0 when all are exterior.
static int findStartOfInteriorRun(Arr<GridSegment const*> const& boundary, int regionId) {
  int const count = boundary.size();
  int first = 0;
  while (first < count && !(boundary[first]->boundsRegion(regionId) && !boundary[first]->boundsRegion(-1))) ++first;
  if (first == count) return 0;
  // Walks backwards from the first interior segment to the nearest exterior one. For interior,
  // exterior, exterior, interior, it stops at index 2 and returns 3, so that 3 and 0 form one run.
  for (int walked = 1; walked < count; ++walked) {
    int const i = (first + count - walked) % count;
    if (boundary[i]->boundsRegion(regionId) && boundary[i]->boundsRegion(-1)) return (i + 1) % count;
  }
  // Without an exterior segment the whole ring is one run, and the first interior one will do as
  // its start.
  return first;
}

Err RectangularGrid::decomposeBoundaryPolygon(RectGridRegion const& region, Arr<Arr<double[2]>>* exteriorPoints,
                                              Arr<Arr<double[2]>>* interiorPoints, Arr<Arr<int>>* exteriorIds,
                                              Arr<Arr<int>>* interiorIds, Arr<int>* neighbourIds) const {
  if (!exteriorPoints || !interiorPoints || !exteriorIds || !interiorIds) return ERR_BAD_ARGUMENTS;
  exteriorPoints->clear();
  interiorPoints->clear();
  exteriorIds->clear();
  interiorIds->clear();
  if (neighbourIds) neighbourIds->clear();
  Arr<GridSegment const*> boundary;
  if (!findBoundarySegments(region, &boundary)) return ERR_FAILURE;

  int const regionId = region.getId();
  if (neighbourIds) {
    // One entry for each side shared with another region, in the order of the list and not of the
    // runs below. A neighbour that borders on several segments appears several times.
    for (GridSegment const* const s : boundary) {
      if (!s->boundsRegion(regionId)) continue;
      int const other = s->getRegionId(s->getRegionId(0) == regionId ? 1 : 0);
      if (other != -1) neighbourIds->append(other);
    }
  }

  int const count = boundary.size();
  int const start = findStartOfInteriorRun(boundary, regionId);
  Arr<Arr<double[2]>>* points = nullptr;  // of the current run's kind
  for (int walked = 0; walked < count; ++walked) {
    int const i = (start + walked) % count;
    GridSegment const& s = *boundary[i];
    if (!s.boundsRegion(regionId)) continue;
    bool const isExterior = isExteriorSegment(s);
    Arr<Arr<int>>* const ids = isExterior ? exteriorIds : interiorIds;
    // The pointer differs from the wanted list at the first segment and whenever the kind changes,
    // and each time both a point list and an id list are opened, so the two stay in step.
    if (points != (isExterior ? exteriorPoints : interiorPoints)) {
      points = isExterior ? exteriorPoints : interiorPoints;
      points->extend();
      ids->extend();
    }
    int const axis = s.getAxis();
    UV corner;
    corner[axis] = s.getCoordinate();
    // A run of n segments has n + 1 points: the first segment adds both its ends, later ones just
    // their far end. A bottom at y = 0 between sides at x = 0 and 4 gives (0, 0) and (4, 0). When
    // the whole ring is one run, its last point repeats the first.
    if (points->back().empty()) {
      corner[1 - axis] = boundary[(i + count - 1) % count]->getCoordinate();
      points->back().append(corner);
    }
    // The neighbour may be a line that only ends here and was skipped as a segment; its coordinate
    // is still the point where two pieces of a side meet.
    corner[1 - axis] = boundary[(i + 1) % count]->getCoordinate();
    points->back().append(corner);
    ids->back().append(s.getId());
  }
  return ERR_SUCCESS;
}

// Rectangles and layers

Err RectangularGrid::findWhetherRectangular(RectGridRegion const& region, bool* isRectangular) const {
  Arr<GridSegment const*> boundary;
  if (!findBoundarySegments(region, &boundary)) return ERR_FAILURE;
  Arr<double> coordinates[2];
  // Pieces of one side merge into one coordinate, so a rectangle has two in each direction, while
  // an L shape has three. Lines that only end at the region are left out, as they would add
  // coordinates that are not sides.
  for (GridSegment const* const s : boundary)
    if (s->boundsRegion(region.getId())) coordinates[s->getAxis()].append(s->getCoordinate());
  for (Arr<double>& list : coordinates) sortAndMergeCoordinates(&list, m_tol);
  *isRectangular = coordinates[0].size() == 2 && coordinates[1].size() == 2;
  return ERR_SUCCESS;
}

// Used by both methods below, since an unknown segment id is the one way in which
// findWhetherRectangular() fails.
static char const BAD_BOUNDARY[] = "Rectangular grid region boundary had invalid segment id.";

bool RectangularGrid::isRectangularRegion(int regionId) const {
  static char const signature[] = "bool __cdecl RectangularGrid::isRectangularRegion(int) const";
  RectGridRegion const* const region = findRegion(regionId);
  if (!region)
    throw ArgumentOutOfRangeException(FunctionId(A_SOURCE, __LINE__, signature), "regionId",
                                      "No grid region has the specified id.");
  bool isRectangular;
  if (findWhetherRectangular(*region, &isRectangular))
    throw ArgumentsInconsistentException(FunctionId(A_SOURCE, __LINE__, signature), "regionId", BAD_BOUNDARY);
  return isRectangular;
}

bool RectangularGrid::isSimpleRegion(int regionId) const {
  static char const signature[] = "bool __cdecl RectangularGrid::isSimpleRegion(int) const";
  bool isRectangular;
  if (findWhetherRectangular(getRectangularGridRegion(regionId), &isRectangular))
    throw ArgumentsInconsistentException(FunctionId(A_SOURCE, __LINE__, signature), "regionId", BAD_BOUNDARY);
  if (!isRectangular) return false;
  double length, totalLength;
  if (getLength(regionId, &length) || getTotalLength(&totalLength))
    throw InternalException(FunctionId(A_SOURCE, __LINE__, signature),
                            "RectangularGrid::isSimpleLayer encountered unexpected error. File as bug.");
  // A rectangle counts as simple when its length matches the grid's total length within the
  // tolerance.
  return std::abs(length - totalLength) <= m_tol;
}

// True when the horizontal segments are exterior and lie at exactly two levels, as
// initFromLayerWidths() lays them out with 0 and a height above the tolerance. A horizontal line
// between two regions rules it out at once, and a grid without segments gives false.
bool RectangularGrid::isSimpleLayerStructureGrid() const {
  Arr<double> levels;
  for (GridSegment const& s : m_segments) {
    if (s.getAxis() != 1) continue;
    if (!isExteriorSegment(s)) return false;
    levels.append(s.getCoordinate());
  }
  sortAndMergeCoordinates(&levels, m_tol);
  return levels.size() == 2;
}
