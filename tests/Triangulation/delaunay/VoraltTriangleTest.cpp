/*
 * Triangulates the corners of a 4 by 3 rectangle and a point inside it, once as they are and once
 * refined to a largest area. Both meshes must cover the rectangle with counterclockwise triangles
 * and mark the points on its sides. The input arrays live on the stack, so only the result is held
 * in an Output, which frees its arrays.
 */
#include "Triangulation/delaunay/VoraltTriangle.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace {

// Frees the output, whose arrays come from the C runtime.
struct Output : MeshGenIO {
  ~Output() {
    for (void* array :
         {static_cast<void*>(pointCoords), static_cast<void*>(pointAttributes), static_cast<void*>(pointMarkers),
          static_cast<void*>(triangleCorners), static_cast<void*>(triangleNeighbours)}) {
      std::free(array);
    }
  }
};

// Without segments the hull of the points is the boundary, and a refinement divides it too.
TEST(VoraltTriangle, HullOfLoosePointsIsTheBoundary) {
  double coords[] = {0, 0, 4, 0, 4, 3, 0, 3, 1, 1};
  int markers[] = {0, 7, 0, 0, 0};
  MeshGenIO in;
  in.pointCoords = coords;
  in.pointMarkers = markers;
  in.pointCount = 5;
  for (bool const refines : {false, true}) {
    SCOPED_TRACE(refines);
    MeshGenSwitches switches;
    switches.hasMaxArea = refines;
    switches.maxArea = 0.5;
    Output out;
    runVoraltTriangle(&switches, &in, &out, nullptr, false, nullptr, nullptr, nullptr, nullptr);
    if (refines) {
      // An area of 12 takes at least 24 triangles of 0.5.
      EXPECT_GT(out.triangleCount, 24);
    } else {
      // Five points, four of them on the hull, give 2 * 5 - 2 - 4 = 4 triangles.
      EXPECT_TRUE(out.triangleCount == 4 && out.pointCount == 5);
    }

    double area = 0;
    for (int i = 0; i < out.triangleCount; ++i) {
      double const *a = &out.pointCoords[2 * out.triangleCorners[3 * i]],
                   *b = &out.pointCoords[2 * out.triangleCorners[3 * i + 1]],
                   *c = &out.pointCoords[2 * out.triangleCorners[3 * i + 2]];
      double const size = ((b[0] - a[0]) * (c[1] - a[1]) - (b[1] - a[1]) * (c[0] - a[0])) / 2;
      EXPECT_TRUE(size > 0 && (!refines || size <= 0.5));
      area += size;
    }
    EXPECT_NEAR(area, 12, 1e-12);
    for (int i = 0; i < out.pointCount; ++i) {
      double const x = out.pointCoords[2 * i], y = out.pointCoords[2 * i + 1];
      // The sides run along the axes, so points that divide them share one coordinate with them
      // exactly.
      bool const isOnHull = x == 0 || x == 4 || y == 0 || y == 3;
      // Point 1 keeps its own marker 7. Other points on the hull, new ones included, get 1, and
      // inner ones have 0.
      EXPECT_EQ(out.pointMarkers[i], i == 1 ? 7 : isOnHull) << i;
    }
  }
}

}
