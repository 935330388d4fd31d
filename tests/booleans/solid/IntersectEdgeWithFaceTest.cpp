/*
 * Intersects single edges with one face and compares the kind of contact, the edge parameters and
 * the boundary edges that intersectEdgeWithFace reports. SampleEdge makes most of the edges as the
 * side of a triangle, so that each has a face beside it. After plain hits and misses come near
 * misses at the border, an edge that weaves through the face, edges in one plane and the apex of a
 * cone.
 */
#include "booleans/solid/IntersectEdgeWithFace.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "booleans/solid/EdgeFaceIntPnt.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/SampleSolids.h"

namespace {

constexpr double TOL = 1e-6;

// One edge between two points, on a triangle that rises from it in the direction.
class SampleEdge {
 public:
  // The first two corners are the ends, so get() relies on edge 0 running from start, at parameter
  // 0, to end, at 1. The side must not be parallel to the edge, or the triangle has no area.
  SampleEdge(XYZ const& start, XYZ const& end, XYZ const& side)
      : m_geom(makePolyhedron({start, end, start + side}, {{{0, 1, 2}}})) {}
  operator Edge const*() const { return get(); }
  Edge* get() const { return m_geom->getEdgeList()[0]; }

 private:
  Owner<Geometry> m_geom;
};

struct ExpectedPnt {
  double param;
  bool isOnBoundary;
};

// All against the top of a box.
TEST(IntersectEdgeWithFaceTest, PointsInsideAndOnTheBoundaryCount) {
  Owner<Geometry> const box = makeBox({2, 2, 1});
  Face const* const top = getFace(*box, 1);
  // Vertical edges take aside, edges in the plane z = 1 take up. With aside, the triangles of the
  // latter would lie in the plane of the top too.
  XYZ const aside(0.3, 0.7, 0), up(0.1, 0.2, 1);
  struct {
    char const* name;
    SampleEdge edge;
    // For an edge in the plane, CSR_WHOLE_A is expected if an end lies on the face, and just such
    // ends are listed, not the place at x = 2 where it leaves. With both ends beyond the face it
    // counts as disjoint, though its middle lies on it.
    CompareSetResult result;
    // A vertical edge from z = 0 to 4 meets the top, at z = 1, at 1 / 4 = 0.25, and one from 0 to
    // 2 at 0.5.
    std::vector<ExpectedPnt> pnts;
  } const cases[] = {
      {"through the middle", {{0.5, 0.5, 0}, {0.5, 0.5, 4}, aside}, CSR_POINTS, {{0.25, false}}},
      {"ends on the face", {{0.5, 0.5, 0}, {0.5, 0.5, 1}, aside}, CSR_POINTS, {{1, false}}},
      {"past the face", {{5, 0.5, 0}, {5, 0.5, 4}, aside}, CSR_DISJOINT, {}},
      {"above the face", {{0.5, 0.5, 2}, {0.5, 0.5, 4}, aside}, CSR_DISJOINT, {}},
      {"through a side", {{2, 0.5, 0}, {2, 0.5, 4}, aside}, CSR_POINTS, {{0.25, true}}},
      {"through a corner", {{2, 2, 0}, {2, 2, 2}, aside}, CSR_POINTS, {{0.5, true}}},
      {"out of the face in its plane", {{1, 1, 1}, {3, 1, 1}, up}, CSR_WHOLE_A, {{0, false}}},
      {"from its border in its plane", {{0, 1, 1}, {1, 1, 1}, up}, CSR_WHOLE_A, {{0, true}, {1, false}}},
      {"across the face in its plane", {{-1, 1, 1}, {3, 1, 1}, up}, CSR_DISJOINT, {}},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    CompareSetResult result;
    Arr<ConstEdgeFaceIntPnt> pnts;
    EXPECT_EQ(intersectEdgeWithFace(c.edge, top, TessEpsCntrl(), &result, &pnts), ERR_SUCCESS);
    EXPECT_EQ(result, c.result);
    ASSERT_EQ(pnts.size(), static_cast<int>(c.pnts.size()));
    for (int i = 0; i < pnts.size(); ++i) {
      ConstEdgeFaceIntPnt const& pnt = pnts[i];
      XYZ onEdge, onFace;
      EXPECT_NEAR(pnt.m_pntOnEdge.m_edgeParam, c.pnts[i].param, TOL);
      EXPECT_EQ(pnt.m_pntOnEdge.m_pEdge->evalxyz(pnt.m_pntOnEdge.m_edgeParam, onEdge, nullptr, nullptr), ERR_SUCCESS);
      top->evaluate(pnt.m_uv, onFace);
      EXPECT_LT(vecDist(onEdge, pnt.m_xyz), TOL);
      EXPECT_LT(vecDist(onFace, pnt.m_xyz), TOL);
      Edge const* const bndEdge = pnt.m_pntOnBndEdge.m_pEdge;
      ASSERT_EQ(bndEdge != nullptr, c.pnts[i].isOnBoundary);
      // A point on the border carries parameters for both faces beside the boundary edge, and both
      // must lead to the same place.
      for (int side = 0; bndEdge && side < 2; ++side) {
        bndEdge->getFace(side)->evaluate(pnt.m_pntOnBndEdge.m_edgePnt[side], onFace);
        EXPECT_LT(vecDist(onFace, pnt.m_xyz), TOL);
      }
    }
  }
}

// An edge rises gently over the right side of a box's top, so that it crosses the plane of the top some way off. The side does the
// same with the face beside the edge.
TEST(IntersectEdgeWithFaceTest, EdgesThatPassEachOtherWithinTheToleranceMeetThere) {
  Owner<Geometry> const box = makeBox({2, 2, 1});
  Face const* const top = getFace(*box, 1);
  TessEpsCntrl const tols;
  double const tol = tols.getVertexEps();
  struct {
    char const* name;
    // The edge climbs by 0.1 from x = 1 to 3, so it is at z = 1 + height over x = 2 and meets the
    // plane of the top at x = 2 - 20 * height. A height of 0.5 * tol gives 2 - 10 * tol, one of 2
    // * tol gives 2 - 40 * tol.
    double y, height;  // where the edge passes the side
    bool areEdgesTaken;
    XYZ crossing;
  } const cases[] = {
      {"crosses inside the face", 0.7, 0.5 * tol, true, {2, 0.7, 1}},
      {"crosses beyond it", 0.7, -0.5 * tol, true, {2, 0.7, 1}},
      {"passes a corner too", 2 - 0.5 * tol, 0.5 * tol, true, {2, 2, 1}},
      {"passes too far away", 0.7, 2 * tol, true, {2 - 40 * tol, 0.7, 1}},
      {"edges don't count", 0.7, 0.5 * tol, false, {2 - 10 * tol, 0.7, 1}},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    SampleEdge const sample({1, c.y, 0.95 + c.height}, {3, c.y, 1.05 + c.height}, {0, -1, -0.05});
    Edge const* const edge = sample;
    GrazingCorners corners{.areTaken = true, .areEdgesTaken = c.areEdgesTaken};
    CompareSetResult result;
    Arr<ConstEdgeFaceIntPnt> pnts, pntsOfSide;
    ASSERT_EQ(intersectEdgeWithFace(edge, top, tols, &result, &pnts, &corners), ERR_SUCCESS);
    ASSERT_EQ(pnts.size(), 1);
    EXPECT_LT(vecDist(pnts[0].m_xyz, c.crossing), TOL);
    Edge const* const side = pnts[0].m_pntOnBndEdge.m_pEdge;
    if (!side) continue;
    // The roles are swapped: the side of the box is now the edge and the triangle the face. Both
    // calls must agree on the place to within tol.
    ASSERT_EQ(intersectEdgeWithFace(side, edge->getFace(0), tols, &result, &pntsOfSide, &corners), ERR_SUCCESS);
    ASSERT_EQ(pntsOfSide.size(), 1);
    EXPECT_EQ(pntsOfSide[0].m_pntOnBndEdge.m_pEdge, edge);
    EXPECT_LE(vecDist(pntsOfSide[0].m_xyz, pnts[0].m_xyz), tol);
  }
}

// The edge waves about the face, with a stored point on each crest.
TEST(IntersectEdgeWithFaceTest, WhereAnEdgeRunsAlongARuledFaceTheFirstAndTheLastCrossingCount) {
  // Both lines lie in the plane z = 0, so the ruled sheet is flat and the z of a crest is its
  // distance from it.
  GLine const profiles[] = {GLine(XYZ(0, 0, 0), XYZ(2, 0, 0)), GLine(XYZ(0, 1, 0), XYZ(2, 1, 0))};
  Owner<Geometry> const sheet =
      makePatch(Owner<Surface>(new RuledSurf(&profiles[0], &profiles[1])), UV(0, 0), UV(1, 1));
  double const trace = 1e-7, wave = 1e-3;
  struct {
    char const* name;
    // The heights are spread evenly along the edge. In the first case nine of them change sign
    // eight times, yet two crossings are expected: one near the start and one at 7 / 8 = 0.875,
    // the last point below the sheet, from where the edge rises to 1e-3.
    std::vector<double> heights, params;
    double length = 1;
    GrazingCorners corners = {};
  } cases[] = {
      {"runs along it", {trace, -trace, trace, -trace, trace, -trace, trace, -trace, wave}, {0.01, 0.875}},
      {"crosses it", {-wave, wave, -wave, wave, -wave, wave}, {0.02, 0.27, 0.5, 0.73, 0.98}},
      {"crosses it before",
       {-wave, wave, -wave, -trace, trace, -trace, trace, -trace, trace, -trace, trace},
       {0.01, 0.14, 0.4, 0.99}},
      {"only touches it", {wave, -1e-8, wave}, {0.5}, 0.1, {.areTaken = true}},
      {"is hardly longer than such a touch", {0, 4e-5, 0}, {0, 1}, 5e-4, {.areTaken = true}},
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    double const last = c.heights.size() - 1;
    // The triangle stands upright in the plane y = 0.5, which holds the crests as well, so
    // projecting them doesn't shift them.
    SampleEdge const sample({0.5, 0.5, c.heights.front()}, {0.5 + c.length, 0.5, c.heights.back()}, {0, 0, -1});
    Edge* const edge = sample.get();
    Arr<EdgePnt> crests;
    for (int i = 0; i <= last; ++i)
      ASSERT_EQ(
          edge->getFace(0)->projectPntToSurf(XYZ(0.5 + c.length * i / last, 0.5, c.heights[i]), crests.extend()[0]),
          ERR_SUCCESS);
    edge->setEdgePnts(crests, /*updateEnvelopes=*/false);
    CompareSetResult result;
    Arr<ConstEdgeFaceIntPnt> pnts;
    ASSERT_EQ(intersectEdgeWithFace(edge, getFace(*sheet, 0), TessEpsCntrl(), &result, &pnts, &c.corners), ERR_SUCCESS);
    ASSERT_EQ(pnts.size(), static_cast<int>(c.params.size()));
    // The curve isn't straight between the crests. Straight pieces would put the first crossing of
    // "crosses it" at 0.1 instead of 0.02.
    for (int i = 0; i < pnts.size(); ++i) EXPECT_NEAR(pnts[i].m_pntOnEdge.m_edgeParam, c.params[i], 0.02);
  }
}

// Two sheets in one plane, each of two halves. Nothing but the crossing of the lines between the halves shows that these
// meet inside the face.
TEST(IntersectEdgeWithFaceTest, EdgesInsideOnePlaneAreCrossed) {
  Owner<Geometry> const tall = makePolyhedron({{0, -1, 0}, {0, 1, 0}, {-1, 1, 0}, {-1, -1, 0}, {1, -1, 0}, {1, 1, 0}},
                                              {{{0, 1, 2, 3}}, {{1, 0, 4, 5}}});
  // The halves of tall meet along x = 0 and those of wide along y = 0, so these lines cross at the
  // origin, in the middle of both. Face 0 of wide is the half with y >= 0.
  Owner<Geometry> const wide = makePolyhedron({{-2, 0, 0}, {2, 0, 0}, {2, 2, 0}, {-2, 2, 0}, {-2, -2, 0}, {2, -2, 0}},
                                              {{{0, 1, 2, 3}}, {{1, 0, 4, 5}}});
  Edge const* const edge = tall->getEdgeList()[0];
  CompareSetResult result;
  Arr<ConstEdgeFaceIntPnt> pnts;
  ASSERT_EQ(intersectEdgeWithFace(edge, getFace(*wide, 0), TessEpsCntrl(), &result, &pnts), ERR_SUCCESS);
  EXPECT_EQ(result, CSR_WHOLE_A);
  ASSERT_EQ(pnts.size(), 2);
  // The end at y = 1 comes first, although the crossing at 0.5 lies before it on the edge: the
  // points aren't sorted by parameter here.
  EXPECT_NEAR(pnts[0].m_pntOnEdge.m_edgeParam, 1, TOL);
  EXPECT_FALSE(pnts[0].m_pntOnBndEdge.m_pEdge);
  EXPECT_NEAR(pnts[1].m_pntOnEdge.m_edgeParam, 0.5, TOL);
  EXPECT_EQ(pnts[1].m_pntOnBndEdge.m_pEdge, wide->getEdgeList()[0]);
  EXPECT_NEAR(pnts[1].m_pntOnBndEdge.m_edgeParam, 0.5, TOL);
}

// At a pole any u fits the point, so the neighbour's parameters come from the boundary edge, not from a projection.
TEST(IntersectEdgeWithFaceTest, PointsAtPolesTakeTheParametersOfTheBoundary) {
  Owner<Geometry> const cone = makeConeSector();
  Face* const face = getFace(*cone, 0);
  // The same cone, with its u a quarter turn behind.
  Face neighbour(/*hist=*/nullptr, new ConeSurf(XYZ(0, 1, 0), XYZ(-1, 0, 0), XYZ(0, 0, 1), XYZ(), PI / 4),
                 /*geom=*/nullptr, /*flip=*/false);
  for (int i = 0; i < 3; ++i) {
    Edge* const edge = cone->getEdgeList()[i];
    edge->m_face[1] = &neighbour;
    // On side 1 both ends get the u of side 0 less a quarter turn and the same v, which is the
    // same point on the turned cone.
    for (EdgePnt* pnt : {&edge->m_first, &edge->m_last}) pnt->set(1, UV((*pnt)[0][0] - HALF_PI, (*pnt)[0][1]));
  }
  SampleEdge const edge({0, 0, -1}, {0, 0, 3}, {1, 1, 0});
  CompareSetResult result;
  Arr<ConstEdgeFaceIntPnt> pnts;
  ASSERT_EQ(intersectEdgeWithFace(edge, face, TessEpsCntrl(), &result, &pnts), ERR_SUCCESS);
  ASSERT_EQ(pnts.size(), 1);
  EXPECT_NEAR(pnts[0].m_pntOnEdge.m_edgeParam, 0.25, TOL);
  PntOnConstEdge const& onBnd = pnts[0].m_pntOnBndEdge;
  ASSERT_TRUE(onBnd.m_pEdge);
  EdgePnt const& end = onBnd.m_edgeParam < 0.5 ? onBnd.m_pEdge->m_first : onBnd.m_pEdge->m_last;
  // Compared exactly and as parameters, because at the apex a wrong u would still evaluate to the
  // right point.
  for (int side : {0, 1}) EXPECT_TRUE(UV(onBnd.m_edgePnt[side]) == UV(end[side]));
  EXPECT_TRUE(pnts[0].m_uv == UV(end[0]));
  // The neighbour is declared after the cone and so destroyed before it. Without this reset the
  // edges would still point to it while the cone is taken down.
  for (int i = 0; i < 3; ++i) cone->getEdgeList()[i]->m_face[1] = nullptr;
}

}
