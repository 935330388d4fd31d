// What the arrangement of edges in the parameter plane of a face consists of.
#pragma once

#include "basalt/Containers.h"
#include "basalt/geometry/Interval.h"
#include "basalt/geometry/UV.h"

class Edge;

// A point of one or more edges.
struct FaceRegionNode {
  UV m_uv;
  // The edges through the node, each once, and the node's parameter on each.
  Arr<Edge*> m_edges;
  Arr<double> m_params;
  int m_index = -1;                        // among the points that bound regions
  bool m_isVertex = false;                 // an end of an edge or a crossing: only here the edges are cut
  bool m_inOverlap = false;                // on a stretch that another edge covers: bounds no region
  FaceRegionNode* m_mergedInto = nullptr;  // null: the node is still in use

  double getParamOnEdge(Edge const* edge) const;  // -1: the edge doesn't pass here
  void addEdgeParam(Edge* edge, double param);    // an edge that is known keeps its parameter
  void absorb(FaceRegionNode const& other);
};

struct FaceRegionEdge {
  Edge* m_edge = nullptr;
  Arr<FaceRegionNode*> m_nodes;  // by ascending parameter, from end to end of the edge
  int m_curveId = -1;
  int m_pieceIndex = -1;           // among the edges from one curve
  bool m_isBoundary = false;       // of the face
  bool m_isArtificial = false;     // bridges a pole of the surface
  Arr<Interval> m_coveredRanges;   // where later edges lie on this one
  Arr<Interval> m_excludedRanges;  // where it lies on earlier ones and bounds no region
};

struct FaceRegionFace {
  Arr<Arr<FaceRegionNode*>> m_loops;  // the outer one first
};
