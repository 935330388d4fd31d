#include "booleans/solid/AreSolidsDisjoint.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/SampleTextSolids.h"
#include "topology/SampleSolids.h"

namespace {

TEST(AreSolidsDisjointTest, OnlyCommonVolumeCounts) {
  struct {
    char const* first;
    char const* second;
    bool areIntersecting;
  } const cases[] = {
      {"box 0 0 0 2 2 2", "box 1 1 1 3 3 3", true},
      {"box 0 0 0 2 2 2", "box 2 0 0 3 2 2", false},                         // a common face
      {"box 0 0 0 1 1 1", "box 1 1 0 2 2 1", false},                         // a common edge
      {"box 0 0 0 4 4 4", "box 1 1 1 2 2 2", true},                          // one inside the other
      {"box 0 0 0 1 1 1", "union box 5 0 0 6 1 1 box 0.5 0 0 2 1 1", true},  // flush, and a piece far away
      {"cylinder 0 0 0 0 0 1 1 0 0 1 2", "box 1 -1 0 2 1 1", false},         // touches along a line
      {"box 0 0 0 1 1 1", "box 5 5 5 6 6 6", false},
      {"difference box 0 0 0 4 4 4 box 1 1 1 3 3 3", "box 1.5 1.5 1.5 2 2 2", false},  // in its cavity
      {"box 1 1 1 3 3 3", "difference box 0 0 0 4 4 4 box 1 1 1 3 3 3", false},        // fills it
      {"difference box 0 0 0 4 4 4 box 1 1 1 3 3 3", "box 1 3.2 1 2 3.8 2", true},     // in its wall
      // A higher one ends at the side of the first, and leans against it by a trace of rounding. Then it leans by more.
      {"box 0 0 0 9 1 3", "prism 0 0 4 4 line 5 0.99999 0 line 6 1.00001 0 line 6 3 0 line 5 3 0", false},
      {"box 0 0 0 9 1 3", "prism 0 0 4 4 line 5 0.998 0 line 6 1.002 0 line 6 3 0 line 5 3 0", true},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(std::string(c.first) + ", " + c.second);
    TaggedSolid const first = makeSolid(c.first), second = makeSolid(c.second);
    bool areIntersecting;
    EXPECT_EQ(areGeomsIntersecting(first.m_geom.get(), second.m_geom.get(), /*trf0=*/nullptr, areIntersecting,
                                   /*handleNonManifoldConditions=*/true),
              ERR_SUCCESS);
    EXPECT_EQ(areIntersecting, c.areIntersecting);
    for (bool useSlowTest : {false, true}) {
      AreSolidsDisjointOptions options;
      options.m_bUseSlowTest = useSlowTest;
      bool areDisjoint;
      EXPECT_EQ(areSolidsDisjoint(first.m_geom.get(), second.m_geom.get(), options, &areDisjoint), ERR_SUCCESS);
      EXPECT_EQ(areDisjoint, !c.areIntersecting);
    }
  }
}

// Its top leaves that of the first within the tolerance, but only since it starts near the rim.
TEST(AreSolidsDisjointTest, BodyThatLeansIntoOneAsHigh) {
  TaggedSolid const first = makeSolid("box 0 0 0 9 1 3");
  TaggedSolid const second =
      makeSolid("prism 0 -0.0045 2.999998 4 line 4 1 0 line 6 1 0 line 6 2 0.0015 line 4 2 0.0015");
  bool areDisjoint;
  ASSERT_EQ(areSolidsDisjoint(first.m_geom.get(), second.m_geom.get(), AreSolidsDisjointOptions(), &areDisjoint),
            ERR_SUCCESS);
  EXPECT_FALSE(areDisjoint);
}

// No edge crosses a face of the other body.
TEST(AreSolidsDisjointTest, RoundBodiesMeetBesideTheirSeams) {
  std::string const pipe = "cylinder -4 0 0 1 0 0 0 1 0 0.5 8", sphere = "sphere 0 0 0 0 0 1 1 0 0 1";
  struct {
    std::string first, second;
    bool areIntersecting;
  } const cases[] = {
      {sphere, "sphere 0 0 0 0 0 1 0.6 0.8 0 1", true},
      {sphere, "sphere 0 0 0 0 1 0 1 0 0 1", true},  // no Boolean can tell
      {pipe, "cylinder 0 -4 0.55 0 1 0 1 0 0 0.5 8", true},
      {pipe, "cylinder 0 -4 1 0 1 0 1 0 0 0.5 8", false},  // touches it
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.second);
    TaggedSolid const first = makeSolid(c.first), second = makeSolid(c.second);
    bool areIntersecting;
    EXPECT_EQ(areGeomsIntersecting(first.m_geom.get(), second.m_geom.get(), /*trf0=*/nullptr, areIntersecting,
                                   /*handleNonManifoldConditions=*/true),
              ERR_SUCCESS);
    EXPECT_EQ(areIntersecting, c.areIntersecting);
  }
}

// No Boolean can tell of these that all but coincide.
TEST(AreSolidsDisjointTest, UndecidedBodiesAreNotTakenForApart) {
  TaggedSolid const first = makeSolid("cylinder 0 0 0 0 0 1 1 0 0 1 3"),
                    second = makeSolid("cylinder 0 0.00003 1 0 0 1 1 0 0 1 3");
  bool areIntersecting = false;
  Err const err = areGeomsIntersecting(first.m_geom.get(), second.m_geom.get(), /*trf0=*/nullptr, areIntersecting,
                                       /*handleNonManifoldConditions=*/true);
  EXPECT_TRUE(err || areIntersecting);
}

TEST(AreSolidsDisjointTest, ContactsCountOnRequest) {
  TaggedSolid const first = makeSolid("box 0 0 0 2 2 2"), second = makeSolid("box 2 0 0 3 2 2");
  for (bool touchingIsNotDisjoint : {false, true}) {
    bool areDisjoint;
    EXPECT_EQ(areSolidsDisjointSlow(first.m_geom.get(), second.m_geom.get(), /*geom0Inverted=*/false,
                                    /*geom1Inverted=*/false, touchingIsNotDisjoint, &areDisjoint,
                                    /*handleNonManifoldConditions=*/true),
              ERR_SUCCESS);
    EXPECT_EQ(areDisjoint, !touchingIsNotDisjoint);
  }
}

TEST(AreSolidsDisjointTest, TransformsMoveTheFirstGeometry) {
  TaggedSolid const first = makeSolid("box 0 0 0 1 1 1"), second = makeSolid("box 5 0 0 6 1 1");
  Trf const trf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(5.5, 0, 0));
  bool areIntersecting, areDisjoint;
  EXPECT_EQ(areGeomsIntersecting(first.m_geom.get(), second.m_geom.get(), &trf, areIntersecting,
                                 /*handleNonManifoldConditions=*/true),
            ERR_SUCCESS);
  EXPECT_TRUE(areIntersecting);
  AreSolidsDisjointOptions options;
  options.m_pTrf0 = &trf;
  EXPECT_EQ(areSolidsDisjoint(first.m_geom.get(), second.m_geom.get(), options, &areDisjoint), ERR_SUCCESS);
  EXPECT_FALSE(areDisjoint);
}

// A sheet may be either of the two, but not both.
TEST(AreSolidsDisjointTest, SheetsAndInvertedSolids) {
  TaggedSolid const solid = makeSolid("box -1 -1 -1 1 1 1");
  Owner<Geometry> const sheet = makeSheet({makeRectangle({-2, -2}, {2, 2})});
  AreSolidsDisjointOptions options;
  bool areDisjoint;
  EXPECT_EQ(areSolidsDisjoint(solid.m_geom.get(), sheet.get(), options, &areDisjoint), ERR_SUCCESS);
  EXPECT_FALSE(areDisjoint);
  DbgReportCapture const reports;
  EXPECT_EQ(areSolidsDisjoint(sheet.get(), sheet.get(), options, &areDisjoint), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Both Geometries in areSolidsDisjoint are open."), 1);
  options.m_bFlipGeom0 = true;
  EXPECT_EQ(areSolidsDisjoint(solid.m_geom.get(), solid.m_geom.get(), options, &areDisjoint), ERR_BAD_ARGUMENTS);
}

}
