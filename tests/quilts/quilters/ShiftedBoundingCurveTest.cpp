/*
 * Checks how createShiftedBoundingCurve rebuilds a curve once both ends have moved by their shift
 * times a common distance. One table moves the ends of a half circle and compares start, middle
 * and end of the result; the other holds input that must be refused with a certain error and one
 * debug report. The middle point tells most, since the new ends follow from the shifts alone.
 */
#include "quilts/quilters/ShiftedBoundingCurve.h"

#include <gtest/gtest.h>

#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"

namespace {

double const HALF_TURN[2] = {0, PI};
// From (0, 0, 0) to (2, 0, 0) over (1, 1, 0).
GArc const ARC(XYZ(1, 0, 0), 1, XYZ(-1, 0, 0), XYZ(0, 1, 0), HALF_TURN);

// The arc turns and grows with the line between its ends. In the second case the ends go to (0, 1,
// 0) and (4, 1, 0), so that line grows from 2 to 4, the radius from 1 to 2, and the middle lands
// at y = 1 + 2 = 3.
TEST(ShiftedBoundingCurveTest, CopiesTurnWithTheShifts) {
  struct {
    XYZ startShift, endShift;
    double distance;
    XYZ start, middle, end;
  } const cases[] = {
      {{0, 0, 3}, {0, 0, 3}, 2, {0, 0, 6}, {1, 1, 6}, {2, 0, 6}},
      {{0, 1, 0}, {2, 1, 0}, 1, {0, 1, 0}, {2, 3, 0}, {4, 1, 0}},
      {{}, {2, 0, 0}, 1, {}, {2, 2, 0}, {4, 0, 0}},             // only longer
      {{}, {-2, 2, 0}, 1, {}, {-1, 1, 0}, {0, 2, 0}},           // a quarter turn about z
      {{}, {-4, 0, 0}, 1, {}, {-1, -1, 0}, {-2, 0, 0}},         // back past the fixed end
      {{4, 0, 0}, {}, 1, {4, 0, 0}, {3, -1, 0}, {2, 0, 0}},     // the same at the other end
      {{0, 0, 1}, {0, 0, -1}, 1e-9, {}, {1, 1, 0}, {2, 0, 0}},  // the parts across cancel out
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<GCurve> curve;
    ASSERT_EQ(createShiftedBoundingCurve(&ARC, test.startShift, test.endShift, test.distance, &curve, nullptr),
              ERR_SUCCESS);
    XYZ start, middle, end;
    curve->getEnds(start, end);
    curve->evaluate(/*normalized=*/true, 0.5, middle);
    EXPECT_LT(vecDist(start, test.start), 2e-9);
    EXPECT_LT(vecDist(middle, test.middle), 2e-9);
    EXPECT_LT(vecDist(end, test.end), 2e-9);
  }
}

TEST(ShiftedBoundingCurveTest, WhatCantBeShiftedIsRefused) {
  double const fullTurn[2] = {0, TWO_PI};
  GArc const circle(XYZ(), 1, XYZ(1, 0, 0), XYZ(0, 1, 0), fullTurn);
  GLine const line(XYZ(), XYZ(2, 0, 0));
  XYZ const up(0, 0, 1);
  // The circle's ends coincide from the start, and the line's do after a shift by -2, as 2 - 2 =
  // 0. A shift by -4 reverses the line, which works for the arc above but not here.
  struct {
    GCurve const& curve;
    XYZ startShift, endShift;
    double distance;
    Err err;
    char const* warning;
  } const cases[] = {
      {line, up, up, 0, ERR_BAD_ARGUMENTS, "Abused by bad arguments"},
      {line, {}, {}, 1, ERR_BAD_ARGUMENTS, "two zero shift vectors"},
      {circle, up, up, 1, ERR_FAILURE, "should not be called for singularitues"},
      {line, {}, {-2, 0, 0}, 1, ERR_FAILURE, "should not be called for singularitues"},
      {line, {}, {-4, 0, 0}, 1, ERR_FAILURE, "Need a better tie-breaker"},
      {line, {-1, 0, 0}, {1, 0, 0}, 1, ERR_FAILURE, "Time to invent a new tie break"},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.warning);
    // Made anew for each case, so the count below holds this case's reports alone.
    DbgReportCapture const reports;
    Owner<GCurve> curve;
    EXPECT_EQ(createShiftedBoundingCurve(&test.curve, test.startShift, test.endShift, test.distance, &curve, nullptr),
              test.err);
    EXPECT_EQ(reports.count(test.warning), 1);
  }
}

}
