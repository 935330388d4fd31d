/*
 * Checks how a loop of edges sorts points of the parameter plane into inside, outside and on the
 * boundary, and what it hands back besides: the edge at the point and a box that stays off the
 * loop. Tests build a small body, reach a loop through its face and ask pntWithin, mostly by way
 * of locate. Chains are made by updateEnvelopeOptimizeLoopChains, which has to follow the last
 * change to the edges.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "topology/PntWithinState.h"
#include "topology/SampleSolids.h"

namespace {

PntWithinState locate(EdgeLoop const* loop, UV const& uv, GEdge const** edge = nullptr) {
  return loop->pntWithin(uv, 1e-6, edge, /*box=*/nullptr, /*metric=*/nullptr, /*cache=*/nullptr);
}

// A frame as a single loop, which crosses a ray several times, in edges short enough for chains or not.
TEST(PntWithinLoopTest, PolygonsAreCrossed) {
  std::vector<UV> const corners = {{0, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 7}, {8, 7}, {8, 3}, {0, 3}};
  for (int numPieces : {1, 10, 100}) {
    SCOPED_TRACE(numPieces);
    Owner<Geometry> const sheet = makeSheet({divideSides(corners, numPieces)});
    Face* const face = getFace(*sheet, 0);
    face->updateEnvelopeOptimizeLoopChains(/*changed=*/nullptr);
    EdgeLoop* const loop = face->getFirstLoop();
    ASSERT_EQ(loop->hasChainsWithEnvelopes(), numPieces > 1);
    struct {
      UV uv;
      PntWithinState state;
    } const cases[] = {
        {{5, 1}, PNT_INSIDE},       {{5, 5}, PNT_OUTSIDE},     {{9, 5}, PNT_INSIDE},      {{9, 3}, PNT_INSIDE},
        {{9, 7}, PNT_INSIDE},       {{-1, 3}, PNT_OUTSIDE},    {{11, 7}, PNT_OUTSIDE},    {{4, 3}, PNT_ON_BOUNDARY},
        {{10, 5}, PNT_ON_BOUNDARY}, {{5, 3.001}, PNT_OUTSIDE}, {{0, 0}, PNT_ON_BOUNDARY}, {{5, 2.999}, PNT_INSIDE},
    };
    // The points at v = 3 and v = 7 lie level with corners and whole sides of the frame, where a
    // crossing is easily counted twice or missed. Those at 2.999 and 3.001 are a thousand
    // tolerances off the side.
    for (auto const& [uv, state] : cases) EXPECT_EQ(locate(loop, uv), state) << uv.u << " " << uv.v;
    loop->m_envelope.unset();
    DbgReportCapture reports;
    EXPECT_EQ(locate(loop, {5, 1}), PNT_INSIDE);
    EXPECT_EQ(reports.count("Edgeloop envelope not set."), 1);
  }
}

TEST(PntWithinLoopTest, FirstEdgeAtThePointIsNamed) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {10, 10})});
  EdgeLoop const* const loop = getFace(*sheet, 0)->getFirstLoop();
  GEdge const* edge = loop->first();
  EXPECT_EQ(locate(loop, {5, 5}, &edge), PNT_INSIDE);
  EXPECT_EQ(edge, nullptr);
  EXPECT_EQ(locate(loop, {10, 5}, &edge), PNT_ON_BOUNDARY);
  EXPECT_EQ(edge->getTag(), 102);
  // The right side, 102, and the top meet in this corner, and the one met first in the loop is
  // named.
  EXPECT_EQ(locate(loop, {10, 10}, &edge), PNT_ON_BOUNDARY);
  EXPECT_EQ(edge->getTag(), 102);
}

// The last edge ends a little above the start of the first, in a chain that the ray misses.
TEST(PntWithinLoopTest, GapBetweenChainsCounts) {
  Owner<Geometry> const sheet = makeSheet({divideSides(makeRectangle({0, 0}, {10, 10}), 10)});
  Face* const face = getFace(*sheet, 0);
  Edge* const last = face->getFirstLoop()->last();
  // The gap runs from v = 0 to 1e-5 at u = 0. The point at 5e-6 is five tolerances from either
  // end, so it is not on the boundary, and a ray that leaves through the gap meets no edge: the
  // gap itself must count as a crossing.
  last->m_last[0][1] += 1e-5;
  face->updateEnvelopeOptimizeLoopChains(/*changed=*/nullptr);
  EXPECT_EQ(locate(face->getFirstLoop(), {5, 5e-6}), PNT_INSIDE);
}

// The box is cut back to keep the loop out. (0, 3) lies left of the rectangle, so only the upper u
// comes down, to 1; (0, 5) lies left and above, and both limits are cut.
TEST(PntWithinLoopTest, BoxKeepsClearOfTheLoop) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({1, 2}, {3, 4})});
  struct {
    UV uv, low, high;
  } const cases[] = {
      {{0, 3}, {-1e30, -1e30}, {1, 1e30}},
      {{4, 3}, {3, -1e30}, {1e30, 1e30}},
      {{0, 5}, {-1e30, 4}, {1, 1e30}},
      {{2, 1}, {-1e30, -1e30}, {1e30, 2}},
  };
  for (auto const& [uv, low, high] : cases) {
    UV box[2] = {{-1e30, -1e30}, {1e30, 1e30}};
    getFace(*sheet, 0)->getFirstLoop()->pntWithin(uv, /*tol=*/0, /*edge=*/nullptr, reinterpret_cast<double(*)[2]>(box),
                                                  /*metric=*/nullptr, /*cache=*/nullptr);
    EXPECT_EQ(box[0], low);
    EXPECT_EQ(box[1], high);
  }
}

// Ten degrees a chord: between it and the arc lie 0.0038 radii.
TEST(PntWithinLoopTest, PolygonIsCorrectedBesideCurvedEdges) {
  struct {
    double radius, distFromArc;
    PntWithinState state;
  } const cases[] = {
      {0.1, 2e-4, PNT_INSIDE}, {0.1, -2e-4, PNT_OUTSIDE}, {0.1, 0, PNT_ON_BOUNDARY},
      {1, 2e-4, PNT_INSIDE},   {1, 2e-3, PNT_OUTSIDE},  // too far from the arc to be looked at once more
      {1, 5e-3, PNT_INSIDE},
  };
  // At radius 0.1 a point 2e-4 inside the arc still lies outside the polygon, whose chord is
  // 3.8e-4 away, and has to be corrected. At radius 1 a point 5e-3 from the arc is within the
  // polygon already. The angles point at the middle of a chord, where it is farthest from the arc.
  for (auto const& [radius, distFromArc, state] : cases) {
    Owner<Geometry> const cylinder = makeCylinder(radius);
    for (double angle : {15, 75, 195}) {
      double const at = angle * PI / 180, r = radius - distFromArc;
      EXPECT_EQ(locate(getFace(*cylinder, 3)->getFirstLoop(), {r * std::cos(at), r * std::sin(at)}), state)
          << radius << " " << distFromArc << " " << angle;
    }
  }
}

TEST(PntWithinLoopTest, OpenAndEmptyLoopsHoldNothing) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {2, 2})});
  Face* const face = getFace(*sheet, 0);
  DbgReportCapture reports;
  face->getFirstLoop()->m_isOpen = true;
  EXPECT_EQ(locate(face->getFirstLoop(), {1, 1}), PNT_OUTSIDE);
  EXPECT_EQ(reports.count("Checking if point is inside open loop."), 1);
  EXPECT_EQ(locate(face->addLoop(/*atFront=*/true, /*withChainEnvelopes=*/false), {1, 1}), PNT_OUTSIDE);
  EXPECT_EQ(reports.count("Checking if point is inside empty loop."), 1);
}

}
