/*
 * Moves the top of a body to target faces above or below it, by SewShell and by SewShell_2_0, and
 * checks the solid that comes out. Most expected volumes are worked out by hand or summed over
 * columns under a height function. Where both ways are run on a case, each gets a body of its own,
 * since sewing changes the body in place. Refusals are checked by comparing the loop tags from
 * before and after the call.
 */
#include "geomops/sewing/SewShell.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/SampleTextSolids.h"
#include "curves/loops/CurveLoop.h"
#include "geomops/sewing/SampleSewing.h"
#include "geomops/sewing/SewShell20.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleRevolutions.h"

// Both options are off here, so a spoilt side face is reported and not repaired. The tests of the
// repair call SewShell directly.
static Err sewTop(BodyToSew& body, Geometry const& targets, Arr<Face*>* newFaces = nullptr,
                  SewShellDirFlag dirFlag = SSD_NONE) {
  Arr<Face const*> const targetFaces = getAllFaces(targets);
  return SewShell(body.m_geom.get(), &targetFaces, &body.m_top, dirFlag, newFaces,
                  /*allowFixingInvalidSideFaces=*/false, /*splitDisjointTopFaces=*/false);
}

static Err sewTop20(BodyToSew& body, Geometry const& targets, SewShellDirFlag_2_0 dirFlag = SSD20_NONE) {
  Arr<Face const*> const targetFaces = getAllFaces(targets);
  return SewShell_2_0(body.m_geom.get(), &targetFaces, &body.m_top, dirFlag);
}

// Takes the default direction flags of both ways. Tests that need a direction call the two helpers
// themselves.
static Err sewTopEitherWay(bool isSecond, BodyToSew& body, Geometry const& targets) {
  return isSecond ? sewTop20(body, targets) : sewTop(body, targets);
}

TEST(SewShell, raisesABoxToAPlane) {
  BodyToSew box;
  Arr<Face*> newFaces;
  ASSERT_EQ(sewTop(box, *makeHighSquare(), &newFaces), ERR_SUCCESS);
  ASSERT_EQ(newFaces.size(), 1);
  EXPECT_NEAR(newFaces[0]->computeArea(/*allowNegative=*/false), 4, 1e-6);
  EXPECT_EQ(box.m_geom->getNumActiveFaces(), 6);
  EXPECT_EQ(box.getNumActiveEdges(), 12);
  expectSolid(*box.m_geom, 12);

  BodyToSew other;
  ASSERT_EQ(sewTop20(other, *makeHighSquare()), ERR_SUCCESS);
  // Both ways have to hand out the same tags in the same loops, not just make the same shape.
  EXPECT_EQ(getLoopTags(*other.m_geom), getLoopTags(*box.m_geom));
  expectSolid(*other.m_geom, 12);
}

// Whichever way the target faces look and their common edge is stored.
TEST(SewShell, raisesABoxToARoof) {
  for (bool const looksDown : {false, true}) {
    for (bool const isRidgeReversed : {false, true}) {
      SCOPED_TRACE(looksDown * 10 + isRidgeReversed);
      Owner<Geometry> const roof = makeRoof();
      if (looksDown) roof->flipOrientation();
      if (isRidgeReversed) {
        for (int i = 0; i < roof->allEdgeCount(); ++i) {
          Edge* const edge = roof->getEdgeList()[i];
          // Only the ridge has a face on both sides; the outer edges of the roof are left as they
          // are.
          if (edge->getFace(0) && edge->getFace(1)) EXPECT_EQ(edge->reverseParametrization(), ERR_SUCCESS);
        }
      }
      BodyToSew box, other;
      Arr<Face*> newFaces;
      ASSERT_EQ(sewTop(box, *roof, &newFaces), ERR_SUCCESS);
      ASSERT_EQ(sewTop20(other, *roof), ERR_SUCCESS);
      EXPECT_EQ(getLoopTags(*other.m_geom), getLoopTags(*box.m_geom));
      expectSolid(*other.m_geom, 10);
      // The base, four walls and two slopes. The ridge divides the upper edges of two walls, so
      // there are 4 + 4 + 6 edges around the box and the ridge itself. The mean height 2.5 over an
      // area of 4 gives the volume 10.
      EXPECT_EQ(box.m_geom->getNumActiveFaces(), 7);
      EXPECT_EQ(box.getNumActiveEdges(), 15);
      expectSolid(*box.m_geom, 10);

      ASSERT_EQ(newFaces.size(), 2);
      Arr<Edge*> ridge;
      newFaces[0]->findCommonEdges(newFaces[1], &ridge);
      ASSERT_EQ(ridge.size(), 1);
      XYZ ends[2];
      ASSERT_EQ(ridge[0]->getEndsXyz(ends[0], ends[1]), ERR_SUCCESS);
      // The direction of the new ridge is left open, so its ends are put in order of y first.
      if (ends[0].y > ends[1].y) std::swap(ends[0], ends[1]);
      EXPECT_TRUE(almostEqual(ends[0], XYZ(1, 0, 3)));
      EXPECT_TRUE(almostEqual(ends[1], XYZ(1, 2, 3)));
    }
  }
}

namespace {

// The volume under a roof, by columns.
template <class IsInPlan, class Height>
double integrate(IsInPlan isInPlan, Height getHeight) {
  // Samples the middles of 2000 x 2000 cells over [-1,3] x [-1,3], each 0.002 wide. A plan that
  // reaches beyond this square would lose volume without notice.
  constexpr int N = 2000;
  double volume = 0;
  for (int i = 0; i < N; ++i) {
    for (int j = 0; j < N; ++j) {
      double const x = -1 + 4 * (i + 0.5) / N, y = -1 + 4 * (j + 0.5) / N;
      if (isInPlan(x, y)) volume += getHeight(x, y) * 16 / N / N;
    }
  }
  return volume;
}

// From the square [-1,3] x [-1,3] at z = 1.5 up to z = 4.
Owner<Geometry> makePyramid(UV const& top) {
  return makeTargets({{-1, -1, 1.5}, {3, -1, 1.5}, {3, 3, 1.5}, {-1, 3, 1.5}, {top.u, top.v, 4}},
                     {{0, 1, 4}, {1, 2, 4}, {2, 3, 4}, {3, 0, 4}});
}

double getPyramidHeight(UV const& top, double x, double y) {
  // Each ratio is 0 at one side of the base and 1 at the top, and the lowest slope counts. With
  // the top at (1, 1), the point (0, 0) gives 1.5 + 2.5 * 0.5 = 2.75. The top must lie strictly
  // inside the square, or a divisor becomes 0.
  return 1.5 +
         2.5 * std::min({(x + 1) / (top.u + 1), (3 - x) / (3 - top.u), (y + 1) / (top.v + 1), (3 - y) / (3 - top.v)});
}

// Slopes around a flat deck, on which stands a pointed lantern. Beside that the deck has an opening, which nothing covers.
Owner<Geometry> makeDeckedRoof() {
  // Corners 0 to 3 are the eaves, 4 to 7 the deck's rim, 8 to 11 the foot of the lantern, 12 to 15
  // the opening and 16 the tip. The faces below rely on this order.
  std::vector<XYZ> corners;
  for (auto const& [low, high, z] :
       {std::array{-1.0, 3.0, 1.5}, std::array{0.1, 1.9, 2.6}, std::array{0.7, 1.3, 2.6}, std::array{1.6, 1.8, 2.6}})
    corners.insert(corners.end(), {{low, low, z}, {high, low, z}, {high, high, z}, {low, high, z}});
  corners.push_back({1, 1, 4.6});
  // The deck's two holes run backwards, against its outer loop. The lantern's sides close the
  // first one again.
  std::vector<CornerLoops> faces = {{{4, 5, 6, 7}, {11, 10, 9, 8}, {15, 14, 13, 12}}};
  for (int i = 0; i < 4; ++i) {
    int const next = (i + 1) % 4;
    faces.push_back({{i, next, 4 + next, 4 + i}});
    faces.push_back({{8 + i, 8 + next, 16}});
  }
  return makePolyhedron(corners, faces);
}

double getDeckedRoofHeight(double x, double y) {
  // Measured as the larger of the two offsets, so that lines of equal height are squares. The
  // slope rises 1.1 between the distances 2 and 0.9, and the lantern adds 2 at the centre. There
  // is no term for the opening: the expected solid is filled up to the deck's height 2.6 there.
  double const fromCentre = std::max(std::abs(x - 1), std::abs(y - 1));
  return 1.5 + std::min(2 - fromCentre, 1.1) + 2 * std::max(0.0, 1 - fromCentre / 0.3);
}

// From [0,2] x [0,2], with a shaft in the middle.
Owner<Geometry> makeShaft() {
  // Corners 0 to 7 lie at z = 0 and 8 to 15 at z = 1, in each case the outer four before those of
  // the shaft.
  std::vector<XYZ> corners;
  for (double const z : {0.0, 1.0})
    for (UV const& p : {UV(0, 0), UV(2, 0), UV(2, 2), UV(0, 2), UV(0.5, 0.5), UV(1.5, 0.5), UV(1.5, 1.5), UV(0.5, 1.5)})
      corners.push_back({p.u, p.v, z});
  return makePolyhedron(corners, {{{0, 3, 2, 1}, {4, 5, 6, 7}},
                                  {{8, 9, 10, 11}, {15, 14, 13, 12}},
                                  {{0, 1, 9, 8}},
                                  {{1, 2, 10, 9}},
                                  {{2, 3, 11, 10}},
                                  {{3, 0, 8, 11}},
                                  {{4, 12, 13, 5}},
                                  {{5, 13, 14, 6}},
                                  {{6, 14, 15, 7}},
                                  {{7, 15, 12, 4}}});
}

}

// Each of the three bodies goes under each of the eight roofs, both ways. Plans and heights are
// given twice, as geometry and as functions, and the two must be changed together or the expected
// volume is wrong.
TEST(SewShell, fitsStraightAndRoundWallsToRoofs) {
  struct Body {
    char const* name;
    Owner<Geometry> geom;
    int topIdx;
    bool (*isInPlan)(double x, double y);
  };
  struct Roof {
    char const* name;
    Owner<Geometry> geom;
    double (*getHeight)(double x, double y);
  };
  // The index of the top depends on how the body was made: 1 for the box and the shaft, 3 for the
  // cylinder.
  Body const bodies[] = {
      {"box", makeBox({2, 2, 1}), 1, [](double x, double y) { return x > 0 && x < 2 && y > 0 && y < 2; }},
      {"cylinder", makeCylinder(0.8, 0.5), 3, [](double x, double y) { return std::hypot(x, y) < 0.8; }},
      {"shaft", makeShaft(), 1,
       [](double x, double y) {
         return x > 0 && x < 2 && y > 0 && y < 2 && (std::abs(x - 1) > 0.5 || std::abs(y - 1) > 0.5);
       }},
  };
  Roof const roofs[] = {
      {"slope", makeTargets({{-2, -2, 1.4}, {4, -2, 3.2}, {4, 4, 4.4}, {-2, 4, 2.6}}, {{0, 1, 2, 3}}),
       [](double x, double y) { return 2.4 + 0.3 * x + 0.2 * y; }},
      {"gable", makeRoof(), [](double x, double) { return 3 - std::abs(x - 1); }},
      {"pyramid", makePyramid({1, 1}),
       [](double x, double y) {
         return getPyramidHeight({1, 1}, x, y);
       }},
      {"leaning pyramid", makePyramid({1.3, 0.8}),
       [](double x, double y) {
         return getPyramidHeight({1.3, 0.8}, x, y);
       }},
      {"pyramid with its top above a side", makePyramid({1, 0}),
       [](double x, double y) {
         return getPyramidHeight({1, 0}, x, y);
       }},
      {"pyramid with its top above a corner", makePyramid({0, 0}),
       [](double x, double y) {
         return getPyramidHeight({0, 0}, x, y);
       }},
      {"roof with a deck", makeDeckedRoof(), getDeckedRoofHeight},
      {"vault", makeVault(), [](double x, double) { return 1 + std::sqrt(4 - (x - 1) * (x - 1)); }},
  };
  for (Body const& b : bodies) {
    for (Roof const& roof : roofs) {
      double const volume = integrate(b.isInPlan, roof.getHeight);
      for (bool const isSecond : {false, true}) {
        SCOPED_TRACE(std::string(b.name) + " under a " + roof.name + (isSecond ? ", second way" : ""));
        BodyToSew body(b.topIdx, b.geom);
        EXPECT_EQ(sewTopEitherWay(isSecond, body, *roof.geom), ERR_SUCCESS);
        // The wider tolerance allows for the summed columns and for round walls.
        expectSolid(*body.m_geom, volume, 2e-3);
      }
    }
  }
}

// With four corners, up to z = 1.
static Owner<Geometry> makeWall(std::vector<UV> const& plan) {
  std::vector<XYZ> corners;
  for (double const z : {0.0, 1.0})
    for (UV const& p : plan) corners.push_back({p.u, p.v, z});
  // The top is face 1, as BodyToSew expects by default. The plan has to run counter-clockwise from
  // above for the faces to look outwards.
  return makePolyhedron(
      corners, {{{0, 3, 2, 1}}, {{4, 5, 6, 7}}, {{0, 1, 5, 4}}, {{1, 2, 6, 5}}, {{2, 3, 7, 6}}, {{3, 0, 4, 7}}});
}

// Four slopes above a square whose lowest corner is (-1, -1, 1).
static Owner<Geometry> makeHippedRoof(double width, double rise) {
  // The hips run diagonally from the corners of the square to its middle. With width 4 and rise 2
  // the tip is (1, 1, 3), and the height at (x, y) is 2 plus the smallest of x, y, 2 - x and 2 -
  // y.
  double const far = width - 1, middle = width / 2 - 1;
  return makeTargets({{-1, -1, 1}, {far, -1, 1}, {far, far, 1}, {-1, far, 1}, {middle, middle, 1 + rise}},
                     {{0, 1, 4}, {1, 2, 4}, {2, 3, 4}, {3, 0, 4}});
}

// A shaft through its ridge leads from the lower side, to which the walls are sewn, over the upper one to the eaves outside.
TEST(SewShell, leavesOutTheUpperSideOfARoof) {
  TaggedBody const roof(  // without inactive faces
      *makeSolid("difference prism 0 4 0 6 line -1 -1 1 line 1 -1 3 line 3 -1 1 line 3 -1 2 line 1 -1 4 line -1 -1 2 "
                 "box 0.8 0.8 0 1.2 1.2 5")
           .m_geom);
  BodyToSew box;
  // The lower side of the roof looks down, out of its solid, so the rising box meets it against
  // its normal.
  ASSERT_EQ(sewTop20(box, *roof.m_geom, SSD20_AGAINST_NORMAL), ERR_SUCCESS);
  // The base, four walls and the two lower slopes. Any face of the shaft or of the upper side
  // would raise the count.
  EXPECT_EQ(box.m_geom->getNumActiveFaces(), 7);
}

// As rounding moves them.
TEST(SewShell, fitsWallsWhoseCornersLieBesideHips) {
  struct Case {
    char const* name;
    std::vector<UV> plan;
    double volume;
    double rise = 2;  // of the roof: 45 degrees
  };
  // The hip near the first corner is the line x = y, so (0, 4.5e-5) misses it slightly, and the
  // volumes are those of corners right on it. For the box, 4 * 2 up to the walls' lowest upper
  // points plus a pyramid of 4 * 1 / 3 make 28/3; twice the slope makes 4 * 3 + 8/3 = 44/3. The
  // last plan has one corner on either side of the hip, at (0, 0) and (0.5, 0.5).
  for (Case const& c :
       {Case{"within the tolerance", {{0, 4.5e-5}, {2, 0}, {2, 2}, {0, 2}}, 28.0 / 3},
        Case{"hardly farther", {{0, 6e-5}, {2, 0}, {2, 2}, {0, 2}}, 28.0 / 3},
        Case{"hardly farther, under a steep roof", {{0, 5.2e-5}, {2, 0}, {2, 2}, {0, 2}}, 44.0 / 3, 4},
        Case{"of a wall nearly along one", {{0.75, 0.75001}, {0, -2e-4}, {0.25, -0.25}, {1, 0.5}}, 27.0 / 32},
        Case{"on both sides, at a mitred end", {{0, 1e-4}, {2, 0}, {1.5, 0.5}, {0.5, 0.4999}}, 5.0 / 3}}) {
    for (bool const isSecond : {false, true}) {
      SCOPED_TRACE(std::string(c.name) + (isSecond ? ", second way" : ""));
      BodyToSew body(1, makeWall(c.plan));
      EXPECT_EQ(sewTopEitherWay(isSecond, body, *makeHippedRoof(4, c.rise)), ERR_SUCCESS);
      expectSolid(*body.m_geom, c.volume, 1e-3);
    }
  }
}

// Along the wall the corner is farther from the hip than the tolerance. But flat slopes differ by less in height there, and on
// the long wall it is a tiny share of the length.
TEST(SewShell, fitsLongWallsAndFlatRoofsTheSecondWay) {
  // The slopes rise by half here, so the height is 1.5 + y / 2. The plan has area 3/4 and its
  // centroid lies at y = 2/9, which gives 3/4 * 29/18 = 29/24.
  BodyToSew mitred(1, makeWall({{0, 6e-5}, {2, 0}, {1.5, 0.5}, {0.5, 0.5}}));
  EXPECT_EQ(sewTop20(mitred, *makeHippedRoof(4, 1)), ERR_SUCCESS);
  expectSolid(*mitred.m_geom, 29.0 / 24, 1e-3);

  // The walls reach up to z = 2 at the corners and the tip is at z = 22: 1600 * 2 + 1600 * 20 / 3
  // = 41600/3.
  BodyToSew large(1, makeWall({{0, 0}, {40, 0}, {40, 40}, {0, 40.0001}}));
  EXPECT_EQ(sewTop20(large, *makeHippedRoof(42, 21)), ERR_SUCCESS);
  expectSolid(*large.m_geom, 41600.0 / 3, 1e-3);
}

// The new top cuts the old base at the lower end of a seam.
TEST(SewShell, dropsASideEdgeThatShrinksToAPoint) {
  // The plane is z = 0.4 + x / 2, which is 0 at x = -0.8, just where the cylinder of radius 0.8
  // ends. The upright edge there has no length left and must vanish. On the axis the height is
  // 0.4, which is also the mean.
  Owner<Geometry> const slope = makeTargets({{-2, -2, -0.6}, {2, -2, 1.4}, {2, 2, 1.4}, {-2, 2, -0.6}}, {{0, 1, 2, 3}});
  for (bool const isSecond : {false, true}) {
    SCOPED_TRACE(isSecond);
    BodyToSew body(3, makeCylinder(0.8, 0.5));
    ASSERT_EQ(sewTopEitherWay(isSecond, body, *slope), ERR_SUCCESS);
    expectSolid(*body.m_geom, PI * 0.8 * 0.8 * 0.4, 2e-3);
  }
}

// The seams of the sphere follow its surface up to the new top.
TEST(SewShell, movesTheTopOfADome) {
  TaggedBody const sphere(*makeSphere());
  SampleHalf const dome(*sphere.m_geom, XYZ(0, 0, -1), XYZ(0, 0, 0.5));
  ASSERT_TRUE(dome.m_geom);
  // Looks for the cut, the first planar face, instead of relying on the order in which the halves
  // are put together.
  int top = 0;
  while (top + 1 < dome.m_geom->m_faces.size() && !getFace(*dome.m_geom, top)->isPlanar()) ++top;
  // One height lies below the cut at z = 0.5 and one above, so the top moves both ways.
  for (double const height : {0.2, 0.8}) {
    SCOPED_TRACE(height);
    BodyToSew body(top, dome.m_geom);
    Owner<Geometry> const level =
        makeTargets({{-3, -3, height}, {3, -3, height}, {3, 3, height}, {-3, 3, height}}, {{0, 1, 2, 3}});
    ASSERT_EQ(sewTop(body, *level), ERR_SUCCESS);
    // The part of the unit sphere between z = -1 and the given height.
    expectSolid(*body.m_geom, PI * (2.0 / 3 + height - height * height * height / 3), 2e-3);
  }
}

// A level roof at z = 3 with a vault along a line through (x, 1), which no vertical edge of the body reaches or only some do.
TEST(SewShell, followsAVaultThatCoversAPartOfTheBody) {
  struct Case {
    char const* name;
    bool isTower;
    double x, angle, radius;
  };
  // In the first case the vault covers y from 0.5 to 1.5 and no corner of the box. In the second
  // the corners (0, 0) and (2, 2) lie under it, the other two don't. In the third its border runs
  // across the tower, whose axis is about 1.22 from that of the vault.
  for (Case const& c : {Case{"square to the box", false, 1, 0, 0.5}, Case{"across the box", false, 1.2, 0.7, 0.6},
                        Case{"over the side of a tower", true, 2, 3.03, 1.61}}) {
    XYZ const along(std::cos(c.angle), std::sin(c.angle), 0), across(along.y, -along.x, 0);
    // The extrusion is 12 long, so the vault goes 6 to either side of its centre and its ends stay
    // clear of the body.
    XYZ const centre(c.x, 1, 3), start = centre - along * 6;
    double const range[] = {0, PI};
    CurveLoop profile;
    // The three curves have to follow each other end to end. The arc starts at -across, where the
    // first line stops, and passes over the top to the start of the last one.
    profile.appendOwned(Owner<GCurve>(new GLine(start - across * 8, start - across * c.radius)));
    profile.appendOwned(Owner<GCurve>(new GArc(start, c.radius, -across, XYZ(0, 0, 1), range)));
    profile.appendOwned(Owner<GCurve>(new GLine(start + across * c.radius, start + across * 8)));
    Geometry roof{TessEpsCntrl()};
    ASSERT_EQ(roof.extrudeShellFromCurveLoop(&profile, along, 12, ElementId()), ERR_SUCCESS);

    double const volume = integrate(
        [&](double x, double y) { return c.isTower ? std::hypot(x, y) < 0.9 : x > 0 && x < 2 && y > 0 && y < 2; },
        [&](double x, double y) {
          // The distance from the vault's axis. Beyond the radius the root is cut off at 0, which
          // leaves the level roof at z = 3.
          double const dist = vecDot(XYZ(x, y, 3) - centre, across);
          return 3 + std::sqrt(std::max(0.0, c.radius * c.radius - dist * dist));
        });
    for (bool const isSecond : {false, true}) {
      SCOPED_TRACE(std::string(c.name) + (isSecond ? ", second way" : ""));
      BodyToSew body(c.isTower ? 3 : 1, c.isTower ? makeCylinder(0.9, 0.5) : makeBox({2, 2, 1}));
      EXPECT_EQ(isSecond ? sewTop20(body, roof, SSD20_ALONG_NORMAL) : sewTop(body, roof, nullptr, SSD_ALONG_NORMAL),
                ERR_SUCCESS);
      expectSolid(*body.m_geom, volume, 2e-3);
    }
  }
}

// The lid in the middle of the top touches no side.
TEST(SewShell, replacesFacesAwayFromTheBorder) {
  Owner<Geometry> const lidded = makePolyhedron({{0, 0, 0},
                                                 {2, 0, 0},
                                                 {2, 2, 0},
                                                 {0, 2, 0},
                                                 {0, 0, 1},
                                                 {2, 0, 1},
                                                 {2, 2, 1},
                                                 {0, 2, 1},
                                                 {0.5, 0.5, 1},
                                                 {1.5, 0.5, 1},
                                                 {1.5, 1.5, 1},
                                                 {0.5, 1.5, 1}},
                                                {{{0, 3, 2, 1}},
                                                 {{4, 5, 6, 7}, {11, 10, 9, 8}},
                                                 {{8, 9, 10, 11}},
                                                 {{0, 1, 5, 4}},
                                                 {{1, 2, 6, 5}},
                                                 {{2, 3, 7, 6}},
                                                 {{3, 0, 4, 7}}});
  for (bool const isSecond : {false, true}) {
    SCOPED_TRACE(isSecond);
    BodyToSew body(1, lidded);
    // The lid fills the hole in the top, so its edges have a replaced face on both sides and none
    // of them takes part in the border. Both faces give way to a single one, which brings the
    // count from 7 down to 6.
    body.m_top.insert(getFace(*body.m_geom, 2));
    EXPECT_EQ(sewTopEitherWay(isSecond, body, *makeHighSquare()), ERR_SUCCESS);
    EXPECT_EQ(body.m_geom->getNumActiveFaces(), 6);
    expectSolid(*body.m_geom, 12);
  }
}

// A target face at z = 3 and one at z = 4, apart above x = 1.
static Owner<Geometry> makeSteps() {
  return makeTargets({{-1, -1, 3}, {1, -1, 3}, {1, 3, 3}, {-1, 3, 3}, {1, -1, 4}, {3, -1, 4}, {3, 3, 4}, {1, 3, 4}},
                     {{0, 1, 2, 3}, {4, 5, 6, 7}});
}

TEST(SewShell, leavesTheBodyAloneWhenTheProjectedBorderIsTorn) {
  BodyToSew box;
  auto const before = getLoopTags(*box.m_geom);
  // The box spans the gap at x = 1, where the projected border would jump from z = 3 to 4. The
  // call still succeeds, so only the unchanged tags and the volume 2 * 2 * 1 show that nothing was
  // sewn.
  EXPECT_EQ(sewTop20(box, *makeSteps()), ERR_SUCCESS);
  EXPECT_EQ(getLoopTags(*box.m_geom), before);
  expectSolid(*box.m_geom, 4);
}

// Its sides would meet at z = 2.
TEST(SewShell, tellsWhenASideFaceIsSpoilt) {
  // The width shrinks from 2 to 1 over a height of 1. It would be 0 at z = 2, and at z = 3 the
  // walls would have passed through each other.
  Owner<Geometry> const stump = makePolyhedron(
      {{0, 0, 0}, {2, 0, 0}, {2, 2, 0}, {0, 2, 0}, {0.5, 0.5, 1}, {1.5, 0.5, 1}, {1.5, 1.5, 1}, {0.5, 1.5, 1}},
      {{{0, 3, 2, 1}}, {{4, 5, 6, 7}}, {{0, 1, 5, 4}}, {{1, 2, 6, 5}}, {{2, 3, 7, 6}}, {{3, 0, 4, 7}}});
  BodyToSew body(1, stump), other(1, stump);
  EXPECT_EQ(sewTop20(other, *makeHighSquare()), ERR_SIDE_FACE);
  Arr<Face*> newFaces;
  EXPECT_EQ(sewTop(body, *makeHighSquare(), &newFaces), ERR_SIDE_FACE);
  // The new face is handed out even though the call reports an error, so a filled array is no sign
  // of success.
  EXPECT_EQ(newFaces.size(), 1);
}

// The plane z = height + slope * y.
static Owner<Geometry> makeSlope(double height, double slope) {
  // The face reaches 9 to each side, far beyond the bodies, so the border lies well inside it.
  double const low = height - 9 * slope, high = height + 9 * slope;
  return makeTargets({{-9, -9, low}, {9, -9, low}, {9, 9, high}, {-9, 9, high}}, {{0, 1, 2, 3}});
}

// The riser of a step may look one way at its one end and the other way at the other. But where a slope comes out below the
// base, a part of the body would be inside out.
TEST(SewShell, repairsTwistedSideFacesOfSoundBodies) {
  Owner<Geometry> const step = makePolyhedron({{0, 0, 0},
                                               {2, 0, 0},
                                               {2, 0, 1},
                                               {1, 0, 1},
                                               {1, 0, 2},
                                               {0, 0, 2},
                                               {0, 2, 0},
                                               {2, 2, 0},
                                               {2, 2, 1},
                                               {1, 2, 1},
                                               {1, 2, 2},
                                               {0, 2, 2}},
                                              {{{0, 6, 7, 1}},
                                               {{5, 4, 10, 11}},
                                               {{0, 1, 2, 3, 4, 5}},
                                               {{6, 11, 10, 9, 8, 7}},
                                               {{1, 7, 8, 2}},
                                               {{2, 8, 9, 3}},
                                               {{3, 9, 10, 4}},
                                               {{0, 5, 11, 6}}});
  Owner<Geometry> const box = makeBox({2, 2, 1});
  struct Case {
    char const* name;
    Owner<Geometry> const& body;
    double height, slope;
    Err err;
    double volume;
  };
  // On the step, the upper tread goes to z = 0.5 to 1.5 while the lower one stays at 1, so the
  // riser changes sides at y = 1. Both halves then hold 2, together 4. The box ends in a wedge of
  // mean height 0.5, which is 2. In the last case the plane is below z = 0 for y < 0.5, so there
  // is no volume to compare.
  for (Case const& c :
       {Case{"step", step, 0.5, 0.5, ERR_SUCCESS, 4}, Case{"down to the base", box, 0, 0.5, ERR_SUCCESS, 2},
        Case{"through the base", box, -0.5, 1, ERR_SIDE_FACE, 0}}) {
    SCOPED_TRACE(c.name);
    BodyToSew body(1, c.body);
    Owner<Geometry> const slope = makeSlope(c.height, c.slope);
    Arr<Face const*> const targetFaces = getAllFaces(*slope);
    EXPECT_EQ(SewShell(body.m_geom.get(), &targetFaces, &body.m_top, SSD_NONE, /*pNewFaces=*/nullptr,
                       /*allowFixingInvalidSideFaces=*/true, /*splitDisjointTopFaces=*/true),
              c.err);
    if (!c.err) expectSolid(*body.m_geom, c.volume);
  }
}

// Only the low part of the body is left. The repair of one side face deletes a loop of another.
TEST(SewShell, repairsSideFacesThatCollapseTogether) {
  // The solid is 3 high for y from 0 to 1 and 1 high for y from 1 to 2. The tall part is brought
  // down to z = 0 and vanishes, which leaves 2 * 1 * 1 = 2.
  TaggedSolid const step = makeSolid("difference difference box 0 0 0 2 2 3 box 0 1 1 4 3 3 box 0 1 2 4 2 4");
  crs::Set<Face*> const top = {getFace(*step.m_geom, 0)};
  Owner<Geometry> const base = makeSlope(0, 0);
  Arr<Face const*> const targetFaces = getAllFaces(*base);
  ASSERT_EQ(SewShell(step.m_geom.get(), &targetFaces, &top, SSD_NONE, /*pNewFaces=*/nullptr,
                     /*allowFixingInvalidSideFaces=*/true, /*splitDisjointTopFaces=*/true),
            ERR_SUCCESS);
  expectSolid(*step.m_geom, 2);
}

// In between, the box is inside out.
TEST(SewShell, movesABoxBelowItsBaseByBothEnds) {
  // The top goes first, from z = 1 to -1, past the base at 0. The solid is checked only after the
  // base has followed to z = -3, when the height is 2 again and the volume 8.
  BodyToSew box;
  ASSERT_EQ(sewTop(box, *makeSlope(-1, 0)), ERR_SUCCESS);
  // The set still names the old top, so it is replaced by the base, which is face 0.
  box.m_top = {getFace(*box.m_geom, 0)};
  ASSERT_EQ(sewTop(box, *makeSlope(-3, 0)), ERR_SUCCESS);
  expectSolid(*box.m_geom, 8);
}

// As a Boolean may leave it, with a vertex that lies in the top or within the tolerance above, and with a niche in the back.
TEST(SewShell, mergesThePiecesOfUpperEdgesWhereThatHelps) {
  struct Fit {
    Owner<Geometry> roof;
    double height;
    int numEdges;
  };
  // The edge counts tell whether the pieces were merged: 12 for the box and 6 for the niche make
  // 18, and the ridge of the roof adds 3. Left divided, the front would have one more. The last
  // plane is z = 2.7 + 0.3x, with mean height 3 over the box, and comes down to z = 1 at about x =
  // -5.67.
  Fit const fit[] = {{makeHighSquare(), 3, 18},
                     {makeRoof(), 2.5, 21},
                     // Also meets the line of the divided edge, far away.
                     {makeTargets({{-9, -9, 0}, {9, -9, 5.4}, {9, 9, 5.4}, {-9, 9, 0}}, {{0, 1, 2, 3}}), 3, 18}};
  // Comes out below the base, lies below the niche, tears the border.
  Owner<Geometry> const unfit[] = {makeSlope(-0.5, 1), makeSlope(0.1, 0), makeSteps()};
  // Corner 8 divides the front upper edge and is named by both the top and the front wall. Corners
  // 9 to 11 are the mouth of the niche in the back wall, 12 its innermost point.
  std::vector<CornerLoops> const faces = {
      {{0, 3, 2, 1}}, {{5, 6, 7, 4, 8}}, {{0, 1, 5, 8, 4}}, {{1, 2, 6, 5}}, {{2, 3, 7, 6}, {9, 10, 11}},
      {{3, 0, 4, 7}}, {{10, 9, 12}},     {{11, 10, 12}},    {{9, 11, 12}}};
  for (double const rise : {0.0, 1e-6}) {
    std::vector<XYZ> const corners = {{0, 0, 0},      {2, 0, 0},    {2, 2, 0},  {0, 2, 0},          {0, 0, 1},
                                      {2, 0, 1},      {2, 2, 1},    {0, 2, 1},  {1.2, 0, 1 + rise}, {0.5, 2, 0.25},
                                      {1.5, 2, 0.25}, {1, 2, 0.75}, {1, 1, 0.5}};
    Owner<Geometry> const divided = makePolyhedron(corners, faces);
    for (bool const isSecond : {false, true}) {
      SCOPED_TRACE(std::to_string(rise) + (isSecond ? ", second way" : ""));
      for (Fit const& f : fit) {
        DbgReportCapture const reports;
        BodyToSew body(1, divided);
        ASSERT_EQ(sewTopEitherWay(isSecond, body, *f.roof), ERR_SUCCESS);
        EXPECT_EQ(reports.get().size(), 0);
        EXPECT_EQ(body.getNumActiveEdges(), f.numEdges);
        // The niche is a pyramid with a mouth of 0.25 and a depth of 1. It has to stay open, so
        // 0.25 / 3 is taken off.
        expectSolid(*body.m_geom, 4 * f.height - 0.25 / 3);
      }
      for (Owner<Geometry> const& roof : unfit) {
        BodyToSew refused(1, divided);
        auto const before = getLoopTags(*refused.m_geom);
        EXPECT_NE(sewTopEitherWay(isSecond, refused, *roof), ERR_SUCCESS);
        // The divided edge has to be in two pieces still; a merge that was made for the attempt
        // must not remain after a refusal.
        EXPECT_EQ(getLoopTags(*refused.m_geom), before);
      }
    }
  }
}

TEST(SewShell, refusalsLeaveTheBodyAlone) {
  struct Case {
    char const* name;
    UV low, high;
    bool hasFaces, hasLoops;
    Err err;
    int numWarnings;
  };
  // The first target covers only the middle of the box, so its border finds nothing above it. An
  // empty set is refused without a word, a top without loops with one report.
  for (Case const& c : {Case{"too small", {0.5, 0.5}, {1.5, 1.5}, true, true, ERR_NO_TARGET, 0},
                        Case{"no faces", {-1, -1}, {3, 3}, false, true, ERR_BAD_ARGUMENTS, 0},
                        Case{"without loops", {-1, -1}, {3, 3}, true, false, ERR_BAD_ARGUMENTS, 1}}) {
    for (bool const isSecond : {false, true}) {
      SCOPED_TRACE(std::string(c.name) + (isSecond ? ", second way" : ""));
      BodyToSew box;
      if (!c.hasFaces) box.m_top.clear();
      if (!c.hasLoops) (*box.m_top.begin())->removeAllLoops();
      // Taken after the case has spoilt its input, so that only changes made by the sewing itself
      // count.
      auto const before = getLoopTags(*box.m_geom);
      int const numEdges = box.m_geom->allEdgeCount();
      DbgReportCapture const reports;
      EXPECT_EQ(sewTopEitherWay(isSecond, box, *makeHighSquare(c.low, c.high)), c.err);
      EXPECT_EQ(reports.count("Null, inactive, or loopless face found in pFacesToReplace argument to SewShell."),
                c.numWarnings);
      EXPECT_EQ(getLoopTags(*box.m_geom), before);
      // Loop tags don't show edges that belong to no loop. The full count makes sure that none
      // were left behind by the attempt.
      EXPECT_EQ(box.m_geom->allEdgeCount(), numEdges);
    }
  }
}

TEST(SewShell, refusesAMissingTarget) {
  BodyToSew box;
  Owner<Geometry> const square = makeHighSquare();
  Arr<Face const*> targets = getAllFaces(*square);
  // A valid face comes first, so looking at the first target alone would not find the null one.
  targets.append(nullptr);
  EXPECT_EQ(SewShell(box.m_geom.get(), &targets, &box.m_top, SSD_NONE, /*pNewFaces=*/nullptr,
                     /*allowFixingInvalidSideFaces=*/false, /*splitDisjointTopFaces=*/false),
            ERR_BAD_ARGUMENTS);
  EXPECT_EQ(SewShell_2_0(box.m_geom.get(), &targets, &box.m_top, SSD20_NONE), ERR_BAD_ARGUMENTS);
}
