/*
 * Checks work on chains of curves, where a place is a curve index plus a parameter on that curve.
 * Intervals between two places are divided evenly, turned into loops or appended to a list, and
 * the unit square serves as the chain in each of these tests. On a closed chain an interval may
 * run past the last curve to the first, on an open one it may not. The last test offsets a polygon
 * given by its corners.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "curves/loops/CurveLoop.h"
#include "gnodeutil/EquipartitionPolycurve.h"
#include "gnodeutil/OffsetLoopFromPoints.h"
#include "gnodeutil/PolycurveIntervals.h"
#include "pictor/curves/analytic/GLine.h"

namespace {

// The unit square, counter-clockwise. Every line runs over [0, 1].
OwnerArr<GCurve> makeSquare() {
  XYZ const corners[] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}};
  OwnerArr<GCurve> chain;
  // The index wraps around, so the fourth line ends where the first one starts.
  for (int i = 0; i < 4; ++i) chain.append(new GLine(corners[i], corners[(i + 1) % 4]));
  return chain;
}

TEST(PolycurveTest, IntervalsAreDividedEvenly) {
  OwnerArr<GCurve> const square = makeSquare();
  Arr<GCurve const*> chain;
  ASSERT_EQ(makePolycurve(square, chain), ERR_SUCCESS);
  using Places = std::vector<PolycurveParam>;
  // Places can be read as one running parameter from 0 to 4. From {0, 0.25} to {2, 0.75} is 2.5
  // long, so five parts step by 0.5. From {1, 0.5} to {1, 0.25} the way leads round the square,
  // 3.75 long, and its middle is 1.5 + 1.875 = 3.375, which is {3, 0.375}. Equal bounds fail
  // instead of meaning a full round.
  struct {
    int n;
    Places bounds;  // empty: the whole chain
    Err err;
    Places expected;
  } const cases[] = {
      {2, {}, ERR_SUCCESS, {{0, 0}, {1, 1}, {3, 1}}},
      {1, {{1, 0.5}, {2, 0.5}}, ERR_SUCCESS, {{1, 0.5}, {2, 0.5}}},
      {5, {{0, 0.25}, {2, 0.75}}, ERR_SUCCESS, {{0, 0.25}, {0, 0.75}, {1, 0.25}, {1, 0.75}, {2, 0.25}, {2, 0.75}}},
      {2, {{0, 0.5}, {3, 0.5}}, ERR_SUCCESS, {{0, 0.5}, {2, 0}, {3, 0.5}}},
      {4, {{3, 0.5}, {0, 0.5}}, ERR_SUCCESS, {{3, 0.5}, {3, 0.75}, {3, 1}, {0, 0.25}, {0, 0.5}}},
      {2, {{1, 0.5}, {1, 0.25}}, ERR_SUCCESS, {{1, 0.5}, {3, 0.375}, {1, 0.25}}},
      {2, {{1, 0.5}, {1, 0.5}}, ERR_FAILURE, {}},
      {2, {{1, 0.5}, {4, 0.5}}, ERR_BAD_ARGUMENTS, {}},
      {2, {{1, 0.5}, {2, 1.1}}, ERR_BAD_ARGUMENTS, {}},
      {0, {}, ERR_BAD_ARGUMENTS, {}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Arr<PolycurveParam> places;
    EXPECT_EQ(equipartitionPolycurveInParametricSpace(chain, test.n, &places,
                                                      test.bounds.empty() ? nullptr : test.bounds.data()),
              test.err);
    if (test.err) continue;
    ASSERT_EQ(places.size(), test.expected.size());
    for (int i = 0; i < places.size(); ++i) {
      XYZ pnt, expected;  // the end of a curve is the start of the next one
      chain[places[i].curve]->evaluate(/*normalized=*/false, places[i].param, pnt);
      // Comparing points instead of places lets {1, 1} and {2, 0} both stand for the corner (1, 1,
      // 0).
      chain[test.expected[i].curve]->evaluate(/*normalized=*/false, test.expected[i].param, expected);
      EXPECT_TRUE(almostEqual(pnt, expected)) << i;
    }
  }
}

TEST(PolycurveTest, IntervalsBecomeLoops) {
  OwnerArr<GCurve> const square = makeSquare();
  // The first line now ends at (0.8, 0, 0), so 0.5 on it means x = 0.4 when normalised and x = 0.5
  // when raw.
  square[0]->setEndParam(1, 0.8);  // normalised and raw parameters differ
  struct {
    bool normalized, open;
    PolycurveParam start, end;
    Err err;
    int numCurves;
    XYZ startPnt, endPnt;
  } const cases[] = {
      {false, false, {3, 0.5}, {1, 0.5}, ERR_SUCCESS, 3, {0, 0.5, 0}, {1, 0.5, 0}},
      {false, true, {3, 0.5}, {1, 0.5}, ERR_FAILURE, 0, {}, {}},
      {false, true, {0, 0.5}, {1, 0}, ERR_SUCCESS, 1, {0.5, 0, 0}, {0.8, 0, 0}},
      {true, true, {0, 0.5}, {0, 1}, ERR_SUCCESS, 1, {0.4, 0, 0}, {0.8, 0, 0}},
      {false, false, {1, 0.5}, {1, 0.25}, ERR_SUCCESS, 5, {1, 0.5, 0}, {1, 0.25, 0}},
      {false, true, {1, 0.5}, {1, 0.5}, ERR_SUCCESS, 0, {}, {}},
      {false, false, {1, 0.5}, {4, 0.5}, ERR_BAD_ARGUMENTS, 0, {}, {}},
      {false, false, {-1, 0.5}, {2, 0.5}, ERR_BAD_ARGUMENTS, 0, {}, {}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<CurveLoop> loop(new CurveLoop);
    EXPECT_EQ(makeLoopFromPolycurveInterval(test.normalized, square, test.open, test.start, test.end, loop), test.err);
    // A case without curves may hand back a null loop, which counts as zero here.
    ASSERT_EQ(loop ? loop->numCurves() : 0, test.numCurves);
    if (!loop) continue;
    XYZ start, end;
    loop->first()->getEnd(0, start);
    loop->last()->getEnd(1, end);
    EXPECT_TRUE(almostEqual(start, test.startPnt));
    EXPECT_TRUE(almostEqual(end, test.endPnt));
  }
}

TEST(PolycurveTest, OpenIntervalsAreAppended) {
  OwnerArr<GCurve> square = makeSquare();
  OwnerArr<GCurve> curves;
  OwnerArr<GNode> nodes;
  // An entry already in the list shows that the call appends: 1 + 2 = 3.
  curves.append(new GLine);
  EXPECT_EQ(appendOpenPolycurveIntervalCurves(square, {0, 1}, {2, 0.5}, &curves, &nodes), ERR_SUCCESS);
  EXPECT_EQ(curves.size(), 3);  // nothing of the first line
  // With both lists passed, the curves go to the first and this one stays empty.
  EXPECT_EQ(nodes.size(), 0);
  EXPECT_EQ(curves[2]->getEndParam(1), 0.5);
  EXPECT_EQ(appendOpenPolycurveIntervalCurves(square, {2, 0.5}, {0, 0}, &curves, nullptr), ERR_BAD_ARGUMENTS);
  // The null comes after a usable line, and still nothing of the chain may have been appended.
  square.set(1, nullptr);
  EXPECT_EQ(appendOpenPolycurveIntervalCurves(square, {0, 0}, {2, 0.5}, nullptr, &nodes), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(nodes.size(), 0);
}

TEST(PolycurveTest, PolygonsAreOffset) {
  Arr<XYZ> pnts;
  for (XYZ const& pnt : {XYZ(0, 0, 0), XYZ(4, 0, 0), XYZ(4, 4, 0), XYZ(0, 4, 0)}) pnts.append(pnt);
  XYZ const up(0, 0, 1);
  OwnerArr<CurveLoop> loops;
  ASSERT_EQ(makeOfsetCurveLoopFromPnts(loops, pnts, 1, &up, nullptr, 1, 2, 3), ERR_SUCCESS);
  ASSERT_EQ(loops.size(), 1);
  ASSERT_EQ(loops[0]->numCurves(), 4);
  XYZ corner;
  loops[0]->first()->getEnd(0, corner);
  // The corners run counter-clockwise seen from above, so the offset of 1 goes outwards.
  EXPECT_TRUE(almostEqual(corner, XYZ(-1, -1, 0)));
  EXPECT_EQ(loops[0]->last()->getTag(), 3);

  // Repeating the last corner makes a side without length. The call is refused and the loop from
  // the call before is cleared from the list.
  pnts.append(pnts[3]);
  EXPECT_EQ(makeOfsetCurveLoopFromPnts(loops, pnts, 1, &up, nullptr, 1, 2, 3), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(loops.size(), 0);
}

}
