#include "Triangulation/trapezoids/SeidelTriangulation.h"

#include <gtest/gtest.h>

#include <cstring>
#include <limits>

#include "Triangulation/RandomPolygons.h"
#include "Triangulation/TriangulationChecks.h"
#include "basalt/planar/VecArithmetic2d.h"

namespace {

using Loops = std::vector<std::vector<UV>>;

TestPolygon toPolygon(Loops const& loops) {
  TestPolygon polygon;
  for (std::vector<UV> const& loop : loops) {
    polygon.loopSizes.append(static_cast<int>(loop.size()));
    for (UV const& point : loop) polygon.points.append(point);
  }
  return polygon;
}

// Also checks that the points stay as they are.
Err triangulate(TestPolygon const& polygon, bool rotateAndPad, Arr<int[3]>& triangles) {
  Arr<double[2]> points;
  if (!rotateAndPad) points.append(UV(77, 77));
  points.appendAll(polygon.points);
  Arr<double[2]> const before = points;
  SeidelTriangulation triangulation(polygon.loopSizes.size(), polygon.loopSizes, points, rotateAndPad, nullptr);
  Err const err = triangulation.makeTriangulation(triangles, true, nullptr, nullptr, nullptr, nullptr, nullptr);
  EXPECT_EQ(points.size(), before.size());
  for (int i = 0; i < before.size(); ++i) EXPECT_EQ(std::memcmp(points[i], before[i], sizeof(double[2])), 0);
  return err;
}

int getExpectedCount(TestPolygon const& polygon) { return polygon.points.size() + 2 * polygon.holeCount() - 2; }

Loops const SQUARE = {{{0, 0}, {10, 0}, {10, 10}, {0, 10}}};
Loops const SQUARE_WITH_HOLE = {SQUARE[0], {{3, 3}, {3, 7}, {7, 7}, {7, 3}}};

TEST(SeidelTriangulation, FillsRandomPolygons) {
  RandomPolygons polygons(1);
  for (int i = 0; i < 5000; ++i) {
    TestPolygon const polygon = i ? polygons.next() : toPolygon(SQUARE_WITH_HOLE);
    Arr<int[3]> triangles;
    ASSERT_EQ(triangulate(polygon, i % 2, triangles), ERR_SUCCESS) << i;
    ASSERT_EQ(triangles.size(), getExpectedCount(polygon)) << i;
    TriangulationChecker const checker(polygon.points, triangles);
    ASSERT_EQ(checker.findProblem(getLoopEdges(polygon.loopSizes)), "") << i;
  }
}

TEST(SeidelTriangulation, FollowsLongMonotoneChain) {
  TestPolygon polygon = toPolygon({{{0, 1}}});
  for (int i = 0; i < 5000; ++i) polygon.points.append(UV(i, 1e-3 * i * i));
  polygon.loopSizes[0] = 5001;
  for (bool const rotateAndPad : {false, true}) {
    Arr<int[3]> triangles;
    ASSERT_EQ(triangulate(polygon, rotateAndPad, triangles), ERR_SUCCESS);
    EXPECT_EQ(TriangulationChecker(polygon.points, triangles).findProblem(getLoopEdges(polygon.loopSizes)), "");
  }
}

// Openings of a wall touch each other and its border, seldom exactly.
TEST(SeidelTriangulation, FillsPolygonsThatTouchThemselves) {
  struct {
    char const* name;
    Loops loops;
  } const cases[] = {
      {"corner of a hole on a side", {SQUARE[0], {{0, 5}, {3, 7}, {3, 3}}}},
      {"corner of a hole in a corner", {SQUARE[0], {{0, 0}, {1, 3}, {3, 1}}}},
      {"hole along a side", {SQUARE[0], {{3, 0}, {3, 4}, {5, 4}, {5, 0}}}},
      {"holes with a common corner", {SQUARE[0], {{1, 1}, {1, 4}, {4, 4}, {4, 1}}, {{4, 4}, {4, 6}, {6, 6}, {6, 4}}}},
      {"holes side by side", {SQUARE[0], {{1, 1}, {1, 4}, {4, 4}, {4, 1}}, {{4, 2}, {4, 5}, {6, 5}, {6, 2}}}},
      {"two halves joined in a corner", {{{0, 0}, {5, 5}, {10, 0}, {10, 10}, {5, 5}, {0, 10}}}},
      {"outer loop that leads to a hole and back",
       {{{0, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 5}, {3, 5}, {3, 7}, {7, 7}, {7, 3}, {3, 3}, {3, 5}, {0, 5}}}},
      {"repeated points", {{{0, 0}, {0, 0}, {10, 0}, {10, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}}}},
  };
  std::mt19937 random(1);
  for (auto const& [name, loops] : cases) {
    for (int i = 0; i < 50; ++i) {
      TestPolygon polygon = toPolygon(loops);
      std::uniform_real_distribution<> error(-1e-10, 1e-10);
      for (double(&point)[2] : polygon.points) {
        for (double& coordinate : point) coordinate += i ? error(random) : 0;
      }
      Arr<int[3]> triangles;
      ASSERT_EQ(triangulate(polygon, i % 2, triangles), ERR_SUCCESS) << name;
      ASSERT_EQ(triangles.size(), getExpectedCount(polygon)) << name;
      ASSERT_EQ(TriangulationChecker(polygon.points, triangles).getOuterEdges(), getLoopEdges(polygon.loopSizes))
          << name;
      for (int const(&corners)[3] : triangles) {
        UV const a = polygon.points[corners[0] - 1];
        ASSERT_GT(vecCross2d(UV(polygon.points[corners[1] - 1]) - a, UV(polygon.points[corners[2] - 1]) - a), -1e-8)
            << name;
      }
    }
  }
}

TEST(SeidelTriangulation, RefusesWhatIsNoPolygon) {
  double const nan = std::numeric_limits<double>::quiet_NaN();
  for (Loops const& loops :
       {Loops{}, Loops{{{0, 0}, {1, 0}}}, Loops{{{0, 0}, {0, 1}, {1, 0}}}, Loops{{{0, 0}, {1, 1}, {1, 0}, {0, 1}}},
        Loops{{{0, 0}, {1, 0}, {1, nan}}}, Loops{SQUARE[0], {{8, 1}, {8, 4}, {14, 4}}},
        Loops{SQUARE[0], {{1, 1}, {2, 1}, {1, 2}}}, Loops{SQUARE[0], {{11, 1}, {12, 1}, {11, 2}}}}) {
    Arr<int[3]> triangles;
    EXPECT_EQ(triangulate(toPolygon(loops), true, triangles), ERR_TRIANGULATION);
    EXPECT_TRUE(triangles.empty());
  }
  TestPolygon polygon = toPolygon(SQUARE);
  Arr<int[3]> triangles, neighbours;
  polygon.loopSizes[0] = 5;
  EXPECT_EQ(triangulate(polygon, true, triangles), ERR_TRIANGULATION);
  SeidelTriangulation triangulation(1, polygon.loopSizes, polygon.points, true, nullptr);
  EXPECT_EQ(triangulation.makeTriangulation(triangles, false, nullptr, nullptr, &neighbours, nullptr, nullptr),
            ERR_BAD_ARGUMENTS);
}

TEST(SeidelTriangulation, LeavesPointsInsideOut) {
  TestPolygon polygon = toPolygon(SQUARE);
  polygon.points.append(UV(3, 4));
  Arr<int[3]> triangles;
  ASSERT_EQ(triangulate(polygon, true, triangles), ERR_SUCCESS);
  EXPECT_EQ(TriangulationChecker(polygon.points, triangles).findProblem(getLoopEdges(polygon.loopSizes)), "");
}

TEST(SeidelTriangulation, KnowsInside) {
  TestPolygon polygon = toPolygon(SQUARE_WITH_HOLE);
  SeidelTriangulation const triangulation(2, polygon.loopSizes, polygon.points, true, nullptr);
  EXPECT_TRUE(triangulation.isPointInsidePolygon({2, 5}));
  EXPECT_FALSE(triangulation.isPointInsidePolygon({4, 5}));
  EXPECT_FALSE(triangulation.isPointInsidePolygon({5, 11}));
}

}
