/*
 * Follows the intersection of two surfaces from a given start in a given direction and checks at
 * which of several candidate ends the walk halts. Several tests share a horizontal plane at height
 * 1 and a cylinder of radius 1, which meet in a unit circle, so that one angle tells the place.
 * Starts and ends are built alike, as parameters on both surfaces with a direction on each, and
 * the direction of an end helps to decide whether it counts. The last test asks instead for the
 * single whole curve through a point.
 */
#include "intersection/surfaceSurface/IntersectSurfacesGivenStartPnt.h"

#include <gtest/gtest.h>

#include <cmath>

#include "intersection/surfaceSurface/IntersectSurfacesThroughPoint.h"
#include "intersection/surfaceSurface/SurfacePairs.h"
#include "pictor/curves/GCurve.h"
#include "pictor/nodes/brep/EdgePnt.h"

namespace {

TessEpsCntrl const TOL;
Plane const LEVEL(X, Y, Z, Z);
CylSurf const UPRIGHT(X, Y, Z, O, 1);

// A point of the circle in which they meet, and a direction round it.
EdgePntVec onCircle(double angle, double sense) {
  EdgePntVec pntVec;
  pntVec.set(EdgePnt(UV(std::cos(angle), std::sin(angle)), UV(angle, 1)), UV(-std::sin(angle), std::cos(angle)) * sense,
             UV(sense, 0));
  return pntVec;
}

TEST(IntersectSurfacesGivenStartPnt, RunsToTheFirstEndThatCounts) {
  Arr<EdgePntVec> ends;
  // From 0.1 upwards the ends come in the order 2.0, 3.0, 5.0 once the inactive one at 1.0 is left
  // out. The end at 2.0 points onwards and so counts only if directions are ignored; the one at
  // 3.0 points back towards the start. The end at 0.1 coincides with the start and is not to be
  // taken in any case.
  for (auto const& [angle, sense] :
       {std::pair(5.0, -1.0), {1.0, -1.0}, {0.1, -1.0}, {2.0, 1.0}, {3.0, -1.0}, {0.05, 1.0}})
    ends.append(onCircle(angle, sense));
  Arr<bool> active(6);
  for (int i = 0; i < 6; ++i) active[i] = i != 1;
  struct {
    char const* name;
    double sense;
    bool ignoreDirs;
    int end;
    double change;  // of the angle
  } const cases[] = {{"first with a direction back", 1, false, 4, 2.9},
                     {"first of any direction", 1, true, 3, 1.9},
                     {"the other way, back and all round", -1, false, 5, -0.05},
                     {"the other way", -1, true, 5, -0.05}};
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    Arr<EdgePnt> pnts;
    int end = -1;
    bool isArc = false;
    ASSERT_EQ(intersectSurfacesGivenStartPnt(&LEVEL, &UPRIGHT, onCircle(0.1, c.sense), ends, &active, c.ignoreDirs,
                                             false, false, TOL, &pnts, &end, &isArc),
              ERR_SUCCESS);
    EXPECT_EQ(end, c.end);
    EXPECT_TRUE(isArc);
    ASSERT_GE(pnts.size(), 2);
    // The cylinder's own parameter is the angle, so the difference shows the way round as well as
    // the distance: 3.0 - 0.1 = 2.9 forwards, 0.05 - 0.1 = -0.05 backwards.
    EXPECT_NEAR(pnts.back()[1][0] - 0.1, c.change, 1e-9);
  }
}

// The end lies just behind the start, a turn away: the angle goes on through the seam.
TEST(IntersectSurfacesGivenStartPnt, GoesAllRound) {
  Arr<EdgePntVec> ends;
  ends.append(onCircle(0.05, -1));
  Arr<EdgePnt> pnts;
  ASSERT_EQ(intersectSurfacesGivenStartPnt(&LEVEL, &UPRIGHT, onCircle(0.1, 1), ends, nullptr, false, false, false, TOL,
                                           &pnts),
            ERR_SUCCESS);
  // The way is TWO_PI - 0.05 = 6.233 long and must be cut into even steps. A jump back by a whole
  // turn at the seam would show up here as one large negative step.
  for (int i = 1; i < pnts.size(); ++i) EXPECT_NEAR(pnts[i][1][0] - pnts[i - 1][1][0], 6.233 / (pnts.size() - 1), 1e-3);
  EXPECT_NEAR(pnts.back()[1][0], 0.05 + TWO_PI, 1e-9);
}

// At the apex of a cone two lines of the plane cross.
TEST(IntersectSurfacesGivenStartPnt, LeavesACrossingInTheRightDirection) {
  ConeSurf const cone(X, Y, Z, O, 0.6);
  Plane const upright(X, Z, -Y, O);
  // The angle picks the ruling, 0 on the side of X and PI on the other, and v is the distance from
  // the apex. With v = 0 both rulings give the same place, so at the start only the direction
  // tells them apart.
  auto const onLine = [&](double angle, double v, double sense) {
    EdgePntVec pntVec;
    XYZ const pnt = XYZ(std::cos(angle) * std::sin(0.6), 0, std::cos(0.6)) * v;
    pntVec.set(EdgePnt(UV(angle, v), UV(pnt.x, pnt.z)), UV(0, sense), UV(std::cos(angle), 1) * sense);
    return pntVec;
  };
  struct {
    double angle, senseOfFirstEnd;
    int end;
  } const cases[] = {{0, -1, 0}, {PI, -1, 1}, {0, 0, 1}};  // an end without a direction leaves the other one
  for (auto const& c : cases) {
    Arr<EdgePntVec> ends;
    ends.append(onLine(0, 2, c.senseOfFirstEnd));
    ends.append(onLine(PI, 2, -1));
    Arr<EdgePnt> pnts;
    int end = -1;
    ASSERT_EQ(intersectSurfacesGivenStartPnt(&cone, &upright, onLine(c.angle, 0, 1), ends, nullptr, false, false, false,
                                             TOL, &pnts, &end),
              ERR_SUCCESS);
    EXPECT_EQ(end, c.end);
  }
}

// Nearly along the axis, where the parameter of the ellipse hardly changes.
TEST(IntersectSurfacesGivenStartPnt, RunsToTheNearEndOfAVeryLongEllipse) {
  // The plane cuts the cylinder in an ellipse that reaches 1 / 4e-9 = 2.5e8 up the axis. Climbing
  // by 0.2 changes its parameter by only about 0.2 * 4e-9 = 8e-10, so nearness cannot be judged by
  // the parameter alone.
  double const slope = 4e-9;
  Plane const steep(XYZ(0, 1, slope), O);
  auto const at = [&](double angle, double z) {
    XYZ const pnt(std::cos(angle), std::sin(angle), z);
    EdgePntVec pntVec;
    UV uv[2], dir[2];
    Surface const* const surfaces[] = {&steep, &UPRIGHT};
    for (int i : {0, 1}) {
      EXPECT_EQ(surfaces[i]->projectPntToSurf(pnt, uv[i]), ERR_SUCCESS);
      EXPECT_EQ(surfaces[i]->projectVec(uv[i], Z, dir[i]), ERR_SUCCESS);
    }
    pntVec.set(EdgePnt(uv[0], uv[1]), dir[0], dir[1]);
    return pntVec;
  };
  Arr<EdgePntVec> ends;
  // This end is at the same height but on the opposite side of the cylinder, almost half the
  // ellipse away. It is listed first, so that picking the first entry would fail.
  ends.append(at(PI, 0.2));
  ends.append(at(0, 0.2));
  Arr<EdgePnt> pnts;
  int end = -1;
  ASSERT_EQ(
      intersectSurfacesGivenStartPnt(&steep, &UPRIGHT, at(0, 0), ends, nullptr, true, false, false, TOL, &pnts, &end),
      ERR_SUCCESS);
  EXPECT_EQ(end, 1);
}

TEST(IntersectSurfacesGivenStartPnt, StaysWithinTheEnvelope) {
  Arr<EdgePntVec> ends;
  ends.append(onCircle(3, -1));
  Arr<EdgePnt> pnts;
  // The shared cylinder is constant, so a copy takes the envelopes.
  Owner<Surface> const part = UPRIGHT.copySurface();
  struct {
    double lo, hi;
    // The walk goes from angle 0.1 to 3. Up to 4 there is room for it, up to 2 it would have to
    // leave the envelope before the end, and from 1 on the start itself is outside, which is
    // reported as a bad argument and not as a failed search.
    Err err;
  } const cases[] = {{0, 4, ERR_SUCCESS}, {0, 2, ERR_FAILURE}, {1, 4, ERR_BAD_ARGUMENTS}};
  for (auto const& c : cases) {
    double const corners[2][2] = {{c.lo, 0}, {c.hi, 4}};
    part->setEnvelope(Envelope(corners));
    EXPECT_EQ(intersectSurfacesGivenStartPnt(&LEVEL, part.get(), onCircle(0.1, 1), ends, nullptr, false, true, true,
                                             TOL, &pnts),
              c.err)
        << c.lo << ' ' << c.hi;
  }
}

TEST(IntersectSurfacesThroughPoint, OneCurveOnly) {
  ConeSurf const cone(X, Y, Z, O, 0.5);
  Plane const section(Y, O);
  XYZ const onRuling(std::sin(0.5), 0, std::cos(0.5));
  Owner<GCurve> curve;
  double param = 0;
  // The plane holds the cone's axis, so two rulings cross at the apex and the point alone does not
  // settle which is meant. A second point on one ruling does.
  EXPECT_EQ(intersectSurfacesThroughPoint(&cone, &section, O, TOL, true, &curve), ERR_FAILURE);
  EXPECT_FALSE(curve);
  ASSERT_EQ(intersectSurfacesThroughPoint(&cone, &section, O, TOL, true, &curve, &param, &onRuling), ERR_SUCCESS);
  EXPECT_EQ(curve->curveType(), 1);
  XYZ pnt;
  curve->evaluate(false, param, pnt);
  EXPECT_LT(pnt.length(), 1e-9);
  // Y lies one unit off the section plane, so no common curve passes through it.
  EXPECT_EQ(intersectSurfacesThroughPoint(&cone, &section, Y, TOL, true, &curve), ERR_FAILURE);
}

}
