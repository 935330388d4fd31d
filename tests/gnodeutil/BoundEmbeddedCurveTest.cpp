/*
 * Tests boundEmbeddedCurveByEnvelope, which cuts a curve on a surface down to the stretches over a
 * rectangle in the surface's (u, v). Lines, arcs and full circles are laid on a plane, a cylinder
 * and a cone, and the parameter ranges of the pieces are compared. The tests also follow who owns
 * the curve afterwards.
 */
#include "gnodeutil/BoundEmbeddedCurve.h"

#include <gtest/gtest.h>

#include <numbers>
#include <vector>

#include "basalt/Geometry.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"

namespace {

double const PI = std::numbers::pi;
XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

// The parameter is the angle about the z axis, counted from X.
Owner<GCurve> makeArc(double height, double radius, double start, double end) {
  double const range[2] = {start, end};
  return Owner<GCurve>(new GArc(XYZ(0, 0, height), radius, X, Y, range));
}

Owner<GCurve> makeLine(XYZ const& from, XYZ const& to) { return Owner<GCurve>(new GLine(from, to)); }

TEST(BoundEmbeddedCurveTest, StretchesOverTheRectangleRemain) {
  Plane const plane;
  CylSurf const cylinder(X, Y, Z, XYZ(), 1);
  ConeSurf const cone(X, Y, Z, XYZ(), PI / 4);
  // On the half circle v is sin t, so v <= 0.5 leaves 0 to PI / 6 and 5 * PI / 6 to PI. The line
  // starts at x = -5 and is measured by length, so x = -2 to 2 is 3 to 7. For u >= 0.5 the piece
  // of the full circle runs through its start and ends beyond 2 * PI. Contact at a single point
  // gives no piece.
  struct {
    Surface const& surface;
    UV lo, hi;
    Owner<GCurve> curve;
    std::vector<UV> ranges;
  } cases[] = {
      {plane, {-2, -0.5}, {2, 0.5}, makeArc(0, 1, 0, PI), {{0, PI / 6}, {5 * PI / 6, PI}}},
      {plane, {-2, -2}, {2, 2}, makeArc(0, 1, 0, PI), {{0, PI}}},
      {plane, {-2, -2}, {2, 2}, makeLine({-5, 1, 0}, {5, 1, 0}), {{3, 7}}},
      {plane, {-2, -2}, {2, 2}, makeLine({-5, 3, 0}, {5, 3, 0}), {}},
      {plane, {-2, -2}, {0.5, 2}, Owner<GCurve>(new GArc()), {{PI / 3, 5 * PI / 3}}},
      {plane, {0.5, -2}, {2, 2}, Owner<GCurve>(new GArc()), {{5 * PI / 3, 7 * PI / 3}}},
      {plane, {-2, -2}, {2, 2}, Owner<GCurve>(new GArc()), {{0, 2 * PI}}},
      {plane, {-2, -2}, {1, 2}, Owner<GCurve>(new GArc()), {{0, 2 * PI}}},  // touches a side at its start
      {plane, {1, -2}, {2, 2}, Owner<GCurve>(new GArc()), {}},
      {cylinder, {0, 0}, {2, 5}, makeArc(1, 1, 1, 3), {{1, 2}}},
      {cylinder, {6, 0}, {8, 5}, makeArc(1, 1, 0, 3), {{0, 8 - 2 * PI}}},  // across the seam
      {cone, {0, 0}, {2, 5}, makeArc(1, 1, 1, 3), {{1, 2}}},
  };
  for (auto& test : cases) {
    SCOPED_TRACE(&test - cases);
    Envelope const rectangle(test.lo, test.hi);
    // Kept as a plain pointer because the call may take the curve out of test.curve.
    GCurve const* const given = test.curve.get();
    OwnerArr<GCurve> pieces;
    ASSERT_EQ(boundEmbeddedCurveByEnvelope(&test.surface, &rectangle, test.curve, 1e-6, pieces), ERR_SUCCESS);
    ASSERT_EQ(pieces.size(), int(test.ranges.size()));
    // The given curve itself becomes the last piece; if there are no pieces, it stays with the
    // caller.
    EXPECT_EQ(pieces.empty() ? test.curve.get() : pieces[pieces.size() - 1], given);
    EXPECT_EQ(bool(test.curve), pieces.empty());
    for (int i = 0; i < pieces.size(); ++i)
      for (int end = 0; end < 2; ++end) EXPECT_NEAR(pieces[i]->getEndParam(end), test.ranges[i][end], 1e-6);
  }
}

TEST(BoundEmbeddedCurveTest, ShortCurvesAndMissingOnesGiveNothing) {
  Plane const plane;
  Envelope const rectangle(UV(-2, -2), UV(2, 2));
  OwnerArr<GCurve> pieces;
  // The arc lies inside the rectangle but is only 0.01 long, less than the tolerance of 0.1.
  Owner<GCurve> curve = makeArc(0, 1, 0, 0.01), none;
  EXPECT_EQ(boundEmbeddedCurveByEnvelope(&plane, &rectangle, curve, 0.1, pieces), ERR_SUCCESS);
  EXPECT_TRUE(pieces.empty() && curve);
  EXPECT_EQ(boundEmbeddedCurveByEnvelope(&plane, &rectangle, none, 0.1, pieces), ERR_BAD_ARGUMENTS);
}

}
