/*
 * Checks the projection of curves on lines and planes against results worked out independently.
 * Extents on a line are compared with dense samples, and images on a plane with single points
 * projected by projectAlong; expectPointForPoint compares curve and image at equal normalized
 * parameters, so the pace has to agree as well as the shape. The sample curves run through the
 * parametrized tests. The other tests take up directions, error codes and limits, such as arcs
 * seen edge-on, near circles and almost parallel planes.
 */
#include "curves/projection/CurveProjection.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveSamples.h"
#include "intersection/projection/CurveOnPlaneProjection.h"
#include "surfaces/analytic/Plane.h"

namespace {

class CurveProjectionTest : public testing::TestWithParam<CurveSample> {
 protected:
  // Made anew for each test, since the fixture is constructed per test and GetParam is already set
  // by then.
  Owner<GCurve> const m_curve = GetParam().make();
};

// The parameter on the line of the point nearest to the curve's point at t. With normalized, t
// runs from 0 to 1 over the curve; otherwise it is the curve's own parameter.
double getPlaceOn(GLine const& line, GCurve const& curve, bool normalized, double t) {
  double pnt[3], place = 0;
  curve.evaluate(normalized, t, pnt);
  EXPECT_EQ(line.projectPoint(pnt, nullptr, &place), ERR_SUCCESS);
  return place;
}

TEST_P(CurveProjectionTest, ExtentOnLinesMatchesDenseSamples) {
  // The last direction isn't a unit vector. That does no harm, because extents and samples are
  // measured by the same line.
  for (XYZ const& dir : {XYZ(1, 0, 0), XYZ(0, 0, 1), XYZ(0.8, -0.6, 0), XYZ(-2, 1, 3)}) {
    GLine const line(false, XYZ(1, 1, -4), dir);
    double tMin, tMax, atMin, atMax;
    ASSERT_EQ(projectCurveOnLine(m_curve.get(), &line, &tMin, &tMax, &atMin, &atMax), ERR_SUCCESS);
    EXPECT_TRUE(m_curve->isParamWithin(atMin) && m_curve->isParamWithin(atMax));
    // Shows that the bounds are reached where the call says; the samples below show that the curve
    // doesn't go beyond them.
    EXPECT_NEAR(getPlaceOn(line, *m_curve, false, atMin), tMin, 1e-9);
    EXPECT_NEAR(getPlaceOn(line, *m_curve, false, atMax), tMax, 1e-9);

    double lowest = UNSET_DOUBLE, highest = -UNSET_DOUBLE;
    constexpr int STEPS = 5000;
    for (int i = 0; i <= STEPS; ++i) {
      double const place = getPlaceOn(line, *m_curve, true, double(i) / STEPS);
      lowest = std::min(lowest, place);
      highest = std::max(highest, place);
    }
    // Only one side is checked, because samples can miss the true extreme and fall a little short
    // of it.
    EXPECT_LE(tMin, lowest + 1e-9);
    EXPECT_GE(tMax, highest - 1e-9);
  }
}

TEST(CurveProjection, FullCircleWithItsSeamAtAnExtremeKeepsTheOrderOfItsEnds) {
  GArc const circle(XYZ(3, 1, 0), 2, XYZ(1, 0, 0), XYZ(0, 1, 0));
  struct {
    XYZ dir;
    double atMin, atMax;
  } const cases[] = {{XYZ(-1, 0, 0), 0, PI}, {XYZ(1, 0, 0), PI, TWO_PI}};
  // The seam at (5, 1, 0) has the parameters 0 and TWO_PI. Along negative x it is the minimum and
  // must be reported as 0, before PI; along positive x it is the maximum and must be TWO_PI, after
  // PI.
  for (auto const& [dir, atMin, atMax] : cases) {
    GLine const line(false, XYZ(0, 0, 0), dir);
    double tMin, tMax, foundAtMin, foundAtMax;
    ASSERT_EQ(projectCurveOnLine(&circle, &line, &tMin, &tMax, &foundAtMin, &foundAtMax), ERR_SUCCESS);
    EXPECT_NEAR(foundAtMin, atMin, 1e-9);
    EXPECT_NEAR(foundAtMax, atMax, 1e-9);
  }
}

// Moves pnt along dir until it lies in the plane. The lengths of dir and of the normal cancel out,
// but dir must not be parallel to the plane, or the divisor is zero. For the ground, the point (1,
// 2, 5) and dir (1, 0, -1) the factor is 5 / -1, and the result is (6, 2, 0).
XYZ projectAlong(XYZ const& pnt, Plane const& plane, XYZ const& dir) {
  return pnt - dir * (vecDot(plane.getNorm(), pnt - plane.getOrigin()) / vecDot(plane.getNorm(), dir));
}

void expectPointForPoint(GCurve const& curve, GCurve const& image, Plane const& plane, XYZ const& dir, double tol) {
  for (int i = 0; i <= 40; ++i) {
    XYZ pnt, onImage;
    curve.evaluate(true, i / 40.0, pnt);
    image.evaluate(true, i / 40.0, onImage);
    // A failed ASSERT leaves only this function; the calling test goes on.
    ASSERT_LT((projectAlong(pnt, plane, dir) - onImage).length(), tol) << "at " << i / 40.0;
  }
}

TEST_P(CurveProjectionTest, ImageOnPlaneFollowsCurvePointForPoint) {
  // Seen more from above, the helix would cross itself.
  for (XYZ const& normal : {XYZ(0.8, -0.6, 0), XYZ(0.96, -0.28, 0), XYZ(0.8, -0.6, 0.1)}) {
    Plane const plane(normal, XYZ(2, 1, 5));
    Owner<GCurve> const image = projectCurveOnToPlane(m_curve.get(), plane, false);
    ASSERT_TRUE(image);
    // The image of a helix may stray by the vertex tolerance of tessellation, that of the other
    // samples hardly at all.
    double const tol = m_curve->curveType() == GCT_HELIX ? TessDefaults::VertexEps : 1e-9;
    // projectCurveOnToPlane is given no direction, so its image is compared with a projection
    // along the normal.
    expectPointForPoint(*m_curve, *image, plane, normal, tol);
  }
}

// Test names are built from the samples' names, so these must be unique and hold only letters,
// digits and underscores.
INSTANTIATE_TEST_SUITE_P(All, CurveProjectionTest, testing::ValuesIn(CURVE_SAMPLES),
                         [](auto const& info) { return info.param.name; });

TEST(CurveProjection, CirclesAndEllipsesAlongAnyDirection) {
  TessEpsCntrl const tols;
  double const stretch[2] = {1, 2.5};
  GArc const circle(SAMPLE_CENTRE, 2.5, SAMPLE_X, SAMPLE_Y);
  // Bound to 1 to 2.5, while the range asked for below starts at 0.5, outside these bounds.
  GEllipse const ellipse(SAMPLE_CENTRE, 1.5, 4, SAMPLE_X, SAMPLE_Y, stretch);
  // None of the directions lies in one of the planes, which projectAlong requires. The closest is
  // (0.1, 0, 1) with the normal (0.8, -0.6, 0), whose product is 0.08.
  for (XYZ const& dir : {XYZ(0.1, 0, 1), XYZ(1, 0.2, -0.5), XYZ(-3, 1, 2)})
    for (XYZ const& normal : {XYZ(0, 0, 1), XYZ(0.8, -0.6, 0), XYZ(-0.48, 0.6, 0.64)}) {
      Plane const plane(normal, XYZ(2, 1, 5));
      for (GCurve const* curve : {static_cast<GCurve const*>(&circle), static_cast<GCurve const*>(&ellipse)}) {
        // The range holds for a bound curve too.
        double const range[2] = {0.5, 2};
        Owner<GCurve> image;
        bool isArc = false;
        Err const err = projectArcOrEllipseToPlane(curve, range, &plane, &tols, dir, false, &image, &isArc);
        ASSERT_EQ(err, ERR_SUCCESS);
        // The image covers only the range, so the curve it is compared with has to be cut to the
        // same range; otherwise equal normalized parameters would mean different points.
        Owner<GCurve> const piece = curve->copy();
        piece->boundCurve(range);
        expectPointForPoint(*piece, *image, plane, dir, 1e-9);
        EXPECT_EQ(isArc, image->curveType() == GCT_ARC);
      }
    }
}

TEST(CurveProjection, ArcSeenEdgeOnRunsFromImageToImage) {
  // The direction lies in the circle's plane and is slanted against the target.
  TessEpsCntrl const tols;
  Plane const ground(XYZ(0, 0, 1), XYZ(0, 0, 0));
  XYZ const dir(1, 0, -1);
  GArc const circle(XYZ(0, 0, 5), 1, XYZ(1, 0, 0), XYZ(0, 0, 1));  // in the x-z plane
  double const turn = PI / 4;                                      // here the circle touches a line along dir
  // A point of the circle lands at x + z = 5 + cos t + sin t, which has its extremes at turn and
  // turn + PI. Between these the image runs one way and is a plain line from end to end. The range
  // from turn - 0.1 to turn + 1 passes an extreme, so its image would double back, which is an
  // error.
  struct {
    double range[2];
    Err err;
  } const cases[] = {{{turn, turn + PI}, ERR_SUCCESS},
                     {{turn + PI, turn + 2 * PI}, ERR_SUCCESS},
                     {{turn - 0.1, turn + 1}, ERR_SINGULAR},
                     {{0, TWO_PI}, ERR_SINGULAR}};
  for (auto const& c : cases) {
    Owner<GCurve> image;
    ASSERT_EQ(projectArcOrEllipseToPlane(&circle, c.range, &ground, &tols, dir, true, &image, nullptr), c.err);
    ASSERT_EQ(bool(image), !c.err);
    // Without an image the loop is skipped, as the failing cases have nothing to compare.
    for (int end = 0; end < 2 && image; ++end) {
      XYZ pnt, onImage;
      circle.evaluate(false, c.range[end], pnt);
      image->getEnd(end, onImage);
      EXPECT_LT((projectAlong(pnt, ground, dir) - onImage).length(), 1e-9);
    }
  }
}

TEST(CurveProjection, CodesOfConicsAndHelices) {
  TessEpsCntrl const tols;
  Plane const ground(XYZ(0, 0, 1), XYZ(0, 0, 0)), slanted(XYZ(0, 0.6, 0.8), XYZ(0, 0, 0));
  GArc const arc(XYZ(0, 0, 3), 1, XYZ(1, 0, 0), XYZ(0, 1, 0));
  GEllipse const ellipse(XYZ(0, 0, 3), 1, 0.8, XYZ(1, 0, 0), XYZ(0, 1, 0));
  GEllipse const tilted(XYZ(0, 0, 3), 1, 1.25, XYZ(1, 0, 0), XYZ(0, 0.8, 0.6));  // a circle from above
  auto const makeHelix = [](XYZ const& axis, double angle) {
    return GCylindricalHelix::create(XYZ(0, 0, 0), XYZ(1, 0, 0), axis, 1, 0.2, 0, angle);
  };
  Owner<GCylindricalHelix> const shortHelix = makeHelix(XYZ(0, 0, 1), TWO_PI - 2e-9);
  Owner<GCylindricalHelix> const fullHelix = makeHelix(XYZ(0, 0, 1), TWO_PI);
  Owner<GCylindricalHelix> const lyingHelix = makeHelix(XYZ(0, 1, 0), 12);

  // With true as the sixth argument, an image that would be an ellipse gives ERR_NOT_APPLICABLE.
  // The tilted ellipse passes because its longer radius shrinks to 1.25 * 0.8 = 1 from above. A
  // helix has to be seen along its axis and to stay short of a full turn; 2e-9 less is enough. An
  // arc along (1, 0, 0) is singular, since that direction lies in the ground.
  struct {
    GCurve const* curve;
    Plane const* plane;
    XYZ dir;
    Err err;
    bool isArc;
  } const cases[] = {{&arc, &ground, XYZ(0, 0, 1), ERR_SUCCESS, true},
                     {&arc, &ground, XYZ(1, 0, 1), ERR_SUCCESS, true},
                     {&arc, &slanted, XYZ(0, 0.6, 0.8), ERR_NOT_APPLICABLE, false},
                     {&arc, &ground, XYZ(1, 0, 0), ERR_SINGULAR, false},
                     {&ellipse, &ground, XYZ(0, 0, 1), ERR_NOT_APPLICABLE, false},
                     {&tilted, &ground, XYZ(0, 0, 1), ERR_SUCCESS, true},
                     {shortHelix.get(), &ground, XYZ(0, 0, 1), ERR_SUCCESS, true},
                     {fullHelix.get(), &ground, XYZ(0, 0, 1), ERR_SINGULAR, false},
                     {lyingHelix.get(), &ground, XYZ(0, 0, 1), ERR_NOT_APPLICABLE, false}};
  for (auto const& c : cases) {
    // The two functions have the same signature, so a single pointer can stand for either.
    auto const project =
        c.curve->curveType() == GCT_HELIX ? projectCylindricalHelixToPlane : projectArcOrEllipseToPlane;
    Owner<GCurve> image;
    bool isArc = false;
    // The message is the index of the row, as the rows have no names.
    EXPECT_EQ(project(c.curve, nullptr, c.plane, &tols, c.dir, true, &image, &isArc), c.err) << &c - cases;
    EXPECT_EQ(bool(image), c.err == ERR_SUCCESS);
    EXPECT_EQ(isArc, c.isArc);
  }
}

// Its radii differ by less than a circle's may, and tell no direction.
TEST(CurveProjection, NearCirclesKeepTheirParameters) {
  double const quarter[2] = {0, HALF_PI};
  GArc const arc(XYZ(0, 0, 3), 1, XYZ(1, 0, 0), XYZ(0, 1, 0), quarter);
  // The tilt stretches the image along (1, 1) by only about 1e-10. Axes taken from that stretch
  // would lie PI / 4 away from those of the arc and shift the parameters, which must stay exactly
  // 0 and HALF_PI.
  Plane const plane(XYZ(1e-5, 1e-5, 1), XYZ(0, 0, 0));
  TessEpsCntrl const tols;
  Owner<GCurve> image;
  ASSERT_EQ(projectArcOrEllipseToPlane(&arc, nullptr, &plane, &tols, XYZ(0, 0, 1), true, &image, nullptr), ERR_SUCCESS);
  EXPECT_EQ(image->getEndParam(0), 0);
  EXPECT_EQ(image->getEndParam(1), HALF_PI);
}

// The products of its vectors are tiny, the angle between them isn't a right one.
TEST(CurveProjection, SmallNearCirclesHaveSquareAxes) {
  double const quarter[2] = {0, HALF_PI};
  GArc const arc(XYZ(0, 0, 3), 0.005, XYZ(1, 0, 0), XYZ(0, 1, 0), quarter);
  // The images of the arc's axes have a product of 0.005 * 0.005 * 0.004 * 0.004 = 4e-10, yet the
  // cosine between them is 1.6e-5. Only a test that allows for their lengths sees that they aren't
  // square.
  Plane const plane(XYZ(0.004, 0.004, 1), XYZ(0, 0, 0));
  TessEpsCntrl const tols;
  Owner<GCurve> image;
  ASSERT_EQ(projectArcOrEllipseToPlane(&arc, nullptr, &plane, &tols, XYZ(0, 0, 1), false, &image, nullptr),
            ERR_SUCCESS);
  XYZ pnt, imagePnt;
  arc.evaluate(/*normalized=*/true, 0.3, pnt);
  image->evaluate(/*normalized=*/true, 0.3, imagePnt);
  // Projecting along z leaves x and y as they were, so these are compared. The limit is far below
  // the 8e-8 or so by which the image's radii differ.
  EXPECT_NEAR(std::hypot(pnt.x - imagePnt.x, pnt.y - imagePnt.y), 0, 1e-12);
}

TEST(CurveProjection, LinesAcrossThePlane) {
  Plane const ground(XYZ(0, 0, 1), XYZ(0, 0, 0));
  GLine const segment(XYZ(1, 2, 0), XYZ(1, 2, 5)), unbound(false, XYZ(1, 2, 0), XYZ(0, 0, 1));
  // Has to exist before the calls whose reports it collects.
  DbgReportCapture reports;
  EXPECT_FALSE(projectCurveOnToPlane(&segment, ground, false));
  // Both lines shrink to a point and give no image, but only the unbound one is reported. The
  // check comes before the second call for that reason.
  EXPECT_TRUE(reports.get().empty());
  EXPECT_FALSE(projectCurveOnToPlane(&unbound, ground, false));
  EXPECT_EQ(reports.count("Singular projection of line onto plane"), 1);
}

TEST(CurveProjection, ShadowOfUprightCircleIsItsDiameter) {
  Plane const ground(XYZ(0, 0, 1), XYZ(0, 0, 0));
  double const fullTurn[2] = {0, TWO_PI};
  GArc const circle(SAMPLE_CENTRE, 2.5, SAMPLE_X, SAMPLE_Y, fullTurn);
  Owner<GCurve> const shadow = findShadowOfPlanarCurve(&circle, ground);
  ASSERT_TRUE(shadow);
  // The circle stands upright, so its shadow is a line of twice the radius, 2 * 2.5, with its
  // middle straight below the centre.
  EXPECT_NEAR(shadow->approxLength(), 5, 1e-9);
  XYZ middle;
  shadow->evaluate(true, 0.5, middle);
  EXPECT_LT((middle - XYZ(3, -2, 0)).length(), 1e-9);
}

TEST(CurveProjection, PlanesIntersectInTheirCommonLine) {
  // Planes at an angle of only 1e-4 still count as crossing. In the last case both planes are z =
  // 3 with opposite normals; they coincide, and that too is ERR_PARALLEL.
  struct {
    XYZ normal1, normal2;
    Err err;
  } const cases[] = {{XYZ(1, 0, 0), XYZ(0, 0, 1), ERR_SUCCESS},
                     {XYZ(0.6, 0.8, 0), XYZ(-0.48, 0.6, 0.64), ERR_SUCCESS},
                     {XYZ(0, 0, 1), XYZ(0, std::sin(1e-4), std::cos(1e-4)), ERR_SUCCESS},
                     {XYZ(0, 0, 1), XYZ(0, 0, -1), ERR_PARALLEL}};
  XYZ const origins[2] = {XYZ(1, 2, 3), XYZ(-4, 1, 3)};
  for (auto const& c : cases) {
    GLine line;
    ASSERT_EQ(intersect2Planes(origins[0], c.normal1, origins[1], c.normal2, &line), c.err);
    // Two points suffice: a line with two points in a plane lies in it entirely.
    for (double const t : {-5.0, 8.0}) {
      if (c.err) continue;
      XYZ pnt;
      line.evaluate(false, t, pnt);
      EXPECT_LT(planePntDist(pnt, origins[0], c.normal1), 1e-9);
      EXPECT_LT(planePntDist(pnt, origins[1], c.normal2), 1e-9);
    }
  }
}

}
