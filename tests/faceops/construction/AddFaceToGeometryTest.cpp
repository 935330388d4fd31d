/*
 * Checks that addFaceToGeometry copies a face with a hole into another geometry and files the copy
 * and its edges under histories. It needs a geometry generator in the target and fails before one
 * is set. The copy becomes visible though its source is hidden, and takes the given style.
 */
#include "faceops/construction/AddFaceToGeometry.h"

#include <gtest/gtest.h>

#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

TEST(AddFaceToGeometryTest, EdgesOfOneTagAreCounted) {
  Owner<Geometry> const source = makeSheet({makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {2, 2})});
  Face* const face = getFace(*source, 0);
  int i = 0;
  // Repeats the tags 0, 1, 2 over the eight edges, so that edges share a tag.
  for (EdgeLoopIter it(face); !it.isDone(); it.increment()) it.data()->setTag(i++ % 3);
  face->setVisibleType(VT_HIDDEN);

  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()};
  Geometry* target = &geom;
  FaceHist const hist(SheetFace, 7, -1);
  EXPECT_EQ(addFaceToGeometry(face, &hist, ElementId(5), &target), ERR_FAILURE);
  geom.setCurGeomGenerator(&generator);
  ASSERT_EQ(addFaceToGeometry(face, &hist, ElementId(5), &target), ERR_SUCCESS);

  Face const* const copy = generator.getFaceForHist(hist);
  ASSERT_TRUE(copy && geom.ownsFace(copy));
  EXPECT_EQ(copy->getVisibleType(), VT_VISIBLE);
  EXPECT_TRUE(copy->isFlagSet(GF_TWO_SIDED));
  EXPECT_EQ(geom.getGStyleId(), ElementId(5));
  EXPECT_EQ(copy->getGStyleId(), ElementId(5));
  EXPECT_NEAR(copy->computeArea(/*allowNegative=*/true), 15, 1e-9);
  i = 0;
  for (ConstEdgeLoopIter it(copy); !it.isDone(); it.increment(), ++i) {
    // Edges of one tag are told apart by a count from 0: edge 7 has the tag 1 and is the third
    // with it, so its count is 2.
    EXPECT_EQ(generator.getEdgeForHist({BooleanEdge, i % 3, i / 3, -1}), it.data());
    EXPECT_EQ(it.data()->getGStyleId(), ElementId(5));
  }
  EXPECT_EQ(i, 8);
}
