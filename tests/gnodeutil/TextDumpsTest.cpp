/*
 * Pins the exact text that the dump helpers write for vectors, curve ends, intervals and sets, and
 * checks the ordering of points by height. Each case writes through a context into a string of its
 * own, which is compared character by character, so spacing, line ends and punctuation count too.
 */
#include "gnodeutil/TextDumps.h"

#include <gtest/gtest.h>

#include <functional>

#include "gnodeutil/CompareVec3dByZ.h"
#include "pictor/curves/analytic/GLine.h"

namespace {

TEST(TextDumpsTest, FormatsAreFixed) {
  GLine const line(XYZ(0, 0, 0), XYZ(4, 0, 0)), unbound;
  double const vec[3] = {1, 2.345, -3};
  crs::Set<ElementId> ids;
  // Six ids are one more than fit on a line of the set dump, so the break after five shows.
  for (int i = 10; i < 16; ++i) ids.insert(ElementId(i));
  Arr<int> values;
  for (int i = 0; i < 4; ++i) values.append(70 + i);
  struct {
    std::function<void(ADumpContext&)> dump;
    char const* expected;
  } const cases[] = {
      {[&](ADumpContext& c) { dumpVec2S(c, vec, "100%s ", "\n"); }, "100%s <1.00 2.35 -3.00>\n"},
      {[&](ADumpContext& c) { dumpGCurveEnds(c, &unbound); }, "GLine unbound.\n"},
      {[&](ADumpContext& c) { dumpGCurveEnds(c, &line); },
       "GLine params=<  0.000   4.000>, pnts  <0.00 0.00 0.00>-<4.00 0.00 0.00>\n"},
      {[&](ADumpContext& c) { dumpGCurveIntervalEnds(c, &line, 0, 4); },
       "GLine - <[[0.0000,  4.0000]]>, [<0.00 0.00 0.00>-[<4.00 0.00 0.00>]\n"},
      {[&](ADumpContext& c) { dumpGCurveIntervalEnds(c, &line, 1, 4); },
       "GLine - <0.0000 [[1.0000,  4.0000]]>, [<0.00 0.00 0.00>--<1.00 0.00 0.00>-[<4.00 0.00 0.00>]\n"},
      {[&](ADumpContext& c) { dumpGCurveIntervalEnds(c, &line, 1, 3); },
       "GLine - <0.0000 [[1.0000,  3.0000]] 4.0000>, <0.00 0.00 0.00>-<4.00 0.00 0.00>\n"},
      {[&](ADumpContext& c) { dumpGCurveIntervalEnds(c, &line, 1, 5); },
       "GLine - bounded=<0.0000, 4.0000>, interval=<1.0000 5.0000> is MISPLACED!!!!!!"},
      {[&](ADumpContext& c) { dumpGCurveIntervalEnds(c, &unbound, 1, 1); },
       "GLine - unbounded,    zero or flipped interval=<1.0000 1.0000>!!!!!!!\n"},
      {[&](ADumpContext& c) { dumpGCurveIntervalEnds(c, &unbound, 1, 2); },
       "GLine - interval=<1.0000 2.0000>, points=<1.00 0.00 0.00>-<2.00 0.00 0.00>\n"},
      {[&](ADumpContext& c) { dumpElemIdSet(c, ids); },
       "set with 6 elems :\n   0)=10,1)=11,2)=12,3)=13,4)=14,\n   5)=15,\n"},
      {[&](ADumpContext& c) {
         // The numbers are used as indices into the values where they fit: 3 finds 73, while 9 is
         // past the four entries and is printed alone.
         dumpIntSet(c, {3, 9}, "ends", &values);
       },
       "ends with 2 elems : 3)=73, 9,\n"},
      {[&](ADumpContext& c) { dumpIntSet(c, {}, "ends", &values); }, "ends empty\n"},
  };
  for (auto const& test : cases) {
    AString text;
    ADumpContext context(&text);
    test.dump(context);
    EXPECT_STREQ(text.c_str(), test.expected);
  }
}

TEST(TextDumpsTest, PointsAreOrderedByHeight) {
  double const low[3] = {0, 0, 0}, further[3] = {5, 5, 1e-10}, high[3] = {-1, -1, 1};
  // A point compares true with itself, so the test is "not higher" and not a strict order.
  EXPECT_TRUE(compareVec3dByZ(low, low));
  EXPECT_TRUE(compareVec3dByZ(low, further));
  // Heights are compared without tolerance: 1e-10 is enough to decide, and x and y play no part.
  EXPECT_FALSE(compareVec3dByZ(further, low));
  EXPECT_TRUE(compareVec3dByZ(further, high));
}

}
