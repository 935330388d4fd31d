/*
 * Checks the evaluation of a surface point whose derivatives may be too short to use, on a surface
 * whose u derivative vanishes along one side. The caller names the derivative to be replaced and
 * gives the surface's box, and a length from nearby takes the place of the zero one. Point and v
 * derivative must stay as they are.
 */
#include "quilts/quilters/AdjustedDerivatives.h"

#include <gtest/gtest.h>

#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/ruled/RuledSurf.h"

namespace {

double const UNIT_BOX[2][2] = {{0, 0}, {1, 1}};

// P(u, v) = (u^2, v, 0): the parametrisation stalls on the side u = 0.
RuledSurf makeStallingSurface() {
  Arr<double> params;
  params.append(0);
  params.append(1);
  Owner<GCurve> profiles[2];
  for (int i = 0; i < 2; ++i) {
    Arr<XYZ> pnts;
    // From 0 to 1 with the end slopes 0 and 2, the cubic is (3t^2 - 2t^3) + 2(t^3 - t^2) = t^2, so
    // the spline gives the wanted x exactly.
    pnts.append(XYZ(0, i, 0));
    pnts.append(XYZ(1, i, 0));
    profiles[i].reset(new GHermiteSpline(pnts, XYZ(), XYZ(2, 0, 0), /*periodic=*/false, &params));
  }
  return RuledSurf(profiles[0].get(), nullptr, profiles[1].get(), nullptr);
}

TEST(AdjustedDerivativesTest, LengthsAreThoseOfTheSurfaceCloseBy) {
  RuledSurf const surface = makeStallingSurface();
  struct {
    UV uv;
    double const (*env)[2];
    int fakeIdx;
    // Normally 2u, so 1 at u = 0.5 and 0 at u = 0. The replaced length is that of the derivative
    // at about u = 0.168, inside the surface.
    double lengthU;
  } const cases[] = {
      {{0.5, 0.3}, UNIT_BOX, -1, 1},  // inside
      {{1, 0.3}, nullptr, -1, 2},    {{0, 0.3}, UNIT_BOX, -1, 0}, {{0, 0.3}, UNIT_BOX, 0, 0.336334254898},
      {{0, 0.3}, UNIT_BOX, 7, 0},  // the derivative by v needs no faking
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    XYZ pnt;
    double derivs[2][3];
    EXPECT_EQ(evaluateUvOnSurfAdjsutingDerivScale(&surface, test.uv, pnt, derivs, test.env, test.fakeIdx), ERR_SUCCESS);
    EXPECT_TRUE(almostEqual(pnt, XYZ(test.uv.u * test.uv.u, test.uv.v, 0)));
    EXPECT_LT(vecDist(derivs[0], XYZ(test.lengthU, 0, 0)), 1e-6);
    EXPECT_TRUE(almostEqual(derivs[1], XYZ(0, 1, 0)));
  }
  DbgReportCapture const reports;
  XYZ pnt;
  double derivs[2][3];
  // A replacement without a box is refused with a report. Without one, evaluation works as long as
  // nothing is to be replaced, as the second case shows.
  EXPECT_EQ(evaluateUvOnSurfAdjsutingDerivScale(&surface, UV(0, 0), pnt, derivs, nullptr, 0), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Contradictory arguments"), 1);
}

}
