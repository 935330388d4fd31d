/*
 * Checks RegionMaker on shapes whose united area can be worked out by hand, from plain rectangles
 * to sides that miss each other by less than the tolerance. Fixture holds a maker and the counter
 * that runs through its additions; regions and bubbles are added first, then resolved, and the
 * areas come back in the order of the maker's regions. A maker can take more shapes after
 * resolving and be resolved again. Tests that expect a failure call resolveRegions on the maker
 * itself, because Fixture::resolve demands success and an empty list of failed elements. Many
 * tests repeat on several planes, which must not change the outcome.
 */
#include "regions/maker/RegionMaker.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "regions/loops/SampleLoops.h"
#include "regions/maker/EnvelopeMgr.h"
#include "regions/maker/RegionMakerForCurveLoops.h"

namespace {

HostOrLinkElementId makeElement(int id) { return HostOrLinkElementId(ElementId(-1), ElementId(id)); }

// The maker keeps its regions between calls, so a test can add, resolve, add more and resolve
// again.
struct Fixture {
  explicit Fixture(Plane const& plane = Plane()) : maker(plane) {}

  // Loops as they run on a plane whose normal is x cross y.
  Err add(std::vector<std::vector<UV>> loops, int element) {
    Plane const& plane = maker.getPlane();
    OwnerArr<CurveLoop> owned;
    for (std::vector<UV>& corners : loops) {
      // On a mirrored plane x cross y points against the normal, and corners that are clockwise in
      // (u, v) would run counterclockwise about that normal. Turning them around keeps outlines
      // outlines and holes holes.
      if (vecVolume(plane.getXDir(), plane.getYDir(), plane.getNorm()) < 0)
        std::reverse(corners.begin(), corners.end());
      owned.append(makeLoop(corners, plane));
    }
    return maker.addRegion(owned, makeElement(element), /*keepCurveTypes=*/false, counter);
  }
  void addRectangle(UV const& low, UV const& high, int element = 1) {
    EXPECT_EQ(add({makeOutline(low, high)}, element), ERR_SUCCESS);
  }

  // The areas are listed by region index, so expectations depend on the order in which the maker
  // keeps its regions. Each region must also be valid, with its loops in order.
  std::vector<double> resolve() {
    EXPECT_EQ(maker.resolveRegions(), ERR_SUCCESS);
    EXPECT_TRUE(maker.getFailedBoundaryElems().empty());
    std::vector<double> areas;
    for (int i = 0; i < maker.numRegions(); ++i) {
      EXPECT_TRUE(maker.getLoopRegion(i)->isValid());
      areas.push_back(getArea(*maker.getLoopRegion(i)));
    }
    return areas;
  }
  int numLoops(int region) const { return maker.getLoopRegion(region)->numLoops(); }

  RegionMaker maker;
  int counter = 0;
};

// The sizes are asserted first, as the loop would otherwise read past the shorter list.
void expectNear(std::vector<double> const& values, std::vector<double> const& expected) {
  ASSERT_EQ(values.size(), expected.size());
  for (size_t i = 0; i < values.size(); ++i) EXPECT_NEAR(values[i], expected[i], 1e-6);
}

// Level, turned about z, looking down, mirrored, tilted.
std::vector<Plane> makePlanes() {
  // Makes (h, h, 0) a unit vector at 45 degrees.
  double const h = std::sqrt(0.5);
  XYZ const x(1, 0, 0), y(0, 1, 0), z(0, 0, 1), origin(3, -2, 5);
  // The fourth plane is the mirrored one: its x cross y is z while its normal is -z. Except for
  // the first, the planes also lie away from the origin.
  return {Plane(), Plane(XYZ(h, h, 0), XYZ(-h, h, 0), z, origin), Plane(-z, origin), Plane(x, y, -z, origin),
          Plane(XYZ(1, 2, 3), origin)};
}

TEST(RegionMakerTest, OverlappingRegionsBecomeOne) {
  for (Plane const& plane : makePlanes()) {
    Fixture rooms(plane);
    rooms.addRectangle({0, 0}, {2, 2}, 7);
    rooms.addRectangle({1, 1}, {3, 3}, 5);
    // Two squares of 4 that share a square of 1: 4 + 4 - 1 = 7.
    expectNear(rooms.resolve(), {7});
    ASSERT_EQ(rooms.numLoops(0), 1);
    CurveLoop const& loop = *rooms.maker.getLoopRegion(0)->getLoop(0);
    // The outline has corners at (0, 0), (0, 2), (1, 2), (1, 3), (3, 3), (3, 1), (2, 1) and (2,
    // 0). Two sides of each square stay whole and two are cut where they cross, which leaves four
    // curves from either element.
    EXPECT_EQ(loop.numCurves(), 8);
    int numFrom7 = 0;
    for (Owner<GCurve> const& curve : loop.getCurves()) {
      RegionCurveType type;
      HostOrLinkElementId elemId;
      // A curve's tag is the key to where it came from. Null stands for an answer that isn't
      // wanted, and 0 is the result on success.
      ASSERT_EQ(rooms.maker.getRegionCurveData(curve->getTag(), nullptr, &type, nullptr, &elemId, nullptr, nullptr), 0);
      EXPECT_EQ(type, RCT_RIGHT_SIDE);
      numFrom7 += elemId == makeElement(7);
    }
    EXPECT_EQ(numFrom7, 4);
  }
}

TEST(RegionMakerTest, RegionsThatTouch) {
  // One area and one number of loops per expected region. The frame is made of four strips of 3
  // that share four corners of 1, 12 - 4 = 8, and its second loop is the hole in the middle.
  struct {
    std::vector<std::pair<UV, UV>> rectangles;
    std::vector<double> areas;
    std::vector<int> numLoops;
  } const cases[] = {
      {{{{0, 0}, {1, 1}}, {{1, 0}, {2, 1}}}, {2}, {1}},                                      // side by side
      {{{{0, 0}, {2, 2}}, {{0, 0}, {1, 1}}}, {4}, {1}},                                      // in a corner
      {{{{0, 0}, {2, 2}}, {{0, 0}, {2, 2}}}, {4}, {1}},                                      // the same twice
      {{{{0, 0}, {4, 4}}, {{1, 1}, {2, 2}}}, {16}, {1}},                                     // inside
      {{{{0, 0}, {1, 1}}, {{2, 0}, {3, 1}}}, {1, 1}, {1, 1}},                                // apart
      {{{{0, 0}, {3, 1}}, {{0, 2}, {3, 3}}, {{0, 0}, {1, 3}}, {{2, 0}, {3, 3}}}, {8}, {2}},  // a frame
  };
  for (auto const& test : cases) {
    for (Plane const& plane : makePlanes()) {
      SCOPED_TRACE(&test - cases);
      Fixture rooms(plane);
      // The counter has moved on after each rectangle, so passing it as the element gives the
      // rectangles different ones.
      for (auto const& [low, high] : test.rectangles) rooms.addRectangle(low, high, rooms.counter);
      expectNear(rooms.resolve(), test.areas);
      for (size_t i = 0; i < test.numLoops.size(); ++i) EXPECT_EQ(rooms.numLoops(i), test.numLoops[i]);
    }
  }
}

// The outcome must not depend on the side from which the plane is seen.
TEST(RegionMakerTest, SquaresThatMeetInAPoint) {
  std::vector<int> numLoops;
  for (Plane const& plane : makePlanes()) {
    Fixture rooms(plane);
    // The squares start at -1, 0, 2 and 3 and are 2 wide. The first two overlap, the last two
    // overlap, and the pairs touch just at (2, 2). That makes 16 - 1 - 1 = 14.
    for (int low : {-1, 0, 2, 3}) rooms.addRectangle(UV(low, low), UV(low + 2, low + 2), low + 2);
    std::vector<double> const areas = rooms.resolve();
    EXPECT_NEAR(std::accumulate(areas.begin(), areas.end(), 0.0), 14, 1e-6);
    std::vector<int> counts;
    for (int i = 0; i < rooms.maker.numRegions(); ++i) counts.push_back(rooms.numLoops(i));
    // Whether the pairs become one region or two is left open. The first plane sets the pattern
    // and the others have to match it.
    if (numLoops.empty()) numLoops = counts;
    EXPECT_EQ(counts, numLoops);
  }
}

TEST(RegionMakerTest, RoomBetweenWalls) {
  for (Plane const& plane : makePlanes()) {
    Fixture rooms(plane);
    // The centre lines of four walls, each 10 long and 0.2 thick.
    Owner<CurveLoop> const walls = makeLoop({{0, 0}, {10, 0}, {10, 10}, {0, 10}}, plane);
    ASSERT_EQ(rooms.maker.addBubble(*walls, 0.1, makeElement(3), rooms.counter), ERR_SUCCESS);
    rooms.addRectangle({4, 1}, {6, 3});
    // Four walls and four sides of the rectangle have been counted.
    EXPECT_EQ(rooms.counter, 8);
    // The walls end square at their corners and are not extended. Four times 10 * 0.2 is 8, less
    // four overlaps of 0.1 * 0.1 makes 7.96. For the same reason the outline holds 10.2 * 10.2 - 4
    // * 0.01 = 104.
    expectNear(rooms.resolve(), {7.96, 4});
    ASSERT_EQ(rooms.numLoops(0), 2);
    EXPECT_NEAR(getClockwiseArea(*rooms.maker.getLoopRegion(0)->getLoop(0), plane.getNorm()), 104, 1e-6);

    auto const classify = [&](UV const& uv) {
      XYZ pnt;
      plane.evaluate(uv, pnt);
      PntWithinState state;
      EXPECT_EQ(rooms.maker.getLoopRegion(0)->pntxyzWithinRegion(pnt, 0.001, state), ERR_SUCCESS);
      return state;
    };
    // The middle of the room lies in the hole of the wall region, while the centre line of a wall
    // lies within it.
    EXPECT_EQ(classify({5, 5}), PNT_OUTSIDE);
    EXPECT_EQ(classify({5, 0}), PNT_INSIDE);
    EXPECT_EQ(classify({5, 0.1}), PNT_ON_BOUNDARY);

    // Added to regions that are already resolved, which must stay as they are.
    rooms.addRectangle({4, 6}, {6, 8});
    expectNear(rooms.resolve(), {7.96, 4, 4});
  }
}

// From angle to angle about a centre, clockwise when the first one is the greater.
GCurve* makeArc(UV const& centre, double radius, double from, double to) {
  // An arc takes its range in ascending order, so the direction has to be given by flipping it
  // afterwards. From PI to 0 it runs over the top, from left to right.
  double const range[2] = {std::min(from, to), std::max(from, to)};
  GArc* const arc = new GArc(XYZ(centre.u, centre.v, 0), radius, XYZ(1, 0, 0), XYZ(0, 1, 0), range);
  if (from > to) arc->flip();
  return arc;
}

// The half to the left of its straight side, which runs through the centre at that angle.
void addHalfDisc(Fixture& rooms, UV const& centre, double radius, double angle, int element = 1) {
  OwnerArr<CurveLoop> loops;
  loops.append(new CurveLoop(/*open=*/false));
  // Clockwise from angle + PI to angle, so it passes angle + PI / 2. Angle 0 gives the upper half,
  // -PI / 2 the right one, PI the lower one.
  loops[0]->append(makeArc(centre, radius, angle + PI, angle));
  XYZ ends[2];
  // Taking the line's ends from the arc closes the loop without a gap.
  loops[0]->first()->getEnds(ends[0], ends[1]);
  loops[0]->append(new GLine(ends[1], ends[0]));
  ASSERT_EQ(rooms.maker.addRegion(loops, makeElement(element), /*keepCurveTypes=*/false, rooms.counter), ERR_SUCCESS);
}

TEST(RegionMakerTest, DiscsAndRoundWalls) {
  Fixture discs;
  for (double u : {0.0, 1.0}) {
    OwnerArr<CurveLoop> loops;
    loops.append(new CurveLoop(/*open=*/false));
    // The upper half and then the lower one, both clockwise, make up the outline of a disc.
    loops[0]->append(makeArc({u, 0}, 1, PI, 0));
    loops[0]->append(makeArc({u, 0}, 1, TWO_PI, PI));
    ASSERT_EQ(discs.maker.addRegion(loops, makeElement(1), /*keepCurveTypes=*/false, discs.counter), ERR_SUCCESS);
  }
  // What two unit discs have in common when their centres are 1 apart, about 1.228. The union is
  // both discs less one lens.
  double const lens = TWO_PI / 3 - std::sqrt(3) / 2;
  std::vector<double> const areas = discs.resolve();
  ASSERT_EQ(areas.size(), 1);
  EXPECT_NEAR(areas[0], TWO_PI - lens, 1e-4);

  // Half a disc of radius 5 behind a straight wall.
  Fixture room;
  CurveLoop walls(/*open=*/false);
  walls.append(new GLine(XYZ(-5, 0, 0), XYZ(5, 0, 0)));
  walls.append(makeArc({0, 0}, 5, 0, PI));
  ASSERT_EQ(room.maker.addBubble(walls, 0.5, makeElement(1), room.counter), ERR_SUCCESS);
  ASSERT_EQ(room.resolve().size(), 1);
  ASSERT_EQ(room.numLoops(0), 2);
  double const half = std::asin(0.5 / 4.5);  // the arc's inner side above the straight wall
  // The part of a disc of radius 4.5 that lies above y = 0.5, since the wall takes 0.5 from the
  // radius and from below. It comes to about 27.3. Loop 1 is the hole, hence the minus sign before
  // its clockwise area.
  double const inside = 4.5 * 4.5 * (PI / 2 - half - std::sin(2 * half) / 2);
  EXPECT_NEAR(-getClockwiseArea(*room.maker.getLoopRegion(0)->getLoop(1), XYZ(0, 0, 1)), inside, 1e-3);
}

// Waves through heights at 0, 1, 2, ..., level at each.
GCurve* makeWave(std::vector<double> const& heights) {
  Arr<XYZ> pnts, tangents;
  Arr<double> params;
  for (size_t i = 0; i < heights.size(); ++i) {
    pnts.append(XYZ(i, heights[i], 0));
    tangents.append(XYZ(1, 0, 0));
    params.append(i);
  }
  return new GHermiteSpline(pnts, tangents, params, /*periodic=*/false);
}

// Where the inner side of a bubble would pass the centre of curvature, it ends there.
TEST(RegionMakerTest, BubblesWiderThanTheirCurve) {
  for (bool const isClockwise : {false, true}) {
    Fixture rooms;
    CurveLoop arc;
    arc.append(isClockwise ? makeArc({0, 0}, 0.5, PI, 0) : makeArc({0, 0}, 0.5, 0, PI));
    ASSERT_EQ(rooms.maker.addBubble(arc, 1, makeElement(1), rooms.counter), ERR_SUCCESS);
    std::vector<double> const areas = rooms.resolve();
    ASSERT_EQ(areas.size(), 1);
    // Half a disc with the outer radius 0.5 + 1. The inner side would have the radius 0.5 - 1,
    // below zero, so the bubble is filled up to the centre. The direction of the arc makes no
    // difference.
    EXPECT_NEAR(areas[0], 1.5 * 1.5 * PI / 2, 1e-3);
  }
}

TEST(RegionMakerTest, OffsetsDecideWhoseCurveStays) {
  for (bool const hasOffsets : {false, true}) {
    Fixture rooms;
    rooms.addRectangle({0, 0}, {2, 2}, 5);
    rooms.addRectangle({0, 0}, {2, 2}, 7);
    // Both rectangles have the same sides, so one element's curves have to give way. Without
    // offsets those of 5 stay, which is both the first one added and the lower id; with offsets
    // those of 7 stay, whose offset is smaller.
    if (hasOffsets) {
      rooms.maker.setElemOffset(makeElement(5), 0, 0.2);
      rooms.maker.setElemOffset(makeElement(7), 0, 0.1);
    }
    expectNear(rooms.resolve(), {4});
    for (Owner<GCurve> const& curve : rooms.maker.getLoopRegion(0)->getLoop(0)->getCurves()) {
      HostOrLinkElementId elemId;
      ASSERT_EQ(rooms.maker.getRegionCurveData(curve->getTag(), nullptr, nullptr, nullptr, &elemId, nullptr, nullptr),
                0);
      EXPECT_TRUE(elemId == makeElement(hasOffsets ? 7 : 5));
    }
  }
}

TEST(RegionMakerTest, CurvesAreShiftedOntoThePlane) {
  DbgReportCapture reports;
  RegionMaker const maker(/*elevation=*/2, /*validateRegions=*/true);
  // Half a turn, so the middle of the level arc is at (1, 2, 5) and should end up at the elevation
  // of 2 with its tag kept.
  double const half[2] = {0, PI};
  GArc const level(XYZ(1, 1, 5), 1, XYZ(1, 0, 0), XYZ(0, 1, 0), half, 7);
  GArc const upright(XYZ(1, 1, 5), 1, XYZ(1, 0, 0), XYZ(0, 0, 1), half, 7);
  GLine const vertical(XYZ(0, 0, 0), XYZ(0, 0, 1));
  Owner<GCurve> const shifted(maker.shiftCurveToPlane(&level));
  ASSERT_TRUE(shifted);
  XYZ middle;
  shifted->evaluate(/*normalized=*/true, 0.5, middle);
  EXPECT_TRUE(almostEqual(middle, XYZ(1, 2, 2)));
  EXPECT_EQ(shifted->getTag(), 7);
  // Neither the upright arc nor the vertical line can be shifted into a level plane. Both give
  // null and a report.
  EXPECT_EQ(maker.shiftCurveToPlane(&upright), nullptr);
  EXPECT_EQ(maker.shiftCurveToPlane(&vertical), nullptr);
  EXPECT_EQ(reports.count("Planar curve is on tilted plane."), 2);
}

TEST(RegionMakerTest, LoopsWithoutElementsAreUnited) {
  RegionMakerForCurveLoops maker{Plane()};
  int lastCounter;
  for (double low : {0.0, 1.0}) {
    OwnerArr<CurveLoop> loops;
    loops.append(makeLoop(makeOutline({low, low}, {low + 2, low + 2})));
    ASSERT_EQ(maker.addRegion(loops, &lastCounter), ERR_SUCCESS);
    // Four curves were added both times, so the value does not run on from one region to the next
    // as the counter in Fixture does.
    EXPECT_EQ(lastCounter, 3);
  }
  ASSERT_EQ(maker.resolveRegions(), ERR_SUCCESS);
  ASSERT_EQ(maker.numRegions(), 1);
  EXPECT_NEAR(getArea(*maker.getLoopRegion(0)), 7, 1e-6);
  // Both getters give the same region, and an index past the last one gives null.
  EXPECT_EQ(maker.getLoopRegionFW(0), maker.getLoopRegion(0));
  EXPECT_EQ(maker.getLoopRegionFW(1), nullptr);

  RegionMakerForCurveLoops const taken = std::move(maker);
  EXPECT_EQ(taken.numRegions(), 1);
  DbgReportCapture reports;
  // The regions went to the other maker. The one moved from is left unset and has to refuse with a
  // report.
  EXPECT_EQ(maker.resolveRegions(), ERR_FAILURE);
  EXPECT_EQ(reports.count("Should not be called upon unset maker"), 1);
}

TEST(RegionMakerTest, DumpsAndStartsAnew) {
  Fixture rooms;
  CurveLoop wall;
  wall.append(new GLine(XYZ(0, 0, 0), XYZ(4, 0, 0)));
  ASSERT_EQ(rooms.maker.addBubble(wall, 0.5, makeElement(1), rooms.counter), ERR_SUCCESS);
  rooms.addRectangle({1, 0}, {2, 3});
  AString text;
  {
    ADumpContext context(&text);
    rooms.maker.dump(context);
  }
  // The lines are searched for one by one, so their order in the dump isn't checked.
  for (char const* const line :
       {"RegionMaker : with 2 regions, planeNorm=<0.000000 0.000000 1.000000>\n", "   region 1/2 :\n",
        "            LoopRegionRec : new=1, idx=0, allCurvesWereMadeOfSeeds=1\n", "               1 seed curvs\n",
        "                              loop 0/1 - 4 curves, ccw=0\n", "               inner envelope is missing\n"})
    EXPECT_NE(std::string(text.c_str()).find(line), std::string::npos) << line << text.c_str();

  // The wall and the rectangle must be gone, or they would add to the area of 1.
  rooms.maker.resetInternals();
  rooms.addRectangle({0, 0}, {1, 1});
  expectNear(rooms.resolve(), {1});
}

TEST(EnvelopeMgrTest, BoxesOfOneFrameAreCompared) {
  // The first two planes are equal but separate objects, so managers have to compare what the
  // planes are and not where they are stored. The third one is parallel to them and 1 higher.
  Plane const plane, same, above(XYZ(0, 0, 1), XYZ(0, 0, 1));
  GLine const line(XYZ(0, 0, 0), XYZ(1, 0, 0)), far(XYZ(0, 2, 0), XYZ(1, 2, 0));
  DbgReportCapture reports;
  EnvelopeMgr envelopes(&above), others(&same), world(nullptr);
  // Before the first check the plane can still be replaced. After the checks below, null is
  // accepted but a different plane is refused.
  EXPECT_EQ(envelopes.setPlane(&plane), ERR_SUCCESS);
  EXPECT_FALSE(envelopes.curvesMayInterfere(&line, &far, nullptr));
  EXPECT_FALSE(envelopes.curvesMayInterfere(&line, &far, &others));
  EXPECT_FALSE(envelopes.curvesMayInterfere(&line, &far, &world));
  EXPECT_EQ(reports.get().size(), 0);
  EXPECT_EQ(envelopes.setPlane(nullptr), ERR_SUCCESS);
  EXPECT_EQ(envelopes.setPlane(&above), ERR_FAILURE);
  EnvelopeMgr raised(&above);
  // The lines are 2 apart and were told apart above. When the managers' planes don't fit together
  // the answer is true, so that no possible crossing is ruled out.
  EXPECT_TRUE(envelopes.curvesMayInterfere(&line, &far, &raised));
  EXPECT_EQ(reports.count("Check upon managers with incompatible planes"), 1);
}

// The waves have their first half in common and cross in the second one.
TEST(RegionMakerTest, CurvesThatRunTogetherAndCrossElsewhere) {
  for (int first : {0, 1}) {
    Fixture rooms;
    for (int k : {first, 1 - first}) {
      // Up to x = 2 both waves are the same. Then one goes from 1 over 2 to 0 and the other from 1
      // over 1 to 3, so they cross once, at height 1.5 between 3 and 4. Adding them in either
      // order must give the same area.
      Owner<GCurve> const wave(makeWave(k ? std::vector<double>{1, 2, 1, 2, 0} : std::vector<double>{1, 2, 1, 1, 3}));
      double const range[2] = {0, 4};
      wave->boundCurve(range);
      OwnerArr<CurveLoop> loops;
      loops.append(new CurveLoop(/*open=*/false));
      XYZ ends[2];
      wave->getEnds(ends[0], ends[1]);
      XYZ const left(0, -1, 0), right(4, -1, 0);
      // Up on the left, along the wave, down on the right and back along y = -1, which is
      // clockwise.
      loops[0]->append(new GLine(left, ends[0]));
      loops[0]->append(wave->copy().release());
      loops[0]->append(new GLine(ends[1], right));
      loops[0]->append(new GLine(right, left));
      ASSERT_EQ(rooms.maker.addRegion(loops, makeElement(k), /*keepCurveTypes=*/false, rooms.counter), ERR_SUCCESS);
    }
    std::vector<double> const areas = rooms.resolve();
    ASSERT_EQ(areas.size(), 1);
    EXPECT_EQ(rooms.numLoops(0), 1);
    double upper = 0;
    Owner<GCurve> const waves[2] = {Owner<GCurve>(makeWave({1, 2, 1, 1, 3})), Owner<GCurve>(makeWave({1, 2, 1, 2, 0}))};
    for (int i = 0; i < 4000; ++i) {
      XYZ a, b;
      // Samples the middle of each step of 1 / 1000. The union reaches from y = -1 up to the
      // higher wave, hence the + 1.
      waves[0]->evaluate(false, (i + 0.5) / 1000, a);
      waves[1]->evaluate(false, (i + 0.5) / 1000, b);
      upper += (std::max(a.y, b.y) + 1) / 1000;
    }
    EXPECT_NEAR(areas[0], upper, 1e-4);
  }
}

// Corners that miss each other by less than the tolerance unite the regions, though not their outlines.
TEST(RegionMakerTest, CornersThatNearlyMeet) {
  Fixture rooms;
  ASSERT_EQ(rooms.add({{{5.999993, 0.999999}, {1.999992, 6.00001}, {5.000002, 5.999999}}}, 3), ERR_SUCCESS);
  ASSERT_EQ(rooms.add({{{5.999995, 1.000008}, {3.000008, 3.000009}, {4.999994, 2.000004}}}, 3), ERR_SUCCESS);
  std::vector<double> const areas = rooms.resolve();
  // The triangles measure 7.5 and 0.5 and share no area, they just come within 1e-5 of each other
  // at (6, 1). The sum is compared because the number of outlines isn't fixed.
  EXPECT_NEAR(std::accumulate(areas.begin(), areas.end(), 0.0), 8, 1e-3);

  // A hole stays with its outline.
  Fixture withHole;
  ASSERT_EQ(withHole.add({{{5.999993, 0.999999}, {1.999992, 6.00001}, {5.000002, 5.999999}},
                          {{4, 5}, {4.5, 5}, {4.5, 5.5}, {4, 5.5}}},
                         3),
            ERR_SUCCESS);
  ASSERT_EQ(withHole.add({{{5.999995, 1.000008}, {3.000008, 3.000009}, {4.999994, 2.000004}}}, 3), ERR_SUCCESS);
  std::vector<double> const areasWithHole = withHole.resolve();
  // The hole is 0.5 by 0.5, so 8 - 0.25 = 7.75.
  EXPECT_NEAR(std::accumulate(areasWithHole.begin(), areasWithHole.end(), 0.0), 7.75, 1e-3);
}

// A line and an arc that slip through a gap of the loop, narrower than the tolerance, still cross there.
TEST(RegionMakerTest, GapsAtCorners) {
  Fixture rooms;
  auto const addWithGap = [&](std::vector<XYZ> const& corners, XYZ const& lastEnd) {
    OwnerArr<CurveLoop> loops;
    loops.append(new CurveLoop(/*open=*/false));
    for (size_t i = 0; i < corners.size(); ++i)
      loops[0]->append(new GLine(corners[i], i + 1 < corners.size() ? corners[i + 1] : lastEnd));
    ASSERT_EQ(rooms.maker.addRegion(loops, makeElement(1), /*keepCurveTypes=*/false, rooms.counter), ERR_SUCCESS);
  };
  // The last side ends 8e-6 below the corner at which the first one starts.
  addWithGap({{0, 0, 0}, {0, 2, 0}, {2, 2, 0}, {2, 0, 0}}, {0, -8e-6, 0});
  ASSERT_EQ(rooms.add({{{-2, -1 + 4.6e-5}, {-2, 0.5}, {1, 0.5 + 4.6e-5}}}, 2), ERR_SUCCESS);
  addWithGap({{16.999996, 2, 0}, {14, 2, 0}, {14, 5, 0}, {17, 5, 0}}, {17.000004, 2, 0});
  addHalfDisc(rooms, {15, 2}, 2, -PI / 2);
  std::vector<double> const areas = rooms.resolve();
  ASSERT_EQ(areas.size(), 2);
  // The square of 4 and the triangle of 2.25 share a triangle of 0.25.
  EXPECT_NEAR(areas[0], 6, 1e-3);
  // The arc passes (17, 2), where the second square has its gap. The upper quarter of that disc
  // lies in the square of 9, and the lower quarter, with an area of PI, sticks out.
  EXPECT_NEAR(areas[1], 9 + PI, 1e-3);
}

// The third one's side is too far from the second one's to run along it, not from the first one's, which runs along both.
TEST(RegionMakerTest, SidesAlongEachOtherInTurn) {
  Fixture rooms;
  // The left sides are at 5 and 5.00003, and the third shape's side leans from 4.999974 to
  // 5.000016. At y = 6 that is 2.6e-5 from the first and 5.6e-5 from the second.
  rooms.addRectangle({5, 0}, {6, 7}, 2);
  rooms.addRectangle({5.00003, 3}, {6, 7}, 1);
  ASSERT_EQ(rooms.add({{{4, 6}, {4, 7}, {5.000016, 7}, {4.999974, 6}}}, 2), ERR_SUCCESS);
  std::vector<double> const areas = rooms.resolve();
  // The second rectangle lies within the first one of 7, and the third shape adds 1.
  EXPECT_NEAR(std::accumulate(areas.begin(), areas.end(), 0.0), 8, 1e-3);
}

// Arcs and sides that are tangent within the tolerance. What is left of one in between leads nowhere; no region goes with it.
TEST(RegionMakerTest, TangentSides) {
  Fixture rooms;
  addHalfDisc(rooms, {2.9999917, 4.0000024}, 2.9999917, 0);
  addHalfDisc(rooms, {3.9999962, 3.9999962}, 1.9999926, -PI / 2);
  rooms.addRectangle({6.000008, 2.9999999}, {6.9999964, 6.0000072});
  std::vector<double> const areas = rooms.resolve();
  // The half discs have 4.5 * PI and 2 * PI. The upper quarter of the smaller one, with an area of
  // PI, lies in the larger, as the circles are tangent at (6, 4). The rectangle adds 3.
  EXPECT_NEAR(std::accumulate(areas.begin(), areas.end(), 0.0), 5.5 * PI + 3, 1e-3);

  // A piece of the arc and one of the side lie on top of each other, and belong to one element. One has to stay.
  Fixture doubled;
  addHalfDisc(doubled, {4.0000008, 4.0000002}, 2.9999995, PI);
  doubled.addRectangle({4.000001, 2.0000002}, {6.9999993, 5.9999992});
  doubled.addRectangle({5.9999995, 3.0000005}, {7.0000006, 3.9999994}, 2);
  std::vector<double> const united = doubled.resolve();
  // Half a disc of 4.5 * PI and a rectangle of 12, less what they share: the quarter disc up to 2
  // from its straight side, which is sqrt(5) + 4.5 * asin(2 / 3). The small rectangle lies within
  // the large one.
  EXPECT_NEAR(std::accumulate(united.begin(), united.end(), 0.0),
              4.5 * PI + 12 - std::sqrt(5) - 4.5 * std::asin(2.0 / 3), 1e-3);

  // The rectangle's corner lies in the gap between two arcs, and one of its sides is tangent there.
  Fixture round;
  addHalfDisc(round, {2.9999961, 3.9999931}, 2.9999912, 1.5 * PI);
  addHalfDisc(round, {2.9999996, 4.0000048}, 2.9999984, PI / 2, 2);
  addHalfDisc(round, {3.0000082, 2.9999947}, 1.9999936, PI / 2, 3);
  // The rectangle must meet sides that have been through a resolve, so this one comes before it is
  // added.
  round.resolve();
  round.addRectangle({0.0000017, 0.9999994}, {2.9999984, 3.0000071}, 3);
  std::vector<double> const widened = round.resolve();
  // The right half and the upper left quarter of the disc make 6.75 * PI. Below them a strip of
  // height 1 stays outside the rectangle of 6, with sqrt(2) + 4.5 * asin(1 / 3).
  EXPECT_NEAR(std::accumulate(widened.begin(), widened.end(), 0.0),
              6.75 * PI + 6 + std::sqrt(2) + 4.5 * std::asin(1.0 / 3), 1e-3);

  // Here an outline would get lost.
  Fixture others;
  addHalfDisc(others, {3.0000054, 2.9999913}, 1.9999948, PI);
  others.addRectangle({5.0000042, 3.0000015}, {5.9999988, 3.9999948});
  size_t const numBefore = others.resolve().size();
  addHalfDisc(others, {4.9999929, 3.9999972}, 1.0000052, PI);
  EXPECT_EQ(others.maker.resolveRegions(), ERR_FAILURE);
  // After the failure the regions from before are still there and so is the new one, not united
  // with them.
  EXPECT_EQ(others.maker.numRegions(), numBefore + 1);
}

// Where walls meet, a side may run along several others, each for only a part of its way.
TEST(RegionMakerTest, WallsWithInexactCorners) {
  // The areas are those of the walls less what they share. In the last case three walls of 0.5 by
  // 12.5 have one square of 0.25 in common, so about 18.75 - 2 * 0.25 = 18.25.
  struct {
    std::vector<std::vector<UV>> walls;
    double area;
  } const cases[] = {
      // A corner lies just outside the other wall: the sides end some tolerances apart.
      {{{{4.2, 38.39}, {4.555407, 38.742143}, {42.71649, 0.49926}, {42.36, 0.15}},
        {{12.801191, 30.4787548}, {13.11, 30.09}, {0.78, 20.18}, {0.47, 20.566}}},
       34.6024},
      // Two pieces of sides are needed to get from one open end to the other.
      {{{{-0.042, 1.649}, {-0.348, 2.044}, {9.4756, 9.7645}, {9.787, 9.371}},
        {{9.396, 9.062}, {9.0825, 9.4558}, {18.917, 17.176}, {19.222, 16.787}},
        {{9.082, 9.457}, {9.477, 9.764}, {17.199, -0.064}, {16.807, -0.371}}},
       18.2298},
      // Only short pieces have open ends.
      {{{{0.25, -0.25}, {-0.25, -0.25}, {-0.25002, 12.2501}, {0.25, 12.25}},
        {{0.25, 11.75}, {-0.25006, 11.7499}, {-0.25, 24.25}, {0.25, 24.25}},
        {{-0.2501, 11.75}, {-0.2501, 12.2499}, {12.25, 12.25}, {12.25, 11.75}}},
       18.2498},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Fixture rooms;
    for (std::vector<UV> const& wall : test.walls) ASSERT_EQ(rooms.add({wall}, rooms.counter), ERR_SUCCESS);
    std::vector<double> const areas = rooms.resolve();
    ASSERT_EQ(areas.size(), 1);
    EXPECT_NEAR(areas[0], test.area, 1e-3);
  }
}

// The first one's long side runs along the third one, which hides that the rest of it stands out.
TEST(RegionMakerTest, NoRegionIsLostWhereGapsAreClosed) {
  Fixture rooms;
  ASSERT_EQ(rooms.add({{{1.999, 6.00002}, {2, 7}, {2.999, 6.996}, {3, 6.0000502}}}, 1), ERR_SUCCESS);
  ASSERT_EQ(rooms.add({{{3, 5.99994}, {1, 0}, {0, 6}}}, 2), ERR_SUCCESS);
  rooms.addRectangle({1, 4}, {6, 6}, 3);
  EXPECT_EQ(rooms.maker.resolveRegions(), ERR_FAILURE);
  // As many as were added: a failed resolve reports the element and keeps its region.
  EXPECT_EQ(rooms.maker.numRegions(), 3);
  EXPECT_TRUE(rooms.maker.isFailedBoundaryElem(makeElement(1)));
}

// Three sides run along each other in turn, the first and the last one too far apart to do so.
TEST(RegionMakerTest, FailedResolvesCanBeRepeated) {
  Fixture rooms;
  // The right side leans from 6 at the bottom to 5.99995 at the top. At y = 4 it is 6.5e-5 from
  // the third shape's side, with the rectangle's side at 6 between them.
  ASSERT_EQ(rooms.add({{{5, 1}, {5, 7}, {5.99995, 7}, {6, 1}}}, 1), ERR_SUCCESS);
  rooms.addRectangle({5, 1}, {6, 7}, 2);
  ASSERT_EQ(rooms.add({{{6.00004, 4}, {6, 7}, {7, 7}, {7, 4}}}, 3), ERR_SUCCESS);
  // The second attempt must meet the same regions as the first, so a failure may not leave them
  // half changed.
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(rooms.maker.resolveRegions(), ERR_FAILURE);
    EXPECT_EQ(rooms.maker.numRegions(), 3);
    EXPECT_TRUE(rooms.maker.isFailedBoundaryElem(makeElement(3)));
  }
  // What covers that place mends it.
  rooms.maker.clearFailedBoundaryElems();
  rooms.addRectangle({0, 0}, {8, 8});
  // The new square of 8 by 8 contains all three shapes, so their sides no longer matter to the
  // outline.
  expectNear(rooms.resolve(), {64});
}

}
