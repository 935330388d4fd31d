/*
 * Checks the functions that build arcs from points, lines and cylinders, and the one that finds
 * the nearest points of two lines. Expected values come from figures simple enough to work out by
 * hand, such as unit circles and right angles. Where no arc exists, the functions must return
 * null.
 */
#include "curves/ArcConstruction.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/CylSurf.h"

namespace {

// The middle point decides which way round the arc goes. From (1, 0, 0) to (0, 1, 0) by way of (0,
// -1, 0) it takes the long way, three quarters of a turn about -z. The last case is a very flat
// arc: radius 1000 and about 0.6 long, so it sweeps 0.0006.
TEST(ArcConstruction, ThreePointArcRunsThroughItsPointsInOrder) {
  struct {
    XYZ start, end, middle, normal;
    double sweep;
  } const cases[] = {
      {XYZ(1, 0, 0), XYZ(-1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), PI},
      {XYZ(1, 0, 0), XYZ(-1, 0, 0), XYZ(0, -1, 0), XYZ(0, 0, -1), PI},
      {XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, -1, 0), XYZ(0, 0, -1), 3 * HALF_PI},
      {XYZ(500, 0, 1000), XYZ(500, 0.6, 999.9998199999838), XYZ(500, 0.3, 999.999954999999), XYZ(-1, 0, 0), 0.0006}};
  for (auto const& c : cases) {
    Owner<GArc> const arc(create3PntArc(c.start, c.end, c.middle));
    ASSERT_TRUE(arc);
    XYZ start, end, normal;
    arc->getEnds(start, end);
    arc->getVecs(nullptr, nullptr, normal, nullptr);
    EXPECT_LT((start - c.start).length(), 1e-9);
    EXPECT_LT((end - c.end).length(), 1e-9);
    EXPECT_LT((normal - c.normal).length(), 1e-6);
    EXPECT_NEAR(arc->getEndParam(1) - arc->getEndParam(0), c.sweep, 1e-6);
    // These start at values that fail the check below, so an output that projectPoint leaves unset
    // is noticed.
    double dist = 1;
    bool inside = false;
    EXPECT_EQ(arc->projectPoint(c.middle, nullptr, nullptr, false, &dist, &inside), ERR_SUCCESS);
    EXPECT_TRUE(inside && dist < 1e-9);
  }
  // Three points on one line, and a middle that coincides with the start, determine no circle.
  EXPECT_FALSE(Owner<GArc>(create3PntArc(XYZ(0, 0, 0), XYZ(2, 0, 0), XYZ(1, 0, 0))));
  EXPECT_FALSE(Owner<GArc>(create3PntArc(XYZ(0, 0, 0), XYZ(2, 0, 0), XYZ(0, 0, 0))));
}

// Counterclockwise about z, the way from (1, 0, 0) to (0, 1, 0) would be a quarter turn. The arc
// goes the other way, so its own normal is the negated one and its length at radius 1 is 3 *
// HALF_PI.
TEST(ArcConstruction, WithoutMiddleTheArcRunsClockwiseAboutTheNormal) {
  // The second normal is the direction in which angles are counted from by default.
  struct {
    XYZ normal, start, end;
  } const cases[] = {{XYZ(0, 0, 1), XYZ(1, 0, 0), XYZ(0, 1, 0)}, {XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1)}};
  for (auto const& c : cases) {
    Owner<GArc> const arc = createArcBetweenPoints(XYZ(0, 0, 0), c.start, c.end, nullptr, c.normal);
    ASSERT_TRUE(arc);
    XYZ normal, start, end;
    arc->getVecs(nullptr, nullptr, normal, nullptr);
    arc->getEnds(start, end);
    EXPECT_LT((normal + c.normal).length(), 1e-12);
    EXPECT_LT((start - c.start).length() + (end - c.end).length(), 1e-9);
    EXPECT_NEAR(arc->approxLength(), 3 * HALF_PI, 1e-9);
  }
  DbgReportCapture reports;
  // Here a middle point is given, but (0, 0, 1) lies off the plane of the centre and both ends.
  EXPECT_FALSE(createArcBetweenPoints(XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1)));
  EXPECT_EQ(reports.count("Trying to make arc on wrong plane."), 1);
}

// At a right angle the fillet touches the lines at its radius from the corner b. With 0.5 that is
// halfway along the unit segments; with 1.5 it is beyond their ends, so both flags, still true
// from the first call, must turn false. Segments that run straight on have no fillet.
TEST(ArcConstruction, FilletTouchesBothSegments) {
  XYZ const a(0, 0, 1), b(1, 0, 1), c(1, 1, 1);
  XYZ tangents[2];
  bool inside[2];
  Owner<GArc> const fillet = createArcTangent2Lines(a, b, c, 0.5, &tangents[0], &inside[0], &tangents[1], &inside[1]);
  ASSERT_TRUE(fillet);
  EXPECT_LT((XYZ(fillet->getCenter()) - XYZ(0.5, 0.5, 1)).length(), 1e-12);
  EXPECT_NEAR(fillet->approxLength(), 0.5 * HALF_PI, 1e-12);
  EXPECT_LT((tangents[0] - XYZ(0.5, 0, 1)).length() + (tangents[1] - XYZ(1, 0.5, 1)).length(), 1e-12);
  EXPECT_TRUE(inside[0] && inside[1]);
  createArcTangent2Lines(a, b, c, 1.5, nullptr, &inside[0], nullptr, &inside[1]);
  EXPECT_FALSE(inside[0] || inside[1]);
  EXPECT_FALSE(createArcTangent2Lines(a, b, XYZ(3, 0, 1), 0.5));
}

// Both ends of the arc must coincide with the points that the cylinder itself evaluates at (1, 3)
// and (2, 3).
TEST(ArcConstruction, CircleOfCylinderAtHeight) {
  CylSurf const cylinder(XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(1, 0, 0), XYZ(5, 0, 0), 2);
  GArc arc;
  setCircleForCylSurf(&arc, cylinder, 2, 1, 3);
  for (int end = 0; end < 2; ++end) {
    double const uv[2] = {1.0 + end, 3};
    XYZ onArc, onCylinder;
    arc.getEnd(end, onArc);
    cylinder.evaluate(uv, onCylinder);
    EXPECT_LT((onArc - onCylinder).length(), 1e-12);
  }
}

// The nearest points are (3, 0, 0) at ta = 2 and (3, 0, 2) at tb = -5, so the distance is 2 and
// the middle (3, 0, 1). Lines of opposite direction count as parallel: the result is then 2
// instead of 0, and the distance is still set.
TEST(ArcConstruction, NearestPointsOfTwoLines) {
  GLine const a(false, XYZ(1, 0, 0), XYZ(1, 0, 0)), across(false, XYZ(3, 5, 2), XYZ(0, 1, 0));
  GLine const along(false, XYZ(0, 0, 4), XYZ(-1, 0, 0));
  double ta = 0, tb = 0, dist = 0;
  XYZ middle;
  EXPECT_EQ(lineXlineLoc(&a, &across, &ta, &tb, &dist, middle), 0);
  EXPECT_NEAR(ta, 2, 1e-12);
  EXPECT_NEAR(tb, -5, 1e-12);
  EXPECT_NEAR(dist, 2, 1e-12);
  EXPECT_LT((middle - XYZ(3, 0, 1)).length(), 1e-12);
  EXPECT_EQ(lineXlineLoc(&a, &along, &ta, &tb, &dist), 2);
  EXPECT_NEAR(dist, 4, 1e-12);
}

}
