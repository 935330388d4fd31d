/*
 * Spreads the points of a traced curve evenly and checks both the spacing and what the curve keeps
 * of its shape. One group works in the parameters of a single plane, where parameters equal
 * lengths and results can be read off directly; the last test uses a cylinder and a plane, whose
 * new points must be refined onto both.
 */
#include "intersection/surfaceSurface/IntersectionSpacing.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "intersection/surfaceSurface/SurfacePairs.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/brep/EdgePnt.h"

namespace {

Plane const GROUND(X, Y, Z, O);

// Only the side on the plane is filled, the other surface is absent.
Arr<EdgePnt> spread(std::vector<UV> const& uvs, bool adjustCount) {
  Arr<EdgePnt> in, out;
  for (UV const& uv : uvs) in.append(EdgePnt(uv, nullptr));
  EXPECT_FALSE(uniformizeIsolinePnts(&GROUND, in, &out, adjustCount, false));
  return out;
}

TEST(IntersectionSpacing, StepsAreOfOneLength) {
  Arr<EdgePnt> const pnts = spread({{0, 0}, {1, 0}, {3, 0}}, false);
  ASSERT_EQ(pnts.size(), 3);
  // The whole length 3 is shared by two steps, so the middle point moves from 1 to 1.5 while the
  // last one stays exactly where it was.
  EXPECT_NEAR(pnts[1][0][0], 1.5, 1e-12);
  EXPECT_EQ(pnts[2][0][0], 3);
}

TEST(IntersectionSpacing, StraightTracesGetFewPoints) {
  std::vector<UV> uvs;
  for (int i = 0; i < 100; ++i) uvs.push_back({i * 0.1, i * 0.2});
  EXPECT_LE(spread(uvs, true).size(), 10);
  EXPECT_EQ(spread(uvs, false).size(), 100);
  // A trace that is short already keeps its count, even when adjusting is allowed.
  uvs.resize(8);
  EXPECT_EQ(spread(uvs, true).size(), 8);
}

// Long steps along the legs and short ones round the corner are no model for even steps.
TEST(IntersectionSpacing, BendsKeepTheirShape) {
  std::vector<UV> uvs;
  for (int i = 0; i < 10; ++i) uvs.push_back({-2.5 + i * 0.25, 0});
  // The corner is an arc of radius 0.1 and length 0.157. The 31 points spread evenly over 5.157
  // would be 0.172 apart, longer than the whole arc, and a chord could cut the corner.
  for (int i = 0; i <= 10; ++i)
    uvs.push_back({0.1 * std::sin(i * HALF_PI / 10), 0.1 - 0.1 * std::cos(i * HALF_PI / 10)});
  for (int i = 1; i <= 10; ++i) uvs.push_back({0.1, 0.1 + i * 0.25});
  Arr<EdgePnt> const pnts = spread(uvs, true);
  for (UV const& uv : uvs) {
    double nearest = 1;
    for (int i = 1; i < pnts.size(); ++i) {
      double t, dist = 1;
      GLine const chord(XYZ(pnts[i - 1][0][0], pnts[i - 1][0][1], 0), XYZ(pnts[i][0][0], pnts[i][0][1], 0));
      EXPECT_EQ(chord.invertPoint(XYZ(uv.u, uv.v, 0), &t, &dist), ERR_SUCCESS);
      nearest = std::min(nearest, dist);
    }
    EXPECT_LT(nearest, TessEpsCntrl().getTessTol());
  }
}

// What lies between two points of a circle is no point of the cylinder and the plane until it is refined.
TEST(IntersectionSpacing, NewPointsLieOnBothSurfaces) {
  CylSurf const cylinder(X, Y, Z, O, 2);
  Plane const slope(XYZ(0.6, 0, 0.8), O);
  Arr<EdgePnt> in, out;
  for (double const u : {0.0, 0.5, 0.7, 1.5}) {
    EdgePnt& pnt = in.extend();
    // On the plane z = -0.75 * x, and x = 2 * cos(u), hence the height -1.5 * cos(u).
    pnt.set(0, UV(u, -1.5 * std::cos(u)));
    XYZ place;
    cylinder.evaluate(pnt[0], place);
    EXPECT_EQ(slope.projectPntToSurf(place, pnt[1]), ERR_SUCCESS);
  }
  ASSERT_EQ(uniformizeSurfIntPnts(&cylinder, &slope, in, &out, false, false), ERR_SUCCESS);
  ASSERT_EQ(out.size(), 4);
  for (int i = 0; i < 4; ++i) {
    XYZ place, other, before;
    cylinder.evaluate(out[i][0], place);
    slope.evaluate(out[i][1], other);
    EXPECT_LT(vecDist(place, other), 1e-9);
    cylinder.evaluate(out[std::max(i - 1, 0)][0], before);
    // The piece of ellipse is about 3.37 long, which gives three steps of about 1.12. The first
    // point is compared with itself.
    EXPECT_NEAR(vecDist(place, before), i == 0 ? 0 : 1.15, 0.05);
  }
}

}
