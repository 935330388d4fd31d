/*
 * Checks how curves are projected onto surfaces, either to the nearest point or along a given
 * direction. It covers the local direction of the image, the sampled parameters and the curve that
 * is built from them. Expected values come from outside the tested routine: difference quotients,
 * distances to the line of projection, or plain geometry on cylinders and cones. Special attention
 * goes to apexes, to directions that touch the surface and to images that turn back on themselves.
 */
#include "intersection/projection/CurveOnSurfaceProjection.h"

#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/surfaceSurface/SurfacePairs.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/SurfaceKinds.h"

namespace {

// The parameter brings a function that makes the surface and the corners lo and hi of the
// parameter box in which the tests place their points.
class ProjectedCurveDirectionTest : public testing::TestWithParam<SurfaceKind> {};

TEST_P(ProjectedCurveDirectionTest, MatchesDifferencesOfProjectedPoints) {
  Owner<Surface> const surface = GetParam().make();
  double const *lo = GetParam().lo, *hi = GetParam().hi;
  // Turns fractions of the box into parameters, so the same fractions suit every kind of surface.
  auto const at = [&](double s, double t) { return UV(std::lerp(lo[0], hi[0], s), std::lerp(lo[1], hi[1], t)); };

  // A curve at changing distances over the surface.
  Arr<XYZ> pnts;
  // The points move from 0.4 to 0.52 of the box in one parameter and from 0.4 to 0.55 in the
  // other, while their distance from the surface grows from 0.1 to 0.4.
  for (int i = 0; i < 4; ++i) {
    XYZ pnt, normal;
    surface->evaluate(at(0.4 + 0.04 * i, 0.4 + 0.05 * i), pnt, nullptr, nullptr, normal);
    pnts.append(pnt + normal * (0.1 + 0.1 * i));
  }
  GHermiteSpline const curve(pnts, nullptr, nullptr, /*periodic=*/false);
  // An error e in each projected point can grow to e / h = 1e5 * e in the quotient below. For a
  // tolerance of 1e-6 the projections have to be good to about 1e-11.
  double const t = curve.rawParam(0.45), h = 1e-5;
  XYZ start, slant, normal;
  double startUV[2];
  curve.evaluate(false, t, start);
  EXPECT_EQ(surface->projectPntToSurf(start, startUV), ERR_SUCCESS);
  surface->evaluate(startUV, nullptr, nullptr, nullptr, normal);
  // Tilted away from the normal, so that projecting along it gives another image than projecting
  // to the nearest point.
  slant = normal + getOrientedOrthoVecFrom(normal) * 0.2;

  TessEpsCntrl const tols;
  for (double const* dir : {static_cast<double const*>(nullptr), static_cast<double const*>(slant)}) {
    auto const project = [&](double param) {
      XYZ pnt;
      // Every search starts from the same parameters, which keeps the points on both sides of t on
      // the same sheet of the surface and near each other.
      UV uv(startUV[0], startUV[1]);
      curve.evaluate(false, param, pnt);
      double along = 0;
      if (dir) {
        GLine const line(false, pnt, dir);
        EXPECT_EQ(refineSurfCurveIntersection(surface.get(), &line, uv, &along), ERR_SUCCESS);
      } else {
        EXPECT_EQ(surface->projectPntToSurf(pnt, uv), ERR_SUCCESS);
      }
      return uv;
    };
    // The central difference (f(t + h) - f(t - h)) / (2 * h) of the projected parameters.
    UV const expected = (project(t + h) - project(t - h)) * (0.5 / h);
    UV uvDir;
    XYZ xyzDir, tangent;
    // Without normalization the result is compared with the full tangent, length included. This
    // has to come before tangent is made a unit vector for the second call.
    ASSERT_EQ(findDirOfProjectedCurve(surface.get(), project(t), &curve, t, dir, &tols, false, uvDir, xyzDir),
              ERR_SUCCESS);
    EXPECT_LT(vecLength2d(uvDir - expected), 1e-6);
    EXPECT_EQ(surface->evaluateVec(project(t), expected, tangent), ERR_SUCCESS);
    EXPECT_LT((xyzDir - tangent).length(), 1e-6);
    ASSERT_EQ(findDirOfProjectedCurve(surface.get(), project(t), &curve, t, dir, &tols, true, uvDir, xyzDir),
              ERR_SUCCESS);
    EXPECT_EQ(tangent.unit(), ERR_SUCCESS);
    EXPECT_LT((xyzDir - tangent).length(), 1e-6);
  }
}

TEST_P(ProjectedCurveDirectionTest, CurvesFallOntoTheNearSideAlongADirection) {
  Owner<Surface> const surface = GetParam().make();
  double const *lo = GetParam().lo, *hi = GetParam().hi;
  auto const at = [&](double s, double t) { return UV(std::lerp(lo[0], hi[0], s), std::lerp(lo[1], hi[1], t)); };
  XYZ normal;
  surface->evaluate(at(0.42, 0.5), nullptr, nullptr, nullptr, normal);
  Arr<XYZ> pnts;
  for (int i = 0; i < 4; ++i) {
    XYZ pnt;
    surface->evaluate(at(0.35 + 0.05 * i, 0.4 + 0.06 * i), pnt);
    pnts.append(pnt + normal * (0.5 + 0.1 * i));
  }
  GHermiteSpline const curve(pnts, nullptr, nullptr, /*periodic=*/false);
  // The curve lies on the side to which this direction points, so its image has to be found
  // against the direction.
  XYZ const dir = normal + getOrientedOrthoVecFrom(normal) * 0.2;
  double range[2];
  EXPECT_EQ(curve.getGeomParamRange(range), ERR_SUCCESS);
  Arr<double[2]> uvs;
  Arr<double> params;
  ASSERT_EQ(surface->projectCurve(&curve, range, dir, TessEpsCntrl(), &uvs, &params), ERR_SUCCESS);
  EXPECT_EQ(params.front(), range[0]);
  EXPECT_EQ(params.back(), range[1]);
  for (int i = 0; i < uvs.size(); ++i) {
    XYZ pnt, onSurface;
    curve.evaluate(false, params[i], pnt);
    surface->evaluate(uvs[i], onSurface);
    // The first limit puts the image on the line of projection. The second rules out a far
    // intersection of that line with the same surface, since the curve is only about 0.5 to 0.8
    // away.
    EXPECT_LT(linePntDist(onSurface, pnt, dir), 1e-8);
    EXPECT_LT(vecDist(onSurface, pnt), 1.5);
  }
}

// The kind's name becomes part of the test name, so GoogleTest requires it to be unique and to
// consist of letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(All, ProjectedCurveDirectionTest, testing::ValuesIn(getSurfaceKinds()),
                         [](auto const& info) { return info.param.name; });

TEST(CurveOnSurfaceProjection, CurvesLeaveAnApexAlongTheirRuling) {
  ConeSurf const cone(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(0, 0, 0), 0.5);
  XYZ const ahead(std::cos(2.5), std::sin(2.5), 2);
  // The end of these lines isn't quite on the cone: its radius is 1 at height 2, where the cone
  // has 2 * tan(0.5), about 1.09. What counts at the apex is the angle 2.5 at which they leave or
  // arrive.
  GLine const leaving(XYZ(0, 0, 0), ahead), arriving(ahead, XYZ(0, 0, 0)), through(-ahead, ahead);
  UV const apex(0, 0);
  for (GLine const* line : {&leaving, &arriving}) {
    UV uv, deriv;
    double const t = line == &leaving ? 0 : line->getEndParam(1);
    ASSERT_EQ(projectCrvDerivToSurfAtCrvPnt(&cone, apex, line, t, uv, deriv), ERR_SUCCESS);
    // All angles meet in the apex, so the given u = 0 says nothing and has to be replaced by the
    // angle of the line. Only v changes along the ruling, and its sign tells leaving from
    // arriving.
    EXPECT_NEAR(uv.u, 2.5, 1e-9);
    EXPECT_NEAR(deriv.u, 0, 1e-12);
    EXPECT_EQ(deriv.v > 0, line == &leaving);
  }
  UV uv;
  // This line has the apex in its middle instead of at an end, and that is refused.
  EXPECT_EQ(projectCrvDerivToSurfAtCrvPnt(&cone, apex, &through, through.getEndParam(1) / 2, uv), ERR_FAILURE);
}

TEST(CurveOnSurfaceProjection, CurvesLeaveAPointOfARuledSurface) {
  double const range[2] = {0, 3};
  GArc const arc(XYZ(0, 0, 2), 1, XYZ(1, 0, 0), XYZ(0, 1, 0), range);
  XYZ const vertex(0.5, 0, 0), none;
  // One side of the surface is a single point, so at v = 0 each u gives the vertex. The u = 0.9
  // passed below is a deliberately poor start.
  RuledSurf const surface(nullptr, vertex, &arc, none);
  XYZ onArc;
  arc.evaluate(false, 1.2, onArc);
  GLine const ruling(vertex, onArc), away(vertex, vertex * 2 - onArc), beside(vertex, XYZ(0, 0, -1));
  UV uv, deriv;
  ASSERT_EQ(projectCrvDerivToSurfAtCrvPnt(&surface, UV(0.9, 0), &ruling, 0, uv, deriv), ERR_SUCCESS);
  // The ruling meets the arc at 1.2 of a range from 0 to 3, so u = 1.2 / 3 = 0.4. Here v goes from
  // 0 to 1 over the length of the ruling, which gives the derivative checked next.
  EXPECT_NEAR(uv.u, 0.4, 1e-9);
  EXPECT_NEAR(deriv.v, 1 / vecDist(vertex, onArc), 1e-9);
  // One line goes straight away from the arc and the other downwards, so neither follows a ruling
  // out of the vertex.
  for (GLine const* line : {&away, &beside})
    EXPECT_EQ(projectCrvDerivToSurfAtCrvPnt(&surface, UV(0.9, 0), line, 0, uv, deriv), ERR_SINGULAR);
}

// The image moves across the direction as the curve does, at the apex too.
TEST(CurveOnSurfaceProjection, ImagesReachAnApexAsTheirCurvesDo) {
  ConeSurf const cone(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 0.5);
  XYZ const ahead(std::cos(2.5), std::sin(2.5), 1), up(0, 0, 1);
  TessEpsCntrl const tols;
  for (GLine const& line : {GLine(XYZ(), ahead), GLine(ahead, XYZ())}) {
    XYZ start, speed, dir;
    UV uvDir;
    line.evaluate(true, 0, start);
    bool const leaves = start.isZero();
    // Both lines are examined at the apex: the first at its start, the second at its end.
    double const t = line.getEndParam(leaves ? 0 : 1);
    line.evaluate(false, t, nullptr, speed);
    ASSERT_EQ(findDirOfProjectedCurve(&cone, UV(), &line, t, up, &tols, /*normalizeDir=*/false, uvDir, dir),
              ERR_SUCCESS);
    // Projecting along z leaves x and y alone, so these parts of the speed have to agree exactly
    // with the curve's. The height follows from the cone and grows only when the line moves away
    // from the apex.
    EXPECT_NEAR(dir.x, speed.x, 1e-9);
    EXPECT_NEAR(dir.y, speed.y, 1e-9);
    EXPECT_EQ(dir.z > 0, leaves);
  }
}

// Where the direction of projection touches the surface, both ways along it are open to the image.
TEST(CurveOnSurfaceProjection, ImagesStayWithinTheEnvelopeWhereTheDirectionTouches) {
  XYZ const dir(1, 0, 0);
  TessEpsCntrl const tols;
  struct {
    char const* name;
    double lowU, highU;
    XYZ start;  // of a line that goes inwards
    double expectedX;
  } const cases[] = {{"free, on the surface", 0, PI, XYZ(0, 2, 0), 1},
                     {"free, before the surface", 0, PI, XYZ(-1, 2, 0), -1},
                     {"free, behind it", 0, PI, XYZ(1, 2, 0), -1},
                     {"at the upper end", 0, HALF_PI, XYZ(0, 2, 0), 1},
                     {"at the lower end", HALF_PI, PI, XYZ(0, 2, 0), -1}};
  for (auto const& c : cases) {
    CylSurf cylinder(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 2);
    cylinder.setEnvelope(Envelope(UV(c.lowU, -1), UV(c.highU, 1)));
    // After a step s inwards the image is at x = +sqrt(4s - s * s) or -sqrt(4s - s * s). Its speed
    // has no bound at s = 0, so only a unit direction can be asked for.
    GLine const line(c.start, c.start - XYZ(0, 1, 0));
    XYZ found;
    ASSERT_EQ(findDirOfProjectedCurve(&cylinder, UV(HALF_PI, 0), &line, 0, dir, &tols, true, nullptr, found),
              ERR_SUCCESS)
        << c.name;
    // As x = 2 * cos(u), an envelope that ends at HALF_PI leaves only x >= 0 and one that starts
    // there only x <= 0. The last case thus reverses the answer of the first, although the line is
    // the same.
    EXPECT_NEAR(found.x, c.expectedX, 1e-9) << c.name;
  }
}

TEST(CurveOnSurfaceProjection, SamplesBecomeTheSimplestCurve) {
  XYZ const x(1, 0, 0), y(0, 1, 0), z(0, 0, 1), centre(3, 1, 0);
  CylSurf const cylinder(x, y, z, centre, 2);
  double const range[2] = {1, 4};
  // All three curves keep a distance of 3 from the axis through (3, 1), one unit outside the
  // cylinder, so their images have the same shape at radius 2.
  GLine const along(XYZ(6, 1, 0), XYZ(6, 1, 5));
  GArc const around(XYZ(3, 1, 2), 3, x, y, range);
  Owner<GCylindricalHelix> const climbing = GCylindricalHelix::create(centre, x, z, 3, 0.5, 1, 4);
  TessEpsCntrl const tols;
  struct {
    GCurve const* curve;
    int type;
  } const cases[] = {{&along, 1}, {&around, 2}, {climbing.get(), 4}};
  for (auto const& c : cases) {
    Arr<double[3]> pnts;
    Arr<double[2]> uvs;
    ASSERT_EQ(tessellateCurve(c.curve, TessellationTols(tols), nullptr, &pnts), ERR_SUCCESS);
    // One pair of parameters is added for each sample, in the order of the curve; the image is
    // built from that sequence.
    for (auto const& pnt : pnts) EXPECT_EQ(cylinder.projectPntToSurf(pnt, uvs.extend()), ERR_SUCCESS);
    Owner<GCurve> image;
    ASSERT_EQ(
        constructProjectedCurveFromTessellation(c.curve, nullptr, &cylinder, nullptr, uvs, nullptr, &tols, &image),
        ERR_SUCCESS);
    EXPECT_EQ(image->curveType(), c.type);
    // The same fraction is used on both curves. The image therefore has to keep pace with the
    // original, not merely cover the same places.
    for (int i = 0; i <= 20; ++i) {
      XYZ pnt, foot, onImage;
      double uv[2];
      c.curve->evaluate(true, i / 20.0, pnt);
      EXPECT_EQ(cylinder.projectPntToSurf(pnt, uv), ERR_SUCCESS);
      cylinder.evaluate(uv, foot);
      image->evaluate(true, i / 20.0, onImage);
      EXPECT_LT((foot - onImage).length(), tols.getVertexEps());
    }
  }
}

// Each place of the image lies on the line of projection through the curve's point at its parameter.
void checkImage(Surface const& surface, GCurve const& curve, XYZ const& dir, int type) {
  TessEpsCntrl const tols;
  Arr<double[2]> uvs;
  Arr<double> params;
  Owner<GCurve> image;
  ASSERT_EQ(surface.projectCurve(&curve, nullptr, dir, tols, &uvs, &params, nullptr, &image), ERR_SUCCESS);
  ASSERT_GE(uvs.size(), 2);
  ASSERT_EQ(params.size(), uvs.size());
  EXPECT_NEAR(params[0], curve.getEndParam(0), 1e-6);
  EXPECT_NEAR(params.back(), curve.getEndParam(1), 1e-6);
  ASSERT_TRUE(image);
  EXPECT_EQ(image->curveType(), type);
  for (int i = 0; i < uvs.size(); ++i) {
    XYZ onCurve, onSurface;
    curve.evaluate(false, params[i], onCurve);
    surface.evaluate(uvs[i], onSurface);
    EXPECT_LT(linePntDist(onSurface, onCurve, dir), 1e-6);
    // Callers have to keep their curves where the near intersection has a positive x, or this
    // check doesn't apply.
    EXPECT_GT(onSurface.x, 0);  // on the side of the curve
    // The distance starts above the tolerance, so it can't pass unless invertPoint sets it.
    double t, dist = 1;
    EXPECT_EQ(image->invertPoint(onSurface, &t, &dist), ERR_SUCCESS);
    EXPECT_LT(dist, tols.getVertexEps());
    // Parameters have to rise strictly. The first has no predecessor and is compared with a value
    // below the start of the curve.
    EXPECT_GT(params[i], i > 0 ? params[i - 1] : curve.getEndParam(0) - 1);
  }
}

TEST(CurveOnSurfaceProjection, LinesAlongADirection) {
  CylSurf const cylinder(X, Y, Z, O, 2);
  ConeSurf const cone(X, Y, Z, O, 0.5);
  XYZ const level(-1, 0, 0), slanted(-1, 0.2, -0.3);
  // Line and direction span a plane, and the image is its cut with the surface. On the cylinder
  // that is a ruling, a circle or, for slanting planes, an ellipse. The line from within starts at
  // x = 1 and its direction points to -x, yet the image is expected at x > 0: at y = -1 that side
  // is 0.73 away, the other 2.73.
  struct {
    char const* name;
    Surface const* surface;
    XYZ start, end, dir;
    int type;  // of the image
  } const cases[] = {{"onto a ruling", &cylinder, XYZ(5, 1, 0), XYZ(5, 1, 3), level, 1},
                     {"round the cylinder", &cylinder, XYZ(5, -1, 1), XYZ(5, 1, 1), level, 2},
                     {"across the cylinder", &cylinder, XYZ(5, 1.9, 0), XYZ(5, -1.9, 2), level, 3},
                     {"slanting onto the cylinder", &cylinder, XYZ(5, -1, 0), XYZ(5, 0, 2), slanted, 3},
                     {"from within the cylinder", &cylinder, XYZ(1, -1, 0), XYZ(1, 1, 2), level, 3},
                     {"round the cone", &cone, XYZ(5, -1, 3), XYZ(5, 1, 3), level, 2},
                     {"across the cone", &cone, XYZ(5, -1, 3), XYZ(5, 1, 4), level, 4},
                     {"slanting onto the cone", &cone, XYZ(5, -1, 4), XYZ(5, 0, 4), slanted, 4},
                     {"steeply up the cone", &cone, XYZ(5, -0.2, 2), XYZ(5, 0.2, 5), level, 4}};
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    checkImage(*c.surface, GLine(c.start, c.end), c.dir, c.type);
  }
}

TEST(CurveOnSurfaceProjection, CurvesAlongADirection) {
  CylSurf const cylinder(X, Y, Z, O, 2);
  ConeSurf const cone(X, Y, Z, O, 0.7);
  GLine const foot(XYZ(1, -3, -1), XYZ(1, 3, -1)), top(XYZ(2, -3, 6), XYZ(3, 3, 7));
  RuledSurf const twisted(&foot, &top);
  // Within the half range y = sin(t) only rises for the level arc, so its image doesn't turn back.
  // The full turn makes a closed curve, whose parameters still have to rise from one end to the
  // other.
  double const half[2] = {-1.2, 1.4}, turn[2] = {0, TWO_PI};
  GArc const level(XYZ(4, 0, 3), 1, X, Y, half), upright(XYZ(5, 0, 3), 1, Y, Z, half),
      ring(XYZ(5, 0, 3), 0.8, Y, Z, turn);
  GEllipse const ellipse(XYZ(5, 0, 3), 1.2, 0.5, Y, Z, half);
  Arr<XYZ> pnts;
  for (XYZ const& pnt : {XYZ(5, -1, 3), XYZ(6, -0.3, 3.5), XYZ(5, 0.2, 2.8), XYZ(5, 1, 3.4)}) pnts.append(pnt);
  GHermiteSpline spline(pnts, nullptr, nullptr, /*periodic=*/false);
  spline.boundCurve(0, spline.getEndParam(1));
  struct {
    char const* name;
    GCurve const& curve;
  } const cases[] = {{"upright arc", upright}, {"ring", ring}, {"ellipse", ellipse}, {"spline", spline}};
  for (auto const& c : cases)
    for (Surface const* surface : std::initializer_list<Surface const*>{&cylinder, &cone, &twisted})
      for (XYZ const& dir : {XYZ(-1, 0, 0), XYZ(-1, 0.05, -0.1)}) {
        SCOPED_TRACE(std::string(c.name) + " onto " + std::to_string(surface->surfaceType()));
        checkImage(*surface, c.curve, dir, 4);
      }
  // A level direction keeps the arc in the plane z = 3, which cuts both surfaces in circles. A
  // tilted direction would lose that, so only the level one is used here.
  checkImage(cylinder, level, XYZ(-1, 0, 0), 2);
  checkImage(cone, level, XYZ(-1, 0, 0), 2);
}

// The arc turns over the direction at its top: there and back again, the image covers the same stretch twice.
TEST(CurveOnSurfaceProjection, ImagesMayFoldBackOnThemselves) {
  CylSurf const cylinder(X, Y, Z, O, 2);
  ConeSurf const cone(X, Y, Z, O, 0.6);
  GLine const upright(XYZ(2, 0, 0), XYZ(2, 0, 5));
  SurfRev const revolved(X, Y, Z, O, &upright);
  for (Surface const* surface : std::initializer_list<Surface const*>{&cylinder, &cone, &revolved})
    for (double const end : {2.0, 3.0, 4.0}) {
      SCOPED_TRACE(std::to_string(surface->surfaceType()) + " to " + std::to_string(end));
      double const range[2] = {0, end}, height = 3;
      // The radius at the height of the arc: 3 * tan(0.6), about 2.05, on the cone and 2 on the
      // others.
      double const radius = surface == &cone ? height * std::tan(0.6) : 2;
      GArc const arc(XYZ(4, 0, height), 0.5, X, Y, range);
      Arr<double[2]> uvs;
      Owner<GCurve> image;
      ASSERT_EQ(surface->projectCurve(&arc, nullptr, -X, TessEpsCntrl(), &uvs, nullptr, nullptr, &image), ERR_SUCCESS);
      // The arc has y = 0.5 * sin(t), so its image has the angle asin(y / radius) and is highest
      // at t = HALF_PI. For an end of 4 and radius 2 the last angle is about -0.19: the image goes
      // back past its start and has to continue below zero instead of jumping by a period.
      double const top = std::asin(0.5 / radius), last = std::asin(0.5 * std::sin(end) / radius);
      double highest = 0;
      for (double const* uv : uvs) highest = std::max(highest, uv[0]);
      // The tolerance is wide because no sample needs to fall exactly on the turning point.
      EXPECT_NEAR(highest, top, 0.01);
      EXPECT_NEAR(uvs.back()[0], last, 1e-6);
      ASSERT_TRUE(image);
      // The image goes up by top and back by top - last. With radius 2 and an end of 3 that is 2 *
      // (2 * 0.253 - 0.035), about 0.94; covering the stretch only once would give about 0.51.
      EXPECT_NEAR(image->exactLengthSlowlyComputed(), radius * (2 * top - last), 0.05);
    }
}

}
