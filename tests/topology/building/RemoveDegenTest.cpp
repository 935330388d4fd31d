/*
 * Checks the clean-up of places where a boundary runs back over itself or where two faces
 * coincide. The first test builds flat polygons with slits and calls
 * removeDegenBetweenEdgesOnShell; the second extrudes two touching squares and calls
 * removeDegenFacesMadeByCurGenerator. Both set a generator on the geometry first and compare the
 * edge counts of the loops afterwards.
 */
#include <gtest/gtest.h>

#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

// One count per loop in the order of the face's loop list, so a face that gains a hole yields a
// second entry.
std::vector<int> countEdgesOfLoops(Face const* face) {
  std::vector<int> counts;
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    counts.push_back(0);
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) ++counts.back();
  }
  return counts;
}

// The clean-up looks at faces in one plane that have no common edge: here at the polygon and a far triangle.
TEST(RemoveDegenTest, LoopsLoseTheirSlits) {
  // A spike goes, but its foot (1, 2) stays as a corner: 7 edges become 5. In the uneven one the
  // part from (1, 2) to (1, 3) has no counterpart and stays, which makes 6. The bridge is run
  // through both ways; without it 10 edges fall apart into two loops of 4.
  struct {
    char const* what;
    std::vector<UV> polygon;
    std::vector<int> expected;
  } const cases[] = {
      {"none", {{0, 0}, {2, 0}, {2, 2}, {0, 2}}, {4}},
      {"spike", {{0, 0}, {2, 0}, {2, 2}, {1, 2}, {1, 1}, {1, 2}, {0, 2}}, {5}},
      {"uneven spike", {{0, 0}, {2, 0}, {2, 2}, {1, 2}, {1, 1}, {1, 3}, {0, 2}}, {6}},
      {"bridge to a hole", {{0, 0}, {4, 0}, {4, 4}, {0, 4}, {0, 0}, {1, 1}, {1, 2}, {2, 2}, {2, 1}, {1, 1}}, {4, 4}},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.what);
    // The triangle takes indices 0 to 2, so the polygon's corners start at 3.
    std::vector<XYZ> corners = {{10, 0, 0}, {11, 0, 0}, {10, 1, 0}};
    std::vector<int> loop;
    for (UV const& uv : c.polygon) {
      loop.push_back(static_cast<int>(corners.size()));
      corners.emplace_back(uv.u, uv.v, 0);
    }
    Owner<Geometry> const geom = makePolyhedron(corners, {{loop}, {{0, 1, 2}}});
    LocalGeomGenerator generator;
    geom->setCurGeomGenerator(&generator);
    EXPECT_EQ(geom->removeDegenBetweenEdgesOnShell(), ERR_SUCCESS);
    EXPECT_EQ(countEdgesOfLoops(getFace(*geom, 0)), c.expected);
    EXPECT_EQ(countEdgesOfLoops(getFace(*geom, 1)), std::vector<int>({3}));
  }
}

// Two blocks that stand between the same caps lose the wall between them.
TEST(RemoveDegenTest, TouchingFacesCancelOut) {
  Geometry geom{TessEpsCntrl()};
  LocalGeomGenerator generator;
  geom.setCurGeomGenerator(&generator);
  OwnerArr<CurveLoop> loops;
  loops.append(makePolygonLoop({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}));
  loops.append(makePolygonLoop({{1, 0, 0}, {2, 0, 0}, {2, 1, 0}, {1, 1, 0}}, 21));
  ASSERT_EQ(geom.extrudeCurveLoops(loops, XYZ(0, 0, 1), 1, -1, -1, 1, 1, ElementId(), ElementId()), ERR_SUCCESS);
  Face const* const top = generator.getFaceForHist({ExtrusionEnd1, 1, -1});
  // Keys 12 and 24 are the second side of the first square and the fourth of the other, which both
  // run along x = 1.
  Face const* const walls[2] = {generator.getFaceForHist({ExtrusionOfCurve, 12, 1}),
                                generator.getFaceForHist({ExtrusionOfCurve, 24, 1})};
  Arr<int> newTags;
  newTags.append(walls[1]->getTag());
  EXPECT_EQ(geom.removeDegenFacesMadeByCurGenerator(EdgeIntersectionCheckOptions(), &newTags), ERR_SUCCESS);
  // Two squares have 8 sides; without the common pair 6 are left.
  EXPECT_EQ(countEdgesOfLoops(top), std::vector<int>({6}));
  // Exactly one of the two walls stays active, whichever it is.
  EXPECT_TRUE(walls[0]->isActive() != walls[1]->isActive());
}

}
