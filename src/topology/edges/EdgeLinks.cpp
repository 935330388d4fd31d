// The place of edges between faces and in the rings around them.

#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/TagOf.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"

// Keeps edges linked into the rings of their faces. An edge has one previous and one next link per
// side, so it can stand in two rings at once, and a face must first be turned into a side to
// choose the right pair. A ring may also hold an EdgeLoop as one of its nodes, and following the
// next links leads to it. Changes to a ring link both neighbours and then unset the face's chains;
// the edge must already have the face, since linking doesn't assign it.
static char const A_SOURCE[] = "Edge";

Face* Edge::getOtherFace(GFace const* face) const {
  if (!face) return A_FAIL(nullptr, 8, "Null edge or face for Edge::getOtherFace; assign SPR to caller.");
  int const side = getSide(face);
  return side < 0 ? nullptr : getFace(1 - side);
}

int Edge::getOtherFaceTag(GFace const* face) const { return face ? tagOf(getOtherFace(face)) : -1; }

// True for exactly one face; an edge with none is not single sided. The output is left untouched
// when the answer is false.
bool Edge::isSingleSided(Face** face) const {
  if (!m_face[0] == !m_face[1]) return false;
  if (face) *face = getFace(m_face[0] ? 0 : 1);
  return true;
}

Face* Edge::commonFace(Edge const* other) const {
  for (int side : {0, 1}) {
    if (other->getSide(m_face[side]) >= 0) return getFace(side);
  }
  return nullptr;
}

// Null without a report means that the ring is open or comes back to this edge without passing an
// EdgeLoop.
EdgeLoop const* Edge::getLoop(GFace const* face) const {
  if (!face) return A_FAIL(nullptr, 8, "Invalid input for Edge::getLoop.");
  // The second pointer moves at half the speed of the first, which meets it in a cycle that leaves this edge out.
  GEdgeBase const* node = this;
  GEdgeBase const* slower = this;
  // If this edge leads to B, C, D and back to B, the fourth step puts node on B, where slower has
  // been since the second, and the search ends.
  for (bool slowerMoves = false; !node->isLoop(); slowerMoves = !slowerMoves) {
    auto const* const edge = static_cast<Edge const*>(node);
    int const side = edge->getSide(face);
    if (side < 0) return A_FAIL(nullptr, 8, "Corrupt topology in Edge::getLoop(). Please file a bug report.");
    node = edge->m_next[side];
    if (!node || node == this) return nullptr;
    if (node == slower) {
      return A_FAIL(nullptr, 8, "Infinite iteration detected in Edge::getLoop. Please file a bug report.");
    }
    if (slowerMoves) {
      auto const* const behind = static_cast<Edge const*>(slower);
      // The first pointer has already passed this node, so it is known to be an edge of the face
      // with a next link.
      slower = behind->m_next[behind->getSide(face)];
    }
  }
  return static_cast<EdgeLoop const*>(node);
}

// Sets one direction only; the caller must set the matching link of the neighbour.
void Edge::setNext(GEdgeBase* node, int side) {
  A_REQUIRE(side == 0 || side == 1);
  m_next[side] = node;
}

void Edge::setPrev(GEdgeBase* node, int side) {
  A_REQUIRE(side == 0 || side == 1);
  m_prev[side] = node;
}

void Edge::insertAfter(Edge* before, Face* face, bool updateEnvelopes) {
  int const side = before ? before->getSide(face) : -1;
  if (side < 0 || !before->m_next[side] || getSide(face) < 0) {
    return A_WARN(8, "Invalid input for Edge::insertAfter.");
  }
  linkBetween(before, before->m_next[side], face, updateEnvelopes);
}

void Edge::insertBefore(Edge* after, Face* face, bool updateEnvelopes) {
  int const side = after ? after->getSide(face) : -1;
  if (side < 0 || !after->m_prev[side] || getSide(face) < 0) {
    return A_WARN(8, "Invalid input for Edge::insertBefore.");
  }
  linkBetween(after->m_prev[side], after, face, updateEnvelopes);
}

// This also works if before and after are the same node: a ring of one edge becomes a ring of two.
void Edge::linkBetween(GEdgeBase* before, GEdgeBase* after, Face* face, bool updateEnvelopesToo) {
  int const side = getSide(face);
  A_REQUIRE(side >= 0);
  m_prev[side] = before;
  m_next[side] = after;
  before->setNext(this, face);
  after->setPrev(this, face);
  unsetChainsOfFace(face);
  if (updateEnvelopesToo) updateEnvelopes(side);
}

// The loop goes directly in front of this edge. All checks come before the first change, so a
// failed call leaves the ring as it was. Without a previous edge, the loop's own previous link
// becomes null.
Err Edge::insertLoop(EdgeLoop* loop) {
  if (!loop) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Null Edge or EdgeLoop for Edge::insertLoop.");
  Face* const face = loop->getFace();
  if (getSide(face) < 0) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "EdgeLoop's face differs from Edge's face.");
  Edge* const before = prev(face);
  if (before && before->getSide(face) < 0) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for Edge::insertLoop.");
  }
  setPrev(loop, face);
  if (before) before->setNext(loop, face);
  loop->setNext(this);
  loop->setPrev(before);
  unsetChainsOfFace(face);
  return ERR_SUCCESS;
}

void Edge::removeFromLoop(Face* face, bool updateFaceEnvelope) {
  int const side = getSide(face);
  if (side < 0) {
    return A_WARN(8, "Edge (tag=%d) removeFromLoop(Face (tag=%d)) missmatch {Face0 (tag=%d),Face1 (tag=%d)}.", getTag(),
                  tagOf(face), tagOf(m_face[0]), tagOf(m_face[1]));
  }
  // A missing neighbour is reported, but the other one is still unlinked.
  GEdgeBase* const before = m_prev[side];
  GEdgeBase* const after = m_next[side];
  if (before) {
    before->setNext(after, face);
  } else {
    A_WARN(8, "Edge (tag=%d) removeFromLoop(Face (tag=%d)) has no pPrev.", getTag(), tagOf(face));
  }
  if (after) {
    after->setPrev(before, face);
  } else {
    A_WARN(8, "Edge (tag=%d) removeFromLoop(Face (tag=%d)) has no pNext.", getTag(), tagOf(face));
  }
  // Clearing comes last because an edge alone in its ring is its own neighbour, and the calls
  // above would have linked it to itself again. The links on the other side and the face itself
  // stay.
  m_prev[side] = m_next[side] = nullptr;
  if (updateFaceEnvelope) face->updateEnvelope(true);
  unsetChainsOfFace(face);
}
