#include "topology/geometry/GeometryPointers.h"

#include <unordered_set>

#include "pictor/nodes/brep/LoopEdges.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

namespace {

using NodeSet = std::unordered_set<GNode const*>;

bool facesAreKnown(Edge const& edge, NodeSet const& faces) {
  if (!edge.isActive()) return true;
  for (GFace const* face : edge.m_face)
    if (face && !faces.count(face)) return false;
  return true;
}

bool edgesAreKnown(GFace const& face, NodeSet const& edges) {
  for (GEdgeLoop const* loop = face.getFirstGLoop(); loop; loop = loop->m_pNextLoop)
    for (GEdge const* edge : LoopEdges(*loop))
      if (!edges.count(edge)) return false;
  return true;
}

}

bool validateGeometryPointers(Geometry const& geometry) {
  NodeSet faces;
  for (GFaceIter it(&geometry); !it.isDone(); it.increment()) faces.insert(it.current());

  Arr<Edge const*> edges, regionEdges;
  geometry.getEdges(edges, /*activeOnly=*/false, &regionEdges);
  for (Edge const* edge : edges)
    if (!facesAreKnown(*edge, faces)) return false;

  NodeSet const known(edges.begin(), edges.end());
  for (GFaceIter it(&geometry, /*activeOnly=*/true); !it.isDone(); it.increment())
    if (!edgesAreKnown(*it.current(), known)) return false;
  return true;
}
