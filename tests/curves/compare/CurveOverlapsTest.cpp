/*
 * Checks how stretches shared by two curves are found. findCurveOverlaps must return matching
 * lists of intervals, one list in the parameters of each curve, whichever way the second curve
 * runs. curvesOverlap only answers whether two curves run together and whether in opposite senses,
 * either in space or as seen along a view direction.
 */
#include "curves/compare/CurveOverlaps.h"

#include <gtest/gtest.h>

#include <cmath>
#include <memory>

#include "basalt/Vectors.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"

namespace {

XYZ const ORIGIN(0, 0, 0), X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

// The stretches of two curves run through the same points.
void checkOverlaps(GCurve const& a, GCurve const& b, std::vector<Interval> const& expected) {
  Arr<Interval> onA, onB;
  ASSERT_EQ(findCurveOverlaps(&a, &b, 1e-6, false, &onA, &onB), ERR_SUCCESS);
  ASSERT_EQ(onA.size(), int(expected.size()));
  ASSERT_EQ(onB.size(), int(expected.size()));
  for (int i = 0; i < onA.size(); ++i) {
    EXPECT_NEAR(onA[i].m_lo, expected[i].m_lo, 1e-9);
    EXPECT_NEAR(onA[i].m_hi, expected[i].m_hi, 1e-9);
    // The expected intervals are given in the parameters of the first curve. Those of the second
    // are checked through the middle of each stretch, which stays the middle when the curve runs
    // the other way.
    XYZ midA, midB;
    a.evaluate(false, (onA[i].m_lo + onA[i].m_hi) / 2, midA);
    b.evaluate(false, (onB[i].m_lo + onB[i].m_hi) / 2, midB);
    EXPECT_LT(vecDist(midA, midB), 1e-9);
  }
}

// With the second axis turned round, a point at angle t gets the parameter -t. Reversed, the arc
// from 1 to 3 therefore has the range -3 to -1 and covers the same points.
GArc arc(double start, double end, bool reversed = false) {
  double const range[2] = {reversed ? -end : start, reversed ? -start : end};
  return GArc(ORIGIN, 1, X, reversed ? -Y : Y, range);
}

TEST(CurveOverlapsTest, FindsEachSharedStretchOnBothCurves) {
  for (bool const reversed : {false, true}) {
    SCOPED_TRACE(reversed);
    checkOverlaps(arc(0, 2), arc(1, 3, reversed), {{1, 2}});
    // Sharing nothing but the end at 2 gives no stretch.
    checkOverlaps(arc(0, 2), arc(2, 3, reversed), {});
    // The second arc ends at 7, which is 7 - TWO_PI, about 0.72, past the seam. So it covers the
    // first arc at its start and again from 3 to 4.
    checkOverlaps(arc(0, 4), arc(3, 7, reversed), {{0, 7 - TWO_PI}, {3, 4}});
    // Here the shared circle is split where the second curve has its seam; with equal seams, as in
    // the next line, it stays whole.
    checkOverlaps(arc(0, TWO_PI), arc(1, 1 + TWO_PI, reversed), {{0, 1}, {1, TWO_PI}});
    checkOverlaps(arc(0, TWO_PI), arc(0, TWO_PI, reversed), {{0, TWO_PI}});
    checkOverlaps(GLine(ORIGIN, X * 3), GLine(X * (reversed ? 5 : 1), X * (reversed ? 1 : 5)), {{1, 3}});
  }
  checkOverlaps(arc(0, 1), GLine(ORIGIN, X * 3), {});
}

TEST(CurveOverlapsTest, TellsWhichCurvesOfOneKindRunTogether) {
  using Curve = std::shared_ptr<GCurve const>;
  // The gap is half the tolerance. It may separate segments and ellipses that still count as
  // running together, but not the centres of two arcs.
  double const tol = 1e-4, gap = 5e-5;
  auto const segment = [](double start, double end, double y) {
    return Curve(new GLine(XYZ(start, y, 0), XYZ(end, y, 0)));
  };
  auto const ring = [](double start, double end, XYZ const& centre, XYZ const& y) {
    double const range[2] = {start, end};
    return Curve(new GArc(centre, 1, X, y, range));
  };
  auto const oval = [](double rx, double ry, XYZ const& x, XYZ const& y, double shift) {
    return Curve(new GEllipse(X * shift, rx, ry, x, y));
  };
  auto const helix = [](double start, double end, double turn) {
    XYZ const x(std::cos(turn), std::sin(turn), 0);
    return Curve(GCylindricalHelix::create(ORIGIN, x, Z, 1, 0.1, start, end).release());
  };
  enum Answer { no, same, opposite };
  struct Case {
    char const* name;
    Curve a, b;
    Answer inSpace, alongZ;
  };
  // Seen along z, heights don't count. Arcs one above the other, and helices turned against each
  // other, therefore run together in that view but not in space.
  for (Case const& c : {
           Case{"segments", segment(0, 2, 0), segment(1, 3, gap), same, same},
           Case{"opposite segments", segment(0, 2, 0), segment(3, 1, 0), opposite, opposite},
           Case{"touching segments", segment(0, 2, 0), segment(2, 3, 0), no, no},
           Case{"segments side by side", segment(0, 2, 0), segment(1, 3, 1), no, no},
           Case{"arcs", ring(0, 2, ORIGIN, Y), ring(1, 3, ORIGIN, Y), same, same},
           Case{"arc reaching over the seam", ring(3, 4, ORIGIN, Y), ring(0, 3.5, ORIGIN, Y), same, same},
           Case{"opposite arcs", ring(0, 2, ORIGIN, Y), ring(-3, -1, ORIGIN, -Y), opposite, opposite},
           Case{"arcs of two centres", ring(0, 2, ORIGIN, Y), ring(1, 3, X * gap, Y), no, no},
           Case{"arcs above each other", ring(0, 2, ORIGIN, Y), ring(1, 3, Z, Y), no, same},
           Case{"ellipses", oval(2, 1, X, Y, 0), oval(1, 2, Y, X, gap), opposite, opposite},
           Case{"crossed ellipses", oval(2, 1, X, Y, 0), oval(2, 1, Y, X, 0), no, no},
           Case{"helices", helix(0, 9, 0), helix(8, 10, 0), same, same},
           Case{"turned helices", helix(0, 9, 0), helix(8, 10, 1), no, same},
           Case{"kinds", segment(0, 2, 0), ring(0, 2, ORIGIN, Y), no, no},
       })
    for (double const* viewDir : {static_cast<double const*>(nullptr), static_cast<double const*>(Z)}) {
      SCOPED_TRACE(c.name);
      Answer const expected = viewDir ? c.alongZ : c.inSpace;
      // Starts as true, so the call must clear it where the curves run the same way and also where
      // they don't overlap.
      bool reversed = true;
      EXPECT_EQ(curvesOverlap(c.a.get(), c.b.get(), viewDir, &reversed, tol), expected != no);
      EXPECT_EQ(reversed, expected == opposite);
    }
}

}
