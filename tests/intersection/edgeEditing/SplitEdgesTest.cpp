/*
 * Checks two ways of cutting an edge, the points taken over for a part of an edge, and the way
 * back from a piece to its source. splitEdgeManyTimes keeps the given edge as the first piece,
 * while splitToTopologicallyEquivalentEdges makes it inactive and puts new edges in its place.
 * Both record in the history where a piece came from, and findOrigEdgeForSplitEdge follows such
 * records. The cutting tests use a fresh BoxWithHistory, whose edge is 10 long and lies between
 * the bottom and the front.
 */
#include "intersection/edgeEditing/SplitEdges.h"

#include "intersection/edgeEditing/BoxWithHistory.h"

namespace {

TEST(SplitEdgesTest, EdgesAreCutAtPoints) {
  BoxWithHistory box;
  Arr<PntOnConstEdge> pnts;
  for (double t : {0.25, 0.5, 0.75}) pnts.append({box.edge, t, getPntAt(box.edge, t)});
  Arr<Edge*> pieces;
  ASSERT_EQ(splitEdgeManyTimes(box.edge, pnts, box.geom.get(), &pieces), ERR_SUCCESS);
  ASSERT_EQ(pieces.size(), 4);
  EXPECT_EQ(pieces[0], box.edge);
  for (Edge const* piece : pieces) EXPECT_NEAR(piece->approxLength(), 2.5, 1e-9);
  // The records form a chain: each new piece names the tag of the piece before it, not that of the
  // first edge, together with its own number. Piece 2 thus names piece 1 and carries the number 2.
  for (int i = 1; i < 4; ++i)
    EXPECT_EQ(box.getHist(pieces[i]), EdgeHist(MultiplySplitEdge, pieces[i - 1]->getTag(), i, -1));
  // The box has 12 edges, and three cuts add three.
  EXPECT_EQ(box.countActiveEdges(), 15);
  for (Face* face : {box.bottom, box.front}) EXPECT_EQ(getEdgesOf(face).size(), 7);
  box.expectChain({pieces.begin(), pieces.end()});

  // Without points the edge is its own single piece. The array still holds the four old pieces, so
  // this also shows that it is emptied first.
  ASSERT_EQ(splitEdgeManyTimes(pieces[1], {}, box.geom.get(), &pieces), ERR_SUCCESS);
  EXPECT_EQ(pieces.size(), 1);
}

TEST(SplitEdgesTest, PointsAtEndsAndOutOfOrderAreRefused) {
  // In turn: falling parameters, a repeated one, one too close to the start, and one at the end.
  for (std::vector<double> const& params : {std::vector<double>{0.5, 0.25}, {0.5, 0.5}, {1e-6}, {0.3, 1}}) {
    BoxWithHistory box;
    Arr<PntOnConstEdge> pnts;
    for (double t : params) pnts.append({box.edge, t, getPntAt(box.edge, t)});
    // Holds one entry beforehand, so that being empty afterwards shows that the refused call
    // cleared it.
    Arr<Edge*> pieces(1);
    EXPECT_EQ(splitEdgeManyTimes(box.edge, pnts, box.geom.get(), &pieces), ERR_BAD_ARGUMENTS);
    EXPECT_TRUE(pieces.empty());
    // Cuts made before the refused point stay. With 0.5 and 0.25 the first cut is done and 12
    // edges become 13, while the single point 1e-6 leaves 12.
    EXPECT_EQ(box.countActiveEdges(), 11 + params.size());
  }
}

struct IntervalCase {
  std::vector<std::array<double, 2>> intervals;  // along the loop
  std::vector<double> lengths;                   // of the pieces, along the loop
  std::vector<int> intervalPieces;               // which of them belong to intervals
};

// Runs one case as seen from the bottom or from the front. The front's loop passes the edge
// against its stored direction, so parameters and piece numbers are turned round there.
void checkIntervals(IntervalCase const& test, bool onFront, bool withPnts) {
  SCOPED_TRACE(testing::Message() << test.lengths.size() << " pieces" << (onFront ? " on the front" : ""));
  BoxWithHistory box;
  int const tag = box.edge->getTag();
  Face* const face = onFront ? box.front : box.bottom;
  Arr<double[2]> intervals;
  Arr<intervalPnts> pnts;
  for (auto const& interval : test.intervals) {
    intervals.append(interval.data());
    // An interval from 0.3 to 0.6 along the front's loop lies between 0.7 and 0.4 on the stored
    // edge.
    auto const toStored = [&](double s) { return onFront ? 1 - s : s; };
    pnts.append({getPntAt(box.edge, toStored(interval[0])), getPntAt(box.edge, toStored(interval[1]))});
  }
  Arr<Edge*> intervalEdges, gapEdges;
  ASSERT_EQ(splitToTopologicallyEquivalentEdges(box.geom.get(), box.edge, face, &intervals, withPnts ? &pnts : nullptr,
                                                /*mergeTol=*/1e-3, &intervalEdges, &gapEdges, /*copyTag=*/false),
            ERR_SUCCESS);
  EXPECT_FALSE(box.edge->isActive());

  int const numPieces = static_cast<int>(test.lengths.size());
  std::vector<Edge*> ring = getEdgesOf(face), pieces;
  // A piece lies between the same two faces as the cut edge, which still knows them although it is
  // inactive.
  for (Edge* edge : ring)
    if (edge->commonFace(box.edge) && edge->getOtherFace(face) == box.edge->getOtherFace(face)) pieces.push_back(edge);
  ASSERT_EQ(pieces.size(), numPieces);
  // The ring of the bottom may start in the midst of the pieces.
  while (pieces[0]->prev(face) == pieces.back()) std::rotate(pieces.begin(), pieces.begin() + 1, pieces.end());
  for (int i = 0; i < numPieces; ++i) {
    EXPECT_NEAR(pieces[i]->approxLength(), test.lengths[i], 1e-3);
    // Numbers in the history follow the stored direction. Of three pieces on the front, the first
    // along the loop has number 2.
    EXPECT_EQ(box.getHist(pieces[i]), EdgeHist(SplitEdge, tag, onFront ? numPieces - 1 - i : i, -1));
    EXPECT_EQ(findOrigEdgeForSplitEdge(&box.generator, pieces[i]->getTag()), tag);
  }
  EXPECT_EQ(intervalEdges.size(), test.intervalPieces.size());
  for (int i = 0; i < intervalEdges.size(); ++i) EXPECT_EQ(intervalEdges[i], pieces[test.intervalPieces[i]]);
  // Each piece is either an interval or a gap. The interval from 0.3 to 0.6 leaves two gaps among
  // three pieces.
  EXPECT_EQ(gapEdges.size(), numPieces - intervalEdges.size());
  EXPECT_EQ(box.countActiveEdges(), 11 + numPieces);
  // The chain is checked in the stored direction, so the order along the front's loop has to be
  // undone first.
  if (onFront) std::reverse(pieces.begin(), pieces.end());
  box.expectChain(pieces);
}

TEST(SplitEdgesTest, IntervalsBecomeEdges) {
  // Gaps below the merge tolerance of 1e-3 vanish. The gap before 0.00001 is 10 * 0.00001 = 1e-4
  // long, so the second case yields one piece of length 10. In the last case the gap after 0.2
  // closes in the same way, while the one from 0.5 to 0.9 becomes a piece of length 4.
  IntervalCase const cases[] = {
      {{{0, 1}}, {10}, {0}},
      {{{0.00001, 0.99999}}, {10}, {0}},
      {{{0.3, 0.6}}, {3, 3, 4}, {1}},
      {{{0, 0.2}, {0.20001, 0.5}, {0.9, 1}}, {2, 3, 4, 1}, {0, 1, 3}},
  };
  for (IntervalCase const& test : cases)
    for (bool onFront : {false, true})
      for (bool withPnts : {false, true}) checkIntervals(test, onFront, withPnts);
}

TEST(SplitEdgesTest, RangesAreAsDenseAsTheEdge) {
  // With 11 points the spacing is 0.1, so the range from 0 to 0.5 holds 6 of them. The range from
  // 0.5 to 0.501 has none inside and still gets 3 points, whereas an edge of 2 points gives just
  // its ends.
  struct {
    int numPnts;
    double t0, t1;
    int expected;
  } const cases[] = {{2, 0, 1, 2}, {11, 0, 0.5, 6}, {11, 0.5, 0.501, 3}, {11, 0, 1, 11}};
  for (auto const& test : cases) {
    BoxWithHistory box;
    Arr<EdgePnt> pnts, range;
    for (int i = 0; i < test.numPnts; ++i) pnts.append(getPntAt(box.edge, i / (test.numPnts - 1.0)));
    box.edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
    EXPECT_EQ(tessellateEdgeParamRange(box.edge, test.t0, getPntAt(box.edge, test.t0), test.t1,
                                       getPntAt(box.edge, test.t1), &range),
              ERR_SUCCESS);
    EXPECT_EQ(range.size(), test.expected);
  }
}

TEST(SplitEdgesTest, SourcesAreFoundAcrossCutsAlone) {
  LocalGeomGenerator generator;
  generator.getGeomTableForWrite()->reserveId(10);
  generator.appendEdgeHist(5, {SplitEdge, 4, 0, -1});
  generator.appendEdgeHist(4, {SplitEdge, 3, 1, -1});
  generator.appendEdgeHist(7, {SplitEdge, 6, 0, -1});
  generator.appendEdgeHist(6, {GridEdge, 1, 0, -1});
  generator.appendEdgeHist(8, {SplitEdge, 9, 0, -1});
  generator.appendEdgeHist(9, {SplitEdge, 8, 0, -1});
  // Tag 5 leads over 4 to 3, which has no record and is the source. Tag 2 has none either and is
  // its own source. Tag 7 leads to 6, which arose in another way, and 8 and 9 name each other, so
  // both searches end with -1.
  struct {
    int tag, source;
  } const cases[] = {{2, 2}, {5, 3}, {7, -1}, {8, -1}};
  for (auto const& test : cases) EXPECT_EQ(findOrigEdgeForSplitEdge(&generator, test.tag), test.source);
}

}
