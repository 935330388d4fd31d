/*
 * Checks the analysis of a solid as an extrusion: its shadow on a plane along a direction, the
 * parameters at which it starts and ends, and how its faces are aligned. Most solids are built
 * from text, and their shadows are compared with known areas. Parameters count multiples of the
 * direction vector from the plane, so its length matters. On refusal create returns null and sets
 * an outcome, whereas createForAPI throws; create throws too if it gets no place for the outcome.
 */
#include "solids/analysis/ExtrusionAnalyzer.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/SampleTextSolids.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

using Alignments = std::vector<int>;  // how many faces are fully, partially and not aligned

double const PI = 3.14159265358979;

Alignments countAlignments(ExtrusionAnalyzer const& analyzer) {
  Alignments counts(3);
  // The alignment serves as an index, so its values must stay within 0 to 2, in the order given at
  // Alignments.
  for (auto const& [face, alignment] : analyzer.calculateFaceAlignment()) ++counts[alignment];
  return counts;
}

int countEdges(GFace const* face) {
  int count = 0;
  for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) ++count;
  return count;
}

TEST(ExtrusionAnalyzerTest, SolidsCastTheirShadow) {
  struct {
    char const* solid;
    // Not normalized: for the box from z = 0 to 4, (0, 0, 2) ends at 2, and (0, 0, -1) runs from
    // -4 to 0. Along (1, 0, 1) the top is shifted by 4 against the bottom, so the shadow covers (2
    // + 4) * 3 = 18.
    XYZ direction;
    // A lying cylinder of radius 1 and length 5 covers 2 * 5 = 10. The prism whose arc bulges from
    // x = 2 to 2.15 covers 2.15 * 5 = 10.75; the ends of the arc alone would give 10.
    double start, end, area;
    // 0 leaves the number of edges unchecked.
    int numEdges;
    Alignments alignments;
  } const cases[] = {
      {"box 0 0 0 2 3 4", {0, 0, 1}, 0, 4, 6, 4, {6, 0, 0}},
      {"box 0 0 0 2 3 4", {0, 0, 2}, 0, 2, 6, 4, {6, 0, 0}},
      {"box 0 0 0 2 3 4", {0, 0, -1}, -4, 0, 6, 4, {6, 0, 0}},
      {"box 0 0 0 2 3 4", {1, 0, 1}, 0, 4, 18, 4, {4, 0, 2}},
      // A small block on a large one; one that stands out on one side; a hole.
      {"union box 0 0 0 4 4 1 box 1 1 1 3 3 2", {0, 0, 1}, 0, 2, 16, 4, {6, 0, 5}},
      {"union box 0 0 0 2 2 1 box 0 0 1 4 1 2", {0, 0, 1}, 0, 2, 6, 6, {6, 2, 2}},
      {"difference box 0 0 0 4 4 1 cylinder 2 2 -1 0 0 1 1 0 0 1 3", {0, 0, 1}, 0, 1, 16, 4, {6, 0, 2}},
      // Curved faces: as walls, and with silhouettes.
      {"cylinder 0 0 1 0 0 1 1 0 0 1 5", {0, 0, 1}, 1, 6, PI, 2, {4, 0, 0}},
      {"cylinder 0 0 2 1 0 0 0 0 1 1 5", {0, 0, 1}, 1, 3, 10, 4, {2, 0, 2}},
      {"cylinder 0 0 2 1 0 0 0 1 0 1 5", {0, 0, 1}, 1, 3, 10, 4, {2, 0, 2}},
      {"cylinder 0 0 0 0 0 1 1 0 0 1 3", {1, 0, 1}, 0, 3, PI + 6, 4, {2, 0, 2}},
      // Upright walls whose curved edges reach farthest between two of their points.
      {"cylinder 0 0 9 1 0 0 0 0 1 0.5 5", {0, 0, 1}, 8.5, 9.5, 5, 4, {2, 0, 2}},
      {"prism 0 5 0 4 line 0 0 0 arc 2 0 0 2.15 0 0.15 line 2 0 0.3 line 0 0 0.3",
       {0, 0, 1},
       0,
       0.3,
       10.75,
       4,
       {5, 0, 1}},
      {"intersection cylinder 0 0 0 0 0 1 1 0 0 1 5 cylinder -3 0 2 1 0 0 0 0 1 0.5 6",
       {0, 0, 1},
       1.5,
       2.5,
       1.913223,
       4,
       {2, 0, 2}},
      {"sphere 0 0 3 1 0 0 0 1 0 1", {0, 0, 1}, 2, 4, PI, 0, {0, 0, 2}},
      {"sphere 0 0 3 1 0 0 0 1 0 1", {1, 0, 1}, 2, 4, PI * std::sqrt(2), 0, {0, 0, 2}},
      // The shadows of rim, seams and silhouettes touch at their common ends.
      {"difference sphere 0 0 0 0 0 1 1 0 0 1.1 box -9 -9 -9 9 9 0", {0, 0.7, 1}, 0, 1.1, 4.2207, 2, {1, 0, 2}},
      {"torus 0 0 3 0 0 1 1 0 0 3 0.5", {0, 1.5, 1}, 2.5, 3.5, 43.17, 2, {0, 0, 4}},
      // They meet in a circle that is seen edge-on.
      {"union cylinder 0 0 3 1 0 0 0 0 1 1 5 sphere 0 0 3 1 0 0 0 1 0 1.25",
       {0, 0, 1},
       1.75,
       4.25,
       12.70984,
       0,
       {1, 0, 4}},
  };
  Plane const ground(XYZ(0, 0, 1), XYZ(0, 0, 0));
  for (auto const& test : cases) {
    SCOPED_TRACE(testing::Message() << test.solid << " along " << test.direction.x << ' ' << test.direction.z);
    TaggedSolid const solid = makeSolid(test.solid);
    DbgReportCapture const reports;
    ExtrusionAnalyzer::ExtrusionAnalyzerCreateOutcome outcome;
    Owner<ExtrusionAnalyzer> const analyzer =
        ExtrusionAnalyzer::create(solid.m_geom.get(), &ground, test.direction, &outcome);
    EXPECT_EQ(reports.count(""), 0);
    EXPECT_EQ(outcome, ExtrusionAnalyzer::EACOSuccess);
    // The failure is already recorded by the check of the outcome, and the other cases can still
    // run.
    if (!analyzer) continue;
    EXPECT_NEAR(analyzer->getStartParameter(), test.start, 1e-9);
    EXPECT_NEAR(analyzer->getEndParameter(), test.end, 1e-9);
    Face const* const base = asFace(analyzer->getExtrusionBase());
    EXPECT_NEAR(base->computeArea(/*allowNegative=*/true), test.area, 1e-3 * test.area);
    // Holes don't count: the block with a bore still has one loop and the full 4 * 4 = 16.
    EXPECT_EQ(base->numLoops(), 1);
    if (test.numEdges) EXPECT_EQ(countEdges(base), test.numEdges);
    EXPECT_EQ(countAlignments(*analyzer), test.alignments);
  }
}

// Silhouettes touch the shadows of the seams and rims at which they end.
TEST(ExtrusionAnalyzerTest, RoundSolidsFromAllSides) {
  TaggedSolid const sphere = makeSolid("sphere 0 0 3 1 0 0 0 1 0 1");
  TaggedSolid const cylinder = makeSolid("cylinder 0 0 1 0 0 1 1 0 0 1 5");
  Plane const ground(XYZ(0, 0, 1), XYZ(0, 0, 0));
  for (int i = 0; i < 24; ++i) {
    // Slopes grow from 0.15 to 3.6 while the direction turns by 2.4 radians a step, pointing down
    // and up in turn.
    double const slope = 0.15 * (i + 1), angle = 2.4 * i;
    XYZ const direction(slope * std::cos(angle), slope * std::sin(angle), i % 2 ? 1 : -1);
    SCOPED_TRACE(i);
    auto const getArea = [&](TaggedSolid const& solid) {
      // The analyzer is a temporary that owns the base, so the area has to be taken within the
      // same expression.
      return asFace(ExtrusionAnalyzer::createForAPI(solid.m_geom.get(), &ground, direction)->getExtrusionBase())
          ->computeArea(/*allowNegative=*/true);
    };
    // The direction rises or falls by 1, so the shadow of the unit sphere is an ellipse with the
    // half axes 1 and direction.length().
    double const sphereArea = PI * direction.length();
    EXPECT_NEAR(getArea(sphere), sphereArea, 5e-3 * sphereArea);
    // The round end covers PI, and its shift by 5 * slope at a width of 2 adds 10 * slope.
    EXPECT_NEAR(getArea(cylinder), PI + 10 * slope, 1e-3 * (PI + 10 * slope));
  }
}

// The rim between them is so short that the tolerance of its ends would turn it about.
TEST(ExtrusionAnalyzerTest, SilhouetteCloseToSeam) {
  TaggedSolid const cylinder = makeSolid("cylinder 0 0 1 0 0 1 1 0 0 1 5");
  Plane const ground(XYZ(0, 0, 1), XYZ(0, 0, 0));
  for (double angle : {0.0062, 0.0031, -0.0062, 0.02}) {
    // The silhouettes lie at this angle from the x axis, so on the unit circle the rim up to there
    // is as short as 0.0031. Over the height of 5 the shadow shifts by 5 * 2.22 = 11.1, which at a
    // width of 2 gives the 22.2 below.
    XYZ const direction(2.22 * std::sin(angle), -2.22 * std::cos(angle), -1);
    auto const analyzer = ExtrusionAnalyzer::createForAPI(cylinder.m_geom.get(), &ground, direction);
    EXPECT_NEAR(asFace(analyzer->getExtrusionBase())->computeArea(/*allowNegative=*/true), PI + 22.2, 0.025);
  }
}

// Rounded directions and corners part what would fall together by a hair.
TEST(ExtrusionAnalyzerTest, SolidsAlmostAlongTheirSides) {
  struct {
    char const* solid;
    // Over its length of 4 the box drifts by just 0.00007, so its shadow must remain the end face
    // of 1 * 1. Pipes count as full: PI along the axis, and 2 * 20 = 40 for the upright one seen
    // from the side.
    XYZ direction;
    double area;
  } const cases[] = {
      {"box 0 0 0 4 1 1", {4, 0, 0.00007}, 1},
      {"prism 0 0 1 4 line 0 0 0 line 4 0 0 line 4 1 0 line 0 1.00003 0", {4, 0, 0.00004}, 1},
      {"prism 0 0 1 6 line 0 0 0 line 4 0 0 line 4 1 0 line 1 1 0 line 1 3 0 line 0 3 0", {4, 0, 0.00004}, 3},
      {"cylinder 0 0 0 1 0 0 0 0 1 1 4", {4, 0, 0.00005}, PI},
      {"difference cylinder 0 0 0 1 0 0 0 0 1 1 4 cylinder -1 0 0 1 0 0 0 0 1 0.8 6", {4, 0.00002, 0}, PI},
      {"difference cylinder 0 0 0 0 0 1 1 0 0 1 20 cylinder 0 0 -1 0 0 1 1 0 0 0.8 22", {4, 0, 0.0000001}, 40},
      {"revolution 0 0 0 0 0 1 90 2 arc 2.5 0 0 3 0 0.5 arc 3.5 0 0 3 0 -0.5", {1, -2, 0}, 4.979},
  };
  Plane const upright(XYZ(1, 0, 0), XYZ(0, 0, 0));
  for (auto const& test : cases) {
    SCOPED_TRACE(test.solid);
    TaggedSolid const solid = makeSolid(test.solid);
    ExtrusionAnalyzer::ExtrusionAnalyzerCreateOutcome outcome;
    auto const analyzer = ExtrusionAnalyzer::create(solid.m_geom.get(), &upright, test.direction, &outcome);
    EXPECT_EQ(outcome, ExtrusionAnalyzer::EACOSuccess);
    if (!analyzer) continue;
    Face const* const base = asFace(analyzer->getExtrusionBase());
    EXPECT_NEAR(base->computeArea(/*allowNegative=*/true), test.area, 1e-3 * test.area);
    for (ConstEdgeLoopIter it(base); !it.isDone(); it.increment()) {
      XYZ end, nextStart;
      EXPECT_EQ(it.data()->evalxyz(1, base, end, nullptr, nullptr), ERR_SUCCESS);
      EXPECT_EQ(it.data()->next(base)->evalxyz(0, base, nextStart, nullptr, nullptr), ERR_SUCCESS);
      // The loop must stay closed: each edge ends where the next one starts. The limit lies above
      // the drift of the directions, such as 0.00007.
      EXPECT_LT((nextStart - end).length(), 1e-4);
    }
  }
}

// A leaning prism, seen along its edges.
Owner<Geometry> makeLeaningPrism() {
  std::vector<XYZ> corners = {{0, 0, 1}, {2, 1, 1}, {3, 3, 1}, {0, 2, 1}};
  // Corner i + 4 is corner i moved by (2, 0, 4), which is twice the direction (1, 0, 2) used in
  // the test.
  for (int i = 0; i < 4; ++i) corners.push_back(corners[i] + XYZ(2, 0, 4));
  // Corners run counter-clockwise seen from outside, which is why the bottom is listed backwards.
  return makePolyhedron(
      corners, {{{3, 2, 1, 0}}, {{4, 5, 6, 7}}, {{0, 1, 5, 4}}, {{1, 2, 6, 5}}, {{2, 3, 7, 6}}, {{3, 0, 4, 7}}});
}

TEST(ExtrusionAnalyzerTest, BaseAndCopiesOfObliqueExtrusions) {
  Owner<Geometry> const prism = makeLeaningPrism();
  XYZ const x(1, 0, 0), y(0, 1, 0), up(0, 0, 1), origin(7, 7, -1);
  // The base looks to the side of the direction, whichever way the plane and its parameters are turned.
  for (Plane const& plane : {Plane(up, origin), Plane(-up, origin), Plane(x, y, -up, origin)})
    for (double sense : {1, -1}) {
      XYZ const direction = sense * XYZ(1, 0, 2);
      Owner<ExtrusionAnalyzer> original = ExtrusionAnalyzer::createForAPI(prism.get(), &plane, direction);
      ExtrusionAnalyzer const copy(*original);
      // The copy must own all it needs, as the original is gone when it is read.
      original.reset();
      // The prism reaches from z = 1 to 5, that is 2 to 6 above the plane at -1. At a height of 2
      // per step this gives 1 to 3, and -3 to -1 for the reversed direction.
      EXPECT_NEAR(copy.getStartParameter(), sense > 0 ? 1 : -3, 1e-9);
      EXPECT_NEAR(copy.getEndParameter(), sense > 0 ? 3 : -1, 1e-9);
      EXPECT_EQ(copy.getExtrusionDirection(), direction);
      EXPECT_EQ(countAlignments(copy), Alignments({6, 0, 0}));
      Face const* const base = asFace(copy.getExtrusionBase());
      XYZ pnt, normal;
      ASSERT_EQ(base->evaluateAtCenterOfEnvelope(pnt, nullptr, nullptr, normal), ERR_SUCCESS);
      EXPECT_NEAR(pnt.z, -1, 1e-9);
      EXPECT_GT(vecDot(normal, direction), 0);
      EXPECT_NEAR(base->computeArea(/*allowNegative=*/true), 4.5, 1e-9);  // negative when the loop runs backwards
    }
}

TEST(ExtrusionAnalyzerTest, RefusalsNameTheirReason) {
  Owner<Geometry> const box = makeBox(), sheet = makeSheet({makeRectangle({0, 0}, {1, 1})});
  Plane const ground(XYZ(0, 0, 1), XYZ(0, 0, 0));
  XYZ const up(0, 0, 1), sideways(1, 0, 0);
  ExtrusionAnalyzer::ExtrusionAnalyzerCreateOutcome outcome;
  // This direction lies in the plane, so no multiple of it leads from the plane to the solid.
  EXPECT_FALSE(ExtrusionAnalyzer::create(box.get(), &ground, sideways, &outcome));
  EXPECT_EQ(outcome, ExtrusionAnalyzer::EACONotTransverse);
  EXPECT_FALSE(ExtrusionAnalyzer::create(sheet.get(), &ground, up, &outcome));  // without height
  EXPECT_EQ(outcome, ExtrusionAnalyzer::EACOAnalysisFailed);
  EXPECT_THROW(ExtrusionAnalyzer::create(box.get(), &ground, up, nullptr), ArgumentNullException);
  // A block in the corner of an angle, whose shadow is another one.
  TaggedSolid const pieces = makeSolid("union union box 0 0 0 4 1 1 box 0 0 0 1 4 1 box 2.5 2.5 0 3.5 3.5 1");
  EXPECT_FALSE(ExtrusionAnalyzer::create(pieces.m_geom.get(), &ground, up, &outcome));
  EXPECT_EQ(outcome, ExtrusionAnalyzer::EACOAnalysisFailed);

  try {
    ExtrusionAnalyzer::createForAPI(box.get(), &ground, sideways);
    // Reached only if nothing was thrown, which would otherwise pass unnoticed.
    ADD_FAILURE();
  } catch (ArgumentException const& e) {
    EXPECT_STREQ(e.getArgumentName().c_str(), "direction");
    EXPECT_STREQ(e.what(), "Extrusion direction must be transverse to the input plane.");
  }
  try {
    ExtrusionAnalyzer::createForAPI(sheet.get(), &ground, up);
    ADD_FAILURE();
  } catch (InvalidOperationException const& e) {
    EXPECT_STREQ(e.what(), "ExtrusionAnalyzer's analysis failed.");
  }
}

}
