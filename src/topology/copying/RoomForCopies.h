// Empty slots at the ends of a geometry's lists.
#pragma once

#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

// New faces and edges fill the slots in order. Those left over are cut off when this goes, however the copy ended: a later
// copy would cut the lists there.
class Geometry::RoomForCopies {
 public:
  RoomForCopies(Geometry& geom, int numFaces, int numEdges) : m_geom(geom) {
    int const firstFace = geom.m_faces.size(), firstEdge = geom.m_pEdges.size();
    geom.m_faces.resize(firstFace + numFaces);
    geom.m_pEdges.resize(firstEdge + numEdges);
    geom.m_faceRefillIdx = firstFace;
    geom.m_edgeRefillIdx = firstEdge;
  }
  RoomForCopies(RoomForCopies const&) = delete;
  ~RoomForCopies() { m_geom.resizeFacesEdgesArrAfterCopy(); }

 private:
  Geometry& m_geom;
};
