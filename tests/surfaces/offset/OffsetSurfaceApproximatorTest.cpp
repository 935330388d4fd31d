/*
 * Checks the function that samples an offset surface for fitting, first directly and then through
 * the Hermite surfaces fitted to it. The direct tests compare points, derivatives and twist with
 * the closed form on a cone, and show that a bad domain makes the later fit fail. The others call
 * the offset methods of a Hermite surface and judge the result by its number of nodes or its
 * distance from the true offset.
 */
#include "surfaces/offset/OffsetSurfaceApproximator.h"

#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/hermite/HermiteSurf.h"
#include "topology/SampleSolids.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), O;

TEST(OffsetSurfaceApproximatorTest, DerivativesFollowTheOffset) {
  // The domain runs over u from 0 to 3 and v from 0 to 2; the first row holds the low corner.
  double const sine = std::sin(0.5), cosine = std::cos(0.5), turn[2][2] = {{0, 0}, {3, 2}};
  ConeSurf const cone(X, Y, Z, O, 0.5);
  OffsetSurfaceApproximator const approximator(0.3, &cone, turn);
  // At the apex the normal stays that of the ruling, so that the offset is a circle there.
  for (double const v : {0.0, 1.5}) {
    XYZ P, twist;
    double D1[2][3];
    ASSERT_EQ(approximator.evaluateFcn(UV(0, v), P, D1, twist), ERR_SUCCESS);
    XYZ pnt, normal;
    cone.evaluate(UV(0, v), pnt, nullptr, nullptr, normal);
    EXPECT_LT(vecDist(P, pnt + normal * 0.3), 1e-12) << v;
    // The ruling contributes v * sin(0.5) and the normal 0.3 * cos(0.5). At the apex that leaves
    // about 0.263, at v = 1.5 about 0.982. The derivative along u has this length, and at u = 0 it
    // points along y.
    double const radius = v * sine + 0.3 * cosine;
    EXPECT_LT(vecDist(D1[0], XYZ(0, radius, 0)), 1e-6) << v;
    EXPECT_LT(vecDist(D1[1], XYZ(sine, 0, cosine)), 1e-6) << v;
    // The twist gets a far wider tolerance than the first derivatives, 5 percent of its length.
    EXPECT_LT(vecDist(twist, XYZ(0, sine, 0)), 0.05 * sine) << v;
  }
}

TEST(OffsetSurfaceApproximatorTest, DomainMustHaveAnArea) {
  CylSurf const cylinder(X, Y, Z, O, 1);
  // The range of v is empty, so the domain is a line. A null domain is reported with a different
  // message.
  double const flat[2][2] = {{0, 0}, {1, 0}};
  DbgReportCapture const reports;
  OffsetSurfaceApproximator onLine(1, &cylinder, flat), nowhere(1, &cylinder, nullptr);
  EXPECT_EQ(reports.count("Invalid domain for OffsetSurfaceApproximator."), 1);
  EXPECT_EQ(reports.count("Invalid input for OffsetSurfaceApproximator constructor."), 1);
  EXPECT_EQ(HermiteSurf().approximateFcn(onLine), ERR_FAILURE);
}

// A sheet that rises in waves from z = 0 to z = 9, and planar faces below it.
TEST(OffsetSurfaceApproximatorTest, FarFromAFaceAnOffsetMayBeCoarse) {
  Arr<XYZ> pnts;
  for (int j = 0; j < 10; ++j)
    for (int i = 0; i < 10; ++i) pnts.append(XYZ(i, 0.1 * j + 0.3 * std::sin(i), j));
  Owner<HermiteSurf> const sheet = HermiteSurf::create(10, 10, pnts);
  Owner<Geometry> const near = makeSheet({makeRectangle(UV(-1, -1), UV(10, 3))}),
                        far = makeSheet({makeRectangle(UV(-1, 50), UV(10, 60))});
  // The nodes form a grid, so their number is the product of the parameter counts in the two
  // directions.
  auto const countNodes = [&](Owner<Surface> const& surface) {
    Arr<double> params[2];
    for (int dir = 0; dir < 2; ++dir) (void)static_cast<HermiteSurf const&>(*surface).getParams(dir, params[dir]);
    return params[0].size() * params[1].size();
  };
  int const everywhere = countNodes(sheet->offset(0.2, nullptr));
  int const atFace = countNodes(sheet->offsetAccurateNearFace(0.2, getFace(*near, 0), nullptr));
  EXPECT_LT(atFace, everywhere);
  // The sheet itself has 10 * 10 = 100 nodes. Near the face nodes must be added, but fewer than
  // when the whole sheet has to be accurate; far from the face the 100 suffice, and without a face
  // the accuracy holds everywhere.
  EXPECT_GT(atFace, 100);
  EXPECT_EQ(countNodes(sheet->offsetAccurateNearFace(0.2, getFace(*far, 0), nullptr)), 100);
  EXPECT_EQ(countNodes(sheet->offsetAccurateNearFace(0.2, nullptr, nullptr)), everywhere);
}

// On the way only the direction helps that costs more nodes.
TEST(OffsetSurfaceApproximatorTest, FollowsDomes) {
  constexpr int NUM_AROUND = 16, NUM_UPWARDS = 7;
  constexpr double RADIUS = 11.5, HEIGHT = 9.6, DISTANCE = 0.5;
  Arr<XYZ> pnts;
  for (int k = 0; k < NUM_UPWARDS; ++k)
    for (int i = 0; i < NUM_AROUND; ++i) {
      // The rise stops at 1.4, short of HALF_PI, so the top ring keeps a radius of about 2 instead
      // of shrinking to a point.
      double const angle = TWO_PI * i / NUM_AROUND, rise = 1.4 * k / (NUM_UPWARDS - 1);
      pnts.append(XYZ(RADIUS * std::cos(angle) * std::cos(rise), RADIUS * std::sin(angle) * std::cos(rise),
                      HEIGHT * std::sin(rise)));
    }
  // The points hold 16 per ring without repeating the first, while the periodic direction counts
  // 17 nodes, the closing one included.
  Owner<HermiteSurf> const dome = HermiteSurf::create(NUM_AROUND + 1, NUM_UPWARDS, pnts, true, false);
  Owner<Surface> const shell = dome->offset(DISTANCE, nullptr);
  ASSERT_TRUE(shell);
  double domain[2][2];
  ASSERT_EQ(dome->getWorkingCorners(domain), ERR_SUCCESS);
  for (int i = 0; i < 100; ++i) {
    // A 10 by 10 grid that includes the borders. The division i / 10 is meant to be an integer
    // one: i = 37 gives the shares 7/9 and 3/9.
    UV const uv(std::lerp(domain[0][0], domain[1][0], i % 10 / 9.), std::lerp(domain[0][1], domain[1][1], i / 10 / 9.));
    XYZ pnt, normal, moved;
    dome->evaluate(uv, pnt, nullptr, nullptr, normal);
    shell->evaluate(uv, moved);
    EXPECT_LT(vecDist(moved, pnt + normal * DISTANCE), 1e-3);
  }
}

}
