/*
 * Lets a unit box take over faces of another body, either all of them or only those near it. The
 * fixture holds the receiving box, the history generator and the maps that a copy fills, so a test
 * can look up what became of a source face or edge. The maps are not renewed between two copies in
 * one test. The tests count on the box keeping its own six faces and twelve edges at the front,
 * with whatever is copied behind them.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "surfaces/SharedSurface.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/GeometryPointers.h"

namespace {

Trf makeShift(double x) {
  Trf shift;
  shift.setToTranslation(XYZ(x, 0, 0));
  return shift;
}

// A unit box in the corner of whatever comes near it.
struct NearbyGeometryTest : testing::Test {
  Owner<Geometry> const box = makeBox();
  LocalGeomGenerator generator;
  crs::Map<Face const*, Outline> faceOutlines;
  crs::Map<Edge const*, Outline> edgeOutlines;
  crs::Map<EdgeLoop const*, Outline> loopOutlines;
  Outline own, others, near;
  crs::Map<Face const*, Face*> faces;
  crs::Map<GEdgeBase const*, GEdgeBase*> edges;

  NearbyGeometryTest() { box->setCurGeomGenerator(&generator); }

  // The extra key 7 turns up again in the history of the copies: one test finds a face under
  // {CopiedFace, 1, 7}.
  Err copy(Geometry const& source, bool onlyNearby, bool skipFarInnerLoops = false, int faceHistKey0 = CopiedFace) {
    return box->copyNearbyGeom(&source, onlyNearby, skipFarInnerLoops, /*extraKey=*/7, &faceOutlines, &edgeOutlines,
                               &loopOutlines, &own, &others, &near, &faces, &edges, faceHistKey0);
  }
};

TEST_F(NearbyGeometryTest, FacesNearABoxAreFound) {
  Owner<Geometry> const large = makeBox({4, 4, 4});
  Arr<Face const*> found;
  ASSERT_EQ(box->getNearbyFaces(large.get(), found, &faceOutlines, &edgeOutlines, &loopOutlines, &own, &others, &near),
            ERR_SUCCESS);
  ASSERT_EQ(found.size(), 3);
  // These three faces meet in the corner at the origin, which the two boxes have in common.
  for (int i = 0; i < 3; ++i) EXPECT_EQ(found[i], getFace(*large, std::vector{0, 2, 5}[i]));
  EXPECT_EQ(faceOutlines.size(), 9u);  // with those of the unit box
  // Three faces have 12 sides, and the three edges between them count twice there, which leaves 9.
  EXPECT_EQ(edgeOutlines.size(), 9u);
  EXPECT_EQ(loopOutlines.size(), 3u);
  EXPECT_EQ(own.getMaximumPoint(), XYZ(1, 1, 1));
  EXPECT_EQ(near.getMaximumPoint(), XYZ(4, 4, 4));

  ASSERT_EQ(large->transform(makeShift(2)), ERR_SUCCESS);
  // The maps hold outlines from before the shift, so this call goes without them. The large box
  // now begins at x = 2, a gap of 1, and the array must lose the faces found earlier.
  ASSERT_EQ(box->getNearbyFaces(large.get(), found, nullptr, nullptr, nullptr, nullptr, &others, &near), ERR_SUCCESS);
  EXPECT_TRUE(found.empty() && near.isEmpty());
  EXPECT_EQ(others.getMaximumPoint(), XYZ(6, 4, 4));
}

TEST_F(NearbyGeometryTest, NearFacesAreCopied) {
  Owner<Geometry> const large = makeBox({4, 4, 4}), far = makeBox();
  ASSERT_EQ(far->transform(makeShift(2)), ERR_SUCCESS);
  // Finding nothing near is a success that adds nothing.
  EXPECT_EQ(copy(*far, /*onlyNearby=*/true), ERR_SUCCESS);
  EXPECT_EQ(box->m_faces.size(), 6);

  ASSERT_EQ(large->shareSurface(getFace(*large, 0)), ERR_SUCCESS);
  ASSERT_EQ(copy(*large, /*onlyNearby=*/true), ERR_SUCCESS);
  EXPECT_EQ(box->m_faces.size(), 6 + 3);
  EXPECT_EQ(box->allEdgeCount(), 12 + 9);
  EXPECT_EQ(box->getNumSharedSurfaces(), 1);
  EXPECT_TRUE(validateGeometryPointers(*box));
  int numInnerEdges = 0;
  for (int i = 12; i < box->allEdgeCount(); ++i) {
    Edge const* const edge = box->getEdgeList()[i];
    // Even an edge on the rim must have its first slot filled. Three new edges join two copies and
    // six have one face, which gives 3 * 2 + 6 = 12 sides.
    ASSERT_TRUE(edge->getFace(0));
    if (edge->getFace(1)) ++numInnerEdges;
    EXPECT_FALSE(edgeOutlines[edge].isEmpty());
  }
  EXPECT_EQ(numInnerEdges, 3);
  EXPECT_EQ(generator.getFaceForHist({CopiedFace, 1, 7}), faces[getFace(*large, 0)]);
  // The map has 12 entries though the box gained nine edges, so its size does not tell how many
  // were copied.
  EXPECT_EQ(edges.size(), 3u + 9u);

  EXPECT_EQ(copy(*far, /*onlyNearby=*/false, /*skipFarInnerLoops=*/false, /*faceHistKey0=*/12), ERR_SUCCESS);
  EXPECT_EQ(box->m_faces.size(), 15);
  box->setCurGeomGenerator(nullptr);
  EXPECT_EQ(copy(*far, /*onlyNearby=*/false, /*skipFarInnerLoops=*/false, /*faceHistKey0=*/12), ERR_FAILURE);
}

TEST_F(NearbyGeometryTest, FarHolesCanBeLeftOut) {
  std::vector<UV> nearHole = divideSides(makeHole({0.25, 0.25}, {0.75, 0.75}), 6);
  Owner<Geometry> const sheet =
      makeSheet({divideSides(makeRectangle({0, 0}, {9, 9}), 5), nearHole, makeHole({7, 7}, {8, 8})});
  getFace(*sheet, 0)->updateEnvelopeOptimizeLoopChains(nullptr);
  for (bool skip : {true, false}) {
    ASSERT_EQ(copy(*sheet, /*onlyNearby=*/true, skip), ERR_SUCCESS);
    // The second round copies the same face again, and the map must then lead to the newer copy,
    // with three loops instead of two.
    Face* const face = faces[getFace(*sheet, 0)];
    ASSERT_TRUE(face);
    EXPECT_EQ(face->numLoops(), skip ? 2 : 3);
    // Long loops keep their chains.
    EdgeLoop* const outer = face->getFirstLoop();
    for (EdgeLoop* loop : {outer, outer->nextLoop()}) {
      ASSERT_TRUE(getEdgeLoopWithChainEnvelopes(loop));
      ASSERT_EQ(getEdgeLoopWithChainEnvelopes(loop)->numChains(), 2);
      // A chain taken over unchanged would still start at an edge of the sheet.
      EXPECT_EQ(getEdgeLoopWithChainEnvelopes(loop)->getByIndex(0).m_pStartEdge, loop->first());
    }
  }
}

TEST_F(NearbyGeometryTest, FailedCopiesLeaveListsInOrder) {
  Owner<Geometry> const large = makeBox({4, 4, 4});
  Face* const shared = getFace(*large, 0);
  ASSERT_EQ(large->shareSurface(shared), ERR_SUCCESS);
  // A loop around another face than its edges.
  Face* const bad = getFace(*large, 5);
  // The loop of face 5, the last of six, now names face 4 and leads to an edge of that face. The
  // copy fails, but faces added before that stay in the box.
  bad->getFirstLoop()->m_pFace = getFace(*large, 4);
  bad->getFirstLoop()->setNext(getFace(*large, 4)->getFirstLoop()->first());
  EXPECT_NE(copy(*large, /*onlyNearby=*/false), ERR_SUCCESS);
  EXPECT_GT(box->m_faces.size(), 6);
  // ASSERT ends the test at an empty slot, so the pointers are only validated in a full list.
  for (int i = 0; i < box->m_faces.size(); ++i) ASSERT_TRUE(box->m_faces[i]);
  EXPECT_TRUE(validateGeometryPointers(*box));

  Geometry target{TessEpsCntrl()};
  crs::Map<int, int> sharedSurfaces;
  // The entry for the shared surface stays while its surface is gone. The copy must then give up
  // without leaving an entry in the target.
  const_cast<SharedSurfInfo*>(large->getSharedSurfaceInfo(0))->m_oSurf.reset();
  EXPECT_FALSE(large->copyFaceWithSharedSurface(shared, &target, sharedSurfaces, /*hist=*/nullptr,
                                                /*copyEnvelope=*/true, /*acquire=*/true));
  EXPECT_EQ(target.getNumSharedSurfaces(), 0);
}

}
