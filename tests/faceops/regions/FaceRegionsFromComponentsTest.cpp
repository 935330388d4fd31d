/*
 * Splits flat sheets into regions, one per connected piece, and checks their areas and the
 * refusals around them. A face in one piece gets no regions and still succeeds. One in several
 * pieces gets a region for each, until they are moved out as inactive faces.
 */
#include <gtest/gtest.h>

#include "topology/SampleSolids.h"

TEST(FaceRegionsFromComponentsTest, EachPieceIsARegion) {
  std::vector<UV> const square = makeRectangle({0, 0}, {4, 4}), hole = makeHole({1, 1}, {3, 3});
  struct {
    std::vector<std::vector<UV>> loops;
    // The first piece is the square less its hole, 16 - 4 = 12. An empty list stands for no
    // regions.
    std::vector<double> areas;
  } const cases[] = {
      {{square, hole}, {}},
      {{square, hole, makeRectangle({5, 0}, {6, 1}), makeRectangle({7, 0}, {9, 1})}, {12, 1, 2}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<Geometry> const geom = makeSheet(test.loops);
    Face* const face = getFace(*geom, 0);
    EXPECT_EQ(face->makeFaceRegionsFromComponents(nullptr), ERR_BAD_ARGUMENTS);
    EXPECT_EQ(face->makeFaceRegionsFromComponents(geom.get()), ERR_SUCCESS);
    std::vector<double> areas;
    for (GFaceRegionIter it(face); !it.isDone(); it.increment())
      areas.push_back(std::round(asFace(it.current())->computeArea(/*allowNegative=*/false) * 1e6) / 1e6);
    EXPECT_EQ(areas, test.areas);
    if (areas.empty()) continue;

    // A face that already has regions is refused, and so is a region itself.
    EXPECT_EQ(face->makeFaceRegionsFromComponents(geom.get()), ERR_BAD_ARGUMENTS);
    EXPECT_EQ(asFace(face->m_regions[0])->makeFaceRegionsFromComponents(geom.get()), ERR_BAD_ARGUMENTS);
    face->moveRegionsToInactiveGeom(geom.get());
    EXPECT_EQ(face->numFaceRegions(), 0);
    // With three regions this makes 1 + 3 = 4 faces, of which one is active.
    ASSERT_EQ(geom->m_faces.size(), 1 + static_cast<int>(areas.size()));
    EXPECT_EQ(geom->getNumActiveFaces(), 1);
  }
}
