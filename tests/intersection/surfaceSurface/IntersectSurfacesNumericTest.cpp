/*
 * Traces surface intersections step by step and checks where the trace stops, how far it runs and
 * which error it gives when it cannot arrive. Each test puts two surfaces into a crossing, which
 * turns places in space into starts, ends and points on both surfaces and turns results back into
 * places. A start is given by a place and a second place that shows the way to go. The shapes are
 * chosen so that the right path is known from geometry: poles, meeting branches, very tight or
 * long curves, and ends close to the start.
 */
#include "intersection/surfaceSurface/IntersectSurfacesNumeric.h"

#include <gtest/gtest.h>

#include "intersection/surfaceSurface/SurfacePairs.h"

namespace {

TessEpsCntrl const TOL;

// No end is offered, so the trace has to notice by itself that it has come to a point where the
// direction is no longer unique, and report that place.
TEST(IntersectSurfacesNumeric, EndsWhereBranchesMeet) {
  struct {
    char const* name;
    MakeSurface surfaces[2];
    XYZ start, meeting;
  } const cases[] = {{"equal cylinders", {cylinder(Z, O, 2), cylinder(X, O, 2)}, XYZ(2, 0, 2), XYZ(0, 2, 0)},
                     {"plane through a torus", {plane(X, X * 3), torus(O, 4, 1)}, XYZ(3, 4, 0), XYZ(3, 0, 0)},
                     {"cylinder in a sphere", {cylinder(Z, X, 1), sphere(O, 2)}, XYZ(1, 1, 1.5), XYZ(2, 0, 0)}};
  for (auto const& c : cases)
    for (bool const isReversed : {false, true}) {
      SCOPED_TRACE(c.name);
      Crossing crossing{{c.surfaces[0](), c.surfaces[1]()}};
      // Turning one surface over reverses its normal, and with it the cross product of the
      // normals. The trace must still leave in the direction asked for.
      if (isReversed) crossing.surfaces[0]->reverseOrientation();
      Arr<EdgePnt> pnts;
      bool isStopped = false;
      XYZ meeting;
      ASSERT_EQ(intersectSurfacesNumeric(crossing.surfaces[0].get(), crossing.surfaces[1].get(),
                                         crossing.getStart(c.start, c.meeting), {}, nullptr, false, false, false, TOL,
                                         &pnts, nullptr, nullptr, &isStopped, nullptr, meeting),
                ERR_SUCCESS);
      EXPECT_TRUE(isStopped);
      EXPECT_LT(vecDist(meeting, c.meeting), 1e-6);
      EXPECT_LT(vecDist(crossing.getPlace(pnts.back()), c.meeting), 1e-6);
    }
}

// Half a circle of radius 1000 is about 3142 long, so the limit on the length of a trace must not
// be too small for large parts.
TEST(IntersectSurfacesNumeric, ReachesAFarEnd) {
  Crossing const crossing{{plane(Z, O)(), cylinder(Z, O, 1000)()}};
  Arr<EdgePnt> pnts;
  EXPECT_EQ(
      intersectSurfacesNumeric(*crossing.surfaces[0], *crossing.surfaces[1],
                               crossing.getStart(X * 1000, XYZ(1000, 1, 0)), crossing.getPnt(X * -1000), TOL, &pnts),
      ERR_SUCCESS);
}

// The side of a slab on an elbow can be given the wrong way, which leads along a line without bounds.
TEST(IntersectSurfacesNumeric, GivesUpOnALineAwayFromItsEnd) {
  // Counts evaluations to bound the work done before giving up. The counter is mutable because
  // evaluate is const.
  struct CountingPlane : Plane {
    using Plane::Plane;
    void evaluate(double const* uv, double* P, double (*D1)[3], double (*D2)[2][3], double* N) const override {
      ++numCalls;
      Plane::evaluate(uv, P, D1, D2, N);
    }
    mutable int numCalls = 0;
  };
  // The crossing owns the plane; the plain pointer is kept only to read the counter afterwards.
  auto* const side = new CountingPlane(X, O);
  Crossing const crossing{{Owner<Surface>(side), cylinder(Z, O, 1)()}};
  Arr<EdgePnt> pnts;
  // The surfaces meet in two vertical lines. The start goes up from Y while the end lies one unit
  // below it, so the trace moves away from its end for good and has to be cut short.
  EXPECT_EQ(intersectSurfacesNumeric(*crossing.surfaces[0], *crossing.surfaces[1], crossing.getStart(Y, Y + Z),
                                     crossing.getPnt(Y - Z), TOL, &pnts),
            ERR_FAILURE);
  EXPECT_LT(side->numCalls, 200000);
}

// The plane goes exactly through both poles of the sphere and the end lies beyond the upper one.
// At the pole the angle is undefined and jumps by half a turn, so an error is expected and not a
// path with a broken parameter.
TEST(IntersectSurfacesNumeric, NeverPassesAPole) {
  Crossing const crossing{{plane(X, O)(), sphere(O, 2)()}};
  Arr<EdgePnt> pnts;
  EXPECT_EQ(intersectSurfacesNumeric(*crossing.surfaces[0], *crossing.surfaces[1],
                                     crossing.getStart(XYZ(0, 2, 0), XYZ(0, 2, 1)), crossing.getPnt(XYZ(0, -2, 1)), TOL,
                                     &pnts),
            ERR_SINGULAR);
}

TEST(IntersectSurfacesNumeric, RunsPastAPole) {
  for (double const x : {0.2, 0.01, -0.0005}) {
    SCOPED_TRACE(x);
    Crossing const crossing{{plane(X, X * x)(), sphere(O, 2)()}};
    double const y = std::sqrt(4 - x * x);
    Arr<EdgePnt> pnts;
    ASSERT_EQ(intersectSurfacesNumeric(*crossing.surfaces[0], *crossing.surfaces[1],
                                       crossing.getStart(XYZ(x, y, 0), XYZ(x, y, 1)), crossing.getPnt(XYZ(x, -y, 0)),
                                       TOL, &pnts),
              ERR_SUCCESS);
    // The angle runs from acos(x / 2) to the same angle on the other side of X. For x = 0.2 that
    // makes 2 * acos(0.1) = 2.94, and for smaller x it nears PI, with nearly all of the change
    // squeezed into the steps close to the pole. A turn too many or too few would show here.
    EXPECT_NEAR(std::abs(pnts.back()[1][0] - pnts.front()[1][0]), 2 * std::acos(std::abs(x) / 2), 1e-6);
    // The sphere has no say in x, so this proves that no point was cut across the pole instead of
    // following the plane.
    for (EdgePnt const& pnt : pnts) EXPECT_NEAR(crossing.getPlace(pnt).x, x, 1e-6);
  }
}

// In one step, whose middle point may be found some turns farther on.
TEST(IntersectSurfacesNumeric, StepsOverAPoleWithoutTurns) {
  XYZ normal(-0.00195132177, -0.53138025, 0.847131172);
  (void)normal.unit();
  Crossing const crossing{{plane(normal, 0.847130997 * normal)(), sphere(O, 1)()}};
  XYZ const start(8.781887e-05, 0, 1), end(-0.004694688, 0, 0.999989);
  Arr<EdgePnt> pnts;
  ASSERT_EQ(intersectSurfacesNumeric(*crossing.surfaces[0], *crossing.surfaces[1], crossing.getStart(start, end),
                                     crossing.getPnt(end), TOL, &pnts),
            ERR_SUCCESS);
  // Passing close by a pole changes the angle by about half a turn at most; the tenth on top is
  // slack. A point found a whole turn farther on would exceed it.
  for (EdgePnt const& pnt : pnts) EXPECT_NEAR(pnt[1][0], pnts.front()[1][0], 1.1 * PI);
}

// The end lies a step behind the start.
TEST(IntersectSurfacesNumeric, GoesAllRoundWhenAsked) {
  Crossing const crossing{{plane(XYZ(0.6, 0, 0.8), Z * 0.5)(), sphere(O, 2)()}};
  XYZ const place(1, -1.6, 0), behind = place - XYZ(0.03, 0, 0);
  for (bool const isShort : {false, true}) {
    Arr<EdgePnt> pnts;
    // The second place aims either straight at the end or exactly the other way. The end is the
    // same in both cases, so only the start direction decides between a step of 0.03 and the full
    // circle of about 12.31.
    ASSERT_EQ(intersectSurfacesNumeric(*crossing.surfaces[0], *crossing.surfaces[1],
                                       crossing.getStart(place, isShort ? behind : place * 2 - behind),
                                       crossing.getPnt(behind), TOL, &pnts),
              ERR_SUCCESS);
    double length = 0;
    for (int i = 1; i < pnts.size(); ++i) length += vecDist(crossing.getPlace(pnts[i - 1]), crossing.getPlace(pnts[i]));
    // The plane passes the centre at a distance of 0.8 * 0.5 = 0.4, so the circle has the radius
    // sqrt(4 - 0.4 * 0.4).
    double const circumference = TWO_PI * std::sqrt(4 - 0.16);
    EXPECT_NEAR(length, isShort ? 0 : circumference, 0.1);
  }
}

// Close beside the start, on the other arm of a long ellipse.
TEST(IntersectSurfacesNumeric, TakesNoShortCutToAnEndBesideTheStart) {
  Crossing const crossing{{plane(XYZ(0.8, 0, -0.0125), O)(), cylinder(Z, O, 0.0125)()}};
  XYZ const place(0, 0.0125, 0);
  Arr<EdgePnt> pnts;
  ASSERT_EQ(intersectSurfacesNumeric(*crossing.surfaces[0], *crossing.surfaces[1], crossing.getStart(place, place + Z),
                                     crossing.getPnt(-place), TOL, &pnts),
            ERR_SUCCESS);
  double top = 0;
  for (EdgePnt const& pnt : pnts) top = std::max(top, crossing.getPlace(pnt).z);
  // In the plane z = 64 * x, and x reaches 0.0125, so the ellipse rises to 0.8. Start and end are
  // only 0.025 apart, and a trace that jumped across would stay near height 0.
  EXPECT_NEAR(top, 0.8, 1e-3);
}

// On a curve so tight that its steps are hardly longer than the tolerance.
TEST(IntersectSurfacesNumeric, EndsBesideAnEndWithinTheTolerance) {
  constexpr double RADIUS = 0.0005;
  Crossing const crossing{{plane(XYZ(0.6, 0, 0.8), O)(), cylinder(Z, O, RADIUS)()}};
  auto const at = [](double t) { return XYZ(std::cos(t), std::sin(t), -0.75 * std::cos(t)) * RADIUS; };
  for (double angle = 1; angle < 5; angle += 0.25) {
    SCOPED_TRACE(angle);
    EdgePnt end = crossing.getPnt(at(angle));
    // Only the side on the plane is moved, outwards by 0.7 of the vertex tolerance measured across
    // the axis. The two sides of the end therefore disagree a little, and the trace must accept an
    // end that it cannot hit exactly.
    ASSERT_EQ(crossing.surfaces[0]->projectPntToSurf(at(angle) * (1 + 0.7 * TOL.getVertexEps() / RADIUS), end[0]),
              ERR_SUCCESS);
    Arr<EdgePnt> pnts;
    EXPECT_EQ(intersectSurfacesNumeric(*crossing.surfaces[0], *crossing.surfaces[1], crossing.getStart(at(0), at(0.1)),
                                       end, TOL, &pnts),
              ERR_SUCCESS);
  }
}

// Several ends within the first step, the nearest one last, and one that the curve would leave again.
TEST(IntersectSurfacesNumeric, EndsAtTheNearestEnd) {
  Crossing const crossing{{plane(XYZ(0.6, 0, 0.8), Z * 0.5)(), sphere(O, 20)()}};
  auto const at = [&](double x, bool leadsBack) {
    return crossing.getStart(XYZ(x, -20, 0), XYZ(leadsBack ? -9 : 9, -20, 0));
  };
  Arr<EdgePntVec> ends;
  // The ends at 0.2, 0.15 and 0.1 point back and count, the one at 0.05 points onwards and does
  // not. So index 2 is right, although it is neither the first in the list nor the nearest of all.
  for (double const x : {0.2, 0.15, 0.1}) ends.append(at(x, true));
  ends.append(at(0.05, false));
  Arr<EdgePnt> pnts;
  int end = -1;
  ASSERT_EQ(intersectSurfacesNumeric(crossing.surfaces[0].get(), crossing.surfaces[1].get(), at(0, false), ends,
                                     nullptr, false, false, false, TOL, &pnts, &end),
            ERR_SUCCESS);
  EXPECT_EQ(end, 2);
}

}
