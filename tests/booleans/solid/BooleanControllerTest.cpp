/*
 * Drives single steps of a solid Boolean by hand. The tests fill the controller's vertices, edge
 * classes and outlines themselves, call one step and look at the state it leaves. What the steps
 * share is the list of vertices, whose points refer to edges: when an edge is split, it is marked
 * as discarded and these points must move on to its pieces.
 */
#include "booleans/solid/BooleanController.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/SplitEdgesAtVertices.h"
#include "history/LocalGeomGenerator.h"
#include "topology/SampleSolids.h"

namespace {

// Interpolates between the two end points, so the place fits the parameter on straight edges.
PntOnEdge pntAt(Edge* edge, double t) { return {edge, t, EdgePnt::linCom(edge->m_first, 1 - t, edge->m_last, t)}; }

XYZ getPlace(PntOnEdge const& pnt) {
  XYZ place;
  EXPECT_EQ(pnt.m_pEdge->evalxyz(pnt.m_edgeParam, place, nullptr, nullptr), ERR_SUCCESS);
  return place;
}

// The type selects which of the vertex's lists receives the point. The place comes from evaluating
// the edge, not from the interpolated point.
VertexInfo makeVertex(PntOnEdge const& pnt, POEType list) {
  VertexInfo vertex;
  vertex.m_xyz = getPlace(pnt);
  vertex.getList(list)->append(pnt);
  return vertex;
}

// A Boolean of two boxes in which nothing has happened yet.
struct Fixture {
  explicit Fixture(Owner<Geometry> geom0 = makeBox(), BooleanType opType = BtIntersect, bool inverted0 = false,
                   bool inverted1 = false)
      : first(std::move(geom0)),
        second(makeBox()),
        controller(first.get(), static_cast<Geometry const*>(second.get()), opType, inverted0, inverted1,
                   BooleanOptionsCopy(), /*shrinkBoxTest=*/true) {}

  // Declared before the controller, which is constructed from pointers to both.
  Owner<Geometry> const first, second;
  BooleanController controller;
};

// Inversions are resolved by turning the operation into one on the solids themselves. The nearby
// copy is kept where that outcome lies within the first solid. The union of an inverted A with B
// is the complement of A minus B: no full copy, but an inverted result. Inverted A minus inverted
// B is B minus A, which needs the full copy and isn't inverted.
TEST(BooleanControllerTest, ModeAndInversionFollowTheOperation) {
  struct {
    BooleanType opType;
    bool inverted[2];
    bool copiesAll, isResultInverted;
  } const cases[] = {
      {BtUnion, {false, false}, true, false},     {BtUnion, {true, false}, false, true},
      {BtUnion, {false, true}, true, true},       {BtDifference, {false, false}, false, false},
      {BtDifference, {true, false}, true, true},  {BtDifference, {true, true}, true, false},
      {BtIntersect, {false, true}, false, false}, {BtIntersect, {true, true}, true, true},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(testing::Message() << c.opType << c.inverted[0] << c.inverted[1]);
    DbgReportCapture const reports;
    Fixture const f(makeBox(), c.opType, c.inverted[0], c.inverted[1]);
    EXPECT_EQ(f.controller.m_mode, c.copiesAll ? BcoFullCopy : BcoNearbyCopy);
    EXPECT_EQ(reports.count("Inappropriate request for optimized copy Boolean"), c.copiesAll ? 1 : 0);
    EXPECT_EQ(f.controller.isResultInverted(), c.isResultInverted);
  }
}

TEST(BooleanControllerTest, AnotherFaceKeyNeedsAGenerator) {
  Fixture f;
  DbgReportCapture const reports;
  EXPECT_EQ(f.controller.setFaceKey0(5), ERR_SUCCESS);
  EXPECT_EQ(f.controller.setFaceKey0(7), ERR_FAILURE);
  // The refused call must leave the earlier key in place.
  EXPECT_EQ(f.controller.m_faceKey0, 5);
  EXPECT_EQ(reports.count("Cannot be changed if geometry 0 is not using a local geom gen"), 1);
  LocalGeomGenerator generator;
  f.first->setCurGeomGenerator(&generator);
  EXPECT_EQ(f.controller.setFaceKey0(7), ERR_SUCCESS);
  EXPECT_EQ(f.controller.m_faceKey0, 7);
}

TEST(BooleanControllerTest, ClassesTellWhetherTheFirstOperandChanged) {
  for (bool isGeom1Edge : {false, true})
    for (EdgeClass edgeClass : {EdgeClassKept, EdgeClassDiscarded}) {
      Fixture f;
      Edge* const edge = f.first->getEdgeList()[0];
      EXPECT_FALSE(f.controller.isEdgeDiscarded(edge));
      f.controller.setEdgeClass(edge, edgeClass, &isGeom1Edge);
      EXPECT_EQ(f.controller.isEdgeDiscarded(edge), edgeClass == EdgeClassDiscarded);
      // The first operand changes when it loses an edge of its own or gains one from the second.
      // Keeping its own edge or dropping one of the other's changes nothing.
      EXPECT_EQ(f.controller.m_geom0Changed, isGeom1Edge == (edgeClass == EdgeClassKept));
    }
}

TEST(BooleanControllerTest, EdgesAtAPointAreListedAtTheVertex) {
  std::vector<XYZ> const corners = {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, {1, 1, 1}};
  // Three sides of a pyramid without its fourth side and its base. Four edges meet at the apex,
  // and the outer two of them have a face on one side only.
  Fixture f(makePolyhedron(corners, {{{0, 1, 4}}, {{1, 2, 4}}, {{2, 3, 4}}}));
  ASSERT_TRUE(f.controller.m_geomOpen[0]);
  Edge* edge = nullptr;  // from the second corner to the apex
  for (int i = 0; i < f.first->allEdgeCount(); ++i) {
    Edge* const candidate = f.first->getEdgeList()[i];
    // The sum is small only if the edge starts at the second corner and also ends at the apex, so
    // the direction is checked too.
    if (vecDist(getPlace(pntAt(candidate, 0)), corners[1]) + vecDist(getPlace(pntAt(candidate, 1)), corners[4]) < 1e-9)
      edge = candidate;
  }
  ASSERT_TRUE(edge);
  VertexInfo vertex;
  int idx;
  EXPECT_EQ(f.controller.addEdgesAtPnt(&vertex, 0, pntAt(edge, 1), &idx), ERR_SUCCESS);
  EXPECT_EQ(vertex.m_pntsOnEdges[0].size(), 4);
  EXPECT_EQ(vertex.m_pntsOnEdges[0][idx].m_pEdge, edge);

  DbgReportCapture const reports;
  // In a geometry that counts as closed, an edge with a single face is an error, so the same call
  // now fails.
  f.controller.m_geomOpen[0] = false;
  EXPECT_EQ(f.controller.addEdgesAtPnt(&vertex, 0, pntAt(edge, 1), &idx), ERR_FAILURE);
  EXPECT_EQ(reports.count("Single-sided input edge for findEdgesAtPnt."), 1);
  // The index of the operand may be 0 or 1.
  EXPECT_EQ(f.controller.addEdgesAtPnt(&vertex, 2, pntAt(edge, 1), &idx), ERR_BAD_ARGUMENTS);
}

// The second vertex splits the piece that the first one has left there. A vertex at an end splits nothing.
TEST(BooleanControllerTest, EdgesAreSplitAtAllTheirVertices) {
  Fixture f;
  LocalGeomGenerator generator;
  f.first->setCurGeomGenerator(&generator);
  Edge* const edge = f.first->getEdgeList()[0];
  Face* const faces[2] = {edge->getFace(0), edge->getFace(1)};
  double const params[] = {0.75, 0.25, 1};
  for (double t : params) f.controller.m_vertices.append(makeVertex(pntAt(edge, t), PoeGeom0Edge));
  ASSERT_EQ(f.controller.splitEdgesAtVertex(), ERR_SUCCESS);

  EXPECT_TRUE(f.controller.isEdgeDiscarded(edge));
  for (int i = 0; i < 3; ++i) {
    VertexInfo const& vertex = f.controller.m_vertices[i];
    // A vertex that splits the edge lists both pieces that meet there. The one at the end lists
    // just the last piece, which has replaced the discarded edge.
    ASSERT_EQ(vertex.getNumPntsOnEdge(), i < 2 ? 2 : 1);
    for (PntOnEdge const& pnt : vertex.m_pntsOnEdges[0]) {
      EXPECT_FALSE(canSplitEdge(pnt, *f.controller.m_pTessEpsCntrl));
      EXPECT_FALSE(f.controller.isEdgeDiscarded(pnt.m_pEdge));
      EXPECT_LT(vecDist(getPlace(pnt), vertex.m_xyz), 1e-9);
    }
  }
  for (Face* face : faces) {
    int numEdges = 0;
    // The loop is a ring, so it ends on returning to the first edge. The count lets it pass the
    // start, where the two are equal already.
    for (Edge const* at = face->getFirstLoop()->first(); at != face->getFirstLoop()->first() || !numEdges;
         at = at->next(face))
      ++numEdges;
    // Four edges, one of which has become three.
    EXPECT_EQ(numEdges, 6);
  }
}

TEST(BooleanControllerTest, AnEdgeWithoutAPlaceCannotBeSplit) {
  Edge edge;
  // The parameter is well inside the edge, but the edge point is a default one, without a place.
  EXPECT_FALSE(canSplitEdge(PntOnEdge(&edge, 0.5, EdgePnt()), TessEpsCntrl()));
}

TEST(BooleanControllerTest, VerticesThatNearlyCoincideAreRefused) {
  Fixture f;
  Edge* const edge = f.first->getEdgeList()[0];
  // The two vertices are only 5e-10 of the edge's length apart, so a piece between them would be
  // practically without length.
  for (double t : {0.5, 0.5 + 5e-10}) f.controller.m_vertices.append(makeVertex(pntAt(edge, t), PoeGeom0Edge));
  DbgReportCapture const reports;
  EXPECT_EQ(f.controller.splitEdgesAtVertex(), ERR_FAILURE);
  EXPECT_EQ(reports.count("Internal error: nearly coincident VertexInfos."), 1);
}

TEST(BooleanControllerTest, IntersectionEdgesEndAtTangencyVertices) {
  Fixture f;
  BooleanController& controller = f.controller;
  Edge const& model = *f.first->getEdgeList()[0];
  Face *const face0 = model.getFace(0), *const face1 = model.getFace(1);
  // Stands for an intersection edge and runs along an edge of the box, with the same end points
  // and faces.
  auto* const edge = new Edge(f.first.get(), /*hist=*/nullptr, face0, face1, /*flip=*/false, /*is3DArc=*/false);
  Arr<EdgePnt> edgePnts;
  for (EdgePnt const& end : {model.m_first, model.m_last}) edgePnts.append(end);
  edge->setEdgePnts(edgePnts, /*updateEnvelopes=*/false);
  for (double t : {0.0, 1.0}) controller.m_vertices.append(makeVertex(pntAt(edge, t), PoeIntersectionEdge));
  // The count covers the two end vertices. The tangency vertex is appended behind them and not
  // counted, and its lists are still empty: the call has to find the edge it lies on by its place.
  controller.m_numVertices = 2;
  VertexInfo tangency;
  tangency.m_xyz = getPlace(pntAt(edge, 0.25));
  controller.m_vertices.append(tangency);

  {
    DbgReportCapture const reports;
    // The faces have no outlines yet. The failed call must not split anything, as the same edge is
    // used again below.
    EXPECT_EQ(controller.addAndSplitIntEdgesAtTangencyVertices(), ERR_FAILURE);
    EXPECT_EQ(reports.count("Empty Outline stored for face."), 1);
  }
  for (Face* face : {face0, face1})
    for (XYZ const& corner : {XYZ(0, 0, 0), XYZ(1, 1, 1)}) controller.m_faceOutlines[face].addPoint(corner);
  ASSERT_EQ(controller.addAndSplitIntEdgesAtTangencyVertices(), ERR_SUCCESS);

  Arr<PntOnEdge> const& pnts = controller.m_vertices[2].m_pntsOnIntEdges;
  ASSERT_EQ(pnts.size(), 2);
  // The end vertices must have moved from the old edge to its pieces: the first one to the piece
  // before the tangency, the second one to the piece after it.
  EXPECT_EQ(controller.m_vertices[0].m_pntsOnIntEdges[0].m_pEdge, pnts[0].m_pEdge);
  EXPECT_EQ(controller.m_vertices[1].m_pntsOnIntEdges[0].m_pEdge, pnts[1].m_pEdge);
  EXPECT_TRUE(controller.isEdgeDiscarded(edge));
}

}
