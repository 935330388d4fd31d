/*
 * Checks how setAndBuildEdgePoints fills in an edge between its ends, and how refineVertex moves a
 * corner onto its surfaces. Most edges here run where a ground plane meets a round pillar of
 * radius 1, so two arcs join the same ends and the middle point shows which was taken. The choice
 * comes from a reference edge if there is one, otherwise from the parameters of the pillar.
 */
#include "geomops/offset/BuildEdgePoints.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/SampleEdge.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"

namespace {

Owner<Surface> makeGround() { return Owner<Surface>(new Plane(X, Y, Z, XYZ())); }
Owner<Surface> makePillar() { return Owner<Surface>(new CylSurf(X, Y, Z, XYZ(), 1)); }

Err build(SampleEdge& edge, Edge const* refEdge, int refEdgeEnd, bool recomputeStartDirs = false) {
  return setAndBuildEdgePoints(TessEpsCntrl(), *edge.get(), nullptr, nullptr, /*buildMiddlePoints=*/true,
                               /*updateEnvelopes=*/false, refEdge, refEdgeEnd, /*warnOnFailure=*/true,
                               recomputeStartDirs);
}

}

TEST(BuildEdgePoints, AReferenceEdgeChoosesTheWayRoundACircle) {
  struct Case {
    char const* name;
    std::vector<XYZ> refPnts;
    int refEdgeEnd;
    double yOfMiddle;
  };
  // Both half circles join (1, 0) to (-1, 0), with middles at y = 1 and y = -1. The edge sets out
  // the way the reference edge leaves its chosen end: from (1, 0) to (1, 1) means y = 1. With -1
  // the nearer end is chosen, and the start if both are equally far, as (1, 1) and (1, -1) are.
  for (Case const& c : {Case{"away from its start", {{1, 0, 0}, {1, 1, 0}}, 0, 1},
                        Case{"away from its end", {{1, 1, 0}, {1, 0, 0}}, 1, 1},
                        Case{"away from the nearer end", {{2, -1, 0}, {1, 0, 0}}, -1, -1},
                        Case{"away from its start, at equal distances", {{1, 1, 0}, {1, -1, 0}}, -1, -1}}) {
    SCOPED_TRACE(c.name);
    SampleEdge edge(makeGround(), makePillar(), {{1, 0, 0}, {-1, 0, 0}});
    SampleEdge const refEdge(makeGround(), nullptr, c.refPnts);
    ASSERT_EQ(build(edge, refEdge.get(), c.refEdgeEnd), ERR_SUCCESS);
    EXPECT_TRUE(edge->is3DArc());
    XYZ middle;
    ASSERT_EQ(edge->evalxyz(0.5, middle, nullptr, nullptr), ERR_SUCCESS);
    EXPECT_NEAR(vecDist(middle, XYZ(0, c.yOfMiddle, 0)), 0, 1e-6);
  }
}

// The plane knows only the chord, which runs along its x direction.
TEST(BuildEdgePoints, OtherwiseTheRoundWallTellsTheWay) {
  double const side = std::sqrt(0.75);
  for (bool const isSeamBelow : {false, true}) {
    // The ends lie at -30 and 210 degrees on the circle. With the seam on the x axis, the way that
    // doesn't cross it runs through -Y. With the seam at -Y the ends have the angles 60 and 300,
    // and the middle at 180 is Y.
    Owner<Surface> pillar = isSeamBelow ? Owner<Surface>(new CylSurf(-Y, X, Z, XYZ(), 1)) : makePillar();
    SampleEdge edge(makeGround(), std::move(pillar), {{side, -0.5, 0}, {-side, -0.5, 0}});
    ASSERT_EQ(build(edge, /*refEdge=*/nullptr, -1), ERR_SUCCESS);
    XYZ middle;
    ASSERT_EQ(edge->evalxyz(0.5, middle, nullptr, nullptr), ERR_SUCCESS);
    EXPECT_NEAR(vecDist(middle, isSeamBelow ? Y : -Y), 0, 1e-6);
  }
}

TEST(BuildEdgePoints, EdgesKeepTheirEndsWhenThereIsNothingToTrace) {
  SampleEdge free(makeGround(), nullptr, {{1, 0, 0}, {0, 1, 0}, {-1, 0, 0}});
  DbgReportCapture const reports;
  EXPECT_EQ(build(free, nullptr, -1), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Can not build middle points of single sided edge"), 1);
  // The old middle point is gone even though the call failed, but both ends are left.
  ASSERT_EQ(free->numPnts(), 2);
  EXPECT_EQ(UV(free->m_last[0]), UV(-1, 0));

  // Just a start is given, so the end must keep its place.
  EdgePnt const start(UV(3, 4), nullptr);
  EXPECT_EQ(setAndBuildEdgePoints(TessEpsCntrl(), *free.get(), &start, nullptr, /*buildMiddlePoints=*/false, false,
                                  nullptr, -1, true, false),
            ERR_SUCCESS);
  EXPECT_EQ(UV(free->m_first[0]), UV(3, 4));
  EXPECT_EQ(UV(free->m_last[0]), UV(-1, 0));
}

TEST(BuildEdgePoints, CornersMoveToTheCommonPointOfThreeSurfaces) {
  Owner<Surface> const pillar = makePillar(), ground = makeGround();
  Plane const wall(Y, Z, X, XYZ(0.6, 0, 0));
  UV uvs[3] = {{0.9, 0.1}, {}, {}};
  // Without a third surface the first point stays, even at height 0.1 above the ground, and the
  // second becomes its foot on the ground, with x = cos 0.9.
  EXPECT_EQ(refineVertex(pillar.get(), ground.get(), nullptr, uvs[0], uvs[1], uvs[2]), ERR_SUCCESS);
  EXPECT_EQ(uvs[0], UV(0.9, 0.1));
  EXPECT_NEAR(uvs[1].u, std::cos(0.9), 1e-12);

  // The wall x = 0.6 meets the circle at y = 0.8 and y = -0.8, as 0.36 + 0.64 = 1. The start at
  // the angle 0.9 is near the upper one, so that is the corner found.
  ASSERT_EQ(refineVertex(pillar.get(), ground.get(), &wall, uvs[0], uvs[1], uvs[2]), ERR_SUCCESS);
  XYZ pnts[3];
  pillar->evaluate(uvs[0], pnts[0]);
  ground->evaluate(uvs[1], pnts[1]);
  wall.evaluate(uvs[2], pnts[2]);
  for (XYZ const& pnt : pnts) EXPECT_NEAR(vecDist(pnt, XYZ(0.6, 0.8, 0)), 0, 1e-9);

  EXPECT_EQ(refineVertex(pillar.get(), nullptr, &wall, uvs[0], uvs[1], uvs[2]), ERR_BAD_ARGUMENTS);
  // Parallel planes have no corner.
  Plane const otherWall(Y, Z, X, XYZ(0.7, 0, 0));
  EXPECT_NE(refineVertex(&otherWall, ground.get(), &wall, uvs[0], uvs[1], uvs[2]), ERR_SUCCESS);
}
