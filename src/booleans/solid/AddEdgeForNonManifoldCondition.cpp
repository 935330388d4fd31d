// A new edge beside one that is there already, where more than two faces of an operand meet.
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "history/FaceHist.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "BooleanController";

namespace {

constexpr int NON_MANIFOLD_EDGE = 17;  // of history keys

// The edge of the cluster beside which the new one runs, and what the new edge has on each side.
struct Original {
  ClusterEdge const* clusterEdge = nullptr;
  int side = 0;  // of the original's face that is one of the two to be joined
  Face* faces[2] = {};
};

Err findOriginal(EdgeCluster const& cluster, FaceXSecForCyclicSort const& a, FaceXSecForCyclicSort const& b,
                 Original* original) {
  for (ClusterEdge const& candidate : cluster.m_edges) {
    if (candidate.m_edgeType != a.m_geomIdx) continue;
    Edge const* const edge = candidate.m_pntOnEdge.m_pEdge;
    if (!edge) return A_FAIL(ERR_FAILURE, 5, "Null edge.");
    for (int side : {0, 1}) {
      Face const* const face = edge->getFace(side);
      if (face != a.m_pFace && face != b.m_pFace) continue;
      bool const isFirst = face == a.m_pFace;
      original->clusterEdge = &candidate;
      original->side = side;
      original->faces[side] = isFirst ? a.m_pFace : b.m_pFace;
      original->faces[1 - side] = isFirst ? b.m_pFace : a.m_pFace;
      return ERR_SUCCESS;
    }
  }
  return A_FAIL(ERR_FAILURE, 5, "Unset data (pOrigEdge, edgeFaceIdx, or matchedInputFaceIdx).");
}

Err copyPnts(Edge const& from, int side, Edge* to) {
  if (from.numPnts() < 2) return A_FAIL(ERR_FAILURE, 5, "Too few EdgePnts.");
  for (int i = 0; i < from.numPnts(); ++i) {
    if (to->addEdgePnt(side, from.getPnt(i)[side], /*updateEnvelopes=*/false, /*ignored=*/true, /*startFresh=*/false))
      return ERR_FAILURE;
  }
  to->set3DArc(from.is3DArc());
  return ERR_SUCCESS;
}

Err addEndToVertex(Edge* edge, int end, int operand, double tol, VertexInfo* vertex) {
  bool added;
  if (vertex->addPntOnEdge(operand, {edge, static_cast<double>(end), end == 0 ? edge->m_first : edge->m_last}, tol,
                           &added))
    return ERR_FAILURE;
  return added ? ERR_SUCCESS : A_FAIL(ERR_FAILURE, 5, "Did not add new edge to VertexInfo.");
}

}

Err BooleanController::addEdgeForNonManifoldCondition(VertexInfo* vertex, EdgeCluster* cluster,
                                                      std::pair<FaceXSecForCyclicSort*, FaceXSecForCyclicSort*> faces) {
  auto const [a, b] = faces;
  if (!vertex || !cluster || !a || !b)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for BooleanController::addEdgeForNonManifoldCondition.");
  if (!a->m_pFace || !b->m_pFace)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "Invalid input for BooleanController::addEdgeForNonManifoldCondition; null face.");
  if (cluster->m_edges.empty())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for BooleanController::addEdgeForNonManifoldCondition.");
  if (a->m_geomIdx != b->m_geomIdx)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "Invalid input for BooleanController::addEdgeForNonManifoldCondition; input faceXSecs have different "
                  "geomIdx.");
  Original original;
  if (findOriginal(*cluster, *a, *b, &original)) return ERR_FAILURE;

  Edge* const model = original.clusterEdge->m_pntOnEdge.m_pEdge;
  EdgeHist const hist(NON_MANIFOLD_EDGE, original.faces[1]->getTag(), original.faces[0]->getTag(),
                      m_numNonManifoldEdges++);
  auto* const edge =
      new Edge(m_pGeom0, &hist, original.faces[0], original.faces[1], model->isFlipped(), /*is3DArc=*/false);
  m_addedEdges.append(edge);
  int const endAtVertex = original.clusterEdge->m_pntOnEdge.m_edgeParam < 0.5 ? 0 : 1;
  if (copyPnts(*model, original.side, edge) || addToVertices(edge, a->m_geomIdx, vertex, endAtVertex, model)) {
    removeAddedEdges(m_addedEdges.size() - 1);
    return ERR_FAILURE;
  }
  bool const countsAsGeom1Edge = true;
  setEdgeClass(edge, EdgeClassKept, &countsAsGeom1Edge);
  m_nonManifoldEdges.insert(edge);
  return ERR_SUCCESS;
}

// The vertex at the far end is that of the edge beside it.
Err BooleanController::addToVertices(Edge* edge, int operand, VertexInfo* vertex, int endAtVertex, Edge* model) {
  double const tol = m_pTessEpsCntrl->getVertexEps();
  if (buildEdgeEndVertexMap() || addEndToVertex(edge, endAtVertex, operand, tol, vertex)) return ERR_FAILURE;
  int const farEnd = 1 - endAtVertex;
  auto const far = m_edgeEndVertex.find({model, farEnd});
  if (far == m_edgeEndVertex.end()) return A_FAIL(ERR_FAILURE, 5, "Did not find VertexInfo at other end of new edge.");
  if (far->second < 0 || far->second >= m_vertices.size())
    return A_FAIL(ERR_FAILURE, 5, "Invalid value for otherVertIdx.");
  return addEndToVertex(edge, farEnd, operand, tol, &m_vertices[far->second]);
}

void BooleanController::removeAddedEdges(int numLeft) {
  crs::Set<Edge const*> removed;
  for (int i = numLeft; i < m_addedEdges.size(); ++i) removed.insert(m_addedEdges[i]);
  if (removed.empty()) return;
  for (VertexInfo& vertex : m_vertices)
    for (Arr<PntOnEdge>& pnts : vertex.m_pntsOnEdges)
      for (int i = pnts.size(); i-- > 0;) {
        if (removed.count(pnts[i].m_pEdge)) pnts.remove(i);
      }
  for (int i = m_addedEdges.size(); i-- > numLeft;) {
    Edge* const edge = m_addedEdges[i];
    m_edgeClass.erase(edge);
    m_nonManifoldEdges.erase(edge);
    m_pGeom0->removeEdge(edge);
  }
  m_addedEdges.resize(numLeft);
}
