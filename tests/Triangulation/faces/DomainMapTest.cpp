/*
 * Checks the maps that take the parameters of a surface to another plane domain and back. A map
 * first gets its surface through init, may then be stretched on top of the scale that init found,
 * and changes points in place. If init fails, mapping returns an error and leaves the points as
 * they are.
 */
#include "Triangulation/faces/DomainMap.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), ORIGIN(0, 0, 0);

Owner<Surface> makeCylinderSurf() {
  Owner<Surface> surface(new CylSurf(X, Y, Z, ORIGIN, 4));
  surface->setEnvelope(Envelope(UV(0, 0), UV(PI, 10)));
  return surface;
}

Arr<double[2]> makePnts() {
  Arr<double[2]> pnts;
  for (UV const& uv : {UV(0.25, 1), UV(1.75, 3)}) pnts.append(uv);
  return pnts;
}

// Both points must come back, but only the image of the first is compared.
void expectThereAndBack(DomainMap const& map, UV const& firstImage) {
  Arr<double[2]> pnts = makePnts();
  EXPECT_EQ(map.mapPoints(pnts), ERR_SUCCESS);
  EXPECT_NEAR(pnts[0][0], firstImage.u, 1e-9);
  EXPECT_NEAR(pnts[0][1], firstImage.v, 1e-9);
  EXPECT_EQ(map.reverseMapPoints(pnts), ERR_SUCCESS);
  for (int i = 0; i < 2; ++i)
    for (int k = 0; k < 2; ++k) EXPECT_NEAR(pnts[i][k], makePnts()[i][k], 1e-9);
}

TEST(DomainMapTest, ScaleMapsMakeStepsAlike) {
  ScaleMap map;
  // The surface is gone after this statement, so the map has to work without it from here on.
  ASSERT_EQ(map.init(makeCylinderSurf().get(), false), ERR_SUCCESS);
  expectThereAndBack(map, UV(0.5, 0.5));
  // On radius 4 a radian is 4 long and maps to 2, while a unit of v maps to 0.5. A length of 1
  // thus becomes 0.5 either way. An unset step stays unset.
  double du = 1, dv = UNSET_DOUBLE, size = 1;
  EXPECT_EQ(map.mapDeltaUV(&du, &dv), ERR_SUCCESS);
  EXPECT_EQ(map.mapWorldSizeToPS(&size), ERR_SUCCESS);
  EXPECT_NEAR(du, 2, 1e-9);
  EXPECT_EQ(dv, UNSET_DOUBLE);
  EXPECT_NEAR(size, 0.5, 1e-9);

  EXPECT_EQ(map.stretch(4, 1), ERR_SUCCESS);
  expectThereAndBack(map, UV(2, 0.5));
  // The size comes in as 0.5 and stays so: the factor is now 1, twice the former one, after u was
  // stretched by 4 and v by 1.
  EXPECT_EQ(map.mapWorldSizeToPS(&size), ERR_SUCCESS);
  EXPECT_NEAR(size, 0.5, 1e-9);
  DbgReportCapture const reports;
  // One factor out of range is enough for a refusal.
  EXPECT_EQ(map.stretch(1e-9, 2), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(map.stretch(2, 1e30), ERR_BAD_ARGUMENTS);
}

TEST(DomainMapTest, QuadraticMapsFollowTheWidth) {
  ConeSurf cone(X, Y, Z, ORIGIN, PI / 6);
  cone.setEnvelope(Envelope(UV(0, 0), UV(2, 4)));
  QuadraticMap map;
  ASSERT_EQ(map.init(&cone, false), ERR_SUCCESS);
  EXPECT_TRUE(map.isConvex());
  // Here u is measured from the middle of its range, 1, and scaled by the width v * sin(PI / 6):
  // (0.25 - 1) * 0.5 = -0.375.
  expectThereAndBack(map, UV(-0.375, 1));
  EXPECT_EQ(map.stretch(2, 3), ERR_SUCCESS);
  expectThereAndBack(map, UV(-0.75, 3));

  Arr<double> us, vs;
  EXPECT_EQ(map.getSingularCoords(&us, &vs), ERR_SUCCESS);
  EXPECT_TRUE(us.empty());
  ASSERT_EQ(vs.size(), 1);
  EXPECT_NEAR(vs[0], 0, 1e-9);
  Arr<double[2]> apex;
  // At the apex the width is 0 and all u fall together, so the way back can only give the middle,
  // u = 1.
  apex.append(UV(0, 0));
  EXPECT_EQ(map.reverseMapPoints(apex), ERR_SUCCESS);
  EXPECT_EQ(UV(apex[0]), UV(1, 0));

  ASSERT_EQ(map.init(&cone, /*requireConvex=*/true), ERR_SUCCESS);
  EXPECT_TRUE(map.isConvex());
  EXPECT_EQ(map.getSingularCoords(nullptr, &vs), ERR_SUCCESS);
  EXPECT_TRUE(vs.empty());
}

TEST(DomainMapTest, MapsRefuseToWorkBeforeInit) {
  DbgReportCapture const reports;
  IdentityMap identity;
  ScaleMap scale;
  QuadraticMap quadratic;
  // No envelope is set, so init fails and the maps stay unusable.
  CylSurf const unbounded(X, Y, Z, ORIGIN, 4);
  for (DomainMap* map : std::initializer_list<DomainMap*>{&identity, &scale, &quadratic}) {
    SCOPED_TRACE(map->getDomainMapType());
    EXPECT_EQ(map->init(&unbounded, false), ERR_FAILURE);
    Arr<double[2]> pnts = makePnts();
    EXPECT_EQ(map->mapPoints(pnts), ERR_FAILURE);
    EXPECT_EQ(map->reverseMapPoints(pnts), ERR_FAILURE);
    EXPECT_EQ(UV(pnts[0]), UV(makePnts()[0]));
    EXPECT_EQ(map->stretch(2, 2), ERR_BAD_ARGUMENTS);
  }
  // The identity map can't be stretched even after init, but then the error is a different one.
  ASSERT_EQ(identity.init(makeCylinderSurf().get(), false), ERR_SUCCESS);
  EXPECT_EQ(identity.stretch(2, 2), ERR_FAILURE);
}

}
