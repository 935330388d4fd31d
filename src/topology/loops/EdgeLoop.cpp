// Building and changing the rings of edges.

#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/TagOf.h"
#include "pictor/nodes/brep/LoopEdges.h"
#include "surfaces/Surface.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

// Builds, turns and moves loops, each a ring closed by the loop node itself: its m_pNext leads to
// the first edge, its m_pPrev to the last. An edge has one pair of links for each side, so a walk
// must follow the side that belongs to the loop's face, and m_pFace has to change together with
// the faces named by the edges. Chains point into the ring, so taking out the node drops them and
// turning the ring turns them too.
static char const A_SOURCE[] = "Edge";

// Whether this loop has chains decides the kind of the copy; the source only supplies its content.
EdgeLoop* EdgeLoop::createProperCopy(EdgeLoop const& source, GFace* face) const {
  if (hasChainsWithEnvelopes()) return new EdgeLoopWithChainEnvelopes(source, face);
  return new EdgeLoop(source, face);
}

void EdgeLoop::deleteThis(EdgeLoop* loop) {
  if (!loop) return;
  // Both sides of a neighbouring edge are searched, so no face is needed. Links that name another
  // node by now, as after resetPrevNextFromEdgeLoop, stay as they are.
  auto const clear = [loop](GEdgeBase*& link) {
    if (link == loop) link = nullptr;
  };
  if (GEdgeBase* const last = loop->m_pPrev) {
    if (last->isLoop()) {
      clear(static_cast<EdgeLoop*>(last)->m_pNext);
    } else {
      for (GEdgeBase*& link : static_cast<Edge*>(last)->m_next) clear(link);
    }
  }
  if (GEdgeBase* const first = loop->m_pNext) {
    if (first->isLoop()) {
      clear(static_cast<EdgeLoop*>(first)->m_pPrev);
    } else {
      for (GEdgeBase*& link : static_cast<Edge*>(first)->m_prev) clear(link);
    }
  }
  delete loop;
}

void EdgeLoop::append(Edge* edge, bool updateEnvelopes) {
  if (Edge* const before = last()) return edge->insertAfter(before, getFace(), updateEnvelopes);
  // The first edge gets the loop node as both neighbours, which closes a ring of one edge.
  edge->linkBetween(this, this, getFace(), updateEnvelopes);
}

void EdgeLoop::removeFromLoop() {
  if (m_pNext == this) {
    if (m_pPrev != this) A_WARN(8, "Corrupt EdgeLoop--prev and next are missaligned.");
    return;
  }
  if (!m_pFace) return A_WARN(8, "Corrupt EdgeLoop--no Face.");
  Edge* const firstEdge = first();
  Edge* const lastEdge = last();
  // The edges are joined over the gap that the node leaves. A single edge becomes its own
  // neighbour.
  if (firstEdge) {
    if (int const side = firstEdge->getSide(m_pFace); side >= 0) {
      firstEdge->setPrev(lastEdge, side);
    } else {
      A_WARN(8, "EdgeLoop %p is on Face (tag=%d) but its next Edge (tag=%d) has {Face0 (tag=%d),Face1 (tag=%d)}.",
             static_cast<void*>(this), tagOf(m_pFace), tagOf(firstEdge), tagOf(firstEdge->m_face[0]),
             tagOf(firstEdge->m_face[1]));
    }
  }
  if (lastEdge) {
    if (int const side = lastEdge->getSide(m_pFace); side >= 0) {
      lastEdge->setNext(firstEdge, side);
    } else {
      A_WARN(8, "EdgeLoop %p is on Face (tag=%d) but its prev Edge (tag=%d) has {Face0 (tag=%d),Face1 (tag=%d)}.",
             static_cast<void*>(this), tagOf(m_pFace), tagOf(lastEdge), tagOf(lastEdge->m_face[0]),
             tagOf(lastEdge->m_face[1]));
    }
  }
  m_pNext = m_pPrev = this;
  // The last chain ends at the loop node, which the ring no longer contains.
  unsetChainsOfFace(m_pFace);
}

void EdgeLoop::flipDir(bool pairwise) {
  Edge* const firstEdge = first();
  if (!firstEdge && !last()) return A_WARN(8, "EdgeLoop::flipDir called for an empty EdgeLoop.");
  if (!firstEdge || !last()) return A_WARN(8, "EdgeLoop::flipDir called for a corrupt EdgeLoop.");
  std::swap(m_pNext, m_pPrev);
  for (GEdgeBase* node = firstEdge; !node->isLoop();) {
    auto* const edge = static_cast<Edge*>(node);
    int const side = edge->getSide(m_pFace);
    // Read before the swap below, after which this link leads backwards.
    GEdgeBase* const next = side < 0 ? nullptr : edge->m_next[side];
    if (!next) return A_WARN(8, "Corrupt topology in EdgeLoop::flipDir; function needs error return.");
    std::swap(edge->m_next[side], edge->m_prev[side]);
    // Both sides share the one EF_FLIPPED. When the loops on both sides are turned as a pair, the
    // one at side 0 toggles it and the one at side 1 must not, or the second toggle would undo the
    // first.
    bool const turnsWithOtherLoop = pairwise && side == 1 && edge->m_face[0];
    if (!turnsWithOtherLoop) {
      edge->notifyWatcherBeforeChange();
      edge->m_edgeFlags ^= EF_FLIPPED;
    }
    node = next;
  }
  // Comes last, because reverseChains reads the links as they are after the turn.
  if (EdgeLoopWithChainEnvelopes* const loop = getEdgeLoopWithChainEnvelopes(this)) loop->reverseChains();
}

Err EdgeLoop::swapFaces(Face* newFace, bool alreadySwapped) {
  GFace* const oldFace = m_pFace;
  if (!newFace || !oldFace) return ERR_BAD_ARGUMENTS;
  if (newFace == oldFace) return ERR_SUCCESS;
  m_pFace = newFace;
  for (GEdgeBase* node = first(); node && !node->isLoop();) {
    auto* const edge = static_cast<Edge*>(node);
    int const side = edge->getSide(oldFace);
    if (side < 0) return ERR_FAILURE;
    bool const isBetweenBoth = edge->getSide(newFace) >= 0;
    // An edge between both faces is swapped on both sides at once, by the first of the two loops.
    // The second loop passes alreadySwapped, or it would swap such edges back.
    if (!isBetweenBoth || !alreadySwapped) {
      edge->setFace(side, newFace);
      if (isBetweenBoth) edge->setFace(1 - side, oldFace);
    }
    node = edge->m_next[edge->getSide(newFace)];
  }
  return ERR_SUCCESS;
}

// ERR_BAD_ARGUMENTS leaves the loop as it was, but after ERR_FAILURE it is deleted and the caller
// must drop its pointer.
Err EdgeLoop::remapTo(Face* newFace, bool keepPoints) {
  Face* const oldFace = getFace();
  if (!newFace || !newFace->getSurface() || !oldFace) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for EdgeLoop::remapTo.");
  }
  oldFace->removeLoop(this);
  m_pFace = newFace;
  for (GEdgeBase* node = first(); node && !node->isLoop();) {
    auto* const edge = static_cast<Edge*>(node);
    int const side = edge->getSide(oldFace);
    if (side >= 0) edge->setFace(side, newFace);
    if (side < 0 || (!keepPoints && edge->movePntsToFace(side, oldFace) != ERR_SUCCESS)) {
      deleteThis(this);  // which leaves no edge with a link to it
      return ERR_FAILURE;
    }
    node = edge->m_next[edge->getSide(newFace)];
  }
  newFace->appendLoop(this);
  updateEnvelope();
  return ERR_SUCCESS;
}
