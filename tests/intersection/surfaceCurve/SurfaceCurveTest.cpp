// Planes and cylinders cut by lines and conics.
#include <gtest/gtest.h>

#include <cmath>
#include <functional>
#include <string>

#include "basalt/Vectors.h"
#include "intersection/surfaceCurve/IntersectSurfWithCurve.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"

namespace {

XYZ const ORIGIN(0, 0, 0), X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

Owner<GCurve> segment(XYZ const& start, XYZ const& end) { return Owner<GCurve>(new GLine(start, end)); }
// The vectors a and b are the half axes themselves, lengths included: parameter 0 is at centre +
// a, and a quarter turn later the curve is at centre + b.
Owner<GCurve> ellipse(XYZ const& centre, XYZ const& a, XYZ const& b) {
  double const range[2] = {0, TWO_PI};
  return Owner<GCurve>(new GEllipse(centre, a, b, range));
}
Owner<GCurve> arc(XYZ const& centre, double radius, XYZ const& x, XYZ const& y, double end = TWO_PI) {
  double const range[2] = {0, end};
  return Owner<GCurve>(new GArc(centre, radius, x, y, range));
}

struct Case {
  std::string name;
  std::function<Owner<GCurve>()> make;
  CompareSetResult result;  // within the curve's bounds
  // Points expected with the curve cut off at its ends, and with it extended beyond them. A curve
  // that lies in the surface reports no single points, so both are 0.
  int numWithin, numUnbound;
};

void PrintTo(Case const& c, std::ostream* out) { *out << c.name; }

// Runs the case bounded and unbounded. Only CSR_WHOLE_A is taken from c.result; otherwise the
// expected result follows from the count. LineEndsBefore has 0 points within its ends and 1
// beyond, so the first pass wants CSR_DISJOINT and the second CSR_POINTS.
void check(Surface const& surface, Case const& c) {
  Owner<GCurve> const curve = c.make();
  for (bool const bounded : {true, false}) {
    Arr<double[2]> uvs;
    Arr<double> params;
    Arr<double[3]> pnts;
    // Starts as an error so that a call which leaves it unwritten fails the check below.
    Err err = ERR_CANCELLED;
    CompareSetResult const result =
        intersectSurfWithCurve(&surface, curve.get(), bounded, true, &uvs, &params, &pnts, &err);
    int const count = bounded ? c.numWithin : c.numUnbound;
    EXPECT_EQ(err, ERR_SUCCESS);
    EXPECT_EQ(result, c.result == CSR_WHOLE_A ? c.result : count ? CSR_POINTS : CSR_DISJOINT) << bounded;
    // The arrays run in parallel, one entry per point, so a wrong size has to leave the function
    // before the loop indexes them.
    ASSERT_EQ(pnts.size(), count) << bounded;
    ASSERT_EQ(uvs.size(), count);
    ASSERT_EQ(params.size(), count);
    for (int i = 0; i < count; ++i) {
      XYZ onSurface, onCurve;
      surface.evaluate(uvs[i], onSurface);
      curve->evaluate(true, params[i], onCurve);
      EXPECT_LT(vecDist(onSurface, pnts[i]), 1e-8);
      EXPECT_LT(vecDist(onCurve, pnts[i]), 1e-8);
      // A point reported twice, for example at the seam of a closed curve, would show up here.
      for (int j = 0; j < i; ++j) EXPECT_GT(vecDist(pnts[i], pnts[j]), 1e-4);
    }
  }
}

class PlaneCurveTest : public testing::TestWithParam<Case> {};

TEST_P(PlaneCurveTest, Meets) { check(Plane(Z, XYZ(5, 5, 1)), GetParam()); }

INSTANTIATE_TEST_SUITE_P(
    , PlaneCurveTest,
    testing::Values(
        Case{"Line", [] { return segment(ORIGIN, XYZ(1, 2, 3)); }, CSR_POINTS, 1, 1},
        Case{"LineEndsBefore", [] { return segment(ORIGIN, XYZ(1, 2, 0.9)); }, CSR_DISJOINT, 0, 1},
        Case{"LineInside", [] { return segment(XYZ(0, 0, 1), XYZ(1, 2, 1)); }, CSR_WHOLE_A, 0, 0},
        Case{"LineBeside", [] { return segment(XYZ(0, 0, 1.00000001), XYZ(1, 2, 1.00000001)); }, CSR_DISJOINT, 0, 0},
        Case{"Circle", [] { return arc(ORIGIN, 2, X, Z); }, CSR_POINTS, 2, 2},
        Case{"Arc", [] { return arc(ORIGIN, 2, X, Z, 1); }, CSR_POINTS, 1, 2},
        Case{"CircleTouches", [] { return arc(ORIGIN, 1, X, Z); }, CSR_POINTS, 1, 1},
        Case{"CircleBelow", [] { return arc(ORIGIN, 0.9, X, Z); }, CSR_DISJOINT, 0, 0},
        Case{"CircleInside", [] { return arc(Z, 2, X, Y); }, CSR_WHOLE_A, 0, 0},
        Case{"CircleParallel", [] { return arc(ORIGIN, 2, X, Y); }, CSR_DISJOINT, 0, 0},
        Case{"Ellipse", [] { return ellipse(XYZ(7, 0, 0), XYZ(1, 1, 1), XYZ(-2, 1, 1)); }, CSR_POINTS, 2, 2}),
    [](auto const& info) { return info.param.name; });

class CylinderCurveTest : public testing::TestWithParam<Case> {};

TEST_P(CylinderCurveTest, Meets) { check(CylSurf(X, Y, Z, ORIGIN, 1), GetParam()); }

// The cylinder has radius 1 about Z, so what counts is a curve's distance from that axis.
// CircleAlongAxis has x = 2 cos t, which is 1 or -1 at t = 1.05, 2.09, 4.19 and 5.24; the arc that
// ends at 2 keeps the first. EllipseAtHalfTurn has x = 1 + 2 cos t and y = 0.5 sin t: it touches
// at x = -1 and crosses twice where cos t is about -0.067.
INSTANTIATE_TEST_SUITE_P(
    , CylinderCurveTest,
    testing::Values(
        Case{"LineThroughAxis", [] { return segment(XYZ(-2, 0, 1), XYZ(2, 0, 1)); }, CSR_POINTS, 2, 2},
        Case{"LineEndsInside", [] { return segment(XYZ(-2, 0, 1), XYZ(0, 0, 3)); }, CSR_POINTS, 1, 2},
        Case{"LineWhollyInside", [] { return segment(XYZ(-0.5, 0, 1), XYZ(0, 0, 3)); }, CSR_DISJOINT, 0, 2},
        Case{"LineTouches", [] { return segment(XYZ(-2, 1, 1), XYZ(2, 1, 2)); }, CSR_POINTS, 1, 1},
        Case{"Ruling", [] { return segment(XYZ(1, 0, 1), XYZ(1, 0, 2)); }, CSR_WHOLE_A, 0, 0},
        Case{"RulingBeside", [] { return segment(XYZ(1.000001, 0, 1), XYZ(1.000001, 0, 2)); }, CSR_DISJOINT, 0, 0},
        Case{"BaseCircle", [] { return arc(XYZ(0, 0, 3), 1, Y, X); }, CSR_WHOLE_A, 0, 0},
        Case{"CircleAcross", [] { return arc(XYZ(1, 0, 3), 1, Y, X); }, CSR_POINTS, 2, 2},
        Case{"CircleAlongAxis", [] { return arc(XYZ(0, 0, 3), 2, X, Z); }, CSR_POINTS, 4, 4},
        Case{"ArcAlongAxis", [] { return arc(XYZ(0, 0, 3), 2, X, Z, 2); }, CSR_POINTS, 1, 4},
        // Hardly tilted out of the direction of the axis.
        Case{"CircleNearlyAlongAxis", [] { return arc(XYZ(0, 0, 3), 2, XYZ(1, 0.001, 0), Z); }, CSR_POINTS, 4, 4},
        Case{"ObliqueCircle", [] { return arc(XYZ(1, 0, 0), 1, XYZ(0.6, 0, 0.8), Y); }, CSR_POINTS, 2, 2},
        Case{"SectionEllipse", [] { return ellipse(Z, XYZ(1, 0, 2), Y); }, CSR_WHOLE_A, 0, 0},
        Case{"EllipseOfParallelCylinder", [] { return ellipse(XYZ(1, 0, 0), XYZ(1, 0, 2), Y); }, CSR_POINTS, 2, 2},
        Case{"EllipseFourTimes", [] { return ellipse(ORIGIN, XYZ(2, 0, 1), XYZ(0, 0.5, 0)); }, CSR_POINTS, 4, 4},
        // It touches half a turn from the ellipse's start.
        Case{"EllipseAtHalfTurn", [] { return ellipse(XYZ(1, 0, 0), XYZ(2, 0, 1), XYZ(0, 0.5, 0)); }, CSR_POINTS, 3, 3},
        Case{"EllipseTouchesTwice", [] { return ellipse(ORIGIN, XYZ(2, 0, 1), Y); }, CSR_POINTS, 2, 2},
        Case{"HelixOnIt", [] { return Owner<GCurve>(GCylindricalHelix::create(Z, X, Z, 1, 0.2, 0, 9)); }, CSR_WHOLE_A,
             0, 0},
        Case{"HelixInside", [] { return Owner<GCurve>(GCylindricalHelix::create(Z, X, Z, 0.9, 0.2, 0, 9)); },
             CSR_DISJOINT, 0, 0}),
    [](auto const& info) { return info.param.name; });

// The circle's nearest point lies at x = 1.6 + gap - 0.6 = 1 + gap, so it misses the cylinder by
// gap. That still counts as a contact while gap is below TessDefaults::VertexEps.
TEST(SurfaceCurveTest, SlantedCircleTouchesWithinTheVertexTolerance) {
  CylSurf const cyl(X, Y, Z, ORIGIN, 1);
  for (double const gap : {1e-5, 1e-4}) {
    Owner<GCurve> const circle = arc(X * (1.6 + gap), 1, XYZ(0.6, 0, 0.8), Y);
    Arr<double[3]> pnts;
    intersectSurfWithCurve(&cyl, circle.get(), /*bounded=*/true, /*normalized=*/false, nullptr, nullptr, &pnts);
    EXPECT_EQ(pnts.size(), gap < TessDefaults::VertexEps ? 1 : 0);
  }
}

// Fixes the order of the points, which check() leaves open: both points on the ruling x = 1 from
// low to high, then both on x = -1. Going round the circle would mix them, since it meets x = 1 at
// 60 and 300 degrees and x = -1 at 120 and 240.
TEST(SurfaceCurveTest, CircleAlongTheAxisMeetsOneRulingAfterTheOther) {
  Owner<GCurve> const circle = arc(XYZ(0, 0, 300), 2, X, Z);
  Arr<double[3]> pnts;
  CylSurf const cyl(X, Y, Z, ORIGIN, 1);
  intersectSurfWithCurve(&cyl, circle.get(), /*bounded=*/true, /*normalized=*/false, nullptr, nullptr, &pnts);
  double const half = std::sqrt(3);
  XYZ const expected[4] = {XYZ(1, 0, 300 - half), XYZ(1, 0, 300 + half), XYZ(-1, 0, 300 - half),
                           XYZ(-1, 0, 300 + half)};
  ASSERT_EQ(pnts.size(), 4);
  for (int i = 0; i < 4; ++i) EXPECT_LT(vecDist(pnts[i], expected[i]), 1e-9) << i;
}

// Each crossing lies 1 from the nearer end of the line, which is 4 long. The parameter is a length
// from the start for either end, so the far end yields 3 and not 1.
TEST(SurfaceCurveTest, NearEndChoosesByDistanceFromTheEnd) {
  CylSurf const cyl(X, Y, Z, ORIGIN, 1);
  Owner<GCurve> const line = segment(XYZ(-2, 0, 0), XYZ(2, 0, 0));
  for (int end = 0; end < 2; ++end) {
    double param;
    XYZ pnt;
    ASSERT_EQ(intersectSurfWithCurveNearEnd(&cyl, line.get(), end, &param, pnt, true), ERR_SUCCESS);
    EXPECT_NEAR(param, end ? 3 : 1, 1e-9);
    EXPECT_NEAR(pnt.x, end ? 1 : -1, 1e-9);
  }
}

// Parabolas over the plane z = 0 with their lowest points a little below it.
TEST(SurfaceCurveTest, ParabolasCrossTheGroundTwice) {
  Plane const plane;
  struct {
    char const* name;
    // Where the curve is cut off. Starting at 0 keeps the crossing that lies exactly there, while
    // starting at 1e-6 is already past it and leaves only 0.05.
    double start;
    // Roots of z = (x - u)(x - v), whose lowest point is ((v - u) / 2)^2 below the plane: 4e-6 for
    // roots 0.004 apart, which count as one point midway, and 0.0025 for roots 0.1 apart, which
    // stay two.
    UV crossings;
    std::vector<double> expected;
  } const cases[] = {{"too near to tell apart", -1, {-0.002, 0.002}, {0}},
                     {"clearly apart", -1, {-0.05, 0.05}, {-0.05, 0.05}},
                     {"from the first crossing", 0, {0, 0.05}, {0, 0.05}},
                     {"from a hair behind it", 1e-6, {0, 0.05}, {0.05}}};
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    Arr<XYZ> pnts, tangents;
    Arr<double> params;
    // Heights and slopes at the knots determine a quadratic exactly, so the cubic pieces reproduce
    // the parabola. The parameter equals x, which lets found parameters and the plane's first
    // coordinate be compared with the same numbers.
    for (double const x : {-1.0, 0.3, 1.0}) {
      pnts.append(XYZ(x, 0, (x - c.crossings.u) * (x - c.crossings.v)));
      tangents.append(XYZ(1, 0, 2 * x - c.crossings.u - c.crossings.v));
      params.append(x);
    }
    GHermiteSpline parabola(pnts, tangents, params, /*periodic=*/false);
    parabola.boundCurve(c.start, 1);
    Arr<double[2]> uvs;
    Arr<double> found;
    ASSERT_EQ(intersectSurfWithCurve(&plane, &parabola, /*bounded=*/true, /*normalized=*/false, &uvs, &found, nullptr),
              CSR_POINTS);
    ASSERT_EQ(found.size(), int(c.expected.size()));
    for (int i = 0; i < found.size(); ++i) {
      EXPECT_NEAR(found[i], c.expected[i], 1e-6);
      EXPECT_NEAR(uvs[i][0], c.expected[i], 1e-6);
    }
  }
}

}
