// The faces and edges that a geometry owns.
#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/GVisitor.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "Geometry";

// While a copy refills a list, its next slot; else, or when the list is full, at the end.
template <class Node, class Listed>
static void acquire(Node* node, OwnerArr<Listed>& list, int32_t& refillIdx) {
  if (refillIdx >= 0 && refillIdx < list.size()) {
    list.set(refillIdx, node);
    ++refillIdx;
  } else {
    list.append(node);
  }
}

void Geometry::acquireFace(Face* face) {
  acquire(face, m_faces, m_faceRefillIdx);
  if (face) ModelGNodeSetter(this).traverse(*face);
}

void Geometry::acquireEdge(Edge* edge) {
  acquire(edge, m_pEdges, m_edgeRefillIdx);
  if (edge) ModelGNodeSetter(this).traverse(*edge);
}

void Geometry::releaseEdge(Edge* edge) {
  int const i = findEdge(edge);
  if (i < 0) return;
  m_pEdges.take(i)->m_pModelNode = nullptr;
}

bool Geometry::ownsFace(Face const* face) const {
  if (!face) return false;
  for (GFaceIter it(this, /*activeOnly=*/false, /*withRegions=*/true); !it.isDone(); it.increment())
    if (it.current() == face) return true;
  return false;
}

bool Geometry::ownsEdge(Edge const* edge) const { return edge && findEdge(edge) >= 0; }

// From the end, where new edges are.
int Geometry::findEdge(Edge const* edge) const {
  int i = m_pEdges.size() - 1;
  while (i >= 0 && m_pEdges[i] != edge) --i;
  return i;
}

template <class EdgePtr>
void Geometry::listEdges(Arr<EdgePtr>& edges, bool activeOnly, Arr<EdgePtr>* regionEdges) const {
  crs::Set<GFace const*> regions;
  getFaceRegions(&regions);
  edges.clear();
  edges.reserve(m_pEdges.size());
  if (regionEdges) {
    regionEdges->clear();
    regionEdges->reserve(4 * int(regions.size()));
  }
  for (int i = 0; i < m_pEdges.size(); ++i) {
    Edge* const edge = m_pEdges[i];
    if (!edge) {
      A_WARN(5, "Null edge in Geometry::getEdges.");
    } else if (activeOnly && !edge->isActive()) {
      continue;
    } else if (regions.empty() || !isFaceRegionEdge(edge, regions)) {
      edges.append(edge);
    } else if (regionEdges) {
      regionEdges->append(edge);
    }
  }
}

void Geometry::getEdges(Arr<Edge*>& edges, bool activeOnly, Arr<Edge*>* regionEdges) {
  listEdges(edges, activeOnly, regionEdges);
}

void Geometry::getEdges(Arr<Edge const*>& edges, bool activeOnly, Arr<Edge const*>* regionEdges) const {
  listEdges(edges, activeOnly, regionEdges);
}

template <class EdgePtr>
static void listAll(OwnerArr<Edge> const& list, Arr<EdgePtr>& edges) {
  edges.resize(list.size());
  for (int i = 0; i < list.size(); ++i) {
    edges[i] = list[i];
    if (!list[i]) A_WARN(8, "Null edge in Geometry::getEdges.");
  }
}

void Geometry::getAllEdges(Arr<Edge*>* edges) { listAll(m_pEdges, *edges); }
void Geometry::getAllEdges(Arr<Edge const*>* edges) const { listAll(m_pEdges, *edges); }

int Geometry::getNumActiveFaces() const {
  int count = 0;
  for (GFaceIter it(this, /*activeOnly=*/true); !it.isDone(); it.increment()) ++count;
  return count;
}

void Geometry::getFaceRegions(crs::Set<GFace const*>* regions) const {
  if (!regions) return A_WARN(8, "Null pointer passed to Geometry::getFaceRegions");
  regions->clear();
  for (int i = 0; i < m_faces.size(); ++i) {
    if (!m_faces[i]) A_WARN(5, "Null face encountered in Geometry::getFaceRegions");
    for (GFaceRegionIter region(m_faces[i]); !region.isDone(); region.increment()) regions->insert(region.current());
  }
}

bool Geometry::isFaceRegionEdge(Edge const* edge, crs::Set<GFace const*> const& regions) const {
  if (!edge) return A_FAIL(false, 5, "Null pointer passed to Geometry::isFaceRegionEdge");
  int numRegions = 0, numModelFaces = 0;
  for (GFace const* face : edge->m_face)
    if (face) ++(regions.count(face) ? numRegions : numModelFaces);
  if (numRegions > 0 && numModelFaces > 0) A_WARN(5, "Disallowed: edge with one model face and one face region.");
  return numRegions > 0;
}

bool Geometry::isAFaceRegionThisIsASlowFunction(Face const* face, Face const** ownerFace) const {
  if (ownerFace) *ownerFace = nullptr;
  if (!face) return A_FAIL(false, 5, "Null pointer passed to Geometry::isAFaceRegionThisIsASlowFunction.");
  for (int i = 0; i < m_faces.size(); ++i) {
    if (m_faces[i] == face) return false;
    if (!m_faces[i]) A_WARN(5, "Null face encountered in isAFaceRegionThisIsASlowFunction.");
    for (GFaceRegionIter region(m_faces[i]); !region.isDone(); region.increment()) {
      if (region.current() != face) continue;
      if (ownerFace) *ownerFace = static_cast<Face const*>(m_faces[i]);
      return true;
    }
  }
  return false;
}

void Geometry::freeViewSpecificData(FriendOf<GRepRegenData>) const {
  for (int i = 0; i < m_faces.size(); ++i) {
    if (m_faces[i]) {
      m_faces[i]->freeViewSpecificData();
    } else {
      A_WARN(5, "Null face in Geometry.");
    }
  }
}
