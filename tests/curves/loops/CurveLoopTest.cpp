/*
 * Checks the loop as a container of curves: adding, removing, walking, flipping and storing them,
 * and the rules on continuity and on the open flag. Curves are told apart by their tags, which the
 * sample loops number from 1, so a list of tags shows both content and order. The open flag is
 * stored apart from the geometry: some calls compute it from the curves, others leave it as it
 * was, and isValid can compare the two. Refused input shows up as a debug report, an error code or
 * an exception, depending on the function.
 */
#include "curves/loops/CurveLoop.h"

#include <gtest/gtest.h>

#include <atomic>

#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "curves/loops/CurveLoopMeasures.h"
#include "curves/loops/LoopSamples.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"

extern std::atomic<int> dbgDrawCount;  // of the graphics library

namespace {

TEST(CurveLoopTest, CurvesAreAddedAndTakenOut) {
  Owner<CurveLoop> const loop = makeChain({XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(2, 0, 0), XYZ(3, 0, 0)});
  auto* const styled = new GLine(XYZ(5, 0, 0), XYZ(6, 0, 0), 10);
  styled->setGStyleId(ElementId(77));
  loop->insertAfter(styled, loop->first());
  // The loop drops the style of a curve it takes in, while the tag stays.
  EXPECT_EQ(styled->getGStyleId(), -1);
  // Neither inserted line touches its neighbours: insertion doesn't ask for contiguous curves.
  loop->insertBefore(new GLine(XYZ(5, 0, 0), XYZ(6, 0, 0), 11), loop->first());
  EXPECT_EQ(getTags(*loop), std::vector({11, 1, 10, 2, 3}));

  // What has no place in the loop doesn't survive, and the loop stays as it is.
  DbgReportCapture reports;
  GLine const stranger;
  loop->append(nullptr);
  loop->insertAfter(new GLine, &stranger);
  loop->insertBefore(nullptr, loop->first());
  EXPECT_FALSE(loop->removeCurveFromLoop(&stranger));
  Owner<CurveLoop> const other = loop->copy(true);
  // This iterator stands on a curve of the copy, which has the same tag but isn't the curve held
  // here.
  EXPECT_FALSE(loop->removeCurveFromLoop(CurveLoopIter(*other)));
  CurveLoopIter done(*loop);
  while (!done.isDone()) done.increment();
  EXPECT_FALSE(loop->removeCurveFromLoop(done));
  EXPECT_EQ(reports.get().size(), 6);
  EXPECT_EQ(getTags(*loop), getTags(*other));

  CurveLoopIter it(*loop);
  it.increment();
  EXPECT_EQ(loop->removeCurveFromLoop(it)->getTag(), 1);
  // Removal moves the iterator on to the next curve, so code that removes while walking would skip
  // one if it also incremented.
  EXPECT_EQ(it.data()->getTag(), 10);
  EXPECT_EQ(loop->removeCurveFromLoop(loop->last())->getTag(), 3);

  OwnerArr<GCurve> curves;
  for (int i = 0; i < 7; ++i) curves.append(new GLine);
  // The seven lines already in the array are replaced, not added to; 11, 10 and 2 are what is left
  // of the loop.
  loop->relinquishCurves(curves);
  ASSERT_EQ(curves.size(), 3);
  EXPECT_EQ(curves[1]->getTag(), 10);
  EXPECT_TRUE(loop->numCurves() == 0 && loop->isOpen() && !loop->first() && !loop->last());
}

TEST(CurveLoopTest, IteratorsWalkAndTakeOutCurves) {
  Owner<CurveLoop> const loop = makeRectangle(2, 1);
  // Tags needn't be unique, and getCurvesWithTag returns the loop's own curves in loop order, not
  // copies.
  loop->getCurves()[2]->setTag(1);
  Arr<GCurve const*> const tagged = loop->getCurvesWithTag(1);
  ASSERT_EQ(tagged.size(), 2);
  EXPECT_TRUE(tagged[0] == loop->first() && tagged[1] == loop->getCurves()[2].get());

  CurveLoopIter it(7);
  std::vector<int> tags;
  for (loop->initIter(&it); !it.isDone(); it.increment()) tags.push_back(it.data()->getTag());
  EXPECT_EQ(tags, std::vector({1, 2, 1, 4}));
  CurveLoopCIter constIt(7);
  EXPECT_EQ(loop->initIter(&constIt), &constIt);
  constIt.increment();
  EXPECT_EQ(loop->removeCurveFromLoop(constIt)->getTag(), 2);
  EXPECT_EQ(getTags(*loop), std::vector({1, 1, 4}));
}

TEST(CurveLoopTest, OwnCurvesMayReplaceTheCurves) {
  Owner<CurveLoop> const loop = makeRectangle(2, 1);
  Arr<GCurve const*> curves;
  loop->getCurveArray(&curves);
  // The array points to the very curves that this call replaces, so they must be copied before the
  // old ones go.
  EXPECT_EQ(loop->setCurveArray(curves), ERR_SUCCESS);
  EXPECT_EQ(getTags(*loop), std::vector({1, 2, 3, 4}));
  EXPECT_FALSE(loop->isOpen());

  OwnerArr<GCurve> owned;
  // Two neighbouring sides of the rectangle don't close, so the flag has to turn to open. The
  // array keeps its curves and the loop holds copies.
  for (int i : {1, 2}) owned.append(loop->getCurves()[i]->copy());
  EXPECT_EQ(loop->setCurveArray(owned), ERR_SUCCESS);
  EXPECT_TRUE(loop->numCurves() == 2 && loop->isOpen() && owned[1] && loop->last() != owned[1]);
}

TEST(CurveLoopTest, FlippedLoopRunsBackwards) {
  // With an odd count the middle curve keeps its place but still has to be reversed.
  for (int count : {3, 4}) {
    std::vector<XYZ> pnts;
    for (int i = 0; i <= count; ++i) pnts.push_back(XYZ(i, i * i, 0));
    Owner<CurveLoop> const loop = makeChain(pnts);
    loop->flip();
    EXPECT_TRUE(loop->isContinuousWithinTolerance(1e-9, ValidateAlways));
    EXPECT_EQ(loop->first()->getTag(), count);
    EXPECT_TRUE(almostEqual(getStart(*loop->first()), pnts.back()));
  }
}

TEST(CurveLoopTest, RefusedCurveLeavesTheLoopAsItWas) {
  Owner<CurveLoop> const loop = makeRectangle(2, 1);
  GLine const farAway(XYZ(5, 5, 0), XYZ(6, 5, 0));
  try {
    loop->appendCopyWithValidation(&farAway);
    ADD_FAILURE();
  } catch (ArgumentException const& e) {
    EXPECT_STREQ(e.getArgumentName().c_str(), "pCurve");
  }
  EXPECT_EQ(loop->numCurves(), 4);
  EXPECT_FALSE(loop->isOpen());
}

TEST(CurveLoopTest, PublicFunctionsCheckTheirArguments) {
  GLine const a(XYZ(0, 0, 0), XYZ(1, 0, 0)), b(XYZ(1.5, 0, 0), XYZ(2, 0, 0));
  Owner<GCylindricalHelix> const helix(GCylindricalHelix::create(XYZ(), XYZ(1, 0, 0), XYZ(0, 1, 0), 2, 0.3, 0.4, 9));
  Arr<GCurve const*> apart, helical;
  for (GCurve const* curve : {&a, &b}) apart.append(curve);
  helical.append(helix.get());
  Owner<CurveLoop> const closed = makeRectangle(2, 1);
  Trf const sheared(XYZ(1, 0, 0), XYZ(1, 1, 0), XYZ(0, 0, 1), XYZ());
  // Each call must name the bad argument and use the given words in its message. The two calls
  // with the closed loop also fix the order of the checks: thickness 0 is refused before the open
  // flag is looked at, which shows only once the thickness is 1.
  struct {
    char const* argument;
    char const* message;
    std::function<void()> call;
  } const cases[] = {
      {"curves", "These curves are not contiguous.", [&] { CurveLoop::create(apart); }},
      {"curves", "at least one helical curve", [&] { CurveLoop::create(helical); }},
      {"curveLoop", "", [&] { CurveLoop::createViaThicken(static_cast<CurveLoop*>(nullptr), 0, Z_AXIS); }},
      {"thickness", "too short", [&] { CurveLoop::createViaThicken(closed.get(), 0, Z_AXIS); }},
      {"curveLoop", "not marked as open", [&] { CurveLoop::createViaThicken(closed.get(), 1, Z_AXIS); }},
      {"transform", "not conformal", [&] { closed->transform(sheared); }},
  };
  for (auto const& c : cases) {
    try {
      c.call();
      ADD_FAILURE() << c.argument << ": " << c.message;
    } catch (ArgumentException const& e) {
      EXPECT_STREQ(e.getArgumentName().c_str(), c.argument) << c.message;
      EXPECT_NE(std::string(e.getMessage().c_str()).find(c.message), std::string::npos) << e.getMessage().c_str();
    }
  }
}

TEST(CurveLoopTest, PublicIterationHandsOutCopies) {
  Owner<CurveLoop> const loop = makeRectangle(2, 1);
  CurveLoopCIter it = loop->getCurveLoopIterator();
  std::vector<int> tags;
  while (it.moveNext()) tags.push_back(it.getCurrent()->getTag());
  EXPECT_EQ(tags, getTags(*loop));

  it.reset();
  it.moveNext();
  it.moveNext();
  // A copied iterator shows the old index until it moves and then starts again at the first curve,
  // so the order of the operands matters here.
  CurveLoopCIter restarted = it;
  EXPECT_TRUE(restarted.getIndex() == 1 && restarted.moveNext() && restarted.getIndex() == 0);
  CurveLoop const empty;
  CurveLoopCIter none(empty);
  EXPECT_FALSE(none.moveNext() || none.getHasIterationStarted());
}

TEST(CurveLoopTest, StoredLoopComesBack) {
  Owner<CurveLoop> const loop = makeRectangle(2, 1);
  Owner<AObject> const loaded(copyObject(loop.get()));
  ASSERT_TRUE(loaded);
  EXPECT_TRUE(areObjectsSame(*loop, *loaded, CurveLoop::s_GetARunTimeClass(), 1e-9));
  // The shift of 0.1 is far above the tolerance, and the loaded loop doesn't follow it because it
  // has curves of its own.
  EXPECT_EQ(loop->last()->move(XYZ(0, 0.1, 0)), ERR_SUCCESS);
  EXPECT_FALSE(areObjectsSame(*loop, *loaded, CurveLoop::s_GetARunTimeClass(), 1e-9));
}

TEST(CurveLoopTest, EveryCurveIsDrawnForDebugging) {
  int const before = dbgDrawCount;
  EXPECT_EQ(dbgDrawCurveLoopInternal(makeRectangle(2, 1).get()), ERR_SUCCESS);
  EXPECT_EQ(dbgDrawCount - before, 4);
  EXPECT_EQ(dbgDrawCurveLoopInternal(nullptr), ERR_FAILURE);
}

TEST(CurveLoopTest, DumpCountsGaps) {
  Owner<CurveLoop> const loop = makeRectangle(2, 1);
  // Shifting one side opens a gap of 0.05 at both of its ends, hence the 2 among the intervals.
  // The flag still reads open=0, as moving a curve doesn't update its loop.
  EXPECT_EQ(loop->last()->move(XYZ(0, 0.05, 0)), ERR_SUCCESS);
  AString text;
  ADumpContext context(&text);
  loop->dump(context, /*brief=*/false, /*withoutAddress=*/true);
  loop->dump(context, /*brief=*/true, /*withoutAddress=*/true);
  std::string const dumped = text.c_str();
  EXPECT_EQ(dumped.find("CurveLoop : open=0, size=4:\n"), 0);
  EXPECT_NE(dumped.find("intervals\n   0  0  2  0  0  \n"), std::string::npos) << dumped;
  EXPECT_NE(dumped.find("   3) - tag=4 Line <0.000 1.050 0.000>-<0.000 0.050 0.000>  - dist=1.000000   - with 0.050000 "
                        "gap!!!\n"),
            std::string::npos)
      << dumped;
}

// In gaps, index i stands for the gap before curve i, and 0 for the one between the last curve and
// the first. The closing gap doesn't count against continuous, so an open chain is continuous and
// still lists {0}.
struct ContinuityCase {
  char const* name;
  std::vector<std::pair<XYZ, XYZ>> lines;
  bool continuous, open;
  std::vector<int> gaps;
};

TEST(CurveLoopTest, GapsAreFoundWhereCurvesDoNotMeet) {
  constexpr double TOL = 0.125;  // exact in binary, as are the coordinates
  // The point near lies exactly at the tolerance from a and still closes the loop; off lies at
  // twice the tolerance and doesn't.
  XYZ const a(0, 0, 0), b(4, 0, 0), c(4, 4, 0), near(0, TOL, 0), off(0, 2 * TOL, 0);
  ContinuityCase const cases[] = {{"triangle", {{a, b}, {b, c}, {c, a}}, true, false, {}},
                                  {"closing within the tolerance", {{a, b}, {b, c}, {c, near}}, true, false, {}},
                                  {"open chain", {{a, b}, {b, c}, {c, off}}, true, true, {0}},
                                  {"gap inside", {{off, b}, {c, a}}, false, true, {0, 1}},
                                  {"one line", {{a, b}}, true, true, {0}},
                                  {"empty", {}, true, true, {}}};
  for (ContinuityCase const& test : cases) {
    Arr<GCurve const*> curves;
    OwnerArr<GCurve> owner;
    for (auto const& [start, end] : test.lines) {
      owner.append(new GLine(start, end));
      curves.append(owner[owner.size() - 1]);
    }
    bool continuous, open;
    Arr<int> gaps;
    ASSERT_EQ(CurveLoop::computeContinuityAndClosureOfCurveArrayForTol(curves, TOL, &continuous, &open, &gaps),
              ERR_SUCCESS);
    EXPECT_TRUE(continuous == test.continuous && open == test.open) << test.name;
    EXPECT_EQ(std::vector<int>(gaps.begin(), gaps.end()), test.gaps) << test.name;
    ASSERT_EQ(CurveLoop::computeContinuityAndClosureOfCurveArrayForTol(curves, TOL, &continuous, &open, nullptr),
              ERR_SUCCESS);
    EXPECT_TRUE(continuous == test.continuous && open == test.open) << test.name << " without gap list";
  }

  // An unbound line has no ends, even where its points happen to meet the neighbours.
  Owner<CurveLoop> const loop = makeRectangle(1, 1);
  loop->first()->unBoundCurve();
  loop->updateOpenStatus(TessEpsCntrl());
  // ValidateNever leaves the open flag out, so the loop is invalid because of the curve without
  // bounds.
  EXPECT_TRUE(loop->isOpen() && !loop->isValid(nullptr, ValidateNever));
}

TEST(CurveLoopTest, OpenFlagIsHeldAgainstTheCurves) {
  // Both flags contradict the curves: a line in a loop marked closed and a full circle in one
  // marked open. Appending doesn't correct them.
  Owner<CurveLoop> const flaggedClosed(new CurveLoop(false)), flaggedOpen(new CurveLoop(true));
  flaggedClosed->append(new GLine(XYZ(0, 0, 0), XYZ(1, 0, 0)));
  flaggedOpen->append(new GArc(XYZ(0, 0, 0), 1, XYZ(1, 0, 0), XYZ(0, 1, 0)));
  struct {
    OpenFlagValidationType type;
    // Expected validity of the line and of the circle. ValidateIfOpen, for instance, checks only a
    // loop marked open, so the line passes and the circle fails.
    bool openCurve, closedCurve;
  } const cases[] = {{ValidateNever, true, true},
                     {ValidateIfOpen, true, false},
                     {ValidateIfClosed, false, true},
                     {ValidateAlways, false, false}};
  for (auto const& c : cases) {
    EXPECT_EQ(flaggedClosed->isValid(nullptr, c.type), c.openCurve) << c.type;
    EXPECT_EQ(flaggedOpen->isValid(nullptr, c.type), c.closedCurve) << c.type;
  }
}

TEST(CurveLoopTest, CrossingOfDistantCurvesIsFound) {
  EXPECT_FALSE(makeRectangle(2, 1)->checkNotNbrsIntersect(true));
  // Sides 1 and 3 cross at (0.5, 0.5). They are only two apart and are found even with false.
  EXPECT_TRUE(makePolygon({XYZ(0, 0, 0), XYZ(1, 1, 0), XYZ(1, 0, 0), XYZ(0, 1, 0)})->checkNotNbrsIntersect(false));
  // The first side crosses the fifth.
  Owner<CurveLoop> const bent =
      makeChain({XYZ(0, 0, 0), XYZ(9, 0, 0), XYZ(9, 5, 0), XYZ(6, 6, 0), XYZ(4, 5, 0), XYZ(4, -5, 0), XYZ(-5, -5, 0)});
  // The crossing at (4, 0) is between sides four apart: with false it goes unnoticed, with true it
  // is found.
  EXPECT_FALSE(bent->checkNotNbrsIntersect(false));
  EXPECT_TRUE(bent->checkNotNbrsIntersect(true));
}

}
