#include "topology/geometry/FacesRemovalEdgeCleaner.h"

#include "pictor/nodes/brep/LoopEdges.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

FacesRemovalEdgeCleaner::FacesRemovalEdgeCleaner(Geometry* geometry) : m_pGeometry(geometry) {}

FacesRemovalEdgeCleaner::FacesRemovalEdgeCleaner(FacesRemovalEdgeCleaner const& other)
    : m_pGeometry(other.m_pGeometry) {}

FacesRemovalEdgeCleaner::~FacesRemovalEdgeCleaner() {
  if (m_pGeometry) m_pGeometry->cleanFacesOfEdges(*this);
}

void FacesRemovalEdgeCleaner::addRemovedFace(Face* face, bool takeOwnership) {
  if (takeOwnership) keepAlive(face);
  m_removedFaces.insert(face);
  for (GEdgeLoop const* loop = face->getFirstGLoop(); loop; loop = loop->m_pNextLoop)
    for (GEdge* edge : LoopEdges(*loop)) m_edges.insert(static_cast<Edge*>(edge));
  face->removeAllLoops();
}

// Edges that only removed faces had go with them. The others keep their remaining face, on side 0.
void Geometry::cleanFacesOfEdges(FacesRemovalEdgeCleaner& cleaner) {
  crs::Set<Face const*> const& removed = cleaner.getRemovedFaces();
  crs::Set<Edge*> const& ofRemoved = cleaner.getEdgesOnRemovedFaces();
  if (removed.empty()) return;

  int numKept = 0;
  for (int i = 0; i < m_pEdges.size(); ++i) {
    if (Edge* const edge = m_pEdges[i]) {
      bool const losesFirstFace = removed.count(edge->getFace(0)) > 0;
      for (int side : {0, 1})
        if (removed.count(edge->getFace(side))) edge->setFace(side, nullptr);
      if (losesFirstFace && edge->m_face[1]) edge->swapSides();
      if (!edge->m_face[0] && !edge->m_face[1] && ofRemoved.count(edge)) {
        clearTableEntry(*edge);
        continue;
      }
    }
    if (numKept < i) m_pEdges.slot(numKept).swap(m_pEdges.slot(i));
    ++numKept;
  }
  m_pEdges.resize(numKept);
}
