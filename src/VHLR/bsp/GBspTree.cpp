#include "VHLR/bsp/GBspTree.h"

#include <utility>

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

void GBspTree::insert(GBspTreeObj* obj) { insertInto(m_root, m_rootCell, /*depth=*/0, obj); }

// The depth is the number of nodes above.
void GBspTree::insertInto(GBspTreeNode& node, GBspTreeCell const& cell, int depth, GBspTreeObj* obj) {
  if (!node.isLeaf()) {
    int const sides = obj->getSplitSides(cell);
    if (sides & SPLIT_LOW) insertInto(node.getChild(0), cell.getChild(0), depth + 1, obj);
    if (sides & SPLIT_HIGH) insertInto(node.getChild(1), cell.getChild(1), depth + 1, obj);
    return;
  }
  if (obj->overlapCell(cell) == CELL_MISSED) return;
  node.m_objects.append(obj);
  if (wantsSplit(node, cell, depth)) splitLeaf(node, cell);
}

bool GBspTree::wantsSplit(GBspTreeNode const& leaf, GBspTreeCell const& cell, int depth) const {
  int const n = leaf.m_objects.size();
  if (n <= m_objectsPerLeaf) return false;
  if (depth < m_maxDepth) return true;
  return n >= m_overfullLimit && n % m_objectsPerLeaf == 0 && cell.getSplitExtent() >= m_minCellSize;
}

void GBspTree::splitLeaf(GBspTreeNode& leaf, GBspTreeCell const& cell) {
  GBspTreeCell const low = cell.getChild(0), high = cell.getChild(1);
  Arr<GBspTreeObj*> inLow, inHigh;
  for (GBspTreeObj* obj : leaf.m_objects) {
    int const sides = obj->getSplitSides(cell);
    if ((sides & SPLIT_LOW) && obj->overlapCell(low) != CELL_MISSED) inLow.append(obj);
    if ((sides & SPLIT_HIGH) && obj->overlapCell(high) != CELL_MISSED) inHigh.append(obj);
  }
  int const n = leaf.m_objects.size();
  if (n > m_overfullLimit && inLow.size() == n && inHigh.size() == n) return;  // it would only be copied

  leaf.m_children = std::make_unique<GBspTreeNode[]>(2);
  leaf.getChild(0).m_objects.swap(inLow);
  leaf.getChild(1).m_objects.swap(inHigh);
  leaf.m_objects = Arr<GBspTreeObj*>();
}

static bool visitNode(GBspTreeNode const& node, GBspTreeCell const& cell, GBspTreeProcessor& processor,
                      GBspTreeObj const& query) {
  if (!node.isLeaf()) {
    int const sides = query.getSplitSides(cell);
    return ((sides & SPLIT_LOW) && visitNode(node.getChild(0), cell.getChild(0), processor, query)) ||
           ((sides & SPLIT_HIGH) && visitNode(node.getChild(1), cell.getChild(1), processor, query));
  }
  if (node.m_objects.empty() || query.overlapCell(cell) == CELL_MISSED) return false;
  for (int i = 0; i < node.m_objects.size(); ++i)
    if (processor.processObject(node.m_objects[i], cell)) return true;
  return false;
}

bool GBspTree::visit(GBspTreeProcessor& processor, GBspTreeObj const& query) const {
  return visitNode(m_root, m_rootCell, processor, query);
}
