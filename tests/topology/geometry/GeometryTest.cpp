/*
 * Takes geometries apart in different ways and checks that what remains hangs together. Faces,
 * regions, loops and edges are removed singly, through a cleaner or all at once, and
 * expectSoundness looks for bad pointers and for edges whose side 0 is empty. Side 0 matters
 * because an edge that loses its face there has to move the other one over. The remaining tests
 * deal with flags and copies, an upgrade of old links, and an owner that clears the table of tags.
 */
#include "topology/geometry/Geometry.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "history/LocalGeomGenerator.h"
#include "topology/SampleSolids.h"
#include "topology/edges/Edge.h"
#include "topology/geometry/FacesRemovalEdgeCleaner.h"
#include "topology/geometry/GeometryPointers.h"

namespace {

// No dangling pointers, and every edge has its first face on side 0.
void expectSoundness(Geometry const& geom) {
  EXPECT_TRUE(validateGeometryPointers(geom));
  Arr<Edge const*> edges;
  geom.getEdges(edges, /*activeOnly=*/true);
  for (Edge const* edge : edges) EXPECT_TRUE(edge->getFace(0)) << edge->getTag();
}

TEST(GeometryTest, FlagsFollowTheTolerances) {
  for (int version : {0, 1}) {
    Geometry const geom(TessEpsCntrl(0, &version));
    EXPECT_EQ(geom.useOldIntersectors(), version == 0);
    EXPECT_TRUE(geom.surfaceSharingIsAllowed());
    EXPECT_FALSE(geom.ignoreForMassingCalculations());
  }
}

TEST(GeometryTest, CopyConstructorTakesNoFacesAndEdges) {
  Owner<Geometry> const box = makeBox();
  box->allowSurfaceSharing(false);
  Geometry const copy(*box);
  EXPECT_FALSE(copy.surfaceSharingIsAllowed());
  EXPECT_EQ(copy.getTessEpsCntrl(), box->getTessEpsCntrl());
  EXPECT_EQ(copy.getNumActiveFaces() + copy.allEdgeCount(), 0);
}

TEST(GeometryTest, OldDocumentsLoseDanglingLinksOfInactiveEdges) {
  // The first upgrade step is fetched from the class table and called directly, so no stored
  // document is needed.
  auto const upgrade = Geometry::s_GetARunTimeClass()->getTable().m_upgraders[0].m_upgrade;
  Geometry geom{TessEpsCntrl()};
  Edge deleted;
  auto* const dangling = new Edge;
  auto* const inRing = new Edge;
  for (Edge* edge : {dangling, inRing}) {
    geom.acquireEdge(edge);
    edge->m_prev[0] = edge->m_next[1] = &deleted;
  }
  // This link is the one difference between the two edges. With both neighbours on side 0, inRing
  // keeps its pointers, the one on side 1 included; dangling has just one neighbour there and
  // loses them.
  inRing->m_next[0] = dangling;
  upgrade(&geom);
  EXPECT_FALSE(dangling->m_prev[0] || dangling->m_next[1]);
  EXPECT_TRUE(inRing->m_prev[0] && inRing->m_next[1]);
}

TEST(GeometryTest, OwnerTakesTheMembersOutOfTheTable) {
  LocalGeomGenerator generator;
  Owner<Geometry> box = makeBox();
  ASSERT_EQ(generator.addFacesAndEdgesToGeomTable(box.get(), false, false, false), ERR_SUCCESS);
  // Read now, because the edge must not be touched once the GeometryOwner below has gone out of
  // scope.
  int const tag = box->getEdgeList()[0]->getTag();
  EXPECT_TRUE(generator.getGeomTable().getGNode(tag));
  { GeometryOwner const owner(box.release(), &generator); }
  EXPECT_EQ(generator.getGeomTable().getGNode(tag), nullptr);
}

TEST(GeometryTest, FacesGoWithTheEdgesThatOnlyTheyUse) {
  Owner<Geometry> const box = makeBox();
  crs::Set<Edge*> swapped;
  for (int numLeft = 5; numLeft >= 0; --numLeft) {
    int numOnSide0 = 0;
    for (int i = 0; i < box->allEdgeCount(); ++i) {
      Edge const& edge = *box->getEdgeList()[i];
      // Counts the edges that have the face to be removed on side 0 and another on side 1. These
      // have to be turned round to keep side 0 filled; an edge without a second face goes with the
      // face instead.
      numOnSide0 += edge.getFace(0) == getFace(*box, 0) && edge.getFace(1);
    }
    // The set isn't emptied between rounds, so each call has to leave just its own edges in it.
    // The faces behind move up, so index 0 names the next one.
    box->removeFace(getFace(*box, 0), /*makeInactive=*/false, &swapped);
    EXPECT_EQ(int(swapped.size()), numOnSide0);
    EXPECT_EQ(box->getNumActiveFaces(), numLeft);
    expectSoundness(*box);
  }
  EXPECT_EQ(box->allEdgeCount(), 0);
}

TEST(GeometryTest, InactiveFacesStayWithoutLoops) {
  Owner<Geometry> const sheet = makeSheet({{{0, 0}, {1, 0}, {0, 1}}});
  Face* const face = getFace(*sheet, 0);
  // The face stays in the list but loses its loop. Its three edges had no other face, so they go.
  sheet->removeFace(face, /*makeInactive=*/true);
  EXPECT_EQ(sheet->m_faces.size(), 1);
  EXPECT_FALSE(face->isActive() || face->getFirstLoop());
  EXPECT_EQ(sheet->allEdgeCount(), 0);
}

TEST(GeometryTest, CleanerSettlesTheEdgesOfManyFaces) {
  Owner<Geometry> const box = makeBox();
  {
    FacesRemovalEdgeCleaner cleaner(box.get());
    // Highest index first, as each removal shifts the faces behind it. Edges that have lost both
    // faces stay until the cleaner is destroyed, hence still 12 inside this block.
    for (int i : {5, 3, 0}) box->removeFace(getFace(*box, i), /*makeInactive=*/false, nullptr, nullptr, &cleaner);
    EXPECT_EQ(box->allEdgeCount(), 12);
  }
  // The three had two edges in common.
  EXPECT_EQ(box->getNumActiveFaces(), 3);
  // Face 0, the bottom, shares one edge with each of the opposite sides 3 and 5, so 12 - 2 = 10.
  EXPECT_EQ(box->allEdgeCount(), 10);
  expectSoundness(*box);
}

TEST(GeometryTest, RegionsAreRemovedFromTheirFace) {
  Owner<Geometry> const box = makeBox(), other = makeBox();
  Face* const owner = getFace(*box, 0);
  auto* const region = static_cast<Face*>(other->m_faces.take(0));
  ASSERT_TRUE(owner->acquireOneFaceRegion(region));
  Face const* found = nullptr;
  EXPECT_TRUE(box->isAFaceRegionThisIsASlowFunction(region, &found));
  EXPECT_EQ(found, owner);
  EXPECT_TRUE(box->ownsFace(region));

  DbgReportCapture const reports;
  // Face 1 doesn't own the region, so the call reports this and the region stays where it is.
  box->removeFace(region, /*makeInactive=*/false, nullptr, getFace(*box, 1));
  EXPECT_EQ(reports.count("not a face region owned by pOwnerFace"), 1);
  EXPECT_EQ(owner->numFaceRegions(), 1);
  // The region's loop still runs over edges of the geometry it came from, so it is removed through
  // that one.
  other->removeFace(region, /*makeInactive=*/false, nullptr, owner);
  EXPECT_EQ(owner->numFaceRegions(), 0);
  expectSoundness(*other);
}

TEST(GeometryTest, JoinedLoopsGoTogether) {
  Owner<Geometry> const box = makeBox();
  EdgeLoop* loop = getFace(*box, 2)->getFirstLoop();
  Arr<EdgeLoop*> kept;
  kept.append(getFace(*box, 3)->getFirstLoop());
  // The loops of a box are connected through their edges, so starting from one takes all six
  // faces. Pointers in the list are set to null when their loop goes, which spares the caller a
  // dangling pointer.
  box->removeLoopAndAssocLoops(&loop, &kept);
  EXPECT_FALSE(loop || kept[0]);
  EXPECT_EQ(box->getNumActiveFaces(), 0);
}

TEST(GeometryTest, BodiesStaySoundWithoutTheirPits) {
  Owner<Geometry> const block = makeBlockWithPits();
  // The condition asks for the second loop anew in each round, because the previous one is gone;
  // it ends when just the first loop is left.
  for (EdgeLoop* pit; (pit = getFace(*block, 5)->getFirstLoop()->nextLoop());)
    block->removeLoopAndAssocLoops(&pit, /*loopsToClear=*/nullptr);
  expectSolid(*block, 48);
  expectSoundness(*block);
}

TEST(GeometryTest, LinkedEdgesStay) {
  Owner<Geometry> const box = makeBox();
  DbgReportCapture const reports;
  box->removeEdge(box->getEdgeList()[3]);
  EXPECT_EQ(box->allEdgeCount(), 12);
  EXPECT_EQ(reports.count("edge is still linked"), 1);
  box->removeAll();
  EXPECT_EQ(box->m_faces.size() + box->allEdgeCount(), 0);
}

}
