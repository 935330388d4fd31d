/*
 * Checks the sweep blended between two ends: the curve made by createSweptBlendCurve_OLD, and the
 * curve and surface approximators. Curves are compared with shapes whose type and length are
 * known, and with the points they must join. The approximators are checked against each other,
 * numeric differences and their profiles, and the surface is also taken past the path's centre of
 * curvature, where its singularity check matters.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/sweeps/CreateSweptSolidOptions.h"
#include "solids/sweptSurfaces/CreateSweptBlendCurve_OLD.h"
#include "solids/sweptSurfaces/SweptBlendCurveApproximator.h"
#include "solids/sweptSurfaces/SweptBlendSurfApproximator.h"
#include "solids/transports/SampleTransport.h"
#include "solids/transports/TransportFactory.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), O;
TessEpsCntrl const TOLS;

GArc makeQuarterArc(double radius) {
  double const range[2] = {0, HALF_PI};
  return GArc(O, radius, X, Y, range);
}

// Wrapping the array in a struct lets the case tables hold both points as one member.
struct Ends {
  double pnts[2][3];
};

// The order counts: a curve running from the second point to the first fails.
void expectRunsBetween(GCurve const& curve, Ends const& ends) {
  XYZ found[2];
  curve.getEnds(found[0], found[1]);
  for (int end = 0; end < 2; ++end) EXPECT_NEAR(vecDist(found[end], ends.pnts[end]), 0, 1e-6);
}

TEST(SweptBlendCurveOldTest, IsExactWhereItCanBe) {
  Owner<Transport> const transport = makeTransport();
  GLine const line(O, XYZ(0, 0, 4));
  GArc const arc = makeQuarterArc(5);
  // The lengths follow from the geometry. The line covers 3 across and 4 up, so 5. The arc is a
  // quarter turn at radius 7, about 10.996. Unrolled, the rising case is the hypotenuse of that
  // arc and a rise of 3, about 11.397.
  struct {
    GCurve const& path;
    Ends ends;
    int curveType;
    double length;
  } const cases[] = {
      {line, {{{1, 0, 0}, {4, 0, 4}}}, GCT_LINE, 5},
      {arc, {{{7, 0, 1}, {0, 7, 1}}}, GCT_ARC, 7 * HALF_PI},
      // Evenly turning and rising: a helix but for the tolerance.
      {arc, {{{7, 0, 0}, {0, 7, 3}}}, GCT_HERMITE, std::hypot(7 * HALF_PI, 3)},
  };
  for (auto const& c : cases) {
    Owner<GCurve> curve;
    ASSERT_EQ(createSweptBlendCurve_OLD(&c.path, nullptr, c.ends.pnts, *transport, TOLS, &curve), ERR_SUCCESS);
    EXPECT_EQ(curve->curveType(), c.curveType);
    EXPECT_NEAR(curve->approxLength(), c.length, 1e-3);
    expectRunsBetween(*curve, c.ends);
  }
}

TEST(SweptBlendCurveOldTest, ExtendedRangeIsTrimmedBackToThePoints) {
  GArc const arc = makeQuarterArc(5);
  Ends const ends = {{{7, 0, 0}, {0, 7, 3}}};
  // The path runs from 0 to about 1.571. The wide range contains all of it, while the narrow one
  // starts at 0.1, after the path's start, and is rejected.
  double const wide[2] = {-0.5, 2}, narrow[2] = {0.1, 2};
  Owner<GCurve> curve;
  ASSERT_EQ(createSweptBlendCurve_OLD(&arc, wide, ends.pnts, *makeTransport(), TOLS, &curve), ERR_SUCCESS);
  expectRunsBetween(*curve, ends);
  EXPECT_EQ(createSweptBlendCurve_OLD(&arc, narrow, ends.pnts, *makeTransport(), TOLS, &curve), ERR_BAD_ARGUMENTS);
  // The curve from the successful call above must be gone: a failing call leaves the output null.
  EXPECT_FALSE(curve);
}

TEST(SweptBlendCurveOldTest, FailsBetweenPointsThatCannotBeJoined) {
  GLine const line(O, XYZ(0, 0, 4));
  // Starts out filled, so that the first failing call has something to clear.
  Owner<GCurve> curve(line.copy());
  struct {
    // Two coincident points leave no curve to build, which is reported as a failure, whereas a
    // null path counts as a bad argument.
    Ends ends;
    GCurve const* path;
    Err err;
  } const cases[] = {{{{{1, 0, 0}, {1, 0, 0}}}, &line, ERR_FAILURE},
                     {{{{1, 0, 0}, {1, 0, 4}}}, nullptr, ERR_BAD_ARGUMENTS}};
  for (auto const& c : cases) {
    EXPECT_EQ(createSweptBlendCurve_OLD(c.path, nullptr, c.ends.pnts, *makeTransport(), TOLS, &curve), c.err);
    EXPECT_FALSE(curve);
  }
}

constexpr double STEP = 1e-5;

TEST(SweptBlendApproximatorsTest, DerivativesAgreeWithDifferences) {
  Owner<GCylindricalHelix> const path = GCylindricalHelix::create(O, X, Z, 3, 1, 0, 2);
  XYZ start, end;
  path->getEnds(start, end);
  double const points[2][3] = {{3.2, 0, 0.1}, {end.x * 1.2, end.y * 1.2, end.z + 0.2}};
  // Both profiles run from the path outwards to the side curve's end points, so the surface's edge
  // at u = 1 is that same side curve.
  GLine const startProfile(start, points[0]), endProfile(end, points[1]);
  // Reaches past the path's own range of 0 to 2. Only the surface gets it, so the match with the
  // side curve also shows that extending the range leaves the blend between the ends unchanged.
  double const range[2] = {-0.5, 2.5};
  for (TransportType const type : {TRANSPORT_FRENET, TRANSPORT_CLOSEST_FRAME, TRANSPORT_HORIZONTAL}) {
    SCOPED_TRACE(type);
    Owner<Transport> const transport = makeTransport(type);
    SweptBlendCurveApproximator side(path.get(), nullptr, points, transport.get(), &TOLS);
    SweptBlendSurfApproximator const surface(&startProfile, &endProfile, path.get(), transport.get(), &TOLS, range,
                                             nullptr);
    ASSERT_TRUE(side.isConstructed() && surface.isConstructed());
    for (double const v : {0.4, 1.0, 1.7}) {
      XYZ pnt, tangent, around[2];
      ASSERT_EQ(side.evaluateFcn(v, pnt, tangent), ERR_SUCCESS);
      for (int k = 0; k < 2; ++k) ASSERT_EQ(side.evaluateFcn(v + (2 * k - 1) * STEP, around[k], nullptr), ERR_SUCCESS);
      // Forward minus backward value over 2 * STEP, compared with the analytic tangent.
      EXPECT_NEAR(vecDist((around[1] - around[0]) * (0.5 / STEP), tangent), 0, 1e-5);

      XYZ P, twist;
      double D1[2][3];
      ASSERT_EQ(surface.evaluateFcn(UV(1, v), P, D1, nullptr), ERR_SUCCESS);
      EXPECT_NEAR(vecDist(P, pnt), 0, 1e-9);
      EXPECT_NEAR(vecDist(D1[1], tangent), 0, 1e-9);

      ASSERT_EQ(surface.evaluateFcn(UV(0.3, v), nullptr, D1, twist), ERR_SUCCESS);
      // Indexed by side of the step, then by derivative (u, v), then by coordinate. Differencing
      // the u entries across v gives the twist.
      double slopes[2][2][3];
      XYZ across[2];
      for (int k = 0; k < 2; ++k) {
        double const step = (2 * k - 1) * STEP;
        ASSERT_EQ(surface.evaluateFcn(UV(0.3, v + step), nullptr, slopes[k], nullptr), ERR_SUCCESS);
        ASSERT_EQ(surface.evaluateFcn(UV(0.3 + step, v), across[k], nullptr, nullptr), ERR_SUCCESS);
      }
      EXPECT_NEAR(vecDist((XYZ(slopes[1][0]) - XYZ(slopes[0][0])) * (0.5 / STEP), twist), 0, 1e-5);
      EXPECT_NEAR(vecDist((across[1] - across[0]) * (0.5 / STEP), D1[0]), 0, 1e-5);
    }
  }
}

TEST(SweptBlendApproximatorsTest, SurfaceStartsAndEndsInItsProfiles) {
  GArc const path = makeQuarterArc(5);
  GLine const profiles[2] = {GLine(XYZ(6, 0, 0), XYZ(6, 0, 2)), GLine(XYZ(0, 7, 1), XYZ(0, 9, 1))};
  Owner<Transport> const transport = makeTransport(TRANSPORT_CLOSEST_FRAME);
  SweptBlendSurfApproximator const surface(&profiles[0], &profiles[1], &path, transport.get(), &TOLS, nullptr, nullptr);
  ASSERT_TRUE(surface.isConstructed());
  // The surface got no range of its own, and the first two entries of m_InitVParamSet give the v
  // of the start and end profiles. At a quarter of their length the profiles are at (6, 0, 0.5)
  // and (0, 7.5, 1).
  for (int end = 0; end < 2; ++end) {
    XYZ expected, found;
    profiles[end].evaluate(true, 0.25, expected);
    ASSERT_EQ(surface.evaluateFcn(UV(0.25, surface.m_InitVParamSet[end]), found, nullptr, nullptr), ERR_SUCCESS);
    EXPECT_NEAR(vecDist(found, expected), 0, 1e-9);
  }
}

TEST(SweptBlendApproximatorsTest, SurfaceFoldsBeyondTheCentreOfCurvature) {
  GArc const path = makeQuarterArc(2);
  // Each profile starts 1 from the centre of the path's circle and crosses it at u = 0.5. At u =
  // 0.4 the first is at x = 0.2, still on the path's side, and at u = 0.6 it is at x = -0.2,
  // beyond the centre, where the surface runs backwards along v.
  GLine const profiles[2] = {GLine(XYZ(1, 0, 0), XYZ(-1, 0, 0)), GLine(XYZ(0, 1, 0), XYZ(0, -1, 0))};
  Owner<Transport> const transport = makeTransport();
  CreateSweptSolidOptions unchecked;
  // Level 1 lets the evaluation past the centre succeed, while null options keep the check that
  // returns ERR_SINGULAR.
  unchecked.setSingularityCheckLevel(1);
  for (bool const isChecked : {true, false}) {
    SweptBlendSurfApproximator const surface(&profiles[0], &profiles[1], &path, transport.get(), &TOLS, nullptr,
                                             isChecked ? nullptr : &unchecked);
    XYZ pnt;
    EXPECT_EQ(surface.evaluateFcn(UV(0.4, 1), pnt, nullptr, nullptr), ERR_SUCCESS);
    EXPECT_EQ(surface.evaluateFcn(UV(0.6, 1), pnt, nullptr, nullptr), isChecked ? ERR_SINGULAR : ERR_SUCCESS);
  }
}

}
