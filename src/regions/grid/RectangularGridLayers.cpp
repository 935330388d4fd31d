// Layers of a rectangular grid: regions of full height, side by side.
#include <cmath>

#include "basalt/diagnostics/Exceptions.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/VecArithmetic.h"
#include "regions/grid/RectangularGrid.h"

// Builds a grid of regions side by side from a list of widths, and inserts one more full-height
// region into an existing grid. The layer labels decide whether that region goes to the left end,
// to the right end or to a line between two columns; then segments and region ids are rewired, and
// regen() follows once the new boundary is listed. insertSimpleRegion() does this on a copy and
// takes it over after success, so a failure halfway leaves the grid as it was. Boundaries are
// listed counter-clockwise, and region id -1 stands for the outside.
static char const A_SOURCE[] = "RectangularGrid";

using enum RectangularGridSegmentOrientation::Enum;

Err RectangularGrid::initFromLayerWidths(double height, Arr<double> const& widths,
                                         crs::Map<int, int>* regionIdToLabel) {
  // Cleared before the widths are checked, so a list without a usable width leaves the grid empty.
  clear();
  Arr<int> used;
  // Widths within the tolerance make no region. Widths 3, 0, 2 keep the indices 0 and 2, put lines
  // at x = 0, 3 and 5, and label region 0 with 0 and region 1 with 2.
  for (int i = 0; i < widths.size(); ++i)
    if (widths[i] > m_tol) used.append(i);
  int const count = used.size();
  if (count == 0) return ERR_BAD_ARGUMENTS;
  double x = 0;
  // The vertical lines come first, one more than there are regions, because the next loop uses k
  // and k + 1 as the ids of the lines left and right of region k. This relies on ids that count up
  // from 0 after clear().
  for (int k = 0; k <= count; ++k) {
    addSegment(Vertical, x, k - 1, k == count ? -1 : k);
    if (k < count) x += widths[used[k]];
  }
  for (int k = 0; k < count; ++k) {
    int const bottom = addSegment(Horizontal, 0, k, -1).getId();
    int const top = addSegment(Horizontal, height, k, -1).getId();
    RectGridRegion& region = addRegion();
    for (int const id : {k, bottom, k + 1, top}) region.m_segmentIds.append(id);
    if (regionIdToLabel) (*regionIdToLabel)[k] = used[k];
  }
  return ERR_SUCCESS;
}

// Inserting

Err RectangularGrid::insertSimpleRegionInternal(double width, int side, int* pNewRegionId) {
  *pNewRegionId = -1;
  if ((side != 0 && side != 1) || width < m_tol) return ERR_BAD_ARGUMENTS;
  // The old extent is read before the outer line is added, since the steps below measure against
  // it.
  UV const min = getLowerLeftCorner(), max = getUpperRightCorner();
  int const newId = addRegion().getId();
  *pNewRegionId = newId;
  int const top = addSegment(Horizontal, max.v, newId, -1).getId();
  int const bottom = addSegment(Horizontal, min.v, newId, -1).getId();
  int const outer = addSegment(Vertical, side == 0 ? min.u - width : max.u + width, newId, -1).getId();

  double const edge = side == 0 ? min.u : max.u;
  double lowest = UNSET_DOUBLE, highestStart = -UNSET_DOUBLE, lastEnd = 0;
  int lowestId = -1;
  // Gives the free side of the segments on the old outer line to the new region; one with regions
  // on both sides is an error. The new outer line is excluded by id as well, since a width equal
  // to the tolerance would pass the distance test.
  for (GridSegment& segment : m_segments) {
    if (segment.getAxis() == 1 || segment.getId() == outer || std::abs(segment.getCoordinate() - edge) > m_tol)
      continue;
    UV lo, hi;
    if (getEndPoints(segment.getId(), lo, hi)) return ERR_FAILURE;
    int const slot = segment.getRegionId(0) == -1 ? 0 : 1;
    if (segment.getRegionId(slot) != -1) return A_FAIL(ERR_FAILURE, 8, "segment should only bound one region");
    segment.setRegionId(slot, newId);
    if (lo.v < lowest) {
      lowest = lo.v;
      lowestId = segment.getId();
    }
    if (lo.v > highestStart) {
      highestStart = lo.v;
      lastEnd = hi.v;
    }
  }
  if (lowestId == -1) return A_FAIL(ERR_FAILURE, 8, "no segments along boundary?");
  // The old side has to start at the bottom of the grid and end at its top, or the new region
  // would not border it over the full height.
  if (std::abs(lowest - min.v) > m_tol || std::abs(lastEnd - max.v) > m_tol) return ERR_FAILURE;
  Arr<int>& boundary = findRegion(newId)->m_segmentIds;
  // Both orders are counter-clockwise: top, left, bottom, right for side 0, and bottom, right,
  // top, left for side 1. Of the segments on the shared line, only the lowest is listed before
  // regen().
  for (int const id : {side == 0 ? top : bottom, outer, side == 0 ? bottom : top, lowestId}) boundary.append(id);
  return regen();
}

Err RectangularGrid::insertSimpleRegionInternal(double width, int layerIndex, crs::Map<int, int> const& regionIdToLabel,
                                                int* pNewRegionId) {
  *pNewRegionId = -1;
  if (width < DOUBLE_EPS || regionIdToLabel.empty()) return ERR_BAD_ARGUMENTS;
  if (!getBlockGrid()) return ERR_FAILURE;
  // A copy, so that the ids and coordinates from before the insertion can still be read while the
  // grid changes.
  BlockGrid const cells = *getBlockGrid();
  int min, max;
  findMinAndMaxAssignedLayerIndex(regionIdToLabel, &min, &max);
  // A layer equal to the lowest label also goes to the left end, and one equal to the highest to
  // the right end.
  if (layerIndex <= min) return insertSimpleRegionInternal(width, 0, pNewRegionId);
  if (layerIndex >= max) return insertSimpleRegionInternal(width, 1, pNewRegionId);
  int const col = findInsertionColumnInBlockGridForSimpleRegionAssignedToLayerIndex(layerIndex, regionIdToLabel);
  if (col < 0) return ERR_NOT_APPLICABLE;
  double const x = cells.m_xCoords[col + 1];

  Arr<int[2]> sides;  // segment on the line, region left of it
  for (int row = 0; row < cells.numRows(); ++row) {
    int const regionId = cells.cell(row, col);
    // A region that spans several rows is handled at the first of them, or its segments would be
    // listed again.
    if (row > 0 && regionId == cells.cell(row - 1, col)) continue;
    RectGridRegion const* const region = findRegion(regionId);
    if (!region) return A_FAIL(ERR_FAILURE, 8, "invalid region id");
    for (int const id : region->m_segmentIds) {
      GridSegment const* const segment = findSegment(id);
      if (!segment) return A_FAIL(ERR_FAILURE, 8, "invalid segment id");
      int const side[2] = {id, regionId};
      if (segment->getAxis() == 0 && almostEqual(segment->getCoordinate(), x)) sides.append(side);
    }
  }
  if (sides.empty()) return ERR_FAILURE;
  // Opens the gap. With lines at 0, 3 and 5, x = 3 and width 2, the last line moves to 7 and the
  // new region takes 3 to 5.
  for (GridSegment& segment : m_segments)
    if (segment.getAxis() == 0 && segment.getCoordinate() > x) segment.setCoordinate(segment.getCoordinate() + width);

  int const newId = addRegion().getId();
  int firstAdded = -1;
  for (auto const& [segmentId, regionId] : sides) {
    GridSegment const* const segment = findSegment(segmentId);
    if (!segment->boundsRegion(regionId)) return A_FAIL(ERR_FAILURE, 8, "region does not correspond to segment");
    // Slots do not tell left from right: the line added here has its right-hand region in slot 0,
    // where initFromLayerWidths() puts the left-hand one. The slot is therefore found by id.
    int const otherSlot = segment->getRegionId(0) == regionId ? 1 : 0;
    int const otherId = segment->getRegionId(otherSlot);
    int const addedId = addSegment(Vertical, x + width, otherId, newId).getId();
    if (firstAdded == -1) firstAdded = addedId;
    RectGridRegion* const other = findRegion(otherId);
    if (!other) return A_FAIL(ERR_FAILURE, 8, "failed to allocate region or segment");
    int const i = other->m_segmentIds.find(segmentId);
    if (i < 0) return A_FAIL(ERR_FAILURE, 8, "segment not in region boundary");
    // The added line takes the old one's place in the list, which keeps the order of the boundary.
    other->m_segmentIds[i] = addedId;
    findSegment(segmentId)->setRegionId(otherSlot, newId);
  }
  for (int row = 0; row < cells.numRows(); ++row) {
    // The cells still hold the old ids, so column col + 1 names the regions right of the gap.
    if (Err const err = removeTJoinsAlongCoord(Vertical, x, cells.cell(row, col))) return err;
    if (Err const err = removeTJoinsAlongCoord(Vertical, x + width, cells.cell(row, col + 1))) return err;
  }
  int const top = addSegment(Horizontal, cells.m_yCoords.back(), newId, -1).getId();
  int const bottom = addSegment(Horizontal, cells.m_yCoords.front(), newId, -1).getId();
  for (int const id : {top, sides[0][0], bottom, firstAdded}) findRegion(newId)->m_segmentIds.append(id);
  if (regen()) return ERR_FAILURE;
  *pNewRegionId = newId;
  return ERR_SUCCESS;
}

void RectangularGrid::insertSimpleRegion(double width, int layerForNewRegion, crs::Map<int, int> const& regionIdToLabel,
                                         int* pNewRegionId) {
  static char const signature[] =
      "void __cdecl RectangularGrid::insertSimpleRegion(double,int,const class crs::Map<int,int,struct "
      "std::less<int>,class tnallc<struct std::pair<int const ,int> > > &,int *)";
  if (width < m_tol)
    throw ArgumentOutOfRangeException(FunctionId(A_SOURCE, __LINE__, signature), "width",
                                      "Width must be positive in RectangularGrid::insertSimpleRegion().");
  for (RectGridRegion const& region : m_regions)
    if (regionIdToLabel.find(region.getId()) == regionIdToLabel.end())
      throw ArgumentsInconsistentException(
          FunctionId(A_SOURCE, __LINE__, signature), "regionIdToLabel",
          "Not every region in this RectangularGrid is associated to a layer index by this map.");
  RectangularGrid copy(*this);
  int newId;
  Err const err = copy.insertSimpleRegionInternal(width, layerForNewRegion, regionIdToLabel, &newId);
  if (err == ERR_NOT_APPLICABLE)
    throw InvalidOperationException(
        FunctionId(A_SOURCE, __LINE__, signature),
        "This operation depends on finding a vertical line such that all regions to the left are associated to layers "
        "< "
        "layerForNewRegion, and all regions to the right are associated to layers > layerForNewRegion.");
  if (err)
    throw InternalException(FunctionId(A_SOURCE, __LINE__, signature),
                            "RectangularGrid::insertSimpleRegion() failed for unspecified reason. File as a bug.");
  clone(copy);
  if (pNewRegionId) *pNewRegionId = newId;
}
