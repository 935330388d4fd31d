/*
 * Lays two plane faces beside, inside or around each other and checks the boundary they have in
 * common. Each table entry gives the loops of the second face and the expected run, whose ends are
 * read from the first and last curve of the result. A separate count of overlapping edges is
 * compared with the number of curves. Further tests cover circles divided at different angles and
 * loops collected from edges of one style.
 */
#include "booleans/faceBooleans/CommonBoundary.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "curves/loops/CurveLoop.h"
#include "pictor/curves/analytic/GArc.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

TEST(CommonBoundaryTest, StretchesRunAlongTheFirstFace) {
  std::vector<UV> const square = makeRectangle({0, 0}, {4, 4});
  struct {
    char const* name;
    std::vector<std::vector<UV>> second;
    // Counts sides of the first face: a side of the second cut in three still gives 1, while a
    // stretch around a corner gives 2.
    int numCurves;  // 0: nothing in common
    // In the direction of the first face, counterclockwise, so a stretch of the right side runs
    // from (4, 1) to (4, 3).
    XYZ start, end;
  } const cases[] = {
      {"a whole side", {makeRectangle({4, 0}, {6, 4})}, 1, {4, 0, 0}, {4, 4, 0}},
      {"part of a side", {makeRectangle({4, 1}, {6, 3})}, 1, {4, 1, 0}, {4, 3, 0}},
      {"beyond a side", {makeRectangle({4, 3}, {6, 6})}, 1, {4, 3, 0}, {4, 4, 0}},
      {"around a corner", {{{4, 1}, {6, 1}, {6, 6}, {2, 6}, {2, 4}, {4, 4}}}, 2, {4, 1, 0}, {2, 4, 0}},
      {"inside, at a side", {makeRectangle({1, 0}, {3, 2})}, 1, {1, 0, 0}, {3, 0, 0}},
      {"inside, at a corner", {makeRectangle({2, 2}, {4, 4})}, 2, {4, 2, 0}, {2, 4, 0}},
      {"the same", {divideSides(square, 3)}, 4, {4, 0, 0}, {4, 0, 0}},
      {"pieces of a side", {divideSides(makeRectangle({4, 1}, {6, 3}), 3)}, 1, {4, 1, 0}, {4, 3, 0}},
      {"all around", {makeRectangle({-1, -1}, {5, 5}), makeHole({0, 0}, {4, 4})}, 4, {4, 0, 0}, {4, 0, 0}},
      {"a corner", {makeRectangle({4, 4}, {6, 6})}, 0, {}, {}},
      {"apart", {makeRectangle({5, 5}, {6, 6})}, 0, {}, {}},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    Owner<Geometry> const first = makeSheet({square}), second = makeSheet(c.second);
    OwnerArr<CurveLoop> loops;
    EXPECT_EQ(getCommonBndy(getFace(*first, 0), getFace(*second, 0), 0, &loops), ERR_SUCCESS);
    // The comparison yields 0 or 1: one loop, or none if the faces only touch in a corner.
    ASSERT_EQ(loops.size(), c.numCurves > 0);
    if (loops.empty()) continue;
    EXPECT_EQ(loops[0]->numCurves(), c.numCurves);
    XYZ start, end;
    loops[0]->first()->evaluate(/*normalized=*/true, 0, start);
    loops[0]->last()->evaluate(/*normalized=*/true, 1, end);
    EXPECT_LT(vecDist(start, c.start), 1e-9);
    EXPECT_LT(vecDist(end, c.end), 1e-9);

    int numOverlapping = 0;
    for (ConstEdgeLoopIter it(getFace(*first, 0)); !it.isDone(); it.increment()) {
      bool overlaps;
      EXPECT_EQ(edgeOverlapsFace(it.data(), getFace(*second, 0), 0, &overlaps, nullptr, nullptr), ERR_SUCCESS);
      numOverlapping += overlaps;
    }
    EXPECT_EQ(numOverlapping, c.numCurves);
  }
}

// Two sides of one face cover the three of the other, from any place on.
TEST(CommonBoundaryTest, ColumnsFillTheirHole) {
  auto const makeDisc = [](int numArcs, double start) {
    Owner<CurveLoop> loop(new CurveLoop(/*open=*/false));
    for (int i = 0; i < numArcs; ++i) {
      // With 2 arcs from 0.5 the pieces are [0.5, 0.5 + pi] and [0.5 + pi, 0.5 + 2 pi].
      double const range[2] = {start + TWO_PI * i / numArcs, start + TWO_PI * (i + 1) / numArcs};
      loop->append(new GArc(XYZ(), 1, XYZ(1, 0, 0), XYZ(0, 1, 0), range));
    }
    return loop;
  };
  // The hole is divided at 0, 2.09 and 4.19, the column at start and start + pi, so no division
  // points coincide.
  for (double const start : {0.5, 1.5, 2.5}) {
    SCOPED_TRACE(start);
    Geometry column{TessEpsCntrl()}, floor{TessEpsCntrl()};
    OwnerArr<CurveLoop> outlines;
    outlines.append(makePolygonLoop({{-2, -2, 0}, {2, -2, 0}, {2, 2, 0}, {-2, 2, 0}}).release());
    outlines.append(makeDisc(3, 0).release());
    // A hole has to run against the outer outline.
    outlines[1]->flip();
    ASSERT_TRUE(floor.addFace(outlines, Plane(), /*hist=*/nullptr));
    ASSERT_TRUE(column.addFace(makeDisc(2, start).get(), Plane(), /*hist=*/nullptr));
    OwnerArr<CurveLoop> loops;
    EXPECT_EQ(getCommonBndy(getFace(floor, 0), getFace(column, 0), 0, &loops), ERR_SUCCESS);
    ASSERT_EQ(loops.size(), 1);
    EXPECT_NEAR(loops[0]->exactLengthSlowlyComputed(), TWO_PI, 1e-6);
  }
}

TEST(CommonBoundaryTest, EdgesOfOneStyleFormALoop) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4})});
  Face const* const face = getFace(*sheet, 0);
  Arr<Edge*> edges;
  for (EdgeLoopIter it(getFace(*sheet, 0)); !it.isDone(); it.increment()) edges.append(it.data());
  Owner<CurveLoop> loop;
  EXPECT_EQ(getCurveLoopFromEdgeUsingGStyle(face, edges[1], &loop), ERR_SUCCESS);
  ASSERT_TRUE(loop);
  EXPECT_EQ(loop->numCurves(), 4);
  // Edges 3 and 0 now form one run across the end of the edge list, from (0, 4), and edges 1 and 2
  // the other, from (4, 0).
  for (int i : {3, 0}) edges[i]->setGStyleId(ElementId(7));
  for (int i = 0; i < 4; ++i) {
    EXPECT_EQ(getCurveLoopFromEdgeUsingGStyle(face, edges[i], &loop), ERR_SUCCESS);
    XYZ start;
    loop->first()->evaluate(/*normalized=*/true, 0, start);
    EXPECT_EQ(loop->numCurves(), 2);
    EXPECT_LT(vecDist(start, i == 3 || i == 0 ? XYZ(0, 4, 0) : XYZ(4, 0, 0)), 1e-9);
  }
}

}
