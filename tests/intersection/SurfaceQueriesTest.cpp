/*
 * Checks answers about surfaces against values worked out by hand: which of two is simpler, where
 * a parameter box lands under a map, whether a point is in a box, how an edge and a surface bend,
 * and whether planes coincide. Two of the tests loop over a table of cases. The tests share only
 * the constant axes and the origin.
 */
#include "intersection/SurfaceQueries.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), O;

TEST(SurfaceQueries, SimplerSurfaces) {
  Plane const plane;
  CylSurf const cylinder(X, Y, Z, O, 1);
  ConeSurf const cone(X, Y, Z, O, 0.5);
  struct {
    Surface const *first, *second;
    // Index of the surface to choose. A null surface loses to one that is there, whichever comes
    // first.
    int expected;
  } const cases[] = {
      {&plane, &cone, 0}, {&cone, &plane, 1}, {&cylinder, &cone, 0}, {nullptr, &cone, 1}, {&cone, nullptr, 0}};
  for (auto const& c : cases) {
    int which = -1;
    EXPECT_EQ(chooseSimplerSurface(c.first, c.second, &which), ERR_SUCCESS);
    EXPECT_EQ(which, c.expected);
  }
}

TEST(SurfaceQueries, BoxesThroughParameterMaps) {
  struct {
    char const* name;
    UV u, v;
    Err err;
    UV lo, hi;
  } const cases[] = {{"swapped", UV(0, 1), UV(1, 0), ERR_SUCCESS, UV(3, 5), UV(5, 6)},
                     {"mirrored", UV(-1, 0), UV(0, 2), ERR_SUCCESS, UV(2, 5), UV(3, 9)},
                     {"turned", UV(1, 1), UV(-1, 1), ERR_NOT_APPLICABLE, UV(0, 0), UV(1, 2)}};
  for (auto const& c : cases) {
    TrfUV map;
    // The map sends (u, v) to (3, 5) + u * c.u + v * c.v. For "swapped" the corner (1, 2) lands on
    // (3 + 2, 5 + 1) = (5, 6). "mirrored" turns u from 0..1 into 3..2, so low and high must be
    // sorted again. "turned" would tilt the box, so it is refused and the box keeps its old
    // corners.
    map.setVectors(c.u, c.v, UV(3, 5));
    Envelope box(UV(0, 0), UV(1, 2));  // mapped in place
    EXPECT_EQ(transformUVDomainIfPossible(map, box, &box), c.err) << c.name;
    EXPECT_TRUE(UV(box[0]) == c.lo && UV(box[1]) == c.hi) << c.name;
  }
}

// 1e-4 outside in u is more in space the larger the cylinder.
TEST(SurfaceQueries, EnvelopesHaveTheirToleranceInSpace) {
  Envelope const box(UV(0, 0), UV(1, 1));
  UV const besides(1 + 1e-4, 0.5);
  CylSurf const large(X, Y, Z, O, 1000), small(X, Y, Z, O, 10);
  // The excess in angle is 1000 * 1e-4 = 0.1 in space on the large cylinder, but 10 * 1e-4 = 0.001
  // on the small one.
  EXPECT_FALSE(pntIsInSurfEnvelope(besides, &large, box, 0.01));
  EXPECT_TRUE(pntIsInSurfEnvelope(besides, &small, box, 0.01));
}

// An arc of radius 2 that touches a tube of radius 1 from inside its own circle.
TEST(SurfaceQueries, FreeEdgesCurveAlongTheNormalOfATouchedSurface) {
  Face const sheet(nullptr, new Plane, nullptr, false);
  Edge edge(nullptr, nullptr, const_cast<Face*>(&sheet), nullptr, /*flip=*/false, /*is3DArc=*/false);
  Arr<EdgePnt> pnts;
  // Angles run from -1 to 1, so point 10 of 0..20 lies at angle 0, at (2, 0), with edge parameter
  // 0.5.
  for (int i = -10; i <= 10; ++i) pnts.append(EdgePnt(UV(2 * std::cos(0.1 * i), 2 * std::sin(0.1 * i)), nullptr));
  edge.setEdgePnts(pnts, /*updateEnvelopes=*/false);
  edge.m_edgeFlags |= EF_ARC;
  CylSurf const tube(X, Y, Z, X, 1);
  double edgeCurvature = 0, surfCurvature = 0;
  bool isShared = true;
  ASSERT_EQ(computeEdgeSurfNormalCurvatures(&edge, 0.5, edge.getPnt(10), &tube, UV(0, 0), TessEpsCntrl(),
                                            &edgeCurvature, &surfCurvature, &isShared),
            ERR_SUCCESS);
  // Both curves bend away from +x at (2, 0, 0): by 1/2 for the edge and 1/1 for the tube. The edge
  // is given by samples, hence its wider tolerance.
  EXPECT_NEAR(edgeCurvature, -0.5, 1e-3);
  EXPECT_NEAR(surfCurvature, -1, 1e-9);
  EXPECT_FALSE(isShared);
}

TEST(SurfaceQueries, PlanesCoincideWhicheverWayTheyLook) {
  XYZ const origin(1, 2, 3);
  // True means that the planes differ. (7, 8, 3) is just another point of the plane z = 3, so
  // neither the other origin nor the opposite normal matters.
  EXPECT_FALSE(planesOriginAndNormalsAreNotCoincident(Z, origin, -Z, XYZ(7, 8, 3)));
  EXPECT_TRUE(planesOriginAndNormalsAreNotCoincident(Z, origin, Z, XYZ(1, 2, 3.001)));
  EXPECT_TRUE(planesOriginAndNormalsAreNotCoincident(Z, origin, X, origin));
}

}
