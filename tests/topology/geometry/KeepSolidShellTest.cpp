/*
 * Tries keepSolidShell on bodies that are closed, nearly closed or open. It tells whether a closed
 * shell was found, joins seams whose edges lie close enough together, and makes stray faces
 * inactive. The bodies are made from corner lists: sides that name the same corners share edges,
 * while doubled corners give separate edges in the same place. countOpenEdges shows whether seams
 * are left.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/DebugMode.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/SampleSolids.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

// Corners of a unit cube, and its sides as in makeBox.
std::vector<XYZ> const CORNERS = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0},
                                  {0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}};
// Corners run counter-clockwise as seen from outside, and a replaced side has to keep that sense.
std::vector<CornerLoops> const SIDES = {{{0, 3, 2, 1}}, {{4, 5, 6, 7}}, {{0, 1, 5, 4}},
                                        {{1, 2, 6, 5}}, {{2, 3, 7, 6}}, {{3, 0, 4, 7}}};

// A cube whose top, moved up by the gap, has edges of its own.
Owner<Geometry> makeBoxWithLooseTop(double gap) {
  std::vector<XYZ> corners = CORNERS;
  // Corners 8 to 11 copy 4 to 7, so a top made of them shares no edge with the sides, even at a
  // gap of 0.
  for (int i = 4; i < 8; ++i) corners.push_back(CORNERS[i] + XYZ(0, 0, gap));
  std::vector<CornerLoops> sides = SIDES;
  sides[1] = {{8, 9, 10, 11}};
  return makePolyhedron(corners, sides);
}

int countOpenEdges(Geometry const& geom) {
  int count = 0;
  Arr<Edge const*> edges;
  geom.getEdges(edges, /*activeOnly=*/true);
  for (Edge const* edge : edges) count += edge->isSingleSided(nullptr);
  return count;
}

TEST(KeepSolidShellTest, SeamsAreJoined) {
  Owner<Geometry> const closed = makeBox();
  EXPECT_TRUE(closed->keepSolidShell());
  EXPECT_EQ(closed->getNumActiveFaces(), 6);

  Owner<Geometry> const loose = makeBoxWithLooseTop(0);
  // Four edges belong to the top and four to the sides below it. Joining takes four out of their
  // loops without deleting them, so 12 + 4 = 16 remain in the list.
  ASSERT_EQ(countOpenEdges(*loose), 8);
  EXPECT_TRUE(loose->keepSolidShell());
  EXPECT_EQ(loose->getNumActiveFaces(), 6);
  EXPECT_EQ(countOpenEdges(*loose), 0);
  EXPECT_EQ(loose->allEdgeCount(), 16);  // four are in no loop
  EXPECT_TRUE(loose->validate(GVT_SOLID));
}

TEST(KeepSolidShellTest, WiderSeamsNeedRelaxedTolerance) {
  // Wider than the normal tolerance accepts, but within 20 times that, the factor named in the
  // report.
  double const gap = 15 * TessEpsCntrl().getVertexEps();
  EXPECT_FALSE(makeBoxWithLooseTop(gap)->keepSolidShell());

  DebugModes::DebugMode const& relaxed = *DebugModes::find("RelaxToleranceForSolidShells");
  relaxed.set(true);
  DbgReportCapture const reports;
  EXPECT_TRUE(makeBoxWithLooseTop(gap)->keepSolidShell());
  EXPECT_EQ(reports.count("tolerance increased 20 times"), 1);
  // The mode isn't tied to one geometry, so it is switched off again for later tests in the same
  // process.
  relaxed.set(false);
}

TEST(KeepSolidShellTest, StrayFacesAreSwitchedOff) {
  // A seam to join, and a fin that nothing closes.
  std::vector<XYZ> corners = CORNERS;
  for (int i = 4; i < 8; ++i) corners.push_back(CORNERS[i]);
  for (XYZ const& corner : {XYZ(2, 0, 0), XYZ(3, 0, 0), XYZ(3, 1, 0)}) corners.push_back(corner);
  std::vector<CornerLoops> sides = SIDES;
  sides[1] = {{8, 9, 10, 11}};
  // The fin goes to the front and becomes face 0; the cube has faces 1 to 6.
  sides.insert(sides.begin(), {{12, 13, 14}});
  Owner<Geometry> const withFin = makePolyhedron(corners, sides);
  EXPECT_TRUE(withFin->keepSolidShell());
  EXPECT_EQ(withFin->getNumActiveFaces(), 6);
  EXPECT_FALSE(getFace(*withFin, 0)->isActive());

  // Leaves out the first side, the one at z = 0, so five faces remain and enclose nothing.
  std::vector<CornerLoops> const withoutTop(SIDES.begin() + 1, SIDES.end());
  EXPECT_FALSE(makePolyhedron(CORNERS, withoutTop)->keepSolidShell());
  EXPECT_FALSE(makeSheet({makeRectangle({0, 0}, {1, 1})})->keepSolidShell());
}

}
