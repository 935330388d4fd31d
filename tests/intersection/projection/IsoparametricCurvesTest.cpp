/*
 * Checks curves that follow a surface at a fixed distance while one parameter varies, and whether
 * the surface normal becomes orthogonal to a direction along such an isoline. Offset curves are
 * compared with points computed directly from the surface and its normal, or with a sphere's known
 * radius. Failing calls must set the error or clear the result.
 */
#include "intersection/projection/IsoparametricCurves.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/analytic/GArc.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/revolved/SurfRev.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

TEST(IsoparametricCurvesTest, OffsetIsolinesKeepTheirDistance) {
  CylSurf const cylinder(X, Y, Z, XYZ(), 2);
  ConeSurf const cone(X, Y, Z, XYZ(), PI / 6);
  for (Surface const* surface : {static_cast<Surface const*>(&cylinder), static_cast<Surface const*>(&cone)}) {
    for (double dist : {0.0, 0.5, -0.5}) {
      // The same interval given both ways round must yield the same curve, still running by the
      // surface's own u, as the equal evaluations below demand.
      double const range[2] = {0.5, 3}, backwards[2] = {3, 0.5};
      Err err = ERR_FAILURE;
      Owner<GCurve> const curve = createOffsetIsolineCurve(surface, /*firstParamVaries=*/true, 4, range, dist, &err);
      Owner<GCurve> const same = createOffsetIsolineCurve(surface, /*firstParamVaries=*/true, 4, backwards, dist);
      ASSERT_TRUE(curve && same);
      EXPECT_EQ(err, ERR_SUCCESS);
      for (double u : {0.5, 1.1, 2.6, 3.0}) {
        XYZ onSurface, normal, onCurve, onSame;
        surface->evaluate(UV(u, 4), onSurface, nullptr, nullptr, normal);
        curve->evaluate(/*normalized=*/false, u, onCurve);
        same->evaluate(/*normalized=*/false, u, onSame);
        EXPECT_LT(vecDist(onCurve, onSurface + normal * dist), TessEpsCntrl().getVertexEps());
        EXPECT_TRUE(almostEqual(onCurve, onSame));
      }
    }
  }
  // Starts as a success, so the refusal of a null surface has to be written.
  Err err = ERR_SUCCESS;
  double const range[2] = {0, 1};
  EXPECT_FALSE(createOffsetIsolineCurve(nullptr, true, 0, range, 1, &err));
  EXPECT_EQ(err, ERR_BAD_ARGUMENTS);
}

TEST(IsoparametricCurvesTest, OffsetMeridiansReachThePoles) {
  // This half circle runs from pole to pole, where the derivative along u vanishes and gives no
  // normal by cross product.
  double const range[2] = {-HALF_PI, HALF_PI};
  GArc const profile(XYZ(), 2, X, Z, range);
  SurfRev const sphere(X, Y, Z, XYZ(), &profile);
  Err err = ERR_FAILURE;
  Owner<GCurve> const curve = createOffsetIsolineCurve(&sphere, /*firstParamVaries=*/false, 0.3, range, 0.5, &err);
  ASSERT_TRUE(curve && !err);
  for (double const v : {-HALF_PI, -1.5, 0.2, 1.5, HALF_PI}) {
    XYZ pnt, deriv;
    curve->evaluate(/*normalized=*/false, v, pnt, deriv);
    // Radius 2 plus offset 0.5 makes 2.5. The derivative is as long, because v is an angle in
    // radians.
    EXPECT_NEAR(pnt.length(), 2.5, TessEpsCntrl().getVertexEps());
    EXPECT_NEAR(deriv.length(), 2.5, 1e-2);
  }
}

TEST(IsoparametricCurvesTest, NormalsTurnPastADirection) {
  Plane const plane;
  CylSurf const cylinder(X, Y, Z, XYZ(), 2);
  // At angle u the cylinder's normal has the x part cos u: 0.54 at u = 1, but below zero at u = 2,
  // past the change at about 1.571. The direction 3 * X shows that its length does not matter.
  struct {
    Surface const* surface;
    XYZ dir;
    double end;
    bool isOrthogonal;
  } const cases[] = {{&plane, Z, 1, false},
                     {&cylinder, 3 * X, TWO_PI, true},
                     {&cylinder, X, 1, false},  // up to a quarter turn the normal leans towards x
                     {&cylinder, X, 2, true}};
  for (auto const& test : cases) {
    bool isOrthogonal = !test.isOrthogonal;
    EXPECT_EQ(isSurfNormAlongIsolineOrthogonalToDir(test.dir, test.surface, 0, 0, test.end, 0, &isOrthogonal),
              ERR_SUCCESS);
    EXPECT_EQ(isOrthogonal, test.isOrthogonal);
  }
  bool isOrthogonal = true;
  // The calls above pass 0 in the place of this 2, which is refused and clears the flag.
  EXPECT_EQ(isSurfNormAlongIsolineOrthogonalToDir(X, &plane, 2, 0, 1, 0, &isOrthogonal), ERR_BAD_ARGUMENTS);
  EXPECT_FALSE(isOrthogonal);
}

}
