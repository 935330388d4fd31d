/*
 * Evaluates places, derivatives and directions on edges and compares them with a circle and an
 * ellipse known in closed form. An edge stores each point as two pairs of surface parameters, one
 * for each face. Results are asked for along the stored points, along the loop of one face, or
 * refined to the curve in which both surfaces meet. The tolerances tell these apart, as
 * interpolated results may stray further than refined ones. Some tests take faces away to see what
 * an edge can still answer.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"

// Opens the hook of the graphics, which nothing else may call, to its test.
constexpr auto getGraphicsHook();
// Access rules do not apply to the arguments of an explicit instantiation, so a private member may
// be named there. Instantiating Opener defines the friend, which returns the pointer to that
// member. The declaration above lets ordinary lookup find the function, and calls have to come
// after the instantiation, since the return type is only deduced there.
template <auto member>
struct Opener {
  friend constexpr auto getGraphicsHook() { return member; }
};
template struct Opener<&Edge::evalRefinedEdgePointForGraphics>;

namespace {

constexpr double RADIUS = 2;

void expectNear(XYZ const& found, XYZ const& expected, double tol, char const* what) {
  EXPECT_LE(vecDist(found, expected), tol) << what << ": " << found.x << ' ' << found.y << ' ' << found.z;
}

TEST(EdgeEvaluation, parametersFollowTheStoredPointsOrTheLoop) {
  for (bool const isFlipped : {false, true}) {
    for (int const missing : {-1, 0, 1}) {
      SCOPED_TRACE(testing::Message() << "flipped " << isFlipped << ", without face " << missing);
      Geometry geom{TessEpsCntrl()};
      Edge* const edge = addQuarterCircle(geom, RADIUS, isFlipped);
      if (missing >= 0) edge->setFace(missing, nullptr);
      // A quarter of the way is 22.5 degrees. The angle grows by pi / 2 while t goes from 0 to 1,
      // so the first derivative has the length 2 * pi / 2, about 3.14, and the second 2 * (pi /
      // 2)^2, about 4.93, towards the centre.
      double const angle = HALF_PI / 4;
      XYZ const outward(std::cos(angle), std::sin(angle), 0), along(-outward.y, outward.x, 0);
      XYZ pnt, d1, d2;
      ASSERT_EQ(edge->evalxyz(0.25, pnt, d1, d2), ERR_SUCCESS);
      expectNear(pnt, outward * RADIUS, 1e-6, "point");
      expectNear(d1, along * (RADIUS * HALF_PI), 1e-4, "first derivative");
      expectNear(d2, outward * (-RADIUS * HALF_PI * HALF_PI), 1e-2, "second derivative");

      for (int const side : {0, 1}) {
        if (side == missing) continue;
        // With a face given, t follows the loop of that face. It runs with the stored points on
        // side 0 and against them on side 1, or the other way round on a flipped edge. Against
        // them, 0.75 is the place that 0.25 is otherwise.
        bool const forward = isFlipped == (side == 1);
        XYZ loopPnt, loopD1, loopD2, onlyPnt;
        double const t = forward ? 0.25 : 0.75;
        ASSERT_EQ(edge->evalxyz(t, edge->getFace(side), loopPnt, loopD1, loopD2), ERR_SUCCESS);
        ASSERT_EQ(edge->evalxyz(t, edge->getFace(side), onlyPnt, nullptr, nullptr), ERR_SUCCESS);
        expectNear(loopPnt, pnt, 1e-6, "point in the loop");
        expectNear(onlyPnt, loopPnt, 1e-12, "point alone");
        // Going the other way negates the first derivative but not the second, where the sign
        // enters twice.
        expectNear(loopD1, d1 * (forward ? 1 : -1), 1e-4, "first derivative in the loop");
        expectNear(loopD2, d2, 1e-2, "second derivative in the loop");
      }
    }
  }
}

TEST(EdgeEvaluation, needsAFaceOfTheEdge) {
  Geometry geom{TessEpsCntrl()};
  Edge* const edge = addQuarterCircle(geom, RADIUS, /*isFlipped=*/false);
  // This face is in the same geometry but on neither side of the edge under test.
  Face* const stranger = addQuarterCircle(geom, RADIUS, /*isFlipped=*/false)->getFace(0);
  XYZ pnt;
  DbgReportCapture reports;
  EXPECT_EQ(edge->evalxyz(0, stranger, pnt, nullptr, nullptr), ERR_FAILURE);
  EXPECT_EQ(reports.count("Corrupt topology"), 1);
  edge->setFace(0, nullptr);
  edge->setFace(1, nullptr);
  EXPECT_EQ(edge->evalxyz(0, pnt, nullptr, nullptr), ERR_FAILURE);
  EXPECT_EQ(reports.count("Edge has no faces"), 1);
}

// A cylinder about z cut by the plane z = x, from (2, 0, 2) over the angle given. Both faces keep both coordinates moving.
Edge* addEllipse(Geometry& geom, double angle, int numPnts) {
  // This axis climbs at 45 degrees, so a point with x = z lies x / sqrt(0.5) along it. On the
  // cylinder the same point has the angle u and the height x.
  XYZ const rising = XYZ(1, 0, 1) * std::sqrt(0.5);
  auto* const plane = new Plane(rising, XYZ(0, 1, 0), XYZ());
  auto* const cylinder = new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), RADIUS);
  auto* const edge = new Edge(&geom, nullptr, new Face(nullptr, cylinder, &geom, false),
                              new Face(nullptr, plane, &geom, false), /*flip=*/false, /*is3DArc=*/false);
  // Takes at least two points, as the division by numPnts - 1 has no result for one.
  for (int i = 0; i < numPnts; ++i) {
    double const u = angle * i / (numPnts - 1), x = RADIUS * std::cos(u), y = RADIUS * std::sin(u);
    EXPECT_EQ(edge->addEdgePnt(EdgePnt(UV(u, x), UV(x / rising.x, y)), false, true), ERR_SUCCESS);
  }
  return edge;
}

// Parameters of different faces cannot be compared with each other, but directions mapped into
// space can.
XYZ mapDir(Edge const& edge, EdgePntVec const& pntVec, int side) {
  XYZ dir;
  EXPECT_EQ(edge.getFace(side)->getSurface()->evaluateVec(pntVec.m_pnt[side], pntVec.m_dir[side], dir), ERR_SUCCESS);
  return dir;
}

TEST(EdgeEvaluation, directionsFollowTheIntersectionOfTheFaces) {
  Geometry geom{TessEpsCntrl()};
  Edge* const edge = addEllipse(geom, 0.4, 2);
  EdgePnt const start = edge->m_first;
  EdgePntVec chord, refined;
  ASSERT_EQ(edge->evalRefinedUVDirs(0, start, &chord, /*keepChordDir=*/true), ERR_SUCCESS);
  // On the cylinder the chord leads from (0, 2) to (0.4, 2 * cos(0.4)), which makes it (0.4,
  // -0.158).
  EXPECT_DOUBLE_EQ(chord.m_dir[0][0], 0.4);
  EXPECT_LT(chord.m_dir[0][1], -0.1);
  ASSERT_EQ(edge->evalRefinedUVDirs(0, start, &refined, /*keepChordDir=*/false), ERR_SUCCESS);
  // The ellipse leaves its vertex along y, as long on either face as the chord there.
  for (int const side : {0, 1}) {
    expectNear(mapDir(*edge, refined, side), XYZ(0, mapDir(*edge, chord, side).length(), 0), 1e-6, "direction");
  }

  // This chord leaves its start 30 degrees off the ellipse.
  Edge* const coarse = addEllipse(geom, 1.5, 2);
  // Both edges begin at u = 0 on equal surfaces, so start serves for this one too. The call fails
  // but leaves the chord, with its full step of 1.5, as the direction.
  ASSERT_EQ(coarse->evalRefinedUVDirs(0, start, &refined, /*keepChordDir=*/false), ERR_FAILURE);
  EXPECT_DOUBLE_EQ(refined.m_dir[0][0], 1.5);
  // When no alignment with the chord is asked for, the same place yields the true direction along
  // y.
  ASSERT_EQ(coarse->computeRefinedUVDirs(0, start, &refined, false, /*requireAlignment=*/false), ERR_SUCCESS);
  EXPECT_NEAR(mapDir(*coarse, refined, 0).x, 0, 1e-9);
  EXPECT_GT(mapDir(*coarse, refined, 0).y, 0);
}

TEST(EdgeEvaluation, isolinesTellTheDirectionByTheirTravel) {
  Geometry geom{TessEpsCntrl()};
  Edge* const edge = addQuarterCircle(geom, RADIUS, /*isFlipped=*/false);
  for (double const sign : {1, -1}) {
    EdgePntVec refined;
    // After the reversal (2, 0, 0) is the end at t = 1, and the edge arrives there along -y.
    ASSERT_EQ(edge->evalRefinedUVDirs(sign > 0 ? 0 : 1, EdgePnt(UV(RADIUS, 0), UV(0, 0)), &refined, false),
              ERR_SUCCESS);
    for (int const side : {0, 1}) expectNear(mapDir(*edge, refined, side), XYZ(0, sign, 0), 1e-9, "unit direction");
    ASSERT_EQ(edge->reverseParametrization(), ERR_SUCCESS);
  }
}

TEST(EdgeEvaluation, tangentsAreRefinedWhereTwoFacesMeet) {
  Geometry geom{TessEpsCntrl()};
  Edge* const edge = addEllipse(geom, 1, 5);
  double const u = 0.5;
  // This is the derivative of (cos u, sin u, cos u), the ellipse but for its radius. The points
  // spread evenly over an angle of 1, so t = 0.5 is also u = 0.5.
  XYZ expected(-std::sin(u), std::cos(u), -std::sin(u)), dir;
  ASSERT_EQ(expected.unit(), ERR_SUCCESS);
  bool isRefined = false;
  EdgePntVec pntVec;
  for (int const side : {-1, 0, 1}) {
    ASSERT_EQ(edge->evalRefinedDir(0.5, nullptr, side, dir, &pntVec, &isRefined), ERR_SUCCESS);
    EXPECT_TRUE(isRefined);
    expectNear(dir, expected, 1e-6, "refined");
  }
  // A parameter 5e-10 short of the end counts as the end and gives the stored point exactly.
  ASSERT_EQ(edge->evalRefinedDir(0.9999999995, nullptr, -1, dir, &pntVec, &isRefined), ERR_SUCCESS);
  EXPECT_EQ(pntVec.m_pnt[0][0], edge->m_last[0][0]);

  // One surface alone does not fix the curve. The call succeeds all the same and tells through
  // isRefined that the direction is the plain one.
  edge->setFace(0, nullptr);
  ASSERT_EQ(edge->evalRefinedDir(0.5, nullptr, 0, dir, nullptr, &isRefined), ERR_SUCCESS);
  EXPECT_FALSE(isRefined);
  expectNear(dir, expected, 1e-3, "plain");
}

TEST(EdgeEvaluation, pointsForTheGraphicsMoveToBothFaces) {
  Geometry geom{TessEpsCntrl()};
  Edge const* const edge = addEllipse(geom, 1, 5);
  auto const correct = [&](UV& uv0, UV& uv1, double* duv0, double* duv1) {
    return (edge->*getGraphicsHook())(uv0, uv1, duv0, duv1);
  };
  auto const gap = [&](UV const& uv0, UV const& uv1) {
    XYZ pnt0, pnt1;
    edge->getFace(0)->evaluate(uv0, pnt0);
    edge->getFace(1)->evaluate(uv1, pnt1);
    return vecDist(pnt0, pnt1);
  };
  UV duv(1, -RADIUS * std::sin(0.5));
  for (bool const byFirst : {true, false}) {
    // uv0 lies 0.01 too high on the cylinder while uv1 is a stored point, so the two places are
    // 0.01 apart.
    UV uv0(0.5, RADIUS * std::cos(0.5) + 0.01), uv1(edge->getPnt(2)[1]), duv1(edge->getPnt(3)[1]);
    duv1 = duv1 - uv1;
    ASSERT_GT(gap(uv0, uv1), 5e-3);
    // At least one direction is required. The second round below passes only the one on the plane.
    EXPECT_EQ(correct(uv0, uv1, nullptr, nullptr), ERR_BAD_ARGUMENTS);
    EXPECT_EQ(correct(uv0, uv1, byFirst ? &duv.u : nullptr, &duv1.u), ERR_SUCCESS);
    EXPECT_LT(gap(uv0, uv1), 1e-9);
  }
  // A direction is given here but has no length, which is ERR_SINGULAR and not ERR_BAD_ARGUMENTS.
  UV uv0(0.5, 0), uv1(0, 0), alongNormal(0, 0);
  EXPECT_EQ(correct(uv0, uv1, alongNormal, nullptr), ERR_SINGULAR);
}

}
