/*
 * Feeds a RegionMaker with random shapes and compares the total area of what it resolves with an
 * area found in another way. For rectangles and walls on a grid that is a count of covered cells,
 * for triangles a union made with RegionBooleans. A round begins with start, which replaces the
 * maker, then adds shapes and resolves once more at the end. In between, add and addWall resolve
 * at random, so new shapes also meet regions that are already united.
 */
#include <gtest/gtest.h>

#include <numeric>
#include <random>

#include "regions/loops/SampleLoops.h"
#include "regions/maker/RegionMaker.h"
#include "regions/polygons/RegionBooleans.h"
#include "regions/polygons/RegionSamples.h"

namespace {

// Adds regions in random order and resolves now and then.
class RandomRegionsTest : public testing::Test {
 protected:
  // Both bounds are included.
  int pick(int low, int high) { return std::uniform_int_distribution<>(low, high)(m_random); }

  void start(Plane const& plane = Plane()) { m_maker.emplace(plane); }
  void add(std::vector<UV> const& outline) {
    OwnerArr<CurveLoop> loops;
    loops.append(makeLoop(outline, m_maker->getPlane()));
    // With five ids to choose from, shapes often share an element.
    HostOrLinkElementId const element(ElementId(-1), ElementId(pick(1, 5)));
    ASSERT_EQ(m_maker->addRegion(loops, element, /*keepCurveTypes=*/false, m_counter), ERR_SUCCESS);
    if (pick(0, 3) == 0) resolve();
  }
  void addWall(UV const& from, UV const& to, double halfWidth) {
    HostOrLinkElementId const element(ElementId(-1), ElementId(pick(1, 5)));
    // An open seed of a single line, which gets halfWidth on either side and nothing beyond its
    // ends.
    Owner<CurveLoop> const seed = makeLoop({from, to}, Plane(), /*isOpen=*/true);
    ASSERT_EQ(m_maker->addBubble(*seed, halfWidth, element, m_counter), ERR_SUCCESS);
    if (pick(0, 3) == 0) resolve();
  }
  double resolve() {
    EXPECT_EQ(m_maker->resolveRegions(), ERR_SUCCESS);
    EXPECT_TRUE(m_maker->getFailedBoundaryElems().empty());
    double area = 0;
    for (int i = 0; i < m_maker->numRegions(); ++i) area += getArea(*m_maker->getLoopRegion(i));
    return area;
  }

  std::optional<RegionMaker> m_maker;
  int m_counter = 0;
  // The fixed seed repeats the same sequence in each run, and each test starts it anew.
  std::mt19937 m_random{7};
};

// Which cells of a grid are covered.
struct Cells {
  static constexpr int SIZE = 40;
  bool isCovered[SIZE][SIZE] = {};

  // The upper bounds are excluded, so cover(0, 0, 2, 1) marks two cells.
  void cover(int u0, int v0, int u1, int v1) {
    for (int u = u0; u < u1; ++u) std::fill(isCovered[u] + v0, isCovered[u] + v1, true);
  }
  // A cell has the area 1 and counts once however often it was covered, so this is the area of the
  // union.
  int count() const { return std::accumulate(isCovered[0], isCovered[0] + SIZE * SIZE, 0); }
};

// Shared corners and sides along each other are the rule here.
TEST_F(RandomRegionsTest, RectanglesOnAGrid) {
  for (int round = 0; round < 300; ++round) {
    SCOPED_TRACE(round);
    start();
    Cells cells;
    for (int i = pick(2, 7); i > 0; --i) {
      // The ends are at least one more than the starts, so no rectangle is empty.
      int const u = pick(0, 6), v = pick(0, 6), endU = pick(u + 1, 7), endV = pick(v + 1, 7);
      add(makeOutline(UV(u, v), UV(endU, endV)));
      cells.cover(u, v, endU, endV);
    }
    ASSERT_NEAR(resolve(), cells.count(), 1e-6);
  }
}

// Sides come within the tolerance of each other, some crossing and some not.
TEST_F(RandomRegionsTest, RectanglesThatNearlyFitTheGrid) {
  std::uniform_real_distribution<> shift(-1e-5, 1e-5);
  for (int round = 0; round < 3000; ++round) {
    SCOPED_TRACE(round);
    start(round % 2 ? Plane() : Plane(XYZ(1, 2, 3), XYZ(3, -2, 5)));
    Cells cells;
    for (int i = pick(2, 7); i > 0; --i) {
      int const u = pick(0, 6), v = pick(0, 6), endU = pick(u + 1, 7), endV = pick(v + 1, 7);
      std::vector<UV> outline = makeOutline(UV(u, v), UV(endU, endV));
      for (UV& corner : outline) corner = corner + UV(shift(m_random), shift(m_random));
      add(outline);
      cells.cover(u, v, endU, endV);
    }
    // A side of length 7 that is off by 1e-5 changes the area by 7e-5, hence more slack than for
    // the exact grid.
    ASSERT_NEAR(resolve(), cells.count(), 1e-3);
  }
}

// So many sides within a few tolerances may be refused, but what they enclose doesn't vanish.
TEST_F(RandomRegionsTest, CopiesThatNearlyFitEachOther) {
  std::uniform_real_distribution<> shift(-3e-4, 3e-4);
  for (int round = 0; round < 2; ++round) {
    SCOPED_TRACE(round);
    start();
    for (int i = 0; i < 80; ++i) {
      std::vector<UV> outline = makeOutline(UV(0, 0), UV(9, 5));
      for (UV& corner : outline) corner = corner + UV(shift(m_random), shift(m_random));
      // Goes past add, which might resolve in between and would then demand success.
      OwnerArr<CurveLoop> loops;
      loops.append(makeLoop(outline));
      ASSERT_EQ(m_maker->addRegion(loops, HostOrLinkElementId(), /*keepCurveTypes=*/false, m_counter), ERR_SUCCESS);
    }
    (void)m_maker->resolveRegions();
    ASSERT_GT(m_maker->numRegions(), 0);
  }
}

TEST_F(RandomRegionsTest, WallsOnAGrid) {
  for (int round = 0; round < 300; ++round) {
    SCOPED_TRACE(round);
    start();
    Cells cells;
    for (int i = pick(2, 12); i > 0; --i) {
      // Parallel walls on different lines are at least 5 apart and reach at most 2 + 2 towards
      // each other. The highest coordinate is 25 + 10 = 35, within the 40 cells.
      int const at = 5 * pick(1, 6), from = 5 * pick(1, 5), to = from + 5 * pick(1, 2), half = pick(1, 2);
      if (pick(0, 1)) {
        addWall(UV(at, from), UV(at, to), half);
        cells.cover(at - half, from, at + half, to);
      } else {
        addWall(UV(from, at), UV(to, at), half);
        cells.cover(from, at - half, to, at + half);
      }
    }
    ASSERT_NEAR(resolve(), cells.count(), 1e-6);
  }
}

// The area that each adds to those before it.
double getUnionArea(std::vector<Region> const& regions) {
  double area = 0;
  for (size_t i = 0; i < regions.size(); ++i) {
    Arr<Region> rest;
    rest.append(regions[i]);
    for (size_t before = 0; before < i; ++before) {
      // A difference may fall into several pieces, and each of them still has to lose the
      // remaining earlier regions. For a second copy of a triangle nothing is left, so it adds 0.
      Arr<Region> next;
      for (Region const& region : rest) {
        Arr<Region> pieces;
        EXPECT_EQ(RegionBooleans::getRegionDifference(region, regions[before], pieces), ERR_SUCCESS);
        next.appendAll(pieces);
      }
      rest.swap(next);
    }
    for (Region const& region : rest) area += getArea(region);
  }
  return area;
}

TEST_F(RandomRegionsTest, TrianglesAsThePolygonBooleansHaveThem) {
  for (int round = 0; round < 500; ++round) {
    SCOPED_TRACE(round);
    start();
    std::vector<Region> triangles;
    int const unit = pick(0, 1) ? 100 : 1;  // 1: many common corners
    for (int i = pick(2, 6); i > 0; --i) {
      UV corners[3];
      double twice = 0;
      // Twice the signed area. Corners on a line or nearly so are drawn again until the triangle
      // has an area of at least 0.05.
      while (std::abs(twice) < 0.1) {
        for (UV& corner : corners) corner = UV(pick(0, 6 * unit), pick(0, 6 * unit)) * (1.0 / unit);
        twice = vecCross2d(corners[1] - corners[0], corners[2] - corners[0]);
      }
      // The polygon region gets the corners counterclockwise, the maker gets them clockwise as an
      // outline.
      if (twice < 0) std::swap(corners[1], corners[2]);
      add({corners[0], corners[2], corners[1]});
      triangles.push_back(makeRegion({{corners[0], corners[1], corners[2], corners[0]}}));
    }
    ASSERT_NEAR(resolve(), getUnionArea(triangles), 1e-4);
  }
}

}
