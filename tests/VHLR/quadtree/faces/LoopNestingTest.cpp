/*
 * Checks how the loops of a face are nested: finding a point inside a loop, comparing two loops,
 * searching a tree of loops and assigning holes to the loops around them. The hard cases are loops
 * that touch or coincide, where a single corner can't tell inside from outside. Orientation
 * matters throughout, as counterclockwise loops bound material and clockwise ones are holes.
 */
#include "VHLR/quadtree/faces/LoopNesting.h"

#include <gtest/gtest.h>

#include "VHLR/quadtree/faces/LoopPolygons.h"
#include "topology/SampleSolids.h"

namespace {

// Loops are counted in the order in which makeSheet got the polygons; i must be less than their
// number.
EdgeLoop* getLoop(Geometry const& sheet, int i) {
  EdgeLoop* loop = getFace(sheet, 0)->getFirstLoop();
  while (i-- > 0) loop = loop->nextLoop();
  return loop;
}

TEST(LoopNestingTest, InnerPointsLieOnALineAcrossTheLoop) {
  // The line cuts the longer side of the loop's box at the fraction 0.314159, and the answer is
  // the middle of a span on it. For 2 x 1 that is u = 0.628318, v = 0.5. The span must be wider
  // than minWidth, so a width of 1 fails against 1. In the U shape the line at v = 0.942477 has
  // two spans, and the one from 0 to 1 is taken.
  struct {
    std::vector<UV> polygon;
    double minWidth;
    Err err;
    UV pnt;
  } const cases[] = {
      {makeRectangle({0, 0}, {1, 1}), 0.99, ERR_SUCCESS, {0.5, 0.314159}},
      {makeRectangle({0, 0}, {1, 1}), 1, ERR_FAILURE, {}},
      {makeRectangle({0, 0}, {2, 1}), 0, ERR_SUCCESS, {0.628318, 0.5}},
      {makeRectangle({0, 0}, {1, 5e-10}), 0, ERR_SINGULAR, {}},
      {{{0, 0}, {1, 0}, {1, 0.314159}, {1, 1}}, 0, ERR_FAILURE, {}},  // a corner on the line
      {{{0, 0}, {3, 0}, {3, 3}, {2, 3}, {2, 0.5}, {1, 0.5}, {1, 3}, {0, 3}}, 0, ERR_SUCCESS, {0.5, 0.942477}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<Geometry> const sheet = makeSheet({test.polygon});
    UV pnt;
    EXPECT_EQ(findAPointInsideLoopVHLR(getLoop(*sheet, 0), pnt, test.minWidth), test.err);
    EXPECT_TRUE(vecAlmostEqual2d(pnt, test.pnt)) << pnt.u << " " << pnt.v;
  }
}

// Loops 1 and 2 coincide, 3 has all its corners on loop 0, 4 touches loop 1 from outside.
Owner<Geometry> makeNestedLoops() {
  return makeSheet({makeRectangle({0, 0}, {4, 4}),
                    makeHole({1, 1}, {2, 2}),
                    makeRectangle({1, 1}, {2, 2}),
                    {{0, 0}, {4, 0}, {4, 4}},
                    {{2, 1.5}, {3, 1.5}, {3, 3}}});
}

TEST(LoopNestingTest, LoopsThatTouchAreComparedAsAWhole) {
  Owner<Geometry> const sheet = makeNestedLoops();
  // Of the coinciding loops 1 and 2, the rectangle counts as inside the hole but not the reverse,
  // so the nesting has no cycle.
  struct {
    int loop, other;
    bool isInside;
  } const cases[] = {{1, 0, true}, {0, 1, false}, {2, 1, true},  {1, 2, false},
                     {3, 0, true}, {0, 3, false}, {4, 1, false}, {4, 0, true}};
  LoopPolygons polygons;
  for (auto const& test : cases)
    EXPECT_EQ(isLoopInsideLoop(getLoop(*sheet, test.loop), getLoop(*sheet, test.other), polygons), test.isInside)
        << test.loop << " in " << test.other;

  LoopTreeNode root;
  root.m_children.append(new LoopTreeNode(getLoop(*sheet, 0), 5));
  root.m_children[0]->m_children.append(new LoopTreeNode(getLoop(*sheet, 1), 7));
  EXPECT_EQ(findContainingLoopIndex(root, getLoop(*sheet, 2), /*wholeLoops=*/true, polygons), 7);
  EXPECT_EQ(findContainingLoopIndex(root, getLoop(*sheet, 4), /*wholeLoops=*/true, polygons), 5);
  // Loop 4 has its corner (2, 1.5) on loop 1, and without comparing whole loops that is enough to
  // place it there, although the rest lies outside.
  EXPECT_EQ(findContainingLoopIndex(root, getLoop(*sheet, 4), /*wholeLoops=*/false, polygons), 7);
}

TEST(LoopNestingTest, HolesBelongToTheInnermostLoopAroundThem) {
  // A frame around an island with a hole; the island touches the frame in a corner, and another face lies in its hole.
  Owner<Geometry> const sheet =
      makeSheet({makeRectangle({0, 0}, {9, 9}), makeHole({1, 1}, {8, 8}), makeRectangle({1, 1}, {6, 6}),
                 makeHole({2, 2}, {5, 5}), makeRectangle({2, 2}, {5, 5}), makeRectangle({20, 0}, {30, 9}),
                 makeHole({21, 1}, {22, 2}), makeHole({40, 0}, {41, 1})});
  Arr<EdgeLoop*> loops, holes;
  splitLoopsByOrientation(getFace(*sheet, 0), &loops, &holes);
  // Entries are indices into loops, one per hole. The second hole coincides with loop 2 but
  // belongs to the island around it, loop 1. The last hole lies in no loop and gets -1.
  Arr<int> const found = findLoopsAroundHoles(loops, holes, /*wholeLoops=*/true);
  EXPECT_EQ(std::vector<int>(found.begin(), found.end()), (std::vector<int>{0, 1, 3, -1}));
}

TEST(LoopNestingTest, ClosedLoopsAreSortedByOrientation) {
  Owner<Geometry> const sheet = makeNestedLoops();
  getLoop(*sheet, 3)->m_isOpen = true;
  Arr<EdgeLoop*> ccw, cw;
  splitLoopsByOrientation(getFace(*sheet, 0), &ccw, &cw);
  ASSERT_EQ(ccw.size(), 3);
  // Loop 3 is counterclockwise too but was opened above, so loops 0, 2 and 4 remain.
  for (int i = 0; i < 3; ++i) EXPECT_EQ(ccw[i], getLoop(*sheet, 2 * i));
  ASSERT_EQ(cw.size(), 1);
  EXPECT_EQ(cw[0], getLoop(*sheet, 1));
}

}
