/*
 * Sorts objects into a tree of cells, four children to a node in 2D and eight in 3D, and finds
 * those that meet a query. Objects and queries answer through intersect whether they meet a cell
 * and whether they cover it; a covering object is listed at that node, others sink to the leaves.
 * One object can thus be in many lists, so searching and collecting mark what they have taken and
 * clear the marks at the end. Because the marks are in the objects, two searches must not run at
 * the same time, although the methods are const.
 */
#include "VHLR/quadtree/GQuadTree.h"

#include <algorithm>
#include <map>

#include "VHLR/quadtree/GQuadTreeObjBase.h"
#include "basalt/Debug.h"
#include "basalt/Host.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "GQuadTree";

static GQuadTreeObjBase* objectAt(GFastArray const& list, int i) { return static_cast<GQuadTreeObjBase*>(list[i]); }

// The lists go but the objects stay: an object may be listed by several nodes, so ~GQuadTree
// deletes them itself.
GQuadTreeNode::~GQuadTreeNode() {
  for (int i = 0; m_children && i < numChildren(); ++i) delete m_children[i];
  delete[] m_children;
  delete m_covering;
  delete m_objects;
}

// Limits what the caller asks for: the depths to 12, and an extension size outside 1 to 255
// becomes 256. With square set, each axis gets the longest side, so a box of 10 by 4 becomes 10 by
// 10. An axis longer than 2 * eps then grows by eps at both ends.
GQuadTree::GQuadTree(double const (*box)[3], int maxTreeDepth, int maxAbsTreeDepth, int maxCellElements, int dim,
                     double eps, bool square, int extensionSize)
    : m_domain{},
      m_eps(eps),
      m_root(nullptr),
      m_maxCellElements(std::min(maxCellElements, getCellElementsLimit())),
      m_extensionSize(extensionSize >= 1 && extensionSize <= 255 ? extensionSize : 256),
      m_depth(0),
      m_maxTreeDepth(std::min({maxTreeDepth, maxAbsTreeDepth, 12})),
      m_maxAbsTreeDepth(std::min(maxAbsTreeDepth, 12)),
      m_dim(dim == 3 ? 3 : 2),
      m_wasAppended(0) {
  m_root = new GQuadTreeNode(m_dim == 3 ? 8 : 4);
  A_REQUIRE(dim == 2 || dim == 3);
  double side = 0;
  for (int c = 0; c < dim; ++c) side = std::max(side, box[1][c] - box[0][c]);
  for (int c = 0; c < dim; ++c) {
    double lo = box[0][c], hi = square ? lo + side : box[1][c];
    if (hi - lo > 2 * eps) lo -= eps, hi += eps;
    m_domain.m_box[0][c] = lo;
    m_domain.m_box[1][c] = hi;
  }
}

GQuadTree::~GQuadTree() {
  // There may be hundreds of thousands, which growing by small steps would copy over and over.
  GFastArray objects(/*capacity=*/256, /*growthStep=*/8192);
  // The objects are gathered while the nodes that list them still exist. During crash protection
  // they are not deleted, only the nodes are.
  if (!SystemHooks::inMiddleOfCrashProtection()) collect(objects);
  delete m_root;
  objects.clear2();
}

void GQuadTree::getDomain(double lo[3], double hi[3]) const {
  std::copy_n(m_domain.m_box[0], 3, lo);
  std::copy_n(m_domain.m_box[1], 3, hi);
}

// Cells

// Child k has the upper half in x and in y where the tables say so; the second four have the upper half in z.
void GQuadTree::getChildCells(Cell const& cell, Cell* children) const {
  static constexpr int IS_UPPER[2][4] = {{0, 1, 0, 1}, {0, 1, 1, 0}};
  int const numChildren = m_dim == 3 ? 8 : 4;
  std::fill_n(children, numChildren, Cell{});
  for (int c = 0; c < int(m_dim); ++c) {
    double const lo = cell.m_box[0][c], hi = cell.m_box[1][c];
    // Both halves reach over the middle by eps, so an object on the border is found from either
    // side: 0 to 8 with an eps of 0.5 gives 0 to 4.5 and 3.5 to 8. An eps of half the length or
    // more is dropped, as the halves would be no smaller than the cell.
    double const half = (hi - lo) / 2, middle = lo + half, overlap = m_eps < half ? m_eps : 0;
    for (int k = 0; k < numChildren; ++k) {
      bool const isUpper = c == 2 ? k >= 4 : IS_UPPER[c][k % 4];
      children[k].m_box[0][c] = isUpper ? middle - overlap : lo;
      children[k].m_box[1][c] = isUpper ? hi : middle + overlap;
    }
  }
}

// At least two of the axes must be long enough to be halved.
bool GQuadTree::isTooThinToSplit(Cell const& cell) const {
  int count = 0;
  for (int c = 0; c < int(m_dim); ++c) count += cell.m_box[1][c] - cell.m_box[0][c] >= 10 * m_eps;
  return count < 2;
}

// Filling

bool GQuadTree::append(GQuadTreeObjBase* object) {
  // The tree takes over the object in either case: one that finds no cell is deleted below, and
  // after a result of false the caller must not use the pointer.
  m_depth = 0;
  m_wasAppended = 0;
  insert(m_root, m_domain, object);
  if (!m_wasAppended) delete object;
  return m_wasAppended;
}

void GQuadTree::appendTo(GFastArray*& list, GQuadTreeObjBase* object) {
  if (!list) list = new GFastArray(17, m_extensionSize);
  list->appendOne(object);
  m_wasAppended = 1;
}

void GQuadTree::insert(GQuadTreeNode* node, Cell const& cell, GQuadTreeObjBase* object) {
  bool covers = false;
  if (!object->intersect(m_dim, cell.m_box, &covers)) return;
  // Counts the cells from the root down to this one, which split compares with the limits. It is
  // taken back on the way out, so that siblings see the same depth.
  ++m_depth;
  object->cellCounter(1);
  if (covers) {
    appendTo(node->m_covering, object);
  } else if (node->m_children) {
    Cell children[8];
    getChildCells(cell, children);
    for (int i = node->numChildren() - 1; i >= 0; --i) insert(node->m_children[i], children[i], object);
  } else {
    appendTo(node->m_objects, object);
    if (node->m_objects->size() >= m_maxCellElements) split(node, cell);
  }
  --m_depth;
}

// Then a split would only copy the list.
bool GQuadTree::allMeetAll(GFastArray const& objects, Cell const* children, int numChildren) const {
  for (int k = numChildren - 1; k >= 0; --k)
    for (int i = objects.size() - 1; i >= 0; --i) {
      bool covers = false;
      if (objectAt(objects, i)->intersect(m_dim, children[k].m_box, &covers)) continue;
      objectAt(objects, i)->cellCounter(-1);
      return false;
    }
  return true;
}

void GQuadTree::split(GQuadTreeNode* node, Cell const& cell) {
  if (node->m_flags & GQuadTreeNode::NO_SPLIT) return;
  if (isTooThinToSplit(cell)) {
    node->m_flags |= GQuadTreeNode::NO_SPLIT;
    return;
  }
  // A refusal because of depth sets no NO_SPLIT, unlike the others: the list may still grow to
  // getCellElementsLimit(), and then a split is allowed as far as m_maxAbsTreeDepth.
  bool const isCrowded = node->m_objects->size() >= getCellElementsLimit();
  if (!splitIsLegalByDepth() && !(isCrowded && m_depth < m_maxAbsTreeDepth)) return;

  Cell children[8];
  getChildCells(cell, children);
  int const numChildren = node->numChildren();
  if (allMeetAll(*node->m_objects, children, numChildren)) {
    node->m_flags |= GQuadTreeNode::NO_SPLIT;
    return;
  }
  node->m_children = new GQuadTreeNode*[numChildren]();
  // insert may split a new child in turn, with m_depth still counting this node. Objects that
  // cover the whole cell stay in m_covering and are not passed down.
  for (int k = numChildren - 1; k >= 0; --k) {
    node->m_children[k] = new GQuadTreeNode(numChildren);
    for (int i = node->m_objects->size() - 1; i >= 0; --i)
      insert(node->m_children[k], children[k], objectAt(*node->m_objects, i));
  }
  delete std::exchange(node->m_objects, nullptr);
}

// Searching

bool GQuadTree::find(GQuadTreeObjBase const& query, GFastArray& out) const {
  out.clear();
  findNext(query, out);
  clearMarked(out);
  return !out.isEmpty();
}

// Leaves what it found marked, so that further calls with the same list add only new objects. The
// caller ends the series with clearMarked, or later searches would skip these objects.
void GQuadTree::findNext(GQuadTreeObjBase const& query, GFastArray& out) const { search(m_root, m_domain, query, out); }

void GQuadTree::clearMarked(GFastArray const& objects) {
  for (int i = 0; i < objects.size(); ++i) objectAt(objects, i)->setMarked(false);
}

static void takeUnmarked(GFastArray const* list, bool deletedToo, GFastArray& out) {
  for (int i = list ? list->size() - 1 : -1; i >= 0; --i) {
    GQuadTreeObjBase* const object = objectAt(*list, i);
    if (object->isMarked() || (!deletedToo && object->isDeleted())) continue;
    object->setMarked(true);
    out.appendOne(object);
  }
}

void GQuadTree::search(GQuadTreeNode const* node, Cell const& cell, GQuadTreeObjBase const& query,
                       GFastArray& out) const {
  bool covers = false;
  if (!query.intersect(m_dim, cell.m_box, &covers)) return;
  takeUnmarked(node->m_covering, /*deletedToo=*/false, out);
  if (!node->m_children) return takeUnmarked(node->m_objects, /*deletedToo=*/false, out);
  Cell children[8];
  getChildCells(cell, children);
  for (int i = node->numChildren() - 1; i >= 0; --i) search(node->m_children[i], children[i], query, out);
}

// Each node before its children, which come from the last to the first.
template <class Visit>
void GQuadTree::forEachNode(GQuadTreeNode* node, Visit const& visit) {
  visit(*node);
  for (int i = node->m_children ? node->numChildren() - 1 : -1; i >= 0; --i) forEachNode(node->m_children[i], visit);
}

// Takes objects flagged as deleted too, since the destructor has to free them. Objects must come
// in unmarked, or they are left out.
void GQuadTree::collect(GFastArray& out) const {
  int const first = out.size();
  forEachNode(m_root, [&](GQuadTreeNode const& node) {
    takeUnmarked(node.m_covering, /*deletedToo=*/true, out);
    takeUnmarked(node.m_objects, /*deletedToo=*/true, out);
  });
  for (int i = first; i < out.size(); ++i) objectAt(out, i)->setMarked(false);
}

// Emptying

void GQuadTree::destroy(GQuadTreeObjBase* object) {
  remove(m_root, m_domain, object);
  delete object;
}

// Retraces insert by the same intersect test, so the object must still give the answers it gave
// when it was appended, or a list keeps its pointer. Emptied cells are not merged again.
void GQuadTree::remove(GQuadTreeNode* node, Cell const& cell, GQuadTreeObjBase* object) {
  bool covers = false;
  if (!object->intersect(m_dim, cell.m_box, &covers)) return;
  if (node->m_covering) node->m_covering->remove(object);
  if (node->m_objects) node->m_objects->remove(object);
  if (!node->m_children) return;
  Cell children[8];
  getChildCells(cell, children);
  for (int i = node->numChildren() - 1; i >= 0; --i) remove(node->m_children[i], children[i], object);
}

void GQuadTree::reallocByRealSize() {
  auto const trim = [](GFastArray*& list) {
    // appendTo creates the list anew if an object arrives later.
    if (list && list->isEmpty()) delete std::exchange(list, nullptr);
    if (list) list->reallocByRealSize();
  };
  forEachNode(m_root, [&](GQuadTreeNode& node) {
    trim(node.m_covering);
    trim(node.m_objects);
  });
}

// Memory

void GQuadTree::addStats(GQuadTreeNode const& node, GQuadTreeStats& stats) {
  constexpr int32_t CARRY = 1'000'000'000, LIMIT = 1'500'000'000;
  // An estimate: a leaf with 10 objects and no covering list counts 36 + 28 + 80 = 144 bytes. The
  // 64 below is the same 36 + 28 for the covering list.
  int32_t bytes = 36;
  if (node.m_covering) bytes = 64 + 8 * node.m_covering->size();
  if (node.m_objects) bytes += 28 + 8 * node.m_objects->size();
  if (node.m_children) bytes += 8 * node.numChildren();
  for (int i = node.m_children ? node.numChildren() - 1 : -1; i >= 0; --i) addStats(*node.m_children[i], stats);

  for (GFastArray const* list : {node.m_covering, node.m_objects})
    if (list) stats.m_largestList = std::max(stats.m_largestList, list->size());
  if (!node.m_covering && !node.m_objects) ++stats.m_numEmptyNodes;
  stats.m_bytes += bytes;
  // The full total is m_numCarries billions plus m_bytes, which keeps the sum within 32 bits.
  if (stats.m_bytes > LIMIT) {
    ++stats.m_numCarries;
    stats.m_bytes -= CARRY;
  }
  ++stats.m_numNodes;
}

void GQuadTree::getStats(GQuadTreeStats& stats) const { addStats(*m_root, stats); }

bool GQuadTree::checkForRunAwayMemory(int mark, int& nextMark) const {
  // A mark below 1 starts afresh. Later calls walk the tree only once mark has reached nextMark,
  // which the caller has to keep between calls.
  if (mark < 1) {
    nextMark = 3000;
    return false;
  }
  if (mark < nextMark) return false;
  GQuadTreeStats stats;
  getStats(stats);
  return isMemoryOutOfBounds(stats, mark, nextMark);
}

bool GQuadTree::isMemoryOutOfBounds(GQuadTreeStats const& stats, int mark, int& nextMark) {
  constexpr int32_t ENOUGH = 1'200'000'000;
  int32_t const bytes = stats.m_bytes;
  if (bytes < 1) return false;
  if (stats.m_numCarries > 1 || (stats.m_numCarries == 1 && bytes > 1'000'000'000) || bytes > 2'000'000'000 ||
      (bytes > ENOUGH && bytes / mark > 200'000))
    return true;
  int const room = ENOUGH / bytes;  // how often the tree may still grow by its size
  // The fuller the tree, the sooner the next count: 100 million bytes leave a room of 12 and 3000
  // marks, 300 million a room of 4 and 1200 marks, and more than 1.2 billion only 150.
  nextMark = mark + (room >= 10 ? 3000 : room < 1 ? 150 : 300 * room);
  return false;
}

void GQuadTree::dumpPerObjectStats() const {
  // Counts the lists of each object, then the objects for each such count: five objects in one
  // cell and three in four cells print a line with 5 and 1, then one with 3 and 4.
  std::map<GCollectable const*, int> cellsOfObjects;
  forEachNode(m_root, [&](GQuadTreeNode const& node) {
    for (GFastArray const* list : {node.m_covering, node.m_objects})
      for (int i = 0; list && i < list->size(); ++i) ++cellsOfObjects[list->get(i)];
  });
  std::map<int, int> objectsByCells;
  for (auto const& [object, cells] : cellsOfObjects) ++objectsByCells[cells];
  for (auto const& [cells, objects] : objectsByCells)
    stdOut().printf("%d objects duplicated in %d cells\n", objects, cells);
  stdOut().flush();
}
