/*
 * Checks how a surface handed to a BRepBuilder is described: which kinds are accepted, which
 * surface of the module ends up in the description, and how its parameters relate to the original
 * ones. describe() passes the pieces of a NURBS surface to the factory, getSurface() reads back
 * the surface held, and expectSamePnts() carries original parameters through the recorded
 * transform and compares points in space. Some tests turn on debug modes, which outlast the test
 * that sets them, and turn them off again at the end.
 */
#include "builders/brep/BRepBuilderSurfaceGeometry.h"

#include <gtest/gtest.h>

#include "basalt/Debug.h"
#include "basalt/diagnostics/Reports.h"
#include "builders/brep/BRepBuilder.h"
#include "surfaces/SurfaceKinds.h"
#include "surfaces/parameters/SurfParamTrf.h"

namespace {

using Type = BRepBuilderSurfaceGeomType;

// The type tag decides the downcast. Whatever is not a TavroSurface is cast to the NURBS
// description, so a further kind of description needs its own branch here.
Surface const* getSurface(BRepBuilderSurfaceGeometry const& geom) {
  if (geom.getSurfaceGeomType() == Type::TavroSurface)
    return static_cast<BRepBuilderTavroSurfaceGeometry const&>(geom).getSurface();
  return static_cast<BRepBuilderNurbsSurfaceGeometry const&>(geom).getSurface();
}

Owner<BRepBuilderSurfaceGeometry> describe(TempImportNurbsSurf const& surf, Envelope const* envelope = nullptr) {
  Owner<NurbsSurfaceData> const data = surf.obtainNurbsSurfaceData();
  return BRepBuilderSurfaceGeometry::createNURBSSurface(data->getDegreeU(), data->getDegreeV(), data->getKnotsU(),
                                                        data->getKnotsV(), data->getControlPoints(), data->getWeights(),
                                                        data->getReverseOrientation(), envelope);
}

// Whether the description's surface has, at the transformed parameters, the points of the original.
void expectSamePnts(BRepBuilderSurfaceGeometry const& geom, std::function<XYZ(UV const&)> const& original,
                    std::vector<UV> const& uvs, double tol) {
  // The transform is dereferenced below, so its absence has to end the helper. ASSERT leaves only
  // this function; the calling test goes on.
  ASSERT_TRUE(geom.getSurfParamTrfOrigToTavro());
  for (UV const& uv : uvs) {
    UV mapped;
    XYZ pnt;
    ASSERT_EQ(geom.getSurfParamTrfOrigToTavro()->transformSurfParamSpacePoint(uv, mapped), ERR_SUCCESS);
    // The held surface is evaluated at the mapped parameters, the original at the unmapped ones;
    // only the points in space have to agree.
    getSurface(geom)->evaluate(mapped, pnt);
    EXPECT_LE((pnt - original(uv)).length(), tol) << uv.u << ", " << uv.v;
  }
}

TEST(BRepBuilderSurfaceGeometryTest, OnlySomeKindsArePermitted) {
  for (SurfaceKind const& kind : getSurfaceKinds(/*withImported=*/true)) {
    SCOPED_TRACE(kind.name);
    Owner<Surface> const surface = kind.make();
    // Permission goes by the order of the enumerators: everything up to and including
    // SURF_TYPE_RULEDSURF. A new surface type placed before that one is expected to be accepted.
    bool const isPermitted = surface->surfaceType() <= SURF_TYPE_RULEDSURF;
    EXPECT_EQ(BRepBuilder::isPermittedSurfaceType(*surface), isPermitted);
    if (isPermitted)
      EXPECT_TRUE(BRepBuilderSurfaceGeometry::create(*surface));
    else
      EXPECT_THROW((void)BRepBuilderSurfaceGeometry::create(*surface), ArgumentException);
  }
}

// A line turned about an axis that it is parallel to is a cylinder, with the height above the axis' origin as v.
TEST(BRepBuilderSurfaceGeometryTest, ParametersAreFollowedThroughSimplification) {
  XYZ const x(1, 0, 0), y(0, 1, 0), z(0, 0, 1);
  GLine const profile(XYZ(2, 0, 5), XYZ(2, 0, 6));
  // The profile is 2 away from the z axis and starts at height 5, so v = 0 here is v = 5 on the
  // resulting cylinder of radius 2.
  SurfRev const surface(x, y, z, XYZ(), &profile);
  TrfUV twice;
  // The caller's parameters are half the surface's: (0.5, 0.25) stands for (1, 0.5), the point at
  // angle 1 and height 5.5. That is why the expected points are evaluated at uv * 2.
  twice.setVectors(UV(2, 0), UV(0, 2));
  Owner<SurfParamTrf> const doubled = SurfParamTrf::create(twice);
  Envelope const envelope(UV(0, 0), UV(TWO_PI, 1));

  Owner<BRepBuilderSurfaceGeometry> const geom = BRepBuilderSurfaceGeometry::create(surface, *doubled, &envelope);
  EXPECT_EQ(getSurface(*geom)->surfaceType(), SURF_TYPE_CYLSURF);
  expectSamePnts(
      *geom,
      [&](UV const& uv) {
        XYZ pnt;
        surface.evaluate(uv * 2, pnt);
        return pnt;
      },
      {{0, 0}, {0.5, 0.25}, {1, 0.5}}, 1e-9);
  ASSERT_TRUE(geom->getEnvelope().isSet());  // a full turn is not refused before a face is made
  // The width stays one turn rather than two, so the envelope is not scaled by the doubling.
  EXPECT_NEAR(geom->getEnvelope()[1][0] - geom->getEnvelope()[0][0], TWO_PI, 1e-9);
  double period = 0;
  EXPECT_TRUE(geom->isCoordPeriodic(0, &period));
  EXPECT_EQ(period, TWO_PI);
  // period still holds TWO_PI from the call before, so the zero shows that the call writes it for
  // a coordinate without a period too.
  EXPECT_FALSE(geom->isCoordPeriodic(1, &period));
  EXPECT_EQ(period, 0);
  EXPECT_THROW(geom->isCoordPeriodic(2), ArgumentOutOfRangeException);

  // A description made without a transform records none, even though the surface is simplified.
  EXPECT_FALSE(BRepBuilderSurfaceGeometry::create(surface)->getSurfParamTrfOrigToTavro());
  DebugModes::DebugMode const& disable = *DebugModes::find("DisableCoEdgeCurves");
  // With the mode on, a transform that is passed in is not recorded either. The check is an EXPECT
  // so that the reset below is reached even when it fails.
  disable.set(true);
  EXPECT_FALSE(BRepBuilderSurfaceGeometry::create(surface, *doubled)->getSurfParamTrfOrigToTavro());
  disable.set(false);
}

// The last two cases differ only in their envelopes: the one from 0 to 4 in u is expected to be
// dropped, the narrower one to be kept. The points must agree in both cases.
TEST(BRepBuilderSurfaceGeometryTest, NurbsSurfacesBecomeSurfacesOfTheModule) {
  struct {
    Owner<TempImportNurbsSurf> surf;
    SurfaceType type;
    UV low, high;
    bool isEnvelopeKept;
  } const cases[] = {
      {makeWavyNurbsSurf(), SURF_TYPE_HERMITESURF, {0.1, 0.1}, {0.9, 0.8}, true},
      {makeRevolvedNurbsSurf(getNurbsLine({2, 0, 0}, {2, 0, 3}), 4), SURF_TYPE_CYLSURF, {0.5, 0}, {2.5, 1}, true},
      {makeRevolvedNurbsSurf(getNurbsLine({2, 0, 0}, {2, 0, 3}), 4), SURF_TYPE_CYLSURF, {0, 0}, {4, 1}, false},
  };
  for (auto const& test : cases) {
    // The loop variable is a reference into the array, so the pointer difference is the index of
    // the case.
    SCOPED_TRACE(&test - cases);
    Envelope const envelope(test.low, test.high);
    Owner<BRepBuilderSurfaceGeometry> const geom = describe(*test.surf, &envelope);
    EXPECT_EQ(geom->getSurfaceGeomType(), Type::NurbsSurface);
    EXPECT_EQ(getSurface(*geom)->surfaceType(), test.type);
    EXPECT_EQ(geom->getEnvelope().isSet(), test.isEnvelopeKept);
    expectSamePnts(
        *geom,
        [&](UV const& uv) {
          XYZ pnt;
          test.surf->evaluate(uv, pnt);
          return pnt;
        },
        {test.low, test.high, (test.low + test.high) * 0.5}, TessEpsCntrl().getVertexEps());
  }
}

// Two planes that meet at a right angle.
TEST(BRepBuilderSurfaceGeometryTest, CreasedSurfacesAreRefused) {
  // The knot 1 occurs twice in u, as often as the degree, so only the position is continuous
  // there. The third row of points lies on the crease: before it the surface runs along x, after
  // it along z.
  Owner<TempImportNurbsSurf> const folded = makeNurbsSurf(2, 2, {0, 0, 0, 1, 1, 2, 2, 2}, {0, 0, 0, 1, 1, 1},
                                                          {{0, 0, 0},
                                                           {0, 1, 0.3},
                                                           {0, 2, 0},
                                                           {1, 0, 0.2},
                                                           {1, 1, 0.5},
                                                           {1, 2, 0},
                                                           {2, 0, 0},
                                                           {2, 1, 0},
                                                           {2, 2, 0},
                                                           {2, 0, 1},
                                                           {2, 1, 1},
                                                           {2, 2, 1.5},
                                                           {2.5, 0, 2},
                                                           {2, 1, 2},
                                                           {2, 2, 2}});
  DebugModes::DebugMode const *const ofC2 = DebugModes::find("InformOfC2Discontinuities"),
                                     *const ofG2 = DebugModes::find("InformOfG2Discontinuities");
  // The refusal does not depend on the modes; they only add the two reports. Each count is
  // compared with a bool, so it must be exactly one when asked for and zero otherwise.
  for (bool const isAsked : {false, true}) {
    ofC2->set(isAsked);
    ofG2->set(isAsked);
    DbgReportCapture const reports;
    EXPECT_THROW((void)describe(*folded), InvalidOperationException);
    EXPECT_EQ(reports.count("C2-discontinuities found in a surface of type"), isAsked);
    EXPECT_EQ(reports.count("G2-discontinuities (hence also C2-discontinuities or singularities) found in a surface"),
              isAsked);
  }
  {
    // Both modes are still on from the last pass, so the zero count means that nothing was found,
    // not that nothing was asked.
    DbgReportCapture const reports;
    EXPECT_TRUE(describe(*makeWavyNurbsSurf()));
    EXPECT_EQ(reports.count("discontinuities"), 0);
  }
  ofC2->set(false);
  ofG2->set(false);
}

TEST(BRepBuilderSurfaceGeometryTest, EnvelopesOfAFullPeriodAreNoticed) {
  CylSurf const cylinder;
  // The tolerance lies between the two middle values: 1e-8 short of a turn is not a full period,
  // 1e-10 short is. The height of 100 must not matter, as v has no period.
  for (double const end : {6.0, TWO_PI - 1e-8, TWO_PI - 1e-10, 7.0}) {
    Envelope const envelope(UV(0, 0), UV(end, 100));
    EXPECT_EQ(BRepBuilder::envelopeCoversAFullPeriod(&cylinder, envelope), end > TWO_PI - 1e-9) << end;
  }
}

}
