// Walks over the edges of loops and faces.
//
//   for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) use(it.data());
#pragma once

#include "pictor/nodes/brep/GFace.h"
#include "topology/edges/Edge.h"

// A ring must not change while a walk stands on it.
template <class E, class Loop>
class EdgeLoopWalk {
 public:
  EdgeLoopWalk() = default;  // done at once
  // The edges of one loop.
  explicit EdgeLoopWalk(Loop* loop) : m_face(loop->m_pFace), m_current(loop->first()) {}
  // The edges of all loops of a face, loop after loop.
  explicit EdgeLoopWalk(GFace const* face)
      : m_face(face), m_current(firstEdgeFrom(static_cast<Loop*>(face->m_pFirstLoop))), m_allLoops(true) {}
  // The whole ring of the face, from this edge on and past the loop node.
  EdgeLoopWalk(E* edge, GFace const* face) : m_face(face), m_stop(edge), m_current(edge) {}
  // From this edge to the end of its loop.
  void init(E* edge, GFace const* face) {
    *this = EdgeLoopWalk();
    m_face = face;
    m_current = edge;
  }

  E* data() const { return m_current; }
  bool isDone() const { return !m_current; }
  void increment() {
    GEdgeBase* const next = m_current->m_next[m_current->getSide(m_face)];
    if (!next || next == m_stop) {
      m_current = nullptr;
    } else if (!next->isLoop()) {
      m_current = static_cast<E*>(next);
    } else {
      leaveLoop(static_cast<Loop*>(next));
    }
  }

 private:
  static E* firstEdgeFrom(Loop* loop) {
    while (loop && !loop->first()) loop = loop->nextLoop();
    return loop ? loop->first() : nullptr;
  }
  void leaveLoop(Loop* loop) {
    if (m_allLoops) {
      m_current = firstEdgeFrom(loop->nextLoop());
    } else {
      m_current = m_stop && loop->first() != m_stop ? loop->first() : nullptr;
    }
  }

  GFace const* m_face = nullptr;  // whose side of each edge is followed
  E* m_stop = nullptr;            // null: the walk ends at the loop node
  E* m_current = nullptr;
  bool m_allLoops = false;
};

class ConstEdgeLoopIter : public EdgeLoopWalk<Edge const, EdgeLoop const> {
 public:
  using EdgeLoopWalk::EdgeLoopWalk;
};

class EdgeLoopIter : public EdgeLoopWalk<Edge, EdgeLoop> {
 public:
  using EdgeLoopWalk::EdgeLoopWalk;
};

inline void EdgeLoop::initIter(ConstEdgeLoopIter* iter) const { *iter = ConstEdgeLoopIter(this); }
inline void EdgeLoop::initIter(EdgeLoopIter* iter) { *iter = EdgeLoopIter(this); }
