/*
 * Checks fits of directions, affine spans and lines to points in space, the recognition of
 * isoparametric UV sequences and the scales of a surface metric. The spatial cases are written in
 * simple local coordinates and then moved into a slanted frame far from the origin. Expected
 * directions are therefore the axes of that frame, and loss of digits through the large offset
 * would show.
 */
#include "MakeArr.h"
#include "basalt/solvers/Fitting.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "basalt/geometry/Directions.h"

namespace {

// Points x_i a + y_i b + z_i (a x b) about a point far from the origin, a and b being slanted.
XYZ const CENTRE(2000, -300, 40);
// Unit vectors at right angles, so distances in local coordinates are kept in space.
XYZ const A = XYZ(2, -1, 2) * (1. / 3), B = XYZ(2, 2, -1) * (1. / 3), C = XYZ(-1, 2, 2) * (1. / 3);
Arr<XYZ> place(std::vector<XYZ> const& local) {
  Arr<XYZ> result;
  for (XYZ const& p : local) result.append(CENTRE + A * p.x + B * p.y + C * p.z);
  return result;
}

TEST(Fitting, sortsTheMainDirections) {
  Arr<XYZ> const pnts = place({{99, 99, 99}, {-9, 1, 0}, {9, 1, 0}, {-9, -1, 0.1}, {9, -1, 0.1}, {5, 5, 5}});
  double centroid[3], m[3][3];
  // The range 1 to 4 includes both ends and leaves out the first and last points, which would
  // spoil the centroid. Its local z is the mean of 0, 0, 0.1 and 0.1, hence 0.05.
  ASSERT_EQ(computeEigenMatrixForLeastSquaresFit(ConstVecAccessorFromArray<XYZ>(pnts), 1, 4, 2, false, centroid, m),
            ERR_SUCCESS);
  EXPECT_NEAR(vecDist(centroid, CENTRE + C * 0.05), 0, 1e-12);
  EXPECT_EQ(std::abs(vecsAreParallelExact(m[0], A)), 1);
  // The last direction has the least spread. The points tilt by 0.1 over a width of 2, which
  // leaves it a share of about 0.05 along B.
  EXPECT_LT(std::abs(vecDot(m[2], B)), 0.06);
  EXPECT_NEAR(vecVolume(m[0], m[1], m[2]), 1, 1e-14);
  EXPECT_NE(computeEigenMatrixForLeastSquaresFit(ConstVecAccessorFromArray<XYZ>(pnts), 4, 6, 2, false, centroid, m),
            ERR_SUCCESS);
}

TEST(Fitting, findsTheSpanOfTheLowestDimension) {
  struct Case {
    int dimension;
    std::vector<XYZ> local;
    XYZ axis;  // the direction of a line, the normal of a plane
  } const cases[] = {
      {0, {{0, 0, 0}, {0.001, 0, 0}}, {}},
      {1, {{-5, 0, 0}, {3, 0.005, 0}, {7, 0, 0}}, A},
      {2, {{0, 0, 0}, {5, 0, 0}, {5, 3, 0.005}, {0, 3, 0}}, C},
      {3, {{0, 0, 0}, {5, 0, 0}, {0, 3, 0}, {0, 0, 1}}, {}},
      {0, {{1, 2, 3}}, {}},
  };
  for (Case const& c : cases) {
    Arr<XYZ> const pnts = place(c.local);
    AffineSpan span;
    double maxDist = -1;
    ASSERT_EQ(findAffineSpanOfPoints(ConstVecAccessorFromArray<XYZ>(pnts), 0.01, &span, &maxDist), ERR_SUCCESS);
    EXPECT_EQ(span.dimension(), c.dimension);
    EXPECT_LE(maxDist, 0.01);
    EXPECT_TRUE(span.m_frame.isOrthonormal() && span.m_frame.isRightHanded());
    if (c.dimension == 1 || c.dimension == 2) {
      // A line is described by the first axis of the span and a plane by the third, its normal.
      // The sign is left open.
      EXPECT_GT(std::abs(vecDot(span[c.dimension == 1 ? 0 : 2], c.axis)), 0.99999);
    }
  }
}

TEST(Fitting, fitsLines) {
  Arr<double[3]> pnts;
  for (double t : {3., -2., 7.}) pnts.append(CENTRE - A * t);
  double p[3], dir[3];
  ASSERT_EQ(findLeastSquaresLineOfPoints(pnts, p, dir), ERR_SUCCESS);
  // Measuring the distance to A pins down the sign of the direction too, although the points were
  // placed along -A in no sorted order.
  EXPECT_NEAR(vecDist(dir, A), 0, 1e-12);
  pnts.resize(1);
  EXPECT_EQ(findLeastSquaresLineOfPoints(pnts, p, dir), ERR_SINGULAR);
  EXPECT_NE(findLeastSquaresLineOfPoints(Arr<double[3]>(), p, dir), ERR_SUCCESS);
}

TEST(Fitting, tellsIsoparametricSequences) {
  struct Case {
    std::vector<UV> uvs;
    // 0 means constant u and 1 constant v. When both are constant within the tolerance, u is
    // reported and the sequence counts as degenerate.
    int which;  // -1 none
    double value;
    bool degenerate;
  } const cases[] = {
      {{{2, 0}, {2, 5}, {2 + 1e-10, 9}}, 0, 2, false},
      {{{0, 7}, {5, 7}}, 1, 7, false},
      {{{0, 7}, {5, 7}, {9, 7.1}}, -1, 0, false},
      {{{3, 4}, {3, 4 + 1e-10}}, 0, 3, true},
      {{}, -1, 0, false},
  };
  for (Case const& c : cases) {
    Arr<UV> const uvs = makeArr(c.uvs);
    int which = -1;
    double value = 0;
    // Starting from the opposite of the expected flag reveals a call that does not set it.
    bool degenerate = !c.degenerate;
    EXPECT_EQ(uvPntSequenceIsIsoparametric(ConstVecAccessorFromArray<UV>(uvs), &which, &value, &degenerate, 1e-9),
              c.which >= 0);
    EXPECT_EQ(which, c.which);
    EXPECT_NEAR(value, c.value, 1e-9);
    EXPECT_EQ(degenerate, c.degenerate);
  }
}

TEST(Fitting, measuresSurfaceScales) {
  double smallest = -1, largest = -1;
  double const sheared[2][2] = {{1e12, 1e6}, {1e6, 2}};
  EXPECT_EQ(getMinMaxSurfScaleAtPoint(sheared, &smallest, &largest), ERR_SUCCESS);
  // The scales are the square roots of the eigenvalues. Trace and determinant are both about 1e12,
  // so the eigenvalues are about 1e12 and 1; a small one found by subtracting from the trace would
  // lose its digits.
  EXPECT_NEAR(smallest, 1, 1e-9);
  EXPECT_NEAR(largest, 1e6, 1e-3);
  double const pole[2][2] = {{0, 0}, {0, 4}};
  EXPECT_EQ(getMinMaxSurfScaleAtPoint(pole, &smallest, &largest), ERR_SUCCESS);
  EXPECT_EQ(smallest, 0);
  // The determinant is 1 - 4 = -3, so one eigenvalue is negative and has no real scale.
  double const negative[2][2] = {{1, 2}, {2, 1}};
  EXPECT_EQ(getMinMaxSurfScaleAtPoint(negative, &smallest, &largest), ERR_BAD_ARGUMENTS);
}

}
