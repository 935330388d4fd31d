/*
 * Checks grids made of full-height layers side by side: building them from widths, inserting and
 * resizing layers, and moving or rescaling the whole. The grid knows regions by id, while a
 * separate map gives each region its layer label; insertSimpleRegion reads that map to find the
 * place, and the test enters the new id itself before the next insertion.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Exceptions.h"
#include "regions/grid/RectangularGrid.h"

namespace {
struct GridLayersTest : testing::Test {
  GridLayersTest() {
    Arr<double> widths;
    for (double const width : {1, 0, 2}) widths.append(width);
    // The layer of width 0 gets no region but still uses up a label, so region 1 has label 2.
    // EXPECT is needed because ASSERT can't return from a constructor.
    EXPECT_EQ(ERR_SUCCESS, m_grid.initFromLayerWidths(3, widths, &m_labels));
  }
  void expectSpan(int regionId, double left, double right) {
    EXPECT_DOUBLE_EQ(left, m_grid.getEnvelope(regionId)[0][0]) << regionId;
    EXPECT_DOUBLE_EQ(right, m_grid.getEnvelope(regionId)[1][0]) << regionId;
  }

  RectangularGrid m_grid;
  crs::Map<int, int> m_labels;
};
}

TEST_F(GridLayersTest, newLayersGoWhereLabelsStayInOrder) {
  EXPECT_TRUE(m_grid.isValid());
  EXPECT_EQ(2, m_labels[1]);
  int id;
  m_grid.insertSimpleRegion(0.5, 1, m_labels, &id);
  expectSpan(0, 0, 1);
  expectSpan(id, 1, 1.5);
  expectSpan(1, 1.5, 3.5);
  m_labels[id] = 1;
  // Label 1 is taken between 0 and 2, so there is no place for it. The lowest and highest labels
  // may come again, as below: the new layer then goes outside, left of 0 or right of 3.5.
  EXPECT_THROW(m_grid.insertSimpleRegion(1, 1, m_labels, &id), InvalidOperationException);
  m_grid.insertSimpleRegion(1, 0, m_labels, &id);
  expectSpan(id, -1, 0);
  m_labels[id] = 0;
  m_grid.insertSimpleRegion(1, 2, m_labels, &id);
  expectSpan(id, 3.5, 4.5);
  EXPECT_TRUE(m_grid.isValid());
}

TEST_F(GridLayersTest, widthsHeightsAndPlaceChange) {
  EXPECT_FALSE(m_grid.isWidthValidForRegion(0, -1));
  bool isDeleted;
  m_grid.changeRegionWidth(0, 4, &isDeleted);
  expectSpan(1, 4, 6);
  double const target[2] = {0, 1};
  EXPECT_EQ(ERR_SUCCESS, m_grid.shiftGrid(target, /*mirror=*/true, /*doRegen=*/true));
  // The grid was 6 wide and is now centred on x = 0, from -3 to 3. Mirroring puts region 1, which
  // is 2 wide, at the left.
  expectSpan(1, -3, -1);
  Owner<RectangularGrid> taller;
  EXPECT_EQ(ERR_SUCCESS, m_grid.getRescaledGrid(3, 5, 3, &taller));
  EXPECT_DOUBLE_EQ(5, taller->getLength(0));
  EXPECT_DOUBLE_EQ(3, m_grid.getLength(0));
  m_grid.changeRegionWidth(1, 0, &isDeleted);
  EXPECT_TRUE(isDeleted);
  EXPECT_EQ(1, m_grid.numRegions());
}

TEST(GridHeightTest, linesDoNotPassEachOther) {
  RectangularGrid grid(0, 1, 0, 3);
  ASSERT_EQ(ERR_SUCCESS, grid.splitRegion(0.5, 1, RectangularGridSegmentOrientation::Horizontal, nullptr, nullptr));
  Owner<RectangularGrid> lower;
  // What lies at the cut or above moves by the change in height. The top would go from 3 to 0.5,
  // past the line at 1, which stays.
  EXPECT_EQ(ERR_FAILURE, grid.getRescaledGrid(3, 0.5, /*cut=*/3, &lower));
  // The line comes down to the bottom: the region below it goes.
  ASSERT_EQ(ERR_SUCCESS, grid.getRescaledGrid(3, 2, /*cut=*/1, &lower));
  EXPECT_TRUE(lower->isValid());
  EXPECT_EQ(1, lower->numRegions());
}
