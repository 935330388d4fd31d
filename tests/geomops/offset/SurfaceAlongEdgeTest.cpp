/*
 * Sweeps surfaces between two offsets of an edge, taken along the normal of a face or along that
 * normal projected into a plane, and compares them with closed formulas. Sample edges on tilted
 * planes and on a cylinder go through makeSurfaceAlongEdge or straight into the maker of projected
 * offsets. Options that cannot be met have to give no surface and a report of the cause.
 */
#include "geomops/offset/SurfaceAlongEdge.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/SampleEdge.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"

namespace {

// The normal leans from the vertical towards -y.
Owner<Surface> makeSlope(double angle) {
  // The two directions are perpendicular for every angle. The normal has a horizontal part of
  // length sin(angle), on which the projected offsets below depend.
  XYZ const up(0, std::cos(angle), std::sin(angle)), normal(0, -std::sin(angle), std::cos(angle));
  return Owner<Surface>(new Plane(X, up, normal, XYZ()));
}

}

TEST(SurfaceAlongEdge, BadOptionsMakeNoSurface) {
  SampleEdge const edge(makeSlope(0), nullptr, {{0, 0, 0}, {1, 0, 0}}), other(makeSlope(0), nullptr, {{0, 0, 0}, X});
  using Options = SurfaceMakerAlongEdgeOptions;
  struct Case {
    Options options;
    Face const* face;
    char const* warning;
  };
  // Offsets that differ by just 5e-10 count as equal, and a face that the edge does not border is
  // refused. Each failure is reported twice, with its own cause and with the general message.
  for (Case const& c :
       {Case{Options(SM_Normal, 1, 1 + 5e-10), edge.getFace(0), "Zero offset is not supported"},
        Case{Options(SM_Normal, 0, 1), other.getFace(0), "Invalid arguments"},
        Case{Options(SM_ProjNormal, 0, 1), edge.getFace(0), "Must provide planeNormal for SM_ProjNormal type"},
        Case{Options(SurfaceMakerType(2), 0, 1), edge.getFace(0), "Not implemented SurfaceMaker type"}}) {
    DbgReportCapture const reports;
    EXPECT_FALSE(makeSurfaceAlongEdge(*edge.get(), *c.face, c.options, nullptr));
    EXPECT_EQ(reports.count(c.warning), 1);
    EXPECT_EQ(reports.count("Failed to create SurfaceMaker"), 1);
  }
  Options options(SM_Normal, 0, 1);
  // A tolerance of 0 is ignored, so the 0.1 set before it stays.
  EXPECT_EQ(options.setProjNormalTolerance(0.1).setProjNormalTolerance(0).m_projNormalTolerance, 0.1);
}

TEST(SurfaceAlongEdge, ProjectedOffsetsReachAsFarAsTheFace) {
  struct Case {
    char const* name;
    double angle, offset;
    XYZ end;
    double expected;  // along -y; 0: no curve
  };
  // A horizontal step of d leads d * sin(angle) away from the plane, so an offset of 1 at 30
  // degrees takes a step of 1 / 0.5 = 2. At 0.05 rad it would take 20, but the reach stops at 10.
  // An angle of 0.001 rad is below the tolerance of a tenth of a degree, so there is no curve.
  for (Case const& c :
       {Case{"at 30 degrees", PI / 6, 1, X, 2}, Case{"nearly flat", 0.05, 1, X, 10}, Case{"flat", 0.001, 1, X, 0},
        Case{"negative", PI / 6, -1, X, -2}, Case{"against the loop", PI / 6, 1, -X, 2},
        Case{"up the slope", PI / 6, 1, {0, std::cos(PI / 6), 0.5}, 2}}) {
    SCOPED_TRACE(c.name);
    SampleEdge const edge(makeSlope(c.angle), nullptr, {{0, 0, 0}, c.end});
    Owner<GCurve> const source = edge->convertToCrv(edge.getFace(0), false, true, false, false);
    // The plane normal is not of unit length, which must not change the distances.
    SMAlongEdgeProjNormal maker(*edge.get(), 0, Z * 3, 0, c.offset, TENTH_DEGREE);
    XYZ ends[2], curveEnds[2];
    Owner<GCurve> const curve = maker.makeTopCurve(source.get(), ends);
    ASSERT_EQ(bool(curve), c.expected != 0);
    if (!curve) continue;
    curve->getEnds(curveEnds[0], curveEnds[1]);
    // The ends handed back separately have to be those of the curve itself.
    for (XYZ const* found : {ends, curveEnds}) {
      EXPECT_NEAR(vecDist(found[0], Y * -c.expected), 0, 1e-9);
      EXPECT_NEAR(vecDist(found[1], c.end - Y * c.expected), 0, 1e-9);
    }
  }
}

// On a cylinder, obliquely: the offset is no copy of the edge.
TEST(SurfaceAlongEdge, CurvedOffsetsFollowTheNormalOfTheFace) {
  auto const helix = [](double t, double radius) { return XYZ(radius * std::cos(t), radius * std::sin(t), t); };
  // The bits choose the direction of the edge, two ways to reverse the normal, and the maker type.
  // The normal of an upright cylinder is horizontal already, so both types must reach the same
  // radii.
  for (int flags = 0; flags < 16; ++flags) {
    SCOPED_TRACE(flags);
    bool const isDownwards = flags & 1, isSurfaceReversed = flags & 2, isFaceFlipped = flags & 4;
    Owner<Surface> pillar(new CylSurf(X, Y, Z, XYZ(), 1));
    pillar->setOrientFlag(!isSurfaceReversed);
    SampleEdge const edge(std::move(pillar), nullptr,
                          samplePnts(9, isDownwards, !isDownwards, [&](double t) { return helix(t, 1); }));
    edge.getFace(0)->setNormalFlipped(isFaceFlipped);
    // Two reversals cancel out. With this sign the offsets lead away from the axis in all 16
    // cases, to the radii 1.5 and 2.
    double const outwards = isSurfaceReversed == isFaceFlipped ? 1 : -1;
    SurfaceMakerAlongEdgeOptions options(flags & 8 ? SM_ProjNormal : SM_Normal, 0.5 * outwards, 1 * outwards);
    UV corners[2][2];
    Owner<Surface> const surface =
        makeSurfaceAlongEdge(*edge.get(), *edge.getFace(0), options.setPlaneNormal(Z), corners);
    ASSERT_TRUE(surface);
    for (int row : {0, 1}) {
      double const radius = row == 0 ? 1.5 : 2;
      XYZ pnt;
      // The corners follow the direction of the edge, so downwards the first one lies at t = 1.
      for (int end : {0, 1}) {
        surface->evaluate(corners[row][end], pnt);
        EXPECT_NEAR(vecDist(pnt, helix(isDownwards ? 1 - end : end, radius)), 0, 1e-5);
      }
      // Halfway between the corners the surface need not be at t = 0.5, so the distance from the
      // axis is compared instead of the point.
      surface->evaluate((corners[row][0] + corners[row][1]) * 0.5, pnt);
      EXPECT_NEAR(std::hypot(pnt.x, pnt.y), radius, 1e-5);
    }
  }
}
