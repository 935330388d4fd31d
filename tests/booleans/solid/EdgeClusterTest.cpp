/*
 * Collects the faces around a cluster of edges as directions in a plane across it, which is what a
 * cyclic sort of them needs. The tests put a cluster together by hand, give it its section plane
 * and pass it to the controller of a Boolean that has not been run. They then check the
 * directions, which of them enter and leave the material, and how many come from either operand.
 */
#include "booleans/solid/EdgeCluster.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "topology/SampleSolids.h"

namespace {

// The number of the end is also its parameter, 0 at the start and 1 at the end.
PntOnEdge endOf(Edge* edge, int end) { return {edge, double(end), end == 0 ? edge->m_first : edge->m_last}; }

EdgeCluster makeCluster(std::vector<ClusterEdge> const& edges, int type, VertexInfo const& vertex = VertexInfo()) {
  EdgeCluster cluster;
  for (ClusterEdge const& edge : edges) cluster.m_edges.append(edge);
  cluster.m_clusterType = type;
  cluster.m_clusterTypeSet = true;
  // Comes last, because the position of the plane depends on the edges and on the vertex.
  EXPECT_EQ(cluster.setEvalPntAndXSecPlane(&vertex), ERR_SUCCESS);
  return cluster;
}

// An empty Boolean of a geometry and a box.
struct Fixture {
  explicit Fixture(Owner<Geometry> geom0)
      : first(std::move(geom0)),
        second(makeBox()),
        controller(first.get(), second.get(), BtIntersect, false, false, BooleanOptionsAbsorb(),
                   /*shrinkBoxTest=*/true) {}

  // Declared before the controller, which gets plain pointers to them: members are constructed in
  // this order and destroyed in reverse.
  Owner<Geometry> const first, second;
  BooleanController controller;
};

// The direction is stored in coordinates of the section plane; this brings it back to space with
// length 1.
XYZ getDir(FaceXSecForCyclicSort const& xsec) {
  XYZ dir = xsec.m_xDir * xsec.m_dir.u + xsec.m_yDir * xsec.m_dir.v;
  EXPECT_EQ(dir.unit(), ERR_SUCCESS);
  return dir;
}

bool isInUnitBox(XYZ const& pnt) {
  return std::all_of(&pnt[0], &pnt[0] + 3, [](double x) { return x > 0 && x < 1; });
}

// From either end, on faces that are flipped or not, at the vertex or in the middle of the edge.
TEST(EdgeClusterTest, MaterialLiesBetweenEntranceAndExit) {
  Fixture f(makeBox());
  VertexInfo tangency;
  tangency.m_isTangencyVertex = true;
  for (int i = 0; i < f.first->allEdgeCount(); ++i)
    for (int end : {0, 1})
      for (VertexInfo vertex : {VertexInfo(), tangency}) {
        Edge* const edge = f.first->getEdgeList()[i];
        // The flag tells whether the edge starts at the vertex, so it has to agree with the end.
        EdgeCluster cluster = makeCluster({{endOf(edge, end), end == 0, PoeGeom0Edge}}, 0, vertex);
        Arr<FaceXSecForCyclicSort> xsecs;
        ASSERT_EQ(f.controller.collectFacesForCyclicSort(&vertex, &cluster, nullptr, &xsecs), ERR_SUCCESS);
        ASSERT_EQ(xsecs.size(), 2);
        ASSERT_NE(xsecs[0].m_isEntrance, xsecs[1].m_isEntrance);
        XYZ const entrance = getDir(xsecs[xsecs[0].m_isEntrance ? 0 : 1]);
        XYZ const exit = getDir(xsecs[xsecs[0].m_isEntrance ? 1 : 0]);
        // The turn from entrance to exit about the plane normal sweeps the material, which fills a
        // quarter at the edge of a box.
        EXPECT_NEAR(vecAngle(entrance, exit, xsecs[0].m_planeNormal), HALF_PI, 1e-9);
        XYZ start, last;
        ASSERT_EQ(edge->getEndsXyz(start, last), ERR_SUCCESS);
        // A small step along both faces leads into the box. From the middle of an edge on the x
        // axis it reaches (0.5, 0.1, 0.1); with directions pointing away it would end at negative
        // coordinates.
        EXPECT_TRUE(isInUnitBox((start + last) * 0.5 + (entrance + exit) * 0.1));
        // At a tangency vertex the section is taken in the middle of the edge, otherwise at the
        // end where the vertex is.
        XYZ const place = vertex.m_isTangencyVertex ? (start + last) * 0.5 : end == 0 ? start : last;
        EXPECT_LT(vecDist(cluster.m_xsecPlane.getOrigin(), place), 1e-9);
      }
}

// The back of its face stands in for the missing one, without any thickness. The second operand has no such edges.
TEST(EdgeClusterTest, OneSidedEdgesHaveTheirFaceTwice) {
  Fixture f(makeSheet({makeRectangle({0, 0}, {1, 1})}));
  Edge* const edge = f.first->getEdgeList()[0];
  VertexInfo vertex;
  Arr<FaceXSecForCyclicSort> xsecs;
  EdgeCluster cluster = makeCluster({{endOf(edge, 0), true, PoeGeom0Edge}}, 0);
  ASSERT_EQ(f.controller.collectFacesForCyclicSort(&vertex, &cluster, nullptr, &xsecs), ERR_SUCCESS);
  ASSERT_EQ(xsecs.size(), 2);
  EXPECT_EQ(xsecs[0].m_dir, xsecs[1].m_dir);
  EXPECT_NE(xsecs[0].m_isEntrance, xsecs[1].m_isEntrance);
  EXPECT_NE(xsecs[0].m_isOtherSide, xsecs[1].m_isOtherSide);

  DbgReportCapture const reports;
  // The same edge, now passed off as one of the second operand, must be refused with a report.
  cluster.m_edges[0].m_edgeType = PoeGeom1Edge;
  EXPECT_EQ(f.controller.collectFacesForCyclicSort(&vertex, &cluster, nullptr, &xsecs), ERR_FAILURE);
  EXPECT_EQ(reports.count("Inconsistency in BooleanController::collectFacesForCyclicSort."), 1);
}

// Faces go on beyond intersection edges and beyond edges that lie inside them, but end at edges of their own.
TEST(EdgeClusterTest, FacesThatGoOnAreCollectedTwice) {
  Fixture f(makeBox());
  Edge* const edge = f.first->getEdgeList()[0];
  Face* const otherFace = getFace(*f.second, 3);
  auto* const crossing = new Edge(f.first.get(), /*hist=*/nullptr, edge->getFace(0), otherFace, /*flip=*/false,
                                  /*is3DArc=*/false);
  XYZ start, end;
  ASSERT_EQ(edge->getEndsXyz(start, end), ERR_SUCCESS);
  // Runs from end to start, against the edge of the box. Its end 1 is therefore where the other
  // edge starts, and both leave that point in the same direction.
  ASSERT_EQ(crossing->add2EdgePnts(end, start, /*updateEnvelopes=*/false), ERR_SUCCESS);

  ClusterEdge const own{endOf(edge, 0), true, PoeGeom0Edge}, back{endOf(crossing, 1), false, PoeIntersectionEdge};
  PntOnFace const containing{otherFace, UV(0.5, 0.5)};
  struct {
    std::vector<ClusterEdge> edges;
    PntOnFace const* containingFace;
    int counts[2];  // by operand
  } const cases[] = {{{back}, nullptr, {2, 2}}, {{back, own}, nullptr, {2, 2}}, {{own}, &containing, {2, 2}}};
  // The crossing alone lets both faces go on, two opposite directions each. With the box's own
  // edge the first operand has its two faces at a right angle instead. In the last case the second
  // operand is present only through the containing face.
  for (auto const& c : cases) {
    EdgeCluster cluster = makeCluster(c.edges, c.containingFace ? 0 : MIXED_CLUSTER);
    VertexInfo vertex;
    Arr<FaceXSecForCyclicSort> xsecs;
    ASSERT_EQ(f.controller.collectFacesForCyclicSort(&vertex, &cluster, c.containingFace, &xsecs), ERR_SUCCESS);
    XYZ sums[2];
    int counts[2] = {0, 0};
    for (FaceXSecForCyclicSort const& xsec : xsecs) {
      ++counts[xsec.m_geomIdx];
      sums[xsec.m_geomIdx] = sums[xsec.m_geomIdx] + getDir(xsec);
    }
    for (int operand : {0, 1}) EXPECT_EQ(counts[operand], c.counts[operand]);
    // Opposite directions cancel, so a zero sum shows that a face goes on straight through the
    // edge.
    EXPECT_TRUE(sums[1].isZero());
    EXPECT_EQ(sums[0].isZero(), c.edges.size() == 1 && !c.containingFace);
  }
}

}
