// Faces that lie back to back are matched and merged.
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "history/LocalGeomGenerator.h"
#include "solids/sweeps/MatchCoincidentEdges.h"
#include "solids/sweeps/MergeMiterFaces.h"
#include "topology/SampleSolids.h"

namespace {

// Two unit boxes side by side along x, the second one moved along y.
struct Boxes {
  // Declared ahead of geom and therefore destroyed after it, because geom is handed a pointer to
  // it.
  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()};
  Face *right, *left;  // of the first box and of the second, where they touch

  explicit Boxes(double offset = 0) {
    geom.setCurGeomGenerator(&generator);
    geom.transferContent(makeBox().get());
    geom.transferContent(makeBoxBetween({1, offset, 0}, {2, 1 + offset, 1}).get());
    right = getFace(geom, 3);
    left = getFace(geom, 11);
  }
  void splitEdge(Face* face, int index, double t) {
    Edge* edge = face->getFirstLoop()->first();
    // index counts from the loop's first edge, going round as this face does, so the same index
    // can mean different borders on right and left.
    for (int i = 0; i < index; ++i) edge = edge->next(face);
    EdgePnt pnt;
    ASSERT_EQ(edge->evalUV(t, &pnt), ERR_SUCCESS);
    ASSERT_EQ(edge->split(t, pnt, &geom, /*edge1=*/nullptr, /*edge2=*/nullptr, /*copyTag=*/false,
                          /*reuseThisAsEdge1=*/false, /*hist1=*/nullptr, /*hist2=*/nullptr),
              ERR_SUCCESS);
  }
};

TEST(MiterFacesTest, MatchedFacesMergeIntoOneSolid) {
  // With 0 to 3 splits the two faces have 4 and 4, 5 and 4, 5 and 5, then 5 and 6 edges, so the
  // counts agree for even numbers.
  for (int numSplits = 0; numSplits < 4; ++numSplits) {
    SCOPED_TRACE(numSplits);
    Boxes boxes;
    if (numSplits > 0) boxes.splitEdge(boxes.right, 2, 0.5);
    if (numSplits > 1) boxes.splitEdge(boxes.left, 1, 0.25);
    if (numSplits > 2) boxes.splitEdge(boxes.left, 0, 0.25);
    bool haveSameCounts;
    ASSERT_EQ(edgeCountsMatch(boxes.right, boxes.left, &haveSameCounts), ERR_SUCCESS);
    EXPECT_EQ(haveSameCounts, numSplits % 2 == 0);
    // Equal counts aren't enough: after two splits both faces have five edges, but one extra
    // vertex halves its edge and the other quarters it.
    ASSERT_EQ(matchCoincidentEdges(boxes.right, boxes.left, &boxes.geom), ERR_SUCCESS);
    EXPECT_TRUE(miterCornersCoincide(boxes.right, boxes.left, 1e-6));

    std::set<Face*> neighbors;
    // Collected before the merge, as the two faces are gone afterwards. Their neighbours are the
    // four sides of each box.
    ASSERT_EQ(addAdjacentFaces(boxes.right, boxes.left, &neighbors), ERR_SUCCESS);
    EXPECT_EQ(neighbors.size(), 8u);
    ASSERT_EQ(mergeMiterFaces(boxes.right, boxes.left, &boxes.geom), ERR_SUCCESS);
    for (Face* face : neighbors) face->updateEnvelope(/*updateLoops=*/true);
    EXPECT_EQ(boxes.geom.getNumActiveFaces(), 10);
    expectSolid(boxes.geom, 2);
  }
}

TEST(MiterFacesTest, FacesThatDontCoincideStay) {
  Boxes shifted(0.5);
  // Moved by half a side, the faces overlap only in part, so both boxes keep their six.
  EXPECT_EQ(matchCoincidentEdges(shifted.right, shifted.left, &shifted.geom), ERR_NOT_APPLICABLE);
  EXPECT_FALSE(miterCornersCoincide(shifted.right, shifted.left, 1e-6));
  EXPECT_EQ(shifted.geom.getNumActiveFaces(), 12);
}

}
