// Boundaries of sets of faces and of open shells.
#pragma once

#include <functional>

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;
class Face;
class Geometry;
struct CompareGNodesByTags;

// An edge of a boundary with the face on the inner side.
struct EdgeOnFace {
  Edge* m_pEdge = nullptr;
  Face* m_pFace = nullptr;
};

// Closed chains, each edge once. backwards walks against the loops of the faces. A failure leaves the chains found before.
Err getSortedFaceSetBoundary(crs::Set<Face*, CompareGNodesByTags> const* faces, Arr<Arr<EdgeOnFace>>* chains,
                             bool backwards);
// The result doesn't depend on where the faces lie in memory.
Err getFaceSetBoundary(crs::Set<Face*, std::less<Face*>> const* faces, Arr<Arr<EdgeOnFace>>* chains, bool backwards);
// The chains of edges that have a single face.
Err getShellBoundary(Geometry* shell, Arr<Arr<EdgeOnFace>>* chains, bool backwards);
