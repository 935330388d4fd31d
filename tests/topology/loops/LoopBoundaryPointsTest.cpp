/*
 * Checks how the points along a face's loop are gathered into an array of UVs. The tests go from
 * the choice of points on one edge, over whole loops whose edges may be thinned, to a loop with a
 * jump that artificial segments bridge. Points and segment records form parallel arrays, which
 * must be equally long before a loop appends to them. Two further tests cover the end points of
 * edges and the choice between two loops.
 */
#include "topology/loops/LoopBoundaryPoints.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "intersection/PntOnEdge.h"
#include "topology/SampleSolids.h"
#include "topology/faceting/FacetingInfo.h"

namespace {

// Steps are counted from both ends towards the middle, so an edge run backwards keeps the same
// points. With 12 points and a step of 3, the front gives 0 and 3, the back 11 and 8, and the
// middle gap takes the remainder. Both ends stay even if the step exceeds the edge.
TEST(LoopBoundaryPointsTest, PointsAreLeftAlikeFromBothEnds) {
  struct {
    int numPnts, incr;
    std::vector<int> taken;
  } const cases[] = {
      {5, 1, {0, 1, 2, 3, 4}},
      {9, 2, {0, 2, 4, 6, 8}},
      {12, 3, {0, 3, 8, 11}},
      {11, 3, {0, 3, 7, 10}},
      {40, 4, {0, 4, 8, 12, 16, 23, 27, 31, 35, 39}},
      {2, 7, {0, 1}},
  };
  for (auto const& [numPnts, incr, expected] : cases) {
    std::vector<int> taken;
    for (int i = 0; i < numPnts; ++i) {
      if (useEdgePnt(i, numPnts, /*skipLastPnt=*/false, incr)) taken.push_back(i);
    }
    EXPECT_EQ(taken, expected);
    EXPECT_EQ(getReducedEdgePntCount(numPnts, incr), int(expected.size()));
    EXPECT_FALSE(useEdgePnt(numPnts - 1, numPnts, /*skipLastPnt=*/true, incr));
  }
}

// A square whose first side sags by a quarter of its length times the bend.
Owner<Geometry> makeSquare(double size, int numPnts, double bend = 0) {
  Owner<Geometry> sheet = makeSheet({makeRectangle({0, 0}, {size, size})});
  Arr<EdgePnt> pnts;
  // As t runs from 0 to 1, numPnts must be at least 2. The sag is deepest at t = 0.5.
  for (int i = 0; i < numPnts; ++i) {
    double const t = double(i) / (numPnts - 1);
    pnts.append({UV(size * t, -size * bend * t * (1 - t)), UV()});
  }
  getFace(*sheet, 0)->getFirstLoop()->first()->setEdgePnts(pnts, /*updateEnvelopes=*/true);
  return sheet;
}

TEST(LoopBoundaryPointsTest, OnlyEdgesThatAllowItAreThinned) {
  struct {
    double size;
    int numPnts;
    double bend;
    bool keepsPnts;
    int numExpected;  // of the first side
  } const cases[] = {
      {10, 41, 0, false, 11},   {10, 41, 0.3, false, 11},  // turns much, but little from one point left to the next
      {10, 41, 1, false, 41},   {10, 16, 0, false, 16},   {10, 41, 0, true, 41},
      {0.003, 41, 0, false, 3}, {0.003, 40, 0, false, 3},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<Geometry> const sheet = makeSquare(test.size, test.numPnts, test.bend);
    getFace(*sheet, 0)->setFlag(GF_KEEP_BOUNDARY_POINTS, test.keepsPnts);
    EdgeLoop const* const loop = getFace(*sheet, 0)->getFirstLoop();
    Arr<double[2]> uvs;
    // A step of 4 leaves 11 of 41 points where thinning is allowed. The other three sides have two
    // points each, which makes the 6.
    EXPECT_EQ(loop->appendPnts(&uvs, /*reverse=*/false, /*skipLastPnt=*/false, /*bndPntIncr=*/4,
                               /*useMinNumUVsForShortEdges=*/true),
              test.numExpected + 6);
    EXPECT_TRUE(test.numExpected != 3 || almostEqual(uvs[1][0], test.size / 2));
    // Each of the four sides now drops its last point, so the sum is 4 lower. The array still
    // holds the points of the first call, but the result counts only the added ones.
    EXPECT_EQ(loop->appendPnts(&uvs, false, /*skipLastPnt=*/true, 4, true), test.numExpected + 2);
  }
}

struct Boundary {
  Arr<double[2]> uvs;
  TriInputBndInfo info;

  Boundary(EdgeLoop const* loop, bool reverse) {
    // What is there stays.
    uvs.append(UV(7, 7));
    // The point above needs a record of its own, or the two arrays would be out of step from the
    // start.
    info.m_triInputEdgeSegsOnFace.append({});
    int const numPnts =
        loop->appendPntsWithVirtualEdge(&uvs, reverse, /*skipLastPnt=*/true, /*bndPntIncr=*/1,
                                        /*useMinNumUVsForShortEdges=*/false, /*useVirtualEdges=*/true, &info);
    EXPECT_EQ(numPnts, uvs.size() - 1);
    EXPECT_EQ(info.m_triInputEdgeSegsOnFace.size(), uvs.size());
    EXPECT_EQ(UV(uvs[0]), UV(7, 7));
  }
};

TEST(LoopBoundaryPointsTest, JumpsAtPolesAreBridged) {
  Owner<Geometry> const sector = makeConeSector();
  EdgeLoop const* const loop = getFace(*sector, 0)->getFirstLoop();
  Boundary const boundary(loop, /*reverse=*/false), reversed(loop, /*reverse=*/true);
  ASSERT_EQ(boundary.uvs.size(), 1 + 3 + 17);
  EXPECT_TRUE(boundary.info.m_hasArtificialEdgeSegs);
  // Entry 0 was there before the call. Entries 4 to 20 bridge the jump from 1.5 towards 0 in 17
  // steps, ending at 1.5 / 17, because the point at 0 is left out.
  for (int i = 1; i < boundary.uvs.size(); ++i) {
    TriInputEdgeSegOnFace const& seg = boundary.info.m_triInputEdgeSegsOnFace[i];
    bool const isReal = i <= 3;
    EXPECT_EQ(seg.m_pEdge != nullptr, isReal);
    EXPECT_EQ(seg.m_bIsSingularEdge, !isReal);
    EXPECT_EQ(seg.m_isoDir, isReal ? 0 : 1);
    EXPECT_EQ(seg.m_edgeSegIdx, isReal ? 0 : i - 4);
    EXPECT_TRUE(isReal || almostEqual(boundary.uvs[i][0], 1.5 * (1 - (i - 4) / 17.0)));
    int const opposite = boundary.uvs.size() - i;
    EXPECT_EQ(UV(boundary.uvs[i]), UV(reversed.uvs[opposite]));
    EXPECT_EQ(reversed.info.m_triInputEdgeSegsOnFace[opposite].m_edgeSegIdx, seg.m_edgeSegIdx);
  }
}

TEST(LoopBoundaryPointsTest, RecordsOfOtherLengthAreLeftAlone) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {1, 1})});
  Arr<double[2]> uvs;
  TriInputBndInfo info;
  info.m_triInputEdgeSegsOnFace.append({});
  DbgReportCapture reports;
  // There is one record but no point yet, so the four points are added without records and the
  // mismatch is reported.
  EXPECT_EQ(getFace(*sheet, 0)->getFirstLoop()->appendPntsWithVirtualEdge(&uvs, false, true, 1, false, true, &info), 4);
  EXPECT_EQ(info.m_triInputEdgeSegsOnFace.size(), 1);
  EXPECT_EQ(reports.count("have different sizes"), 1);
}

TEST(LoopBoundaryPointsTest, EdgesRunAsInTheLoop) {
  Owner<Geometry> const box = makeBox();
  for (int i = 0; i < 6; ++i) {
    Face* const face = getFace(*box, i);
    Edge const* const edge = face->getFirstLoop()->first();
    Arr<PntOnEdge> pnts;
    EXPECT_EQ(addPOEToArray(face, edge, /*atStart=*/true, &pnts), ERR_SUCCESS);
    EXPECT_EQ(addPOEToArray(face, edge, /*atStart=*/false, &pnts), ERR_SUCCESS);
    int const side = edge->getSide(face);
    for (int end : {0, 1}) {
      UV uv;
      edge->getEndUV(side, end, uv);
      EXPECT_EQ(UV(pnts[end].m_edgePnt[side]), uv);
      // The edge parameter grows along the loop on side 0 and against it on side 1, where the
      // loop's start has parameter 1.
      EXPECT_EQ(pnts[end].m_edgeParam, side == 0 ? end : 1 - end);
    }
  }
}

TEST(LoopBoundaryPointsTest, LongerOrOpenLoopIsWalked) {
  Owner<Geometry> const sheet = makeSheet({makeCircle(5, 9), makeCircle(3), makeCircle(5, 1, {4, 0})});
  EdgeLoop* const five = getFace(*sheet, 0)->getFirstLoop();
  EdgeLoop *const three = five->nextLoop(), *const otherFive = three->nextLoop();
  auto const choose = [](EdgeLoop const* a, EdgeLoop const* b) {
    int idx;
    EXPECT_EQ(getCheckIdx(a, b, &idx), ERR_SUCCESS);
    return idx;
  };
  EXPECT_EQ(choose(five, three), 0);
  EXPECT_EQ(choose(three, five), 1);
  EXPECT_EQ(choose(five, otherFive), 0);
  // Up to here the longer loop won, and the first argument won a tie. Being open outweighs length.
  three->m_isOpen = true;
  EXPECT_EQ(choose(five, three), 1);
  EXPECT_EQ(choose(three, five), 0);
}

}
