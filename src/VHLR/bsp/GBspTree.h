// A partition of a part of the page into cells that are halved at their middle. The leaves list the objects that reach
// them; depth plays no part.
#pragma once

#include <memory>

#include "VHLR/bsp/GBspTreeObj.h"

// A leaf with its objects, which it doesn't own, or an interior node with two children.
struct GBspTreeNode {
  std::unique_ptr<GBspTreeNode[]> m_children;
  Arr<GBspTreeObj*> m_objects;

  bool isLeaf() const { return !m_children; }
  GBspTreeNode& getChild(int side) { return m_children[side]; }
  GBspTreeNode const& getChild(int side) const { return m_children[side]; }
};

// A node with its place in the tree. It stays valid while the tree grows.
struct GBspTreeBranch {
  GBspTreeNode* m_node;
  GBspTreeCell m_cell;
  int m_depth;  // the number of nodes above
};

class GBspTreeProcessor {
 public:
  virtual ~GBspTreeProcessor() = default;
  // An object of a leaf, once for each leaf that it reaches. True ends the walk; here false.
  virtual bool processObject(GBspTreeObj* obj, GBspTreeCell const& cell);
};

// Built by one thread, then read by any number.
class GBspTree {
 public:
  // The box is widened by twice epsilon. A leaf with more objects than objectsPerLeaf is split down to maxDepth; further
  // down only at multiples of that number, from four times on, and while its cell is at least minCellSize long.
  GBspTree(Outline const& box, int maxDepth, int objectsPerLeaf, float minCellSize, float epsilon);
  GBspTree(GBspTree const&) = delete;

  // The object isn't owned, and must live as long as the tree is walked.
  void insert(GBspTreeObj* obj) { insert(obj, getTrunk()); }
  // Hands over the objects of every leaf that the query reaches, in the order of their insertion. True when the
  // processor ended the walk.
  bool visit(GBspTreeProcessor& processor, GBspTreeObj const& query) const;

  // For objects and queries that lie in the branch: they come to the same leaves as from the root.
  void insert(GBspTreeObj* obj, GBspTreeBranch const& branch);
  static bool visit(GBspTreeProcessor& processor, GBspTreeObj const& query, GBspTreeBranch const& branch);

  GBspTreeCell const& getRootCell() const { return m_rootCell; }
  GBspTreeNode& getRoot() { return m_root; }
  GBspTreeNode const& getRoot() const { return m_root; }

  GBspTreeBranch getTrunk() { return {&m_root, m_rootCell, /*m_depth=*/0}; }

 private:
  void insertInto(GBspTreeNode& node, GBspTreeCell const& cell, int depth, GBspTreeObj* obj);
  bool wantsSplit(GBspTreeNode const& leaf, GBspTreeCell const& cell, int depth) const;
  void splitLeaf(GBspTreeNode& leaf, GBspTreeCell const& cell);

  GBspTreeCell const m_rootCell;
  float const m_minCellSize;
  int const m_maxDepth;
  int const m_objectsPerLeaf;
  int const m_overfullLimit;
  GBspTreeNode m_root;
};

// Finds the branches of boxes that mostly lie near one another: it remembers the way to the last one.
class GBspTreeCursor {
 public:
  explicit GBspTreeCursor(GBspTree& tree) { m_way.append(tree.getTrunk()); }

  // The lowest branch in which all of the box lies.
  GBspTreeBranch const& moveTo(Outline const& box);

 private:
  Arr<GBspTreeBranch> m_way;  // down from the root
};
