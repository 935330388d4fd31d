/*
 * Exercises planar helpers on cases whose answers can be worked out by hand: sectors, lines
 * against lines, boxes, circles and ellipses, polygons, point sets and intervals. Many tests keep
 * a table of inputs with expected answers and call the function under test once per row. The test
 * for inner points relies on the order in which the polygon builder returns the two senses. The
 * self-intersection test takes the line intersection as its yardstick, so a change there can show
 * up in both.
 */
#include "basalt/Planar.h"

#include <gtest/gtest.h>

#include <random>

#include "basalt/geometry/UV.h"

namespace {

UV atAngle(double angle) { return {std::cos(angle), std::sin(angle)}; }

TEST(Lines2d, sectorRunsCounterClockwiseFromFirstToSecond) {
  double const tol = 0.01;
  struct Case {
    // Angles in radians. Counterclockwise from 1 to 0 leads over 2, so 2 is inside that sector and
    // 0.5 is not. Equal sides span the full turn, and a vector near both sides counts as along the
    // first.
    double first, second, tested;
    VecBetweenType expected;
  };
  for (auto const& [first, second, tested, expected] : {
           Case{0, 1, 0.5, VBT_INSIDE},
           Case{0, 1, 2, VBT_OUTSIDE},
           Case{1, 0, 0.5, VBT_OUTSIDE},
           Case{1, 0, 2, VBT_INSIDE},
           Case{6, 1, 0, VBT_INSIDE},  // over the x axis
           Case{0, 1, -0.005, VBT_ALONG_FIRST},
           Case{0, 1, 1.005, VBT_ALONG_SECOND},
           Case{0, 0.005, 0.004, VBT_ALONG_FIRST},  // near both
           Case{2, 2, 2, VBT_ALONG_FIRST},
           Case{2, 2, 1, VBT_INSIDE},  // a full turn
           Case{2, 2, 5, VBT_INSIDE},
       }) {
    EXPECT_EQ(vecBetween2d(atAngle(first), atAngle(second) * 7, atAngle(tested) * 0.1, tol), expected)
        << first << ' ' << second << ' ' << tested;
  }
  // Parameters stretched a hundred times along u: the bisector in space leans far to v.
  double const metric[2][2] = {{1e4, 0}, {0, 1}};
  EXPECT_EQ(vecBetween2d(UV(1, 0), UV(1, 100), UV(1, 0.5), tol, nullptr), VBT_INSIDE);
  // With the metric, (1, 0.5) measures 100 by 0.5, an angle of 0.005 to the first vector and so
  // within the tolerance. Without it the angle is about 0.46.
  EXPECT_EQ(vecBetween2d(UV(1, 0), UV(1, 100), UV(1, 0.5), tol, metric), VBT_ALONG_FIRST);
}

TEST(Lines2d, boundedLines) {
  // The second metric makes lengths along v ten times as long, so a gap of 0.05 becomes 0.5 and
  // exceeds the tolerance of 0.1.
  double const slanted[2][2] = {{1, 0.5}, {0.5, 1}}, stretched[2][2] = {{1, 0}, {0, 100}};
  struct Case {
    char const* name;
    UV a0, a1, b0, b1;
    CurveIntersectionType expected;
    // For a point, the parameters on a and on b. For an overlap, the two ends on a and then the
    // same two ends on b, which fall when b runs against a: b from u = 6 to 1 over a from 0 to 4
    // gives 0.25, 1 and 1, 0.4.
    double at[4];
    double const (*metric)[2] = nullptr;
  };
  for (auto const& [name, a0, a1, b0, b1, expected, at, metric] : {
           Case{"crossing", {0, 0}, {4, 0}, {1, -1}, {1, 3}, CIT_POINT, {0.25, 0.25}},
           Case{"crossing, slanted metric", {0, 0}, {4, 0}, {1, -1}, {1, 3}, CIT_POINT, {0.25, 0.25}, slanted},
           Case{"touching within the tolerance", {0, 0}, {4, 0}, {1, 0.05}, {1, 3}, CIT_POINT, {0.25, 0}},
           Case{"the same, too far in space", {0, 0}, {4, 0}, {1, 0.05}, {1, 3}, CIT_NONE, {}, stretched},
           Case{"apart", {0, 0}, {4, 0}, {1, 0.2}, {1, 3}, CIT_NONE, {}},
           Case{"end to end", {0, 0}, {4, 0}, {4.05, 0}, {9, 0}, CIT_POINT, {1, 0}},
           Case{"parallel apart", {0, 0}, {4, 0}, {0, 1}, {4, 1}, CIT_NONE, {}},
           Case{"apart on one line", {0, 0}, {0.5, 0.9}, {2.5, 4.5}, {3.5, 6.3}, CIT_NONE, {}},
           Case{"overlap", {0, 0}, {4, 0}, {6, 0.05}, {1, 0.05}, CIT_OVERLAP, {0.25, 1, 1, 0.4}},
           Case{"inside", {0, 0}, {4, 0}, {1, 0}, {2, 0}, CIT_OVERLAP, {0.25, 0.5, 0, 1}},
           Case{"a point on a line", {0, 0}, {4, 0}, {1, 0}, {1, 0}, CIT_POINT, {0.25, 0}},
           Case{"not finite", {0, 0}, {4, 0}, {1, 0}, {1, INFINITY}, CIT_FAILURE, {}},
       }) {
    SCOPED_TRACE(name);
    double found[4] = {}, overlap[4] = {};
    EXPECT_EQ(boundLinesIntersect2d(a0, a1, b0, b1, 0.1, metric, &found[0], &found[1], overlap), expected);
    if (expected == CIT_OVERLAP) std::copy(overlap, overlap + 4, found);
    for (int i = 0; i < 4; ++i) EXPECT_NEAR(found[i], at[i], 1e-12) << i;
  }

  // A long line crossed at a tiny angle is still crossed in a point.
  double ta = 0, tb = 0;
  // The second line rises from -1e-4 to 3e-4 and so crosses at a quarter of its length. The slope
  // is only 4e-7, but the ends lie much further apart than the tolerance, so this must not pass
  // for parallel.
  EXPECT_EQ(boundLinesIntersect2d(UV(0, 0), UV(1000, 0), UV(0, -1e-4), UV(1000, 3e-4), 1e-9, nullptr, &ta, &tb),
            CIT_POINT);
  EXPECT_NEAR(ta, 0.25, 1e-9);

  // The tolerance acts on the parameters here, not on lengths: u = 4.2 is 0.2 beyond the end but
  // only 0.05 as a parameter, while 4.5 gives 1.125 and is refused. Lines along each other give
  // false even where they overlap.
  EXPECT_TRUE(boundLinesIntersect2dOLD(UV(0, 0), UV(4, 0), UV(4.2, 0), UV(4.2, 3), 0.1, &ta, &tb));
  EXPECT_NEAR(ta, 1.05, 1e-14);
  EXPECT_FALSE(boundLinesIntersect2dOLD(UV(0, 0), UV(4, 0), UV(4.5, 0), UV(4.5, 3), 0.1, &ta, &tb));
  EXPECT_FALSE(boundLinesIntersect2dOLD(UV(0, 0), UV(4, 0), UV(1, 0), UV(2, 0), 0.1, &ta, &tb));
}

TEST(Lines2d, lineThroughABox) {
  double const box[2][2] = {{0, 0}, {4, 2}};
  struct Case {
    double a, b, c;
    // The line is a * u + b * v + c = 0. A miss gives 0, a single point 1, a segment 2, and a line
    // without direction or an unset box 3. idx names the coordinate in which t0 and t1 are
    // measured, the one that changes faster along the line: v = 2u runs along v, from 0 to 2.
    int expected, idx;
    double t0, t1;
  };
  for (auto const& [a, b, c, expected, idx, t0, t1] : {
           Case{0, 2, -2, 2, 0, 0, 4},
           Case{3, 0, -6, 2, 1, 0, 2},
           Case{1, -1, 0, 2, 0, 0, 2},  // equal sizes run along u
           Case{-2, 1, 0, 2, 1, 0, 2},
           Case{0, 1, -2, 2, 0, 0, 4},  // along an edge
           Case{0, 3, -6 - 1e-10, 2, 0, 0, 4},
           Case{0, 1, -2.1, 0, 0, 0, 0},
           Case{1, 1, -6, 1, 0, 4, 4},  // a corner
           Case{1, 1, -6.1, 0, 0, 0, 0},
           Case{1, 1, -5.5, 2, 0, 3.5, 4},
           Case{0, 0, 1, 3, 0, 0, 0},
       }) {
    SCOPED_TRACE(testing::Message() << a << ' ' << b << ' ' << c);
    int foundIdx = 0;
    double found[2];
    EXPECT_EQ(lineOverlapsBoxIn2D(a, b, c, box, foundIdx, found[0], found[1]), expected);
    EXPECT_EQ(foundIdx, idx);
    if (expected == 0 || expected == 3) continue;
    EXPECT_NEAR(found[0], t0, 1e-12);
    EXPECT_NEAR(found[1], t1, 1e-12);
  }
  double const unset[2][2] = {{1e30, 1e30}, {-1e30, -1e30}};
  int idx;
  double t0, t1;
  EXPECT_EQ(lineOverlapsBoxIn2D(1, 0, 0, unset, idx, t0, t1), 3);
}

TEST(Lines2d, circlesAndEllipses) {
  double s[2];
  // The results are multiples of the direction, in ascending order. At u = 3 the circle has v = -4
  // and 4, and 10 + 2s reaches these at s = -7 and -3.
  ASSERT_EQ(circXLine2d(5, UV(3, 10), UV(0, 2), 1e-9, s), 2);
  EXPECT_EQ(s[0], -7);
  EXPECT_EQ(s[1], -3);
  ASSERT_EQ(circXLine2d(5, UV(5 + 1e-10, 10), UV(0, 2), 1e-9, s), 1);
  EXPECT_EQ(s[0], -5);
  EXPECT_EQ(circXLine2d(5, UV(5.1, 10), UV(0, 2), 1e-9, s), 0);

  ASSERT_EQ(ellipseXLine2d(10, 2, UV(6, 0), UV(0, 3), s), 2);
  EXPECT_NEAR(s[0], -1.6 / 3, 1e-14);
  EXPECT_NEAR(s[1], 1.6 / 3, 1e-14);
  // The tolerance is a length, whichever radius it lies along.
  for (double const off : {0.5e-9, 2e-9}) {
    // The comparison serves as the expected count, 1 for a touch and 0 for a miss. With radii of
    // 1000 and 0.01, a tolerance taken relative to the radius would fail on one of the axes.
    EXPECT_EQ(ellipseXLine2d(1000, 0.01, UV(1000 + off, 0), UV(0, 1), s), off < 1e-9);
    EXPECT_EQ(ellipseXLine2d(1000, 0.01, UV(0, 0.01 + off), UV(1, 0), s), off < 1e-9);
  }
}

// An L, a comb with a deep and narrow gap, a spike beside a square, a triangle; each in both senses.
std::vector<Arr<UV>> makePolygons() {
  std::vector<Arr<UV>> polygons;
  // The comb repeats its first corner at the end, so closed lists are covered as well as open
  // ones. The triangle has an area of 5e-7 at coordinates of 1e4, whose products near 1e8 leave
  // few digits for it unless differences are taken first.
  for (auto const& corners : {
           std::vector<UV>{{0, 0}, {9, 0}, {9, 1}, {1, 1}, {1, 9}, {0, 9}},
           std::vector<UV>{{0, 0}, {4, 0}, {4, 5}, {2.001, 5}, {2.001, 1}, {2, 1}, {2, 5}, {0, 5}, {0, 0}},
           std::vector<UV>{{0, 0}, {1, 0}, {1, 1}, {0.5, 1}, {0.4999, 500}, {0.4998, 1}, {0, 1}},
           std::vector<UV>{{1e4, 1e4}, {1e4 + 1e-3, 1e4}, {1e4, 1e4 + 1e-3}},
       }) {
    // The corners above run counterclockwise and the reversed copy follows directly, so the
    // clockwise polygons stand at the odd positions, which is what the test of inner points
    // expects.
    for (bool const reversed : {false, true}) {
      std::vector<UV> ordered = corners;
      if (reversed) std::reverse(ordered.begin(), ordered.end());
      Arr<UV>& polygon = polygons.emplace_back();
      for (UV const& corner : ordered) polygon.append(corner);
    }
  }
  return polygons;
}

TEST(Polygons, innerPointsOfEitherSense) {
  int i = 0;
  for (Arr<UV> const& polygon : makePolygons()) {
    SCOPED_TRACE(i);
    bool degenerate = true;
    EXPECT_EQ(isPolygonClockwise(polygon, &degenerate), i++ % 2 == 1);
    EXPECT_FALSE(degenerate);
    UV inner;
    EXPECT_EQ(findPointInPoly(polygon, inner), ERR_SUCCESS);
    EXPECT_TRUE(pntInsidePolygon(inner, polygon));
    EXPECT_FALSE(pntOnPolygon(inner, polygon, 1e-4));
    EXPECT_EQ(findPointInAndNearPoly(polygon, 1e-9, inner), ERR_SUCCESS);
    EXPECT_TRUE(pntInsidePolygon(inner, polygon));
    // The slack of 1e-11 leaves room for rounding, as doubles near 1e4 are about 2e-12 apart.
    EXPECT_TRUE(pntOnPolygon(inner, polygon, 1.01e-9));
    EXPECT_FALSE(polygonSelfIntersects(polygon));
  }
  Arr<UV> flat;
  for (UV const& corner : {UV(0, 0), UV(5, 5), UV(2, 2)}) flat.append(corner);
  UV inner(7, 7);
  EXPECT_NE(findPointInPoly(flat, inner), ERR_SUCCESS);
  EXPECT_EQ(inner, UV(7, 7));
  EXPECT_TRUE(isPolygonDegenerate(flat, 1e-12));
}

TEST(Polygons, pointsOnASharedEdgeAreInOneNeighbour) {
  double const left[4][2] = {{0, 0}, {0.3, 0}, {0.7, 1}, {0, 1}}, right[4][2] = {{0.7, 1}, {0.3, 0}, {1, 0}, {1, 1}};
  double const left3d[4][3] = {{0, 0, 5}, {0.3, 0, 6}, {0.7, 1, 7}, {0, 1, 8}};
  for (double t = 0; t < 1; t += 1. / 64) {
    // Rounding may put the point slightly to either side of the slanted edge, yet exactly one
    // neighbour has to claim it. The two polygons run through the edge in opposite directions, so
    // the answer must not depend on its sense.
    UV const pnt = UV(0.3, 0) * (1 - t) + UV(0.7, 1) * t;
    EXPECT_NE(pntInsidePolygon(pnt, Poly2d(4, left)), pntInsidePolygon(pnt, Poly2d(4, right))) << t;
    EXPECT_EQ(pntInsidePolygon(pnt, Poly2d(4, left)), pntInsidePolygon3d(4, left3d, pnt)) << t;
  }
}

// Corners on a small lattice meet in every way there is: in corners, on edges, along them.
TEST(Polygons, selfIntersectionsOfLatticePolygons) {
  std::mt19937 random(5);
  int simple = 0;
  for (int round = 0; round < 8000; ++round) {
    int const n = 3 + round % 6;
    Arr<UV> polygon;
    while (polygon.size() < n) {
      UV const corner(random() % 6, random() % 6);
      // Neither the edge from the previous corner nor the closing edge back to the first may have
      // zero length.
      if (polygon.empty() || !(corner == polygon.back() || corner == polygon[0])) polygon.append(corner);
    }
    bool meets = false;
    for (int i = 0; i < n; ++i) {
      for (int j = i + 1; j < n; ++j) {
        CurveIntersectionType const type =
            boundLinesIntersect2d(polygon[i], polygon[(i + 1) % n], polygon[j], polygon[(j + 1) % n], 1e-9);
        // Edges in a row share a corner, so a single common point is no fault between them, but an
        // overlap means that the outline folds back on itself.
        bool const inARow = j == i + 1 || (i == 0 && j == n - 1);
        meets |= type == CIT_OVERLAP || (type == CIT_POINT && !inARow);
      }
    }
    ASSERT_EQ(polygonSelfIntersects(polygon), meets) << round;
    simple += !meets;
  }
  // Without enough simple polygons the negative answer would hardly be tested.
  EXPECT_GT(simple, 500);
}

TEST(PointSets, duplicatesAreGroupedInAscendingOrder) {
  Arr<double[2]> plane;
  for (UV const& p : {UV(1, 1), UV(5, 5), UV(1, 1), UV(2, 1), UV(5, 5 + 5e-10), UV(1, 1), UV(5, 5 + 2e-9)})
    plane.append(p);
  crs::Set<int> duplicates = {77};
  Arr<Arr<int>> groups;
  EXPECT_EQ(findDuplicate2DPoints(plane, &duplicates, &groups), ERR_SUCCESS);
  // The first index of a group is not counted as a duplicate, and the old entry 77 has to go.
  // Point 4 is 5e-10 from point 1 and joins it, whereas point 6 is 1.5e-9 from point 4 and stays
  // alone.
  EXPECT_EQ(duplicates, (crs::Set<int>{2, 4, 5}));
  ASSERT_EQ(groups.size(), 2);
  EXPECT_EQ(std::vector(groups[0].begin(), groups[0].end()), (std::vector{0, 2, 5}));
  EXPECT_EQ(std::vector(groups[1].begin(), groups[1].end()), (std::vector{1, 4}));

  // Each corner of a large wall met by four faces, one of them a little off.
  Arr<XYZ> wall;
  int const across = 150;
  for (int face = 0; face < 4; ++face) {
    for (int i = 0; i < across * across; ++i) wall.append(XYZ(0, i % across, i / across + (face == 3 ? 4e-5 : 0)));
  }
  EXPECT_EQ(findDuplicate3DPoints(wall, &groups, 5e-5), ERR_SUCCESS);
  ASSERT_EQ(groups.size(), across * across);
  EXPECT_EQ(groups[1].size(), 4);
  // Groups are ordered by their smallest index, so group 1 belongs to i = 1, and its last member
  // comes from the shifted face, at 3 * 22500 + 1 = 67501.
  EXPECT_EQ(groups[1][3], 3 * across * across + 1);

  wall.append(XYZ(NAN, 0, 0));
  EXPECT_EQ(findDuplicate3DPoints(wall, &groups, 5e-5), ERR_BAD_ARGUMENTS);
}

TEST(PointSets, circlesThroughPoints) {
  struct Case {
    UV centre;
    // The shorter the arc, the more the rounding of the points shifts the centre, roughly by the
    // radius over the height of the arc. Hence a tolerance for each case, as wide as 1 for the arc
    // 7e-5 high.
    double radius, from, to, centreTol;
  };
  for (auto const& [centre, radius, from, to, centreTol] : {
           Case{{30, -20}, 4, 0, 6, 1e-12}, Case{{30, -20}, 4, 1, 1.1, 1e-9},
           Case{{1e6, 1e6}, std::sqrt(2) * 1e6, PI + HALF_PI / 2 - 1e-5, PI + HALF_PI / 2 + 1e-5, 1},  // 7e-5 high
       }) {
    Arr<double[2]> pnts;
    for (int i = 0; i <= 10; ++i) pnts.append(centre + atAngle(from + (to - from) * i / 10) * radius);
    UV found;
    double r = 0, deviation = 1;
    EXPECT_EQ(fitCircleToPoints2d(pnts, found, &r, &deviation), ERR_SUCCESS);
    EXPECT_LT(vecDist2d(found, centre), centreTol);
    EXPECT_NEAR(r, radius, centreTol);
    EXPECT_LT(deviation, 1e-9);
    pnts[5][0] += 0.01;
    EXPECT_EQ(fitCircleToPoints2d(pnts, found, &r, &deviation), ERR_SUCCESS);
    EXPECT_GT(deviation, 1e-4);
  }
  Arr<double[2]> line;
  for (int i = 0; i < 5; ++i) line.append(UV(i * 100, i * 200 + 1e-10 * (i % 2)));
  EXPECT_TRUE(areUVPointsCollinear(line));
  EXPECT_EQ(fitCircleToPoints2d(line, UV(), nullptr), ERR_SINGULAR);
  line[2][0] += 1e-8;
  EXPECT_FALSE(areUVPointsCollinear(line));
}

TEST(Intervals, mergeAndIntersect) {
  Arr<Interval> ivls;
  for (Interval const& ivl : {Interval(5, 6), Interval(0, 4), Interval(), Interval(1, 2), Interval(4.05, 4.5)})
    ivls.append(ivl);
  mergeIvls(&ivls, 0.1);
  // The interval 4.05 to 4.5 joins 0 to 4 because the gap of 0.05 is within 0.1, while the gap of
  // 0.5 before 5 stays. The empty interval vanishes and 1 to 2 is swallowed.
  ASSERT_EQ(ivls.size(), 2);
  EXPECT_EQ(ivls[0].m_hi, 4.5);
  EXPECT_EQ(ivls[1].m_lo, 5);

  Interval common(9, 9);
  EXPECT_FALSE(intersectTwoIntervals({0, 1}, {1.2, 2}, 0.1, &common));
  EXPECT_EQ(common.m_lo, 9);
  EXPECT_TRUE(intersectTwoIntervals({0, 1}, {1.05, 2}, 0.1, &common));
  // The plain intersection would run from 1.05 back to 1, so a gap bridged by the tolerance needs
  // its own treatment to give a nonempty result.
  EXPECT_FALSE(common.isEmpty());
}

TEST(Intervals, loopsOfAPeriodicFaceComeIntoOnePeriod) {
  struct Case {
    std::vector<Interval> ivls;
    Err expected;
    // Whole periods of 10 to add to each interval so that together they span at most one period.
    // The first stays in place: 25 to 26 moves by -2 to 5 to 6, beside 3 to 4. Failing cases
    // expect an empty list.
    std::vector<int> added;
  };
  for (auto const& [ivls, expected, added] : {
           Case{{{0, 10}, {2, 3}}, ERR_SUCCESS, {0, 0}},
           Case{{{8, 13}, {1, 2}, {-11, -9}}, ERR_SUCCESS, {0, 1, 2}},  // 8..13, 11..12, 9..11
           Case{{{3, 4}, {25, 26}}, ERR_SUCCESS, {0, -2}},
           Case{{{0, 5}, {15, 20}}, ERR_SUCCESS, {0, -1}},  // together exactly a period
           Case{{{0, 6}, {15, 21}}, ERR_NOT_APPLICABLE, {}},
           Case{{{0, 10}, {5, 15}}, ERR_NOT_APPLICABLE, {}},
           Case{{{0, 11}}, ERR_NOT_APPLICABLE, {}},
           Case{{{0, 1}, {}}, ERR_BAD_ARGUMENTS, {}},
       }) {
    Arr<Interval> given;
    for (Interval const& ivl : ivls) given.append(ivl);
    Arr<int> found;
    EXPECT_EQ(normalizeIntervalsForPeriodicCoord(given, 10, &found), expected);
    EXPECT_EQ(std::vector(found.begin(), found.end()), added);
  }
}

}
