/*
 * Checks whether the cross sections of a surface stay the same along it. A section is sampled at
 * some points and reduced to a skeleton of segment lengths and angles, and skeletons are compared
 * within tolerances. The result is 1 for equal sections, 2 for the same shape in another size and
 * 0 for different ones.
 */
#include "gnodeutil/SimilarCrossSections.h"

#include <gtest/gtest.h>

#include "basalt/Geometry.h"
#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/CrossSectionSkeleton.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);
double const LENGTH_TOL = 0.01, ANGLE_TOL = 0.01;

TEST(SimilarCrossSectionsTest, CylindersKeepTheirSizeAndConesTheirShape) {
  CylSurf const cylinder(X, Y, Z, XYZ(), 2);
  ConeSurf const cone(X, Y, Z, XYZ(), 0.5);
  struct {
    Surface const& surface;
    double lo[2], hi[2];
    // With index 0 the sections run along u. On the cone these arcs grow with v, which gives 2,
    // while its straight sections along v are equal. Starting at v = 0 includes a section shrunk
    // to a point, which is similar to none of the others.
    int varyingIndex, result;
  } const cases[] = {
      {cylinder, {0, 0}, {3, 5}, 0, 1}, {cylinder, {0, 0}, {3, 5}, 1, 1}, {cone, {0, 1}, {3, 5}, 0, 2},
      {cone, {0, 1}, {3, 5}, 1, 1},     {cone, {0, 0}, {3, 5}, 0, 0},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Envelope const rectangle(test.lo, test.hi);
    int result = 7;
    EXPECT_EQ(surfaceHasSimilarCrossections(&test.surface, &rectangle, 4, 7, test.varyingIndex, &result, LENGTH_TOL,
                                            ANGLE_TOL),
              ERR_SUCCESS);
    EXPECT_EQ(result, test.result);
  }
}

TEST(SimilarCrossSectionsTest, TolerancesAndCountsAreChecked) {
  CylSurf const cylinder(X, Y, Z, XYZ(), 2);
  Envelope const rectangle(UV(0, 0), UV(3, 5));
  // Each row breaks one limit: two sections and three points are the least that can be compared,
  // and a tolerance can be too small as well as too large.
  struct {
    int numSections, numPnts;
    double lengthTol, angleTol;
  } const cases[] = {
      {1, 7, 0.01, 0.01}, {4, 2, 0.01, 0.01}, {4, 7, 0.6, 0.01}, {4, 7, 0.01, 0.0008}, {4, 7, 0.01, 0.8}};
  for (auto const& test : cases) {
    int result = 7;
    EXPECT_EQ(surfaceHasSimilarCrossections(&cylinder, &rectangle, test.numSections, test.numPnts, 0, &result,
                                            test.lengthTol, test.angleTol),
              ERR_BAD_ARGUMENTS);
  }
}

TEST(SimilarCrossSectionsTest, SkeletonsOfArcsTellRadiusAndOpening) {
  CylSurf const cylinder(X, Y, Z, XYZ(), 2), wider(X, Y, Z, XYZ(), 3);
  CrossSectionSkeleton arc, wideArc, longArc, coarseArc;
  ASSERT_EQ(computeCrossSectionSkeleton(arc, &cylinder, 5, 0, 0, 2, 1), ERR_SUCCESS);
  ASSERT_EQ(computeCrossSectionSkeleton(wideArc, &wider, 5, 0, 0, 2, 1), ERR_SUCCESS);
  ASSERT_EQ(computeCrossSectionSkeleton(longArc, &cylinder, 5, 0, 0, 3, 1), ERR_SUCCESS);
  ASSERT_EQ(computeCrossSectionSkeleton(coarseArc, &cylinder, 3, 0, 0, 2, 1), ERR_SUCCESS);
  // Five points over an angle of 2 are 0.5 apart, so on radius 2 each chord is 2 * 2 * sin(0.25).
  EXPECT_NEAR(arc.m_avgSegLength, 4 * std::sin(0.25), 1e-9);
  // Distances are divided by the average segment, which takes the size out: 4 * sin(0.5) over 4 *
  // sin(0.25) is 2 * cos(0.25).
  EXPECT_NEAR(arc.m_distances[1][2], 2 * std::cos(0.25), 1e-9);
  EXPECT_NEAR(arc.m_angles[0][2], 0.5, 1e-9);
  // The second row takes every other point. Points 0, 2 and 4 leave one angle, and an arc of three
  // points leaves none.
  ASSERT_EQ(arc.m_angles[1].size(), 1);
  EXPECT_NEAR(arc.m_angles[1][0], 1, 1e-9);
  EXPECT_TRUE(coarseArc.m_angles[1].empty());

  int result;
  EXPECT_EQ(compareCrossSectionSkeletons(arc, wideArc, &result, LENGTH_TOL, ANGLE_TOL), ERR_SUCCESS);
  EXPECT_EQ(result, 2);
  for (auto const* other : {&longArc, &coarseArc}) {
    EXPECT_EQ(compareCrossSectionSkeletons(arc, *other, &result, LENGTH_TOL, ANGLE_TOL), ERR_SUCCESS);
    // Another opening or another number of points is a valid comparison with a negative answer,
    // not an error.
    EXPECT_EQ(result, 0);
  }
  DbgReportCapture const reports;
  EXPECT_EQ(compareCrossSectionSkeletons(arc, CrossSectionSkeleton(), &result, LENGTH_TOL, ANGLE_TOL), ERR_FAILURE);
  EXPECT_EQ(reports.count("not set"), 1);
}

}
