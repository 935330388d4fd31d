/*
 * Covers two ways of copying a face: a plain copy, which takes the surface but no loops, and a
 * stand-alone copy with its own loops and edges. The tests look at who owns the copy, whether its
 * surface is shared and how tags come from history. They also check that a stand-alone copy that
 * fails takes its new edges away again.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "surfaces/SurfaceType.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

TEST(FaceCopiesTest, PlainCopiesKeepSurfaceAndWantedEnvelope) {
  Owner<Geometry> const box = makeBox(), other = makeBox();
  Face* const face = getFace(*box, 2);
  for (bool copyEnvelope : {false, true}) {
    Face* const copy = face->copy(nullptr, other.get(), copyEnvelope, /*geomTakesFace=*/true);
    ASSERT_TRUE(other->ownsFace(copy));
    EXPECT_EQ(copy->getTag(), -1);
    EXPECT_EQ(copy->numLoops(), 0);
    EXPECT_NE(copy->getSurface(), face->getSurface());
    Envelope env;
    // An envelope that wasn't copied isn't computed on demand; asking for it fails.
    EXPECT_EQ(copy->getEnvelope(&env), copyEnvelope ? ERR_SUCCESS : ERR_FAILURE);
  }

  DbgReportCapture const reports;
  FaceHist const hist(StandAloneCopiedFace, 1, 1);
  // A tag made from history needs a geometry to come from, so this copy is refused.
  EXPECT_EQ(face->copy(&hist, nullptr, true, false), nullptr);
  EXPECT_EQ(reports.count("Face::copy needs Geometry for face history."), 1);
}

TEST(FaceCopiesTest, CopiesShareAMasterSurfaceWithinOneGeometry) {
  Owner<Geometry> const box = makeBox(), other = makeBox();
  Face* const face = getFace(*box, 2);
  box->allowSurfaceSharing(true);
  ASSERT_EQ(box->shareSurface(face), ERR_SUCCESS);
  ASSERT_TRUE(face->usesSharedSurface());

  struct {
    Geometry* target;
    // Sharing needs both the same geometry and its permission. A copy into another geometry gets
    // its own surface even where sharing is allowed.
    bool sharingAllowed, isShared;
  } const cases[] = {{box.get(), true, true}, {box.get(), false, false}, {other.get(), true, false}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    test.target->allowSurfaceSharing(test.sharingAllowed);
    Face const* const copy = face->copy(nullptr, test.target, /*copyEnvelope=*/true, /*geomTakesFace=*/true);
    ASSERT_TRUE(copy);
    EXPECT_EQ(copy->usesSharedSurface(), test.isShared);
    EXPECT_EQ(copy->getSurface() == face->getSurface(), test.isShared);
    EXPECT_EQ(copy->surfaceType(), SURF_TYPE_PLANE);
    Envelope env, copied;
    ASSERT_EQ(face->getEnvelope(&env), ERR_SUCCESS);
    ASSERT_EQ(copy->getEnvelope(&copied), ERR_SUCCESS);
    // The envelope comes along whether or not the surface is shared.
    EXPECT_EQ(UV(copied[1]), UV(env[1]));
  }
}

TEST(FaceCopiesTest, StandAloneCopyHasItsOwnBoundary) {
  Owner<Geometry> const box = makeBox();
  LocalGeomGenerator generator;
  // Has to be set before copying, since the tags of the new face and edges come from this
  // generator.
  box->setCurGeomGenerator(&generator);
  Face* const face = getFace(*box, 2);
  crs::Map<GEdgeBase const*, GEdgeBase*> oldToNew;
  // Of the last two arguments, 7 goes into the history of each edge and 8 into that of the face.
  Owner<Face> const copy(face->standAloneCopy(box.get(), nullptr, &oldToNew, /*edgesWithoutHistory=*/false,
                                              /*markEdgesByNeighbor=*/true, /*hideEdges=*/true, /*clearHatch=*/false,
                                              /*edgeKeyValue=*/-1, 7, 8));
  ASSERT_TRUE(copy);
  EXPECT_FALSE(box->ownsFace(copy.get()));
  EXPECT_EQ(copy->getTag(), generator.getFaceId(FaceHist(StandAloneCopiedFace, face->getTag(), 8)));
  // One loop and its four edges.
  EXPECT_EQ(oldToNew.size(), 5u);
  EXPECT_EQ(oldToNew.at(face->getFirstLoop()), copy->getFirstLoop());
  int numEdges = 0;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment(), ++numEdges) {
    Edge const* const edge = it.data();
    auto const* const edgeCopy = static_cast<Edge const*>(oldToNew.at(edge));
    // The copy is on side 0 of its edges, whichever side the original face was on, and no
    // neighbour is taken over.
    EXPECT_EQ(edgeCopy->getFace(0), copy.get());
    EXPECT_EQ(edgeCopy->getFace(1), nullptr);
    EXPECT_EQ(edgeCopy->getVisibleType(), VT_HIDDEN);
    EXPECT_EQ(edgeCopy->next(copy.get()), oldToNew.at(edge->next(face)));
    // The mark tells which of the two faces has the lower tag: -2 if it is the neighbour, -1 if it
    // is the copied face.
    int const mark = edge->getOtherFace(face)->getTag() < face->getTag() ? -2 : -1;
    EXPECT_EQ(edgeCopy->getTag(), generator.getEdgeId(EdgeHist(StandAloneCopiedEdge, edge->getTag(), mark, 7)));
    UV start, startOfCopy;
    edge->getEndUV(edge->getSide(face), 0, start);
    edgeCopy->getEndUV(0, 0, startOfCopy);
    EXPECT_EQ(start, startOfCopy);
  }
  EXPECT_EQ(numEdges, 4);
  // The edges point back at the copy, which is destroyed before the box, so they are detached
  // first.
  copy->removeAllLoops();
}

TEST(FaceCopiesTest, FailedStandAloneCopyLeavesNothingBehind) {
  Owner<Geometry> const sheet = makeSheet({makeCircle(4)});
  Face* const face = getFace(*sheet, 0);
  auto const copy = [&](FaceHist const* hist, bool markEdgesByNeighbor, int edgeKeyValue) {
    return face->standAloneCopy(sheet.get(), hist, nullptr, false, markEdgesByNeighbor, false, false, edgeKeyValue, -1,
                                -1);
  };
  DbgReportCapture const reports;
  FaceHist const hist(StandAloneCopiedFace, 1, 1);
  EXPECT_EQ(copy(&hist, false, -1), nullptr);
  EXPECT_EQ(reports.count("(face history without GeomGenerator)"), 1);
  // Marks by neighbour worked with an edge key value of -1 above; with 0 they are refused.
  EXPECT_EQ(copy(nullptr, /*markEdgesByNeighbor=*/true, 0), nullptr);
  EXPECT_EQ(reports.count("Invalid input for Face::standAloneCopy."), 1);

  Edge* const last = face->getFirstLoop()->last();
  // Breaks the boundary at its last edge, so that copying fails only after it has dealt with the
  // others. The count of four below shows that nothing new remains.
  last->setFace(0, nullptr);
  EXPECT_EQ(copy(nullptr, false, -1), nullptr);
  EXPECT_EQ(reports.count("Trouble in Face::standAloneCopy."), 1);
  EXPECT_EQ(sheet->allEdgeCount(), 4);
  // Mends the sheet before it is destroyed.
  last->setFace(0, face);
}

}
