/*
 * Checks the plane geometry that the objects of a quad tree rest on, without building a tree. It
 * goes from the sign of an area and the clipping of a segment by a cell to triangles against cells
 * and points, and ends with segments against each other. Several tests run through a table of
 * cases that put shapes on, just beside or well away from a border, since it is there that the
 * answers change.
 */
#include <gtest/gtest.h>

#include "VHLR/quadtree/GQuadTreeLine.h"
#include "VHLR/quadtree/GQuadTreeTriangle.h"

namespace {

using Base = GQuadTreeObjBase;
double const CELL[2][3] = {{0, 0, 0}, {2, 1, 0}};

TEST(GQuadTreeObjBaseTest, SignsToleratePlacesFarAway) {
  double const a[2] = {0, 0}, b[2] = {1, 0}, c[2] = {0.5, 0.1};
  EXPECT_EQ(Base::areaSign(a, b, c), 1);
  EXPECT_EQ(Base::areaSign(b, a, c), -1);
  // The same triangle moved by 1e4 counts as flat, as the tolerance grows with the coordinates.
  // The exact sign still sees it, and between, which wants points in line, now accepts the third
  // point.
  double const farA[2] = {1e4, 1e4}, farB[2] = {1e4 + 1, 1e4}, farC[2] = {1e4 + 0.5, 1e4 + 0.1};
  EXPECT_EQ(Base::areaSign(farA, farB, farC), 0);
  EXPECT_EQ(Base::areaSignExact(farA, farB, farC), 1);
  EXPECT_TRUE(Base::between(farA, farB, farC));
  EXPECT_FALSE(Base::between(a, b, b));
}

TEST(GQuadTreeObjBaseTest, SegmentsMeetTheClosedCell) {
  struct Case {
    double x0, y0, x1, y1;
    bool meets;
    // Turn made round the cell by a segment that misses it, in eighths, clockwise positive. From
    // above the cell to its right is 2, from its right to the upper right corner is -1. It stays 0
    // for the segments here that meet the cell.
    int winding;
  };
  for (Case const& c : {Case{-1, 0.5, 3, 0.5, true, 0},
                        {0.5, 0.5, 0.6, 0.6, true, 0},
                        {-1, 2, 1, 0, true, 0},
                        {-1, 1, 1, -1, true, 0},  // touches a corner
                        {-1, 0.9, 0.9, -1.1, false, -2},
                        {3, 0.5, 3, 2, false, -1},
                        {1, 2, 3, 1, false, 2}}) {
    int winding = 0;
    EXPECT_EQ(Base::clip(CELL, c.x0, c.y0, c.x1, c.y1, &winding), c.meets) << c.x0 << " " << c.y0;
    EXPECT_EQ(winding, c.winding) << c.x0 << " " << c.y0;
  }
}

TEST(GQuadTreeTriangleTest, CoversTheCellsItSurrounds) {
  struct Case {
    XYZ p0, p1, p2;
    bool meets, covers;
  };
  for (Case const& c : {Case{{-9, -9, 0}, {9, -9, 0}, {0, 9, 0}, true, true},
                        {{-9, -9, 0}, {0, 9, 0}, {9, -9, 0}, true, true},
                        {{0.1, 0.1, 0}, {0.2, 0.1, 0}, {0.1, 0.2, 0}, true, false},
                        {{3, 3, 0}, {9, 3, 0}, {3, 9, 0}, false, false},
                        {{-3, 2, 0}, {5, 2, 0}, {1, 9, 0}, false, false}}) {
    bool covers = false;
    EXPECT_EQ(GQuadTreeTriangle(c.p0, c.p1, c.p2).intersect(2, CELL, &covers), c.meets);
    EXPECT_EQ(covers, c.covers);
  }
}

TEST(GQuadTreeTriangleTest, HoldsItsBoundaryWhicheverWayItRuns) {
  XYZ const a(0, 0, 1), b(4, 0, 1), c(0, 4, 1);
  for (GQuadTreeTriangle const& triangle : {GQuadTreeTriangle(a, b, c), GQuadTreeTriangle(a, c, b)}) {
    // The corners have z = 1 and the other points z = 0, so height plays no part. XYZ(2, 2, 0)
    // lies on the slanted side, where x + y = 4.
    for (XYZ const& pnt : {a, b, c, XYZ(1, 1, 0), XYZ(2, 2, 0), XYZ(2, 0, 0)})
      EXPECT_TRUE(triangle.isPointInTriangle(pnt, /*exact=*/true));
    for (XYZ const& pnt : {XYZ(3, 3, 0), XYZ(5, 0, 0), XYZ(-1, 0, 0)})
      EXPECT_FALSE(triangle.isPointInTriangle(pnt, true));
  }
  // A triangle without area holds nothing, not even its own corner.
  EXPECT_FALSE(GQuadTreeTriangle(a, a, a).isPointInTriangle(a, true));

  double plane[4];
  EXPECT_TRUE(GQuadTreeTriangle(a, b, c).calcPlaneEquation(plane));
  EXPECT_TRUE(vecAlmostEqual(plane, XYZ(0, 0, 1)) && plane[3] == -1);
  EXPECT_FALSE(GQuadTreeTriangle(a, b, b).calcPlaneEquation(plane));
  // Even after a failure the four numbers describe a plane through the first corner.
  EXPECT_NEAR(vecDot(plane, a) + plane[3], 0, 1e-12);
}

TEST(GQuadTreeLineTest, SegmentsCrossTouchAndOverlap) {
  // The last two arguments are the segment's place and the largest place, here the first segment
  // of two points. Parameters are then fractions of this line: x = 3 gives 0.3.
  GQuadTreeLine const line(nullptr, XYZ(0, 0, 0), XYZ(10, 0, 0), nullptr, 1, 2);
  struct Case {
    char const* name;
    XYZ from, to;
    // Expected codes: '1' for a true crossing, 'V' for a touch, 'E' for an overlap in line and '0'
    // for none. With the tolerance of 0.1 an overlap is told as 'V' too. Parameters at the line's
    // own ends are not listed, so the overlap from 4 to 20 gives only 0.4.
    char exact, tolerant;
    std::vector<double> exactParams, tolerantParams;
  };
  for (Case const& c : {
           Case{"crossing", {3, -1, 0}, {3, 1, 0}, '1', '1', {0.3}, {0.3}},
           {"touching", {3, 0, 0}, {3, 1, 0}, 'V', 'V', {0.3}, {0.3}},
           {"almost touching", {3, 0.05, 0}, {3, 1, 0}, '0', 'V', {}, {0.3}},
           {"at the start", {0, -1, 0}, {0, 1, 0}, '0', 'V', {}, {}},
           {"overlap", {4, 0, 0}, {20, 0, 0}, 'E', 'V', {0.4}, {0.4}},
           {"within", {6, 0, 0}, {4, 0, 0}, 'E', 'V', {0.6, 0.4}, {0.6, 0.4}},
           {"beside", {4, 1, 0}, {6, 1, 0}, '0', '0', {}, {}},
           {"beyond", {12, -1, 0}, {12, 1, 0}, '0', '0', {}, {}},
       }) {
    GQuadTreeLine const other(nullptr, c.from, c.to, nullptr, 1, 2);
    Arr<double> exact, tolerant;
    EXPECT_EQ(char(line.findIntersections(other, exact)), c.exact) << c.name;
    EXPECT_EQ(char(line.findIntersections(other, tolerant, 0.1)), c.tolerant) << c.name;
    EXPECT_EQ(std::vector<double>(exact.begin(), exact.end()), c.exactParams) << c.name;
    EXPECT_EQ(std::vector<double>(tolerant.begin(), tolerant.end()), c.tolerantParams) << c.name;
  }
  Arr<double> params;
  line.appendParam(0.0, params);  // the polyline's own end
  // The parameter runs over the whole polyline. The second segment of three points starts at (2 -
  // 1 + 0) / (3 - 1) = 0.5, an inner joint, so it is kept.
  GQuadTreeLine(nullptr, XYZ(), XYZ(1, 0, 0), nullptr, 2, 3).appendParam(0.0, params);
  ASSERT_EQ(params.size(), 1);
  EXPECT_EQ(params[0], 0.5);
}

}
