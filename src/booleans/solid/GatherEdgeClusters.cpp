// The edges that leave a vertex, put together where they run along one curve.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "pictor/curves/Tolerances.h"
#include "topology/edges/Edge.h"

static char const A_SOURCE[] = "BooleanController";

namespace {

class ClusterGatherer {
 public:
  ClusterGatherer(BooleanController& controller, Arr<EdgeCluster>& clusters)
      : m_controller(controller), m_clusters(clusters) {}

  Err add(PntOnEdge const& pnt, POEType type) {
    ClusterEdge const edge{pnt, pnt.m_edgeParam < 0.5, type};
    EdgeCluster* cluster = nullptr;
    if (findCluster(edge, &cluster)) return ERR_FAILURE;
    if (!cluster) cluster = &m_clusters.extend();
    cluster->m_edges.append(edge);
    cluster->m_clusterType = MIXED_CLUSTER;
    cluster->m_clusterTypeSet = false;
    return ERR_SUCCESS;
  }

 private:
  // The first one with an edge along the same curve.
  Err findCluster(ClusterEdge const& edge, EdgeCluster** found) {
    XYZ farEnd;
    if (evalFarEnd(edge, &farEnd)) return ERR_FAILURE;
    for (EdgeCluster& cluster : m_clusters)
      for (ClusterEdge const& other : cluster.m_edges) {
        bool runTogether;
        if (compare(edge, farEnd, other, &runTogether)) return ERR_FAILURE;
        if (!runTogether) continue;
        *found = &cluster;
        return ERR_SUCCESS;
      }
    return ERR_SUCCESS;
  }

  Err evalFarEnd(ClusterEdge const& edge, XYZ* pnt) {
    return m_controller.getSpecialEdgePnt(edge.m_pntOnEdge.m_pEdge, /*selector=*/edge.m_atStart ? 2 : 0, pnt);
  }

  Err compare(ClusterEdge const& edge, XYZ const& farEnd, ClusterEdge const& other, bool* runTogether) {
    *runTogether = false;
    XYZ otherFarEnd;
    if (evalFarEnd(other, &otherFarEnd)) return ERR_FAILURE;
    double const tol = m_controller.m_pTessEpsCntrl->getVertexEps();
    if (vecDistSqr(farEnd, otherFarEnd) > tol * tol) return ERR_SUCCESS;
    Edge const *const a = edge.m_pntOnEdge.m_pEdge, *const b = other.m_pntOnEdge.m_pEdge;
    *runTogether = a->numPnts() == 2 && b->numPnts() == 2;
    return *runTogether ? ERR_SUCCESS : m_controller.checkEdgeCoincidence(a, b, runTogether);
  }

  BooleanController& m_controller;
  Arr<EdgeCluster>& m_clusters;
};

int findType(Arr<ClusterEdge> const& edges) {
  POEType const type = edges[0].m_edgeType;
  bool const isOfOneOperand =
      type != PoeIntersectionEdge &&
      std::all_of(edges.begin(), edges.end(), [type](ClusterEdge const& edge) { return edge.m_edgeType == type; });
  return isOfOneOperand ? type : MIXED_CLUSTER;
}

}

Err BooleanController::gatherEdgeClustersAtVertex(VertexInfo* vertex, Arr<EdgeCluster>* clusters, bool skipClustered) {
  if (clusters) clusters->clear();
  if (!vertex || !clusters)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for BooleanController::gatherEdgeClustersAtVertex.");

  ClusterGatherer gatherer(*this, *clusters);
  for (POEType type : {PoeGeom0Edge, PoeGeom1Edge, PoeIntersectionEdge})
    for (PntOnEdge const& pnt : *vertex->getList(type)) {
      if (!pnt.m_pEdge) return A_FAIL(ERR_FAILURE, 5, "Null edge.");
      if (skipClustered && m_nonManifoldEdges.count(pnt.m_pEdge)) continue;
      if (gatherer.add(pnt, type)) return ERR_FAILURE;
      m_nonManifoldEdges.insert(pnt.m_pEdge);
    }

  for (EdgeCluster& cluster : *clusters) {
    cluster.m_clusterType = findType(cluster.m_edges);
    cluster.m_clusterTypeSet = true;
    if (cluster.setEvalPntAndXSecPlane(vertex)) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}
