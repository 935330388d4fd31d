/*
 * Checks the two kinds of boxes, Envelope in the uv plane and Outline in space. Both start out
 * empty, grow by points and ignore points that aren't finite. The tables then go through
 * tolerances, which may be negative for outlines and measured by a metric for envelopes, and
 * through inflating, intersecting and transforming, with special care for flat and empty boxes.
 */
#include <gtest/gtest.h>

#include "basalt/geometry/Directions.h"
#include "basalt/geometry/Envelope.h"
#include "basalt/geometry/Outline.h"
#include "basalt/geometry/Trf.h"
#include "basalt/geometry/UV.h"

namespace {

Envelope envelope(UV const& lo, UV const& hi) { return Envelope(lo, hi); }

Outline cube(double lo, double hi) { return Outline(XYZ(lo, lo, lo), XYZ(hi, hi, hi)); }

TEST(Envelope, unsetUntilAFinitePointEnters) {
  Envelope box;
  double corners[2][2] = {};
  EXPECT_FALSE(box.isSet());
  // The call fails but still writes the unset marks into corners. A box built from them is unset
  // again, so the state survives the round trip.
  EXPECT_EQ(box.getCorners(corners), ERR_FAILURE);
  EXPECT_EQ(corners[0][1], UNSET_DOUBLE);
  EXPECT_FALSE(Envelope(corners).isSet());
  // One bad coordinate is enough to refuse the whole point; the finite one must not enter either.
  EXPECT_FALSE(box.updateEnvelopeForPnt(UV(NAN, 0)));
  EXPECT_FALSE(box.updateEnvelopeForPnt(UV(0, INFINITY)));
  EXPECT_FALSE(box.isSet());
  EXPECT_FALSE(box.pntInside(UV(0, 0), 1e9));
  EXPECT_FALSE(box.intersect(box, 1));
  EXPECT_EQ(box.inflate(2), ERR_FAILURE);

  EXPECT_TRUE(box.updateEnvelopeForPnt(UV(1, 5)));
  EXPECT_TRUE(box.updateEnvelopeForPnt(UV(3, 2)));
  // The box already spans 1 to 3 and 2 to 5, so this point doesn't widen it and the answer is
  // false.
  EXPECT_FALSE(box.updateEnvelopeForPnt(UV(2, 5)));
  EXPECT_FALSE(box.updateEnvelopeForEnv(Envelope()));
  UV corner;
  // Corners run counterclockwise from the lower left, so 2 is the upper right one.
  for (auto const& [k, expected] : {std::pair{0, UV(1, 2)}, {1, UV(3, 2)}, {2, UV(3, 5)}, {3, UV(1, 5)}}) {
    box.getCorner(k, corner);
    EXPECT_EQ(corner, expected);
  }
  EXPECT_EQ(UV(envelope(UV(4, 0), UV(1, 7))[0]), UV(1, 0));  // put in order
}

TEST(Envelope, toleranceIsALengthWhenThereIsAMetric) {
  Envelope const box = envelope(UV(0, 0), UV(1, 1));
  // A squared length is the offset times the metric times the offset. For slanted, (0.1, 0.1)
  // gives 0.01 + 0.01 + 0.01 = 0.03, a length of 0.173; for (0.1, -0.1) the mixed part is
  // subtracted, which leaves 0.01 and a length of 0.1.
  double const stretched[2][2] = {{100, 0}, {0, 1}}, slanted[2][2] = {{1, 0.5}, {0.5, 1}},
               pole[2][2] = {{0, 0}, {0, 1}};
  struct Case {
    UV uv;
    double tol;
    double const (*metric)[2];
    bool inside;
  };
  for (auto const& [uv, tol, metric, inside] : {
           Case{UV(1, 0), 0, nullptr, true},
           Case{UV(1.05, 0), 0.1, nullptr, true},
           Case{UV(1.05, 0), 0.1, stretched, false},  // ten times as long in space
           Case{UV(1.009, 0.5), 0.1, stretched, true},
           Case{UV(0.5, 1.05), 0.1, stretched, true},
           Case{UV(1.1, 1.1), 0.15, slanted, false},  // 0.173 away
           Case{UV(1.1, 1.1), 0.18, slanted, true},
           Case{UV(1.1, -0.1), 0.11, slanted, true},  // 0.1 away
           Case{UV(50, 0.5), 1e-9, pole, true},       // all u are one point
           Case{UV(NAN, 0.5), 1, stretched, false},
       }) {
    EXPECT_EQ(box.pntInside(uv, tol, metric), inside) << uv.u << ' ' << uv.v << ' ' << tol;
  }
}

TEST(Envelope, inflateGivesFlatBoxesAMargin) {
  struct Case {
    UV lo, hi;
    double factor;
    // -1 inflates both directions, 1 only v.
    int direction;
    UV expectedLo, expectedHi;
  };
  // Factor 1.5 makes a width of 4 into 6, one more on each side. A flat direction has no width to
  // scale and takes the margin of the other, here 1 as well. A single point gets factor - 1, or
  // 0.25 for 1.25. Shrinking leaves the flat direction as it is.
  for (auto const& [lo, hi, factor, direction, expectedLo, expectedHi] : {
           Case{{0, 0}, {4, 2}, 1.5, -1, {-1, -0.5}, {5, 2.5}},
           Case{{0, 0}, {4, 2}, 1.5, 1, {0, -0.5}, {4, 2.5}},
           Case{{0, 3}, {4, 3}, 1.5, -1, {-1, 2}, {5, 4}},
           Case{{7, 3}, {7, 3}, 1.25, -1, {6.75, 2.75}, {7.25, 3.25}},
           Case{{0, 3}, {4, 3}, 0.5, -1, {1, 3}, {3, 3}},
       }) {
    Envelope box = envelope(lo, hi);
    EXPECT_EQ(box.inflate(factor, direction), ERR_SUCCESS);
    EXPECT_EQ(UV(box[0]), expectedLo);
    EXPECT_EQ(UV(box[1]), expectedHi);
  }
}

TEST(Outline, toleranceOfTheTests) {
  struct Case {
    double lo, hi, tol;
    bool intersects, contains;
  };
  // Against the cube from 0 to 10.
  for (auto const& [lo, hi, tol, intersects, contains] : {
           Case{10, 12, 0, true, false},
           Case{10.1, 12, 0, false, false},
           Case{10.1, 12, 0.2, true, false},
           Case{10, 12, -1e-9, false, false},
           Case{9, 12, -1e-9, true, false},
           Case{0, 10, 0, true, true},
           Case{0, 10, -1e-9, true, false},
           Case{1, 9, -1e-9, true, true},
           Case{5, 5, -1e-9, true, true},
       }) {
    SCOPED_TRACE(lo);
    EXPECT_EQ(cube(0, 10).intersects(cube(lo, hi), tol), intersects);
    EXPECT_EQ(cube(lo, hi).intersects(cube(0, 10), tol), intersects);
    EXPECT_EQ(cube(0, 10).containsOtherOutline(cube(lo, hi), tol), contains);
  }
  EXPECT_FALSE(Outline().intersects(cube(-1e9, 1e9), 1));
  EXPECT_FALSE(Outline().contains(XYZ(), 1));
}

TEST(Outline, intersectionsLeaveFlatBoxesOrNothing) {
  Outline box = cube(0, 1);
  // The gap from 1 to 1.5 is bridged by the tolerance of 0.6. The limits then come out in reverse
  // order, and both are replaced by their middle, 1.25.
  EXPECT_TRUE(box.setToIntersection(cube(1.5, 3), 3, 0.6));
  EXPECT_EQ(box.getMinimumPoint(), XYZ(1.25, 1.25, 1.25));
  EXPECT_EQ(box.getMaximumPoint(), box.getMinimumPoint());

  // Display regions are flat; only x and y count.
  Outline region(XYZ(0, 0, 0), XYZ(4, 4, 0));
  EXPECT_TRUE(region.setToIntersection(cube(1, 9), 2, -1e-9));
  EXPECT_EQ(region.getMinimumPoint(), XYZ(1, 1, 0));
  // The region now ends at 4, where the cube begins. Mere contact fails with a negative tolerance,
  // and the failed call leaves the region empty.
  EXPECT_FALSE(region.setToIntersection(cube(4, 9), 2, -1e-9));
  EXPECT_TRUE(region.isEmpty());

  // Nothing of a box that a margin emptied comes back with the next point.
  Outline thin(XYZ(0, 0, 0), XYZ(10, 1, 10));
  // Only y gets reversed limits, from 1 to 0, but that empties the whole box; otherwise the old x
  // and z would come back with the next point.
  thin.addMargin(-1);
  EXPECT_TRUE(thin.isEmpty());
  thin.addPoint(XYZ(3, 3, 3));
  thin.addPoint(XYZ(NAN, 0, 0));
  EXPECT_EQ(thin.getDiagonalLength(), 0);
}

TEST(Outline, transformHoldsAllCorners) {
  Outline box(XYZ(0, 1, 2), XYZ(3, 5, 7)), expected;
  Trf trf;
  EXPECT_EQ(trf.setToRotationAtPoint(2.1, XYZ(1, -2, 0.5), XYZ(4, 4, 4)), ERR_SUCCESS);
  // The reference result is built from all eight corners, since after a rotation any of them can
  // be extreme.
  for (int k = 0; k < 8; ++k) {
    XYZ corner = box.getCorner(k);
    trf.transformPoint(corner);
    expected.addPoint(corner);
  }
  box.transform(trf);
  EXPECT_LT(vecDist(box.m_min, expected.m_min), 1e-12);
  EXPECT_LT(vecDist(box.m_max, expected.m_max), 1e-12);
  EXPECT_EQ(cube(0, 1).getCorner(1), XYZ(1, 0, 0));
  // The number isn't a bit mask of the axes, or corner 7 would be (1, 1, 1).
  EXPECT_EQ(cube(0, 1).getCorner(7), XYZ(0, 1, 1));
}

}
