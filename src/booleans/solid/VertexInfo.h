// A vertex of the graph in which two bodies intersect.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/geometry/XYZ.h"
#include "booleans/solid/POEType.h"
#include "intersection/PntOnEdge.h"
#include "topology/faces/PntOnFace.h"

// It knows all edges that pass through it, each once, with the place on the edge: those of the first operand (list 0), of the
// second (1) and the intersection edges (2). A flat index runs through the three lists in this order.
struct VertexInfo {
  Arr<PntOnEdge> m_pntsOnEdges[2];
  PntOnConstFace m_interiorFaces[2];  // by operand: the face inside which the vertex lies, if known
  Arr<PntOnEdge> m_pntsOnIntEdges;
  XYZ m_xyz;
  bool m_isTangencyVertex = false;  // made where two faces touch, not where an edge meets a face

  // Null for any other number than 0, 1 and 2.
  Arr<PntOnEdge>* getList(int list);

  // Adds the point unless its edge is listed. A listed point farther away than the tolerance is a failure, unless its
  // parameters on both faces say that only the edge parameter is inaccurate. idx: its place in the list, -1 on failure.
  Err addPntOnEdge(int list, PntOnEdge const& pnt, double tol, bool* added = nullptr, int* idx = nullptr);
  // Null, with a warning, outside the lists.
  PntOnEdge* getPntOnEdge(int flatIdx, POEType* list = nullptr);
  PntOnEdge const* getPntOnEdge(int flatIdx, POEType* list = nullptr) const;
  int getNumPntsOnEdge() const;
  void getAllPntsOnEdge(Arr<PntOnEdge>& pnts) const;

  // After an edge was split at this vertex: both pieces meet here.
  Err replaceEdgeSplitAtVertex(Edge const* oldEdge, Edge* first, Edge* second);
  // After an edge was split at t, at another vertex: its point moves to the piece that holds it. Fails when the point lies at
  // the split.
  Err reparametrizeForEdgeSplit(Edge const* oldEdge, double t, Edge* first, Edge* second);
};
