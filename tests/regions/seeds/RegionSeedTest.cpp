/*
 * Checks the container that groups curves into loops and loops into regions: filling it by hand,
 * copying, swapping and storing it, and filling it with sections of solids and faces at a given
 * height. Regions, loops and curves are read back by index. The seed takes over what the acquire
 * calls are given, while a loop from getSeedCurveLoop belongs to the caller.
 */
#include "regions/seeds/RegionSeed.h"

#include <gtest/gtest.h>

#include <set>

#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "pictor/curves/analytic/GLine.h"
#include "regions/loops/SampleLoops.h"
#include "topology/SampleSolids.h"

namespace {

// Tag 5 and style 9 mark the line: in the seed the tag must survive, while the style must become
// -1.
GLine* makeLine(XYZ const& from, XYZ const& to) {
  GLine* const line = new GLine(from, to, 5);
  line->setGStyleId(ElementId(9));
  return line;
}

TEST(RegionSeedTest, CurvesAreGroupedIntoLoopsAndRegions) {
  RegionSeed seed(2e-9, 1);
  EXPECT_TRUE(seed.isValid());
  EXPECT_TRUE(seed.isBubble());
  OwnerArr<CurveLoop> loops;
  loops.append(makeLoop({{0, 0}, {0, 3}, {3, 0}}));
  loops.append(new CurveLoop);  // left with the caller
  loops.append(makeLoop({{1, 1}, {2, 1}, {1, 2}}));
  seed.acquireRegion(loops, /*validate=*/true);
  // A loop that was taken leaves null in the caller's array, so it isn't freed twice.
  EXPECT_TRUE(!loops[0] && loops[1] && !loops[2]);
  seed.acquireCurve(makeLine({0, 0, 0}, {1, 0, 0}), /*opensRegion=*/true, /*validate=*/true);

  std::vector<uint8_t> stored;
  ASSERT_EQ(storeObject(&seed, RegionSeed::s_GetARunTimeClass(), &stored), ERR_SUCCESS);
  void* loaded = nullptr;
  ASSERT_EQ(loadObject(stored, RegionSeed::s_GetARunTimeClass(), &loaded), ERR_SUCCESS);
  Owner<RegionSeed> const copy(static_cast<RegionSeed*>(loaded));
  RegionSeed swapped;
  // The loaded content moves into swapped, and copy gets the empty content in return.
  swapped.swap(*copy);
  EXPECT_EQ(copy->numRegions(), 0);
  for (RegionSeed const& each : {RegionSeed(seed), RegionSeed(swapped)}) {
    ASSERT_EQ(each.numRegions(), 2);
    EXPECT_EQ(each.numCurveLoops(0), 2);
    EXPECT_EQ(each.numCurveLoops(1), 1);
    EXPECT_EQ(each.numCurveLoops(2), 0);
    // The two triangles have the indices 0 to 5, so 6 is the line.
    EXPECT_EQ(each.getSeedCurveByIndex(6)->getGStyleId(), -1);
    Owner<CurveLoop> const triangle(each.getSeedCurveLoop(0, 1)), line(each.getSeedCurveLoop(1, 0));
    ASSERT_TRUE(triangle && line);
    EXPECT_FALSE(triangle->isOpen());
    EXPECT_TRUE(line->isOpen());
    EXPECT_EQ(line->first()->getTag(), 5);
    EXPECT_EQ(each.getSeedCurveLoop(0, 2), nullptr);
  }
}

TEST(RegionSeedTest, WhatIsInvalidEmptiesTheSeed) {
  DbgReportCapture reports;
  RegionSeed seed;
  // The curve opens no region and there is none it could join, which makes the seed invalid.
  seed.acquireCurve(makeLine({0, 0, 0}, {1, 0, 0}), /*opensRegion=*/false, /*validate=*/true);
  EXPECT_EQ(reports.count("Invalid RegionSeed"), 1);
  EXPECT_EQ(seed.getSeedCurveByIndex(0), nullptr);

  GLine const slanted(XYZ(0, 0, 0), XYZ(4, 0, 3));
  double const half[2] = {0, 0.5}, nothing[2] = {0.5, 0.5}, descending[2] = {1, 0};
  EXPECT_EQ(seed.addSeedFromCurve(&slanted, nullptr, 7), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(seed.addSeedFromCurve(&slanted, nothing, 7), ERR_FAILURE);
  EXPECT_EQ(seed.addSeedFromCurve(&slanted, descending, 7), ERR_FAILURE);
  // The bounds are fractions of the curve and must ascend; the last argument is the height. Half
  // of the line ends at (2, 0, 1.5), which is then set to z = 7.
  ASSERT_EQ(seed.addSeedFromCurve(&slanted, half, 7), ERR_SUCCESS);
  ASSERT_EQ(seed.numRegions(), 1);
  XYZ end;
  seed.getSeedCurveByIndex(0)->getEnd(1, end);
  EXPECT_TRUE(almostEqual(end, XYZ(2, 0, 7)));
}

TEST(RegionSeedTest, SectionsOfSolidsAndFaces) {
  Owner<Geometry> const box = makeBox({2, 3, 1}), high = makeBoxBetween({0, 0, 5}, {1, 1, 6});
  Owner<Geometry> const cylinder = makeCylinder();
  Arr<Geometry const*> solids;
  for (Geometry const* solid : {box.get(), high.get(), cylinder.get()}) solids.append(solid);
  Trf lift;
  lift.t[2] = 10;
  for (Trf const* trf : {static_cast<Trf const*>(nullptr), static_cast<Trf const*>(&lift)}) {
    // The plane cuts the box and the cylinder but passes below the high box, which begins at 5, or
    // at 15 when lifted.
    double const height = trf ? 10.5 : 0.5;
    RegionSeed seed;
    ASSERT_EQ(RegionSeed::makeSeedsFromSolid(solids, trf, height, seed), ERR_SUCCESS);
    ASSERT_EQ(seed.numRegions(), 2);
    Owner<CurveLoop> const rectangle(seed.getSeedCurveLoop(0, 0));
    ASSERT_TRUE(rectangle);
    EXPECT_NEAR(getClockwiseArea(*rectangle, XYZ(0, 0, 1)), 6, 1e-6);
    std::set<int> tags;
    for (int tag : rectangle->getTags()) tags.insert(tag);
    EXPECT_EQ(tags, (std::set<int>{3, 4, 5, 6}));  // the sides
    XYZ start;
    rectangle->first()->getEnd(0, start);
    EXPECT_NEAR(start.z, height, 1e-9);
    Owner<CurveLoop> const circle(seed.getSeedCurveLoop(1, 0));
    ASSERT_TRUE(circle);
    EXPECT_FALSE(circle->isCCW(XYZ(0, 0, 1), TessEpsCntrl()));

    Arr<Face const*> faces;
    for (int i = 0; i < 6; ++i) faces.append(getFace(*box, i));
    // The seed still holds two regions, which this call replaces. The plane meets only the four
    // sides of the box, hence four curves.
    ASSERT_EQ(RegionSeed::makeSeedsFromFaces(faces, trf, height, 0.5, 2, seed), ERR_SUCCESS);
    EXPECT_EQ(seed.numRegions(), 1);
    EXPECT_EQ(seed.getAllCurves().size(), 4);
    EXPECT_TRUE(seed.isBubble());
  }
}

}
