#include <utility>

#include "basalt/diagnostics/Reports.h"
#include "faceops/repair/PeriodicityGaps.h"
#include "surfaces/Surface.h"
#include "topology/edges/Edge.h"
#include "topology/faces/ListLoops.h"
#include "topology/faces/RemoveLoopFromFace.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "Face";

namespace {

// The owning pointer that holds the loop; for null, or a loop of another chain, the empty one at the end.
GEdgeLoop** findLink(GFace* face, GEdgeLoop const* loop) {
  GEdgeLoop** link = &face->m_pFirstLoop;
  while (*link && *link != loop) link = &(*link)->m_pNextLoop;
  return link;
}

}

// The chain

EdgeLoop* Face::addLoop(bool atFront, bool withChainEnvelopes, EdgeLoop* nearEnd) {
  freeViewSpecificData();
  EdgeLoop* const loop = withChainEnvelopes ? new EdgeLoopWithChainEnvelopes(this) : new EdgeLoop(this);
  if (atFront)
    loop->m_pNextLoop = std::exchange(m_pFirstLoop, loop);
  else
    appendLoop(loop, nearEnd);
  return loop;
}

void Face::appendLoop(EdgeLoop* loop, EdgeLoop* nearEnd) {
  freeViewSpecificData();
  if (loop->m_pFace != this) A_WARN(8, "Appending loop to face with different face pointer.");
  GEdgeLoop** link = nearEnd ? &nearEnd->m_pNextLoop : &m_pFirstLoop;
  while (*link) link = &(*link)->m_pNextLoop;
  *link = loop;
  // Chains that a loop brings along are dropped with the others when a ring changes.
  EdgeLoopWithChainEnvelopes const* const withChains = getEdgeLoopWithChainEnvelopes(loop);
  if (withChains && withChains->numChains() > 0) m_faceFlags |= FF_LOOPS_HAVE_CHAINS;
}

void Face::removeLoop(EdgeLoop* loop) {
  GEdgeLoop** const link = findLink(this, loop);
  if (loop->m_pFace != this || !*link) {
    A_WARN(8, "Face::removeLoop: loop is not in face: topology may be corrupted!");
    return;
  }
  freeViewSpecificData();
  *link = std::exchange(loop->m_pNextLoop, nullptr);
}

void Face::deleteLoop(EdgeLoop* loop) {
  if (!loop) return;
  removeLoop(loop);
  bool const isHeldElsewhere = loop->m_pFace && *findLink(loop->m_pFace, loop);
  if (!isHeldElsewhere) delete loop;
}

void Face::removeAllLoops() {
  if (!m_pFirstLoop) return;
  freeViewSpecificData();
  delete std::exchange(m_pFirstLoop, nullptr);
}

Err removeLoopFromFace(EdgeLoop* loop, Geometry* geom) {
  if (!loop || !geom) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input arguments.");
  Face* const face = loop->getFace();
  if (!face) return A_FAIL(ERR_FAILURE, 5, "EdgeLoop has no face.");

  Arr<Edge*> edges;
  for (EdgeLoopIter it(loop); !it.isDone(); it.increment()) edges.append(it.data());
  for (Edge* edge : edges) {
    edge->removeFromLoop(face, /*updateFaceEnvelope=*/false);
    int const side = edge->getSide(face);
    if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Invalid face index");
    edge->setFace(side, nullptr);
    if (!edge->getFace(1 - side)) geom->removeEdge(edge, nullptr);
  }
  face->deleteLoop(loop);
  return ERR_SUCCESS;
}

// Moving loops between faces

static Err moveLoops(Face* from, Face* to, bool keepEdgePnts) {
  for (EdgeLoop* loop : listLoops(from))
    if (loop->remapTo(to, keepEdgePnts)) return ERR_FAILURE;
  return ERR_SUCCESS;
}

// Edges are projected one by one, each into the period about the centre of the envelope. Meanwhile that is the centre of the
// face they come from, lest its loops be torn at the seam.
static Err projectLoops(Face* from, Face* to, Surface* surface) {
  XYZ centre;
  UV uv;
  bool const isClosed = surface && (surface->isParamCyclic(0) || surface->isParamCyclic(1));
  if (!isClosed || from->evaluateAtCenterOfEnvelope(centre) || surface->projectPntToSurf(centre, uv))
    return moveLoops(from, to, /*keepEdgePnts=*/false);
  Envelope envelope;
  (void)surface->getEnvelope(&envelope);  // which may be unset
  surface->unsetEnvelope();
  surface->updateEnvelopeForPnt(uv);
  Err const err = moveLoops(from, to, /*keepEdgePnts=*/false);
  (void)correctEdgesForPeriodicity(to, /*updateFaceEnvelope=*/true);  // the two ends of a full turn are one place
  surface->setEnvelope(envelope);
  return err;
}

Err Face::remapAllLoops(Face* target, bool updateEnvelopes, bool keepEdgePnts) {
  if (!target) return ERR_BAD_ARGUMENTS;
  if (keepEdgePnts ? moveLoops(this, target, keepEdgePnts) : projectLoops(this, target, target->m_pSurf.get()))
    return ERR_FAILURE;
  if (updateEnvelopes) {
    updateEnvelopeOptimizeLoopChains(nullptr);
    target->updateEnvelopeOptimizeLoopChains(nullptr);
  }
  return ERR_SUCCESS;
}

Err Face::swapEdgeLoops(Face* other) {
  if (!other) return ERR_BAD_ARGUMENTS;
  for (EdgeLoop* loop = getFirstLoop(); loop; loop = loop->nextLoop())
    if (loop->swapFaces(other, /*alreadySwapped=*/false)) return ERR_FAILURE;
  for (EdgeLoop* loop = other->getFirstLoop(); loop; loop = loop->nextLoop())
    if (loop->swapFaces(this, /*alreadySwapped=*/true)) return ERR_FAILURE;
  std::swap(m_pFirstLoop, other->m_pFirstLoop);
  updateEnvelopeOptimizeLoopChains(nullptr);
  other->updateEnvelopeOptimizeLoopChains(nullptr);
  return ERR_SUCCESS;
}

Err Face::moveLoopsOnDegenFace(Face* target, TessEpsCntrl const& eps) {
  if (!target->getFirstLoop()) return ERR_SUCCESS;
  obsoleteEnvelope();
  for (EdgeLoop* loop : listLoops(this)) {
    Edge const* const edge = loop->first();
    if (!edge) continue;
    XYZ start;
    PntWithinState state = PNT_OUTSIDE;
    if (edge->evalxyz(0.0, this, start, nullptr, nullptr) || target->pntxyzWithinFace(start, eps, &state))
      return ERR_FAILURE;
    if (state != PNT_OUTSIDE && loop->remapTo(target, /*keepPoints=*/false)) return ERR_FAILURE;
  }
  updateEnvelope(/*updateLoops=*/false);
  return ERR_SUCCESS;
}

// Neighbours

namespace {

template <class Iter, class E>
void collectCommonEdges(Face const* face, Face const* other, Arr<E*>* edges) {
  edges->clear();
  for (Iter it(face); !it.isDone(); it.increment())
    if (it.data()->getFace(1 - it.data()->getSide(face)) == other) edges->append(it.data());
}

}

void Face::findCommonEdges(Face const* other, Arr<Edge const*>* edges) const {
  collectCommonEdges<ConstEdgeLoopIter>(this, other, edges);
}

void Face::findCommonEdges(Face const* other, Arr<Edge*>* edges) {
  collectCommonEdges<EdgeLoopIter>(this, other, edges);
}
