// The vertices at which the boundary of a face is about to be divided.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/geometry/XYZ.h"
#include "intersection/PntOnEdge.h"

class AProgressCtrl;
class Geometry;
class HistForSplitEdgeGenerator;
class TessEpsCntrl;

struct VertexInfo2d {
  Arr<PntOnEdge> m_pntsOnEdges;  // where the vertex lies on existing edges, each edge once
  XYZ m_pnt;
  void* m_aux1 = nullptr;  // the last segment that reached the vertex, and that segment's end
  int m_aux2 = -1;
  Arr<PntOnEdge> m_pntsOnNewEdges;  // ends of edges that were made for the vertex; never divided there

  // Records that the vertex lies on the edge of the point, unless that is known.
  Err addPntOnEdge(PntOnEdge const& pnt, double tol, bool* added = nullptr);
  // Whether the vertex is the end of the edge that is nearer to the parameter.
  bool hasEdgeEnd(Edge const* edge, double param) const;
  Err dbgDraw() const;
};

// The vertex within tol of the point, made if there is none. The pointer is valid until the next vertex is made.
VertexInfo2d* findOrAddVertexInfo2d(double const* pnt, Arr<VertexInfo2d>& vertexInfos, double tol, int* idx = nullptr,
                                    bool* created = nullptr);

// An edge that was divided, as it was before.
struct EdgeDivision {
  Edge* m_edge;
  Arr<EdgePnt> m_pnts;  // where it lives on as the first piece
  bool m_isArc;
  Edge* m_pieces[2];
};

// Divides all edges at the vertices on them and makes the records refer to the pieces. ERR_STOPPED when the progress
// control asks for it. divisions: in the order in which they were made, also after a failure.
Err splitEdgesAtVertices(Arr<VertexInfo2d>& vertexInfos, TessEpsCntrl const& tols, Geometry* geometry,
                         HistForSplitEdgeGenerator* histGen, bool copyTag, crs::Set<Edge*>* newEdges,
                         AProgressCtrl* progress, Arr<EdgeDivision>* divisions = nullptr);

// Puts the edges back and deletes their pieces, which must stand where the division has put them.
void undoEdgeDivisions(Arr<EdgeDivision> const& divisions, Geometry* geometry);
