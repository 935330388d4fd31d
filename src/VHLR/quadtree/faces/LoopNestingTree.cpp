#include "VHLR/quadtree/faces/LoopNesting.h"
#include "topology/PntWithinState.h"
#include "topology/edges/Edge.h"

static bool containsLoop(EdgeLoop const* outer, EdgeLoop const* inner, bool wholeLoops) {
  if (wholeLoops) return isLoopInsideLoop(inner, outer);
  double uv[2];
  return !inner->getFirstPnt(uv) && outer->pntWithin(uv, DOUBLE_EPS, nullptr, nullptr, nullptr, nullptr) != PNT_OUTSIDE;
}

static LoopTreeNode* findChildAround(LoopTreeNode const& node, EdgeLoop const* loop, bool wholeLoops) {
  for (int i = 0; i < node.m_children.size(); ++i)
    if (containsLoop(node.m_children[i]->m_pLoop, loop, wholeLoops)) return node.m_children[i];
  return nullptr;
}

void insertLoopIntoNestingTree(Arr<EdgeLoop*> const& loops, LoopTreeNode& root, bool wholeLoops) {
  for (int i = 0; i < loops.size(); ++i) {
    LoopTreeNode* parent = &root;
    while (LoopTreeNode* const child = findChildAround(*parent, loops[i], wholeLoops)) parent = child;

    Owner<LoopTreeNode> node(new LoopTreeNode(loops[i], i));
    for (int k = 0; k < parent->m_children.size();) {
      if (containsLoop(loops[i], parent->m_children[k]->m_pLoop, wholeLoops))
        node->m_children.append(parent->m_children.take(k));
      else
        ++k;
    }
    parent->m_children.append(std::move(node));
  }
}
