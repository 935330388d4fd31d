/*
 * Checks how curve loops are offset, trimmed to their neighbours and thickened into outlines. A
 * test builds a chain or ring, derives a new loop from it, and judges that by its number of
 * curves, area, length or tags, mostly after expectSoundRing() has found it closed and continuous.
 * A positive distance makes the counterclockwise outlines used here larger, a negative one
 * smaller. Shapes that can't be made as one proper ring have to end in an
 * InvalidOperationException. Chains built open need updateOpenStatus() once their last curve
 * closes them, before they are offset as rings.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "curves/ArcConstruction.h"
#include "curves/loops/LoopSamples.h"
#include "curves/loops/TrimCurvesOptions.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"

namespace {

void expectSoundRing(CurveLoop const& loop) {
  EXPECT_FALSE(loop.isOpen());
  EXPECT_TRUE(loop.isContinuousWithinTolerance(1e-9, ValidateAlways));
}

TEST(CurveLoopOffsetTest, RectangleGrowsAndShrinks) {
  Owner<CurveLoop> const rectangle = makeRectangle(10, 6);
  // All four sides move by 1, so 10 x 6 becomes 12 x 8 or 8 x 4.
  for (auto const& [distance, area] : {std::pair(1.0, 96.0), std::pair(-1.0, 32.0)}) {
    Owner<CurveLoop> const loop = CurveLoop::createViaOffset(*rectangle, distance, Z_AXIS);
    expectSoundRing(*loop);
    EXPECT_EQ(loop->numCurves(), 4);
    EXPECT_NEAR(getSignedArea(*loop), area, 1e-9);
  }
  try {
    // Moved in by 3.5 each, the long sides, 6 apart, would pass each other.
    CurveLoop::createViaOffset(*rectangle, -3.5, Z_AXIS);
    ADD_FAILURE();
  } catch (InvalidOperationException const& e) {
    EXPECT_STREQ(e.getMessage().c_str(), "Curve loop couldn't be properly trimmed.");
  }
}

TEST(CurveLoopOffsetTest, WhatVanishesDropsOut) {
  Owner<CurveLoop> const bevelled =
      makePolygon({XYZ(0, 0, 0), XYZ(10, 0, 0), XYZ(10, 9, 0), XYZ(9, 10, 0), XYZ(0, 10, 0)});
  Owner<CurveLoop> const square = CurveLoop::createViaOffset(*bevelled, -2, Z_AXIS);
  expectSoundRing(*square);
  // The bevel lies on x + y = 19 and moves in to about 16.17. The new corner at (8, 8) adds up to
  // just 16, so the bevel no longer touches the square, and 6 x 6 is left.
  EXPECT_EQ(square->numCurves(), 4);
  EXPECT_NEAR(getSignedArea(*square), 36, 1e-9);

  Owner<CurveLoop> const rounded =
      makeChain({XYZ(9, 10, 0), XYZ(0, 10, 0), XYZ(0, 0, 0), XYZ(10, 0, 0), XYZ(10, 9, 0)});
  double const quarter[2] = {0, HALF_PI};
  rounded->append(new GArc(XYZ(9, 9, 0), 1, XYZ(1, 0, 0), XYZ(0, 1, 0), quarter));
  rounded->updateOpenStatus(TessEpsCntrl());
  // The arc has radius 1 and shrinks to a point, so its neighbours meet directly in a square of 8
  // x 8.
  Owner<CurveLoop> const shrunk = CurveLoop::createViaOffset(*rounded, -1, Z_AXIS);
  expectSoundRing(*shrunk);
  EXPECT_EQ(shrunk->numCurves(), 4);
  EXPECT_NEAR(getSignedArea(*shrunk), 64, 1e-9);

  CurveLoop circle(false);
  double const turn[2] = {0, TWO_PI};
  circle.append(new GArc(XYZ(), 1, XYZ(1, 0, 0), XYZ(0, 1, 0), turn));
  // Radius 1 less 2 leaves no circle.
  EXPECT_THROW(CurveLoop::createViaOffset(circle, -2, Z_AXIS), InvalidOperationException);
  // Two of the sides end on one line.
  EXPECT_THROW(CurveLoop::createViaOffset(*makeRectangle(10, 6), -3, Z_AXIS), InvalidOperationException);
}

TEST(CurveLoopOffsetTest, PartsTooNarrowVanish) {
  // The rest of the room is a rectangle of 12 x 8.
  auto const makeRoom = [](std::vector<XYZ> pnts) {
    // The right wall starts at the height where the given points end, so a last point at y = 1
    // gives a step in the floor. The list is made before the insertion begins, so back() still
    // means the caller's last point.
    pnts.insert(pnts.end(), {XYZ(12, pnts.back().y, 0), XYZ(12, 8, 0), XYZ(0, 8, 0), XYZ()});
    return makePolygon(pnts);
  };
  // Each part is closed by its walls coming together: 0.6 from either side is more than the width
  // of 1. The rest grows to 13.2 x 9.2 or shrinks to 10.8 x 6.8. With the step, the floor right of
  // x = 5.6 lies 1 higher, which takes away 7 x 1. The last niche widens from 2 at its mouth to 4,
  // and a distance of 2 closes it.
  struct {
    char const* name;
    Owner<CurveLoop> room;
    double distance, area;
  } const cases[] = {
      {"niche", makeRoom({XYZ(5, 0, 0), XYZ(5, 3, 0), XYZ(6, 3, 0), XYZ(6, 0, 0)}), 0.6, 13.2 * 9.2},
      {"chimney", makeRoom({XYZ(5, 0, 0), XYZ(5, -1, 0), XYZ(6, -1, 0), XYZ(6, 0, 0)}), -0.6, 10.8 * 6.8},
      {"niche in a step", makeRoom({XYZ(5, 0, 0), XYZ(5, 3, 0), XYZ(6, 3, 0), XYZ(6, 1, 0)}), 0.6, 13.2 * 9.2 - 7},
      {"narrow mouth", makeRoom({XYZ(5, 0, 0), XYZ(4, 2, 0), XYZ(8, 2, 0), XYZ(7, 0, 0)}), 2, 16 * 12}};
  for (auto const& test : cases) {
    Owner<CurveLoop> const loop = CurveLoop::createViaOffset(*test.room, test.distance, Z_AXIS);
    expectSoundRing(*loop);
    EXPECT_NEAR(getSignedArea(*loop), test.area, 1e-9) << test.name;
  }

  Owner<CurveLoop> const wall = makeChain({XYZ(0, 0, 0), XYZ(5, 0, 0)});
  double const half[2] = {0, PI};
  wall->append(new GArc(XYZ(5.5, 0, 0), 0.5, XYZ(-1, 0, 0), XYZ(0, 1, 0), half));
  wall->append(new GLine(XYZ(6, 0, 0), XYZ(12, 0, 0)));
  // An open chain is offset to its right when seen along Z, here downwards. The arc of radius 0.5
  // bulges upwards and would need a negative radius, so a single straight run of 12 remains.
  EXPECT_NEAR(CurveLoop::createViaOffset(*wall, 0.6, Z_AXIS)->exactLengthSlowlyComputed(), 12, 1e-9);

  // Two rooms would be left of these. Where the walls are askew, sides of the passage would meet miles away.
  for (double const askew : {0.0, 0.01}) {
    // The passage between the rooms is 1 high, and 0.6 from above and below closes it. One loop
    // can't hold both rooms.
    Owner<CurveLoop> const rooms =
        makePolygon({XYZ(0, 0, 0), XYZ(5 - askew, 0, 0), XYZ(5, 2, 0), XYZ(7, 2, 0), XYZ(7, 0, 0), XYZ(12, 0, 0),
                     XYZ(12, 5, 0), XYZ(7 + askew, 5, 0), XYZ(7, 3, 0), XYZ(5, 3, 0), XYZ(5, 5, 0), XYZ(0, 5, 0)});
    EXPECT_THROW(CurveLoop::createViaOffset(*rooms, -0.6, Z_AXIS), InvalidOperationException) << askew;
  }
}

TEST(CurveLoopOffsetTest, NotchesVanishFromUnevenWalls) {
  // These notches and bays close as well, but the walls beside them aren't quite in line or
  // parallel, so that extended sides meet far from where they would in a regular shape. In the
  // first case the notch is 2 high and 1.5 comes from either side; what remains is 40 x 50 grown
  // by 3 each way.
  struct {
    char const* name;
    std::vector<XYZ> corners;
    double distance, area;
  } const cases[] = {
      {"parts of a wall off one line",
       {XYZ(0, 0, 0), XYZ(40, 0, 0), XYZ(40, 20, 0), XYZ(39, 20, 0), XYZ(39, 22, 0), XYZ(40.0001, 22, 0),
        XYZ(40, 50, 0), XYZ(0, 50, 0)},
       1.5,
       43 * 53},
      {"sides almost parallel",
       {XYZ(0, 0, 0), XYZ(5, 0, 0), XYZ(5, 3, 0), XYZ(6, 3, 0), XYZ(6.0001, 1, 0), XYZ(12, 1, 0), XYZ(12, 8, 0),
        XYZ(0, 8, 0)},
       0.6,
       13.2 * 9.2 - 7},
      {"wide notch between slanted walls",
       {XYZ(0, 0, 0), XYZ(100, 0, 0), XYZ(100, 60, 0), XYZ(52, 60.5, 0), XYZ(50, 56, 0), XYZ(46, 60, 0), XYZ(0, 60, 0)},
       10,
       9615.04},
      {"bay beside a bevel",
       {XYZ(0, 0, 0), XYZ(18, 31, 0), XYZ(21, 31, 0), XYZ(21, 42, 0), XYZ(0, 38, 0), XYZ(2.75, 38, 0), XYZ(3, 34, 0),
        XYZ(0, 33.5, 0)},
       -4,
       115.70}};
  for (auto const& test : cases) {
    Owner<CurveLoop> const loop = CurveLoop::createViaOffset(*makePolygon(test.corners), test.distance, Z_AXIS);
    expectSoundRing(*loop);
    // Looser than elsewhere, because the skewed corners make the expected areas rounded figures.
    EXPECT_NEAR(getSignedArea(*loop), test.area, 0.01) << test.name;
  }

  // Sharp corners would reach across each other.
  Owner<CurveLoop> const spiky =
      makePolygon({XYZ(0, 0, 0), XYZ(40, 0, 0), XYZ(42, 7.5, 0), XYZ(40, 7.4994, 0), XYZ(40, 43, 0), XYZ(-11, 15, 0),
                   XYZ(-8, 14, 0), XYZ(-11, 13, 0), XYZ(-11, 0, 0), XYZ(-4, 0, 0), XYZ(-2, 3, 0)});
  EXPECT_THROW(CurveLoop::createViaOffset(*spiky, -5, Z_AXIS), InvalidOperationException);
}

// One wall of the notch or bay is a thousandth off, and a side of it seems to reach the next but one.
TEST(CurveLoopOffsetTest, SidesThatVanishTogetherTakeNoOthersWithThem) {
  // In the first case walls 7 apart move 4 each, so sides 5 and 6 vanish and side 4, now at x =
  // 30, meets side 7, now at y = 30. The area is 31 x 54 + 13 x 34 + 21 x 32 = 2788. In the second
  // the piece between the notch and the right wall is 7 wide and loses 8, which takes sides 3 and
  // 4 away.
  struct {
    std::vector<XYZ> corners;
    double distance, area;
    std::vector<int> tags;
  } const cases[] = {
      {{XYZ(0, 0, 0), XYZ(57, 0, 0), XYZ(57, 46, 0), XYZ(34, 46, 0), XYZ(34, 24, 0), XYZ(27.001, 24, 0), XYZ(27, 26, 0),
        XYZ(21, 26, 0), XYZ(21, 24, 0), XYZ(0, 24, 0)},
       4,
       2788,
       {1, 2, 3, 4, 7, 8, 9, 10}},
      {{XYZ(0, 0, 0), XYZ(50, 0, 0), XYZ(50, 40, 0), XYZ(43.001, 40, 0), XYZ(43, 38, 0), XYZ(37, 38, 0), XYZ(37, 40, 0),
        XYZ(0, 40, 0)},
       -4,
       1318,
       {1, 2, 5, 6, 7, 8}},
      // The side of a wall comes in two pieces.
      {{XYZ(0, 0, 0), XYZ(34, 0, 0), XYZ(34.002, 4, 0), XYZ(33.5, 4, 0), XYZ(33.5, 5.5, 0), XYZ(34.001, 5.498, 0),
        XYZ(34, 12.5, 0), XYZ(0, 12.5, 0)},
       3.5,
       799.51,
       {1, 2, 3, 6, 7, 8}},
      // Extended to its sharp corner, a side comes out again beyond others.
      {{XYZ(-51, -250, 0), XYZ(-22, -250.5, 0), XYZ(1, -189, 0), XYZ(-121, -148, 0), XYZ(-79, -211.6, 0),
        XYZ(-69, -210.5, 0), XYZ(-61, -219.4, 0), XYZ(-74.4, -214, 0), XYZ(-76.7, -218.6, 0), XYZ(-65, -237, 0),
        XYZ(-55.4, -239.9, 0), XYZ(-52.5, -235.9, 0), XYZ(-53.3, -229.8, 0), XYZ(-50.4, -229, 0), XYZ(-44, -235.9, 0),
        XYZ(-43.5, -243.4, 0), XYZ(-47.4, -248.2, 0), XYZ(-51, -247.6, 0)},
       -10,
       2245.64,
       {2, 3, 4, 5, 6, 13, 14, 15, 6}}};
  for (auto const& test : cases) {
    Owner<CurveLoop> const loop = CurveLoop::createViaOffset(*makePolygon(test.corners), test.distance, Z_AXIS);
    expectSoundRing(*loop);
    EXPECT_NEAR(getSignedArea(*loop), test.area, 0.01);
    // The tags show which sides are left and in what order. A tag may come twice, as 6 does in the
    // last case, when two pieces of one side remain.
    EXPECT_EQ(getTags(*loop), test.tags);
  }
}

// Bounded to the range of its own parameters, so that it begins at the first point and ends at the
// last. The caller takes over the pointer.
GHermiteSpline* makeSpline(std::initializer_list<XYZ> pnts) {
  Arr<double[3]> nodes;
  for (XYZ const& pnt : pnts) nodes.append(pnt);
  auto* const spline = new GHermiteSpline(nodes, nullptr, nullptr, /*periodic=*/false);
  spline->boundCurve(spline->getParams().front(), spline->getParams().back());
  return spline;
}

// With all its digits, pi lies behind the end of a quarter turn.
TEST(CurveLoopOffsetTest, HalfEllipsesEndAtPi) {
  for (double const start : {0.0, -M_PI, M_PI / 2}) {
    CurveLoop oval(/*open=*/false);
    for (double const from : {start, start + M_PI}) {
      double const range[2] = {from, from + M_PI};
      oval.append(new GEllipse(XYZ(), 4, 2, XYZ(1, 0, 0), XYZ(0, 1, 0), range));
    }
    Owner<CurveLoop> const loop = CurveLoop::createViaOffset(oval, 1, Z_AXIS);
    // Around a smooth convex oval an offset of 1 adds a full turn of radius 1 to the length,
    // whatever the shape and wherever the halves begin.
    EXPECT_NEAR(loop->exactLengthSlowlyComputed(), oval.exactLengthSlowlyComputed() + TWO_PI, 1e-4) << start;
  }
}

// Rounded to seven digits, as coordinates often are, an outline on a slope isn't quite flat.
TEST(CurveLoopOffsetTest, SidesOnASlopeMeet) {
  // Calculated in float, so the height is rounded and the points lie slightly off the plane z =
  // 0.3 x + 0.7 y, whose normal is used below.
  auto const at = [](float x, float y) { return XYZ(x, y, x * 0.3f + y * 0.7f); };
  Owner<CurveLoop> const roof = makeChain({at(11.1f, 12.3f), at(38.2f, 9.7f), at(41.3f, 33.1f)});
  roof->append(create3PntArc(at(41.3f, 33.1f), at(12.7f, 31.9f), at(26.1f, 39.4f)));
  roof->append(new GLine(at(12.7f, 31.9f), at(11.1f, 12.3f)));
  XYZ normal(-0.3, -0.7, 1);
  ASSERT_EQ(normal.unit(), ERR_SUCCESS);
  // Two sides for each of the four curves and two caps. This has to come before the status is
  // updated, as only open chains can be thickened; the offsets after it need the ring closed.
  EXPECT_EQ(CurveLoop::createViaThicken(roof.get(), 1, normal)->numCurves(), 10);
  roof->updateOpenStatus(TessEpsCntrl());
  for (double const distance : {1, -1}) expectSoundRing(*CurveLoop::createViaOffset(*roof, distance, normal));

  // One side is flat enough by itself, but not beside the others.
  Owner<CurveLoop> const gable = makePolygon({XYZ(0, 0, 0), XYZ(20, 0, 1.1e-8), XYZ(8, 16, -9.9e-10)});
  expectSoundRing(*CurveLoop::createViaOffset(*gable, 0.2, Z_AXIS));

  // Splines have to be laid flat with the lines beside them.
  XYZ const bend(-3, 4.001, 3.0008);
  // On the plane of the normal given below, z is 0.75 y. That makes 3.00075 at the bend, which
  // lies at 3.0008 instead.
  Owner<CurveLoop> const wall = makeChain({XYZ(0, 0, 0), bend});
  wall->append(makeSpline({bend, XYZ(2, -0.999, -0.7493), XYZ(0, -5, -3.75)}));
  EXPECT_EQ(CurveLoop::createViaThicken(wall.get(), 1, XYZ(0, -0.6, 0.8))->numCurves(), 6);
}

TEST(CurveLoopOffsetTest, SplinesReachTheirCorners) {
  // Inside, the first side would also cross the spline where that comes up again.
  Owner<CurveLoop> const room = makeChain({XYZ(11, 4, 0), XYZ(11, 8, 0), XYZ(0, 8, 0), XYZ(0, 0, 0), XYZ(4, 0, 0)});
  room->append(makeSpline({XYZ(4, 0, 0), XYZ(5, -1.5, 0), XYZ(7, -2, 0), XYZ(10, 0, 0), XYZ(11, 4, 0)}));
  room->updateOpenStatus(TessEpsCntrl());
  for (double distance : {0.05, 0.6, 2.0, -0.05, -0.6, -1.0}) {
    Owner<CurveLoop> const loop = CurveLoop::createViaOffset(*room, distance, Z_AXIS);
    expectSoundRing(*loop);
    // The loop below compares curves by index, which makes sense only if no side was dropped or
    // added.
    ASSERT_EQ(loop->numCurves(), 5) << distance;
    for (int i = 0; i < 5; ++i) {
      XYZ middle;
      loop->getCurves()[i]->evaluate(true, 0.5, middle);
      double t, dist;
      // The middle of each new side, projected back onto the side it came from, must be as far
      // away as the offset.
      EXPECT_EQ(room->getCurves()[i]->invertPoint(middle, &t, &dist), ERR_SUCCESS);
      EXPECT_NEAR(dist, std::abs(distance), 1e-5) << "side " << i;
    }
  }
}

// A Bézier curve with two control points in one place bends there without limit, and inside its side begins backwards: the
// neighbour would miss it, and the bay be lost.
TEST(CurveLoopOffsetTest, BaysMayRestAtAnEnd) {
  Owner<CurveLoop> const house =
      makeChain({XYZ(14, 0, 0), XYZ(20, 0, 0), XYZ(20, 14, 0), XYZ(0, 14, 0), XYZ(0, 0, 0), XYZ(6, 0, 0)});
  Arr<WPoint> pnts;
  for (XYZ const& pnt : {XYZ(6, 0, 0), XYZ(6, 0, 0), XYZ(14, -4, 0), XYZ(14, 0, 0)})
    pnts.append({pnt.x, pnt.y, pnt.z, 1});
  // Four equal knots at either end make this cubic a single Bézier piece from 0 to 1.
  Arr<double> knots;
  for (double const knot : {0, 0, 0, 0, 1, 1, 1, 1}) knots.append(knot);
  auto* const bay = new GNurbSpline(3, /*isRational=*/false, /*isPeriodic=*/false, pnts, knots);
  bay->boundCurve(0, 1);
  house->append(bay);
  house->updateOpenStatus(TessEpsCntrl());
  // Five lines and the bay, so nothing is lost on the outside.
  EXPECT_EQ(CurveLoop::createViaOffset(*house, 0.5, Z_AXIS)->numCurves(), 6);
  EXPECT_THROW(CurveLoop::createViaOffset(*house, -0.5, Z_AXIS), InvalidOperationException);
}

TEST(CurveLoopTrimmingTest, OptionsServeAnyNumberOfCalls) {
  // One constant object serves all rounds, so a call that left something behind in it would show
  // up in a later one.
  TrimCurvesOptions const options{TessEpsCntrl()};
  for (int call = 0; call < 60; ++call) {
    Owner<CurveLoop> const loop = makeRectangle(10, 6);
    // Leaves a gap at both ends of the lower side. Trimming lengthens the two upright sides down
    // to it, which makes 10 x 7.
    EXPECT_EQ(loop->first()->move(XYZ(0, -1, 0)), ERR_SUCCESS);
    ASSERT_EQ(loop->trimCurvesToNbrs(options, nullptr, true), ERR_SUCCESS) << call;
    EXPECT_NEAR(getSignedArea(*loop), 70, 1e-9);
  }
}

struct TagsOfNeighbours : GapTagHelper {
  int getJogTag(GCurve*, int number, int tagBefore, int tagAfter) override {
    // Packs its arguments into one number, so the tag shows what was passed: 1312 stands for
    // number 3 between the curves 1 and 2.
    return 1000 + 100 * number + 10 * tagBefore + tagAfter;
  }
};

TEST(CurveLoopTrimmingTest, GapsAreBridgedOnRequest) {
  // Out and back on parallel lines.
  auto const makeHairpin = [] {
    Owner<CurveLoop> loop(new CurveLoop(true));
    loop->append(new GLine(XYZ(0, 0, 0), XYZ(5, 0, 0), 1));
    loop->append(new GLine(XYZ(5, 2, 0), XYZ(0, 2, 0), 2));
    return loop;
  };
  TagsOfNeighbours helper;
  TrimCurvesOptions const plain{TessEpsCntrl()};
  // The parallel lines never meet, so plain trimming fails and leaves the loop as it was. On
  // request a jog joins them, with the start tag or whatever the helper returns. A closed loop
  // needs a second jog; the one across the seam is put first and takes 7, the other takes 8.
  struct {
    TrimCurvesOptions options;
    Err result;
    std::vector<int> tags;
  } const cases[] = {
      {plain, ERR_FAILURE, {1, 2}},
      {TrimCurvesOptions(plain).connectNonInt().startJogTag(7), ERR_SUCCESS, {1, 7, 2}},
      {TrimCurvesOptions(plain).connectNonInt().startJogTag(3).gapTagHelper(&helper), ERR_SUCCESS, {1, 1312, 2}},
      {TrimCurvesOptions(plain).connectNonInt().startJogTag(7).enforceClosedLoop(), ERR_SUCCESS, {7, 1, 8, 2}}};
  for (auto const& c : cases) {
    Owner<CurveLoop> const loop = makeHairpin();
    EXPECT_EQ(loop->trimCurvesToNbrs(c.options, nullptr, true), c.result);
    EXPECT_EQ(getTags(*loop), c.tags);
    // The gap between last and first curve is left out here, since most of the cases stay open.
    EXPECT_EQ(loop->isContinuousWithinTolerance(1e-9, ValidateNever), c.result == ERR_SUCCESS);
  }
}

TEST(CurveLoopTrimmingTest, DetourBehindJogIsCutOff) {
  CurveLoop loop(true);
  loop.append(new GLine(XYZ(0, 0, 0), XYZ(10, 0, 0), 1));
  loop.append(new GLine(XYZ(10, 2, 0), XYZ(8, 2, 0), 2));
  loop.append(new GLine(XYZ(8, 2, 0), XYZ(14, 0.5, 0), 3));
  ASSERT_EQ(loop.trimCurvesToNbrs(TrimCurvesOptions(TessEpsCntrl()).connectNonInt().startJogTag(9), nullptr, true),
            ERR_SUCCESS);
  EXPECT_TRUE(loop.isContinuousWithinTolerance(1e-9, ValidateAlways));
  EXPECT_EQ(getTags(loop), std::vector({1, 9, 3}));
  // The jog goes up from (10, 0) towards (10, 2) but meets the third line on the way. That falls
  // by 1.5 over 6, so it is at 1.5 when x = 10. The second line lies behind the crossing and drops
  // out.
  EXPECT_TRUE(almostEqual(getStart(*loop.last()), XYZ(10, 1.5, 0)));
}

TEST(CurveLoopTrimmingTest, SpikeIsCutAway) {
  Owner<CurveLoop> const loop = makePolygon({XYZ(0, 0, 0), XYZ(13, 0, 0), XYZ(10, 0, 0), XYZ(10, 6, 0), XYZ(0, 6, 0)});
  OwnerArr<GCurve> removed;
  ASSERT_EQ(loop->trimCurvesToNbrs(TrimCurvesOptions(TessEpsCntrl()), &removed, true), ERR_SUCCESS);
  expectSoundRing(*loop);
  EXPECT_EQ(loop->numCurves(), 4);
  EXPECT_NEAR(loop->first()->approxLength(), 10, 1e-9);
  // The side that runs back is handed to the caller instead of being lost, while the first one is
  // shortened from 13 to 10.
  ASSERT_EQ(removed.size(), 1);
  EXPECT_EQ(removed[0]->getTag(), 2);
}

TEST(CurveLoopThickeningTest, OutlineRunsAroundTheChain) {
  Owner<CurveLoop> const chain = makeChain({XYZ(0, 0, 0), XYZ(10, 0, 0), XYZ(10, 10, 0)});
  Owner<CurveLoop> const outline = CurveLoop::createViaThicken(chain.get(), 2, Z_AXIS);
  expectSoundRing(*outline);
  EXPECT_NEAR(std::abs(getSignedArea(*outline)), 40, 1e-9);
  // The tag of a curve is multiplied by 4, and the remainder tells its role: 2 and 3 for the two
  // sides, 0 for the cap at the start, 1 for the one at the end. The outline goes back along one
  // side (10, 6), around the start (4), forward on the other (7, 11) and over the end (9).
  EXPECT_EQ(getTags(*outline), std::vector({10, 6, 4, 7, 11, 9}));

  // Straight on: no crossing at the joint, but none is needed.
  Owner<CurveLoop> const straight = makeChain({XYZ(0, 0, 0), XYZ(4, 0, 0), XYZ(10, 0, 0)});
  EXPECT_NEAR(std::abs(getSignedArea(*CurveLoop::createViaThicken(straight.get(), 2, Z_AXIS))), 20, 1e-9);

  // Nor is there one where a line misses the arc that goes on from it by a hair.
  Owner<CurveLoop> const bent = makeChain({XYZ(0, 0, 0), XYZ(5, 0, 0)});
  double const quarter[2] = {0, HALF_PI};
  // The arc starts at (5, 1e-6) instead of at the end of the line.
  bent->append(new GArc(XYZ(5, 3 + 1e-6, 0), 3, XYZ(0, -1, 0), XYZ(1, 0, 0), quarter));
  EXPECT_EQ(CurveLoop::createViaThicken(bent.get(), 1, Z_AXIS)->numCurves(), 6);

  bent->append(makeSpline({XYZ(8, 3, 0), XYZ(9, 5, 0), XYZ(12, 6, 0)}));
  EXPECT_EQ(CurveLoop::createViaThicken(bent.get(), 1, Z_AXIS)->numCurves(), 8);
}

TEST(CurveLoopThickeningTest, ShortSidesAndSlightCorners) {
  // The first corner cuts more off the step than there is, the second one makes it longer.
  Owner<CurveLoop> const step = makeChain({XYZ(0, 0, 0), XYZ(10, 0, 0), XYZ(10, 0.3, 0), XYZ(20, 0.3, 0)});
  // With half the width, 0.5, on either side, one corner takes 0.5 off a step of 0.3 and the
  // other, turning the opposite way, gives it back. The area is the chain's length of 20.3 times
  // 1.
  EXPECT_NEAR(getSignedArea(*CurveLoop::createViaThicken(step.get(), 1, Z_AXIS)), 20.3, 1e-9);
  Owner<CurveLoop> const hook = makeChain({XYZ(0, 0, 0), XYZ(10, 0, 0), XYZ(10, 0.3, 0)});
  // Here no second corner makes up for the 0.5 that the first one cuts off the last piece.
  EXPECT_THROW(CurveLoop::createViaThicken(hook.get(), 1, Z_AXIS), InvalidOperationException);

  // At half a degree the inner sides cross a hair before their ends.
  CurveLoop bows(/*open=*/true);
  for (double x : {0.0, 10.0}) bows.append(makeSpline({XYZ(x, 0, 0), XYZ(x + 5, 0.01, 0), XYZ(x + 10, 0, 0)}));
  expectSoundRing(*CurveLoop::createViaThicken(&bows, 1, Z_AXIS));
}

TEST(CurveLoopThickeningTest, OutlinesThatCrossThemselvesAreRefused) {
  // The last line runs through the first one at (5, 0).
  Owner<CurveLoop> const knot = makeChain({XYZ(0, 0, 0), XYZ(10, 0, 0), XYZ(10, 10, 0), XYZ(5, 10, 0), XYZ(5, -5, 0)});
  EXPECT_THROW(CurveLoop::createViaThicken(knot.get(), 1, Z_AXIS), InvalidOperationException);
  // Those that end on their own side, but for the rounding, or close are made.
  Owner<CurveLoop> const loop =
      makeChain({XYZ(0, 0, 0), XYZ(10, 0, 0), XYZ(10, 10, 0), XYZ(5, 10, 0), XYZ(5, 0.499, 0)});
  for (XYZ const& normal : {Z_AXIS, -Z_AXIS})
    EXPECT_EQ(CurveLoop::createViaThicken(loop.get(), 1, normal)->numCurves(), 10);
  Owner<CurveLoop> const rectangle = makeRectangle(10, 6);
  CurveLoop yard(/*open=*/true);
  // The same sides in a loop that counts as open, since a closed one would be refused. They are
  // copied because the rectangle keeps its own.
  for (Owner<GCurve> const& side : rectangle->getCurves()) yard.appendOwned(side->copy());
  EXPECT_EQ(CurveLoop::createViaThicken(&yard, 1, Z_AXIS)->numCurves(), 10);
  Owner<GCurve> const bend(makeSpline({XYZ(0, 0, 0), XYZ(5, 1, 0), XYZ(10, 0, 0), XYZ(5, -1, 0)}));
  EXPECT_EQ(CurveLoop::createViaThicken(bend.get(), 0.2, Z_AXIS)->numCurves(), 4);
  EXPECT_THROW(CurveLoop::createViaThicken(bend.get(), 3, Z_AXIS), InvalidOperationException);
}

TEST(CurveLoopThickeningTest, CapsSidesAndErrors) {
  // Four times this tag is 2 to the power of 32, of which 32 bits keep 0. That leaves the bare
  // roles 2, 0, 3, 1 in the table's check.
  GLine const line(XYZ(0, 0, 0), XYZ(10, 0, 0), 1 << 30);
  XYZ const slanted(1, 1, 0), along(1, 0, 0);
  struct {
    char const* name;
    bool centred, useOffset;
    // Points into slanted or along, which therefore have to outlive the table.
    double const* capDir;
    XYZ start;  // of the first piece: where the chain's far end was
    // As seen along Z. In the last case the sides are moved along the normal instead of sideways,
    // so the outline stands upright and covers nothing. Caps along the sides would never reach
    // them, and the result is the same as with square caps.
    double area;
  } const cases[] = {{"offset", false, true, nullptr, XYZ(10, 0, 0), 20},
                     {"centred", true, true, nullptr, XYZ(10, 1, 0), 20},
                     {"slanted caps", true, true, slanted, XYZ(11, 1, 0), 20},
                     {"caps along the sides", true, true, along, XYZ(10, 1, 0), 20},
                     {"moved", true, false, nullptr, XYZ(10, 0, -1), 0}};
  for (auto const& c : cases) {
    Owner<CurveLoop> outline;
    ASSERT_EQ(CurveLoop::thickenCurve(&line, &outline, 2, Z_AXIS, c.centred, c.useOffset, c.capDir), ERR_SUCCESS)
        << c.name;
    expectSoundRing(*outline);
    EXPECT_TRUE(almostEqual(getStart(*outline->first()), c.start)) << c.name;
    EXPECT_NEAR(std::abs(getSignedArea(*outline)), c.area, 1e-9) << c.name;
    EXPECT_EQ(getTags(*outline), std::vector({2, 0, 3, 1})) << c.name;
  }

  Owner<CurveLoop> outline;
  CurveLoop const empty(true);
  EXPECT_EQ(CurveLoop::thickenOpenCurves(&empty, &outline, 2, Z_AXIS, true, true), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(CurveLoop::thickenOpenCurves(makeRectangle(1, 1).get(), &outline, 2, Z_AXIS, true, true),
            ERR_BAD_ARGUMENTS);
  // This normal is neither of unit length nor square to the line.
  EXPECT_EQ(CurveLoop::thickenCurve(&line, &outline, 2, slanted, true, true), ERR_BAD_ARGUMENTS);
  double const half[2] = {0, PI};
  GArc const arc(XYZ(), 1, XYZ(1, 0, 0), XYZ(0, 1, 0), half);
  // Half the width equals the radius, so the inner side would shrink to a point.
  EXPECT_EQ(CurveLoop::thickenCurve(&arc, &outline, 2, Z_AXIS, true, true), ERR_SINGULAR);
}

}
