/*
 * Checks that the corners of a face's edge loop, moved along the normal by a signed distance, come
 * back as a closed polyline. The expected corners and normals are read from the same face of a
 * box.
 */
#include "faceops/offsets/OffsetEdgeLoopsIntoPolyLines.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "topology/SampleSolids.h"

namespace {

TEST(OffsetEdgeLoopsIntoPolyLinesTest, LoopsAreLiftedOffTheirFace) {
  Owner<Geometry> const box = makeBox({3, 2, 1});
  for (int i = 0; i < 6; ++i) {
    for (double distance : {0.0, 0.5, -0.5}) {
      SCOPED_TRACE(testing::Message() << i << ' ' << distance);
      Face* const face = getFace(*box, i);
      std::vector<BoundaryPnt> const boundary = getBoundary(face);
      OwnerArr<GPolyLine> polylines;
      ASSERT_EQ(offsetEdgeLoopsIntoPolyLines(face, distance, &polylines), ERR_SUCCESS);
      ASSERT_EQ(polylines.size(), 1);
      ASSERT_EQ(polylines[0]->getNumCoords(), 5);
      // Four corners give five coordinates, since the last repeats the first.
      for (int k = 0; k < 5; ++k) {
        auto const& [pnt, normal] = boundary[k % 4];
        EXPECT_TRUE(almostEqual(polylines[0]->getCoord(k), pnt + normal * distance));
      }
    }
  }
}

}
