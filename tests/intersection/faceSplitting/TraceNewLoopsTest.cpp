#include "intersection/faceSplitting/TraceNewLoops.h"

#include "intersection/faceSplitting/TracedSheet.h"
#include "surfaces/Surface.h"

namespace {

struct CutCase {
  char const* name;
  std::vector<std::vector<UV>> polygons, cuts;
  std::vector<double> areas, holes;
};

CutCase const CUT_CASES[] = {
    {"across", {makeRectangle({0, 0}, {2, 2})}, {{{0, 1}, {1, 1.5}, {2, 1}}}, {1.5, 2.5}, {}},
    {"from corner to corner", {makeRectangle({0, 0}, {2, 2})}, {{{0, 0}, {2, 2}}}, {2, 2}, {}},
    {"from one side back to it", {makeRectangle({0, 0}, {2, 2})}, {{{0, 0.5}, {1, 1}, {0, 1.5}}}, {0.5, 3.5}, {}},
    {"a fan",
     {makeRectangle({0, 0}, {2, 2})},
     {{{0, 1}, {2, 0.5}}, {{2, 1.5}, {0, 1}}, {{2, 1}, {0, 1}}},
     {0.5, 0.5, 1.5, 1.5},
     {}},
    {"through a hole",
     {makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 3})},
     {{{0, 2}, {1, 2}}, {{3, 2}, {4, 2}}},
     {6, 6},
     {}},
    // What is left around the hole and the new piece is one hole.
    {"beside a hole, from it back to it",
     {makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 3})},
     {{{1, 1}, {0.5, 2}, {1, 3}}},
     {0.5},
     {-4.5}},
};

TEST(TraceNewLoopsTest, ChainsCutFacesIntoPieces) {
  for (CutCase const& c : CUT_CASES) {
    // The face may look against its surface, and that against its parameters: its loops then run the other way.
    for (int flips = 0; flips < 4; ++flips) {
      SCOPED_TRACE(testing::Message() << c.name << ", flips " << flips);
      TracedSheet sheet(c.polygons);
      bool const faceIsFlipped = flips & 1, surfaceIsFlipped = flips & 2;
      if (faceIsFlipped) sheet.face->flipNormal();
      if (surfaceIsFlipped) const_cast<Surface*>(sheet.face->getSurface())->setOrientFlag(false);
      if (faceIsFlipped != surfaceIsFlipped) {
        for (EdgeLoop* loop = sheet.face->getFirstLoop(); loop; loop = loop->nextLoop()) loop->flipDir(false);
      }
      ASSERT_EQ(sheet.trace(c.cuts), ERR_SUCCESS);
      EXPECT_EQ(sheet.makeFaces(sheet.ccwLoops), c.areas);
      EXPECT_EQ(sheet.makeFaces(sheet.cwLoops), c.holes);
      // Each new edge lies between two pieces, and the loops of both agree with it.
      for (Arr<Edge*> const& chain : sheet.edges) {
        for (Edge const* edge : chain) {
          EXPECT_NE(edge->getFace(0), edge->getFace(1));
          EXPECT_NE(edge->getFace(0), sheet.face);
          EXPECT_NE(edge->getFace(1), sheet.face);
        }
      }
    }
  }
}

TEST(TraceNewLoopsTest, SomeChainsDefineNoPieces) {
  std::vector<UV> const cuts[] = {
      {{0, 2}, {1, 2}},                          // from the outer loop to the hole
      {{0, 2}, {0.5, 1.5}, {0.5, 2.5}, {0, 2}},  // back to its own start
  };
  for (std::vector<UV> const& cut : cuts) {
    TracedSheet sheet({makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 3})});
    EXPECT_EQ(sheet.trace({cut}), ERR_FAILURE);
  }
}

}
