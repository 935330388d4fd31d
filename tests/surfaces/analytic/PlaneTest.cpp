/*
 * Checks how planes are set up, fitted, turned into transforms and cut with boxes and curves. The
 * tests are independent of each other, and the larger ones walk through tables of cases whose
 * answers can be worked out by hand. Where a call is to be refused, they also look at what the
 * caller is told: the report, the name of the argument or the message of the exception.
 */
#include "surfaces/analytic/Plane.h"

#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/PlaneUtil.h"

namespace {

// One call of setVecs with the axes that it should leave behind. A null pointer means that the
// vector isn't given, and an empty warning that nothing may be reported.
struct SetVecsCase {
  char const* name;
  XYZ const *x, *y, *z;
  XYZ xDir, normal, origin;
  char const* warning;
};

TEST(PlaneTest, AxesFromWhatIsGiven) {
  XYZ const x(1, 0, 0), y(0, 1, 0), z(0, 0, 1), down(0, 0, -1), slanted(1, 1, 0), longX(2, 0, 0), zero, origin(4, 5, 6);
  SetVecsCase const cases[] = {
      {"normal against x cross y", &x, &y, &down, x, down, origin, ""},
      {"not unit", &longX, &y, nullptr, x, z, origin, ""},
      {"x missing", nullptr, &y, &z, x, z, origin, ""},
      {"one vector changes nothing", &y, nullptr, nullptr, x, z, XYZ(), "Only one basis vector"},
      {"slanted: the world's plane", &x, &slanted, nullptr, x, z, XYZ(), "Non-orthogonal"},
      {"null vector: the world's plane", &x, &zero, nullptr, x, z, XYZ(), "Degenerate basis vector"}};
  for (SetVecsCase const& c : cases) {
    // Hands the vector over as a plain array from its first coordinate on, and keeps null as null.
    auto const arr = [](XYZ const* v) { return v ? &v->x : nullptr; };
    DbgReportCapture reports;
    Plane plane;
    plane.setVecs(arr(c.x), arr(c.y), arr(c.z), origin);
    EXPECT_TRUE(plane.getXDir() == c.xDir) << c.name;
    EXPECT_TRUE(plane.getNorm() == c.normal) << c.name;
    EXPECT_TRUE(plane.getOrigin() == c.origin) << c.name;
    // Without a warning there must be no reports at all; with one, the reports must not include
    // any other text.
    EXPECT_EQ(reports.get().size(), *c.warning ? reports.count(c.warning) : 0) << c.name;
  }
}

TEST(PlaneTest, PublicFactoriesCheckBeforeTheyBuild) {
  struct {
    XYZ normal, origin;
    char const* argument;
  } const bad[] = {{XYZ(), XYZ(40000, 0, 0), "origin"}, {XYZ(), XYZ(), "normal"}};
  for (auto const& c : bad) {
    try {
      Plane::createByNormalAndOrigin(c.normal, c.origin);
      ADD_FAILURE() << c.argument;
    } catch (ArgumentException const& e) {
      EXPECT_STREQ(e.getArgumentName().c_str(), c.argument);
      EXPECT_NE(std::string(e.getFunctionId().getFile()).find("Plane"), std::string::npos);
    }
  }
  // What the implementation itself refuses reaches the caller unchanged.
  try {
    Plane::createByThreePoints(XYZ(0, 0, 0), XYZ(1, 1, 1), XYZ(2, 2, 2));
    ADD_FAILURE();
  } catch (ArgumentsInconsistentException const& e) {
    EXPECT_STREQ(e.getMessage().c_str(), "The input points do not define a unique plane.");
  }
  Owner<Plane> const plane = Plane::createByThreePoints(XYZ(0, 0, 1), XYZ(1, 0, 1), XYZ(0, 1, 1));
  EXPECT_TRUE(plane->getNorm() == XYZ(0, 0, 1));
}

TEST(PlaneTest, FitsPointsAndReturnsFromItsTransform) {
  Arr<double[3]> pnts;
  // The division of i by 5 is one of integers: i = 7 gives (2, 1.7, 5). The points fill a region
  // at height 5, so they fit one plane only.
  for (int i = 0; i < 20; ++i) pnts.append(XYZ(i % 5, i / 5 + 0.1 * i, 5));
  Plane plane;
  ASSERT_EQ(computeBestFitPlane(pnts, &plane, true), ERR_SUCCESS);
  // Points don't tell which side is up, so either sign of the normal will do.
  EXPECT_NEAR(std::abs(plane.getNorm().z), 1, 1e-12);
  EXPECT_NEAR(distPointToPlane(XYZ(100, 100, 7), plane), 2, 1e-9);

  // Here x cross y is (1, 0, 0) and the normal is its opposite. The transform has to carry this
  // handedness as well, or the orientation flag would be lost on the way back.
  Plane const mirrored(XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(-1, 0, 0), XYZ(1, 2, 3));
  Trf trf;
  ASSERT_EQ(getTrfFromPlane(&mirrored, &trf), ERR_SUCCESS);
  ASSERT_EQ(getPlaneFromTrf(&trf, &plane), ERR_SUCCESS);
  EXPECT_TRUE(plane.getNorm() == mirrored.getNorm() && plane.getXDir() == mirrored.getXDir());
  EXPECT_EQ(plane.getOrientFlag(), mirrored.getOrientFlag());

  double const box[2][3] = {{0, 0, 0}, {1, 1, 1}};
  // On the side of the normal lies y - x - z > 0.9, which of the box's corners only (0, 1, 0)
  // fulfils. With 1.1 no corner does.
  EXPECT_TRUE(planeIntersectsBox(Plane(XYZ(-1, 1, -1), XYZ(0, 0.9, 0)), box));  // cuts off one corner
  EXPECT_FALSE(planeIntersectsBox(Plane(XYZ(-1, 1, -1), XYZ(0, 1.1, 0)), box));
}

TEST(PlaneTest, CrossingsOfACurve) {
  double const range[2] = {0, 2};
  GArc const circle(XYZ(0, 0, 0), 2, XYZ(1, 0, 0), XYZ(0, 1, 0)),
      piece(XYZ(0, 0, 0), 2, XYZ(1, 0, 0), XYZ(0, 1, 0), range);
  // The first plane is y = 0 and meets the circle at (2, 0, 0) and (-2, 0, 0), at right angles.
  // The second is x + y = 2 and meets it at (2, 0, 0) and (0, 2, 0), at 45 degrees.
  Plane const across(XYZ(0, 1, 0), XYZ(-1, 0, 0)), slanted(XYZ(1, 1, 0), XYZ(2, 0, 0));
  XYZ const right(1, 0, 0);
  struct {
    char const* name;
    Plane const* plane;
    bool perpendicularOnly;
    XYZ const* refPnt;
    Err err;
    double param, dist;
  } const cases[] = {{"nearest to the plane's origin", &across, true, nullptr, ERR_SUCCESS, PI, 1},
                     {"nearest to a point", &across, true, &right, ERR_SUCCESS, 0, 1},
                     {"slanted", &slanted, false, &right, ERR_SUCCESS, 0, 1},
                     {"never at a right angle", &slanted, true, &right, ERR_FAILURE, 0, 0}};
  for (auto const& c : cases) {
    double dist = 0, param = 0;
    EXPECT_EQ(computeBestIntersection(*c.plane, &circle, c.perpendicularOnly, false, c.refPnt, &dist, false, &param),
              c.err)
        << c.name;
    // Parameters a whole turn apart name the same point, so the result is first brought to the
    // turn of the expected one.
    EXPECT_NEAR(putInRange(param, c.param, TWO_PI), c.param, 1e-9) << c.name;
    EXPECT_NEAR(dist, c.dist, 1e-9) << c.name;
  }

  // The circle's normal plane at one radian holds the upright line over that point.
  GLine const upright(XYZ(3 * std::cos(1), 3 * std::sin(1), -1), XYZ(3 * std::cos(1), 3 * std::sin(1), 4));
  // Its direction (0, 1, 5) is at right angles to the circle's tangent (-sin t, cos t, 0) only
  // where cos t is 0. Within the piece that is t = HALF_PI, whose normal plane x = 0 misses the
  // line at x = 3.
  GLine const leaning(XYZ(3, 0, -1), XYZ(3, 1, 4));
  double param = 0;
  Owner<Plane> plane;
  // The full circle would have a second answer at 1 + PI; the piece ends at 2.
  ASSERT_EQ(computePlaneThruLineAndPerpToCurve(&upright, &piece, &param, &plane), ERR_SUCCESS);
  EXPECT_NEAR(param, 1, 1e-9);
  // Normal planes of a circle hold its axis, here the z axis.
  EXPECT_NEAR(distPointToPlane(XYZ(0, 0, 7), *plane), 0, 1e-9);
  EXPECT_EQ(computePlaneThruLineAndPerpToCurve(&leaning, &piece, &param, &plane), ERR_NONE_FOUND);
}

}
