/*
 * Tests axis-aligned boxes around surfaces, whole or in part, and around a solid in a frame of the
 * caller's choice. Both functions write the low corner to box[0] and the high one to box[1], and
 * expectBox compares these by distance. Input that doesn't bound anything or doesn't form a frame
 * must come back as ERR_BAD_ARGUMENTS.
 */
#include "gnodeutil/faces/SurfaceBBox.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/BBoxesForCoordinateSystem.h"
#include "surfaces/SurfaceKinds.h"
#include "topology/SampleSolids.h"

namespace {

void expectBox(double const (*box)[3], XYZ const& low, XYZ const& high, double tol) {
  EXPECT_LT(vecDist(box[0], low), tol);
  EXPECT_LT(vecDist(box[1], high), tol);
}

TEST(SurfaceBBoxTest, PartsOfSurfaces) {
  Plane plane;
  CylSurf const cylinder(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 2);
  // The rows are the low and the high (u, v). Angles 0 to PI and heights 1 to 3 on radius 2 give x
  // from -2 to 2, y from 0 to 2 and z from 1 to 3. In reversed u falls from 1 to 0, which is
  // refused.
  double const part[2][2] = {{0, 1}, {PI, 3}}, reversed[2][2] = {{1, 0}, {0, 1}};
  double box[2][3];
  // Without a part the envelope of the surface sets the limits, and this plane has none yet.
  EXPECT_EQ(computeSurfaceBBox(&plane, box, TessEpsCntrl(), nullptr, 2), ERR_BAD_ARGUMENTS);
  plane.setEnvelope(Envelope(UV(0, 0), UV(1, 2)));
  ASSERT_EQ(computeSurfaceBBox(&plane, box, TessEpsCntrl(), nullptr, 2), ERR_SUCCESS);
  expectBox(box, {0, 0, 0}, {1, 2, 0}, 1e-9);
  ASSERT_EQ(computeSurfaceBBox(&cylinder, box, TessEpsCntrl(), part, 2), ERR_SUCCESS);
  expectBox(box, {-2, 0, 1}, {2, 2, 3}, 1e-3);
  EXPECT_EQ(computeSurfaceBBox(&cylinder, box, TessEpsCntrl(), part, 1), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(computeSurfaceBBox(&cylinder, box, TessEpsCntrl(), reversed, 2), ERR_BAD_ARGUMENTS);
}

TEST(SurfaceBBoxTest, IsolinesWhereNoFaceCanBeMade) {
  GLine const line(XYZ(0, 0, 0), XYZ(4, 0, 0)), other(XYZ(0, 2, 0), XYZ(4, 2, 2));
  Owner<Surface> const ruled = rule(Frame(), &line, &other);
  // v = 2 goes as far again beyond the second line, so the corner at u = 1 is (4, 4, 4).
  double const part[2][2] = {{0, 0}, {1, 2}};
  // Must exist before the call to catch its report. The box is still found after the report.
  DbgReportCapture const reports;
  double box[2][3];
  ASSERT_EQ(computeSurfaceBBox(ruled.get(), box, TessEpsCntrl(), part, 2), ERR_SUCCESS);
  EXPECT_EQ(reports.count("could not make a face"), 1);
  expectBox(box, {0, 0, 0}, {4, 4, 4}, 1e-9);
}

// The third axis is x cross y, and lengths of the axes don't matter. With y and -x as axes, x from
// 1 to 2 becomes -2 to -1. With inModel the same two corners are turned back into model
// coordinates, so low.x = 2 exceeds high.x = 1.
TEST(BBoxesForCoordinateSystemTest, Frames) {
  Owner<Geometry> const solid = makeBoxBetween({1, 2, 3}, {2, 4, 6});
  XYZ const x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  struct {
    XYZ x, y;
    bool inModel;
    XYZ low, high;
  } const cases[] = {
      {x * 3, y, false, {1, 2, 3}, {2, 4, 6}},
      {y * 2, -x, false, {2, -2, 3}, {4, -1, 6}},
      {y, -x, true, {2, 2, 3}, {1, 4, 6}},
      {x, z, false, {1, 3, -4}, {2, 6, -2}},
  };
  double box[2][3];
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    ASSERT_EQ(computeBBoxesForCoordinateSystem(solid.get(), test.x, test.y, box, test.inModel), ERR_SUCCESS);
    expectBox(box, test.low, test.high, 1e-9);
  }
  // These axes aren't perpendicular.
  EXPECT_EQ(computeBBoxesForCoordinateSystem(solid.get(), x, x + y, box, false), ERR_BAD_ARGUMENTS);
}

}
