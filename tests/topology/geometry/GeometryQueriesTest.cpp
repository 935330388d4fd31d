// Points in bodies, and how far bodies reach.
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/construction/EnvelopeFace.h"
#include "surfaces/SurfaceKinds.h"
#include "topology/SampleSolids.h"

namespace {

TEST(GeometryQueriesTest, PointsInBodies) {
  Owner<Geometry> const box = makeBox({10, 10, 10}), cylinder = makeCylinder(1, 3);
  // A ray through an edge gives no clear count, so another must be tried. The points for the first
  // ray lie (1, 2.1) in x and y before an upright edge: (9, 7.9) before (10, 10) and (-1, -2.1)
  // before (0, 0).
  struct {
    char const* name;
    Geometry const* geom;
    XYZ pnt;
    PntWithinState state;
  } const cases[] = {
      {"in the cylinder", cylinder.get(), {0.1, 0.2, 1.5}, PNT_INSIDE},
      {"above the cylinder", cylinder.get(), {0, 0, 5}, PNT_OUTSIDE},
      {"on the cylinder", cylinder.get(), {0, 1, 1.5}, PNT_ON_BOUNDARY},
      {"on a corner", box.get(), {10, 0, 10}, PNT_ON_BOUNDARY},
      {"first ray leaves through an edge", box.get(), {9, 7.9, 1.8}, PNT_INSIDE},
      {"first ray enters through an edge", box.get(), {-1, -2.1, 1.8}, PNT_OUTSIDE},
      {"four rays leave through edges", box.get(), {8.4375, 4, 5}, PNT_INSIDE},
      {"first ray runs away", box.get(), {11, 11, 11}, PNT_OUTSIDE},
  };
  for (auto const& test : cases) {
    PntWithinState state;
    EXPECT_EQ(test.geom->isPntWithin(test.pnt, &state), ERR_SUCCESS) << test.name;
    EXPECT_EQ(state, test.state) << test.name;
  }

  // In a void every ray counts -1.
  box->flipOrientation();
  DbgReportCapture const reports;
  PntWithinState state;
  // A point inside then yields -1, which fits neither state, so the query fails with a report.
  // Outside the body the count stays 0 and the answer holds.
  EXPECT_EQ(box->isPntWithin(XYZ(5, 5, 5), &state), ERR_FAILURE);
  EXPECT_EQ(reports.count("cannot get a good intersection count"), 1);
  EXPECT_EQ(box->isPntWithin(XYZ(5, 5, 11), &state), ERR_SUCCESS);
  EXPECT_EQ(state, PNT_OUTSIDE);
}

TEST(GeometryQueriesTest, ExtremaInDirections) {
  Owner<Geometry> const box = makeBox({1, 1, 2}), cylinder = makeCylinder(1, 3);
  Owner<Geometry> const holed = makeSheet({makeRectangle({0, 0}, {9, 9}), makeHole({1, 1}, {8, 8})});
  // The square reaches further than the triangle, though not beyond its box.
  Owner<Geometry> const islands = makeSheet({{{0, 0}, {9, 0}, {0, 9}}, makeRectangle({7, 7}, {8, 8})});
  double const root2 = std::sqrt(2), root3 = std::sqrt(3);
  // Values are distances along the normalized direction: (0, 0, 3) gives 2 on the box, not 6. For
  // the cylinder along (1, 0, 1), the points (-1, 0, 0) and (1, 0, 3) give -1 / root2 and 4 /
  // root2.
  struct {
    char const* name;
    Geometry const* geom;
    XYZ direction;
    double low, high;
  } const cases[] = {
      {"box, upwards", box.get(), {0, 0, 3}, 0, 2},
      {"box, across", box.get(), {1, 1, 1}, 0, 4 / root3},
      {"cylinder, upwards", cylinder.get(), {0, 0, 1}, 0, 3},
      {"cylinder, sideways", cylinder.get(), {1, 0, 0}, -1, 1},
      {"cylinder, through the middles of its shells", cylinder.get(), {0, 1, 0}, -1, 1},
      {"cylinder, across", cylinder.get(), {1, 0, 1}, -1 / root2, 4 / root2},
      {"sheet with a hole", holed.get(), {1, 1, 0}, 0, 18 / root2},
      {"islands", islands.get(), {1, 1, 0}, 0, 16 / root2},
  };
  for (auto const& test : cases) {
    double range[2];
    EXPECT_EQ(test.geom->findExtremaInDirection(test.direction, range), ERR_SUCCESS) << test.name;
    EXPECT_NEAR(range[0], test.low, 1e-6) << test.name;
    EXPECT_NEAR(range[1], test.high, 1e-6) << test.name;
    // The third argument is the point to measure from. Passing the direction itself moves that
    // point forward by its length, so the low end drops by as much, from 0 to -3 for (0, 0, 3).
    EXPECT_EQ(test.geom->findExtremaInDirection(test.direction, range, test.direction), ERR_SUCCESS) << test.name;
    EXPECT_NEAR(range[0], test.low - test.direction.length(), 1e-6) << test.name;
  }

  double range[2];
  EXPECT_EQ(box->findExtremaInDirection(XYZ(), range), ERR_BAD_ARGUMENTS);
  // A body without faces has no extent and is refused like the zero direction.
  EXPECT_EQ(Geometry(TessEpsCntrl()).findExtremaInDirection(XYZ(1, 0, 0), range), ERR_BAD_ARGUMENTS);
}

// Most of a sphere of radius 2, with its edges on the side of the x axis.
TEST(GeometryQueriesTest, FacesBulgeBeyondTheirEdges) {
  Frame const frame = getObliqueFrame(/*leftHanded=*/false);
  Owner<Surface> surface = revolve(frame, getProfileArc(0, -HALF_PI, HALF_PI));
  // Leaves out a narrow strip at the x axis and the caps at the poles, so the point furthest
  // towards -x lies well within the face.
  Envelope const box(UV(0.1, -1.4), UV(6.1, 1.4));
  Geometry geom{TessEpsCntrl()};
  ASSERT_TRUE(makeFaceForEnvelope(surface, &geom, &box));
  double range[2];
  ASSERT_EQ(geom.findExtremaInDirection(-frame.m_x, range, frame.m_origin), ERR_SUCCESS);
  // The edges reach no further than 2 * cos(1.4), about 0.34, towards -x; the 2 has to come from
  // the inside of the face, at the angle PI.
  EXPECT_NEAR(range[1], 2, 1e-6);
}

}
