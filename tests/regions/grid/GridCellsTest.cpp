/*
 * Checks the block grid, the table of cells that a RectangularGrid lays over its regions, and the
 * queries that depend on it: validity, regions along a level, the place for a new layer, equality
 * and the dump. The cells are stored row by row from the bottom, one region id per cell. A grid
 * with a gap or an overlap has no valid table, and queries that need one throw. Most tests use the
 * sample with region 0 on the left, 1 at the lower right and 2 above it.
 */
#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Exceptions.h"
#include "basalt/diagnostics/Reports.h"
#include "regions/grid/RectangularGrid.h"
#include "regions/grid/SampleGrid.h"

namespace {
constexpr auto V = SampleGrid::V;
constexpr auto H = SampleGrid::H;

template <class T>
std::vector<T> toVector(Arr<T> const& list) {
  return std::vector<T>(list.begin(), list.end());
}

// Three layers of width 1, the middle one of which may be missing.
RectangularGrid makeLayers(bool hasMiddle) {
  // Without the middle layer, -1 stands on the open side of segments 2 and 4, and segments 8 and 9
  // bound nothing. The space from x = 1 to 2 is then covered by no region.
  int const middle = hasMiddle ? 2 : -1;
  std::initializer_list<SampleGrid::Segment> const segments = {
      {V, 0, 0, -1}, {H, 0, 0, -1}, {V, 1, 0, middle}, {H, 1, 0, -1},      {V, 2, middle, 1},
      {H, 0, 1, -1}, {V, 3, 1, -1}, {H, 1, 1, -1},     {H, 0, middle, -1}, {H, 1, middle, -1}};
  if (hasMiddle) return SampleGrid::make(segments, {{0, 1, 2, 3}, {4, 5, 6, 7}, {2, 8, 4, 9}});
  return SampleGrid::make(segments, {{0, 1, 2, 3}, {4, 5, 6, 7}});
}
}

TEST(GridCellsTest, everyCellHasItsRegion) {
  RectangularGrid const grid = SampleGrid::makeThreeRegions();
  ASSERT_TRUE(grid.isValid());
  // Bottom row 0, 1, then top row 0, 2: region 0 fills both cells of its column.
  EXPECT_EQ((std::vector<int>{0, 1, 0, 2}), toVector(grid.getBlockGrid()->m_cells));
  EXPECT_EQ((std::vector<double>{0, 0.4, 1}), toVector(grid.getBlockGrid()->m_xCoords));

  EXPECT_TRUE(makeLayers(true).isValid());
  EXPECT_FALSE(makeLayers(false).isValid());
  EXPECT_EQ(nullptr, makeLayers(false).getBlockGrid());
  // A region laid over another.
  EXPECT_FALSE(SampleGrid::make({{V, 0, 0, 1}, {H, 0, 0, 1}, {V, 1, 0, 1}, {H, 1, 0, 1}}, {{0, 1, 2, 3}, {0, 1, 2, 3}})
                   .isValid());
}

TEST(GridCellsTest, levelsCrossRegionsInOrder) {
  RectangularGrid const grid = SampleGrid::makeThreeRegions();
  // A level that lies on a line goes to the region below or left of it: 0.5 across gives region 1
  // rather than 2, and 0.4 upwards gives region 0. The segment ids are the sides crossed between
  // neighbouring regions, so there is one fewer than there are regions.
  struct Case {
    double level;
    GridSegment::Orientation orientation;
    std::vector<int> regionIds;
    std::vector<double> endCoords;
    std::vector<int> segmentIds;
  };
  for (Case const& c :
       {Case{0.25, H, {0, 1}, {0.4, 1}, {2}}, Case{0.5, H, {0, 1}, {0.4, 1}, {2}}, Case{0.75, H, {0, 2}, {0.4, 1}, {4}},
        Case{-1e-10, H, {0, 1}, {0.4, 1}, {2}}, Case{0.4, V, {0}, {1}, {}}, Case{0.5, V, {1, 2}, {0.5, 1}, {3}}}) {
    SCOPED_TRACE(testing::Message() << c.level << ", " << c.orientation);
    Arr<int> regionIds, segmentIds;
    Arr<double> endCoords, lengths;
    EXPECT_EQ(ERR_SUCCESS,
              grid.getRegionsAlongLevelEx(c.level, c.orientation, &regionIds, &endCoords, &lengths, &segmentIds));
    EXPECT_EQ(c.regionIds, toVector(regionIds));
    EXPECT_EQ(c.endCoords, toVector(endCoords));
    EXPECT_EQ(c.segmentIds, toVector(segmentIds));
    // The last length runs from the end of the region before it, or from 0 if there is just one: 1
    // - 0.4 = 0.6 at level 0.25.
    EXPECT_DOUBLE_EQ(1 - (c.endCoords.size() > 1 ? c.endCoords[0] : 0), lengths.back());
    EXPECT_EQ(c.regionIds, toVector(grid.getRegionsAlongLevel(c.level, c.orientation)));
  }
  // Levels slightly outside are let in, as -1e-10 above, but -2e-9 is too far.
  EXPECT_THROW((void)grid.getRegionsAlongLevel(-2e-9, H), ArgumentOutOfRangeException);
  EXPECT_THROW((void)makeLayers(false).getRegionsAlongLevel(0.5, H), InternalException);
}

TEST(GridCellsTest, newLayersKeepLabelsAscending) {
  RectangularGrid const grid = makeLayers(true);  // from the left: 0, 2, 1
  auto const find = [&](int layerIndex, crs::Map<int, int> const& labels) {
    return grid.findInsertionColumnInBlockGridForSimpleRegionAssignedToLayerIndex(layerIndex, labels);
  };
  // Region 1 has no label yet, so the order of the layers can't be judged and the search gives -1.
  crs::Map<int, int> labels;
  labels[0] = 0;
  labels[2] = 2;
  DbgReportCapture reports;
  EXPECT_EQ(-1, find(3, labels));
  EXPECT_EQ(1, reports.count("region has no associated label"));
  labels[1] = 4;
  // From the left the labels are now 0, 2, 4. The result is the column after which the new layer
  // goes: label 1 follows column 0, label 3 follows column 1, and label 2 is taken, hence -1.
  EXPECT_EQ(0, find(1, labels));
  EXPECT_EQ(1, find(3, labels));
  EXPECT_EQ(-1, find(2, labels));

  int min, max;
  findMinAndMaxAssignedLayerIndex(labels, &min, &max);
  EXPECT_EQ(0, min);
  EXPECT_EQ(4, max);
}

TEST(GridCellsTest, equalGridsCoverTheSameCells) {
  RectangularGrid const grid;
  // The same unit square with its sides numbered from the top instead of the left; equality must
  // not depend on segment ids.
  RectangularGrid const renumbered =
      SampleGrid::make({{H, 1, -1, 0}, {V, 0, -1, 0}, {H, 0, -1, 0}, {V, 1, -1, 0}}, {{0, 1, 2, 3}});
  EXPECT_TRUE(grid.isEqual(renumbered));
  EXPECT_TRUE(grid.isEqual(RectangularGrid(0, 1 + 1e-10, 0, 1)));
  EXPECT_FALSE(grid.isEqual(RectangularGrid(0, 1 + 1e-8, 0, 1)));
  EXPECT_FALSE(grid.isEqual(SampleGrid::makeThreeRegions()));
}

TEST(GridCellsTest, dumpEndsWithTheCellsFromTheTop) {
  testing::internal::CaptureStdout();
  SampleGrid::makeThreeRegions().dump();
  // Without this, text still held in the stream's buffer would be absent from the captured output.
  stdOut().flush();
  std::string const text = testing::internal::GetCapturedStdout();
  EXPECT_NE(std::string::npos, text.find("\tsegment[3]: \n\t\t id = 3\n\t\t orientation = H\n"));
  // The dump prints the top row first, the reverse of the order in m_cells.
  EXPECT_NE(std::string::npos,
            text.find("BlockGrid:\n\t   0     2  \n\t   0     1  \n\n\nx: 0.0000, 0.4000, 1.0000, "));
}
