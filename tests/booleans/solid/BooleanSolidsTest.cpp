/*
 * Runs unions, differences and intersections on solids that are mostly built from short texts, and
 * compares the outcome with volumes, areas and numbers of faces and edges known beforehand. The
 * result is written into the first operand, so a case builds that one afresh. Copying leaves the
 * second operand as it was, while absorbing empties it. Where an operation may be refused, the
 * tests look at the error code, and often at what is left of the first operand too. Helpers near
 * the end sweep or extrude curves into solids that the texts aren't used for.
 */
#include "booleans/solid/BooleanSolids.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>
#include <map>
#include <set>
#include <sstream>

#include "MakeArr.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/AbsorbedTags.h"
#include "booleans/solid/BooleanSwitches.h"
#include "booleans/solid/FindNearlyCoplanarFaces.h"
#include "booleans/solid/SampleTextSolids.h"
#include "curves/loops/CurveLoop.h"
#include "geomops/planeCut/CutWithPlaneOptions.h"
#include "geomops/shells/GeometryServices.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "solids/blends/CreateBlendSolid.h"
#include "solids/sweeps/CreateSweptSolid.h"
#include "solids/transports/FrenetTransport.h"
#include "surfaces/analytic/Plane.h"
#include "topology/BodyMeasures.h"
#include "topology/SampleSolids.h"
#include "topology/edges/Edge.h"
#include "topology/geometry/FaceIter.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

// Filled by position: {8, 24, 6, 12} is a cube with sides of 2. Only active faces and edges are
// counted.
struct Measures {
  double volume, area;
  int numFaces, numEdges;
};

// Volume and area may be off by a thousandth of the expected value, so neither may be given as 0;
// the counts must match exactly. The fatal check inside leaves only this function, and the calling
// test goes on.
void expectSolid(Geometry const& geom, Measures const& expected) {
  GeomValidationOptions options;
  options.setGeomValidationType(GVT_SOLID).setAllowBorderlineIntersections(true).setCheckSolidOrVoidOrientation(true);
  EXPECT_TRUE(geom.validate(options));
  double volume;
  ASSERT_EQ(geom.computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
  EXPECT_NEAR(volume, expected.volume, 1e-3 * expected.volume);
  EXPECT_NEAR(geom.computeTotalArea(), expected.area, 1e-3 * expected.area);
  EXPECT_EQ(geom.getNumActiveFaces(), expected.numFaces);
  EXPECT_EQ(countActiveEdges(geom), expected.numEdges);
}

// Returns the error instead of checking it, since some tests expect a refusal. If absorbedTags is
// given, it receives the tags of faces that were merged into others, under the tag of the face
// that remains.
Err run(TaggedSolid& first, TaggedSolid const& second, BooleanType type,
        BooleanOptionsCopy const& options = BooleanOptionsCopy(), crs::Map<int, AbsorbedTags>* absorbedTags = nullptr) {
  return booleanSolidsCopySecondOperand(first.m_geom.get(), second.m_geom.get(), type, options,
                                        /*bGeom0Inverted=*/false, /*bGeom1Inverted=*/false, absorbedTags);
}

// The second operand is emptied although it is passed as const: that protects the owner, not the
// geometry it points to.
Err absorb(TaggedSolid& first, TaggedSolid const& second, BooleanType type,
           BooleanOptionsAbsorb const& options = BooleanOptionsAbsorb()) {
  return booleanSolidsAbsorbSecondOperand(first.m_geom.get(), second.m_geom.get(), type, options,
                                          /*bGeom0Inverted=*/false, /*bGeom1Inverted=*/false);
}

// Both ways of classifying edges agree, and so do copying and absorbing.
TEST(BooleanSolidsTest, CubesThatOverlapAtACorner) {
  struct {
    BooleanType type;
    Measures result;
  } const cases[] = {{BtUnion, {15, 42, 12, 30}}, {BtDifference, {7, 24, 9, 21}}, {BtIntersect, {1, 6, 6, 12}}};
  // The cubes hold 8 each and share a unit cube, so the union has 8 + 8 - 1 = 15 and an area of 24
  // + 24 - 6 = 42. The difference has 7 and keeps the area 24, because the dent has as much
  // surface as the corner that it replaces.
  for (auto const& c : cases)
    for (bool handleNonManifoldConditions : {true, false}) {
      SCOPED_TRACE(testing::Message() << c.type << handleNonManifoldConditions);
      // Two equal first operands, because each way of combining overwrites its own.
      TaggedSolid copying = makeSolid("box 0 0 0 2 2 2"), absorbing = makeSolid("box 0 0 0 2 2 2");
      TaggedSolid const second = makeSolid("box 1 1 1 3 3 3");
      BooleanOptionsCopy options;
      options.m_handleNonManifoldConditions = handleNonManifoldConditions;
      ASSERT_EQ(run(copying, second, c.type, options), ERR_SUCCESS);
      expectSolid(*copying.m_geom, c.result);
      // The second cube must still be whole here, as it is used once more below.
      expectSolid(*second.m_geom, {8, 24, 6, 12});

      BooleanOptionsAbsorb absorbOptions;
      absorbOptions.m_handleNonManifoldConditions = handleNonManifoldConditions;
      ASSERT_EQ(absorb(absorbing, second, c.type, absorbOptions), ERR_SUCCESS);
      expectSolid(*absorbing.m_geom, c.result);
      // Inactive faces and edges count here too, so nothing at all may be left behind.
      EXPECT_EQ(second.m_geom->m_faces.size() + second.m_geom->allEdgeCount(), 0);
    }
}

TEST(BooleanSolidsTest, CubesThatShareAFace) {
  for (bool merge : {true, false}) {
    TaggedSolid first = makeSolid("box 0 0 0 1 1 1");
    BooleanOptionsCopy options;
    options.m_mergeCoincidentFaces = merge;
    crs::Map<int, AbsorbedTags> absorbedTags;
    ASSERT_EQ(run(first, makeSolid("box 1 0 0 2 1 1"), BtUnion, options, &absorbedTags), ERR_SUCCESS);
    // Either way the body is a block of 2 by 1 by 1. Unmerged, each cube keeps five faces, and of
    // the 24 edges the four around the common face coincide in pairs, which leaves 20.
    expectSolid(*first.m_geom, merge ? Measures{2, 10, 6, 12} : Measures{2, 10, 10, 20});
    // The four long sides each take in one face of the second cube. The two ends have no partner.
    EXPECT_EQ(absorbedTags.size(), merge ? 4u : 0u);
    for (auto const& [tag, absorbed] : absorbedTags) {
      EXPECT_TRUE(first.m_geom->getFaceWithTag(tag)->isActive());
      EXPECT_EQ(absorbed.getTags().size(), 1);
    }
  }
}

// Both bodies have the same tags. The second one is deleted in the first.
TEST(BooleanSolidsTest, AbsorbingABodyOfAnotherGenerator) {
  // Each solid comes with a generator of its own, so equal tags can stand for different things in
  // the two tables.
  TaggedSolid first = makeSolid("box 0 0 0 1 1 1");
  TaggedSolid const second = makeSolid("box 5 0 0 6 1 1");
  ASSERT_EQ(absorb(first, second, BtDifference), ERR_SUCCESS);
  GeomTable const& table = second.m_generator->getGeomTable();
  // No id of the second generator may still lead to a face or edge, or its table would point to
  // something deleted. The highest id is included.
  for (int tag = 0; tag <= table.getMaxId(); ++tag) EXPECT_FALSE(table.getGNode(tag)) << tag;
  Arr<Edge*> edges;
  first.m_geom->getEdges(edges, /*activeOnly=*/true);
  EXPECT_EQ(edges.size(), 12);
  // The other way round, clearing the second body must not have removed the first one's entries
  // under the same tags.
  for (Edge const* edge : edges) EXPECT_EQ(first.m_generator->getGeomFromId(edge->getTag()), edge);
}

// The tops are five coplanar faces that alternate between the operands.
TEST(BooleanSolidsTest, ACombThatIsFilledUp) {
  // The same two blocks in either order, as the outcome must not depend on which gap is filled
  // first.
  for (char const* filling : {"union box 1 0 1 2 1 2 box 3 0 1 4 1 2", "union box 3 0 1 4 1 2 box 1 0 1 2 1 2"}) {
    TaggedSolid comb = makeSolid(
        "prism 0 1 0 12 line 0 0 0 line 5 0 0 line 5 0 2 line 4 0 2 line 4 0 1 line 3 0 1 line 3 0 2 line 2 0 2 "
        "line 2 0 1 line 1 0 1 line 1 0 2 line 0 0 2");
    crs::Map<int, AbsorbedTags> absorbedTags;
    ASSERT_EQ(run(comb, makeSolid(filling), BtUnion, BooleanOptionsCopy(), &absorbedTags), ERR_SUCCESS);
    // With its gaps filled, the comb is a plain block of 5 by 1 by 2: volume 10, area 2 * (5 + 10
    // + 2) = 34.
    expectSolid(*comb.m_geom, {10, 34, 6, 12});
    // A tag that was absorbed must not also belong to an active face. Whether the old face is gone
    // or just inactive doesn't matter.
    for (auto const& [tag, absorbed] : absorbedTags)
      for (int absorbedTag : absorbed.getTags()) {
        Face const* const face = comb.m_geom->getFaceWithTag(absorbedTag);
        EXPECT_TRUE(!face || !face->isActive()) << absorbedTag;
      }
  }
}

// The top of a round tower lies in that of a slab.
TEST(BooleanSolidsTest, FacesWithManyCommonEdges) {
  // The polygon's area falls short of the circle's by less than a hundred-thousandth, far within
  // the tolerance of expectSolid, so the formulas for a circle will do.
  int const numSides = 1001;
  double const radius = 100;
  std::ostringstream tower;
  tower << "prism 0 0 2 " << numSides;
  for (int i = 0; i < numSides; ++i) {
    double const angle = TWO_PI * i / numSides;
    tower << " line " << radius * std::cos(angle) << ' ' << radius * std::sin(angle) << " 0";
  }
  TaggedSolid solid = makeSolid(tower.str());
  ASSERT_EQ(run(solid, makeSolid("box -200 -200 1 200 200 2"), BtUnion), ERR_SUCCESS);
  double const disk = PI * radius * radius;
  // The tower sticks out below the slab by 1, which adds one disk to the slab's 400 * 400 * 1.
  // Seen from above and from below the body shows 160000 each; the slab's sides add 1600 and the
  // tower's wall TWO_PI * radius. The faces are the tower's sides, its floor and the slab's six.
  expectSolid(*solid.m_geom, {disk + 160000, 320000 + 1600 + TWO_PI * radius, numSides + 7, 3 * numSides + 12});
}

TEST(BooleanSolidsTest, ADrilledBlock) {
  TaggedSolid block = makeSolid("box -2 -2 -2 2 2 2");
  ASSERT_EQ(run(block, makeSolid("cylinder 0 0 -3 0 0 1 1 0 0 1 6"), BtDifference), ERR_SUCCESS);
  // The hole is 4 long and has radius 1, so it takes 4 * PI of the volume. Its wall adds 8 * PI of
  // area and its two openings take 2 * PI away. A round wall consists of two halves, which makes 6
  // + 2 faces and 12 + 4 + 2 edges.
  expectSolid(*block.m_geom, {64 - 4 * PI, 96 + 6 * PI, 8, 18});
}

// Two roofs that cross, whose eaves are level. After the cut their undersides touch themselves at a corner of the eaves, and
// the dormer's floor passes through it.
TEST(BooleanSolidsTest, ADormerAtACornerOfTheEaves) {
  TaggedSolid const roofs = makeSolid(
      "union prism 12 0 0 6 line 0 -4 0 line 0 0 2 line 0 4 0 line 0 4 0.5 line 0 0 2.5 line 0 -4 0.5 "
      "prism 0 12 0 6 line 0 -4 0 line 2 -4 1 line 4 -4 0 line 4 -4 0.5 line 2 -4 1.5 line 0 -4 0.5");
  Owner<Geometry> const roof(
      roofs.m_geom->cutWithPlane(Plane(-XYZ(1, 0, 0), XYZ(11, 0, 0)), CutWithPlaneOptions().setNoGeomGenerator(true)));
  ASSERT_TRUE(roof);
  Owner<Geometry> const dormer = makeBoxBetween({3, 0, 0}, {5, 5, 0.5});
  // The volume of the roof is measured rather than given. What the difference and the intersection
  // with the same body leave must add up to it.
  double whole = 0, parts = 0;
  ASSERT_EQ(roof->computeVolume(&whole, /*allowOpen=*/false), ERR_SUCCESS);
  for (BooleanType const type : {BtDifference, BtIntersect}) {
    // Each operation overwrites its first operand, and the uncut roof is needed for the next one.
    Owner<Geometry> const part(static_cast<Geometry*>(roof->copyAllWithoutGeomGenerator()));
    ASSERT_EQ(booleanSolidsCopySecondOperand(part.get(), dormer.get(), type, BooleanOptionsCopy(),
                                             /*bGeom0Inverted=*/false, /*bGeom1Inverted=*/false),
              ERR_SUCCESS);
    double volume = 0;
    ASSERT_EQ(part->computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
    parts += volume;
  }
  EXPECT_NEAR(parts, whole, 1e-9);
}

// The cut passes the corner halfway between the sides of the pits.
TEST(BooleanSolidsTest, ACutBetweenPitsThatTouch) {
  Owner<Geometry> const block = makeBlockWithPits();
  // The slanted side of this triangle lies in the plane x + y = 4. The prism reaches from z = 1.5
  // to z = 6.5.
  TaggedSolid const corner = makeSolid("prism 0 0 5 3 line -1 5 1.5 line 5 -1 1.5 line 5 5 1.5");
  ASSERT_EQ(booleanSolidsCopySecondOperand(block.get(), corner.m_geom.get(), BtDifference, BooleanOptionsCopy(),
                                           /*bGeom0Inverted=*/false, /*bGeom1Inverted=*/false),
            ERR_SUCCESS);
  double volume;
  ASSERT_EQ(block->computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
  // Far tighter than expectSolid, which would let an error of 0.036 pass.
  EXPECT_NEAR(volume, 36 - 1.0 / 3, 1e-9);
}

// Each hole leaves the loops of the others alone.
TEST(BooleanSolidsTest, APlateWithManyHoles) {
  TaggedSolid plate = makeSolid("box 0 0 0 3 3 0.5");
  for (int i = 0; i < 9; ++i) {
    std::ostringstream hole;
    // The holes stand in rows of three: number 5 has its axis at x = 5 % 3 + 0.5 = 2.5 and y = 5 /
    // 3 + 0.5 = 1.5, where 5 / 3 is an integer division.
    hole << "cylinder " << i % 3 + 0.5 << ' ' << i / 3 + 0.5 << " -1 0 0 1 1 0 0 0.3 2";
    BooleanOptionsCopy options;
    // Each cut gets another index, so that the nine copies can be told apart.
    options.m_copyHistoryIndex = i;
    ASSERT_EQ(run(plate, makeSolid(hole.str()), BtDifference, options), ERR_SUCCESS);
  }
  double const disk = PI * 0.3 * 0.3;
  // Every hole takes half a disk of volume and two disks of area, and adds a wall of TWO_PI * 0.3
  // * 0.5 = 0.3 * PI. It brings two faces and six edges: 6 + 18 = 24 and 12 + 54 = 66.
  expectSolid(*plate.m_geom, {4.5 - 4.5 * disk, 24 - 18 * disk + 2.7 * PI, 24, 66});
}

TEST(BooleanSolidsTest, ASheetIsCutButNotJoined) {
  struct {
    BooleanType type;
    double area;
    // The sheet measures 4 by 4 and the box cuts a square of 2 by 2 out of its middle. The
    // difference keeps 16 - 4 = 12 with a second loop around the opening, the intersection keeps
    // the square. A union is refused, and the sheet stays whole.
    int numLoops;
  } const cases[] = {{BtDifference, 12, 2}, {BtIntersect, 4, 1}, {BtUnion, 16, 1}};
  for (auto const& c : cases) {
    LocalGeomGenerator generator;
    Owner<Geometry> const plain = makeSheet({makeRectangle({-2, -2}, {2, 2})});
    Owner<Geometry> const sheet(plain->copy(&generator, /*duplicateTags=*/false, /*onlyActive=*/true, /*extraKey=*/-1));
    // Has to exist before the operation starts, or the report of the refused union would escape
    // it.
    DbgReportCapture const reports;
    EXPECT_EQ(booleanSolidsCopySecondOperand(sheet.get(), makeSolid("box -1 -1 -1 1 1 1").m_geom.get(), c.type,
                                             BooleanOptionsCopy(), /*bGeom0Inverted=*/false, /*bGeom1Inverted=*/false),
              c.type == BtUnion ? ERR_FAILURE : ERR_SUCCESS);
    EXPECT_EQ(reports.count("Boolean union with an open geometry is prohibited."), c.type == BtUnion ? 1 : 0);
    ASSERT_EQ(sheet->getNumActiveFaces(), 1);
    EXPECT_NEAR(sheet->computeTotalArea(), c.area, 1e-9);
    EXPECT_EQ(ActiveFaceIter(sheet.get()).data()->numLoops(), c.numLoops);
  }
}

// What the sheet looks away from counts as its inside.
TEST(BooleanSolidsTest, ASheetCutsASolidInTwo) {
  // Wider than the block on all sides, so that its open rim lies outside and the cut goes right
  // through.
  Owner<Geometry> const sheet = makeSheet({makeRectangle({-3, -3}, {3, 3})});
  for (BooleanType type : {BtDifference, BtIntersect}) {
    TaggedSolid block = makeSolid("box -2 -2 -1 2 2 2");
    ASSERT_EQ(booleanSolidsCopySecondOperand(block.m_geom.get(), sheet.get(), type, BooleanOptionsCopy(),
                                             /*bGeom0Inverted=*/false, /*bGeom1Inverted=*/false),
              ERR_SUCCESS);
    // The block reaches from z = -1 to z = 2. The difference leaves the upper part, 4 * 4 * 2 =
    // 32, and the intersection the lower one, 4 * 4 * 1 = 16.
    expectSolid(*block.m_geom, type == BtDifference ? Measures{32, 64, 6, 12} : Measures{16, 48, 6, 12});
  }
}

TEST(BooleanSolidsTest, OperandsAreCheckedOnRequest) {
  // This switch holds for the whole process and is set back at the end. The checks in between
  // aren't fatal, so that the end is reached even if one fails.
  DebugModes::ValidateBooleans.set(true);
  for (bool isTwisted : {false, true}) {
    DbgReportCapture const reports;
    TaggedSolid first = makeSolid("box 0 0 0 1 1 1"), second = makeSolid("box 3 3 3 4 4 4");
    // One face turned round is enough to make the body invalid, while its shape stays the same.
    if (isTwisted) Geometry::flipFaceAndEdgeLoops(getFace(*second.m_geom, 0));
    // The check only reports. The operation itself still succeeds.
    EXPECT_EQ(run(first, second, BtDifference), ERR_SUCCESS);
    // The flag is compared as a number: one report for the twisted body, none for the proper one.
    EXPECT_EQ(reports.count("Second input operand for Boolean operation has invalid geometry/topology."), isTwisted);
  }
  DebugModes::ValidateBooleans.set(false);
}

TEST(BooleanSolidsTest, ACutThroughAPlaceWhereASolidTouchesItself) {
  struct {
    char const *solid, *cut;
    Measures result;
  } const cases[] = {
      // The notch reaches the top from below along a line, which the cut ends.
      {"difference box 0 0 0 2 2 1 prism 0 1 0 3 line 1 0 -1 line 1 0 1 line 3 0 -1",
       "box 0 1 0 2 2 1",
       {1.5, 9 + std::sqrt(2), 8, 20}},
      // The round part touches an edge of the block, and the cut touches both.
      {"difference union box 0 0 0 1 1 0.5 cylinder 0.5 0 0.5 0 0 1 1 0 0 0.5 0.5 box 0 0.5 0 1 1 1",
       "box 0 0.5 0.5 1 1 1",
       {0.25 + PI / 8, 2.5 + 0.75 * PI, 10, 21}},
      // An edge of the cut runs through the point in which two cylinders touch.
      {"union cylinder 0.5 0.5 0 0 0 1 1 0 0 0.5 2 cylinder 0 1.5 1 1 0 0 0 1 0 0.5 1",
       "box 0.5 0.5 1 1 1.5 1.5",
       {11 * PI / 16, 1 + 3.875 * PI, 13, 30}},
  };
  // In the last case the cylinders hold PI / 2 and PI / 4. The cut takes a quarter of the disk, PI
  // / 16, over a length of 0.5 from each, together PI / 16, which leaves 11 * PI / 16. In the
  // first one the notch has taken half a unit from the part of volume 2 that the cut leaves, hence
  // 1.5.
  for (auto const& c : cases) {
    SCOPED_TRACE(c.solid);
    TaggedSolid solid = makeSolid(c.solid);
    ASSERT_EQ(run(solid, makeSolid(c.cut), BtDifference), ERR_SUCCESS);
    expectSolid(*solid.m_geom, c.result);
  }
}

// A window and a round hole, cut in either order. Their rims touch in the middle of an arc.
TEST(BooleanSolidsTest, OpeningsMayTouch) {
  // The hole is centred at y = 3.5 with radius 0.5, so it reaches down to y = 3, the upper side of
  // the window, at x = 2.5. Its seams lie at x = 2 and x = 3, away from that point.
  char const *const window = "box 2 1 -1 3 3 2", *const hole = "cylinder 2.5 3.5 -1 0 0 1 1 0 0 0.5 3";
  struct {
    char const *first, *second;
    int numEdges;
  } const cases[] = {{hole, window, 30}, {window, hole, 34}};
  for (auto const& c : cases) {
    SCOPED_TRACE(c.first);
    TaggedSolid wall = makeSolid(std::string("difference box 0 0 0 5 5 1 ") + c.first);
    ASSERT_EQ(run(wall, makeSolid(c.second), BtDifference), ERR_SUCCESS);
    // Volume, area and faces don't depend on the order: 25 - 2 - PI / 4, for one. The number of
    // edges does, since cutting the round hole last leaves four more than the 12 + 12 + 6 of the
    // parts.
    expectSolid(*wall.m_geom, {23 - PI / 4, 72 + PI / 2, 12, c.numEdges});
  }
}

// A seam of the hole lies next to the line along which the cut touches it. A ball dips into the end of a column and all but
// touches its rim. Neither the hole nor the ball may get lost. Pipes end to end, with coarse coordinates, get no wall between them.
TEST(BooleanSolidsTest, TouchingRoundBodiesMayBeRefusedButNotLost) {
  struct {
    char const *first, *second;
    BooleanType type;
    Err err;
    // What the first operand holds afterwards. After a refusal these are its own measures: in the
    // last case a quarter of a ring, with volume PI / 4 * 3 * HALF_PI = 0.375 * PI * PI.
    Measures left;
  } const cases[] = {
      {"difference box 0 0 0 8 4 1 cylinder 3.5 2 -1 0 0 1 0.9999875 0.004999979 0 0.5 3",
       "box 4 -1 -1 9 5 2",
       BtDifference,
       ERR_FAILURE,
       {32 - PI / 4, 88 + PI / 2, 8, 18}},
      {"sphere -0.7000006 0 -0.3999992 1 0 0 0 1 0 0.5",
       "cylinder 0 0 0 0 0 1 1 0 0 1 3",
       BtUnion,
       ERR_SUCCESS,
       {9.933716, 27.677427, 6, 11}},
      {"revolution 0 0 0 0 0 1 90 2 arc 2.349 0.8551 0 2.819 1.026 0.5 arc 3.289 1.197 0 2.819 1.026 -0.5",
       "cylinder 2.819 1.026 0 0.342 -0.9397 0 0 0 1 0.5 2",
       BtUnion,
       ERR_FAILURE,
       {0.375 * PI * PI, 1.5 * PI * PI + PI / 2, 4, 6}}};
  for (auto const& c : cases) {
    SCOPED_TRACE(c.first);
    TaggedSolid first = makeSolid(c.first);
    // Not fatal, so that the body is measured even if the error is another than expected. For the
    // ball, the volume tells that it was joined: the column alone has 3 * PI, about 9.42, and the
    // result 9.93.
    EXPECT_EQ(run(first, makeSolid(c.second), c.type), c.err);
    expectSolid(*first.m_geom, c.left);
  }
}

// One face in their place would have two edges that run together: where the result touches itself, and beside a ramp that is
// out of line with the slab by a trace.
TEST(BooleanSolidsTest, FacesInOnePlaneStayTwoWhereOneWouldBeSlit) {
  struct {
    char const *first, *second;
    Measures result;
  } const cases[] = {
      {"union prism 0 0 3 3 line 3 2 1 line 0 3 1 line 2 3 1 box 3 2 3 5 3 6",
       "box 3 1 2 4 2 5",
       {12, 53.72947, 17, 39}},
      {"prism 0 0 0.5 4 line -43.76042 57.18229 -0.5 line -55.36458 54.14062 -0.5 line -51.3125 38.66667 -0.5 "
       "line -39.70312 41.70833 -0.5",
       "prism -4.0568 15.4771 0 3 line -39.70357 41.70515 -0.18 line -51.31143 38.66251 0 line -39.70357 41.70515 0",
       {95.9715, 412.0138, 10, 25}}};
  // In the first case the parts have the volumes 3, 6 and 3 and only touch, so they add up to 12.
  // The counts of faces and edges are what shows that the coplanar faces stayed apart.
  for (auto const& c : cases) {
    SCOPED_TRACE(c.second);
    TaggedSolid solid = makeSolid(c.first);
    ASSERT_EQ(run(solid, makeSolid(c.second), BtUnion), ERR_SUCCESS);
    expectSolid(*solid.m_geom, c.result);
  }
}

// Two bodies touch along a line that ends in a face of the result. Its loops would run together there, or touch at a point.
TEST(BooleanSolidsTest, FacesThatWouldTouchThemselvesAreRefused) {
  struct {
    char const *first, *second;
    BooleanType type;
    // The kind of error matters as well: ERR_FAILURE and ERR_TOPOLOGY are told apart, and the
    // tests of chains of boxes go on only after the former.
    Err err;
  } const cases[] = {
      {"union cylinder 3 2 0 1 0 0 0 1 0 1 0.5 box 1 0 1 4 2.5 2.5", "box 2.5 2 0.5 3.5 3.5 1.5", BtUnion, ERR_FAILURE},
      {"union cylinder 2 2 0 0 0 1 1 0 0 0.5 1 box 1.5 2.5 0 2.5 3 1", "box 1.5 2 0.5 2.5 3 1", BtDifference,
       ERR_TOPOLOGY},
      {"union box 0 1 0 2 2 2 cylinder 1 0 1 0 1 0 0 0 1 0.5 1", "box 1.5 0 0.5 2 2 1.5", BtUnion, ERR_TOPOLOGY},
      // Only after faces are merged.
      {"union union cylinder 2 2 2 0 1 0 0 0 1 1 0.5 box 3 2 1.5 3.5 3 2.5 "
       "prism 0 0.5 0 3 line 2 2.5 0 line 2 2.5 2 line 5 2.5 1",
       "box 2.5 2 1.5 3.5 2.5 2.5", BtIntersect, ERR_TOPOLOGY},
      // Only the old loop sees that the new one touches it.
      {"union union box 3 2.5 2.5 4 3.5 3 cylinder 2.5 3 2 0 0 1 1 0 0 1 0.5 box 1 1.5 2.5 3.5 4.5 3",
       "box 2 1.5 2 3 2 3", BtDifference, ERR_TOPOLOGY}};
  for (auto const& c : cases) {
    TaggedSolid first = makeSolid(c.first);
    EXPECT_EQ(run(first, makeSolid(c.second), c.type), c.err) << c.first;
  }
}

// A corner of the first lies within tolerance of the side of the second, far from where their planes meet.
TEST(BooleanSolidsTest, WallsThatAreAlmostAligned) {
  struct {
    char const *wall, *turned;
    double volume;
  } const cases[] = {
      {"box 0 0 0 10 2 3",
       "prism 0 0 3 4 line 0.000000000 0.000000000 0 line 9.999862922 0.052359638 0 "
       "line 9.989390995 2.052332223 0 line -0.010471928 1.999972584 0",
       60.815999},
      // The ends lie within tolerance of each other, and their planes meet beside them.
      {"box 0 0 0 7 2 6",
       "prism 0 0 6 4 line 0 0 0 line 6.999957354 0.024434560 0 line 6.992976051 2.024422375 0 "
       "line -0.006981303 1.999987815 0",
       84.554505},
      // By less than a tenth of a degree, and tilted.
      {"box 0 0 0 8 3 3",
       "prism -0.029999466 -0.000044999 2.999850001 4 line 0 0 -0.5 line 7.999591004 0.011999396 -0.420001333 "
       "line 7.995091005 3.011996021 -0.420001333 line -0.004499998 2.999996625 -0.5",
       83.310656},
      // They cross at an angle that is no less flat.
      {"box 0 0 0 30 30 30", "prism 0 0 20 4 line 30.02 -5 5 line 60 -5 5 line 60 25 5 line 29.98 25 5", 44997},
      // At 91 degrees. Beside the corner of each the other's edges cross its faces.
      {"prism 0 0 9 4 line 0.2499619238 0.0043631016 0 line 0.0754378600 10.0028400540 0 "
       "line -0.4244859880 9.9941138500 0 line -0.2499619238 -0.0043631016 0",
       "box -0.25 -0.25 0 10 0.25 9", 90.0048},
      // End to end, and out of line by half a degree.
      {"box -10 -0.25 0 0 0.25 8",
       "prism 0 0 8 4 line 0.002181634 -0.249990481 0 line 10.001800865 -0.162725126 0 "
       "line 9.997437597 0.337255836 0 line -0.002181634 0.249990481 0",
       79.997818},
  };
  // The cube of 30 shows how the volumes arise. The bodies hold 27000 and 18000. The slanted side
  // lies inside the cube over a length of 15 and by up to 0.02, at a height of 20: 0.02 * 15 / 2 *
  // 20 = 3. That leaves 44997.
  for (auto const& test : cases) {
    SCOPED_TRACE(test.wall);
    TaggedSolid wall = makeSolid(test.wall);
    ASSERT_EQ(run(wall, makeSolid(test.turned), BtUnion), ERR_SUCCESS);
    double volume;
    ASSERT_EQ(wall.m_geom->computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
    // An absolute limit. A thousandth of the volume, as in expectSolid, would be 45 for the cube
    // and would hide the sliver of 3 altogether.
    EXPECT_NEAR(volume, test.volume, 1e-3);
  }
}

// Rounding has turned or moved one of them by a trace.
TEST(BooleanSolidsTest, BodiesThatWereMeantToFit) {
  struct {
    char const *first, *second;
    BooleanType type;
    // The measures are those of bodies that fit. In the first case the top of the second one lies
    // between 0.99999 and 1.00002, but the result counts as a block of 4 by 2 by 1 with volume 8,
    // area 2 * (8 + 4 + 2) = 28 and six faces. A step left between the tops would show in the
    // counts, though hardly in the volume.
    Measures result;
  } const cases[] = {{"box 0 0 0 2 2 1",
                      "prism 0 2 0 4 line 1 0 0 line 4 0 0 line 4 0 1.00002 line 1 0 0.99999",
                      BtUnion,
                      {8, 28, 6, 12}},
                     // Only the small one fits into the plane of the other.
                     {"box 0 0 0 2 2 1",
                      "prism 0 2 0 4 line 1 0 0 line 12 0 0 line 12 0 1.0001 line 1 0 0.99999",
                      BtUnion,
                      {24, 76, 6, 12}},
                     {"box 0 0 -2 2 2 0",
                      "prism 0 0 -1 4 line 1 -1 0.00001 line 4 -1 -0.00002 line 4 4 -0.00001 line 1 4 0.00002",
                      BtDifference,
                      {6, 20 + 2, 8, 18}},
                     {"box 0 0 -2 2 2 0",
                      "prism 0 0 -1 4 line 1 -1 0.00001 line 4 -1 -0.00002 line 4 4 -0.00001 line 1 4 0.00002",
                      BtIntersect,
                      {2, 10, 6, 12}},
                     // The top, which is out of level, is flush only as far as the wall reaches into the other one.
                     {"prism 0 0.5 0 4 line 0 0 0 line 10.03 0 0 line 10.03 0 9 line 0 0 9.006",
                      "box 10 -5 0 11 5 9",
                      BtUnion,
                      {135.0149, 408.0633, 10, 27}},
                     // A wall under a roof with a slight twist: a corner slides far, but on the other's face.
                     {"prism 5 0 0 4 line -2 0 0.99999 line -2 4 1.99999 line -2 4 3 line -2 0 3",
                      "difference difference box 0 0 0 1 9 4 prism 2 -0.0008 0 4 line -0.5 -3.9992 0 "
                      "line -0.5 4.0008 2 line -0.5 4.0008 5 line -0.5 -3.9992 5 box -1 3 2 2 10 5",
                      BtUnion,
                      {46, 112.4924, 11, 28}},
                     // A sleeve.
                     {"difference prism 0 0 2 4 line 0 0 0 line 2 0.00001 0 line 2 0.5 0 line 0 0.50002 0 "
                      "cylinder 1 0 1 0 1 0 0 0 1 0.25 0.5",
                      "difference cylinder 1 0 1 0 1 0 0 0 1 0.25 0.5 cylinder 1 0 1 0 1 0 0 0 1 0.2 0.5",
                      BtUnion,
                      {1.937168, 12.376991, 8, 18}},
                     // An end with a corner in it.
                     {"prism 0 0 9 5 line 0 -6 0 line 12 -6 0 line 12.00001 0 0 line 12 0.5 0 line 0 0.5 0",
                      "box 11.5 -3 0 12 9 9",
                      BtUnion,
                      {740.2503, 650.5001, 10, 24}},
                     // Pipes, and their bores.
                     {"cylinder -2 0 0 1 0 0 0 0.6 0.8 0.5 4",
                      "cylinder 0 0.00002 0.00003 0 1 0 0.8 0 0.6 0.5 2",
                      BtUnion,
                      {4.379056, 19.205750, 7, 17}},
                     {"union cylinder -2 0 0 1 0 0 0 0.6 0.8 0.5 4 cylinder 0 0 0 0 1 0 0.8 0 0.6 0.5 2",
                      "union cylinder -3 0 0 1 0 0 0 0.6 0.8 0.4 6 cylinder 0 0.00002 0.00003 0 1 0 0.8 0 0.6 0.4 3",
                      BtDifference,
                      {1.533793, 31.497431, 11, 34}},
                     // Flush with two others, which are not flush with each other.
                     {"union box 0 0 0 1 1 1 box 2 0 0 3 1 1.00008", "box 1 0 0 2 1 1.00004", BtUnion, {3, 14, 7, 15}},
                     // A corner at a corner, at an edge and at a rim; edges that cross; a corner at a round wall.
                     {"box 0 0 0 4 1 1",
                      "prism 1 1 -1 4 line 4.00002 1 1 line 4.50002 -1 2 line 3.50002 -3 1 line 3.00002 -1 0",
                      BtUnion,
                      {10.483333, 38.492994, 12, 28}},
                     {"box 0 0 0 4 1 1",
                      "prism 2 0 -2 4 line 2 0.99998 1 line 4 -0.50002 2 line 5 -1.50002 1.5 line 3 -0.00002 0.5",
                      BtUnion,
                      {7.833333, 36.041802, 12, 32}},
                     {"cylinder 0 0 0 0 0 1 1 0 0 1 3",
                      "prism 1 2 -1 4 line 0.6 0.8 3.00002 line 1.6 1.3 3.00002 line 1.1 2.3 3.50002 "
                      "line 0.1 1.8 3.50002",
                      BtUnion,
                      {11.424778, 36.164246, 10, 19}},
                     {"box 0 0 0 4 1 1",
                      "prism 2 4 2 4 line 1 -2 0.00002 line 2 -2.5 0.00002 line 3 -2.5 -0.99998 line 2 -2 -0.99998",
                      BtUnion,
                      {9.204167, 39.448219, 12, 38}},
                     {"cylinder 0 0 0 0 0 1 1 0 0 1 3",
                      "prism -0.5 0 -0.5 4 line 0.85 -0.2 3.74998 line 0.35 1.8 2.24998 line 0.35 2.3 1.24998 "
                      "line 0.85 0.3 2.74998",
                      BtUnion,
                      {10.156166, 30.936746, 10, 25}},
                     {"prism 2 1 2 4 line 0.59998 0.8 1.00001 line 1.59998 1.3 1.00001 line 1.09998 2.3 1.50001 "
                      "line 0.09998 1.8 1.50001",
                      "cylinder 0 0 0 0 0 1 1 0 0 1 3",
                      BtUnion,
                      {11.924778, 38.342612, 10, 18}},
                     // A rim that touches a top, and one that touches the wall of a column from inside.
                     {"box 0 0 0 4 1 1",
                      "cylinder 2 0.10003 1.29999 0 0.6 0.8 1 0 0 0.5 1",
                      BtUnion,
                      {4 + PI / 4, 18 + 1.5 * PI, 10, 19}},
                     {"cylinder 0 0 0 0 0 1 1 1 0 2 8",
                      "cylinder 0 -0.5000001 4 5 0 1 0 1 0 1.5 8",
                      BtUnion,
                      {144.415957, 184.744622, 7, 12}},
                     // Edges of a rafter pass those of a beam in several places.
                     {"prism 0.228279 0.101926 0 4 line -0.405362 0.491824 0 line -6.317075 13.731977 14.5 "
                      "line -6.317075 13.731977 15 line -0.405362 0.491824 0.5",
                      "prism 0 0 0.5 4 line -6.473958 -0.026042 1.75 line 4.484375 4.864583 1.75 "
                      "line 4.385417 5.09375 1.75 line -6.572917 0.203125 1.75",
                      BtUnion,
                      {3.302325, 42.96791, 12, 35}},
                     // Blocks that share a corner and a long side, and part by a hair towards the other end.
                     {"prism 0 0 10 4 line 0 0 0 line 120 0.0008 0 line 120 60 0 line 0 60 0",
                      "box 0 -60 0 200 0 10",
                      BtUnion,
                      {191999.52, 47199.896, 11, 23}}};
  for (auto const& c : cases) {
    SCOPED_TRACE(c.second);
    TaggedSolid solid = makeSolid(c.first);
    // Serves both operations. Copying comes first because absorbing uses it up.
    TaggedSolid const other = makeSolid(c.second);
    DbgReportCapture reports;
    ASSERT_EQ(run(solid, other, c.type), ERR_SUCCESS);
    // All reports must be of this one kind. The check stands before the second operation, so it
    // speaks for copying only.
    EXPECT_EQ(reports.get().size(), reports.count("Inappropriate request for optimized copy"));
    expectSolid(*solid.m_geom, c.result);

    // Absorbing has to give the same body, starting from a fresh first operand.
    TaggedSolid absorbing = makeSolid(c.first);
    ASSERT_EQ(absorb(absorbing, other, c.type), ERR_SUCCESS);
    expectSolid(*absorbing.m_geom, c.result);
  }
}

// A corner of the prism lies within the tolerance of the box's top. Taken for another place than the crossing beside it, it would
// spoil the body.
TEST(BooleanSolidsTest, CornersAllButOnAFaceGiveValidBodies) {
  TaggedSolid box = makeSolid("box -1 -1 -1 1 1 0");
  ASSERT_EQ(run(box,
                makeSolid("prism -0.5 -1.5 1.5 4 line 0 0 -0.00004 line -1 1.5 -1.50004 line -2.5 2 -3.00004 "
                          "line -1.5 0.5 -1.50004"),
                BtUnion),
            ERR_SUCCESS);
  // The box's top is at z = 0 and the corner in question at z = -0.00004. The exact counts show
  // whether that corner and the crossing next to it were taken for one place: an additional sliver
  // would hardly change the volume.
  expectSolid(*box.m_geom, {6.196118, 31.739707, 12, 30});
}

// Only what of the second body is near the first one is copied. To be moved, all of it is, and that must go as it was tried.
TEST(BooleanSolidsTest, BodiesMoveAsTheyWereTried) {
  TaggedSolid box = makeSolid("box 0 0 0 2 1 1");
  ASSERT_EQ(run(box,
                makeSolid("union prism 0 0 1 3 line -9e-05 0 0 line -1 0 0 line -1 -1 0 "
                          "prism -1.5 -2 2 3 line 2 1.0001 1 line 2 -0.0001 -5e-05 line 3.5 1 -2"),
                BtIntersect),
            ERR_SUCCESS);
  // The first of the two prisms ends at x = -0.00009, just outside the box, which starts at x = 0.
  // So the volume comes from the second prism alone.
  expectSolid(*box.m_geom, {0.04164872, 1.2895063, 5, 9});
}

// Rounding has left them a trace apart, or let them cross.
TEST(BooleanSolidsTest, RoundBodiesThatWereMeantToTouch) {
  struct {
    char const *name, *first, *second;
    BooleanType type;
    // Gives the body as it was meant, without the trace. The first column is 1 higher than its
    // wall of 10 by 1 by 9, so the union has 90 plus a piece of PI * 0.5 * 0.5 * 1 = PI / 4, and
    // its area grows by the wall of that piece, PI. The disc fills its hole completely: what
    // remains is a block of 6 by 6 by 1 with six faces.
    Measures result;
  } const cases[] = {
      {"a column as thick as its wall",
       "box 0 -0.5 0 10 0.5 9",
       "cylinder 5 0.000002 0 0 0 1 1 0 0 0.5 10",
       BtUnion,
       {90 + PI / 4, 218 + PI, 9, 24}},
      {"a second column as thick as its wall",
       "union box 0 -1.00002 0 12 0.99997 9 cylinder 3 0.00003 0 0 0 1 1 0 0 1 10",
       "cylinder 6 -0.00001 0 0 0 1 1 0 0 1 10",
       BtUnion,
       {216 + 2 * PI, 300 + 4 * PI, 12, 36}},
      {"a column under the next corner of a slab",
       "union box 0 0 0 9.00002 9 1 cylinder 0.99999 1.00003 -3 0 0 1 1 0 0 1 3",
       "cylinder 7.99999 1 -3 0 0 1 1 0 0 1 3",
       BtUnion,
       {81 + 6 * PI, 198 + 12 * PI, 12, 30}},
      {"the round end of a slot, whose other part ends at its axis",
       "difference box -5 -5 0 5 5 1 prism 0 0 3 4 line 0.00001 -0.49999 -1 line 3 -0.5 -1 line 3 0.5 -1 "
       "line 0 0.50001 -1",
       "cylinder 0 0 -1 0 0 1 1 0 0 0.5 3",
       BtDifference,
       {97 - PI / 8, 241 + PI / 4, 11, 27}},
      {"a block as wide as the column under it",
       "cylinder -80.7648 -74.0847 0 0 0 1 1 0 0 1 9",
       "prism 0 0 1 4 line -79.7231 -75.0412 9 line -79.8083 -73.043 9 line -81.8065 -73.1282 9 "
       "line -81.7213 -75.1264 9",
       BtUnion,
       {4 + 9 * PI, 16 + 18 * PI, 9, 26}},
      {"a column at a rounded corner",
       "cylinder 0.99999 1.00001 0 0 0 1 1 0 0 1 3",
       "prism 0 0 1 5 arc 0 1 0 0.29289 0.29289 0 line 1 0 0 line 5 0 0 line 5 5 0 line 0 5 0",
       BtUnion,
       {24 + 2.25 * PI, 66 + 5 * PI, 9, 20}},
      {"a panel in the opening of a curved wall",
       "difference prism 0 0 9 4 line 5 0 0 arc 6 0 0 4.24264 4.24264 0 line 0 6 0 arc 0 5 0 3.53553 3.53553 0 "
       "prism 0 0 5 4 line 3.4641 2 2 arc 6.06218 3.5 2 4.94975 4.94975 2 line 3.5 6.06218 2 "
       "arc 2 3.4641 2 2.82843 2.82843 2",
       "prism 0 0 5 4 line 4.33013 2.5 2 arc 5.19615 3 2 4.24264 4.24264 2 line 3 5.19615 2 "
       "arc 2.5 4.33013 2 3.53553 3.53553 2",
       BtUnion,
       {24.75 * PI, 18 + 55 * PI, 8, 20}},
      {"a disc in its hole, both of two halves",
       "difference box -3 -3 0 3 3 1 prism 0 0 3 2 arc 1.99999 0 -1 0.00001 2 -1 arc -1.99999 0.00001 -1 0 -1.99999 -1",
       "prism 0 0 1 2 arc 2.00001 0 0 0 1.99999 0 arc -2.00001 0.00001 0 0 -2.00001 0",
       BtUnion,
       {36, 96, 6, 12}},
      {"a step of a winding stair at its column, whose short arc tells little of its cylinder",
       "union union cylinder 16 -44 0 0 0 1 0.8660254 0.5 0 0.25 5.4 prism 0 0 0.7 4 "
       "line 16.21651 -43.875 0.0 arc 19.4641 -42.0 0.0 19.00736 -41.36262 0.0 line 18.43505 -40.82659 0.0 arc "
       "16.15219 -43.80166 0.0 16.18796 -43.83516 0.0 prism 0 0 0.7 4 line 16.15219 -43.80166 0.6 arc 18.43505 "
       "-40.82659 0.6 17.76915 -40.41251 0.6 line 17.03528 -40.1363 0.6 arc 16.0647 -43.75852 0.6 16.11057 -43.77578 "
       "0.6",
       "prism 0 0 0.7 4 line 16.0647 -43.75852 1.2 arc 17.03528 -40.1363 1.2 16.26161 -40.00856 1.2 line 15.4779 "
       "-40.03422 1.2 arc 15.96737 -43.75214 1.2 16.01635 -43.75054 1.2",
       BtUnion,
       {7.63186, 44.9934, 18, 43}},
      {"a beam that misses the side of its column by more than faces are moved",
       "cylinder 0 0 0 0 0 1 1 0 0 1 3",
       "prism 0 0 1 4 line 0 -1.0005 3 line 9 -0.9995 3 line 9 1.0005 3 line 0 0.9995 3",
       BtUnion,
       {18 + 3 * PI, 58 + 7 * PI, 10, 22}},
      {"a round wall that misses the side of its slab",
       "cylinder 0 0 0 0 0 1 1 0 0 5 1",
       "difference cylinder 0.003 0 1 0 0 1 0.6 0.8 0 5 3 cylinder 0.003 0 0 0 0 1 0.6 0.8 0 4 5",
       BtUnion,
       {52 * PI, 114 * PI, 10, 22}},
      {"columns above each other, whose rims cross at so flat an angle that their points hide it",
       "cylinder 0 0 0 0 0 1 1 0 0 1 3",
       "cylinder 0.006 0.003 3 0 0 1 -0.382683 0.92388 0 1 3",
       BtUnion,
       {6 * PI, 14 * PI, 8, 16}}};
  for (auto const& c : cases) {
    // Names the case, as the texts of these solids are too long to tell them apart in a failure
    // message.
    SCOPED_TRACE(c.name);
    TaggedSolid solid = makeSolid(c.first);
    ASSERT_EQ(run(solid, makeSolid(c.second), c.type), ERR_SUCCESS);
    expectSolid(*solid.m_geom, c.result);
  }
}

// The result is checked there, but for what was wrong before: here a part whose outline crosses itself.
TEST(BooleanSolidsTest, AFaultElsewhereDoesNoHarmWhereRoundBodiesAllButTouch) {
  // The second part has the corners (20, 0), (21, 0), (20, 1) and (21, 1) in this order, so two of
  // its sides cross. It lies ten units beyond the wall's end, far from the column.
  TaggedSolid wall =
      makeSolid("union box 0 -0.5 0 10 0.5 9 prism 0 0 1 4 line 20 0 0 line 21 0 0 line 20 1 0 line 21 1 0");
  ASSERT_EQ(run(wall, makeSolid("cylinder 5 0.00001 0 0 0 1 1 0 0 0.5 10"), BtDifference), ERR_SUCCESS);
  double volume = 0;
  ASSERT_EQ(wall.m_geom->computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
  // The halves of the crossed outline are run through in opposite directions, so their volumes
  // cancel out. What counts is the wall of 90 less the column within its height, PI * 0.25 * 9.
  // There is no validation here, as the crossed part stays in the body.
  EXPECT_NEAR(volume, 90 - 2.25 * PI, 1e-3);
}

// An edge belongs to the range that holds its middle, with the limits left out. So a side from x =
// 0 to x = 60 has its middle at 30 and counts neither for the round end nor for the hole. Points
// that edges share are counted for each of them.
int countEdgePnts(Geometry const& geom, double fromX, double toX) {
  Arr<Edge const*> edges;
  geom.getEdges(edges, /*activeOnly=*/true);
  int count = 0;
  for (Edge const* edge : edges) {
    XYZ middle;
    EXPECT_EQ(edge->evalxyz(0.5, middle, nullptr, nullptr), ERR_SUCCESS);
    if (fromX < middle.x && middle.x < toX) count += edge->numPnts();
  }
  return count;
}

// The rims at the slab's round end all but coincide and get more points; the hole at its other end has no part in that.
TEST(BooleanSolidsTest, AFarHoleKeepsItsPoints) {
  TaggedSolid const column = makeSolid("cylinder 0.002 0.0006 1 0 0 1 0.45075505589 -0.89264767943 0 1 9");
  for (bool absorbs : {false, true}) {
    SCOPED_TRACE(absorbs);
    TaggedSolid slab = makeSolid(
        "difference prism 0 0 1 4 line 0 -1 0 line 60 -1 0 line 60 1 0 arc 0 1 0 -1 0 0 "
        "cylinder 50 0 -1 0 0 1 1 0 0 0.5 3");
    // Counted before the union, because the slab is overwritten by it. The hole spans x = 49.5 to
    // 50.5 and the round end x = -1 to 0, so the two ranges keep them apart.
    int const atRoundEnd = countEdgePnts(*slab.m_geom, -2, 2), atHole = countEdgePnts(*slab.m_geom, 49, 51);
    ASSERT_EQ(absorbs ? absorb(slab, column, BtUnion) : run(slab, column, BtUnion), ERR_SUCCESS);
    // Shows that the union did add points at the rims. Without that, the unchanged hole would
    // prove nothing.
    EXPECT_GT(countEdgePnts(*slab.m_geom, -2, 2), 4 * atRoundEnd);
    EXPECT_EQ(countEdgePnts(*slab.m_geom, 49, 51), atHole);
  }
}

// No trace can be followed there.
TEST(BooleanSolidsTest, SurfacesThatTouchAllAlongACurve) {
  struct {
    char const *name, *first, *second;
    BooleanType type;
    // Where the bodies only meet end to end, the volumes add up: the elbow has 0.375 * PI * PI and
    // its pipe 0.75 * PI, together 6.0573. Six faces remain, two halves of each and the two ends,
    // so there is no wall in between.
    Measures result;
  } const cases[] = {{"a pipe at its elbow",
                      "revolution 0 0 0 0 0 1 90 2 arc 2.5 0 0 3 0 0.5 arc 3.5 0 0 3 0 -0.5",
                      "cylinder 0 3 0 -1 0 0 0 0.6 0.8 0.5 3",
                      BtUnion,
                      {6.057305, 25.799981, 6, 12}},
                     {"a pipe whose seam ends between stored points of the elbow",
                      "revolution 0 0 0 0 0 1 90 2 arc 2.3 0 0 3 0 0.7 arc 3.7 0 0 3 0 -0.7",
                      "cylinder 0 3 0 -1 0 0 0 0 1 0.7 1",
                      BtUnion,
                      {8.793603, 28.203196, 6, 12}},
                     {"a pipe with other seams, rounded",
                      "revolution 0 0 0 0 0 1 90 2 arc 2.165064 1.25 0 2.598076 1.5 0.5 "
                      "arc 3.031089 1.75 0 2.598076 1.5 -0.5",
                      "cylinder 2.598076 1.5 0 0.5 -0.8660254 0 0.5196152 0.3 0.8 0.5 2",
                      BtUnion,
                      {5.271898, 22.658388, 6, 12}},
                     {"a column in the lower half of its hole",
                      "difference box -4 -4 0 4 4 2 cylinder 0 0 -1 0 0 1 1 0 0 0.5 4",
                      "cylinder 0 0 0 0 0 1 0 1 0 0.5 1",
                      BtUnion,
                      {128 - PI / 4, 192 + PI, 9, 20}},
                     {"two pipes cut to a mitre, rounded",
                      "intersection cylinder -1.9481 -0.4527 0 0.9741 0.2263 0 0.0122 -0.0523 0.9986 0.33333333 3.5 "
                      "prism 8.5685 -2.7534 0 4 line 2.7534 8.5685 9 line -2.7534 -8.5685 9 line -2.7534 -8.5685 -9 "
                      "line 2.7534 8.5685 -9",
                      "intersection cylinder 1.3198 -1.5027 0 -0.6599 0.7514 0 0.7512 0.6597 -0.0199 0.33333333 3.5 "
                      "prism -8.5685 2.7534 0 4 line 2.7534 8.5685 9 line -2.7534 -8.5685 9 line -2.7534 -8.5685 -9 "
                      "line 2.7534 8.5685 -9",
                      BtDifference,
                      {0.523627, 3.897, 4, 7}},
                     {"hollow ones",
                      "difference revolution 0 0 0 0 0 1 90 2 arc 2.5 0 0 3 0 0.5 arc 3.5 0 0 3 0 -0.5 "
                      "revolution 0 0 0 0 0 1 90 2 arc 2.6 0 0 3 0 0.4 arc 3.4 0 0 3 0 -0.4",
                      "difference cylinder 3 0 0 0 -1 0 0.8 0 0.6 0.5 3 cylinder 3 0 0 0 -1 0 0.8 0 0.6 0.4 3",
                      BtUnion,
                      {2.180627, 44.178020, 10, 24}},
                     {"two bent pipes that part from a common end",
                      "revolution 0 0 0 0 0 1 90 2 arc 2.5 0 0 3 0 0.5 arc 3.5 0 0 3 0 -0.5",
                      "revolution 6 0 0 0 0 -1 90 2 arc 2.5 0 0 3 0 0.5 arc 3.5 0 0 3 0 -0.5",
                      BtUnion,
                      {6.531133, 27.529745, 7, 14}},
                     {"a sloped rail and a post of its radius, whose seams pass the place where they touch by a trace",
                      "cylinder 0 0 0 0.8 0 0.6 -0.0000006 1 0.0000008 0.5 4",
                      "cylinder 1.6 0 -1.8 0 0 1 1 0 0 0.5 3",
                      BtUnion,
                      {5.08112, 21.847343, 7, 16}},
                     {"a column whose seam faces a wall",
                      "cylinder 0 0 0 0 0 1 1 0 0 0.5 3",
                      "box 0.50001 -2 -1 2 2 4",
                      BtDifference,
                      {0.75 * PI, 3.5 * PI, 4, 6}},
                     {"a column and a ball with its poles on the rim",
                      "cylinder 0 0 0 0 0 1 1 0 0 1 1",
                      "sphere 0 0 0.99999999 1 0 0 0 1 0 1",
                      BtDifference,
                      {PI / 3, 5 * PI, 4, 6}}};
  // A cut may also leave the body as it is: the wall at x = 0.50001 misses the column, which keeps
  // its 0.75 * PI. The ball takes its lower half, 2 * PI / 3, from a column of volume PI and
  // leaves PI / 3.
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    TaggedSolid solid = makeSolid(c.first);
    ASSERT_EQ(run(solid, makeSolid(c.second), c.type), ERR_SUCCESS);
    expectSolid(*solid.m_geom, c.result);
  }
}

// Along a level path that starts at the origin. turn: the angle from the side to a seam.
TaggedSolid makePipe(GCurve* course, double turn) {
  // The caller creates the course and hands it over as a plain pointer. It is read again further
  // down, so path has to stay alive until the sweep is done.
  CurveLoop path(/*open=*/true);
  course->setTag(101);
  path.append(course);
  XYZ along, across;
  // Only the direction at the start is wanted. Together with the vertical it gives the horizontal
  // across, and the profile's circle lies in the plane of across and the vertical, square to the
  // path. Its centre is the origin, which is why the path must start there.
  course->evaluate(/*normalized=*/true, 0, nullptr, nullptr, nullptr, along);
  vecCross(along, XYZ(0, 0, 1), across);
  OwnerArr<CurveLoop> profile;
  profile.append(new CurveLoop(/*open=*/false));
  for (int i : {0, 1}) {
    // Two halves make the full circle and leave two seams opposite each other. With turn = 0.5 the
    // first runs from 0.5 to 0.5 + PI and the second on to 0.5 + 2 * PI.
    double const half[] = {turn + i * PI, turn + (i + 1) * PI};
    profile[0]->append(new GArc(XYZ(), 0.25, across, XYZ(0, 0, 1), half, /*tag=*/i + 1));
  }
  TaggedSolid pipe{Owner<LocalGeomGenerator>(new LocalGeomGenerator), Owner<Geometry>(new Geometry(TessEpsCntrl()))};
  // Set before the sweep, so that the faces and edges it creates are tagged by the generator that
  // the solid carries along.
  pipe.m_geom->setCurGeomGenerator(pipe.m_generator.get());
  EXPECT_EQ(createSweptSolid(pipe.m_geom.get(), path, nullptr, 0, course->getEndParam(0), profile, nullptr, nullptr,
                             /*mergeCoincidentFaces=*/true, /*keepEndCapIds=*/false, ElementId(), ElementId(), nullptr,
                             nullptr),
            ERR_SUCCESS);
  return pipe;
}

// Whichever comes first, and whether their seams are in line or not.
TEST(BooleanSolidsTest, AStraightPipeContinuesABentOne) {
  double const quarter[] = {0, HALF_PI};
  for (double const turn : {0., 0.5})
    for (bool const isBentFirst : {true, false}) {
      SCOPED_TRACE(testing::Message() << "turned by " << turn << (isBentFirst ? ", bent first" : ", straight first"));
      // The ellipse is centred at (4, 0, 0) and its first axis points back by 4, so it starts at
      // the origin and sets out towards positive y. The straight pipe leaves the same point
      // towards negative y, and the two ends meet face to face.
      TaggedSolid pipe = makePipe(new GEllipse(XYZ(4, 0, 0), 4, 3, XYZ(-1, 0, 0), XYZ(0, 1, 0), quarter), turn);
      TaggedSolid other = makePipe(new GLine(XYZ(), XYZ(0, -5, 0)), 0);
      if (!isBentFirst) std::swap(pipe, other);
      // Measured before the union, which overwrites the first pipe. The pipes share no space, so
      // the volumes must add up.
      double volumes[2], sum;
      ASSERT_EQ(pipe.m_geom->computeVolume(&volumes[0], /*allowOpen=*/false), ERR_SUCCESS);
      ASSERT_EQ(other.m_geom->computeVolume(&volumes[1], /*allowOpen=*/false), ERR_SUCCESS);
      ASSERT_EQ(run(pipe, other, BtUnion), ERR_SUCCESS);
      EXPECT_TRUE(pipe.m_geom->validate(GVT_SOLID));
      // Two halves of each pipe and the two outer ends. The discs where they meet must be gone,
      // and the halves must not be split further even if the seams are out of line.
      EXPECT_EQ(pipe.m_geom->getNumActiveFaces(), 6);
      ASSERT_EQ(pipe.m_geom->computeVolume(&sum, /*allowOpen=*/false), ERR_SUCCESS);
      EXPECT_NEAR(sum, volumes[0] + volumes[1], 1e-5 * sum);
    }
}

// The rim of the pipe runs along that of the bend, and crosses the spline surface of that one again and again by rounding.
TEST(BooleanSolidsTest, AStraightPipeContinuesAReducingBend) {
  double const quarter[] = {0, HALF_PI};
  // Leads from the origin to (2, 2, 0) with length PI. The wide circle stands at its start, square
  // to y, and the narrow one at its end, square to x.
  GArc const path(XYZ(2, 0, 0), 2, XYZ(-1, 0, 0), XYZ(0, 1, 0), quarter, /*tag=*/101);
  CurveLoop wide(/*open=*/false), narrow(/*open=*/false);
  for (int i : {0, 1}) {
    double const half[] = {i * PI, (i + 1) * PI};
    wide.append(new GArc(XYZ(), 0.3, XYZ(1, 0, 0), XYZ(0, 0, 1), half, /*tag=*/i + 1));
    // Other tags than those of the wide circle: 11 and 12 against 1 and 2.
    narrow.append(new GArc(XYZ(2, 2, 0), 0.25, XYZ(0, 1, 0), XYZ(0, 0, 1), half, /*tag=*/i + 11));
  }
  for (bool const isBentFirst : {true, false}) {
    SCOPED_TRACE(isBentFirst);
    // Runs from the origin away from the bend, with the radius of the bend's wide end.
    TaggedSolid pipe = makeSolid("cylinder 0 0 0 0 -1 0 0 0 1 0.3 5");
    TaggedSolid bend{Owner<LocalGeomGenerator>(new LocalGeomGenerator), Owner<Geometry>(new Geometry(TessEpsCntrl()))};
    bend.m_geom->setCurGeomGenerator(bend.m_generator.get());
    ASSERT_EQ(createSweptBlendSolid(&path, FrenetTransport(TessEpsCntrl()), &wide, &narrow, bend.m_geom.get(),
                                    BlendHistInfo(), /*vertexPairs=*/nullptr, /*options=*/nullptr),
              ERR_SUCCESS);
    if (isBentFirst) std::swap(pipe, bend);
    ASSERT_EQ(run(pipe, bend, BtUnion), ERR_SUCCESS);
    // The pipe has PI * 0.09 * 5 = 0.45 * PI. The bend's radius falls evenly from 0.3 to 0.25 over
    // the length PI, so its mean square is (0.09 + 0.075 + 0.0625) / 3 = 0.2275 / 3. The area
    // consists of the walls, 3 * PI and 0.55 * PI * PI, and the two ends of radius 0.3 and 0.25.
    expectSolid(*pipe.m_geom, {PI * (0.45 + PI * 0.2275 / 3), PI * (3 + 0.55 * PI + 0.09 + 0.0625), 6, 12});
  }
}

// Extrudes straight up from where the outline lies, so its height above the ground comes from the
// curves. The generator is set first, as in makePipe.
TaggedSolid extrude(CurveLoop& outline, double height) {
  TaggedSolid solid{Owner<LocalGeomGenerator>(new LocalGeomGenerator), Owner<Geometry>(new Geometry(TessEpsCntrl()))};
  solid.m_geom->setCurGeomGenerator(solid.m_generator.get());
  EXPECT_EQ(solid.m_geom->extrudeCurveLoop(&outline, XYZ(0, 0, 1), height, -1, -1, 1, 1, ElementId(), ElementId()),
            ERR_SUCCESS);
  return solid;
}

// A wall 9 feet high along a part of a spline, or a layer at that distance from its middle.
TaggedSolid makeLayer(std::array<double, 2> const& part, double dist, double width) {
  XYZ const up(0, 0, 1);
  GHermiteSpline spline(makeArr({XYZ(0, 0, 0), XYZ(-3.9, -1, 0), XYZ(-7.6, -2.5, 0), XYZ(-10.9, -4.8, 0)}), nullptr,
                        nullptr, /*periodic=*/false);
  double const length = spline.getParams().back();
  spline.boundCurve(part[0] * length, part[1] * length);
  CurveLoop line(/*open=*/true);
  // The loop gets a copy of its own, since the spline is a local object that can't be handed over.
  line.append(spline.copy().release());
  Owner<CurveLoop> const beside = dist == 0 ? nullptr : CurveLoop::createViaOffset(line, dist, up);
  // Points into one of the two loops, both of which last until the function returns.
  GCurve* const course = (beside ? *beside : line).first();
  course->setTag(1);
  return extrude(*CurveLoop::createViaThicken(course, width, up), 9);
}

// Each offset of a spline is approximated for itself, so that their sides agree but for a trace.
TEST(BooleanSolidsTest, PlasterLiesFlushOnAWallAlongASpline) {
  struct {
    char const* name;
    std::array<double, 2> wall, plaster;
    // From the middle of the wall to that of the plaster. The wall reaches 1 / 4 to each side and
    // the plaster is 1 / 12 thick, so at 1 / 4 + 1 / 24 = 7 / 24 it lies against the outside. At 5
    // / 24 its outer side agrees with the wall's, and the rest is inside the wall.
    double dist;
  } const cases[] = {
      {"on all of it", {0, 1}, {0, 1}, 7 / 24.},
      {"on a part", {0, 1}, {0.2, 0.7}, -7 / 24.},
      {"beyond its end", {0, 0.6}, {0, 1}, 7 / 24.},
      {"in its place", {0, 1}, {0, 1}, 5 / 24.},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    TaggedSolid wall = makeLayer(c.wall, 0, 0.5);
    TaggedSolid const plaster = makeLayer(c.plaster, c.dist, 1 / 12.);
    double volumes[2], sum;
    ASSERT_EQ(wall.m_geom->computeVolume(&volumes[0], /*allowOpen=*/false), ERR_SUCCESS);
    ASSERT_EQ(plaster.m_geom->computeVolume(&volumes[1], /*allowOpen=*/false), ERR_SUCCESS);
    ASSERT_EQ(run(wall, plaster, BtUnion), ERR_SUCCESS);
    EXPECT_TRUE(wall.m_geom->validate(GVT_SOLID));
    ASSERT_EQ(wall.m_geom->computeVolume(&sum, /*allowOpen=*/false), ERR_SUCCESS);
    // Plaster whose middle lies beyond the wall's side adds its whole volume; inside the wall it
    // adds nothing. The tolerance is narrow enough that a lost or doubled layer can't pass.
    EXPECT_NEAR(sum, volumes[0] + (std::abs(c.dist) > 0.25 ? volumes[1] : 0), 1e-6 * sum);
  }
}

// 30 feet long, along a line that is all but straight.
TaggedSolid makeStorey(double bottom, double height) {
  // The inner points are off the straight line by no more than 0.005 in 30, all at the height of
  // the bottom.
  GHermiteSpline line(makeArr({XYZ(0, 0, bottom), XYZ(7.5, 0.005, bottom), XYZ(15, 0.005, bottom),
                               XYZ(22.5, 0.005, bottom), XYZ(30, 0, bottom)}),
                      nullptr, nullptr, /*periodic=*/false);
  line.boundCurve(0, line.getParams().back());
  line.setTag(1);
  return extrude(*CurveLoop::createViaThicken(&line, 0.5, XYZ(0, 0, 1)), height);
}

// A cylinder 8 high over an ellipse with the half axes length and 1.5, so its volume is PI *
// length * 1.5 * 8 = 12 * PI * length. The outline is made of two halves, one on each side of the
// long axis.
TaggedSolid makeOval(double length) {
  CurveLoop outline(/*open=*/false);
  for (int i : {0, 1}) {
    double const half[] = {i * PI, (i + 1) * PI};
    outline.append(new GEllipse(XYZ(), length, 1.5, XYZ(1, 0, 0), XYZ(0, 1, 0), half, /*tag=*/i + 1));
  }
  return extrude(outline, 8);
}

// Half a foot thick, along 5.248471 feet of an ellipse.
TaggedSolid makeOvalWall() {
  // Angles of the ellipse's parameter, not distances along it.
  double const range[] = {0.5, 1};
  GEllipse course(XYZ(), 12, 9, XYZ(1, 0, 0), XYZ(0, 1, 0), range, /*tag=*/1);
  return extrude(*CurveLoop::createViaThicken(&course, 0.5, XYZ(0, 0, 1)), 8);
}

TEST(BooleanSolidsTest, BentSidesFollowOrTouchEachOther) {
  struct {
    char const* name;
    TaggedSolid first, second;
    double volume;
    // Comes last with a default, so that just the case that isn't a union has to name its type.
    BooleanType type = BtUnion;
  } cases[] = {
      {"a wall overlaps the one below it", makeStorey(0, 8), makeStorey(7, 4), 165},
      {"ovals of one width", makeOval(3), makeOval(3 + 1 / 12.), PI * 12 * (3 + 1 / 12.)},
      {"a column as thick as the wall it is cut out of", makeOvalWall(),
       makeSolid("cylinder 9.6 5.4 0 0 0 1 -1 1 0 0.25 8"), 4 * 5.248471 - PI / 2, BtDifference},
  };
  // The storeys overlap between 7 and 8 and reach from 0 to 11: 30 * 0.5 * 11 = 165. The longer
  // oval contains the shorter one, so it alone is left. The column stands on the wall's middle
  // line, as 9.6 = 12 * 0.8 and 5.4 = 9 * 0.6, and takes PI * 0.0625 * 8 = PI / 2. The table isn't
  // const, since the union is written into its first solids.
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    ASSERT_EQ(run(c.first, c.second, c.type), ERR_SUCCESS);
    EXPECT_TRUE(c.first.m_geom->validate(GVT_SOLID));
    double volume;
    ASSERT_EQ(c.first.m_geom->computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
    EXPECT_NEAR(volume, c.volume, 1e-5 * c.volume);
  }
}

TEST(BooleanSolidsTest, FacesKeepTheirTagsWhereFlushOnesLean) {
  for (BooleanType const type : {BtUnion, BtDifference, BtIntersect}) {
    // One set for the straight body and one for the leaning one, chosen by the flag. As sets they
    // ignore the order of the faces.
    std::set<int> tags[2];
    for (bool const lean : {false, true}) {
      TaggedSolid box = makeSolid("box 0 0 0 9 1 9");
      // Both variants have the same size and place. The leaning one is only 0.0001 out of line at
      // one end, on both of its long sides.
      TaggedSolid const other =
          makeSolid(lean ? "prism 0 0 4 4 line 3 0.0001 3 line 6 0 3 line 6 1 3 line 3 1.0001 3" : "box 3 0 3 6 1 7");
      ASSERT_EQ(run(box, other, type), ERR_SUCCESS);
      for (ConstActiveFaceIter it(box.m_geom.get()); !it.isDone(); it.increment())
        tags[lean].insert(it.data()->getTag());
    }
    EXPECT_EQ(tags[0], tags[1]);
  }
}

// It tapers 1 : 100 along a wall. Were its long side moved into the plane of that, the tip would slide away.
TEST(BooleanSolidsTest, AStripKeepsItsTip) {
  TaggedSolid strip = makeSolid("prism 0 0 0.25 3 line 0 0 0 line 1.4148 24.9599 0 line 1.1652 24.9741 0");
  ASSERT_EQ(run(strip,
                makeSolid("prism 0 0 1.2 4 line 1.1399 2.4394 -1 line 2.6961 29.8953 -1 line 1.6977 29.9519 -1 "
                          "line 0.1415 2.496 -1"),
                BtUnion),
            ERR_SUCCESS);
  // The tip stands at x = 0 and y = 0, and everything else has larger x and y, so it alone decides
  // these two minima. The -1 in z comes from the second body. A tip that slid along the wall would
  // move the minimum point by more than the tolerance.
  Outline box;
  ASSERT_EQ(strip.m_geom->computeBBoxes(&box, nullptr, nullptr, nullptr, /*keepEntries=*/false), ERR_SUCCESS);
  EXPECT_LT(vecDist(box.getMinimumPoint(), XYZ(0, 0, -1)), 1e-4);
}

// A dome meets the box in a circle that no edge crosses. The first try doesn't get that far: it fails at a strip that tapers to a
// point, leans, and is off by a trace, or at a block that is nearly flush.
TEST(BooleanSolidsTest, BodiesStayWhereAllTriesAreRefused) {
  for (char const* other :
       {"union prism -0.00015 -0.0001 2 3 line 0 1.99999 0 line 2 2 0 line 2 2.01 0 sphere 3 2.9 1 0 0 1 1 0 0 1",
        "union prism 0 1 0 4 line 0 2 0 line 2.5 2 0 line 2.5 2 2.0001 line 0 2 1.99999 sphere 3 "
        "2.9 1 0 0 1 1 0 0 1"}) {
    SCOPED_TRACE(other);
    TaggedSolid box = makeSolid("box 0 0 0 4 2 2");
    DbgReportCapture reports;
    EXPECT_EQ(run(box, makeSolid(other), BtUnion), ERR_FAILURE);
    // Neither message may appear, so the refusal must come about without them.
    EXPECT_EQ(reports.count("closed curve that no edge crosses") + reports.count("The result is invalid"), 0);
    // The box must be as it was, 4 by 2 by 2, even though several attempts may have been made on
    // it.
    expectSolid(*box.m_geom, {16, 40, 6, 12});
  }
}

// Boxes without their tops. The first ends within the other body, which can't be closed again. The second only touches it.
TEST(BooleanSolidsTest, OpenSecondOperands) {
  auto const makeShell = [](char const* box) {
    TaggedSolid shell = makeSolid(box);
    // The face with tag 0 is taken out altogether instead of being kept as inactive, so the shell
    // is really open.
    shell.m_geom->removeFace(shell.m_geom->getFaceWithTag(0), /*makeInactive=*/false);
    return shell;
  };
  TaggedSolid box = makeSolid("box 0 0 0 4 4 4");
  EXPECT_EQ(run(box, makeShell("box 2 2 -1 5 5 2"), BtDifference), ERR_FAILURE);
  // A refusal leaves the box whole, and the next operation starts from it.
  expectSolid(*box.m_geom, {64, 96, 6, 12});

  TaggedSolid const shell = makeShell("box 0 4 -1 5 5 9");
  // The shell is turned inside out and declared as inverted in the call, so it stands for all the
  // space outside it. It only touches the box at y = 4. Taking that space away leaves nothing of
  // the box.
  shell.m_geom->flipOrientation();
  EXPECT_EQ(booleanSolidsCopySecondOperand(box.m_geom.get(), shell.m_geom.get(), BtDifference, BooleanOptionsCopy(),
                                           /*bGeom0Inverted=*/false, /*bGeom1Inverted=*/true),
            ERR_SUCCESS);
  EXPECT_TRUE(geomIsEmpty(box.m_geom.get()));
}

// An element that was placed twice, but not quite. It may be refused.
TEST(BooleanSolidsTest, ConesThatAllButCoincideLoseNothing) {
  // Refusals are skipped, but at least one shift has to succeed, or the test would pass without
  // having checked anything.
  int numDone = 0;
  for (double const shift : {0.00001, 0.000014, 0.00002, 0.00003}) {
    std::ostringstream second;
    second << "cone " << shift << ' ' << shift << " 0 0 0 1 1 0 0 1 0 3";
    TaggedSolid cone = makeSolid("cone 0 0 0 0 0 1 1 0 0 1 0 3");
    if (run(cone, makeSolid(second.str()), BtUnion)) continue;
    ++numDone;
    // The union must measure like a single cone of radius 1 and height 3: volume PI * 3 / 3, and
    // an area of PI for the base and PI * hypot(1, 3) for the side. Losing either cone's surface
    // would show here.
    expectSolid(*cone.m_geom, {PI, PI + PI * std::hypot(1, 3), 4, 6});
  }
  EXPECT_GT(numDone, 0);
}

TEST(FindNearlyCoplanarFacesTest, PlanesThatWereMeantToBeOne) {
  Owner<Geometry> const box = makeBox();
  struct {
    double gap;
    // Planes that agree exactly aren't reported, and neither is a gap of 0.01. Only the narrow
    // range in between counts as nearly coplanar, to either side.
    bool isFound;
  } const cases[] = {{0, false}, {1e-6, true}, {-1e-6, true}, {0.01, false}};
  for (auto const& c : cases) {
    bool isFound;
    EXPECT_EQ(findNearlyCoplanarFaces(box.get(), makeBoxBetween({0.5, 0.5, 1 + c.gap}, {2, 2, 2}).get(), &isFound),
              ERR_SUCCESS);
    EXPECT_EQ(isFound, c.isFound) << c.gap;
  }
}

// Those of the first one keep them.
TEST(BooleanSolidsTest, FacesOfTheSecondOperandCanLoseTheirAttributes) {
  for (bool keepsAttributes : {true, false}) {
    TaggedSolid block = makeSolid("box -2 -2 -2 2 2 2"), drill = makeSolid("cylinder 0 0 -3 0 0 1 1 0 0 1 6");
    // The two styles mark where a face came from: 4 for the block, 5 for the drill.
    for (ActiveFaceIter it(block.m_geom.get()); !it.isDone(); it.increment()) it.data()->setRenderStyleId(ElementId(4));
    for (ActiveFaceIter it(drill.m_geom.get()); !it.isDone(); it.increment()) it.data()->setRenderStyleId(ElementId(5));
    BooleanOptionsCopy options;
    options.m_keepSecondOperandAttributes = keepsAttributes;
    ASSERT_EQ(run(block, drill, BtDifference, options), ERR_SUCCESS);
    expectSolid(*block.m_geom, {64 - 4 * PI, 96 + 6 * PI, 8, 18});
    std::map<int, int> numOfStyle;
    for (ActiveFaceIter it(block.m_geom.get()); !it.isDone(); it.increment())
      ++numOfStyle[it.data()->getRenderStyleId().m_id];
    // Six faces come from the block and two from the wall of the hole. Without attributes the
    // latter have the id -1.
    EXPECT_EQ(numOfStyle, (std::map<int, int>{{4, 6}, {keepsAttributes ? 5 : -1, 2}}));
    int numHidden = 0;  // the seams between the halves of the hole
    // The list holds inactive edges too, so they are filtered out by hand.
    for (int i = 0; i < block.m_geom->allEdgeCount(); ++i) {
      Edge const* const edge = block.m_geom->getEdgeList()[i];
      numHidden += edge->isActive() && edge->getVisibleType() == VT_HIDDEN;
    }
    // Checked only where the attributes are dropped; the other case makes no statement about
    // hidden edges.
    if (!keepsAttributes) EXPECT_EQ(numHidden, 2);
  }
}

TEST(BooleanSolidsTest, SolidsThatOnlyTouchHaveNothingInCommon) {
  struct {
    BooleanType type;
    // An inverted operand stands for the space outside it. The boxes share nothing but a face, so
    // intersecting with the outside of the second keeps all of the first, and subtracting that
    // outside keeps nothing.
    bool inverted[2];
    int numFaces;
    // False where the first box is kept as it is, even though the operation succeeds.
    bool isChanged;
  } const cases[] = {
      {BtDifference, {false, false}, 6, false},
      {BtIntersect, {false, false}, 0, true},
      {BtIntersect, {false, true}, 6, false},
      {BtDifference, {false, true}, 0, true},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(testing::Message() << c.type << c.inverted[0] << c.inverted[1]);
    TaggedSolid const first = makeSolid("box 0 0 0 1 1 1"), second = makeSolid("box 1 0 0 2 1 1");
    bool isChanged, isResultInverted;
    EXPECT_EQ(booleanSolidsCopySecondOperand(first.m_geom.get(), second.m_geom.get(), c.type, BooleanOptionsCopy(),
                                             c.inverted[0], c.inverted[1], nullptr, &isChanged, &isResultInverted),
              ERR_SUCCESS);
    EXPECT_EQ(first.m_geom->getNumActiveFaces(), c.numFaces);
    EXPECT_EQ(isChanged, c.isChanged);
    EXPECT_FALSE(isResultInverted);
  }
}

TEST(BooleanSolidsTest, BadRequestsChangeNothing) {
  TaggedSolid const solid = makeSolid("box 0 0 0 1 1 1"), other = makeSolid("box 0 0 0 1 1 2");
  // faceKey can be left out; just the request on the geometry from makeBox gives another one.
  auto const combine = [&](Geometry* first, Geometry const* second, BooleanType type, int faceKey = 5) {
    BooleanOptionsCopy options;
    options.m_faceKey0 = faceKey;
    return booleanSolidsCopySecondOperand(first, second, type, options, /*bGeom0Inverted=*/false,
                                          /*bGeom1Inverted=*/false);
  };
  EXPECT_EQ(combine(nullptr, other.m_geom.get(), BtUnion), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(combine(solid.m_geom.get(), nullptr, BtUnion), ERR_BAD_ARGUMENTS);
  // One past the three known types. The value must be turned down instead of being treated as one
  // of them.
  EXPECT_EQ(combine(solid.m_geom.get(), other.m_geom.get(), static_cast<BooleanType>(3)), ERR_BAD_ARGUMENTS);
  Owner<Geometry> const untagged = makeBox();
  // Here the operands are proper bodies, and the code is ERR_FAILURE rather than
  // ERR_BAD_ARGUMENTS.
  EXPECT_EQ(combine(untagged.get(), other.m_geom.get(), BtDifference, /*faceKey=*/7), ERR_FAILURE);
  // One geometry as both operands: it would have to receive the result and be emptied at the same
  // time.
  EXPECT_EQ(booleanSolidsAbsorbSecondOperand(solid.m_geom.get(), solid.m_geom.get(), BtUnion, BooleanOptionsAbsorb(),
                                             /*bGeom0Inverted=*/false, /*bGeom1Inverted=*/false),
            ERR_BAD_ARGUMENTS);
  // Looked at after all the requests, so that a change by any one of them would be noticed.
  expectSolid(*solid.m_geom, {1, 6, 6, 12});
  EXPECT_EQ(untagged->getNumActiveFaces(), 6);
}

}
