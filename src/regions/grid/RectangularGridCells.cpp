// The cells of a rectangular grid, and what they answer.
#include <algorithm>
#include <cmath>

#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Exceptions.h"
#include "basalt/diagnostics/Reports.h"
#include "regions/grid/GridCoordinates.h"
#include "regions/grid/RectangularGrid.h"

// Turns the region boundaries into a table of cells between the distinct x and y lines, and
// answers questions about the regions from that table. generateBlockGrid marks the cells along the
// inside of each boundary, then fillInteriors gives the remaining ones to the region around them.
// The result is kept in m_blockGrid, which getBlockGrid builds on first need and which an edit has
// to invalidate. Level queries, the column search, comparison and dump all read cells through
// getBlockGrid and have to cope with null. Row 0 is the lowest row, and -1 stands for a cell
// without a region.
static char const A_SOURCE[] = "RectangularGrid";

// Building the cells

// Gives the region the cells along the inside of one segment. False when one lies outside or belongs to another region.
static bool markCellsAlong(GridSegment const& segment, double from, double to, int regionId, BlockGrid* cells,
                           bool* hasMarked) {
  bool const isHorizontal = segment.getAxis() == 1;
  Arr<double> const& across = isHorizontal ? cells->m_yCoords : cells->m_xCoords;
  Arr<double> const& along = isHorizontal ? cells->m_xCoords : cells->m_yCoords;
  int line = findClosestCoordinate(segment.getCoordinate(), across);
  // Boundaries run counter-clockwise: the region lies above a segment that runs right, and left of one that runs up.
  bool const liesBelowOrLeft = isHorizontal ? !(to > from) : to > from;
  if (liesBelowOrLeft) --line;
  auto const [first, last] = std::minmax({findClosestCoordinate(from, along), findClosestCoordinate(to, along)});
  for (int i = first; i < last; ++i) {
    int const row = isHorizontal ? line : i, col = isHorizontal ? i : line;
    if (row < 0 || row >= cells->numRows() || col < 0 || col >= cells->m_numCols) return false;
    int& cell = cells->cell(row, col);
    // Two segments that meet in a corner can mark the same cell, so finding the region's own id
    // here is no conflict.
    if (cell != -1 && cell != regionId) return false;
    cell = regionId;
    *hasMarked = true;
  }
  return true;
}

// What no boundary touches belongs to the region on both sides of it.
static bool fillInteriors(BlockGrid* cells) {
  for (int row = 0; row < cells->numRows(); ++row) {
    for (int col = 0; col < cells->m_numCols; ++col) {
      if (cells->cell(row, col) != -1) continue;
      int right = col + 1;
      while (right < cells->m_numCols && cells->cell(row, right) == -1) ++right;
      // A gap is filled only between two cells of one region: 5 -1 -1 5 becomes 5 5 5 5, while 5
      // -1 6 fails, as does a gap at the edge of the table.
      if (col == 0 || right == cells->m_numCols || cells->cell(row, col - 1) != cells->cell(row, right)) return false;
      for (; col < right; ++col) cells->cell(row, col) = cells->cell(row, right);
    }
  }
  return true;
}

bool RectangularGrid::generateBlockGrid() const {
  // Dropped first and set again only at the end, so a failure leaves no block grid rather than an
  // outdated one.
  invalidateBlockGrid();
  Arr<double> xs, ys;
  getDistinctCoordinates(DOUBLE_EPS, &xs, &ys);
  if (xs.size() < 2 || ys.size() < 2) return false;
  Owner<BlockGrid> cells(new BlockGrid(ys.size() - 1, xs.size() - 1, -1));
  cells->m_xCoords = xs;
  cells->m_yCoords = ys;

  for (RectGridRegion const& region : m_regions) {
    Arr<GridSegment const*> boundary;
    if (!findBoundarySegments(region, &boundary)) return false;
    int const count = boundary.size();
    bool hasMarked = false;
    for (int i = 0; i < count; ++i) {
      // A line that merely ends on the region's side has none of its cells alongside. It still
      // counts as a neighbour, telling where the pieces of the side before and after it stop.
      if (!boundary[i]->boundsRegion(region.getId())) continue;
      double const from = boundary[(i + count - 1) % count]->getCoordinate();
      double const to = boundary[(i + 1) % count]->getCoordinate();
      if (!markCellsAlong(*boundary[i], from, to, region.getId(), cells.get(), &hasMarked)) return false;
    }
    if (!hasMarked) return false;
  }
  if (!fillInteriors(cells.get())) return false;
  m_blockGrid = std::move(cells);
  return true;
}

BlockGrid const* RectangularGrid::getBlockGrid() const {
  // A failed build isn't remembered: the next call tries again. The pointer stays owned by the
  // grid and is good only until the block grid is invalidated.
  if (!m_blockGrid) (void)generateBlockGrid();
  return m_blockGrid.get();
}

// Along a level

Err RectangularGrid::getRegionsAlongLevelEx(double level, GridSegment::Orientation orientation, Arr<int>* regionIds,
                                            Arr<double>* endCoords, Arr<double>* lengths,
                                            Arr<int>* separatingSegIds) const {
  if (!regionIds) return ERR_BAD_ARGUMENTS;
  regionIds->clear();
  if (endCoords) endCoords->clear();
  if (lengths) lengths->clear();
  if (separatingSegIds) separatingSegIds->clear();

  Arr<double> xs, ys;
  getDistinctCoordinates(m_tol, &xs, &ys);
  if (xs.empty() || ys.empty()) return ERR_FAILURE;
  bool const isHorizontal = orientation == RectangularGridSegmentOrientation::Horizontal;
  Arr<double> const& levels = isHorizontal ? ys : xs;
  Arr<double> const& along = isHorizontal ? xs : ys;
  if (level < levels.front() - m_tol || level > levels.back() + m_tol) return ERR_FAILURE;
  level = std::clamp(level, levels.front(), levels.back());
  int line = 1;
  while (line < levels.size() && !(levels[line] > level - m_tol)) ++line;
  if (line == levels.size()) return A_FAIL(ERR_FAILURE, 8, "getRegionsAlongLevel: Failed to find row or column index");
  --line;

  BlockGrid const* const cells = getBlockGrid();
  // A wide tolerance can merge lines that the cells keep apart.
  if (!cells || cells->m_xCoords.size() != xs.size() || cells->m_yCoords.size() != ys.size()) return ERR_FAILURE;
  double start = along.front();
  auto const endRun = [&](double end) {
    if (endCoords) endCoords->append(end);
    if (lengths) lengths->append(end - start);
    start = end;
  };
  for (int i = 0; i + 1 < along.size(); ++i) {
    int const id = isHorizontal ? cells->cell(line, i) : cells->cell(i, line);
    if (i > 0 && id == regionIds->back()) continue;
    if (i > 0) endRun(along[i]);
    regionIds->append(id);
  }
  endRun(along.back());
  return separatingSegIds ? findSeparatingSegments(level, orientation, *regionIds, separatingSegIds) : ERR_SUCCESS;
}

Err RectangularGrid::findSeparatingSegments(double level, GridSegment::Orientation orientation,
                                            Arr<int> const& regionIds, Arr<int>* segmentIds) const {
  using enum RectangularGridSegmentOrientation::Enum;
  int const axis = orientation == Horizontal ? 1 : 0;
  for (int i = 1; i < regionIds.size(); ++i) {
    Arr<int> common;
    Err err = findCommonOrientedBndySegIds(regionIds[i - 1], regionIds[i],
                                           orientation == Horizontal ? Vertical : Horizontal, &common);
    if (err) return err;
    // A single common segment is taken without looking at the level. If there are several, the one
    // whose range contains the level within m_tol is chosen, and the last match wins.
    int separating = common.size() == 1 ? common[0] : -1;
    for (int k = 0; common.size() > 1 && k < common.size(); ++k) {
      UV a, b;
      err = getEndPoints(common[k], regionIds[i - 1], a, b);
      if (err) return err;
      if (std::min(a[axis], b[axis]) - m_tol < level && level < std::max(a[axis], b[axis]) + m_tol)
        separating = common[k];
    }
    if (separating == -1) return A_FAIL(ERR_FAILURE, 8, "Failed to find seperating segment");
    segmentIds->append(separating);
  }
  return ERR_SUCCESS;
}

Arr<int> RectangularGrid::getRegionsAlongLevel(double levelCoord, GridSegment::Orientation orientation) const {
  static char const signature[] =
      "class Arr<int> __cdecl RectangularGrid::getRegionsAlongLevel(double,enum "
      "RectangularGridSegmentOrientation::Enum) const";
  int const axis = orientation == RectangularGridSegmentOrientation::Horizontal ? 1 : 0;
  // Checked ahead of the query, so that a level outside the grid is told apart from the query's
  // own failures, which become an InternalException.
  if (levelCoord < getLowerLeftCorner()[axis] - m_tol || levelCoord > getUpperRightCorner()[axis] + m_tol)
    throw ArgumentOutOfRangeException(FunctionId(A_SOURCE, __LINE__, signature), "levelCoord",
                                      "Coordinate outside valid range. Level line will not intersect RectangularGrid");
  Arr<int> regionIds;
  if (getRegionsAlongLevelEx(levelCoord, orientation, &regionIds, nullptr, nullptr, nullptr))
    throw InternalException(FunctionId(A_SOURCE, __LINE__, signature),
                            "RectangularGrid unable to find regions along specified level. Report as bug.");
  return regionIds;
}

// Labelled layers

int RectangularGrid::findInsertionColumnInBlockGridForSimpleRegionAssignedToLayerIndex(
    int layerIndex, crs::Map<int, int> const& regionIdToLabel) const {
  BlockGrid const* const cells = getBlockGrid();
  if (!cells) return -1;
  int const top = cells->numRows() - 1;
  for (int col = 0; col + 1 < cells->m_numCols; ++col) {
    if (cells->cell(0, col) == -1 || cells->cell(0, col + 1) == -1 || cells->cell(top, col) == -1 ||
        cells->cell(top, col + 1) == -1)
      continue;
    bool fits = true;
    // In each row the label left of the line must be lower than layerIndex and the one right of it
    // higher. For layer 2, labels 1 and 3 fit, but 2 and 3 in a single row rule the column out. A
    // region without a label ends the whole search with -1.
    for (int row = 0; fits && row <= top; ++row) {
      auto const left = regionIdToLabel.find(cells->cell(row, col));
      auto const right = regionIdToLabel.find(cells->cell(row, col + 1));
      if (left == regionIdToLabel.end() || right == regionIdToLabel.end())
        return A_FAIL(-1, 8, "region has no associated label");
      fits = left->second < layerIndex && layerIndex < right->second;
    }
    if (fits) return col;
  }
  return -1;
}

void findMinAndMaxAssignedLayerIndex(crs::Map<int, int> const& regionIdToLabel, int* pMin, int* pMax) {
  *pMin = *pMax = -1;
  // A flag marks the start because std::min against the initial -1 would keep -1 when the labels
  // are positive. An empty map leaves both outputs at -1.
  bool isFirst = true;
  for (auto const& [regionId, label] : regionIdToLabel) {
    *pMin = isFirst ? label : std::min(*pMin, label);
    *pMax = isFirst ? label : std::max(*pMax, label);
    isFirst = false;
  }
}

// Whole grids

bool RectangularGrid::isValid() const {
  // The order matters: corners are read from neighbouring segments, which must be perpendicular,
  // and marking cells relies on counter-clockwise boundaries. The last step also replaces the kept
  // block grid.
  return verifyAlternatingSegmentsInRegions() && verifyCcwBoundaries() && generateBlockGrid();
}

bool RectangularGrid::isEqual(RectangularGrid const& other) const {
  double const eps = std::max(DOUBLE_EPS, m_tol);
  auto const areClose = [eps](Arr<double> const& a, Arr<double> const& b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [eps](double x, double y) { return std::abs(x - y) <= eps; });
  };
  Arr<double> xs, ys, otherXs, otherYs;
  getDistinctCoordinates(m_tol, &xs, &ys);
  other.getDistinctCoordinates(m_tol, &otherXs, &otherYs);
  if (!areClose(xs, otherXs) || !areClose(ys, otherYs)) return false;
  BlockGrid const *const a = getBlockGrid(), *const b = other.getBlockGrid();
  // Cells hold region ids, so grids of the same shape with different ids are not equal. Nor are
  // two grids if the cells of either can't be built.
  return a && b && a->m_numCols == b->m_numCols &&
         std::equal(a->m_cells.begin(), a->m_cells.end(), b->m_cells.begin(), b->m_cells.end());
}

void RectangularGrid::dump() const {
  ADumpContext& out = stdOut();
  out.printf("RectangularGrid:\n");
  for (int i = 0; i < m_segments.size(); ++i) {
    GridSegment const& s = m_segments[i];
    out.printf("\tsegment[%d]: \n", i);
    out.printf("\t\t id = %d\n", s.getId());
    out.printf("\t\t orientation = %c\n", s.getAxis() == 1 ? 'H' : 'V');
    out.printf("\t\t coordinate = %f\n", s.getCoordinate());
    out.printf("\t\t region[0] = %d\n", s.getRegionId(0));
    out.printf("\t\t region[1] = %d\n", s.getRegionId(1));
  }
  out.printf("\n");
  for (int i = 0; i < m_regions.size(); ++i) {
    out.printf("\t region[%d]: \n", i);
    out.printf("\t\t id = %d\n", m_regions[i].getId());
    out.printf("\t\t boundary: ");
    for (int const id : m_regions[i].m_segmentIds) out.printf("%d ", id);
    out.printf("\n");
    Arr<double[2]> corners;
    if (getBoundaryPoints(m_regions[i], &corners)) continue;
    out.printf("\t\t boundary points: ");
    for (auto const& corner : corners) out.printf("(%6.3f, %6.3f) ", corner[0], corner[1]);
    out.printf("\n");
  }
  out.printf("\n");

  BlockGrid const* const cells = getBlockGrid();
  if (!cells) return;
  out.printf("BlockGrid:\n");
  // The top row is printed first, so y grows upwards in the output.
  for (int row = cells->numRows() - 1; row >= 0; --row) {
    out.printf("\t");
    for (int col = 0; col < cells->m_numCols; ++col) out.printf("%4d  ", cells->cell(row, col));
    out.printf("\n");
  }
  out.printf("\n\nx: ");
  for (double const x : cells->m_xCoords) out.printf("%6.4f, ", x);
  out.printf("\n\ny: ");
  for (double const y : cells->m_yCoords) out.printf("%6.4f, ", y);
  out.printf("\n\n");
}
