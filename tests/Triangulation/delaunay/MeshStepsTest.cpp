/*
 * Checks how the steps of a mesh in u and v are kept in proportion, so that triangles don't get
 * too small an angle. The least angle gives a ratio of sides, and getWorldSizesOfDeltaUV limits
 * the longer step to that ratio times the shorter one. Strips and thin bars are the exceptions:
 * their long steps may stay, wholly or in part.
 */
#include "Triangulation/delaunay/MeshSteps.h"

#include <gtest/gtest.h>

#include <utility>

#include "pictor/curves/FacetCntrl.h"
#include "pictor/curves/analytic/GArc.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "surfaces/offset/OffsetSurf.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/SampleSolids.h"

namespace {

// The ratio is the cotangent of the angle, kept between 1 and 1000: 30 degrees give 1.732, and 60
// degrees give 0.577 and so 1. At 91 degrees the cotangent is negative and the ratio 1000. A
// negative angle is refused, yet the ratio is still set to 1000.
TEST(MeshSteps, BoundAspectRatioByAngle) {
  double const degree = PI / 180;
  struct {
    double angle, ratio;
    Err err;
  } const cases[] = {
      {0, 1000, ERR_SUCCESS},        {0.01 * degree, 1000, ERR_SUCCESS}, {30 * degree, 1.7320508, ERR_SUCCESS},
      {60 * degree, 1, ERR_SUCCESS}, {91 * degree, 1000, ERR_SUCCESS},   {-1, 1000, ERR_BAD_ARGUMENTS},
  };
  for (auto const& [angle, expected, err] : cases) {
    double ratio = 0;
    EXPECT_EQ(getAspectRatioForMinAngle(angle, &ratio), err) << angle;
    EXPECT_NEAR(ratio, expected, 1e-6) << angle;
  }
}

TEST(MeshSteps, BalanceLongStepsButForStrips) {
  Owner<Geometry> const tube =
      makePatch(Owner<Surface>(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 1)), {0, 0}, {1, 1});
  FacetCntrl const control;
  double const ratio = 1 / std::tan(control.m_minTriangleAngle);
  // Beside 0.1, a step of 100 is 1000 times as long and still cut, while 200 is 2000 times as long
  // and left alone as a strip. An unset step is cut like a long one.
  struct {
    double longer, expected;
  } const cases[] = {{0.5, 0.5}, {1, 0.1 * ratio}, {100, 0.1 * ratio}, {200, 200}, {UNSET_DOUBLE, 0.1 * ratio}};
  for (auto const& [longer, expected] : cases) {
    for (int const i : {0, 1}) {
      // The call changes the steps in place, so each round needs a new pair.
      double steps[2] = {0.1, 0.1};
      steps[i] = longer;
      EXPECT_EQ(getWorldSizesOfDeltaUV(getFace(*tube, 0), &control, &steps[0], &steps[1], nullptr, nullptr),
                ERR_SUCCESS);
      EXPECT_NEAR(steps[i], expected, 1e-9) << longer;
      EXPECT_EQ(steps[1 - i], 0.1) << longer;
    }
  }
}

// Long triangles would leave a thin bar where it bends. The gentler the bend, the longer they may be.
TEST(MeshSteps, FollowThinBars) {
  double const quarter[] = {0, HALF_PI};
  GArc const rims[] = {GArc(XYZ(), 1, XYZ(1, 0, 0), XYZ(0, 1, 0), quarter),
                       GArc(XYZ(0, 0, 9), 2, XYZ(1, 0, 0), XYZ(0, 1, 0), quarter)};
  RuledSurf const taper(&rims[0], &rims[1]);
  auto const makeRidge = [](double bend) {
    Arr<XYZ> pnts;
    for (int y = -1; y <= 1; ++y)
      for (int x = -1; x <= 1; ++x) pnts.append(XYZ(x, y, -x * x - bend * y * y));
    return Owner<Surface>(HermiteSurf::create(3, 3, pnts));
  };
  FacetCntrl const control;
  // The usual limit for a step beside one of 0.5. A sharp bend allows no more than this, a gentle
  // one does.
  double const shortest = 0.5 / std::tan(control.m_minTriangleAngle);
  struct {
    char const* name;
    Owner<Surface> surface;
    double low, high;
  } cases[] = {
      {"lining of a tapered pipe", Owner<Surface>(new OffsetSurf(&taper, 0.1, /*copyEnvelope=*/false)), 1e4, 1e4},
      {"gentle bend", makeRidge(1e-4), 10, 100},
      {"sharp bend", makeRidge(1), shortest, shortest}};
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    Owner<Geometry> const patch = makePatch(std::move(c.surface), {0, 0}, {1, 1});
    double around = 0.5, along = 1e4;
    EXPECT_EQ(getWorldSizesOfDeltaUV(getFace(*patch, 0), &control, &around, &along, nullptr, nullptr), ERR_SUCCESS);
    EXPECT_GT(along, c.low - 1e-9);
    EXPECT_LT(along, c.high + 1e-9);
  }
}

}
