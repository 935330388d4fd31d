/*
 * Sorts loops into a tree by containment and looks up the place of a further loop in it. Insertion
 * goes down to the innermost loop around the new one, then moves the siblings that lie inside it
 * below it. Insertion by buildLoopTree takes a failed test for "not inside", while the lookup
 * gives up on it.
 */
#include "faceops/queries/LoopTreeNode.h"

#include "basalt/diagnostics/Reports.h"
#include "topology/edges/Edge.h"

namespace {

char const A_SOURCE[] = "FaceUtil";

// The answer is preset because lieInside drops the error and reads it all the same.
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

LoopTreeNode* findChildAround(LoopTreeNode const& node, EdgeLoop const* loop, LoopContainmentTest const& contains) {
  for (int i = 0; i < node.m_children.size(); ++i)
    if (contains(node.m_children[i]->m_pLoop, loop)) return node.m_children[i];
  return nullptr;
}

}

void insertIntoLoopTree(EdgeLoop const* loop, int idx, LoopContainmentTest const& contains, LoopTreeNode* root) {
  LoopTreeNode* parent = root;
  while (LoopTreeNode* const child = findChildAround(*parent, loop, contains)) parent = child;
  Owner<LoopTreeNode> node(new LoopTreeNode(loop, idx));
  for (int i = 0; i < parent->m_children.size();) {
    if (contains(loop, parent->m_children[i]->m_pLoop)) {
      // Taking a child out brings the next candidate to i, so the index stays. With A around B
      // around C, inserted as A, C, B, it is here that C moves from A to B.
      node->m_children.append(parent->m_children.take(i));
    } else {
      ++i;
    }
  }
  parent->m_children.append(std::move(node));
}

void buildLoopTree(Arr<EdgeLoop const*> const& loops, LoopTreeNode* root) {
  if (!root) return A_WARN(8, "Invalid input for buildLoopTree.");
  for (int i = 0; i < loops.size(); ++i) {
    if (!loops[i]) return A_WARN(8, "buildLoopTree was passed a null EdgeLoop.");
    insertIntoLoopTree(loops[i], i, lieInside, root);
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
    // A match makes the child the new node and restarts at its first child; the loop ends when no
    // child of the current node contains the loop.
    node = contains ? child : node;
    i = contains ? 0 : i + 1;
  }
  return node->m_idx;
}
