/*
 * Triangulates many kinds of regions and checks the triangles, the neighbours, the added points
 * and the errors. A Case keeps the input alive next to the DelaunayTriangulation that works on it:
 * a test builds one, sets limits on its triangulation member, calls make() and then reads the
 * results from the Case. The points serve as both input and output, since refinement adds to them.
 * Random polygons are judged by a TriangulationChecker, while the fixed shapes cover refinement,
 * segments, holes, narrow regions and input that has to fail.
 */
#include "Triangulation/delaunay/DelaunayTriangulation.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <future>
#include <limits>

#include "Triangulation/RandomPolygons.h"
#include "Triangulation/TriangulationChecks.h"
#include "Triangulation/delaunay/DelaunayEdgeIter.h"
#include "basalt/Planar.h"
#include "pictor/curves/FacetCntrl.h"

namespace {

using Segments = std::initializer_list<std::pair<int, int>>;

Arr<double[2]> toPoints(std::initializer_list<UV> items) {
  Arr<double[2]> points;
  for (UV const& item : items) points.append(item);
  return points;
}

Arr<double[2]> const UNIT_SQUARE = toPoints({{0, 0}, {1, 0}, {1, 1}, {0, 1}});
Segments const SQUARE_SIDES = {{0, 1}, {1, 2}, {2, 3}, {3, 0}};

// A triangulation, its input and what came out.
class Case {
 public:
  Case(Arr<double[2]> const& given, Arr<double[2]> const& holePoints, DelaunayEdgeIter* edgeIter)
      : points(given), m_edges(edgeIter), triangulation(points, m_edges, holePoints, true, false, nullptr) {}
  Case(Arr<double[2]> const& given, Segments const& segments, Arr<double[2]> const& holePoints = {})
      : points(given),
        m_segments(toArr(segments)),
        m_edges(new SimpleConstEdgeIter(m_segments)),
        triangulation(points, m_edges, holePoints, true, false, nullptr) {}
  explicit Case(TestPolygon const& polygon)
      : Case(polygon.points, polygon.holePoints, new ContourEdgeIter(polygon.loopSizes)) {}

  // Limits must be set on triangulation before this call. It changes points in place: refinement
  // appends some, and given ones that lie in holes can drop out, so indices may shift. Corners in
  // triangles count from 1, those of segments from 0.
  Err make(bool perturbs = false, FaceFacetingTriangleTester const* tester = nullptr) {
    return triangulation.makeTriangulation(triangles, perturbs, &hasDuplicates, nullptr, &neighbours, tester,
                                           &isIncomplete);
  }

  Arr<double[2]> points;

 private:
  static Arr<std::pair<int, int>> toArr(Segments const& segments) {
    Arr<std::pair<int, int>> pairs;
    for (auto const& segment : segments) pairs.append(segment);
    return pairs;
  }

  // Members are built in the order of their declaration, not in that of the initializer lists. The
  // iterator reads m_segments and the triangulation takes points and m_edges, so these two have to
  // stay between points and triangulation. The list must also live as long as the iterator, which
  // refers to it without a copy.
  Arr<std::pair<int, int>> const m_segments;
  Owner<DelaunayEdgeIter> const m_edges;

 public:
  DelaunayTriangulation triangulation;
  Arr<int[3]> triangles, neighbours;
  bool hasDuplicates = false, isIncomplete = false;
};

// The angle is in degrees. The extent is the greatest length of a side along u and along v. The
// start values are bounds that the first corner can only tighten.
struct Shape {
  double area = 0, smallestAngle = 180, extent[2] = {0, 0};
};

// Goes round the corners and measures the two sides that leave each one. The area is the same from
// all three and positive for counterclockwise triangles. For (0, 0), (1, 0), (0, 1) the cross
// product is 1 each time, which gives an area of 0.5, a smallest angle of 45 and an extent of 1
// both ways.
Shape getShape(Case const& run, int triangle) {
  Shape shape;
  for (int i = 0; i < 3; ++i) {
    // j goes up to 4, so the remainder leads back to the first corners; the - 1 turns a corner
    // into an index of points.
    auto const getCorner = [&](int j) { return UV(run.points[run.triangles[triangle][j % 3] - 1]); };
    UV const side = getCorner(i + 1) - getCorner(i), other = getCorner(i + 2) - getCorner(i);
    shape.area = 0.5 * vecCross2d(side, other);
    shape.smallestAngle = std::min(shape.smallestAngle, vecAngle2d(side, other) * 180 / PI);
    for (int k = 0; k < 2; ++k) shape.extent[k] = std::max(shape.extent[k], std::abs(side[k]));
  }
  return shape;
}

// Whether the edge stands between two triangles or beside one.
bool hasEdge(Case const& run, int a, int b) {
  for (int const(&corners)[3] : run.triangles) {
    // a and b are indices from 0, hence the + 1. Any two corners of a triangle share a side, so it
    // is enough to find both in one triangle.
    if (std::count(corners, corners + 3, a + 1) && std::count(corners, corners + 3, b + 1)) return true;
  }
  return false;
}

TEST(DelaunayTriangulation, FillsRandomPolygons) {
  RandomPolygons polygons(1);
  for (int i = 0; i < 5000; ++i) {
    TestPolygon const polygon = polygons.next();
    Case run(polygon);
    ASSERT_EQ(run.make(), ERR_SUCCESS) << i;
    ASSERT_EQ(run.points.size(), polygon.points.size()) << i;
    // Holds only if every point is on a loop and none was added. A square with a square hole has 8
    // points and 1 hole: 8 + 2 - 2 = 8 triangles.
    ASSERT_EQ(run.triangles.size(), run.points.size() + 2 * polygon.holeCount() - 2) << i;
    std::set<DirectedEdge> const sides = getLoopEdges(polygon.loopSizes);
    TriangulationChecker const checker(run.points, run.triangles);
    ASSERT_EQ(checker.findProblem(sides), "") << i;
    ASSERT_EQ(checker.findProblemOfNeighbours(run.neighbours), "") << i;
    ASSERT_TRUE(checker.isDelaunay(sides)) << i;
  }
}

TEST(DelaunayTriangulation, LeavesHoleOutOfPlanarRegion) {
  Arr<double[2]> const given = toPoints({{0, 0}, {10, 0}, {10, 10}, {0, 10}, {3, 3}, {3, 7}, {7, 7}, {7, 3}});
  Arr<double[2]> points = given;
  Arr<Arr<int>> loops(2);
  // i / 4 puts points 0 to 3 into the outer loop, which runs counterclockwise, and 4 to 7 into the
  // hole, which runs clockwise.
  for (int i = 0; i < 8; ++i) loops[i / 4].append(i);
  Arr<int[3]> triangles, neighbours;
  ASSERT_EQ(DelaunayTriangulation::triangulatePlanarRegion(points, loops, triangles, &neighbours), ERR_SUCCESS);
  EXPECT_EQ(triangles.size(), 8);
  ASSERT_EQ(points.size(), 8);
  for (int i = 0; i < 8; ++i) EXPECT_EQ(UV(points[i]), UV(given[i]));
  TriangulationChecker const checker(points, triangles);
  EXPECT_EQ(checker.findProblem({{0, 1}, {1, 2}, {2, 3}, {3, 0}, {4, 5}, {5, 6}, {6, 7}, {7, 4}}), "");
  EXPECT_EQ(checker.findProblemOfNeighbours(neighbours), "");
}

TEST(DelaunayTriangulation, FindsHolesBySenseOfLoops) {
  // An island in a hole.
  Arr<double[2]> const points =
      toPoints({{0, 0}, {9, 0}, {9, 9}, {0, 9}, {4, 1}, {1, 4.5}, {4, 8}, {3.8, 4}, {3.8, 5}, {3, 4.5}});
  Arr<Arr<int>> loops(3);
  for (int i = 0; i < 10; ++i) loops[i < 4 ? 0 : i < 7 ? 1 : 2].append(i);
  Arr<double[2]> holePoints;
  ASSERT_EQ(DelaunayTriangulation::determineHolePtsForPlanarDomain(loops, points, false, holePoints, false),
            ERR_SUCCESS);
  // The outer loop and the island run counterclockwise. Only the middle loop runs clockwise, so it
  // alone gets a hole point.
  ASSERT_EQ(holePoints.size(), 1);
  for (bool const perturbs : {false, true}) {
    Arr<std::pair<int, int>> const noSegments;
    Case run(points, holePoints, new ContourAndSegmentEdgeIter(loops, noSegments));
    ASSERT_EQ(run.make(perturbs), ERR_SUCCESS);
    // The square with its hole has 7 points and gives 7 + 2 - 2 = 7 triangles; the island adds
    // one.
    EXPECT_EQ(run.triangles.size(), 8);
  }

  EXPECT_EQ(DelaunayTriangulation::determineHolePtsForPlanarDomain(loops, points, true, holePoints, true),
            ERR_BAD_ARGUMENTS);
  // The points end at index 9, so 10 is out of range.
  loops[1][0] = 10;
  EXPECT_EQ(DelaunayTriangulation::determineHolePtsForPlanarDomain(loops, points, false, holePoints, true),
            ERR_BAD_ARGUMENTS);
  // The list held one point from the first call, so a refused call must not leave old results
  // behind.
  EXPECT_TRUE(holePoints.empty());
}

TEST(DelaunayTriangulation, RefinesToLimits) {
  for (bool const perturbs : {false, true}) {
    Case run(UNIT_SQUARE, SQUARE_SIDES);
    run.triangulation.setMaximumArea(0.01);
    run.triangulation.setMinimumAngle(20);
    run.triangulation.setMaximumDeltaU(0.1);
    ASSERT_EQ(run.make(perturbs), ERR_SUCCESS);
    EXPECT_FALSE(run.isIncomplete);
    double area = 0;
    for (int t = 0; t < run.triangles.size(); ++t) {
      Shape const shape = getShape(run, t);
      area += shape.area;
      EXPECT_LE(shape.area, 0.01 + 1e-7);
      EXPECT_GE(shape.smallestAngle, 20 - 1e-4);
      EXPECT_LE(shape.extent[0], 0.1 + 1e-6);
    }
    // The areas are signed, so gaps, overlaps or turned triangles would show in the sum.
    EXPECT_NEAR(area, 1, 1e-12);

    int addedCount = 0;
    for (int i = 0; i < run.points.size(); ++i) {
      UV const point = run.points[i];
      // The least distance to the four sides. The comparison with 0 is exact, so points added on a
      // side of this square must not be off by even a rounding error.
      bool const isOnSide = std::min({point.u, point.v, 1 - point.u, 1 - point.v}) == 0;
      ASSERT_EQ(run.triangulation.isBoundaryPoint(i), isOnSide) << i;
      EXPECT_EQ(run.triangulation.isOriginalBoundaryPoint(i), i < 4) << i;
      int from, to;
      double t;
      ASSERT_EQ(run.triangulation.queryInterpolationData(i, &from, &to, &t),
                isOnSide ? ERR_SUCCESS : ERR_NOT_APPLICABLE);
      if (!isOnSide) continue;
      // from and to are indices of given points, and t is the share of the way between them: 0.25
      // stands for three quarters of from and one quarter of to.
      UV const expected = UV(UNIT_SQUARE[from]) * (1 - t) + UV(UNIT_SQUARE[to]) * t;
      EXPECT_LT(vecDist2d(point, expected), 1e-15) << i;
      addedCount += run.triangulation.isAddedBoundaryPoint(i);
    }
    // A step of at most 0.1 in u cuts the bottom and the top side into 10 pieces or more, which
    // takes at least 9 added points on each. The upright sides have no extent in u and need none
    // for this limit.
    EXPECT_GE(addedCount, 18);
  }
}

TEST(DelaunayTriangulation, KnowsPlacesOnSidesThatLeanByAHair) {
  // The upright sides move by just 3e-9 in u while v goes from 0 to 1. Near u = 1 doubles are
  // about 2e-16 apart, so a place worked out from u would be off by some 1e-7. The check of v to
  // 1e-15 needs it to come from v.
  Case run(toPoints({{0, 0}, {1, 0}, {1 + 3e-9, 1}, {3e-9, 1}}), SQUARE_SIDES);
  run.triangulation.setMaximumArea(0.01);
  ASSERT_EQ(run.make(), ERR_SUCCESS);
  for (int i = 4; i < run.points.size(); ++i) {
    if (!run.triangulation.isBoundaryPoint(i)) continue;
    int from, to;
    double t;
    ASSERT_EQ(run.triangulation.queryInterpolationData(i, &from, &to, &t), ERR_SUCCESS);
    EXPECT_NEAR(run.points[i][1], run.points[from][1] * (1 - t) + run.points[to][1] * t, 1e-15) << i;
  }
}

TEST(DelaunayTriangulation, RefinesRandomPolygons) {
  RandomPolygons polygons(2);
  for (int i = 0; i < 300; ++i) {
    TestPolygon const polygon = polygons.next();
    Case run(polygon);
    run.triangulation.setMinimumAngle(25);
    ASSERT_EQ(run.make(), ERR_SUCCESS) << i;
    TriangulationChecker const checker(run.points, run.triangles);
    // Refinement divides the sides, so the loops of the polygon no longer name the outer edges.
    // They are taken from the triangles, and the comparison of areas below ties them to the input.
    ASSERT_EQ(checker.findProblem(checker.getOuterEdges()), "") << i;
    ASSERT_TRUE(checker.isDelaunay()) << i;
    double const area = getArea(polygon.points, getLoopEdges(polygon.loopSizes));
    ASSERT_NEAR(getArea(run.points, checker.getOuterEdges()), area, 1e-12 * area) << i;
  }
}

TEST(DelaunayTriangulation, KeepsToVertexLimit) {
  // A limit of 0 allows no added point; it doesn't mean unlimited. Running into the limit is no
  // error: make() succeeds and only isIncomplete tells that larger triangles remain.
  for (int const limit : {0, 5}) {
    Case run(UNIT_SQUARE, SQUARE_SIDES);
    run.triangulation.setMaximumArea(0.01);
    run.triangulation.setMaximumVertexNumber(limit);
    ASSERT_EQ(run.make(), ERR_SUCCESS);
    EXPECT_TRUE(run.isIncomplete);
    EXPECT_EQ(run.points.size(), 4 + limit);
  }
}

// Refuses large triangles near the origin.
class CornerTester : public FaceFacetingTriangleTester {
 public:
  Owner<FaceFacetingTriangleTester> copy() const override {
    return Owner<FaceFacetingTriangleTester>(new CornerTester(*this));
  }
  bool triangleIsAcceptable(UV const corners[3]) const override {
    double const area = 0.5 * vecCross2d(corners[1] - corners[0], corners[2] - corners[0]);
    // Small triangles pass anywhere. Without that bound there would be no end, because some
    // triangle always has its corner at the origin, where u + v is 0.
    return area < 0.001 || std::none_of(corners, corners + 3, [](UV const& p) { return p.u + p.v < 0.1; });
  }
};

TEST(DelaunayTriangulation, RefinesWhereTesterAsksForIt) {
  Case run(UNIT_SQUARE, SQUARE_SIDES);
  CornerTester const tester;
  // No limit is set, so the tester alone causes the refinement. The plain square would have two
  // triangles.
  ASSERT_EQ(run.make(false, &tester), ERR_SUCCESS);
  EXPECT_GT(run.triangles.size(), 10);
  for (int const(&corners)[3] : run.triangles) {
    UV const points[3] = {run.points[corners[0] - 1], run.points[corners[1] - 1], run.points[corners[2] - 1]};
    EXPECT_TRUE(tester.triangleIsAcceptable(points));
  }
}

TEST(DelaunayTriangulation, ContainsInnerSegments) {
  Arr<double[2]> points = UNIT_SQUARE;
  points.appendAll(toPoints({{0.25, 0.25}, {0.5, 0.75}}));
  // One diagonal leads through the fifth point and is crossed by the other one.
  Case run(points, {{0, 1}, {1, 2}, {2, 3}, {3, 0}, {0, 2}, {1, 3}});
  ASSERT_EQ(run.make(), ERR_SUCCESS);
  ASSERT_EQ(run.points.size(), 7);
  // The diagonals cross at (0.5, 0.5), which becomes the seventh point. Together with the fifth
  // point it cuts the segment from 0 to 2 into 0-4, 4-6 and 6-2, and the one from 1 to 3 into 1-6
  // and 6-3.
  EXPECT_EQ(UV(run.points[6]), UV(0.5, 0.5));
  for (auto const& [a, b] : Segments{{0, 4}, {4, 6}, {6, 2}, {1, 6}, {6, 3}}) EXPECT_TRUE(hasEdge(run, a, b)) << a << b;
  EXPECT_EQ(TriangulationChecker(run.points, run.triangles).findProblem({{0, 1}, {1, 2}, {2, 3}, {3, 0}}), "");
  // Points added on inner segments count as added boundary points too, though this one is in the
  // middle of the square. The sixth point is given and lies on no segment.
  EXPECT_TRUE(run.triangulation.isAddedBoundaryPoint(6));
  EXPECT_FALSE(run.triangulation.isBoundaryPoint(5));
}

// Rounding puts the ends of such segments to either side of the boundary.
TEST(DelaunayTriangulation, ContainsSegmentsThatEndOnSides) {
  std::mt19937 random(1);
  std::uniform_real_distribution<> coordinate(0, 1);
  for (int i = 0; i < 1000; ++i) {
    Arr<double[2]> points = toPoints({{coordinate(random), 0}, {2, coordinate(random)}, {coordinate(random), 2}});
    for (int side = 0; side < 3; ++side) {
      double const t = coordinate(random);
      // Point 3 + side lies on the side that starts at corner side, up to rounding. So point 3
      // divides the side from 0 to 1, and the edges 0-3 and 3-1 are expected below.
      points.append(UV(points[side]) * (1 - t) + UV(points[(side + 1) % 3]) * t);
    }
    Case run(points, {{0, 1}, {1, 2}, {2, 0}, {3, 4}, {4, 5}, {5, 3}});
    ASSERT_EQ(run.make(i % 2), ERR_SUCCESS) << i;
    // Segments that miss a side by a rounding error must not leave extra crossing points there.
    ASSERT_EQ(run.points.size(), 6) << i;
    for (auto const& [a, b] : Segments{{3, 4}, {4, 5}, {5, 3}, {0, 3}, {3, 1}}) ASSERT_TRUE(hasEdge(run, a, b)) << i;
  }
}

// Lines that nearly touch others would be divided without end.
TEST(DelaunayTriangulation, RefinesBesideLines) {
  double const t = 1 / 3.0;
  struct {
    char const* name;
    std::vector<UV> lines;  // pairs of ends
  } const cases[] = {
      {"from side to side", {{t, 1e-16}, {1, 0.7}}},
      {"all but from corner to corner", {{1e-9, 1e-13}, {1, 1 - 1e-8}}},
      {"along a side", {{0.2, 1e-16}, {0.6, 0}, {0.6, 1e-8}, {0.9, 1e-10}}},
      {"at sharp angles", {{0.1, 0.1}, {0.9, 0.3}, {0.1, 0.2}, {0.9, 0.2}, {0.2, 0.1}, {0.8, 0.3}}},
      {"twice", {{0.1, 0.1}, {0.9, 0.3}, {0.1, 0.1 + 1e-15}, {0.9, 0.3 - 1e-9}, {0.2, 0.4}, {0.9, 0}}},
  };
  for (auto const& [name, lines] : cases) {
    for (bool const perturbs : {false, true}) {
      Arr<double[2]> points = UNIT_SQUARE;
      Arr<std::pair<int, int>> segments;
      for (auto const& side : SQUARE_SIDES) segments.append(side);
      for (UV const& end : lines) points.append(end);
      // Each two points after the corners of the square are the ends of one line: 4 and 5, then 6
      // and 7.
      for (int i = 4; i < points.size(); i += 2) segments.append({i, i + 1});
      Case run(points, {}, new SimpleConstEdgeIter(segments));
      run.triangulation.setMinimumAngle(25);
      ASSERT_EQ(run.make(perturbs), ERR_SUCCESS) << name;
      EXPECT_FALSE(run.isIncomplete) << name;
      // Bounds the work: pieces as short as the gaps, some of them near 1e-16, would take far more
      // points.
      EXPECT_LT(run.points.size(), 300) << name;
      TriangulationChecker const checker(run.points, run.triangles);
      EXPECT_NEAR(getArea(run.points, checker.getOuterEdges()), 1, 1e-6) << name;
    }
  }
}

TEST(DelaunayTriangulation, GivesUpWhatHasNoEnd) {
  // The corner at the origin opens by only about 5 degrees, since 0.009 / 0.1 = 0.09, so no
  // division can reach 45 there. After the error points holds just four entries again.
  Case run(toPoints({{0, 0}, {1, 0}, {0.8, 0.003}, {0.1, 0.009}}), SQUARE_SIDES);
  run.triangulation.setMinimumAngle(45);
  EXPECT_EQ(run.make(), ERR_TRIANGULATION);
  EXPECT_EQ(run.points.size(), 4);
}

// Rounding puts the pieces of these sides on the wrong side of the points beside them.
TEST(DelaunayTriangulation, GivesUpAmongTurnedTriangles) {
  // The last three points lie on the long sides up to rounding: for the sixth, 0.5 + 2.76 * 1.1 /
  // 6.9 = 0.94. The sides have to be divided at them.
  Case rectangle(toPoints({{1.7, 0.5},
                           {8.6, 1.6},
                           {8.379999999999999, 2.9800000000000004},
                           {1.48, 1.8800000000000001},
                           {2.8599999999999994, 2.1},
                           {4.46, 0.94000000000000006},
                           {5.84, 1.1600000000000001}}),
                 SQUARE_SIDES);
  rectangle.triangulation.setMaximumArea(0.3);
  rectangle.triangulation.setMinimumAngle(20);
  EXPECT_EQ(rectangle.make(), ERR_TRIANGULATION);
}

// Pieces as short as it is wide would be too many.
TEST(DelaunayTriangulation, KeepsLongSidesOfNarrowWedges) {
  struct {
    double width;
    int mostTriangles;
  } const cases[] = {{1e-6, 100}, {1e-3, 1000}};
  // At a width of 1e-6, a side of length 100 would need 1e8 pieces as short as that. The limit of
  // 10 in u asks for about ten, and the bounds on the triangles leave room for little more.
  for (auto const& [width, mostTriangles] : cases) {
    Case wedge(toPoints({{0, 0}, {100, 0}, {60, 10 * width}, {0, width}}), SQUARE_SIDES);
    wedge.triangulation.setMaximumDeltaU(10);
    ASSERT_EQ(wedge.make(), ERR_SUCCESS) << width;
    EXPECT_LT(wedge.triangles.size(), mostTriangles) << width;
    for (int t = 0; t < wedge.triangles.size(); ++t) EXPECT_LE(getShape(wedge, t).extent[0], 10) << width;
  }
}

// 4e-7 wide: rounding finds its corners too close to its sides, however short these are cut.
TEST(DelaunayTriangulation, KeepsToStepsFarFromOrigin) {
  Case sliver(toPoints({{32.093904922214534, 0.8866853545010883},
                        {32.093904922214548, 0.8865336675884107},
                        {32.093904922214563, 0.8863819806757329},
                        {32.093905361353727, 0.8865336675884106}}),
              SQUARE_SIDES);
  // The long side covers about 3.03e-4 in v, so it takes at least 691 steps of this size. The
  // comparison below allows no tolerance: each triangle has to keep to the limit exactly.
  double const step = 4.3913917773070523e-07;
  sliver.triangulation.setMaximumDeltaV(step);
  ASSERT_EQ(sliver.make(), ERR_SUCCESS);
  for (int t = 0; t < sliver.triangles.size(); ++t) ASSERT_LE(getShape(sliver, t).extent[1], step) << t;
}

// The sixth point repeats the first one and stays. The fifth lies in a hole: the next ones move up, unless an added point
// takes its place.
TEST(DelaunayTriangulation, LeavesOutPointsInHoles) {
  Arr<double[2]> const points = toPoints({{0, 0}, {9, 0}, {9, 9}, {0, 9}, {4, 4}, {0, 0}, {3, 3}, {6, 3}, {3, 6}});
  for (bool const refines : {false, true}) {
    // The outer loop starts at point 5 and ends at point 0. It closes only because the two have
    // the same place, so duplicates must be treated as one point here.
    Case run(points, {{5, 1}, {1, 2}, {2, 3}, {3, 0}, {6, 7}, {7, 8}, {8, 6}}, toPoints({{4, 4}}));
    if (refines) run.triangulation.setMinimumAngle(20);
    ASSERT_EQ(run.make(), ERR_SUCCESS);
    EXPECT_TRUE(run.hasDuplicates);
    // Without refinement point 4 drops out and 5 to 8 become 4 to 7. With it an added point fills
    // the gap and the indices stay.
    int const shift = refines ? 0 : 1;
    if (refines) {
      EXPECT_GT(run.points.size(), 9);
      EXPECT_NE(UV(run.points[4]), UV(points[4]));
    } else {
      EXPECT_EQ(run.points.size(), 8);
    }
    for (int i = 5; i < 9; ++i) EXPECT_EQ(UV(run.points[i - shift]), UV(points[i])) << i;
    crs::Set<int> duplicates;
    EXPECT_EQ(run.triangulation.findDuplicateVertexIndices(duplicates), ERR_SUCCESS);
    // The first point and its repetition, which is index 4 after the shift and 5 without it.
    EXPECT_EQ(duplicates, (crs::Set<int>{0, 5 - shift}));
    EXPECT_EQ(TriangulationChecker(run.points, run.triangles).findProblemOfNeighbours(run.neighbours), "");
  }
}

// Points on a circle leave the choice of the diagonals, along which roofs crease, to the order of the cuts.
TEST(DelaunayTriangulation, ChoosesDiagonalsOfCocircularPoints) {
  Case square(UNIT_SQUARE, SQUARE_SIDES);
  ASSERT_EQ(square.make(), ERR_SUCCESS);
  // All four corners lie on one circle, so both diagonals satisfy the Delaunay condition. The test
  // pins the one chosen, because a change to the order of the cuts could swap it without any other
  // check failing.
  EXPECT_TRUE(hasEdge(square, 1, 3));

  Case rectangles(toPoints({{0, 0}, {1, 0}, {2, 0}, {2, 1}, {1, 1}, {0, 1}}),
                  {{0, 1}, {1, 2}, {2, 3}, {3, 4}, {4, 5}, {5, 0}});
  ASSERT_EQ(rectangles.make(), ERR_SUCCESS);
  EXPECT_TRUE(hasEdge(rectangles, 1, 5));
  EXPECT_TRUE(hasEdge(rectangles, 2, 4));
}

// Sides that nearly touch stay apart, also where a refinement can't part them.
TEST(DelaunayTriangulation, KeepsNarrowDomains) {
  struct {
    char const* name;
    Arr<double[2]> points;
    double area;
  } const cases[] = {
      {"strip", toPoints({{0, 0}, {1, 0}, {1, 1e-7}, {0, 1e-7}}), 1e-7},
      {"flat triangle", toPoints({{0, 0}, {100, 0}, {50, 1e-7}}), 5e-6},
  };
  for (auto const& [name, points, area] : cases) {
    // 0 leaves the smallest angle unset. An angle of 20 would call for pieces about as short as
    // the strip is wide, some 1e7 of them, so that limit has to give way for the bound on the
    // triangles to hold.
    for (double const minAngle : {0, 20}) {
      TestPolygon polygon{points, {}, {}};
      polygon.loopSizes.append(points.size());
      Case run(polygon);
      if (minAngle > 0) run.triangulation.setMinimumAngle(minAngle);
      run.triangulation.setMaximumDeltaU(points[1][0] / 10);
      ASSERT_EQ(run.make(), ERR_SUCCESS) << name;
      EXPECT_LT(run.triangles.size(), 100) << name;
      TriangulationChecker const checker(run.points, run.triangles);
      EXPECT_NEAR(getArea(run.points, checker.getOuterEdges()), area, 1e-6 * area) << name;
      for (int t = 0; t < run.triangles.size(); ++t) EXPECT_LE(getShape(run, t).extent[0], points[1][0] / 10) << name;
    }
  }
}

TEST(DelaunayTriangulation, AddsAnyNumberOfPoints) {
  Case run(UNIT_SQUARE, SQUARE_SIDES);
  run.triangulation.setMaximumArea(1e-6);
  ASSERT_EQ(run.make(), ERR_SUCCESS);
  EXPECT_FALSE(run.isIncomplete);
  // An area of 1 in triangles of at most 1e-6 takes a million of them, and a triangulation has
  // fewer than two triangles for each point.
  EXPECT_GT(run.points.size(), 500000);
}

// A point inside has edges to all of the first side. It goes out again because it is too near to another one.
TEST(DelaunayTriangulation, ClosesStarsOfAnySize) {
  // The bottom side gets 4001 points. The triangle over the top side has its third corner among
  // them and thus an area of 0.5, which is above the limit of 0.3 and makes the refinement try a
  // point inside.
  constexpr int NUM_PIECES = 4000;
  TestPolygon polygon;
  for (int i = 0; i < NUM_PIECES; ++i) polygon.points.append(UV(double(i) / NUM_PIECES, 0));
  polygon.points.appendAll(toPoints({{1, 0}, {1, 1}, {0, 1}}));
  polygon.loopSizes.append(polygon.points.size());
  Case run(polygon);
  run.triangulation.setMaximumArea(0.3);
  EXPECT_EQ(run.make(), ERR_SUCCESS);
}

TEST(DelaunayTriangulation, RefusesWhatHasNoTriangles) {
  double const nan = std::numeric_limits<double>::quiet_NaN();
  // In turn: too few points, points on one line, one place four times, a coordinate that is not a
  // number, and one so large that the others vanish beside it. The segments below name four points
  // even where fewer are given.
  for (Arr<double[2]> const& points :
       {toPoints({{0, 0}, {1, 0}}), toPoints({{0, 0}, {1, 0}, {2, 0}, {3, 0}}),
        toPoints({{1, 1}, {1, 1}, {1, 1}, {1, 1}}), toPoints({{0, 0}, {1, 0}, {1, nan}, {0, 1}}),
        toPoints({{1, 1e100}, {0, 1}, {0, 0}})}) {
    Case run(points, {{0, 1}, {1, 2}, {2, 3}, {3, 0}});
    run.triangulation.setMaximumArea(0.1);
    EXPECT_EQ(run.make(), ERR_TRIANGULATION);
    // A failed run has to leave the given points in place, without any that were added on the way.
    EXPECT_EQ(run.points.size(), points.size());
    EXPECT_EQ(UV(run.points[0]), UV(points[0]));
  }
}

TEST(DelaunayTriangulation, RunsOnSeveralThreads) {
  // Each call makes its own RandomPolygons(3) and so goes through the same polygons. Any
  // difference between the results would come from state that the threads share. An error ends the
  // work with an empty list.
  auto const work = [] {
    RandomPolygons polygons(3);
    Arr<int> corners;
    for (int i = 0; i < 100; ++i) {
      Case run(polygons.next());
      run.triangulation.setMinimumAngle(20);
      if (run.make()) return Arr<int>();
      for (int const(&triangle)[3] : run.triangles) corners.append(triangle[0]);
    }
    return corners;
  };
  std::future<Arr<int>> results[4];
  // The async policy makes each task start on its own thread; a deferred one would wait for get()
  // and run after the others.
  for (std::future<Arr<int>>& result : results) result = std::async(std::launch::async, work);
  Arr<int> const expected = work();
  // If all runs failed, the empty lists would be equal and the comparison would pass.
  ASSERT_FALSE(expected.empty());
  for (std::future<Arr<int>>& result : results) {
    Arr<int> const found = result.get();
    // With both ends given, lists of different lengths count as unequal.
    EXPECT_TRUE(std::equal(found.begin(), found.end(), expected.begin(), expected.end()));
  }
}

}
