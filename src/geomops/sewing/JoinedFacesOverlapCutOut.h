// Whether edges of a face cross those of faces joined to it on its surface.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class Edge;
class Face;

class JoinedFacesOverlapCutOut {
 public:
  // Joined faces on other surfaces are left out. ERR_BAD_ARGUMENTS: there is no map between the parameters of two faces;
  // only those before count. Faces stay the caller's.
  JoinedFacesOverlapCutOut(Arr<Face const*> const& joinedFaces, Face const* cutOutFace, Err* err);

  // Edges that aren't on the cut-out face are ignored. ignoreEnds: no crossings at the start or end of an edge.
  bool overlaps(Arr<Edge const*> const& edges, bool ignoreEnds) const;

 private:
  struct JoinedFace {
    Envelope m_box;    // in the parameters of the cut-out face
    TrfUV m_toCutOut;  // from the face's own
    Face const* m_face;
  };

  bool overlaps(Arr<Edge const*> const& edges, JoinedFace const& joined, UV const& shift, bool ignoreEnds) const;

  Face const* m_cutOutFace;
  Arr<JoinedFace> m_joinedFaces;
};
