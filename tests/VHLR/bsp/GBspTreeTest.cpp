/*
 * Tests the tree that halves a drawing into cells, so that a walk meets just the objects near a
 * line or a face. Insertion puts an object into each leaf it reaches and splits leaves that grow
 * too full; a walk passes the objects of the leaves it reaches to a processor until that answers
 * true. The tests compare the leaves with a plain check of each face, pin the depths at which
 * splitting stops, and compare walks from the root with walks from a branch. The tree keeps plain
 * pointers, so the owners of the objects stand beside it in the tests.
 */
#include "VHLR/bsp/GBspTree.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "VHLR/bsp/GBspTreeVhlr.h"
#include "VHLR/bsp/SampleDrawing.h"
#include "basalt/diagnostics/Reports.h"

namespace {

Outline makeBox2d(double size) { return Outline(XYZ(), XYZ(size, size, 0)); }

// The list still belongs to the tree. A Leaf is good until the next insertion, which may split its
// node and move the objects on.
struct Leaf {
  GBspTreeCell m_cell;
  int m_depth;
  Arr<GBspTreeObj*> const* m_objects;
};

// Nodes and cells go down in step, each child cell being derived from that of its parent. The low
// side comes first, and the root counts as depth 0.
void collectLeaves(GBspTreeNode const& node, GBspTreeCell const& cell, int depth, std::vector<Leaf>& leaves) {
  if (node.isLeaf()) return leaves.push_back({cell, depth, &node.m_objects});
  for (int side : {0, 1}) collectLeaves(node.getChild(side), cell.getChild(side), depth + 1, leaves);
}

std::vector<Leaf> getLeaves(GBspTree const& tree) {
  std::vector<Leaf> leaves;
  collectLeaves(tree.getRoot(), tree.getRootCell(), 0, leaves);
  return leaves;
}

TEST(GBspTreeTest, FacesKnowWhichCellsTheyReach) {
  RefPtr<GPolymeshAttrVhlr> const attr = makePolymeshAttr(makeElementAttr().get());
  GBspTreeCell const cell(0, 0, 4, 2);  // halved at x = 2
  // The two answers are independent: overlap looks at the real outline, while the sides just say
  // which half of the cell the face could touch. The third face overlaps the cell with its box,
  // but its slanted edge is already at y = 8.2 where x = 0, far above the corner (0, 2), so it is
  // missed and still gets a side. Touching a border or a corner counts as reaching.
  struct {
    std::vector<XYZ> corners;
    int overlap, sides;
  } const cases[] = {
      {{{1, 1, 0}, {2, 1, 0}, {1, 1.5, 0}}, CELL_REACHED, SPLIT_BOTH},    // touches the line
      {{{-9, -9, 0}, {20, -9, 0}, {5, 30, 0}}, CELL_INSIDE, SPLIT_BOTH},  // round it
      {{{-9, 1, 0}, {1, 9, 0}, {-9, 9, 0}}, CELL_MISSED, SPLIT_LOW},      // past a corner, with a box that overlaps
      {{{4, 2, 0}, {9, 2, 0}, {9, 9, 0}}, CELL_REACHED, SPLIT_HIGH},      // at a corner
      {{{-1, -1, 0}, {5, -1, 0}, {5, 1, 0}, {-1, 1, 0}}, CELL_REACHED, SPLIT_BOTH},
      {{{-1, -1, 0}, {5, -1, 0}, {5, 3, 0}, {-1, 3, 0}, {-1, -1, 0}, {5, -1, 0}, {5, 3, 0}, {-1, 3, 0}},
       CELL_MISSED,
       SPLIT_BOTH},  // winds twice
  };
  for (auto const& c : cases) {
    Owner<GConvexVhlr> const face = makeConvex(attr.get(), c.corners);
    EXPECT_EQ(face->overlapCell(cell), c.overlap) << &c - cases;
    EXPECT_EQ(face->getSplitSides(cell), c.sides) << &c - cases;
  }
}

// Every leaf holds exactly the faces that reach it, in the order of their insertion, and is as small as it has to be.
TEST(GBspTreeTest, LeavesListTheFacesThatReachThem) {
  std::mt19937 random(5);
  std::uniform_real_distribution<double> place(0, 100), size(-8, 8);
  RefPtr<GPolymeshAttrVhlr> const attr = makePolymeshAttr(makeElementAttr().get());
  GBspTree tree(makeBox2d(100), 16, 48, 2, float(PAGE_EPS));
  OwnerArr<GTriangleVhlr> faces;
  for (int i = 0; i < 2000; ++i) {
    XYZ const a(place(random), place(random), 0);
    faces.append(
        makeTriangle(attr.get(), {a, a + XYZ(size(random), size(random), 0), a + XYZ(size(random), size(random), 0)}));
    tree.insert(faces[i]);
  }
  std::vector<Leaf> const leaves = getLeaves(tree);
  // Each face lies in at least one leaf, and 2000 faces at no more than 48 to a leaf need at least
  // 42 leaves. A smaller number would mean that faces were lost.
  EXPECT_GT(leaves.size(), 40);
  for (Leaf const& leaf : leaves) {
    EXPECT_LE(leaf.m_objects->size(), 48);
    std::vector<GBspTreeObj*> expected;
    for (int i = 0; i < faces.size(); ++i)
      if (faces[i]->overlapCell(leaf.m_cell) != CELL_MISSED) expected.push_back(faces[i]);
    EXPECT_TRUE(std::equal(leaf.m_objects->begin(), leaf.m_objects->end(), expected.begin(), expected.end()));
  }
}

// Points at one place: each new one splits their leaf once. Only deep leaves stay overfull, and are tried again now and then.
TEST(GBspTreeTest, DeepLeavesGrowUntilTheyAreOverfull) {
  RefPtr<GLineAttrVhlr> const attr = makeLineAttr(makeElementAttr().get());
  // A leaf holds 48 objects. The 49th point makes the first split and each further one goes one
  // level deeper, so 64 points reach depth 16. From there on splitting is put off: 191 points
  // change nothing, and the next levels come at 192 = 4 * 48 and 240 = 5 * 48. A smallest cell
  // size of 2 forbids those late splits, because after 16 halvings of a box of 100 at least one
  // side is 0.39 or less.
  struct {
    int numPoints;
    float minCellSize;
    int expectedDepth;
  } const cases[] = {{48, 0, 0},   {49, 0, 1},   {64, 0, 16},  {191, 0, 16},
                     {192, 0, 17}, {239, 0, 17}, {240, 0, 18}, {240, 2, 16}};
  for (auto const& c : cases) {
    GBspTree tree(makeBox2d(100), 16, 48, c.minCellSize, float(PAGE_EPS));
    OwnerArr<GPointVhlr> points;
    for (int i = 0; i < c.numPoints; ++i) {
      points.append(new GPointVhlr(attr.get(), XYZ(0.001, 0.001, 0)));
      tree.insert(points[i]);
    }
    int deepest = 0;
    for (Leaf const& leaf : getLeaves(tree))
      if (!leaf.m_objects->empty()) deepest = std::max(deepest, leaf.m_depth);
    EXPECT_EQ(deepest, c.expectedDepth) << c.numPoints;
  }
}

TEST(GBspTreeTest, AWalkCanBeEnded) {
  struct Finder : GBspTreeProcessor {
    GBspTreeObj* m_wanted;
    int m_numSeen = 0;
    bool processObject(GBspTreeObj* obj, GBspTreeCell const&) override {
      ++m_numSeen;
      return obj == m_wanted;
    }
  };
  RefPtr<GPolymeshAttrVhlr> const attr = makePolymeshAttr(makeElementAttr().get());
  RefPtr<GLineAttrVhlr> const lineAttr = makeLineAttr(makeElementAttr().get());
  // With room for one object in a leaf, the second face forces a split at x = 50, which gives each
  // face a leaf of its own.
  GBspTree tree(makeBox2d(100), 16, 1, 1, float(PAGE_EPS));
  Owner<GQuadVhlr> const faces[] = {makeRectangle(attr.get(), {1, 1}, {2, 2}, 0),
                                    makeRectangle(attr.get(), {90, 1}, {91, 2}, 0)};
  for (Owner<GQuadVhlr> const& face : faces) tree.insert(face.get());

  GLineVhlr const left(lineAttr.get(), XYZ(0, 1, 0), XYZ(49, 1, 0), 0, 1);
  GLineVhlr const whole(lineAttr.get(), XYZ(0, 1, 0), XYZ(100, 1, 0), 0, 1);
  Finder finder;
  finder.m_wanted = faces[1].get();
  EXPECT_FALSE(tree.visit(finder, left));
  EXPECT_TRUE(tree.visit(finder, whole));
  finder.m_wanted = faces[0].get();
  EXPECT_TRUE(tree.visit(finder, whole));
  // The counter runs on over the three walks. The left line meets one face, the whole line meets
  // both before it finds the second, and the last walk ends at the first face without going on to
  // the other half.
  EXPECT_EQ(finder.m_numSeen, 1 + 2 + 1);
}

// Also for boxes that end on the borders of cells: those lie in the neighbours too.
TEST(GBspTreeTest, AWalkMayStartInTheBranchOfItsBox) {
  struct Collector : GBspTreeProcessor {
    std::vector<GBspTreeObj*> m_seen;
    bool processObject(GBspTreeObj* obj, GBspTreeCell const&) override {
      m_seen.push_back(obj);
      return false;
    }
  };
  std::mt19937 random(7);
  // Whole numbers in a box of 64 often fall right on the borders of cells, which are at 32, 16 and
  // so on. A size of 0 is wanted too: it gives lines that are a single point.
  std::uniform_int_distribution<int> place(0, 64), size(0, 4);
  RefPtr<GLineAttrVhlr> const attr = makeLineAttr(makeElementAttr().get());
  GBspTree tree(makeBox2d(64), 16, 4, 0.5f, /*epsilon=*/0);
  GBspTreeCursor cursor(tree);
  OwnerArr<GLineVhlr> lines;
  int numBranches = 0;
  for (int i = 0; i < 1000; ++i) {
    XYZ const from(place(random), place(random), 0), to = from + XYZ(size(random), size(random), 0);
    lines.append(new GLineVhlr(attr.get(), from, to, 0, 1));
    // The cursor is moved anew in each round and the branch is used for this round alone, since
    // the insertion at its end may split the leaf below it.
    GBspTreeBranch const& branch = cursor.moveTo(Outline(from, to));
    numBranches += branch.m_depth > 0;
    Collector all, inBranch;
    tree.visit(all, *lines[i]);
    GBspTree::visit(inBranch, *lines[i], branch);
    // Both walks have to report the same objects in the same order, not just the same set.
    EXPECT_EQ(inBranch.m_seen, all.m_seen);
    tree.insert(lines[i], branch);
  }
  // A branch at depth 0 is the root, where both walks are the same and prove nothing. More than
  // half of the rounds have to start deeper.
  EXPECT_GT(numBranches, 500);
}

TEST(GBspTreeTest, FacesSeenEdgeOnStayOut) {
  RefPtr<GPolymeshAttrVhlr> const attr = makePolymeshAttr(makeElementAttr().get());
  GBspTreeVhlr tree(nullptr, makeBox2d(100), true);
  // The corners share y = 1, so the face has no area on the page. It dies at the end of this
  // statement, which is possible because the tree doesn't keep it.
  tree.insert(makeConvex(attr.get(), {{1, 1, 0}, {9, 1, 0}, {9, 1, 5}}).get());
  EXPECT_TRUE(tree.getRoot().m_objects.empty());
}

// Fragments of fragments still answer for the face, and widen the depths of the viewport as faces do.
TEST(GBspTreeTest, FragmentsShowTheirFace) {
  RefPtr<GViewportAttrVhlr> const viewport = makeViewportAttr();
  RefPtr<GPolymeshAttrVhlr> const attr = makePolymeshAttr(makeElementAttr(viewport.get()).get());
  Owner<GConvexVhlr> const face = makeConvex(attr.get(), {{0, 0, 1}, {8, 0, 9}, {8, 8, 9}, {0, 8, 1}});
  Arr<double[3]> corners;
  // The face lies in the plane z = x + 1, but the last corner doesn't: it would be at 3. So the
  // depth of 4 at x = 3 can only come from the face, and the -5 shows that the corners of
  // fragments widen the range.
  for (XYZ const& corner : {XYZ(1, 1, 2), XYZ(2, 1, 3), XYZ(2, 2, -5)}) corners.append(corner);
  Owner<GPolygonVhlr> first(new GPolygonVhlr(1, corners, {}, *face, false));
  GPolygonVhlr const second(2, corners, {}, *first, false);
  // The second fragment was made from the first and outlives it, so it must refer to the face
  // itself.
  first.reset();
  EXPECT_EQ(second.getAttr(), attr.get());
  EXPECT_DOUBLE_EQ(second.getDepthAt(XYZ(3, 5, 0)), 4);
  EXPECT_EQ(viewport->m_minZ, -5);
  EXPECT_EQ(viewport->m_maxZ, 9);

  DbgReportCapture const reports;
  EXPECT_EQ(second.overlapCell(GBspTreeCell(0, 0, 1, 1)), 0);
  EXPECT_EQ(reports.count("The method is not implemented."), 1);
}

}
