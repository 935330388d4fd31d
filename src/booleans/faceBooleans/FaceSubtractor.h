// Takes away from faces what another face covers.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;
class Face;
class Geometry;
class TessEpsCntrl;

// Cuts along boundary edges of a planar face, by walls that rise 1 foot from them along its normal. Faces behind it or beyond
// the walls aren't cut, but still go where the face covers all of them. One object serves any number of faces. The face and the
// edges are borrowed.
class FaceSubtractor {
 public:
  FaceSubtractor(Face const* face, Arr<Edge*> const& edges, TessEpsCntrl const& tolerance);
  FaceSubtractor(Face const* face, Arr<Edge const*> const& edges, TessEpsCntrl const& tolerance);
  FaceSubtractor(Face const* face, TessEpsCntrl const& tolerance);  // all edges of the face
  FaceSubtractor(FaceSubtractor&& other) noexcept;
  FaceSubtractor& operator=(FaceSubtractor&& other);
  ~FaceSubtractor();

  // Builds the walls; onlyOpenEdges: not on edges that have another face too. After a failure there are none.
  Err init(bool onlyOpenEdges);

  // Removes from a face of the geometry what the subtracting face covers. The absorber receives that part; without one its
  // edges are hidden. A face of which nothing is left stays in the geometry, inactive.
  Err removeOverlap(Geometry* geometry, Face* face, bool* changed, Face* absorber) const;

 private:
  Err buildCutter(bool onlyOpenEdges);
  Err removeOverlapFromPiece(Geometry* geometry, Face* piece, Face* target, bool* changed, Face* absorber) const;

  Face const* m_pFace;
  Arr<Edge const*> m_edges;
  Owner<Geometry> m_pCutter;
  bool m_bInitialised = false;
  bool m_isClosed = false;  // walls stand on all edges of their loops
};
