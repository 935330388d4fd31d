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
