#include "geomops/offset/OffsetVertices.h"

#include "geomops/offset/OffsetTrace.h"
#include "intersection/edgeCrossings/RefineEdgeSurfaceIntersection.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "surfaces/Surface.h"
#include "topology/loops/EdgeLoopIter.h"

static constexpr int MAX_FACES_AT_VERTEX = 13;

bool OffsetVertexRec::areCoincident(int face1, int face2) const {
  return surfacesAreCoincident(getSurface(face1), getSurface(face2));
}

Err OffsetVertexRec::intersectEdgeWithFace(int edge, int face, EdgePnt* pnt, UV* uv) const {
  int const side = m_edges[edge]->getSide(m_faces[edge]);
  pnt->set(side, m_uvs[edge]);
  pnt->set(1 - side, m_uvs[wrap(edge - 1)]);
  *uv = m_uvs[face];
  return refineEdgeSurfaceIntersection(m_edges[edge], getSurface(face), pnt, *uv);
}

int OffsetVertices::addEdge(Edge* edge) {
  auto const [place, isNew] = m_edgeIdxs.emplace(edge, m_edges.size());
  if (isNew) m_edges.append({edge});
  return place->second;
}

Err OffsetVertices::addFace(Face* face) {
  for (EdgeLoopIter it(face); !it.isDone(); it.increment()) {
    Edge* const edge = it.data();
    int const idx = addEdge(edge), side = edge->getSide(face);
    int const startHere = edge->runsWithLoop(side) ? 0 : 1;
    // The turn begins on the face in whose loop the edge comes to the vertex.
    if (m_edges[idx].m_vertices[startHere] < 0) {
      if (Err const err = addVertex(edge, edge->getFace(1 - side))) return err;
    }
    if (m_edges[idx].m_vertices[1 - startHere] < 0) {
      if (Err const err = addVertex(edge, face)) return err;
    }
  }
  return ERR_SUCCESS;
}

Err OffsetVertices::addVertex(Edge* const firstEdge, Face* face) {
  int const idx = m_vertices.size();
  OffsetVertexRec& vertex = m_vertices.extend();
  Edge* edge = firstEdge;
  Edge const* edgeAtOddStep = nullptr;  // met again when the turn runs in a circle that misses the first edge
  if (!face) return exitWithError(ERR_GAP);
  for (int step = 0; step == 0 || edge != firstEdge; ++step) {
    if (step >= MAX_FACES_AT_VERTEX || edge == edgeAtOddStep) return exitWithError(ERR_FAILURE);
    if (step % 2 == 1) edgeAtOddStep = edge;

    int const side = edge->getSide(face), end = edge->runsWithLoop(side) ? 1 : 0;
    UV uv;
    (void)edge->evalUVAlongFaceLoop(1, side, uv);
    if (face->getSurface()->isSingularPoint(uv)) vertex.m_poleFaces.insert(vertex.size());
    vertex.m_edges.append(edge);
    vertex.m_ends.append(end);
    vertex.m_faces.append(face);
    vertex.m_uvs.append(uv);
    m_edges[addEdge(edge)].m_vertices[end] = idx;

    edge = edge->next(face);
    face = edge ? edge->getOtherFace(face) : nullptr;
    if (!face) return exitWithError(ERR_GAP);
  }
  return ERR_SUCCESS;
}
