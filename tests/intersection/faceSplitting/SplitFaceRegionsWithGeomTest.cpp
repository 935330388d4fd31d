/*
 * Trims the regions attached to a face with splitter geometry, such as a box or a few walls, and
 * compares the areas left under each region's tag. The regions are built as separate polygons and
 * then handed to the first face, so the geometry itself keeps a single active face. A cut changes
 * the regions but leaves that face and its edges alone.
 */
#include "intersection/faceSplitting/SplitFaceRegionsWithGeom.h"

#include <gtest/gtest.h>

#include <map>

#include "intersection/faceSplitting/SplitterGeometry.h"
#include "topology/geometry/FaceIter.h"

namespace {

// A face whose regions lie on z = 0 with the tags 2, 3, ...
struct FaceWithRegions {
  Owner<Geometry> geom;
  Face* face;

  // Each region by its rectangles.
  explicit FaceWithRegions(std::vector<std::vector<std::pair<UV, UV>>> const& regions) {
    std::vector<XYZ> corners;
    std::vector<CornerLoops> faces;
    // Adds to the last entry of faces, so an entry must be appended before the first rectangle of
    // a face or region. Further rectangles become more loops of the same region.
    auto const addRectangle = [&](UV const& low, UV const& high) {
      int const first = static_cast<int>(corners.size());
      corners.insert(corners.end(), {{low.u, low.v, 0}, {high.u, low.v, 0}, {high.u, high.v, 0}, {low.u, high.v, 0}});
      faces.back().push_back({first, first + 1, first + 2, first + 3});
    };
    faces.emplace_back();
    addRectangle({0, 0}, {10, 10});
    for (auto const& region : regions) {
      faces.emplace_back();
      for (auto const& [low, high] : region) addRectangle(low, high);
    }
    geom = makePolyhedron(corners, faces);
    // The loop below takes the polygon at index 1 until the face is the only one left, which hands
    // the regions over in their order.
    face = getFace(*geom, 0);
    while (geom->m_faces.size() > 1) face->acquireOneFaceRegion(geom->m_faces.take(1));
  }

  // By tag.
  std::map<int, double> getAreas() const {
    std::map<int, double> areas;
    for (GFaceRegionIter it(face); !it.isDone(); it.increment()) {
      auto const* const region = static_cast<Face const*>(it.current());
      // Regions that were removed may still be in the list as inactive ones.
      if (!region->isActive()) continue;
      EXPECT_TRUE(region->validate(TessEpsCntrl(), nullptr));
      areas[region->getTag()] = region->computeArea(/*allowNegative=*/true);
    }
    return areas;
  }
};

void expectAreas(std::map<int, double> const& areas, std::map<int, double> const& expected) {
  ASSERT_EQ(areas.size(), expected.size());
  for (auto const& [tag, area] : expected) {
    ASSERT_TRUE(areas.count(tag)) << tag;
    EXPECT_NEAR(areas.at(tag), area, 1e-9) << tag;
  }
}

// A side of the box may be flush with the face.
TEST(SplitFaceRegionsWithGeomTest, RegionsKeepWhatIsInTheBox) {
  // Run 0 has no classifier, run 1 has one, and in run 2 the bottom of the box also lies in the
  // plane of the face.
  for (int const i : {0, 1, 2}) {
    SCOPED_TRACE(i);
    bool const isClassified = i > 0;
    XYZ const low(-1, -1, i == 2 ? 0 : -1), high(5, 5, 1);
    BoundedSpaceAuxClassifier const classifier((BoundedSpace(Outline(low, high))));
    FaceWithRegions regions({
        {{{1, 1}, {8, 2}}},                          // crosses a side
        {{{4, 4}, {7, 7}}},                          // holds a corner
        {{{1, 3}, {2, 4}}},                          // inside
        {{{8, 8}, {9, 9}}},                          // outside
        {{{4, 2.5}, {6, 3}}, {{2.5, 4.5}, {3, 8}}},  // in two pieces, both cut
    });
    ASSERT_EQ(splitFaceRegionsWithGeom(regions.face, regions.geom.get(), makeBoxBetween(low, high).get(),
                                       isClassified ? &classifier : nullptr),
              ERR_SUCCESS);
    // Cut at x = 5 and y = 5, region 2 keeps 4 by 1 and region 3 keeps 1 by 1. Region 6 keeps 1 by
    // 0.5 plus 0.5 by 0.5, together 0.75.
    std::map<int, double> expected = {{2, 4}, {3, 1}, {6, 0.75}};
    // No side of the box cuts region 4, so it takes the classifier to find that it is inside.
    // Without one it is dropped, like region 5 outside.
    if (isClassified) expected[4] = 1;
    expectAreas(regions.getAreas(), expected);
    EXPECT_EQ(regions.geom->getNumActiveFaces(), 1);
    Arr<Edge*> edges;
    regions.geom->getEdges(edges, /*activeOnly=*/true);
    EXPECT_EQ(edges.size(), 4);  // those of the face alone
  }
}

TEST(SplitFaceRegionsWithGeomTest, AmbiguousSplittersLeaveThePartBehind) {
  FaceWithRegions regions({{{{0, 0}, {10, 1}}}});
  // The wall at x = 6 spans y = 50 to 60 and doesn't reach the face. The other cuts the 10 by 1
  // region at x = 3, and the part to the left of the wall's direction stays, with area 3.
  ASSERT_EQ(splitFaceRegionsWithGeom(regions.face, regions.geom.get(),
                                     makeWalls({{{6, 60}, {6, 50}}, {{3, -1}, {3, 11}}}).get(), nullptr),
            ERR_SUCCESS);
  expectAreas(regions.getAreas(), {{2, 3}});
}

// The second region lies before one wall and behind the other.
TEST(SplitFaceRegionsWithGeomTest, AFailureTakesAllRegions) {
  // The part of the second region between x = 3 and x = 7 is the one in conflict. The other two
  // regions end at x = 4 and meet just the first wall, but they are lost as well.
  FaceWithRegions regions({{{{0, 0}, {4, 1}}}, {{{0, 2}, {10, 3}}}, {{{0, 4}, {4, 5}}}});
  EXPECT_EQ(splitFaceRegionsWithGeom(regions.face, regions.geom.get(),
                                     makeWalls({{{3, -1}, {3, 11}}, {{7, -1}, {7, 11}}}).get(), nullptr),
            ERR_FAILURE);
  EXPECT_EQ(regions.face->numFaceRegions(), 0);
  EXPECT_EQ(regions.geom->getNumActiveFaces(), 1);
  Arr<Edge*> edges;
  regions.geom->getEdges(edges, /*activeOnly=*/true);
  EXPECT_EQ(edges.size(), 4);
}

}
