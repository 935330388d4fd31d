// Edges that leave a vertex along one curve.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "booleans/solid/POEType.h"
#include "intersection/PntOnEdge.h"
#include "surfaces/analytic/Plane.h"

struct VertexInfo;

constexpr int MIXED_CLUSTER = 2;

struct ClusterEdge {
  PntOnEdge m_pntOnEdge;   // at the vertex
  bool m_atStart = false;  // the vertex is the edge's start
  POEType m_edgeType = PoeGeom0Edge;
};

class EdgeCluster {
 public:
  Arr<ClusterEdge> m_edges;
  int m_clusterType = MIXED_CLUSTER;  // also while unknown; 0 or 1: all edges belong to this operand
  bool m_clusterTypeSet = false;
  int m_repEdgeIdx = 0;  // the edge that stands for the cluster
  // Across the representative edge at the evaluation point. The normal runs against the edge's direction.
  Plane m_xsecPlane;
  bool m_useInteriorPnt = false;  // evaluates in the middle of the representative edge, not at the vertex
  EdgePnt m_evalPnt;              // on the representative edge
  bool m_vertexAtRepStart = false;

  Err getClusterType(int* type) const;
  Err setEvalPntAndXSecPlane(VertexInfo const* vertex);
};
