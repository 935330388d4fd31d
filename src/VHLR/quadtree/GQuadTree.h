// A spatial index over a box: a quad-tree in the plane or an oct-tree in space.
#pragma once

#include "VHLR/quadtree/GFastArray.h"

class GQuadTreeObjBase;

struct GQuadTreeStats {
  int32_t m_numNodes = 0;
  int32_t m_bytes = 0;       // estimated, without the carried ones
  int32_t m_numCarries = 0;  // of 1,000,000,000 bytes
  int32_t m_largestList = 0;
  int32_t m_numEmptyNodes = 0;
};

// A cell. Its box follows from the domain on the way down.
class GQuadTreeNode : public GCollectable {
 public:
  explicit GQuadTreeNode(int numChildren) : m_flags(numChildren) {}
  ~GQuadTreeNode() override;  // the objects stay

 private:
  friend class GQuadTree;
  enum : uint32_t { CHILD_COUNT = 0xF, NO_SPLIT = 0x10 };
  int numChildren() const { return m_flags & CHILD_COUNT; }

  GFastArray* m_objects = nullptr;   // of a leaf
  GFastArray* m_covering = nullptr;  // those that cover the whole cell; they go no deeper
  GQuadTreeNode** m_children = nullptr;
  uint32_t m_flags;
};

// Owns its objects, which may stand in several cells. It only asks whether an object meets a cell, so the answers are
// candidates. A search marks objects: one thread at a time.
class GQuadTree : public GCollectable {
 public:
  // box: two corners. A leaf is split when it holds maxCellElements objects, down to maxTreeDepth, and crowded ones down to
  // maxAbsTreeDepth. Cells overlap by eps. dim: 2 or 3. extensionSize: by how much lists grow, -1 for the default.
  GQuadTree(double const (*box)[3], int maxTreeDepth, int maxAbsTreeDepth, int maxCellElements, int dim, double eps,
            bool square, int extensionSize);
  ~GQuadTree() override;
  GQuadTree(GQuadTree const&) = delete;
  GQuadTree& operator=(GQuadTree const&) = delete;

  bool append(GQuadTreeObjBase* object);  // false: it met no cell and was deleted
  // The objects in the cells that the query meets, each once, without deleted ones.
  bool find(GQuadTreeObjBase const& query, GFastArray& out) const;
  // Adds those that no earlier search of the series has found. The caller ends the series with clearMarked.
  void findNext(GQuadTreeObjBase const& query, GFastArray& out) const;
  static void clearMarked(GFastArray const& objects);
  void collect(GFastArray& out) const;  // appends every object, deleted ones too
  void destroy(GQuadTreeObjBase* object);
  void draw() const {}

  void getStats(GQuadTreeStats& stats) const;
  // For a caller that goes on adding and counts: true when the tree takes too much memory. nextMark stays with the caller.
  bool checkForRunAwayMemory(int mark, int& nextMark) const;
  void dumpPerObjectStats() const;
  void reallocByRealSize();  // gives spare room back, once the tree is filled
  void getDomain(double lo[3], double hi[3]) const;
  GQuadTreeNode* getRoot() const { return m_root; }

 private:
  struct Cell {
    double m_box[2][3];
  };

  static constexpr int getCellElementsLimit() { return 512; }
  bool splitIsLegalByDepth() const { return m_depth <= m_maxTreeDepth; }
  void insert(GQuadTreeNode* node, Cell const& cell, GQuadTreeObjBase* object);
  void split(GQuadTreeNode* node, Cell const& cell);
  bool isTooThinToSplit(Cell const& cell) const;
  bool allMeetAll(GFastArray const& objects, Cell const* children, int numChildren) const;
  void getChildCells(Cell const& cell, Cell* children) const;
  void search(GQuadTreeNode const* node, Cell const& cell, GQuadTreeObjBase const& query, GFastArray& out) const;
  void remove(GQuadTreeNode* node, Cell const& cell, GQuadTreeObjBase* object);
  template <class Visit>
  static void forEachNode(GQuadTreeNode* node, Visit const& visit);
  static void addStats(GQuadTreeNode const& node, GQuadTreeStats& stats);
  static bool isMemoryOutOfBounds(GQuadTreeStats const& stats, int mark, int& nextMark);
  void appendTo(GFastArray*& list, GQuadTreeObjBase* object);

  Cell m_domain;
  double m_eps;
  GQuadTreeNode* m_root;
  int32_t m_maxCellElements, m_extensionSize;
  uint32_t m_depth : 6;  // of the node that is being visited by an insertion
  uint32_t m_maxTreeDepth : 6;
  uint32_t m_maxAbsTreeDepth : 6;
  uint32_t m_dim : 4;
  uint32_t m_wasAppended : 1;
};
