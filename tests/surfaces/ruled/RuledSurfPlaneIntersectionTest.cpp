/*
 * Cuts ruled surfaces with planes and compares the curves with results known in advance. Extruded
 * surfaces must be solved with analytic curves alone, while others may be approximated and are
 * checked at their ends, middle or length. The last test looks at single points where parameters
 * collapse, an apex or a corner shared by both profiles, and asks in which directions the cut
 * leaves them. Results are checked against the surface itself through projectPntToSurf and
 * evaluateVec.
 */
#include <gtest/gtest.h>

#include <string>

#include "basalt/Vectors.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"

namespace {

// The height alternates 0, 1, 0, 1 over x = 0 to 3, so a plane at z = 0.5 crosses the wave three
// times. y merely shifts it, which makes two waves the profiles of an extrusion.
GHermiteSpline makeWave(double y) {
  Arr<XYZ> pnts;
  for (int i = 0; i < 4; ++i) pnts.append(XYZ(i, y, i % 2));
  return GHermiteSpline(pnts, nullptr, nullptr, false);
}

TEST(RuledSurfPlaneIntersectionTest, ExtrudedSurfacesAreCutInClosedForm) {
  GHermiteSpline const front = makeWave(0), back = makeWave(2);
  RuledSurf surface(&front, nullptr, &back, nullptr);
  surface.setEnvelope(Envelope(UV(0, 0), UV(1, 1)));
  OwnerArr<GCurve> curves;

  // Along the rulings, through three places of the wave.
  Plane const alongRulings(XYZ(0, 0, 1), XYZ(0, 0, 0.5));
  ASSERT_EQ(surface.intersectWithPlane(&alongRulings, &curves, /*analyticOnly=*/true), ERR_SUCCESS);
  ASSERT_EQ(curves.size(), 3);
  for (int i = 0; i < 3; ++i) {
    EXPECT_FALSE(curves[i]->isBound());
    UV uv;
    // Starts well above the tolerance, so a projection that leaves it unset can't pass.
    double dist = 1;
    XYZ onLine;
    curves[i]->evaluate(false, 0.7, onLine);
    EXPECT_EQ(surface.projectPntToSurf(onLine, uv, &dist), ERR_SUCCESS);
    EXPECT_LT(dist, 1e-9);
    EXPECT_NEAR(onLine.z, 0.5, 1e-9);
  }

  // Parallel to the profiles: a copy of them, even beyond the surface.
  for (double const y : {0.5, 5.0}) {
    Plane const across(XYZ(0, -1, 0), XYZ(7, y, 7));
    // The list still holds curves from the call before. Exactly one afterwards shows that the call
    // replaces them instead of appending.
    ASSERT_EQ(surface.intersectWithPlane(&across, &curves, true), ERR_SUCCESS);
    ASSERT_EQ(curves.size(), 1);
    for (double const t : {0.0, 0.3, 1.0}) {
      XYZ P, Q;
      curves[0]->evaluate(true, t, P);
      // Compared at equal t, so the copy must keep the direction and the parameter of the profile,
      // not just its shape, although the plane's normal points against y.
      makeWave(y).evaluate(true, t, Q);
      EXPECT_LT((P - Q).length(), 1e-9);
    }
  }
  // This plane is neither parallel to the rulings nor to the plane of the profiles, so
  // analyticOnly leaves no answer. The list must come back empty, without the curve found last.
  EXPECT_EQ(surface.intersectWithPlane(Owner<Plane>(new Plane(XYZ(0, 1, 1), XYZ(0, 1, 0))).get(), &curves, true),
            ERR_FAILURE);
  EXPECT_TRUE(curves.empty());
}

TEST(RuledSurfPlaneIntersectionTest, OtherSurfacesAreCutFromBoundaryToBoundary) {
  double const halfTurn[2] = {0, PI};
  GArc const arc(XYZ(), 2, XYZ(1, 0, 0), XYZ(0, 1, 0), halfTurn);
  GLine const x0(XYZ(0, 0, 0), XYZ(1, 0, 0)), x1(XYZ(0, 1, 0), XYZ(1, 1, 1));
  struct {
    char const* name;
    RuledSurf surface;
    Plane plane;
    // On z = xy the height 0.25 is reached at y = 0.25 for x = 1, and the other way round. On the
    // cones z = 2 is halfway to the apex: the centre has moved to x = 0.5 and the radius is 1,
    // hence 1.5 and -0.5.
    XYZ ends[2];  // in either order
  } cases[] = {
      {"z = xy", RuledSurf(&x0, &x1), Plane(XYZ(0, 0, 1), XYZ(0, 0, 0.25)), {{1, 0.25, 0.25}, {0.25, 1, 0.25}}},
      {"leaning cone",
       RuledSurf(&arc, nullptr, nullptr, XYZ(1, 0, 4)),
       Plane(XYZ(0, 0, 1), XYZ(0, 0, 2)),
       {{1.5, 0, 2}, {-0.5, 0, 2}}},
      {"from its apex",
       RuledSurf(nullptr, XYZ(1, 0, 4), &arc, nullptr),
       Plane(XYZ(0, 0, 1), XYZ(0, 0, 2)),
       {{1.5, 0, 2}, {-0.5, 0, 2}}},
  };
  for (auto& c : cases) {
    for (char const* sense : {"", ", reversed"}) {
      SCOPED_TRACE(std::string(c.name) + sense);
      OwnerArr<GCurve> curves;
      ASSERT_EQ(c.surface.intersectWithPlane(&c.plane, &curves, /*analyticOnly=*/false), ERR_SUCCESS);
      ASSERT_EQ(curves.size(), 1);
      XYZ start, end, middle;
      curves[0]->getEnd(0, start);
      curves[0]->getEnd(1, end);
      // The direction of the cut is left open, so the ends are put in the order of the table
      // before they are compared.
      if (vecDist(start, c.ends[0]) > vecDist(end, c.ends[0])) std::swap(start, end);
      EXPECT_LT(vecDist(start, c.ends[0]), 1e-4);
      EXPECT_LT(vecDist(end, c.ends[1]), 1e-4);
      curves[0]->evaluate(/*normalized=*/true, 0.5, middle);
      UV uv;
      double dist;
      EXPECT_EQ(c.surface.projectPntToSurf(middle, uv, &dist), ERR_SUCCESS);
      EXPECT_LT(dist, 1e-3);
      // The second round cuts the same surface with its orientation turned, which must not change
      // where the curve runs. This is why the cases aren't const.
      c.surface.reverseOrientation();
    }
  }
}

// Halfway up a leaning cone stands a circle of the middle radius.
TEST(RuledSurfPlaneIntersectionTest, ClosedSurfacesAreCutAllAround) {
  GArc const bottom(XYZ(), 2, XYZ(1, 0, 0), XYZ(0, 1, 0), UV(0, TWO_PI)),
      top(XYZ(1, 0, 4), 1, XYZ(1, 0, 0), XYZ(0, 1, 0), UV(0, TWO_PI));
  RuledSurf const surface(&bottom, &top);
  Plane const plane(XYZ(0, 0, 1), XYZ(0, 0, 2));
  OwnerArr<GCurve> curves;
  ASSERT_EQ(surface.intersectWithPlane(&plane, &curves, /*analyticOnly=*/false), ERR_SUCCESS);
  double length = 0;
  // The cut may come in several pieces, so their lengths are added up. At z = 2 the radius is (2 +
  // 1) / 2 = 1.5.
  for (int i = 0; i < curves.size(); ++i) length += curves[i]->approxLength();
  EXPECT_NEAR(length, TWO_PI * 1.5, 1e-3);
}

// Each direction must stay on the plane, and lead into the surface.
TEST(RuledSurfPlaneIntersectionTest, PlanesLeaveSingularPointsAlongTheSurface) {
  double const halfTurn[2] = {0, PI};
  GArc const arc(XYZ(), 2, XYZ(1, 0, 0), XYZ(0, 1, 0), halfTurn);
  XYZ const apex(1, 0, 3);
  GLine const low(XYZ(0, 0, 0), XYZ(2, 0, 0)), high(XYZ(0, 0, 0), XYZ(2, 0, 4)), lowTurned(XYZ(2, 0, 0), XYZ(0, 0, 0)),
      highTurned(XYZ(2, 3, 4), XYZ(0, 0, 0));
  // The first plane meets the apex but has y = -0.6 at z = 0, where the arc has no points, so it
  // touches no ruling there. atMiddle is x = z; at the common corner the directions into the
  // surface are (2, 0, 4 v), which lie on it for v = 0.5.
  Plane const throughApex(XYZ(0, 1, -0.2), apex), upright(XYZ(1, 0, 0), apex), atMiddle(XYZ(1, 0, -1), XYZ()),
      beyond(XYZ(0, 0, 1), XYZ(0, 0, 9));
  struct {
    char const* name;
    RuledSurf surface;
    UV uv;
    Plane const& plane;
    int expected;  // ways
    UV dir;
  } const cases[] = {
      {"to apex", RuledSurf(&arc, nullptr, nullptr, apex), UV(0.3, 1), throughApex, 0, UV(0, -1)},
      {"to apex, plane beyond", RuledSurf(&arc, nullptr, nullptr, apex), UV(0.3, 1), beyond, 0, UV(0, -1)},
      {"to apex, upright", RuledSurf(&arc, nullptr, nullptr, apex), UV(0.3, 1), upright, 1, UV(0, -1)},
      {"from apex, upright", RuledSurf(nullptr, apex, &arc, nullptr), UV(0.3, 0), upright, 1, UV(0, 1)},
      {"common start", RuledSurf(&low, nullptr, &high, nullptr), UV(0, 0.2), atMiddle, 1, UV(1, 0)},
      {"common end", RuledSurf(&lowTurned, nullptr, &highTurned, nullptr), UV(1, 0.2), atMiddle, 1, UV(-1, 0)},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    Arr<EdgePntVec> ways;
    ASSERT_EQ(c.surface.intersectTangentConeWithPlane(c.uv, &c.plane, &ways), ERR_SUCCESS);
    ASSERT_EQ(ways.size(), c.expected);
    for (EdgePntVec const& way : ways) {
      // Index 0 holds the point and direction in the parameters of the ruled surface, index 1
      // those in the plane's. Both directions must give the same vector in space, and it must not
      // vanish.
      EXPECT_EQ(UV(way.m_dir[0]), c.dir);
      XYZ tangent, onPlane;
      EXPECT_EQ(c.surface.evaluateVec(way.m_pnt[0], way.m_dir[0], tangent), ERR_SUCCESS);
      EXPECT_EQ(c.plane.evaluateVec(way.m_pnt[1], way.m_dir[1], onPlane), ERR_SUCCESS);
      EXPECT_GT(tangent.length(), 0.1);
      EXPECT_LT((tangent - onPlane).length(), 1e-9);
    }
  }
  Arr<EdgePntVec> ways;
  // atMiddle misses the apex (1, 0, 3) but cuts rulings below it, and this is an error. The plane
  // beyond the surface misses the apex as well, yet simply yields no ways.
  EXPECT_EQ(cases[2].surface.intersectTangentConeWithPlane(cases[2].uv, &atMiddle, &ways), ERR_BAD_ARGUMENTS);
}

}
