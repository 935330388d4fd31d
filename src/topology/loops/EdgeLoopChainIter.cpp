/*
 * Walks a loop in two levels: the outer iterator steps over chains and skips those whose boxes
 * miss the query, the inner one follows the edges from a chain's start to the start of the next. A
 * loop without chains passes through the same two levels as one chain that ends at the loop node.
 */
#include "topology/loops/EdgeLoopChainIter.h"

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "Edge";

static int numChains(EdgeLoop const* loop) {
  auto const* const withChains = getEdgeLoopWithChainEnvelopes(loop);
  return withChains ? withChains->numChains() : 0;
}

void ConstEdgeLoopChainIter::init(EdgeLoop const* loop, Envelope const* query) {
  m_loop = loop;
  m_index = 0;
  skipChainsOutside(query);
}

void ConstEdgeLoopChainIter::increment(Envelope const* query) {
  ++m_index;
  skipChainsOutside(query);
}

void ConstEdgeLoopChainIter::skipChainsOutside(Envelope const* query) {
  if (!query) return;
  // data() is null past the last chain and for a loop without chains, so the latter is not
  // skipped, whatever the query.
  while (EdgeChainWithEnvelope const* chain = data()) {
    if (chain->m_envelope.intersect(*query, 0.0, true)) return;
    ++m_index;
  }
}

bool ConstEdgeLoopChainIter::isDone() const {
  int const n = numChains(m_loop);
  // Without chains the index serves as a flag for the single pass. With three chains of which only
  // chain 1 meets the box, init stops at 1 and the next increment runs on to 3, which is done.
  return n > 0 ? m_index >= n : m_index > 0;
}

EdgeChainWithEnvelope const* ConstEdgeLoopChainIter::data() const {
  if (m_index < 0 || m_index >= numChains(m_loop)) return nullptr;
  return &getEdgeLoopWithChainEnvelopes(m_loop)->getByIndex(m_index);
}

GEdgeBase const* ConstEdgeLoopChainIter::getCurrentEnd() const {
  // The end is the start of the next chain in the ring, even if the query will skip that chain.
  if (m_index < 0 || m_index + 1 >= numChains(m_loop)) return m_loop;
  return getEdgeLoopWithChainEnvelopes(m_loop)->getByIndex(m_index + 1).m_pStartEdge;
}

ConstEdgeChainIter::ConstEdgeChainIter(ConstEdgeLoopChainIter const& chain) : m_loop(chain.getLoop()) {
  if (EdgeChainWithEnvelope const* const data = chain.data()) {
    m_current = data->m_pStartEdge;
    m_end = chain.getCurrentEnd();
  } else {
    m_current = m_loop ? m_loop->first() : nullptr;
    m_end = m_loop;
  }
}

void ConstEdgeChainIter::increment() {
  if (!m_current) return A_WARN(8, "Invalid ConstEdgeChainIter or null EdgeLoop. Please file a SPR.");
  if (m_current->isLoop()) {
    m_current = m_loop->first();
    return;
  }
  auto const* const edge = static_cast<Edge const*>(m_current);
  int const side = edge->getSide(m_loop->m_pFace);
  A_REQUIRE(side >= 0);
  m_current = edge->m_next[side];
}

bool ConstEdgeChainIter::isDone() const {
  if (m_current) return m_current == m_end;
  // An empty loop also has no current edge, but that is a normal end and gives no warning.
  if (!m_loop || m_loop->first()) A_WARN(8, "Invalid ConstEdgeChainIter or null EdgeLoop. Please file a SPR.");
  return true;
}
