#include "booleans/solid/IntersectEdgeWithFace.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "booleans/solid/EdgeFaceIntPnt.h"
#include "surfaces/analytic/ConeSurf.h"
#include "topology/SampleSolids.h"

namespace {

constexpr double TOL = 1e-6;

// One edge between two points, on a triangle that rises from it in the direction.
class SampleEdge {
 public:
  SampleEdge(XYZ const& start, XYZ const& end, XYZ const& side)
      : m_geom(makePolyhedron({start, end, start + side}, {{{0, 1, 2}}})) {}
  operator Edge const*() const { return m_geom->getEdgeList()[0]; }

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
  XYZ const aside(0.3, 0.7, 0), up(0.1, 0.2, 1);
  struct {
    char const* name;
    SampleEdge edge;
    CompareSetResult result;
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
      for (int side = 0; bndEdge && side < 2; ++side) {
        bndEdge->getFace(side)->evaluate(pnt.m_pntOnBndEdge.m_edgePnt[side], onFace);
        EXPECT_LT(vecDist(onFace, pnt.m_xyz), TOL);
      }
    }
  }
}

// Two sheets in one plane, each of two halves. Nothing but the crossing of the lines between the halves shows that these
// meet inside the face.
TEST(IntersectEdgeWithFaceTest, EdgesInsideOnePlaneAreCrossed) {
  Owner<Geometry> const tall = makePolyhedron({{0, -1, 0}, {0, 1, 0}, {-1, 1, 0}, {-1, -1, 0}, {1, -1, 0}, {1, 1, 0}},
                                              {{{0, 1, 2, 3}}, {{1, 0, 4, 5}}});
  Owner<Geometry> const wide = makePolyhedron({{-2, 0, 0}, {2, 0, 0}, {2, 2, 0}, {-2, 2, 0}, {-2, -2, 0}, {2, -2, 0}},
                                              {{{0, 1, 2, 3}}, {{1, 0, 4, 5}}});
  Edge const* const edge = tall->getEdgeList()[0];
  CompareSetResult result;
  Arr<ConstEdgeFaceIntPnt> pnts;
  ASSERT_EQ(intersectEdgeWithFace(edge, getFace(*wide, 0), TessEpsCntrl(), &result, &pnts), ERR_SUCCESS);
  EXPECT_EQ(result, CSR_WHOLE_A);
  ASSERT_EQ(pnts.size(), 2);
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
  for (int side : {0, 1}) EXPECT_TRUE(UV(onBnd.m_edgePnt[side]) == UV(end[side]));
  EXPECT_TRUE(pnts[0].m_uv == UV(end[0]));
  for (int i = 0; i < 3; ++i) cone->getEdgeList()[i]->m_face[1] = nullptr;
}

}
