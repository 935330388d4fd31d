/*
 * Tests a set that treats points within a tolerance as one and keeps the values added with each.
 * Two sets can be compared point by point, for what either lacks, or roughly by their bounding
 * boxes.
 */
#include "gnodeutil/ComparablePointSet.h"

#include <gtest/gtest.h>

#include <cmath>

#include "pictor/curves/Tolerances.h"

namespace {

double const TOL = TessDefaults::VertexEps;

ComparablePointSet makeSet(std::initializer_list<XYZ> pnts, XYZ const& shift = XYZ()) {
  ComparablePointSet set;
  for (XYZ const& pnt : pnts) set.addPoint(pnt + shift, nullptr);
  return set;
}

TEST(ComparablePointSetTest, ClosePointsShareTheirValues) {
  // Only the addresses matter, as they tell the entries apart.
  int const values[3] = {};
  ComparablePointSet set;
  set.addPoint(XYZ(), &values[0]);
  set.addPoint(XYZ(TOL / 10, 0, 0), &values[1]);
  set.addPoint(XYZ(-TOL / 2, TOL / 2, 0), &values[2]);
  // A point that isn't a number is dropped together with its value.
  set.addPoint(XYZ(NAN, 0, 0), &values[0]);
  EXPECT_EQ(set.size(), 1);
  XYZ origin, far(1, 2, 3), bad(NAN, 0, 0);
  ASSERT_EQ(set.getAssociatedValues(origin).size(), 3);
  EXPECT_EQ(set.getAssociatedValues(origin)[2], &values[2]);
  EXPECT_TRUE(set.getAssociatedValues(far).empty());
  EXPECT_TRUE(set.getAssociatedValues(bad).empty());
  // Asking for the unknown point far has added it without values; asking for bad added nothing.
  EXPECT_EQ(set.size(), 2);
}

TEST(ComparablePointSetTest, SetsListWhatTheOtherLacks) {
  ComparablePointSet a = makeSet({{0, 0, 0}, {1, 0, 0}, {0, 5, 0}});
  // Another order and a shift below the tolerance must not count as a difference.
  ComparablePointSet same = makeSet({{0, 5, 0}, {1, 0, 0}, {0, 0, 0}}, XYZ(TOL / 3, -TOL / 3, 0));
  ComparablePointSet other = makeSet({{1, 0, 0}, {0, 0, 7}}), none;
  // In the second case (0, 0, 0) and (0, 5, 0) are missing from other, (0, 0, 7) from a, and (1,
  // 0, 0) is in both.
  struct {
    ComparablePointSet &a, &b;
    bool isSame;
    int missingFromB, missingFromA, common;
  } const cases[] = {{a, same, true, 0, 0, 3},
                     {a, other, false, 2, 1, 1},
                     {a, none, false, 3, 0, 0},
                     {none, a, false, 0, 3, 0},
                     {none, none, true, 0, 0, 0}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Arr<XYZ> missingFromB, missingFromA, common;
    EXPECT_EQ(ComparablePointSet::compare(test.a, test.b, &missingFromB, &missingFromA, &common), test.isSame);
    EXPECT_EQ(missingFromB.size(), test.missingFromB);
    EXPECT_EQ(missingFromA.size(), test.missingFromA);
    EXPECT_EQ(common.size(), test.common);
  }
}

TEST(ComparablePointSetTest, BoxesTellDistanceAndSize) {
  ComparablePointSet a = makeSet({{0, 0, 0}, {2, 2, 0}}), moved = makeSet({{0, 0, 0}, {2, 2, 0}}, XYZ(-1, 0, 0));
  ComparablePointSet larger = makeSet({{-1, 0, 0}, {3, 2, 0}}), none;
  struct {
    ComparablePointSet& other;
    // The distance is that of the centers: larger has the same center as a, but is 4 wide instead
    // of 2. An empty set has no box and gives huge values.
    double distance, mismatch;
  } const cases[] = {{moved, 1, 0}, {larger, 0, 0.5}, {none, 1e30, 1e28}};
  for (auto const& test : cases) {
    double distance, mismatch;
    ComparablePointSet::doBoundingBoxesMatch(a, test.other, &distance, &mismatch);
    EXPECT_DOUBLE_EQ(distance, test.distance);
    EXPECT_DOUBLE_EQ(mismatch, test.mismatch);
  }
}

}
