/*
 * Checks three queries on faces: finding a point inside a face, intersecting a face with a line,
 * and picking the candidate closest to a point. Each test builds a flat sheet from polygons in (u,
 * v), runs the query on face 0 and compares the outcome with expected values. The tables name
 * their cases, and the traces tell which one failed.
 */
#include "faceops/queries/PointInsideFace.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"

namespace {

TEST(PointInsideFaceTest, LiesInTheLongestStretchOfTheScan) {
  UV const untouched(-7, -8);
  // The scan line lies at the fraction 0.314159 of the longer side and runs across it; a square is
  // scanned along u. In the wide case that is u = 2 * 0.314159 = 0.628318, and the stretch has its
  // middle at v = 0.5. The hole from 0.2 to 0.75 leaves stretches of 0.2 and 0.25, so the answer
  // is 0.75 + 0.125 = 0.875.
  struct {
    char const* name;
    std::vector<std::vector<UV>> polygons;
    double tol;
    Err err;
    UV expected;
  } const cases[] = {
      {"square", {makeRectangle({0, 0}, {1, 1})}, 1e-6, ERR_SUCCESS, {0.5, 0.314159}},
      {"wide", {makeRectangle({0, 0}, {2, 1})}, 1e-6, ERR_SUCCESS, {0.628318, 0.5}},
      {"first of equals",
       {makeRectangle({0, 0}, {1, 1}), makeHole({0.25, 0.25}, {0.75, 0.75})},
       1e-6,
       ERR_SUCCESS,
       {0.125, 0.314159}},
      {"second is longer",
       {makeRectangle({0, 0}, {1, 1}), makeHole({0.2, 0.25}, {0.75, 0.75})},
       1e-6,
       ERR_SUCCESS,
       {0.875, 0.314159}},
      {"sliver in (u, v)", {makeRectangle({0, 0}, {1, 1e-10})}, 1e-6, ERR_SINGULAR, untouched},
      {"sliver in space", {makeRectangle({0, 0}, {1, 1e-4})}, 1e-4, ERR_SINGULAR, untouched},
      {"corner on the line", {{{0, 0}, {1, 0}, {1, 0.314159}, {1, 1}, {0, 1}}}, 1e-6, ERR_FAILURE, untouched},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Owner<Geometry> const geom = makeSheet(test.polygons);
    UV uv = untouched;
    EXPECT_EQ(findAPointInsideFace(getFace(*geom, 0), uv, test.tol), test.err);
    EXPECT_NEAR(uv.u, test.expected.u, 1e-12);
    EXPECT_NEAR(uv.v, test.expected.v, 1e-12);
    // On an error uv must have kept its old value, as just checked, so there is no point to
    // classify.
    if (test.err) continue;
    PntWithinState state = PNT_OUTSIDE;
    EXPECT_EQ(getFace(*geom, 0)->isPntWithinFace(uv, test.tol, &state), ERR_SUCCESS);
    EXPECT_EQ(state, PNT_INSIDE);
  }
  DbgReportCapture const reports;
  Face const withoutLoops(nullptr, new Plane, nullptr, /*normalFlipped=*/false);
  UV uv;
  EXPECT_EQ(findAPointInsideFace(&withoutLoops, uv, TessEpsCntrl()), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Face has no EdgeLoops."), 1);
}

// Holes count as the face here.
TEST(PointInsideFaceTest, LinesMeetTheFaceWithinItsOuterLoops) {
  Owner<Geometry> const geom = makeSheet({makeRectangle({0, 0}, {9, 9}), makeHole({3, 3}, {6, 6})});
  struct {
    double x;
    bool hits, hitsWithBoundary;
  } const cases[] = {{1, true, true}, {4, true, true}, {9, false, true}, {10, false, false}};
  for (auto const& test : cases) {
    // The line is upright and meets the plane at (x, 4): x = 4 is in the hole, x = 9 on the
    // boundary and x = 10 beyond it.
    GLine const line(XYZ(test.x, 4, -1), XYZ(test.x, 4, 1));
    for (bool const countBoundary : {false, true}) {
      SCOPED_TRACE(testing::Message() << test.x << countBoundary);
      Arr<double[2]> hits;
      bool const isHit = doesLineIntFaceInOuterBd(getFace(*geom, 0), line, hits, TessEpsCntrl(), countBoundary);
      EXPECT_EQ(isHit, countBoundary ? test.hitsWithBoundary : test.hits);
      EXPECT_EQ(hits.size(), isHit ? 1 : 0);
    }
  }
}

TEST(PointInsideFaceTest, FirstOfTheClosestCandidates) {
  Owner<Geometry> const geom = makeSheet({makeRectangle({0, 0}, {9, 9})});
  Arr<double[2]> candidates;
  EXPECT_EQ(findClosestPntOnFaceInArr(getFace(*geom, 0), XYZ(2, 0, 1), candidates), -1);
  // Candidates 1 and 3 are equally far from u = 2, and the first of them has index 1.
  for (double const u : {7, 1, 3}) candidates.append(UV(u, 0));
  EXPECT_EQ(findClosestPntOnFaceInArr(getFace(*geom, 0), XYZ(2, 0, 1), candidates), 1);
}

}
