/*
 * Checks the extents of curves, edge loops and boxes when measured in another frame: along the
 * axes of a plane, along axes that are not at right angles, after a transform, or along a line.
 * The expected numbers follow from a few simple shapes placed off the origin or turned by a
 * quarter.
 */
#include "gnodeutil/FrameExtents.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"

namespace {

// The number of expected values decides how many are read. Callers pass the first row of a box
// with six values: the three lows, then the three highs.
void expectNear(double const* values, std::vector<double> const& expected) {
  for (size_t i = 0; i < expected.size(); ++i) EXPECT_NEAR(values[i], expected[i], 1e-9);
}

TEST(FrameExtentsTest, CurvesInFrames) {
  GLine const line(XYZ(0, 0, 0), XYZ(1, 2, 0));
  Plane const turned(XYZ(0, 1, 0), XYZ(-1, 0, 0), XYZ(1, 1, 1)), level(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(1, 1, 1));
  double const length = std::sqrt(5);
  double box[2][3], params[2][3];
  ASSERT_EQ(mockProjectCurveOnCoordinateSystem(&line, &turned, box, params), ERR_SUCCESS);
  // Seen from (1, 1, 1), the line runs from (-1, -1, -1) to (0, 1, -1). The turned axes take y as
  // u and -x as v, which gives u from -1 to 1 and v from 0 to 1.
  expectNear(box[0], {-1, 0, -1, 1, 1, -1});
  // The parameters are laid out like the box: the lowest u lies at the start of the line, the
  // lowest v at its end.
  EXPECT_NEAR(params[0][0], 0, 1e-9);
  EXPECT_NEAR(params[0][1], length, 1e-9);
  ASSERT_EQ(mockProjectCurveOnCoordinateSystem(&line, &level, box), ERR_SUCCESS);
  expectNear(box[0], {-1, -1, -1, 0, 1, -1});
  ASSERT_EQ(mockProjectCurveOnCoordinateSystem(&line, nullptr, box), ERR_SUCCESS);
  expectNear(box[0], {0, 0, 0, 1, 2, 0});
  ASSERT_EQ(mockProjectCurveSegmentOnCoordinateSystem(&line, 0, length / 2, &level, box), ERR_SUCCESS);
  expectNear(box[0], {-1, -1, -1, -0.5, 0, -1});
  EXPECT_EQ(mockProjectCurveSegmentOnCoordinateSystem(&line, 1, 0, &level, box), ERR_BAD_ARGUMENTS);
  GLine const endless;
  EXPECT_EQ(mockProjectCurveOnCoordinateSystem(&endless, &level, box), ERR_BAD_ARGUMENTS);
}

TEST(FrameExtentsTest, LoopsInObliqueFrames) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {1, 1})});
  EdgeLoop const* const loop = getFace(*sheet, 0)->getFirstLoop();
  double const axes[2][3] = {{1, 0, 0}, {0, 1, 0}}, skew[2][3] = {{1, 0, 0}, {1, 1, 0}};
  double ranges[2][2];
  struct {
    double angle;
    std::vector<double> ranges;
  } const cases[] = {{0, {0, 1, 0, 1}}, {0.0008, {0, 1, 0, 1}}, {std::atan(1), {0, 2, 0, std::sqrt(2)}}};
  for (auto const& test : cases) {
    ASSERT_EQ(mockFindEdgeLoopAngledEnvelope(loop, axes, test.angle, TessEpsCntrl(), ranges), ERR_SUCCESS);
    expectNear(ranges[0], test.ranges);
  }
  EXPECT_EQ(mockFindEdgeLoopAngledEnvelope(loop, axes, HALF_PI, TessEpsCntrl(), ranges), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(mockFindEdgeLoopAngledEnvelope(loop, skew, 0, TessEpsCntrl(), ranges), ERR_BAD_ARGUMENTS);
}

TEST(FrameExtentsTest, Boxes) {
  double const box[2][3] = {{0, 0, 0}, {1, 2, 3}};
  Plane const level, upright(XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(0, 0, 0));
  EXPECT_NEAR(maxDiagonalLengthOfBBoxProjection(&level, box), std::sqrt(5), 1e-9);
  EXPECT_NEAR(maxDiagonalLengthOfBBoxProjection(&upright, box), std::sqrt(13), 1e-9);

  Trf quarterTurn;
  quarterTurn.m[0][0] = quarterTurn.m[1][1] = 0;
  quarterTurn.m[0][1] = -1;
  quarterTurn.m[1][0] = 1;
  XYZ low(0, 0, 0), high(1, 2, 3);
  ASSERT_EQ(transformBBox(&quarterTurn, low, high), ERR_SUCCESS);
  // The turn maps (x, y) to (-y, x), so y from 0 to 2 becomes x from -2 to 0. Both corners are
  // overwritten in place.
  expectNear(low, {-2, 0, 0});
  expectNear(high, {0, 1, 3});

  double const square[2][2] = {{0, 0}, {1, 1}};
  double range[2];
  ASSERT_EQ(projectBoxToLine2d(square, UV(0, 0), UV(1, 1), range), ERR_SUCCESS);
  // The far corner comes at 1 and not at sqrt(2), because the range counts multiples of the given
  // vector.
  expectNear(range, {0, 1});
}

}
