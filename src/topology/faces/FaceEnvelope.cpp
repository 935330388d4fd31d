#include <algorithm>
#include <utility>

#include "basalt/diagnostics/Reports.h"
#include "surfaces/Surface.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "Face";

Err Face::getEnvelope(Envelope* out) const {
  if (out) out->unset();
  return isEnvelopeCurrent() ? m_pSurf->getEnvelope(out) : ERR_FAILURE;
}

void Face::updateEnvelopeForPnt(double const* uv) {
  if (!isEnvelopeCurrent() && m_pSurf->isEnvelopeSet()) {
    A_WARN(8, "Inconsistent state for envelopes.");
    return;
  }
  m_pSurf->updateEnvelopeForPnt(uv);
  m_faceFlags |= FF_ENVELOPE_CURRENT;
}

void Face::updateEnvelopeForEnv(Envelope env, bool force) {
  if (!force && !isEnvelopeCurrent() && m_pSurf->isEnvelopeSet()) {
    A_WARN(8, "Inconsistent state for envelopes.");
    return;
  }
  m_pSurf->updateEnvelopeForEnv(env);
  m_faceFlags |= FF_ENVELOPE_CURRENT;
}

void Face::updateEnvelope(bool updateLoops) {
  m_pSurf->unsetEnvelope();
  for (EdgeLoop* loop = getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (updateLoops) loop->updateEnvelope();
    if (!loop->isEnvelopeSet()) continue;
    Envelope env;
    if (loop->getEnvelope(&env))
      A_WARN(8, "EdgeLoop::geEnvelope failed: face's envelope may be incorrect.");
    else
      updateEnvelopeForEnv(env, /*force=*/false);
  }
  m_faceFlags |= FF_ENVELOPE_CURRENT;
}

namespace {

// Puts a loop that can hold chains in the place of a plain one, which is deleted.
EdgeLoop* replaceByLoopWithChains(EdgeLoop* plain, Arr<EdgeChainWithEnvelope> const& chains, GEdgeLoop** link) {
  auto* const loop = new EdgeLoopWithChainEnvelopes(*plain, chains);
  loop->resetPrevNextFromEdgeLoop(plain);
  loop->m_pNextLoop = std::exchange(plain->m_pNextLoop, nullptr);
  *link = loop;
  delete plain;
  return loop;
}

}

void Face::updateEnvelopeOptimizeLoopChains(Arr<EdgeLoop*>* loopsToUpdate) {
  m_pSurf->unsetEnvelope();
  bool hasChains = false;
  Arr<EdgeChainWithEnvelope> chains;
  for (GEdgeLoop** link = &m_pFirstLoop; *link; link = &(*link)->m_pNextLoop) {
    auto* const loop = static_cast<EdgeLoop*>(*link);
    chains.clear();
    if (loop->updateEnvelopeOptimizeChains(chains))
      A_WARN(8, "EdgeLoop::geEnvelope failed: face's envelope may be incorrect.");
    else if (loop->isEnvelopeSet())
      updateEnvelopeForEnv(*loop->GEdgeLoop::getEnvelope(), /*force=*/false);
    if (chains.empty()) continue;

    hasChains = true;
    if (EdgeLoopWithChainEnvelopes* const withChains = getEdgeLoopWithChainEnvelopes(loop)) {
      withChains->setChainsWithEnvelopes(chains);
      continue;
    }
    EdgeLoop* const replacement = replaceByLoopWithChains(loop, chains, link);
    if (loopsToUpdate) std::replace(loopsToUpdate->begin(), loopsToUpdate->end(), loop, replacement);
  }
  m_faceFlags |= FF_ENVELOPE_CURRENT;
  m_faceFlags = hasChains ? m_faceFlags | FF_LOOPS_HAVE_CHAINS : m_faceFlags & ~uint32_t{FF_LOOPS_HAVE_CHAINS};
}
