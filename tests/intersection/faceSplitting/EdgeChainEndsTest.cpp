/*
 * Checks whether chains of edges on one face are found to cross. Each case turns two chains of
 * points into edges on a fresh sheet and then asks edgeChainsIntersect about both, with the simple
 * test and with the full one.
 */
#include "intersection/faceSplitting/EdgeChainEnds.h"

#include "history/HistTypes.h"
#include "intersection/faceSplitting/CurvesOnSheet.h"

namespace {

TEST(EdgeChainEndsTest, ChainsMayMeetAtTheirEndsAlone) {
  struct Case {
    std::vector<UV> first, second;
    // A shared end such as (0, 1) is no crossing, whichever way the chains run. A shared point (1,
    // 1) inside both chains is one, even though both have a vertex there.
    bool intersect;
  } const cases[] = {
      {{{0, 1}, {2, 0.5}}, {{0, 1}, {2, 1.5}}, false},
      {{{0, 1}, {2, 0.5}}, {{2, 1.5}, {0, 1}}, false},
      {{{0, 1}, {2, 1}}, {{1, 0}, {1, 2}}, true},
      {{{0, 1}, {1, 1}, {2, 1}}, {{1, 0}, {1, 1}, {1, 2}}, true},  // at inner vertices
      {{{0, 0.5}, {2, 0.5}}, {{0, 1.5}, {2, 1.5}}, false},
  };
  for (Case const& c : cases) {
    for (bool simpleTest : {false, true}) {
      SCOPED_TRACE(testing::Message() << "case " << &c - cases << (simpleTest ? ", simple" : ""));
      SheetWithHistory sheet;
      Arr<Arr<Edge*>> edges(2);
      for (int i : {0, 1}) {
        Owner<PreEdgeChain> const chain = sheet.makeChain(i == 0 ? c.first : c.second);
        ASSERT_EQ(makeEdgesFromPreEdgeChain(chain.get(), SplitFaceProjEdge, -1, sheet.face, sheet.geom.get(), &edges[i],
                                            /*oneSided=*/false),
                  ERR_SUCCESS);
      }
      // Starts with the opposite answer, so a call that doesn't write its result is noticed.
      bool intersect = !c.intersect;
      EXPECT_EQ(edgeChainsIntersect(edges, simpleTest, &intersect), ERR_SUCCESS);
      EXPECT_EQ(intersect, c.intersect);
    }
  }
}

}
