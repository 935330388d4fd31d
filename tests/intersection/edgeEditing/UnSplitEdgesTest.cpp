/*
 * Checks that cuts made by splitToTopologicallyEquivalentEdges can be taken back with the help of
 * the history. cutOut makes such a cut and unSplit takes back those of the whole box in one call.
 * The count of active edges tells what happened: 12 when the sources are back, 14 while one edge
 * is still in three pieces.
 */
#include "intersection/edgeEditing/UnSplitEdges.h"

#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeEditing/BoxWithHistory.h"
#include "intersection/edgeEditing/SplitEdges.h"

namespace {

// The parameters run along the loop of the bottom, so the edge has to border that face. Only the
// piece for the interval is returned, and the rest stays in the box as gaps.
Edge* cutOut(BoxWithHistory& box, Edge* edge, double start, double end) {
  Arr<double[2]> intervals;
  intervals.append(UV(start, end));
  Arr<Edge*> pieces;
  EXPECT_EQ(splitToTopologicallyEquivalentEdges(box.geom.get(), edge, box.bottom, &intervals, /*pnts=*/nullptr,
                                                /*mergeTol=*/1e-3, &pieces, /*gapEdges=*/nullptr, /*copyTag=*/false),
            ERR_SUCCESS);
  return pieces[0];
}

Err unSplit(BoxWithHistory& box, bool isStrict = true) {
  Arr<GBRep*> breps;
  breps.append(box.geom.get());
  // Options as constructed are the lenient way, and passing null is the strict one.
  unSplitAllEdgesPreviouslySplitWithSplitToTopologicallyEquivalentEdgesOptions const lenient;
  return unSplitAllEdgesPreviouslySplitWithSplitToTopologicallyEquivalentEdges(&box.generator, breps,
                                                                               isStrict ? nullptr : &lenient);
}

TEST(UnSplitEdgesTest, SourcesTakeTheirPlacesAgain) {
  BoxWithHistory box;
  // Having no cuts to take back is a success.
  EXPECT_EQ(unSplit(box), ERR_SUCCESS);
  // Taken before the cuts, because the edge after is cut as well and has to return as the same
  // object.
  Edge *const before = box.edge->prev(box.bottom), *const after = box.edge->next(box.bottom);
  Edge* const piece = cutOut(box, box.edge, 0.3, 0.6);
  // Cuts a piece again, so the way back leads over two steps. The three cuts raise the count from
  // 12 to 14, 15 and 16.
  cutOut(box, piece, 0.5, 1);
  cutOut(box, after, 0, 0.5);
  ASSERT_EQ(unSplit(box), ERR_SUCCESS);
  // The pieces are removed from the geometry, not just made inactive.
  EXPECT_EQ(box.geom->allEdgeCount(), 12);
  EXPECT_EQ(box.countActiveEdges(), 12);
  box.expectChain({before, box.edge, after});
}

TEST(UnSplitEdgesTest, OtherKeysAndRingsOfTagsStopTheWork) {
  std::vector<std::pair<int, EdgeHist>> const histories[] = {
      {{101, {GridEdge, 1, 2, 3}}}, {{101, {SplitEdge, 102, 0, -1}}, {102, {SplitEdge, 101, 0, -1}}}};
  for (auto const& history : histories) {
    BoxWithHistory box;
    for (auto const& [tag, hist] : history) box.generator.appendEdgeHist(tag, hist);
    cutOut(box, box.edge, 0.3, 0.6);
    EXPECT_EQ(unSplit(box), ERR_FAILURE);
    // A failure leaves the cut as it was, with 11 untouched edges and 3 pieces.
    EXPECT_EQ(box.countActiveEdges(), 14);
  }
}

TEST(UnSplitEdgesTest, OtherKeysMayBePassedOver) {
  BoxWithHistory box;
  box.generator.appendEdgeHist(101, {GridEdge, 1, 2, 3});
  cutOut(box, box.edge, 0.3, 0.6);
  EXPECT_EQ(unSplit(box, /*isStrict=*/false), ERR_SUCCESS);
  EXPECT_EQ(box.countActiveEdges(), 12);
}

TEST(UnSplitEdgesTest, PiecesWithTheTagOfTheirSourceStay) {
  BoxWithHistory box;
  // With the tag of its source the piece can no longer be told from it by tag, so the call fails
  // and the three pieces remain.
  takeOverTag(*box.geom, cutOut(box, box.edge, 0.3, 0.6), *box.edge);
  EXPECT_EQ(unSplit(box), ERR_FAILURE);
  EXPECT_EQ(box.countActiveEdges(), 14);
}

}
