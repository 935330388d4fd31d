/*
 * Triangulates polygons with holes and checks the triangles by their properties, and for a few
 * shapes row by row. Loops become a TestPolygon, triangulate runs the class on it and sees that
 * the input stays untouched, and findProblem puts the first thing wrong into words, or returns an
 * empty string. Outer loops run counter-clockwise and holes clockwise. Corner numbers in triangles
 * count from 1, so corner c is found at points[c - 1] once the placeholder is gone.
 */
#include "Triangulation/trapezoids/SeidelTriangulation.h"

#include <gtest/gtest.h>
#include <cstring>

#include <array>
#include <limits>

#include "Triangulation/RandomPolygons.h"
#include "Triangulation/TriangulationChecks.h"
#include "basalt/planar/VecArithmetic2d.h"

namespace {

using Loops = std::vector<std::vector<UV>>;

// Puts the loops one after the other, outer loop first, and checks nothing, so the tests can also
// build what is no polygon.
TestPolygon toPolygon(Loops const& loops) {
  TestPolygon polygon;
  for (std::vector<UV> const& loop : loops) {
    polygon.loopSizes.append(static_cast<int>(loop.size()));
    for (UV const& point : loop) polygon.points.append(point);
  }
  return polygon;
}

struct Result {
  Err err;
  Arr<int[3]> triangles;
  Arr<double[2]> points;  // without the placeholder
};

// Both flags go to the class as they are. The points come back with the result because findProblem
// needs them in the same numbering for both ways of calling.
Result triangulate(TestPolygon const& polygon, bool rotateAndPad, bool applyPerturbation) {
  Arr<double[2]> points;
  // Corner numbers start at 1, so without padding the caller has to fill place 0.
  if (!rotateAndPad) points.append(UV(77, 77));
  points.appendAll(polygon.points);
  Arr<double[2]> const before = points;
  SeidelTriangulation triangulation(polygon.loopSizes.size(), polygon.loopSizes, points, rotateAndPad, nullptr);
  Result result;
  result.err =
      triangulation.makeTriangulation(result.triangles, applyPerturbation, nullptr, nullptr, nullptr, nullptr, nullptr);
  EXPECT_EQ(points.size(), before.size());
  // Compared as bytes because one test passes a NaN, which is not equal to itself.
  for (int i = 0; i < before.size(); ++i) EXPECT_EQ(std::memcmp(points[i], before[i], sizeof(double[2])), 0);
  if (!rotateAndPad) points.remove(0);
  result.points = points;
  return result;
}

// The triangles cover just the inside, but for triangles without area.
std::string findProblem(TestPolygon const& polygon, Result const& result) {
  if (result.err) return "no triangles";
  int const numCorners = static_cast<int>(getLoopEdges(polygon.loopSizes).size());
  // Each hole adds two triangles to the usual corners minus two. The square with a hole has 8
  // corners, so 8 + 2 - 2 = 8 triangles.
  if (result.triangles.size() != numCorners + 2 * polygon.holeCount() - 2) return "wrong number of triangles";
  for (int const(&corners)[3] : result.triangles) {
    UV const a = result.points[corners[0] - 1], b = result.points[corners[1] - 1], c = result.points[corners[2] - 1];
    // Written as a negation so that a NaN counts as a problem too. The small allowance lets
    // through triangles that rounding has tipped over a little.
    if (!(vecCross2d(b - a, c - a) > -1e-8)) return "a triangle turned over";
  }
  // Number and direction alone would also pass triangles that reach outside or leave a gap, so the
  // outer edges have to be those of the loops.
  bool const endsAtLoops =
      TriangulationChecker(result.points, result.triangles).getOuterEdges() == getLoopEdges(polygon.loopSizes);
  return endsAtLoops ? "" : "not all of the boundary, or more than that";
}

Loops const SQUARE = {{{0, 0}, {10, 0}, {10, 10}, {0, 10}}};
// Copies the outer loop from SQUARE, so it has to stay below it: globals of one file are set up
// from top to bottom.
Loops const SQUARE_WITH_HOLE = {SQUARE[0], {{3, 3}, {3, 7}, {7, 7}, {7, 3}}};

// Roofs crease along these diagonals.
TEST(SeidelTriangulation, ChoosesDiagonals) {
  using Rows = std::vector<std::array<int, 3>>;
  struct {
    char const* name;
    Loops loops;
    // The rows are compared in order and from their first corner. In these cases both ways give
    // the same triangles, for example {4, 2, 3} and {2, 3, 4} in the notched square; just the
    // order and the first corners differ.
    Rows unturned, turned;
  } const cases[] = {
      {"trapezium", {{{1, 0}, {3, 0}, {4, 2}, {0, 2}}}, {{4, 2, 3}, {4, 1, 2}}, {{4, 1, 2}, {4, 2, 3}}},
      {"notched square",
       {{{0, 0}, {4, 0}, {4, 4}, {2, 1}, {0, 4}}},
       {{4, 2, 3}, {1, 2, 4}, {1, 4, 5}},
       {{2, 3, 4}, {2, 4, 1}, {4, 5, 1}}},
      {"square with a hole",
       SQUARE_WITH_HOLE,
       {{3, 4, 7}, {3, 7, 8}, {8, 5, 2}, {3, 8, 2}, {1, 2, 5}, {1, 5, 6}, {6, 7, 4}, {1, 6, 4}},
       {{2, 3, 8}, {2, 8, 5}, {5, 6, 1}, {2, 5, 1}, {4, 1, 6}, {4, 6, 7}, {7, 8, 3}, {4, 7, 3}}},
  };
  for (auto const& [name, loops, unturned, turned] : cases) {
    for (bool const rotateAndPad : {false, true}) {
      Result const result = triangulate(toPolygon(loops), rotateAndPad, false);
      Rows rows;
      for (int const(&row)[3] : result.triangles) rows.push_back({row[0], row[1], row[2]});
      EXPECT_EQ(rows, rotateAndPad ? turned : unturned) << name;
    }
  }
}

TEST(SeidelTriangulation, FillsRandomPolygons) {
  RandomPolygons polygons(1);
  for (int i = 0; i < 5000; ++i) {
    // The lowest two bits of i choose the flags, so four polygons in a row meet all four
    // combinations. The seed is fixed, and the i in the message leads back to the polygon.
    TestPolygon const polygon = i ? polygons.next() : toPolygon(SQUARE_WITH_HOLE);
    ASSERT_EQ(findProblem(polygon, triangulate(polygon, i & 1, i & 2)), "") << i;
  }
}

// Between points in line, which rounding moves off it. On a curved surface such a triangle would stand on its side.
TEST(SeidelTriangulation, AvoidsFlatTriangles) {
  for (int width = 1; width < 50; ++width) {
    UV const corners[] = {{0, 0}, {0.1 * width, 1.6}, {0, 3}};
    std::vector<UV> outline;
    for (int i : {0, 1})
      for (int j = 0; j < 7; ++j) outline.push_back(corners[i] + (corners[i + 1] - corners[i]) * (j / 7.0));
    outline.push_back(corners[2]);
    Result const result = triangulate(toPolygon({outline}), /*rotateAndPad=*/false, /*applyPerturbation=*/false);
    ASSERT_EQ(result.err, ERR_SUCCESS);
    for (int const(&corners)[3] : result.triangles) {
      UV const a = result.points[corners[0] - 1], b = result.points[corners[1] - 1], c = result.points[corners[2] - 1];
      // Stricter than findProblem, which lets flat triangles pass: each one here needs a positive
      // area well above rounding.
      EXPECT_GT(vecCross2d(b - a, c - a), 1e-9);
    }
  }
}

TEST(SeidelTriangulation, FollowsLongMonotoneChain) {
  // Starts with a loop of one point. The parabola is added to the points directly, so the size of
  // the loop has to be put right by hand below.
  TestPolygon polygon = toPolygon({{{0, 1}}});
  for (int i = 0; i < 5000; ++i) polygon.points.append(UV(i, 1e-3 * i * i));
  polygon.loopSizes[0] = 5001;
  for (bool const rotateAndPad : {false, true}) {
    EXPECT_EQ(findProblem(polygon, triangulate(polygon, rotateAndPad, false)), "");
  }
}

// Openings of a wall touch each other and its border, seldom exactly.
TEST(SeidelTriangulation, FillsPolygonsThatTouchThemselves) {
  // Points that coincide still count one by one: the last case has 8 corners and needs 6
  // triangles, though some of them have no area.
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
  // One generator serves all cases, so a case put in between changes the errors of those after it.
  std::mt19937 random(1);
  for (auto const& [name, loops] : cases) {
    for (int i = 0; i < 50; ++i) {
      TestPolygon polygon = toPolygon(loops);
      std::uniform_real_distribution<> error(-1e-10, 1e-10);
      for (double(&point)[2] : polygon.points) {
        // The first round keeps the points exact, with both flags off. Later ones move each
        // coordinate by up to 1e-10, which over a length of 10 changes a cross product by less
        // than the 1e-8 that findProblem allows.
        for (double& coordinate : point) coordinate += i ? error(random) : 0;
      }
      ASSERT_EQ(findProblem(polygon, triangulate(polygon, i & 1, i & 2)), "") << name << " " << i;
    }
  }
}

TEST(SeidelTriangulation, RefusesWhatIsNoPolygon) {
  double const nan = std::numeric_limits<double>::quiet_NaN();
  // In turn: nothing, two points, a clockwise outer loop, one that crosses itself, a NaN, a hole
  // that leaves the square, a hole that runs counter-clockwise, and a loop outside the square.
  for (Loops const& loops :
       {Loops{}, Loops{{{0, 0}, {1, 0}}}, Loops{{{0, 0}, {0, 1}, {1, 0}}}, Loops{{{0, 0}, {1, 1}, {1, 0}, {0, 1}}},
        Loops{{{0, 0}, {1, 0}, {1, nan}}}, Loops{SQUARE[0], {{8, 1}, {8, 4}, {14, 4}}},
        Loops{SQUARE[0], {{1, 1}, {2, 1}, {1, 2}}}, Loops{SQUARE[0], {{11, 1}, {12, 1}, {11, 2}}}}) {
    // The perturbation is off for the empty polygon, which would otherwise fail with the other
    // error checked below.
    Result const result = triangulate(toPolygon(loops), true, !loops.empty());
    EXPECT_EQ(result.err, ERR_TRIANGULATION);
    EXPECT_TRUE(result.triangles.empty());
  }
  EXPECT_EQ(triangulate(toPolygon({}), true, true).err, ERR_FAILURE);  // nothing to centre the perturbation

  TestPolygon polygon = toPolygon(SQUARE);
  // Claims one point more than there is; this must be refused and not read past the end.
  polygon.loopSizes[0] = 5;
  EXPECT_EQ(triangulate(polygon, true, false).err, ERR_TRIANGULATION);
  SeidelTriangulation triangulation(1, polygon.loopSizes, polygon.points, true, nullptr);
  Arr<int[3]> triangles, neighbours;
  // The neighbours are asked for while the outputs beside them are null. That is answered before
  // the wrong loop size, which gave ERR_TRIANGULATION above.
  EXPECT_EQ(triangulation.makeTriangulation(triangles, false, nullptr, nullptr, &neighbours, nullptr, nullptr),
            ERR_BAD_ARGUMENTS);
}

TEST(SeidelTriangulation, LeavesPointsInsideOut) {
  TestPolygon polygon = toPolygon(SQUARE);
  // Point 5 belongs to no loop. Two triangles are still expected, where using it as a corner would
  // take four.
  polygon.points.append(UV(3, 4));
  EXPECT_EQ(findProblem(polygon, triangulate(polygon, true, true)), "");
}

TEST(SeidelTriangulation, KnowsInside) {
  TestPolygon polygon = toPolygon(SQUARE_WITH_HOLE);
  SeidelTriangulation triangulation(2, polygon.loopSizes, polygon.points, true, nullptr);
  Arr<int[3]> triangles;
  ASSERT_EQ(triangulation.makeTriangulation(triangles, false, nullptr, nullptr, nullptr, nullptr, nullptr),
            ERR_SUCCESS);
  // Asked after the triangulation has succeeded. The hole reaches from 3 to 7 both ways, so (2, 5)
  // lies beside it, (4, 5) in it and (5, 11) above the square.
  EXPECT_TRUE(triangulation.isPointInsidePolygon({2, 5}));
  EXPECT_FALSE(triangulation.isPointInsidePolygon({4, 5}));
  EXPECT_FALSE(triangulation.isPointInsidePolygon({5, 11}));
}

}
