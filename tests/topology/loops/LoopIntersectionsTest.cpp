/*
 * Checks when two loops of a face count as crossing, under several check types and with both the
 * old and the new model. TwoLoops builds the face, and getCrossingTypes turns the answers for one
 * pair into a string of digits that is compared with the tables PAIRS and LINES. The tables hold
 * separate strings for the old model, since it judges some contacts differently. The remaining
 * tests cover unusable input, the complete check of a loop within its face, and the search for
 * edges that lie on each other.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeIntersectionCheckOptions.h"

namespace {

using Polygon = std::vector<UV>;

Polygon makeSquare(double low, double high) { return makeRectangle({low, low}, {high, high}); }

// A face with two loops, whose edges have the tags 101, 102, ... one loop after the other.
class TwoLoops {
 public:
  TwoLoops(Polygon const& a, Polygon const& b) : m_sheet(makeSheet({a, b})) {}
  // The loops are looked up anew on each call, so no pointer is kept over calls that rework the
  // face. What is returned lives only as long as this object.
  Face* face() const { return getFace(*m_sheet, 0); }
  EdgeLoop* first() const { return face()->getFirstLoop(); }
  EdgeLoop* second() const { return first()->nextLoop(); }
  void swapSides() const {
    OwnerArr<Edge> const& edges = m_sheet->getEdgeList();
    for (int i = 0; i < edges.size(); ++i) edges[i]->swapSides();
  }
  // Takes the last edge out of the first loop, and with it the way back to the start.
  void openFirst() {
    first()->last()->removeFromLoop(face(), /*updateFaceEnvelope=*/false);
    first()->m_isOpen = true;
  }

 private:
  Owner<Geometry> m_sheet;
};

// As digits, the check types under which the loops cross. The old model doesn't know ICT_ALLOW_BORDERLINE.
std::string getCrossingTypes(TwoLoops const& loops, EdgeIntersectionCheckOptions options) {
  // Each type under which the loops cross adds its digit in the order of the list below: 0 is
  // strict, 1 allows touching edges, 2 allows borderline cases and 3 allows touching. So "02"
  // means that the strict and the borderline check object while the other two let the contact
  // pass.
  std::string types;
  for (int checkType : {ICT_STRICT, ICT_ALLOW_EDGE_TOUCHING, ICT_ALLOW_BORDERLINE, ICT_ALLOW_TOUCHING}) {
    if (options.useOldModel && checkType == ICT_ALLOW_BORDERLINE) continue;
    options.checkType = checkType;
    int tag1 = 0, tag2 = 0;
    bool const cross = loops.first()->intersectsLoop(loops.second(), TessEpsCntrl(), options, &tag1, &tag2);
    if (cross) types += std::to_string(checkType);
    // Without a crossing both tags must keep their 0. With one, the second tag is the larger,
    // because the edges of the second loop are numbered after those of the first.
    EXPECT_EQ(tag1 > 100, cross) << checkType;
    EXPECT_EQ(tag2 > tag1, cross) << checkType;
    // The answer may not depend on which loop is asked, and the tags are optional.
    EXPECT_EQ(loops.second()->intersectsLoop(loops.first(), TessEpsCntrl(), options, nullptr, nullptr), cross)
        << checkType;
  }
  return types;
}

// This has to stand before PAIRS, which copies it while being initialized; within a file such
// objects are set up in the order of their definition.
Polygon const UNIT_SQUARE = makeSquare(0, 1);

// The direction of a shared side matters. The right side of the unit square runs up and the left
// side of a rectangle next to it runs down, which passes when touching is allowed. A hole there
// runs up as well, and then even that type finds a crossing.
struct {
  char const* what;
  Polygon a, b;
  char const *types, *oldTypes;
} const PAIRS[] = {
    {"a common corner", UNIT_SQUARE, makeSquare(1, 2), "01", "01"},
    {"overlapping areas", makeSquare(0, 2), makeSquare(1, 3), "0123", "013"},
    {"apart", UNIT_SQUARE, makeSquare(5, 6), "", ""},
    {"one in the other", makeSquare(0, 4), makeHole({1, 1}, {2, 2}), "", ""},
    {"a corner on a side", UNIT_SQUARE, {{1, 0.5}, {2, -0.5}, {3, 0.5}, {2, 1.5}}, "02", "01"},
    {"a hole that touches a side", makeSquare(0, 4), {{0, 2}, {1, 3}, {2, 2}, {1, 1}}, "02", "01"},
    {"a common side", UNIT_SQUARE, makeRectangle({1, 0}, {2, 1}), "012", "01"},
    {"a common side, run the same way", UNIT_SQUARE, makeHole({1, 0}, {2, 1}), "0123", "013"},
};

TEST(LoopIntersectionsTest, OldModelJudgesPairs) {
  EdgeIntersectionCheckOptions options;
  options.useOldModel = true;
  for (auto const& pair : PAIRS) {
    SCOPED_TRACE(pair.what);
    EXPECT_EQ(getCrossingTypes({pair.a, pair.b}, options), pair.oldTypes);
  }
}

TEST(LoopIntersectionsTest, PairsAreJudgedByCheckType) {
  for (auto const& pair : PAIRS) {
    // Splitting each side into nine edges changes neither the shape nor the expected digits, and
    // neither may the use of caches.
    for (int numPieces : {1, 9}) {
      for (bool useCaches : {false, true}) {
        SCOPED_TRACE(pair.what);
        TwoLoops const loops(divideSides(pair.a, numPieces), divideSides(pair.b, numPieces));
        loops.face()->updateEnvelopeOptimizeLoopChains(/*changed=*/nullptr);
        EdgeIntersectionCheckOptions options;
        options.useEdgeDataCache = useCaches;
        EXPECT_EQ(getCrossingTypes(loops, options), pair.types);
      }
    }
  }
}

// Lines from outside a square. The old model finds no neighbour at their free ends.
struct {
  char const* what;
  Polygon line;
  char const *types, *typesWithOpenEnds, *oldTypes, *oldTypesWithOpenEnds;
} const LINES[] = {
    {"ends on a side", {{-2, 3}, {-1, 2}, {0, 2}}, "02", "2", "013", ""},
    {"ends on a corner", {{-2, 3}, {-1, 0}, {0, 0}}, "01", "1", "013", ""},
    {"bends on a side and goes in", {{-2, 3}, {0, 2}, {1, 2}}, "0123", "0123", "013", ""},
    {"runs in", {{-2, 3}, {-1, 2}, {1, 2}}, "0123", "0123", "013", "013"},
};

void checkLines(bool useOldModel) {
  for (auto const& test : LINES) {
    for (bool allowOpenLoopEnds : {false, true}) {
      SCOPED_TRACE(test.what);
      // The polygon's third edge, from the end of the line back to its start, is removed by
      // openFirst, which leaves the two edges of the line.
      TwoLoops loops(test.line, makeSquare(0, 4));
      loops.openFirst();
      EdgeIntersectionCheckOptions options;
      options.useOldModel = useOldModel;
      options.allowOpenLoopEnds = allowOpenLoopEnds;
      char const* const types = allowOpenLoopEnds ? test.typesWithOpenEnds : test.types;
      char const* const oldTypes = allowOpenLoopEnds ? test.oldTypesWithOpenEnds : test.oldTypes;
      EXPECT_EQ(getCrossingTypes(loops, options), useOldModel ? oldTypes : types) << allowOpenLoopEnds;
    }
  }
}

TEST(LoopIntersectionsTest, OldModelJudgesOpenLoops) { checkLines(/*useOldModel=*/true); }
TEST(LoopIntersectionsTest, OpenLoopsMayEndOnOthers) { checkLines(/*useOldModel=*/false); }

TEST(LoopIntersectionsTest, DamagedLoopsCross) {
  TwoLoops const loops(UNIT_SQUARE, makeSquare(5, 6));
  EdgeIntersectionCheckOptions options;
  TessEpsCntrl const tol;
  DbgReportCapture reports;
  // The new model answers with a crossing when it can't judge the input, so a damaged loop isn't
  // passed as good. The old model, further down, answers false for a null loop and for the type it
  // doesn't know.
  EXPECT_TRUE(loops.first()->intersectsLoop(nullptr, tol, options, nullptr, nullptr));
  EXPECT_EQ(reports.count("Null pointer input to EdgeLoop::intersectsLoop."), 1);
  EXPECT_TRUE(EdgeLoop().intersectsLoop(loops.second(), tol, options, nullptr, nullptr));
  EXPECT_EQ(reports.count("EdgeLoop has no face."), 1);
  loops.second()->m_envelope.unset();
  EXPECT_TRUE(loops.first()->intersectsOtherLoops(tol, options, /*face=*/nullptr, nullptr, nullptr));
  EXPECT_EQ(reports.count("Envelope is not set for Edgeloop\n"), 1);

  options.useOldModel = true;
  EXPECT_FALSE(loops.first()->intersectsLoop(nullptr, tol, options, nullptr, nullptr));
  options.checkType = ICT_ALLOW_BORDERLINE;
  EXPECT_FALSE(loops.first()->intersectsLoop(loops.second(), tol, options, nullptr, nullptr));
  EXPECT_EQ(reports.count("ICT_ALLOW_BORDERLINE option should not be used for an old model"), 1);
}

TEST(LoopIntersectionsTest, LoopsOfAFaceAreChecked) {
  // The first and third edges cross at (1, 1). The two halves cancel out to an area of zero, which
  // gives no sense of rotation, so the cases with this loop leave the orientation check off.
  Polygon const bowTie = {{0, 0}, {2, 2}, {2, 0}, {0, 2}};
  struct {
    Polygon a, b;
    bool checkSelf, checkOrientation, isOk;
  } const cases[] = {
      {makeSquare(0, 4), makeHole({1, 1}, {2, 2}), true, true, true},
      {makeSquare(0, 4), makeSquare(1, 2), true, true, false},
      {makeSquare(0, 4), makeSquare(1, 2), true, false, true},
      {makeSquare(0, 4), makeSquare(3, 5), false, false, false},
      {makeSquare(5, 6), bowTie, false, false, true},
      {makeSquare(5, 6), bowTie, true, false, false},
  };
  for (auto const& test : cases) {
    EdgeIntersectionCheckOptions options;
    options.checkSelfIntersection = test.checkSelf;
    EXPECT_EQ(TwoLoops(test.a, test.b).second()->isLoopOk(TessEpsCntrl(), options, test.checkOrientation, nullptr),
              test.isOk)
        << &test - cases;
  }
}

// Edges count only if they run in opposite directions. The rectangle's edges are 105 to 108, and
// its left side, 108, runs down along the right side of the unit square. In the last case 102
// leads from (4, 0) back over 101.
TEST(LoopIntersectionsTest, EdgesThatLieOnEachOtherAreFound) {
  struct {
    Polygon a, b;
    int tagInFirst, tagInOther;  // of the second edge; 0: none is found
  } const cases[] = {
      {UNIT_SQUARE, makeRectangle({1, 0}, {2, 1}), 0, 108},
      {UNIT_SQUARE, makeHole({1, 0}, {2, 1}), 0, 0},         // run the same way
      {{{0, 0}, {4, 0}, {2, 0}}, makeSquare(5, 6), 102, 0},  // back on itself
  };
  for (auto const& test : cases) {
    TwoLoops const loops(test.a, test.b);
    for (int side : {0, 1}) {
      SCOPED_TRACE(testing::Message() << "case " << &test - cases << ", face on side " << side);
      Edge *edge1 = nullptr, *edge2 = nullptr;
      EXPECT_EQ(loops.first()->foundDegenEdges(TessEpsCntrl(), {}, &edge1, &edge2), test.tagInFirst != 0);
      EXPECT_EQ(edge2 ? edge2->getTag() : 0, test.tagInFirst);
      // Otherwise the edge found within the first loop would still be here when the next search
      // finds nothing.
      edge2 = nullptr;
      EXPECT_EQ(loops.first()->foundDegenEdges(loops.second(), TessEpsCntrl(), {}, &edge1, &edge2),
                test.tagInOther != 0);
      EXPECT_EQ(edge2 ? edge2->getTag() : 0, test.tagInOther);
      // The second pass repeats both searches with the face on the other side of its edges.
      loops.swapSides();
    }
  }
}

}
