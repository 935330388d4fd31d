/*
 * Checks how Edge::split divides an edge: where the cut lies, how many points each piece gets,
 * which tags the pieces carry and how the loops of both faces take them up. The regular cases run
 * through checkSplit, which builds a fresh box, cuts the edge shared by two of its faces and
 * compares the result on both sides. The other tests cover cuts too near an end, an inactive face,
 * an edge without a geometry and a search in a loop that has chains.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "topology/PntWithinState.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

// A box of side 10 whose front and bottom share an edge with that many points.
struct BoxWithEdge {
  // Members are initialised in this order and each step needs the one before: the faces come from
  // geom, the edge from front. oldTag is read before any split, so it stays the tag of the uncut
  // edge.
  Owner<Geometry> geom = makeBox({10, 10, 10});
  LocalGeomGenerator generator;
  Face *bottom = getFace(*geom, 0), *front = getFace(*geom, 2);
  Edge* edge = front->getFirstLoop()->first();
  int const oldTag = edge->getTag();

  explicit BoxWithEdge(int numPnts) {
    geom->setCurGeomGenerator(&generator);
    Arr<EdgePnt> pnts;
    // With 10 points the places are 0, 1/9 and so on up to 1. They are evaluated on the edge as it
    // was and replace its points only after the loop. numPnts must be at least 2, since 1 would
    // give 0 / 0.
    for (int i = 0; i < numPnts; ++i) pnts.append(getPnt(i / (numPnts - 1.0)));
    edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  }
  EdgePnt getPnt(double t) const {
    EdgePnt pnt;
    EXPECT_EQ(edge->evalUV(t, &pnt), ERR_SUCCESS);
    return pnt;
  }
  Err split(double t, Edge** first, Edge** second, bool copyTag = false, bool reuse = false) {
    return edge->split(t, getPnt(t), geom.get(), first, second, copyTag, reuse, nullptr, nullptr);
  }
};

int countEdges(Face const* face) {
  int count = 0;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) ++count;
  return count;
}

struct SplitCase {
  int numPnts;
  double t;
  bool copyTag, reuse;
  int numPntsOfFirst, numPntsOfSecond;
};

void checkSplit(SplitCase const& test) {
  SCOPED_TRACE(testing::Message() << test.numPnts << " points at " << test.t);
  BoxWithEdge box(test.numPnts);
  // The edge of a box is straight; the mark is set by hand to see that both pieces inherit it.
  box.edge->m_edgeFlags |= EF_ARC;
  // Taken before the split: with reuse the edge itself becomes the first piece, and the same t
  // would then mean another place.
  EdgePnt const pnt = box.getPnt(test.t);
  Edge *first, *second;
  ASSERT_EQ(box.split(test.t, &first, &second, test.copyTag, test.reuse), ERR_SUCCESS);
  EXPECT_EQ(first == box.edge, test.reuse);
  EXPECT_EQ(box.edge->isActive(), test.reuse);
  EXPECT_EQ(first->numPnts(), test.numPntsOfFirst);
  EXPECT_EQ(second->numPnts(), test.numPntsOfSecond);
  EXPECT_TRUE(first->is3DArc() && second->is3DArc());
  for (int side : {0, 1}) {
    EXPECT_EQ(UV(first->m_last[side]), UV(pnt[side]));
    EXPECT_EQ(UV(second->m_first[side]), UV(pnt[side]));
    Face* const face = first->getFace(side);
    // Each face had four edges, and one of them is now two.
    EXPECT_EQ(countEdges(face), 5);
    // The two loops pass the shared edge in opposite directions, so one meets first and then
    // second, the other second and then first.
    EXPECT_EQ(side == 0 ? first->next(face) : second->next(face), side == 0 ? second : first);
    EXPECT_TRUE(face->getFirstLoop()->validate(TessEpsCntrl(), nullptr));
  }
  // The generator gives equal histories equal ids, so asking after the split yields the tags that
  // new pieces got. The third entry, 0 or 1, tells the pieces apart.
  int const firstTag = box.generator.getEdgeId({SplitEdge, box.oldTag, 0, -1});
  int const secondTag = box.generator.getEdgeId({SplitEdge, box.oldTag, 1, -1});
  // Reuse keeps the old tag on the first piece only, while copyTag puts it on both.
  EXPECT_EQ(first->getTag(), test.copyTag || test.reuse ? box.oldTag : firstTag);
  EXPECT_EQ(second->getTag(), test.copyTag ? box.oldTag : secondTag);
}

TEST(EdgeSplittingTest, PiecesReplaceTheEdgeInBothLoops) {
  checkSplit({2, 0.3, false, false, 2, 2});
  checkSplit({2, 0.3, true, false, 2, 2});
  checkSplit({2, 0.3, false, true, 2, 2});
  checkSplit({2, 1e-9, false, false, 2, 2});
  checkSplit({2, 0.999999999, true, true, 2, 2});
}

TEST(EdgeSplittingTest, PiecesAreAsDenseAsTheEdge) {
  // The cut at 0.5 lies between points 4 (4/9) and 5 (5/9), so each piece has five old points and
  // the cut itself, which makes 6.
  checkSplit({10, 0.5, false, false, 6, 6});
  checkSplit({10, 0.5, true, false, 6, 6});
  checkSplit({10, 0.5, false, true, 6, 6});
  // The cut lies before point 1 (1/9). The second piece has nine old points and the cut, which
  // makes 10; the first has only its start and the cut, yet 3 are expected, so one is put in
  // between.
  checkSplit({10, 0.01, false, false, 3, 10});
}

TEST(EdgeSplittingTest, EndsAreRefused) {
  BoxWithEdge box(2);
  int const numEdges = box.geom->allEdgeCount();
  // The inner two values are 0.5e-9 from an end, whereas the 1e-9 used further up is still
  // accepted. A refused cut must leave the outputs and the geometry as they were.
  for (double t : {0.0, 0.5e-9, 0.9999999995, 1.0}) {
    Edge *first = nullptr, *second = nullptr;
    EXPECT_EQ(box.split(t, &first, &second), 9);
    EXPECT_EQ(first, nullptr);
  }
  EXPECT_EQ(box.geom->allEdgeCount(), numEdges);
  EXPECT_EQ(countEdges(box.front), 4);
}

TEST(EdgeSplittingTest, InactiveFacesKeepTheOldEdge) {
  BoxWithEdge box(2);
  box.bottom->setFlag(GF_ACTIVE, false);
  Edge *first, *second;
  ASSERT_EQ(box.split(0.5, &first, &second), ERR_SUCCESS);
  EXPECT_EQ(countEdges(box.front), 5);
  EXPECT_EQ(countEdges(box.bottom), 4);
  EXPECT_NE(box.edge->getLoop(box.bottom), nullptr);
}

TEST(EdgeSplittingTest, PiecesWithoutGeometryHaveNoTag) {
  Edge edge(nullptr, nullptr, nullptr, nullptr, /*flip=*/false, /*is3DArc=*/false);
  DbgReportCapture reports;
  Edge *first, *second;
  ASSERT_EQ(edge.split(0.5, {}, nullptr, &first, &second, false, false, nullptr, nullptr), ERR_SUCCESS);
  EXPECT_EQ(reports.get().size(), 0);
  EXPECT_TRUE(first->getTag() == -1 && second->getTag() == -1 && first->numPnts() == 0);
  // No geometry was passed in that could own the pieces.
  delete first;
  delete second;
}

TEST(EdgeSplittingTest, PointsAreFoundOnPiecesInChains) {
  Owner<Geometry> const sheet = makeSheet({divideSides(makeRectangle({0, 0}, {10, 10}), 10)});
  Face* const face = getFace(*sheet, 0);
  // The chains must exist before the cut, so that the search below goes through chains which had
  // to take up the new piece.
  face->updateEnvelopeOptimizeLoopChains(/*changed=*/nullptr);
  Edge *const edge = face->getFirstLoop()->first(), *second;
  EdgePnt pnt;
  ASSERT_EQ(edge->evalUV(0.5, &pnt), ERR_SUCCESS);
  ASSERT_EQ(edge->split(0.5, pnt, sheet.get(), nullptr, &second, false, /*reuse=*/true, nullptr, nullptr), ERR_SUCCESS);
  // The first edge runs from u = 0 to 1 and is cut at 0.5, so one place lies on each piece.
  for (double u : {0.25, 0.75}) {
    GEdge const* found;
    EXPECT_EQ(face->getFirstLoop()->pntWithin(UV(u, 0), 1e-6, &found, nullptr, nullptr, nullptr), PNT_ON_BOUNDARY);
    EXPECT_EQ(found, u < 0.5 ? edge : second);
  }
}

}
