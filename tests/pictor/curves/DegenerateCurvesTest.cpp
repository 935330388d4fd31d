// Curves and arguments at the edge of what they can be.
#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), BAD(NAN, 0, 0);

Trf scaling(double x, double y, double z) { return Trf(XYZ(x, 0, 0), XYZ(0, y, 0), XYZ(0, 0, z), XYZ()); }

TEST(GLine, segmentWithoutLengthKeepsADirection) {
  GLine line(XYZ(1, 1, 1), XYZ(1, 4, 1));
  // Equal ends give no direction, so the one from the constructor, (0, 3, 0) made a unit vector,
  // has to survive.
  ASSERT_EQ(line.setEnds(XYZ(2, 2, 2), XYZ(2, 2, 2)), ERR_SUCCESS);
  EXPECT_EQ(XYZ(line.getVec()), Y);
  EXPECT_EQ(line.approxLength(), 0);
  EXPECT_TRUE(line.isDegenerate(0));
  double t = 0;
  bool singular = true;
  // The foot isn't held between the ends: from (2, 2, 2) to (5, 5, 2) is (3, 3, 0), whose part
  // along Y is 3, although the segment has no length.
  EXPECT_EQ(line.projectPoint(XYZ(5, 5, 2), nullptr, &t), ERR_SUCCESS);
  EXPECT_EQ(t, 3);
  EXPECT_EQ(line.findSingularitiesAndSelfIntersections(&singular, nullptr), ERR_SINGULAR);
  EXPECT_FALSE(singular);

  ASSERT_EQ(line.setEnd(1, XYZ(2, 2, 5)), ERR_SUCCESS);
  EXPECT_EQ(XYZ(line.getVec()), Z);
  EXPECT_EQ(line.getEndParam(1), 3);
}

TEST(GLine, refusedChangesLeaveItAlone) {
  GLine line(XYZ(1, 0, 0), XYZ(3, 0, 0));
  Err err = ERR_SUCCESS;
  EXPECT_EQ(line.changeVec(XYZ(0, 1e-10, 0)), ERR_SINGULAR);
  EXPECT_EQ(line.changeVec(BAD), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(line.setEnds(XYZ(), BAD), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(line.move(BAD), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(line.transform(scaling(0, 1, 1)), ERR_SINGULAR);
  EXPECT_EQ(line.transform(scaling(NAN, 1, 1)), ERR_BAD_ARGUMENTS);
  EXPECT_FALSE(line.offset(1, X, &err));
  EXPECT_EQ(err, ERR_BAD_ARGUMENTS);
  XYZ ends[2];
  line.getEnds(ends[0], ends[1]);
  EXPECT_EQ(ends[0], X);
  EXPECT_EQ(ends[1], XYZ(3, 0, 0));
}

TEST(GArc, pointOnTheAxisIsEquallyFarFromAll) {
  double const range[2] = {1, 3};
  GArc const arc(XYZ(), 3, X, Y, range);
  double t = 0, dist = 0;
  bool inside = false;
  XYZ foot;
  // From height 4 above the centre each point of the arc is sqrt(9 + 16) = 5 away. ERR_SINGULAR
  // tells that the foot isn't unique, yet the outputs are filled, with the lower bound, 1, as the
  // parameter.
  EXPECT_EQ(arc.projectPoint(XYZ(0, 0, 4), foot, &t, false, &dist, &inside), ERR_SINGULAR);
  EXPECT_EQ(t, 1);
  EXPECT_EQ(dist, 5);
  EXPECT_TRUE(inside);
  EXPECT_EQ(foot, XYZ(3 * std::cos(1), 3 * std::sin(1), 0));
  EXPECT_EQ(arc.invertPoint(XYZ(0, 0, 4), &t), ERR_SUCCESS);
}

TEST(GArc, refusedChangesLeaveItAlone) {
  GArc arc(XYZ(1, 0, 0), 3, X, Y);
  EXPECT_EQ(arc.setVecs(X, X), ERR_SINGULAR);
  EXPECT_EQ(arc.setVecs(BAD, Y), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(arc.transform(scaling(2, 1, 1)), ERR_FAILURE);
  EXPECT_EQ(arc.transform(scaling(0, 0, 0)), ERR_FAILURE);
  EXPECT_EQ(arc.transform(scaling(NAN, 1, 1)), ERR_FAILURE);
  // An offset along the arc's normal Z adds to the radius and one along -Z subtracts, so the first
  // two rows both give 3 - 3 = 0. The third normal isn't parallel to the arc's axis.
  struct {
    double dist;
    XYZ normal;
    Err err;
  } const offsets[] = {
      {-3, Z, ERR_SINGULAR}, {3, -Z, ERR_SINGULAR}, {1, XYZ(0, 1, 1), ERR_BAD_ARGUMENTS}, {NAN, Z, ERR_BAD_ARGUMENTS}};
  for (auto const& offset : offsets) {
    Err err = ERR_SUCCESS;
    EXPECT_FALSE(arc.offset(offset.dist, offset.normal, &err));
    EXPECT_EQ(err, offset.err);
  }
  XYZ x, y, normal, centre;
  arc.getVecs(x, y, normal, centre);
  EXPECT_TRUE(x == X && y == Y && normal == Z && centre == X);
  EXPECT_EQ(arc.getRadius(), 3);
}

TEST(GArc, radiiAreNeverNegative) {
  DbgReportCapture reports;
  // A radius below zero by mere rounding becomes zero without a report; -2 is reported once and
  // then becomes zero too.
  EXPECT_EQ(GArc(XYZ(), -5e-10, X, Y).getRadius(), 0);
  EXPECT_EQ(reports.get().size(), 0);
  GArc const point(XYZ(1, 2, 3), -2, X, Y);
  EXPECT_EQ(reports.count("Negative radius for GArc."), 1);
  XYZ p, tangent(1, 1, 1);
  point.evaluate(false, 1, p, nullptr, nullptr, tangent);
  EXPECT_EQ(p, XYZ(1, 2, 3));
  EXPECT_EQ(tangent, XYZ());
  EXPECT_EQ(point.projectPoint(XYZ(), nullptr, nullptr), ERR_SINGULAR);
}

TEST(GArc, directionsAreMadeAFrame) {
  // The first vector gives the normal and the second loses its part along it: (2, 0, 7) becomes
  // (2, 0, 0), then X. In noX nothing is left, so a perpendicular to Z is chosen instead.
  GArc const slanted(XYZ(), XYZ(0, 0, 5), XYZ(2, 0, 7), 1), noX(XYZ(), Z, Z, 1);
  XYZ x, y, normal;
  slanted.getVecs(x, y, normal, nullptr);
  EXPECT_TRUE(almostEqual(x, X) && almostEqual(y, Y) && almostEqual(normal, Z));
  noX.getVecs(x, y, normal, nullptr);
  EXPECT_TRUE(almostEqual(normal, Z) && almostEqual(x, getOrientedOrthoVecFrom(Z)));
}

TEST(GEllipse, nearestPointNearTheAxesAndTheEvolute) {
  for (double const ry : {4.0 - 1e-7, 2.5, 0.1, 1e-6, 0.0}) {
    for (bool const upright : {false, true}) {
      // Both describe the same curve; the upright one has its long axis second, so the same points
      // test both orders of the radii.
      GEllipse const ellipse = upright ? GEllipse(XYZ(), ry, 4, Y, -X) : GEllipse(XYZ(), 4, ry, X, Y);
      // The evolute's cusp on the long axis, for example (16 - 6.25) / 4 = 2.4375 for a width of
      // 2.5. From there outwards the tip is nearest; further in, two points tie.
      double const evolute = (16 - ry * ry) / 4;
      for (double const x : {0.0, 1e-9, 1.0, evolute, evolute + 1e-9, 4.0, 30.0}) {
        for (double const y : {0.0, 1e-17, 1e-9, 0.05, ry, 20.0}) {
          XYZ const pnt(x, -y, 1);
          double t, dist, best = 1e30;
          Err const err = ellipse.projectPoint(pnt, nullptr, &t, false, &dist);
          ASSERT_EQ(err, ERR_SUCCESS);
          for (int i = 0; i < 2000; ++i) {
            XYZ p;
            ellipse.evaluate(false, i * TWO_PI / 2000, p);
            // Samples lie on the curve, so none can be nearer than the true foot; a smaller best
            // means that a wrong extremum was chosen.
            best = std::min(best, vecDist(p, pnt));
          }
          EXPECT_LE(dist, best + 1e-12) << ry << ' ' << x << ' ' << y;
          XYZ p, d1;
          ellipse.evaluate(false, t, p, d1);
          EXPECT_NEAR(vecDot(p - pnt, d1), 0, 1e-10) << ry << ' ' << x << ' ' << y;
        }
      }
    }
  }
  double t;
  GEllipse const ellipse(XYZ(), 4, 2, X, Y), circle(XYZ(), 2, 2, X, Y);
  // The centre has two nearest points here, at HALF_PI and 3 * HALF_PI, which is a tie but no
  // error. On the circle infinitely many points tie, which is one.
  EXPECT_EQ(ellipse.projectPoint(XYZ(), nullptr, &t), ERR_SUCCESS);
  EXPECT_NEAR(t, HALF_PI, 1e-12);  // the smaller of two
  EXPECT_EQ(circle.projectPoint(XYZ(), nullptr, &t), ERR_SINGULAR);
}

TEST(GEllipse, withoutWidthItTurnsBackAtItsTips) {
  double const range[2] = {0, 4};
  GEllipse const flat(XYZ(), 3, 0, X, Y, range);
  bool singular = false, selfIntersects = false;
  Arr<double> params;
  // The derivative -3 sin(t) vanishes at 0 and PI, both within the bounds. Past PI the curve runs
  // back over itself, which counts as a self-intersection.
  EXPECT_EQ(flat.findSingularitiesAndSelfIntersections(&singular, &selfIntersects, &params), ERR_SUCCESS);
  EXPECT_TRUE(singular && selfIntersects);
  ASSERT_EQ(params.size(), 2);
  EXPECT_DOUBLE_EQ(params[1], PI);
  EXPECT_NEAR(flat.approxLength(), 6 + 3 * (1 + std::cos(4)), 1e-9);

  XYZ away, towards;
  GEllipse half = flat;
  half.boundCurve(0, PI);
  // The derivative is zero at both tips, so the tangent has to come from the side inside the
  // bounds. This half runs from 3 to -3, hence -X twice.
  half.evaluate(false, 0, nullptr, nullptr, nullptr, away);
  half.evaluate(false, PI, nullptr, nullptr, nullptr, towards);
  EXPECT_TRUE(almostEqual(away, -X) && almostEqual(towards, -X));
  AffineSpan span;
  EXPECT_EQ(half.findAffineSpan(&span), ERR_SUCCESS);
  EXPECT_EQ(span.dimension(), 1);
}

TEST(GCylindricalHelix, createRefusesWhatIsNoHelix) {
  using H = GCylindricalHelix;
  EXPECT_FALSE(H::create(XYZ(), X, Z, -1, 1, 0, 1));
  EXPECT_FALSE(H::create(XYZ(), Z, Z, 1, 1, 0, 1));
  EXPECT_FALSE(H::create(XYZ(), X, XYZ(), 1, 1, 0, 1));
  EXPECT_FALSE(H::create(XYZ(), X, Z, 1, 1, 1, 1 + 5e-10));
  EXPECT_FALSE(H::create(XYZ(), X, Z, 1, NAN, 0, 1));
  // The transform may neither scale nor mirror; the second one keeps lengths but would turn a
  // right-handed helix into a left-handed one.
  EXPECT_FALSE(H::create(1, 0, 1, 0, 1, scaling(2, 2, 2)));
  EXPECT_FALSE(H::create(1, 0, 1, 0, 1, scaling(1, 1, -1)));
  EXPECT_FALSE(H::create(XYZ(), Z, XYZ(0, 0, 5), 1));
}

TEST(GCylindricalHelix, descendingAnglesRunDownwards) {
  Owner<GCylindricalHelix> const up = GCylindricalHelix::create(XYZ(), XYZ(1, 0, 3), Z, 2, 0.5, -1, 6);
  // Falling angles give the same curve run backwards. They are negated, so that the parameters
  // still rise: from -6 to 1 instead of falling from 6 to -1.
  Owner<GCylindricalHelix> const down = GCylindricalHelix::create(XYZ(), XYZ(1, 0, 3), Z, 2, 0.5, 6, -1);
  for (double const share : {0.0, 0.3, 1.0}) {
    XYZ p, q;
    up->evaluate(true, share, p);
    down->evaluate(true, 1 - share, q);
    EXPECT_LT(vecDist(p, q), 1e-12);
  }
  EXPECT_EQ(down->getEndParam(0), -6);
  EXPECT_GT(down->getRise(), 0);  // still right-handed
  EXPECT_GT(down->torsion(0), 0);
  double height = 0;
  EXPECT_EQ(down->computeHeight(&height), ERR_SUCCESS);
  EXPECT_EQ(height, 3.5);

  Owner<GCylindricalHelix> const through = GCylindricalHelix::create(XYZ(0, 0, 9), Z, XYZ(0, 2, 1), 0.5);
  XYZ start;
  through->evaluate(false, 0, start);
  EXPECT_LT(vecDist(start, XYZ(0, 2, 1)), 1e-12);
  EXPECT_EQ(through->computeHeight(&height), ERR_FAILURE);
}

TEST(GCylindricalHelix, nearestTurnWins) {
  // Flat, common and steep: the nearest point of the infinite helix among all its turns.
  for (double const rise : {0.01, 0.4, 30.0}) {
    Owner<GCylindricalHelix> const helix = GCylindricalHelix::create(XYZ(), X, Z, 2, rise, -40, 40);
    for (double const rho : {0.0, 0.5, 2.0, 9.0}) {
      for (double const z : {0.0, 0.3, 1.1}) {
        XYZ const pnt(rho * std::cos(2), rho * std::sin(2), z);
        double dist, best = 1e30;
        ASSERT_EQ(helix->projectPoint(pnt, nullptr, nullptr, false, &dist), ERR_SUCCESS);
        // Steps of 0.001 radian over the bounds. For rise 0.01 they reach a height of just 0.4, so
        // for z = 1.1 they limit the distance from above and no more.
        for (int i = -40000; i <= 40000; ++i) {
          XYZ p;
          helix->evaluate(false, i * 1e-3, p);
          best = std::min(best, vecDist(p, pnt));
        }
        EXPECT_LE(dist, best + 1e-12) << rise << ' ' << rho << ' ' << z;
      }
    }
  }
}

}
