// The border edges, projected onto the target faces and cut where they cross the boundaries of these.

#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "geomops/sewing/EdgeOntoTargetProjection.h"
#include "topology/faces/Face.h"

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
  sortBSegRing(ring, &BSeg::m_param);
  return removeDuplicateBSegs(ring, targetFace) != ERR_SUCCESS;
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

static Err findWhetherTheyStartTogether(BSeg const* first, BSeg const* second, double tol, bool* answer) {
  XYZ starts[2];
  if (first->getStartPoint(&starts[0]) || second->getStartPoint(&starts[1])) return ERR_FAILURE;
  *answer = vecDist(starts[0], starts[1]) <= tol;
  return ERR_SUCCESS;
}

// What is left of two duplicates isn't compared with its new neighbour.
Err ShellSewer::removeDuplicateBSegs(BSeg*& ring, Face* face) const {
  Arr<BSeg*> members = getRingMembers(ring);
  ring = nullptr;
  for (int i = 1; i < members.size(); ++i) {
    bool areDuplicates;
    if (findWhetherTheyStartTogether(members[i - 1], members[i], getVertexEps(), &areDuplicates)) return ERR_FAILURE;
    if (!areDuplicates) continue;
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
