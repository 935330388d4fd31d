#include "booleans/solid/EdgeCluster.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/EdgeXSec.h"
#include "booleans/solid/VertexInfo.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "BooleanController";

Err EdgeCluster::getClusterType(int* type) const {
  if (type) *type = MIXED_CLUSTER;
  if (!type || !m_clusterTypeSet) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for EdgeCluster::getClusterType.");
  *type = m_clusterType;
  return ERR_SUCCESS;
}

Err EdgeCluster::setEvalPntAndXSecPlane(VertexInfo const* vertex) {
  if (!vertex) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for EdgeCluster::setEvalPntAndXSecPlane.");
  if (vertex->m_isTangencyVertex) m_useInteriorPnt = true;
  for (int i = 0; i < m_edges.size() && !m_useInteriorPnt; ++i) {
    if (m_edges[i].m_edgeType == PoeIntersectionEdge &&
        areFacesTangentAtVertex(m_edges[i].m_pntOnEdge, &m_useInteriorPnt))
      return ERR_FAILURE;
  }

  PntOnEdge const& pnt = m_edges[m_repEdgeIdx].m_pntOnEdge;
  if (!pnt.m_pEdge) return A_FAIL(ERR_FAILURE, 5, "Null edge.");
  int const side = pnt.m_pEdge->getFace(0) ? 0 : 1;
  if (!pnt.m_pEdge->getFace(side)) return A_FAIL(ERR_FAILURE, 5, "Edge has no faces.");
  Surface const* const surface = pnt.m_pEdge->getFace(side)->getSurface();
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Null surface.");

  EdgePnt deriv;
  if (pnt.m_pEdge->evalUV(m_useInteriorPnt ? 0.5 : pnt.m_edgeParam, &m_evalPnt, &deriv)) return ERR_FAILURE;
  XYZ origin, tangent, yDir;
  if (surface->evaluateVec(m_evalPnt[side], deriv[side], tangent, origin)) return ERR_FAILURE;
  if (tangent.unit()) return A_FAIL(ERR_FAILURE, 5, "Singular edge point.");
  XYZ const xDir = getOrientedOrthoVecFrom(tangent);
  vecCross(xDir, tangent, yDir);
  m_xsecPlane.setVecs(xDir, yDir, /*normal=*/nullptr, origin);
  m_vertexAtRepStart = pnt.m_edgeParam < 0.5;
  return ERR_SUCCESS;
}
