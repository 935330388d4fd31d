/*
 * Recomputes the parameters of an edge's points on one face while the other face fixes where they
 * lie, and makes the points denser before a body is scaled. The hard places are those where a
 * position does not settle the parameters: the number of turns around a cylinder, the apex of a
 * cone, and the pole or a flattened corner of a spline surface. There the rest of the edge, or a
 * curve handed in, has to decide. A recompute that fails must leave both the points and the flags
 * as they were.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/parameters/SurfParamSpaceCurve.h"
#include "topology/SampleSolids.h"

namespace {

Arr<EdgePnt> getPnts(Edge const& edge) {
  Arr<EdgePnt> pnts;
  edge.getEdgePnts(&pnts);
  return pnts;
}

// A tolerance of 0 demands that no value has changed at all. ASSERT leaves only this helper, so
// the calling test goes on after a wrong count.
void expectPnts(Edge const& edge, Arr<EdgePnt> const& expected, double tol) {
  ASSERT_EQ(edge.numPnts(), expected.size());
  for (int i = 0; i < expected.size(); ++i) {
    for (int side : {0, 1}) {
      EXPECT_LE(vecDist2d(edge.getPnt(i)[side], expected[i][side]), tol) << "point " << i << ", side " << side;
    }
  }
}

TEST(EdgePntsForFace, comeFromTheOtherSide) {
  for (bool const isFlipped : {false, true}) {
    for (bool const reverse : {false, true}) {
      for (int const side : {0, 1}) {
        SCOPED_TRACE(testing::Message() << "flipped " << isFlipped << ", reverse " << reverse << ", side " << side);
        Geometry geom{TessEpsCntrl()};
        Edge* const edge = addQuarterCircle(geom, 2, isFlipped);
        Arr<EdgePnt> const before = getPnts(*edge);
        uint8_t const flags = edge->m_edgeFlags;
        // Spoils all points on one side, so that the right values can only come back by way of the
        // other.
        for (int i = 0; i < edge->numPnts(); ++i) edge->getPnt(i).set(side, UV(7, 7));
        ASSERT_EQ(edge->recomputePntsForFace(side, reverse, nullptr), ERR_SUCCESS);
        expectPnts(*edge, before, 1e-9);
        EXPECT_EQ(edge->m_edgeFlags, flags);
      }
    }
  }
}

TEST(EdgePntsForFace, endsComeFromTheCurve) {
  for (bool const isFlipped : {false, true}) {
    Geometry geom{TessEpsCntrl()};
    Edge* const edge = addQuarterCircle(geom, 2, isFlipped);
    Arr<EdgePnt> expected = getPnts(*edge);
    // On a cylinder an angle and the same angle plus 2 * pi are one place, which projection cannot
    // tell apart. The curve decides: u has to run from 6.28 to 7.85 here instead of from 0 to
    // 1.57.
    for (EdgePnt& pnt : expected) pnt[1][0] += TWO_PI;  // one turn on
    XYZ const ends[2] = {{TWO_PI, 0, 0}, {TWO_PI + HALF_PI, 0, 0}};
    // The shell has the edge on side 1: its loop runs against the edge unless that is flipped.
    GLine const line(ends[isFlipped ? 0 : 1], ends[isFlipped ? 1 : 0]);
    Owner<SurfParamSpaceCurve> const curve = SurfParamSpaceCurve::createFrom3DCurve(line);
    ASSERT_EQ(edge->recomputePntsForFace(1, /*reverseParam=*/false, curve.get()), ERR_SUCCESS);
    expectPnts(*edge, expected, 1e-9);
  }
}

// The apex is at the origin, and with PI / 4 the radius equals the height, so (1, 0, 1) lies on
// the upright cone.
Face* addCone(Geometry& geom, XYZ const& x, XYZ const& y, XYZ const& axis) {
  return new Face(nullptr, new ConeSurf(x, y, axis, XYZ(), PI / 4), &geom, false);
}

// Between an upright cone on side 0, whose parameters are missing, and another face.
Edge* addEdgeOfCone(Geometry& geom, Face* other, std::vector<XYZ> const& pnts) {
  Face* const cone = addCone(geom, XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1));
  auto* const edge = new Edge(&geom, nullptr, cone, other, /*flip=*/false, /*is3DArc=*/false);
  for (XYZ const& xyz : pnts) {
    EdgePnt pnt(UV(7, 7), UV());
    // A point may be the apex of the other cone, where no single angle belongs to it, so results
    // other than ERR_FAILURE are let through.
    EXPECT_NE(other->projectPntToSurf(xyz, pnt[1]), ERR_FAILURE);
    EXPECT_EQ(edge->addEdgePnt(pnt, false, true), ERR_SUCCESS);
  }
  return edge;
}

TEST(EdgePntsForFace, apexesTakeTheAngleOfTheEdge) {
  Geometry geom{TessEpsCntrl()};
  // The plane crosses the cone along two rulings. The second cone shares the apex, and one ruling: there is no direction to
  // be had there.
  Face* const others[] = {new Face(nullptr, new Plane(XYZ(1, 0, 0), XYZ(0, 0, 1), XYZ()), &geom, false),
                          addCone(geom, XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(1, 0, 0))};
  for (Face* other : others) {
    for (bool const reverse : {false, true}) {
      for (int const numPnts : {2, 3, 5}) {
        for (double const x : {1.0, -1.0}) {
          // The ruling through (1, 0, 1) is the only one that the second cone shares, so x = -1 is
          // for the plane alone.
          if (x < 0 && other != others[0]) continue;
          SCOPED_TRACE(testing::Message() << numPnts << " points, reverse " << reverse << ", x " << x);
          std::vector<XYZ> pnts;
          // The first point is the apex, which fits every angle. The others lie on one ruling and
          // settle it: 0 for x = 1 and pi for x = -1. With two points there is just one to take it
          // from.
          for (int i = 0; i < numPnts; ++i) pnts.push_back(XYZ(x, 0, 1) * i);
          Edge* const edge = addEdgeOfCone(geom, other, pnts);
          ASSERT_EQ(edge->recomputePntsForFace(0, reverse, nullptr), ERR_SUCCESS);
          for (int i = 0; i < numPnts; ++i) {
            UV const uv(edge->getPnt(i)[0]);
            // The cosine accepts an angle that is whole turns away.
            EXPECT_NEAR(std::cos(uv.u), x, 1e-9) << i;
            XYZ place;
            edge->getFace(0)->evaluate(uv, place);
            EXPECT_LE(vecDist(place, pnts[i]), 1e-6) << i;
          }
        }
      }
    }
  }
}

// Between a spline surface on side 0 through a grid of points and the plane z = 0.
Edge* addEdgeOfSplineSurf(Geometry& geom, int numU, int numV, Arr<XYZ> const& grid, std::vector<XYZ> const& pnts) {
  // The grid lists its points with u running fastest: numU of them for each step in v.
  auto* const face = new Face(nullptr, HermiteSurf::create(numU, numV, grid).release(), &geom, false);
  auto* const plane = new Face(nullptr, new Plane(XYZ(0, 0, 1), XYZ()), &geom, false);
  auto* const edge = new Edge(&geom, nullptr, face, plane, /*flip=*/false, /*is3DArc=*/false);
  for (XYZ const& xyz : pnts) {
    EdgePnt pnt(UV(7, 7), UV());
    EXPECT_EQ(plane->projectPntToSurf(xyz, pnt[1]), ERR_SUCCESS);
    EXPECT_EQ(edge->addEdgePnt(pnt, false, true), ERR_SUCCESS);
  }
  return edge;
}

// A fillet that ends in a point, and the face that it touches along a ruling: but for rounding.
TEST(EdgePntsForFace, polesTakeTheRulingWhereFacesTouch) {
  constexpr double ROUNDING = 1e-7;
  Arr<XYZ> grid;
  // Ring 0 has no radius, so its nine points coincide in the pole. The half circles around it are
  // tilted out of the plane z = 0 by only 1e-7, and the two surfaces meet along the y axis.
  for (int ring = 0; ring < 4; ++ring)
    for (int i = 0; i < 9; ++i) {
      double const x = ring * std::cos(PI * i / 8);
      grid.append(XYZ(x, ring * std::sin(PI * i / 8), ROUNDING * x));
    }
  Geometry geom{TessEpsCntrl()};
  // The third point is 1e-7 beside the ruling at a radius of 2, an angle of 5e-8. A pole that took
  // its angle from there would miss the tolerance of 1e-9.
  Edge* const edge = addEdgeOfSplineSurf(geom, 9, 4, grid, {{0, 0, 0}, {0, 1, 0}, {ROUNDING, 2, 0}, {0, 3, 0}});
  ASSERT_EQ(edge->recomputePntsForFace(0, /*reverseParam=*/false, nullptr), ERR_SUCCESS);
  EXPECT_NEAR(edge->getPnt(0)[0][0], edge->getPnt(3)[0][0], 1e-9);
}

// No coordinate is free where two sides of a surface go on in one line.
TEST(EdgePntsForFace, edgesEndAtCornersWithAStraightAngle) {
  Arr<XYZ> grid;
  // The origin is a corner of the patch, and its neighbours (1, 0, 0) and (-1, 0, 0) lie in
  // opposite directions. Both parameters therefore move along the x axis there and span no tangent
  // plane.
  for (XYZ const& pnt : {XYZ(1, 0, 0), XYZ(), XYZ(0, 1, 1), XYZ(-1, 0, 0)}) grid.append(pnt);
  Geometry geom{TessEpsCntrl()};
  Edge* const edge = addEdgeOfSplineSurf(geom, 2, 2, grid, {{0, 0, 0}, {0.5, 0, 0}, {1, 0, 0}});
  ASSERT_EQ(edge->recomputePntsForFace(0, /*reverseParam=*/false, nullptr), ERR_SUCCESS);
  XYZ place;
  edge->getFace(0)->evaluate(edge->getPnt(0)[0], place);
  EXPECT_LT(place.length(), 1e-9);
}

TEST(EdgePntsForFace, failuresLeaveTheEdgeAsItWas) {
  Geometry geom{TessEpsCntrl()};
  Face* const other = addCone(geom, XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(1, 0, 0));
  // The second point fits the cone about x, since 0.4^2 + 3.84 = 2^2. It misses the upright cone,
  // having a radius of 2.04 at a height of 1.96.
  Edge* const edge = addEdgeOfCone(geom, other, {{3, 0, 3}, {2, 0.4, std::sqrt(3.84)}, {1, 0, 1}, {0, 0, 0}});
  // The edge is no arc. The flag is set so that its loss on the way to the failure would show.
  edge->m_edgeFlags |= EF_ARC;
  Arr<EdgePnt> const before = getPnts(*edge);
  uint8_t const flags = edge->m_edgeFlags;
  EXPECT_EQ(edge->recomputePntsForFace(0, /*reverseParam=*/true, nullptr), ERR_SINGULAR);
  expectPnts(*edge, before, 0);
  EXPECT_EQ(edge->m_edgeFlags, flags);
}

TEST(EdgePntsForFace, getDenserBeforeTheBodyGrows) {
  Geometry geom{TessEpsCntrl()};
  Edge* const edge = addQuarterCircle(geom, 2, /*isFlipped=*/false);
  int const n = edge->numPnts();
  EXPECT_EQ(edge->refineTessellationForScaling(0), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(edge->refineTessellationForScaling(1.0000000005), ERR_SUCCESS);
  EXPECT_EQ(edge->numPnts(), n);
  // Halving each of the n - 1 steps gives 2 * n - 1 points, for example 9 from 5. It cuts the sag
  // of an arc to about a quarter, which makes up for growth by 4. The factor just above 1 before
  // it changes nothing.
  EXPECT_EQ(edge->refineTessellationForScaling(4), ERR_SUCCESS);
  ASSERT_EQ(edge->numPnts(), 2 * n - 1);
  EXPECT_TRUE(edge->is3DArc());
  for (int i = 0; i < edge->numPnts(); ++i) {
    EXPECT_NEAR(edge->getPnt(i)[1][0], HALF_PI * i / (edge->numPnts() - 1), 1e-6) << i;
    // New points have to lie on the circle, as the middle of a chord would fall short of the
    // radius 2.
    EXPECT_NEAR(vecLength2d(edge->getPnt(i)[0]), 2, 1e-9) << i;
  }
}

}
