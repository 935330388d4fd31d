/*
 * Brings the boundaries of two faces to the same vertices, edge count and starting point.
 * matchCoincidentEdges runs three passes over the pairs of loops: it splits loop2 at the vertices
 * of loop1, then loop1 at those of loop2, and at last shifts the start of loop2. The splitting
 * looks up each vertex with findPntOnEdgeLoop, which tells an existing vertex from a point inside
 * an edge. ERR_NOT_APPLICABLE travels up unchanged as the sign that the loops differ, while other
 * errors become ERR_FAILURE on the way.
 */
#include "solids/sweeps/MatchCoincidentEdges.h"

#include "basalt/Containers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "topology/faces/ListLoops.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "CreateSweptSolid";

Err matchCoincidentEdges(Face* face1, Face* face2, Geometry* geom) {
  if (!face1 || !face2 || !geom) return ERR_BAD_ARGUMENTS;
  // Loops are paired by their index in these lists; no other pairing is tried if two of them don't
  // fit.
  Arr<EdgeLoop*> const loops1 = listLoops(face1), loops2 = listLoops(face2);
  if (loops1.size() != loops2.size())
    return A_FAIL(ERR_FAILURE, 8, "matchCoincidentEdges: Faces do not have same number of loops.");

  auto const forEachPair = [&](auto const& match) {
    for (int i = 0; i < loops1.size(); ++i)
      if (Err const err = match(loops1[i], loops2[i])) return err == ERR_NOT_APPLICABLE ? err : ERR_FAILURE;
    return ERR_SUCCESS;
  };
  if (Err const err =
          forEachPair([&](EdgeLoop* loop1, EdgeLoop* loop2) { return splitLoop2ByLoop1Vertices(loop1, loop2, geom); }))
    return err;
  // Both directions are needed before matching, which demands equal edge counts. If loop1 has 4
  // edges and loop2 has a fifth vertex in the middle of a side, the first pass splits nothing and
  // this one brings loop1 to 5 edges.
  if (Err const err =
          forEachPair([&](EdgeLoop* loop1, EdgeLoop* loop2) { return splitLoop2ByLoop1Vertices(loop2, loop1, geom); }))
    return err;
  return forEachPair(
      [&](EdgeLoop* loop1, EdgeLoop* loop2) { return matchLoop1ToLoop2(loop1, loop2, &geom->getTessEpsCntrl()); });
}

// --- Common vertices

// Makes the point a vertex of the loop.
static Err splitLoopAt(XYZ const& pnt, EdgeLoop* loop, Geometry* geom) {
  Edge* edge = nullptr;
  double t;
  EdgePnt edgePnt;
  bool isVertex;
  if (Err const err = findPntOnEdgeLoop(pnt, loop, &geom->getTessEpsCntrl(), &edge, &t, &edgePnt, &isVertex))
    return err;
  if (isVertex) return ERR_SUCCESS;

  Face* const face = loop->getFace();
  // An EdgePnt holds a point for each of the edge's two sides; this index picks the one that
  // belongs to the loop's face.
  int const side = edge->getSide(face);
  if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in splitLoop2ByLoop1Vertices.");
  XYZ onFace;
  face->evaluate(edgePnt[side], onFace);
  // So near to an end the loops don't agree.
  if (isEndpointOfEdge(onFace, edge, geom->getVertexTol()) != NOT_AN_ENDPOINT) return ERR_NOT_APPLICABLE;
  Err const err = edge->split(t, edgePnt, geom, /*edge1=*/nullptr, /*edge2=*/nullptr, /*copyTag=*/false,
                              /*reuseThisAsEdge1=*/false, /*hist1=*/nullptr, /*hist2=*/nullptr);
  return err == ERR_TOO_SHORT ? ERR_NOT_APPLICABLE : err;
}

Err splitLoop2ByLoop1Vertices(EdgeLoop* loop1, EdgeLoop* loop2, Geometry* geom) {
  if (!loop1 || !loop2 || !geom) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for splitLoop2ByLoop1Vertices.");
  if (!loop1->getFace() || !loop2->getFace()) return A_FAIL(ERR_FAILURE, 5, "EdgeLoop has no face");
  for (EdgeLoopIter it(loop1); !it.isDone(); it.increment()) {
    XYZ vertex;
    // One end per edge is enough, since the next edge of the loop begins where this one stops.
    if (it.data()->evalxyz(0, loop1->getFace(), vertex, /*d1=*/nullptr, /*d2=*/nullptr)) return ERR_FAILURE;
    if (Err const err = splitLoopAt(vertex, loop2, geom)) return err == ERR_NOT_APPLICABLE ? err : ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

Err findPntOnEdgeLoop(double const* pnt, EdgeLoop const* loop, TessEpsCntrl const* tol, Edge** pEdge, double* pParam,
                      EdgePnt* pEdgePnt, bool* pIsVertex) {
  if (!loop) return ERR_BAD_ARGUMENTS;
  Face const* const face = loop->getFace();
  if (!face) return A_FAIL(ERR_FAILURE, 5, "Corrupt topology");
  double const vertexTol = tol->getVertexEps();
  // Outputs are written only when a place is found; on an error or a miss they keep their old
  // values.
  auto const answer = [&](Edge const* edge, double t, EdgePnt const& edgePnt, bool isVertex) {
    if (pEdge) *pEdge = const_cast<Edge*>(edge);
    if (pParam) *pParam = t;
    if (pEdgePnt) *pEdgePnt = edgePnt;
    if (pIsVertex) *pIsVertex = isVertex;
    return ERR_SUCCESS;
  };

  // All vertices are tried before the inside of any edge. A point close to a corner is also within
  // the tolerance of the edges that meet there, and would otherwise be reported as a place to
  // split.
  for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
    Edge const* const edge = it.data();
    int const side = edge->getSide(face);
    // Parameters 0 and 1 are the ends in the edge's own direction, so an edge that runs against
    // the loop starts at 1.
    double const t = edge->runsWithLoop(side) ? 0 : 1;
    EdgePnt edgePnt;
    if (edge->evalUV(t, &edgePnt)) return A_FAIL(ERR_FAILURE, 5, "findPntOnEdgeLoop: Could not evalute edge");
    XYZ vertex;
    face->evaluate(edgePnt[side], vertex);
    if (vecDistSqr(pnt, vertex) < vertexTol * vertexTol) return answer(edge, t, edgePnt, /*isVertex=*/true);
  }
  // The first edge within the tolerance is taken, even if a later one is nearer.
  for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
    double t, dist;
    EdgePnt edgePnt;
    if (Err const err = it.data()->projectPnt(pnt, &t, &edgePnt, &dist)) return err;
    if (dist <= vertexTol) return answer(it.data(), t, edgePnt, /*isVertex=*/false);
  }
  return ERR_NOT_APPLICABLE;
}

// --- Common start

static Arr<Edge*> getEdges(EdgeLoop* loop) {
  Arr<Edge*> edges;
  for (EdgeLoopIter it(loop); !it.isDone(); it.increment()) edges.append(it.data());
  return edges;
}

Err matchLoop1ToLoop2(EdgeLoop* loop1, EdgeLoop* loop2, TessEpsCntrl const* tol) {
  Arr<Edge*> const edges1 = getEdges(loop1), edges2 = getEdges(loop2);
  int const numEdges = edges1.size();
  if (edges2.size() != numEdges)
    return A_FAIL(ERR_FAILURE, 5, "matchLoop1ToLoop2: Edge loops do not have same number of edges.");

  auto const coincide = [&](int i, int j) { return areEdgesCoincident(edges1[i], edges2[j], tol->getVertexEps()); };
  int first = 0;
  while (first < numEdges && !coincide(0, first)) ++first;
  if (first == numEdges) return ERR_NOT_APPLICABLE;
  // The second loop runs the other way, so its index falls as i grows. With 4 edges and first = 1,
  // the edges 1, 2, 3 of loop1 must meet 0, 3, 2 of loop2. Adding numEdges keeps the dividend
  // positive.
  for (int i = 1; i < numEdges; ++i)
    if (!coincide(i, (first - i + numEdges) % numEdges)) return ERR_NOT_APPLICABLE;

  Face* const face2 = loop2->getFace();
  if (!face2) return A_FAIL(ERR_FAILURE, 5, "Corrupt topology");
  // The edge that coincides with edge 0 of loop1 runs against it and so ends where loop1 starts;
  // its successor must come first. With first = 1 of 4, loop2 then runs 2, 3, 0, 1, and edge k of
  // loop1 meets edge 3 - k, the pairing on which mergeMiterFaces relies.
  Edge* const start = edges2[first]->next(face2);
  loop2->removeFromLoop();
  return start->insertLoop(loop2) ? ERR_FAILURE : ERR_SUCCESS;
}
