/*
 * Checks distances, projections and intersections for lines, planes, boxes and triangles.
 * Directions and normals are passed in with odd lengths and both signs, since the results must not
 * depend on them, except that line parameters count in units of the direction. The tables
 * concentrate on contact, tolerances and degenerate input.
 */
#include "basalt/geometry/LinesAndPlanes.h"

#include <gtest/gtest.h>

#include "basalt/geometry/XYZ.h"

namespace {

TEST(LinesAndPlanes, distancesTakeDirectionsOfAnyLength) {
  XYZ const p(3, 4, 5), origin(1, 0, 0), z(0, 0, 7);
  XYZ foot;
  // p lies (2, 4, 5) from the origin. The 5 runs along the line, which leaves the root of 4 + 16.
  EXPECT_NEAR(linePntDist(p, origin, z), std::sqrt(20), 1e-14);
  projectOnLine(p, origin, z, foot);
  EXPECT_EQ(foot, XYZ(1, 0, 5));
  EXPECT_EQ(planePntDist(p, origin, -z), 5);
  projectOnPlane(p, origin, z, foot);
  EXPECT_EQ(foot, XYZ(3, 4, 0));
  EXPECT_EQ(planePlaneDist(origin, z, p, -z), 5);
  // Planes that aren't parallel meet somewhere, so their distance is 0.
  EXPECT_EQ(planePlaneDist(origin, z, p, XYZ(0, 1, 9)), 0);
  EXPECT_FALSE(pntsOnSameSideOfPlane(p, -p, origin, z));
  // At 1e-10 above the plane the point counts as lying on it, and so as being on the same side as
  // any other.
  EXPECT_TRUE(pntsOnSameSideOfPlane(XYZ(9, 9, 1e-10), -p, origin, z));
}

TEST(LinesAndPlanes, linesThroughABox) {
  struct Case {
    XYZ origin, dir;
    double tol;
    bool hits;
    double low, high;
  };
  XYZ const lo(0, 0, 0), hi(2, 4, 6);
  // The line is infinite, so negative parameters are hits too. In the first case x = -2 + 2t
  // enters at 0 with t = 1 and leaves at 2 with t = 2. A tolerance of 0.1 widens the box on each
  // side, which turns 1 and 3 into 0.9 and 3.1.
  for (auto const& [origin, dir, tol, hits, low, high] : {
           Case{{-2, 1, 1}, {2, 0, 0}, 0, true, 1, 2},  // in units of the direction
           Case{{-2, 1, 1}, {-1, 0, 0}, 0, true, -4, -2},
           Case{{1, 1, 1}, {0, 0, -1}, 0, true, -5, 1},  // starts inside
           Case{{-1, 0, 3}, {1, 0, 0}, 0, true, 1, 3},   // in a side
           Case{{-1, -0.1, 3}, {1, 0, 0}, 0, false, 0, 0},
           Case{{-1, -0.1, 3}, {1, 0, 0}, 0.1, true, 0.9, 3.1},
           Case{{-1, 1, 3}, {1, -1, 0}, 0, true, 1, 1},  // an edge
           Case{{-1, 0.9, 3}, {1, -1, 0}, 0, false, 0, 0},
           Case{{1, 1, 1}, {0, 0, 0}, 0, false, 0, 0},
       }) {
    SCOPED_TRACE(testing::Message() << origin.x << ' ' << origin.y << ' ' << dir.x);
    double found[2] = {0, 0};
    // The higher parameter comes first. After a miss both keep the zeros they started with.
    EXPECT_EQ(lineIntersectBox(origin, dir, tol, lo, hi, &found[0], &found[1]), hits);
    EXPECT_NEAR(found[0], high, 1e-14);
    EXPECT_NEAR(found[1], low, 1e-14);
  }
  double t;
  EXPECT_FALSE(lineIntersectBox(XYZ(1, 1, 1), XYZ(1, 1, 1), 0, hi, lo, &t));  // an empty box
}

TEST(LinesAndPlanes, boxesAgainstAPlane) {
  XYZ const lo(0, 0, 0), hi(1, 1, 1), diagonal(1, -1, 0);
  struct Case {
    XYZ point, normal;
    int expected;
  };
  // The answer is 1 when the box lies on the side the normal points to, with contact allowed, -1
  // on the other side and 0 when cut. Along the diagonal the box covers x - y from -1 to 1, so a
  // plane at -1.1 has all of it in front.
  for (auto const& [point, normal, expected] : {
           Case{{-1, 0, 0}, {1, 0, 0}, 1},
           Case{{0, 0, 0}, {2, 0, 0}, 1},
           Case{{0, 0, 0}, {-2, 0, 0}, -1},
           Case{{0.5, 0, 0}, {1, 0, 0}, 0},
           Case{{0, 0, 0}, diagonal, 0},
           Case{{0, 1.1, 0}, diagonal, 1},
           Case{{1.1, 0, 0}, diagonal, -1},
       }) {
    EXPECT_EQ(bboxPositionWithRespectToPlane(lo, hi, point, normal), expected) << point.x << ' ' << normal.x;
  }
}

TEST(LinesAndPlanes, trianglesOfNoHeightHaveNoNormal) {
  XYZ normal;
  XYZ const a(1e4, 1e4, 0), b = a + XYZ(1e-4, 0, 0);
  EXPECT_EQ(computeNormalToTriangle(a, b, a + XYZ(0, 1e-4, 0), normal), ERR_SUCCESS);
  EXPECT_EQ(normal, XYZ(0, 0, 1));
  // Twice the area is 1e-8 here, just as for the small triangle above, so area can't tell them
  // apart. The height of 1e-10 over a side of 100 makes this one degenerate.
  EXPECT_EQ(computeNormalToTriangle(XYZ(), XYZ(100, 0, 0), XYZ(50, 1e-10, 0), normal), ERR_SINGULAR);
  EXPECT_EQ(computeNormalToTriangle(a, a, b, normal), ERR_SINGULAR);
}

}
