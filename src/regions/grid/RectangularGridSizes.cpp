// Changes the widths of a rectangular grid's layers, its height and its place.
#include <algorithm>
#include <cmath>

#include "basalt/diagnostics/Exceptions.h"
#include "basalt/diagnostics/Reports.h"
#include "regions/grid/RectangularGrid.h"

static char const A_SOURCE[] = "RectangularGrid";

// Widths

Err RectangularGrid::changeRegionWidthInternal(int regionId, double width, bool* pRegionDeleted) {
  // The grid is edited in place and a late failure doesn't undo it, which is why the callers below
  // run this on a copy.
  invalidateBlockGrid();
  if (pRegionDeleted) *pRegionDeleted = false;
  // A width below zero but within m_tol still passes and is handled as zero further down.
  if (width < -m_tol) return ERR_BAD_ARGUMENTS;
  if (!isSimpleRegion(regionId)) return ERR_NOT_APPLICABLE;
  double oldWidth;
  Arr<GridSegment const*> boundary;
  if (getWidth(regionId, &oldWidth) || !findBoundarySegments(*findRegion(regionId), &boundary)) return ERR_FAILURE;
  // The far side of the region is the largest coordinate among the axis-0 segments that bound it.
  double edge = -UNSET_DOUBLE;
  for (GridSegment const* const s : boundary)
    if (s->getAxis() == 0 && s->boundsRegion(regionId)) edge = std::max(edge, s->getCoordinate());
  // Everything from that side onwards moves by the change in width, so the layers beyond keep
  // their own widths. With lines at 0, 2 and 5 and the first layer widened from 2 to 3, 2 becomes
  // 3 and 5 becomes 6.
  for (GridSegment& s : m_segments)
    if (s.getAxis() == 0 && s.getCoordinate() > edge - m_tol) s.setCoordinate(s.getCoordinate() + (width - oldWidth));
  // At zero width the two sides of the region coincide, so the region has to go before regen()
  // rebuilds the grid from what is left.
  if (std::abs(width) < m_tol) {
    deleteRegion(regionId);
    if (pRegionDeleted) *pRegionDeleted = true;
  }
  return regen() ? ERR_FAILURE : ERR_SUCCESS;
}

void RectangularGrid::changeRegionWidth(int regionId, double width, bool* pRegionDeleted) {
  static char const signature[] = "void __cdecl RectangularGrid::changeRegionWidth(int,double,bool *)";
  RectGridRegion const* const region = findRegion(regionId);
  if (!region)
    throw ArgumentOutOfRangeException(FunctionId(A_SOURCE, __LINE__, signature), "regionId",
                                      "No grid region has the specified id.");
  if (!areSegmentIdsValid(*region))
    throw ArgumentsInconsistentException(FunctionId(A_SOURCE, __LINE__, signature), "regionId",
                                         "RectGridRegion boundary constains invalid ids.");
  if (!isSimpleRegion(regionId))
    throw ArgumentsInconsistentException(FunctionId(A_SOURCE, __LINE__, signature), "regionId",
                                         "Specified RectGridRegion does not represent a simple layer.");
  // Only a copy that was changed and regenerated without error replaces this grid, so an exception
  // leaves the grid as it was.
  RectangularGrid copy(*this);
  if (copy.changeRegionWidthInternal(regionId, width, pRegionDeleted))
    throw InternalException(FunctionId(A_SOURCE, __LINE__, signature),
                            "RectangularGrid::changeRegionWidth() failed for unspecified reason. File as bug.");
  clone(copy);
}

// Answers by trying the whole change on a temporary copy, regeneration included, so it costs as
// much as the change itself.
bool RectangularGrid::isWidthValidForRegion(int regionId, double width) const {
  RectGridRegion const* const region = findRegion(regionId);
  if (!region || !areSegmentIdsValid(*region) || !isSimpleRegion(regionId)) return false;
  return !RectangularGrid(*this).changeRegionWidthInternal(regionId, width, nullptr);
}

// Heights

void RectangularGrid::moveLinesFrom(double cut, double delta) {
  // A line at the cut itself moves too, with m_tol to spare. Regenerating is left to the callers.
  for (GridSegment& s : m_segments)
    if (s.getAxis() == 1 && s.getCoordinate() >= cut - m_tol) s.setCoordinate(s.getCoordinate() + delta);
}

// Moves the horizontal lines from `cut` upwards by toValue - fromValue. With lines at 0, 3 and 10,
// a cut at 2 and a change from 3 to 5, the lines end at 0, 5 and 12 and the new position is 5.
Err RectangularGrid::rescaleGrid(double fromValue, double cut, double toValue, double* pNewPosition, bool allowClamp) {
  invalidateBlockGrid();
  // The position stays 0 on a failure and also when the shift is within m_tol.
  if (pNewPosition) *pNewPosition = 0;
  double delta = toValue - fromValue;
  if (std::abs(delta) < m_tol) return ERR_SUCCESS;
  double const bottom = getLowerLeftCorner().v;
  double above = UNSET_DOUBLE, below = -UNSET_DOUBLE;
  // Finds the lowest line that moves and the highest one that stays; only these two can meet.
  for (GridSegment const& s : m_segments) {
    if (s.getAxis() != 1) continue;
    double const y = s.getCoordinate();
    if (y >= cut - m_tol)
      above = std::min(above, y);
    else
      below = std::max(below, y);
  }
  if (above == UNSET_DOUBLE) above = getUpperRightCorner().v;
  if (below == -UNSET_DOUBLE) below = bottom;

  bool const hasLineBelow = below > bottom + m_tol;
  // Without an inner line below, a move to the bottom or past it is cut short there. In the
  // example above a toValue of -1 gives a delta of -4, which becomes -3, so the line at 3 lands on
  // 0.
  bool const isClamped = !hasLineBelow && bottom + 2 * m_tol > above + delta;
  if (isClamped) delta = bottom - above;
  double const newPosition = above + delta;
  // A clamped position equals the bottom and so fails this test too, unless allowClamp lets it
  // through.
  if ((!allowClamp || hasLineBelow) && below + 2 * m_tol > newPosition) return ERR_FAILURE;
  moveLinesFrom(cut, delta);
  // Only clamping makes lines coincide. Otherwise their order is unchanged and the topology still
  // holds.
  if (isClamped && regen()) return A_FAIL(ERR_FAILURE, 8, "Failed to regenerate regctanular grid after rescaling");
  if (pNewPosition) *pNewPosition = newPosition;
  return ERR_SUCCESS;
}

// Unlike rescaleGrid() this doesn't look for colliding lines first; it moves them and leaves the
// verdict to regen().
Err RectangularGrid::rescaleGridHeight(double fromValue, double toValue, double cut) {
  double const delta = toValue - fromValue;
  if (std::abs(delta) < m_tol) return ERR_SUCCESS;
  moveLinesFrom(cut, delta);
  return regen() ? ERR_FAILURE : ERR_SUCCESS;
}

Err RectangularGrid::getRescaledGrid(double fromValue, double toValue, double cut,
                                     Owner<RectangularGrid>* pResult) const {
  // The result is handed over only on success. With a null pResult the call merely tests whether
  // the rescaling works.
  Owner<RectangularGrid> grid(new RectangularGrid(*this));
  if (grid->rescaleGrid(fromValue, cut, toValue, nullptr, /*allowClamp=*/true)) return ERR_FAILURE;
  if (pResult) *pResult = std::move(grid);
  return ERR_SUCCESS;
}

// Place

Err RectangularGrid::shiftGrid(double const target[2], bool mirror, bool doRegen) {
  invalidateBlockGrid();
  // Both corners are read before the loop, since they belong to the lines that it moves.
  UV const min = getLowerLeftCorner(), max = getUpperRightCorner();
  double const center = (min.u + max.u) / 2;
  // target[0] is where the middle of the grid goes, target[1] where its bottom goes. For a grid
  // from 0 to 10 and a target of 20, the line at 2 moves to 17, or mirrored to 8 and then to 23.
  for (GridSegment& s : m_segments) {
    double const c = s.getCoordinate();
    if (s.getAxis() == 1)
      s.setCoordinate(c + (target[1] - min.v));
    else
      s.setCoordinate((mirror ? 2 * center - c : c) + (target[0] - center));
  }
  // Mirroring turns the direction in which each boundary is run through; reversing the ids
  // restores it.
  if (mirror)
    for (RectGridRegion& region : m_regions) std::reverse(region.m_segmentIds.begin(), region.m_segmentIds.end());
  return doRegen && regen() ? ERR_FAILURE : ERR_SUCCESS;
}
