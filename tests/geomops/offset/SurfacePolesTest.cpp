/*
 * Moves the edge points of a face that lie at the pole of its surface exactly onto the pole,
 * either that of a new surface or that of its own. The first test shifts the pole along the
 * profile and follows a whole edge, the second tries distances on both sides of the tolerance.
 */
#include "geomops/offset/SurfacePoles.h"

#include <gtest/gtest.h>

#include "pictor/curves/analytic/GLine.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/SampleSolids.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

// A cone with its pole at v = start.
SurfRev* makeRevolvedLine(double start) {
  XYZ const dir(0.6, 0, 0.8);
  // The point at v is dir * (v - start), so the radius 0.6 * (v - start) vanishes at v = start.
  GLine profile(/*bounded=*/false, dir * -start, dir);
  profile.boundCurve(start, start + 5);
  return new SurfRev(X, Y, Z, XYZ(), &profile);
}

TEST(SurfacePolesTest, EdgesFollowThePoleOfTheNewSurface) {
  Geometry geom{TessEpsCntrl()};
  auto* const face = new Face(/*hist=*/nullptr, makeRevolvedLine(0), &geom, /*normalFlipped=*/false);
  auto* const edge = new Edge(&geom, /*hist=*/nullptr, face, nullptr, /*flip=*/false, /*is3DArc=*/false);
  Arr<EdgePnt> pnts;
  for (double v : {2.0, 1.5, 0.5, 0.0}) pnts.append({UV(1, v), UV(3, 4)});
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  face->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false)->append(edge, /*updateEnvelopes=*/false);

  Owner<SurfRev> const shifted(makeRevolvedLine(0.3));
  ASSERT_EQ(refinePoles(face, shifted.get()), ERR_SUCCESS);
  // The last point moves by 0.3 to the new pole and the first one stays. Those between move by
  // their index: 1.5 + 0.3 / 3 = 1.6 and 0.5 + 0.3 * 2 / 3 = 0.7. The u values and the uv of the
  // other side must not change.
  double const expected[] = {2, 1.6, 0.7, 0.3};
  for (int i = 0; i < 4; ++i) {
    EXPECT_NEAR(edge->getPnt(i)[0][1], expected[i], 1e-15);
    EXPECT_EQ(UV(edge->getPnt(i)[1]), UV(3, 4));
    EXPECT_EQ(edge->getPnt(i)[0][0], 1);
  }
  // The pole itself has to be hit exactly, not just within a tolerance.
  EXPECT_EQ(edge->getPnt(3)[0][1], 0.3);
}

TEST(SurfacePolesTest, ApexesOfConesAreMadeExact) {
  Owner<Geometry> const sector = makeConeSector();
  Face* const face = getFace(*sector, 0);
  Edge *const first = face->getFirstLoop()->first(), *const last = face->getFirstLoop()->last();
  // The first value is near enough to be moved to the apex at v = 0, the second is too far away
  // and stays.
  first->getPnt(0)[0][1] = 5e-10;
  last->getPnt(1)[0][1] = 2e-9;
  ASSERT_EQ(refinePoles(face, /*pNewSurf=*/nullptr), ERR_SUCCESS);
  EXPECT_EQ(first->getPnt(0)[0][1], 0);
  EXPECT_EQ(last->getPnt(1)[0][1], 2e-9);
}

}
