/*
 * Offsets ruled surfaces by signed distances and judges what comes back: its kind, how far it
 * reaches, where its points lie, and which distances are refused. Pieces of a cylinder from
 * makeArcSurf serve the cases with a known exact answer; cones, twisted surfaces and splines are
 * built in place. Results are mostly checked by evaluating them, in the first test after taking
 * old parameters through the returned map.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/SurfaceKinds.h"
#include "surfaces/SurfaceOffsetOptions.h"

namespace {

// A part of a cylinder of radius 2 about z, looking outwards.
Owner<RuledSurf> makeArcSurf(double angle) {
  // Both arcs share this range, so equal u means equal angle on both and the rulings run parallel
  // to z. With the arcs 3 apart, z = 3 v.
  double const range[2] = {0, angle};
  GArc const low(XYZ(), 2, XYZ(1, 0, 0), XYZ(0, 1, 0), range), high(XYZ(0, 0, 3), 2, XYZ(1, 0, 0), XYZ(0, 1, 0), range);
  return Owner<RuledSurf>(new RuledSurf(&low, &high));
}

TEST(RuledSurfOffsetTest, ParallelRulingsStayRuledAndReachFarther) {
  struct {
    char const* name;
    // For the nearly closed arc each side gains 0.02 of a full turn, giving 0.95 + 0.04 = 0.99
    // turns, still short of meeting itself. A closed arc has no sides to extend.
    double angle, extension;  // on each side, as a share of the arc
    double bottom;            // of a face whose top lies 1 above, in the surface's parameters
  } const cases[] = {{"quarter", HALF_PI, 0.15, 0},
                     {"nearly closed", 0.95 * TWO_PI, 0.02 / 0.95, 0},
                     {"closed", TWO_PI, 0, 0},
                     {"below the profiles", HALF_PI, 0.15, -1}};
  for (auto const& c : cases) {
    Owner<RuledSurf> const surface = makeArcSurf(c.angle);
    surface->setEnvelope(Envelope(UV(0, c.bottom), UV(1, c.bottom + 1)));
    Err err = ERR_FAILURE;
    bool flag = false;
    TrfUV map;
    Owner<Surface> const moved = surface->offset(1, nullptr, &err, &flag, &map);
    ASSERT_TRUE(moved && !err && flag) << c.name;
    EXPECT_EQ(moved->surfaceType(), SURF_TYPE_RULEDSURF) << c.name;
    double corners[2][2];
    ASSERT_EQ(moved->getEnvelopeCorners(corners), ERR_SUCCESS);
    // The profiles of the result are longer, but its envelope still spans the original arc, in
    // parameters that run from 0 to 1 over the longer one. For 0.15 the arc lies between 0.15 /
    // 1.3 = 0.115 and 1.15 / 1.3 = 0.885.
    EXPECT_NEAR(corners[0][0], c.extension / (1 + 2 * c.extension), 1e-6) << c.name;
    EXPECT_NEAR(corners[1][0], (1 + c.extension) / (1 + 2 * c.extension), 1e-6) << c.name;
    // Holds for the last case too: v is counted anew from the bottom of the envelope, so the old
    // -1 becomes 0.
    EXPECT_NEAR(corners[0][1], 0, 1e-6) << c.name;
    for (double const u : {0.0, 0.3, 1.0}) {
      UV mapped(u, c.bottom + 0.5);
      EXPECT_EQ(map.transformPoint(mapped), ERR_SUCCESS);
      XYZ P;
      moved->evaluate(mapped, P);
      // Radius 2 plus the distance 1 gives 3, and the height is 3 v at v = bottom + 0.5. For
      // bottom -1 that is -1.5, below both arcs.
      XYZ const expected(3 * std::cos(u * c.angle), 3 * std::sin(u * c.angle), 3 * c.bottom + 1.5);
      EXPECT_LT(vecDist(P, expected), TessDefaults::VertexEps) << c.name << u;
    }
  }
}

// Beyond its radius a side would look back from the other side of the axis.
TEST(RuledSurfOffsetTest, DistancesStayBelowTheRadius) {
  double const range[2] = {0, HALF_PI};
  GArc const wide(XYZ(), 2, XYZ(1, 0, 0), XYZ(0, 1, 0), range),
      narrow(XYZ(0, 0, 3), 1, XYZ(1, 0, 0), XYZ(0, 1, 0), range);
  RuledSurf const conical(&wide, &narrow);
  Owner<RuledSurf> const quarter = makeArcSurf(HALF_PI);
  struct {
    Surface const& surface;
    double distance;
    bool isOK;
  } const cases[] = {{*quarter, -1.9, true},
                     {*quarter, -2, false},
                     {*quarter, -2.5, false},
                     {conical, -0.9, true},
                     {conical, -3, false}};
  for (auto const& c : cases) {
    Err err = ERR_SUCCESS;
    EXPECT_EQ(static_cast<bool>(c.surface.offset(c.distance, nullptr, &err)), c.isOK) << c.distance;
    EXPECT_EQ(err, c.isOK ? ERR_SUCCESS : ERR_FAILURE) << c.distance;
  }
}

TEST(RuledSurfOffsetTest, TheKindDependsOnTheProfiles) {
  // The second line climbs by 2 while the first stays level, so the rulings turn on the way and
  // the normal changes along each of them.
  GLine const line(XYZ(0, 0, 0), XYZ(6, 0, 0)), slanted(XYZ(0, 4, 0), XYZ(6, 4, 2));
  GHermiteSpline const wave = getWave(XYZ(0, 4, 0), 0.2);
  SurfaceOffsetOptions fake;
  fake.setAllowFakeOffset(true);
  struct {
    char const* name;
    GCurve const* profile2;  // null: a point
    SurfaceOffsetOptions const* options;
    SurfaceType expected;
  } const cases[] = {{"twisted", &slanted, nullptr, SURF_TYPE_OFFSETSURF},
                     {"twisted, may be fake", &slanted, &fake, SURF_TYPE_RULEDSURF},
                     {"with knots", &wave, nullptr, SURF_TYPE_HERMITESURF},
                     {"to a point, may be fake", nullptr, &fake, SURF_TYPE_RULEDSURF}};
  XYZ const point(3, 4, 1);
  for (auto const& c : cases) {
    RuledSurf const surface(&line, point, c.profile2, point);
    DbgReportCapture const reports;
    Owner<Surface> const moved = surface.offset(0.1, c.options);
    ASSERT_TRUE(moved) << c.name;
    EXPECT_EQ(moved->surfaceType(), c.expected) << c.name;
    // The remaining checks are for the case with a point: one report is expected, and the point
    // stays where it was although the surface is moved by 0.1.
    if (c.profile2) continue;
    EXPECT_EQ(reports.count("is incorrectly offsetting a curve-to-point ruled surface"), 1);
    EXPECT_EQ(static_cast<RuledSurf const&>(*moved).getSecondProfilePoint(), point);
  }
}

TEST(RuledSurfOffsetTest, SplinesAreFollowedTwoUnitsBeyondTheirEnds) {
  // Each spline runs from x = 0 to 60. Two units more at both ends make the 64 expected below.
  Arr<XYZ> pnts[2];
  for (int i = 0; i < 2; ++i)
    for (int k = 0; k < 4; ++k) pnts[i].append(XYZ(20 * k, 0, 3 * i));
  GHermiteSpline const spline1(pnts[0], nullptr, nullptr, false), spline2(pnts[1], nullptr, nullptr, false);
  Owner<Surface> const moved = RuledSurf(&spline1, &spline2).offset(1, nullptr);
  ASSERT_TRUE(moved);
  XYZ ends[2];
  for (int i = 0; i < 2; ++i) moved->evaluate(UV(i, 0), ends[i]);
  EXPECT_NEAR(vecDist(ends[0], ends[1]), 64, 1e-6);
}

}
