/*
 * Checks how edge ends that belong to one place are brought together. refine moves the ends noted
 * at a vertex to a common point of their faces, and splitEdges gives each face edges of its own.
 * Vertices collects the ends of a whole geometry by place, so it has to be built while the ends
 * still coincide. getSpreadAt then measures through the surfaces, because an edge stores its
 * points as parameters on its faces.
 */
#include "intersection/edgeEditing/TempImportVertex.h"

#include "intersection/edgeEditing/BoxWithHistory.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"

namespace {

// An index means the same place in both arrays, so they may only grow together.
struct Vertices {
  std::vector<XYZ> places;
  std::vector<Owner<TempImportVertex>> vertices;

  explicit Vertices(Geometry& geom) {
    Arr<Edge*> edges;
    geom.getAllEdges(&edges);
    for (Edge* edge : edges) {
      XYZ ends[2];
      EXPECT_EQ(edge->getEndsXyz(ends[0], ends[1]), ERR_SUCCESS);
      // The second call may add to the arrays. The first pointer stays good because the array
      // holds owners, and the vertices themselves don't move when it grows.
      TempImportVertex *const start = getAt(ends[0]), *const end = getAt(ends[1]);
      // Each edge is noted twice, as end 0 at its start and as end 1 at its end, with the vertex
      // at the far end as partner.
      start->addEdge(edge, 0, end);
      end->addEdge(edge, 1, start);
    }
  }
  TempImportVertex* getAt(XYZ const& pnt) {
    for (size_t i = 0; i < places.size(); ++i)
      if (vecDist(places[i], pnt) < 1e-6) return vertices[i].get();
    places.push_back(pnt);
    vertices.emplace_back(new TempImportVertex(pnt));
    return vertices.back().get();
  }
};

// How far the ends at a place lie from a point, on all faces.
double getSpreadAt(Geometry& geom, XYZ const& place, XYZ const& pnt) {
  // Stays 0 when no end lies within 0.1 of the place, so a small result tells something only where
  // edges do end.
  double spread = 0;
  Arr<Edge*> edges;
  geom.getAllEdges(&edges);
  for (Edge const* edge : edges) {
    for (int i : {0, edge->numPnts() - 1}) {
      for (int side : {0, 1}) {
        XYZ xyz;
        // A side without a face has no surface to evaluate and is left out.
        if (edge->getFace(side)) edge->getFace(side)->evaluate(edge->getPnt(i)[side], xyz);
        if (edge->getFace(side) && vecDist(xyz, place) < 0.1) spread = std::max(spread, vecDist(xyz, pnt));
      }
    }
  }
  return spread;
}

TEST(TempImportVertexTest, EndsAreMovedToOnePoint) {
  // Three faces meet at a corner of the box, but four at the tip of the pyramid, where one more
  // plane has to agree with the point.
  Owner<Geometry> const box = makeBox(),
                        pyramid = makePolyhedron({{-1, -1, 0}, {1, -1, 0}, {1, 1, 0}, {-1, 1, 0}, {0, 0, 1}},
                                                 {{{0, 3, 2, 1}}, {{0, 1, 4}}, {{1, 2, 4}}, {{2, 3, 4}}, {{3, 0, 4}}});
  for (Geometry* body : {box.get(), pyramid.get()}) {
    Vertices vertices(*body);
    Arr<Edge*> edges;
    body->getAllEdges(&edges);
    // Pushes the ends by 1e-3, down on side 0 and up on side 1, so that the two faces of an edge
    // no longer agree about its ends. Even edges are moved in the first parameter and odd ones in
    // the second.
    for (int i = 0; i < edges.size(); ++i)
      for (int side : {0, 1})
        for (EdgePnt* end : {&edges[i]->m_first, &edges[i]->m_last}) (*end)[side][i % 2] += side ? 1e-3 : -1e-3;
    for (size_t i = 0; i < vertices.places.size(); ++i) {
      XYZ const& place = vertices.places[i];
      EXPECT_EQ(vertices.vertices[i]->refine(2e-3), ERR_SUCCESS);
      // The surfaces haven't moved, so the point where they cross is still the old corner.
      EXPECT_LT(getSpreadAt(*body, place, place), 1e-9);
    }
  }
}

TEST(TempImportVertexTest, PointsNeedThreeFacesThatCross) {
  Owner<Geometry> const box = makeBox();
  // These edges touch neither face 0 nor face 1, so they run from one to the other and are
  // parallel.
  std::vector<Edge*> uprights;
  Arr<Edge*> edges;
  box->getAllEdges(&edges);
  for (Edge* edge : edges)
    if (edge->getSide(getFace(*box, 0)) < 0 && edge->getSide(getFace(*box, 1)) < 0) uprights.push_back(edge);
  TempImportVertex vertex;
  EXPECT_EQ(vertex.refine(1e-3), ERR_NONE_FOUND);
  vertex.addEdge(uprights[0], 0, nullptr);
  // A single end has no other end to be joined with, and that counts as success.
  EXPECT_EQ(vertex.refine(1e-3), ERR_SUCCESS);
  vertex.addEdge(uprights[0], 1, nullptr);
  // Two ends of the same edge bring in just two faces, which meet in a line and settle no point.
  EXPECT_EQ(vertex.refine(1e-3), ERR_NONE_FOUND);
  vertex.addEdge(uprights[1], 0, nullptr);
  vertex.addEdge(uprights[2], 0, nullptr);
  // Now there are more than two faces, but all are parallel to the uprights and can't cross in one
  // point.
  EXPECT_EQ(vertex.refine(1e-3), ERR_BAD_ARGUMENTS);
}

TEST(TempImportVertexTest, EachFaceGetsItsOwnEdges) {
  Owner<Geometry> const cylinder = makeCylinder();
  Arr<Edge*> edges;
  cylinder->getAllEdges(&edges);
  // One edge of each half shell lies a turn away from the others.
  for (int i : {0, 1}) {
    Edge* const edge = getFace(*cylinder, i)->getFirstLoop()->last();
    int const side = edge->getSide(getFace(*cylinder, i));
    // Shifts the parameters on this face alone. Those for the other side of the edge stay as they
    // are.
    for (int k = 0; k < edge->numPnts(); ++k) edge->getPnt(k)[side][0] += TWO_PI;
  }
  Vertices vertices(*cylinder);
  for (Owner<TempImportVertex> const& vertex : vertices.vertices) vertex->splitEdges(cylinder.get());
  edges.clear();
  cylinder->getEdges(edges, /*activeOnly=*/true);
  // Two half shells with 4 edges each and two lids with 2 each make 12, now that no edge is
  // shared.
  EXPECT_EQ(edges.size(), 12);
  for (Edge const* edge : edges) EXPECT_TRUE(edge->isSingleSided(nullptr));
  for (XYZ const& place : vertices.places) EXPECT_LT(getSpreadAt(*cylinder, place, place), 1e-9);
  for (int i = 0; i < 4; ++i) EXPECT_EQ(getEdgesOf(getFace(*cylinder, i)).size(), i < 2 ? 4 : 2);
}

// A wall passes beside the tube by 0.01.
TEST(TempImportVertexTest, FacesThatMissEachOtherMeetHalfway) {
  double const angle = 0.4, tol = 0.19;
  // The faces belong to no geometry, and the edges below know them on side 0 only.
  Face const tube(nullptr, new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 1), nullptr, false),
      wall(nullptr, new Plane(XYZ(1, 0, 0), XYZ(1.01, 0, 0)), nullptr, false),
      floor(nullptr, new Plane, nullptr, false);
  TempImportVertex vertex;
  std::vector<Owner<Edge>> edges;
  for (Face const* face : {&tube, &wall, &floor}) {
    edges.emplace_back(new Edge(nullptr, nullptr, const_cast<Face*>(face), nullptr, /*flip=*/false, /*is3DArc=*/false));
    Arr<EdgePnt> pnts;
    // Only the first point is tested. The second lies further along so that the edge has a length.
    for (double const height : {0.0, 1.0}) {
      EdgePnt pnt;
      // The cosine of 0.4 is about 0.921, so the ends on the tube and on the wall at 1.01 start
      // about 0.089 apart.
      ASSERT_EQ(face->projectPntToSurf(XYZ(std::cos(angle), std::sin(angle) + height, 0), pnt[0]), ERR_SUCCESS);
      pnts.append(pnt);
    }
    edges.back()->setEdgePnts(pnts, /*updateEnvelopes=*/false);
    vertex.addEdge(edges.back().get(), 0, nullptr);
  }
  ASSERT_EQ(vertex.refine(tol), ERR_SUCCESS);
  XYZ pnts[3];
  for (int i = 0; i < 3; ++i) edges[i]->getFace(0)->evaluate(edges[i]->getPnt(0)[0], pnts[i]);
  // Tube and wall have no common point, so the ends can't coincide. The three distances between
  // them are held below 0.6 * 0.19 = 0.114.
  for (int i = 0; i < 3; ++i) EXPECT_LT(vecDist(pnts[i], pnts[(i + 1) % 3]), 0.6 * tol);
}

}
