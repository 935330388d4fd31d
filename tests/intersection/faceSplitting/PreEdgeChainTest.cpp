/*
 * Lays open chains of curves across a square sheet and checks how they become pre-edges and then
 * edges. The two ends of a chain are located on the boundary first, the PreEdgeChain keeps them,
 * and makeEdgesFromPreEdgeChain builds edges from it and records their history. SheetWithHistory
 * supplies the face, geometry, tolerances and history generator that these steps share.
 */
#include "intersection/faceSplitting/PreEdgeChain.h"

#include "basalt/diagnostics/Reports.h"
#include "history/HistTypes.h"
#include "intersection/faceSplitting/CurvesOnSheet.h"
#include "pictor/curves/analytic/GArc.h"

namespace {

// The edges of the square have the tags 101 (bottom), 102, 103, 104.
TEST(PreEdgeChainTest, ChainsStartAndEndOnTheBoundary) {
  // Edges 102 and 103 meet at the corner (2, 2). If the other end is (1, 0), it is already found
  // on 101, so 102 settles the corner. If it is (0, 1), it is found on 104 after both, so 103 has
  // replaced 102 by then.
  struct Case {
    std::vector<UV> corners;
    int edgeTags[2];  // 0: not on the boundary
  } const cases[] = {
      {{{0, 1}, {1, 1.5}, {2, 1}}, {104, 102}},
      {{{2, 2}, {1, 0}}, {102, 101}},  // at a corner the first edge wins once the other end is known
      {{{2, 2}, {0, 1}}, {103, 104}},  // before that the later one
      {{{0, 1}, {1, 1}}, {104, 0}},
      {{{1, 1}, {2, 1}}, {0, 102}},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(testing::Message() << "from " << c.corners[0].u << ", " << c.corners[0].v);
    SheetWithHistory const sheet;
    PntOnEdge ends[2];
    int numCurves = 0;
    bool const isOnBoundary = c.edgeTags[0] && c.edgeTags[1];
    // A free end makes the call fail, yet the end that was found and the number of curves are
    // still filled in, as the next checks show.
    EXPECT_EQ(intersectCurveLoopWithEdges(sheet.face, makeOpenChain(c.corners).get(), 1e-6, ends, &numCurves),
              isOnBoundary ? ERR_SUCCESS : ERR_FAILURE);
    for (int end : {0, 1}) EXPECT_EQ(ends[end].m_pEdge ? ends[end].m_pEdge->getTag() : 0, c.edgeTags[end]);
    EXPECT_EQ(numCurves, c.corners.size() - 1);

    Owner<PreEdgeChain> const chain = sheet.makeChain(c.corners);
    ASSERT_EQ(static_cast<bool>(chain), isOnBoundary);
    if (!chain) continue;
    EXPECT_TRUE(chain->m_endsSet);
    ASSERT_EQ(chain->m_preEdges.size(), numCurves);
    // The curves of the chain carry the tags 7, 8 and so on, which the pre-edges take over in
    // order.
    for (int i = 0; i < numCurves; ++i) EXPECT_EQ(chain->m_preEdges[i].m_tag, 7 + i);
  }
}

TEST(PreEdgeChainTest, OneEndMayLieOnAnEdgeInsideTheFace) {
  SheetWithHistory const sheet;
  Owner<PreEdgeChain> const across = sheet.makeChain({{1, 0}, {1, 2}});
  ASSERT_TRUE(across);
  Geometry scratch(sheet.getTols());
  Arr<Edge*> edges;
  ASSERT_EQ(makeEdgesFromPreEdgeChain(across.get(), -1, -1, sheet.face, &scratch, &edges, /*oneSided=*/false),
            ERR_SUCCESS);
  Arr<Edge const*> freeEndEdges;
  // This edge runs along u = 1 from bottom to top, so (1, 1) lies on it while (0.9, 1) misses it
  // by 0.1.
  freeEndEdges.append(edges[0]);

  auto const make = [&](std::vector<UV> const& corners, Owner<PreEdgeChain>* chain) {
    return makePreEdgeChainFromCurveLoop(makeOpenChain(corners).get(), sheet.face, sheet.getTols(), chain,
                                         &freeEndEdges);
  };
  Owner<PreEdgeChain> chain;
  EXPECT_EQ(make({{0, 1}, {1, 1}}, &chain), ERR_SUCCESS);
  EXPECT_TRUE(chain->m_endsSet);
  EXPECT_TRUE(chain->m_pntsOnEdge[0].m_pEdge);
  // An end on a free-end edge is accepted without an edge being stored, so a null m_pEdge doesn't
  // mean that the ends are unset.
  EXPECT_FALSE(chain->m_pntsOnEdge[1].m_pEdge);
  EXPECT_EQ(make({{0, 1}, {0.9, 1}}, &chain), ERR_FAILURE);
  // Both ends are on the inner edge here. One of them has to be on the boundary.
  EXPECT_EQ(make({{1, 1}, {1, 1.5}}, &chain), ERR_FAILURE);
}

TEST(PreEdgeChainTest, EdgesHaveTheirSourcesInTheirKeysAndStandAlone) {
  for (bool oneSided : {false, true}) {
    SheetWithHistory sheet;
    Owner<PreEdgeChain> const chain = sheet.makeChain({{0, 1}, {1, 1.5}, {2, 1}});
    ASSERT_TRUE(chain);
    Arr<Edge*> edges;
    ASSERT_EQ(
        makeEdgesFromPreEdgeChain(chain.get(), SplitFaceProjEdge, 5, sheet.face, sheet.geom.get(), &edges, oneSided),
        ERR_SUCCESS);
    ASSERT_EQ(edges.size(), 2);
    for (int i : {0, 1}) {
      EdgeHist hist;
      EXPECT_EQ(sheet.generator.getEdgeHistForId(edges[i]->getTag(), &hist), ERR_SUCCESS);
      // The key holds the tag of the source curve, 7 or 8, and then the 5 passed in above.
      EXPECT_TRUE(hist == EdgeHist(SplitFaceProjEdge, 7 + i, 5, -1));
      // A two-sided edge has the same face on both sides, since it lies within a face that isn't
      // split yet.
      EXPECT_EQ(edges[i]->getFace(1), oneSided ? nullptr : sheet.face);
      EXPECT_EQ(edges[i]->m_last[1][1], oneSided ? 0 : edges[i]->m_last[0][1]);
      for (int side : {0, 1}) {
        // Although the two edges meet at (1, 1.5), they aren't linked: each is its own neighbour
        // on both sides until something joins it to a loop.
        EXPECT_EQ(edges[i]->m_next[side], edges[i]);
        EXPECT_EQ(edges[i]->m_prev[side], edges[i]);
      }
    }
  }
}

TEST(PreEdgeChainTest, ArcsStayArcs) {
  SheetWithHistory sheet;
  double const angles[2] = {0, HALF_PI};
  CurveLoop loop(/*open=*/true);
  // A quarter of the unit circle, from (1, 0) on the bottom edge to (0, 1) on the left one.
  loop.append(new GArc(XYZ(), 1, XYZ(1, 0, 0), XYZ(0, 1, 0), angles, 7));
  Owner<PreEdgeChain> chain;
  ASSERT_EQ(makePreEdgeChainFromCurveLoop(&loop, sheet.face, sheet.getTols(), &chain, /*freeEndEdges=*/nullptr),
            ERR_SUCCESS);
  Arr<Edge*> edges;
  ASSERT_EQ(makeEdgesFromPreEdgeChain(chain.get(), SplitFaceProjEdge, -1, sheet.face, sheet.geom.get(), &edges,
                                      /*oneSided=*/false),
            ERR_SUCCESS);
  Owner<GCurve> const curve = edges[0]->convertToCrv(/*faceForDir=*/nullptr, /*simpleCurvesOnly=*/true,
                                                     /*tightFitTol=*/true, /*orientAlongEdge=*/true,
                                                     /*noLineOrArcFit=*/false);
  ASSERT_TRUE(curve);
  EXPECT_TRUE(edges[0]->is3DArc());
  // The tolerance rules out a polyline: eight equal chords would measure about 1.5683 instead of
  // 1.5708.
  EXPECT_NEAR(curve->approxLength(), HALF_PI, 1e-9);
}

}
