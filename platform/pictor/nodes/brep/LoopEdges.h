// Walks the edges of a loop.
#pragma once

#include "pictor/nodes/brep/GEdge.h"

// for (GEdge* edge : LoopEdges(loop)): in ring order. Ends at the loop node, at a missing link, or back at the first
// edge, so that a ring in the making can be walked too. The links of an edge are read when the walk leaves it.
class LoopEdges {
 public:
  class iterator {
   public:
    iterator(GFace const* face, GEdgeBase* first) : m_face(face), m_edge(asEdge(first)), m_first(m_edge) {}
    GEdge* operator*() const { return m_edge; }
    iterator& operator++() {
      int const side = m_edge->getSide(m_face);
      m_edge = side < 0 ? nullptr : asEdge(m_edge->m_next[side]);
      if (m_edge == m_first) m_edge = nullptr;
      return *this;
    }
    bool operator!=(iterator const& o) const { return m_edge != o.m_edge; }

   private:
    static GEdge* asEdge(GEdgeBase* node) { return node && !node->isLoop() ? static_cast<GEdge*>(node) : nullptr; }

    GFace const* m_face;
    GEdge *m_edge, *m_first;
  };

  explicit LoopEdges(GEdgeLoop const& loop) : m_loop(loop) {}
  iterator begin() const { return {m_loop.m_pFace, m_loop.m_pNext}; }
  iterator end() const { return {nullptr, nullptr}; }
  bool empty() const { return !(begin() != end()); }

 private:
  GEdgeLoop const& m_loop;
};
