// The curves in which the faces of the two operands meet become edges between the vertices.
#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/DbgReportHold.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/BooleanController.h"
#include "booleans/solid/ClosedIntersections.h"
#include "booleans/solid/FacePairCandidates.h"
#include "booleans/solid/FindOutline.h"
#include "booleans/solid/FlushFaces.h"
#include "faceops/queries/FaceCoincidence.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "intersection/surfaceSurface/IntersectSurfacesGivenStartPnt.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "BooleanController";

namespace {

constexpr int MAX_ADDED_TRACES = 1000;  // of one pair: a tangency may go on adding candidates
constexpr int MAX_SHORT_TRACES = 50;    // of one pair: where faces all but touch, one tangency may lie beside the other

// Traces the curves of one pair of faces. Each runs from one candidate to another, and both are used up.
class FacePairTracer {
 public:
  FacePairTracer(BooleanController& controller, Face* face0, Face* face1, bool onOneSurface)
      : m_controller(controller),
        m_tols(*controller.m_pTessEpsCntrl),
        m_faces{face0, face1},
        m_onOneSurface(onOneSurface) {}

  Err run(Arr<int> const& commonVertices) {
    if (collectCandidates(commonVertices)) return ERR_FAILURE;
    if (m_candidates.size() <= 1 && !m_onOneSurface && m_controller.m_joinsFlushFaces && hasBentSurface()) {
      m_onOneSurface = true;
      // Beside the thin wall of a pipe, the grid of its surface may be too coarse to tell. There is no edge then.
      if (collectCandidates(commonVertices) || !continueEachOther()) return ERR_SUCCESS;
    }
    if (m_candidates.size() == 1) removeCandidate(0);
    int const numFound = m_candidates.size();
    int numAdded = 0;
    for (int i = 0; i < numFound + std::min(numAdded, MAX_ADDED_TRACES) && !m_candidates.empty(); ++i) {
      int numNewCandidates = 0;
      if (traceFromFirst(&numNewCandidates)) return ERR_FAILURE;
      numAdded += numNewCandidates;
    }
    return m_candidates.empty() ? ERR_SUCCESS : ERR_FAILURE;
  }
  Arr<Edge const*> const& getEdges() const { return m_edges; }

 private:
  struct Trace {
    Arr<EdgePnt> pnts;
    bool isArc = false;
    int end = -1;            // the candidate at which it arrives
    int sideToProject = -1;  // on which the points aren't known yet
  };

  Err collectCandidates(Arr<int> const& commonVertices) {
    return collectEPVsForFacePair(m_faces[0], m_faces[1], m_onOneSurface, m_controller.m_vertices, commonVertices,
                                  m_tols, &m_candidates, &m_vertexIdxs, &m_edgeEnds);
  }

  // The curvature of a spline surface is off by a trace, and a turned one with rounded coordinates leans by one. So where it
  // continues another surface, as a bent pipe a straight one, the directions of their edge may not be found.
  bool hasBentSurface() const {
    return std::any_of(std::begin(m_faces), std::end(m_faces), [](Face const* face) {
      SurfaceType const type = face->getSurface()->surfaceType();
      return type == SURF_TYPE_HERMITESURF || type == SURF_TYPE_SURFREV;
    });
  }

  // Whether the result goes on smoothly from one face to the other wherever an edge of the first lies in the second.
  bool continueEachOther() const {
    return std::all_of(m_candidates.begin(), m_candidates.end(),
                       [this](EdgePntVec const& candidate) { return compareNormals(candidate) == 1; });
  }

  // 1 or -1 where the faces touch, by whether they look the same way.
  int compareNormals(EdgePntVec const& candidate) const {
    XYZ normals[2];
    for (int s : {0, 1}) m_faces[s]->evaluate(candidate.m_pnt[s], nullptr, nullptr, nullptr, normals[s]);
    return vecsAreParallelApprox(normals[0], normals[1]);
  }

  Err traceFromFirst(int* numNewCandidates) {
    EdgePntVec const start = m_candidates[0];
    int const startVertex = m_vertexIdxs[0];
    EdgeEnd const startEnd = m_onOneSurface ? m_edgeEnds[0] : EdgeEnd();
    removeCandidate(0);

    Trace trace;
    if (m_onOneSurface ? followEdge(startEnd, &trace) : followSurfaces(start, startVertex, &trace, numNewCandidates))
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

  Err followSurfaces(EdgePntVec const& start, int startVertex, Trace* trace, int* numNewCandidates) {
    DbgReportHold reports;
    bool const isFollowed = touchThroughout(start) && followEdgeInBothSurfaces(start, startVertex, trace);
    reports.drop();
    if (isFollowed) return ERR_SUCCESS;
    bool stoppedAtTangency = false;
    EdgePnt tangency;
    XYZ tangencyXyz;
    if (intersectSurfacesGivenStartPnt(m_faces[0]->getSurface(), m_faces[1]->getSurface(), start, m_candidates,
                                       /*pActiveEndPnts=*/nullptr, /*bIgnoreEndPntDirs=*/false,
                                       /*bCheckEnvelope1=*/true,
                                       /*bCheckEnvelope2=*/true, m_tols, &trace->pnts, &trace->end, &trace->isArc,
                                       &stoppedAtTangency, &tangency, tangencyXyz)) {
      if (!followEdgeInBothSurfaces(start, startVertex, trace)) return ERR_FAILURE;
      reports.drop();
      return ERR_SUCCESS;
    }
    if (!stoppedAtTangency) return ERR_SUCCESS;
    bool const isShort = vecDist(m_controller.m_vertices[startVertex].m_xyz, tangencyXyz) < 10 * m_tols.getVertexEps();
    if (isShort && ++m_numShortTraces > MAX_SHORT_TRACES) return ERR_FAILURE;
    return m_controller.addTangencyPoint(m_faces[0], m_faces[1], tangency, tangencyXyz, &trace->pnts, trace->isArc,
                                         numNewCandidates, &m_candidates, &m_vertexIdxs, &trace->end);
  }

  // A march along a rim at which round surfaces touch but for a trace takes thousands of tiny steps. But where the faces also
  // cross, as those of two ducts that part from a common end, it has to find the place at which that curve leaves the rim.
  bool touchThroughout(EdgePntVec const& start) const {
    return !m_faces[0]->isPlanar() && !m_faces[1]->isPlanar() && compareNormals(start) &&
           std::all_of(m_candidates.begin(), m_candidates.end(),
                       [this](EdgePntVec const& candidate) { return compareNormals(candidate) != 0; });
  }

  // Where curved surfaces touch all along, as a duct and its transition or a column and a wall beside its seam, no trace can be
  // followed. But there an edge of an operand may lead to another candidate.
  bool followEdgeInBothSurfaces(EdgePntVec const& start, int startVertex, Trace* trace) const {
    if (m_faces[0]->isPlanar() && m_faces[1]->isPlanar()) return false;
    for (int operand : {0, 1})
      for (PntOnEdge const& pnt : m_controller.m_vertices[startVertex].m_pntsOnEdges[operand]) {
        bool lies;
        if (!leavesTowards(pnt, operand, start) ||
            edgeLiesInSurface(pnt.m_pEdge, m_faces[1 - operand]->getSurface(), &m_tols, &lies) || !lies)
          continue;
        trace->end = findEndOfEdge(pnt.m_pEdge, operand, startVertex);
        if (trace->end < 0) continue;
        copyPnts({pnt.m_pEdge, pnt.m_edgeParam > 0.5 ? 1 : 0}, operand, trace);
        return true;
      }
    return false;
  }

  int findEndOfEdge(Edge const* edge, int operand, int startVertex) const {
    for (int i = 0; i < m_candidates.size(); ++i) {
      if (m_vertexIdxs[i] == startVertex) continue;
      for (PntOnEdge const& pnt : m_controller.m_vertices[m_vertexIdxs[i]].m_pntsOnEdges[operand])
        if (pnt.m_pEdge == edge && leavesTowards(pnt, operand, m_candidates[i])) return i;
    }
    return -1;
  }

  // Whether the edge bounds the operand's face and leaves the vertex in the direction of the candidate. Not from a pole of the
  // other surface: the edge gets its parameters there from a direction, which rounding turns where surfaces touch.
  bool leavesTowards(PntOnEdge const& pnt, int operand, EdgePntVec const& candidate) const {
    XYZ along, dir;
    return pnt.m_pEdge->getSide(m_faces[operand]) >= 0 &&
           !m_faces[1 - operand]->getSurface()->isSingularPoint(candidate.m_pnt[1 - operand]) &&
           !pnt.m_pEdge->evalxyz(pnt.m_edgeParam, nullptr, along, nullptr) &&
           !m_faces[operand]->getSurface()->evaluateVec(candidate.m_pnt[operand], candidate.m_dir[operand], dir) &&
           vecsAreParallelApprox(along, dir) == (pnt.m_edgeParam > 0.5 ? -1 : 1);
  }

  // Faces on one surface meet along the boundary of the first.
  Err followEdge(EdgeEnd const& start, Trace* trace) const {
    Edge const* const edge = start.m_pEdge;
    for (int i = 0; i < m_edgeEnds.size() && trace->end < 0; ++i) {
      if (m_edgeEnds[i].m_pEdge == edge) trace->end = i;
    }
    if (trace->end < 0) return ERR_FAILURE;
    if (edge->getSide(m_faces[0]) < 0) return A_FAIL(ERR_FAILURE, 5, "Corrupt topology");
    copyPnts(start, /*operand=*/0, trace);
    return ERR_SUCCESS;
  }

  // Of an edge that bounds the operand's face.
  void copyPnts(EdgeEnd const& start, int operand, Trace* trace) const {
    start.m_pEdge->getEdgePnts(&trace->pnts);
    if (start.m_end == 1) std::reverse(trace->pnts.begin(), trace->pnts.end());
    if (start.m_pEdge->getSide(m_faces[operand]) != operand) {
      for (EdgePnt& pnt : trace->pnts) pnt.swapSides();
    }
    trace->isArc = start.m_pEdge->is3DArc();
    trace->sideToProject = 1 - operand;
  }

  Err addEdge(Trace const& trace, int startVertex, int endVertex) {
    EdgeHist const hist(BooleanEdge, m_faces[0]->getTag(), m_faces[1]->getTag(), m_edges.size());
    auto* const edge = new Edge(m_controller.m_pGeom0, &hist, m_faces[0], m_faces[1], /*flip=*/false, trace.isArc);
    edge->setEdgePnts(trace.pnts, /*updateEnvelopes=*/false);
    edge->set3DArc(trace.isArc);
    double const tol = m_tols.getVertexEps();
    Arr<VertexInfo>& vertices = m_controller.m_vertices;
    if ((trace.sideToProject >= 0 &&
         edge->recomputePntsForFace(trace.sideToProject, /*reverseParam=*/false, /*curve=*/nullptr)) ||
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
  bool m_onOneSurface;       // or one surface continues the other
  Arr<Edge const*> m_edges;  // made so far
  int m_numShortTraces = 0;  // that ended at a tangency
  Arr<EdgePntVec> m_candidates;
  Arr<int> m_vertexIdxs;
  Arr<EdgeEnd> m_edgeEnds;  // only for faces on one surface
};

Err intersectFaces(BooleanController& controller, VerticesOfFaces* verticesOfFaces, Face* face0, Outline const& box0,
                   Face* face1, Outline const& box1) {
  bool orientationsAgree = false;
  TessEpsCntrl const& tols = *controller.m_pTessEpsCntrl;
  // Where the first try succeeds, the edges that it has traced between such faces keep their tags.
  bool const isFurtherTry = controller.m_corners.areTaken;
  verticesOfFaces->update(controller.m_vertices);
  Arr<int> const commonVertices = verticesOfFaces->findCommon(face0, face1);
  bool const onOneSurface =
      facesAreCoincident(face0, face1, &orientationsAgree, /*foundTrf=*/nullptr,
                         /*second2first=*/nullptr, &tols) ||
      (controller.m_joinsFlushFaces && areFacesNearlyFlush(face0, face1, tols.getVertexEps(), &orientationsAgree)) ||
      (isFurtherTry && areExtrudedFacesFlush(face0, face1, controller.m_vertices, commonVertices, tols.getVertexEps(),
                                             &orientationsAgree));
  // The result goes on from one face to the other only where both look the same way.
  if (onOneSurface && !orientationsAgree) return ERR_SUCCESS;
  FacePairTracer tracer(controller, face0, face1, onOneSurface);
  if (tracer.run(commonVertices)) return ERR_FAILURE;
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
