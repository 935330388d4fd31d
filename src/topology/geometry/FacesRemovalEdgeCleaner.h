// The edges that many removed faces leave behind, settled once.
#pragma once

#include "basalt/Containers.h"
#include "topology/faces/Face.h"

class Edge;
class Geometry;

// Handed to Geometry::removeFace for each of the faces. When the cleaner goes, the geometry settles the edges.
class FacesRemovalEdgeCleaner {
 public:
  // Without a geometry nothing is settled.
  explicit FacesRemovalEdgeCleaner(Geometry* geometry);
  FacesRemovalEdgeCleaner(FacesRemovalEdgeCleaner const& other);  // the same geometry, without faces and edges
  FacesRemovalEdgeCleaner& operator=(FacesRemovalEdgeCleaner const&) = delete;
  ~FacesRemovalEdgeCleaner();

 private:
  friend Geometry;

  // Notes the face and the edges of its loops, and removes the loops.
  void addRemovedFace(Face* face, bool takeOwnership);
  void keepAlive(Face* face) { m_ownedFaces.append(face); }
  crs::Set<Face const*> const& getRemovedFaces() const { return m_removedFaces; }
  crs::Set<Edge*> const& getEdgesOnRemovedFaces() const { return m_edges; }

  Geometry* m_pGeometry;
  OwnerArr<Face> m_ownedFaces;  // kept until the edges are settled: no new face may get the address of a removed one
  crs::Set<Face const*> m_removedFaces;
  crs::Set<Edge*> m_edges;
};
