/*
 * Chains of edges that separate the same faces are merged into one edge, and the loops on both
 * sides must stay intact. Some tests first split an edge and merge the pieces again, others start
 * from sheets whose sides are already divided. A helper merges a stretch of a loop, picked by
 * position, and returns the number of edges left, which the tests compare with a simple count.
 * Vertices that a boundary visits twice, open loops and impossible chains mark the limits of what
 * may be merged.
 */
#include "intersection/edgeEditing/MergeEdges.h"

#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeEditing/BoxWithHistory.h"
#include "intersection/edgeEditing/SplitEdges.h"
#include "topology/SampleSolids.h"

namespace {

Arr<Edge*> cutAt(BoxWithHistory& box, std::vector<double> const& params) {
  Arr<PntOnConstEdge> pnts;
  // The parameters refer to the whole edge, so the points are taken before the first cut.
  for (double t : params) pnts.append({box.edge, t, getPntAt(box.edge, t)});
  Arr<Edge*> pieces;
  EXPECT_EQ(splitEdgeManyTimes(box.edge, pnts, box.geom.get(), &pieces), ERR_SUCCESS);
  return pieces;
}

TEST(MergeEdgesTest, DividedEdgesOfAFaceBecomeWhole) {
  for (bool onFront : {false, true}) {
    BoxWithHistory box;
    Arr<Edge*> const pieces = cutAt(box, {0.25, 0.5, 0.75});
    ASSERT_EQ(mergeTopologicallyEquivalentEdgesOfFace(box.geom.get(), onFront ? box.front : box.bottom), ERR_SUCCESS);
    for (Edge const* piece : pieces) EXPECT_FALSE(piece->isActive());
    // The merged edge is the newest one and stands last in the list of the geometry.
    Edge* const merged = box.geom->getEdgeList()[box.geom->allEdgeCount() - 1];
    EXPECT_NEAR(merged->approxLength(), 10, 1e-9);
    // The history names the piece that comes first in the loop of the chosen face. The front runs
    // against the bottom, so of the four pieces it meets the last one first.
    EXPECT_EQ(box.getHist(merged), EdgeHist(MergedEdge, pieces[onFront ? 3 : 0]->getTag(), -1, -1));
    for (Face* face : {box.bottom, box.front}) EXPECT_EQ(getEdgesOf(face).size(), 4);
  }
}

// The upper face comes back to the middle of its straight side, in one loop or with a hole, seen from whichever face the side
// is merged.
TEST(MergeEdgesTest, VerticesWhereABoundaryTouchesItselfStay) {
  // Corners 1 and 7 are both at (2, 0, 0). The edges on either side of corner 1 are in line and
  // separate the same two faces, yet joining them would lose the vertex at which the upper
  // boundary touches itself.
  for (CornerLoops const& upper : {CornerLoops{{0, 1, 2, 3, 7, 4}}, {{0, 1, 2, 3, 4}, {7, 8, 9}}})
    for (int const first : {0, 1}) {
      Owner<Geometry> const sheet = makePolyhedron({{0, 0, 0},
                                                    {2, 0, 0},
                                                    {4, 0, 0},
                                                    {3, 1, 0},
                                                    {1, 1, 0},
                                                    {4, 0, -1},
                                                    {0, 0, -1},
                                                    {2, 0, 0},
                                                    {1.5, 0.5, 0},
                                                    {2.5, 0.5, 0}},
                                                   {upper, {{2, 1, 0, 6, 5}}});
      auto const loops = getLoopTags(*sheet);
      EXPECT_EQ(mergeTopologicallyEquivalentEdgesOfFace(sheet.get(), getFace(*sheet, first)), ERR_SUCCESS);
      // Equal tags before and after show that nothing was merged.
      EXPECT_EQ(getLoopTags(*sheet), loops);
    }
}

TEST(MergeEdgesTest, ArcsStayArcs) {
  Owner<Geometry> const cylinder = makeCylinder();
  Face* const bottom = getFace(*cylinder, 2);
  Edge *const arc = bottom->getFirstLoop()->first(), *second;
  // The old edge stays in use as the first piece, and the rest comes back as the second.
  ASSERT_EQ(arc->split(0.4, getPntAt(arc, 0.4), cylinder.get(), nullptr, &second, /*copyTag=*/false,
                       /*reuseThisAsEdge1=*/true, nullptr, nullptr),
            ERR_SUCCESS);
  Edge* merged;
  ASSERT_EQ(mergeTopologicallyEquivalentEdges(cylinder.get(), bottom, second, arc, /*removeOldEdges=*/true,
                                              /*otherSurf=*/nullptr, /*recomputeOtherSide=*/false, &merged),
            ERR_SUCCESS);
  EXPECT_TRUE(merged->is3DArc());
  EXPECT_NEAR(merged->approxLength(), PI, 0.01);
  // The loops of the other faces are checked too, since the merged arc also bounds a face other
  // than the bottom.
  for (int i = 0; i < 4; ++i) EXPECT_TRUE(getFace(*cylinder, i)->getFirstLoop()->validate(TessEpsCntrl(), nullptr));
}

// Merges the edges from first to last in a ring and tells how many remain there.
int mergeInRing(Geometry* geom, Face* face, int first, int last, Err expected = ERR_SUCCESS) {
  // The positions count from the first edge of the loop at the time of the call, so a second merge
  // has to use the new numbering.
  std::vector<Edge*> const ring = getEdgesOf(face);
  Edge* merged;
  EXPECT_EQ(mergeTopologicallyEquivalentEdges(geom, face, ring[first], ring[last], /*removeOldEdges=*/false,
                                              face->getSurface(), /*recomputeOtherSide=*/false, &merged),
            expected);
  // A failed merge must hand out either no edge or an inactive one.
  EXPECT_EQ(merged && merged->isActive(), expected == ERR_SUCCESS);
  return static_cast<int>(getEdgesOf(face).size());
}

TEST(MergeEdgesTest, OpenLoopsKeepTheirEnds) {
  // Four edges become three when a neighbouring pair is merged, at the start, in the middle or at
  // the end. Merging positions 0 to 2 then leaves one edge, which is both first and last in the
  // loop.
  for (int first : {0, 1, 2}) {
    Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {1, 1})});
    Face* const face = getFace(*sheet, 0);
    face->getFirstLoop()->m_isOpen = true;
    EXPECT_EQ(mergeInRing(sheet.get(), face, first, first + 1), 3);
    EXPECT_EQ(mergeInRing(sheet.get(), face, 0, 2), 1);
    EXPECT_EQ(face->getFirstLoop()->first(), face->getFirstLoop()->last());
  }
}

TEST(MergeEdgesTest, BadChainsStayLinked) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {1, 1})}), box = makeBox();
  Face* const face = getFace(*sheet, 0);
  face->getFirstLoop()->m_isOpen = true;
  // Going from position 2 to 0 would lead across the gap of the open loop.
  EXPECT_EQ(mergeInRing(sheet.get(), face, 2, 0, ERR_FAILURE), 4);
  // Neighbouring edges of a box face have different faces behind them, so they can't become one
  // edge.
  EXPECT_EQ(mergeInRing(box.get(), getFace(*box, 0), 0, 1, ERR_BAD_ARGUMENTS), 4);
}

TEST(MergeEdgesTest, LongChainsAreMerged) {
  Owner<Geometry> const sheet = makeSheet({divideSides(makeRectangle({0, 0}, {1, 1}), 3000)});
  // The ring has 4 * 3000 = 12000 edges. Positions 0 to 11000 are 11001 of them, so 999 remain
  // besides the merged one.
  EXPECT_EQ(mergeInRing(sheet.get(), getFace(*sheet, 0), 0, 11000), 1000);
}

TEST(MergeEdgesTest, AChainMayBeAllOfTheOtherLoop) {
  // A triangle that touches the boundary around it in one corner.
  Owner<Geometry> const sheet = makePolyhedron({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}, {2, 1, 0}, {1, 2, 0}},
                                               {{{0, 1, 2, 3, 0, 5, 4}}, {{0, 4, 5}}});
  Face *const outside = getFace(*sheet, 0), *const triangle = getFace(*sheet, 1);
  // The outer loop has seven edges, and positions 4 to 6 are the ones from corner 0 by 5 and 4
  // back to 0. Three become one, which leaves five, and the triangle keeps a single closed edge,
  // shared with the outer loop.
  EXPECT_EQ(mergeInRing(sheet.get(), outside, 4, 6), 5);
  ASSERT_EQ(getEdgesOf(triangle).size(), 1);
  EXPECT_EQ(getEdgesOf(triangle)[0], outside->getFirstLoop()->last());
}

}
