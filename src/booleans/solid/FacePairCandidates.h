// Where the intersection curves of two faces start and end.
#pragma once

#include <unordered_map>

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class TessEpsCntrl;
struct EdgeEnd;
struct EdgePntVec;
struct VertexInfo;

// The vertices that each face touches.
class VerticesOfFaces {
 public:
  // Adds those that are new since the last call. They must have all their edges, whose pieces may take their places.
  void update(Arr<VertexInfo> const& vertices);
  // The places in the list of those that touch both a face of the first operand and one of the second.
  Arr<int> findCommon(Face const* face0, Face const* face1) const;

 private:
  std::unordered_map<Face const*, Arr<int>> m_placesOfFaces[2];  // by operand, ascending
  int m_numRead = 0;
};

// The directions in which the curves leave the vertices that lie on both faces. vertexIdxs names the vertex of each, and
// edgeEnds, which is filled only for faces on one surface, the edge of the first operand that the curve follows.
Err collectEPVsForFacePair(Face const* face0, Face const* face1, bool onOneSurface, Arr<VertexInfo> const& vertices,
                           TessEpsCntrl const& tols, Arr<EdgePntVec>* candidates, Arr<int>* vertexIdxs,
                           Arr<EdgeEnd>* edgeEnds);

// The same, when the vertices that touch both faces are known.
Err collectEPVsForFacePair(Face const* face0, Face const* face1, bool onOneSurface, Arr<VertexInfo> const& vertices,
                           Arr<int> const& commonVertices, TessEpsCntrl const& tols, Arr<EdgePntVec>* candidates,
                           Arr<int>* vertexIdxs, Arr<EdgeEnd>* edgeEnds);
