/*
 * Tests which part of a straight line in the parameter plane of a face lies on the face. Two
 * functions take an isoline or an oblique line and give the whole range from lo to hi, with the
 * covered stretches in an optional array. A third takes places already known on a line, merges
 * them and tests the gaps between them. The sheets are flat with u = x and v = y, so the expected
 * numbers can be read off their corners.
 */
#include "gnodeutil/faces/FaceRangeOnLine.h"

#include <gtest/gtest.h>

#include "gnodeutil/faces/FaceCoverageOfLine.h"
#include "surfaces/SurfaceKinds.h"
#include "topology/SampleSolids.h"

namespace {

using Places = std::vector<std::pair<double, double>>;

// A failed ASSERT leaves only this function, so the calling test goes on with its next check. The
// sizes must agree before the loop may index both lists.
void expectPlaces(Arr<std::pair<double, double>> const& places, Places const& expected) {
  ASSERT_EQ(places.size(), int(expected.size()));
  for (int i = 0; i < places.size(); ++i) {
    EXPECT_NEAR(places[i].first, expected[i].first, 1e-9);
    EXPECT_NEAR(places[i].second, expected[i].second, 1e-9);
  }
}

// From (0, 0) to (2, 1), with a hole from (0.5, 0.25) to (1, 0.75).
Owner<Geometry> makeSheetWithHole() {
  return makeSheet({makeRectangle({0, 0}, {2, 1}), makeHole({0.5, 0.25}, {1, 0.75})});
}

// Index 1 fixes v and index 0 fixes u. The line v = 0.5 is cut by the hole into {0, 0.5} and {1,
// 2}. A line along a side counts as on the face: v = 1 on the outer border and v = 0.25 on the
// hole both give the full {0, 2}.
TEST(FaceRangeOnLineTest, Isolines) {
  Owner<Geometry> const sheet = makeSheetWithHole();
  struct {
    int fixedIndex;
    double value;
    Err err;
    Places coverage;
  } const cases[] = {
      {1, 0.5, ERR_SUCCESS, {{0, 0.5}, {1, 2}}},
      {1, 0.1, ERR_SUCCESS, {{0, 2}}},
      {1, 1, ERR_SUCCESS, {{0, 2}}},
      {1, 0.25, ERR_SUCCESS, {{0, 2}}},
      {0, 0.7, ERR_SUCCESS, {{0, 0.25}, {0.75, 1}}},
      {1, 1.5, ERR_NONE_FOUND, {}},
      {2, 0.5, ERR_BAD_ARGUMENTS, {}},
      {-1, 0.5, ERR_BAD_ARGUMENTS, {}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    // On an error lo and hi must keep this 7.
    double lo = 7, hi = 7;
    Arr<std::pair<double, double>> coverage;
    EXPECT_EQ(getApproxRangeOfFaceIsoparametricIntersection(getFace(*sheet, 0), test.fixedIndex, test.value,
                                                            TessEpsCntrl(), lo, hi, &coverage),
              test.err);
    EXPECT_NEAR(lo, test.err ? 7 : 0, 1e-9);
    // With v fixed the range is one of u and ends at 2, with u fixed it is one of v and ends at 1.
    EXPECT_NEAR(hi, test.err ? 7 : test.fixedIndex == 1 ? 2 : 1, 1e-9);
    expectPlaces(coverage, test.coverage);
  }
}

// The line is a * u + b * v + c = 0. For {1, 1, -1.5} it enters at (0.5, 1), meets the hole from
// (0.75, 0.75) to (1, 0.5) and leaves at (1.5, 0), hence {0.5, 0.75} and {1, 1.5} in u. Places are
// values of u when |a| equals |b|, and of v for the upright line u = 1.5. With a and b both zero
// there is no line.
TEST(FaceRangeOnLineTest, ObliqueLines) {
  Owner<Geometry> const sheet = makeSheetWithHole();
  struct {
    double a, b, c;
    Err err;
    bool isParamU;
    Places coverage;
  } const cases[] = {
      {1, -1, 0, ERR_SUCCESS, true, {{0, 0.5}, {0.75, 1}}},
      {1, 1, -1.5, ERR_SUCCESS, true, {{0.5, 0.75}, {1, 1.5}}},
      {1, 1, -3.5, ERR_NONE_FOUND, true, {}},
      {0, 2, -1, ERR_SUCCESS, true, {{0, 0.5}, {1, 2}}},
      {2, 0, -3, ERR_SUCCESS, false, {{0, 1}}},
      {0, 0, 1, ERR_BAD_ARGUMENTS, false, {}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    double lo = 7, hi = 7;
    bool isParamU = false;
    Arr<std::pair<double, double>> coverage;
    EXPECT_EQ(getApproxRangeOfFaceLinearParametricIntersection(getFace(*sheet, 0), test.a, test.b, test.c,
                                                               TessEpsCntrl(), lo, hi, isParamU, &coverage),
              test.err);
    EXPECT_EQ(isParamU, test.isParamU);
    expectPlaces(coverage, test.coverage);
    // The range spans the gaps between the stretches. The condition also keeps front() and back()
    // off the empty list of a failing case.
    EXPECT_NEAR(lo, test.err ? 7 : test.coverage.front().first, 1e-9);
    EXPECT_NEAR(hi, test.err ? 7 : test.coverage.back().second, 1e-9);
  }
}

TEST(FaceRangeOnLineTest, SidesAlongAnObliqueLineAreStretches) {
  // The corners (0, 0), (2, 1) and (4, 2) lie on u = 2v, so for c = 0 the line meets the sheet
  // only along two sides, which join to {0, 4}. For c = -1 it enters at (1, 0) and leaves at (4,
  // 1.5).
  Owner<Geometry> const sheet = makeSheet({{{0, 0}, {4, 0}, {4, 2}, {2, 1}}});
  struct {
    double c;
    Places coverage;
  } const cases[] = {{0, {{0, 4}}}, {-1, {{1, 4}}}};
  for (auto const& test : cases) {
    double lo = 7, hi = 7;
    bool isParamU = false;
    Arr<std::pair<double, double>> coverage;
    ASSERT_EQ(getApproxRangeOfFaceLinearParametricIntersection(getFace(*sheet, 0), 1, -2, test.c, TessEpsCntrl(), lo,
                                                               hi, isParamU, &coverage),
              ERR_SUCCESS);
    expectPlaces(coverage, test.coverage);
    EXPECT_NEAR(lo, test.coverage[0].first, 1e-9);
    EXPECT_NEAR(hi, test.coverage[0].second, 1e-9);
  }
}

TEST(FaceRangeOnLineTest, ThePoleOfASphereIsPartOfTheBoundary) {
  // The side v = HALF_PI shrinks to one point in space, yet its range in u is still the full 0 to
  // 2.
  Owner<Geometry> const patch = makePatch(revolve(Frame(), getProfileArc(0, -HALF_PI, HALF_PI)), {0, 0}, {2, HALF_PI});
  double lo, hi;
  ASSERT_EQ(getApproxRangeOfFaceIsoparametricIntersection(getFace(*patch, 0), 1, HALF_PI, TessEpsCntrl(), lo, hi),
            ERR_SUCCESS);
  EXPECT_NEAR(lo, 0, 1e-9);
  EXPECT_NEAR(hi, 2, 1e-9);
}

TEST(FaceCoverageOfLineTest, PlacesAreMergedAndGapsTested) {
  Owner<Geometry> const sheet = makeSheetWithHole();
  // As the second number it marks a place that is a single point and not a stretch.
  double const point = UNSET_DOUBLE;
  struct {
    // Points come back sorted, and those within a stretch or at its end vanish into it. The gap
    // from 0.5 to 1 is the hole and stays uncovered. Given stretches are taken as covered without
    // a test: {0.2, 0.7} reaches into the hole and {-1, -0.5} lies off the sheet.
    Places places, merged, coverage;
  } const cases[] = {
      {{{1, point}, {0, point}, {2, point}, {0.5, point}},
       {{0, point}, {0.5, point}, {1, point}, {2, point}},
       {{0, 0.5}, {1, 2}}},
      {{{0.4, 0.7}, {0.2, 0.5}}, {{0.2, 0.7}}, {{0.2, 0.7}}},
      {{{0.2, point}, {0.2, 0.4}, {0.3, point}}, {{0.2, 0.4}}, {{0.2, 0.4}}},
      {{{0.2, point}}, {{0.2, point}}, {}},
      {{{-2, point}, {-1, -0.5}, {0, point}}, {{-2, point}, {-1, -0.5}, {0, point}}, {{-1, -0.5}}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Arr<std::pair<double, double>> places, coverage;
    for (auto const& place : test.places) places.append(place);
    // The call reads places and writes the merged list back into it.
    ASSERT_EQ(findFaceCoverageOfLineIntervals(getFace(*sheet, 0), 1, 0, 0.5, &places, &coverage), ERR_SUCCESS);
    expectPlaces(places, test.merged);
    expectPlaces(coverage, test.coverage);
  }
  Arr<std::pair<double, double>> places;
  // One array can't serve as both the places and the coverage.
  EXPECT_EQ(findFaceCoverageOfLineIntervals(getFace(*sheet, 0), 1, 0, 0.5, &places, &places), ERR_BAD_ARGUMENTS);
}

}
