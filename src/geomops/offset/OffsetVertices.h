// The vertices and edges around faces that were moved.
#pragma once

#include <unordered_map>

#include "pictor/nodes/brep/EdgePnt.h"
#include "topology/faces/Face.h"

// What meets at a vertex, in the order of a turn around it. Edge k lies between the faces k - 1 and k, and edge k + 1 follows
// it in the loop of face k.
struct OffsetVertexRec {
  Arr<Edge*> m_edges;
  Arr<int> m_ends;  // which end of the edge lies here: 0 its first stored point, 1 its last
  Arr<Face*> m_faces;
  Arr<UV> m_uvs;              // of the vertex on each face, as it was
  Arr<UV> m_refinedUVs;       // where the surfaces meet now
  crs::Set<int> m_poleFaces;  // whose surface is singular here

  int size() const { return m_faces.size(); }
  int wrap(int i) const { return (i + size()) % size(); }  // from -size() on
  Surface const* getSurface(int face) const { return m_faces[face]->getSurface(); }
  bool areCoincident(int face1, int face2) const;
  // Where the edge meets the surface of the face, from the vertex on. The point belongs to the edge, the parameters to the
  // face.
  Err intersectEdgeWithFace(int edge, int face, EdgePnt* pnt, UV* uv) const;
};

struct OffsetEdgeRec {
  Edge* m_pEdge;
  int m_vertices[2] = {-1, -1};  // at its ends; -1: not found yet
};

struct OffsetVertices {
  Arr<OffsetVertexRec> m_vertices;
  Arr<OffsetEdgeRec> m_edges;
  std::unordered_map<Edge const*, int> m_edgeIdxs;

  int addEdge(Edge* edge);  // its place, also for one that is there
  // The edges of the face, with all that meets at their ends. ERR_GAP: the boundary is open.
  Err addFace(Face* face);

 private:
  Err addVertex(Edge* edge, Face* face);
};
