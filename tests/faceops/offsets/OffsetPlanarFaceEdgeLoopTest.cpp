/*
 * Checks the offsetting of a planar face's edge loop, and the validation that sorts out unusable
 * offset loops afterwards. A positive offset enlarges what the loop encloses, for an outer loop
 * and a hole alike, and a negative one shrinks it. One distance serves for the whole loop, or
 * single edges are held fixed or given their own distances by tag. The results are compared mainly
 * by signed areas, where a hole counts as negative, so that both the shape and the direction of a
 * loop matter.
 */
#include "faceops/offsets/OffsetPlanarFaceEdgeLoop.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/DebugMode.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/SampleTextSolids.h"
#include "curves/loops/CurveLoop.h"
#include "faceops/offsets/ValidateOffsetLoops.h"
#include "history/LocalGeomGenerator.h"
#include "intersection/projection/CurveLoopOnSurface.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/analytic/GArc.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

using Loops = std::vector<std::vector<UV>>;

// Positive for loops that run counter-clockwise from above.
double getArea(CurveLoop const& loop) {
  // The loop is flattened into a polygon on the default plane and summed up by the shoelace
  // formula. Arcs become chords on the way, so areas with arcs need a wider tolerance than those
  // of straight outlines.
  Arr<double[2]> polygon;
  Plane const ground;
  // An EXPECT, since the ASSERT macros of GoogleTest can't be used in a function that returns a
  // value.
  EXPECT_EQ(projectCurveLoopOntoSurface(&ground, &loop, nullptr, TessEpsCntrl(), nullptr, PTT_KEEP_PROJECTED, &polygon,
                                        nullptr),
            ERR_SUCCESS);
  double area = 0;
  for (int i = 0; i < polygon.size(); ++i) {
    // The modulo joins the last point to the first, so that the closing side counts too.
    UV const a(polygon[i]), b(polygon[(i + 1) % polygon.size()]);
    area += (a.u * b.v - a.v * b.u) / 2;
  }
  return area;
}

std::vector<double> getAreas(OwnerArr<CurveLoop> const& loops) {
  std::vector<double> areas;
  // Rounding to five decimals lets the tests compare whole lists with EXPECT_EQ in spite of small
  // numeric errors.
  for (int i = 0; i < loops.size(); ++i) areas.push_back(std::round(getArea(*loops[i]) * 1e5) / 1e5);
  return areas;
}

// Lists the tags loop by loop, so two results are equal only if their curves also come in the same
// order.
std::vector<int> getTags(OwnerArr<CurveLoop> const& loops) {
  std::vector<int> tags;
  for (int i = 0; i < loops.size(); ++i)
    for (int const tag : loops[i]->getTags()) tags.push_back(tag);
  return tags;
}

TEST(OffsetPlanarFaceEdgeLoopTest, OffsetsWholeLoops) {
  std::vector<UV> const square = makeRectangle({0, 0}, {10, 10});
  // The waist is 1 wide, from y = 1.5 to y = 2.5, so an offset of -1 cuts the outline in two.
  std::vector<UV> const waisted = {{0, 0}, {5, 1.5}, {10, 0}, {10, 4}, {5, 2.5}, {0, 4}};
  // A bay with a narrow mouth.
  std::vector<UV> const bay = {{0, 0}, {10, 0}, {10, 10}, {5.5, 10}, {5.5, 8},  {8, 8},
                               {8, 2}, {2, 2},  {2, 8},   {4.5, 8},  {4.5, 10}, {0, 10}};
  // Arms that vanish; of the second one nothing stays, but its offset curves close again.
  std::vector<UV> const shortArms = {{0, -1}, {1, -1}, {1, -2}, {2, -2}, {2, -1},
                                     {4, -1}, {4, 1},  {3, 1},  {3, 2},  {0, 2}};
  std::vector<UV> const longArms = {{0, -2}, {3, -2}, {3, -3}, {4, -3}, {4, 2}, {3, 2},
                                    {3, 3},  {2, 3},  {2, 1},  {1, 1},  {1, 3}, {0, 3}};
  // The bay is 6 by 6 behind a mouth of 1. Growing by 1 closes the mouth, which leaves an outer
  // square of 12 and a hole of 4 by 4, hence 144 and -16. In the case with the short side, that
  // side would keep a length of about 0.0018; it is dropped, and its neighbours meet in a
  // triangle.
  struct {
    char const* name;
    Loops loops;
    int loop;
    double offset;
    std::vector<double> areas;
  } const cases[] = {
      {"smaller", {square}, 0, -4, {4}},
      {"larger", {square}, 0, 1, {144}},
      {"nothing left", {square}, 0, -6, {}},
      {"in two pieces", {waisted}, 0, -1, {1.43432, 1.43432}},
      {"without its arms", {shortArms}, 0, -1.05, {0.81}},
      {"less than its arms", {longArms}, 0, -1.6, {}},
      {"without a side that became too short", {{{0, 0}, {20, 0}, {20, 1}, {0, 5}}}, 0, -0.5485, {35.76708}},
      {"closed bay", {bay}, 0, 1, {144, -16}},
      {"larger hole", {square, makeHole({4, 4}, {6, 6})}, 1, 1, {-16}},
      {"smaller hole", {square, makeHole({2, 2}, {8, 8})}, 1, -1, {-16}},
  };
  for (auto const& test : cases) {
    for (bool const isFlipped : {false, true}) {
      SCOPED_TRACE(std::string(test.name) + (isFlipped ? ", flipped" : ""));
      Owner<Geometry> const geom = makeSheet(test.loops);
      // Turns the face and its loops round. The offset keeps its meaning, and just the direction
      // of the results changes, which the negated areas below make up for.
      if (isFlipped) Geometry::flipFaceAndEdgeLoops(getFace(*geom, 0));
      EdgeLoop const* loop = getFace(*geom, 0)->getFirstLoop();
      // Loop 0 is the outer one; the hole follows it.
      for (int i = 0; i < test.loop; ++i) loop = loop->nextLoop();
      LocalGeomGenerator generator;
      OwnerArr<CurveLoop> result;
      ASSERT_EQ(offsetPlanarFaceEdgeLoop(loop, test.offset, result, &generator, 1, 2, 3), ERR_SUCCESS);
      std::vector<double> areas = getAreas(result);
      if (isFlipped)
        for (double& area : areas) area = -area;
      EXPECT_EQ(areas, test.areas);

      std::vector<int> const tags = getTags(result);
      // The same call with the same generator has to give the same tags again. It also has to
      // replace the earlier loops in the result, as appending to them would double the list.
      ASSERT_EQ(offsetPlanarFaceEdgeLoop(loop, test.offset, result, &generator, 1, 2, 3), ERR_SUCCESS);
      EXPECT_EQ(getTags(result), tags);
    }
  }
}

// Sides that vanish together, though one of them still bounds what is left.
TEST(OffsetPlanarFaceEdgeLoopTest, KeepsSidesThatOthersOvertake) {
  // In the first case the spike above y = 5 is about 0.43 wide at its foot, less than twice 0.5,
  // so it vanishes along with its side at x = 5. The side at y = 5 moves to y = 4.5 and must stay,
  // as it closes the triangle that is left.
  struct {
    char const* name;
    std::vector<UV> outline;
    double offset, area;
  } const cases[] = {
      {"beside a spike", {{5, 8}, {5, 5}, {2, 5}, {6, 1}}, -0.5, 1.864502},
      {"between two spikes",
       {{0.772, 4.241}, {0.001, 2.512}, {-4.295, 3.968}, {2.259, -4.918}, {0.927, -1.382}},
       -1.061,
       0.782252},
      {"beside a long side",
       {{0.912, 2.669}, {-2.093, 1.078}, {-3.778, -3.204}, {-2.062, -2.187}, {-0.657, -2.805}, {2.23, -4.169}},
       -1.4,
       2.136300},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Owner<Geometry> const geom = makeSheet({test.outline});
    LocalGeomGenerator generator;
    OwnerArr<CurveLoop> result;
    ASSERT_EQ(offsetPlanarFaceEdgeLoop(getFace(*geom, 0)->getFirstLoop(), test.offset, result, &generator, 1, 2, 3),
              ERR_SUCCESS);
    ASSERT_EQ(result.size(), 1);
    EXPECT_NEAR(getArea(*result[0]), test.area, 1e-5);
  }
}

// Of two circles that overlap, which drift apart: lines bridge the gaps between the offset arcs.
TEST(OffsetPlanarFaceEdgeLoopTest, KeepsLoopsWithBridgedGaps) {
  // The circles around (-4, 0) and (4, 0) cross at (0, 3) and (0, -3), seen from the centres at an
  // angle of atan2(3, 4). Each range starts and ends at these points and leaves out the part
  // inside the other circle. The second runs past 2 * PI so that its end stays above its start.
  double const corner = std::atan2(3, 4), right[] = {corner, TWO_PI - corner}, left[] = {PI + corner, 3 * PI - corner};
  Owner<CurveLoop> outline(new CurveLoop(/*open=*/false));
  outline->append(new GArc(XYZ(-4, 0, 0), 5, XYZ(1, 0, 0), XYZ(0, 1, 0), right));
  outline->append(new GArc(XYZ(4, 0, 0), 5, XYZ(1, 0, 0), XYZ(0, 1, 0), left));
  OwnerArr<CurveLoop> outlines, result;
  outlines.append(std::move(outline));
  Geometry geom{TessEpsCntrl()};
  Face const* const face = geom.addFace(outlines, Plane(), /*pNewFaceHist=*/nullptr);
  LocalGeomGenerator generator;
  ASSERT_EQ(offsetPlanarFaceEdgeLoop(face->getFirstLoop(), -1.5, result, &generator, 1, 2, 3), ERR_SUCCESS);
  ASSERT_EQ(result.size(), 1);
  // With a radius of 3.5 the arcs no longer reach x = 0. They end at x = -1.2 and x = 1.2, and
  // lines at y = 2.1 and y = -2.1 join them, which makes two arcs and two lines.
  EXPECT_EQ(result[0]->numCurves(), 4);
  EXPECT_NEAR(getArea(*result[0]), 83, 0.5);
}

// Their offset curves run past others, or the sides beside them past theirs.
TEST(OffsetPlanarFaceEdgeLoopTest, KeepsWhatRoundSidesLeave) {
  // In the first case the lower part keeps 11 by 2 and a half circle of radius 1, the upper part 2
  // by 6 and a half circle of radius 2: 22 + 12 + 2.5 * PI. In the last one the corner arc grows
  // from a radius of 0.25 to 0.75 around the same centre. The square without that corner has 100 -
  // 0.0625, and the quarter circle adds 9 * PI / 64.
  struct {
    char const* outline;
    std::vector<double> distances;
    double area;
  } const cases[] = {
      {"line 0 0 0 arc 12 0 0 14 2 0 line 12 4 0 arc 3 4 0 6 7 0 line 3 10 0 line 0 10 0",
       {1, 1, 1, 1, 1, 1},
       34 + 2.5 * PI},
      {"line 0 0 0 line 12 0 0 arc 12 2 0 7 7 0 line 2 2 0 line 2 12 0 line 0 12 0",
       {0.5, 0.5, 2, 0.5, 0.5, 0.5},
       26 + 4.5 * PI},
      {"line 2 0 0 line 10 0 0 line 10 8 0 arc 2 8 0 0.5857864376 7.4142135624 0 line 0 6 0 "
       "arc 0 2 0 0.5857864376 0.5857864376 0",
       {0, 0, 0, 3, 3, 0},
       58 + PI},
      {"line 9 1 0 line 3 0 0 line -3 4 0 line -3 -3 0 arc -2 -4 0 -1 -4 0 line -1 -3 0",
       {1.5, 1.5, 1.5, 1.5, 1.5, 1.5},
       3.627},
      // But for rounding, by the radius of their corners.
      {"line 0 0 0 line 10 0 0 arc 10 9 0 9.7071067812 9.7071067812 0 line 9 10 0 "
       "arc 1 10 0 0.2928932188 9.7071067812 0 line 0 9 0",
       std::vector<double>(6, 1 - 1e-6), 64},
      // Outwards.
      {"line 0 0 0 line 10 0 0 arc 10 9.75 0 9.9267766953 9.9267766953 0 line 9.75 10 0 line 5 10 0 line 0 10 0",
       {0, 0, -0.5, 0, 0, 0},
       99.9375 + 9 * PI / 64},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.outline);
    TaggedSolid const body = makeSolid(std::string("prism 0 0 1 6 ") + test.outline);
    Face const* const face = getFace(*body.m_geom, 1);
    crs::Map<int, double> edgeOffsets;
    // Finds the tag of the edge that the top shares with each side, as the distances are listed by
    // side but the function takes them by edge. The sign changes, because they count inwards in
    // the table.
    for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment())
      for (int i = 0; i < 6; ++i)
        if (it.data()->getOtherFace(face) == getFace(*body.m_geom, 2 + i))
          edgeOffsets[it.data()->getTag()] = -test.distances[i];
    LocalGeomGenerator generator;
    OwnerArr<CurveLoop> result;
    ASSERT_EQ(offsetPlanarFaceEdgeLoop(face->getFirstLoop(), 0, result, &generator, 1, 2, 3, /*ignoreTags=*/false,
                                       /*fixedEdges=*/nullptr, &edgeOffsets),
              ERR_SUCCESS);
    ASSERT_EQ(result.size(), 1);
    // The sign of the area is dropped, so this test says nothing about the direction of the loop.
    EXPECT_NEAR(std::abs(getArea(*result[0])), test.area, 0.02);
  }
}

// The sides of the square have the tags 101 to 104, from the one below on.
TEST(OffsetPlanarFaceEdgeLoopTest, OffsetsSingleEdges) {
  // With the lower side fixed, an offset of -1 leaves 8 by 9 = 72. Moving that side out by 2 gives
  // 10 by 12, and moving the right one in by 1 as well gives 9 by 12. Sides that pass each other
  // leave no loop, and the call still succeeds.
  struct {
    char const* name;
    double offset;
    crs::Set<int> fixedEdges;
    crs::Map<int, double> edgeOffsets;
    std::vector<double> areas;
  } const cases[] = {
      {"one stays", -1, {101}, {}, {72}},
      {"one moves", 0, {}, {{101, 2}}, {120}},
      {"both ways", 0, {}, {{101, 2}, {102, -1}}, {108}},
      {"all outwards", 0, {}, {{101, 1}, {102, 1}, {103, 1}, {104, 1}}, {144}},
      {"too far", -11, {101}, {}, {}},
      {"all too far", 0, {}, {{101, -6}, {102, -6}, {103, -7}, {104, -6}}, {}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Owner<Geometry> const geom = makeSheet({makeRectangle({0, 0}, {10, 10})});
    LocalGeomGenerator generator;
    OwnerArr<CurveLoop> result;
    // Just the container that has entries is passed, since the function refuses fixed edges and
    // single offsets together.
    EXPECT_EQ(offsetPlanarFaceEdgeLoop(getFace(*geom, 0)->getFirstLoop(), test.offset, result, &generator, 1, 2, 3,
                                       /*ignoreTags=*/false, test.fixedEdges.empty() ? nullptr : &test.fixedEdges,
                                       test.edgeOffsets.empty() ? nullptr : &test.edgeOffsets),
              ERR_SUCCESS);
    EXPECT_EQ(getAreas(result), test.areas);
  }
}

// A side that moves far passes what its neighbour, one of a small notch, leaves.
TEST(OffsetPlanarFaceEdgeLoopTest, SmallDetailsOfLargeOutlines) {
  Owner<Geometry> const geom =
      makeSheet({{{0, 0}, {15, 0}, {15.5, 0.5}, {17, 0.5}, {17, 0}, {100, 0}, {100, 70}, {0, 70}}});
  // The notch's upper side, 103, rises to y = 0.75, while its neighbour 105 rises to y = 2.
  crs::Map<int, double> const edgeOffsets = {{101, -0.25}, {102, -0.25}, {103, -0.25}, {104, -0.25},
                                             {105, -2},    {106, -1},    {107, -1},    {108, -1}};
  LocalGeomGenerator generator;
  OwnerArr<CurveLoop> result;
  ASSERT_EQ(offsetPlanarFaceEdgeLoop(getFace(*geom, 0)->getFirstLoop(), 0, result, &generator, 1, 2, 3,
                                     /*ignoreTags=*/false, /*fixedEdges=*/nullptr, &edgeOffsets),
            ERR_SUCCESS);
  ASSERT_EQ(result.size(), 1);
  // This area has the step from y = 0.75 to y = 2 at x = 17, where side 105 began. With the step
  // at x = 17.25, on the offset line of side 104, it would be 0.25 * 1.25 = 0.3125 larger.
  EXPECT_NEAR(getArea(*result[0]), 6593.073, 1e-2);
}

// A side stays that has a corner halfway, and another one passes that corner.
TEST(OffsetPlanarFaceEdgeLoopTest, CornersOfStraightSides) {
  // The right side goes from x = 6 to x = 2.4, past the corner at x = 3, so side 102 vanishes and
  // 101 is cut short. Edges that aren't in the map take the general offset, here 0.
  crs::Map<int, double> const edgeOffsets = {{103, -3.6}};
  for (double const height : {5, 10, 16}) {
    Owner<Geometry> const geom = makeSheet({{{0, 0}, {3, 0}, {6, 0}, {6, height}, {0, height}}});
    LocalGeomGenerator generator;
    OwnerArr<CurveLoop> result;
    EXPECT_EQ(offsetPlanarFaceEdgeLoop(getFace(*geom, 0)->getFirstLoop(), 0, result, &generator, 1, 2, 3,
                                       /*ignoreTags=*/false, /*fixedEdges=*/nullptr, &edgeOffsets),
              ERR_SUCCESS);
    EXPECT_EQ(getAreas(result), std::vector<double>{2.4 * height});
  }
}

// Their corner was rounded.
TEST(OffsetPlanarFaceEdgeLoopTest, WallsInOneLineGrowByTheirOwnThicknesses) {
  // The corner at x = 4 is off the straight line by just 0.0005. The offset lines of sides 101 and
  // 102, 0.25 and 1 away, would meet more than 3000 units off, so a step has to join them instead.
  Owner<Geometry> const geom = makeSheet({{{0, 0}, {4, -0.0005}, {9, 0}, {9, 8}, {0, 8}}});
  crs::Map<int, double> const edgeOffsets = {{101, 0.25}, {102, 1}, {103, 0.5}, {104, 0.5}, {105, 0.5}};
  LocalGeomGenerator generator;
  OwnerArr<CurveLoop> result;
  ASSERT_EQ(offsetPlanarFaceEdgeLoop(getFace(*geom, 0)->getFirstLoop(), 0, result, &generator, 1, 2, 3,
                                     /*ignoreTags=*/false, /*fixedEdges=*/nullptr, &edgeOffsets),
            ERR_SUCCESS);
  ASSERT_EQ(result.size(), 1);
  // The upper part is 10 wide and 8.5 high. Below it, 101 adds a strip of 0.25 from x = -0.5 to x
  // = 4, and 102 one of 1 from there to x = 9.5.
  EXPECT_NEAR(getArea(*result[0]), 10 * 8.5 + 4.5 * 0.25 + 5.5 * 1, 1e-2);
}

// The offset curves close again beside the one side that stays.
TEST(OffsetPlanarFaceEdgeLoopTest, LeavesNothingThatSidesHavePassed) {
  // The wide part is 5 high, less than twice 3. The sides at x = 0 and x = 6 both arrive at x = 3,
  // so nothing is left beside the fixed side at x = 1 either.
  Owner<Geometry> const geom = makeSheet({{{1, 0}, {6, 0}, {6, 2}, {15, 2}, {15, 7}, {0, 7}, {0, 2}, {1, 2}}});
  crs::Set<int> const fixedEdges = {108};
  LocalGeomGenerator generator;
  OwnerArr<CurveLoop> result;
  EXPECT_EQ(offsetPlanarFaceEdgeLoop(getFace(*geom, 0)->getFirstLoop(), -3, result, &generator, 1, 2, 3,
                                     /*ignoreTags=*/false, &fixedEdges),
            ERR_SUCCESS);
  EXPECT_TRUE(result.empty());
}

TEST(OffsetPlanarFaceEdgeLoopTest, RefusesBadInput) {
  Owner<Geometry> const geom = makeSheet({makeRectangle({0, 0}, {10, 10})}), cylinder = makeCylinder();
  EdgeLoop const* const loop = getFace(*geom, 0)->getFirstLoop();
  crs::Set<int> const fixedEdges = {101};
  crs::Map<int, double> const edgeOffsets = {{101, 1}};
  LocalGeomGenerator generator;
  OwnerArr<CurveLoop> result;
  // Passes on the arguments that differ between the refusals and keeps the rest the same.
  auto const offset = [&](EdgeLoop const* of, double distance, GeomGenerator* by, crs::Set<int> const* fixed,
                          crs::Map<int, double> const* single) {
    return offsetPlanarFaceEdgeLoop(of, distance, result, by, 1, 2, 3, false, fixed, single);
  };
  EXPECT_EQ(offset(loop, 1, &generator, &fixedEdges, &edgeOffsets), ERR_BAD_ARGUMENTS);
  // Without a general offset, a fixed edge has nothing to be exempt from.
  EXPECT_EQ(offset(loop, 0, &generator, &fixedEdges, nullptr), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(offset(nullptr, 1, &generator, nullptr, nullptr), ERR_BAD_ARGUMENTS);
  // Face 0 of the cylinder is refused, while OffsetsArcs below gets a result from face 3.
  EXPECT_EQ(offset(getFace(*cylinder, 0)->getFirstLoop(), 1, &generator, nullptr, nullptr), ERR_BAD_ARGUMENTS);
  // A missing generator counts as a failure, not as a bad argument.
  EXPECT_EQ(offset(loop, 1, nullptr, nullptr, nullptr), ERR_FAILURE);
}

TEST(OffsetPlanarFaceEdgeLoopTest, OffsetsArcs) {
  struct {
    double radius, offset;
  } const cases[] = {{3, -1}, {3, 1}, {50, -6}};
  for (auto const& test : cases) {
    Owner<Geometry> const geom = makeCylinder(test.radius);
    LocalGeomGenerator generator;
    OwnerArr<CurveLoop> result;
    ASSERT_EQ(offsetPlanarFaceEdgeLoop(getFace(*geom, 3)->getFirstLoop(), test.offset, result, &generator, 1, 2, 3),
              ERR_SUCCESS);
    ASSERT_EQ(result.size(), 1);
    // The circle keeps its centre and changes its radius by the offset: 3 and -1 give a length of
    // 4 * PI.
    EXPECT_NEAR(result[0]->exactLengthSlowlyComputed(), TWO_PI * (test.radius + test.offset), 1e-6);
  }
}

// By their centre and half their size; negative: clockwise.
OwnerArr<CurveLoop> makeSquares(std::vector<std::pair<UV, double>> const& squares) {
  OwnerArr<CurveLoop> loops;
  for (auto const& [centre, size] : squares) {
    double const s = std::abs(size);
    loops.append(makePolygonLoop({{centre.u - s, centre.v - s, 0},
                                  {centre.u + s, centre.v - s, 0},
                                  {centre.u + s, centre.v + s, 0},
                                  {centre.u - s, centre.v + s, 0}}));
    // The corners are listed counter-clockwise, so a negative size needs a flip to give a
    // clockwise loop with a negative area.
    if (size < 0) loops[loops.size() - 1]->flip();
  }
  return loops;
}

TEST(ValidateOffsetLoopsTest, RepairsWhatItCan) {
  UV const m(0, 0);
  // The source reaches from -5 to 5. When shrinking, loops that contain or cross it are dropped,
  // and of nested ones the larger stays. When enlarging, one loop has to surround it; this loop is
  // moved to the front, and a hole is turned clockwise, hence 144 and -4. Holes that cross each
  // other are both dropped. Without a surrounding loop the status is OLS_INVALID, and the loops
  // stay as they were.
  struct {
    char const* name;
    bool enlarged;
    std::vector<std::pair<UV, double>> offsets;
    int status;
    std::vector<double> areas;
    char const* report;
  } const cases[] = {
      {"smaller", false, {{m, 4}}, OLS_VALID, {64}, nullptr},
      {"two", false, {{{-2, 0}, 1}, {{2, 0}, 1}}, OLS_VALID, {4, 4}, nullptr},
      {"backwards", false, {{m, -4}}, OLS_REPAIRED, {64}, "wrong dircetion"},
      {"wrong side", false, {{m, 4}, {m, 6}}, OLS_REPAIRED, {64}, "contain the original"},
      {"crossing the source", false, {{m, 4}, {{4, 0}, 2}}, OLS_REPAIRED, {64}, "intersects the original"},
      {"crossing each other", false, {{m, 2}, {{1, 1}, 2}}, OLS_REPAIRED, {16}, "intersects another"},
      {"nested", false, {{m, 1}, {m, 3}}, OLS_REPAIRED, {36}, "inside another"},
      {"none", false, {}, OLS_REPAIRED, {}, nullptr},
      {"none outside", true, {}, OLS_INVALID, {}, "Outer offset cannot be empty"},
      {"with a hole", true, {{{2, 0}, 1}, {m, 6}}, OLS_REPAIRED, {144, -4}, "wrong dircetion"},
      {"two outside", true, {{m, 7}, {m, 6}}, OLS_REPAIRED, {196}, "Multiple offset loops"},
      {"far away", true, {{m, 6}, {{20, 0}, -1}}, OLS_REPAIRED, {144}, "outside of the outer"},
      {"crossing holes", true, {{m, 6}, {{2, 0}, -1}, {{3, .5}, -1}}, OLS_REPAIRED, {144}, "do intersect"},
      {"not around", true, {{{20, 0}, 1}}, OLS_INVALID, {4}, "Not a single offset loop"},
  };
  OwnerArr<CurveLoop> const source = makeSquares({{m, 5}});
  Plane const ground;
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    DbgReportCapture reports;
    OwnerArr<CurveLoop> offsets = makeSquares(test.offsets);
    // Starts with a value that none of the cases expects, so a status that isn't written shows up.
    int status = -1;
    // The call succeeds even for loops that can't be repaired; the verdict is in the status alone.
    EXPECT_EQ(validateOffsetLoops(source[0], test.enlarged, &ground, offsets, &status, nullptr), ERR_SUCCESS);
    EXPECT_EQ(status, test.status);
    EXPECT_EQ(getAreas(offsets), test.areas);
    // A case has at most one report. Dropping down to no loops at all is fine without one when
    // shrinking, as the case "none" shows.
    EXPECT_EQ(reports.get().size(), test.report ? 1 : 0);
    if (test.report) EXPECT_EQ(reports.count(test.report), 1);
  }
}

}
