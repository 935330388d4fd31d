/*
 * Checks how surfaces behave where one side of their grid shrinks to a point. Cones, and half
 * discs made as flat cones, are built with the tip at the first or last line of u or v, so that
 * each check runs for the possible places of the tip. The checks find the tip, project points and
 * curves onto it, build the tangent cone there and cut it with planes. At the tip many parameters
 * share one point, so they look mainly at which parameter is chosen.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/projection/CurveOnSurfaceProjection.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/hermite/HermiteSurf.h"

namespace {

// A cone about z with its apex at the origin, closed or half of one. Its tip is the first or the last of the lines across u
// (0) or v (1).
struct Cone {
  // Index of the parameter that runs from ring to ring; the other one, 1 - across, runs around the
  // cone.
  int across;
  bool atEnd, closed;
  int numRings;  // the tip included
  Owner<HermiteSurf> surface;
  double tip = 0;  // its parameter across
  double slope = 1;

  // Fills surface and tip from the other members, which have to be set before, slope included.
  void make() {
    // A closed cone has 8 points around but 9 parameters, the last of which closes the period. The
    // half cone has 9 of both.
    int const numAngles = closed ? 8 : 9, numParams[2] = {9, numRings};
    Arr<double> params[2];
    for (int i = 0; i < numParams[0]; ++i) params[0].append(i);
    for (int i = 0; i < numParams[1]; ++i) params[1].append(i);
    auto const at = [&](int angle, int ring) {
      // Radii grow by 1 from the tip on. With four rings and the tip at the end, rings 0 to 3 get
      // the radii 3, 2, 1, 0. A step of the angle is 45 degrees on the closed cone and 22.5 on the
      // half one.
      double const turn = angle * (closed ? TWO_PI : PI) / 8, radius = atEnd ? numRings - 1 - ring : ring;
      return XYZ(radius * std::cos(turn), radius * std::sin(turn), slope * radius);
    };
    Arr<XYZ> pnts;
    int const counts[2] = {across == 1 ? numAngles : numRings, across == 1 ? numRings : numAngles};
    // The grid is listed with u fastest, so the meaning of i and j swaps with the direction
    // across.
    for (int j = 0; j < counts[1]; ++j)
      for (int i = 0; i < counts[0]; ++i) pnts.append(across == 1 ? at(i, j) : at(j, i));
    surface = HermiteSurf::create(numParams[1 - across], numParams[across], pnts, closed && across == 1,
                                  closed && across == 0, params[1 - across], params[across], {}, {}, {}, {});
    tip = atEnd ? numRings - 1 : 0;
  }
  // Puts an angle and a ring, both in parameter units, in the order of u and v. Tests written with
  // it hold for both layouts.
  UV place(double angle, double ring) const { return across == 1 ? UV(angle, ring) : UV(ring, angle); }
};

template <class Check>
void forAllCones(Check check) {
  // Sixteen cones: two values for each of the four choices. With two rings the tip and the rim are
  // the only ones.
  for (int across = 0; across < 2; ++across)
    for (bool const atEnd : {false, true})
      for (bool const closed : {false, true})
        for (int const numRings : {2, 4}) {
          SCOPED_TRACE(testing::Message() << across << atEnd << closed << numRings);
          Cone cone{across, atEnd, closed, numRings, nullptr};
          cone.make();
          check(cone);
        }
}

TEST(HermiteSurfSingularitiesTest, FindsTheTip) {
  forAllCones([](Cone const& cone) {
    bool found = false;
    Arr<UV> pnts;
    ASSERT_EQ(cone.surface->findSingularities(&found, &pnts), ERR_SUCCESS);
    ASSERT_TRUE(found && pnts.size() == 2);
    // The tip is reported as the two ends of its line in the domain, even on the closed cone,
    // where angles 0 and 8 are the same ruling.
    EXPECT_TRUE(pnts[0] == cone.place(0, cone.tip) && pnts[1] == cone.place(8, cone.tip));

    // Where the envelope reaches the tip too, its own corners count.
    double const rings[2] = {0, double(cone.numRings - 1)};
    cone.surface->setEnvelope(Envelope(cone.place(2, rings[0]), cone.place(5, rings[1])));
    ASSERT_EQ(cone.surface->findSingularities(&found, &pnts), ERR_SUCCESS);
    ASSERT_EQ(pnts.size(), 2);
    EXPECT_TRUE(pnts[0] == cone.place(2, cone.tip) && pnts[1] == cone.place(5, cone.tip));
  });
}

// Just beside it, two edges that meet there would end in different places.
TEST(HermiteSurfSingularitiesTest, ProjectionsOntoTheTipEndOnItsLine) {
  forAllCones([](Cone const& cone) {
    for (double const angle : {0.3, 2.0, 5.5}) {
      UV uv;
      // The point is the apex itself, and the guess starts off the tip's line. ERR_SINGULAR is the
      // expected answer and still comes with a usable uv.
      EXPECT_EQ(cone.surface->projectPntToSurfwGuess(XYZ(), uv, /*dist=*/nullptr, cone.place(angle, 0.4)),
                ERR_SINGULAR);
      // Compared without a tolerance: the parameter has to be the line's own.
      EXPECT_EQ(uv[cone.across], cone.tip);
    }
  });
}

TEST(HermiteSurfSingularitiesTest, TangentConeRunsThroughTheFirstRing) {
  forAllCones([](Cone const& cone) {
    XYZ apex;
    Owner<GHermiteSpline> generator;
    int dir = -1;
    TrfParam map;
    // Starts with the wrong value, so the check below fails unless the call writes it.
    bool atStart = cone.atEnd;
    ASSERT_EQ(cone.surface->computeTangentConeGeneratorAtSingularPnt(cone.place(3, cone.tip), &apex, &generator, &dir,
                                                                     &map, &atStart),
              ERR_SUCCESS);
    EXPECT_TRUE(apex.isZero() && dir == 1 - cone.across && atStart == !cone.atEnd);
    XYZ onGenerator, onRing;
    // The generator shares the angle parameter with the surface, and passes through the ring one
    // step from the tip.
    generator->evaluate(false, 3, onGenerator);
    cone.surface->evaluate(cone.place(3, cone.atEnd ? cone.tip - 1 : 1), onRing);
    EXPECT_LT(vecDist(onGenerator, onRing), 1e-9);
    EXPECT_EQ(generator->isPeriodic(), cone.closed);
    // At ring 0.5 the surface isn't singular, so there is no tangent cone to ask for.
    EXPECT_EQ(cone.surface->computeTangentConeGeneratorAtSingularPnt(cone.place(3, 0.5), &apex, &generator, &dir, &map),
              ERR_NOT_APPLICABLE);
  });
}

TEST(HermiteSurfSingularitiesTest, PlanesCutTheTangentConeIntoBranches) {
  struct {
    char const* name;
    Plane plane;
    // The half cone runs from the x axis over y to the negative x axis. The plane y = 0 holds both
    // its borders, x = 0 cuts it once, and z = 0 touches the cone at the apex only.
    int numBranches[2];  // of the half cone and of the closed one
  } const cases[] = {{"across the seam", Plane(XYZ(0, 1, 0), XYZ()), {2, 2}},
                     {"elsewhere", Plane(XYZ(1, 0, 0), XYZ()), {1, 2}},
                     {"beside", Plane(XYZ(0, 0, 1), XYZ()), {0, 0}}};
  forAllCones([&](Cone const& cone) {
    for (auto const& c : cases) {
      Arr<EdgePntVec> branches;
      UV const tip = cone.place(3, cone.tip);
      ASSERT_EQ(cone.surface->intersectTangentConeWithPlane(tip, &c.plane, &branches), ERR_SUCCESS) << c.name;
      EXPECT_EQ(branches.size(), c.numBranches[cone.closed]) << c.name;
      for (EdgePntVec const& branch : branches) {
        XYZ onSurface, onPlane, next;
        // Each branch has a place and a direction in the parameters of both surfaces. In space the
        // two directions must be the same vector.
        EXPECT_EQ(cone.surface->evaluateVec(branch.m_pnt[0], branch.m_dir[0], onSurface), ERR_SUCCESS);
        EXPECT_EQ(c.plane.evaluateVec(branch.m_pnt[1], branch.m_dir[1], onPlane), ERR_SUCCESS);
        EXPECT_LT(vecDist(onSurface, onPlane), 1e-6) << c.name;
        // With slope 1 the height equals the radius, so half a step along a branch must climb by
        // about half a ring.
        cone.surface->evaluate(UV(branch.m_pnt[0]) + UV(branch.m_dir[0]) * 0.5, next);
        EXPECT_GT(next.z, 0.4) << c.name;  // into the surface
      }
    }
  });
}

TEST(HermiteSurfSingularitiesTest, SilhouettesLeaveTheTipAcrossItsSide) {
  forAllCones([](Cone const& cone) {
    UV uvDir;
    ASSERT_EQ(cone.surface->findSilhouetteDir(XYZ(1, 0, 0), cone.place(4, cone.tip), uvDir), ERR_SUCCESS);
    // The step across is positive even where the tip is at the end, so it names a line and not the
    // way into the surface.
    EXPECT_TRUE(uvDir == cone.place(0, 1));
  });
}

TEST(HermiteSurfSingularitiesTest, CurvesLeaveTheTipAlongTheirRuling) {
  forAllCones([](Cone const& cone) {
    XYZ onRing;
    cone.surface->evaluate(cone.place(3, cone.atEnd ? cone.tip - 1 : 1), onRing);
    UV uv, deriv;
    // The search starts at angle 1, but the line leaves the tip towards angle 3. Since the point
    // is the same for each angle, only the line's direction can lead to the right one.
    ASSERT_EQ(projectCrvDerivToSurfAtCrvPnt(cone.surface.get(), cone.place(1, cone.tip),
                                            std::make_unique<GLine>(XYZ(), onRing).get(), 0, uv, deriv),
              ERR_SUCCESS);
    EXPECT_LT(vecDist2d(uv, cone.place(3, cone.tip)), 1e-6);
    EXPECT_NEAR(deriv[1 - cone.across], 0, 1e-9);
    // The derivative points into the surface: up from a tip at the start, down from one at the
    // end.
    EXPECT_EQ(deriv[cone.across] > 0, !cone.atEnd);
  });
}

// In half a disc, as at the pole of half a dome, the first ruling and the last have one line.
TEST(HermiteSurfSingularitiesTest, CurvesLeaveTheMiddleOfAStraightSideAlongTheirOwnRuling) {
  for (int const across : {0, 1})
    for (bool const atEnd : {false, true}) {
      Cone disc{across, atEnd, /*closed=*/false, /*numRings=*/4, nullptr};
      // Has to come before make(), which bakes the slope into the points. At 0 the half cone
      // becomes flat.
      disc.slope = 0;
      disc.make();
      // Angles 0 and 8 lie on one straight line with opposite directions. Comparing lines without
      // their sense would confuse them, so the start is also placed at the opposite end.
      for (double const angle : {0, 3, 8})
        for (double const startAngle : {0, 5, 8}) {
          XYZ onRing;
          disc.surface->evaluate(disc.place(angle, atEnd ? disc.tip - 1 : 1), onRing);
          UV uv;
          ASSERT_EQ(projectCrvDerivToSurfAtCrvPnt(disc.surface.get(), disc.place(startAngle, disc.tip),
                                                  std::make_unique<GLine>(XYZ(), onRing).get(), 0, uv),
                    ERR_SUCCESS);
          EXPECT_LT(vecDist2d(uv, disc.place(angle, disc.tip)), 1e-6) << across << atEnd << angle << startAngle;
        }
    }
}

}
