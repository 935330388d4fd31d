// Where a point lies in a rectangular grid, and which segments lie around it.
#include <algorithm>
#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "regions/grid/RectangularGrid.h"

static char const A_SOURCE[] = "RectangularGrid";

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
    if (std::abs(from - to) < m_tol) continue;
    double const lo = std::min(from, to), hi = std::max(from, to);
    bool const isHorizontal = s.getAxis() == 1;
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

// From a segment parallel to the split, along the boundary in steps of +2 or -2 to the first one beyond the level. The
// answer is the segment just before that one; null when there is none.
static GridSegment const* findCrossedSegment(Arr<GridSegment const*> const& boundary, int start, int step,
                                             GridSegment::Orientation orientation, double level) {
  int const count = boundary.size();
  double previous = boundary[start]->getCoordinate();
  for (int walked = 2; walked < count; walked += 2) {
    int const i = (start + (step > 0 ? walked : count - walked)) % count;
    if (boundary[i]->getOrientation() != orientation) return nullptr;
    double const coordinate = boundary[i]->getCoordinate();
    if ((previous - level) * (coordinate - level) < DOUBLE_EPS) return boundary[(i + count - step / 2) % count];
    previous = coordinate;
  }
  return nullptr;
}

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
  int start = found->m_segmentIds.find(nearestId);
  if (boundary[start]->getOrientation() != orientation) {
    int const prev = (start + count - 1) % count, next = (start + 1) % count;
    bool const runsDown = boundary[prev]->getCoordinate() > boundary[next]->getCoordinate();
    bool const turnsDown =
        boundary[start]->getCoordinate() - boundary[(next + 1) % count]->getCoordinate() > DOUBLE_EPS;
    start = runsDown == turnsDown ? next : prev;
    if (boundary[start]->getOrientation() != orientation) return failForDirection();
  }
  double const level = orientation == RectangularGridSegmentOrientation::Horizontal ? y : x;
  if (level == boundary[start]->getCoordinate()) return ERR_FAILURE;

  GridSegment const* first = findCrossedSegment(boundary, start, 2, orientation, level);
  GridSegment const* second = first ? findCrossedSegment(boundary, start, -2, orientation, level) : nullptr;
  if (!second) return failForDirection();
  if (second->getCoordinate() < first->getCoordinate()) std::swap(first, second);
  *region = found;
  *seg1 = first;
  *seg2 = second;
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
