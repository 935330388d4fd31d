#include "geomops/sewing/EdgeOntoTargetProjection.h"

#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/Periods.h"
#include "geomops/sewing/ProjectedEdge.h"
#include "intersection/edgeCrossings/EdgeEntersFace.h"
#include "intersection/edgeCrossings/IntersectEdges.h"
#include "intersection/edgeEditing/SplitEdges.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "SewShell";

EdgeOntoTargetProjection::EdgeOntoTargetProjection(ShellSewer& sewer, Edge* edge, Face* sideFace, Face* targetFace)
    : m_edge(edge),
      m_sideFace(sideFace),
      m_targetFace(targetFace),
      m_sideFaceSide(getSideOfFace(edge, sideFace)),
      m_targetSide(1 - m_sideFaceSide),
      m_isReversed(!edgeRunsWithLoop(edge, m_sideFaceSide)),
      m_tols(sewer.getTessEpsCntrl()),
      m_sewer(sewer) {}

Err EdgeOntoTargetProjection::project(BSeg*& ring) {
  if (Err const err = m_sewer.getStartAndEndOnTargetSurf(m_edge, m_sideFace, m_targetFace, &m_ends)) {
    return err == ERR_SIDE_FACE ? err : ERR_FAILURE;
  }
  if (m_ends.m_missesFace) {
    appendBSegToRing(ring, m_sewer.createInitialOutSideBSeg(m_edge, m_isReversed, m_sideFaceSide));
    return ERR_SUCCESS;
  }
  if (m_sewer.createProjectedEdge(m_edge, m_sideFace, m_targetFace, m_ends, m_projected)) return ERR_FAILURE;
  if (Err const err = m_sewer.isAlongTargetNormal(m_targetFace, m_projected->m_first[m_targetSide], m_ends.m_startDir,
                                                  &m_isAlongNormal)) {
    return err == ERR_AMBIGUOUS ? err : ERR_FAILURE;
  }
  if (addCrossings(ring) || addInitialPiece(ring)) return ERR_FAILURE;
  if (m_ends.m_endMissing) {
    m_ends.m_exit->m_bAlongTargetNormal = m_isAlongNormal;
    m_startPnts[m_ends.m_exit] = m_ends.m_end;
    appendBSegToRing(ring, m_ends.m_exit);
  }
  return tracePieces(ring);
}

BSeg* EdgeOntoTargetProjection::createPiece(double param, EdgePnt const& pnt, bool isInside) {
  BSeg* const bseg = m_sewer.createInitialOutSideBSeg(m_edge, m_isReversed, m_sideFaceSide);
  bseg->m_param = param;
  bseg->m_pTargetFace = isInside ? m_targetFace : nullptr;
  bseg->m_bAlongTargetNormal = m_isAlongNormal;
  m_startPnts[bseg] = pnt;
  return bseg;
}

void EdgeOntoTargetProjection::evaluateOnTarget(EdgePnt const& pnt, XYZ* xyz) const {
  m_targetFace->evaluate(pnt[m_targetSide], *xyz);
}

bool EdgeOntoTargetProjection::coincidesWithEnd(double param, bool atStart, int numTols) const {
  return intPntCoincidesWithTempEdgeEndpoint(m_projected.get(), param, m_ends.m_startDir, m_ends.m_endDir,
                                             numTols * m_tols.getVertexEps(), atStart);
}

// Crossings with the boundary of the target face

Err EdgeOntoTargetProjection::addCrossings(BSeg*& ring) {
  Envelope envelope;
  if (m_projected->calculateEnvelope(m_targetSide, &envelope)) return ERR_FAILURE;
  Surface const* const surface = m_targetFace->getSurface();
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Face has null surface");
  if (edgeIsDegenerate(m_projected.get(), m_tols)) return ERR_SUCCESS;

  double periods[2] = {0, 0};
  bool const isPeriodic[2] = {surface->isParamCyclic(0, &periods[0]), surface->isParamCyclic(1, &periods[1])};
  for (EdgeLoop* loop = m_targetFace->getFirstLoop(); loop; loop = loop->nextLoop()) {
    Envelope loopEnvelope;
    if (!loop->getEnvelope(&loopEnvelope) &&
        !envelopesOverlapModuloPeriods(envelope, loopEnvelope, m_tols.getVertexEps(), periods, isPeriodic)) {
      continue;
    }
    for (EdgeLoopIter it(loop); !it.isDone(); it.increment())
      if (addCrossingsWithEdge(it.data(), ring)) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

Err EdgeOntoTargetProjection::addCrossingsWithEdge(Edge* targetEdge, BSeg*& ring) {
  Arr<Crossing> crossings;
  bool isApart = false;
  if (findCrossings(targetEdge, &crossings, &isApart)) return ERR_FAILURE;
  if (isApart) return ERR_SUCCESS;
  BSeg* ringOfEdge = nullptr;
  for (Crossing const& crossing : crossings) {
    bool isInside;
    if (findWhetherItEnters(targetEdge, crossing, &isInside)) return ERR_FAILURE;
    BSeg* const bseg = createPiece(crossing.m_param, crossing.m_pnt, isInside);
    bseg->m_b3DArc = m_projected->is3DArc();
    bseg->m_edgeParam = crossing.m_edgeParam;
    bseg->m_pTargetEdge = targetEdge;
    bseg->m_targetParam = crossing.m_targetParam;
    bseg->m_targetPnt = crossing.m_targetPnt;
    bseg->m_bOverlap = crossing.m_isOverlap;
    evaluateOnTarget(crossing.m_pnt, &bseg->m_start);
    appendBSegToRing(ringOfEdge, bseg);
  }
  return m_sewer.addBSegsToRing(m_targetFace, ringOfEdge, ring) ? ERR_FAILURE : ERR_SUCCESS;
}

Arr<EdgeOntoTargetProjection::Crossing> EdgeOntoTargetProjection::toCrossings(Arr<ConstEdgeIntPnt> const& pnts,
                                                                              Arr<EdgeOverlap> const& overlaps) {
  Arr<Crossing> crossings;
  for (ConstEdgeIntPnt const& pnt : pnts) {
    PntOnConstEdge const &own = pnt.m_pnts[0], &target = pnt.m_pnts[1];
    crossings.append({own.m_edgeParam, own.m_edgePnt, target.m_edgeParam, target.m_edgePnt, /*isOverlap=*/false});
  }
  for (EdgeOverlap const& o : overlaps) {
    crossings.append(
        {o.m_edgeParams[0][0], o.m_edgePnts[0][0], o.m_edgeParams[1][0], o.m_edgePnts[1][0], /*isOverlap=*/true});
  }
  return crossings;
}

Err EdgeOntoTargetProjection::findCrossings(Edge const* targetEdge, Arr<Crossing>* crossings, bool* isApart) const {
  Arr<ConstEdgeIntPnt> pnts;
  Arr<EdgeOverlap> overlaps;
  if (intersectEdges(m_projected.get(), targetEdge, m_tols, &pnts, &overlaps, m_sewer.m_pGeom->useOldIntersectors()) ||
      addStartPointIntersection(m_projected.get(), targetEdge, m_tols, &pnts, overlaps)) {
    return ERR_FAILURE;
  }
  *isApart = pnts.empty() && overlaps.empty();
  for (Crossing& crossing : toCrossings(pnts, overlaps)) {
    if (coincidesWithEnd(crossing.m_param, /*atStart=*/false)) continue;
    if (overlaps.empty() && runsAlong(*targetEdge, crossing, /*isBefore=*/false)) continue;
    if (takeToStart(*targetEdge, &crossing)) return ERR_FAILURE;
    crossings->append(crossing);
  }
  return ERR_SUCCESS;
}

bool EdgeOntoTargetProjection::runsAlong(Edge const& targetEdge, Crossing const& crossing, bool isBefore) const {
  // A short piece doesn't tell. A steep face stretches it, and its flatter neighbour must come to the same answer: so its length
  // is seen along the side edge.
  return !coincidesWithEnd(crossing.m_param, /*atStart=*/isBefore, /*numTols=*/2) &&
         edgePartlyCoincidesWithTargetEdge(m_projected.get(), &targetEdge, crossing.m_param, crossing.m_pnt, isBefore,
                                           m_tols);
}

static bool liesInPlanes(Edge const& edge) {
  for (int side : {0, 1}) {
    Face const* const face = edge.getFace(side);
    if (face && !face->isPlanar()) return false;
  }
  return true;
}

Err EdgeOntoTargetProjection::takeToStart(Edge const& targetEdge, Crossing* crossing) const {
  bool const isAtStart = coincidesWithEnd(crossing->m_param, /*atStart=*/true);
  bool const areStraight = m_projected->numPnts() == 2 && liesInPlanes(targetEdge);
  if (!isAtStart && !(areStraight && runsAlong(targetEdge, *crossing, /*isBefore=*/true))) return ERR_SUCCESS;
  XYZ start;
  double t, dist;
  EdgePnt onTargetEdge;
  evaluateOnTarget(m_projected->m_first, &start);
  if (targetEdge.projectPnt(start, &t, &onTargetEdge, &dist)) return ERR_FAILURE;
  if (dist > m_tols.getVertexEps()) return ERR_SUCCESS;  // the face is steep
  crossing->m_param = 0;
  crossing->m_pnt = m_projected->m_first;
  if (isAtStart) return ERR_SUCCESS;
  crossing->m_targetParam = t;
  crossing->m_targetPnt = onTargetEdge;
  return ERR_SUCCESS;
}

Err EdgeOntoTargetProjection::findDirection(Edge const* targetEdge, Crossing const& crossing, int* result) const {
  return edgeEntersFace(m_projected.get(), m_targetFace, targetEdge, crossing.m_param, crossing.m_targetParam,
                        crossing.m_isOverlap, &m_tols, result);
}

Err EdgeOntoTargetProjection::findSideAhead(Edge const& targetEdge, Crossing const& crossing, int* result) const {
  for (double length = 1 - crossing.m_param; length > DOUBLE_EPS; length /= 2) {
    EdgePnt pnt, onTargetEdge;
    XYZ xyz;
    double t, dist;
    PntWithinState state;
    if (m_projected->evalUV(crossing.m_param + length, &pnt)) return ERR_FAILURE;
    evaluateOnTarget(pnt, &xyz);
    if (targetEdge.projectPnt(xyz, &t, &onTargetEdge, &dist) ||
        m_targetFace->isPntWithinFace(pnt[m_targetSide], m_tols.getVertexEps(), &state)) {
      return ERR_FAILURE;
    }
    bool const isBeside = t > 0 && t < 1;
    if (isBeside && state != PNT_ON_BOUNDARY) *result = state == PNT_INSIDE ? 0 : 1;
  }
  return ERR_SUCCESS;
}

// A piece along the boundary lies in the face when the top face, which may look the other way, has it on its left.
Err EdgeOntoTargetProjection::findWhetherItEnters(Edge const* targetEdge, Crossing const& crossing,
                                                  bool* enters) const {
  int result;
  if (findDirection(targetEdge, crossing, &result)) return ERR_FAILURE;
  bool const isAlongBoundary = result > 1;
  if (isAlongBoundary && !crossing.m_isOverlap && findSideAhead(*targetEdge, crossing, &result)) return ERR_FAILURE;
  switch (result) {
    case 0:
      *enters = true;
      return ERR_SUCCESS;
    case 1:
      *enters = false;
      return ERR_SUCCESS;
    case 2:
      *enters = m_isAlongNormal;
      return ERR_SUCCESS;
    case 3:
      *enters = !m_isAlongNormal;
      return ERR_SUCCESS;
  }
  return A_FAIL(ERR_FAILURE, 5, "Unexpected output from edgeEntersFace routine.");
}

// The first piece

Err EdgeOntoTargetProjection::findStateOfStart(BSeg const* ring, PntWithinState* state) const {
  if (ring && coincidesWithEnd(ring->m_param, /*atStart=*/true)) {
    *state = PNT_ON_BOUNDARY;
    return ERR_SUCCESS;
  }
  if (m_targetFace->isPntWithinFace(m_projected->m_first[m_targetSide], m_tols.getVertexEps(), state)) {
    return ERR_FAILURE;
  }
  if (*state == PNT_ON_BOUNDARY && ring) *state = ring->m_pTargetFace ? PNT_OUTSIDE : PNT_INSIDE;
  return ERR_SUCCESS;
}

Err EdgeOntoTargetProjection::addInitialPiece(BSeg*& ring) {
  PntWithinState state = PNT_OUTSIDE;
  if (!m_ends.m_startMissing) {
    if (!m_targetFace->getFirstLoop()) {
      if (m_sewer.m_targetFaces.size() != 1) return ERR_FAILURE;
      state = PNT_INSIDE;
    } else if (findStateOfStart(ring, &state)) {
      return ERR_FAILURE;
    }
  }
  if (state == PNT_ON_BOUNDARY) return ERR_SUCCESS;
  BSeg* const bseg = createPiece(0, m_projected->m_first, /*isInside=*/state == PNT_INSIDE);
  bseg->m_b3DArc = state == PNT_INSIDE && m_projected->is3DArc();
  prependBSegToRing(ring, bseg);
  return ERR_SUCCESS;
}

// The points of the pieces

// The edge may go round a periodic surface where the faces don't, so that a later piece lies whole periods away from them.
Err EdgeOntoTargetProjection::bringNextToFaces(BSeg* bseg) const {
  EdgePnt place = bseg->m_pnts[0];
  if (m_sideFace->isParamCyclic(0) || m_sideFace->isParamCyclic(1)) {
    double t, dist;
    EdgePnt onBorder;
    if (m_edge->projectPnt(bseg->m_start, &t, &onBorder, &dist)) return ERR_FAILURE;
    place.set(m_sideFaceSide, onBorder[m_sideFaceSide]);
  }
  if (bseg->m_pTargetEdge) {
    place.set(m_targetSide, bseg->m_targetPnt[getSideOfFace(bseg->m_pTargetEdge, m_targetFace)]);
  }
  for (int side : {0, 1}) {
    Face const* const face = side == m_targetSide ? m_targetFace : m_sideFace;
    for (int i : {0, 1}) {
      double period;
      if (!face->isParamCyclic(i, &period)) continue;
      double const start = bseg->m_pnts[0][side][i], shift = putInRange(start, place[side][i], period) - start;
      if (shift == 0) continue;
      for (EdgePnt& pnt : bseg->m_pnts) pnt[side][i] += shift;
    }
  }
  return ERR_SUCCESS;
}

Err EdgeOntoTargetProjection::tracePieces(BSeg* ring) {
  Arr<BSeg*> const pieces = getRingMembers(ring);
  int const numPieces = pieces.size();
  for (int i = 0; i < numPieces; ++i) {
    BSeg* const bseg = pieces[i];
    if (i == 0 && m_ends.m_startMissing) {
      if (bseg->m_pTargetFace) return A_FAIL(ERR_FAILURE, 5, "Bad data in projectEdgeToTargetFace.");
      continue;
    }
    EdgePnt const& start = m_startPnts[bseg];
    if (bseg->m_start.x >= UNSET_DOUBLE) evaluateOnTarget(start, &bseg->m_start);
    if (!bseg->m_pTargetFace) continue;
    bool const isLast = i == numPieces - 1;
    if (tessellateEdgeParamRange(m_projected.get(), bseg->m_param, start, isLast ? 1 : pieces[i + 1]->m_param,
                                 isLast ? m_projected->m_last : m_startPnts[pieces[i + 1]], &bseg->m_pnts) ||
        bringNextToFaces(bseg)) {
      return ERR_FAILURE;
    }
  }
  for (int i = 0; i + 1 < numPieces; ++i) pieces[i]->m_end = pieces[i + 1]->m_start;
  if (numPieces > 0 && !m_ends.m_endMissing) evaluateOnTarget(m_projected->m_last, &pieces.back()->m_end);
  return ERR_SUCCESS;
}
