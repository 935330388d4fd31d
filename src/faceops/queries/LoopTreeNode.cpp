#include "faceops/queries/LoopTreeNode.h"

#include "basalt/diagnostics/Reports.h"
#include "topology/edges/Edge.h"

namespace {

char const A_SOURCE[] = "FaceUtil";

Err testContainment(EdgeLoop const* outer, EdgeLoop const* inner, bool* contains) {
  *contains = false;
  return outer->containsLoop(inner, DOUBLE_EPS, contains);
}

// A test that fails counts as "not inside": the loop then stands beside the other.
bool lieInside(EdgeLoop const* outer, EdgeLoop const* inner) {
  bool contains;
  (void)testContainment(outer, inner, &contains);
  return contains;
}

LoopTreeNode* findChildAround(LoopTreeNode const& node, EdgeLoop const* loop) {
  for (int i = 0; i < node.m_children.size(); ++i)
    if (lieInside(node.m_children[i]->m_pLoop, loop)) return node.m_children[i];
  return nullptr;
}

void moveChildrenInside(LoopTreeNode* from, LoopTreeNode* to) {
  for (int i = 0; i < from->m_children.size();) {
    if (lieInside(to->m_pLoop, from->m_children[i]->m_pLoop)) {
      to->m_children.append(from->m_children.take(i));
    } else {
      ++i;
    }
  }
}

}

void buildLoopTree(Arr<EdgeLoop const*> const& loops, LoopTreeNode* root) {
  if (!root) return A_WARN(8, "Invalid input for buildLoopTree.");
  for (int i = 0; i < loops.size(); ++i) {
    if (!loops[i]) return A_WARN(8, "buildLoopTree was passed a null EdgeLoop.");
    Owner<LoopTreeNode> node(new LoopTreeNode(loops[i], i));
    LoopTreeNode* parent = root;
    while (LoopTreeNode* const child = findChildAround(*parent, loops[i])) parent = child;
    moveChildrenInside(parent, node.get());
    parent->m_children.append(std::move(node));
  }
}

void buildLoopTree(Arr<EdgeLoop*> const& loops, LoopTreeNode* root) {
  Arr<EdgeLoop const*> constLoops;
  for (EdgeLoop const* loop : loops) constLoops.append(loop);
  buildLoopTree(constLoops, root);
}

int findInsideIdxInLoopTree(LoopTreeNode const& root, EdgeLoop const* loop) {
  LoopTreeNode const* node = &root;
  for (int i = 0; i < node->m_children.size();) {
    LoopTreeNode const* const child = node->m_children[i];
    bool contains;
    if (testContainment(child->m_pLoop, loop, &contains)) return -1;
    node = contains ? child : node;
    i = contains ? 0 : i + 1;
  }
  return node->m_idx;
}
