#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/edgeEditing/SplitEdges.h"
#include "topology/Orientation.h"
#include "topology/edges/Edge.h"
#include "topology/edges/EdgeSplitArrays.h"
#include "topology/edges/ShortEdgeCheck.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "Edge";

static constexpr double MAX_PARAM = 0.999999999;

static void findPntsOfPieces(Edge const* edge, double t, EdgePnt const& pnt, EdgeSplitArrays& out) {
  out.m_pnts1.clear();
  out.m_pnts2.clear();
  if (edge->numPnts() == 2) {
    out.m_pnts1.append(edge->m_first);
    out.m_pnts1.append(pnt);
    out.m_pnts2.append(pnt);
    out.m_pnts2.append(edge->m_last);
  } else {
    (void)tessellateEdgeParamRange(edge, 0, edge->m_first, t, pnt, &out.m_pnts1);
    (void)tessellateEdgeParamRange(edge, t, pnt, 1, edge->m_last, &out.m_pnts2);
  }
}

// Puts the pieces into the ring of the face, in place of the edge that they come from. That may be the first piece itself.
static void replaceInLoop(Edge* edge, Edge* first, Edge* second, int side) {
  Face* const face = edge->getFace(side);
  if (first != edge) first->insertAfter(edge, face, /*updateEnvelopes=*/false);
  if (edgeRunsWithLoop(edge, side)) {
    second->insertAfter(first, face, /*updateEnvelopes=*/false);
  } else {
    second->insertBefore(first, face, /*updateEnvelopes=*/false);
  }
  if (first != edge) edge->removeFromLoop(face, /*updateFaceEnvelope=*/false);
}

Err Edge::split(double t, EdgePnt const& pnt, Geometry* geom, Edge** edge1, Edge** edge2, bool copyTag,
                bool reuseThisAsEdge1, EdgeHist const* hist1, EdgeHist const* hist2) {
  if (reuseThisAsEdge1 && hist1) {
    A_WARN(5, "Passing in history for edge 1 in edge split, even though not creating new edge 1.");
  }
  if (copyTag && (hist1 || hist2)) A_WARN(5, "Passing in history for edge split, even though copyTag is true.");
  TessEpsCntrl const tols = geom ? geom->getTessEpsCntrl() : TessEpsCntrl();
  checkForShortEdge(this, tols);
  if (t < DOUBLE_EPS || t > MAX_PARAM) return ERR_TOO_SHORT;

  // Links to the loop node count too, as those of an open loop's only edge.
  bool const wasLinked = m_next[0] || m_next[1] || m_prev[0] || m_prev[1];
  bool const wasArc = is3DArc(), hasPnts = m_face[0] || m_face[1];
  EdgeSplitArrays& pnts = getThreadLocalArraysForEdgeSplit();
  if (hasPnts) findPntsOfPieces(this, t, pnt, pnts);

  auto const makePiece = [&](int index, EdgeHist const* hist) {
    EdgeHist const ownHist(SplitEdge, getTag(), index, -1);
    // Without a geometry nobody gives out tags.
    EdgeHist const* const key = copyTag || !geom ? nullptr : hist ? hist : &ownHist;
    auto* const piece = new Edge(geom, key, getFace(0), getFace(1), isFlipped(), /*is3DArc=*/false);
    if (copyTag) piece->setTag(getTag());
    piece->setGStyleId(getGStyleId());
    piece->setVisibleType(getVisibleType());
    return piece;
  };
  Edge* const first = reuseThisAsEdge1 ? this : makePiece(0, hist1);
  Edge* const second = makePiece(1, hist2);
  if (hasPnts) {
    first->setEdgePnts(pnts.m_pnts1, /*updateEnvelopes=*/false);
    second->setEdgePnts(pnts.m_pnts2, /*updateEnvelopes=*/false);
  }
  if (wasLinked) {
    for (int side : {0, 1}) {
      // A seam stands in one ring, through side 0.
      bool const isSeam = side == 1 && m_face[0] == m_face[1];
      if (m_face[side] && m_face[side]->isActive() && !isSeam) replaceInLoop(this, first, second, side);
    }
  }
  if (wasArc) {
    first->m_edgeFlags |= EF_ARC;
    second->m_edgeFlags |= EF_ARC;
  }

  if (edge1) *edge1 = first;
  if (edge2) *edge2 = second;
  checkForShortEdge(first, tols);
  checkForShortEdge(second, tols);
  return ERR_SUCCESS;
}
