// The ends of imported edges at one vertex, made to agree.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Objects.h"
#include "basalt/geometry/XYZ.h"

class Edge;
class Geometry;

class TempImportVertex : public AObject {
 public:
  TempImportVertex() = default;
  explicit TempImportVertex(double const* pnt) : m_pnt(pnt) {}

  // end: 0 when the edge starts here, 1 when it ends here. other: the vertex at its other end.
  void addEdge(Edge* edge, int end, TempImportVertex* other);
  // Moves the ends of the edges to where the points on all faces agree within tol.
  Err refine(double tol);
  // Makes the ends agree face by face and divides every edge between two faces into one for each face.
  void splitEdges(Geometry* geom);

 private:
  static void splitEdge(Edge* edge, Geometry* geom, Edge** newEdge);
  static void tweakEdgeEnd(Edge* edge, int side, double const* uv, int end);

  XYZ m_pnt;
  // One entry for each edge; nothing is owned.
  Arr<Edge*> m_edges;
  Arr<int> m_ends;
  Arr<TempImportVertex*> m_otherVertices;
};
