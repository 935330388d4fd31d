/*
 * Checks the operations that tidy a curve loop (joining, turning, shifting, dropping short curves,
 * copying) and those that compare two loops. Most cases are tables: a loop is built from points,
 * one operation runs on it, and the tags left over show which curves survived and in what order.
 * Output flags are often preset to the wrong answer, so that a call which doesn't write them fails
 * the test.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoopArrays.h"
#include "curves/loops/CurveLoopComparison.h"
#include "curves/loops/LoopSamples.h"
#include "pictor/curves/analytic/GArc.h"

namespace {

// Lies on the circle of radius 2 about (1, 1), so its length is twice the angle between start and
// end. The caller gets a raw pointer and hands it to a loop.
GArc* makeArc(double start, double end) {
  double const range[2] = {start, end};
  return new GArc(XYZ(1, 1, 0), 2, XYZ(1, 0, 0), XYZ(0, 1, 0), range);
}

TEST(CurveLoopCleanUpTest, PiecesOfOneLineAreJoined) {
  XYZ const a(0, 0, 0), b(9, 0, 0), c(9, 9, 0), d(0, 9, 0);
  // The joined curve keeps the tag of its first piece: sides 1, 2 and 3 become 1. At the seam,
  // side 5 leads into side 1, so the result is called 5 and stands first. In the last case sides 2
  // and 3 cancel out, which makes 1 and 4 neighbours that are joined in turn.
  struct {
    char const* name;
    std::vector<XYZ> pnts;
    std::vector<int> tags;
  } const cases[] = {
      {"split side", {a, XYZ(3, 0, 0), XYZ(6, 0, 0), b, c, d}, {1, 4, 5, 6}},
      {"split at the seam", {XYZ(3, 0, 0), b, c, d, a}, {5, 2, 3, 4}},
      {"to and fro", {a, b}, {}},
      {"whisker whose removal joins a side", {a, XYZ(5, 0, 0), XYZ(5, -3, 0), XYZ(5, 0, 0), b, c}, {1, 5, 6}}};
  for (auto const& test : cases) {
    Owner<CurveLoop> const loop = makePolygon(test.pnts);
    ASSERT_EQ(loop->aggregateAdjacentCurves(TessEpsCntrl()), ERR_SUCCESS) << test.name;
    EXPECT_EQ(getTags(*loop), test.tags) << test.name;
    // A line there and back leaves nothing at all, and an empty loop isn't asked to be valid.
    EXPECT_TRUE(test.tags.empty() || loop->isValid(nullptr, ValidateAlways)) << test.name;
  }
}

TEST(CurveLoopCleanUpTest, PiecesOfOneCircleAreJoined) {
  CurveLoop ring(false);
  for (int i = 0; i < 4; ++i) ring.append(makeArc(i * HALF_PI + 0.3, (i + 1) * HALF_PI + 0.3));
  ASSERT_EQ(ring.aggregateAdjacentCurves(TessEpsCntrl()), ERR_SUCCESS);
  // A full circle ends up as two halves rather than one closed arc; each is 2 * PI long at radius
  // 2.
  EXPECT_TRUE(ring.numCurves() == 2 && ring.isValid(nullptr, ValidateAlways));
  EXPECT_NEAR(ring.first()->approxLength(), 2 * PI, 1e-9);

  // Past the start and back again: what is left runs against the first arc.
  struct {
    // Angles in radians, and the length at radius 2. Going from 5 to 6 and back by 0.4 leaves 0.6,
    // which is 1.2 long; back by 1.5 ends at 4.5, and the 0.5 left on the other side of the start
    // is 1 long.
    double turn, back, length;
  } const cases[] = {{1, 0.4, 1.2}, {1, 1.5, 1}};
  for (auto const& c : cases) {
    CurveLoop chain(true);
    chain.append(makeArc(5, 5 + c.turn));
    chain.append(makeArc(5 + c.turn - c.back, 5 + c.turn));
    chain.last()->flip();
    // Taken before the curves are joined, since the last one doesn't outlive that.
    XYZ const end = getEnd(*chain.last());
    ASSERT_EQ(chain.aggregateAdjacentCurves(TessEpsCntrl()), ERR_SUCCESS);
    ASSERT_EQ(chain.numCurves(), 1);
    EXPECT_TRUE(almostEqual(getStart(*chain.first()), XYZ(1 + 2 * std::cos(5), 1 + 2 * std::sin(5), 0)));
    EXPECT_TRUE(almostEqual(getEnd(*chain.first()), end));
    EXPECT_NEAR(chain.first()->approxLength(), c.length, 1e-9);
  }
}

TEST(CurveLoopCleanUpTest, CurvesAreTurnedIntoOneDirection) {
  std::vector<XYZ> const pnts = {XYZ(0, 0, 0), XYZ(4, 0, 0), XYZ(4, 4, 0), XYZ(0, 3, 0)};
  for (int count : {2, 3, 4})
    for (int mask = 0; mask < 1 << count; ++mask) {
      CurveLoop loop(true);
      for (int i = 0; i < count; ++i) {
        loop.append(new GLine(pnts[i], pnts[(i + 1) % 4]));
        // Bit i of the mask reverses curve i, so each combination is tried: with three curves,
        // mask 5 reverses the first and the third. A fourth curve leads back to the first point.
        if (mask >> i & 1) loop.last()->flip();
      }
      if (count == 2 && mask & 1) continue;  // the first of two curves stays
      bool flipped = false;
      ASSERT_EQ(loop.flipCurvesToMakeContinuous(true, &flipped), ERR_SUCCESS);
      EXPECT_EQ(flipped, mask != 0);
      EXPECT_TRUE(loop.isContinuousWithinTolerance(1e-9, ValidateIfClosed)) << count << " curves, " << mask;
      // The loop is created as open, and four curves close it. That status is only brought up to
      // date when something was flipped: with mask 0 the ends meet too, but the loop still says it
      // is open.
      EXPECT_EQ(loop.isOpen(), count < 4 || !flipped);
    }

  Owner<CurveLoop> const forked = makeChain({XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(2, 0, 0)});
  // Neither end of this line touches the chain's end at (2, 0, 0), so no way of turning it helps.
  forked->append(new GLine(XYZ(3, 1, 0), XYZ(3, -1, 0)));
  EXPECT_EQ(forked->flipCurvesToMakeContinuous(true), ERR_NOT_APPLICABLE);

  // A point in place of one of the curves leads on from where it is.
  for (int point : {0, 1, 2}) {
    CurveLoop loop(true);
    for (int i = 0; i < 3; ++i) {
      loop.append(new GLine(pnts[i], pnts[i + 1]));
      // Only the curve just before the point keeps its sense; the others have to be turned. For
      // point 0 that curve is then taken out, so the loop begins with the point itself.
      if (i != point) loop.last()->flip();
      if (i == point) loop.append(new GLine(pnts[i + 1], pnts[i + 1]));
    }
    if (point == 0) loop.removeCurveFromLoop(loop.first());
    DbgReportCapture const reports;
    EXPECT_EQ(loop.flipCurvesToMakeContinuous(false), ERR_SUCCESS);
    // The text is compared as it is reported, spelling included.
    EXPECT_EQ(reports.count("Curve loop contains a zero-lenght curve."), 1);
    EXPECT_TRUE(loop.isContinuousWithinTolerance(1e-9, ValidateIfClosed)) << point;
  }
}

TEST(CurveLoopCleanUpTest, CurvesAreShifted) {
  Owner<CurveLoop> const loop = makePolygon({XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(0, 1, 0)});
  // A negative shift moves curves from the front to the back, a positive one from the back to the
  // front. Five steps on three curves are the same as two: 2, 3, 1 becomes 3, 1, 2.
  EXPECT_EQ(loop->shiftCurves(-1, false), ERR_SUCCESS);
  EXPECT_EQ(getTags(*loop), std::vector({2, 3, 1}));
  EXPECT_EQ(loop->shiftCurves(5, false), ERR_SUCCESS);
  EXPECT_EQ(getTags(*loop), std::vector({3, 1, 2}));
  EXPECT_EQ(makeChain({XYZ(0, 0, 0), XYZ(1, 0, 0)})->shiftCurves(1, false), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(CurveLoop(true).shiftCurves(1, false), ERR_BAD_ARGUMENTS);
  // The last argument lets an open loop through, which is refused otherwise.
  EXPECT_EQ(CurveLoop(true).shiftCurves(1, true), ERR_SUCCESS);
}

TEST(CurveLoopCleanUpTest, SingleShortCurvesGo) {
  // Of two short neighbours only the first goes, and the result is false. False doesn't mean that
  // nothing was done: in the case of 1, 1, 0.001 the short curve at the end is gone all the same.
  struct {
    std::vector<double> lengths;
    bool completed;
    std::vector<int> tags;
  } const cases[] = {{{1, 0.001, 1}, true, {1, 3}},  {{1, 0.001, 0.001, 1}, false, {1, 3, 4}},
                     {{0.001, 1, 1}, true, {2, 3}},  {{0.001, 1, 0.001}, false, {2, 3}},
                     {{1, 1, 0.001}, false, {1, 2}}, {{1, 0.001, 1, 0.001, 1}, true, {1, 3, 5}}};
  for (auto const& c : cases) {
    std::vector<XYZ> pnts = {XYZ()};
    for (double length : c.lengths) pnts.push_back(pnts.back() + XYZ(length, 0, 0));
    Owner<CurveLoop> const loop = makeChain(pnts);
    EXPECT_EQ(loop->removeShortCurvesFromLoop(), c.completed);
    EXPECT_EQ(getTags(*loop), c.tags);
  }
}

TEST(CurveLoopArraysTest, CopiesLeaveOutMissingLoops) {
  OwnerArr<CurveLoop> loops;
  loops.append(makeRectangle(2, 1));
  loops.append(Owner<CurveLoop>());
  loops.append(makeRectangle(3, 1));
  DbgReportCapture const reports;
  OwnerArr<CurveLoop> const copies = copyCurveLoops(loops, /*keepTags=*/true);
  EXPECT_EQ(reports.count("NULL curve loop passed in array to copy."), 1);
  ASSERT_EQ(copies.size(), 2);
  // The missing loop leaves no hole, so indices shift: the second copy belongs to the third loop.
  EXPECT_EQ(getTags(*copies[1]), getTags(*loops[2]));
  EXPECT_TRUE(almostEqual(getEnd(*copies[1]->first()), XYZ(3, 0, 0)));
}

TEST(CurveLoopComparisonTest, LoopsCoincideWhereverTheyStart) {
  Owner<CurveLoop> const square = makeRectangle(4, 4);
  Owner<CurveLoop> const split = makePolygon({XYZ(0, 0, 0), XYZ(4, 0, 0), XYZ(4, 4, 0), XYZ(2, 4, 0), XYZ(0, 4, 0)});
  CurveLoopCoincidenceOptions anyCount;
  anyCount.m_allowDifferentCounts = true;
  Trf moved;
  moved.setToTranslation(XYZ(10, 0, 0));
  for (int shift = 0; shift < 4; ++shift)
    for (bool backwards : {false, true}) {
      Owner<CurveLoop> const other = square->transformLoop(moved);
      EXPECT_EQ(other->shiftCurves(shift, false), ERR_SUCCESS);
      if (backwards) other->flip();
      // Both start out wrong on purpose, so the call has to set them.
      bool coincident = false, reversed = !backwards;
      ASSERT_EQ(
          curveLoopsAreCoincident(square.get(), other.get(), &moved, nullptr, TessEpsCntrl(), &coincident, &reversed),
          ERR_SUCCESS);
      EXPECT_TRUE(coincident && reversed == backwards) << shift << backwards;
      EXPECT_EQ(
          curveLoopsAreCoincident(square.get(), other.get(), nullptr, nullptr, TessEpsCntrl(), &coincident, nullptr),
          ERR_SUCCESS);
      // Without the transform the squares lie 10 apart, and they are only 4 wide.
      EXPECT_FALSE(coincident);
    }
  bool coincident = true;
  for (bool any : {false, true}) {
    EXPECT_EQ(curveLoopsAreCoincident(square.get(), split.get(), nullptr, any ? &anyCount : nullptr, TessEpsCntrl(),
                                      &coincident, nullptr),
              ERR_SUCCESS);
    // The same square with one side in two pieces doesn't count as coincident, even where
    // different counts are allowed.
    EXPECT_FALSE(coincident);
  }
  CurveLoop const empty;
  EXPECT_EQ(curveLoopsAreCoincident(&empty, square.get(), nullptr, nullptr, TessEpsCntrl(), &coincident, nullptr),
            ERR_BAD_ARGUMENTS);
}

// The halves of a circle have the same ends.
TEST(CurveLoopComparisonTest, HalfCirclesAreTold) {
  CurveLoop circle(/*open=*/false), bay(/*open=*/false), niche(/*open=*/false);
  for (double const start : {0., PI}) circle.append(makeArc(start, start + PI));
  for (CurveLoop* room : {&bay, &niche}) {
    room->append(new GLine(getEnd(*circle.first()), getStart(*circle.first())));
    // Both rooms share the diameter from (-1, 1) to (3, 1) and have the same corners; only the
    // side on which the arc bulges differs. The second half of the circle runs the same way as the
    // diameter, so it has to be flipped to lead back.
    room->appendCopy(room == &bay ? circle.first() : circle.last());
  }
  niche.last()->flip();
  Owner<CurveLoop> const sameCircle = circle.copy(/*keepTags=*/true);
  EXPECT_EQ(sameCircle->shiftCurves(1, false), ERR_SUCCESS);

  bool coincident = true, reversed = true;
  EXPECT_EQ(curveLoopsAreCoincident(&bay, &niche, nullptr, nullptr, TessEpsCntrl(), &coincident, nullptr), ERR_SUCCESS);
  EXPECT_FALSE(coincident);
  EXPECT_EQ(
      curveLoopsAreCoincident(&circle, sameCircle.get(), nullptr, nullptr, TessEpsCntrl(), &coincident, &reversed),
      ERR_SUCCESS);
  // Judged by end points alone, the shifted circle would look reversed, as each half runs between
  // the ends of the other.
  EXPECT_TRUE(coincident && !reversed);
}

TEST(CurveLoopComparisonTest, LoopsMeetInAPointOrAlongACurve) {
  Owner<CurveLoop> const square = makeRectangle(4, 4);
  struct {
    XYZ offset;
    // In order: a shared corner, sides that cross, a shared side, a gap of 0.1, the same overlap
    // one unit higher, and the same place.
    bool meet;
  } const cases[] = {{XYZ(4, 4, 0), true},    {XYZ(2, 2, 0), true},  {XYZ(4, 0, 0), true},
                     {XYZ(4.1, 0, 0), false}, {XYZ(2, 2, 1), false}, {XYZ(0, 0, 0), true}};
  for (auto const& c : cases) {
    Owner<CurveLoop> const other = square->copy(true);
    other->move(c.offset);
    bool intersect = !c.meet;
    EXPECT_EQ(curveLoopsIntersect(*square, *other, &intersect), ERR_SUCCESS);
    EXPECT_EQ(intersect, c.meet) << c.offset.x << ' ' << c.offset.y;
    EXPECT_EQ(curveLoopsIntersect(square.get(), other.get()), c.meet);
  }
}

}
