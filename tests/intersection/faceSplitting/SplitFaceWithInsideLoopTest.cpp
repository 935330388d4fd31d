/*
 * Cuts a closed loop out of the middle of a plate with two holes, which gives an outer piece and
 * an inner one. One test checks that a hole within the loop goes to the inner piece; the other,
 * that loops which cross a boundary or miss the material are refused and leave the plate alone.
 * Both build their loops with the same helper from two opposite corners.
 */
#include "intersection/faceSplitting/SplitFaceWithInsideLoop.h"

#include "intersection/faceSplitting/CurvesOnSheet.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

// Repeats the first corner at the end so that the chain returns to its start. The chain is made as
// an open one, so its status has to be updated before it counts as closed.
Owner<CurveLoop> makeClosedLoop(UV const& low, UV const& high) {
  std::vector<UV> corners = makeRectangle(low, high);
  corners.push_back(corners.front());
  Owner<CurveLoop> loop = makeOpenChain(corners);
  loop->updateOpenStatus(TessEpsCntrl());
  return loop;
}

// Area 36 - 1 - 1 = 34, with 3 * 4 = 12 edges.
std::vector<std::vector<UV>> const PLATE = {makeRectangle({0, 0}, {6, 6}), makeHole({1, 1}, {2, 2}),
                                            makeHole({4, 4}, {5, 5})};

TEST(SplitFaceWithInsideLoopTest, TheInsideTakesItsHolesAlong) {
  for (bool keepInputFace : {false, true}) {
    for (bool reversed : {false, true}) {
      SCOPED_TRACE(testing::Message() << keepInputFace << reversed);
      SheetWithHistory sheet(PLATE);
      Owner<CurveLoop> const loop = makeClosedLoop({0.5, 0.5}, {3, 3});
      // The result must not depend on the direction of the loop.
      if (reversed) loop->flip();
      Face* pieces[2] = {};
      ASSERT_EQ(splitFaceWithInsideLoop(sheet.face, loop.get(), sheet.geom.get(), pieces, keepInputFace,
                                        /*addToGeometry=*/true, /*checkOuterAndInnerApart=*/reversed,
                                        /*checkOption=*/false),
                ERR_SUCCESS);
      EXPECT_EQ(pieces[0] == sheet.face, keepInputFace);
      EXPECT_EQ(sheet.face->isActive(), keepInputFace);
      // The loop has the area 2.5 * 2.5 = 6.25 and surrounds the first hole but not the second, so
      // one hole is taken off each piece: 28.75 and 5.25.
      EXPECT_NEAR(pieces[0]->computeArea(/*allowNegative=*/true), 36 - 6.25 - 1, 1e-9);
      EXPECT_NEAR(pieces[1]->computeArea(/*allowNegative=*/true), 6.25 - 1, 1e-9);
      std::set<int> sharedTags;
      for (ConstEdgeLoopIter it(pieces[1]); !it.isDone(); it.increment())
        if (it.data()->getFace(0) == pieces[0]) sharedTags.insert(it.data()->getTag());
      // A set drops duplicates, so 4 means that the four sides of the loop have different tags and
      // the outer piece on their side 0.
      EXPECT_EQ(sharedTags.size(), 4u);
      for (Face const* piece : pieces) EXPECT_TRUE(piece->validate(sheet.getTols(), nullptr));
    }
  }
}

TEST(SplitFaceWithInsideLoopTest, LoopsElsewhereAreRefused) {
  struct Case {
    char const* name;
    UV low, high;
    Err err, errApart;
  };
  // The check for loops being apart makes the error of a crossing more precise, as it tells which
  // kind of loop was met. A loop that crosses nothing but lies outside the material gets the same
  // error either way.
  Case const cases[] = {
      {"over the outer boundary", {3, 1}, {7, 2}, ERR_INVALID_RESULT, ERR_MEETS_OUTER_LOOP},
      {"over a hole", {1.5, 1.5}, {3, 3}, ERR_INVALID_RESULT, ERR_MEETS_INNER_LOOP},
      {"in a hole", {1.2, 1.2}, {1.8, 1.8}, ERR_BAD_ARGUMENTS, ERR_BAD_ARGUMENTS},
      {"beside the face", {8, 8}, {9, 9}, ERR_BAD_ARGUMENTS, ERR_BAD_ARGUMENTS},
  };
  for (Case const& c : cases) {
    for (bool apart : {false, true}) {
      SCOPED_TRACE(testing::Message() << c.name << apart);
      SheetWithHistory sheet(PLATE);
      Face* pieces[2] = {};
      EXPECT_EQ(splitFaceWithInsideLoop(sheet.face, makeClosedLoop(c.low, c.high).get(), sheet.geom.get(), pieces,
                                        /*keepInputFace=*/true, /*addToGeometry=*/true, apart, /*checkOption=*/false),
                apart ? c.errApart : c.err);
      // The 12 edges of the plate and no more, even after a crossing was found.
      EXPECT_EQ(sheet.geom->allEdgeCount(), 12);
      EXPECT_FALSE(pieces[0]);
    }
  }
}

}
