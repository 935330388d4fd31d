/*
 * Tests checks made on whole faces: congruence of two faces, whether a uv map may be used to merge
 * two faces, validity of loops, and perimeter. The sheets and cylinders come from the sample
 * solids. Tables of cases pair each accepted input with near misses that must fail, and captured
 * reports tell a silent refusal from a reported one.
 */
#include "faceops/queries/FaceChecks.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "topology/SampleSolids.h"

namespace {

// Congruence compares edges as well as outlines: the point {0, 0.5} only splits the left side, but
// five edges don't match four. A shift of 1e-6 is within tolerance, one of 0.01 isn't. Both
// argument orders must agree.
TEST(FaceChecksTest, CongruentFacesHaveTheSameEdgesInPlace) {
  Owner<Geometry> const geom = makeSheet({makeRectangle({0, 0}, {2, 1})});
  Face const* const face = getFace(*geom, 0);
  struct {
    char const* name;
    std::vector<std::vector<UV>> polygons;
    bool areCongruent;
  } const cases[] = {
      {"same", {makeRectangle({0, 0}, {2, 1})}, true},
      {"moved a little", {makeRectangle({0, 0}, {2, 1 + 1e-6})}, true},
      {"moved", {makeRectangle({0, 0}, {2, 1.01})}, false},
      {"another edge", {{{0, 0}, {2, 0}, {2, 1}, {0, 1}, {0, 0.5}}}, false},
      {"another loop", {makeRectangle({0, 0}, {2, 1}), makeHole({0.5, 0.5}, {0.7, 0.7})}, false},
  };
  for (auto const& test : cases) {
    Owner<Geometry> const other = makeSheet(test.polygons);
    EXPECT_EQ(areFacesCongruent(face, getFace(*other, 0), TessEpsCntrl()), test.areCongruent) << test.name;
    EXPECT_EQ(areFacesCongruent(getFace(*other, 0), face, TessEpsCntrl()), test.areCongruent) << test.name;
  }
}

TEST(FaceChecksTest, MapsBetweenPeriodicFacesMustKeepTheRange) {
  Owner<Geometry> const geom = makeCylinder();
  Face const *const shell = getFace(*geom, 0), *const otherShell = getFace(*geom, 1), *const top = getFace(*geom, 3);
  struct {
    char const* name;
    Face const *f0, *f1;
    // Images of the two unit vectors, then the translation. The mirrored row sends u to TWO_PI -
    // u.
    UV u, v, t;
    bool canUse;
    char const* report;
  } const cases[] = {
      {"half a turn back", shell, otherShell, {1, 0}, {0, 1}, {-PI, 0}, true, nullptr},
      {"mirrored", shell, otherShell, {-1, 0}, {0, 1}, {TWO_PI, 0}, true, nullptr},
      {"along the axis", shell, otherShell, {1, 0}, {0, 1}, {-PI, 9}, true, nullptr},
      {"out of range", shell, otherShell, {1, 0}, {0, 1}, {-PI + 1e-6, 0}, false, nullptr},
      {"u for v", shell, otherShell, {0, 1}, {1, 0}, {0, 0}, false, nullptr},
      {"singular", shell, otherShell, {1, 0}, {0, 0}, {-PI, 0}, false, "Singular uv transform"},
      {"plane first", top, shell, {0, 0}, {0, 0}, {0, 0}, true, nullptr},
      {"plane second", shell, top, {1, 0}, {0, 1}, {0, 0}, false, "Unexpected mismatch of periodicity flags"},
  };
  // The shift along the axis by 9 is accepted, so only the periodic direction has to keep its
  // range, and there 1e-6 too much is refused. With the plane as first face even an all-zero map
  // passes, while the same kind of mismatch the other way round is reported.
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    DbgReportCapture const reports;
    TrfUV trf;
    trf.setVectors(test.u, test.v, test.t);
    EXPECT_EQ(canUseUVTrfForMergeFaces(test.f0, test.f1, &trf), test.canUse);
    // The total is checked too, so rows without a message must be refused or accepted silently.
    EXPECT_EQ(reports.get().size(), test.report ? 1 : 0);
    if (test.report) EXPECT_EQ(reports.count(test.report), 1);
  }
}

TEST(FaceChecksTest, LoopsOfActiveFacesAreChecked) {
  struct {
    char const* name;
    std::vector<std::vector<UV>> polygons;
    Err err;
  } const cases[] = {
      {"good", {makeRectangle({0, 0}, {9, 9}), makeHole({2, 2}, {3, 3})}, ERR_SUCCESS},
      {"hole runs the wrong way", {makeRectangle({0, 0}, {9, 9}), makeRectangle({2, 2}, {3, 3})}, ERR_FAILURE},
      {"crosses itself", {{{0, 0}, {2, 0}, {0, 1}, {2, 1}}}, ERR_FAILURE},
      {"loops cross", {makeRectangle({0, 0}, {9, 9}), makeHole({8, 8}, {10, 10})}, ERR_FAILURE}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Owner<Geometry> const geom = makeSheet(test.polygons);
    EXPECT_EQ(checkFaceLoops(geom.get()), test.err);
    // The same loops are checked again on an inactive face, where even the bad ones must pass
    // because such faces are skipped.
    getFace(*geom, 0)->setInactive();
    EXPECT_EQ(checkFaceLoops(geom.get()), ERR_SUCCESS);
  }
}

TEST(FaceChecksTest, PerimeterFollowsTheCurves) {
  Owner<Geometry> const geom = makeCylinder(2, 3);
  double perimeter = 0;
  // The shell is half a cylinder of radius 2 and height 3: two half circles of 2 * PI each and two
  // lines of 3, about 18.57. The cap is a full circle, about 12.57. The variable is shared, so the
  // second call must overwrite the first sum and not add to it.
  for (auto const& [face, expected] : {std::pair(0, 2 * PI * 2 + 2 * 3), std::pair(3, 2 * PI * 2)}) {
    EXPECT_EQ(computeFacePerimiterSlowly(getFace(*geom, face), &perimeter), ERR_SUCCESS);
    EXPECT_NEAR(perimeter, expected, 1e-9);
  }
}

}
