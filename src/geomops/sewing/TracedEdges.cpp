// The border edges get ready for the top faces.

#include "basalt/diagnostics/Reports.h"
#include "geomops/sewing/ShellSewer.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "SewShell";

// Runs of neighbours on one edge. Those that only meet across the head of the ring count as two.
static Arr<Arr<BSeg*>> getRunsOnOneEdge(BSeg* ring) {
  Arr<Arr<BSeg*>> runs;
  for (BSeg* bseg : getRingMembers(ring)) {
    if (runs.empty() || runs.back()[0]->m_pEdge != bseg->m_pEdge) runs.extend();
    runs.back().append(bseg);
  }
  return runs;
}

// The copy stands in the edge's place in the loops.
static Err replaceByCopy(Edge* edge, Geometry* geom, Edge** copy) {
  EdgeHist const hist(SewnEdge, edge->getTag(), -1, -1);
  *copy = edge->copy(geom, &hist, /*copyLinks=*/true, /*keepTag=*/false);
  if (!edge->getFace(0)) return A_FAIL(ERR_FAILURE, 5, "Unexpected null face.");
  for (int side : {0, 1}) {
    Face* const face = edge->getFace(side);
    if (!face) continue;
    (*copy)->insertAfter(edge, face, /*updateEnvelopes=*/false);
    edge->removeFromLoop(face, /*updateFaceEnvelope=*/false);
  }
  return ERR_SUCCESS;
}

// An edge with several pieces is left to splitTracedEdges.
Err ShellSewer::cloneTracedEdges(Arr<BSeg*>& boundaries) {
  for (BSeg* ring : boundaries) {
    for (Arr<BSeg*> const& run : getRunsOnOneEdge(ring)) {
      if (run.size() == 1 && replaceByCopy(run[0]->m_pEdge, m_pGeom, &run[0]->m_pEdge)) return ERR_FAILURE;
    }
  }
  return ERR_SUCCESS;
}

Err ShellSewer::removeFacesToReplace(Arr<BSeg*>& boundaries) {
  if (!m_pGeom) return A_FAIL(ERR_FAILURE, 5, "ShellSewer stored a null Geometry.");
  crs::Set<Edge*> allSwapped;
  for (Face* face : m_facesToReplace) {
    crs::Set<Edge*> swapped;
    m_pGeom->removeFace(face, /*makeInactive=*/true, &swapped);
    allSwapped.merge(swapped);
  }
  for (BSeg* ring : boundaries)
    for (BSeg* bseg : getRingMembers(ring))
      if (allSwapped.contains(bseg->m_pEdge)) bseg->swapSides();
  return ERR_SUCCESS;
}

// Into pieces of one length in the parameter, in the order of the edge.
static Err splitEdgeEvenly(Edge* edge, int numPieces, Geometry* geom, Arr<Edge*>* pieces) {
  if (numPieces < 1 || !pieces) return ERR_BAD_ARGUMENTS;
  pieces->clear();
  for (int numLeft = numPieces; numLeft > 1; --numLeft) {
    double const t = 1.0 / numLeft;
    EdgePnt pnt;
    Edge *piece, *rest;
    if (edge->evalUV(t, &pnt) || edge->split(t, pnt, geom, &piece, &rest, /*copyTag=*/false, /*reuseThisAsEdge1=*/false,
                                             /*hist1=*/nullptr, /*hist2=*/nullptr)) {
      return ERR_FAILURE;
    }
    pieces->append(piece);
    edge = rest;
  }
  pieces->append(edge);
  return ERR_SUCCESS;
}

Err ShellSewer::splitTracedEdges(Arr<BSeg*>& boundaries) {
  if (!m_pGeom) return A_FAIL(ERR_FAILURE, 5, "ShellSewer stored a null Geometry.");
  for (BSeg* ring : boundaries) {
    for (Arr<BSeg*> const& run : getRunsOnOneEdge(ring)) {
      if (run.size() < 2) continue;
      Arr<Edge*> pieces;
      if (splitEdgeEvenly(run[0]->m_pEdge, run.size(), m_pGeom, &pieces)) return ERR_FAILURE;
      // The border runs with an edge that runs against the loop of its side face.
      bool const runsWithBorder = run[0]->m_bEdgeReversed;
      for (int i = 0; i < run.size(); ++i) run[i]->m_pEdge = pieces[runsWithBorder ? i : run.size() - 1 - i];
    }
  }
  return ERR_SUCCESS;
}
