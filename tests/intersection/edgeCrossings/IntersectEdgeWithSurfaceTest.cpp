/*
 * Checks where an edge meets a surface: nowhere, in points, or along its whole length. A list of
 * Case entries goes through check(), which runs each one in a Meetings object and compares the
 * kind of result and the parameters. The Meetings constructor also evaluates each reported point
 * on the surface and on the faces of the edge, so the tests that use it verify the positions in
 * space too. The edges come from sample solids, or from SampleEdge, which takes two surfaces and
 * points in space.
 */
#include "intersection/edgeCrossings/IntersectEdgeWithSurface.h"

#include <algorithm>

#include "intersection/edgeCrossings/SampleEdge.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/SurfaceKinds.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

// Runs the intersection on construction and keeps its outputs, which are parallel arrays: entry i
// of each describes the same meeting.
struct Meetings {
  CompareSetResult result;
  Arr<double> params;
  Arr<EdgePnt> pnts;
  Arr<double[2]> surfUVs;

  Meetings(Edge const* edge, Surface const& surface, bool dropTouching = false) {
    TessEpsCntrl const tols;
    result = intersectEdgeWithSurface(edge, &surface, &tols, &params, &pnts, &surfUVs, false, dropTouching);
    EXPECT_EQ(params.size(), pnts.size());
    EXPECT_EQ(params.size(), surfUVs.size());
    for (int i = 0; i < pnts.size(); ++i) {
      // The parameters on the surface and those on either face have to lead to one place in space,
      // within 1e-6. A side without a face is skipped, as some sample edges have just one.
      XYZ surfPnt, facePnt;
      surface.evaluate(surfUVs[i], surfPnt);
      for (int side : {0, 1}) {
        if (!edge->getFace(side)) continue;
        edge->getFace(side)->evaluate(pnts[i][side], facePnt);
        EXPECT_LT(vecDist(surfPnt, facePnt), 1e-6);
      }
    }
  }
};

// The surface is a function that makes a new one on each call, so one list of cases can be run
// several times. The accuracy applies to the edge parameter and is loosened where a small error in
// distance moves the crossing a lot.
struct Case {
  MakeSurface surface;
  CompareSetResult result;
  std::vector<double> params;
  double accuracy = 1e-9;
};

void check(Edge const* edge, std::vector<Case> const& cases, bool dropTouching = false) {
  for (size_t i = 0; i < cases.size(); ++i) {
    SCOPED_TRACE(i);
    // The surface is a temporary that is gone after this statement, so Meetings may use it in its
    // constructor but must not keep it.
    Meetings const meetings(edge, *cases[i].surface(), dropTouching);
    EXPECT_EQ(meetings.result, cases[i].result);
    // Ends this call if the counts differ, since the loop below indexes both lists.
    ASSERT_EQ(meetings.params.size(), static_cast<int>(cases[i].params.size()));
    for (int j = 0; j < meetings.params.size(); ++j)
      EXPECT_NEAR(meetings.params[j], cases[i].params[j], cases[i].accuracy);
  }
}

TEST(IntersectEdgeWithSurfaceTest, StraightEdgeOfABox) {
  Owner<Geometry> const box = makeBox({10, 10, 10});
  Face const* const bottom = getFace(*box, 0);
  Edge* edge = const_cast<Edge*>(bottom->getFirstLoop()->first());
  XYZ ends[2];
  // Walks round the bottom until both ends have y = 0. There is no other way out of the loop, so
  // the box has to have such an edge.
  for (;; edge = edge->next(bottom)) {  // along the x axis
    ASSERT_EQ(edge->getEndsXyz(ends[0], ends[1]), ERR_SUCCESS);
    if (ends[0].y == 0 && ends[1].y == 0) break;
  }
  // Makes the edge run from x = 0 to x = 10, so that its parameter is x / 10 below.
  if (ends[0].x > 0) (void)edge->reverseParametrization();
  // The cylinder of radius 2 about (5, 0) is met at x = 3 and 7, hence 0.3 and 0.7. The sphere
  // about the end of the edge is met just at x = 8, since x = 12 lies beyond it. The sphere about
  // (5, 2, 0) touches at x = 5, where an error in depth of 2.5e-7 already moves the place by 1e-3
  // in x or 1e-4 in the parameter, hence the looser accuracy.
  check(edge, {
                  {plane(X, XYZ(4, 0, 0)), CSR_POINTS, {0.4}},
                  {plane(X, XYZ(11, 0, 0)), CSR_DISJOINT, {}},
                  {plane(Z, O), CSR_WHOLE_A, {}},
                  {plane(Y + Z, O), CSR_WHOLE_A, {}},
                  {plane(X, O), CSR_POINTS, {0}},
                  {plane(Z, Z), CSR_DISJOINT, {}},
                  {cylinder(Z, XYZ(5, 0, 0), 2), CSR_POINTS, {0.3, 0.7}},
                  {cylinder(Z, XYZ(5, 3, 0), 2), CSR_DISJOINT, {}},
                  {cylinder(X, XYZ(0, 2, 0), 2), CSR_WHOLE_A, {}},
                  {sphere(XYZ(10, 0, 0), 2), CSR_POINTS, {0.8}},
                  {sphere(XYZ(5, 2, 0), 2), CSR_POINTS, {0.5}, 1e-4},
              });
  // Dropping touching points removes the one of the sphere, and the edge then counts as disjoint.
  // Proper crossings stay.
  check(edge,
        {
            {plane(X, XYZ(4, 0, 0)), CSR_POINTS, {0.4}},
            {sphere(XYZ(5, 2, 0), 2), CSR_DISJOINT, {}},
            {cylinder(Z, XYZ(5, 0, 0), 2), CSR_POINTS, {0.3, 0.7}},
        },
        /*dropTouching=*/true);
}

// Within the tolerance the end counts as on the plane as well, but the edge meets it once.
TEST(IntersectEdgeWithSurfaceTest, StraightEdgeThatCrossesAPlaneBesideItsEnd) {
  // With three stored points each stretch covers half of the parameter range. For an inner point
  // at 1e-6 the crossing lies 1 / (1 + 1e-6) of the way along the first stretch, which gives 0.5 /
  // (1 + 1e-6). For one at -5e-10 it lies in the second stretch, so 0.5 is added.
  struct {
    double inner, param;  // stored between -1 and 1e-5
  } const cases[] = {{0, 0.5}, {1e-6, 0.5 / (1 + 1e-6)}, {-5e-10, 0.5 + 0.5 * 5e-10 / (1e-5 + 5e-10)}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.inner);
    for (bool const isReversed : {false, true}) {
      std::vector<XYZ> pnts = {X * -1, X * test.inner, X * 1e-5};
      if (isReversed) std::reverse(pnts.begin(), pnts.end());
      check(SampleEdge(plane(Y, O)(), plane(Z, O)(), pnts).get(),
            {{plane(X, O), CSR_POINTS, {isReversed ? 1 - test.param : test.param}}});
    }
  }
}

// A half circle of radius 2 about the z axis, stored at every 45 degrees.
SampleEdge makeHalfCircle(bool isArc = false) {
  // The point at angle t has the parameter t / PI, exactly so at the stored points 0, 0.25, 0.5,
  // 0.75 and 1. Between them the tests allow up to 1e-3.
  return {cylinder(Z, O, 2)(), plane(Z, O)(),
          samplePnts(5, 0, PI, [](double t) { return XYZ(2 * std::cos(t), 2 * std::sin(t), 0); }), isArc};
}

TEST(IntersectEdgeWithSurfaceTest, CurvedEdgeAndPlanes) {
  // These are normals of planes that contain a given chord. The one across the start holds the
  // points at 0 and 20 degrees, the one beside the top those at 45 and 90, and the one before the
  // top those at 70 and 90. The first and the last thus put a crossing between stored points.
  double const angle = PI / 9;
  XYZ const acrossStart(std::sin(angle), 1 - std::cos(angle), 0);
  XYZ const besideTop(std::sin(PI / 8), std::cos(PI / 8), 0);
  XYZ const beforeTop(std::sin(angle / 2), std::cos(angle / 2), 0);
  // The plane y = 1 is met where sin t = 0.5, at 30 and 150 degrees, so at 1/6 and 5/6. The plane
  // at distance 1.9 faces 67.5 degrees, and acos(0.95) is 18.2 degrees, so both crossings fall
  // between the stored points at 45 and 90. The chord there is only 1.85 from the axis, so no
  // stored point lies beyond the plane.
  std::vector<Case> const cases = {
      {plane(X, O), CSR_POINTS, {0.5}},
      {plane(Y, XYZ(0, 1, 0)), CSR_POINTS, {1.0 / 6, 5.0 / 6}, 1e-3},
      {plane(Y, O), CSR_POINTS, {0, 1}},
      {plane(Y, XYZ(0, 3, 0)), CSR_DISJOINT, {}},
      // Twice between two stored points that lie on one side.
      {plane(XYZ(std::cos(3 * PI / 8), std::sin(3 * PI / 8), 0),
             XYZ(std::cos(3 * PI / 8), std::sin(3 * PI / 8), 0) * 1.9),
       CSR_POINTS,
       {0.375 - std::acos(0.95) / PI, 0.375 + std::acos(0.95) / PI},
       1e-3},
      // In two stored points, next to each other or not.
      {plane(Y, Y * (std::sqrt(2) - 1e-10)), CSR_POINTS, {0.25, 0.75}},
      {plane(besideTop, Y * 2), CSR_POINTS, {0.25, 0.5}},
      {plane(-1 * besideTop, Y * 2), CSR_POINTS, {0.25, 0.5}},
      // A stored point touches the plane, from either side.
      {plane(Y + Z, Y * 2), CSR_POINTS, {0.5}},
      {plane(-1 * (Y + Z), Y * 2), CSR_POINTS, {0.5}},
      // In a stored point, and between it and the last one.
      {plane(beforeTop, Y * 2 - 1e-10 * beforeTop), CSR_POINTS, {0.5 - angle / PI, 0.5}, 1e-3},
      // Twice between the start and the next stored point.
      {plane(acrossStart, X * 2), CSR_POINTS, {0, angle / PI}, 1e-3},
      {plane(acrossStart, X * 2 - 1e-8 * acrossStart), CSR_POINTS, {0, angle / PI}, 1e-3},
  };
  check(makeHalfCircle().get(), cases);
  check(makeHalfCircle().get(), cases, /*dropTouching=*/true);
  // The plane x = 2 is tangent to the cylinder of the edge, so its meeting at the start goes when
  // touching points are dropped. The plane y + z = 2 in the cases above also touches the circle,
  // but cuts both surfaces at an angle, and its meeting stays.
  for (bool const dropTouching : {false, true}) {
    CompareSetResult const result = dropTouching ? CSR_DISJOINT : CSR_POINTS;
    std::vector<double> const start = dropTouching ? std::vector<double>() : std::vector<double>{0};
    check(makeHalfCircle().get(), {{plane(X, X * 2), result, start}}, dropTouching);
  }
}

// Faces on one surface don't fix the edge between them. The plane passes just beyond its end.
TEST(IntersectEdgeWithSurfaceTest, PlaneThatAllButTouchesTheEndOfASeam) {
  SampleEdge const edge(cylinder(Z, O, 2)(), cylinder(Z, O, 2)(),
                        samplePnts(5, 0, PI, [](double t) { return XYZ(2 * std::cos(t), 2 * std::sin(t), 0); }));
  // The edge ends at x = -2, and the plane is 4e-7 past it, near enough to count as a meeting at
  // parameter 1.
  check(edge.get(), {{plane(X, X * -2.0000004), CSR_POINTS, {1}}});
}

TEST(IntersectEdgeWithSurfaceTest, CircleAndCylinder) {
  // Where the circles meet, x = 0.5, so the cosine of the angle is 0.5 / 2.
  double const angle = std::acos(0.25) / PI;  // circles of radius 2, one apart
  for (bool const isArc : {false, true}) {
    check(makeHalfCircle(isArc).get(), {
                                           {cylinder(Z, XYZ(1, 0, 0), 2), CSR_POINTS, {angle}, 1e-3},
                                           {cylinder(Z, O, 2), CSR_WHOLE_A, {}},
                                           {cylinder(Z, XYZ(9, 0, 0), 2), CSR_DISJOINT, {}},
                                       });
  }
}

// The chord between the two stored points beside it lies clear of the other cylinder.
TEST(IntersectEdgeWithSurfaceTest, CylinderThatCutsIntoTheBulgeOfAnArc) {
  struct {
    double radius, middle;
  } const cases[] = {{5, 3 * PI / 8}, {0.05, 3 * PI / 8 + 0.2}};
  for (auto const& [radius, middle] : cases) {
    // The nearest point of the cylinder is 1.92 from the origin, between the chord at 1.85 and the
    // arc at 2. The law of cosines in the triangle with sides 2, axisDist and radius gives the
    // angle from the middle to either crossing: 13.8 degrees for radius 5 and 1.2 for 0.05.
    double const axisDist = radius + 1.92;
    double const angle = std::acos((axisDist * axisDist + 4 - radius * radius) / (4 * axisDist));
    check(makeHalfCircle().get(), {{cylinder(Z, XYZ(std::cos(middle), std::sin(middle), 0) * axisDist, radius),
                                    CSR_POINTS,
                                    {(middle - angle) / PI, (middle + angle) / PI},
                                    1e-3}});
  }
}

TEST(IntersectEdgeWithSurfaceTest, SphereThatCutsAnArcRightBesideAStoredPoint) {
  SampleEdge const edge(cylinder(Z, O, 2)(), plane(Z, O)(),
                        samplePnts(13, 0, PI, [](double t) { return XYZ(2 * std::cos(t), 2 * std::sin(t), 0); }));
  // The points are 15 degrees apart, and one lies at 90 degrees. Since the middle is shifted by
  // the angle plus 1e-5, the first crossing falls 1e-5 radians past that point.
  double const angle = 0.03, middle = PI / 2 + angle + 1e-5;
  // Puts the centre where points of the circle 0.03 radians from the middle are just 3 away, which
  // is the radius of the sphere.
  double const centreDist = 2 * std::cos(angle) + std::sqrt(9 - 4 * std::sin(angle) * std::sin(angle));
  check(edge.get(), {{sphere(XYZ(std::cos(middle), std::sin(middle), 0) * centreDist, 3),
                      CSR_POINTS,
                      {(middle - angle) / PI, (middle + angle) / PI},
                      1e-4}});
}

// Both faces of a meridian lie on one sphere, and the other sphere meets it twice close together.
TEST(IntersectEdgeWithSurfaceTest, SphereThatAMeridianLeavesForAMoment) {
  Owner<Geometry> const solid = makeSphere();
  for (ConstEdgeLoopIter it(getFace(*solid, 0)); !it.isDone(); it.increment()) {
    for (double const slope : {-0.5, 0.5}) {
      XYZ top, tangent, across;
      ASSERT_EQ(it.data()->evalxyz(10 / 44.0, top, tangent, nullptr), ERR_SUCCESS);
      ASSERT_FALSE(tangent.unit());
      vecCross(tangent, top, across);
      // This direction is perpendicular to the tangent, but tilted by half a radian out of the
      // plane of the meridian, so that the spheres cut each other at an angle. The chosen point
      // ends up 1e-4 outside the other sphere, with a crossing on either side of it.
      XYZ const outwards = std::cos(slope) * top + std::sin(slope) * across;
      EXPECT_EQ(Meetings(it.data(), *sphere(top - 3.0001 * outwards, 3)()).params.size(), 2);
    }
  }
}

// The last stretch runs along the plane, so near that its end counts, but not on it.
TEST(IntersectEdgeWithSurfaceTest, StretchAlongThePlaneHidesNoCrossing) {
  double const gap = 1e-5;
  SampleEdge const edge(plane(Y, O)(), nullptr,
                        {XYZ(0, 0, gap), XYZ(1, 0, gap), XYZ(2, 0, 1), XYZ(3, 0, -1), XYZ(4, 0, -2)});
  Meetings const meetings(edge.get(), *plane(Z, O)());
  EXPECT_EQ(meetings.result, CSR_POINTS);
  ASSERT_EQ(meetings.params.size(), 1);
  // The height changes from 1 to -1 between the third and fourth of five points, so the parameter
  // lies between 0.5 and 0.75. The chord would give 0.625, which these bounds exclude: the edge
  // may not be replaced by its chords here.
  EXPECT_NEAR(meetings.params[0], 0.65, 0.02);
}

// Less than the vertex tolerance is cut off, at a stored point or between two. Whether the face bounds a rod or a bore makes no
// difference.
TEST(IntersectEdgeWithSurfaceTest, ShallowCrossingsOfARim) {
  double const depth = 2e-5;
  SampleEdge const rim(cylinder(Z, O, 1)(), plane(Z, O)(),
                       samplePnts(19, 0, PI, [](double t) { return XYZ(std::cos(t), std::sin(t), 0); }));
  for (bool const isBore : {false, true}) {
    // Turns the normal of the cylinder face for the second round. The rim is shared by both
    // rounds, so the bore has to come last.
    if (isBore) rim.getFace(0)->flipNormal();
    // The points are 1/18 apart. The first top is a stored point, and the second lies midway
    // between two.
    for (double const top : {0.5, 9.5 / 18}) {
      XYZ const radial(std::cos(top * PI), std::sin(top * PI), 0);
      // For a depth of 2e-5 this is about 0.002, so the crossings are 0.004 apart, much closer
      // than the stored points.
      double const half = std::acos(1 - depth) / PI;
      check(rim.get(), {{plane(radial, (1 - depth) * radial), CSR_POINTS, {top - half, top + half}, 1e-5}});
    }
  }
}

// So few stored points leave the edge far from its chords.
TEST(IntersectEdgeWithSurfaceTest, PlaneThatCutsOffTheBottomOfAHyperbola) {
  // Points are stored at x = -1, 0.5 and 2 only. The plane z = 0.6 + 0.25 x meets the edge at
  // about x = -0.43 and 0.75. At the first of these the edge is 0.49 high, but its chord 0.85.
  SampleEdge const edge(cone(O, PI / 4)(), plane(Y, Y * 0.25)(),
                        samplePnts(3, -1, 2, [](double x) { return XYZ(x, 0.25, std::hypot(x, 0.25)); }));
  XYZ normal(-0.25, 0, 1);
  ASSERT_FALSE(normal.unit());
  EXPECT_EQ(Meetings(edge.get(), *plane(normal, Z * 0.6)()).params.size(), 2);
}

TEST(IntersectEdgeWithSurfaceTest, EdgeThatLeavesATubeThroughItsMouth) {
  SampleEdge const edge(plane(X, X * 0.5)(), plane(Y, O)(), {XYZ(0.5, 0, 2), XYZ(0.5, 0, 6), XYZ(0.5, 0, 10)});
  // The way out leads through the open end, where there is no surface to meet.
  check(edge.get(), {{[] { return revolve(Frame(O, X, Y, Z), getProfileSpline()); }, CSR_DISJOINT, {}}});
}

TEST(IntersectEdgeWithSurfaceTest, BrokenPointsLieInNoPlane) {
  // Comparisons with NaN are false, so a check that merely looks for points too far from the plane
  // would take these for points on it. The finite points lie at x = 1 and 3, so they give no
  // crossing with x = 0 either.
  XYZ const broken = X * std::nan("");
  for (std::vector<XYZ> const& pnts : {std::vector{broken, broken}, {X, broken, X * 3}}) {
    for (bool const isStraight : {false, true}) {
      SampleEdge const edge(plane(Z, O)(), isStraight ? plane(Y, O)() : nullptr, pnts);
      check(edge.get(), {{plane(X, O), CSR_DISJOINT, {}}});
    }
  }
}

TEST(IntersectEdgeWithSurfaceTest, EdgesOfLessThanTwoPointsNeverLeaveASurface) {
  SampleEdge const edge(plane(Z, O)(), plane(Y, O)(), {O});
  TessEpsCntrl const tols;
  // The function for planes is called directly here. One point makes no stretch that could leave
  // the plane, so the whole edge counts as lying in it. An edge without points gets the same
  // answer below, so callers can't conclude from it that there is a point on the surface.
  EXPECT_EQ(intersectEdgeWithPlane(edge.get(), surfaceCast<Plane>(plane(X, O)().get()), &tols, /*dropTouching=*/false,
                                   nullptr, nullptr, nullptr, tols.getVertexEps()),
            CSR_WHOLE_A);
  Face face(nullptr, new Plane, nullptr, /*normalFlipped=*/false);
  Edge withoutPnts;
  withoutPnts.setFace(0, &face);
  EXPECT_EQ(Meetings(&withoutPnts, *sphere(O, 1)()).result, CSR_WHOLE_A);
}

TEST(IntersectEdgeWithSurfaceTest, PointsAreAppendedOnRequest) {
  SampleEdge const edge(plane(Z, O)(), plane(Y, O)(), {O, XYZ(10, 0, 0)});
  TessEpsCntrl const tols;
  Arr<double> params;
  params.append(7);
  // The flag before dropTouching keeps what the array already holds. The 7 stays, the crossing
  // with x = 1 is added, and the next call adds nothing, because an edge that lies in the surface
  // yields no points.
  EXPECT_EQ(intersectEdgeWithSurface(edge.get(), plane(X, X)().get(), &tols, &params, nullptr, nullptr, true, false),
            CSR_POINTS);
  EXPECT_EQ(intersectEdgeWithSurface(edge.get(), plane(Z, O)().get(), &tols, &params, nullptr, nullptr, true, false),
            CSR_WHOLE_A);
  EXPECT_EQ(params.size(), 2);
}

// Both stored points beside the one on the plane lie on one side.
TEST(IntersectEdgeWithSurfaceTest, PlaneThatCutsAnArcBesideAStoredPoint) {
  Owner<Geometry> const cylinder = makeCylinder(1, 2);
  for (double const slope : {-0.05, 0.05}) {
    for (ConstEdgeLoopIter it(getFace(*cylinder, 0)); !it.isDone(); it.increment()) {
      // Skips the straight edges, so that just the arcs of the rims are tested.
      if (it.data()->numPnts() == 2) continue;
      XYZ top, tangent;
      ASSERT_EQ(it.data()->evalxyz(0.5, top, tangent, nullptr), ERR_SUCCESS);
      ASSERT_FALSE(tangent.unit());
      XYZ normal = XYZ(top.x, top.y, 0.5) + slope * tangent;
      ASSERT_FALSE(normal.unit());
      Meetings const meetings(it.data(), *plane(normal, top)());
      ASSERT_EQ(meetings.params.size(), 2);
      // In the plane of the rim the cut is tilted against the tangent by atan(0.05). The arc
      // between its two ends spans twice that angle, and a half circle of PI radians has the
      // parameter range 1.
      EXPECT_NEAR(std::abs(meetings.params[0] - meetings.params[1]), 2 * std::atan(0.05) / PI, 1e-4);
    }
  }
}

// The second crossing lies so near the first that its refinement leads there.
TEST(IntersectEdgeWithSurfaceTest, PlaneThatCutsOffTheTopOfAnArc) {
  Owner<Geometry> const cylinder = makeCylinder(1, 2);
  Edge const* const rim = getFace(*cylinder, 2)->getFirstLoop()->last();
  XYZ const normal(0.52420037967708177, -0.55743370847658902, -0.64380247172594829);
  Meetings const meetings(rim, *plane(normal, XYZ(1, 0, 2))());
  ASSERT_EQ(meetings.params.size(), 2);
  EXPECT_NEAR(std::abs(meetings.params[0] - meetings.params[1]), 0.0435, 1e-4);
}

}
