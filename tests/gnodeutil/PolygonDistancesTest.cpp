/*
 * Checks polygons given as plain corner lists, closed from the last corner back to the first. The
 * tests cover the least squared distance between two outlines, the place of a chord relative to
 * its polygon, and whether an integer point lies inside an integer polygon. Degenerate input has
 * to be refused or reported as failure, with defined outputs in the first two.
 */
#include "gnodeutil/PolygonDistances.h"

#include <gtest/gtest.h>

#include "topology/SampleSolids.h"

namespace {

Arr<double[2]> makeArr(std::vector<UV> const& pnts) {
  Arr<double[2]> arr;
  for (UV const& pnt : pnts) arr.append(pnt);
  return arr;
}

TEST(PolygonDistancesTest, PolygonsAreMeasured) {
  std::vector<UV> const square = makeRectangle({0, 0}, {1, 1});
  struct {
    std::vector<UV> other;
    Err err;
    // Distances are between the outlines, so a square lying 0.5 inside a larger one gives 0.25 and
    // not 0. Refused input sets the result to 0, while the side without length leaves the least
    // value found so far.
    double distSqr;
  } const cases[] = {
      {makeRectangle({3, 0}, {4, 1}), ERR_SUCCESS, 4},
      {makeRectangle({-0.5, -0.5}, {1.5, 1.5}), ERR_SUCCESS, 0.25},
      {makeRectangle({0.5, 0.25}, {2, 0.75}), ERR_SUCCESS, 0},  // crosses one side
      {makeRectangle({-1, 0.25}, {2, 0.75}), ERR_SUCCESS, 0},   // no corner inside the other
      {{{2, 0.5}, {3, 0}, {3, 1}}, ERR_SUCCESS, 1},             // a corner against a side
      {{{2, 0}, {3, 0}}, ERR_BAD_ARGUMENTS, 0},
      {{{2, 0}, {2, 0}, {3, 1}}, ERR_FAILURE, 1},  // a side without length, after one that was measured
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    double distSqr = 7;
    EXPECT_EQ(mock_closedPolylineMinDistSqr(makeArr(square), makeArr(test.other), distSqr), test.err);
    EXPECT_DOUBLE_EQ(distSqr, test.distSqr);
  }
  // The search ends before the crossing is found.
  double const threshold = 10;
  double distSqr;
  EXPECT_EQ(mock_closedPolylineMinDistSqr(makeArr(square), makeArr(makeRectangle({-1, 0.25}, {2, 0.75})), distSqr,
                                          &threshold),
            ERR_SUCCESS);
  // With a threshold the result is just some distance below it, not the least one. These outlines
  // cross, so a full search would have given 0.
  EXPECT_GT(distSqr, 0);
}

TEST(PolygonDistancesTest, ChordsAreClassified) {
  std::vector<UV> const square = makeRectangle({0, 0}, {1, 1});
  std::vector<UV> const angle = {{0, 0}, {2, 0}, {2, 1}, {1, 1}, {1, 2}, {0, 2}};
  std::vector<UV> const comb = {{0, 0}, {5, 0}, {5, 2}, {4, 2}, {4, 1}, {3, 1},
                                {3, 3}, {2, 3}, {2, 1}, {1, 1}, {1, 2}, {0, 2}};
  struct {
    std::vector<UV> polygon;
    int from, to;
    Err err;
    // The chord lies inside at -1 and outside at 1. It gets 0 when it runs along sides or does
    // both, and also when the input is refused.
    int position;
  } const cases[] = {
      {square, 0, 2, ERR_SUCCESS, -1},
      {square, 0, 1, ERR_SUCCESS, 0},
      {angle, 2, 4, ERR_SUCCESS, 1},
      {comb, 3, 10, ERR_SUCCESS, 0},                             // through the middle tooth
      {{{0, 0}, {1, 0}, {2, 0}, {2, 1}}, 0, 2, ERR_SUCCESS, 0},  // along two sides
      {square, 0, 4, ERR_BAD_ARGUMENTS, 0},
      {{{0, 0}, {1, 0}}, 0, 1, ERR_BAD_ARGUMENTS, 0},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    int position = 7;
    EXPECT_EQ(findChordPositionFor2dRegion(makeArr(test.polygon), test.from, test.to, &position), test.err);
    EXPECT_EQ(position, test.position);
  }
}

TEST(PolygonDistancesTest, IntegerPolygonsHoldPointsOfAnySize) {
  // With the larger unit the coordinates still fit an int, 11 * 190000000 being 2.09e9. The
  // triangle's sides span 3.8e9, which does not fit, and the product of two such spans exceeds
  // even a signed 64-bit integer.
  for (int const unit : {1, 190000000}) {
    int const square[4][2] = {{0, 0}, {10 * unit, 0}, {10 * unit, 10 * unit}, {0, 10 * unit}};
    int const triangle[3][2] = {{-10 * unit, -10 * unit}, {10 * unit, 10 * unit}, {-10 * unit, 10 * unit}};
    struct {
      int n;
      int const (*polygon)[2];
      int u, v;
      // Points on the low sides, u = 0 or v = 0, are outside and those on the high sides inside,
      // so a point on a side between two adjoining squares belongs to one of them.
      bool isInside;
    } const cases[] = {{4, square, 5, 5, true},  {4, square, 11, 5, false}, {4, square, -1, 5, false},
                       {4, square, 5, 0, false}, {4, square, 0, 5, false},  {4, square, 5, 10, true},
                       {4, square, 10, 5, true}, {3, triangle, 8, 9, true}, {3, triangle, 9, 8, false}};
    for (auto const& test : cases) {
      SCOPED_TRACE(testing::Message() << "unit " << unit << " case " << &test - cases);
      int const pnt[2] = {test.u * unit, test.v * unit};
      EXPECT_EQ(pntInsideIntPolygon(test.n, test.polygon, pnt), test.isInside);
    }
  }
}

}
