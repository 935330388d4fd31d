/*
 * Checks how a quad tree stores, finds, splits and frees its objects, and the pointer array that
 * it hands results back in. A point type that counts its living instances shows who deletes what:
 * the tree owns the objects appended to it, while the array deletes them only through clear2 and
 * remove2. The count is shared by the tests, so each must bring it back to 0.
 */
#include "VHLR/quadtree/GQuadTree.h"

#include <gtest/gtest.h>

#include <memory>
#include <random>
#include <set>

#include "VHLR/quadtree/GQuadTreePoints.h"

namespace {

double const SQUARE[2][3] = {{0, 0, 0}, {100, 100, 100}};

struct CountedPoint : GQuadTreePoint3D {
  static inline int s_alive = 0;
  explicit CountedPoint(XYZ const& p) : GQuadTreePoint3D(p) { ++s_alive; }
  ~CountedPoint() override { --s_alive; }
};

// The tree's answer and the array must agree, and an object that lies in several cells may be
// listed only once.
std::set<GCollectable*> find(GQuadTree const& tree, XYZ const& lo, XYZ const& hi) {
  GFastArray found;
  bool const any = tree.find(GQuadTreeBox3D(lo, hi, nullptr), found);
  std::set<GCollectable*> out(found.elements(), found.elements() + found.size());
  EXPECT_EQ(any, !out.empty());
  EXPECT_EQ(int(out.size()), found.size());  // each once
  return out;
}

TEST(GQuadTreeTest, FindsWhatLiesInABoxInPlaneAndSpace) {
  for (int const dim : {2, 3}) {
    // The fixed seed keeps runs alike. Compilers may order the calls within an argument list
    // differently, but the checks hold for whatever points come out.
    std::mt19937 random(7);
    std::uniform_real_distribution<double> place(-5, 105), size(0, 40);
    GQuadTree tree(SQUARE, 8, 12, 16, dim, 1e-9, /*square=*/true, -1);
    std::vector<CountedPoint*> points;
    for (int i = 0; i < 3000; ++i) {
      XYZ const pnt(place(random), place(random), place(random));
      bool inside = true;
      for (int c = 0; c < dim; ++c) inside = inside && pnt[c] >= 0 && pnt[c] <= 100;
      auto* object = new CountedPoint(pnt);
      // A point outside is refused and deleted by the tree, so it must not be touched afterwards.
      // In the plane z is ignored, and any height is accepted.
      EXPECT_EQ(tree.append(object), inside);
      if (inside) points.push_back(object);
    }
    EXPECT_EQ(CountedPoint::s_alive, int(points.size()));
    for (int i = 0; i < 50; ++i) {
      XYZ const lo(place(random), place(random), place(random));
      XYZ const hi = lo + XYZ(size(random), size(random), size(random));
      auto const found = find(tree, lo, hi);
      for (CountedPoint* point : points) {
        XYZ const pnt = point->getXYZ();
        bool inside = true;
        for (int c = 0; c < dim; ++c) inside = inside && pnt[c] >= lo[c] && pnt[c] <= hi[c];
        // find may also give objects near the box, as it works by cells. So the test asks that
        // nothing inside is missed and, below, that less than half of the points come back.
        if (inside) EXPECT_TRUE(found.count(point));
      }
      EXPECT_LT(found.size(), points.size() / 2);
    }

    // A marked object is no longer found but stays in the tree, and collect still gives it.
    // destroy takes the object out and deletes it, so the last search lacks both points.
    points[0]->setDeleted(true);
    EXPECT_FALSE(find(tree, {0, 0, 0}, {100, 100, 100}).count(points[0]));
    GFastArray all;
    tree.reallocByRealSize();
    tree.collect(all);
    EXPECT_EQ(all.size(), int(points.size()));
    tree.destroy(points[1]);
    EXPECT_EQ(CountedPoint::s_alive, int(points.size()) - 1);
    EXPECT_EQ(find(tree, {0, 0, 0}, {100, 100, 100}).size(), points.size() - 2);
  }
  EXPECT_EQ(CountedPoint::s_alive, 0);
}

TEST(GQuadTreeTest, SplitsOnlyWhereItHelps) {
  auto const countNodes = [](GQuadTree const& tree) {
    GQuadTreeStats stats;
    tree.getStats(stats);
    return stats.m_numNodes;
  };
  struct Case {
    char const* name;
    double height;
    int count, maxTreeDepth, nodes;
  };
  // All points in one corner: each split makes four cells, of which one is crowded.
  for (Case const& c : {Case{"below the limit", 100, 15, 3, 1},
                        {"as deep as allowed", 100, 16, 3, 13},
                        {"crowded", 100, 512, 3, 17},
                        {"too thin", 1e-9, 100, 3, 1}}) {
    double const box[2][3] = {{0, 0, 0}, {100, c.height, 0}};
    GQuadTree tree(box, c.maxTreeDepth, 5, 16, 2, 1e-9, /*square=*/false, -1);
    for (int i = 0; i < c.count; ++i) tree.append(new GQuadTreePoint3D(XYZ(0, 0, 0)));
    EXPECT_EQ(countNodes(tree), c.nodes) << c.name;
  }
  GQuadTree tree(SQUARE, 8, 12, 4, 2, 1e-9, true, -1);
  // The centre touches all four quarters, so a split would put the 20 points into each of them and
  // gain nothing, though the limit is 4.
  for (int i = 0; i < 20; ++i) tree.append(new GQuadTreePoint3D(XYZ(50, 50, 0)));  // meet all children
  EXPECT_EQ(countNodes(tree), 1);
  tree.append(new GQuadTreeBox3D(XYZ(-1, -1, 0), XYZ(101, 101, 0), nullptr));  // covers the root
  // The undivided root gives all it has, even for a small box far from the points.
  EXPECT_EQ(find(tree, {90, 90, 0}, {91, 91, 0}).size(), 21u);
}

TEST(GQuadTreeTest, MemoryIsLookedAtNowAndThen) {
  GQuadTree tree(SQUARE, 8, 12, 4, 2, 1e-9, true, -1);
  tree.append(new GQuadTreePoint3D(XYZ(50, 50, 0)));
  int next = 0;
  struct {
    int mark, next;
  } const cases[] = {{0, 3000}, {2999, 3000}, {3000, 6000}, {7000, 10000}};
  // next carries over from case to case, so their order matters. Below it nothing changes; from it
  // on, it becomes mark + 3000.
  for (auto const& c : cases) {
    EXPECT_FALSE(tree.checkForRunAwayMemory(c.mark, next));
    EXPECT_EQ(next, c.next);
  }
}

TEST(GFastArrayTest, MovesTheLastElementIntoTheHole) {
  GFastArray array(2, 3);
  std::vector<std::unique_ptr<CountedPoint>> points;
  for (int i = 0; i < 6; ++i) {
    points.push_back(std::make_unique<CountedPoint>(XYZ(i, 0, 0)));
    array.appendOne(points[i].get());
  }
  // The order is not kept: 0 1 2 3 4 5 becomes 0 5 2 3 4. Removing the same object again does
  // nothing.
  array.remove(points[1].get());
  array.remove(points[1].get());
  EXPECT_EQ(array.size(), 5);
  EXPECT_EQ(array[1], points[5].get());
  // The array is its own source here, so growing must not lose the elements still to be copied.
  // Index 6 is index 1 of the second half.
  array.concat(array);
  EXPECT_EQ(array.size(), 10);
  EXPECT_EQ(array[6], points[5].get());
  GFastArray copy(0, 0);
  copy.appendOne(points[2].get());
  copy.assign(array);
  copy.extend(20);
  EXPECT_EQ(copy.size(), 30);
  EXPECT_EQ(copy[6], points[5].get());
  // clear only forgets the pointers. The points still belong to the vector, and clear2 would
  // delete them a first time too early.
  array.clear();

  array.appendOne(new CountedPoint(XYZ()));
  array.remove2(new CountedPoint(XYZ()));  // not in it, yet deleted
  // Six points in the vector and the one appended. clear2 then deletes the latter.
  EXPECT_EQ(CountedPoint::s_alive, 7);
  array.clear2();
  EXPECT_EQ(CountedPoint::s_alive, 6);
}

}
