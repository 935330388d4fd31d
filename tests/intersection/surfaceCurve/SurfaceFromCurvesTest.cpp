/*
 * Builds surfaces from pairs of curves and checks them against the curves themselves.
 * createSurfaceFromCurves sweeps one curve along the other, and its envelope must hold the swept
 * points, while createSurfaceFromCurvesWithSameParams must also keep both curves' own parameters.
 * The order of the curves matters, as the first one gives the surface's first parameter. Refused
 * pairs yield a null owner, in some cases with a debug report whose text is counted.
 */
#include "intersection/surfaceCurve/SurfaceFromCurves.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/Surface.h"

namespace {

XYZ const ORIGIN(0, 0, 0), X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

GArc makeArc(double start, double end) {
  double const range[2] = {start, end};
  return GArc(XYZ(1, 2, 3), 2, X, Y, range);
}

// One curve moved along the other one, a bounded line, stays on the surface and within its envelope.
void checkSweep(Surface const& surface, GCurve const& curve, GLine const& line) {
  // Only the line's direction and length count, so it need not touch the curve: the shift is taken
  // from its ends and added to points of the curve.
  XYZ start, end;
  line.getEnds(start, end);
  for (double const t : {0.0, 0.3, 1.0})
    for (double const s : {0.0, 0.6, 1.0}) {
      XYZ pnt;
      // Both results start at failing values, so that a call which does not write them is noticed.
      double uv[2], dist = 1;
      bool inside = false;
      curve.evaluate(true, t, pnt);
      ASSERT_EQ(surface.projectPntToSurf(pnt + (end - start) * s, uv, &dist), ERR_SUCCESS);
      EXPECT_LT(dist, 1e-9);
      EXPECT_EQ(surface.isPntWithinEnvelope(uv, 1e-9, &inside), ERR_SUCCESS);
      EXPECT_TRUE(inside) << uv[0] << " " << uv[1];
    }
}

TEST(SurfaceFromCurvesTest, HoldsWhatIsSwept) {
  GLine const line(XYZ(1, 0, 0), XYZ(1, 3, 0)), across(XYZ(1, 0, 0), XYZ(6, 0, 0));
  GLine const up(XYZ(3, 2, 3), XYZ(3, 2, 8)), down(XYZ(3, 2, 3), XYZ(3, 2, -2));
  GArc const arc = makeArc(0.5, 4);
  double const range[2] = {0.5, 4};
  GEllipse const ellipse(ORIGIN, 2, 1, X, Y, range);
  Owner<GCylindricalHelix> const helix = GCylindricalHelix::create(ORIGIN, X, Z, 2, 0.5, 1, 5);
  struct {
    GCurve const& curve;
    GLine const& line;
  } const cases[] = {{across, line}, {arc, up},     {arc, down},    {*helix, up},
                     {*helix, down}, {ellipse, up}, {ellipse, down}};
  for (auto const& c : cases) {
    XYZ normals[2];
    // Both orders must hold the same swept points, but swapping the curves swaps the parameters
    // and with them the two tangents, so the normal turns over.
    for (int const lineSecond : {0, 1}) {
      Owner<Surface> const surface =
          lineSecond
              ? createSurfaceFromCurves(&c.curve, &c.line, /*setEnvelope=*/true, /*allowPlaneOfLineAndArc=*/false)
              : createSurfaceFromCurves(&c.line, &c.curve, /*setEnvelope=*/true, /*allowPlaneOfLineAndArc=*/false);
      ASSERT_TRUE(surface);
      double uv[2], D1[2][3];
      EXPECT_EQ(surface->getCenterOfEnvelope(uv), ERR_SUCCESS);
      surface->evaluate(uv, nullptr, D1);
      vecCross(D1[0], D1[1], normals[lineSecond]);
      checkSweep(*surface, c.curve, c.line);
    }
    EXPECT_LT(vecDot(normals[0], normals[1]), 0);
  }
}

TEST(SurfaceFromCurvesTest, EnvelopesMeasureTheCurvesThatTheyNeed) {
  GLine const up(ORIGIN, XYZ(0, 0, 3)), unbounded(false, ORIGIN, Z), slanted(ORIGIN, XYZ(3, 0, 4)),
      along(ORIGIN, X * 2);
  GEllipse const ellipse(ORIGIN, 2, 1, X, Y);
  Arr<XYZ> pnts;
  for (XYZ const& pnt : {ORIGIN, XYZ(1, 1, 0), XYZ(2, 0, 1)}) pnts.append(pnt);
  GHermiteSpline wave(pnts, nullptr, nullptr, /*periodic=*/false);
  wave.boundCurve(0, wave.getEndParam(1));
  struct {
    char const* name;
    GCurve const &c1, &c2;
    // A bounded line is measured by its length, (3, 0, 4) giving 5, while the ellipse and the
    // spline run from 0 to 1, and so does a line without ends.
    UV far;  // the envelope's second corner; the first is (0, 0)
  } const cases[] = {{"full ellipse", ellipse, up, UV(1, 3)},
                     {"unbounded line", wave, unbounded, UV(1, 1)},
                     {"lines at a slant", along, slanted, UV(2, 5)}};
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    Owner<Surface> const surface = createSurfaceFromCurves(&c.c1, &c.c2, /*setEnvelope=*/true, false);
    ASSERT_TRUE(surface);
    double corners[2][2];
    ASSERT_EQ(surface->getEnvelopeCorners(corners), ERR_SUCCESS);
    EXPECT_LT(vecLength2d(corners[0]) + vecLength2d(UV(corners[1]) - c.far), 1e-9);
  }
  // An unbounded line is accepted beside the spline above but not beside an ellipse.
  EXPECT_FALSE(createSurfaceFromCurves(&ellipse, &unbounded, /*setEnvelope=*/true, false));
}

TEST(SurfaceFromCurvesTest, FollowsTheParametersOfBothCurves) {
  GLine const first(XYZ(1, 2, 0), XYZ(5, 2, 0)), second(XYZ(7, 9, 0), XYZ(7, 4, 0)), up(XYZ(9, 9, -1), XYZ(9, 9, -8));
  GArc const arc = makeArc(0.5, 4);
  struct {
    GCurve const &c1, &c2;
  } const cases[] = {{first, second}, {arc, up}};
  for (auto const& c : cases) {
    Owner<Surface> const surface = createSurfaceFromCurvesWithSameParams(&c.c1, &c.c2);
    ASSERT_TRUE(surface);
    // A step of either parameter moves the surface's point as it moves the curve's, and 0 is at the same height.
    XYZ starts[2], D1[2], pnt, deriv;
    // The first surface parameter is the first curve's 0.7 and the second is the second curve's 0,
    // both in the curves' own units and not scaled to 0..1.
    surface->evaluate(UV(0.7, 0), pnt, reinterpret_cast<double(*)[3]>(D1));
    c.c1.evaluate(false, 0.7, starts[0], deriv);
    EXPECT_LT((deriv - D1[0]).length(), 1e-9);
    c.c2.evaluate(false, 0, starts[1], deriv);
    EXPECT_LT((deriv - D1[1]).length(), 1e-9);
    // Here deriv is still the second curve's direction. For the two lines, the surface at 0 must
    // be level with y = 9, where the second line starts, although the first lies at y = 2.
    EXPECT_NEAR(vecDot(pnt - starts[1], deriv), 0, 1e-9);
  }
}

TEST(SurfaceFromCurvesTest, Refusals) {
  GLine const line(ORIGIN, X), parallel(Y, XYZ(5, 1, 0)), slanted(ORIGIN, XYZ(1, 1, 0));
  GArc const arc = makeArc(0, 4);
  Owner<GCylindricalHelix> const helix = GCylindricalHelix::create(ORIGIN, X, Z, 2, 0.5, 0, 7);
  GLine const up(ORIGIN, Z);
  DbgReportCapture const reports;
  EXPECT_FALSE(createSurfaceFromCurves(&line, &parallel, false, false));
  EXPECT_EQ(reports.count("Invalid input for createSurfaceFromLines."), 1);
  EXPECT_FALSE(createSurfaceFromCurves(&arc, &arc, false, false));
  EXPECT_EQ(reports.count("two circles"), 1);
  // The sweeping function takes lines at a slant, but this one refuses them, here at 45 degrees.
  EXPECT_FALSE(createSurfaceFromCurvesWithSameParams(&line, &slanted));
  EXPECT_EQ(reports.count("Plane created doesn't correspont to curves."), 1);
  // Swept within its own plane, an arc folds: that leaves the plane, if it is allowed.
  double const turn[2] = {0, TWO_PI};
  GArc const circle(ORIGIN, 1, X, Y, turn);
  for (GArc const* curve : {&arc, &circle}) EXPECT_FALSE(createSurfaceFromCurves(&line, curve, false, false));
  Owner<Surface> const plane =
      createSurfaceFromCurves(&line, &arc, /*setEnvelope=*/false, /*allowPlaneOfLineAndArc=*/true);
  ASSERT_TRUE(plane);
  // The arc's centre is at z = 3 and the line at z = 0, so this tells that the plane is the arc's
  // own.
  double uv[2], dist;
  EXPECT_EQ(plane->projectPntToSurf(arc.getCenter(), uv, &dist), ERR_SUCCESS);
  EXPECT_NEAR(dist, 0, 1e-9);
}

}
