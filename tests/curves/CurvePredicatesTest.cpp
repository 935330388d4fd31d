/*
 * Checks functions that answer geometric questions about curves, loops and polygons: what is left
 * after removing an overlap, how far a loop extends, on which side a point lies, whether outlines
 * meet. Most curves lie in the xy plane, so expected values can be read off a sketch. segment()
 * and arc() supply them, with raw parameters equal to the length from the start for a line and to
 * the angle for an arc.
 */
#include "curves/CurvePredicates.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "basalt/Vectors.h"
#include "curves/loops/CurveLoop.h"
#include "curves/projection/CurveProjection.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"

namespace {

XYZ const ORIGIN(0, 0, 0), X(1, 0, 0), Y(0, 1, 0);

GLine segment(double from, double to, double height = 0) { return GLine(XYZ(from, height, 0), XYZ(to, height, 0)); }

// The radius is 2, and an angle beyond TWO_PI makes the arc run on across the point where its
// circle begins.
GArc arc(double from, double to) {
  double const range[2] = {from, to};
  return GArc(ORIGIN, 2, X, Y, range);
}

// Removing 3 to 5 from 0 to 10 leaves two pieces, hence four numbers. The arc from 2 to 7 passes
// the full turn, so it also covers 0 to 7 - TWO_PI = 0.717 and leaves the circle one piece from
// there to 2. Curves 0.1 apart don't overlap at a tolerance of 0.001, nor do segments that share
// just an end.
TEST(CurvePredicates, WhatIsLeftOfOverlappingCurves) {
  GLine const base = segment(0, 10), ahead = segment(4, 20), within = segment(3, 5), around = segment(-1, 11);
  GLine const behind = segment(10, 12), beside = segment(3, 5, 0.1);
  GArc const half = arc(0, PI), quarter = arc(1, 1 + HALF_PI), acrossSeam = arc(2, 7), circle = arc(0, TWO_PI);
  GArc const turned = arc(1, 1 + TWO_PI);
  struct {
    char const* name;
    GCurve const *c1, *c2;
    bool found;
    std::vector<double> pieces;  // ends of what is left, as raw parameters
  } const cases[] = {{"partly", &base, &ahead, true, {0, 4}},
                     {"in the middle", &base, &within, true, {0, 3, 5, 10}},
                     {"wholly", &base, &around, true, {}},
                     {"touching ends", &base, &behind, false, {}},
                     {"side by side", &base, &beside, false, {}},
                     {"arc in arc", &half, &quarter, true, {0, 1, 1 + HALF_PI, PI}},
                     {"arc across the seam", &circle, &acrossSeam, true, {7 - TWO_PI, 2}},
                     {"full circle that starts within the arc", &half, &turned, false, {}}};
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    Arr<GCurve*> left;
    EXPECT_EQ(removeCurveOverlaps(c.c1, c.c2, 0.001, &left), c.found);
    ASSERT_EQ(2 * left.size(), int(c.pieces.size()));
    for (int i = 0; i < left.size(); ++i) {
      // The caller owns the pieces, which arrive as plain pointers.
      Owner<GCurve> const piece(left[i]);
      for (int end = 0; end < 2; ++end) EXPECT_NEAR(piece->getEndParam(end), c.pieces[2 * i + end], 1e-9);
    }
  }
}

TEST(CurvePredicates, ExtentsOfALoop) {
  // A square of side 1 about the origin, with an arc that bulges by half a side in place of its right side.
  CurveLoop loop;
  // The lines run along the top, left and bottom sides. The arc then leads from (0.5, -0.5)
  // through (1, 0) back to the first corner and closes the loop.
  XYZ const corners[4] = {XYZ(0.5, 0.5, 0), XYZ(-0.5, 0.5, 0), XYZ(-0.5, -0.5, 0), XYZ(0.5, -0.5, 0)};
  for (int i = 0; i < 3; ++i) loop.append(new GLine(corners[i], corners[i + 1]));
  double const halfTurn[2] = {-HALF_PI, HALF_PI};
  loop.append(new GArc(XYZ(0.5, 0, 0), 0.5, X, Y, halfTurn));

  TessEpsCntrl const tols;
  double below[2], above[2], radius = 0;
  // Extents are distances from the origin both ways along a direction, whose length of 3 has no
  // influence. The bulge reaches x = 1, which is also the farthest point of the loop. Those two
  // values may be off by the tessellation tolerance, while the straight sides must be exact.
  ASSERT_EQ(computeCurveLoopExtents(&loop, ORIGIN, XYZ(3, 0, 0), tols, &below[0], &above[0], Y, &below[1], &above[1],
                                    &radius),
            ERR_SUCCESS);
  EXPECT_NEAR(below[0], 0.5, 1e-9);
  EXPECT_NEAR(above[0], 1, tols.getTessTol());
  EXPECT_NEAR(below[1], 0.5, 1e-9);
  EXPECT_NEAR(above[1], 0.5, 1e-9);
  EXPECT_NEAR(radius, 1, tols.getTessTol());
  // The second direction must be perpendicular to the first, and (1, 1, 0) isn't perpendicular to
  // X.
  EXPECT_EQ(computeCurveLoopExtents(&loop, ORIGIN, X, tols, &below[0], &above[0], XYZ(1, 1, 0)), ERR_BAD_ARGUMENTS);

  // The line's parameter is 0 at x = -2. The loop spans x from -0.5 to 1, which gives the bounds
  // 1.5 and 3, so the line may grow beyond its old end at 2. An empty loop leaves it without
  // bounds.
  GLine line(XYZ(-2, 4, 0), XYZ(0, 4, 0));
  ASSERT_EQ(boundLineByCurveProjections(&loop, &line), ERR_SUCCESS);
  EXPECT_NEAR(line.getEndParam(0), 1.5, 1e-9);
  EXPECT_NEAR(line.getEndParam(1), 3, 1e-9);
  EXPECT_EQ(boundLineByCurveProjections(Owner<CurveLoop>(new CurveLoop).get(), &line), ERR_FAILURE);
  EXPECT_FALSE(line.isBound());
}

// Seen from above, a line along x has larger y on its left. A point on the line is not to its
// left. For the projection only x matters, which must fall within 0 to 10.
TEST(CurvePredicates, SidesOfCurves) {
  GLine const line = segment(0, 10);
  XYZ const up(0, 0, 1);
  EXPECT_TRUE(isPntToLeftOfCurve(XYZ(3, 1, 0), &line, up));
  EXPECT_FALSE(isPntToLeftOfCurve(XYZ(3, -1, 0), &line, up));
  EXPECT_FALSE(isPntToLeftOfCurve(XYZ(3, 0, 0), &line, up));
  EXPECT_TRUE(pointProjectsWithinCurve(&line, XYZ(3, 5, 0)));
  EXPECT_FALSE(pointProjectsWithinCurve(&line, XYZ(11, 5, 0)));
}

TEST(CurvePredicates, PolygonOfACurveGrowsTheBox) {
  GArc const half = arc(0, PI);
  Arr<double[2]> polygon;
  // This point is about 9.9 from the origin, so the radius check below fails unless the old
  // content is cleared.
  polygon.append(UV(7, 7));
  Envelope box;
  // The box, unlike the polygon, must keep what it had: its lower y stays -1 although the half
  // circle doesn't go below 0.
  box.updateEnvelopeForPnt(XYZ(0, -1, 0));
  ASSERT_EQ(getXyPolyApproxAndBBox(&half, &polygon, &box), ERR_SUCCESS);
  ASSERT_GT(polygon.size(), 10);
  for (double const(&pnt)[2] : polygon) EXPECT_NEAR(std::hypot(pnt[0], pnt[1]), 2, 1e-9);
  double corners[2][2];
  ASSERT_EQ(box.getCorners(corners), ERR_SUCCESS);
  EXPECT_NEAR(corners[0][0], -2, 1e-9);
  EXPECT_NEAR(corners[0][1], -1, 1e-9);
  EXPECT_NEAR(corners[1][0], 2, 1e-9);
  // Looser than the others, since the top of the arc need not be a corner of the polygon.
  EXPECT_NEAR(corners[1][1], 2, 1e-3);
}

TEST(CurvePredicates, PolygonsMeetInTheirSides) {
  auto const makeSquare = [](double x, double y, double size) {
    Arr<double[2]> corners;
    for (UV const& corner : {UV(x, y), UV(x + size, y), UV(x + size, y + size), UV(x, y + size)})
      corners.append(corner);
    return corners;
  };
  struct {
    double x, y, size;
    bool meet;
  } const cases[] = {{1, 1, 4, true}, {2, 2, 1, true}, {0.5, 0.5, 1, false}, {3, 0, 1, false}, {2, 0, 3, true}};
  for (auto const& c : cases)
    EXPECT_EQ(doPolygonsIntersect(makeSquare(0, 0, 2), makeSquare(c.x, c.y, c.size)), c.meet) << c.x << ' ' << c.y;
}

// By default the curve is moved along z until its start is as high as the other's, from 3 to 9.
// Given a direction, it moves along that: x goes from 1 to 7, while z keeps the 9 of the first
// call. The direction's length of 2 doesn't scale the move.
TEST(CurvePredicates, ShiftBringsStartsToOneHeight) {
  GLine moved(XYZ(1, 2, 3), XYZ(4, 5, 6)), other(XYZ(7, 8, 9), XYZ(0, 0, 0));
  XYZ start;
  ShiftCurveToHeihghtOfOther(&moved, &other);
  moved.getEnd(0, start);
  EXPECT_LT((start - XYZ(1, 2, 9)).length(), 1e-12);
  ShiftCurveToHeihghtOfOther(&moved, &other, XYZ(2, 0, 0));
  moved.getEnd(0, start);
  EXPECT_LT((start - XYZ(7, 2, 9)).length(), 1e-12);
}

}
