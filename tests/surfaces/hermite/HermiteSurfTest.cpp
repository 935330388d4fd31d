/*
 * Checks the surface that interpolates a grid of points by cubic patches: its construction,
 * evaluation, normals, bounding box, projections, and sections with lines and planes. Most tests
 * sample a simple function on a grid of unit steps, then compare answers with the function or with
 * a dense search over the surface. Closed tubes check that answers respect period and envelope.
 * Several tests call a query once under a large envelope and again without it, because grids kept
 * from the first call must not spoil the second.
 */
#include "surfaces/hermite/HermiteSurf.h"

#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/Plane.h"

namespace {

// Points for u and v from 0 in steps of 1, u fastest.
template <class Fcn>
Arr<XYZ> sample(int numU, int numV, Fcn fcn) {
  Arr<XYZ> pnts;
  for (int j = 0; j < numV; ++j)
    for (int i = 0; i < numU; ++i) pnts.append(fcn(i, j));
  return pnts;
}

// Parameters 0 to n - 1, so that uv values can be read as indices of nodes.
Arr<double> count(int n) {
  Arr<double> params;
  for (int i = 0; i < n; ++i) params.append(i);
  return params;
}

// The lists of tangents and twists stay empty, so the surface has to find its own.
template <class Fcn>
Owner<HermiteSurf> interpolate(int numU, int numV, Fcn fcn) {
  return HermiteSurf::create(numU, numV, sample(numU, numV, fcn), false, false, count(numU), count(numV), {}, {}, {},
                             {});
}

XYZ normalAt(Surface const& surface, UV const& uv) {
  XYZ N;
  surface.evaluate(uv, nullptr, nullptr, nullptr, N);
  return N;
}

TEST(HermiteSurfTest, ListsMustFitTogether) {
  // Twelve points: three columns in u and four rows in v.
  Arr<XYZ> const pnts = sample(3, 4, [](int i, int j) { return XYZ(i, j, i * j); });
  struct {
    char const* name;
    bool closedU;
    // What fits here: end tangents in u, two for each of the 4 rows, make 8; in v, two for each of
    // the 3 columns, make 6. Twists need one per node, 12, or one per corner, 4, but not both, and
    // only along with end tangents. A closed u counts 4 nodes for 3 columns, as the last node
    // repeats the first.
    int numU, endsU, endsV, corners, twists;
    bool fits;
  } const cases[] = {{"nothing else", false, 3, 0, 0, 0, 0, true},
                     {"closed", true, 4, 0, 0, 0, 0, true},
                     {"closed, a point too few", true, 3, 0, 0, 0, 0, false},
                     {"end tangents", false, 3, 8, 6, 0, 0, true},
                     {"too few end tangents", false, 3, 7, 6, 0, 0, false},
                     {"end tangents across the seam", true, 4, 8, 0, 0, 0, false},
                     {"twists", false, 3, 8, 6, 0, 12, true},
                     {"too few twists", false, 3, 8, 6, 0, 11, false},
                     {"corner twists", false, 3, 8, 6, 4, 0, true},
                     {"too few corner twists", false, 3, 8, 6, 3, 0, false},
                     {"both kinds of twists", false, 3, 8, 6, 4, 12, false},
                     {"twists without end tangents", false, 3, 0, 0, 0, 12, false}};
  auto const list = [](int n) {
    Arr<XYZ> vecs;
    for (int i = 0; i < n; ++i) vecs.append(XYZ(1, 0, 0));
    return vecs;
  };
  for (auto const& c : cases) {
    auto const create = [&] {
      return HermiteSurf::create(c.numU, 4, pnts, c.closedU, false, {}, {}, list(c.endsU), list(c.endsV),
                                 list(c.corners), list(c.twists));
    };
    if (c.fits)
      EXPECT_TRUE(create()->isValid()) << c.name;
    else
      EXPECT_THROW(create(), ArgumentsInconsistentException) << c.name;
  }
}

// A surface that the grid can follow exactly: its derivatives tell whether tangents and twists are right.
TEST(HermiteSurfTest, FollowsASaddle) {
  // In parameters the surface is (u, 2v, uv). Its derivatives are (1, 0, v) and (0, 2, u), its
  // mixed derivative is (0, 0, 1), and its second derivative along v vanishes.
  Owner<HermiteSurf> const surface = interpolate(4, 5, [](int i, int j) { return XYZ(i, 2 * j, i * j); });
  // Two opposite corners of the grid and a place inside a patch.
  for (UV const& uv : {UV(0, 0), UV(1.3, 2.6), UV(3, 4)}) {
    XYZ P;
    double D1[2][3], D2[2][2][3];
    surface->evaluate(uv, P, D1, D2);
    EXPECT_LT(vecDist(P, XYZ(uv.u, 2 * uv.v, uv.u * uv.v)), 1e-12);
    EXPECT_LT(vecDist(D1[0], XYZ(1, 0, uv.v)), 1e-12);
    EXPECT_LT(vecDist(D1[1], XYZ(0, 2, uv.u)), 1e-12);
    EXPECT_LT(vecDist(D2[0][1], XYZ(0, 0, 1)), 1e-12);
    EXPECT_LT(vecDist(D2[1][1], XYZ()), 1e-11);
  }
}

TEST(HermiteSurfTest, ClosesItsPeriod) {
  auto const ring = [](int i, int j) { return XYZ(2 * std::cos(i * HALF_PI), 2 * std::sin(i * HALF_PI), j); };
  // Four points and five nodes: the fifth closes the circle and has no point of its own. Without
  // given parameters they follow from the distances between the points.
  Owner<HermiteSurf> const surface = HermiteSurf::create(5, 3, sample(4, 3, ring), true, false);
  double period = 0;
  ASSERT_TRUE(surface->isParamCyclic(0, &period));
  // Neighbouring points on the circle of radius 2 lie a chord of the root of 8 apart, and four
  // chords make the period.
  EXPECT_NEAR(period, 4 * std::sqrt(8.0), 1e-12);
  EXPECT_FALSE(surface->isParamCyclic(1));
  for (double const u : {0.0, 0.4 * period, 0.9 * period}) {
    XYZ P, next;
    surface->evaluate(UV(u, 1), P);
    // Evaluation takes parameters outside the first period, too.
    surface->evaluate(UV(u + period, 1), next);
    EXPECT_LT(vecDist(P, next), 1e-12);
  }
}

// Faces on both sides of the seam of a tube.
TEST(HermiteSurfTest, AnswersInThePeriodAroundTheEnvelope) {
  auto const ring = [](int i, int j) { return XYZ(2 * std::cos(i * HALF_PI), 2 * std::sin(i * HALF_PI), j); };
  Owner<HermiteSurf> const tube = HermiteSurf::create(5, 3, sample(4, 3, ring), true, false);
  double period = 0;
  ASSERT_TRUE(tube->isParamCyclic(0, &period));
  for (double const start : {-0.7, 0.0, 0.6, 1.3}) {
    // Each envelope is half a period wide. The one from 0.6 to 1.1 periods spans the seam, and the
    // first one lies wholly below zero.
    tube->setEnvelope(Envelope(UV(start * period, 0), UV((start + 0.5) * period, 2)));
    UV const uv((start + 0.3) * period, 1);
    XYZ P;
    tube->evaluate(uv, P);
    UV found;
    // The factor moves the point off the tube and a little up, without turning it around the axis.
    // The foot has to keep the u of this envelope: -0.4 periods for the first start, not 0.6.
    ASSERT_EQ(tube->projectPntToSurf(P * 1.1, found), ERR_SUCCESS);
    EXPECT_NEAR(found.u, uv.u, 0.1) << start;

    // Runs level from the axis through P to twice its distance, so within its ends it meets the
    // tube once.
    GLine const line(XYZ(0, 0, P.z), P * 2 - XYZ(0, 0, P.z));
    bool isHit = false;
    Arr<double[2]> hits;
    ASSERT_EQ(tube->intersectWithLine(&line, /*withinLine=*/true, false, &isHit, &hits), ERR_SUCCESS);
    ASSERT_EQ(hits.size(), 1) << start;
    EXPECT_NEAR(hits[0][0], uv.u, 1e-9) << start;
    // The other side of the tube lies beyond the envelope, but on the surface.
    ASSERT_EQ(tube->intersectWithLine(&line, /*withinLine=*/false, false, &isHit, &hits), ERR_SUCCESS);
    EXPECT_EQ(hits.size(), 2) << start;
  }
}

TEST(HermiteSurfTest, FailedComputationLeavesNothingToEvaluate) {
  Owner<HermiteSurf> const surface = interpolate(4, 4, [](int i, int j) { return XYZ(i, j, 0); });
  Arr<double[3]> pnts(9);
  Arr<double> tooClose = count(3);
  // Leaves a gap of 1e-10 between the last two nodes, which is too small to divide by.
  tooClose[2] = 1 + 1e-10;
  EXPECT_EQ(surface->compute(3, 3, pnts, nullptr, &tooClose), ERR_BAD_ARGUMENTS);
  // The surface was valid before the call; a refused computation doesn't bring the old shape back.
  EXPECT_FALSE(surface->isValid());
  XYZ P(7, 7, 7), N;
  // The outputs start with other values, which shows that evaluating an invalid surface overwrites
  // them: zeros for point and derivatives, and a unit vector as normal.
  double D2[2][2][3] = {{{7}}};
  DbgReportCapture const reports;
  surface->evaluate(UV(3, 3), P, nullptr, D2, N);
  EXPECT_EQ(reports.count("Invalid HermiteSurf object for evaluate()."), 1);
  EXPECT_TRUE(P.isZero() && N == XYZ(1, 0, 0) && D2[0][0][0] == 0);
  EXPECT_EQ(surface->copyVirtual(true), nullptr);
}

// A fan whose tip is one of the four sides: there the normal goes on as it was.
TEST(HermiteSurfTest, NormalsReachCollapsedSides) {
  for (int collapsed = 0; collapsed < 2; ++collapsed)
    for (bool const atEnd : {false, true}) {
      Owner<HermiteSurf> const surface = interpolate(4, 4, [&](int i, int j) {
        double const along = collapsed == 0 ? j : i, across = collapsed == 0 ? i : j;
        // The radius falls to 0 on one side, where the points for different values of along
        // coincide. The derivative along that side vanishes, so the cross product of the two
        // derivatives gives no normal there.
        double const radius = atEnd ? 3 - across : across;
        return XYZ(radius * std::cos(0.2 * along), radius * std::sin(0.2 * along), 0);
      });
      // The flag turns the normal over, and the tip has to follow it as well.
      for (bool const flag : {true, false}) {
        surface->setOrientFlag(flag);
        UV tip(1.5, 1.5), near = tip;
        tip[collapsed] = atEnd ? 3 : 0;
        near[collapsed] = atEnd ? 2.9 : 0.1;
        // The fan is flat, so the normal a tenth of a step away is the one to expect.
        EXPECT_LT(vecDist(normalAt(*surface, tip), normalAt(*surface, near)), 1e-9) << collapsed << atEnd;
      }
    }
}

// The nodes stand on the diagonals, so that the patch that closes the period reaches farthest in x.
TEST(HermiteSurfTest, BoxHoldsAllPatches) {
  auto const ring = [](int i, int j) {
    // The nodes stand at 45, 135, 225 and 315 degrees and reach only the root of 2 in x. The last
    // patch runs from 315 degrees back to 45 and bulges to about 2.
    double const angle = PI / 4 + i * HALF_PI;
    return XYZ(2 * std::cos(angle), 2 * std::sin(angle), j);
  };
  Owner<HermiteSurf> const surface = HermiteSurf::create(5, 2, sample(4, 2, ring), true, false);
  double corners[2][2];
  ASSERT_EQ(surface->getWorkingCorners(corners), ERR_SUCCESS);
  Outline box;
  ASSERT_EQ(surface->computeBoundingBoxOfFullSurface(&box), ERR_SUCCESS);
  for (int i = 0; i < 100; ++i) {
    XYZ P;
    surface->evaluate(UV(corners[1][0] * i / 100, 0.5), P);
    EXPECT_TRUE(box.contains(P, DOUBLE_EPS)) << i;
  }
  // Keeps the box from being merely large: 4 by 4 by 1 has a diagonal of about 5.7.
  EXPECT_LT(box.getDiagonalLength(), 7);
}

TEST(HermiteSurfTest, ProjectionKeepsSmallDistances) {
  Owner<HermiteSurf> const surface = interpolate(4, 4, [](int i, int j) { return XYZ(i, j, 0.1 * i * i); });
  UV const uv(1.2, 2.3);
  XYZ P;
  surface->evaluate(uv, P);
  // Small heights over a place between the nodes. An error of 1e-9 must not drown in the search
  // for the foot.
  for (double const height : {1e-5, 1e-3}) {
    UV found;
    double dist = 0;
    ASSERT_EQ(surface->projectPntToSurf(P + normalAt(*surface, uv) * height, found, &dist), ERR_SUCCESS);
    EXPECT_NEAR(dist, height, 1e-9);
  }
  // An envelope that shrinks leaves the grid of the larger one behind.
  surface->setEnvelope(Envelope(UV(-3, -3), UV(3, 3)));
  UV found;
  // This result isn't compared; the call is there for the grid made under the wide envelope.
  // Without it the second projection would have nothing left over to cope with.
  ASSERT_EQ(surface->projectPntToSurf(P, found), ERR_SUCCESS);
  surface->unsetEnvelope();
  ASSERT_EQ(surface->projectPntToSurf(P, found), ERR_SUCCESS);
  EXPECT_LT(vecDist2d(found, uv), 1e-9);
}

TEST(HermiteSurfTest, ProjectionFindsTheNearestOfManyWaves) {
  Owner<HermiteSurf> const surface =
      interpolate(50, 40, [](int i, int j) { return XYZ(i, j, std::sin(0.8 * i) * std::cos(0.5 * j)); });
  for (int k = 1; k < 25; ++k) {
    // The points spread over x from 2 to 48 and over heights from -2.3 to 2.3, so they lie above,
    // below and among the waves.
    XYZ const pnt(2 * k, std::fmod(7.3 * k, 39), 0.2 * k - 2.5);
    double nearest = UNSET_DOUBLE, dist = 0;
    // A plain search over four samples per unit in both directions. The projection must be at
    // least as near as its best sample, which a foot on the wrong wave would not be.
    for (int i = 0; i <= 49 * 4; ++i)
      for (int j = 0; j <= 39 * 4; ++j) {
        XYZ P;
        surface->evaluate(UV(i / 4.0, j / 4.0), P);
        nearest = std::min(nearest, vecDist(P, pnt));
      }
    UV found;
    ASSERT_EQ(surface->projectPntToSurf(pnt, found, &dist), ERR_SUCCESS);
    EXPECT_LE(dist, nearest + DOUBLE_EPS) << k;
  }
}

// Newton's method likes to end at a pole, and doesn't get away from it.
TEST(HermiteSurfTest, PolesDontHideNearerPlaces) {
  auto const makeDisk = [](double bend) {
    return HermiteSurf::create(5, 3,
                               sample(4, 3,
                                      [bend](int i, int j) {
                                        // Radii 2, 1, 0: the last line of v is the pole in the
                                        // middle. A bend above 0 lets the disk fall off to both
                                        // sides in x.
                                        double const radius = 2 - j, x = radius * std::cos(i * HALF_PI);
                                        return XYZ(x, radius * std::sin(i * HALF_PI), -bend * x * x);
                                      }),
                               true, false);
  };
  UV found;
  double dist = 0;
  ASSERT_EQ(makeDisk(0)->projectPntToSurf(XYZ(10, 0.5, 1), found, &dist), ERR_SUCCESS);
  // The pole is about 10.06 away from the point, the rim about 8.08. The limit lies between them,
  // close to the rim.
  EXPECT_LT(dist, 8.1);

  Owner<HermiteSurf> const roof = makeDisk(0.3);
  double corners[2][2];
  ASSERT_EQ(roof->getWorkingCorners(corners), ERR_SUCCESS);
  for (int i = 0; i < 16; ++i) {
    // Just beside the pole, at 99 percent of the way to it.
    UV const uv(corners[1][0] * i / 16, corners[1][1] * 0.99);
    XYZ P;
    roof->evaluate(uv, P);
    ASSERT_EQ(roof->projectPntToSurf(P + normalAt(*roof, uv) * 0.2, found, &dist), ERR_SUCCESS);
    // The place the point was lifted from is 0.2 away, so the nearest one can't be farther.
    EXPECT_LT(dist, 0.2 + 1e-9) << i;
  }
}

TEST(HermiteSurfTest, LinesMeetAllWavesOfALongSurface) {
  constexpr int NUM_WAVES = 50, NODES_PER_WAVE = 8;
  // 401 nodes in u, eight for each wave of height 0.6.
  Owner<HermiteSurf> const surface = interpolate(NUM_WAVES * NODES_PER_WAVE + 1, 3, [](int i, int j) {
    return XYZ(i, j, 0.6 * std::sin(TWO_PI * i / NODES_PER_WAVE));
  });
  GLine const line(/*bounded=*/false, XYZ(0, 1, 0.2), XYZ(1, 0, 0));
  bool found = false;
  Arr<double> params;
  ASSERT_EQ(surface->intersectWithLine(&line, false, false, &found, nullptr, &params), ERR_SUCCESS);
  // The line at height 0.2 crosses each wave once on its way up and once on its way down.
  EXPECT_EQ(params.size(), 2 * NUM_WAVES);

  // An envelope that shrinks leaves the grid of the larger one behind.
  surface->setEnvelope(Envelope(UV(-900, 0), UV(900, 2)));
  ASSERT_EQ(surface->intersectWithLine(&line, false, false, &found), ERR_SUCCESS);
  surface->unsetEnvelope();
  ASSERT_EQ(surface->intersectWithLine(&line, false, false, &found, nullptr, &params), ERR_SUCCESS);
  EXPECT_EQ(params.size(), 2 * NUM_WAVES);
}

// The grid that serves projections is too coarse for its own tolerance on such waves.
TEST(HermiteSurfTest, StepsKeepToTheirTolerance) {
  Owner<HermiteSurf> const surface =
      interpolate(41, 3, [](int i, int j) { return XYZ(i, j, 3 * std::sin(TWO_PI * i / 10)); });
  UV uv;
  // Makes the grid for projections first, so that the steps below are asked for while it exists.
  ASSERT_EQ(surface->projectPntToSurf(XYZ(20, 1, 0), uv), ERR_SUCCESS);
  struct {
    char const* name;
    double tolerance;
    bool isForFacets;
  } const cases[] = {{"search", 0.1, false}, {"facets", 0.005, true}};
  for (auto const& c : cases) {
    double steps[2];
    // An angle of TWO_PI sets no limit in practice, which leaves the distance tolerance to decide
    // the steps.
    ASSERT_EQ(surface->getMeshStep(c.tolerance, TWO_PI, /*useTessGrid=*/!c.isForFacets, c.isForFacets, steps),
              ERR_SUCCESS);
    for (double u = 0; u + steps[0] <= 40; u += steps[0]) {
      XYZ start, middle, end;
      surface->evaluate(UV(u, 1), start);
      surface->evaluate(UV(u + steps[0] / 2, 1), middle);
      surface->evaluate(UV(u + steps[0], 1), end);
      // The middle of a chord against the surface in the middle of the step: their distance tells
      // how far a straight piece would stray.
      EXPECT_LT(vecDist((start + end) * 0.5, middle), c.tolerance) << c.name << " " << u;
    }
  }
}

// Two hills, of heights 2 and 1, and a hollow as deep as the second one.
TEST(HermiteSurfTest, NamesTwoPointsOfEachClosedSection) {
  auto const getBump = [](double x, double y) { return std::exp(-0.5 * (x * x + y * y)); };
  auto const getHeight = [&](double x, double y) {
    // The hills stand at (4.3, 4.2) and (10, 4), the hollow at (16, 5). They are far enough apart
    // to be cut one by one.
    return 2 * getBump(x - 4.3, y - 4.2) + getBump(x - 10, y - 4) - getBump(x - 16, y - 5);
  };
  Owner<HermiteSurf> const hills = interpolate(21, 10, [&](int i, int j) { return XYZ(i, j, getHeight(i, j)); });
  XYZ top;
  // Searches the cell of the higher hill in steps of 1/200. The interpolated surface peaks at a
  // slightly different height than the function, and one case cuts only 2e-4 below that top.
  for (int i = 0; i < 200 * 200; ++i) {
    XYZ pnt;
    hills->evaluate(UV(4 + i % 200 / 200., 4 + i / 200 / 200.), pnt);
    if (pnt.z > top.z) top = pnt;
  }
  struct {
    char const* name;
    XYZ normal, origin;
    Envelope bounds;
    // Two points for each closed section, so a cut through both hills gives four. Sections that
    // run into a border or the bounds aren't closed and give none.
    int count;
  } const cases[] = {
      {"one hill", {0, 0, 1}, {0, 0, 1.5}, {}, 2},
      {"both hills", {0, 0, -1}, {0, 0, 0.5}, {}, 4},
      {"the hollow", {0, 0, 1}, {0, 0, -0.5}, {}, 2},
      {"a top between the lines of any grid", {0, 0, 1}, top - XYZ(0, 0, 2e-4), {}, 2},
      {"hills that go on beyond the bounds", {0, 0, 1}, {0, 0, 0.5}, {UV(4, 1), UV(11, 4)}, 0},
      {"from side to side", {1, 0, 0.1}, {4, 0, 0}, {}, 0},
      {"above all", {0, 0, 1}, {0, 0, 2.5}, {}, 0},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    Plane const plane(c.normal, c.origin);
    hills->setEnvelope(c.bounds);
    Arr<double[2]> uvs, dirs;
    // Returns true just when there are points to name.
    EXPECT_EQ(hills->addInnerVerticesForCutting(&plane, uvs, dirs), c.count > 0);
    ASSERT_EQ(uvs.size(), c.count);
    for (int i = 0; i < uvs.size(); ++i) {
      XYZ pnt, along;
      EXPECT_EQ(hills->evaluateVec(uvs[i], dirs[i], along, pnt), ERR_SUCCESS);
      EXPECT_NEAR(vecDot(pnt - c.origin, c.normal), 0, 1e-9);
      // The direction must follow the section, hence lie in the plane like the point itself.
      EXPECT_NEAR(vecDot(along, c.normal), 0, 1e-9);
      // Two points in one place wouldn't divide a closed section into two pieces.
      EXPECT_TRUE(i == 0 || vecDist2d(uvs[i - 1], uvs[i]) > 0.01);
    }
  }
  // Where a surface lies in the plane, rounding mustn't make sections.
  Owner<HermiteSurf> const level = interpolate(9, 9, [](int i, int j) { return XYZ(i, j, 1e-12 * (i * j % 3 - 1)); });
  Plane const ground;
  Arr<double[2]> uvs, dirs;
  EXPECT_FALSE(level->addInnerVerticesForCutting(&ground, uvs, dirs));
}

// A bulge of a tube, over its seam.
TEST(HermiteSurfTest, NamesClosedSectionsBeyondTheSeam) {
  auto const bulge = [](int i, int j) {
    // One node, on the seam, stands out to radius 3. The plane x = 2.5 misses the rest of the tube
    // with radius 2 and cuts a small loop around that node.
    double const angle = i * PI / 6, radius = i == 0 && j == 4 ? 3 : 2;
    return XYZ(radius * std::cos(angle), radius * std::sin(angle), j);
  };
  Owner<HermiteSurf> const tube = HermiteSurf::create(13, 9, sample(12, 9, bulge), true, false);
  double domain[2][2], period = 0;
  ASSERT_TRUE(tube->isParamCyclic(0, &period));
  ASSERT_EQ(tube->getWorkingCorners(domain), ERR_SUCCESS);
  Plane const plane(XYZ(1, 0, 0), XYZ(2.5, 0, 0));
  for (double const start : {-2.3, -0.3, 0.7}) {
    // The envelopes are 0.6 periods wide with a seam in the middle: at -2, 0 and 1 periods. The
    // named points must lie near that seam and not near the same place in another period.
    tube->setEnvelope(Envelope(UV(start * period, domain[0][1]), UV((start + 0.6) * period, domain[1][1])));
    Arr<double[2]> uvs, dirs;
    EXPECT_TRUE(tube->addInnerVerticesForCutting(&plane, uvs, dirs)) << start;
    ASSERT_EQ(uvs.size(), 2) << start;
    for (double const* uv : uvs) EXPECT_NEAR(uv[0], (start + 0.3) * period, 0.1 * period) << start;
  }
}

TEST(HermiteSurfTest, KnowsTheDirectionItIsSweptAlong) {
  Owner<HermiteSurf> const wall = interpolate(4, 3, [](int i, int j) { return XYZ(i, i * i, 2 * j); });
  // Neither the length nor the sign of the direction matters.
  EXPECT_TRUE(wall->isParallelToVec(XYZ(0, 0, -3)));
  EXPECT_FALSE(wall->isParallelToVec(XYZ(0, 0.1, 1)));
  // The v lines still point along z, but a step along them grows from 2 at i = 0 to 2.3 at i = 3.
  // Carrying one curve along z doesn't give this grid.
  Owner<HermiteSurf> const leaning = interpolate(4, 3, [](int i, int j) { return XYZ(i, i * i, (2 + 0.1 * i) * j); });
  EXPECT_FALSE(leaning->isParallelToVec(XYZ(0, 0, 1)));
}

TEST(HermiteSurfTest, BoundsDerivativesOfIsolines) {
  Owner<HermiteSurf> const surface = interpolate(4, 4, [](int i, int j) { return XYZ(i, j, std::sin(i + 2 * j)); });
  for (int fixed = 0; fixed < 2; ++fixed) {
    double bounds[5] = {};
    // Order 0 would be the point itself and is refused below, so bounds[0] stays unused.
    for (int order = 1; order < 5; ++order)
      ASSERT_EQ(surface->getIsoLineDerivBound(fixed, 1.4, order, &bounds[order]), ERR_SUCCESS);
    // The patches are cubic along an isoline, so the fourth derivative is zero.
    EXPECT_EQ(bounds[4], 0);
    for (int i = 0; i <= 30; ++i) {
      UV uv(0.1 * i, 0.1 * i);
      // Holds one parameter at 1.4, between two nodes, while the other runs from 0 to 3. The
      // derivatives to compare are those of the running one, at index 1 - fixed.
      uv[fixed] = 1.4;
      double D1[2][3], D2[2][2][3];
      surface->evaluate(uv, nullptr, D1, D2);
      EXPECT_LE(vecLength(D1[1 - fixed]), bounds[1] + 1e-12);
      EXPECT_LE(vecLength(D2[1 - fixed][1 - fixed]), bounds[2] + 1e-12);
    }
  }
  double bound;
  EXPECT_EQ(surface->getIsoLineDerivBound(0, 1, 0, &bound), ERR_BAD_ARGUMENTS);
}

}
