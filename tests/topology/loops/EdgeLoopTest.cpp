/*
 * Works on the ring that a loop node and its edges form, in which an edge has links for each of
 * its two sides. getRing and getCorners read a ring in full, and the tests compare them before and
 * after edges are inserted, removed, turned, exchanged or moved to another face. A second group
 * looks at chains, runs of consecutive edges with an envelope, which let a query pass over distant
 * parts of long loops and must be dropped once the ring changes. The last test covers the
 * artificial edge at the apex of a cone.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopChainIter.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/loops/VirtualEdgeLoopIter.h"

namespace {

using Tags = std::vector<int>;

// The iterator is taken by value, so the caller's own stays where it is.
Tags getTags(EdgeLoopIter it) {
  Tags tags;
  for (; !it.isDone(); it.increment()) tags.push_back(it.data()->getTag());
  return tags;
}

// Forwards along the links, after a check that they lead back as well.
Tags getRing(EdgeLoop& loop) {
  Tags const tags = getTags(EdgeLoopIter(&loop));
  Tags back;
  // The ring closes at the loop node itself, so the walk back starts at its m_pPrev and stops on
  // reaching a loop node or a null link. An edge of two faces has separate links per side, and
  // getSide picks those of this loop's face.
  GEdgeBase* node = loop.m_pPrev;
  for (; node && !node->isLoop();
       node = static_cast<Edge*>(node)->m_prev[static_cast<Edge*>(node)->getSide(loop.m_pFace)]) {
    // Inserted at the front, so that the backward walk gives a list in forward order.
    back.insert(back.begin(), node->getTag());
  }
  // Arriving at some other loop node or at null would mean that the backward links leave the ring.
  EXPECT_EQ(node, &loop);
  EXPECT_EQ(back, tags);
  return tags;
}

// The end of each edge as it runs in the loop.
std::vector<UV> getCorners(EdgeLoop& loop) {
  std::vector<UV> corners;
  for (EdgeLoopIter it(&loop); !it.isDone(); it.increment()) {
    it.data()->getEndUV(it.data()->getSide(loop.m_pFace), 1, corners.emplace_back());
  }
  return corners;
}

TEST(EdgeLoop, edgesAreLinkedAndTakenOut) {
  Owner<Geometry> const sheet = makeSheet({makeCircle(4)});
  Face* const face = getFace(*sheet, 0);
  EdgeLoop* const loop = face->getFirstLoop();
  Edge *const first = loop->first(), *const second = first->next(face);
  EXPECT_EQ(getRing(*loop), (Tags{101, 102, 103, 104}));
  // next and prev step over the loop node, so the last edge leads to the first. In an open loop
  // there is no such step, and next gives null.
  EXPECT_EQ(loop->last()->next(face), first);
  EXPECT_EQ(first->prev(face), loop->last());
  loop->m_isOpen = true;
  EXPECT_EQ(loop->last()->next(face), nullptr);
  loop->m_isOpen = false;

  second->removeFromLoop(face, true);
  EXPECT_EQ(getRing(*loop), (Tags{101, 103, 104}));
  EXPECT_EQ(second->getLoop(face), nullptr);
  // The edge goes in ahead of 101 and thus right behind the loop node, which makes it the new
  // first edge.
  second->insertBefore(first, face, true);
  EXPECT_EQ(getRing(*loop), (Tags{102, 101, 103, 104}));
  EXPECT_EQ(second->getLoop(face), loop);

  DbgReportCapture reports;
  Owner<Geometry> const other = makeSheet({makeCircle(3)});
  // The edge lies on a face of another sheet, so the call is reported and the ring stays as it
  // was.
  getFace(*other, 0)->getFirstLoop()->first()->insertAfter(first, face, true);
  EXPECT_EQ(reports.count("Invalid input for Edge::insertAfter."), 1);
  EXPECT_EQ(getRing(*loop), (Tags{102, 101, 103, 104}));

  // The ring without its node, and with it again, before another edge.
  loop->removeFromLoop();
  EXPECT_EQ(loop->first(), nullptr);
  EXPECT_EQ(second->getLoop(face), nullptr);
  EXPECT_EQ(getTags(EdgeLoopIter(first, face)), (Tags{101, 103, 104, 102}));
  // Without the node the four edges still form a closed ring. The node goes in ahead of the edge
  // named here, so the loop now begins with 101 and no longer with 102.
  EXPECT_EQ(first->insertLoop(loop), ERR_SUCCESS);
  EXPECT_EQ(getRing(*loop), (Tags{101, 103, 104, 102}));
  while (Edge* edge = loop->first()) edge->removeFromLoop(face, false);
  // An empty loop is a ring of one node that points to itself, not to null.
  EXPECT_EQ(loop->m_pPrev, loop);
}

TEST(EdgeLoop, ringThatLeadsNowhereIsNoticed) {
  Owner<Geometry> const sheet = makeSheet({makeCircle(4)});
  Face* const face = getFace(*sheet, 0);
  EdgeLoop* const loop = face->getFirstLoop();
  Edge *const first = loop->first(), *const last = loop->last();
  // The last edge now leads to the second, so the walk goes 102, 103, 104, 102 and so on without
  // meeting the loop node. getLoop has to give up by itself and answer null.
  last->setNext(first->next(face), 0);
  DbgReportCapture reports;
  EXPECT_EQ(first->getLoop(face), nullptr);
  EXPECT_EQ(reports.count("Infinite iteration detected in Edge::getLoop."), 1);
  // Closes the ring again before the sheet is destroyed.
  last->setNext(loop, 0);
}

TEST(EdgeLoop, walksPassOverEmptyLoops) {
  Owner<Geometry> const sheet = makeSheet({makeCircle(4, 3), makeCircle(3)});
  Face* const face = getFace(*sheet, 0);
  // An empty loop at the front is the hard case: a walk over the face must pass it to reach edge
  // 101.
  face->addLoop(/*atFront=*/true, false);
  Edge* const second = face->getFirstLoop()->nextLoop()->first()->next(face);
  EXPECT_EQ(getTags(EdgeLoopIter(face)), (Tags{101, 102, 103, 104, 105, 106, 107}));
  // Made from an edge, the iterator goes once round and ends with 101, the edge before its start.
  // init with the same arguments stops at the end of the loop instead and leaves 101 out.
  EXPECT_EQ(getTags(EdgeLoopIter(second, face)), (Tags{102, 103, 104, 101}));
  EdgeLoopIter toTheEnd;
  toTheEnd.init(second, face);
  EXPECT_EQ(getTags(toTheEnd), (Tags{102, 103, 104}));
  EXPECT_TRUE(EdgeLoopIter(face->getFirstLoop()).isDone());
}

TEST(EdgeLoop, facesOfAnEdge) {
  Owner<Geometry> const box = makeBox();
  Face *const bottom = getFace(*box, 0), *const top = getFace(*box, 1), *const front = getFace(*box, 2);
  Edge* const edge = front->getFirstLoop()->first();
  EXPECT_EQ(edge->getOtherFace(front), bottom);
  EXPECT_EQ(edge->getOtherFaceTag(bottom), 3);
  // The top isn't on this edge, so there is no other face to name and the tag is -1.
  EXPECT_EQ(edge->getOtherFaceTag(top), -1);
  EXPECT_EQ(edge->commonFace(edge->next(front)), front);
  Face* single = nullptr;
  EXPECT_FALSE(edge->isSingleSided(&single));
  // The bottom was on side 0; without it the front is the single face left.
  edge->setFace(0, nullptr);
  EXPECT_TRUE(edge->isSingleSided(&single));
  EXPECT_EQ(single, front);
}

TEST(EdgeLoop, bodyIsTurnedInsideOut) {
  Owner<Geometry> const box = makeBox();
  std::vector<std::vector<UV>> corners;
  for (int i = 0; i < 6; ++i) corners.push_back(getCorners(*getFace(*box, i)->getFirstLoop()));
  // All faces are turned before the first check, because each edge of the box lies in two loops
  // and is complete only when both have been turned.
  for (int i = 0; i < 6; ++i) getFace(*box, i)->getFirstLoop()->flipDir(/*pairwise=*/true);
  for (int i = 0; i < 6; ++i) {
    EdgeLoop& loop = *getFace(*box, i)->getFirstLoop();
    // Called for its checks of the backward links; the tags aren't needed.
    getRing(loop);
    // Each edge now ends where the one before it did, and the last came first.
    std::vector<UV> expected(corners[i].rbegin() + 1, corners[i].rend());
    // With edges ending at c0, c1, c2, c3 before, the turned loop runs through the last edge first
    // and ends at c2, c1, c0, c3.
    expected.push_back(corners[i].back());
    EXPECT_EQ(getCorners(loop), expected) << i;
  }
}

TEST(EdgeLoop, facesExchangeTheirLoops) {
  Owner<Geometry> const box = makeBox();
  Face *const a = getFace(*box, 0), *const b = getFace(*box, 2);
  EdgeLoop *const loopA = a->getFirstLoop(), *const loopB = b->getFirstLoop();
  Tags const ringA = getRing(*loopA), ringB = getRing(*loopB);
  // The two calls make up one exchange, and the second is told that the first has been made.
  // Bottom and front have an edge in common, which lies in both rings and so needs the right side
  // in each.
  EXPECT_EQ(loopA->swapFaces(b, /*alreadySwapped=*/false), ERR_SUCCESS);
  EXPECT_EQ(loopB->swapFaces(a, /*alreadySwapped=*/true), ERR_SUCCESS);
  EXPECT_EQ(loopA->getFace(), b);
  EXPECT_EQ(getRing(*loopA), ringA);
  EXPECT_EQ(getRing(*loopB), ringB);
}

TEST(EdgeLoop, loopsMoveToOtherFaces) {
  Owner<Geometry> const sheet = makeSheet({makeCircle(4, 2, {1, 1})});
  Face* const face = getFace(*sheet, 0);
  // Two units to the right.
  auto* const target = new Face(nullptr, new Plane(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(2, 0, 0)), sheet.get(), false);
  // The circle around (1, 1) with radius 2 covers -1 to 3 in x. Measured from the new origin at x
  // = 2 that is -3 to 1, as the envelope shows below.
  EXPECT_EQ(face->getFirstLoop()->remapTo(target, /*keepPoints=*/false), ERR_SUCCESS);
  EXPECT_EQ(face->getFirstLoop(), nullptr);
  EdgeLoop* const loop = target->getFirstLoop();
  ASSERT_TRUE(loop);
  EXPECT_EQ(getRing(*loop), (Tags{101, 102, 103, 104}));
  EXPECT_NEAR((*loop->getEnvelope())[0][0], -3, 1e-9);
  EXPECT_NEAR((*loop->getEnvelope())[1][0], 1, 1e-9);

  // An edge that isn't on the face of its loop: the loop goes, and no edge keeps a link to it.
  Edge *const first = loop->first(), *const last = loop->last();
  // Takes the second edge off the face, so that the move fails with the first edge already behind
  // it. The neighbours of the loop node must then have null links, as the node itself is gone.
  first->next(target)->setFace(0, nullptr);
  EXPECT_EQ(loop->remapTo(face, /*keepPoints=*/true), ERR_FAILURE);
  EXPECT_EQ(first->m_prev[0], nullptr);
  EXPECT_EQ(last->m_next[0], nullptr);
}

// The new face has its seam across the sector, and every angle names the apex.
TEST(EdgeLoop, movedEdgesGoOnAcrossSeamsAndFromPoles) {
  Owner<Geometry> const sector = makeConeSector();
  // y is x turned by a right angle about the z axis, so the new cone has the same axis and apex
  // but counts its angles from 0.7.
  XYZ const x(std::cos(0.7), std::sin(0.7), 0), y(-x.y, x.x, 0);
  auto* const target = new Face(nullptr, new ConeSurf(x, y, XYZ(0, 0, 1), XYZ(), PI / 4), sector.get(), false);
  EdgeLoop* const loop = getFace(*sector, 0)->getFirstLoop();
  ASSERT_EQ(loop->remapTo(target, /*keepPoints=*/false), ERR_SUCCESS);
  std::vector<double> turns;
  for (EdgeLoopIter it(loop); !it.isDone(); it.increment()) {
    // How far the angle runs along the edge. If the arc didn't go on across the seam, it would
    // give 1.5 - 2 pi, about -4.78, instead of 1.5.
    turns.push_back(it.data()->m_last[0][0] - it.data()->m_first[0][0]);
  }
  ASSERT_EQ(turns.size(), 3);
  // Edge 1 is the arc. The other two meet at the apex, where any angle fits, so their ends there
  // have to take over the angle of the far end to give 0.
  for (int i : {0, 1, 2}) EXPECT_NEAR(turns[i], i == 1 ? 1.5 : 0, 1e-9) << i;
}

// The numbers of edges in the chains.
std::vector<int> getChainLengths(EdgeLoop const* loop, Envelope const* query = nullptr) {
  std::vector<int> lengths;
  ConstEdgeLoopChainIter it;
  for (it.init(loop, query); !it.isDone(); it.increment(query)) {
    // The reference stays valid while the edges are counted, as nothing is added to the vector
    // until the next chain.
    int& length = lengths.emplace_back(0);
    for (ConstEdgeChainIter edges(it); !edges.isDone(); edges.increment()) ++length;
  }
  return lengths;
}

TEST(EdgeLoopChains, longLoopsAreCut) {
  struct {
    int numEdges;
    std::vector<int> lengths;  // a loop without chains is walked as one
  } const cases[] = {{11, {11}}, {12, {12}}, {17, {17}}, {18, {12, 6}}, {24, {12, 12}}, {25, {12, 12, 1}}};
  for (auto const& [numEdges, lengths] : cases) {
    Owner<Geometry> const sheet = makeSheet({makeCircle(numEdges)});
    Face* const face = getFace(*sheet, 0);
    // Cuts the loop into chains of 12, with the rest in the last one. A loop of 17 edges stays
    // whole and one of 18 becomes 12 + 6.
    face->updateEnvelopeOptimizeLoopChains(nullptr);
    EXPECT_EQ(getChainLengths(face->getFirstLoop()), lengths) << numEdges;
    EXPECT_EQ(getRing(*face->getFirstLoop()).size(), size_t(numEdges));
  }
}

TEST(EdgeLoopChains, onlyChainsNearTheBoxAreWalked) {
  Owner<Geometry> const sheet = makeSheet({makeCircle(48)});
  Face* const face = getFace(*sheet, 0);
  face->updateEnvelopeOptimizeLoopChains(nullptr);
  double const low[2] = {-0.8, 0.6}, high[2] = {-0.6, 0.8}, middle[2] = {0, 0};
  Envelope const upperLeft(low, high), inside(middle, middle);
  // A chain of 12 out of 48 edges covers a quarter of the circle, and just one of the four comes
  // near this box.
  EXPECT_EQ(getChainLengths(face->getFirstLoop(), &upperLeft), std::vector<int>{12});
  // Turned round, the chains cover the same edges in the other order.
  EdgeLoop* const loop = face->getFirstLoop();
  loop->flipDir(false);
  EXPECT_EQ(getChainLengths(loop), (std::vector<int>{12, 12, 12, 12}));
  ConstEdgeLoopChainIter it;
  for (it.init(loop, &upperLeft); !it.isDone(); it.increment(&upperLeft)) {
    for (ConstEdgeChainIter edges(it); !edges.isDone(); edges.increment()) {
      // The envelopes have to fit the turned order too: a chain that kept another's envelope would
      // fail here, and queries would miss its edges.
      EXPECT_TRUE(it.data()->m_envelope.pntInside(edges.data()->m_first[0], 1e-9));
    }
  }
}

// A stale chain would hide the new edge from a query that only it meets.
TEST(EdgeLoopChains, changedRingsLoseTheirChains) {
  Owner<Geometry> const sheet = makeSheet({makeCircle(25)});
  Face* const face = getFace(*sheet, 0);
  EdgeLoop* loop = nullptr;
  Edge* edge = nullptr;
  // The edits capture loop and edge by reference, because both are set later, in the loop below.
  std::function<void()> const edits[] = {
      [&] { edge->insertAfter(loop->first(), face, false); }, [&] { edge->insertBefore(loop->first(), face, false); },
      [&] { loop->append(edge, false); }, [&] { edge->removeFromLoop(face, false); }};
  for (auto const& edit : edits) {
    // Takes back the edge that the previous edit put in, so that each edit starts from 25 edges.
    if (edge && edge->isActive()) edge->removeFromLoop(face, false);
    face->updateEnvelopeOptimizeLoopChains(nullptr);
    loop = face->getFirstLoop();
    // Makes sure that there are chains to lose: 25 edges give 12, 12 and 1. Without them the final
    // check would hold whatever the edit did.
    ASSERT_EQ(getChainLengths(loop).size(), 3u);
    if (!edge) edge = new Edge(sheet.get(), nullptr, face, nullptr, false, false);
    if (&edit == &edits[3]) {
      // The removal needs an edge that is in the ring, while the other three need one that isn't.
      edge = loop->first();
    }
    edit();
    // A length of one entry means that the loop is walked as a whole again. The difference of the
    // pointers is the index of the edit.
    EXPECT_EQ(getChainLengths(loop).size(), 1u) << &edit - edits;
  }
}

TEST(EdgeLoopChains, comeBackFromTheArchive) {
  Owner<Geometry> const sheet = makeSheet({makeCircle(25)});
  Face* const face = getFace(*sheet, 0);
  face->updateEnvelopeOptimizeLoopChains(nullptr);
  // A flag set by hand, to show that it is stored along with the two that mark the ends.
  face->getFirstLoop()->first()->m_edgeFlags |= EF_ARC;
  std::vector<uint8_t> file;
  ASSERT_EQ(storeObject(sheet.get(), Geometry::s_GetARunTimeClass(), &file), ERR_SUCCESS);
  void* loaded = nullptr;
  ASSERT_EQ(loadObject(file, Geometry::s_GetARunTimeClass(), &loaded), ERR_SUCCESS);
  Owner<Geometry> const copy(static_cast<Geometry*>(loaded));
  EdgeLoop &before = *face->getFirstLoop(), &after = *getFace(*copy, 0)->getFirstLoop();
  EXPECT_EQ(getRing(after), getRing(before));
  EXPECT_EQ(getCorners(after), getCorners(before));
  EXPECT_EQ(after.first()->m_edgeFlags, EF_FIRST | EF_LAST | EF_ARC);
  EXPECT_EQ(getChainLengths(&after), (std::vector<int>{12, 12, 1}));
}

TEST(VirtualEdgeLoopIter, bridgesTheApexOfACone) {
  Owner<Geometry> const sector = makeConeSector();
  EdgeLoop* const loop = getFace(*sector, 0)->getFirstLoop();
  VirtualEdgeLoopIter it(0.34906585039886556);
  int numReal = 0;
  // Stops at the artificial edge or at the end, so a missing bridge fails the ASSERT below before
  // data is read.
  for (it.init(loop); !it.isDone() && !it.isArtificial(); it.increment()) ++numReal;
  EXPECT_EQ(numReal, 3);
  ASSERT_TRUE(it.isArtificial());
  EXPECT_EQ(it.data()->numPnts(), 18);
  // In parameters the apex is a line along which just the angle changes. The three real edges
  // leave a gap there from 1.5 back to 0, and the artificial edge fills it: coordinate 0 runs,
  // coordinate 1 is constant.
  EXPECT_EQ(it.data()->m_first[0][0], 1.5);
  EXPECT_NEAR(it.data()->m_last[0][0], 0, 1e-12);
  EXPECT_FALSE(it.isConstant(0));
  EXPECT_TRUE(it.isConstant(1));
  it.increment();
  EXPECT_TRUE(it.isDone());
}

}
