// Which boundary edges of a face go to which of the two pieces that it is split into.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;
class EdgeLoop;
class Face;
class SplitFaceCallback;
struct VertexInfo2d;

// Where an edge or a loop lies. The first two are also the piece that it goes to.
enum SplitType : int {
  ST_PIECE_0 = 0,
  ST_PIECE_1 = 1,
  ST_ON_SPLIT = 2,
  ST_BOTH_SIDES = 3,
  ST_UNKNOWN = 4,
};

class EdgeToType {
 public:
  Err getType(Edge const* edge, int* type) const;  // ERR_NONE_FOUND: not classified
  Err markEdge(Edge const* edge, int type);        // ERR_ALREADY: it has another type, which stays
  void clear() { m_types.clear(); }

 private:
  crs::Map<Edge const*, int> m_types;
};

// The edges of the face by piece. The vertices are those at which the split meets the boundary, already divided there.
Err classifyAllEdges(Face* face, SplitFaceCallback const& callback, Arr<VertexInfo2d> const& vertices, double vertexEps,
                     Arr<Edge*>* edgesOfPiece0, Arr<Edge*>* edgesOfPiece1, EdgeToType* types);

Err markEdgesInLoop(EdgeLoop const* loop, int type, EdgeToType* types);
// By the stored points.
Err classifyEdge(Edge const* edge, Face const* face, SplitFaceCallback const& callback, int* type);
Err classifyLoop(EdgeLoop const* loop, SplitFaceCallback const& callback, int* type);
// The edges at one vertex, by their order around it.
Err classifyAdjacentEdges(VertexInfo2d const& vertex, Face const* face, SplitFaceCallback const& callback,
                          EdgeToType* types);
// Gives the type of an edge at a vertex to those that follow, up to the next classified one.
Err propagateEdgeType(Edge const* edge, double param, Face const* face, Arr<VertexInfo2d> const& vertices,
                      EdgeToType* types, double vertexEps);
Err classifyLocallyAndPropagate(Face const* face, Arr<VertexInfo2d> const& vertices, double vertexEps,
                                SplitFaceCallback const& callback, EdgeToType* types);
Err assignEdgesToOutputArrays(Face* face, EdgeToType const& types, Arr<Edge*>* edgesOfPiece0,
                              Arr<Edge*>* edgesOfPiece1);
