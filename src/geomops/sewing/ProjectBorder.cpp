// The border edges, projected onto the target faces and cut where they cross the boundaries of these.

#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "geomops/sewing/ProjectedEdge.h"
#include "geomops/sewing/ShellSewer.h"
#include "intersection/edgeCrossings/EdgeEntersFace.h"
#include "intersection/edgeCrossings/IntersectEdges.h"
#include "intersection/edgeEditing/SplitEdges.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "SewShell";

Err ShellSewer::createBSegsForBoundaryEdge(Edge* edge, Face* sideFace, BSeg*& out) {
  out = nullptr;
  Arr<BSeg*> rings(m_targetFaces.size());
  for (int i = 0; i < m_targetFaces.size(); ++i) {
    // Target faces aren't changed, but their edges are walked as those of any face.
    Err const err = projectEdgeToTargetFace(edge, sideFace, const_cast<Face*>(m_targetFaces[i]), rings[i]);
    if (err) return err == ERR_SIDE_FACE || err == ERR_AMBIGUOUS ? err : ERR_FAILURE;
  }
  Err const err = mergeBSegLists(rings, out);
  return !err || err == ERR_NO_TARGET ? err : ERR_FAILURE;
}

// One border edge and one target face

class EdgeOntoTargetProjection {
 public:
  EdgeOntoTargetProjection(ShellSewer& sewer, Edge* edge, Face* sideFace, Face* targetFace)
      : m_sewer(sewer),
        m_edge(edge),
        m_sideFace(sideFace),
        m_targetFace(targetFace),
        m_sideFaceSide(getSideOfFace(edge, sideFace)),
        m_targetSide(1 - m_sideFaceSide),
        m_isReversed(!edgeRunsWithLoop(edge, m_sideFaceSide)),
        m_tol(sewer.getVertexEps()) {}

  Err project(BSeg*& ring) {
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

 private:
  struct Crossing {
    double m_param;
    EdgePnt m_pnt;  // on the projected edge
    double m_targetParam;
    EdgePnt m_targetPnt;
    bool m_isOverlap;
  };

  BSeg* createPiece(double param, EdgePnt const& pnt, bool isInside) {
    BSeg* const bseg = m_sewer.createInitialOutSideBSeg(m_edge, m_isReversed, m_sideFaceSide);
    bseg->m_param = param;
    bseg->m_pTargetFace = isInside ? m_targetFace : nullptr;
    bseg->m_bAlongTargetNormal = m_isAlongNormal;
    m_startPnts[bseg] = pnt;
    return bseg;
  }

  void evaluateOnTarget(EdgePnt const& pnt, XYZ* xyz) const { m_targetFace->evaluate(pnt[m_targetSide], *xyz); }

  // Crossings with the boundary of the target face

  Err addCrossings(BSeg*& ring) {
    Envelope envelope;
    if (m_projected->calculateEnvelope(m_targetSide, &envelope)) return ERR_FAILURE;
    Surface const* const surface = m_targetFace->getSurface();
    if (!surface) return A_FAIL(ERR_FAILURE, 5, "Face has null surface");
    if (edgeIsDegenerate(m_projected.get(), m_sewer.getTessEpsCntrl())) return ERR_SUCCESS;

    double periods[2] = {0, 0};
    bool const isPeriodic[2] = {surface->isParamCyclic(0, &periods[0]), surface->isParamCyclic(1, &periods[1])};
    for (EdgeLoop* loop = m_targetFace->getFirstLoop(); loop; loop = loop->nextLoop()) {
      Envelope loopEnvelope;
      if (!loop->getEnvelope(&loopEnvelope) &&
          !envelopesOverlapModuloPeriods(envelope, loopEnvelope, m_tol, periods, isPeriodic)) {
        continue;
      }
      for (EdgeLoopIter it(loop); !it.isDone(); it.increment())
        if (addCrossingsWithEdge(it.data(), ring)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  Err addCrossingsWithEdge(Edge* targetEdge, BSeg*& ring) {
    TessEpsCntrl const& tols = m_sewer.getTessEpsCntrl();
    Arr<ConstEdgeIntPnt> pnts;
    Arr<EdgeOverlap> overlaps;
    if (intersectEdges(m_projected.get(), targetEdge, tols, &pnts, &overlaps, m_sewer.m_pGeom->useOldIntersectors()) ||
        addStartPointIntersection(m_projected.get(), targetEdge, tols, &pnts, overlaps)) {
      return ERR_FAILURE;
    }
    Arr<Crossing> crossings;
    for (ConstEdgeIntPnt const& pnt : pnts) {
      PntOnConstEdge const &own = pnt.m_pnts[0], &target = pnt.m_pnts[1];
      crossings.append({own.m_edgeParam, own.m_edgePnt, target.m_edgeParam, target.m_edgePnt, /*isOverlap=*/false});
    }
    for (EdgeOverlap const& o : overlaps) {
      crossings.append(
          {o.m_edgeParams[0][0], o.m_edgePnts[0][0], o.m_edgeParams[1][0], o.m_edgePnts[1][0], /*isOverlap=*/true});
    }

    BSeg* ringOfEdge = nullptr;
    for (Crossing const& crossing : crossings) {
      if (coincidesWithEnd(crossing.m_param, /*atStart=*/false)) continue;
      if (overlaps.empty() &&
          edgePartlyCoincidesWithTargetEdge(m_projected.get(), targetEdge, crossing.m_param, crossing.m_pnt, tols)) {
        continue;
      }
      bool isInside;
      if (findWhetherItEnters(targetEdge, crossing, &isInside)) return ERR_FAILURE;
      BSeg* const bseg = createPiece(crossing.m_param, crossing.m_pnt, isInside);
      bseg->m_b3DArc = m_projected->is3DArc();
      bseg->m_pTargetEdge = targetEdge;
      bseg->m_targetParam = crossing.m_targetParam;
      bseg->m_targetPnt = crossing.m_targetPnt;
      bseg->m_bOverlap = crossing.m_isOverlap;
      evaluateOnTarget(crossing.m_pnt, &bseg->m_start);
      appendBSegToRing(ringOfEdge, bseg);
    }
    sortBSegRing(ringOfEdge);
    return m_sewer.addBSegsToRing(m_targetFace, ringOfEdge, ring) ? ERR_FAILURE : ERR_SUCCESS;
  }

  bool coincidesWithEnd(double param, bool atStart) const {
    return intPntCoincidesWithTempEdgeEndpoint(m_projected.get(), param, m_ends.m_startDir, m_ends.m_endDir, m_tol,
                                               atStart);
  }

  // A piece along the boundary lies in the face when the top face, which may look the other way, has it on its left.
  Err findWhetherItEnters(Edge const* targetEdge, Crossing const& crossing, bool* enters) const {
    int result;
    if (edgeEntersFace(m_projected.get(), m_targetFace, targetEdge, crossing.m_param, crossing.m_targetParam,
                       crossing.m_isOverlap, &m_sewer.getTessEpsCntrl(), &result)) {
      return ERR_FAILURE;
    }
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

  Err findStateOfStart(BSeg const* ring, PntWithinState* state) const {
    *state = PNT_OUTSIDE;
    if (m_ends.m_startMissing) return ERR_SUCCESS;
    if (!m_targetFace->getFirstLoop()) {
      *state = PNT_INSIDE;
      return m_sewer.m_targetFaces.size() == 1 ? ERR_SUCCESS : ERR_FAILURE;
    }
    if (ring && coincidesWithEnd(ring->m_param, /*atStart=*/true)) {
      *state = PNT_ON_BOUNDARY;
      return ERR_SUCCESS;
    }
    if (m_targetFace->isPntWithinFace(m_projected->m_first[m_targetSide], m_tol, state)) return ERR_FAILURE;
    if (*state == PNT_ON_BOUNDARY && ring) *state = ring->m_pTargetFace ? PNT_OUTSIDE : PNT_INSIDE;
    return ERR_SUCCESS;
  }

  Err addInitialPiece(BSeg*& ring) {
    PntWithinState state;
    if (findStateOfStart(ring, &state)) return ERR_FAILURE;
    if (state == PNT_ON_BOUNDARY) return ERR_SUCCESS;
    BSeg* const bseg = createPiece(0, m_projected->m_first, /*isInside=*/state == PNT_INSIDE);
    bseg->m_b3DArc = state == PNT_INSIDE && m_projected->is3DArc();
    prependBSegToRing(ring, bseg);
    return ERR_SUCCESS;
  }

  // The points of the pieces

  Err tracePieces(BSeg* ring) {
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
                                   isLast ? m_projected->m_last : m_startPnts[pieces[i + 1]], &bseg->m_pnts)) {
        return ERR_FAILURE;
      }
    }
    for (int i = 0; i + 1 < numPieces; ++i) pieces[i]->m_end = pieces[i + 1]->m_start;
    if (numPieces > 0 && !m_ends.m_endMissing) evaluateOnTarget(m_projected->m_last, &pieces.back()->m_end);
    return ERR_SUCCESS;
  }

  ShellSewer& m_sewer;
  Edge* m_edge;
  Face *m_sideFace, *m_targetFace;
  int m_sideFaceSide, m_targetSide;  // on the border edge and on the projected one
  bool m_isReversed;                 // the border edge runs against the loop of the side face
  double m_tol;
  ProjectedEdgeEnds m_ends;
  Owner<Edge> m_projected;
  bool m_isAlongNormal = false;
  crs::Map<BSeg const*, EdgePnt> m_startPnts;  // of all pieces, on the projected edge
};

Err ShellSewer::projectEdgeToTargetFace(Edge* edge, Face* sideFace, Face* targetFace, BSeg*& out) {
  out = nullptr;
  return EdgeOntoTargetProjection(*this, edge, sideFace, targetFace).project(out);
}

Err ShellSewer::isAlongTargetNormal(Face const* targetFace, double const* uv, XYZ const& dir, bool* isAlong) const {
  if (!targetFace || !uv || !isAlong) return ERR_BAD_ARGUMENTS;
  XYZ pnt, normal;
  targetFace->evaluate(uv, pnt, nullptr, nullptr, normal);
  double const rise = vecDot(normal, dir);
  *isAlong = rise > TENTH_DEGREE;
  if (std::abs(rise) > TENTH_DEGREE) return ERR_SUCCESS;
  *isAlong = m_dirFlag == SSD_ALONG_NORMAL;
  return m_dirFlag == SSD_NONE ? ERR_AMBIGUOUS : ERR_SUCCESS;
}

ProjEdgeDirFlag ShellSewer::getTargetSurfEnterExitFlag(Face const* targetFace) const {
  if (!targetFace) return A_FAIL(PED_ANY, 5, "Bad input to getTargetSurfEnterExitFlag.");
  if (m_dirFlag == SSD_NONE) return PED_ANY;
  return (m_dirFlag == SSD_AGAINST_NORMAL) == targetFace->isNormalFlipped() ? PED_WITH_NORMAL : PED_AGAINST_NORMAL;
}

// Pieces put together

bool ShellSewer::addBSegsToRing(Face* targetFace, BSeg*& newRing, BSeg*& ring) const {
  appendRing(ring, newRing);
  newRing = nullptr;
  sortBSegRing(ring);
  return removeDuplicateBSegs(ring, targetFace, getVertexEps()) != ERR_SUCCESS;
}

// Of two pieces that start at one place, the index of the one to drop: 0 or 1.
static Err chooseDuplicate(BSeg const* first, BSeg const* second, Face const* face, int* index) {
  if (first->m_bOverlap || second->m_bOverlap) {
    *index = first->m_bOverlap ? 1 : 0;
    return ERR_SUCCESS;
  }
  if (!first->m_pTargetFace != !second->m_pTargetFace) {
    *index = first->m_pTargetFace ? 0 : 1;
    return ERR_SUCCESS;
  }
  Edge const* const edge = second->m_pTargetEdge;
  if (!edge) return A_FAIL(ERR_FAILURE, 5, "Null target edge.");
  Edge const *before = edge->prev(face), *after = edge->next(face);
  if (!second->m_bAlongTargetNormal) std::swap(before, after);
  if (before != first->m_pTargetEdge && after != first->m_pTargetEdge) {
    return A_FAIL(ERR_FAILURE, 5, "Duplicate BSegs in unexpected context while sewing shell.");
  }
  *index = before == first->m_pTargetEdge ? 0 : 1;
  return ERR_SUCCESS;
}

// What is left of two duplicates isn't compared with its new neighbour.
Err ShellSewer::removeDuplicateBSegs(BSeg*& ring, Face* face, double tol) const {
  Arr<BSeg*> members = getRingMembers(ring);
  ring = nullptr;
  for (int i = 1; i < members.size(); ++i) {
    XYZ starts[2];
    if (tol < 0 || members[i - 1]->getStartPoint(&starts[0]) || members[i]->getStartPoint(&starts[1])) {
      return ERR_FAILURE;
    }
    if (vecDist(starts[0], starts[1]) > tol) continue;
    int index;
    if (chooseDuplicate(members[i - 1], members[i], face, &index)) return ERR_FAILURE;
    members.remove(i - 1 + index);
  }
  for (BSeg* bseg : members) appendBSegToRing(ring, bseg);
  return ERR_SUCCESS;
}

// The next piece in a target face, which starts where the chain has got to.
static BSeg* findContinuation(Arr<BSeg*> const& rings, XYZ const& end, double tol, int* ringIdx) {
  for (*ringIdx = 0; *ringIdx < rings.size(); ++*ringIdx)
    for (BSeg* bseg : getRingMembers(rings[*ringIdx]))
      if (bseg->m_pTargetFace && vecDist(bseg->m_start, end) <= tol) return bseg;
  return nullptr;
}

Err ShellSewer::mergeBSegLists(Arr<BSeg*>& rings, BSeg*& out) const {
  out = nullptr;
  int first = -1;
  for (int i = 0; i < rings.size(); ++i) {
    if (!rings[i] || !rings[i]->m_pTargetFace) continue;
    if (first >= 0) return A_FAIL(ERR_FAILURE, 5, "More than one initial, \"in face\" BSeg.");
    first = i;
  }
  if (first < 0) return ERR_NO_TARGET;

  BSeg* bseg = rings[first];
  for (int ringIdx = first;;) {
    bool const isLast = bseg->m_pNext == rings[ringIdx];
    removeBSegFromRing(rings[ringIdx], bseg);
    appendBSegToRing(out, bseg);
    if (isLast) break;
    bseg = findContinuation(rings, out->m_pPrev->m_end, getVertexEps(), &ringIdx);
    if (!bseg) return ERR_NO_TARGET;
  }

  for (BSeg* ring : rings)
    for (BSeg const* left : getRingMembers(ring))
      if (left->m_pTargetFace) return A_FAIL(ERR_FAILURE, 5, "An in-face BSeg was not merged.");
  return ERR_SUCCESS;
}
