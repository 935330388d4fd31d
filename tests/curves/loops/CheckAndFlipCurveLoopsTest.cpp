/*
 * Runs checkAndFlipCurveLoops on squares, open chains and faulty outlines and checks its error
 * code, the tags it reports and the sense in which it leaves the loops. The fixture keeps the
 * loops and what the last check gave back: a test fills the loops, calls check(), then reads the
 * number of outer loops, the flip flags or getReportedTags(). Reports are matched to curves by
 * tag, so the outlines are built with tags known beforehand. A check may turn the fixture's own
 * loops, and a later one then starts from the turned loops.
 */
#include "curves/loops/CheckAndFlipCurveLoops.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/DebugMode.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoopUtilities.h"
#include "curves/loops/CurveLoopsFromCurves.h"
#include "curves/loops/LoopSamples.h"

namespace {

// Segments with the tags from firstTag on.
void addSegments(OwnerArr<GCurve>& curves, std::vector<XYZ> const& pnts, int firstTag) {
  for (size_t i = 1; i < pnts.size(); ++i) {
    curves.append(new GLine(pnts[i - 1], pnts[i], firstTag + static_cast<int>(i) - 1));
  }
}

std::vector<XYZ> makeSquare(double low, double high) {
  return {{low, low, 0}, {high, low, 0}, {high, high, 0}, {low, high, 0}, {low, low, 0}};
}

struct CheckAndFlipCurveLoopsTest : testing::Test {
  OwnerArr<CurveLoop> loops;
  Arr<GeomRefData> refData;
  int numOuterLoops = -1;
  Arr<bool> flipped;

  // As single curves, in any order and of any sense.
  void chain(OwnerArr<GCurve> const& curves) {
    Arr<GCurve const*> shuffled;
    // Stepping by three visits each curve once only while their number is no multiple of 3: eight
    // curves come in the order 0, 3, 6, 1, 4, 7, 2, 5. Those met at steps 1, 4 and 7 are reversed
    // in place, so a second call on the same curves reverses some of them again.
    for (int i = 0; i < curves.size(); ++i) {
      GCurve* const curve = curves[i * 3 % curves.size()];
      if (i % 3 == 1) curve->flip();
      shuffled.append(curve);
    }
    ASSERT_EQ(getCurveLoopsFromCurves(shuffled, &loops), ERR_SUCCESS);
  }
  Err check(CheckAndFlipCurveLoopsOptions const& options = CheckAndFlipCurveLoopsOptions()) {
    // Emptied first, so that getReportedTags() tells of the latest check alone.
    refData.clear();
    return checkAndFlipCurveLoops(loops, Z_AXIS, options, &refData, &numOuterLoops, &flipped);
  }
  std::vector<int> getReportedTags() const {
    std::vector<int> tags;
    for (GeomRefData const& record : refData) tags.push_back(record.m_tag);
    std::sort(tags.begin(), tags.end());
    return tags;
  }
};

TEST_F(CheckAndFlipCurveLoopsTest, SquaresFromShuffledSidesBoundARegion) {
  OwnerArr<GCurve> curves;
  addSegments(curves, makeSquare(0, 10), 1);
  addSegments(curves, makeSquare(4, 6), 5);
  chain(curves);
  ASSERT_EQ(loops.size(), 2);
  std::vector<int> tags;
  for (int i : {0, 1}) {
    EXPECT_FALSE(loops[i]->isOpen());
    for (int tag : getTags(*loops[i])) tags.push_back(tag);
  }
  std::sort(tags.begin(), tags.end());
  EXPECT_EQ(tags, (std::vector{1, 2, 3, 4, 5, 6, 7, 8}));

  EXPECT_EQ(check(), ERR_SUCCESS);
  EXPECT_EQ(numOuterLoops, 1);
  for (int i : {0, 1}) {
    // The order of the loops isn't relied on: tags 1 to 4 mark the large square, which must run
    // counterclockwise, and the hole in it clockwise.
    bool const isLarge = loops[i]->first()->getTag() <= 4;
    EXPECT_EQ(loops[i]->isCounterclockwise(Z_AXIS), isLarge);
  }
  double area = 0;
  EXPECT_EQ(CurveLoopUtilities::computeAreaOfCurveLoops(loops, &area), ERR_SUCCESS);
  // 100 for the large square less 4 for the small one.
  EXPECT_NEAR(area, 96, 1e-9);

  EXPECT_EQ(check(CheckAndFlipCurveLoopsOptions().setDisallowNestedLoops(true)), ERR_NESTED_LOOP);
  EXPECT_EQ(getReportedTags(), (std::vector{5, 6, 7, 8}));

  addSegments(curves, {{20, 0, 0}, {22, 0, 0}, {22, 2, 0}}, 9);
  chain(curves);
  // Three and not five, as the list is filled afresh.
  EXPECT_EQ(loops.size(), 3);
  EXPECT_EQ(check(), ERR_GAP);
  EXPECT_EQ(getReportedTags(), (std::vector{9, 10}));
}

TEST_F(CheckAndFlipCurveLoopsTest, OpenLoopsAreToldByTheirFreeEnds) {
  loops.append(makePolygon({{0, 0, 0}, {0, 1, 0}, {1, 1, 0}, {1, 0, 0}}));
  loops.append(makeChain({{20, 0, 0}, {22, 0, 0}, {22, 2, 0}}));
  EXPECT_EQ(check(), ERR_GAP);
  ASSERT_EQ(refData.size(), 2);
  for (int end : {0, 1}) {
    EXPECT_EQ(refData[end].m_end, end);
    EXPECT_TRUE(refData[end].m_hasPoint);
  }
  EXPECT_TRUE(almostEqual(XYZ(refData[0].m_point), XYZ(20, 0, 0)));
  EXPECT_TRUE(almostEqual(XYZ(refData[1].m_point), XYZ(22, 2, 0)));

  EXPECT_EQ(check(CheckAndFlipCurveLoopsOptions().setAllowOpenLoops(true)), ERR_SUCCESS);
  // The square was given clockwise, so it alone is flipped; the open chain passes but doesn't
  // count as an outer loop.
  EXPECT_EQ(numOuterLoops, 1);
  EXPECT_TRUE(flipped[0]);
  EXPECT_FALSE(flipped[1]);
}

TEST_F(CheckAndFlipCurveLoopsTest, CrossingCurvesAreNamed) {
  // In the first outline sides 1 and 3 cross at (1, 1). In the second, side 2 runs back over side
  // 1 from x = 4 to x = 2.
  struct {
    std::vector<XYZ> corners;
    Err err;
    std::vector<int> tags;
  } const cases[] = {
      {{{0, 0, 0}, {2, 2, 0}, {2, 0, 0}, {0, 2, 0}}, ERR_INVALID_RESULT, {1, 3}},
      {{{0, 0, 0}, {4, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}}, ERR_ON_BOUNDARY, {1, 2}},
  };
  for (auto const& [corners, err, tags] : cases) {
    loops.clear();
    loops.append(makePolygon(corners));
    for (int version : {1, 2, 3}) {
      auto const ofSketch = CheckAndFlipCurveLoopsVersion::getCheckAndFlipCurveLoopsVersionForSketch(version);
      EXPECT_EQ(check(CheckAndFlipCurveLoopsOptions(ofSketch.get())), err) << version;
      EXPECT_EQ(getReportedTags(), tags) << version;
    }
  }
}

TEST_F(CheckAndFlipCurveLoopsTest, InaccurateLoopsFailOnDemand) {
  double const eps = TessEpsCntrl().getVertexEps();
  struct {
    // Side 1 ends at (10, 0, 0), so secondStart sets the gap between sides 1 and 2 as a share of
    // eps, and both are named. In the last case there is no gap, and side 2 is named by itself.
    XYZ secondStart, thirdCorner;
    int severity;  // of the warning; 0: none
    std::vector<int> tags;
  } const cases[] = {
      {{10, 0.05 * eps, 0}, {10, 10, 0}, 0, {}},
      {{10, 0.3 * eps, 0}, {10, 10, 0}, 5, {1, 2}},
      {{10, 0.6 * eps, 0}, {10, 10, 0}, 8, {1, 2}},
      {{10, 0, 0}, {10.01, 10, 0}, 5, {2}},  // not quite parallel to y
  };
  DebugModes::DebugMode const& failMode = *DebugModes::find("FailIfInaccuracyIsDetected");
  setDbgAssent(true);
  for (auto const& [start, corner, severity, tags] : cases) {
    loops.clear();
    Owner<CurveLoop> loop(new CurveLoop(/*open=*/false));
    loop->append(new GLine(XYZ(0, 0, 0), XYZ(10, 0, 0), 1));
    loop->append(new GLine(start, corner, 2));
    loop->append(new GLine(corner, XYZ(0, 10, 0), 3));
    loop->append(new GLine(XYZ(0, 10, 0), XYZ(0, 0, 0), 4));
    loops.append(std::move(loop));

    DbgReportCapture const reports;
    EXPECT_EQ(check(), ERR_SUCCESS);
    ASSERT_EQ(reports.get().size(), severity ? 1 : 0);
    if (severity) {
      EXPECT_EQ(reports.get()[0].severity, severity);
    }
    // What was only a warning before now makes the same check fail and name the curves. The mode
    // outlasts the check, so it is taken back before the next case.
    failMode.set(true);
    EXPECT_EQ(check(), severity ? ERR_FAILURE : ERR_SUCCESS);
    EXPECT_EQ(getReportedTags(), tags);
    failMode.set(false);
  }
  setDbgAssent(false);
}

}
