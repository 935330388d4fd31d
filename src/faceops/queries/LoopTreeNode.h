// Which loops of a face lie inside which.
#pragma once

#include <functional>

#include "basalt/Containers.h"

class EdgeLoop;

// A loop with the loops that lie directly inside it. The children are owned, the loop isn't.
//
// Callers make the root on their own stack: no loop, index -1.
struct LoopTreeNode {
  EdgeLoop const* m_pLoop = nullptr;
  OwnerArr<LoopTreeNode> m_children;  // in the order of their insertion
  int m_idx = -1;                     // of the loop in the array that the tree was built from

  LoopTreeNode() = default;
  LoopTreeNode(EdgeLoop const* loop, int idx) : m_pLoop(loop), m_idx(idx) {}
  // Takes the children over.
  LoopTreeNode(LoopTreeNode&& o) noexcept : m_pLoop(o.m_pLoop), m_idx(o.m_idx) { m_children.swap(o.m_children); }
  // Exchanges the children.
  LoopTreeNode& operator=(LoopTreeNode&& o) noexcept {
    m_pLoop = o.m_pLoop;
    m_children.swap(o.m_children);
    m_idx = o.m_idx;
    return *this;
  }
};

using LoopContainmentTest = std::function<bool(EdgeLoop const* outer, EdgeLoop const* inner)>;
// Puts the loop below the innermost one that contains it, and below it those of its new siblings that it contains.
void insertIntoLoopTree(EdgeLoop const* loop, int idx, LoopContainmentTest const& contains, LoopTreeNode* root);

// Inserts the loops below the root, which may hold others already. The nesting doesn't depend on their order, the order of
// siblings does. Stops at a null loop, with a warning; those before it stay.
void buildLoopTree(Arr<EdgeLoop const*> const& loops, LoopTreeNode* root);
void buildLoopTree(Arr<EdgeLoop*> const& loops, LoopTreeNode* root);

// The index of the innermost loop of the tree around this one; that of the root when there is none. -1 also when a test
// of containment fails.
int findInsideIdxInLoopTree(LoopTreeNode const& root, EdgeLoop const* loop);
