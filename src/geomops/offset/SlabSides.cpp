#include "geomops/offset/SlabSides.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "geomops/offset/BuildEdgePoints.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/SurfaceQueries.h"
#include "intersection/SurfaceRefinement.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "GeometryUtil";

// The stored end of a copy that lies where the source starts (0) or ends (1) in its loop.
static EdgePnt& getCorner(Edge* copy, int capSide, int row, int end) {
  bool const runsAsSource = copy->runsWithLoop(capSide) == (row == 1);
  return runsAsSource == (end == 0) ? copy->m_first : copy->m_last;
}

static void setEnds(Edge* edge, EdgePnt const& start, EdgePnt const& end) {
  Arr<EdgePnt> pnts;
  pnts.append(start);
  pnts.append(end);
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
}

void Slab::attachSideFace(SlabEdge& edge, Face* sideFace, UV const (&corners)[2][2]) const {
  edge.m_pSideFace = sideFace;
  for (int row : {0, 1}) {
    Edge* const copy = edge.m_pCopies[row];
    int const capSide = copy->getSide(m_pCaps[row]);
    copy->setFace(1 - capSide, sideFace);
    setEnds(copy, copy->m_first, copy->m_last);
    for (int end : {0, 1}) getCorner(copy, capSide, row, end).set(1 - capSide, corners[row][end]);
  }
}

// Nodes are linked by side: the side edge of a loop of one edge has the same face on both sides.
static void link(GEdgeBase* node, int side, GEdgeBase* next, int nextSide) {
  if (node->isLoop()) {
    static_cast<EdgeLoop*>(node)->setNext(next);
  } else {
    static_cast<Edge*>(node)->setNext(next, side);
  }
  if (next->isLoop()) {
    static_cast<EdgeLoop*>(next)->setPrev(node);
  } else {
    static_cast<Edge*>(next)->setPrev(node, nextSide);
  }
}

// Top edge, down, bottom edge, up.
static void makeSideLoop(SlabEdge const& edge, Face* const* caps) {
  EdgeLoop* const loop = edge.m_pSideFace->addLoop(/*atFront=*/true, /*withChainEnvelopes=*/false);
  Edge *const bottom = edge.m_pCopies[0], *const top = edge.m_pCopies[1];
  int const bottomSide = 1 - bottom->getSide(caps[0]), topSide = 1 - top->getSide(caps[1]);
  link(loop, 0, top, topSide);
  link(top, topSide, edge.m_pSideEdges[0], 1);
  link(edge.m_pSideEdges[0], 1, bottom, bottomSide);
  link(bottom, bottomSide, edge.m_pSideEdges[1], 0);
  link(edge.m_pSideEdges[1], 0, loop, 0);
}

Err Slab::joinSideFaces(Arr<SlabEdge>& loop, TessEpsCntrl const& tol) const {
  auto const buildPnts = [&](Edge* edge, Edge const* refEdge) {
    return setAndBuildEdgePoints(tol, *edge, /*startPnt=*/nullptr, /*endPnt=*/nullptr, /*buildMiddlePoints=*/true,
                                 /*updateEnvelopes=*/false, refEdge, refEdge ? 0 : -1, /*warnOnFailure=*/true,
                                 /*recomputeStartDirs=*/false);
  };
  // An edge can be traced when the corners at both of its ends are there: one turn after its own.
  SlabEdge* before = &loop.back();
  for (int k = 0; k <= loop.size(); ++k) {
    SlabEdge* const after = k < loop.size() ? &loop[k] : nullptr;
    if (after) makeSideEdge(*before, *after);
    for (int row : {0, 1}) {
      if (after) {
        if (Err const err = refineCorner(*before, *after, row)) return err;
        if (row == 1) {
          if (Err const err = buildPnts(after->m_pSideEdges[0], /*refEdge=*/nullptr)) return err;
        }
      }
      if (k > 0) {
        if (Err const err = buildPnts(before->m_pCopies[row], before->m_pSource)) return err;
      }
    }
    if (k > 0) {
      makeSideLoop(*before, m_pCaps);
      before->m_pSideFace->updateEnvelope(/*updateLoops=*/true);
      if (Err const err = turnSideFaceOutwards(*before)) return err;
    }
    before = after;
  }
  return ERR_SUCCESS;
}

// It runs upwards.
void Slab::makeSideEdge(SlabEdge& before, SlabEdge& after) const {
  EdgeHist const hist(CurveProjConnection, before.m_pCopies[0]->getTag(), after.m_pCopies[0]->getTag(), -1);
  auto* const edge = new Edge(m_pGeom, &hist, before.m_pSideFace, after.m_pSideFace, /*flip=*/false, /*is3DArc=*/false);
  setEnds(edge, EdgePnt(), EdgePnt());
  before.m_pSideEdges[1] = after.m_pSideEdges[0] = edge;
}

// At a tip of the surface many parameters would do. An edge that runs into it has the right ones.
static void placeOnCap(Face const& cap, UV const& corner, EdgePnt* end, int side) {
  if (!sameSingularPoint(cap.getSurface(), corner, (*end)[side], TessEpsCntrl().getVertexEps())) end->set(side, corner);
}

Err Slab::refineCorner(SlabEdge& before, SlabEdge& after, int row) const {
  Edge *const ending = before.m_pCopies[row], *const starting = after.m_pCopies[row];
  int const endingSide = ending->getSide(m_pCaps[row]), startingSide = starting->getSide(m_pCaps[row]);
  EdgePnt& end = getCorner(ending, endingSide, row, 1);
  EdgePnt& start = getCorner(starting, startingSide, row, 0);
  UV onAfter = start[1 - startingSide], onCap, onBefore = end[1 - endingSide];
  if (refineVertex(after.m_pSideFace->getSurface(), m_pCaps[row]->getSurface(), before.m_pSideFace->getSurface(),
                   onAfter, onCap, onBefore)) {
    return A_FAIL(ERR_FAILURE, 5, "Failed to refine vertex");
  }
  moveUVBeside(*before.m_pSideFace->getSurface(), end[1 - endingSide], onBefore);

  Edge* const sideEdge = after.m_pSideEdges[0];
  for (Edge const* edge : {starting, ending, sideEdge}) edge->notifyWatcherBeforeChange();
  placeOnCap(*m_pCaps[row], onCap, &start, startingSide);
  start.set(1 - startingSide, onAfter);
  placeOnCap(*m_pCaps[row], onCap, &end, endingSide);
  end.set(1 - endingSide, onBefore);
  (row == 0 ? sideEdge->m_first : sideEdge->m_last) = EdgePnt(onBefore, onAfter);
  return ERR_SUCCESS;
}

Err Slab::turnSideFaceOutwards(SlabEdge const& edge) const {
  constexpr double t = 0.45;  // any place inside the edge
  Edge const* const top = edge.m_pCopies[1];
  int const capSide = top->getSide(m_pCaps[1]);
  EdgePnt pnt;
  XYZ capNormal, sideNormal, tangent;
  if (top->evalUV(t, &pnt) || top->evalxyz(t, /*xyz=*/nullptr, tangent, /*d2=*/nullptr) || tangent.unit()) {
    return A_FAIL(ERR_SINGULAR, 5, "Singular geometry");
  }
  m_pCaps[1]->evaluate(pnt[capSide], /*pnt=*/nullptr, /*d1=*/nullptr, /*d2=*/nullptr, capNormal);
  edge.m_pSideFace->evaluate(pnt[1 - capSide], /*pnt=*/nullptr, /*d1=*/nullptr, /*d2=*/nullptr, sideNormal);
  // Positive when the side face looks to the right of the edge, which is outwards where that runs with the loop of the top.
  double const volume = vecVolume(capNormal, sideNormal, tangent);
  if (!(std::fabs(volume) >= TENTH_DEGREE)) return A_FAIL(ERR_SINGULAR, 5, "Singular geometry");
  if ((volume > 0) != top->runsWithLoop(capSide)) edge.m_pSideFace->flipNormal();
  return ERR_SUCCESS;
}
