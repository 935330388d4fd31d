/*
 * Follows the intersection of two surfaces from one given point to another and checks the result
 * as a chain of points and as a curve. The places of a case are only near the intersection, so
 * Crossing first turns them into parameters on both surfaces. The chain's straight pieces must
 * stay within the tessellation tolerance, and both results must pass the place that tells one way
 * round from the other. The last test leaves out the start direction and compares the two results
 * with each other.
 */
#include "intersection/surfaceSurface/IntersectSurfacesBetweenPoints.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <string>

#include "basalt/Vectors.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/surfaceSurface/SurfacePairs.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/brep/EdgePnt.h"

namespace {

TessEpsCntrl const TOL;

// Places near the curve: where the piece starts, where it passes by (and which
// way it starts), where it ends.
struct Case {
  std::string name;
  // Functions that make the surfaces, since each variant needs new ones: it may reverse their
  // orientation.
  MakeSurface surfaces[2];
  XYZ start, via, end;
};

void PrintTo(Case const& c, std::ostream* out) { *out << c.name; }

class IntersectionBetweenPointsTest : public testing::TestWithParam<Case> {};

double getDistFromSegment(XYZ const& pnt, XYZ const& a, XYZ const& b) {
  double t = 0, dist = 0;
  EXPECT_EQ(GLine(a, b).invertPoint(pnt, &t, &dist), ERR_SUCCESS);
  return dist;
}

TEST_P(IntersectionBetweenPointsTest, StaysOnBothSurfaces) {
  Case const& c = GetParam();
  // Bit 0 swaps the surfaces, bit 1 runs from end to start, and bits 2 and 3 reverse the first and
  // the second surface. Variant 13 = 8 + 4 + 1 thus swaps them and reverses both, without going
  // back.
  for (int variant = 0; variant < 16; ++variant) {
    bool const isSwapped = variant & 1, isBack = variant & 2;
    SCOPED_TRACE(variant);
    Crossing crossing;
    for (int i = 0; i < 2; ++i) {
      crossing.surfaces[i] = c.surfaces[isSwapped ? 1 - i : i]();
      if (variant & (4 << i)) crossing.surfaces[i]->reverseOrientation();
    }
    Surface const &s1 = *crossing.surfaces[0], &s2 = *crossing.surfaces[1];
    EdgePnt const via = crossing.getPnt(c.via), end = crossing.getPnt(isBack ? c.start : c.end);
    // The start carries a direction towards via; on a closed curve the two ends alone would leave
    // two ways open.
    EdgePntVec const start = crossing.getStart(isBack ? c.end : c.start, c.via);

    Arr<EdgePnt> pnts, pntsBesideCurve;
    Owner<GCurve> curve;
    ASSERT_EQ(intersectSurfacesBetweenPoints(&s1, &s2, start.m_pnt, start.m_dir.m_uv, end, TOL, &pnts), ERR_SUCCESS);
    ASSERT_EQ(intersectSurfacesBetweenPoints(&s1, &s2, start.m_pnt, start.m_dir.m_uv, end, TOL, &pntsBesideCurve,
                                             nullptr, &curve),
              ERR_SUCCESS);
    ASSERT_GE(pnts.size(), 2);
    EXPECT_LT(vecDist(crossing.getPlace(pnts[0]), crossing.getPlace(start.m_pnt)), 1e-9);
    EXPECT_LT(vecDist(crossing.getPlace(pnts.back()), crossing.getPlace(end)), 1e-9);
    XYZ const passed = crossing.getPlace(via);
    double distFromVia = 1;
    for (int i = 0; i + 1 < pnts.size(); ++i) {
      XYZ const a = crossing.getPlace(pnts[i]), b = crossing.getPlace(pnts[i + 1]);
      distFromVia = std::min(distFromVia, getDistFromSegment(passed, a, b));
      // The mean of two neighbours' parameters is only a first guess, in general off the curve. It
      // is refined in place onto both surfaces, and its distance from the chord shows how far the
      // chain strays there.
      EdgePnt middle = EdgePnt::linCom(pnts[i], 0.5, pnts[i + 1], 0.5);
      EXPECT_EQ(refineSurfIntPoint(&s1, &s2, middle[0], middle[1], middle[0], middle[1]), ERR_SUCCESS);
      EXPECT_LT(getDistFromSegment(crossing.getPlace(middle), a, b), TOL.getTessTol()) << i << " of " << pnts.size();
    }
    // A chain that took the other way round would have the right ends but miss this place.
    EXPECT_LT(distFromVia, TOL.getTessTol());

    ASSERT_TRUE(curve);
    // A spline comes without points, any other curve with as many as were found without it.
    EXPECT_EQ(pntsBesideCurve.size(), curve->curveType() == GCT_HERMITE ? 0 : pnts.size());
    XYZ ends[2];
    double t, distFromCurve = 1;
    curve->getEnds(ends[0], ends[1]);
    EXPECT_EQ(curve->invertPoint(passed, &t, &distFromCurve), ERR_SUCCESS);
    EXPECT_LT(vecDist(ends[0], crossing.getPlace(start.m_pnt)), 1e-6);
    EXPECT_LT(vecDist(ends[1], crossing.getPlace(end)), 1e-6);
    EXPECT_LT(distFromCurve, TOL.getVertexEps());
  }
}

// The places need not be exact: CoaxialSpheres meet at z = 0.5 in a circle of radius sqrt(4 -
// 0.25) = 1.94, while the start is 2 from the axis.
INSTANTIATE_TEST_SUITE_P(
    ClosedForm, IntersectionBetweenPointsTest,
    testing::Values(
        Case{"Planes", {plane(X, O), plane(Z, O)}, XYZ(0, 1, 0), XYZ(0, 2, 0), XYZ(0, 5, 0)},
        Case{"PlaneAlongCylinder", {plane(X, X), cylinder(Z, O, 2)}, XYZ(1, 2, 0), XYZ(1, 2, 1), XYZ(1, 2, 3)},
        Case{"PlaneAcrossCylinder", {plane(Z, Z), cylinder(Z, O, 2)}, XYZ(2, 1, 1), XYZ(0, 2, 1), XYZ(-2, 1, 1)},
        Case{"ObliquePlaneThroughCylinder",
             {plane(XYZ(0.6, 0, 0.8), O), cylinder(Z, O, 2)},
             XYZ(2, 1, -1.5),
             XYZ(-0.6, -2, 0),
             XYZ(-1, 2, 0)},
        Case{"PlaneAcrossCone", {plane(Z, Z), cone(O, 0.5)}, XYZ(2, 1, 1), XYZ(0, 2, 1), XYZ(-2, 1, 1)},
        Case{"ParallelCylinders", {cylinder(Z, O, 2), cylinder(Z, X * 2, 1)}, XYZ(2, 1, 0), XYZ(2, 1, 1), XYZ(2, 1, 3)},
        Case{"CoaxialSpheres", {sphere(O, 2), sphere(Z, 2)}, XYZ(2, 0, 0.5), XYZ(-1.4, 1.4, 0.5), XYZ(0, -2, 0.5)}),
    [](auto const& info) { return info.param.name; });

// EqualCylinders meet in two ellipses, x = z and x = -z, that cross at (0, 2, 0), and the path has
// to go straight on through that point. CylinderAroundSphere and BallInCone touch along a whole
// circle, where the normals are parallel and their cross product gives no direction: the ball's
// centre is 4 sin(PI / 6) = 2 from the cone, which is its own radius. PlaneThroughPole ends at the
// sphere's pole.
INSTANTIATE_TEST_SUITE_P(
    Marched, IntersectionBetweenPointsTest,
    testing::Values(
        Case{"Ellipse", {plane(XYZ(0.6, 0, 0.8), Z * 2), cone(O, 0.5)}, XYZ(1, 0, 2), XYZ(-1, 1, 2), XYZ(0, -1, 2)},
        Case{"Hyperbola", {plane(X, X), cone(O, 0.5)}, XYZ(1, -2, 4), XYZ(1, 0, 2), XYZ(1, 1, 3)},
        Case{"PlaneThroughSphere",
             {plane(XYZ(0.6, 0, 0.8), Z), sphere(O, 2)},
             XYZ(1, -2, 0),
             XYZ(2, 0, -1),
             XYZ(-1, 1, 1)},
        Case{"PlaneThroughPole", {plane(X, O), sphere(O, 2)}, XYZ(0, 2, 0), XYZ(0, 2, 1), XYZ(0, 0, 2)},
        Case{"PlaneThroughTorus", {plane(X, X * 2), torus(O, 4, 1)}, XYZ(2, 4, 0), XYZ(2, 4, 1), XYZ(2, 2, 0)},
        Case{"CrossedCylinders",
             {cylinder(Z, O, 2), cylinder(X, Y * 0.3, 1)},
             XYZ(2, 1.3, 0),
             XYZ(2, 0.3, 1),
             XYZ(2, 0, -1)},
        Case{"EqualCylinders", {cylinder(Z, O, 2), cylinder(X, O, 2)}, XYZ(2, 0, 2), XYZ(1, 2, 1), XYZ(-2, 0, -2)},
        Case{"CylinderThroughCone", {cylinder(X, Z * 3, 1), cone(O, 0.5)}, XYZ(1, 1, 3), XYZ(2, 0, 4), XYZ(1, -1, 3)},
        Case{"CylinderThroughSphere",
             {cylinder(Z, X * 1.2, 1), sphere(O, 3)},
             XYZ(2, 0, 2),
             XYZ(0.5, 0.8, 2.8),
             XYZ(1, -1, 2.5)},
        Case{"CylinderThroughTorus",
             {cylinder(X, Z * 0.5, 1), torus(O, 4, 1)},
             XYZ(4, 0.9, 1),
             XYZ(4.9, 0.9, 0.3),
             XYZ(4.8, -0.5, -0.4)},
        Case{"CylinderAroundSphere", {cylinder(Z, O, 2), sphere(O, 2)}, XYZ(2, 0, 0), XYZ(0, 2, 0), XYZ(-2, 1, 0)},
        Case{"BallInCone",
             {cone(O, PI / 6), sphere(Z * 4, 2)},
             XYZ(1.5, std::sqrt(0.75), 3),
             XYZ(-std::sqrt(3), 0, 3),
             XYZ(1.5, -std::sqrt(0.75), 3)},
        Case{"Cones", {cone(O, 0.5), cone(X, 0.6)}, XYZ(0, -1, 4), XYZ(0, 0, 3), XYZ(0, 1, 4)},
        Case{"SpheresSideBySide", {sphere(O, 2), sphere(X * 2, 2)}, XYZ(1, 1, 1), XYZ(1, 0, 2), XYZ(1, -1, 1)},
        Case{"Tori", {torus(O, 4, 1), torus(X * 4, 4, 1)}, XYZ(2, 3, 0), XYZ(2, 3, 1), XYZ(2, 4, 0)}),
    [](auto const& info) { return info.param.name; });

// Then the shorter way counts, as the parameters tell it.
TEST(IntersectSurfacesBetweenPoints, CurveAndPointsAgreeWithoutADirection) {
  struct {
    char const* name;
    MakeSurface surfaces[2];
    // On the cylinder the first pair lies at about 177 and 63 degrees, so the shorter way spans
    // 114 degrees and the longer 246.
    XYZ start, end;
  } const cases[] = {{"plane across a cylinder", {plane(Z, Z), cylinder(Z, O, 2)}, XYZ(-2, 0.1, 1), XYZ(1, 2, 1)},
                     {"crossed cylinders", {cylinder(Z, O, 2), cylinder(X, O, 1)}, XYZ(2, 0.2, 1), XYZ(2, -1, 0)}};
  for (auto const& c : cases)
    for (bool const isBack : {false, true}) {
      SCOPED_TRACE(c.name);
      Crossing const crossing{{c.surfaces[0](), c.surfaces[1]()}};
      EdgePnt const start = crossing.getPnt(isBack ? c.end : c.start), end = crossing.getPnt(isBack ? c.start : c.end);
      Arr<EdgePnt> pnts;
      Owner<GCurve> curve;
      Surface const &s1 = *crossing.surfaces[0], &s2 = *crossing.surfaces[1];
      ASSERT_EQ(intersectSurfacesBetweenPoints(&s1, &s2, start, nullptr, end, TOL, &pnts), ERR_SUCCESS);
      ASSERT_EQ(intersectSurfacesBetweenPoints(&s1, &s2, start, nullptr, end, TOL, nullptr, nullptr, &curve),
                ERR_SUCCESS);
      XYZ middle;
      curve->evaluate(true, 0.5, middle);
      // The middles agree only roughly, since the points need not be evenly spaced, but a curve
      // that took the other way would be much farther off.
      EXPECT_LT(vecDist(middle, crossing.getPlace(pnts[pnts.size() / 2])), 0.1);
    }
}

}
