/*
 * Checks a grid that turns pixel and vertex indices into UV positions, and a traverser that goes
 * round a closed loop of grid vertices by straight runs. The grid must answer with an error until
 * it has been initialized, and again after a failed initialization. The traverser is copied before
 * it moves, so that the length of a run can be counted from the old place.
 */
#include "basalt/planar/PixelGrid.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

TEST(PixelGrid, locatesPixelsAndVertices) {
  int const numPixels[2] = {3, 7};
  double const domain[2][2] = {{0.1, -1}, {0.7, 6}};
  PlanarPixelGrid grid;
  Err err = ERR_SUCCESS;
  int const pixel[2] = {2, 0}, corner[2] = {3, 7};
  grid.getCenterOfPixelUV(pixel, &err);
  EXPECT_EQ(err, ERR_FAILURE);

  ASSERT_EQ(grid.initialize(numPixels, domain), ERR_SUCCESS);
  UV const centre = grid.getCenterOfPixelUV(pixel, &err);
  EXPECT_EQ(err, ERR_SUCCESS);
  // The domain is 0.6 by 7, so a pixel measures 0.2 by 1 and this centre lies at 0.1 + 2.5 * 0.2
  // and -1 + 0.5.
  EXPECT_NEAR(centre.u, 0.6, 1e-15);
  EXPECT_NEAR(centre.v, -0.5, 1e-15);
  EXPECT_EQ(grid.getGridVertexUV(corner), UV(0.7, 6));  // exactly: a seam may lie there
  grid.getCenterOfPixelUV(corner, &err);
  EXPECT_EQ(err, ERR_BAD_ARGUMENTS);
  double size[2];
  EXPECT_EQ(grid.getPixelDimensions(size), ERR_SUCCESS);
  EXPECT_NEAR(size[0], 0.2, 1e-15);

  double const flat[2][2] = {{0, 0}, {1, 0}};
  EXPECT_NE(grid.initialize(numPixels, flat), ERR_SUCCESS);
  EXPECT_NE(grid.getPixelDimensions(size), ERR_SUCCESS);
}

TEST(PixelGrid, walksAroundALoopByStraightRuns) {
  // An L, beginning inside one of its sides.
  int const vertices[][2] = {{1, 0}, {2, 0}, {2, 1}, {1, 1}, {1, 2}, {0, 2}, {0, 1}, {0, 0}};
  PixelatedLoop loop;
  for (auto const& vertex : vertices) loop.append(vertex);
  struct Case {
    bool reverse;
    std::vector<int> ends, lengths;
  } const cases[] = {
      {false, {1, 2, 3, 4, 5, 7, 1}, {1, 1, 1, 1, 1, 2, 2}},
      {true, {7, 5, 4, 3, 2, 1, 7}, {1, 2, 1, 1, 1, 1, 2}},
  };
  for (Case const& c : cases) {
    PixelatedLoopTraverser walker(loop, c.reverse);
    // Vertex 0 lies in the middle of the side between vertices 7 and 1, so the last run passes
    // over it and has length 2.
    EXPECT_FALSE(walker.isAtStartOfCollinearChain());
    for (size_t i = 0; i < c.ends.size(); ++i) {
      PixelatedLoopTraverser const start = walker;
      walker.moveToEndOfCollinearChain();
      EXPECT_TRUE(walker.isAtStartOfCollinearChain());
      EXPECT_EQ(walker.getVertexIndex(), c.ends[i]);
      EXPECT_EQ(start.getNumEdgesToVertex(walker.getVertexIndex()), c.lengths[i]);
    }
  }
}

}
