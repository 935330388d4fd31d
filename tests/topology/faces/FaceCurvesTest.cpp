/*
 * Projects curves and loops of curves onto a planar face along a direction, and turns the face's
 * own loops back into curves. Projecting adds edges to the geometry, so the tests build a new
 * sheet for each case and count its edges. Trimming keeps the parts strictly within the boundary,
 * and a failed projection must leave the count as it was.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "history/GeomHistComputer.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

// The curves lie at z = 5 and the sheets at z = 0, so this direction keeps x and y.
XYZ const DOWN(0, 0, -1);

TEST(FaceCurvesTest, LoopsOfCurvesBecomeLoopsOfTheFace) {
  Owner<CurveLoop> const curves = makePolygonLoop({{2, 2, 5}, {4, 2, 5}, {4, 4, 5}, {2, 3, 5}});
  for (bool const isReversed : {false, true}) {
    SCOPED_TRACE(isReversed);
    Owner<Geometry> const geom = makeSheet({makeRectangle({0, 0}, {9, 9})});
    EdgeLoop* loop = nullptr;
    ASSERT_EQ(
        getFace(*geom, 0)->projectCurveLoopOnto(curves.get(), DOWN, geom.get(), &loop, /*copyTags=*/true, isReversed),
        ERR_SUCCESS);
    // The new loop is put behind the outer one.
    EXPECT_EQ(loop, getFace(*geom, 0)->getFirstLoop()->nextLoop());
    EXPECT_FALSE(loop->isOpen());
    EXPECT_EQ(loop->isCCW(), !isReversed);
    // The curves have the tags 11 to 14. Reversing the loop also reverses the order in which they
    // are met.
    int tag = isReversed ? 14 : 11;
    for (EdgeLoopIter it(loop); !it.isDone(); it.increment()) {
      EXPECT_EQ(it.data()->getTag(), tag);
      tag += isReversed ? -1 : 1;
    }
    // One step past the last tag, which proves that there were exactly four edges.
    EXPECT_EQ(tag, isReversed ? 10 : 15);
  }
}

TEST(FaceCurvesTest, LoopsOfTheFaceBecomeLoopsOfCurves) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {9, 9}), makeHole({3, 3}, {6, 6})});
  Owner<Geometry> const cylinder = makeCylinder();
  for (Face const* face : {getFace(*sheet, 0), getFace(*cylinder, 0), getFace(*cylinder, 2)}) {
    OwnerArr<CurveLoop> const loops = face->getEdgeLoopsAsCurveLoops();
    // The sheet has its outer loop and the hole; each cylinder face has one loop.
    EXPECT_EQ(loops.size(), face == getFace(*sheet, 0) ? 2 : 1);
    for (int i = 0; i < loops.size(); ++i) {
      EXPECT_EQ(loops[i]->numCurves(), face == getFace(*cylinder, 2) ? 2 : 4);
      EXPECT_FALSE(loops[i]->isOpen());
    }
  }
}

// A square with a hole, in the plane z = 0.
TEST(FaceCurvesTest, TrimmedCurvesAreLeftInsideTheFace) {
  struct {
    char const* name;
    XYZ start, end;
    // Each range holds the x of an edge's start and end. The line at y = 4 enters the square at 0,
    // meets the hole from 3 to 6 and leaves at 9, which gives 0 to 3 and 6 to 9.
    std::vector<UV> ranges;
  } const cases[] = {{"across the hole", {-1, 4, 5}, {12, 4, 5}, {{0, 3}, {6, 9}}},
                     {"inside", {1, 2, 5}, {5, 2, 5}, {{1, 5}}},
                     {"from side to side", {0, 2, 5}, {9, 2, 5}, {{0, 9}}},
                     {"outside", {1, 10, 5}, {5, 10, 5}, {}},
                     {"in the hole", {4, 4, 5}, {5, 5, 5}, {}},
                     {"along a side", {0, 0, 5}, {9, 0, 5}, {}}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Owner<Geometry> const geom = makeSheet({makeRectangle({0, 0}, {9, 9}), makeHole({3, 3}, {6, 6})});
    int const numBefore = geom->allEdgeCount();
    GLine const line(test.start, test.end);
    Arr<Edge*> edges;
    ASSERT_EQ(getFace(*geom, 0)->projectCurveOnto(&line, DOWN, geom.get(), &edges, /*trimToFace=*/true,
                                                  /*reversed=*/false, nullptr),
              ERR_SUCCESS);
    // Only the returned edges may be added; pieces that were trimmed away must be gone from the
    // geometry too.
    EXPECT_EQ(geom->allEdgeCount(), numBefore + edges.size());
    ASSERT_EQ(edges.size(), static_cast<int>(test.ranges.size()));
    for (int i = 0; i < edges.size(); ++i) {
      XYZ start, end;
      ASSERT_EQ(edges[i]->getEndsXyz(start, end), ERR_SUCCESS);
      EXPECT_TRUE(almostEqual(start, XYZ(test.ranges[i].u, test.start.y, 0)));
      EXPECT_TRUE(almostEqual(end, XYZ(test.ranges[i].v, test.end.y, 0)));
    }
  }
}

TEST(FaceCurvesTest, FailuresLeaveNoEdgesBehind) {
  // Makes the projection fail when it asks for the keys of the history.
  struct FailingComputer : GeomHistComputer {
    Err computeKeys(GeomHistType, int, Arr<int>*) const override { return ERR_FAILURE; }
  } const computer;
  Owner<Geometry> const geom = makeSheet({makeRectangle({0, 0}, {9, 9})});
  Face* const face = getFace(*geom, 0);
  GLine const line(XYZ(1, 2, 5), XYZ(5, 2, 5));
  Arr<Edge*> edges;
  DbgReportCapture const reports;
  EXPECT_EQ(face->projectCurveOnto(&line, DOWN, geom.get(), &edges, false, false, &computer), ERR_FAILURE);
  EXPECT_EQ(reports.count("returns an unexpected value"), 1);

  // The boundary has an edge without points.
  auto* const bad = new Edge(geom.get(), nullptr, face, nullptr, /*flip=*/false, /*is3DArc=*/false);
  face->getFirstLoop()->append(bad, /*updateEnvelopes=*/false);
  EXPECT_EQ(face->projectCurveOnto(&line, DOWN, geom.get(), &edges, /*trimToFace=*/true, false, nullptr), ERR_FAILURE);
  EXPECT_TRUE(edges.empty());
  // Four sides and the bad edge: neither of the two failed calls has left one of its own.
  EXPECT_EQ(geom->allEdgeCount(), 5);
}

}
