/*
 * Cuts away from a target face what lies under a covering face, using walls that stand on the
 * covering face's edges, and checks what remains. A FaceSubtractor is built from the covering
 * face, optionally with a choice of edges, then needs a successful init before removeOverlap can
 * be called on a target. What is cut off goes to an absorber face if one is passed. Besides the
 * areas, the tests check that the target keeps its tag and its entry in the generator's table,
 * also when it is used up or a cut fails.
 */
#include "booleans/faceBooleans/FaceSubtractor.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "history/LocalGeomGenerator.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/FaceIter.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

// A square of side 2 at half the height of the walls, and an empty face beside it.
struct Target {
  // The steps build on each other: the faces are entered in the generator's table before it
  // becomes the current one, and the sheet is raised to 0.5 before the absorber is added. The
  // checks are EXPECTs because the ASSERT macros return from the function, which a constructor
  // doesn't allow.
  explicit Target(std::vector<std::vector<UV>> const& polygons = {makeRectangle({0, 0}, {2, 2})})
      : geom(makeSheet(polygons)) {
    EXPECT_EQ(generator.addFacesAndEdgesToGeomTable(geom.get(), /*inactiveFaces=*/true, /*allEdges=*/true,
                                                    /*skipUntagged=*/true),
              ERR_SUCCESS);
    geom->setCurGeomGenerator(&generator);
    EXPECT_EQ(geom->transform(Trf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(0, 0, 0.5))), ERR_SUCCESS);
    // The copy has no loops yet, and the geometry takes it over, so it isn't deleted here. It
    // counts as an active face from now on.
    absorber = getFace(*geom, 0)->copy(nullptr, geom.get(), /*copyEnvelope=*/false, /*geomTakesFace=*/true);
  }
  Face* face() const { return getFace(*geom, 0); }

  // Declared before the geometry, which is given its address: members are destroyed in reverse
  // order, so the generator outlives the geometry.
  LocalGeomGenerator generator;
  Owner<Geometry> geom;
  Face* absorber;
};

TEST(FaceSubtractorTest, CoveredPartsAreRemoved) {
  struct {
    char const* name;
    UV low, high;
    // Out of 4. "Over an end" covers u from 0.5 to 2 and leaves 0.5 * 2 = 1. "Across" takes a unit
    // square out of the lower or upper reach of nothing but the strip between 0.5 and 1, which is
    // 0.5 * 2 = 1, and so leaves two pieces with 3 together.
    double area;  // that is left
  } const cases[] = {
      {"over an end", {0.5, -1}, {3, 3}, 1}, {"over a corner", {1, 1}, {3, 3}, 3}, {"across", {0.5, -1}, {1, 3}, 3},
      {"inside", {0.5, 0.5}, {1.5, 1.5}, 3}, {"apart", {5, 0}, {6, 1}, 4},         {"all", {-1, -1}, {3, 3}, 0},
      {"equal", {0, 0}, {2, 2}, 0},          {"beside", {2, 0}, {3, 2}, 4},
  };
  for (auto const& c : cases) {
    for (bool const absorbs : {false, true}) {
      SCOPED_TRACE(AString::format("%s %d", c.name, absorbs).c_str());
      Target target;
      Owner<Geometry> const sheet = makeSheet({makeRectangle(c.low, c.high)});
      FaceSubtractor subtractor(getFace(*sheet, 0), TessEpsCntrl());
      EXPECT_EQ(subtractor.init(/*onlyOpenEdges=*/false), ERR_SUCCESS);
      bool changed;
      EXPECT_EQ(
          subtractor.removeOverlap(target.geom.get(), target.face(), &changed, absorbs ? target.absorber : nullptr),
          ERR_SUCCESS);
      EXPECT_EQ(changed, c.area < 4);
      // A face that is covered entirely is made inactive but not removed, so it can still be
      // reached by its index and, as checked next, by its tag.
      EXPECT_EQ(target.face()->isActive(), c.area > 0);
      EXPECT_EQ(target.generator.getGeomTable().getGNode(target.face()->getTag()), target.face());
      EXPECT_NEAR(c.area > 0 ? target.face()->computeArea(false) : 0, c.area, 1e-9);
      // The absorber stays without loops if it isn't passed or if nothing was cut.
      EXPECT_EQ(target.absorber->getFirstLoop() != nullptr, absorbs && changed);
      if (absorbs && changed) EXPECT_NEAR(target.absorber->computeArea(false), 4 - c.area, 1e-9);
    }
  }
}

// The cuts leave the covered part on the face itself.
TEST(FaceSubtractorTest, TheRestStaysWhereverItIsCutOff) {
  // The triangle has an area of 6.5. The covering side from (-2, -1) to (5, 0) meets the
  // triangle's side from (4, 4) to (2, -1) at (74/33, -13/33). What lies below is the triangle of
  // that point, (2, -1) and (5, 0), with an area of 26/33.
  Target target({{{2, -1}, {5, 0}, {4, 4}}});
  Owner<Geometry> const sheet = makeSheet({{{0, 0}, {-2, -1}, {5, 0}, {4, 4}}});
  FaceSubtractor subtractor(getFace(*sheet, 0), TessEpsCntrl());
  bool changed;
  EXPECT_EQ(subtractor.init(/*onlyOpenEdges=*/false), ERR_SUCCESS);
  EXPECT_EQ(subtractor.removeOverlap(target.geom.get(), target.face(), &changed, target.absorber), ERR_SUCCESS);
  EXPECT_TRUE(changed);
  EXPECT_NEAR(target.face()->computeArea(false), 26.0 / 33, 1e-9);
  EXPECT_NEAR(target.absorber->computeArea(false), 6.5 - 26.0 / 33, 1e-9);
}

// Its walls meet no side of the floor. One that ends below leaves the floor as it is, and so does a wall on one half alone.
TEST(FaceSubtractorTest, RoundColumnsLeaveAHole) {
  struct {
    char const* name;
    // Height at which the walls start. The floor is at 0.5, so walls from 0 reach it and those
    // from -1 end before it.
    double level;
    int numWalls;
  } const cases[] = {{"column", 0, 2}, {"ends below", -1, 2}, {"half", 0, 1}};
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    bool const isCut = c.level == 0 && c.numWalls == 2;
    Target floor({makeRectangle({-4, -4}, {5, 5})});
    Geometry column{TessEpsCntrl()};
    ASSERT_TRUE(column.addFace(makeCircleLoop(1).get(), Plane(), /*hist=*/nullptr));
    ASSERT_EQ(column.transform(Trf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(0, 0, c.level))), ERR_SUCCESS);
    Arr<Edge*> edges;
    // The loop ends by the number of edges taken, so numWalls must not exceed the two edges of the
    // circle.
    for (EdgeLoopIter it(getFace(column, 0)); edges.size() < c.numWalls; it.increment()) edges.append(it.data());
    FaceSubtractor subtractor(getFace(column, 0), edges, TessEpsCntrl());
    bool changed;
    EXPECT_EQ(subtractor.init(/*onlyOpenEdges=*/false), ERR_SUCCESS);
    EXPECT_EQ(subtractor.removeOverlap(floor.geom.get(), floor.face(), &changed, floor.absorber), ERR_SUCCESS);
    EXPECT_EQ(changed, isCut);
    // The floor has 9 * 9 = 81 and the column has radius 1. The tolerance is wide because the
    // boundary of the hole is curved.
    EXPECT_NEAR(floor.face()->computeArea(false), isCut ? 81 - PI : 81, 1e-2);
    // An attempt that cuts nothing must not leave extra corners on the outline either.
    if (!isCut) EXPECT_EQ(getBoundary(floor.face()).size(), 4);
  }
}

// The line of one side of the square opening crosses the round one, whose walls come first.
TEST(FaceSubtractorTest, OpeningsOfTheCoveringFaceStay) {
  Target floor({makeRectangle({-10, -10}, {10, 10})});
  OwnerArr<CurveLoop> loops;
  loops.append(makePolygonLoop({XYZ(-8, -8, 0), XYZ(8, -8, 0), XYZ(8, 8, 0), XYZ(-8, 8, 0)}, /*firstId=*/1));
  loops.append(makeCircleLoop(1));
  // The side at v = 0.5, when extended, passes through the circle of radius 1 around the origin,
  // at u of about -0.87 and 0.87.
  loops.append(makePolygonLoop({XYZ(3, 0.5, 0), XYZ(5, 0.5, 0), XYZ(5, 2.5, 0), XYZ(3, 2.5, 0)}, /*firstId=*/21));
  // Loops of openings have to run the opposite way to the outer one.
  for (int hole : {1, 2}) loops[hole]->flip();
  Geometry finish{TessEpsCntrl()};
  ASSERT_TRUE(finish.addFace(loops, Plane(), /*pNewFaceHist=*/nullptr));
  FaceSubtractor subtractor(getFace(finish, 0), TessEpsCntrl());
  bool changed;
  EXPECT_EQ(subtractor.init(/*onlyOpenEdges=*/false), ERR_SUCCESS);
  EXPECT_EQ(subtractor.removeOverlap(floor.geom.get(), floor.face(), &changed, floor.absorber), ERR_SUCCESS);
  EXPECT_TRUE(changed);
  // The covering face has 16 * 16 - 4 - PI = 252 - PI, and the floor has 400. The parts under both
  // openings stay with the floor, which keeps 148 + PI.
  EXPECT_NEAR(floor.face()->computeArea(false), 148 + PI, 0.01);
  EXPECT_NEAR(floor.absorber->computeArea(false), 252 - PI, 0.01);
}

// The opening is in the middle. A whole floor above the walls isn't parted there, and stays.
TEST(FaceSubtractorTest, FacesWithTheSameOutlineAndOpeningAreRemoved) {
  std::vector<std::vector<UV>> const whole = {makeRectangle({0, 0}, {2, 2})},
                                     open = {whole[0], makeHole({0.9, 0.9}, {1.1, 1.1})};
  for (bool const isAbove : {false, true}) {
    SCOPED_TRACE(isAbove);
    Target target(isAbove ? whole : open);
    Owner<Geometry> const sheet = makeSheet(open);
    // Lowered by 2, the walls end below the target at 0.5. The target then has no opening, so its
    // middle is a place where the covering face has nothing.
    ASSERT_EQ(sheet->transform(Trf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(0, 0, isAbove ? -2 : 0))),
              ERR_SUCCESS);
    FaceSubtractor subtractor(getFace(*sheet, 0), TessEpsCntrl());
    bool changed;
    EXPECT_EQ(subtractor.init(/*onlyOpenEdges=*/false), ERR_SUCCESS);
    EXPECT_EQ(subtractor.removeOverlap(target.geom.get(), target.face(), &changed, nullptr), ERR_SUCCESS);
    EXPECT_EQ(changed, !isAbove);
    EXPECT_EQ(target.face()->isActive(), isAbove);
  }
}

TEST(FaceSubtractorTest, EveryPieceOfAFaceIsCut) {
  // One face with three separate outlines of area 4 each. The covering face spans u from 1 to 5:
  // it halves the first, takes all of the second and misses the third, which leaves 2 + 0 + 4 = 6.
  Target target({makeRectangle({0, 0}, {2, 2}), makeRectangle({3, 0}, {5, 2}), makeRectangle({6, 0}, {8, 2})});
  Owner<Geometry> const sheet = makeSheet({makeRectangle({1, -1}, {5, 3})});
  FaceSubtractor subtractor(getFace(*sheet, 0), TessEpsCntrl());
  bool changed;
  EXPECT_EQ(subtractor.init(/*onlyOpenEdges=*/false), ERR_SUCCESS);
  EXPECT_EQ(subtractor.removeOverlap(target.geom.get(), target.face(), &changed, nullptr), ERR_SUCCESS);
  EXPECT_TRUE(changed);
  EXPECT_NEAR(target.face()->computeArea(false), 6, 1e-9);
  // The pieces end up on one face again instead of one face each.
  EXPECT_EQ(target.geom->getNumActiveFaces(), 2);  // with the absorber
}

// The walls on two sides of the covering face leave it open which pieces are covered.
TEST(FaceSubtractorTest, AFailureLeavesOneFaceWithTheTag) {
  Target target({makeRectangle({0, 0}, {4, 4})});
  Owner<Geometry> const sheet = makeSheet({{{1, 0}, {5, 4}, {-1, 3}, {3, 3}}});
  Arr<Edge*> edges;
  // Only the edges with odd tags get walls, so the walls don't close around the covered part.
  for (EdgeLoopIter it(getFace(*sheet, 0)); !it.isDone(); it.increment())
    if (it.data()->getTag() % 2) edges.append(it.data());
  FaceSubtractor subtractor(getFace(*sheet, 0), edges, TessEpsCntrl());
  ASSERT_EQ(subtractor.init(/*onlyOpenEdges=*/false), ERR_SUCCESS);
  bool changed;
  EXPECT_EQ(subtractor.removeOverlap(target.geom.get(), target.face(), &changed, nullptr), ERR_FAILURE);
  // Pieces that were split off before the failure must not stay active under the same tag, or a
  // lookup by tag would be ambiguous.
  int numWithTag = 0;
  for (ConstActiveFaceIter it(target.geom.get()); !it.isDone(); it.increment())
    numWithTag += it.data()->getTag() == target.face()->getTag();
  EXPECT_EQ(numWithTag, 1);
  EXPECT_EQ(target.generator.getGeomTable().getGNode(target.face()->getTag()), target.face());
  // The area is that of the whole 4 by 4 square, so nothing is lost by the failed cut.
  EXPECT_NEAR(target.geom->computeTotalArea(), 16, 1e-9);
}

TEST(FaceSubtractorTest, AMissingCutLeavesTheFaceWhole) {
  struct {
    char const* name;
    std::vector<std::vector<UV>> target;
    std::vector<UV> covering;
    // Area of the target before the call, less its hole: the first triangle has 14 and its hole
    // about 0.282, the second 18 and about 1.097.
    double area;
  } const cases[] = {
      {"a wall runs through a hole, but for a sliver at either end",
       {{{-5, -0.5}, {3, -1}, {-5, 3}}, {{-0.90982, -0.36346}, {-1.5, -0.5}, {-1.6973, -0.14263}, {-1.67381, 0.26522}}},
       {{-0.90973, -0.36351}, {3, 0}, {-2, 3}, {-1.68078, 0.14474}},
       13.717893508350},
      {"both slivers are shorter than the distance of points that count as one",
       {{{-3, -2}, {3, -2}, {0, 4}},
        {{-1.306043, 0.526407}, {-0.239084, 0.73702}, {0.616255, 0.233503}, {0.003701, -0.441008}}},
       {{0.309998, -0.103766}, {-1, -1}, {2, -1}, {2, 2}, {-0.772613, 0.631736}},
       16.903295914648},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    Target target(c.target);
    Owner<Geometry> const sheet = makeSheet({c.covering});
    FaceSubtractor subtractor(getFace(*sheet, 0), TessEpsCntrl());
    ASSERT_EQ(subtractor.init(/*onlyOpenEdges=*/false), ERR_SUCCESS);
    bool changed;
    EXPECT_EQ(subtractor.removeOverlap(target.geom.get(), target.face(), &changed, nullptr), ERR_FAILURE);
    // Here the failure is reported together with an unchanged face, so the caller can go on with
    // the face as it was.
    EXPECT_FALSE(changed);
    EXPECT_NEAR(target.face()->computeArea(false), c.area, 1e-9);
  }
}

// A wall runs beside a side, farther off than points that count as one, or so close that only the end of its plane cuts. Or a
// corner looks out.
TEST(FaceSubtractorTest, SliversMayStay) {
  struct {
    std::vector<UV> target, covering;
    // In the third case the covering corner is 4e-5 inside the square, which leaves two slivers of
    // 2 * 4e-5 / 2 each, 8e-5 together. That is below the tolerance of 1e-3, so the test passes
    // whether they are kept or dropped.
    double area;
  } const cases[] = {
      {{{3, 2}, {-3.7942, 4.9084}, {-4, 2}},
       {{-3, -1}, {2.99998, 1.9999}, {1.49652, 2.64351}, {-3.7942, 4.9085}, {-3, 2}},
       1.4545},
      {{{1, 0}, {4, 4}, {-1.219066, 1.15533}, {-2, 1}},
       {{3, 0}, {2.52581, 3.19656}, {-1.219086, 1.155269}, {-4, 0}},
       0.8199},
      {{{0, 0}, {2, 0}, {2, 2}, {0, 2}}, {{4e-5, 4e-5}, {2, 0}, {2, 2}, {0, 2}}, 0},
      {{{-4, -1}, {-5, -5}, {-3, -3}}, {{-4, -1}, {-5.00001, -4.99995}, {1, -3.5}}, 0},
      {{{0, -4}, {5, 1}, {-2, 0}, {-5, 0}}, {{-4, -3}, {2.1038349, 0.5862524}, {5, 1}, {2, 4}}, 16.8278},
  };
  for (auto const& c : cases) {
    Target target({c.target});
    Owner<Geometry> const sheet = makeSheet({c.covering});
    FaceSubtractor subtractor(getFace(*sheet, 0), TessEpsCntrl());
    ASSERT_EQ(subtractor.init(/*onlyOpenEdges=*/false), ERR_SUCCESS);
    bool changed;
    EXPECT_EQ(subtractor.removeOverlap(target.geom.get(), target.face(), &changed, nullptr), ERR_SUCCESS);
    // Summed over the geometry, since the target itself may be inactive by now.
    EXPECT_NEAR(target.geom->computeTotalArea(), c.area, 1e-3);
  }
}

TEST(FaceSubtractorTest, NothingIsCutWithoutWalls) {
  Target target;
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0.5, -1}, {3, 3})}), cylinder = makeCylinder();
  // Starts as true, so that the check below shows that even a failing call sets it to false.
  bool changed = true;
  DbgReportCapture reports;
  FaceSubtractor const notReady(getFace(*sheet, 0), TessEpsCntrl());
  EXPECT_EQ(notReady.removeOverlap(target.geom.get(), target.face(), &changed, nullptr), ERR_FAILURE);
  EXPECT_EQ(reports.count("FaceSubtractor has not been initialised."), 1);
  EXPECT_FALSE(changed);

  FaceSubtractor notPlanar(getFace(*cylinder, 0), TessEpsCntrl());
  EXPECT_EQ(notPlanar.init(false), ERR_FAILURE);
  // After a failed init the subtractor is no more usable than before it.
  EXPECT_EQ(notPlanar.removeOverlap(target.geom.get(), target.face(), &changed, nullptr), ERR_FAILURE);

  // No edge of a box is open.
  Owner<Geometry> const box = makeBox({1, 1, 1});
  // With only open edges asked for there are no walls at all. Unlike a missing init this is a
  // success that changes nothing.
  FaceSubtractor neighbors(getFace(*box, 1), TessEpsCntrl());
  EXPECT_EQ(neighbors.init(/*onlyOpenEdges=*/true), ERR_SUCCESS);
  EXPECT_EQ(neighbors.removeOverlap(target.geom.get(), target.face(), &changed, nullptr), ERR_SUCCESS);
  EXPECT_FALSE(changed);
  EXPECT_NEAR(target.geom->computeTotalArea(), 4, 1e-9);
}

}
