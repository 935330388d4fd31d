#include "geomops/planeCut/CutFaceLoops.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceEdges.h"
#include "faceops/repair/EdgeStartEnd.h"
#include "faceops/repair/RebuildEdgeLoops.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "GeomXSec";

namespace {

// Joins the ends of edges to the starts that lie there.
class EndLinker {
 public:
  EndLinker(Face* face, double tol) : m_face(face), m_tol(tol) {}

  Err addEdges(Arr<Edge*> const& edges, bool useSideFlag) {
    for (Edge* edge : edges) {
      if (!edge) return A_FAIL(ERR_FAILURE, 5, "Null edge.");
      m_starts.extend().init(edge, m_face, /*atStart=*/true, useSideFlag, /*sortWithTol=*/false, /*sortTol=*/0);
      m_ends.extend().init(edge, m_face, /*atStart=*/false, useSideFlag, /*sortWithTol=*/false, /*sortTol=*/0);
    }
    sortEdgeStartEnds(&m_starts);
    sortEdgeStartEnds(&m_ends);
    removeCoincidentEdgesBeforeRelink(m_tol, m_starts, m_ends);
    return ERR_SUCCESS;
  }

  // True: somewhere more than one start came into question.
  bool link() {
    bool isAmbiguous = false;
    int firstStart = 0;  // none before it is free and near the ends still to come
    for (EdgeStartEnd const& end : m_ends) {
      while (firstStart < m_starts.size() &&
             (m_starts[firstStart].m_used || m_starts[firstStart].m_sortKey < end.m_sortKey - m_tol)) {
        ++firstStart;
      }
      EdgeStartEnd* const start = findStart(end, firstStart, &isAmbiguous);
      if (!start) continue;
      Edge *const edge = end.m_pntOnEdge.m_pEdge, *const next = start->m_pntOnEdge.m_pEdge;
      edge->setNext(next, m_face);
      next->setPrev(edge, m_face);
      start->m_used = true;
    }
    return isAmbiguous;
  }

 private:
  // The nearest one within the tolerance whose side flag is that of the end.
  EdgeStartEnd* findStart(EdgeStartEnd const& end, int firstStart, bool* isAmbiguous) {
    EdgeStartEnd* chosen = nullptr;
    double best = 1e30;
    bool hasMatch = false;
    for (int i = firstStart; i < m_starts.size() && m_starts[i].m_sortKey <= end.m_sortKey + m_tol; ++i) {
      EdgeStartEnd& start = m_starts[i];
      if (start.m_used) continue;
      double const dist = vecDist(start.m_xyz, end.m_xyz);
      bool const isNear = dist < m_tol, isOnSameSide = start.m_openSide == end.m_openSide;
      if (isNear && chosen) *isAmbiguous = true;
      if (!(dist < best && isOnSameSide) && !(isNear && !hasMatch)) continue;
      chosen = &start;
      best = dist;
      hasMatch |= isNear && isOnSameSide;
    }
    return hasMatch ? chosen : nullptr;
  }

  Face* m_face;
  double m_tol;
  Arr<EdgeStartEnd> m_starts, m_ends;  // by key
};

}

// The edges stay linked.
static void removeLoops(Face* face) {
  for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) loop->removeFromLoop();
  face->removeAllLoops();
}

Err buildLoopsFromCutEdges(Face* face, Arr<Edge*> const* edges, TessEpsCntrl const& tol, bool useSideFlag,
                           bool rebuildFlag, bool* ambiguous) {
  if (ambiguous) *ambiguous = false;
  removeLoops(face);
  if (edges->empty()) {
    face->updateEnvelope(/*updateLoops=*/false);
    return ERR_SUCCESS;
  }
  EndLinker linker(face, tol.getVertexEps());
  if (Err const err = linker.addEdges(*edges, useSideFlag)) return err;
  bool const isAmbiguous = linker.link();
  if (ambiguous) *ambiguous = isAmbiguous;

  Arr<Edge*> edgesToVisit = *edges;
  Err const err = rebuildEdgeLoops(face, edgesToVisit, /*keepDegenerateLoops=*/rebuildFlag);
  face->updateEnvelope(/*updateLoops=*/true);
  return err;
}

// Links taken over from the old face

// What is kept of an old edge up to its start (0) or end (1) in the face's loop; null: nothing, or the vertex lies on the plane.
static Edge* findPieceAt(int end, Edge const* oldEdge, Face const* oldFace, PlaneCutContext const& ctx) {
  auto const found = ctx.m_edgeRecs.find(oldEdge);
  if (found == ctx.m_edgeRecs.end() || found->second.m_inCutPlane) return nullptr;
  EdgeRec const& rec = found->second;
  if (!rec.hasCutPoints()) return rec.m_pNewEdge;
  int const storedEnd = edgeRunsWithLoop(oldEdge, oldEdge->getSide(oldFace)) ? end : 1 - end;
  CutPoint const& outermost = storedEnd == 0 ? rec.m_cutPoints.front() : rec.m_cutPoints.back();
  return outermost.getEnd() == storedEnd ? nullptr : outermost.getEdge();
}

static void link(Edge* edge, Edge* next, Face* face) {
  if (edge) edge->setNext(next, face);
  if (next) next->setPrev(edge, face);
}

Err linkAsInOldFace(Face* face, Face const* oldFace, PlaneCutContext const& ctx) {
  Arr<Edge*> edges;
  getFaceEdges(face, &edges);
  removeLoops(face);
  for (ConstEdgeLoopIter it(oldFace); !it.isDone(); it.increment()) {
    Edge const* const oldNext = it.data()->next(oldFace);
    Edge* const edge = findPieceAt(1, it.data(), oldFace, ctx);
    Edge* const next = oldNext ? findPieceAt(0, oldNext, oldFace, ctx) : nullptr;
    if (!edge || !next || edge->next(face) == next) continue;
    link(next->prev(face), edge->next(face), face);
    link(edge, next, face);
  }
  Err const err = rebuildEdgeLoops(face, edges, /*keepDegenerateLoops=*/true);
  face->updateEnvelope(/*updateLoops=*/true);
  return err;
}

// Merged edges

// The smaller tag first. One text for a missing face, one for a missing tag.
static Err getFaceTags(Edge const* edge, char const* noFace, char const* noTag, int (*tags)[2]) {
  for (int side : {0, 1}) {
    Face const* const face = edge->getFace(side);
    if (!face) return A_FAIL(ERR_FAILURE, 5, "%s", noFace);
    (*tags)[side] = face->getTag();
    if ((*tags)[side] == -1) return A_FAIL(ERR_FAILURE, 5, "%s", noTag);
  }
  if ((*tags)[0] > (*tags)[1]) std::swap((*tags)[0], (*tags)[1]);
  return ERR_SUCCESS;
}

Err findTagOfCoincidentOldEdge(PlaneCutContext const* ctx, Edge const* mergedEdge, int* tag) {
  if (tag) *tag = -1;
  if (!mergedEdge || !tag) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input.");
  int faceTags[2], oldFaceTags[2];
  if (getFaceTags(mergedEdge, "Edge has a null face pointer.", "Edge face has tag -1.", &faceTags)) return ERR_FAILURE;
  for (Edge const* oldEdge : ctx->m_edgesInCutPlane) {
    if (oldEdge->getTag() == -1) continue;  // it has none to give: it bounds the cut face of an earlier cut
    if (getFaceTags(oldEdge, "One old edge has a null face pointer.", "Old edge face has tag -1.", &oldFaceTags))
      return ERR_FAILURE;
    if (faceTags[0] != oldFaceTags[0] || faceTags[1] != oldFaceTags[1] ||
        !areEdgesCoincident(mergedEdge, oldEdge, ctx->m_newGeom->getVertexTol())) {
      continue;
    }
    *tag = oldEdge->getTag();
    return ERR_SUCCESS;
  }
  return A_FAIL(ERR_FAILURE, 5,
                "Cannot find an edge in the old geometry which is coincident with the merged coincident edge in the "
                "new geometry.");
}
