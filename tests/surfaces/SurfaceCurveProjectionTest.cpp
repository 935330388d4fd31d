// Curves projected onto a surface that has no closed forms.
#include <gtest/gtest.h>

#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"
#include "surfaces/SimplifySurface.h"
#include "surfaces/WavySurface.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/nurbs/NurbsSamples.h"
#include "surfaces/parameters/SurfParamTrf.h"
#include "surfaces/revolved/SurfRev.h"

namespace {

// Projects curves onto wavy, gridded and revolved surfaces, to the nearest points or along a
// direction, and compares the points, parameters and fitted curve with the source. Projection
// makes the call and keeps all its results; the tests read them from there. The later tests aim at
// places where the search for parameters is hard: poles, corners where derivatives are parallel,
// and borders. The last one covers input that must be refused.
double const TURN[2] = {0, TWO_PI};
XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

// Runs the projection on construction, so err has to be checked before the other fields are used.
// A null range means the whole curve and a null dir the nearest points. The entries uvs[i] and
// params[i] belong together: a place on the surface and the source curve's parameter for it.
struct Projection {
  Err err = ERR_SUCCESS;
  Arr<double[2]> uvs;
  Arr<double> params;
  bool isArc = false;
  Owner<GCurve> curve;

  Projection(Surface const& surface, GCurve const& from, double const* range, double const* dir) {
    err = surface.projectCurve(&from, range, dir, TessEpsCntrl(), &uvs, &params, &isArc, &curve);
  }
};

// A broken line: no curve that projects smoothly.
Owner<GCurve> makeCorner(double paramLength) {
  Arr<WPoint> pnts;
  for (WPoint const& pnt : {WPoint{-4, -2, 1, 1}, WPoint{3, -2, 1, 1}, WPoint{3.1, 2, 1, 1}}) pnts.append(pnt);
  Arr<double> knots;
  // At degree 1 the inner knot is the parameter of the middle point. The first leg, 7 long, takes
  // 30 percent of the range and the second, about 4 long, takes the rest, so the speed jumps as
  // well as the direction. A paramLength of 1e-3 puts the corner at 0.0003, where a fixed
  // parameter tolerance would be too coarse.
  for (double const knot : {0.0, 0.0, 0.3, 1.0, 1.0}) knots.append(knot * paramLength);
  Owner<GCurve> corner(new GNurbSpline(1, /*rational=*/false, /*periodic=*/false, pnts, knots));
  corner->boundCurve(0, paramLength);
  return corner;
}

// Straight up above a hilltop for a while, where its image stands still, and then away.
Owner<GCurve> makeRise(bool backwards) {
  XYZ const top(HALF_PI * 2, 0, 1), pnts[] = {top, top + Z, top + Z * 2, top + XYZ(1, 1, 3)};
  Arr<XYZ> places, tangents;
  Arr<double> params;
  for (int i = 0; i < 4; ++i) {
    int const k = backwards ? 3 - i : i;
    places.append(pnts[k]);
    // Running the points in reverse order also needs the tangents turned around, or the spline
    // would loop at each point. Forwards the image stands still for parameters 0 to 2, backwards
    // for 1 to 3.
    tangents.append((k == 3 ? XYZ(2, 2, 1) : Z) * (backwards ? -1 : 1));
    params.append(i);
  }
  Owner<GCurve> rise(new GHermiteSpline(places, tangents, params, /*periodic=*/false));
  rise->boundCurve(0, 3);
  return rise;
}

TEST(SurfaceCurveProjectionTest, PointsLieUnderTheCurveAndFollowIt) {
  WavySurface const surface;
  GLine const line(XYZ(-4, -2, 1), XYZ(5, 2.5, 2));
  GArc const circle(XYZ(0.5, 0, 2), 1.5, X, Y, TURN);
  Owner<GCurve> const corner = makeCorner(1), fastCorner = makeCorner(1e-3);
  Owner<GCurve> const rise = makeRise(/*backwards=*/false), descent = makeRise(/*backwards=*/true);
  double const part[2] = {0.5, 2};
  struct {
    char const* name;
    GCurve const* curve;
    double const* range;
  } const cases[] = {{"line", &line, nullptr},          {"part of a line", &line, part},
                     {"circle", &circle, nullptr},      {"part of a circle", &circle, part},
                     {"corner", corner.get(), nullptr}, {"corner in a short range", fastCorner.get(), nullptr},
                     {"rise", rise.get(), nullptr},     {"descent", descent.get(), nullptr}};
  XYZ const slanted(0.2, 0.1, -1);
  for (auto const& c : cases)
    for (double const* dir : {static_cast<double const*>(nullptr), static_cast<double const*>(slanted)}) {
      SCOPED_TRACE(std::string(c.name) + (dir ? " along a direction" : " to the nearest points"));
      Projection const found(surface, *c.curve, c.range, dir);
      ASSERT_EQ(found.err, ERR_SUCCESS);
      ASSERT_TRUE(found.curve);
      EXPECT_FALSE(found.isArc);
      int const count = found.uvs.size();
      ASSERT_EQ(found.params.size(), count);
      double range[2];
      c.curve->getEndParams(range);
      // Compared exactly: the ends have to be the given values themselves, not ones reached by
      // adding up steps.
      EXPECT_EQ(found.params[0], c.range ? c.range[0] : range[0]);
      EXPECT_EQ(found.params.back(), c.range ? c.range[1] : range[1]);

      XYZ before;
      for (int i = 0; i < count; ++i) {
        XYZ P, N, onCurve, aside, foot;
        surface.evaluate(found.uvs[i], P, nullptr, nullptr, N);
        c.curve->evaluate(false, found.params[i], onCurve);
        // Splits the way from the surface to the curve into a part along the direction, or along
        // the normal for nearest points, and the rest. The rest must vanish, or P isn't the image
        // of that parameter.
        vecDecompose(onCurve - P, dir ? dir : static_cast<double const*>(N), nullptr, aside);
        ASSERT_LT(aside.length(), 1e-8);
        double t, dist;
        EXPECT_EQ(found.curve->projectPoint(P, foot, &t, false, &dist), ERR_SUCCESS);
        EXPECT_LT(dist, 1e-8);
        if (i > 0) {
          // Steps without gaps: what lies between stays near the chord.
          XYZ middle;
          // An edge between two points is taken as straight in the parameters, so the middle is
          // formed there and then evaluated. Halving the chord in space would hide how far the
          // surface bulges away from it.
          surface.evaluate((UV(found.uvs[i]) + UV(found.uvs[i - 1])) * 0.5, middle);
          // Parameters have to grow strictly even where the image stands still, as in the rise and
          // the descent.
          EXPECT_GT(found.params[i], found.params[i - 1]);
          EXPECT_LT(linePntDist(middle, before, P - before), TessEpsCntrl().getTessTol());
        }
        before = P;
      }
    }
}

TEST(SurfaceCurveProjectionTest, ArcsAndLinesAreRecognised) {
  // With height 0 the wavy surface is plane, so nearest points and images along Z agree and the
  // shapes are known beforehand.
  WavySurface const flat(0);
  // The upright circle is seen from its edge. From parameter 1 to 4 its x runs from 1.31 down to
  // -1 and back to -0.48, so the image is neither an arc nor a line that its two ends could
  // describe.
  GArc const circle(XYZ(0.5, 0, 2), 1.5, X, Y, TURN), upright(XYZ(0.5, 0, 2), 1.5, X, Z, TURN);
  GLine const line(XYZ(-4, -2, 1), XYZ(5, 2.5, 2));
  double const half[2] = {1, 4};
  struct {
    char const* name;
    GCurve const* curve;
    double const* range;
    bool isArc;
    bool isStraight;
  } const cases[] = {{"circle", &circle, nullptr, true, false},
                     {"part of a circle", &circle, half, true, false},
                     {"line", &line, nullptr, false, true},
                     {"circle seen from its side, back and forth", &upright, half, false, false}};
  for (auto const& c : cases)
    for (double const* dir : {static_cast<double const*>(nullptr), static_cast<double const*>(Z)}) {
      SCOPED_TRACE(c.name);
      Projection const found(flat, *c.curve, c.range, dir);
      ASSERT_EQ(found.err, ERR_SUCCESS);
      EXPECT_EQ(found.isArc, c.isArc);
      EXPECT_EQ(found.uvs.size() == 2, c.isStraight);
    }
}

// Between its points an edge runs straight in the parameters, where the line across may bend.
TEST(SurfaceCurveProjectionTest, LinesAcrossTaperedSurfacesHavePointsBetweenTheirEnds) {
  Arr<XYZ> grid;
  for (int k = 0; k < 4; ++k)
    for (int i = 0; i < 4; ++i) grid.append(XYZ((i / 3.0 - 0.5) * (40 - 10 * k), 10 * k, 0));
  Owner<HermiteSurf> const site = HermiteSurf::create(4, 4, grid);
  for (double const end : {1.0, 4.0}) {  // along a parameter line, and across several
    GLine const line(XYZ(4, 0, 0), XYZ(end, 30, 0));
    Projection const found(*site, line, nullptr, nullptr);
    ASSERT_EQ(found.err, ERR_SUCCESS);
    EXPECT_EQ(found.uvs.size() == 2, end == 1);
    // However many points the edge needs, the curve in space is still recognised as a line.
    EXPECT_EQ(found.curve->curveType(), GCT_LINE);
    for (int i = 1; i < found.uvs.size(); ++i) {
      XYZ middle;
      site->evaluate((UV(found.uvs[i - 1]) + UV(found.uvs[i])) * 0.5, middle);
      EXPECT_LT(linePntDist(middle, XYZ(4, 0, 0), XYZ(end - 4, 30, 0)), 0.2);
    }
  }
}

// Nothing tells where they may be evaluated.
TEST(SurfaceCurveProjectionTest, CurvesOnImportedSurfacesAreNotProjectedAlongDirections) {
  // The type alone makes the difference: the next test projects the same isoline along Z on the
  // same shape under two other types and succeeds.
  WavySurface const surface(0.5, SURF_TYPE_TEMPIMPORTNURBSSURF);
  Owner<GCurve> isoline;
  ASSERT_EQ(surface.createIsoparametricCurve(0, -2, 2, 0.5, &isoline), ERR_SUCCESS);
  DbgReportCapture const reports;
  EXPECT_EQ(Projection(surface, *isoline, nullptr, Z).err, ERR_FAILURE);
  EXPECT_GT(reports.count("Unhandled surface type in Surface::checkIsoparametricRange"), 0);
}

TEST(SurfaceCurveProjectionTest, CurvesOnTheSurfaceStayWhereTheyAre) {
  for (SurfaceType const type : {SURF_TYPE_HERMITESURF, SURF_TYPE_OFFSETSURF}) {
    WavySurface const surface(0.5, type);
    Owner<GCurve> isoline;
    ASSERT_EQ(surface.createIsoparametricCurve(0, -2, 2, 0.5, &isoline), ERR_SUCCESS);
    Projection const found(surface, *isoline, nullptr, Z);
    ASSERT_EQ(found.err, ERR_SUCCESS);
    // The isoline's parameter is the surface's u and its v is fixed at 0.5, so each point's
    // expected place can be read off directly.
    for (int i = 0; i < found.uvs.size(); ++i) EXPECT_LT(vecDist2d(found.uvs[i], UV(found.params[i], 0.5)), 1e-4);
  }
}

// Small curves get more points on surfaces of revolution, straight ones too.
TEST(SurfaceCurveProjectionTest, ShortLinesOnRevolvedSurfacesHaveManyPoints) {
  double const range[2] = {-1, 1};
  GArc const profile(XYZ(3, 0, 0), 2, X, Z, range);
  SurfRev const torus(X, Y, Z, XYZ(), &profile);
  // The line is about 0.11 long and touches the torus at its outermost circle. Flatness alone
  // would need few points, so the count of 16 pins the finer division.
  Projection const found(torus, GLine(XYZ(5, 0, 0), XYZ(5, 0.1, 0.05)), nullptr, nullptr);
  ASSERT_EQ(found.err, ERR_SUCCESS);
  EXPECT_EQ(found.uvs.size(), 16);
}

// Any angle gives the pole; the curve has only one.
TEST(SurfaceCurveProjectionTest, MeridiansKeepTheirAngleAtPoles) {
  // The profile runs from -Z over X to Z, so both its ends lie on the axis and the sphere has a
  // pole at each.
  GArc const profile(XYZ(), 1.0, -Z, X, UV(0, PI));
  SurfRev const sphere(X, Y, Z, XYZ(), &profile);
  for (double const angle : {1.0, 2.5, 4.0}) {
    GArc const meridian(XYZ(), 1.0, -Z, XYZ(std::cos(angle), std::sin(angle), 0), UV(0, PI));
    Projection const found(sphere, meridian, nullptr, nullptr);
    ASSERT_EQ(found.err, ERR_SUCCESS);
    // The second point is the reference because the first is a pole, where the angle can't be
    // found from the place. Poles must take over the angle of their neighbours.
    for (double const* uv : found.uvs) EXPECT_NEAR(uv[0], found.uvs[1][0], 1e-9);
  }
}

// In the plane x = 0.
Owner<GCurve> makeRib(NurbsProfile const& profile) {
  Arr<WPoint> pnts;
  // Turns the profile by a quarter about Z: its x becomes y. A profile without weights gets weight
  // 1 throughout and a spline that isn't rational.
  for (size_t i = 0; i < profile.pnts.size(); ++i)
    pnts.append({0, profile.pnts[i].x, profile.pnts[i].z, profile.weights.empty() ? 1 : profile.weights[i]});
  Owner<GCurve> rib(
      new GNurbSpline(profile.degree, !profile.weights.empty(), /*periodic=*/false, pnts, toArr(profile.knots)));
  rib->boundCurve(0, 1);
  return rib;
}

// Near their pole Newton's method goes astray. An elliptic dome is recognised as a surface of revolution, a free one isn't.
TEST(SurfaceCurveProjectionTest, RibsOfImportedDomesKeepTheirAngle) {
  constexpr double RADIUS = 30, HEIGHT = 12;
  NurbsProfile const ellipse = {
      2, {0, 0, 0, 1, 1, 1}, {{RADIUS, 0, 0}, {RADIUS, 0, HEIGHT}, {0, 0, HEIGHT}}, {1, std::sqrt(0.5), 1}};
  NurbsProfile const freeCurve = {3,
                                  {0, 0, 0, 0, 1, 1, 1, 1},
                                  {{RADIUS, 0, 0}, {RADIUS, 0, 0.6 * HEIGHT}, {RADIUS / 2, 0, HEIGHT}, {0, 0, HEIGHT}}};
  Owner<SurfParamTrf> map;
  struct {
    NurbsProfile const& profile;
    Owner<Surface> dome;
  } const cases[] = {
      {ellipse, simplifySurface(*makeRevolvedNurbsSurf(ellipse, /*quarters=*/1), /*setEnvelope=*/false, &map)},
      {freeCurve, makeRevolvedNurbsSurf(freeCurve, 1)->convertToHermiteSurf(&map, /*reparameterize=*/false)}};
  for (auto const& [profile, dome] : cases) {
    ASSERT_TRUE(dome);
    Projection const found(*dome, *makeRib(profile), nullptr, nullptr);
    EXPECT_EQ(found.err, ERR_SUCCESS) << dome->surfaceType();
    // The rib starts at the rim, so its first point has a definite angle to compare with, unlike
    // the pole at its end.
    for (double const* uv : found.uvs) EXPECT_NEAR(uv[0], found.uvs[0][0], 1e-3) << dome->surfaceType();
  }
}

// A small half dome as from a file, whose last decimals are rounded: its ribs end just beside the pole. From its rim Newton's
// method leaves the surface.
TEST(SurfaceCurveProjectionTest, SidesOfImportedHalfDomesStayOnTheirBorder) {
  constexpr double UNIT = 0.01, ROUNDING = 4e-10;
  double const widths[] = {3, 3, 3, 0}, depths[] = {3, 6, 2, 0}, heights[] = {0, 1, 6, 6};
  std::vector<double> const knots = {0, 0, 0, 0, 1, 1, 1, 1};
  std::vector<XYZ> net;  // rib by rib, from the rim to the pole
  for (int rib = 0; rib < 4; ++rib)
    for (int i = 0; i < 4; ++i)
      net.push_back(XYZ(rib < 2 ? widths[i] : -widths[i], rib % 3 == 0 ? 0 : depths[i], heights[i]) * UNIT);
  Owner<SurfParamTrf> map;
  Owner<Surface> const dome =
      makeNurbsSurf(3, 3, knots, knots, net)->convertToHermiteSurf(&map, /*reparameterize=*/false);
  ASSERT_TRUE(dome);

  struct {
    char const* name;
    // Point i of rib r is net[4 * r + i]. Step 1 therefore walks up a rib, from 0 or 12, and step
    // 4 along the rim through 0, 4, 8 and 12.
    int start, step;  // in the net
    int fixed;        // the parameter that stays
    double value;
  } const sides[] = {{"first rib", 0, 1, 0, 0}, {"last rib", 12, 1, 0, 1}, {"rim", 0, 4, 1, 0}};
  for (auto const& side : sides) {
    Arr<WPoint> pnts;
    for (int i = 0; i < 4; ++i) {
      XYZ const& pnt = net[side.start + i * side.step];
      // Moves the curve off the border by the rounding of a file. A rib then ends beside the pole
      // instead of in it, so a test for the exact pole wouldn't catch it.
      pnts.append({pnt.x + ROUNDING, pnt.y + ROUNDING, pnt.z, 1});
    }
    GNurbSpline curve(3, /*rational=*/false, /*periodic=*/false, pnts, toArr(knots));
    curve.boundCurve(0, 1);
    Projection const found(*dome, curve, nullptr, nullptr);
    EXPECT_EQ(found.err, ERR_SUCCESS) << side.name;
    for (double const* uv : found.uvs) EXPECT_NEAR(uv[side.fixed], side.value, 1e-3) << side.name;
  }
}

// Where two sides of a surface go on in one line its derivatives are parallel, but the corner has only one place.
TEST(SurfaceCurveProjectionTest, LinesReachCornersWithAStraightAngle) {
  XYZ const corner, side(1, 0, 0), opposite(0, 1, 1);
  Arr<XYZ> grid;
  // The order puts side and -side next to corner in the grid. Both edges there run along the X
  // axis in opposite directions, so the two derivatives span no plane and can't be solved for a
  // step in u and v.
  for (XYZ const& pnt : {side, corner, opposite, -side}) grid.append(pnt);
  Owner<HermiteSurf> const surface = HermiteSurf::create(2, 2, grid);
  // One line starts at the corner and the other ends there, as the search may come from either
  // side.
  for (GLine const& line : {GLine(corner, side), GLine(-side, corner)}) {
    Projection const found(*surface, line, nullptr, nullptr);
    ASSERT_EQ(found.err, ERR_SUCCESS);
    for (int end : {0, 1}) {
      XYZ expected, place;
      line.evaluate(true, end, expected);
      surface->evaluate(end == 0 ? found.uvs.front() : found.uvs.back(), place);
      EXPECT_LT(vecDist(place, expected), 1e-6);
    }
  }
}

// Seen along a direction, two meridians of a pointed pole cover the line. The envelope holds one of them.
TEST(SurfaceCurveProjectionTest, ImagesKeepToOneMeridianAtPointedPoles) {
  GArc profile(XYZ(-1, 0, 0), 2, X, Z);
  // The profile's circle has its centre at x = -1 and radius 2, so it meets the axis where -1 + 2
  // * cos(a) = 0, at a = acos(0.5) and height sqrt(3). It arrives there at a slant, which makes
  // the pole a tip.
  double const slant = std::acos(0.5);
  profile.boundCurve(0, slant);
  SurfRev lens(X, Y, Z, XYZ(), &profile);
  XYZ const tip(0, 0, std::sqrt(3.0)), end(0.3, 0, 0.5);
  for (double const startU : {0.0, PI}) {
    // Each half turn holds one of the two images, so the result must stay within it from end to
    // end.
    lens.setEnvelope(Envelope(UV(startU, 0), UV(startU + PI, slant)));
    for (GLine const& line : {GLine(tip, end), GLine(end, tip)})
      for (XYZ const& dir : {Y, XYZ(0.2, 1, 0.1)}) {
        Projection const found(lens, line, nullptr, dir);
        ASSERT_EQ(found.err, ERR_SUCCESS);
        // For the direction Y and the first half, u drifts from about 1.43 at the tip to 1.24 at
        // the other end. Small steps allow for that drift but not for a stray angle at the tip or
        // a change to the other image.
        for (int i = 1; i < found.uvs.size(); ++i) EXPECT_NEAR(found.uvs[i][0], found.uvs[i - 1][0], 0.01);
        for (double const t : {0.0, 0.01, 0.5, 0.99}) {
          XYZ pnt;
          UV uv;
          // Starts at 1 so that a call that leaves it unwritten fails the check. The returned code
          // is ignored, since the tip may count as singular.
          double dist = 1;
          found.curve->evaluate(true, t, pnt);
          (void)lens.projectPntToSurf(pnt, uv, &dist);
          EXPECT_LT(dist, 1e-6);
        }
      }
  }
}

// The nearest point jumps from one flank to the other: no curve, and no endless halving.
TEST(SurfaceCurveProjectionTest, JumpsAndBadInputFail) {
  WavySurface const steep(3), surface;
  GLine const across(XYZ(-1, 0.3, 6), XYZ(7, 0.2, 6)), unbound(false, X, Y), vertical(XYZ(1, 1, 1), XYZ(1, 1, 3));
  // The range runs backwards, which is refused as a bad argument instead of being swapped.
  double const inverted[2] = {2, 1};
  EXPECT_EQ(Projection(steep, across, nullptr, nullptr).err, ERR_FAILURE);
  EXPECT_EQ(Projection(surface, unbound, nullptr, nullptr).err, ERR_BAD_ARGUMENTS);
  EXPECT_EQ(Projection(surface, across, inverted, nullptr).err, ERR_BAD_ARGUMENTS);
  // Along Z the whole vertical line falls on one point, which makes no curve. The rise above
  // succeeds because its image stands still for just a part of the way.
  EXPECT_EQ(Projection(surface, vertical, nullptr, Z).err, ERR_FAILURE);
  double uv[2];
  EXPECT_EQ(surface.projectGCurvePntToUV(&across, 0, XYZ(0, 0, 0), nullptr, nullptr, uv, nullptr, nullptr),
            ERR_BAD_ARGUMENTS);
}

}
