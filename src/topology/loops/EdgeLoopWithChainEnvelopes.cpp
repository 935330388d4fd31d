// Loops that keep the boxes of their chains.

#include "basalt/diagnostics/Reports.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

// Keeps a box for each stretch of a loop, so that searches can pass over whole stretches of edges.
// A chain stores only its start and lasts until the next one begins, so the order of the chains
// must match that of the ring. A flag on the face tells whether its loops may hold chains, and
// whatever copies or turns a ring has to move the starts along.
static char const A_SOURCE[] = "Edge";

EdgeLoopWithChainEnvelopes::EdgeLoopWithChainEnvelopes(EdgeLoop const& loop, Arr<EdgeChainWithEnvelope> const& chains)
    : EdgeLoop(loop, loop.m_pFace) {
  setChainsWithEnvelopes(chains);
}

// Whoever gives chains to a loop tells its face, so that unsetChainsOfFace finds them.
void EdgeLoopWithChainEnvelopes::setChainsWithEnvelopes(Arr<EdgeChainWithEnvelope> const& chains) {
  m_chainsWithEnvelopes = chains;
  // An empty array leaves the flag alone, since other loops of the face may still have chains.
  if (m_pFace && !chains.empty()) m_pFace->m_faceFlags |= FF_LOOPS_HAVE_CHAINS;
}

void unsetChainsOfFace(GFace* face) {
  // The flag spares faces without chains the walk over their loops.
  if (!face || !(face->m_faceFlags & FF_LOOPS_HAVE_CHAINS)) return;
  for (auto* loop = static_cast<EdgeLoop*>(face->m_pFirstLoop); loop; loop = loop->nextLoop()) {
    loop->unsetChainsWithEnvelopes();
  }
  face->m_faceFlags &= ~uint32_t{FF_LOOPS_HAVE_CHAINS};
}

EdgeChainWithEnvelope const& EdgeLoopWithChainEnvelopes::getByIndex(int i) const {
  if (i >= 0 && i < numChains()) return m_chainsWithEnvelopes[i];
  // Static, so that the reference returned for a bad index stays valid.
  static EdgeChainWithEnvelope const empty;
  return A_FAIL(empty, 8, "bad index in EdgeLoopWithChainEnvelopes::getByIndex");
}

void EdgeLoopWithChainEnvelopes::resetPrevNextFromEdgeLoop(EdgeLoop* old) {
  if (!old) return A_WARN(8, "Invalid input for EdgeLoopWithChainEnvelopes::resetPrevNextFromEdgeLoop.");
  Edge* const first = old->first();
  Edge* const last = old->last();
  // Only the edges and this node are relinked. The old node keeps its own links, but no longer
  // stands in the ring. The edges must lie on m_pFace, whose side is the one changed.
  if (first) first->setPrev(this, m_pFace);
  if (last) last->setNext(this, m_pFace);
  m_pNext = first ? static_cast<GEdgeBase*>(first) : this;
  m_pPrev = last ? static_cast<GEdgeBase*>(last) : this;
}

void EdgeLoopWithChainEnvelopes::updateChainsWithEnvelopeForCopy(EdgeLoopWithChainEnvelopes const& source,
                                                                 crs::Map<GEdgeBase const*, GEdgeBase*> const& copies) {
  m_chainsWithEnvelopes.clear();
  // The starts are mapped in a local array, so a failure midway leaves this loop without chains
  // and not with starts in the source's ring.
  Arr<EdgeChainWithEnvelope> chains = source.m_chainsWithEnvelopes;
  for (EdgeChainWithEnvelope& chain : chains) {
    if (!chain.m_pStartEdge) {
      return A_WARN(8, "start edge is not GEdge in EdgeLoopWithChainEnvelopes::updateChainsWithEnvelopeForCopy");
    }
    auto const copy = copies.find(chain.m_pStartEdge);
    if (copy == copies.end()) {
      return A_WARN(8, "no map for start edge  in EdgeLoopWithChainEnvelopes::updateChainsWithEnvelopeForCopy");
    }
    chain.m_pStartEdge = static_cast<GEdge*>(copy->second);
  }
  setChainsWithEnvelopes(chains);
}

// After the ring was turned round: a chain now starts where it ended.
void EdgeLoopWithChainEnvelopes::reverseChains() {
  int const n = numChains();
  for (int i = 0; i < n; ++i) {
    GEdgeBase* start = m_pNext;
    if (i + 1 < n) {
      GEdge const* const next = m_chainsWithEnvelopes[i + 1].m_pStartEdge;
      GEdgeBase* const before = next->m_next[next->getSide(m_pFace)];
      // The next chain began right after the loop node, so this one ended at the ring's old last
      // edge, which is now m_pNext.
      if (!before->isLoop()) start = before;
    }
    if (start->isLoop()) return m_chainsWithEnvelopes.clear();
    m_chainsWithEnvelopes[i].m_pStartEdge = static_cast<GEdge*>(start);
  }
  std::reverse(m_chainsWithEnvelopes.begin(), m_chainsWithEnvelopes.end());
}

EdgeLoopWithChainEnvelopes* getEdgeLoopWithChainEnvelopes(EdgeLoop* loop) {
  return loop && loop->hasChainsWithEnvelopes() ? static_cast<EdgeLoopWithChainEnvelopes*>(loop) : nullptr;
}

EdgeLoopWithChainEnvelopes const* getEdgeLoopWithChainEnvelopes(EdgeLoop const* loop) {
  return getEdgeLoopWithChainEnvelopes(const_cast<EdgeLoop*>(loop));
}
