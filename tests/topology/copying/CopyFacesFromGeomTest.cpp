/*
 * Copies faces of a box into another geometry by copyFacesFromGeom and checks which faces, edges
 * and regions arrive. The fixture's copy() supplies the common arguments and collects
 * source-to-copy maps and a face count in its members. Copies add to what the target already has,
 * so a test that starts over must empty it first.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/GeometryPointers.h"

namespace {

// Arguments that most copies share.
struct CopyFacesFromGeomTest : testing::Test {
  Owner<Geometry> const box = makeBox();  // tags from 1 on; the top is 2
  Geometry target{TessEpsCntrl()};
  crs::Map<Face const*, Face*> faces;
  crs::Map<GEdgeBase const*, GEdgeBase*> edges;
  int numFaces = 0;

  Err copy(crs::Set<int> const* tags, bool copyTags = true, bool withNeighbours = false, bool withRegions = false) {
    return target.copyFacesFromGeom(box.get(), tags, /*extraKey=*/7, copyTags, &faces, &edges, &numFaces,
                                    /*faceHistKey0=*/-1, withNeighbours, withRegions);
  }
};

// The top alone has 4 edges. Faces 2 and 3 share one: 4 + 4 - 1 = 7. With neighbours the top
// brings four sides, and of the 12 edges the bottom's 4 stay one-sided, which leaves 8 inner ones.
// An empty set selects nothing, unlike a null pointer, which selects the whole geometry.
TEST_F(CopyFacesFromGeomTest, ChosenFacesKeepTheirCommonEdges) {
  struct {
    crs::Set<int> tags;
    bool withNeighbours;
    int numFaces, numEdges, numInnerEdges;
  } const cases[] = {
      {{2}, false, 1, 4, 0},
      {{2, 3}, false, 2, 7, 1},
      {{2}, true, 5, 12, 8},
      {{}, true, 0, 0, 0},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    target.removeAll();
    numFaces = 0;
    ASSERT_EQ(copy(&test.tags, /*copyTags=*/true, test.withNeighbours), ERR_SUCCESS);
    EXPECT_EQ(numFaces, test.numFaces);
    EXPECT_EQ(target.m_faces.size(), test.numFaces);
    EXPECT_EQ(target.allEdgeCount(), test.numEdges);
    int numInnerEdges = 0;
    for (int i = 0; i < target.allEdgeCount(); ++i) {
      // A one-sided edge must have its face on side 0, so an inner edge can be told by side 1.
      EXPECT_TRUE(target.getEdgeList()[i]->getFace(0));
      if (target.getEdgeList()[i]->getFace(1)) ++numInnerEdges;
    }
    EXPECT_EQ(numInnerEdges, test.numInnerEdges);
    EXPECT_TRUE(validateGeometryPointers(target));
  }
}

TEST_F(CopyFacesFromGeomTest, WholeGeometriesAreCopied) {
  LocalGeomGenerator generator;
  ASSERT_EQ(copy(nullptr), ERR_SUCCESS);
  EXPECT_EQ(getLoopTags(target), getLoopTags(*box));
  target.setCurGeomGenerator(&generator);
  // Adds six new faces to those of the first copy. The generator was set in between, so it knows
  // just the second set, and the maps must lead there too.
  ASSERT_EQ(copy(nullptr, /*copyTags=*/false), ERR_SUCCESS);
  EXPECT_EQ(target.m_faces.size(), 12);
  EXPECT_EQ(target.allEdgeCount(), 24);
  // The key consists of the source tag 1 and the extra key 7.
  EXPECT_EQ(generator.getFaceForHist({CopiedFace, 1, 7}), faces[getFace(*box, 0)]);
  EXPECT_EQ(generator.getEdgeForHist({CopiedEdge, 101, 7, -1}), edges[box->getEdgeList()[0]]);
}

TEST_F(CopyFacesFromGeomTest, RegionsComeAlong) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0.25, 0.25}, {0.75, 0.75})});
  sheet->m_faces[0]->setTag(50);
  box->transferContent(sheet.get());
  // The sheet's face came in behind the six of the box. take() removes it from the list before the
  // top acquires it as a region.
  ASSERT_TRUE(box->m_faces[1]->acquireOneFaceRegion(box->m_faces.take(6)));
  crs::Set<int> const top{2};
  ASSERT_EQ(copy(&top, /*copyTags=*/true, /*withNeighbours=*/false, /*withRegions=*/true), ERR_SUCCESS);
  // The region counts as a copied face, but it hangs on the top and not in m_faces.
  EXPECT_EQ(numFaces, 2);
  EXPECT_EQ(target.m_faces.size(), 1);
  EXPECT_EQ(target.allEdgeCount(), 8);
  ASSERT_EQ(target.m_faces[0]->numFaceRegions(), 1);
  EXPECT_EQ(target.m_faces[0]->m_regions[0]->getTag(), 50);
}

// Whatever a failed copy has added stays, without empty slots, and the next copy doesn't touch it.
TEST_F(CopyFacesFromGeomTest, FailedCopiesLeaveListsInOrder) {
  // Three faces come before this one, so the copy fails with three already added.
  getFace(*box, 3)->setTag(-1);
  DbgReportCapture const reports;
  EXPECT_EQ(copy(nullptr, /*copyTags=*/false), ERR_FAILURE);
  EXPECT_EQ(reports.count("Encountered face with unset tag"), 1);
  EXPECT_EQ(target.m_faces.size(), 3);
  for (int i = 0; i < target.allEdgeCount(); ++i) ASSERT_TRUE(target.getEdgeList()[i]);
  EXPECT_TRUE(validateGeometryPointers(target));

  // Copying tags works even with an unset one: 3 + 6 = 9 faces.
  ASSERT_EQ(copy(nullptr), ERR_SUCCESS);
  EXPECT_EQ(target.m_faces.size(), 9);
  EXPECT_TRUE(validateGeometryPointers(target));
}

}
