// The steps of the strips, on planar faces where (u, v) = (x, y).
#include <gtest/gtest.h>

#include "Triangulation/faces/IsolinePoints.h"
#include "Triangulation/faces/IsolineValues.h"
#include "topology/SampleSolids.h"

namespace {

using Values = std::vector<double>;

// Picks one value out of each item, so that EXPECT_EQ can compare and print whole lists.
template <class Items, class Get>
Values list(Items const& items, Get get) {
  Values values;
  for (auto const& item : items) values.push_back(get(item));
  return values;
}

// The sides are divided by how far they advance in the parameter across, 0 for u and 1 for v. The
// polygon points to edges of the sheet, which therefore has to outlive it.
LoopPolygon makePolygon(Owner<Geometry> const& sheet, int across, double step) {
  Face const* const face = getFace(*sheet, 0);
  return polygonFromLoop(face, face->getFirstLoop(), across, step);
}

TEST(StripsTest, LongSidesAreDivided) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {2.5, 1})});
  LoopPolygon const polygon = makePolygon(sheet, 0, 1);
  // With a step of 1, each side of length 2.5 falls into five pieces of 0.5. The upright sides
  // don't advance in u and stay whole, which makes 5 + 1 + 5 + 1 = 12 points.
  Values const expected = {0, 0.5, 1, 1.5, 2, 2.5, 2.5, 2, 1.5, 1, 0.5, 0};
  ASSERT_EQ(polygon.size(), 12);
  for (int i = 0; i < polygon.size(); ++i) EXPECT_NEAR(polygon[i].uv.u, expected[i], 1e-9) << i;
  // A vertex belongs to the edge that follows it.
  Edge const* const first = getFace(*sheet, 0)->getFirstLoop()->first();
  EXPECT_EQ(polygon[0].edge, first);
  EXPECT_NE(polygon[5].edge, first);
}

TEST(StripsTest, IsolinesPassThroughTurns) {
  // Steps start anew at each turn: 0.50003 is followed by 0.90003. A last isoline too close to the
  // next turn is left out: with a step of 0.33, 0.99 is dropped before 1, but with 0.32, 0.96
  // stays. The turns 0.5 and 0.50003 are near enough to count as one.
  struct {
    Values turns;
    double step;
    Values isolines;
  } const cases[] = {
      {{0, 1}, 0.3, {0, 0.3, 0.6, 0.9, 1}},
      {{0, 1}, 0.32, {0, 0.32, 0.64, 0.96, 1}},
      {{0, 1}, 0.33, {0, 0.33, 0.66, 1}},
      {{1, 0, 0.5, 0.50003}, 0.4, {0, 0.4, 0.50003, 0.90003, 1}},
  };
  for (auto const& test : cases) {
    Arr<double> turns;
    for (double const turn : test.turns) insertSortedWithTolerance(turn, &turns);
    Arr<double> const isolines = makeIsolineValues(turns, test.step);
    ASSERT_EQ(isolines.size(), int(test.isolines.size()));
    for (int i = 0; i < isolines.size(); ++i) EXPECT_NEAR(isolines[i], test.isolines[i], 1e-12);
  }

  // A zigzag turns back at its tips; level sides turn once.
  Owner<Geometry> const zigzag = makeSheet({{{0, 0}, {4, 0}, {4, 3}, {3, 1}, {2, 2}, {1, 1.00003}, {0, 3}}});
  Arr<double> turns = collectTurningValues(makePolygon(zigzag, 0, 10), 1);
  // Sorted here so that the order in which the turns are collected doesn't matter.
  std::sort(turns.begin(), turns.end());
  ASSERT_EQ(turns.size(), 4);
  // The tips at 1 and 1.00003 become one turn at their mean, 1.000015, and the two tips at 3 also
  // count once.
  double const expected[] = {0, 1.000015, 2, 3};
  for (int i = 0; i < 4; ++i) EXPECT_NEAR(turns[i], expected[i], 1e-9);
}

TEST(StripsTest, CrossingsOfSidesOnTheIsoline) {
  Owner<Geometry> const square = makeSheet({makeRectangle({0, 0}, {2, 2})});
  Arr<LoopPolygon> polygons;
  polygons.append(makePolygon(square, 0, 10));
  // A side that lies on the isoline gives no crossing of its own. At 0 only the upright sides
  // above it count, at 2 only those below, and at 0.7 they count for both.
  struct {
    double value;
    Values fromAbove, fromBelow;
  } const cases[] = {{0, {0, 2}, {}}, {0.7, {0, 2}, {0, 2}}, {2, {}, {0, 2}}, {3, {}, {}}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.value);
    Arr<IsolineCrossing> fromAbove, fromBelow;
    findIsolineCrossings(getFace(*square, 0), 1, test.value, polygons, /*onCurves=*/true, &fromAbove, &fromBelow);
    auto const getCoordinate = [](IsolineCrossing const& crossing) { return crossing.coordinate; };
    // The comparison is exact and includes the order: crossings ascend along the isoline, though
    // the loop meets the side at 2 before the one at 0.
    EXPECT_EQ(list(fromAbove, getCoordinate), test.fromAbove);
    EXPECT_EQ(list(fromBelow, getCoordinate), test.fromBelow);
  }
}

TEST(StripsTest, PointsAlongAnIsoline) {
  auto const makeCrossings = [](Values const& coordinates) {
    Arr<IsolineCrossing> crossings;
    for (double const coordinate : coordinates) crossings.extend().coordinate = coordinate;
    return crossings;
  };
  Arr<IsolinePoint> const pnts = tessellateIsoline(makeCrossings({0, 1}), makeCrossings({0.00004, 1.5}), 0.3);
  // The crossings at 0 and 0.00004 merge into one at 0. Steps of 0.3 start anew at the crossing at
  // 1, so 1.3 follows, and then the last crossing at 1.5.
  Values const expected = {0, 0.3, 0.6, 0.9, 1, 1.3, 1.5};
  ASSERT_EQ(pnts.size(), int(expected.size()));
  for (int i = 0; i < pnts.size(); ++i) {
    EXPECT_NEAR(pnts[i].coordinate, expected[i], 1e-12);
    // The crossings of both lists are marked, here 0, 1 and 1.5, and the points stepped in between
    // are not.
    EXPECT_EQ(pnts[i].isCrossing, i == 0 || i == 4 || i == 6);
  }
}

}
