/*
 * Checks spans that grow from nothing through point, line and plane to the whole space as others
 * are combined into them. The tables give the expected dimension for each pair, and for planes
 * also the normal. A second test compares single vectors with a span and adds them to its basis,
 * where the angle matters and the length doesn't.
 */
#include "basalt/geometry/AffineSpan.h"

#include <gtest/gtest.h>

namespace {

// A line runs along x and a plane is spanned by x and y; axes beyond the dimension only complete
// the frame. Taking z as their cross product makes it right-handed.
AffineSpan spanOf(int dimension, XYZ const& origin, XYZ const& x = {1, 0, 0}, XYZ const& y = {0, 1, 0}) {
  AffineSpan span;
  span.m_dimension = dimension;
  XYZ z;
  vecCross(x, y, z);
  span.m_frame = Frame(origin, x, y, z);
  return span;
}

TEST(AffineSpan, combiningWidensOnlyBeyondTheTolerance) {
  // The tilt of 1e-4 is larger than the tolerance of 5e-5 used below, so it would count as a new
  // direction if it were not within the plane.
  XYZ const o, x(1, 0, 0), y(0, 1, 0), z(0, 0, 1), tilted(std::cos(1e-4), std::sin(1e-4), 0);
  struct Case {
    char const* name;
    AffineSpan a, b;
    int dimension;
    XYZ normal;
  };
  for (auto const& [name, a, b, dimension, normal] : {
           Case{"one point twice", spanOf(0, o), spanOf(0, {0, 0, 1e-5}), 0, {}},
           Case{"two points", spanOf(0, o), spanOf(0, {0, 3, 4}), 1, {}},
           Case{"one line, other origin", spanOf(1, o), spanOf(1, {500, 1e-5, 0}, -x, y), 1, {}},
           Case{"parallel lines", spanOf(1, o), spanOf(1, {7, 0, 2}, -x, y), 2, y},
           Case{"crossing lines", spanOf(1, o), spanOf(1, {7, 0, 0}, z, x), 2, y},
           Case{"skew lines", spanOf(1, o), spanOf(1, {0, 1, 0}, z, x), 3, {}},
           // The slight tilt of the plane's first axis must not be taken for a direction of its own.
           Case{"line and noisy plane", spanOf(1, o), spanOf(2, o, tilted + z * 1e-5, XYZ(-tilted.y, tilted.x, 0)), 2,
                z},
           Case{"plane and line in it", spanOf(2, o), spanOf(1, {9, 9, 0}, y, z), 2, z},
           Case{"plane and line above", spanOf(2, o), spanOf(1, {9, 9, 1}, y, z), 3, {}},
           Case{"nothing yet", AffineSpan(), spanOf(2, o, y, z), 2, x},
       }) {
    SCOPED_TRACE(name);
    AffineSpan combined = a;
    EXPECT_EQ(combineAffineSpans(5e-5, &combined, b), ERR_SUCCESS);
    EXPECT_EQ(combined.dimension(), dimension);
    EXPECT_TRUE(combined.m_frame.isRightHanded());
    if (dimension == 2) {
      // The normal may point to either side, so only the size of the product counts.
      EXPECT_NEAR(std::fabs(vecDot(combined[2], normal)), 1, 1e-9);
    }
    double dist = -1;
    // The combined span must still reach the origin of b, up to the tolerance.
    EXPECT_EQ(projectPointToAffineSpan(b.origin(), combined, &dist), ERR_SUCCESS);
    EXPECT_LT(dist, 5e-5);
  }
  AffineSpan combined;
  // One empty span simply takes over the other, as in "nothing yet", but two empty ones give no
  // result.
  EXPECT_EQ(combineAffineSpans(1e-9, &combined, AffineSpan()), ERR_BAD_ARGUMENTS);
}

TEST(AffineSpan, vectorsAgainstTheSpan) {
  XYZ const x(2, 0, 0), z(0, 0, 2), slanted(1, 0, 1);
  struct Case {
    int dimension;
    XYZ v;
    bool orthogonal, tangent;
  };
  // The extremes follow from the dimension: any vector is orthogonal to a point and tangent to the
  // whole space. The slanted one leaves the plane at 45 degrees and is neither.
  for (auto const& [dimension, v, orthogonal, tangent] : {
           Case{0, x, true, false},
           Case{1, x, false, true},
           Case{1, z, true, false},
           Case{2, x, false, true},
           Case{2, z, true, false},
           Case{2, slanted, false, false},
           Case{3, slanted, false, true},
       }) {
    bool isOrthogonal = !orthogonal, isTangent = !tangent;
    EXPECT_EQ(spanOf(dimension, {}).isVecOrthogonalOrTangentToSpan(v, &isOrthogonal, &isTangent), ERR_SUCCESS);
    EXPECT_EQ(isOrthogonal, orthogonal) << dimension;
    EXPECT_EQ(isTangent, tangent) << dimension;
  }
  // A length has no influence on whether a direction leaves the plane.
  AffineSpan plane = spanOf(2, {});
  // The share off the plane decides: 0.1 / 1e4 is 1e-5 and below 5e-5, while 1e-6 / 1e-3 is 1e-3
  // and adds a direction, although its absolute height is far smaller.
  EXPECT_FALSE(addVectorToBasis(&plane, XYZ(1e4, 0, 0.1), 5e-5));
  EXPECT_TRUE(addVectorToBasis(&plane, XYZ(1e-3, 0, 1e-6), 5e-5));
  EXPECT_EQ(plane.dimension(), 3);
}

}
