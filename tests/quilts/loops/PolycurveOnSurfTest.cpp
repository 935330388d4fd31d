/*
 * Tests chains of curves whose stretches are marked by where they lie relative to a face:
 * validation, the search for stretches on the face, reversal, copying and joining. A helper writes
 * the parts of a chain directly into its members, so that inconsistent chains can be built as
 * well. The changing operations start from a fixture that is set up afresh for each test.
 */
#include "quilts/loops/PolycurveOnSurf.h"

#include <gtest/gtest.h>

#include <vector>

#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "quilts/loops/SampleLoops.h"

struct SamplePolycurveOnSurf {
  // Expects an empty chain, because parameters and locations are appended while the curves are
  // swapped in. The list needs at least one point: makeLines starts at the second, so {{}} gives
  // no lines, but an empty list would run past its end.
  static void fill(PolycurveOnSurf& chain, PolycurveOnSurf::LoopType type, std::initializer_list<XYZ> pnts,
                   std::vector<PolycurveParam> const& divParams,
                   std::vector<PolycurveOnSurf::IntervalLocation> const& locations) {
    chain.m_type = type;
    makeLines(pnts).swap(chain.m_curves);
    for (PolycurveParam const& p : divParams) chain.m_divParams.append(p);
    for (auto const location : locations) chain.m_locations.append(location);
  }
};

namespace {

using P = PolycurveOnSurf;

TEST(PolycurveOnSurfTest, FaultsAreNamed) {
  // Copies of an initializer_list refer to the same array, so these named lists have to outlive
  // the table that uses them.
  std::initializer_list<XYZ> const line = {{0, 0, 0}, {1, 0, 0}}, corner = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}};
  std::initializer_list<XYZ> const triangle = {{0, 0, 0}, {3, 0, 0}, {3, 4, 0}, {0, 0, 0}};
  // Line parameters run by length, so the last side of the triangle ends at 5. A repeated division
  // point is allowed, a step back to an earlier curve is not. Outside and Inside may not be
  // neighbours without a boundary between them. In the last case the neighbours within the list
  // agree, but the loop is closed and its final Inside runs into the Outside at its start.
  struct {
    P::LoopType type;
    std::initializer_list<XYZ> pnts;
    std::initializer_list<PolycurveParam> divParams;
    std::initializer_list<P::IntervalLocation> locations;
    char const* warning;  // null: valid
  } const cases[] = {
      {P::NotSetYet, {{}}, {}, {}, nullptr},
      {P::DegenPoint, {{}}, {}, {P::Inside}, "Arrays are not empty"},
      {P::OpenLoop, line, {{0, 0}, {0, 1}}, {P::Inside}, nullptr},
      {P::OpenLoop, line, {{0, 0}}, {}, "not enough division parameters"},
      {P::OpenLoop, line, {{0, 0}, {0, 1}}, {}, "not mutually consistent"},
      {P::OpenLoop, line, {{0, 0}, {1, 1}}, {P::Inside}, "Nonsensical curve indices"},
      {P::OpenLoop, line, {{0, 0}, {0, 1 + 2e-9}}, {P::Inside}, "out of the range"},
      {P::OpenLoop, corner, {{0, 0}, {0, 1}, {0, 1}, {1, 1}}, {P::Inside, P::Inside, P::Inside}, nullptr},
      {P::OpenLoop, corner, {{0, 0}, {1, 0}, {0, 1}, {1, 1}}, {P::Inside, P::Inside, P::Inside}, "unnatural order"},
      {P::OpenLoop, corner, {{0, 0}, {0, 1}}, {P::Inside}, "do not cover"},
      {P::ClosedLoop, corner, {{0, 0}, {1, 1}}, {P::Inside}, "not really closed"},
      {P::OpenLoop, line, {{0, 0}, {0, .3}, {0, .6}, {0, 1}}, {P::Outside, P::OuterBoundary, P::Inside}, nullptr},
      {P::OpenLoop, line, {{0, 0}, {0, 0.3}, {0, 1}}, {P::Outside, P::Inside}, "Inconsiste markup"},
      {P::OpenLoop, line, {{0, 0}, {0, 0.3}, {0, 1}}, {P::Inside, P::Outside}, "locations (1)"},
      {P::ClosedLoop, triangle, {{0, 0}, {1, 0}, {2, 0}, {2, 5}}, {P::Outside, P::OuterBoundary, P::Inside}, "(2)"},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    P chain;
    SamplePolycurveOnSurf::fill(chain, test.type, test.pnts, test.divParams, test.locations);
    // Started after the chain is filled, so it counts what isValid reports: exactly one message
    // for each faulty chain and none for a valid one.
    DbgReportCapture const reports;
    EXPECT_EQ(chain.isValid(), !test.warning);
    EXPECT_EQ(reports.get().size(), test.warning ? 1 : 0);
    if (test.warning) EXPECT_EQ(reports.count(test.warning), 1);
  }
}

TEST(PolycurveOnSurfTest, FaceIntervalsMayRunOverTheSeam) {
  constexpr auto IN = P::Inside, OUT = P::Outside, BORDER = P::InnerBoundary;
  // An interval is a pair of division indices around a run of stretches that are not Outside. {2,
  // 1} starts at division 2, passes the seam and ends at division 1, so the end may be the smaller
  // index. A run that stops exactly at the seam ends at the last index, as in {1, 2}, and a loop
  // wholly on the face gives {0, n}.
  struct {
    P::LoopType type;
    std::initializer_list<P::IntervalLocation> locations;
    std::initializer_list<std::pair<int, int>> intervals;
  } const cases[] = {
      {P::OpenLoop, {OUT, IN, IN, OUT, BORDER}, {{1, 3}, {4, 5}}},
      {P::ClosedLoop, {IN, OUT, IN, IN}, {{2, 1}}},
      {P::ClosedLoop, {IN, OUT, IN, OUT, IN}, {{2, 3}, {4, 1}}},
      {P::ClosedLoop, {OUT, IN}, {{1, 2}}},
      {P::ClosedLoop, {IN, BORDER, IN}, {{0, 3}}},
      {P::OpenLoop, {OUT}, {}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    std::vector<PolycurveParam> divParams;
    // One division more than there are stretches, at 0, 1, 2 and so on along a line of length 9.
    for (size_t k = 0; k <= test.locations.size(); ++k) divParams.emplace_back(0, k);
    P chain;
    SamplePolycurveOnSurf::fill(chain, test.type, {{0, 0, 0}, {9, 0, 0}}, divParams, test.locations);
    Arr<std::pair<int, int>> found;
    EXPECT_EQ(chain.getFaceIntervals(found), ERR_SUCCESS);
    // The form with four iterators also compares the lengths, so missing or surplus intervals are
    // noticed.
    EXPECT_TRUE(std::equal(found.begin(), found.end(), test.intervals.begin(), test.intervals.end()));
  }
}

// Two lines, divided in the middle of the first, and one more that is a line away.
struct PolycurveOnSurfChangesTest : testing::Test {
  P first, second;
  SurfaceQuiltLoop connection = makeLoop({{4, 2, 0}, {7, 2, 0}}, /*open=*/true, 5);

  void SetUp() override {
    // The chain is off the face up to (1, 0, 0) and on its boundary from there over the corner to
    // (4, 2, 0), where the connection begins.
    SamplePolycurveOnSurf::fill(first, P::OpenLoop, {{0, 0, 0}, {4, 0, 0}, {4, 2, 0}}, {{0, 0}, {0, 1}, {1, 2}},
                                {P::Outside, P::OuterBoundary});
    SamplePolycurveOnSurf::fill(second, P::OpenLoop, {{7, 2, 0}, {7, 3, 0}}, {{0, 0}, {0, 1}}, {P::OuterBoundary});
  }
};

TEST_F(PolycurveOnSurfChangesTest, ChainsAreReversedWhole) {
  EXPECT_EQ(first.flip(), ERR_SUCCESS);
  EXPECT_TRUE(first.isValid());
  EXPECT_EQ(first.getLocations().front(), P::OuterBoundary);
  Owner<CurveLoop> onFace;
  // After the reversal the boundary stretch comes first and runs from (4, 2, 0) over the corner to
  // (1, 0, 0), hence two curves.
  EXPECT_EQ(first.copyInterval(0, 1, onFace), ERR_SUCCESS);
  ASSERT_EQ(onFace->numCurves(), 2);
  EXPECT_TRUE(almostEqual(getEnd(*onFace->first(), 0), XYZ(4, 2, 0)));
  EXPECT_TRUE(almostEqual(getEnd(*onFace->last(), 1), XYZ(1, 0, 0)));
  // Three division points have indices 0 to 2, so 3 is refused.
  EXPECT_EQ(first.copyInterval(0, 3, onFace), ERR_FAILURE);

  // With a curve missing, the reversal must fail before it changes anything: curve 0 still starts
  // where it did.
  first.getCurvesFW().set(1, nullptr);
  EXPECT_EQ(first.flip(), ERR_FAILURE);
  EXPECT_TRUE(almostEqual(getEnd(*first.getCurves()[0], 0), XYZ(4, 2, 0)));
}

TEST_F(PolycurveOnSurfChangesTest, ChainsAreJoinedThroughALoop) {
  Arr<std::pair<int, int>> patches, tooMany(3);
  EXPECT_EQ(second.absorbAnother(connection, first, nullptr, nullptr), ERR_FAILURE);  // they don't meet
  // The list holds three patches for a chain with one curve. The refusal must leave all parts as
  // they were, since the next call uses them again.
  EXPECT_EQ(first.absorbAnother(connection, second, &patches, &tooMany), ERR_FAILURE);
  EXPECT_EQ(first.getCurves().size(), 2);
  EXPECT_EQ(first.absorbAnother(connection, second, &patches, nullptr), ERR_SUCCESS);
  EXPECT_TRUE(first.isValid());
  EXPECT_EQ(first.getCurves().size(), 4);
  // The array gets an entry for each of the 2 + 1 + 1 curves. The connection brings its patch 5,
  // and the curve absorbed without a patch list gets -1.
  ASSERT_EQ(patches.size(), 4);
  EXPECT_EQ(patches[2].first, 5);
  EXPECT_EQ(patches[3].first, -1);
  Arr<std::pair<int, int>> onFace;
  EXPECT_EQ(first.getFaceIntervals(onFace), ERR_SUCCESS);
  ASSERT_EQ(onFace.size(), 2);
  // The connection counts as off the face. It separates the two boundary stretches, which now run
  // between divisions 1 and 2 and between 3 and 4.
  EXPECT_EQ(onFace[1], std::make_pair(3, 4));
}

}
