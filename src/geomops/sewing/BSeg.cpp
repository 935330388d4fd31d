#include "geomops/sewing/BSeg.h"

#include <algorithm>

#include "basalt/diagnostics/Reports.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SewShell";

Face* BSeg::getSideFace() const { return m_pEdge ? m_pEdge->getFace(1 - m_side) : nullptr; }

Err BSeg::getStartPoint(XYZ* out) const {
  if (m_start.x < UNSET_DOUBLE) {
    *out = m_start;
    return ERR_SUCCESS;
  }
  if (!m_pTargetEdge || m_pTargetEdge->evalxyz(m_targetParam, *out, nullptr, nullptr)) return ERR_FAILURE;
  return ERR_SUCCESS;
}

double BSeg::getTargetEdgeParam() const { return m_pTargetEdge ? m_targetParam : A_FAIL(0.0, 5, "Corrupt BSeg."); }

int BSeg::swapSides() {
  for (EdgePnt& pnt : m_pnts) pnt.swapSides();
  return m_side = 1 - m_side;
}

bool BSeg::exitsFaceThroughEdge(Face const* face, Edge const* edge, double tol, double* param, EdgePnt const** pnt,
                                bool* exits) const {
  if (exits) *exits = false;
  if (!face || !edge || !exits) return A_FAIL(false, 5, "Bad input to BSeg::exitsFaceThroughEdge.");
  if (!m_pTargetEdge || m_pPrev->m_pTargetFace != face || m_pTargetFace == face) return false;
  if (m_pTargetEdge == edge) {
    *param = std::clamp(getTargetEdgeParam(), 0.0, 1.0);
    *pnt = &m_targetPnt;
    *exits = true;
    return false;
  }

  EdgePnt crossing;
  int const side = m_pTargetFace ? getSideOfFace(m_pTargetEdge, m_pTargetFace) : -1;
  if (side < 0) return false;
  XYZ xyz, end;
  double const loopParam = m_pPrev->m_bAlongTargetNormal ? 0 : 1;
  if (m_pTargetEdge->evalUV(getTargetEdgeParam(), &crossing) || edge->evalxyz(loopParam, face, end, nullptr, nullptr)) {
    return A_FAIL(true, 5, "Edge evaluation failed.");
  }
  m_pTargetFace->evaluate(crossing[side], xyz);
  if (vecDist(xyz, end) < tol) {
    *param = toLoopParam(edge, getSideOfFace(edge, face), loopParam);
    *pnt = *param == 0 ? &edge->m_first : &edge->m_last;
    *exits = true;
  }
  return false;
}

// Rings

Arr<BSeg*> getRingMembers(BSeg* ring) {
  Arr<BSeg*> members;
  for (BSeg* bseg = ring; bseg; bseg = bseg->m_pNext == ring ? nullptr : bseg->m_pNext) members.append(bseg);
  return members;
}

void appendRing(BSeg*& ring, BSeg* other) {
  if (!other) return;
  if (!ring) {
    ring = other;
    return;
  }
  BSeg *const last = ring->m_pPrev, *const otherLast = other->m_pPrev;
  last->m_pNext = other;
  other->m_pPrev = last;
  otherLast->m_pNext = ring;
  ring->m_pPrev = otherLast;
}

void appendBSegToRing(BSeg*& ring, BSeg* bseg) {
  bseg->m_pPrev = bseg->m_pNext = bseg;
  appendRing(ring, bseg);
}

void prependBSegToRing(BSeg*& ring, BSeg* bseg) {
  if (!bseg) return;
  appendBSegToRing(ring, bseg);
  ring = bseg;
}

void removeBSegFromRing(BSeg*& ring, BSeg* bseg) {
  if (!bseg || getRingMembers(ring).find(bseg) < 0) return;
  if (bseg->m_pNext == bseg) {
    ring = nullptr;
    return;
  }
  bseg->m_pPrev->m_pNext = bseg->m_pNext;
  bseg->m_pNext->m_pPrev = bseg->m_pPrev;
  if (ring == bseg) ring = bseg->m_pNext;
}

void sortBSegRing(BSeg*& ring, double BSeg::*param) {
  Arr<BSeg*> members = getRingMembers(ring);
  std::stable_sort(members.begin(), members.end(),
                   [param](BSeg const* a, BSeg const* b) { return a->*param < b->*param; });
  ring = nullptr;
  for (BSeg* bseg : members) appendBSegToRing(ring, bseg);
}
