// Walks over the parts of a loop that a box may meet.
//
//   for (it.init(loop, &box); !it.isDone(); it.increment(&box))
//     for (ConstEdgeChainIter edges(it); !edges.isDone(); edges.increment()) use(edges.data());
#pragma once

#include "topology/edges/Edge.h"

// The chains of a loop whose boxes meet that of the query, if there is one. A loop without chains counts as a single one.
class ConstEdgeLoopChainIter {
 public:
  ConstEdgeLoopChainIter() = default;
  explicit ConstEdgeLoopChainIter(EdgeLoop const* loop) : m_loop(loop) {}

  void init(EdgeLoop const* loop, Envelope const* query);
  void increment(Envelope const* query);
  bool isDone() const;

  EdgeChainWithEnvelope const* data() const;  // null for a loop without chains
  EdgeLoop const* getLoop() const { return m_loop; }
  GEdgeBase const* getCurrentEnd() const;  // the start of the next chain, or the loop node

 private:
  void skipChainsOutside(Envelope const* query);

  int m_index = 0;
  EdgeLoop const* m_loop = nullptr;
};

// The edges of the chain on which the other walk stands.
class ConstEdgeChainIter {
 public:
  explicit ConstEdgeChainIter(ConstEdgeLoopChainIter const& chain);

  Edge const* data() const { return static_cast<Edge const*>(m_current); }
  void increment();
  bool isDone() const;

 private:
  GEdgeBase const* m_current = nullptr;
  GEdgeBase const* m_end = nullptr;
  EdgeLoop const* m_loop = nullptr;
};
