// Where a function on a face changes its sign, along a path or along the boundary.
#pragma once

#include "faceops/roots/PathOnFace.h"

class GEdge;

// A root on the boundary of a face.
struct RootOnEdge {
  Edge* m_pEdge = nullptr;
  bool m_onArtificialEdge = false;  // at a pole, between this edge and the next
  double m_param = 0;               // on the edge
  double m_uv[2] = {0, 0};
  double m_valueBefore = 0;
  double m_valueAfter = 0;
  bool m_mark = false;  // for the caller
};

// In the order of the path's samples. useOffset: in, look along points moved into the face; out, that was done because
// the function vanishes on the path itself. Without it such a path has no roots.
Err findRootsOnPath(FunctionOnFace const* f, PathOnFace const* path, Arr<RootOnPath>* roots, bool* useOffset = nullptr);

// Along all closed loops. A root at a vertex counts once, and not at all where the sign stays the same.
//
// interiorRootEdges and interiorRootParams receive the roots between the ends of edges, zeroEdges the edges along which
// the function vanishes, appended to what is there. numSamples is the least number an edge.
Err findRootsOnFaceBndy(FunctionOnFace const* f, Face const* face, Arr<RootOnEdge>* roots,
                        Arr<GEdge*>* interiorRootEdges, Arr<double>* interiorRootParams, int numSamples,
                        Arr<Edge*>* zeroEdges = nullptr);
