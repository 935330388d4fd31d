/*
 * Checks the surface and side-curve approximators for sweeps blended through several sections, by
 * comparing them with each other, with numeric differences and with the input profiles. The
 * fixture builds a helix path, a transport and one arc per section, and makeSurface hands these to
 * the surface approximator. The interpolation helpers are built from m_params, the same path
 * parameters at which the arcs were placed, so both agree on where each section sits. The last
 * test instead runs createSweptSurface on its own path and a single spline profile.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/splines/GNurbSpline.h"
#include "solids/sweeps/CreateSweptSolidOptions.h"
#include "solids/sweptSurfaces/CreateSweptSurface.h"
#include "solids/sweptSurfaces/MultiSectionInterpolationHelper.h"
#include "solids/sweptSurfaces/MultiSectionSweptBlendCurveApproximator.h"
#include "solids/sweptSurfaces/MultiSectionSweptBlendSurfApproximator.h"
#include "solids/transports/TransportFactory.h"
#include "surfaces/Surface.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), O;
// Half-width of the central differences. Their truncation error shrinks with STEP squared, about
// 1e-10, and rounding adds roughly 1e-16 / 1e-5 = 1e-11, so the 1e-5 bounds below leave ample
// room.
constexpr double STEP = 1e-5;

// Three arcs along a helix, none in the plane across it.
class MultiSectionApproximatorsTest : public testing::Test {
 protected:
  MultiSectionApproximatorsTest() {
    // EXPECT rather than ASSERT, because gtest's fatal assertions return from the function and
    // cannot be used in a constructor.
    EXPECT_EQ(getTransport(TRANSPORT_FRENET, m_tols, m_transport), ERR_SUCCESS);
    double const range[2] = {0, 1.5};
    // The sections are unevenly spaced and grow with the parameter: radii 0.2, 0.27 and 0.4, each
    // over the same 1.5 radians. m_arcs owns the arcs, while m_profiles only points at them.
    for (double const param : {0.0, 0.7, 2.0}) {
      XYZ centre;
      m_path->evaluate(false, param, centre);
      m_params.append(param);
      m_arcs.append(new GArc(centre, 0.2 + 0.1 * param, X, Z, range));
      m_profiles.append(m_arcs[m_arcs.size() - 1]);
      m_profiles.back()->getEnd(1, m_ends.extend());
    }
  }

  MultiSectionSweptBlendSurfApproximator makeSurface(MultiSectionInterpolationHelper const& interpolation,
                                                     CreateSweptSolidOptions const* options) const {
    return {m_profiles, m_params, m_path.get(), interpolation, m_transport.get(), &m_tols, nullptr, options};
  }

  TessEpsCntrl m_tols;
  Owner<GCylindricalHelix> m_path = GCylindricalHelix::create(O, X, Z, 3, 1, 0, 2);
  Owner<Transport> m_transport;
  OwnerArr<GCurve> m_arcs;
  Arr<GCurve const*> m_profiles;
  Arr<double> m_params;
  Arr<double[3]> m_ends;
};

TEST_F(MultiSectionApproximatorsTest, DerivativesAgreeWithDifferences) {
  MultiSectionInterpolationHelper const interpolation(m_params);
  for (bool const useOld : {false, true}) {
    SCOPED_TRACE(useOld);
    CreateSweptSolidOptions const options = CreateSweptSolidOptions().setUseOldCreateSweptBlendSurface(useOld);
    auto const surface = makeSurface(interpolation, &options);
    MultiSectionSweptBlendCurveApproximator side(m_path.get(), nullptr, m_params, m_ends, interpolation, *m_transport,
                                                 &options);
    ASSERT_TRUE(surface.isConstructed() && side.isConstructed());
    // One value in each span between sections: 0.3 lies in 0 to 0.7, and 1.5 in 0.7 to 2.
    for (double const v : {0.3, 1.5}) {
      XYZ pnt, tangent, P, twist, around[2], across[2];
      double D1[2][3], slopes[2][2][3];
      ASSERT_EQ(side.evaluateFcn(v, pnt, tangent), ERR_SUCCESS);
      // At u = 1 the surface follows the profiles' end points, the same points m_ends gives the
      // side curve, so position and v derivative must both match. D1[0] is the derivative in u,
      // D1[1] the one in v.
      ASSERT_EQ(surface.evaluateFcn(UV(1, v), P, D1, nullptr), ERR_SUCCESS);
      EXPECT_LT(vecDist(P, pnt), 1e-9);
      EXPECT_LT(vecDist(D1[1], tangent), 1e-9);
      ASSERT_EQ(surface.evaluateFcn(UV(0.3, v), nullptr, D1, twist), ERR_SUCCESS);
      for (int k = 0; k < 2; ++k) {
        // k = 0 steps back and k = 1 forward, so the difference of the two spans 2 * STEP, hence
        // the factor 0.5 / STEP.
        double const step = (2 * k - 1) * STEP;
        ASSERT_EQ(side.evaluateFcn(v + step, around[k], nullptr), ERR_SUCCESS);
        ASSERT_EQ(surface.evaluateFcn(UV(0.3, v + step), nullptr, slopes[k], nullptr), ERR_SUCCESS);
        ASSERT_EQ(surface.evaluateFcn(UV(0.3 + step, v), across[k], nullptr, nullptr), ERR_SUCCESS);
      }
      EXPECT_LT(vecDist((around[1] - around[0]) * (0.5 / STEP), tangent), 1e-5);
      EXPECT_LT(vecDist((across[1] - across[0]) * (0.5 / STEP), D1[0]), 1e-5);
      // The twist is the mixed derivative: the u slope, slopes[k][0], differenced in v.
      EXPECT_LT(vecDist((XYZ(slopes[1][0]) - XYZ(slopes[0][0])) * (0.5 / STEP), twist), 1e-5);
    }
  }
}

TEST_F(MultiSectionApproximatorsTest, SectionsLieOnTheSurface) {
  MultiSectionInterpolationHelper const interpolation(m_params);
  auto const surface = makeSurface(interpolation, nullptr);
  ASSERT_TRUE(surface.isConstructed());
  for (int i = 0; i < 3; ++i) {
    XYZ expected, found;
    // The parameter is a fraction of the arc's range here, as u is on the surface: 0.4 means 0.6
    // radians.
    m_profiles[i]->evaluate(true, 0.4, expected);
    ASSERT_EQ(surface.evaluateFcn(UV(0.4, m_params[i]), found, nullptr, nullptr), ERR_SUCCESS);
    EXPECT_LT(vecDist(found, expected), 1e-9);
  }
}

TEST_F(MultiSectionApproximatorsTest, FirstGridFollowsTheProfiles) {
  MultiSectionInterpolationHelper const interpolation(m_params);
  CreateSweptSolidOptions const options = CreateSweptSolidOptions().setUsePreComputedUParameters(true);
  int largest = 0;
  // The last arc has the largest radius over the same angle, so no other profile needs a finer
  // tessellation.
  ASSERT_EQ(m_profiles.back()->getNumTessPnts(m_tols, &largest), ERR_SUCCESS);
  auto const coarse = makeSurface(interpolation, nullptr), fine = makeSurface(interpolation, &options);
  EXPECT_EQ(coarse.m_InitUParamSet.size(), 2);
  EXPECT_EQ(fine.m_InitUParamSet.size(), largest);
  EXPECT_NEAR(fine.m_InitUParamSet.back(), 1, 1e-9);
}

// Between fixed steps the surface leans where the profile's curvature jumps, however many rows it gets.
TEST_F(MultiSectionApproximatorsTest, FixedStepsAlongAJumpOfCurvature) {
  double const range[2] = {0, 1};
  GEllipse const path(O, 40, 30, -Y, X, range);
  Arr<WPoint> poles;
  // The poles lie in the plane x = 0, across the path's starting direction, and the last one, (0,
  // -40, 0), is the path's start point.
  for (UV const& pole : {UV(2, 0), UV(2, 0.4), UV(1.6, 0.3), UV(0.8, 0.2), UV(0.3, 0.2), UV(0, 0)})
    poles.append({0, pole.u - 40, pole.v, 1});
  Arr<double> knots;
  // Ten knots serve six poles of degree 3. The double knot at 1 leaves only a continuous tangent
  // there, which lets the curvature jump.
  for (double const knot : {0, 0, 0, 0, 1, 1, 2, 2, 2, 2}) knots.append(knot);
  GNurbSpline profile(3, /*rational=*/false, /*periodic=*/false, poles, knots);
  profile.boundCurve(0, 2);
  ASSERT_EQ(getTransport(TRANSPORT_CLOSEST_FRAME, m_tols, m_transport), ERR_SUCCESS);
  CreateSweptSolidOptions const options = CreateSweptSolidOptions().setUsePreComputedUParameters(true);
  Owner<Surface> surface;
  bool flips = false;
  EXPECT_EQ(createSweptSurface(&path, nullptr, &profile, m_transport.get(), &m_tols, /*bSetSurfEnvelope=*/true,
                               &surface, &flips, nullptr, nullptr, nullptr, &options),
            ERR_SUCCESS);
}

}
