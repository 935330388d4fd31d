/*
 * Takes a point from a curve at a known parameter and asks for that parameter back, by plain
 * projection or along a direction. Small builders supply the curves, and one loop runs through
 * them, choosing the kind of projection by whether a direction is given. As the point lies on the
 * curve, the right answer has distance zero and any other place is wrong.
 */
#include <gtest/gtest.h>

#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"

namespace {

XYZ const ORIGIN(0, 0, 0), X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

Owner<GCurve> makeCubic() {
  Arr<WPoint> pnts;
  Arr<double> knots;
  for (WPoint const& pnt : {WPoint{9, 0}, WPoint{6, 4}, WPoint{6, 7}, WPoint{7, 2}}) pnts.append(pnt);
  // Integer division gives four zeros and four ones, the knots of a single cubic piece.
  for (int i = 0; i < 8; ++i) knots.append(i / 4);
  return Owner<GCurve>(new GNurbSpline(3, /*rational=*/false, /*periodic=*/false, pnts, knots));
}

Owner<GCurve> makeHermiteSpline() {
  Arr<XYZ> pnts, tangents;
  Arr<double> params;
  for (XYZ const& pnt : {XYZ(9, 0, 0), XYZ(7, 2, 0)}) pnts.append(pnt);
  for (XYZ const& tangent : {XYZ(-9, 12, 0), XYZ(3, -15, 0)}) tangents.append(tangent);
  for (int i = 0; i < 2; ++i) params.append(i);
  return Owner<GCurve>(new GHermiteSpline(pnts, tangents, params, /*periodic=*/false));
}

// Its coordinates keep no more than eight decimals.
Owner<GCurve> makeDistantSpline() {
  Arr<XYZ> pnts;
  // Near 1e7 neighbouring doubles are about 2e-9 apart, so even the point taken from the curve is
  // off by that much.
  for (XYZ const& pnt : {XYZ(6.8, 8.4, 0), XYZ(8, 3, 0), XYZ(4, 9.7, 0)}) pnts.append(pnt + (X - Y) * 1e7);
  return Owner<GCurve>(new GHermiteSpline(pnts, nullptr, nullptr, /*periodic=*/false));
}

Owner<GCurve> makeArc() {
  double const range[2] = {0, 2};
  return Owner<GCurve>(new GArc(ORIGIN, 1, X, Y, range));
}

// Another place that is nearly as near, and not far away along the curve, doesn't hide the nearest one.
TEST(NearestPlace, pointOfTheCurveIsFoundBesideAnotherPlace) {
  struct {
    Owner<GCurve> curve;
    double param;
    XYZ dir;  // zero: none
  } const cases[] = {
      {makeCubic(), 0.75, ORIGIN},
      {makeHermiteSpline(), 0.75, ORIGIN},
      {makeDistantSpline(), 0, ORIGIN},
      {makeCubic(), 0.75, XYZ(0, 0.1, 1)},
      {makeArc(), 0.179, XYZ(0.023, -1, 0.037)},
      {GCylindricalHelix::create(ORIGIN, X, Z, 1, 0.2, 0, 6), 1.2, XYZ(-4, 1, 1)},
  };
  for (auto const& c : cases) {
    XYZ pnt;
    // No case expects -1, so a parameter that was never set fails the comparison.
    double t = -1;
    c.curve->evaluate(false, c.param, pnt);
    bool const hasDir = c.dir.length() > 0;
    EXPECT_EQ(hasDir ? c.curve->projectPointAlongDir(pnt, c.dir, &t) : c.curve->projectPoint(pnt, nullptr, &t),
              ERR_SUCCESS);
    EXPECT_NEAR(t, c.param, 1e-7) << &c - cases;
  }
}

}
