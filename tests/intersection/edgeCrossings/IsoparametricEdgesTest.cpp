/*
 * Crossings of two edges that each hold one face parameter constant are checked, and so is the
 * parameter of such an edge at a given running value. The edges lie on a plane where (u, v) is (x,
 * y), so expected results follow from the coordinates. The helper turns bare end points into the
 * constant index, constant value and range that the intersection wants.
 */
#include "intersection/edgeCrossings/IsoparametricEdges.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "topology/SampleSolids.h"

namespace {

// One-sided edges on a plane with (u, v) = (x, y).
struct Plate {
  Owner<Geometry> geom = makeSheet({makeRectangle({-5, -5}, {5, 5})});
  Face* face = getFace(*geom, 0);

  Edge* addEdge(UV const& start, UV const& end) {
    auto* const edge = new Edge(geom.get(), nullptr, face, nullptr, /*flip=*/false, /*is3DArc=*/false);
    EXPECT_EQ(edge->add2EdgePnts(0, start, end, /*updateEnvelopes=*/false), ERR_SUCCESS);
    return edge;
  }
};

Err intersect(Plate& plate, UV const (&ends1)[2], UV const (&ends2)[2], bool isLinear, Arr<EdgeIntPnt>* crossings) {
  UV const* const ends[2] = {ends1, ends2};
  Edge* edges[2];
  int constIdx[2];
  double ranges[2][2];
  for (int i : {0, 1}) {
    edges[i] = plate.addEdge(ends[i][0], ends[i][1]);
    // Equal u at both ends means that u is constant and v runs; otherwise v is taken as constant,
    // so a slanted edge must not be passed. From (0.3, 1) to (0.3, 0) this gives index 0, value
    // 0.3 and the range {1, 0}, which keeps the direction of the edge.
    constIdx[i] = ends[i][0].u == ends[i][1].u ? 0 : 1;
    for (int end : {0, 1}) ranges[i][end] = ends[i][end][1 - constIdx[i]];
  }
  return intersectIsoparametricEdges(edges[0], constIdx[0], ends1[0][constIdx[0]], ranges[0], isLinear, edges[1],
                                     constIdx[1], ends2[0][constIdx[1]], ranges[1], isLinear, plate.face,
                                     TessEpsCntrl(), crossings, /*overlaps=*/nullptr);
}

TEST(IsoparametricEdgesTest, EdgesAreIntersected) {
  constexpr double BARELY = 1e-5;  // within the vertex tolerance
  struct {
    UV edge1[2], edge2[2];
    // The first value belongs to edge 1, the second to edge 2. In the second row edge 1 runs down
    // from v = 1, so v = 0.7 lies at 0.3. Ends that miss by BARELY snap to 0 or 1. Collinear edges
    // cross only if they touch end to end; an overlap gives none.
    std::vector<double> params;  // of the crossing on both edges, if there is one
  } const cases[] = {
      {{{0.3, 0}, {0.3, 1}}, {{0, 0.7}, {1, 0.7}}, {0.7, 0.3}},
      {{{0.3, 1}, {0.3, 0}}, {{0, 0.7}, {1, 0.7}}, {0.3, 0.3}},
      {{{0.3, 0}, {0.3, 0.7 - BARELY}}, {{0, 0.7}, {1, 0.7}}, {1, 0.3}},
      {{{0.3, 0}, {0.3, 1}}, {{0.3 + BARELY, 0.7}, {1, 0.7}}, {0.7, 0}},
      {{{0.3, 0}, {0.3, 0.6}}, {{0, 0.7}, {1, 0.7}}, {}},
      {{{0.3, 0}, {0.3, 1}}, {{0.3, 1}, {0.3, 2}}, {1, 0}},
      {{{0.3, 0}, {0.3, 1}}, {{0.3, 0.5}, {0.3, 2}}, {}},
      {{{0.3, 0}, {0.3, 1}}, {{0.4, 0}, {0.4, 1}}, {}},
  };
  for (auto const& test : cases) {
    for (bool isLinear : {false, true}) {
      SCOPED_TRACE(&test - cases);
      Plate plate;
      Arr<EdgeIntPnt> crossings(1);
      DbgReportCapture reports;
      ASSERT_EQ(intersect(plate, test.edge1, test.edge2, isLinear, &crossings), ERR_SUCCESS);
      EXPECT_EQ(reports.get().size(), 0);
      // This also guards the access to the first crossing below.
      ASSERT_EQ(crossings.size(), test.params.empty() ? 0 : 1);
      for (size_t i = 0; i < test.params.size(); ++i)
        EXPECT_NEAR(crossings[0].m_pnts[i].m_edgeParam, test.params[i], 1e-9);
    }
  }
}

TEST(IsoparametricEdgesTest, ValuesOffTheEdgeHaveNoParameter) {
  Plate plate;
  Edge const* const edge = plate.addEdge({2, 0}, {2, 4});
  double param;
  EXPECT_EQ(findIsoEdgeParam(edge, 0, 0, 1, &param), ERR_SUCCESS);
  EXPECT_NEAR(param, 0.25, 1e-9);
  // Parameter 1.00000000025 is snapped to exactly 1, while 4.1 is too far beyond the end at v = 4.
  EXPECT_EQ(findIsoEdgeParam(edge, 0, 0, 4 + 1e-9, &param), ERR_SUCCESS);
  EXPECT_EQ(param, 1);
  EXPECT_EQ(findIsoEdgeParam(edge, 0, 0, 4.1, &param), ERR_FAILURE);
}

}
