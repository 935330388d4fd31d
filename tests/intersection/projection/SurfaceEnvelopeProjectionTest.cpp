/*
 * Checks that an upright surface, cut down to an envelope, projects onto a plane as a single curve
 * of the simplest fitting type. A table builds each surface, and the loop tries it without bounds,
 * then with them, and compares the trace's ends with surface points dropped to the floor. A
 * leaning cone must be refused without any report.
 */
#include "intersection/projection/SurfaceEnvelopeProjection.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/CurveFunctions.h"
#include "surfaces/SurfaceKinds.h"

namespace {

XYZ const O(0, 0, 0), X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

// Each stands on the floor z = 1 and is bounded to u from 0.2 to 0.7 and v from 2 to 3.
TEST(SurfaceEnvelopeProjectionTest, UprightSurfacesLeaveTheirTrace) {
  struct {
    char const* name;
    std::function<Owner<Surface>()> make;
    int curveType;
  } const cases[] = {
      {"plane", [] { return Owner<Surface>(new Plane(X, Z, -Y, O)); }, GCT_LINE},
      {"cylinder", [] { return Owner<Surface>(new CylSurf(Y, -X, Z, Z * 5, 2)); }, GCT_ARC},
      {"revolved line", [] { return revolve(Frame(Z * 5, Y, -X, Z), GLine(XYZ(2, 0, 0), XYZ(2, 0, 4))); }, GCT_ARC},
      {"ruled between arcs",
       [] {
         double const range[2] = {0, 3};
         GArc const arcs[2] = {GArc(O, 2, X, Y, range), GArc(Z * 3, 2, X, Y, range)};
         return Owner<Surface>(new RuledSurf(&arcs[0], &arcs[1]));
       },
       GCT_ARC},
      {"ruled between lines",
       [] {
         GLine const lines[2] = {GLine(O, X * 4), GLine(Z * 3, X * 4 + Z * 3)};
         return Owner<Surface>(new RuledSurf(&lines[0], &lines[1]));
       },
       GCT_LINE},
      {"bent Hermite wall",
       [] {
         // The wall follows y = 0.3x², so its trace stays a spline. The next one follows y = 2x
         // and must come out as a line although it is built from the same kind of surface.
         Arr<XYZ> pnts;
         for (int j = 0; j < 5; ++j)
           for (int i = 0; i < 3; ++i) pnts.append(XYZ(i, 0.3 * i * i, j));
         return Owner<Surface>(HermiteSurf::create(3, 5, pnts));
       },
       GCT_HERMITE},
      {"straight Hermite wall",
       [] {
         Arr<XYZ> pnts;
         for (int j = 0; j < 5; ++j)
           for (int i = 0; i < 3; ++i) pnts.append(XYZ(i, 2 * i, j));
         return Owner<Surface>(HermiteSurf::create(3, 5, pnts));
       },
       GCT_LINE}};
  Plane const floor(Z, Z);
  for (auto const& c : cases) {
    Owner<Surface> const surface = c.make();
    Owner<GCurve> trace;
    // Must run before the envelope is set, since this call expects the missing bounds to fail it.
    EXPECT_EQ(projectSurfEnvToCurve(surface.get(), &floor, &trace), ERR_FAILURE) << c.name;  // without bounds
    surface->setEnvelope(Envelope(UV(0.2, 2), UV(0.7, 3)));
    ASSERT_EQ(projectSurfEnvToCurve(surface.get(), &floor, &trace), ERR_SUCCESS) << c.name;
    EXPECT_EQ(trace->curveType(), c.curveType) << c.name;
    for (int end = 0; end < 2; ++end) {
      XYZ pnt, expected;
      trace->getEnd(end, pnt);
      // Any v would do here: on an upright wall it changes only z, which is then overwritten with
      // the floor's height. The ends must also follow the direction of u, from 0.2 to 0.7.
      surface->evaluate(UV(end == 0 ? 0.2 : 0.7, 2.5), expected);
      expected.z = 1;
      EXPECT_LT(vecDist(pnt, expected), 1e-9) << c.name;
    }
  }
}

TEST(SurfaceEnvelopeProjectionTest, LeaningSurfacesAreRefusedInSilence) {
  Plane const floor(Z, O);
  // Filled beforehand to show that a refusal empties it.
  Owner<GCurve> trace(new GLine);
  Envelope const env(UV(0, 0), UV(1, 1));
  DbgReportCapture const reports;
  // The envelope is passed along, so missing bounds cannot be the reason for the refusal.
  EXPECT_EQ(projectSurfEnvToCurve(std::make_unique<ConeSurf>(X, Y, Z, O, 0.5).get(), &floor, &trace, &env),
            ERR_BAD_ARGUMENTS);
  EXPECT_FALSE(trace);
  EXPECT_EQ(reports.get().size(), 0);
}

}
