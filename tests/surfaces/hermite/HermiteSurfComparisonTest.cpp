/*
 * Compares small Hermite surfaces with a plane and with each other. One helper makes a sheet of
 * three by three nodes that can leave its flat shape at the middle node or through its end
 * tangents, and the tests check from which size on the deviation counts. Being close enough and
 * being exactly equal are separate answers.
 */
#include "surfaces/hermite/HermiteSurfComparison.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/hermite/HermiteSurf.h"

namespace {

// Over the plane's own parameters, with one node lifted and the ends leaving it at a slope.
Owner<HermiteSurf> makeSheet(double lift, double slope) {
  Arr<XYZ> pnts, endTangents;
  // Node 4 is the middle one, at (1, 1).
  for (int k = 0; k < 9; ++k) pnts.append(XYZ(k % 3, k / 3, k == 4 ? lift : 0));
  // One tangent for each of the three v nodes, at both ends of u.
  for (int k = 0; k < 6; ++k) endTangents.append(XYZ(1, 0, slope));
  Arr<double> params;
  for (int i = 0; i < 3; ++i) params.append(i);
  return HermiteSurf::create(3, 3, pnts, false, false, params, params, endTangents, {}, {}, {});
}

TEST(HermiteSurfComparisonTest, ApproximationsStayWithinTheTolerance) {
  // The normal is turned against x cross y, so the sheets face the other way and agree has to come
  // out false. It starts as true to show that it is written.
  Plane const plane(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, -1), XYZ());
  struct {
    double lift, slope;
    bool follows, exactly;
  } const cases[] = {{0, 0, true, true}, {1e-6, 0, true, false}, {1e-3, 0, false, false}, {0, 0.1, false, false}};
  for (auto const& c : cases) {
    bool follows = false, exactly = false, agree = true, foundMap = false;
    ASSERT_EQ(hermiteSurfaceApproximatesSurface(&plane, makeSheet(c.lift, c.slope).get(), &follows, nullptr, &foundMap,
                                                nullptr, &agree, nullptr, &exactly),
              ERR_SUCCESS);
    EXPECT_EQ(follows, c.follows) << c.lift << " " << c.slope;
    EXPECT_EQ(exactly, c.exactly) << c.lift << " " << c.slope;
    EXPECT_EQ(foundMap, c.follows);
    EXPECT_FALSE(agree);
  }
  bool follows = true;
  EXPECT_EQ(hermiteSurfaceApproximatesSurface(&plane, HermiteSurf().copyHermiteSurf().get(), &follows),
            ERR_BAD_ARGUMENTS);
}

// Points alone don't make surfaces equal.
TEST(HermiteSurfComparisonTest, TangentsCountBetweenNodes) {
  Owner<HermiteSurf> const flat = makeSheet(0, 0);
  // The nodes are the same for both slopes. An end slope of 0.1 alone lifts a cubic over a unit
  // step by up to 0.1 * 4 / 27, about 0.015, between them.
  for (double const slope : {1e-6, 0.1}) {
    bool coincide = false, exactly = false;
    ASSERT_EQ(hermiteSurfacesAreCoincident(flat.get(), makeSheet(0, slope).get(), &coincide, nullptr, nullptr, nullptr,
                                           nullptr, nullptr, &exactly),
              ERR_SUCCESS);
    EXPECT_EQ(coincide, slope < 0.01);
    EXPECT_FALSE(exactly);
  }
}

}
