/*
 * Checks how open chains of curves on a flat sheet become closed loops. expectClosed builds a loop
 * from each chain of a Case and passes the list to closeCurveLoopsOnFaces, which changes it in
 * place. It then goes through the slots, each of which must be null or hold a closed loop with the
 * expected signed area; a row that expects an error ends once the error code is compared. The
 * second test gives one curve at a time a larger tolerance than the rest.
 */
#include "geomops/shells/CloseCurveLoopsOnFaces.h"

#include <gtest/gtest.h>

#include "curves/loops/LoopSamples.h"
#include "topology/SampleSolids.h"

namespace {

using Chain = std::vector<XYZ>;

struct Case {
  char const* name;
  std::vector<Chain> chains;
  Err err;
  // Read by slot index, so a successful case needs an entry for each slot left in the list, null
  // ones included. Counterclockwise loops have positive areas.
  std::vector<double> areas = {};  // of the loops, 0 for an empty slot
  bool skipsBoundary = false;
};

// On a square of 10 x 10, with ends that may be 0.1 from each other.
void expectClosed(Case const& c, Geometry const& sheet) {
  SCOPED_TRACE(c.name);
  Arr<Face const*> faces;
  faces.append(getFace(sheet, 0));
  OwnerArr<CurveLoop> loops;
  for (Chain const& chain : c.chains) loops.append(makeChain(chain));
  ASSERT_EQ(closeCurveLoopsOnFaces(&loops, faces, 0.1, /*curveTolerances=*/nullptr, c.skipsBoundary), c.err);
  if (c.err) return;
  for (int i = 0; i < loops.size(); ++i) {
    SCOPED_TRACE(i);
    ASSERT_EQ(loops[i] != nullptr, c.areas[i] != 0);
    if (!loops[i]) continue;
    bool isClosed = false;
    EXPECT_FALSE(loops[i]->isOpen());
    EXPECT_TRUE(loops[i]->isContinuousWithinTolerance(0.1, ValidateIfClosed, &isClosed));
    EXPECT_TRUE(isClosed);
    EXPECT_NEAR(getSignedArea(*loops[i]), c.areas[i], 1e-6);
  }
}

}

TEST(CloseCurveLoopsOnFaces, EndsAreTiedToWhatTheyMeet) {
  // Each side of the square is three edges.
  Owner<Geometry> const sheet = makeSheet({divideSides(makeRectangle({0, 0}, {10, 10}), 3)});
  Chain const square = {{2, 2, 0}, {8, 2, 0}, {8, 8, 0}, {2, 8, 0}, {2, 2, 0}};
  // In "crossing ends" the chains cross at (2, 2) and (8, 8) and run on by 1; without these tails
  // 6 x 6 = 36 is left. Where the boundary has to close a loop, the rows expect the shorter way:
  // from the line at x = 4 it is 4 + 10 + 4 = 18 on one side and 6 + 10 + 6 = 22 on the other, so
  // the area is 4 x 10 = 40, or -40 if the line runs down.
  Case const cases[] = {
      {"closed already", {square}, ERR_SUCCESS, {36}},
      {"end to its own start", {{{2, 2, 0}, {8, 2, 0}, {8, 8, 0}, {2, 2.09, 0}}}, ERR_SUCCESS, {18.36}},
      {"end to start, start to end",
       {{{2, 2, 0}, {8, 2, 0}, {8, 8, 0}}, {{8, 8, 0}, {2, 8, 0}, {2, 2, 0}}},
       ERR_SUCCESS,
       {36, 0}},
      {"end to end, start to start",
       {{{2, 2, 0}, {8, 2, 0}, {8, 8, 0}}, {{2, 2, 0}, {2, 8, 0}, {8, 8, 0}}},
       ERR_SUCCESS,
       {36, 0}},
      {"three in a row",
       {{{2, 8, 0}, {2, 2, 0}}, {{8, 8, 0}, {2, 8, 0}}, {{8, 8, 0}, {8, 2, 0}, {2, 2, 0}}},
       ERR_SUCCESS,
       {36, 0, 0}},
      {"end to the inside of a curve",
       {{{2, 2, 0}, {8, 2, 0}, {8, 8, 0}, {2, 8, 0}}, {{2, 9, 0}, {2, 2, 0}}},
       ERR_SUCCESS,
       {36, 0}},
      {"crossing ends", {{{1, 2, 0}, {8, 2, 0}, {8, 9, 0}}, {{2, 1, 0}, {2, 8, 0}, {9, 8, 0}}}, ERR_SUCCESS, {36, 0}},
      {"boundary ahead", {{{5, 10, 0}, {5, 1, 0}, {10, 1, 0}}}, ERR_SUCCESS, {45}},
      {"boundary back", {{{10, 1, 0}, {5, 1, 0}, {5, 10, 0}}}, ERR_SUCCESS, {-45}},
      {"one edge of the boundary", {{{10, 4, 0}, {5, 4, 0}, {5, 6, 0}, {10, 6, 0}}}, ERR_SUCCESS, {-10}},
      {"both ways equally long", {{{4, 0, 0}, {4, 10, 0}}}, ERR_SUCCESS, {40}},
      {"both ways equally long, line turned round", {{{4, 10, 0}, {4, 0, 0}}}, ERR_SUCCESS, {-40}},
      {"past the boundary", {{{5, 11, 0}, {5, 1, 0}, {11, 1, 0}}}, ERR_SUCCESS, {45}, /*skipsBoundary=*/true},
      {"partner on the boundary lost to another end",
       {{{9.93, 5, 0}, {5, 5, 0}, {5, 10, 0}}, {{9.86, 5, 0}, {9, 4, 0}, {8, 4, 0}, {9.78, 5, 0}}},
       ERR_SUCCESS,
       {-25.175, -0.34}},
      {"loose end", {{{5, 5, 0}, {5, 10, 0}}}, ERR_FAILURE},
      {"two loops on the boundary", {{{5, 10, 0}, {10, 5, 0}}, {{5, 0, 0}, {0, 5, 0}}}, ERR_FAILURE},
  };
  for (Case const& c : cases) expectClosed(c, *sheet);
}

TEST(CloseCurveLoopsOnFaces, CurvesMayHaveTolerancesOfTheirOwn) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {10, 10})});
  Arr<Face const*> faces;
  faces.append(getFace(*sheet, 0));
  for (int tag : {1, 2, 3}) {
    OwnerArr<CurveLoop> loops;
    loops.append(makeChain({{2, 2, 0}, {8, 2, 0}, {8, 8, 0}, {2, 2.5, 0}}));  // tags 1 to 3
    // The gap from (2, 2.5) to (2, 2) is 0.5, too wide for the general 0.1. A tolerance of 0.6 on
    // either curve at the gap, 1 or 3, is enough to close it; on curve 2, which doesn't touch the
    // gap, it changes nothing.
    crs::Map<int, double> tolerances = {{tag, 0.6}};
    EXPECT_EQ(closeCurveLoopsOnFaces(&loops, faces, 0.1, &tolerances, /*skipBoundaryProximity=*/false),
              tag == 2 ? ERR_FAILURE : ERR_SUCCESS);
  }
}
