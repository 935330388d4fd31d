// The edges that meet at a vertex of a face, in the order in which they stand around it.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "intersection/PntOnEdge.h"

class Face;
struct VertexInfo2d;

// Counter-clockwise about the normal of the face. When the edges can't be put in order, the object is empty and every query
// fails.
class SortedEdgesAtVertex {
 public:
  SortedEdgesAtVertex(VertexInfo2d const& vertex, Face* face);

  int numPnts() const { return m_pntsOnEdge.size(); }
  int numSorted() const { return m_sortedIndices.size(); }
  // The i-th end of an edge; it belongs to this object.
  Err getSortedPntOnEdge(int i, PntOnEdge const** out) const;
  // The neighbour of an edge; dir 0: the next one in the order, 1: the one before.
  Err getNextPntOnEdge(Edge const* edge, int dir, PntOnEdge* out) const;

 private:
  Arr<PntOnEdge> m_pntsOnEdge;
  Arr<int> m_sortedIndices;
};

// The neighbour of an edge, and the end at which that meets the vertex.
Err getNextEdgeAndParamAtVertex(Edge const* edge, SortedEdgesAtVertex const* sorted, int dir, Edge** next,
                                double* nextParam);
