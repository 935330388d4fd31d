/*
 * Checks that a loop which touches itself is divided into one loop per enclosed region, for
 * outlines that meet at vertices, on edges or several times at one point. The loops stay on the
 * same face at first; the main test then moves them to separate faces to measure each region. Most
 * outlines are tried with the edges in both directions, since a loop may run along or against its
 * edges. Faces with holes and null faces must be refused.
 */
#include "intersection/faceSplitting/SplitSelfTouchingLoops.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "faceops/regions/SplitDisjointContours.h"
#include "intersection/faceSplitting/CurvesOnSheet.h"
#include "topology/geometry/FaceIter.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

TEST(SplitSelfTouchingLoopsTest, EachRegionGetsALoop) {
  struct {
    char const* name;
    std::vector<UV> polygon;
    // In the second case the vertex (1, 0) lies on the bottom edge and pinches the outline there.
    // This leaves a triangle of 1 * 2 / 2 = 1 on the left and one of 3 * 2 / 2 = 3 on the right.
    std::vector<double> areas;  // ascending
  } const cases[] = {
      {"simple", makeRectangle({0, 0}, {2, 2}), {4}},
      {"vertex on an edge", {{0, 0}, {4, 0}, {4, 2}, {1, 0}, {0, 2}}, {1, 3}},
      {"vertex on a vertex", {{0, 0}, {1, 0}, {4, 0}, {4, 2}, {1, 0}, {0, 2}}, {1, 3}},
      {"two vertices on one edge", {{0, 0}, {6, 0}, {6, 2}, {4, 0}, {3, 2}, {1, 0}, {0, 2}}, {1, 2, 3}},
      {"three regions at one point", {{0, 0}, {4, 0}, {4, 2}, {1, 0}, {2, 2}, {1, 2}, {1, 0}, {0, 2}}, {1, 1, 3}},
  };
  for (auto const& test : cases) {
    for (bool const isReversed : {false, true}) {
      SCOPED_TRACE(testing::Message() << test.name << (isReversed ? ", against the edges" : ""));
      SheetWithHistory sheet({test.polygon});
      for (EdgeLoopIter it(sheet.face); !it.isDone(); it.increment()) {
        if (isReversed) EXPECT_EQ(it.data()->reverseParametrization(), ERR_SUCCESS);
      }
      // Fetched before the split because the result map uses the original loop as its key.
      EdgeLoop* const loop = sheet.face->getFirstLoop();
      crs::Map<EdgeLoop*, crs::Set<EdgeLoop*>> loops;
      bool didSplit;
      ASSERT_EQ(splitSelfIntersectingEdgeLoopsOfFace(sheet.face, sheet.geom.get(), &loops, &didSplit), ERR_SUCCESS);
      EXPECT_EQ(didSplit, test.areas.size() > 1);
      EXPECT_EQ(sheet.face->numLoops(), static_cast<int>(test.areas.size()));
      // A loop that needed no split still has an entry, but with an empty set.
      EXPECT_EQ(loops.at(loop).size(), didSplit ? test.areas.size() : 0);

      // A face with several loops yields only one total area. With one face per loop, each region
      // can be validated and measured by itself.
      ASSERT_EQ(splitDisjointContoursIntoSeparateFaces(sheet.face, sheet.geom.get(), /*keepFirstOnFace=*/true,
                                                       /*addToGeometry=*/true),
                ERR_SUCCESS);
      std::vector<double> areas;
      for (ConstActiveFaceIter it(sheet.geom.get()); !it.isDone(); it.increment()) {
        EXPECT_TRUE(it.data()->validate(sheet.getTols(), nullptr));
        areas.push_back(it.data()->computeArea(/*allowNegative=*/true));
      }
      std::sort(areas.begin(), areas.end());
      ASSERT_EQ(areas.size(), test.areas.size());
      for (size_t i = 0; i < areas.size(); ++i) EXPECT_NEAR(areas[i], test.areas[i], 1e-9);
    }
  }
}

// A vertex, the edge that it lies on and the bent edge behind that one pass through one point.
TEST(SplitSelfTouchingLoopsTest, NeighboursMayPassThroughOnePoint) {
  for (bool const isReversed : {false, true}) {
    SCOPED_TRACE(isReversed);
    SheetWithHistory sheet({{{0, 0}, {4, 0}, {2, 2}, {1, 2}, {1, 0}, {0, 2}}});
    // The edge from (4, 0) to (2, 2) gets a detour through (4, 2) and (1, 0). Its ends stay in
    // place, so the neighbours still fit. The outline now equals that of the three regions at one
    // point above, but one passage through (1, 0) lies inside an edge instead of at a vertex.
    Edge* const bent = sheet.face->getFirstLoop()->first()->next(sheet.face);
    Arr<EdgePnt> pnts;
    for (UV const& corner : {UV(4, 0), UV(4, 2), UV(1, 0), UV(2, 2)}) pnts.append(EdgePnt(corner, corner));
    // The detour leaves the box around the straight edge, which spans x from 2 to 4, so the
    // envelopes must be updated or they would miss the point (1, 0).
    bent->setEdgePnts(pnts, /*updateEnvelopes=*/true);
    for (EdgeLoopIter it(sheet.face); !it.isDone(); it.increment()) {
      if (isReversed) EXPECT_EQ(it.data()->reverseParametrization(), ERR_SUCCESS);
    }
    ASSERT_EQ(splitSelfIntersectingEdgeLoopsOfFace(sheet.face, sheet.geom.get(), nullptr, nullptr), ERR_SUCCESS);
    EXPECT_EQ(sheet.face->numLoops(), 3);
  }
}

TEST(SplitSelfTouchingLoopsTest, FacesWithHolesAreRefused) {
  SheetWithHistory sheet({makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {2, 2})});
  // Must exist before the call, so that the report is captured and can be counted.
  DbgReportCapture const reports;
  EXPECT_EQ(splitSelfIntersectingEdgeLoopsOfFace(sheet.face, sheet.geom.get(), nullptr, nullptr), ERR_FAILURE);
  EXPECT_EQ(reports.count("cannot handle faces with inner EdgeLoops"), 1);
  EXPECT_EQ(splitSelfIntersectingEdgeLoopsOfFace(nullptr, sheet.geom.get(), nullptr, nullptr), ERR_BAD_ARGUMENTS);
}

}
