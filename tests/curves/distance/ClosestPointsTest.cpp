/*
 * Checks the searches for closest points between curves and between lines, and the refinement of a
 * single pair, against distances worked out by hand or sampled. Small factories build the curves,
 * and findClosest gathers the results of one search in a Found. It takes the bound flags from the
 * curves themselves, so tests that need other flags, normalized parameters or null outputs call
 * the search directly. Where a test swaps the two curves, the status and the number of pairs must
 * stay the same.
 */
#include "curves/distance/ClosestPoints.h"

#include <gtest/gtest.h>

#include <memory>
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/CurveSamples.h"

namespace {

XYZ const ORIGIN(0, 0, 0), X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

using Curve = std::shared_ptr<GCurve const>;

Curve segment(XYZ const& start, XYZ const& end) { return Curve(new GLine(start, end)); }
Curve line(XYZ const& pnt, XYZ const& dir) { return Curve(new GLine(false, pnt, dir)); }
Curve circle(XYZ const& centre, double radius) { return Curve(new GArc(centre, radius, X, Y)); }
Curve arc(double radius, double start, double end, XYZ const& centre = ORIGIN) {
  double const range[2] = {start, end};
  return Curve(new GArc(centre, radius, X, Y, range));
}
// Nodes sit at the parameters 0, 1, 2 and so on, and each needs its own tangent. The offset moves
// the nodes but not the tangents, so the shape stays the same.
Curve spline(std::vector<XYZ> const& pnts, std::vector<XYZ> const& tangents, XYZ const& offset = ORIGIN) {
  Arr<XYZ> nodes, derivs;
  Arr<double> params;
  for (XYZ const& pnt : pnts) nodes.append(pnt + offset);
  for (XYZ const& tangent : tangents) derivs.append(tangent);
  for (int i = 0; i < nodes.size(); ++i) params.append(i);
  auto* curve = new GHermiteSpline(nodes, derivs, params, false);
  curve->boundCurve(0, nodes.size() - 1);
  return Curve(curve);
}

// Each piece has four poles of its own.
Curve cubic(std::initializer_list<WPoint> pnts) {
  Arr<WPoint> poles;
  Arr<double> knots;
  for (WPoint const& pnt : pnts) poles.append(pnt);
  // Integer division repeats each knot four times: 8 poles get 0 0 0 0 1 1 1 1 2 2 2 2. At a knot
  // of that multiplicity a cubic may jump, here from the fourth pole to the fifth, which is how
  // the cases below get a curve with a gap. The number of poles has to be a multiple of four.
  for (int i = 0; i < poles.size() + 4; ++i) knots.append(i / 4);
  auto* curve = new GNurbSpline(3, /*rational=*/false, /*periodic=*/false, poles, knots);
  curve->boundCurve(0, poles.size() / 4);
  return Curve(curve);
}

// Entry i of every array belongs to the same pair. The index of params and points tells the curve,
// 0 for the first.
struct Found {
  Err err;
  Arr<double> params[2], distances;
  Arr<double[3]> points[2];
};

// Bounds are respected for each curve that has them, and parameters come back raw, not normalized.
Found findClosest(GCurve const& curve1, GCurve const& curve2, bool keepAllMinima = false) {
  Found found;
  found.err = closestPointsOnCurves(&curve1, &curve2, curve1.isBound(), curve2.isBound(), /*normalized1=*/false,
                                    /*normalized2=*/false, &found.params[0], &found.params[1], &found.points[0],
                                    &found.points[1], &found.distances, keepAllMinima);
  return found;
}

struct Case {
  char const* name;
  Curve curve1, curve2;
  Err err;
  // Where the search reports no pairs, this and dist are both 0.
  int numPairs;
  double dist;
};

TEST(ClosestPointsTest, OnePairOrMany) {
  // These ends and tangents give the parabola x = 2t, y = 2t - 2t * t for t from 0 to 1.
  std::initializer_list<XYZ> const bowPnts = {{0, 0, 0}, {2, 0, 0}}, bowTangents = {{2, 2, 0}, {2, -2, 0}};
  Curve const bow = spline(bowPnts, bowTangents);
  Owner<GCurve> const bowCopy = bow->copy();
  // Reaches back beyond the start of bow, so the two share only the stretch from 0 to 0.5.
  bowCopy->boundCurve(-0.2, 0.5);
  Curve const bowStart(bowCopy->copyVirtual());
  // Runs straight along y = 0 up to 2 * X, then bends down and away from the line y = 1. Only the
  // first piece keeps a constant distance from that line, so the search reports a singular case
  // and not a parallel one.
  Curve const partlyStraight = spline({ORIGIN, 2 * X, 3 * X - Y}, {2 * X, 2 * X, X - 2 * Y});
  // Curves that stay equally near along a whole stretch give a status and no pairs. The arc that
  // starts at -0.001 gives two: its end is only about 6e-7 farther away than the point at angle 0.
  // Coaxial arcs that don't overlap are closest at the angles 1 and 2, a chord of 2 * sin(0.5) at
  // height 1. In the first cubic with a gap, the second piece starts at (5, 5), 1 below the line,
  // while the first ends at (3, 4), 2 below. In the other, the end (3, 0) before the gap wins over
  // (5, 0) after it.
  Case const cases[] = {
      {"circle and upright line", circle(ORIGIN, 1), line(3 * X, Z), ERR_SUCCESS, 1, 2},
      {"circle and its axis", circle(ORIGIN, 1), line(ORIGIN, Z), ERR_PARALLEL, 0, 0},
      {"coaxial circles", circle(ORIGIN, 1), circle(Z, 2), ERR_PARALLEL, 0, 0},
      {"circles side by side", circle(ORIGIN, 1), circle(5 * X, 1), ERR_SUCCESS, 1, 3},
      {"bound circles side by side", arc(1, 0, TWO_PI), circle(5 * X, 1), ERR_SUCCESS, 1, 3},
      {"seam near the closest point", arc(1, 0.001, TWO_PI + 0.001), circle(5 * X, 1), ERR_SUCCESS, 1, 3},
      {"end about as near as the closest point", arc(1, -0.001, 1), circle(5 * X, 1), ERR_SUCCESS, 2, 3},
      {"coaxial arcs that face each other", arc(1, 0, 2), arc(2, 1, 3, Z), ERR_PARALLEL, 0, 0},
      {"coaxial arcs that don't", arc(1, 0, 1), arc(1, 2, 3, Z), ERR_SUCCESS, 1, std::hypot(1, 2 * std::sin(0.5))},
      {"spline moved across its plane", bow, spline(bowPnts, bowTangents, Z), ERR_PARALLEL, 0, 0},
      {"spline and part of it", bow, bowStart, ERR_PARALLEL, 0, 0},
      {"spline moved in its plane", bow, spline(bowPnts, bowTangents, 5 * X), ERR_SUCCESS, 1, 3},
      {"line beside a straight spline", spline({ORIGIN, 2 * X}, {X, 3 * X}), line(Y, X), ERR_PARALLEL, 0, 0},
      {"line beside a partly straight spline", partlyStraight, line(Y, X), ERR_SINGULAR, 0, 0},
      {"line beside a cubic that bends more elsewhere", cubic({{6, 3}, {7, 5}, {10, 9}, {1, 8}}),
       segment(XYZ(10, 4, 3), XYZ(5, 4, 3)), ERR_SUCCESS, 1, 3},
      {"line beside a cubic with a gap", cubic({{0, 0}, {1, 1}, {2, 2}, {3, 4}, {5, 5}, {6, 2}, {7, 1}, {8, 0}}),
       segment(6 * Y, 8 * X + 6 * Y), ERR_SUCCESS, 1, 1},
      {"line beside the end before a gap", cubic({{0, 0}, {1, 0}, {2, 0}, {3, 0}, {5, 0}, {6, 0}, {7, 0}, {8, 0}}),
       segment(XYZ(3.5, 1, 0), XYZ(3.5, 5, 0)), ERR_SUCCESS, 1, std::hypot(0.5, 1)},
      {"equal segments side by side", segment(ORIGIN, X), segment(Y, X + Y), ERR_PARALLEL, 0, 0},
      {"equal segments in a row", segment(ORIGIN, X), segment(3 * X + Y, 4 * X + Y), ERR_SUCCESS, 1, std::hypot(2, 1)},
      {"skew lines", line(ORIGIN, X), line(3 * Z, Y), ERR_SUCCESS, 1, 3},
      {"crossing segments", segment(-X, X), segment(-Y, Y), ERR_SUCCESS, 1, 0},
  };
  for (Case const& c : cases) {
    for (bool const swapped : {false, true}) {
      Found const found = findClosest(swapped ? *c.curve2 : *c.curve1, swapped ? *c.curve1 : *c.curve2);
      EXPECT_EQ(found.err, c.err) << c.name;
      EXPECT_EQ(found.distances.size(), c.numPairs) << c.name;
      // The least distance comes first. An empty result counts as 0 to match the table.
      EXPECT_NEAR(found.distances.empty() ? 0 : found.distances[0], c.dist, 1e-9) << c.name;
      // Asking for all minima may add pairs but must not change the status.
      EXPECT_EQ(findClosest(*c.curve1, *c.curve2, true).err, c.err) << c.name;
    }
  }
}

// Bounded beyond its knots, where the weight vanishes at the square root of 2.
TEST(ClosestPointsTest, SearchesEndWhereACurveRunsThroughInfinity) {
  Arr<WPoint> poles;
  for (WPoint const& pole : {WPoint(0, 0, 0, 1), WPoint(1, 3, 0, 1), WPoint(4, 1, 2, 0.5)}) poles.append(pole);
  Arr<double> knots;
  // The knots are 0 0 0 1 1 1, so with the weights 1, 1 and 0.5 the weight at t is 1 - t * t / 2.
  // The bounds 0 to 2 take in its root, where the point runs off to infinity. The search has to
  // come back with an error there instead of looping on.
  for (int i = 0; i < 6; ++i) knots.append(i / 3);
  GNurbSpline conic(2, /*rational=*/true, /*periodic=*/false, poles, knots);
  conic.boundCurve(0, 2);
  EXPECT_EQ(findClosest(conic, *segment(XYZ(0, 5, 1), XYZ(9, 2, 3))).err, ERR_SINGULAR);
}

TEST(ClosestPointsTest, CrestsOfAWave) {
  constexpr int numCrests = 20;
  std::vector<XYZ> pnts;
  // The nodes alternate between y = 0 and y = 1 with level tangents, so the crests are at x = 1,
  // 3, ..., 39. All 20 are 2 away from the line y = 3, and pairs that tie are all returned even
  // without keepAllMinima.
  for (int i = 0; i <= 2 * numCrests; ++i) pnts.emplace_back(i, i % 2, 0);
  Curve const wave = spline(pnts, std::vector<XYZ>(pnts.size(), X));
  Found const found = findClosest(*wave, *line(3 * Y, X));
  EXPECT_EQ(found.err, ERR_SUCCESS);
  EXPECT_EQ(found.distances.size(), numCrests);
}

// Only curve1 is sampled, at 201 evenly spaced normalized parameters, and each sample is projected
// onto curve2. The result can therefore be somewhat above the true distance, but not below it
// beyond rounding.
double sampleDistance(GCurve const& curve1, GCurve const& curve2) {
  constexpr int numSteps = 200;
  double least = UNSET_DOUBLE;
  for (int i = 0; i <= numSteps; ++i) {
    XYZ pnt;
    double t, dist;
    curve1.evaluate(true, double(i) / numSteps, pnt);
    EXPECT_EQ(curve2.invertPoint(pnt, &t, &dist), ERR_SUCCESS);
    least = std::min(least, dist);
  }
  return least;
}

// Corners and ends are closest as well as places between them.
TEST(ClosestPointsTest, NoSampleIsCloser) {
  Trf motion;
  for (int turn = 1; turn < 6; ++turn) {
    EXPECT_EQ(motion.setToRotationAtPoint(turn, XYZ(1, turn, -2), XYZ(2, 4, turn)), ERR_SUCCESS);
    for (CurveSample const& sample1 : CURVE_SAMPLES)
      for (CurveSample const& sample2 : CURVE_SAMPLES) {
        Owner<GCurve> const curve1 = sample1.make(), curve2 = sample2.make();
        // Only the second curve moves, so each turn puts the same two shapes in a new position to
        // each other.
        EXPECT_EQ(curve2->transform(motion), ERR_SUCCESS);
        Found const found = findClosest(*curve1, *curve2), swapped = findClosest(*curve2, *curve1);
        SCOPED_TRACE(std::string(sample1.name) + " and " + sample2.name);
        ASSERT_EQ(found.err, ERR_SUCCESS);
        ASSERT_EQ(found.distances.size(), swapped.distances.size());
        double const sampled = sampleDistance(*curve1, *curve2);
        EXPECT_LE(found.distances[0], sampled + 1e-9);
        // The slack allows for the coarse sampling. A result much below the sampled distance would
        // mean that the points found aren't on the curves.
        EXPECT_GT(found.distances[0], sampled - 0.02);
        for (int i = 0; i < found.distances.size(); ++i) {
          XYZ const pnts[2] = {found.points[0][i], found.points[1][i]};
          EXPECT_NEAR(vecDist(pnts[0], pnts[1]), found.distances[i], 1e-12);
          // The order of the pairs may differ after a swap, so each point is looked for among all
          // points of the swapped search.
          bool const isInBoth = std::any_of(swapped.points[1].begin(), swapped.points[1].end(),
                                            [&](double const* pnt) { return vecDist(pnt, pnts[0]) < 1e-6; });
          EXPECT_TRUE(isInBoth);
        }
      }
  }
}

TEST(ClosestPointsTest, AllCriticalPairsFollowTheIntersections) {
  Found const found = findClosest(*circle(ORIGIN, 1), *circle(1.5 * X, 1), true);
  // The circles cross twice, which gives the two zeros. On the x axis the first circle passes
  // through -1 and 1, the second through 0.5 and 2.5, which gives 1 to 0.5, 1 to 2.5, -1 to 0.5
  // and -1 to 2.5.
  double const expected[] = {0, 0, 0.5, 1.5, 1.5, 3.5};
  ASSERT_EQ(found.distances.size(), 6);
  for (int i = 0; i < 6; ++i) EXPECT_NEAR(found.distances[i], expected[i], 1e-9);

  // Every end with every other one, whether the distance is least there or not.
  Curve const wall = segment(3 * X - Y, 3 * X + 2 * Y), arcs[] = {arc(1, 0, 1), arc(1, 0, 1), arc(1, 6, 7)};
  for (Curve const& bow : arcs) {
    // True for the first arc only, as this compares addresses. The second arc is equal to it but
    // searched beyond its bounds, and the third runs across the angle 2 * pi. The pairs of ends
    // are expected in all three cases.
    bool const withinBounds = &bow == arcs;
    Arr<double> distances;
    ASSERT_EQ(closestPointsOnCurves(bow.get(), wall.get(), withinBounds, /*withinBounds2=*/true, /*normalized1=*/false,
                                    /*normalized2=*/false, nullptr, nullptr, nullptr, nullptr, &distances, true),
              ERR_SUCCESS);
    for (int end1 = 0; end1 < 2; ++end1)
      for (int end2 = 0; end2 < 2; ++end2) {
        XYZ pnts[2];
        bow->getEnd(end1, pnts[0]);
        wall->getEnd(end2, pnts[1]);
        EXPECT_TRUE(std::any_of(distances.begin(), distances.end(),
                                [&](double dist) { return almostEqual(dist, vecDist(pnts[0], pnts[1])); }));
      }
  }

  Found const crossing = findClosest(*segment(-X, X), *line(ORIGIN, Y), true);
  // The ends of the segment are 1 away from the line but add no pairs of their own.
  EXPECT_EQ(crossing.distances.size(), 1);
}

TEST(ClosestPointsTest, BeyondBoundsAndNormalized) {
  // The closest point of the full circle is at angle 0, outside the arc from 7 to 8.
  Curve const beside = arc(1, 7, 8), upright = line(3 * X, Z);
  Arr<double> raw, normalized;
  EXPECT_EQ(closestPointsOnCurves(beside.get(), upright.get(), false, false, false, false, &raw, nullptr), ERR_SUCCESS);
  EXPECT_EQ(closestPointsOnCurves(upright.get(), beside.get(), false, true, false, true, nullptr, &normalized),
            ERR_SUCCESS);
  ASSERT_EQ(raw.size(), 1);
  ASSERT_EQ(normalized.size(), 1);
  // The search may answer with any turn of the circle, so whole turns are taken off first.
  EXPECT_NEAR(std::remainder(raw[0], TWO_PI), 0, 1e-9);
  // Within its bounds the arc is closest at its start: 7 is about 0.72 past a full turn, and the
  // distance grows from there to 8.
  EXPECT_NEAR(normalized[0], 0, 1e-12);

  DbgReportCapture const reports;
  // Three kinds of bad input: no curve, the same curve twice, and a line without bounds that is to
  // be searched within them.
  for (GCurve const* other : {static_cast<GCurve const*>(nullptr), beside.get(), upright.get()}) {
    // Makes sure there is something to clear, since a failed call must not leave old results
    // behind.
    raw.append(1);
    EXPECT_EQ(closestPointsOnCurves(beside.get(), other, true, true, false, false, &raw, nullptr), ERR_BAD_ARGUMENTS);
    EXPECT_TRUE(raw.empty());
  }
  EXPECT_EQ(reports.count("Invalid input for closestPointsOnCurves."), 3);
}

// Unlike the search on curves, the one on lines fills in a pair even when it returns ERR_PARALLEL.
// Line parameters are lengths from the start: reversed has its end (3, 1, 0) at 2, and the point
// beside the origin at 5. Parallel lines whose bounded parts don't overlap have a single closest
// pair and count as a success, as with unit and reversed, which are closest at x = 1 and x = 3.
TEST(ClosestPointsOnLinesTest, WithinBoundsAndParallel) {
  GLine const unit(ORIGIN, X), reversed(XYZ(5, 1, 0), XYZ(3, 1, 0)), above(XYZ(0.5, 3, 2), XYZ(0.5, 4, 2));
  GLine const beside(XYZ(0.25, 1, 0), XYZ(0.75, 1, 0)), overlapping(XYZ(0.25, 1, 0), XYZ(5, 1, 0));
  GLine offset(false, XYZ(0, 1, 0), X);
  offset.boundCurve(2, 6);
  struct {
    GLine const& line;
    bool within1, within2;
    Err err;
    double param1, param2, dist;
  } const cases[] = {{above, true, true, ERR_SUCCESS, 0.5, 0, std::hypot(3, 2)},
                     {above, true, false, ERR_SUCCESS, 0.5, -3, 2},
                     {reversed, true, true, ERR_SUCCESS, 1, 2, std::hypot(2, 1)},
                     {beside, true, true, ERR_PARALLEL, 0.75, 0.5, 1},
                     {overlapping, true, true, ERR_PARALLEL, 0.25, 0, 1},
                     {reversed, true, false, ERR_PARALLEL, 0, 5, 1},
                     {offset, false, true, ERR_PARALLEL, 2, 2, 1},
                     {offset, false, false, ERR_PARALLEL, 0, 0, 1}};
  for (auto const& c : cases) {
    double param1, param2, dist;
    EXPECT_EQ(closestPointsOnLines(&unit, &c.line, c.within1, c.within2, false, false, &param1, &param2, nullptr,
                                   nullptr, &dist),
              c.err);
    EXPECT_NEAR(param1, c.param1, 1e-12) << &c - cases;
    EXPECT_NEAR(param2, c.param2, 1e-12) << &c - cases;
    EXPECT_NEAR(dist, c.dist, 1e-12) << &c - cases;
  }
}

// The closest points are the top of the wide circle, y = 100, and the bottom of the small one, y =
// 100.49. Their angles pi / 2 and 3 * pi / 2 lie inside the windows. The radii make the speeds 100
// and 0.01, so steps in length and in parameter can't be confused unnoticed.
TEST(RefineClosestPointsTest, StartsWhereTheParametersSay) {
  // Both curves run far from unit speed.
  Curve const wide = circle(ORIGIN, 100), small = circle(XYZ(0, 100.5, 0), 0.01);
  double const windows[2][2] = {{1, 2}, {4, 5}};
  double param1 = 1.5, param2 = 4.5, dist;
  // Starts out as the wrong answer, so the check below shows that the call wrote it.
  bool singular = true;
  EXPECT_EQ(refineCurveClosestPoints(wide.get(), small.get(), windows[0], windows[1], &param1, &param2, nullptr,
                                     nullptr, &dist, &singular),
            ERR_SUCCESS);
  EXPECT_NEAR(param1, HALF_PI, 1e-9);
  EXPECT_NEAR(param2, 3 * HALF_PI, 1e-9);
  EXPECT_NEAR(dist, 0.49, 1e-9);
  EXPECT_FALSE(singular);

  // This window ends before pi / 2, about 1.571, so the refinement has to leave it and must keep
  // the caller's start value.
  double const beside[2] = {1, 1.5};
  param1 = 1.4;
  EXPECT_EQ(refineCurveClosestPoints(wide.get(), small.get(), beside, windows[1], &param1, &param2), ERR_LEFT_WINDOW);
  EXPECT_EQ(param1, 1.4);
  // The windows share no angle, so only opposite points of the coaxial circles can be critical.
  // Every such pair is equally far apart, which leaves no isolated solution: the call succeeds but
  // reports it as singular.
  Curve const coaxial = circle(Z, 50);
  EXPECT_EQ(refineCurveClosestPoints(wide.get(), coaxial.get(), windows[0], windows[1], &param1, &param2, nullptr,
                                     nullptr, nullptr, &singular),
            ERR_SUCCESS);
  EXPECT_TRUE(singular);
}

}
