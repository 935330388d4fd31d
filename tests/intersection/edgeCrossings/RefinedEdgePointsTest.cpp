/*
 * Points and parameters of edges are checked against the exact surfaces of their faces and not
 * just against the stored run. A coarsely stored ellipse shows that refined points lie on both
 * faces and that a parameter is found again from its point. Other tests cover curves made for arcs
 * on one plane, a side computed from the other one, and an edge that takes its ends from its
 * neighbours in a loop.
 */
#include "intersection/edgeCrossings/RefinedEdgePoints.h"

#include "intersection/edgeCrossings/SampleEdge.h"
#include "pictor/curves/GCurve.h"
#include "topology/SampleSolids.h"

namespace {

// Where the cylinder of radius 2 meets z = x / 2, stored too coarsely to be accurate in between.
SampleEdge makeEllipse() {
  return {cylinder(Z, O, 2)(), plane(XYZ(-1, 0, 2), O)(),
          samplePnts(5, 0, 2, [](double t) { return XYZ(2 * std::cos(t), 2 * std::sin(t), std::cos(t)); })};
}

TEST(RefinedEdgePointsTest, PointsLieOnBothFaces) {
  SampleEdge const edge = makeEllipse();
  for (double const t : {0.1, 0.4, 0.9}) {
    for (bool const refineParam : {false, true}) {
      EdgePnt pnt;
      ASSERT_EQ(evalRefinedEdgePoint(edge.get(), t, &pnt, nullptr, refineParam), ERR_SUCCESS);
      XYZ xyz[2], stored;
      for (int side = 0; side < 2; ++side) edge.getFace(side)->evaluate(pnt[side], xyz[side]);
      EXPECT_LT(vecDist(xyz[0], xyz[1]), 1e-9);
      EXPECT_EQ(edge->evalxyz(t, stored, nullptr, nullptr), ERR_SUCCESS);
      // Refining may leave the stored run, but only by a little.
      EXPECT_LT(vecDist(xyz[0], stored), 0.01);
    }
  }
}

TEST(RefinedEdgePointsTest, ParameterOfAPointIsFound) {
  SampleEdge const edge = makeEllipse();
  for (double const t : {0.0, 0.3, 0.8}) {
    EdgePnt pnt;
    ASSERT_EQ(edge->evalUV(t, &pnt), ERR_SUCCESS);
    // The start is off by 0.05 and has to come back to t, also at the very start of the edge.
    double param = t + 0.05;
    EXPECT_EQ(refineEdgeParamFromEdgePnt(edge.get(), &pnt, &param), ERR_SUCCESS);
    EXPECT_NEAR(param, t, 1e-9);
  }
}

TEST(RefinedEdgePointsTest, ArcsOnOneSideRunAsTheirEdge) {
  std::vector<XYZ> const pnts =
      samplePnts(19, 0, PI, [](double t) { return XYZ(2 * std::cos(t), 2 * std::sin(t), 0); });
  for (bool const onSide1 : {false, true}) {
    for (bool const isFlipped : {false, true}) {
      SampleEdge edge(plane(Z, O)(), nullptr, pnts, /*isArc=*/true);
      // The arc now has its face on side 1, with side 0 free.
      if (onSide1) edge->swapSides();
      // Neither the side nor this flag may turn the curve round: its parameter 0 stays at the
      // first stored point, (2, 0, 0).
      if (isFlipped) edge->m_edgeFlags ^= EF_FLIPPED;
      Owner<GCurve> const curve = getRefinementCurveForEdge(edge.get());
      ASSERT_TRUE(curve);
      XYZ start;
      curve->evaluate(true, 0, start);
      EXPECT_LT(vecDist(start, pnts[0]), 1e-6);
    }
  }
  // There is no curve without the arc flag, on a face that isn't a plane, or with faces on both
  // sides.
  EXPECT_FALSE(getRefinementCurveForEdge(SampleEdge(plane(Z, O)(), nullptr, pnts).get()));
  EXPECT_FALSE(getRefinementCurveForEdge(SampleEdge(cylinder(Z, O, 2)(), nullptr, pnts, true).get()));
  EXPECT_FALSE(getRefinementCurveForEdge(SampleEdge(cylinder(Z, O, 2)(), plane(Z, O)(), pnts, true).get()));
}

TEST(RefinedEdgePointsTest, ASideIsCompletedFromTheOther) {
  SampleEdge const edge(cylinder(Z, O, 2)(), plane(X, XYZ(2, 0, 0))(), {XYZ(2, 0, 0), XYZ(2, 0, 4)});
  EdgePnt expected;
  ASSERT_EQ(edge->evalUV(0.25, &expected), ERR_SUCCESS);
  for (int side = 0; side < 2; ++side) {
    EdgePnt pnt = expected;
    // A value far off on purpose, so that it can't pass for the result. The parameter 0.3 given
    // below is off too: the expected point at 0.25 has to come from the other side.
    pnt.set(side, UV(7, 7));
    EXPECT_EQ(setEdgePntFromOtherFace(edge.get(), side, 0.3, &pnt), ERR_SUCCESS);
    EXPECT_LT(vecDist2d(pnt[side], expected[side]), 1e-9);
  }
}

TEST(RefinedEdgePointsTest, AnEdgeSpansTheGapBetweenItsNeighbours) {
  for (bool const swap : {false, true}) {
    Owner<Geometry> const sheet = makeSheet({{{0, 0}, {4, 0}, {4, 4}, {0, 4}}});
    Face* const face = getFace(*sheet, 0);
    Edge* const before = face->getFirstLoop()->first();
    // This opens a gap from (4, 0) to (4, 4), which the bridge then fills in the loop.
    before->next(face)->removeFromLoop(face, false);
    Edge bridge;
    bridge.setFace(0, face);
    bridge.insertAfter(before, face, false);
    ASSERT_EQ(setTwoEdgePntsFromNeighborsOnFace(&bridge, face, swap, false), ERR_SUCCESS);
    UV const ends[2] = {UV(4, 0), UV(4, 4)};
    // With swap, the two ends are stored in reverse order.
    for (int i = 0; i < 2; ++i) EXPECT_LT(vecDist2d(bridge.getPnt(i)[0], ends[swap ? 1 - i : i]), 1e-12);
    // The bridge is a local that is destroyed before the sheet, so the loop must let go of it
    // first.
    bridge.removeFromLoop(face, false);
  }
}

TEST(RefinedEdgePointsTest, PlaceAcrossADirectionIsFound) {
  double t = 0;
  SampleEdge const edge = makeEllipse();
  ASSERT_EQ(refineEdgeTanDirPoint(edge.get(), 0.5, 1, Y, &t), ERR_SUCCESS);
  // The tangent (-2 sin t, 2 cos t, -sin t) has no part along Y at t = PI / 2. The edge covers t
  // from 0 to 2, so that is parameter PI / 4.
  EXPECT_NEAR(t, PI / 4, 1e-2);
}

}
