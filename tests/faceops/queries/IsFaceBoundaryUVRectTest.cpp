/*
 * Tests two views of a face's boundary in the parameter plane: whether it is a rectangle along
 * isolines, and the closed polygons that describe it. The first depends on an option that limits
 * the number of edges, the second on the direction of the face.
 */
#include <gtest/gtest.h>

#include "faceops/queries/FaceUVRegion.h"
#include "faceops/queries/IsFaceBoundaryUVRectOptions.h"
#include "topology/SampleSolids.h"

namespace {

// A side split at {2, 0} still makes a rectangle, but not one of four edges. The L runs along
// isolines and fails for its six sides, the triangle for its slanted one, and a hole rules out a
// rectangle as well.
TEST(IsFaceBoundaryUVRectTest, FourSidesAlongIsolines) {
  std::vector<UV> const square = makeRectangle({0, 0}, {4, 4});
  struct {
    std::vector<std::vector<UV>> loops;
    bool isRect, isRectOfFourEdges;
  } const cases[] = {
      {{square}, true, true},
      {{{{2, 0}, {4, 0}, {4, 4}, {0, 4}, {0, 0}}}, true, false},  // starts inside a side
      {{{{0, 0}, {4, 0}, {4, 2}, {2, 2}, {2, 4}, {0, 4}}}, false, false},
      {{{{0, 0}, {4, 0}, {4, 4}}}, false, false},
      {{square, makeHole({1, 1}, {2, 2})}, false, false},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<Geometry> const sheet = makeSheet(test.loops);
    Face const* const face = getFace(*sheet, 0);
    EXPECT_EQ(isFaceBoundaryUVRect(face), test.isRect);
    IsFaceBoundaryUVRectOptions options;
    EXPECT_EQ(isFaceBoundaryUVRect(face, &options.setOnlyAllowFourEdges(true)), test.isRectOfFourEdges);
  }
}

// Points of straight sides are left out, those of arcs stay.
TEST(FaceUVRegionTest, PolygonsAreClosed) {
  Owner<Geometry> const cylinder = makeCylinder(2, 3);
  Arr<Arr<double[2]>> region;
  EXPECT_EQ(computeFaceUVRegion(getFace(*cylinder, 3), region), ERR_SUCCESS);
  ASSERT_EQ(region.size(), 1);
  // The last point repeats the first, so the circle has 36 different points. The shell below has 4
  // corners and 5 points.
  EXPECT_EQ(region[0].size(), 37);
  EXPECT_EQ(computeFaceUVRegion(getFace(*cylinder, 0), region), ERR_SUCCESS);
  ASSERT_EQ(region[0].size(), 5);
  EXPECT_TRUE(vecAlmostEqual2d(region[0][0], region[0][4]));

  // The polygons of a reversed face run backwards.
  getFace(*cylinder, 0)->flipNormal();
  Arr<Arr<double[2]>> reversed;
  EXPECT_EQ(computeFaceUVRegion(getFace(*cylinder, 0), reversed), ERR_SUCCESS);
  ASSERT_EQ(reversed[0].size(), 5);
  // Both polygons are closed, so reading one backwards from index 4 starts at the same corner: 0
  // matches 4, and 1 matches 3.
  for (int i = 0; i < 5; ++i) EXPECT_TRUE(vecAlmostEqual2d(reversed[0][i], region[0][4 - i]));
}

}
