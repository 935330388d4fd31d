// How the points of a faceting relate to the boundary points from which it was made.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;

// The segment of an edge to which a boundary point belongs.
struct TriInputEdgeSegOnFace {
  bool m_bIsSingularEdge = false;  // made along a line that the surface draws together into a point
  int m_faceIdx = 0;               // the side of the edge
  Edge const* m_pEdge = nullptr;
  int m_isoDir = 0;       // the parameter that is constant along a singular edge: 0 u, 1 v
  double m_isoValue = 0;  // and its value
  int m_edgeSegIdx = -1;
};

// The boundary points that a triangulation was given, loop after loop.
struct TriInputBndInfo {
  Arr<int> m_numPntsInLoop;
  Arr<TriInputEdgeSegOnFace> m_triInputEdgeSegsOnFace;  // one a point
  bool m_hasArtificialEdgeSegs = false;  // some belonged to singular edges; they may have been removed since
  bool m_hasTips = false;                // some belong to singular edges in which a free-form face ends

  void clear();
  // With the check, a loop of less than three points is a failure.
  static Err getNumVertsInTriInputBndInfo(TriInputBndInfo const* bndInfo, int* numVerts, int* numLoops, bool check);
};

// One point of the faceting.
struct FacetingVertexInfo {
  enum Kind : int { GIVEN_BOUNDARY_POINT = 0, ADDED_BOUNDARY_POINT = 1, OTHER_POINT = 2 };

  int m_kind = GIVEN_BOUNDARY_POINT;
  // For points of the boundary: the given points before and behind, counted over all loops, and the fraction of the way.
  int m_prevOrigVertIdx = -1;
  int m_nextOrigVertIdx = -1;
  double m_param = 0;
};

struct FacetingInfo {
  bool m_hasVertexInfos = false;
  Arr<FacetingVertexInfo> m_vertexInfos;  // one a point of the faceted topology
  TriInputBndInfo m_bndInfo;

  void clear();
};
