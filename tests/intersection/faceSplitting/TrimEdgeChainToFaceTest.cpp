/*
 * Cuts chains of lines and arcs at the boundary of a face and checks how the pieces are sorted
 * into inside, outside and along the boundary. A piece can come back as a chain of pre-edges, as
 * edges in the geometry or as both, and the table of cases holds the edge lengths to expect. The
 * same table serves the check that just tells whether a curve crosses the boundary or runs along
 * it. Further tests cover outputs that are not asked for, failures, and faces on a cylinder.
 */
#include "intersection/faceSplitting/TrimEdgeChainToFace.h"

#include "history/HistTypes.h"
#include "intersection/edgeCrossings/EdgeDataCache.h"
#include "intersection/faceSplitting/CurvesOnSheet.h"
#include "pictor/curves/analytic/GArc.h"

namespace {

// A square with a notch in its upper side, from x = 1 to x = 3 down to y = 2.
std::vector<UV> makeNotchedSquare() { return {{0, 0}, {4, 0}, {4, 4}, {3, 4}, {3, 2}, {1, 2}, {1, 4}, {0, 4}}; }

using Lengths = std::vector<std::vector<double>>;

// Gives one list for each piece, with one length for each of its edges. Lengths are rounded to six
// decimals so that whole tables compare with ==.
Lengths getLengths(Arr<Arr<Edge*>> const& pieces) {
  Lengths lengths;
  for (Arr<Edge*> const& piece : pieces) {
    lengths.emplace_back();
    for (Edge const* edge : piece) lengths.back().push_back(std::round(edge->approxLength() * 1e6) / 1e6);
  }
  return lengths;
}

// The outer list counts pieces, the inner one their edges: {{1}, {1}} is two pieces of one edge,
// {{1, 1}} one piece with a corner in it.
struct TrimCase {
  char const* name;
  std::vector<UV> corners;
  Lengths inside, outside, along;
};

// At y = 3 the notch takes x = 1 to 3 out of the face, so a line from 0 to 4 falls into 1 inside,
// 2 outside and 1 inside. A corner that touches the bottom of the notch at (2, 2) parts the chain
// although both sides lie inside, each sqrt(5) = 2.236068 long. The last chain follows the left
// side for 2 + 2 and then crosses the face over sqrt(17) = 4.123106.
TrimCase const TRIM_CASES[] = {
    {"through the face", {{0, 1}, {2, 1}, {4, 1}}, {{2, 2}}, {}, {}},
    {"over the notch", {{0, 3}, {4, 3}}, {{1}, {1}}, {{2}}, {}},
    {"over the notch, with a corner in it", {{0, 3}, {2, 3}, {4, 3}}, {{1}, {1}}, {{1, 1}}, {}},
    {"along the bottom of the notch", {{0, 2}, {4, 2}}, {{1}, {1}}, {}, {{2}}},
    {"a corner on the boundary", {{0, 1}, {2, 2}, {4, 1}}, {{2.236068}, {2.236068}}, {}, {}},
    {"along the boundary, then away from it", {{0, 4}, {0, 2}, {0, 0}, {4, 1}}, {{4.123106}}, {}, {{2}, {2}}},
};

TEST(TrimEdgeChainToFaceTest, ChainsAreCutWhereTheyMeetTheBoundary) {
  for (TrimCase const& c : TRIM_CASES) {
    for (bool oldRules : {false, true}) {
      SCOPED_TRACE(testing::Message() << c.name << (oldRules ? ", old rules" : ""));
      SheetWithHistory sheet({makeNotchedSquare()});
      Owner<PreEdgeChain> const chain = sheet.makeChain(c.corners);
      ASSERT_TRUE(chain);
      Arr<Arr<Edge*>> edges[3];
      OwnerArr<PreEdgeChain> chains[3];
      // The keys are addresses of edges, and each round makes its own sheet, so the cache must not
      // outlive the round.
      crs::Map<Edge const*, EdgeDataCache> cache;
      ASSERT_EQ(trimEdgeChainToFaceBndy(chain.get(), sheet.face, sheet.getTols(), &chains[0], &chains[1], &chains[2],
                                        /*append=*/false, &edges[0], &edges[1], &edges[2], sheet.geom.get(),
                                        SplitFaceProjEdge, -1, oldRules, &cache),
                ERR_SUCCESS);
      EXPECT_EQ(getLengths(edges[0]), c.inside);
      EXPECT_EQ(getLengths(edges[1]), c.outside);
      EXPECT_EQ(getLengths(edges[2]), c.along);
      for (int category = 0; category < 3; ++category) {
        // Chains and edges are parallel, and the loop below uses one index for both.
        ASSERT_EQ(chains[category].size(), edges[category].size());
        for (int i = 0; i < chains[category].size(); ++i) {
          EXPECT_EQ(chains[category][i]->m_preEdges.size(), edges[category][i].size());
          // The chains of the table start and end on the boundary, so both ends of each piece lie
          // on an edge, not just those made by a cut.
          for (PntOnEdge const& end : chains[category][i]->m_pntsOnEdge) EXPECT_TRUE(end.m_pEdge);
        }
      }
    }
  }
}

// The direction at the crossing tells nothing, and most of the edge lies on the other side of the boundary than the piece.
TEST(TrimEdgeChainToFaceTest, PiecesThatLeaveAlongTheBoundaryGoByTheirMiddle) {
  // The line falls by 0.001 per unit and crosses the side y = 0 at x = 30. From there to x = 40 it
  // runs outside, at most 0.01 below that side; then the face widens down to y = -10 and the line
  // is inside again. That makes two pieces inside and one outside.
  SheetWithHistory const sheet({{{0, 0}, {40, 0}, {40, -10}, {100, -10}, {100, 10}, {0, 10}}});
  Owner<PreEdgeChain> const chain = sheet.makeChain({{0, 0.03}, {100, -0.07}});
  ASSERT_TRUE(chain);
  for (bool oldRules : {false, true}) {
    OwnerArr<PreEdgeChain> inside, outside;
    ASSERT_EQ(trimEdgeChainToFaceBndy(chain.get(), sheet.face, sheet.getTols(), &inside, &outside, nullptr,
                                      /*append=*/false, nullptr, nullptr, nullptr, /*geom=*/nullptr, -1, -1, oldRules,
                                      /*edgeCache=*/nullptr),
              ERR_SUCCESS);
    EXPECT_EQ(inside.size(), 2);
    EXPECT_EQ(outside.size(), 1);
  }
}

TEST(TrimEdgeChainToFaceTest, OnlyWhatIsAskedForStays) {
  SheetWithHistory sheet({makeNotchedSquare()});
  Owner<PreEdgeChain> const chain = sheet.makeChain({{0, 3}, {2, 3}, {4, 3}});
  // Appends, so that the second call shows whether results of the first are kept.
  auto const trim = [&](OwnerArr<PreEdgeChain>* outsideChains, Arr<Arr<Edge*>>* insideEdges) {
    return trimEdgeChainToFaceBndy(chain.get(), sheet.face, sheet.getTols(), nullptr, outsideChains, nullptr,
                                   /*append=*/true, insideEdges, nullptr, nullptr, sheet.geom.get(), SplitFaceProjEdge,
                                   -1, /*intersectFlag=*/false, /*edgeCache=*/nullptr);
  };
  int const numBefore = sheet.geom->allEdgeCount();
  OwnerArr<PreEdgeChain> outside;
  EXPECT_EQ(trim(&outside, nullptr), ERR_SUCCESS);
  // Chains alone were asked for, so no edge may stay in the geometry.
  EXPECT_EQ(sheet.geom->allEdgeCount(), numBefore);
  ASSERT_EQ(outside.size(), 1);
  // Without edges that last, a piece has the tag of its curve.
  EXPECT_EQ(outside[0]->m_preEdges[0].m_tag, 7);
  EXPECT_EQ(outside[0]->m_preEdges[1].m_tag, 8);

  Arr<Arr<Edge*>> inside;
  EXPECT_EQ(trim(&outside, &inside), ERR_SUCCESS);
  // One piece from each call.
  EXPECT_EQ(outside.size(), 2);
  // The two inside pieces have one edge each. The outside piece was asked for as a chain alone and
  // adds none.
  EXPECT_EQ(sheet.geom->allEdgeCount(), numBefore + 2);
  // A new edge is not linked to others yet: it is its own successor on the face.
  for (Arr<Edge*> const& piece : inside) EXPECT_EQ(piece[0]->next(sheet.face), piece[0]);
}

TEST(TrimEdgeChainToFaceTest, FailuresLeaveNoEdges) {
  SheetWithHistory sheet({makeNotchedSquare()});
  Owner<PreEdgeChain> const chain = sheet.makeChain({{0, 3}, {2, 3}, {4, 3}});
  // Provokes the failure at the side that the chain reaches last.
  sheet.geom->getEdgeList()[1]->m_edgeFlags &= ~EF_LAST;  // x = 4, where the second edge ends
  int const numBefore = sheet.geom->allEdgeCount();
  Arr<Arr<Edge*>> inside;
  EXPECT_EQ(
      trimEdgeChainToFaceBndy(chain.get(), sheet.face, sheet.getTols(), nullptr, nullptr, nullptr,
                              /*append=*/false, &inside, nullptr, nullptr, sheet.geom.get(), SplitFaceProjEdge, -1,
                              /*intersectFlag=*/false, /*edgeCache=*/nullptr),
      ERR_FAILURE);
  EXPECT_TRUE(inside.empty());
  EXPECT_EQ(sheet.geom->allEdgeCount(), numBefore);
}

TEST(TrimEdgeChainToFaceTest, CurvesThatCrossTheBoundaryAreRecognised) {
  SheetWithHistory const sheet({makeNotchedSquare()});
  for (TrimCase const& c : TRIM_CASES) {
    SCOPED_TRACE(c.name);
    // Both start as true, so a chain that stays inside, such as the first of the table, shows that
    // they are reset.
    bool crosses = true, runsAlong = true;
    EXPECT_EQ(checkForTransverseIntersections(makeOpenChain(c.corners).get(), sheet.face, sheet.getTols(), &crosses,
                                              &runsAlong),
              ERR_SUCCESS);
    // Crossing takes a piece on either side. The chain along the bottom of the notch has pieces
    // inside and along the boundary but none outside, so it does not cross.
    EXPECT_EQ(crosses, !c.inside.empty() && !c.outside.empty());
    EXPECT_EQ(runsAlong, !c.along.empty());
  }
}

TEST(TrimEdgeChainToFaceTest, ChainsAreFoundOnBothHalvesOfACylinder) {
  Owner<Geometry> const cylinder = makeCylinder(/*radius=*/2, /*height=*/3);
  for (int half : {0, 1}) {
    SCOPED_TRACE(half);
    // Half 0 gets the arc from 0 to PI and half 1 the one from PI to 2 PI, so each arc spans its
    // own face and has to come back as a single inside piece.
    double const angles[2] = {half * PI, (half + 1) * PI};
    CurveLoop loop(/*open=*/true);
    loop.append(new GArc(XYZ(0, 0, 1), 2, XYZ(1, 0, 0), XYZ(0, 1, 0), angles, 7));
    Face* const face = getFace(*cylinder, half);
    Owner<PreEdgeChain> chain;
    ASSERT_EQ(makePreEdgeChainFromCurveLoop(&loop, face, cylinder->getTessEpsCntrl(), &chain, nullptr), ERR_SUCCESS);
    OwnerArr<PreEdgeChain> inside, outside, along;
    ASSERT_EQ(trimEdgeChainToFaceBndy(chain.get(), face, cylinder->getTessEpsCntrl(), &inside, &outside, &along,
                                      /*append=*/false, nullptr, nullptr, nullptr, /*geom=*/nullptr, -1, -1,
                                      /*intersectFlag=*/false, /*edgeCache=*/nullptr),
              ERR_SUCCESS);
    EXPECT_EQ(inside.size(), 1);
    EXPECT_EQ(outside.size() + along.size(), 0);
  }
}

}
