/*
 * Bends single surfaces and checks them point by point. Sample points and their normals are sent
 * through the map of the bender, and the bent surface must pass through the same places and face
 * the same way. This needs no formula for the result, so it serves simple and approximated
 * surfaces alike, on an arc and on a helix.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "solids/bending/SampleBenders.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

// Where the map takes a point of the surface, and the normal there.
void bendPoint(GeometryBender const& bender, Surface const& surf, UV const& uv, XYZ* pnt, XYZ* normal) {
  XYZ source;
  double derivs[2][3];
  surf.evaluate(uv, source, derivs);
  Trf map;
  ASSERT_EQ(bender.getBendingMapDeriv(source, &map, *pnt), ERR_SUCCESS);
  // The tangents are mapped and then crossed, because a map that stretches doesn't take normals to
  // normals. A reversed surface has its normal on the other side.
  for (auto& deriv : derivs) map.transformVector(deriv);
  ASSERT_EQ(vecCrossUnit(derivs[0], derivs[1], *normal), ERR_SUCCESS);
  if (!surf.getOrientFlag()) *normal = -*normal;
}

TEST(BendSurfaceTest, KeepsPointsAndSides) {
  // The last two are slant and Z turned within their plane: 0.8 * slant + 0.6 * Z and -0.6 * slant
  // + 0.8 * Z. The third ruled case is thus the same plane as the other two, with neither
  // parameter running along z.
  XYZ const slant(0.6, 0.8, 0), aslant(-0.8, 0.6, 0), tilted(0.48, 0.64, 0.6), oblique(-0.36, -0.48, 0.8);
  Plane const section(Y, Z, XYZ(3, 0, 0)), flat(X, Y, XYZ(2, 0, 1)), upright(Z, X, XYZ(2, 1, 0)),
      ruledAlongU(Z, slant, XYZ(5, 0, 0)), ruledAlongV(slant, Z, XYZ(5, 0, 0)),
      ruledAlongNeither(tilted, oblique, XYZ(5, 0, 0));
  CylSurf const pipe(Y, Z, X, XYZ(2, 0, 0), 1), column(X, Y, Z, XYZ(5, 0, 0), 1),
      leaning(Z, aslant, slant, XYZ(5, 0, 0), 1);
  ConeSurf const cone(X, Y, Z, XYZ(5, 0, -1), 0.5);
  // The arc lies in the xy plane, which decides the types. Planes across the guide line or
  // parallel to xy stay planes, and one that holds both x and z directions becomes a cylinder. A
  // pipe along the guide line becomes a surface of revolution, and surfaces made of lines along z
  // become ruled. The leaning cylinder and the cone fit none of these and are expected as Hermite
  // surfaces.
  struct {
    char const* name;
    Surface const* surf;
    SurfaceType type;  // on an arc
    UV low, high;
  } const cases[] = {{"section", &section, SURF_TYPE_PLANE, {-1, -1}, {1, 2}},
                     {"flat", &flat, SURF_TYPE_PLANE, {0, -1}, {3, 1}},
                     {"upright", &upright, SURF_TYPE_CYLSURF, {0, 0}, {1, 3}},
                     {"ruled along u", &ruledAlongU, SURF_TYPE_RULEDSURF, {0, -2}, {1, 2}},
                     {"ruled along v", &ruledAlongV, SURF_TYPE_RULEDSURF, {-2, 0}, {2, 1}},
                     {"ruled along neither", &ruledAlongNeither, SURF_TYPE_RULEDSURF, {-1, -1}, {1, 1}},
                     {"pipe", &pipe, SURF_TYPE_SURFREV, {0.5, 0}, {3, 4}},
                     {"column", &column, SURF_TYPE_RULEDSURF, {0.5, 0}, {3, 1}},
                     {"leaning", &leaning, SURF_TYPE_HERMITESURF, {0.5, 0}, {3, 2}},
                     {"cone", &cone, SURF_TYPE_HERMITESURF, {0.5, 1}, {3, 2}}};
  GeometryBender const benders[] = {makeArcBender(), makeHelixBender()};
  // Taken by reference, because the address tells the arc bender, first in the array, from the
  // helix one.
  for (GeometryBender const& bender : benders) {
    for (auto const& c : cases) {
      for (bool const isOriented : {true, false}) {
        SCOPED_TRACE(testing::Message() << c.name << (isOriented ? "" : " reversed")
                                        << (&bender == benders ? " on an arc" : " on a helix"));
        // The source is shared by several runs, so orientation and envelope are set on a copy.
        Owner<Surface> const surf = c.surf->copy(/*copyEnvelope=*/false);
        surf->setOrientFlag(isOriented);
        surf->setEnvelope(Envelope(c.low, c.high));
        Owner<Surface> bent;
        bool isFlipped = false;
        ASSERT_EQ(bender.bendSurface(surf.get(), bent, /*keepPlanesIfPossible=*/false, &isFlipped), ERR_SUCCESS);
        if (&bender == benders) EXPECT_EQ(bent->surfaceType(), c.type);
        for (UV const& share : {UV(0.1, 0.2), UV(0.5, 0.5), UV(0.9, 0.6)}) {
          UV const uv(c.low.u + share.u * (c.high.u - c.low.u), c.low.v + share.v * (c.high.v - c.low.v));
          XYZ pnt, normal, bentNormal;
          bendPoint(bender, *surf, uv, &pnt, &normal);
          UV foot;
          // Starts away from zero, so that a distance left unset can't pass.
          double dist = 1;
          // The bent surface may have other parameters than its source, so the place to take the
          // normal is found by projection.
          ASSERT_EQ(bent->projectPntToSurf(pnt, foot, &dist), ERR_SUCCESS);
          EXPECT_LT(dist, TessDefaults::VertexEps);
          bent->evaluate(foot, nullptr, nullptr, nullptr, bentNormal);
          // Allows the normals to differ by about 2.6 degrees, after undoing a flip that the
          // bender has reported.
          EXPECT_GT(vecDot(bentNormal, normal) * (isFlipped ? -1 : 1), 0.999);
        }
      }
    }
  }
}

TEST(BendSurfaceTest, PlanesMayStay) {
  GeometryBender const bender = makeArcBender();
  Plane const flat(X, Y, XYZ(2, 0, 1));
  Owner<Surface> bent;
  // The plane has no envelope and bends only because planes may stay. The last call leaves that
  // argument out, fails and clears the holder.
  ASSERT_EQ(bender.bendSurface(&flat, bent, /*keepPlanesIfPossible=*/true), ERR_SUCCESS);
  EXPECT_EQ(bent->surfaceType(), SURF_TYPE_PLANE);

  // The holder may have the source; other surfaces need an envelope.
  Owner<Surface> holder(new Plane(Y, Z, XYZ(3, 0, 0)));
  EXPECT_EQ(bender.bendSurface(holder.get(), holder), ERR_SUCCESS);
  DbgReportCapture const reports;
  EXPECT_EQ(bender.bendSurface(&flat, bent), ERR_FAILURE);
  EXPECT_FALSE(bent);
}

}
