/*
 * Checks the clipping routines against small tables of hand-worked cases: points in triangles,
 * lines cut to a cell, polygons cut at an axis-parallel line or split along a segment. The polygon
 * tests share a square whose z is ten times its x, so that a wrongly interpolated cut shows in the
 * depth. They give the same input to the plain routine and to its UV variant.
 */
#include "VHLR/bsp/PlanarClipping.h"

#include <gtest/gtest.h>

#include "VHLR/bsp/GLineVhlr.h"
#include "VHLR/bsp/SampleDrawing.h"
#include "basalt/diagnostics/DebugMode.h"

namespace {

using Corners = std::vector<XYZ>;

Arr<double[3]> toArr(Corners const& corners) {
  Arr<double[3]> points;
  for (XYZ const& corner : corners) points.append(corner);
  return points;
}

Corners toCorners(Arr<double[3]> const& points) {
  Corners corners;
  for (double const(&p)[3] : points) corners.push_back(p);
  return corners;
}

// Parameters that follow the place, so that cuts must agree with it.
Arr<double[2]> makeUVs(Arr<double[3]> const& points) {
  // Linear in x and y, as interpolation is: a cut at x = 0.5, y = 1 has to yield (1, 3).
  Arr<double[2]> uvs;
  for (double const(&p)[3] : points) uvs.append(UV(2 * p[0], 3 * p[1]));
  return uvs;
}

void expectUVs(Arr<double[3]> const& points, Arr<double[2]> const& uvs) {
  ASSERT_EQ(points.size(), uvs.size());
  for (int i = 0; i < uvs.size(); ++i) {
    EXPECT_NEAR(uvs[i][0], 2 * points[i][0], 1e-12);
    EXPECT_NEAR(uvs[i][1], 3 * points[i][1], 1e-12);
  }
}

Corners const UNIT_SQUARE = {{0, 0, 0}, {1, 0, 10}, {1, 1, 10}, {0, 1, 0}};

// Both turning senses are tried, and z is ignored. (12, 0) is on the line through a and b but past
// b, so it is outside, while (5, -0.02) is slightly off the edge and still counts as inside.
TEST(PlanarClippingTest, PointsOnTheEdgesOfATriangleAreInside) {
  XYZ const a(0, 0, 0), b(10, 0, 0), c(0, 10, 0);
  struct {
    XYZ pnt;
    bool expected;
  } const cases[] = {{{2, 2, 9}, true},   {{5, 0, 0}, true},  {{0, 0, 0}, true},
                     {{12, 0, 0}, false}, {{6, 6, 0}, false}, {{5, -0.02, 0}, true}};
  for (auto const& p : cases) {
    EXPECT_EQ(isPointInTriangle2d(p.pnt, a, b, c), p.expected) << &p - cases;
    EXPECT_EQ(isPointInTriangle2d(p.pnt, a, c, b), p.expected) << &p - cases;
  }
  EXPECT_FALSE(isPointInTriangle2d(XYZ(5, 0.001, 0), a, b, XYZ(5, 0.01, 0)));  // too thin to tell
}

TEST(PlanarClippingTest, LinesAreCutToCells) {
  GBspTreeCell const cell(0, 0, 4, 2);
  RefPtr<GLineAttrVhlr> const attr = makeLineAttr(makeElementAttr().get());
  // Depth moves with the cut: from (-4, 1, 0) to (4, 1, 8) the border x = 0 is met halfway, so z
  // is 4 there. The fourth line enters at t = 0.25 and leaves at t = 0.75, through two corners of
  // the cell.
  struct {
    XYZ p0, p1;
    int expected;
    XYZ q0, q1;
  } const cases[] = {
      {{1, 1, 0}, {3, 1, 5}, CLIP_ALL, {1, 1, 0}, {3, 1, 5}},
      {{-4, 1, 0}, {4, 1, 8}, CLIP_CUT, {0, 1, 4}, {4, 1, 8}},
      {{1, 1, 0}, {9, 1, 8}, CLIP_CUT, {1, 1, 0}, {4, 1, 3}},  // the second end is moved, and stays the second
      {{-2, -1, 0}, {6, 3, 8}, CLIP_CUT, {0, 0, 2}, {4, 2, 6}},
      {{-4, 2, 0}, {8, 2, 12}, CLIP_CUT, {0, 2, 4}, {4, 2, 8}},     // along a border
      {{-3, 1, 0}, {1, 5, 0}, CLIP_NOTHING, {}, {}},                // past a corner
      {{-3, 3.9995, 0}, {0.0005, 0.999, 0}, CLIP_NOTHING, {}, {}},  // too little is left
  };
  for (auto const& c : cases) {
    GLineVhlr const line(attr.get(), c.p0, c.p1, 0, 1);
    XYZ q0, q1;
    int const result = clipLineToCell(line, cell, q0, q1);
    EXPECT_EQ(result, c.expected) << &c - cases;
    if (result == CLIP_NOTHING) continue;
    EXPECT_TRUE(almostEqual(q0, c.q0) && almostEqual(q1, c.q1)) << &c - cases;
    EXPECT_EQ(line.overlapCell(cell), CELL_REACHED);
  }
  // The box of the first segment overlaps the cell, but at x = 0 the segment is already at y = 4,
  // above the top at 2.
  EXPECT_EQ(segmentReachesCell(cell, XYZ(-3, 1, 0), XYZ(1, 5, 0)), CELL_MISSED);
  EXPECT_EQ(segmentReachesCell(cell, XYZ(-1, 3, 0), XYZ(1, 1, 0)), CELL_REACHED);
}

TEST(PlanarClippingTest, PolygonsAreCutAtAxisParallelLines) {
  // CLIP_ALL says that no edge was cut, not that the polygon is whole: keeping y up to 0 leaves
  // two of the four corners.
  struct {
    int axis;
    bool keepGreater;
    double value;
    int expected;
    Corners corners;
  } const cases[] = {
      {0, false, 0.5, CLIP_CUT, {{0, 1, 0}, {0, 0, 0}, {0.5, 0, 5}, {0.5, 1, 5}}},
      {0, true, 0.5, CLIP_CUT, {{0.5, 0, 5}, {1, 0, 10}, {1, 1, 10}, {0.5, 1, 5}}},
      {1, false, 0, CLIP_ALL, {{0, 0, 0}, {1, 0, 10}}},  // corners on the line stay
      {1, true, 1.5, CLIP_NOTHING, {}},
      {1, true, 1 + 1e-10, CLIP_ALL, {{0, 1, 0}, {1, 1, 10}}},
  };
  Arr<double[3]> const square = toArr(UNIT_SQUARE);
  for (auto const& c : cases) {
    Arr<double[3]> points, pointsWithUVs;
    Arr<double[2]> uvs;
    EXPECT_EQ(clipPolygonAtAxis(square, c.axis, c.keepGreater, c.value, &points), c.expected) << &c - cases;
    EXPECT_EQ(toCorners(points), c.corners) << &c - cases;
    EXPECT_EQ(clipPolygonAtAxisUV(square, makeUVs(square), c.axis, c.keepGreater, c.value, &pointsWithUVs, &uvs),
              c.expected);
    EXPECT_EQ(toCorners(pointsWithUVs), c.corners);
    expectUVs(pointsWithUVs, uvs);
  }
}

TEST(PlanarClippingTest, PolygonsAreSplitAlongSegments) {
  // Right and left are as seen going from a to b: (1, 0) to (1, 1) has the square on its left,
  // which gives CLIP_NOTHING, and the reverse has it on its right, which gives CLIP_ALL. Unlike a
  // cut at an axis, both leave the outputs empty, so a caller has to go on with the polygon it
  // passed in.
  struct {
    XYZ a, b;
    int expected;
    Corners right, left;
    int withoutCorrection;  // where cuts beyond the ends of the segment don't count
  } const cases[] = {
      {{0.5, 0, 0},
       {0.5, 1, 0},
       CLIP_CUT,
       {{0.5, 0, 5}, {1, 0, 10}, {1, 1, 10}, {0.5, 1, 5}},
       {{0, 0, 0}, {0.5, 0, 5}, {0.5, 1, 5}, {0, 1, 0}},
       CLIP_CUT},
      {{0, 0, 0},
       {1, 1, 0},
       CLIP_CUT,
       {{0, 0, 0}, {1, 0, 10}, {1, 1, 10}},
       {{0, 0, 0}, {1, 1, 10}, {0, 1, 0}},
       CLIP_CUT},  // through two corners
      {{0.5, 3, 0},
       {0.5, 4, 0},
       CLIP_CUT,
       {{0.5, 0, 5}, {1, 0, 10}, {1, 1, 10}, {0.5, 1, 5}},
       {{0, 0, 0}, {0.5, 0, 5}, {0.5, 1, 5}, {0, 1, 0}},
       CLIP_BESIDE},
      {{1, 0, 0}, {1, 1, 0}, CLIP_NOTHING, {}, {}, CLIP_NOTHING},
      {{1, 1, 0}, {1, 0, 0}, CLIP_ALL, {}, {}, CLIP_ALL},
      {{1.00002, 0, 0}, {1.00002, -1, 0}, CLIP_ALL, {}, {}, CLIP_ALL},
      {{0.5, 0.5, 0}, {0.5, 0.5, 1}, CLIP_ALL, {}, {}, CLIP_ALL},  // no direction on the page
  };
  Arr<double[3]> const square = toArr(UNIT_SQUARE);
  DebugModes::DebugMode const& noCorrection = *DebugModes::find("GfxDontUseVhlrAccuracyCorrection");
  for (auto const& c : cases) {
    Arr<double[3]> right, left, otherRight, otherLeft;
    Arr<double[2]> rightUVs, leftUVs;
    EXPECT_EQ(splitPolygonAtLine(square, c.a, c.b, &right, &left), c.expected) << &c - cases;
    EXPECT_EQ(toCorners(right), c.right) << &c - cases;
    EXPECT_EQ(toCorners(left), c.left) << &c - cases;

    // The mode is global, so it is set for one call and put back before the next case. With it, a
    // cut beyond the segment's ends comes back as CLIP_BESIDE, yet the pieces are written all the
    // same.
    noCorrection.set(true);
    EXPECT_EQ(splitPolygonAtLineUV(square, makeUVs(square), c.a, c.b, &otherRight, &rightUVs, &otherLeft, &leftUVs),
              c.withoutCorrection)
        << &c - cases;
    noCorrection.set(false);
    EXPECT_EQ(toCorners(otherRight), c.right);
    expectUVs(otherRight, rightUVs);
    expectUVs(otherLeft, leftUVs);
  }
}

}
