// The vertices of the intersection graph: where the edges of one operand meet the faces of the other.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "booleans/solid/EdgeFaceIntPnt.h"
#include "booleans/solid/FindOutline.h"
#include "booleans/solid/IntersectEdgeWithFace.h"
#include "booleans/solid/PiercesFace.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "BooleanController";

namespace {

// Intersects the edges of one operand with the faces of the other.
class OperandIntersector {
 public:
  OperandIntersector(BooleanController& controller, int edgeOperand, bool transverseTest)
      : m_controller(controller),
        m_tols(*controller.m_pTessEpsCntrl),
        m_tol(m_tols.getVertexEps()),
        m_edgeOperand(edgeOperand),
        m_faceOperand(1 - edgeOperand),
        m_transverseTest(transverseTest) {}

  Err run() {
    m_controller.m_nearFacesReady[m_faceOperand] = false;
    Arr<Edge*> edges;
    m_controller.collectGeomEdges(m_edgeOperand, edges, /*skipFarLoops=*/true);
    for (Edge* edge : edges) {
      if (intersectEdge(edge)) return ERR_FAILURE;
      if (m_foundTransverse) break;
    }
    return ERR_SUCCESS;
  }
  bool foundTransverse() const { return m_foundTransverse; }

 private:
  struct Candidate {
    Face const* face;
    Outline const* outline;
  };

  Err intersectEdge(Edge* edge) {
    Outline const* const outline = findOutline(m_controller.m_edgeOutlines, edge);
    if (!outline) return A_FAIL(ERR_FAILURE, 5, "Edge has uncomputed Bbox");
    if (!outline->intersects(m_controller.m_outlines[m_faceOperand], m_tol)) return ERR_SUCCESS;
    if (!m_hasCandidates && findCandidates()) return ERR_FAILURE;

    for (Candidate const& candidate : m_candidates) {
      if (!outline->intersects(*candidate.outline, m_tol)) continue;
      CompareSetResult kind;
      Err const err = intersectEdgeWithFace(edge, candidate.face, m_tols, &kind, &m_pnts,
                                            m_transverseTest ? nullptr : &m_controller.m_corners);
      if (err && err != ERR_SINGULAR) return ERR_FAILURE;
      if (m_transverseTest && crossesInside(edge, candidate.face)) {
        m_foundTransverse = true;
        return ERR_SUCCESS;
      }
      for (ConstEdgeFaceIntPnt const& pnt : m_pnts) {
        if (addToVertex(pnt)) return ERR_FAILURE;
      }
    }
    return ERR_SUCCESS;
  }

  // The faces near the operand of the edges, which later stages read too. A query has its near faces of the second operand
  // already.
  Err findCandidates() {
    m_hasCandidates = true;
    if (m_controller.m_mode == BcoQuery && m_faceOperand == 1) {
      for (Face const* face : m_controller.m_nearbyGeom1Faces) {
        if (addCandidate(face, /*isNear=*/nullptr)) return ERR_FAILURE;
      }
      return ERR_SUCCESS;
    }
    Arr<Face*> const& all = m_faceOperand == 0 ? m_controller.m_geom0Faces : m_controller.m_geom1Faces;
    Arr<Face*>& near = m_faceOperand == 0 ? m_controller.m_geom0FacesNearGeom1 : m_controller.m_geom1FacesNearGeom0;
    near.clear();
    near.reserve(all.size());
    for (Face* face : all) {
      bool isNear = false;
      if (addCandidate(face, &isNear)) return ERR_FAILURE;
      if (isNear) near.append(face);
    }
    m_controller.m_nearFacesReady[m_faceOperand] = true;
    return ERR_SUCCESS;
  }

  // With isNear given, only if it is.
  Err addCandidate(Face const* face, bool* isNear) {
    Outline const* const outline = findOutline(m_controller.m_faceOutlines, face);
    if (!outline && isNear && m_controller.isFaceFar(face)) return ERR_SUCCESS;
    if (!outline) return A_FAIL(ERR_FAILURE, 5, "Face has uncomputed Bbox");
    if (isNear) *isNear = outline->intersects(m_controller.m_outlines[m_edgeOperand], m_tol);
    if (!isNear || *isNear) m_candidates.append({face, outline});
    return ERR_SUCCESS;
  }

  bool crossesInside(Edge const* edge, Face const* face) const {
    for (ConstEdgeFaceIntPnt const& pnt : m_pnts) {
      if (pnt.m_pntOnBndEdge.m_pEdge) continue;
      if (isEndpointOfEdge(pnt.m_pntOnEdge.m_edgePnt, edge, m_tol, /*side=*/-1) != NOT_AN_ENDPOINT) continue;
      XYZ tangent, normal;
      if (edge->evalxyz(pnt.m_pntOnEdge.m_edgeParam, nullptr, tangent, nullptr)) {
        A_WARN(5, "Proceeding after failure of evalxyz; result may be incorrect.");
        continue;
      }
      if (tangent.unit()) continue;
      face->evaluate(pnt.m_uv, nullptr, nullptr, nullptr, normal);
      if (std::fabs(normal.x) < DOUBLE_EPS && std::fabs(normal.y) < DOUBLE_EPS && std::fabs(normal.z) < DOUBLE_EPS) {
        A_WARN(5, "Singularity in interior of face; proceeding anyway; result may be incorrect.");
        continue;
      }
      if (piercesFace(pnt, tangent, normal, m_tol)) return true;
    }
    return false;
  }

  Err addToVertex(EdgeFaceIntPnt const& pnt) {
    VertexInfo* const vertex = m_controller.getOrCreateVertex(pnt.m_xyz, /*isTangencyVertex=*/false);
    if (vertex->addPntOnEdge(m_edgeOperand, pnt.m_pntOnEdge, m_tol)) return ERR_FAILURE;
    // Other edges that end there may miss a spline surface, which is off by a trace.
    if (m_controller.m_joinsFlushFaces && pnt.m_pFace->getSurface()->surfaceType() == SURF_TYPE_HERMITESURF &&
        m_controller.addEdgesAtPnt(vertex, m_edgeOperand, pnt.m_pntOnEdge))
      return ERR_FAILURE;
    if (!pnt.m_pntOnBndEdge.m_pEdge) {
      vertex->m_interiorFaces[m_faceOperand] = {pnt.m_pFace, pnt.m_uv};
    } else if (m_controller.addEdgesAtPnt(vertex, m_faceOperand, pnt.m_pntOnBndEdge)) {
      return A_FAIL(ERR_FAILURE, 5, "addEdgesAtPnt failed in findVertices.");
    }
    return ERR_SUCCESS;
  }

  BooleanController& m_controller;
  TessEpsCntrl const& m_tols;
  double const m_tol;
  int const m_edgeOperand;
  int const m_faceOperand;
  bool const m_transverseTest;
  bool m_foundTransverse = false;
  bool m_hasCandidates = false;
  Arr<Candidate> m_candidates;
  Arr<ConstEdgeFaceIntPnt> m_pnts;
};

}

// The boxes hold only the stored points of curved edges. So where one of these ends within tolerance of the other body, another
// edge that ends there may have missed its box.
static Err addEdgesAtEndsOfCurvedOnes(BooleanController& controller) {
  for (VertexInfo& vertex : controller.m_vertices)
    for (int operand : {0, 1}) {
      Arr<PntOnEdge> const& pnts = vertex.m_pntsOnEdges[operand];  // grows at its end
      for (int i = 0, numFound = pnts.size(); i < numFound; ++i) {
        PntOnEdge const pnt = pnts[i];
        if (pnt.m_pEdge->numPnts() > 2 && controller.addEdgesAtPnt(&vertex, operand, pnt)) return ERR_FAILURE;
      }
    }
  return ERR_SUCCESS;
}

Err BooleanController::findVertices(bool transverseTest, bool* foundTransverse) {
  if (foundTransverse) *foundTransverse = false;
  if (transverseTest && !foundTransverse)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for BooleanController::findVertices.");
  for (int edgeOperand : {0, 1}) {
    OperandIntersector intersector(*this, edgeOperand, transverseTest);
    if (intersector.run()) return ERR_FAILURE;
    if (intersector.foundTransverse()) {
      *foundTransverse = true;
      return ERR_SUCCESS;
    }
  }
  if (addEdgesAtEndsOfCurvedOnes(*this)) return ERR_FAILURE;
  m_numVertices = m_vertices.size();
  return ERR_SUCCESS;
}

// Along a line that is askew to the axes, so that few vertices are level with each other.
static double getPlaceAlongLine(XYZ const& pnt) { return 0.48 * pnt.x + 0.6 * pnt.y + 0.64 * pnt.z; }

Arr<int> BooleanController::findVerticesInBox(Outline const& box) {
  for (int i = m_vertexPlaces.size(); i < m_vertices.size(); ++i)
    m_vertexPlaces.emplace(getPlaceAlongLine(m_vertices[i].m_xyz), i);

  Arr<int> idxs;
  if (box.isEmpty()) return idxs;
  double const tol = m_pTessEpsCntrl->getVertexEps();
  auto const end = m_vertexPlaces.upper_bound(getPlaceAlongLine(box.getMaximumPoint()) + 2 * tol);
  for (auto it = m_vertexPlaces.lower_bound(getPlaceAlongLine(box.getMinimumPoint()) - 2 * tol); it != end; ++it) {
    if (box.contains(m_vertices[it->second].m_xyz, tol)) idxs.append(it->second);
  }
  return idxs;
}

VertexInfo* BooleanController::getOrCreateVertex(XYZ const& pnt, bool isTangencyVertex, bool* created) {
  if (created) *created = false;
  Outline box;
  box.addPoint(pnt);
  int first = m_vertices.size();
  for (int i : findVerticesInBox(box)) {
    if (i < first && vecDist(m_vertices[i].m_xyz, pnt) <= m_pTessEpsCntrl->getVertexEps()) first = i;
  }
  if (first < m_vertices.size()) return &m_vertices[first];
  VertexInfo& vertex = m_vertices.extend();
  vertex.m_xyz = pnt;
  vertex.m_isTangencyVertex = isTangencyVertex;
  if (created) *created = true;
  return &vertex;
}

void BooleanController::collectGeomEdges(int operand, Arr<Edge*>& edges, bool skipFarLoops) const {
  edges.clear();
  bool const skips = skipFarLoops && !m_farLoops.empty();
  auto const collect = [&](auto const& faces) {
    for (auto* face : faces)
      for (EdgeLoop* loop = const_cast<Face*>(face)->getFirstLoop(); loop; loop = loop->nextLoop()) {
        if (!loop->first() || (skips && m_farLoops.count(loop))) continue;
        for (EdgeLoopIter it(loop); !it.isDone(); it.increment())
          if (it.data()->getFace(0) == face) edges.append(it.data());
      }
  };
  if (operand == 1 && m_mode == BcoQuery) {
    collect(m_nearbyGeom1Faces);
  } else {
    collect(operand == 0 ? m_geom0Faces : m_geom1Faces);
  }
}
