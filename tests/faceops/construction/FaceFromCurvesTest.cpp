/*
 * Checks createFaceFromCurves, which spans a face by moving one curve along the other, at least
 * one of them being a line wherever it succeeds. The first test pairs a line with each kind of
 * curve, in both orders, and compares the surface type and the side to which the normal looks. The
 * second collects pairs that give no face, some of them with a report and others silently.
 */
#include "faceops/construction/FaceFromCurves.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "topology/SampleSolids.h"

namespace {

// The raw pointer that createFaceFromCurves returns belongs to the caller, and a null result
// simply gives an empty owner.
Owner<Face> makeFace(GCurve const& c0, GCurve const& c1) {
  return Owner<Face>(createFaceFromCurves(&c0, &c1, nullptr, nullptr, nullptr));
}

XYZ getTangent(GCurve const& curve, double t) {
  XYZ tangent;
  curve.evaluate(true, t, nullptr, tangent);
  return tangent;
}

// Whatever the surface, the face looks to where the first curve's direction turns into the second's.
TEST(FaceFromCurvesTest, NormalFollowsTheOrderOfTheCurves) {
  XYZ const x(1, 0, 0), y(0, 1, 0), z(0, 0, 1), centre(3, 4, 5);
  double const quarter[2] = {0, HALF_PI};
  GArc const arc(centre, 2, x, y, quarter);
  GEllipse const ellipse(centre, 2, 1, x, y, quarter);
  GCylindricalHelix helix;
  helix.boundCurve(quarter);
  GLine const chord(centre, centre + XYZ(1, 1, 0));
  struct {
    char const* name;
    GCurve const* curve;
    XYZ way;
    SurfaceType type;
  } const cases[] = {
      {"plane of lines", &chord, {0, 1, 4}, SURF_TYPE_PLANE},
      {"cylinder", &arc, {0, 0, 3}, SURF_TYPE_CYLSURF},
      {"cylinder, against the axis", &arc, {0, 0, -3}, SURF_TYPE_CYLSURF},
      {"plane of the arc", &arc, {1, 0, 0}, SURF_TYPE_PLANE},
      {"plane of the arc, backwards", &arc, {-1, 0, 0}, SURF_TYPE_PLANE},
      {"plane of the ellipse", &ellipse, {1, 0, 0}, SURF_TYPE_PLANE},
      {"helix", &helix, {0, 0, 3}, SURF_TYPE_CYLSURF},
      {"helix, against the axis", &helix, {0, 0, -3}, SURF_TYPE_CYLSURF},
      {"oblique arc", &arc, {1, 0, 3}, SURF_TYPE_RULEDSURF},
      {"oblique ellipse", &ellipse, {0, 1, -3}, SURF_TYPE_RULEDSURF},
  };
  for (auto const& test : cases) {
    // Starts at the centre of the arc, 2 away from any point of it, so the curves needn't touch to
    // span a face.
    GLine const line(centre, centre + test.way);
    for (bool const lineFirst : {true, false}) {
      SCOPED_TRACE(testing::Message() << test.name << lineFirst);
      Owner<Face> const face = lineFirst ? makeFace(line, *test.curve) : makeFace(*test.curve, line);
      ASSERT_TRUE(face);
      EXPECT_EQ(face->surfaceType(), test.type);
      XYZ pnt, normal, expected;
      // Near the start the arc's tangent is almost y. At its end the tangent is -x, and the cross
      // product with the way (1, 0, 0) would vanish and tell nothing about the normal.
      test.curve->evaluate(true, 0.1, pnt);
      UV uv;
      // Any value but 0 will do, so that the check fails if the distance isn't written.
      double dist = 1;
      ASSERT_EQ(face->projectPntToSurf(pnt, uv, &dist), ERR_SUCCESS);
      EXPECT_NEAR(dist, 0, 1e-9);
      face->evaluate(uv, nullptr, nullptr, nullptr, normal);
      // This is the normal for the line as the first curve. Swapping the factors reverses a cross
      // product, hence the -1 below when the curve comes first.
      vecCross(test.way, getTangent(*test.curve, 0.1), expected);
      EXPECT_GT(vecDot(normal, expected) * (lineFirst ? 1 : -1), 0);
    }
  }
}

TEST(FaceFromCurvesTest, RefusesWhatSpansNoSurface) {
  XYZ const origin(0, 0, 0), x(1, 0, 0), y(0, 1, 0);
  GLine const line(origin, x), parallel(y, XYZ(7, 1, 0));
  GArc const arc(origin, 1, x, y);
  GEllipse const ellipse(origin, 2, 1, x, y);
  XYZ const way(0, 1, 2);
  Arr<XYZ> pnts;
  for (XYZ const& pnt : {origin, x, y + way}) pnts.append(pnt);
  // Leaves its first point in the direction of way, the same as alongSpline. There the two
  // directions span nothing, although they do elsewhere on the spline.
  GHermiteSpline const spline(pnts, /*startTangent=*/way, /*endTangent=*/nullptr, /*periodic=*/false);
  GLine const alongSpline(origin, way);
  struct {
    GCurve const *c0, *c1;
    char const* report;
  } const cases[] = {{&line, &parallel, nullptr},
                     {&spline, &alongSpline, nullptr},
                     {&arc, &arc, "Creation of a face from two circles is not supported."},
                     {&arc, &ellipse, "Unknown curve type."},
                     {&line, nullptr, "Invalid input for createFaceFromCurves."}};
  for (auto const& test : cases) {
    DbgReportCapture const reports;
    EXPECT_FALSE(createFaceFromCurves(test.c0, test.c1, nullptr, nullptr, nullptr));
    EXPECT_EQ(reports.get().size(), test.report ? 1 : 0);
    if (test.report) EXPECT_EQ(reports.count(test.report), 1);
  }
  DbgReportCapture const reports;
  FaceHist const hist(1, 2, 3);
  // Runs along (1, -1, 0) and so isn't parallel to line, unlike the pair above. What differs from
  // a valid pair is the hist, which comes with null for both arguments after it.
  GLine const upright(y, x);
  EXPECT_FALSE(createFaceFromCurves(&line, &upright, &hist, nullptr, nullptr));
  EXPECT_EQ(reports.count("Invalid input for createFaceFromLines"), 1);
}

}
