/*
 * Starts locateNearbyTangencyPoint a little beside the place where a tube rests on a torus and
 * expects it to find the contact, in either order of the surfaces. The parameters it returns must
 * lead back to that same point on both.
 */
#include "intersection/surfaceSurface/TangencyPoint.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/revolved/SurfRev.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

// A wide tube lies on a wide torus. They part so slowly that the contact has to be looked for.
TEST(TangencyPointTest, TubesClingToTheTopOfATorus) {
  double const range[2] = {0, PI};
  GArc const profile(XYZ(60, 0, 0), 50, X, Z, range);
  SurfRev const torus(X, Y, Z, XYZ(), &profile);
  CylSurf const tube(X, Z, -Y, XYZ(60, 0, 150), 100);
  // The tube's lowest ruling passes through this point, while the torus's top circle has already
  // turned inwards by 0.05² / 120 = 2e-5. The gap there is about (2e-5)² / 100 = 4e-12, far too
  // small to steer by.
  XYZ const beside(60, 0.05, 50);
  for (bool const isTubeFirst : {false, true}) {
    SCOPED_TRACE(isTubeFirst);
    Surface const* const surfaces[2] = {isTubeFirst ? static_cast<Surface const*>(&tube) : &torus,
                                        isTubeFirst ? static_cast<Surface const*>(&torus) : &tube};
    UV uvs[2];
    for (int i : {0, 1}) ASSERT_EQ(surfaces[i]->projectPntToSurf(beside, uvs[i]), ERR_SUCCESS);
    bool isFound = false, isOnTangency = false;
    EdgePnt pnt;
    XYZ found;
    double dist = 0;
    ASSERT_EQ(locateNearbyTangencyPoint(surfaces[0], surfaces[1], uvs[0], uvs[1], TessEpsCntrl(), &isFound,
                                        &isOnTangency, &pnt, found, &dist, nullptr),
              ERR_SUCCESS);
    EXPECT_TRUE(isFound && isOnTangency);
    EXPECT_LT(vecDist(found, XYZ(60, 0, 50)), 1e-9);
    EXPECT_NEAR(dist, 0.05, 1e-4);
    for (int i : {0, 1}) {
      XYZ onSurface;
      surfaces[i]->evaluate(pnt[i], onSurface);
      EXPECT_LT(vecDist(onSurface, found), 1e-9);
    }
  }
}

}
