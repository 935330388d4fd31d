/*
 * Checks how lines and arcs keep their parameter range: how bounds are set, ordered and cut, how
 * open ends are reported, and how a parameter is shifted by whole turns or matched to an end. A
 * range set by boundCurve or setEndParam is read back through the getters. Lines stand for endless
 * curves and arcs for cyclic ones.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"

namespace {

void expectBounds(GCurve const& curve, double start, double end) {
  EXPECT_TRUE(curve.isBound());
  EXPECT_DOUBLE_EQ(curve.getEndParam(0), start);
  EXPECT_DOUBLE_EQ(curve.getEndParam(1), end);
}

TEST(CurveBounds, rangesArePutInOrderAndCutToATurn) {
  GLine line;
  GArc arc;
  DbgReportCapture reports;
  line.boundCurve(5, -2);
  expectBounds(line, -2, 5);
  EXPECT_EQ(reports.count("Inverted parameters in GCurve::boundCurve."), 1);
  line.boundCurve(3, 3);
  expectBounds(line, 3, 3);
  // Neither a NaN nor a null range may disturb the bounds already set.
  line.boundCurve(0, NAN);
  line.boundCurve(nullptr);
  expectBounds(line, 3, 3);

  double const hair = 5e-10;
  // The range of 10 is longer than a turn, so a turn about its middle (-1 + 9) / 2 = 4 is kept. An
  // excess of only 5e-10 leaves the start in place instead.
  arc.boundCurve(-1, 9);
  expectBounds(arc, 4 - PI, 4 + PI);
  arc.boundCurve(0, 2 * M_PI + hair);
  expectBounds(arc, 0, TWO_PI);
  arc.boundCurve(1, 1 + TWO_PI - hair);
  expectBounds(arc, 1, 1 + TWO_PI - hair);
  // Just the inverted range was reported; cutting to a turn and ignoring bad input are silent.
  EXPECT_EQ(reports.get().size(), 1);
}

TEST(CurveBounds, twoCallsReachAnyRangeInEitherOrder) {
  double const ranges[][2] = {{0.2, 0.4}, {5, 8}, {-9, -4}, {0, TWO_PI}, {3, 3}};
  for (auto const& range : ranges) {
    for (int first = 0; first < 2; ++first) {
      GArc arc, bound;
      GLine line;
      bound.boundCurve(0, 1);
      for (GCurve* curve : {static_cast<GCurve*>(&arc), static_cast<GCurve*>(&bound), static_cast<GCurve*>(&line)}) {
        // The first call may pass the other end for a while: start 5 on a curve bound to 0..1 lies
        // beyond its end until 8 is set.
        curve->setEndParam(first, range[first]);
        curve->setEndParam(1 - first, range[1 - first]);
        expectBounds(*curve, range[0], range[1]);
      }
    }
  }
}

TEST(CurveBounds, openEndsAreThoseOfUnboundLines) {
  GLine line;
  GArc const arc;
  double range[2] = {7, 7};
  bool startOpen = false, endOpen = false;
  line.getEndParams(range, &startOpen, &endOpen);
  EXPECT_TRUE(startOpen && endOpen);
  EXPECT_EQ(range[1], 1e30);
  EXPECT_EQ(line.getGeomParamRange(range), ERR_FAILURE);
  EXPECT_EQ(line.rawParam(0.3), 0.3);
  XYZ p(9, 9, 9);
  line.getEnd(1, p);
  EXPECT_EQ(p, XYZ());

  line.boundCurve(2, 4);
  line.getEndParams(range, &startOpen, &endOpen);
  EXPECT_FALSE(startOpen || endOpen);
  // The last argument makes even a bound line count as open.
  line.getEndParams(range, &startOpen, nullptr, true);
  EXPECT_TRUE(startOpen);
  arc.getEndParams(range, &startOpen);
  EXPECT_FALSE(startOpen);
  // A full turn ends at this shortened value, about 6e-15 below 2π, and the comparison is exact.
  EXPECT_EQ(range[1], 6.28318530717958);
  EXPECT_EQ(arc.rawParam(0.5), 6.28318530717958 / 2);
}

TEST(CurveBounds, parametersAreShiftedIntoTheBounds) {
  GArc arc;
  // For bounds 0..1 the middle is 0.5. There 5 moves to -1.28, which is 1.78 away instead of 4.5,
  // while 3 stays because 3 - 2π would be further off.
  struct {
    double start, end, t, adjusted;
  } const cases[] = {
      {5, 8, 0.5, 0.5 + TWO_PI},   {5, 8, 6, 6}, {5, 8, 5 - 5e-10, 5 - 5e-10},  // next to an end: unchanged
      {0, 1, 5, 5 - TWO_PI},       {0, 1, 3, 3}, {0, 1, 3 + 7 * TWO_PI, 3},     // outside: near the middle
      {0, TWO_PI, TWO_PI, TWO_PI},
  };
  for (auto const& c : cases) {
    arc.boundCurve(c.start, c.end);
    double t = c.t;
    arc.adjustParamForPeriodicities(&t);
    EXPECT_NEAR(t, c.adjusted, 1e-13) << c.start << ' ' << c.end << ' ' << c.t;
  }
  arc.unBoundCurve();
  double t = -1;
  arc.adjustParamForPeriodicities(&t);
  EXPECT_DOUBLE_EQ(t, TWO_PI - 1);
}

TEST(CurveBounds, withinTellsTheEnds) {
  GLine line;
  // The last column is 0 for the start, 1 for the end and -1 for neither. Where both ends
  // coincide, the start wins.
  struct {
    double t;
    bool within;
    int which;
  } const cases[] = {{2, true, 0},  {2 - 5e-10, true, 0}, {1.9, false, -1},
                     {3, true, -1}, {4, true, 1},         {NAN, false, -1}};
  line.boundCurve(2, 4);
  for (auto const& c : cases) {
    int which = 9;
    EXPECT_EQ(line.isParamWithin(c.t, &which), c.within) << c.t;
    EXPECT_EQ(which, c.which) << c.t;
  }
  line.boundCurve(2, 2);
  int which = 9;
  EXPECT_TRUE(line.isParamWithin(2, &which));
  EXPECT_EQ(which, 0);
}

}
