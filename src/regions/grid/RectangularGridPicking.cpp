// Where a point lies in a rectangular grid, and which segments lie around it.
#include <algorithm>
#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "regions/grid/RectangularGrid.h"

// Finds the region that holds a point, the two segments between which a split through the point
// would run, and the lines next to a coordinate. A region's boundary is treated as a ring in which
// horizontal and vertical segments alternate, so the ends of a segment are the coordinates of its
// two neighbours. pick() tests the regions with isPointInRegion();
// findEnclosingRegionAndSegments() starts from the region and segment that pick() returns and
// passes the ring to findEndsOfSplit().
static char const A_SOURCE[] = "RectangularGrid";

// Counts the horizontal segments above the point; an odd count means inside, and a point on the
// boundary is inside too. In a rectangle from (0, 0) to (4, 2), point (1, 1) has just the top
// above it, while (1, -1) has two segments above it and is outside. With a valid boundary,
// *pSegmentId gets the segment touched or else the nearest, even when the result is false.
bool RectangularGrid::isPointInRegion(double x, double y, RectGridRegion const& region, int* pSegmentId) const {
  if (pSegmentId) *pSegmentId = -1;
  Arr<GridSegment const*> boundary;
  if (!findBoundarySegments(region, &boundary)) return A_FAIL(false, 8, "RectGridRegion has invalid topology");

  int const count = boundary.size();
  int crossings = 0;
  double bestDist = UNSET_DOUBLE;
  GridSegment const* nearest = nullptr;
  for (int i = 0; i < count; ++i) {
    GridSegment const& s = *boundary[i];
    double const from = boundary[(i + count - 1) % count]->getCoordinate();
    double const to = boundary[(i + 1) % count]->getCoordinate();
    // The list can hold a line that only ends at this boundary, between two pieces of one straight
    // side. Its neighbours then share a coordinate, so it has no length here.
    if (std::abs(from - to) < m_tol) continue;
    double const lo = std::min(from, to), hi = std::max(from, to);
    bool const isHorizontal = s.getAxis() == 1;
    // Measured to the whole line through the segment, not to its span.
    double const dist = std::abs((isHorizontal ? y : x) - s.getCoordinate());
    bool isOn;
    if (isHorizontal) {
      // Open at the lower end, so that a ray through a corner meets only one of the two segments that end there.
      bool const isInSpan = lo + m_tol < x && x < hi + m_tol;
      isOn = isInSpan && dist < m_tol;
      if (isInSpan && s.getCoordinate() - m_tol > y) ++crossings;
    } else {
      isOn = dist < m_tol && lo - m_tol < y && y < hi + m_tol;
    }
    if (isOn) {
      if (pSegmentId) *pSegmentId = s.getId();
      return true;
    }
    if (dist < bestDist) {
      bestDist = dist;
      nearest = &s;
    }
  }
  if (pSegmentId && nearest) *pSegmentId = nearest->getId();
  return crossings % 2 == 1;
}

Err RectangularGrid::pick(double x, double y, int* pRegionId, int* pSegmentId) const {
  if (!pRegionId || !pSegmentId) return ERR_BAD_ARGUMENTS;
  *pRegionId = *pSegmentId = -1;
  // Boundaries count as inside, so a point on a line between two regions goes to the one that
  // comes first in m_regions.
  for (RectGridRegion const& region : m_regions) {
    int segmentId;
    if (!isPointInRegion(x, y, region, &segmentId)) continue;
    *pRegionId = region.getId();
    *pSegmentId = segmentId;
    return ERR_SUCCESS;
  }
  return ERR_FAILURE;
}

// The segments that a split meets

static Err failForDirection() {
  return A_FAIL(ERR_FAILURE, 8, "findEnclosingSegments: failed to find segment parallel to split direction");
}

// Or left of it, for a vertical segment. The region lies to the left of its boundary.
static bool isBelowRegion(Arr<GridSegment const*> const& boundary, int i) {
  int const count = boundary.size();
  // A horizontal segment that runs right has the region above it and gives true. A vertical one
  // that runs up has the region on its left and gives false, hence the comparison with the axis.
  bool const rises = boundary[(i + count - 1) % count]->getCoordinate() < boundary[(i + 1) % count]->getCoordinate();
  return rises == (boundary[i]->getAxis() == 1);
}

// The closest segments that cross the split on either side of the point. Of two that meet on it, the one towards the start
// counts; from a start on the split, the one away from the region beside it.
static void findEndsOfSplit(Arr<GridSegment const*> const& boundary, UV const& point, int start, double tol,
                            GridSegment const* (&ends)[2]) {
  int const count = boundary.size(), axis = boundary[start]->getAxis();
  double const ahead = boundary[start]->getCoordinate() - point[axis];
  double const side = (std::abs(ahead) < tol ? isBelowRegion(boundary, start) : ahead < 0) ? -1 : 1;
  auto const isOnSide = [&](int i) { return side * (boundary[i % count]->getCoordinate() - point[axis]) > tol; };
  double closest[2] = {UNSET_DOUBLE, UNSET_DOUBLE};
  for (int i = 0; i < count; ++i) {
    // A segment crosses the split if just one of its neighbours lies on the chosen side. In a
    // rectangle from (0, 0) to (4, 2), a horizontal split at (1, 1.5) that starts from the top has
    // side 1, and the left and right sides cross it at distances 1 and 3.
    if (boundary[i]->getAxis() == axis || isOnSide(i + count - 1) == isOnSide(i + 1)) continue;
    int const end = isBelowRegion(boundary, i) ? 0 : 1;
    double const dist = (boundary[i]->getCoordinate() - point[1 - axis]) * (end == 0 ? -1 : 1);
    // A negative distance means that the segment lies behind the point for this end, as one in
    // another arm of the region can.
    if (dist < -tol || dist >= closest[end]) continue;
    closest[end] = dist;
    ends[end] = boundary[i];
  }
}

// On success, seg1 is the end to the left of the point or below it, and seg2 the one to the right
// or above.
Err RectangularGrid::findEnclosingRegionAndSegments(double x, double y, GridSegment::Orientation orientation,
                                                    RectGridRegion const** region, GridSegment const** seg1,
                                                    GridSegment const** seg2) const {
  if (!region || !seg1 || !seg2) return ERR_BAD_ARGUMENTS;
  *region = nullptr;
  *seg1 = *seg2 = nullptr;
  int regionId, nearestId;
  if (Err const err = pick(x, y, &regionId, &nearestId)) return err;
  RectGridRegion const* const found = findRegion(regionId);
  Arr<GridSegment const*> boundary;
  if (regionId == -1 || nearestId == -1 || !findBoundarySegments(*found, &boundary)) return ERR_FAILURE;

  int const count = boundary.size();
  // findBoundarySegments() keeps the order of m_segmentIds, so an index into one fits the other.
  int start = found->m_segmentIds.find(nearestId);
  if (boundary[start]->getOrientation() != orientation) {
    // The nearest segment lies across the split, so both neighbours are parallel to it and one
    // becomes the start. For a vertical split at (1, 1.5) in a rectangle from (0, 0) to (4, 2),
    // the top is nearest: it runs from 4 down to 0 and the boundary then drops from 2 to 0, so
    // both flags are true and the left side is taken.
    int const prev = (start + count - 1) % count, next = (start + 1) % count;
    bool const runsDown = boundary[prev]->getCoordinate() > boundary[next]->getCoordinate();
    bool const turnsDown =
        boundary[start]->getCoordinate() - boundary[(next + 1) % count]->getCoordinate() > DOUBLE_EPS;
    start = runsDown == turnsDown ? next : prev;
    if (boundary[start]->getOrientation() != orientation) return failForDirection();
  }
  // A split along a side would cut nothing off. From its end, it may lead on through the region.
  UV const point(x, y);
  int const axis = boundary[start]->getAxis();
  if (std::abs(boundary[start]->getCoordinate() - point[axis]) < m_tol) {
    // Two tolerances bring the test points clear of the line; nearer ones could count as on it and
    // so as inside from either side.
    for (double const off : {-2 * m_tol, 2 * m_tol}) {
      UV beside = point;
      beside[axis] += off;
      if (!isPointInRegion(beside.u, beside.v, *found, nullptr)) return ERR_FAILURE;
    }
  }

  GridSegment const* ends[2] = {nullptr, nullptr};
  findEndsOfSplit(boundary, point, start, m_tol, ends);
  if (!ends[0] || !ends[1]) return failForDirection();
  *region = found;
  *seg1 = ends[0];
  *seg2 = ends[1];
  return ERR_SUCCESS;
}

Err RectangularGrid::findEnclosingRegionAndSegments(double x, double y, GridSegment::Orientation orientation,
                                                    int* pRegionId, int* pSeg1, int* pSeg2) const {
  if (!pRegionId || !pSeg1 || !pSeg2) return ERR_BAD_ARGUMENTS;
  *pRegionId = *pSeg1 = *pSeg2 = -1;
  RectGridRegion const* region;
  GridSegment const *seg1, *seg2;
  if (findEnclosingRegionAndSegments(x, y, orientation, &region, &seg1, &seg2)) return ERR_FAILURE;
  *pRegionId = region->getId();
  *pSeg1 = seg1->getId();
  *pSeg2 = seg2->getId();
  return ERR_SUCCESS;
}

// Lines near a coordinate

Err RectangularGrid::getTransverseSplitExtents(int regionId, GridSegment::Orientation orientation, double coordinate,
                                               double* pAbove, double* pBelow, bool* pOnSegment) const {
  if (!pAbove || !pBelow || !pOnSegment) return ERR_BAD_ARGUMENTS;
  *pAbove = *pBelow = 0;
  *pOnSegment = false;
  RectGridRegion const* const region = findRegion(regionId);
  if (!region) return ERR_BAD_ARGUMENTS;
  Arr<GridSegment const*> boundary;
  if (!findBoundarySegments(*region, &boundary)) return ERR_FAILURE;
  *pAbove = UNSET_DOUBLE;
  *pBelow = -UNSET_DOUBLE;
  // With lines at 0, 3 and 7, coordinate 3 gives 0 below, 7 above and *pOnSegment true. A side
  // without a line keeps its UNSET_DOUBLE value, negative for below.
  for (GridSegment const* const s : boundary) {
    if (s->getOrientation() != orientation || !s->boundsRegion(regionId)) continue;
    double const c = s->getCoordinate();
    if (c > coordinate + m_tol)
      *pAbove = std::min(*pAbove, c);
    else if (c < coordinate - m_tol)
      *pBelow = std::max(*pBelow, c);
    else
      *pOnSegment = true;
  }
  return ERR_SUCCESS;
}

void RectangularGrid::getExactCutOffCoords(GridSegment::Orientation orientation, double value, double* pUpper,
                                           double* pLower) const {
  // A line within the tolerance of the value counts as upper. With lines at 0, 3 and 5, value 3
  // gives 3 and 0. Value 6 has nothing above it, so both results are 5; value 0 has nothing below
  // it, so both are 0.
  double const limit = value - m_tol;
  double lowest = UNSET_DOUBLE, highest = -UNSET_DOUBLE;
  double upper = UNSET_DOUBLE, lower = -UNSET_DOUBLE;
  bool hasUpper = false, hasLower = false;
  for (GridSegment const& s : m_segments) {
    if (s.getOrientation() != orientation) continue;
    double const c = s.getCoordinate();
    lowest = std::min(lowest, c);
    highest = std::max(highest, c);
    if (c >= limit) {
      upper = std::min(upper, c);
      hasUpper = true;
    } else {
      lower = std::max(lower, c);
      hasLower = true;
    }
  }
  *pUpper = hasUpper ? upper : highest;
  *pLower = hasLower ? lower : lowest;
}
