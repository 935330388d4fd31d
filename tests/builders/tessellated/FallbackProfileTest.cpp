/*
 * Tests the simple chain of lines that stands in for a profile's curves. Each case passes a loop
 * through the function and compares the corners, openness and tags of the chain. Curves are
 * sampled at one inner point each, with special rules for a single curve and for samples that
 * coincide or turn back.
 */
#include "builders/tessellated/FallbackProfile.h"

#include <gtest/gtest.h>

#include "curves/loops/CurveLoop.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"

namespace {

Owner<GCurve> makeLine(XYZ const& from, XYZ const& to) { return Owner<GCurve>(new GLine(from, to)); }

// About the origin, from one angle to another.
Owner<GCurve> makeArc(double from, double to) {
  double const range[] = {from, to};
  return Owner<GCurve>(new GArc(XYZ(), 1, XYZ(1, 0, 0), XYZ(0, 1, 0), range));
}

template <class... Curves>
Owner<CurveLoop> makeLoop(bool isOpen, Curves... curves) {
  // The fold appends the curves from left to right, so the loop keeps the order of the arguments.
  Owner<CurveLoop> loop(new CurveLoop(isOpen));
  (loop->appendOwned(std::move(curves)), ...);
  return loop;
}

TEST(FallbackProfileTest, ChainsRunThroughOnePointOfEachCurve) {
  XYZ const o, x4(4, 0, 0), x8(8, 0, 0), up(8, 4, 0);
  struct {
    char const* name;
    Owner<CurveLoop> loop;
    // Samples lie at three quarters of a curve: 3 on the line from 0 to 4, and 7 on the next. In
    // the last case the third sample is 5.000075, and (7 + 5.000075) / 2 = 6.0000375 replaces the
    // 7.
    std::vector<XYZ> corners;
    // Openness of the chain, which can differ from that of the loop: the full circle is closed but
    // yields one open line between its points at 0.33 and 0.66.
    bool isOpen;
  } const cases[] = {
      {"open",
       makeLoop(true, makeLine(o, x4), makeLine(x4, x8), makeLine(x8, up)),
       {{3, 0, 0}, {7, 0, 0}, {8, 3, 0}},
       true},
      {"closed",
       makeLoop(false, makeLine(o, x4), makeLine(x4, x8), makeLine(x8, up)),
       {{3, 0, 0}, {7, 0, 0}, {8, 3, 0}, {3, 0, 0}},
       false},
      {"one line", makeLoop(true, makeLine(o, x4)), {o, x4}, true},
      {"full circle",
       makeLoop(false, makeArc(0, TWO_PI)),
       {{std::cos(0.33 * TWO_PI), std::sin(0.33 * TWO_PI), 0}, {std::cos(0.66 * TWO_PI), std::sin(0.66 * TWO_PI), 0}},
       true},
      // The second line is met at its middle.
      {"coinciding samples", makeLoop(true, makeLine(o, x4), makeLine(o, x4)), {{3, 0, 0}, {2, 0, 0}}, true},
      // Back from 7 to 5: the last point goes halfway.
      {"turning back",
       makeLoop(true, makeLine(o, x4), makeLine(x4, x8), makeLine({5, 0, 0}, {5.0001, 0, 0})),
       {{3, 0, 0}, {6.0000375, 0, 0}},
       true},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    Owner<CurveLoop> chain;
    bool areCurvesMissing;
    ASSERT_EQ(makeFallbackPolylineLoop(*c.loop, chain, areCurvesMissing), ERR_SUCCESS);
    EXPECT_FALSE(areCurvesMissing);
    EXPECT_EQ(chain->isOpen(), c.isOpen);
    // A chain has one line fewer than corners; a closed one lists its first corner again at the
    // end.
    ASSERT_EQ(chain->numCurves() + 1, static_cast<int>(c.corners.size()));
    for (int i = 0; i < chain->numCurves(); ++i) {
      XYZ from, to;
      chain->getCurves()[i]->getEnds(from, to);
      EXPECT_LT(vecDist(from, c.corners[i]), 1e-9);
      EXPECT_LT(vecDist(to, c.corners[i + 1]), 1e-9);
      EXPECT_EQ(chain->getCurves()[i]->getTag(), i + 1);
    }
  }
}

}
