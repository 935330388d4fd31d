/*
 * Tests the record that a vertex keeps of the edges it lies on: one list for each operand and a
 * third for intersection edges. The tests add points, look them up by a single index over all
 * lists, and replace an edge by its two pieces, either when the split is elsewhere on the edge or
 * when it is at this vertex. The edges of a box merely stand in as distinct edges, so old, first
 * and second needn't be parts of one another.
 */
#include "booleans/solid/VertexInfo.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "topology/SampleSolids.h"

namespace {

constexpr double TOL = 1e-6;

// Blends the two ends, so t = 0 gives the first and t = 1 the last.
EdgePnt between(Edge const& edge, double t) { return EdgePnt::linCom(edge.m_first, 1 - t, edge.m_last, t); }
PntOnEdge pntAt(Edge* edge, double t) { return {edge, t, between(*edge, t)}; }

TEST(VertexInfoTest, AnEdgeIsListedOnce) {
  Owner<Geometry> const box = makeBox();
  Edge* const edge = box->getEdgeList()[0];
  VertexInfo vertex;
  bool added;
  int idx;
  // Takes index 0, so that the edge under test gets index 1 and a wrong 0 would show.
  ASSERT_EQ(vertex.addPntOnEdge(1, pntAt(box->getEdgeList()[1], 0), TOL), ERR_SUCCESS);
  ASSERT_EQ(vertex.addPntOnEdge(1, pntAt(edge, 0.5), TOL, &added, &idx), ERR_SUCCESS);
  EXPECT_TRUE(added && idx == 1);

  // The position decides whether a point is the stored one, not the parameter. Parameter 0.6 with
  // the position of 0.5 is accepted with a warning, while a position at 0.6 is refused. In each
  // case the stored entry keeps its parameter 0.5.
  struct {
    PntOnEdge pnt;
    Err err;
    char const* warning;
  } const cases[] = {
      {pntAt(edge, 0.5 + TOL / 2), ERR_SUCCESS, ""},
      {PntOnEdge(edge, 0.6, between(*edge, 0.5)), ERR_SUCCESS, "inaccurate edge parameter(s) may cause problems."},
      {pntAt(edge, 0.6), ERR_FAILURE, "input point differs from stored point on same edge."},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.warning);
    DbgReportCapture const reports;
    EXPECT_EQ(vertex.addPntOnEdge(1, c.pnt, TOL, &added, &idx), c.err);
    EXPECT_EQ(reports.get().size(), *c.warning ? 1 : 0);
    EXPECT_EQ(reports.count(c.warning), reports.get().size());
    EXPECT_FALSE(added);
    EXPECT_EQ(idx, c.err ? -1 : 1);
    EXPECT_EQ(vertex.getNumPntsOnEdge(), 2);
    EXPECT_EQ(vertex.m_pntsOnEdges[1][1].m_edgeParam, 0.5);
  }
  // Lists 0 and 1 belong to the operands and 2 to the intersection edges, so 3 is out of range.
  EXPECT_EQ(vertex.addPntOnEdge(3, pntAt(edge, 0.5), TOL), ERR_BAD_ARGUMENTS);
}

TEST(VertexInfoTest, OneIndexRunsThroughAllLists) {
  Owner<Geometry> const box = makeBox();
  VertexInfo vertex;
  // List 1 stays empty. Index 2 then skips the single entry of list 0 and finds the second one of
  // list 2, which is edge 2.
  for (int i = 0; i < 4; ++i)
    ASSERT_EQ(vertex.addPntOnEdge(i == 0 ? 0 : 2, pntAt(box->getEdgeList()[i], 0), TOL), ERR_SUCCESS);
  POEType list;
  EXPECT_EQ(vertex.getPntOnEdge(2, &list)->m_pEdge, box->getEdgeList()[2]);
  EXPECT_EQ(list, PoeIntersectionEdge);
  DbgReportCapture const reports;
  EXPECT_EQ(vertex.getPntOnEdge(4), nullptr);
  EXPECT_EQ(reports.count("Input index is too large in VertexInfo::getPntOnEdge."), 1);
  EXPECT_EQ(vertex.getPntOnEdge(-1), nullptr);
  EXPECT_EQ(reports.count("Invalid input for VertexInfo::getPntOnEdge"), 1);
}

TEST(VertexInfoTest, PointsFollowASplitElsewhere) {
  Owner<Geometry> const box = makeBox();
  Edge *const old = box->getEdgeList()[0], *const first = box->getEdgeList()[1], *const second = box->getEdgeList()[2];
  // The parameter is rescaled to the piece it falls on: 0.85 gives (0.85 - 0.25) / 0.75 = 0.8 on
  // the second, 0.1 gives 0.1 / 0.25 = 0.4 on the first. A point 5e-10 from the split is refused
  // and stays on the old edge.
  struct {
    double param;
    Err err;
    Edge* edge;
    double newParam;
  } const cases[] = {
      {0.85, ERR_SUCCESS, second, 0.8}, {0.1, ERR_SUCCESS, first, 0.4}, {0.25 + 5e-10, ERR_FAILURE, old, 0.25 + 5e-10}};
  for (auto const& c : cases) {
    VertexInfo vertex;
    vertex.m_pntsOnIntEdges.append(pntAt(old, c.param));
    DbgReportCapture const reports;
    EXPECT_EQ(vertex.reparametrizeForEdgeSplit(old, 0.25, first, second), c.err);
    EXPECT_EQ(vertex.m_pntsOnIntEdges[0].m_pEdge, c.edge);
    EXPECT_NEAR(vertex.m_pntsOnIntEdges[0].m_edgeParam, c.newParam, 1e-12);
    EXPECT_EQ(reports.count("Internal error: nearly coincident VertexInfos."), c.err ? 1 : 0);
  }
}

// Also when the edge is in two lists, or twice in one because it is closed.
TEST(VertexInfoTest, BothPiecesMeetAtTheSplit) {
  Owner<Geometry> const box = makeBox();
  Edge *const old = box->getEdgeList()[0], *const first = box->getEdgeList()[1], *const second = box->getEdgeList()[2];
  Edge* const other = box->getEdgeList()[3];
  VertexInfo vertex;
  for (double t : {0.0, 1.0}) vertex.m_pntsOnEdges[0].append(pntAt(old, t));
  vertex.m_pntsOnEdges[1].append(pntAt(other, 1));
  vertex.m_pntsOnIntEdges.append(pntAt(old, 0.5));
  ASSERT_EQ(vertex.replaceEdgeSplitAtVertex(old, first, second), ERR_SUCCESS);

  Arr<PntOnEdge> pnts;
  vertex.getAllPntsOnEdge(pnts);
  std::vector<std::pair<Edge*, double>> places;
  for (PntOnEdge const& pnt : pnts) places.emplace_back(pnt.m_pEdge, pnt.m_edgeParam);
  // Each entry of the old edge becomes the end of the first piece, in place, and the start of the
  // second, added at the end of the same list. The point on the other edge is untouched.
  EXPECT_EQ(places, (std::vector<std::pair<Edge*, double>>{
                        {first, 1}, {first, 1}, {second, 0}, {second, 0}, {other, 1}, {first, 1}, {second, 0}}));
  // This entry stems from the old edge's point at 1 and still has its position on the face,
  // although its parameter is now 0.
  EXPECT_EQ(UV(pnts[3].m_edgePnt[0]), UV(old->m_last[0]));
}

}
