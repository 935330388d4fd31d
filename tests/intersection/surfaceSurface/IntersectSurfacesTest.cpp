/*
 * Intersects pairs of simple surfaces in closed form and checks the error code, the number of
 * curves and their types. A table of named cases drives one test, which runs each pair in both
 * orders and samples every curve against both surfaces. Two further tests look at cones alone: how
 * an envelope limits the result, and where an ellipse begins.
 */
#include "intersection/surfaceSurface/IntersectSurfaces.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "intersection/surfaceSurface/SurfacePairs.h"

namespace {

// The surfaces are given as functions that make them, so each run gets fresh ones and may turn
// them over without disturbing the next.
struct Case {
  std::string name;
  MakeSurface surfaces[2];
  Err err;
  std::vector<int> types;  // of the curves
};

void PrintTo(Case const& c, std::ostream* out) { *out << c.name; }

class IntersectSurfacesTest : public testing::TestWithParam<Case> {};

// From one end to the other, or some way along a line.
void checkLiesOn(GCurve const& curve, Surface const& surface) {
  bool const isLine = curve.curveType() == GCT_LINE;
  for (int i = 0; i < 10; ++i) {
    XYZ pnt;
    // The distance starts at 1, so a projection that fails without setting it fails the check too.
    double uv[2], dist = 1;
    // A line is sampled from -5 to 4, the closed curves round one turn in steps of 36 degrees.
    curve.evaluate(false, isLine ? i - 5.0 : i * TWO_PI / 10, pnt);
    (void)surface.projectPntToSurf(pnt, uv, &dist);
    EXPECT_LT(dist, 1e-8);
  }
}

TEST_P(IntersectSurfacesTest, GivesAllCurves) {
  Case const& c = GetParam();
  for (bool const isSwapped : {false, true}) {
    Owner<Surface> const s1 = c.surfaces[isSwapped ? 1 : 0](), s2 = c.surfaces[isSwapped ? 0 : 1]();
    // Neither the curves nor the error may depend on which way a surface faces.
    s1->reverseOrientation();
    OwnerArr<GCurve> curves;
    ASSERT_EQ(intersectSurfaces(s1.get(), s2.get(), &curves, true), c.err);
    // This is checked for failing cases as well, which must leave no half of a result behind.
    ASSERT_EQ(curves.size(), c.types.size());
    for (int i = 0; i < curves.size(); ++i) {
      EXPECT_EQ(curves[i]->curveType(), c.types[i]);
      checkLiesOn(*curves[i], *s1);
      checkLiesOn(*curves[i], *s2);
      if (i == 0) continue;
      XYZ pnt;
      double t, distFromFirst = 0;
      // Two curves that both lie on the surfaces could still be the same one given twice. One
      // point of each later curve has to be clearly off the first.
      curves[i]->evaluate(false, 1, pnt);
      EXPECT_EQ(curves[0]->invertPoint(pnt, &t, &distFromFirst), ERR_SUCCESS);
      EXPECT_GT(distFromFirst, 0.1);
    }
  }
}

XYZ const SLOPE(0.6, 0, 0.8);  // 37 degrees off the axis

// In the lists 1 is a line, 2 a circle and 3 an ellipse. A plane that touches or misses is a
// success without curves, unlike a pair that has no simple curve. The circle of LeaningPlane must
// lie in the leaning plane itself, since a level one would be off by 2 * 5e-7 = 1e-6, more than
// the check allows. SLOPE leaves its plane 53 degrees off the axis: steeper than a cone of 0.5 (29
// degrees) it gives an ellipse, but inside one of 1 (57 degrees) a hyperbola.
INSTANTIATE_TEST_SUITE_P(
    , IntersectSurfacesTest,
    testing::Values(Case{"Planes", {plane(Z, O), plane(SLOPE, O)}, ERR_SUCCESS, {1}},
                    Case{"ParallelPlanes", {plane(Z, O), plane(Z, Z)}, ERR_SUCCESS, {}},
                    Case{"PlaneAcrossCylinder", {plane(Z, Z), cylinder(Z, X, 2)}, ERR_SUCCESS, {2}},
                    Case{"LeaningPlane", {plane(XYZ(5e-7, 0, 1), Z * 100), cylinder(Z, X, 2)}, ERR_SUCCESS, {2}},
                    Case{"ObliquePlaneAndCylinder", {plane(SLOPE, Z), cylinder(Z, X, 2)}, ERR_SUCCESS, {3}},
                    Case{"PlaneAlongCylinder", {plane(X, X), cylinder(Z, O, 2)}, ERR_SUCCESS, {1, 1}},
                    Case{"PlaneBesideCylinder", {plane(X, X * 3), cylinder(Z, O, 2)}, ERR_SUCCESS, {}},
                    Case{"ParallelCylinders", {cylinder(Z, O, 2), cylinder(-Z, XYZ(2, 0, 7), 1)}, ERR_SUCCESS, {1, 1}},
                    Case{"CrossedCylinders", {cylinder(Z, O, 2), cylinder(X, O, 1)}, ERR_FAILURE, {}},
                    Case{"PlaneAcrossTorus", {plane(Z, Z * 0.5), torus(O, 4, 1)}, ERR_SUCCESS, {2, 2}},
                    Case{"PlaneOnPole", {plane(Z, Z * 2), sphere(O, 2)}, ERR_SUCCESS, {}},
                    Case{"ObliquePlaneAndSphere", {plane(SLOPE, O), sphere(O, 2)}, ERR_FAILURE, {}},
                    Case{"CylinderInSphere", {cylinder(-Z, Z * 5, 1), sphere(O, 2)}, ERR_SUCCESS, {2, 2}},
                    Case{"CylinderBesideAxis", {cylinder(Z, X * 1e-6, 1), sphere(O, 2)}, ERR_FAILURE, {}},
                    Case{"PlaneAcrossCone", {plane(Z, Z * 2), cone(O, 0.5)}, ERR_SUCCESS, {2}},
                    Case{"PlaneBelowApex", {plane(Z, Z * -2), cone(O, -0.5)}, ERR_SUCCESS, {2}},
                    Case{"Ellipse", {plane(SLOPE, Z * 2), cone(O, 0.5)}, ERR_SUCCESS, {3}},
                    Case{"EllipseBelowApex", {plane(SLOPE, Z * -2), cone(X, 0.5)}, ERR_SUCCESS, {3}},
                    Case{"Hyperbola", {plane(SLOPE, Z * 2), cone(O, 1)}, ERR_UNSUPPORTED, {}},
                    Case{"PlaneAlongConesAxis", {plane(X, X), cone(O, 0.5)}, ERR_UNSUPPORTED, {}},
                    Case{"PlaneThroughConesAxis", {plane(X, O), cone(O, 0.5)}, ERR_SUCCESS, {1, 1}},
                    Case{"PlaneOnApex", {plane(SLOPE, O), cone(O, 0.5)}, ERR_SINGULAR, {}},
                    Case{"Cones", {cone(O, 0.5), cone(X, 0.5)}, ERR_FAILURE, {}}),
    [](auto const& info) { return info.param.name; });

TEST(IntersectConeSurfPlane, EnvelopeChoosesTheNappe) {
  Plane const above(Z, Z * 2), below(SLOPE, Z * -2);
  // The second parameter runs from 1 to 4, which leaves only the half above the apex. The plane at
  // height 2 meets it at 2 / cos(0.5) = 2.28, within the range.
  double const corners[2][2] = {{0, 1}, {TWO_PI, 4}};
  ConeSurf cone(X, Y, Z, O, 0.5);
  cone.setEnvelope(Envelope(corners));
  OwnerArr<GCurve> curves;
  EXPECT_EQ(intersectSurfaces(&cone, &above, &curves, true), ERR_SUCCESS);
  EXPECT_EQ(curves.size(), 1);
  // The array still holds the curve of the first call and has to be emptied, although the call
  // succeeds.
  EXPECT_EQ(intersectSurfaces(&cone, &below, &curves, true), ERR_SUCCESS);
  EXPECT_EQ(curves.size(), 0);
}

TEST(IntersectConeSurfPlane, EllipseStartsOnOneSideWhicheverWayThePlaneFaces) {
  ConeSurf const cone(X, Y, Z, O, 0.5);
  XYZ starts[2];
  for (int i = 0; i < 2; ++i) {
    // Both planes are the same set of points with opposite normals. Parameter 0 must not move to
    // the other end of the ellipse when the normal is turned.
    Plane const cut(SLOPE * (i == 0 ? 1 : -1), Z * 2);
    OwnerArr<GCurve> curves;
    ASSERT_EQ(intersectSurfaces(&cone, &cut, &curves, true), ERR_SUCCESS);
    ASSERT_EQ(curves.size(), 1);
    curves[0]->evaluate(false, 0, starts[i]);
  }
  EXPECT_LT(vecDist(starts[0], starts[1]), 1e-9);
}

}
