// The boxes of loops in the parameters of their face, and the chains into which long loops are cut.

#include "basalt/diagnostics/DebugMode.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgesMeet.h"
#include "pictor/nodes/brep/LoopEdges.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/validation/GeomValidationOptions.h"

static char const A_SOURCE[] = "Edge";

static DebugModes::DebugMode const s_doNotOptimizeChains("DoNotOptimizeChainsforEdgeLoops", 5,
                                                         "Do not optimize chains for EdgeLoops");

static constexpr int EDGES_IN_CHAIN = 12;
static constexpr int LEAST_REST = 6;  // with fewer edges behind a single chain, chains don't pay

// Of all points of the edge; unset without points.
static Envelope envelopeOf(GEdge const* edge, int side) {
  Envelope box;
  (void)edge->calculateEnvelope(side, &box);
  return box;
}

void EdgeLoop::setEnvelope(Envelope env) {
  if (!env.isSet()) return A_WARN(8, "Invalid input for EdgeLoop::setEnvelope; function needs error return.");
  m_envelope = env;
  unsetChainsWithEnvelopes();
}

bool EdgeLoop::addEnvToEnvelope(Envelope const& env) {
  unsetChainsWithEnvelopes();
  return m_envelope.updateEnvelopeForEnv(env);
}

bool EdgeLoop::addPntToEnvelope(double const* uv) {
  unsetChainsWithEnvelopes();
  return m_envelope.updateEnvelopeForPnt(uv);
}

void EdgeLoop::updateEnvelope() {
  m_envelope.unset();
  unsetChainsWithEnvelopes();
  if (!m_pFace) return A_WARN(8, "Corrupt topology in EdgeLoop::updateEnvelope; function needs error return.");
  for (GEdge const* edge : LoopEdges(*this)) {
    m_envelope.updateEnvelopeForEnv(envelopeOf(edge, edge->getSide(m_pFace)));
  }
}

Err EdgeLoop::updateEnvelopeOptimizeChains(Arr<EdgeChainWithEnvelope>& chains) {
  chains.clear();
  if (s_doNotOptimizeChains.isSet()) {
    updateEnvelope();
    return ERR_SUCCESS;
  }
  m_envelope.unset();
  unsetChainsWithEnvelopes();
  if (!m_pFace) {
    return A_FAIL(ERR_FAILURE, 8, "Corrupt topology in EdgeLoop::updateEnvelopeOptimizeChains, missing face.");
  }
  EdgeChainWithEnvelope open;
  int numInOpen = 0;
  for (GEdgeBase* node = first(); node && !node->isLoop();) {
    auto* const edge = static_cast<Edge*>(node);
    int const side = edge->getSide(m_pFace);
    node = side < 0 ? nullptr : edge->m_next[side];
    if (!node) {
      return A_FAIL(ERR_FAILURE, 8, "Corrupt topology in  EdgeLoop::updateEnvelopeOptimizeChains; missing edge.");
    }
    Envelope const box = envelopeOf(edge, side);
    m_envelope.updateEnvelopeForEnv(box);
    if (numInOpen == 0) open.m_pStartEdge = edge;
    open.m_envelope.updateEnvelopeForEnv(box);
    if (++numInOpen == EDGES_IN_CHAIN) {
      chains.append(std::exchange(open, {}));
      numInOpen = 0;
    }
  }
  if (chains.size() == 1 && numInOpen < LEAST_REST) {
    chains.clear();
  } else if (!chains.empty() && numInOpen > 0) {
    chains.append(open);
  }
  return ERR_SUCCESS;
}

void EdgeLoop::updateOpenStatus(TessEpsCntrl const& tol) {
  Face const* const face = getFace();
  auto const meet = [&](Edge const* a, Edge const* b) {
    return twoEdgesMeetOnFace(a, b, face, tol, GVW_INFORMATION, nullptr);
  };
  m_isOpen = true;
  if (!first() || !last() || !meet(last(), first())) return;
  for (GEdge const* edge : LoopEdges(*this)) {
    if (edge == last()) break;
    GEdgeBase const* const next = edge->m_next[edge->getSide(face)];
    if (!next || next->isLoop() || !meet(static_cast<Edge const*>(edge), static_cast<Edge const*>(next))) return;
  }
  m_isOpen = false;
}

// A loop that grows at its front would else be walked for each new edge.
static EdgeLoop* findLoop(Edge* edge, Face const* face) {
  GEdgeLoop* const before = edge->previousGEdgeBaseIsLoop(face);
  return before ? static_cast<EdgeLoop*>(before) : edge->getLoop(face);
}

void Edge::updateLoopAndFaceEnvelopes(bool wholeEdge) {
  int const n = numPnts();
  for (int side : {0, 1}) {
    Face* const face = getFace(side);
    if (!face || !face->isActive()) continue;
    Envelope box;
    if (wholeEdge) {
      box = envelopeOf(this, side);
    } else if (n == 1) {
      box.updateEnvelopeForPnt(m_first[side]);
    } else if (n > 1) {
      (void)computeSegmentEnvelope(n - 2, side, &box);
      Envelope before;
      if (n > 2 && !computeSegmentEnvelope(n - 3, side, &before)) box.updateEnvelopeForEnv(before);
    }
    if (EdgeLoop* const loop = findLoop(this, face)) {
      if (loop->addEnvToEnvelope(box)) face->updateEnvelopeForEnv(*loop->getEnvelope(), /*force=*/false);
    } else {
      face->updateEnvelopeForEnv(box, /*force=*/false);
    }
  }
}

void Edge::updateEnvelopes(int side) {
  Face* const face = getFace(side);
  if (!face) return A_WARN(8, "Invalid input for Edge::updateEnvelopes; function needs error return");
  EdgeLoop* const loop = findLoop(this, face);
  if (!loop) return A_WARN(8, "Face has no EdgeLoops; Edge::updateEnvelopes needs error return.");
  if (loop->addEnvToEnvelope(envelopeOf(this, side))) {
    face->updateEnvelopeForEnv(*loop->getEnvelope(), /*force=*/false);
  }
}
