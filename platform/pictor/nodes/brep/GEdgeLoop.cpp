/*
 * Keeps a face's ring nodes and reads their edges' points. A new loop is linked to itself, and
 * setNext and setPrev later tie it into a ring of edges. The point readers walk that ring through
 * LoopEdges and turn each edge to the loop's direction.
 */
#include "pictor/nodes/brep/GEdgeLoop.h"

#include <algorithm>
#include <utility>

#include "basalt/diagnostics/Crash.h"
#include "pictor/nodes/brep/GFace.h"
#include "pictor/nodes/brep/LoopEdges.h"

static char const A_SOURCE[] = "GEdge";

A_CLASS(GEdgeLoop,
        ADDTable{8,
                 0,
                 {A_FIELD_OWNED(GEdgeLoop, m_pNextLoop), A_FIELD(GEdgeLoop, m_pFace), A_FIELD(GEdgeLoop, m_pNext),
                  A_FIELD(GEdgeLoop, m_pPrev), A_FIELD(GEdgeLoop, m_envelope), A_FIELD(GEdgeLoop, m_isOpen)}})

GEdgeLoop::GEdgeLoop(GFace* face, bool isOpen) : m_pFace(face), m_pNext(this), m_pPrev(this), m_isOpen(isOpen) {}

GEdgeLoop::GEdgeLoop(GEdgeLoop const& o, GFace* face) : GEdgeLoop(face, o.m_isOpen) {
  assignGInfo(o);
  m_envelope = o.m_envelope;
}

GEdgeLoop::~GEdgeLoop() {
  // One by one: a face may have 100000 loops, too many for a recursion.
  while (GEdgeLoop* next = m_pNextLoop) {
    // Cutting next off its successor keeps the delete below from recursing. With A, B, C: A takes
    // C and deletes B, then takes null and deletes C.
    m_pNextLoop = std::exchange(next->m_pNextLoop, nullptr);
    delete next;
  }
}

GNodeType GEdgeLoop::getGNodeType() const { return GNT_EDGELOOP; }
bool GEdgeLoop::isLoop() const { return true; }

void GEdgeLoop::setNext(GEdgeBase* node, GFace* face) {
  // A loop has one pair of links, so the face selects nothing here and is merely checked.
  A_REQUIRE(face == m_pFace);
  m_pNext = node;
}

void GEdgeLoop::setPrev(GEdgeBase* node, GFace* face) {
  A_REQUIRE(face == m_pFace);
  m_pPrev = node;
}

void GEdgeLoop::unsetChainsWithEnvelopes() {}
bool GEdgeLoop::hasChainsWithEnvelopes() const { return false; }

int GEdgeLoop::appendPnts(Arr<double[2]>* uvs, bool reverse, bool skipLastPnt, int, bool) const {
  int const before = uvs->size();
  for (GEdge const* edge : LoopEdges(*this)) {
    int const side = edge->getSide(m_pFace);
    // appendPnts2 counts in stored order, so an edge that runs against the loop is asked for
    // reversed points.
    int const n = edge->appendPnts2(uvs, !edge->runsWithLoop(side), 0, side);
    // Where edges join in (u, v), this point returns as the next edge's first: four edges of two
    // points give 4 entries, not 8.
    if (skipLastPnt && n > 0) uvs->remove(uvs->size() - 1);
  }
  // Entries that were in the list before the call keep their order.
  if (reverse) std::reverse(uvs->begin() + before, uvs->end());
  return uvs->size() - before;
}

Err GEdgeLoop::getEnvelope(Envelope* out) const {
  if (!isEnvelopeSet()) return ERR_FAILURE;
  *out = m_envelope;
  return ERR_SUCCESS;
}

Envelope const* GEdgeLoop::getEnvelope() const { return isEnvelopeSet() ? &m_envelope : nullptr; }

Err GEdgeLoop::getFirstPnt(double uv[2]) const {
  GEdge const* first = *LoopEdges(*this).begin();
  // An empty loop yields a null edge here.
  if (!first || first->numPnts() == 0) return ERR_FAILURE;
  std::copy_n(first->getEdgePntAlongFaceLoop(m_pFace, 0)[first->getSide(m_pFace)], 2, uv);
  return ERR_SUCCESS;
}
