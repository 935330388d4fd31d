/*
 * Checks how curves relate to planes and to each other: whether two share a plane or a line, how
 * far one strays from a plane, how far apart they are on average and how densely to sample them.
 * The curves are built from the unit axes, so expected normals and distances are plain to see.
 * Results arrive through pointers or references beside an error code, which is tested first where
 * success is expected. The last test fixes the source names used in reports on bad arguments.
 */
#include "curves/CurveSpans.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>
#include <string>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveSampling.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/analytic/Plane.h"

namespace {

XYZ const ORIGIN(0, 0, 0), X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

using Curve = std::shared_ptr<GCurve const>;

Curve segment(XYZ const& start, XYZ const& end) { return Curve(new GLine(start, end)); }
Curve circle(XYZ const& x, XYZ const& y) { return Curve(new GArc(ORIGIN, 2, x, y)); }

// From 0 to x, straight but for its tangents.
Curve bulge(XYZ const& startTangent, XYZ const& endTangent) {
  Arr<XYZ> pnts, tangents;
  Arr<double> params;
  for (int i = 0; i < 2; ++i) {
    pnts.append(X * i);
    tangents.append(i ? endTangent : startTangent);
    params.append(i);
  }
  return Curve(new GHermiteSpline(pnts, tangents, params, false));
}

// The pairs are tried in both orders, as the answer must not depend on which curve comes first.
// Parallel segments are coplanar but not collinear: those at z = 0 and z = 1 span the plane y = 0,
// hence the normal Y.
TEST(CurveSpansTest, TellsWhichCurvesShareAPlane) {
  struct Case {
    char const* name;
    Curve a, b;
    bool coplanar, collinear;
    XYZ normal;
  };
  for (Case const& c : {
           Case{"crossing segments", segment(ORIGIN, X), segment(ORIGIN, Y), true, false, Z},
           Case{"skew segments", segment(ORIGIN, X), segment(Z, Y + Z), false, false, Z},
           Case{"parallel segments", segment(ORIGIN, X), segment(Z, X + Z), true, false, Y},
           Case{"segments of one line", segment(ORIGIN, X), segment(X * 2, X * 3), true, true, Z},
           Case{"circle and chord", circle(X, Z), segment(ORIGIN, X + Z), true, false, Y},
           Case{"circle and line across", circle(X, Z), segment(ORIGIN, X + Y), false, false, Z},
           Case{"two circles", circle(X, Z), circle(X, Y), false, false, Z},
           Case{"bulge in the plane", bulge(X + Y, X - Y), circle(X, Y), true, false, Z},
           Case{"bulge out of the plane", bulge(X + Z, X - Z), circle(X, Y), false, false, Z},
           Case{"twisted spline", bulge(X + Z, X + Y), circle(X, Y), false, false, Z},
       })
    for (bool const swapped : {false, true}) {
      SCOPED_TRACE(c.name);
      bool coplanar, collinear;
      double maxDist;
      // Starts with a normal that none of the cases expects, so a plane left unset fails the
      // comparison.
      Plane plane(X + Y + Z, ORIGIN);
      ASSERT_EQ(curvesAreCoplanar(swapped ? c.b.get() : c.a.get(), swapped ? c.a.get() : c.b.get(), &coplanar,
                                  &collinear, &plane, &maxDist),
                ERR_SUCCESS);
      EXPECT_EQ(coplanar, c.coplanar);
      EXPECT_EQ(collinear, c.collinear);
      EXPECT_NEAR(maxDist, 0, 1e-12);
      // The normal is compared only where it is determined; curves on one line lie in many planes.
      EXPECT_TRUE(!coplanar || collinear || vecsAreParallel(plane.getNorm(), c.normal));
    }
}

// The far end of the segment is at height rise, so 0.9 of the vertex tolerance still lies in the
// plane and 1.1 doesn't. The distance is reported only if the curve lies in the plane; otherwise
// it is 0.
TEST(CurveSpansTest, TiltLeavesThePlaneByItsLength) {
  Plane const ground(Z, ORIGIN);
  double const eps = TessEpsCntrl().getVertexEps();
  for (double const rise : {0.9 * eps, 1.1 * eps}) {
    bool lies;
    double maxDist;
    ASSERT_EQ(curveLiesInPlane(segment(ORIGIN, X * 2 + Z * rise).get(), ground, &lies, &maxDist), ERR_SUCCESS);
    EXPECT_EQ(lies, rise < eps);
    EXPECT_NEAR(maxDist, lies ? rise : 0, 1e-9);
  }
  AffineSpan span, other;
  // This line has no ends, so its distance from the axis grows without limit and the function must
  // settle on a finite stretch. The line rises 3 for each 5 of its length, so the distance 6
  // belongs to a point 10 along it. It stays at y = 0, which makes the distances from the x axis
  // and from the ground equal.
  GLine const endless(false, ORIGIN, X * 4 + Z * 3);
  ASSERT_EQ(endless.findAffineSpan(&span), ERR_SUCCESS);
  other.m_dimension = 1;
  Arr<double> dists;
  ASSERT_EQ(estimateDistOfCrvWithSpanToOtherSpanStrata(&endless, span, other, &dists), ERR_SUCCESS);
  ASSERT_EQ(dists.size(), 3);  // from the x axis, the ground and space
  EXPECT_NEAR(dists[0], 6, 1e-9);
  EXPECT_NEAR(dists[1], 6, 1e-9);
  EXPECT_EQ(dists[2], 0);
}

// Straight polylines of length 1 and 3 get the step 1, which is the spacing of their points, and
// one of length 40 gets 5. The sine wave with as many points as the last must be sampled at less
// than 2, although it is longer.
TEST(CurveSamplingTest, StepShrinksWhereThePolylineBends) {
  auto const getStep = [](int numPoints, double bend) {
    Arr<double[3]> points;
    for (int i = 0; i < numPoints; ++i) points.append(XYZ(i, bend * std::sin(i), 0));
    double step;
    EXPECT_EQ(determineSamplingStepForPolyline(points, 0.01, &step), ERR_SUCCESS);
    return step;
  };
  EXPECT_NEAR(getStep(2, 0), 1, 1e-12);
  EXPECT_NEAR(getStep(4, 0), 1, 1e-12);
  EXPECT_NEAR(getStep(41, 0), 5, 1e-12);
  EXPECT_LT(getStep(41, 1), 2);
}

// Instead of a second curve a point can be given, here the circle's centre, which is 2 away from
// all of the circle. With neither there is nothing to measure against, and the call is refused.
TEST(CurveSamplingTest, AverageDistanceOfCurvesAndPoints) {
  double const range[2] = {0, TWO_PI};
  GArc const circle(ORIGIN, 2, X, Y, range);
  Curve const a = segment(ORIGIN, X), b = segment(Z * 3, X + Z * 3);
  double average;
  ASSERT_EQ(approximateAverageDistanceBetweenCurves(a.get(), b.get(), nullptr, nullptr, average), ERR_SUCCESS);
  EXPECT_NEAR(average, 3, 1e-12);
  ASSERT_EQ(approximateAverageDistanceBetweenCurves(&circle, nullptr, nullptr, ORIGIN, average), ERR_SUCCESS);
  EXPECT_NEAR(average, 2, 1e-12);
  EXPECT_EQ(approximateAverageDistanceBetweenCurves(&circle, nullptr, nullptr, nullptr, average), ERR_BAD_ARGUMENTS);
}

// The four refused calls must leave one report each, in the order of the calls. The names are
// joined with a blank after each, hence the one at the end of the expected text.
TEST(CurveSpansTest, ReportsWhatIsWrongUnderTheNamesThatHostsKnow) {
  DbgReportCapture const reports;
  double average, step;
  EXPECT_EQ(curveLiesInPlane(nullptr, Plane(Z, ORIGIN), nullptr), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(curvesAreCoplanar(nullptr, nullptr, nullptr), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(approximateAverageDistanceBetweenCurves(nullptr, nullptr, nullptr, nullptr, average), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(determineSamplingStepForPolyline({}, 0.1, &step), ERR_BAD_ARGUMENTS);
  std::string sources;
  for (DbgReport const& report : reports.get()) sources += report.source + " ";
  EXPECT_EQ(sources, "CurveUtil CurveUtil CurveUtil CurveUtilInternal ");
}

}
