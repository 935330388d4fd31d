#include "geomops/shells/EdgeOnFace.h"

#include <unordered_set>

#include "basalt/diagnostics/Reports.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "GeometryUtil";

namespace {

// So many loops of a face, edges of a loop or edges of a chain are taken for links that go round without end.
constexpr int TOO_MANY = 10000;

// Builds the chains of edges beyond which no inner face lies.
template <class IsInner>
class BoundaryTracer {
 public:
  BoundaryTracer(char const* caller, bool backwards, IsInner isInner, Arr<Arr<EdgeOnFace>>* chains)
      : m_caller(caller), m_backwards(backwards), m_isInner(isInner), m_chains(*chains) {}

  bool isInner(Face* beyond) const { return m_isInner(beyond); }
  bool isPlaced(Edge const* edge) const { return m_placed.count(edge) > 0; }

  Err addChain(EdgeOnFace const& start) {
    Arr<EdgeOnFace>& chain = m_chains.extend();
    EdgeOnFace current = start;
    do {
      m_placed.insert(current.m_pEdge);
      chain.append(current);
      if (moveToNext(&current)) return ERR_FAILURE;
      if (chain.size() >= TOO_MANY) return reportEndless();
    } while (current.m_pEdge != start.m_pEdge);
    return ERR_SUCCESS;
  }

  Err reportEndless() const { return A_FAIL(ERR_FAILURE, 5, "Probable infinite loop in %s.", m_caller); }

 private:
  // Turns around the vertex, from face to face, as long as there is an inner one.
  Err moveToNext(EdgeOnFace* place) const {
    for (int numTurns = 0; numTurns < TOO_MANY; ++numTurns) {
      Edge*& edge = place->m_pEdge;
      edge = m_backwards ? edge->prev(place->m_pFace) : edge->next(place->m_pFace);
      if (!edge) return A_FAIL(ERR_FAILURE, 5, "Null edge.");
      Face* const beyond = edge->getFace(edge->getFace(0) == place->m_pFace ? 1 : 0);
      if (!m_isInner(beyond)) return ERR_SUCCESS;
      place->m_pFace = beyond;
    }
    return reportEndless();
  }

  char const* m_caller;
  bool m_backwards;
  IsInner m_isInner;
  Arr<Arr<EdgeOnFace>>& m_chains;
  std::unordered_set<Edge const*> m_placed;
};

template <class IsInner>
Err addChainsOfFace(BoundaryTracer<IsInner>& tracer, Face* face) {
  int numLoops = 0;
  for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    int numEdges = 0;
    for (EdgeLoopIter it(loop); !it.isDone(); it.increment()) {
      Edge* const edge = it.data();
      if (!tracer.isPlaced(edge)) {
        int const side = edge->getSide(face);
        if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Invalid faceIdx.");
        if (!tracer.isInner(edge->getFace(1 - side)) && tracer.addChain({edge, face})) return ERR_FAILURE;
      }
      if (++numEdges >= TOO_MANY) return tracer.reportEndless();
    }
    if (++numLoops >= TOO_MANY) return tracer.reportEndless();
  }
  return ERR_SUCCESS;
}

}

Err getSortedFaceSetBoundary(crs::Set<Face*, CompareGNodesByTags> const* faces, Arr<Arr<EdgeOnFace>>* chains,
                             bool backwards) {
  chains->clear();
  auto const isInSet = [&](Face* face) { return face && faces->count(face) > 0; };
  BoundaryTracer tracer("getSortedFaceSetBoundary", backwards, isInSet, chains);
  for (Face* face : *faces) {
    if (!face) return A_FAIL(ERR_FAILURE, 5, "Null face in input set.");
    if (addChainsOfFace(tracer, face)) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

Err getFaceSetBoundary(crs::Set<Face*, std::less<Face*>> const* faces, Arr<Arr<EdgeOnFace>>* chains, bool backwards) {
  chains->clear();
  if (faces->count(nullptr)) return A_FAIL(ERR_FAILURE, 5, "Null face in input set.");
  crs::Set<Face*, CompareGNodesByTags> const sorted(faces->begin(), faces->end());
  return getSortedFaceSetBoundary(&sorted, chains, backwards);
}

Err getShellBoundary(Geometry* shell, Arr<Arr<EdgeOnFace>>* chains, bool backwards) {
  chains->clear();
  Arr<Edge*> edges;
  shell->getEdges(edges, /*activeOnly=*/true);
  auto const exists = [](Face const* face) { return face != nullptr; };
  BoundaryTracer tracer("getShellBoundary", backwards, exists, chains);
  for (Edge* edge : edges) {
    Face* face = nullptr;
    if (edge->isSingleSided(&face) && !tracer.isPlaced(edge) && tracer.addChain({edge, face})) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}
