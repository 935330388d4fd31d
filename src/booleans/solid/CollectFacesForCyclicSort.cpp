// The faces that meet along the curve of an edge cluster, as their traces in the plane across it.
#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "pictor/curves/AngleTol.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "BooleanController";

namespace {

using FaceSideSet = crs::Set<std::pair<Face*, bool>>;  // with true for a face that is seen from its back

class FaceCollector {
 public:
  FaceCollector(EdgeCluster const& cluster, BooleanType opType, double angleTol, FaceSideSet& collected,
                Arr<FaceXSecForCyclicSort>& xsecs)
      : m_cluster(cluster),
        m_opType(opType),
        m_angleTol(angleTol),
        m_collected(collected),
        m_xsecs(xsecs),
        m_xDir(cluster.m_xsecPlane.getXDir()),
        m_yDir(cluster.m_xsecPlane.getYDir()) {}

  // A one-sided edge of the first operand, which may be open, has its face on both sides.
  Err addFacesOfEdge(ClusterEdge const& clusterEdge) {
    Edge const* const edge = clusterEdge.m_pntOnEdge.m_pEdge;
    if (!edge) return A_FAIL(ERR_FAILURE, 5, "Null edge.");
    if (edge->numPnts() < 2) return A_FAIL(ERR_FAILURE, 5, "Too few EdgePnts.");
    bool hasFace[2];
    for (int side : {0, 1}) hasFace[side] = edge->getFace(side) && edge->getFace(side)->isActive();
    if (!hasFace[0] && !hasFace[1]) return A_FAIL(ERR_FAILURE, 5, "Edge has no faces.");
    for (int side : {0, 1}) {
      bool const isOtherSide = !hasFace[side] && clusterEdge.m_edgeType == PoeGeom0Edge;
      if (!hasFace[side] && !isOtherSide)
        return A_FAIL(ERR_FAILURE, 5, "Inconsistency in BooleanController::collectFacesForCyclicSort.");
      if (addFaceOfEdge(clusterEdge, isOtherSide ? 1 - side : side, isOtherSide)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  // It goes on to both sides of the curve.
  Err addContainingFace(PntOnFace const& face, int operand) {
    if (!m_collected.insert({face.m_pFace, false}).second) return ERR_SUCCESS;
    XYZ const normal = evalNormal(face);
    UV across = getPartInPlane(normal);
    if (across.makeUnit()) return ERR_FAILURE;
    UV const dir(-across.v, across.u);
    return addXSec(face, operand, false, normal, dir) || addXSec(face, operand, false, normal, dir * -1) ? ERR_FAILURE
                                                                                                         : ERR_SUCCESS;
  }

 private:
  Err addFaceOfEdge(ClusterEdge const& clusterEdge, int side, bool isOtherSide) {
    Edge const* const edge = clusterEdge.m_pntOnEdge.m_pEdge;
    if (!m_collected.insert({edge->getFace(side), isOtherSide}).second) return ERR_SUCCESS;
    EdgePnt pnt;
    if (findPntInPlane(clusterEdge, &pnt)) return ERR_FAILURE;
    PntOnFace const face{edge->getFace(side), pnt[side]};
    XYZ const normal = evalNormal(face);
    UV const across = getPartInPlane(normal);

    // The face lies to the left of its loop, which on side 0 runs along the edge unless that is flipped. The plane looks
    // against the representative edge.
    bool const runsAgainstRep = clusterEdge.m_atStart != m_cluster.m_vertexAtRepStart;
    bool const flip = runsAgainstRep != edge->isFlipped();
    UV const dir = flip == (side == 1) ? UV(-across.v, across.u) : UV(across.v, -across.u);

    bool const isIntersectionEdge = clusterEdge.m_edgeType == PoeIntersectionEdge;
    int const operand = isIntersectionEdge ? side : clusterEdge.m_edgeType;
    if (addXSec(face, operand, isOtherSide, normal, dir)) return ERR_FAILURE;
    // Intersection edges run inside their faces.
    return isIntersectionEdge ? addXSec(face, operand, isOtherSide, normal, dir * -1) : ERR_SUCCESS;
  }

  Err findPntInPlane(ClusterEdge const& clusterEdge, EdgePnt* pnt) const {
    Edge const* const edge = clusterEdge.m_pntOnEdge.m_pEdge;
    if (!m_cluster.m_useInteriorPnt) {
      *pnt = clusterEdge.m_atStart ? edge->m_first : edge->m_last;
    } else if (&clusterEdge == &m_cluster.m_edges[m_cluster.m_repEdgeIdx]) {
      *pnt = m_cluster.m_evalPnt;
    } else {
      return edge->projectPnt(m_cluster.m_xsecPlane.getOrigin(), /*t=*/nullptr, pnt, /*dist=*/nullptr);
    }
    return ERR_SUCCESS;
  }

  static XYZ evalNormal(PntOnFace const& face) {
    XYZ normal;
    face.m_pFace->evaluate(face.m_uv, /*pnt=*/nullptr, /*d1=*/nullptr, /*d2=*/nullptr, normal);
    return normal;
  }
  UV getPartInPlane(XYZ const& vec) const { return {vecDot(vec, m_xDir), vecDot(vec, m_yDir)}; }

  Err addXSec(PntOnFace const& face, int operand, bool isOtherSide, XYZ const& normal, UV const& dir) {
    m_xsecs.extend().m_angleTol = m_angleTol;
    return m_xsecs.back().init(face.m_pFace, operand, isOtherSide, face.m_uv, normal, m_xDir, m_yDir, dir, m_opType);
  }

  EdgeCluster const& m_cluster;
  BooleanType const m_opType;
  double const m_angleTol;
  FaceSideSet& m_collected;
  Arr<FaceXSecForCyclicSort>& m_xsecs;
  XYZ const m_xDir, m_yDir;
};

}

Err BooleanController::collectFacesForCyclicSort(VertexInfo* vertex, EdgeCluster* cluster,
                                                 PntOnFace const* containingFace, Arr<FaceXSecForCyclicSort>* xsecs) {
  if (xsecs) xsecs->clear();
  if (!vertex || !cluster || !xsecs)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for BooleanController::collectFacesForCyclicSort.");
  if (cluster->m_edges.empty())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "Invalid input for BooleanController::collectFacesForCyclicSort: edgeCluster is empty.");
  m_cyclicSortFaces.clear();
  xsecs->reserve(2 * cluster->m_edges.size());

  // Operand edges come first: a face that ends at one of them doesn't go on beyond an intersection edge there.
  FaceCollector collector(*cluster, m_opType, getAngleTol(*m_pTessEpsCntrl), m_cyclicSortFaces, *xsecs);
  for (bool intersectionEdges : {false, true})
    for (ClusterEdge const& edge : cluster->m_edges) {
      if ((edge.m_edgeType == PoeIntersectionEdge) == intersectionEdges && collector.addFacesOfEdge(edge))
        return ERR_FAILURE;
    }

  int clusterType;
  if (cluster->getClusterType(&clusterType)) return ERR_FAILURE;
  if (!containingFace) return ERR_SUCCESS;
  if (clusterType == MIXED_CLUSTER)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "Invalid input for BooleanController::collectFacesForCyclicSort: pEdgeInsideFaceInfo is non-null for "
                  "an edge cluster is of mixed type.");
  if (!containingFace->m_pFace)
    return A_FAIL(
        ERR_BAD_ARGUMENTS, 5,
        "Invalid input for BooleanController::collectFacesForCyclicSort: pEdgeInsideFaceInfo has a null face.");
  return collector.addContainingFace(*containingFace, 1 - clusterType);
}
