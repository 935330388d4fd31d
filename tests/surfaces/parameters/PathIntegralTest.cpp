#include "surfaces/parameters/PathIntegral.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/SurfaceKinds.h"

namespace {

// Along the sides of a parameter rectangle, counter-clockwise.
double integrateRound(ParamOneForm const& form, UV const& lo, UV const& hi) {
  XYZ const corners[5] = {{lo.u, lo.v, 0}, {hi.u, lo.v, 0}, {hi.u, hi.v, 0}, {lo.u, hi.v, 0}, {lo.u, lo.v, 0}};
  double sum = 0;
  for (int i = 0; i < 4; ++i) {
    double part = 0;
    EXPECT_EQ(pathIntegral(form, GLine(corners[i], corners[i + 1]), true, 0, 1, &part), 0);
    sum += part;
  }
  return sum;
}

// A piece of each kind: its area and the volume of the cone over it from a point, by summing small cells. Both count
// positive where the parameters run counter-clockwise, whatever the orientation flag: the loops of faces turn with it.
TEST(PathIntegralTest, FormsGiveAreasAndVolumes) {
  XYZ const reference(0.5, -1, 2);
  for (SurfaceKind const& kind : getSurfaceKinds()) {
    Owner<Surface> const surface = kind.make();
    SurfaceType const type = surface->surfaceType();
    if (type == SURF_TYPE_HERMITESURF || type == SURF_TYPE_OFFSETSURF) continue;  // have no forms
    UV const lo(kind.lo), hi(kind.lo[0] + 1, kind.lo[1] + 1);
    constexpr int N = 60;
    double area = 0, volume = 0;
    for (int i = 0; i < N; ++i)
      for (int j = 0; j < N; ++j) {
        XYZ P, cross;
        double D1[2][3];
        surface->evaluate(UV(lo.u + (i + 0.5) / N, lo.v + (j + 0.5) / N), P, D1);
        vecCross(D1[0], D1[1], cross);
        area += cross.length() / (N * N);
        volume += vecDot(P - reference, cross) / (3.0 * N * N);
      }
    Owner<ParamOneForm> form;
    ASSERT_EQ(surface->getArea1Form(&form), ERR_SUCCESS);
    EXPECT_NEAR(integrateRound(*form, lo, hi), area, 1e-3 * area) << kind.name;
    ASSERT_EQ(surface->getVolume1Form(reference, &form), ERR_SUCCESS);
    EXPECT_NEAR(integrateRound(*form, lo, hi), volume, 1e-3 * area) << kind.name;
  }
}

TEST(PathIntegralTest, CylinderOfRadiusTwo) {
  Owner<ParamOneForm> form;
  EXPECT_EQ(CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 2).getArea1Form(&form), ERR_SUCCESS);
  EXPECT_NEAR(integrateRound(*form, UV(0, 0), UV(1, 3)), 6, 1e-9);
}

}
