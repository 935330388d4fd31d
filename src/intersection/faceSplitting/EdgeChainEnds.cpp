#include "intersection/faceSplitting/EdgeChainEnds.h"

#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/EdgesIntersect.h"
#include "intersection/edgeCrossings/NeighbourAtEnd.h"
#include "intersection/edgeEditing/VertexInfo2d.h"
#include "intersection/faceSplitting/PreEdgeChain.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceInt";

// Vertices on the boundary

static Err createVertexAt(PntOnEdge const& pnt, double tol, Face* face, Arr<VertexInfo2d>* vertices, int* index) {
  if (!pnt.m_pEdge) return A_FAIL(ERR_FAILURE, 5, "Null edge in chain.");
  int const side = pnt.m_pEdge->getSide(face);
  if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in createVerticesFromEdgeChainEnds.");
  XYZ xyz;
  face->evaluate(pnt.m_edgePnt[side], xyz);
  VertexInfo2d* const vertex = findOrAddVertexInfo2d(xyz, *vertices, tol, index);
  if (vertex->addPntOnEdge(pnt, tol)) return ERR_FAILURE;

  WhichEnd const end = isEndpointOfEdge(xyz, pnt.m_pEdge, tol);
  if (end == NOT_AN_ENDPOINT) return ERR_SUCCESS;
  PntOnConstEdge const neighbour = getNeighbourAtEnd(pnt.m_pEdge, end, face);
  return neighbour.m_pEdge && vertex->addPntOnEdge(neighbour, tol) ? ERR_FAILURE : ERR_SUCCESS;
}

Err createVerticesFromEdgeChainEnds(PreEdgeChain const* chain, double tol, Face* face, Arr<VertexInfo2d>* vertices,
                                    crs::Map<PreEdgeChain const*, int>* startVertex,
                                    crs::Map<PreEdgeChain const*, int>* endVertex) {
  if (!face || !vertices) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to createVerticesFromEdgeChainEnds.");
  crs::Map<PreEdgeChain const*, int>* const indices[2] = {startVertex, endVertex};
  for (int end : {0, 1}) {
    int index = -1;
    if (createVertexAt(chain->m_pntsOnEdge[end], tol, face, vertices, &index)) return ERR_FAILURE;
    (*indices[end])[chain] = index;
  }
  return ERR_SUCCESS;
}

// The new edges there

static Err addNewEdge(PntOnEdge const& pnt, double tol, VertexInfo2d* vertex) {
  bool added = false;
  return vertex->addPntOnEdge(pnt, tol, &added) || !added ? ERR_FAILURE : ERR_SUCCESS;
}

Err addPntOnEdgeForEdgeChainEnds(Arr<Edge*> const& chainEdges, double tol, VertexInfo2d* startVertex,
                                 VertexInfo2d* endVertex) {
  if (!startVertex || !endVertex) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to addPntOnEdgeForEdgeChainEnds.");
  }
  if (chainEdges.empty()) return ERR_FAILURE;
  Edge *const first = chainEdges.front(), *const last = chainEdges.back();
  if (!first) return A_FAIL(ERR_FAILURE, 5, "Null edge in chain.");
  if (addNewEdge(PntOnEdge(first, 0, first->m_first), tol, startVertex)) return ERR_FAILURE;
  if (!last) return A_FAIL(ERR_FAILURE, 5, "Null edge in chain.");
  return addNewEdge(PntOnEdge(last, 1, last->m_last), tol, endVertex);
}

// Crossings

namespace {

struct EdgeOfChain {
  Arr<Edge*> const& chain;
  int index;

  Edge const* get() const { return chain[index]; }
  // Whether that end of the edge is one of the whole chain.
  bool isEndOfChain(int whichEnd) const {
    return (whichEnd == START_OF_EDGE && index == 0) || (whichEnd == END_OF_EDGE && index == chain.size() - 1);
  }
};

}

static bool cross(EdgeOfChain const& a, EdgeOfChain const& b, Face const* face, bool simpleTest) {
  double paramA = 0, paramB = 0;
  bool crossesInsideA = false, crossesInsideB = false;
  int whereOnA = NOT_AN_ENDPOINT, whereOnB = NOT_AN_ENDPOINT;
  if (!edgesIntersect(a.get(), b.get(), face, &paramA, &paramB, /*ignoreEnds=*/false, simpleTest,
                      /*ignoreSharedVertices=*/false, &crossesInsideA, &crossesInsideB, &whereOnA, &whereOnB,
                      /*version=*/nullptr)) {
    return false;
  }
  return crossesInsideA || crossesInsideB || !a.isEndOfChain(whereOnA) || !b.isEndOfChain(whereOnB);
}

Err edgeChainsIntersect(Arr<Arr<Edge*>> const& chains, bool intersectFlag, bool* intersect) {
  *intersect = false;
  for (int i = 0; i < chains.size(); ++i) {
    for (int j = i + 1; j < chains.size(); ++j) {
      Edge const* const first = chains[i].empty() ? nullptr : chains[i].front();
      Face const* const face = first ? first->getFace(first->getFace(0) ? 0 : 1) : nullptr;
      if (!face) return ERR_FAILURE;
      for (int a = 0; a < chains[i].size(); ++a) {
        for (int b = 0; b < chains[j].size(); ++b) {
          if (!cross({chains[i], a}, {chains[j], b}, face, intersectFlag)) continue;
          *intersect = true;
          return ERR_SUCCESS;
        }
      }
    }
  }
  return ERR_SUCCESS;
}
