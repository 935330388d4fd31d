/*
 * Checks projectEdgeLoopsToFace, which copies the loops of one face to another. The top of a box
 * is copied to a face on the same plane but with turned axes, and source and copy are then walked
 * in step. That compares position and direction, and also the tags that the copies take from the
 * neighbouring faces.
 */
#include "faceops/construction/FaceProjections.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

// Some edges of a box run against the loop of its top, which is flipped.
TEST(FaceProjectionsTest, LoopsKeepTheirPlaceAndDirectionOnATurnedPlane) {
  LocalGeomGenerator generator;
  Owner<Geometry> const geom = makeBox({4, 3, 2});
  geom->setCurGeomGenerator(&generator);
  ASSERT_EQ(generator.addFacesAndEdgesToGeomTable(geom.get(), false, true, false), ERR_SUCCESS);
  Face const* const source = getFace(*geom, 1);
  // Its normal is (0, 1, 0) x (-1, 0, 0) = (0, 0, 1) and it lies at z = 2 like the top, but the
  // point (4, 3, 2) has the parameters (-2, 1) here. Parameters copied unchanged would land
  // elsewhere, hence sameParametrisation is false.
  auto* const plane = new Plane(XYZ(0, 1, 0), XYZ(-1, 0, 0), XYZ(5, 5, 2));
  auto* const target = new Face(nullptr, plane, geom.get(), /*normalFlipped=*/false);
  ASSERT_EQ(projectEdgeLoopsToFace(source, target, geom.get(), /*sameParametrisation=*/false,
                                   /*takeNeighbourTags=*/true, /*copyGraphicsAttribute=*/false),
            ERR_SUCCESS);
  ConstEdgeLoopIter copy(target);
  for (ConstEdgeLoopIter it(source); !it.isDone(); it.increment(), copy.increment()) {
    ASSERT_FALSE(copy.isDone());
    EXPECT_EQ(copy.data()->getTag(), it.data()->getOtherFace(source)->getTag());
    // The tag that the copy gave up would outlive it.
    EXPECT_FALSE(generator.getEdgeForHist(EdgeHist(CurveProjection, it.data()->getTag(), -1, -1)));
    // Comparing both ends at the same t fails for a copy that runs the other way, even if it
    // covers the same line.
    for (double const t : {0.0, 1.0}) {
      XYZ before, after;
      ASSERT_EQ(it.data()->evalxyz(t, source, before, nullptr, nullptr), ERR_SUCCESS);
      ASSERT_EQ(copy.data()->evalxyz(t, target, after, nullptr, nullptr), ERR_SUCCESS);
      EXPECT_NEAR(vecDist(before, after), 0, 1e-9);
    }
  }
  EXPECT_TRUE(copy.isDone());
}

}
