// The curves in which the faces of the two operands meet become edges between the vertices.
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "booleans/solid/ClosedIntersections.h"
#include "booleans/solid/FacePairCandidates.h"
#include "booleans/solid/FindOutline.h"
#include "booleans/solid/FlushFaces.h"
#include "faceops/queries/FaceCoincidence.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/surfaceSurface/IntersectSurfacesGivenStartPnt.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "BooleanController";

namespace {

constexpr int MAX_TRACES = 1000;  // of one pair: a tangency may go on adding candidates

// Traces the curves of one pair of faces. Each runs from one candidate to another, and both are used up.
class FacePairTracer {
 public:
  FacePairTracer(BooleanController& controller, Face* face0, Face* face1, bool onOneSurface)
      : m_controller(controller),
        m_tols(*controller.m_pTessEpsCntrl),
        m_faces{face0, face1},
        m_onOneSurface(onOneSurface) {}

  Err run(Arr<int> const& commonVertices) {
    if (collectEPVsForFacePair(m_faces[0], m_faces[1], m_onOneSurface, m_controller.m_vertices, commonVertices, m_tols,
                               &m_candidates, &m_vertexIdxs, &m_edgeEnds)) {
      return ERR_FAILURE;
    }
    if (m_candidates.size() == 1) removeCandidate(0);
    int maxTraces = m_candidates.size();
    for (int i = 0; i < maxTraces && i < MAX_TRACES && !m_candidates.empty(); ++i) {
      int numNewCandidates = 0;
      if (traceFromFirst(&numNewCandidates)) return ERR_FAILURE;
      maxTraces += numNewCandidates;
    }
    return m_candidates.empty() ? ERR_SUCCESS : ERR_FAILURE;
  }
  Arr<Edge const*> const& getEdges() const { return m_edges; }

 private:
  struct Trace {
    Arr<EdgePnt> pnts;
    bool isArc = false;
    int end = -1;  // the candidate at which it arrives
  };

  Err traceFromFirst(int* numNewCandidates) {
    EdgePntVec const start = m_candidates[0];
    int const startVertex = m_vertexIdxs[0];
    EdgeEnd const startEnd = m_onOneSurface ? m_edgeEnds[0] : EdgeEnd();
    removeCandidate(0);

    Trace trace;
    if (m_onOneSurface ? followEdge(startEnd, &trace) : followSurfaces(start, &trace, numNewCandidates))
      return ERR_FAILURE;
    if (trace.end < 0 || trace.end >= m_candidates.size()) return ERR_FAILURE;
    if (addEdge(trace, startVertex, m_vertexIdxs[trace.end])) return ERR_FAILURE;
    removeCandidate(trace.end);
    return ERR_SUCCESS;
  }

  void removeCandidate(int i) {
    m_candidates.remove(i);
    m_vertexIdxs.remove(i);
    if (m_onOneSurface) m_edgeEnds.remove(i);
  }

  Err followSurfaces(EdgePntVec const& start, Trace* trace, int* numNewCandidates) {
    bool stoppedAtTangency = false;
    EdgePnt tangency;
    XYZ tangencyXyz;
    if (intersectSurfacesGivenStartPnt(m_faces[0]->getSurface(), m_faces[1]->getSurface(), start, m_candidates,
                                       /*pActiveEndPnts=*/nullptr, /*bIgnoreEndPntDirs=*/false,
                                       /*bCheckEnvelope1=*/true,
                                       /*bCheckEnvelope2=*/true, m_tols, &trace->pnts, &trace->end, &trace->isArc,
                                       &stoppedAtTangency, &tangency, tangencyXyz)) {
      return ERR_FAILURE;
    }
    if (!stoppedAtTangency) return ERR_SUCCESS;
    return m_controller.addTangencyPoint(m_faces[0], m_faces[1], tangency, tangencyXyz, &trace->pnts, trace->isArc,
                                         numNewCandidates, &m_candidates, &m_vertexIdxs, &trace->end);
  }

  // Faces on one surface meet along the boundary of the first.
  Err followEdge(EdgeEnd const& start, Trace* trace) const {
    Edge const* const edge = start.m_pEdge;
    for (int i = 0; i < m_edgeEnds.size() && trace->end < 0; ++i) {
      if (m_edgeEnds[i].m_pEdge == edge) trace->end = i;
    }
    if (trace->end < 0) return ERR_FAILURE;
    int const side = edge->getSide(m_faces[0]);
    if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Corrupt topology");
    edge->getEdgePnts(&trace->pnts);
    if (start.m_end == 1) std::reverse(trace->pnts.begin(), trace->pnts.end());
    if (side == 1) {
      for (EdgePnt& pnt : trace->pnts) pnt.swapSides();
    }
    trace->isArc = edge->is3DArc();
    return ERR_SUCCESS;
  }

  Err addEdge(Trace const& trace, int startVertex, int endVertex) {
    EdgeHist const hist(BooleanEdge, m_faces[0]->getTag(), m_faces[1]->getTag(), m_edges.size());
    auto* const edge = new Edge(m_controller.m_pGeom0, &hist, m_faces[0], m_faces[1], /*flip=*/false, trace.isArc);
    edge->setEdgePnts(trace.pnts, /*updateEnvelopes=*/false);
    edge->set3DArc(trace.isArc);
    double const tol = m_tols.getVertexEps();
    Arr<VertexInfo>& vertices = m_controller.m_vertices;
    if ((m_onOneSurface && edge->recomputePntsForFace(/*side=*/1, /*reverseParam=*/false, /*curve=*/nullptr)) ||
        vertices[startVertex].addPntOnEdge(PoeIntersectionEdge, {edge, 0, edge->m_first}, tol)) {
      m_controller.m_pGeom0->removeEdge(edge);  // the clean-up finds only edges that a vertex lists
      return ERR_FAILURE;
    }
    m_edges.append(edge);
    return vertices[endVertex].addPntOnEdge(PoeIntersectionEdge, {edge, 1, edge->m_last}, tol) ? ERR_FAILURE
                                                                                               : ERR_SUCCESS;
  }

  BooleanController& m_controller;
  TessEpsCntrl const& m_tols;
  Face* const m_faces[2];
  bool const m_onOneSurface;
  Arr<Edge const*> m_edges;  // made so far
  Arr<EdgePntVec> m_candidates;
  Arr<int> m_vertexIdxs;
  Arr<EdgeEnd> m_edgeEnds;  // only for faces on one surface
};

Err intersectFaces(BooleanController& controller, VerticesOfFaces* verticesOfFaces, Face* face0, Outline const& box0,
                   Face* face1, Outline const& box1) {
  bool orientationsAgree = false;
  TessEpsCntrl const& tols = *controller.m_pTessEpsCntrl;
  bool const onOneSurface =
      facesAreCoincident(face0, face1, &orientationsAgree, /*foundTrf=*/nullptr,
                         /*second2first=*/nullptr, &tols) ||
      (controller.m_joinsFlushFaces && areFacesNearlyFlush(face0, face1, tols.getVertexEps(), &orientationsAgree));
  // The result goes on from one face to the other only where both look the same way.
  if (onOneSurface && !orientationsAgree) return ERR_SUCCESS;
  FacePairTracer tracer(controller, face0, face1, onOneSurface);
  verticesOfFaces->update(controller.m_vertices);
  if (tracer.run(verticesOfFaces->findCommon(face0, face1))) return ERR_FAILURE;
  if (!onOneSurface && facesMeetAwayFromEdges(face0, box0, face1, box1, tracer.getEdges(), tols))
    return A_FAIL(ERR_FAILURE, 5, "Two faces meet in a closed curve that no edge crosses.");
  return ERR_SUCCESS;
}

}

Err BooleanController::createIntEdges() {
  double const tol = m_pTessEpsCntrl->getVertexEps();
  Arr<Face*> const& faces0 = m_nearFacesReady[0] ? m_geom0FacesNearGeom1 : m_geom0Faces;
  Arr<Face*> const& faces1 = m_nearFacesReady[1] ? m_geom1FacesNearGeom0 : m_geom1Faces;
  Arr<Outline const*> boxes1;
  boxes1.reserve(faces1.size());
  for (Face const* face1 : faces1) boxes1.append(findOutline(m_faceOutlines, face1));
  VerticesOfFaces verticesOfFaces;
  for (Face* face0 : faces0) {
    Outline const* const box0 = findOutline(m_faceOutlines, face0);
    if (!box0 && isFaceFar(face0)) continue;
    if (!box0) return A_FAIL(ERR_FAILURE, 5, "Face has uncomputed Bbox");
    for (int i = 0; i < faces1.size(); ++i) {
      if (!boxes1[i]) return A_FAIL(ERR_FAILURE, 5, "Face has uncomputed Bbox");
      if (box0->intersects(*boxes1[i], tol) &&
          intersectFaces(*this, &verticesOfFaces, face0, *box0, faces1[i], *boxes1[i]))
        return ERR_FAILURE;
    }
  }
  return ERR_SUCCESS;
}
