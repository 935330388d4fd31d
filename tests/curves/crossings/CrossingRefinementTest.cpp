// The steps between chords that come near each other and the crossings of the curves.
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/crossings/IntersectionPoints.h"
#include "curves/crossings/LinesIntersect3d.h"
#include "curves/crossings/RefineCurveIntersection.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GLine.h"

namespace {

double const EPS = TessEpsCntrl().getVertexEps();
XYZ const ORIGIN(0, 0, 0), X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

TEST(CrossingRefinementTest, MovesToWhereTheCurvesMeet) {
  // Lines are parametrized by length from their start, so alongX passes the origin at 2 and the
  // other three reach their middle at 1 or, for tangent, touch the circle there. The line above
  // passes over the origin at height 1.
  GLine const alongX(-X * 2, X * 2), alongY(-Y, Y), above(Z - Y, Z + Y), tangent(Y - X, Y + X);
  GArc const circle(ORIGIN, 1, X, Y);
  struct {
    char const* name;
    GCurve const &curve1, &curve2;
    // The origin stands for no direction, which the loop turns into a null pointer.
    XYZ projDir;  // null: none
    double t1, t2;
    Err err;
    char const* warning;
    double refined1, refined2;
  } const cases[] = {
      {"crossing lines", alongX, alongY, ORIGIN, 1.9, 1.1, ERR_SUCCESS, "", 2, 1},
      {"tangent", tangent, circle, ORIGIN, 1.1, HALF_PI - 0.1, ERR_SUCCESS, "", 1, HALF_PI},
      {"skew lines move to where they seem to cross", alongX, above, Z, 1.9, 1.1, ERR_FAILURE, "", 2, 1},
      {"direction of length 2", alongX, alongY, Z * 2, 1.9, 1.1, ERR_FAILURE,
       "Invalid input for CurveIntSolver constructor.", 1.9, 1.1},
  };
  // t1 and t2 go in as guesses and come out refined. The skew lines end in an error although their
  // parameters have moved to the apparent crossing, while a direction that isn't of unit length
  // leaves the guesses untouched.
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    DbgReportCapture const reports;
    double t1 = c.t1, t2 = c.t2, dist = 1;
    double const* const projDir = c.projDir.length() > 0 ? &c.projDir.x : nullptr;
    EXPECT_EQ(refineProjectedCurveIntersection(&c.curve1, &c.curve2, projDir, &t1, &t2, nullptr, nullptr, &dist),
              c.err);
    EXPECT_NEAR(t1, c.refined1, 1e-7);
    EXPECT_NEAR(t2, c.refined2, 1e-7);
    if (!c.err) {
      EXPECT_LT(dist, 1e-9);
    }
    EXPECT_EQ(reports.count(c.warning), *c.warning ? 1 : 0);
  }

  DbgReportCapture const reports;
  double t = 1, same = 1;
  EXPECT_EQ(refineProjectedCurveIntersection(&alongX, &alongY, nullptr, nullptr, &t), ERR_BAD_ARGUMENTS);
  Owner<GCurve> const helix(GCylindricalHelix::create(ORIGIN, X, Z, 1, 0.2, 0, 5));
  // The same curve at the same parameter has the same curvature twice, so no plane can be chosen
  // for the projection.
  EXPECT_EQ(refineProjectedCurveIntersection(helix.get(), helix.get(), nullptr, &t, &same), ERR_FAILURE);
  EXPECT_EQ(reports.count("Curvatures nearly identical! No projection plane can be selected!"), 1);
}

TEST(CrossingRefinementTest, PointsOfOnePlaceAreOne) {
  GArc const circle(ORIGIN, 1, X, Y);
  GLine const line(-X * 2, X * 2);
  // Verdict 2 means one place and one parameter, also across the seam: 1e-6 and TWO_PI - 1e-6 are
  // only 2e-6 apart on the circle. Verdict 1 means one place reached at two parameters, and 0
  // means two separate points.
  struct {
    double angle1, angle2;
    int verdict;
  } const cases[] = {{1, 1, 2}, {0, TWO_PI - 1e-12, 2}, {1e-6, TWO_PI - 1e-6, 2}, {0, PI, 1}, {0, 1, 0}};
  for (auto const& c : cases) {
    Arr<double> angles;
    Arr<double[3]> pnts;
    for (double const angle : {c.angle1, c.angle2}) {
      angles.append(angle);
      circle.evaluate(false, c.verdict == 1 ? 0 : angle, pnts.extend());  // as of a curve that comes here twice
    }
    int verdict = -1;
    EXPECT_EQ(
        intersectionPointsAreDuplicates(&circle, &line, &pnts, &angles, nullptr, false, false, 0, 1, &verdict, nullptr),
        ERR_SUCCESS);
    EXPECT_EQ(verdict, c.verdict) << c.angle2;
  }
}

TEST(CrossingRefinementTest, TwoSidesOfAContactAreMerged) {
  GArc const circle(ORIGIN, 1, X, Y);
  // The circle rises above the chord by about half * half / 2, that is 2e-6 for the first width
  // and 2e-4 for the second. Only the first is flat enough to count as one contact.
  for (double const half : {0.002, 0.02}) {
    // Cuts the circle at both sides of its top.
    double const height = std::sqrt(1 - half * half);
    GLine const line(Y * height - X, Y * height + X);
    Arr<double[3]> pnts;
    for (double const x : {-half, half}) pnts.append(X * x + Y * height);
    bool isOne;
    XYZ merged;
    double params[2];
    EXPECT_EQ(intersectionIsANearTangency(&circle, &line, &pnts, nullptr, nullptr, false, false, 0, 1, &isOne, merged,
                                          &params[0], &params[1], nullptr),
              ERR_SUCCESS);
    EXPECT_EQ(isOne, half < 0.01);
    if (!isOne) continue;
    // The merged point lies on the line, midway between the two cuts. There the line has parameter
    // 1 and the circle HALF_PI.
    EXPECT_TRUE(almostEqual(merged, Y * height));
    EXPECT_NEAR(params[0], HALF_PI, 1e-9);
    EXPECT_NEAR(params[1], 1, 1e-9);
  }
}

TEST(CrossingRefinementTest, SegmentsCrossOverlapOrMeetEndToEnd) {
  GLine const first(ORIGIN, X * 2);
  // The first segment runs from 0 to 2. Overlapping is answered with CSR_WHOLE_A although the
  // second covers only its half from 1 to 2; the extent is then found in overlap, not in s1 and
  // s2.
  struct {
    char const* name;
    XYZ start, end;
    CompareSetResult result;
    double s1, s2;
  } const cases[] = {
      {"across", X - Y, X + Y, CSR_POINTS, 1, 1},
      {"across above", X - Y + Z * 2 * EPS, X + Y + Z * 2 * EPS, CSR_DISJOINT, 0, 0},
      {"across beyond the end", X * 3 - Y, X * 3 + Y, CSR_DISJOINT, 0, 0},
      {"overlapping", X, X * 3, CSR_WHOLE_A, 0, 0},
      {"end to end", X * 2, X * 3, CSR_POINTS, 2, 0},
      {"end to end, reversed", X * 3, X * 2, CSR_POINTS, 2, 1},
      {"in front", -X, ORIGIN, CSR_POINTS, 0, 1},
      {"collinear, apart", X * 2.5, X * 3, CSR_DISJOINT, 0, 0},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    GLine const second(c.start, c.end);
    // Start at -1, so the zeros expected for disjoint and overlapping segments must have been
    // written by the call.
    double s1 = -1, s2 = -1;
    SegmentOverlap overlap;
    EXPECT_EQ(linesIntersect3d(&first, &second, true, true, EPS, &s1, &s2, &overlap), c.result);
    EXPECT_NEAR(s1, c.s1, 1e-12);
    EXPECT_NEAR(s2, c.s2, 1e-12);
    if (c.result != CSR_WHOLE_A) continue;
    EXPECT_NEAR(overlap.low1, 1, 1e-12);
    EXPECT_NEAR(overlap.high1, 2, 1e-12);
    EXPECT_NEAR(overlap.atLow2, 0, 1e-12);
    EXPECT_NEAR(overlap.atHigh2, 1, 1e-12);
  }
}

}
