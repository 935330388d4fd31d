/*
 * Records which faces lie at the edges of a triangle mesh, with two slots to an edge. Adding and
 * removing a face both walk the triangle's three edges, pairing an edge with the opposite vertex.
 * Adding creates missing records, while removal and lookup only use those that exist.
 */
#include "basalt/geometry/MeshGraph.h"

namespace {

// The edges of a triangle: two ends and the third vertex.
struct Corner {
  int start, end, third;
};

MeshEdge& getOrAddEdge(MeshGraph& g, int a, int b) {
  std::shared_ptr<MeshEdge>& edge = g[a][b];
  if (!edge) edge = g[b][a] = std::make_shared<MeshEdge>();
  return *edge;
}

}

Err MeshGraphUtil::addFace(MeshGraph& g, int a, int b, int c, int faceId) {
  if (faceId < 0 || a < 0 || b < 0 || c < 0 || a == b || b == c || c == a) return ERR_BAD_ARGUMENTS;
  Err result = ERR_SUCCESS;
  for (Corner const& corner : {Corner{a, b, c}, Corner{b, c, a}, Corner{c, a, b}}) {
    MeshEdge& edge = getOrAddEdge(g, corner.start, corner.end);
    int slot;
    // A free slot holds -1 as its face, so the search for that id finds where to write.
    if (!MeshGraphFaceAccessor::isFaceIdOnEdge(edge, -1, &slot)) {
      result = ERR_FAILURE;
      continue;
    }
    edge.m_face[slot] = faceId;
    edge.m_thirdVertex[slot] = corner.third;
  }
  return result;
}

void MeshGraphUtil::removeEdgeFace(MeshGraph& g, int a, int b, int c) {
  int faceId = -1;  // of this triangle; another one may have the same vertices
  for (Corner const& corner : {Corner{a, b, c}, Corner{b, c, a}, Corner{c, a, b}}) {
    MeshEdge* const edge = findEdge(g, corner.start, corner.end);
    for (int slot = 0; edge && slot < 2; ++slot) {
      // The first match fixes the id, and later edges give up only that face; the third vertex
      // tells it from a neighbour across the edge.
      bool const isWanted = edge->m_face[slot] >= 0 && (faceId < 0 || edge->m_face[slot] == faceId);
      if (!isWanted || edge->m_thirdVertex[slot] != corner.third) continue;
      faceId = edge->m_face[slot];
      edge->m_face[slot] = edge->m_thirdVertex[slot] = -1;
    }
  }
}

MeshEdge* MeshGraphUtil::findEdge(MeshGraph const& g, int a, int b) {
  // Using find instead of [] keeps a lookup from adding vertices.
  auto const neighbours = g.find(a);
  if (neighbours == g.end()) return nullptr;
  auto const edge = neighbours->second.find(b);
  return edge == neighbours->second.end() ? nullptr : edge->second.get();
}

bool MeshGraphFaceAccessor::isFaceIdOnEdge(MeshEdge const& e, int faceId, int* slot) {
  for (int i = 0; i < 2; ++i) {
    if (e.m_face[i] != faceId) continue;
    if (slot) *slot = i;
    return true;
  }
  return false;
}
