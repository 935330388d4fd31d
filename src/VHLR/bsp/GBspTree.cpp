/*
 * Grows the tree by splitting leaves that become too full, and walks it for a query. Inserting,
 * splitting and walking choose their way by the same two questions, getSplitSides on the way down
 * and overlapCell at the leaf, so a query looks for objects where they were put. What touches a
 * split line goes to both sides, and a walk can therefore hand over one object several times.
 */
#include "VHLR/bsp/GBspTree.h"

namespace {

GBspTreeCell makeRootCell(Outline const& box, float epsilon) {
  double const margin = 2.0 * epsilon;
  return GBspTreeCell(static_cast<float>(box.m_min[0] - margin), static_cast<float>(box.m_min[1] - margin),
                      static_cast<float>(box.m_max[0] + margin), static_cast<float>(box.m_max[1] + margin));
}

}

bool GBspTreeProcessor::processObject(GBspTreeObj*, GBspTreeCell const&) { return false; }

GBspTree::GBspTree(Outline const& box, int maxDepth, int objectsPerLeaf, float minCellSize, float epsilon)
    : m_rootCell(makeRootCell(box, epsilon)),
      m_minCellSize(minCellSize),
      m_maxDepth(maxDepth),
      m_objectsPerLeaf(objectsPerLeaf),
      m_overfullLimit(4 * objectsPerLeaf) {}

void GBspTree::insert(GBspTreeObj* obj, GBspTreeBranch const& branch) {
  insertInto(*branch.m_node, branch.m_cell, branch.m_depth, obj);
}

void GBspTree::insertInto(GBspTreeNode& node, GBspTreeCell const& cell, int depth, GBspTreeObj* obj) {
  // An interior node lists nothing itself; the object is passed on to one or both children.
  if (!node.isLeaf()) {
    int const sides = obj->getSplitSides(cell);
    if (sides & SPLIT_LOW) insertInto(node.getChild(0), cell.getChild(0), depth + 1, obj);
    if (sides & SPLIT_HIGH) insertInto(node.getChild(1), cell.getChild(1), depth + 1, obj);
    return;
  }
  if (obj->overlapCell(cell) == CELL_MISSED) return;
  node.m_objects.append(obj);
  // One insertion splits a leaf once at most. A child that is still too full waits for the next
  // object that reaches it.
  if (wantsSplit(node, cell, depth)) splitLeaf(node, cell);
}

bool GBspTree::wantsSplit(GBspTreeNode const& leaf, GBspTreeCell const& cell, int depth) const {
  int const n = leaf.m_objects.size();
  if (n <= m_objectsPerLeaf) return false;
  if (depth < m_maxDepth) return true;
  // With 48 objects per leaf, a leaf at the depth limit is tried at 192, 240, 288 and so on, so
  // that a split that was given up isn't tried again at each insertion.
  return n >= m_overfullLimit && n % m_objectsPerLeaf == 0 && cell.getSplitExtent() >= m_minCellSize;
}

void GBspTree::splitLeaf(GBspTreeNode& leaf, GBspTreeCell const& cell) {
  GBspTreeCell const low = cell.getChild(0), high = cell.getChild(1);
  int const n = leaf.m_objects.size();
  Arr<GBspTreeObj*> inLow, inHigh;
  inLow.reserve(n);
  inHigh.reserve(n);
  // Both lists keep the order of the leaf, on which the order of a walk rests.
  for (GBspTreeObj* obj : leaf.m_objects) {
    int const sides = obj->getSplitSides(cell);
    if ((sides & SPLIT_LOW) && obj->overlapCell(low) != CELL_MISSED) inLow.append(obj);
    if ((sides & SPLIT_HIGH) && obj->overlapCell(high) != CELL_MISSED) inHigh.append(obj);
  }
  // With 48 per leaf, a split at 192 is carried out even if both children get everything; from 240
  // on it is given up and the node stays a leaf.
  if (n > m_overfullLimit && inLow.size() == n && inHigh.size() == n) return;  // it would only be copied

  // The node itself stays where it is and only becomes an interior one, so branches that point to
  // it remain valid.
  leaf.m_children = std::make_unique<GBspTreeNode[]>(2);
  leaf.getChild(0).m_objects.swap(inLow);
  leaf.getChild(1).m_objects.swap(inHigh);
  leaf.m_objects = Arr<GBspTreeObj*>();
}

static bool visitNode(GBspTreeNode const* node, GBspTreeCell cell, GBspTreeProcessor& processor,
                      GBspTreeObj const& query) {
  while (!node->isLeaf()) {
    int const sides = query.getSplitSides(cell);
    // Only the low side needs recursion; the loop then goes on with the high side, which is also
    // what SPLIT_BOTH selects below.
    if (sides == SPLIT_BOTH && visitNode(&node->getChild(0), cell.getChild(0), processor, query)) return true;
    int const side = sides == SPLIT_LOW ? 0 : 1;
    node = &node->getChild(side);
    cell = cell.getChild(side);
  }
  if (node->m_objects.empty() || query.overlapCell(cell) == CELL_MISSED) return false;
  for (GBspTreeObj* obj : node->m_objects)
    if (processor.processObject(obj, cell)) return true;
  return false;
}

bool GBspTree::visit(GBspTreeProcessor& processor, GBspTreeObj const& query) const {
  return visitNode(&m_root, m_rootCell, processor, query);
}

bool GBspTree::visit(GBspTreeProcessor& processor, GBspTreeObj const& query, GBspTreeBranch const& branch) {
  return visitNode(branch.m_node, branch.m_cell, processor, query);
}

// Not on its borders either: those belong to the neighbours too.
static bool isInside(Outline const& box, GBspTreeCell const& cell) {
  return box.m_min[0] > cell.m_min[0] && box.m_max[0] < cell.m_max[0] && box.m_min[1] > cell.m_min[1] &&
         box.m_max[1] < cell.m_max[1];
}

// Climbs until the box lies strictly inside a cell, then descends while it lies on one side. The
// root is kept even if the box sticks out of it. The result is valid until the next call.
GBspTreeBranch const& GBspTreeCursor::moveTo(Outline const& box) {
  while (m_way.size() > 1 && !isInside(box, m_way.back().m_cell)) m_way.remove(m_way.size() - 1);
  // A remembered leaf may have been split since the last call, so the descent goes on from it.
  while (!m_way.back().m_node->isLeaf()) {
    GBspTreeBranch const& from = m_way.back();
    int const sides = getSplitSidesOfBox(box, from.m_cell);
    if (sides == SPLIT_BOTH) break;
    int const side = sides == SPLIT_LOW ? 0 : 1;
    m_way.append(GBspTreeBranch{&from.m_node->getChild(side), from.m_cell.getChild(side), from.m_depth + 1});
  }
  return m_way.back();
}
