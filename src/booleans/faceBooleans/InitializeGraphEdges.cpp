// The graph of the operands' edges before any of them are met with each other.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/faceBooleans/FaceBooleanController.h"
#include "booleans/faceBooleans/FaceBooleanTraces.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/edgeEditing/SplitEdges.h"
#include "pictor/curves/Tolerances.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceBooleanOps";

// Shared operations

FbGraphEdge* FaceBooleanController::getOrCreateGraphEdge(int operand, Edge* edge) {
  if (operand != 0 && operand != 1) return A_FAIL(nullptr, 5, "Bad nGeom.");
  // A new edge gets a null entry here, and assigning through the reference fills it, so a second
  // face along the same edge finds the same graph edge.
  FbGraphEdge*& graphEdge = m_graphEdgeOfEdge[operand][edge];
  if (!graphEdge) {
    graphEdge = new FbGraphEdge(edge, operand);
    m_graphEdges.append(graphEdge);
  }
  return graphEdge;
}

// The first listed point closer than the vertex tolerance wins, whichever operand it came from;
// this is how ends and crossings of different edges become one point. With a tolerance of 0.01, a
// place 0.004 from a known point gets that point, and one exactly 0.01 away a new one.
FbGraphPoint* FaceBooleanController::findOrCreateGraphPoint(Edge const* edge, double t, bool findOnly) {
  XYZ pnt;
  if (edge->evalxyz(t, pnt, nullptr, nullptr)) return A_FAIL(nullptr, 5, "evalxyz() failed.");
  double const tol = m_pTessEpsCntrl->getVertexEps();
  for (int i = 0; i < m_graphPoints.size(); ++i) {
    if (vecDistSqr(m_graphPoints[i]->m_pnt, pnt) < tol * tol) return m_graphPoints[i];
  }
  if (findOnly) return nullptr;
  m_graphPoints.append(new FbGraphPoint(pnt));
  return m_graphPoints[m_graphPoints.size() - 1];
}

Err FaceBooleanController::addPointToGraphEdge(FbGraphPoint* pnt, FbGraphEdge* graphEdge, double t) {
  if (t > 1) traceFaceBoolean("adjusting end param: 1.0<%g\n", t);
  if (t < 0) traceFaceBoolean("adjusting end param: 0.0>%g\n", t);
  t = std::clamp(t, 0.0, 1.0);

  auto const [place, isNew] = pnt->m_edgeParams.try_emplace(graphEdge, t);
  if (isNew) {
    traceFaceBoolean("   Gp%d putting Ge%d at %g\n", pnt->m_id, graphEdge->m_id, t);
    graphEdge->m_points.append(pnt);
    return ERR_SUCCESS;
  }
  XYZ before, now;
  if (Err const err = graphEdge->m_pEdge->evalxyz(place->second, before, nullptr, nullptr)) return err;
  if (Err const err = graphEdge->m_pEdge->evalxyz(t, now, nullptr, nullptr)) return err;
  double const tol = m_pTessEpsCntrl->getVertexEps();
  if (vecDistSqr(before, now) < tol * tol) return ERR_SUCCESS;
  return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Unexpectedly, Gp%d had Ge%d at %g, but now at %g.", pnt->m_id, graphEdge->m_id,
                place->second, t);
}

// Gives a copy or half of an edge the source's entries in these tables; addIntersectionsToGraph()
// later needs the outline of each edge. The source must have an outline, and an origin if origins
// are kept, or at() fails.
void FaceBooleanController::followSourceEdge(Edge* edge, Edge* source, int operand) {
  for (FbEdgeSet* edges : {&m_spEdgeMaybeUnused, &m_geom1CopiedEdges}) {
    if (edges->count(source)) edges->insert(edge);
  }
  m_edgeOutlines[operand][edge] = m_edgeOutlines[operand].at(source);
  auto const doubled = m_doubledEdges.find(source);
  if (doubled != m_doubledEdges.end()) m_doubledEdges[edge] = doubled->second;
  if (m_pEdgeOriginMap) (*m_pEdgeOriginMap)[edge] = m_pEdgeOriginMap->at(source);
}

// The stage

namespace {

class GraphInitializer {
 public:
  explicit GraphInitializer(FaceBooleanController& controller) : m_controller(controller) { collectFaces(); }

  // Each pass covers all faces before the next begins. An edge between a turned and an unturned
  // face must be doubled before anything is turned, and the graph takes edges in only when that is
  // done.
  Err run() {
    using Pass = Err (GraphInitializer::*)(OperandFace const&);
    int number = 0;
    for (Pass pass :
         {&GraphInitializer::separateFromNeighbors, &GraphInitializer::flip, &GraphInitializer::graphEdges}) {
      traceFaceBoolean("initializeGraphEdges() nPass %d\n", number++);
      for (OperandFace const& entry : m_faces) {
        traceFaceBoolean("%sFt%d\n", operandMark(entry.m_operand), entry.m_face->getTag());
        if (Err const err = (this->*pass)(entry)) return err;
      }
    }
    return ERR_SUCCESS;
  }

 private:
  struct OperandFace {
    Face* m_face;
    int m_operand;
  };

  // Each face of operand 0 with a partner, and behind it those of its partners that aren't listed yet.
  void collectFaces() {
    // A copy from which faces are struck off as they are listed, so the controller's set stays
    // whole and a shared partner is listed once: with X as partner of both A and B the order is A,
    // X, B.
    FbFaceSet unlisted = m_controller.m_faces[1];
    for (auto const& [face0, partners] : m_controller.m_coSurfaceFaces[0]) {
      m_faces.append({face0, 0});
      for (Face* face1 : partners) {
        if (unlisted.erase(face1)) m_faces.append({face1, 1});
      }
    }
  }

  // A list made beforehand, because the callers insert, release and split edges of the very loops
  // that the iterator walks.
  static Arr<Edge*> getActiveEdges(Face* face) {
    Arr<Edge*> edges;
    for (EdgeLoopIter it(face); !it.isDone(); it.increment()) {
      if (it.data()->isActive()) edges.append(it.data());
    }
    return edges;
  }

  bool isFlipped(Face* face) const {
    auto const flag = m_controller.m_bFlipGeomFacesFlags.find(face);
    return flag != m_controller.m_bFlipGeomFacesFlags.end() && flag->second;
  }

  // Where only one of two faces that take part is turned, their common edge can't run along both: each needs its own.
  Err separateFromNeighbors(OperandFace const& entry) {
    if (entry.m_operand == 0) return ERR_SUCCESS;
    Face* const face = entry.m_face;
    for (Edge* edge : getActiveEdges(face)) {
      int const side = getSideOfFace(edge, face);
      Face* const other = edge->getFace(1 - side);
      if (other == face) return A_FAIL(ERR_FAILURE, 5, "Unexpectedly, edge has same face twice.");
      // Doubling leaves one face on each of the two edges, so when the neighbour's turn comes
      // there is no other face and the edge isn't doubled again.
      if (!other || !m_controller.m_coSurfaceFaces[1].count(other) || isFlipped(face) == isFlipped(other)) continue;
      // Brings the face to side 0 and the neighbour to side 1. The copy goes into the neighbour's
      // loop behind this edge, so it has to be made before the edge is released from that loop.
      if (side == 1) edge->swapSides();
      addEdgeForNeighbor(edge, other);
      FaceBooleanController::releaseEdgeFromFace(edge, 1);
      traceFaceBoolean("Et%d released Fi1t%d %s Ft%d Fi0\n", edge->getTag(), other->getTag(),
                       side == 1 ? "with" : "after making", face->getTag());
    }
    return ERR_SUCCESS;
  }

  void addEdgeForNeighbor(Edge* edge, Face* neighbor) {
    EdgeHist const hist(OverlappingMassFaceEdge, /*operand=*/1, edge->getTag(), /*copy=*/0);
    Edge* const copy = edge->copy(m_controller.m_pGeom0, &hist, /*copyLinks=*/false, /*keepTag=*/false);
    m_controller.m_tagsInUse.add(copy, hist);
    // Side 0 belongs to the face that keeps the original. The swap below then moves the neighbour
    // to side 0, so both edges end with side 1 empty, which decideByFaces() demands.
    copy->setFace(0, nullptr);
    copy->insertAfter(edge, neighbor, /*updateEnvelopes=*/false);
    copy->swapSides();
    // The edge stands as its own source, and the copy takes over that entry in followSourceEdge(),
    // so this must come first. SegmentPairer recognizes such edges, and halves of them, by the
    // shared value.
    m_controller.m_doubledEdges.try_emplace(edge, edge);
    m_controller.followSourceEdge(copy, edge, /*operand=*/1);
  }

  // An edge turns once: with the face on its side 0, which is one that is turned.
  Err flip(OperandFace const& entry) {
    if (entry.m_operand == 0 || !isFlipped(entry.m_face)) return ERR_SUCCESS;
    for (Edge* edge : getActiveEdges(entry.m_face)) {
      if (edge->getFace(0) && !isFlipped(edge->getFace(0))) edge->swapSides();
    }
    Geometry::flipFaceAndEdgeLoops(entry.m_face);
    return ERR_SUCCESS;
  }

  Err graphEdges(OperandFace const& entry) {
    traceFaceBoolean("\nCreating the graph for Ft%d\n", entry.m_face->getTag());
    for (Edge* edge : getActiveEdges(entry.m_face)) {
      if (Err const err = splitIfClosed(edge, entry.m_operand)) return err;
    }
    // Listed anew, because a split has added halves to the loop. An edge shared by two listed
    // faces comes here twice, and the second time finds its graph edge and points in place.
    for (Edge* edge : getActiveEdges(entry.m_face)) {
      if (Err const err = graphEdge(entry, edge)) return err;
    }
    return ERR_SUCCESS;
  }

  // An edge that comes back to where it starts has one graph point for both ends. Two halves have two.
  Err splitIfClosed(Edge* edge, int operand) {
    TessEpsCntrl const& tols = *m_controller.m_pTessEpsCntrl;
    XYZ start, end;
    if (edge->getEndsXyz(start, end)) return ERR_FAILURE;
    // Ends closer than this would get one point from findOrCreateGraphPoint(), and the parameters
    // 0 and 1 would compete for one entry in m_edgeParams. A degenerate edge is left alone, since
    // the ends of its halves would coincide again.
    if (vecDist(start, end) >= tols.getVertexEps() || edgeIsDegenerate(edge, tols)) return ERR_SUCCESS;
    Edge* half = nullptr;
    if (splitEdgeInHalves(edge, m_controller.m_pGeom0, &half))
      return A_FAIL(ERR_FAILURE, 5, "Cannot split closed edge.");

    m_controller.m_tagsInUse.add(half, EdgeHist(SplitEdge, edge->getTag(), /*piece=*/1, -1));
    // followSourceEdge() leaves m_faceEdges alone, so the half is entered here for the faces on
    // both sides.
    for (int side : {0, 1}) {
      auto const faceEdges = m_controller.m_faceEdges.find(edge->getFace(side));
      if (faceEdges != m_controller.m_faceEdges.end()) faceEdges->second.insert(half);
    }
    m_controller.followSourceEdge(half, edge, operand);
    return ERR_SUCCESS;
  }

  Err graphEdge(OperandFace const& entry, Edge* edge) {
    FbGraphEdge* const graphEdge = m_controller.getOrCreateGraphEdge(entry.m_operand, edge);
    FbGraphPoint* ends[2];
    for (int end : {0, 1}) {
      ends[end] = m_controller.findOrCreateGraphPoint(edge, end, /*findOnly=*/false);
      if (!ends[end]) return ERR_FAILURE;
    }
    for (int end : {0, 1}) {
      // Added to what is there: a corner that both operands have ends up with 3.
      ends[end]->m_flags |= entry.m_operand == 0 ? FbgpEndInGeom0 : FbgpEndInGeom1;
      if (Err const err = m_controller.addPointToGraphEdge(ends[end], graphEdge, end)) return err;
    }
    dbgAppendGraphEdgeLine(m_controller.m_dbgGraphStructure, entry.m_operand, entry.m_face, edge, graphEdge, ends[0],
                           ends[1]);
    int const side = getSideOfFace(edge, entry.m_face);
    XYZ const &start = ends[0]->m_pnt, &end = ends[1]->m_pnt;
    traceFaceBoolean("  Fi%d [%sGe%dt%d%s [Gp%d [%g,%g,%g]->Gp%d [%g,%g,%g]]]\n", side, operandMark(entry.m_operand),
                     graphEdge->m_id, edge->getTag(), (side == 1) != edge->isFlipped() ? "+" : "-", ends[0]->m_id,
                     start.x, start.y, start.z, ends[1]->m_id, end.x, end.y, end.z);
    return ERR_SUCCESS;
  }

  FaceBooleanController& m_controller;
  Arr<OperandFace> m_faces;
};

}

Err FaceBooleanController::initializeGraphEdges() { return GraphInitializer(*this).run(); }
