/*
 * Checks offset surfaces mostly over a quarter cylinder of radius 2 about z, whose offset by d is
 * again a cylinder, of radius 2 + d. One distance from the axis therefore settles whether an
 * offset is right. A surface is built from a basis, a signed distance along the basis normal and
 * an optional success flag, then offset again, scaled, copied or compared. Basis and offset
 * surface share one envelope, so the tests change it on either and look at both.
 */
#include "surfaces/offset/OffsetSurf.h"

#include <gtest/gtest.h>

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/ruled/RuledSurf.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

// A quarter of a cylinder of radius 2 about z, looking outwards.
RuledSurf makeQuarter() {
  double const quarter[2] = {0, HALF_PI};
  GArc const low(XYZ(), 2, X, Y, quarter), high(XYZ(0, 0, 3), 2, X, Y, quarter);
  return RuledSurf(&low, &high);
}

// One sample is enough because the radius is the same all over a cylinder about z. On a surface
// that isn't centred on z the result would mean nothing.
double getRadius(Surface const& surface) {
  XYZ P;
  surface.evaluate(UV(0.3, 0.6), P);
  return std::hypot(P.x, P.y);
}

TEST(OffsetSurfTest, DistanceStaysBelowTheRadiusOfCurvature) {
  RuledSurf const quarter = makeQuarter();
  // Inwards by 2 the surface would shrink onto its axis and is refused, while -1.998 still leaves
  // a radius of 0.002. Outwards there is no such limit, hence the 1000.
  struct {
    double distance;
    bool isOK;
  } const cases[] = {{-2, false}, {-1.998, true}, {1, true}, {1000, true}};
  for (auto const& c : cases) {
    DbgReportCapture const reports;
    // Starts as the opposite of the expected answer, so a constructor that leaves the flag alone
    // fails the test.
    bool isOK = !c.isOK;
    OffsetSurf const surface(&quarter, c.distance, true, &isOK);
    EXPECT_EQ(isOK, c.isOK) << c.distance;
    EXPECT_EQ(reports.count("offset distance is more than radius of curvature at some point"), c.isOK ? 0 : 1);
    EXPECT_EQ(surface.surfaceType(), c.isOK ? SURF_TYPE_OFFSETSURF : SURF_TYPE_BASE);
    if (c.isOK) EXPECT_NEAR(getRadius(surface), 2 + c.distance, 1e-9);
  }
}

TEST(OffsetSurfTest, OnlySmoothRuledSurfacesServeAsBasis) {
  GLine const line(XYZ(0, 0, 0), XYZ(5, 0, 0));
  Arr<XYZ> pnts;
  // The points zigzag in z between 0 and 1, so the surface ruled from the straight line to this
  // curve twists.
  for (int i = 0; i < 4; ++i) pnts.append(XYZ(2 * i, 4, i % 2));
  GHermiteSpline const wave(pnts, nullptr, nullptr, false);
  RuledSurf const wavy(&line, &wave), pointed(&line, XYZ(2, 4, 1));
  CylSurf const cylinder(X, Y, Z, XYZ(), 1);
  for (Surface const* basis : {static_cast<Surface const*>(&wavy), static_cast<Surface const*>(&pointed),
                               static_cast<Surface const*>(&cylinder), static_cast<Surface const*>(nullptr)}) {
    bool isOK = true;
    OffsetSurf surface(basis, 0.1, true, &isOK);
    EXPECT_FALSE(isOK);
    // A nonzero start shows that evaluating a surface without a usable basis writes the zero point
    // rather than leaving P alone.
    XYZ P(7, 7, 7);
    surface.evaluate(UV(), P);
    EXPECT_TRUE(P.isZero());
    EXPECT_EQ(surface.copyVirtual(true), nullptr);
    EXPECT_EQ(surface.transform(Trf()), ERR_FAILURE);
  }
}

TEST(OffsetSurfTest, OffsetsAddUpAlongTheOwnNormal) {
  RuledSurf const quarter = makeQuarter();
  for (bool const reversed : {false, true}) {
    OffsetSurf surface(&quarter, 1, true);
    if (reversed) surface.reverseOrientation();
    Err err = ERR_FAILURE;
    bool flag = false;
    TrfUV map;
    // Radius 2 plus 1 gives 3, and one more step outwards gives 4. After the reversal the
    // surface's own normal points inwards, so the same step is -1.
    Owner<Surface> const further = surface.offset(reversed ? -1 : 1, nullptr, &err, &flag, &map);
    ASSERT_TRUE(further && !err && flag && map.isIdentity());
    EXPECT_NEAR(getRadius(*further), 4, 1e-9);
    EXPECT_EQ(further->getOrientFlag(), surface.getOrientFlag());
    // Three inwards from radius 3 ends on the axis: 2 + 1 - 3 = 0.
    EXPECT_FALSE(surface.offset(reversed ? 3 : -3, nullptr, &err));
    EXPECT_EQ(err, ERR_FAILURE);
    // A flag pointer without a map pointer yields no surface; the successful call above passes
    // both.
    EXPECT_FALSE(surface.offset(1, nullptr, nullptr, &flag));
  }
}

// The bounds of the curvatures must shrink as the distance grows, or the larger surface couldn't be copied.
TEST(OffsetSurfTest, LargerSurfacesCanStillBeCopied) {
  RuledSurf const quarter = makeQuarter();
  OffsetSurf surface(&quarter, -1.5, true);
  Trf larger;
  larger.scaleLeft(2);
  // Doubling turns the basis radius 2 into 4 and the distance -1.5 into -3, which leaves radius 1.
  // With the old curvature 1/2 the check would see 3 * 1/2 = 1.5, more than 1, and refuse the
  // copy.
  ASSERT_EQ(surface.transform(larger), ERR_SUCCESS);
  Owner<Surface> const copied = surface.copySurface();
  ASSERT_TRUE(copied);
  EXPECT_NEAR(getRadius(*copied), 1, 1e-9);
}

TEST(OffsetSurfTest, SharesItsEnvelopeWithTheBasis) {
  RuledSurf const quarter = makeQuarter();
  OffsetSurf surface(&quarter, 1, true);
  Envelope const envelope(UV(0.1, 0.2), UV(0.6, 0.7));
  surface.setEnvelope(envelope);
  EXPECT_TRUE(surface.getBasisSurface()->isEnvelopeSet());
  // Outside in u (0.8 > 0.6) but inside in v, so the upper u bound has to move, on both surfaces.
  UV const beyond(0.8, 0.5);
  surface.updateEnvelopeForPnt(beyond);
  for (Surface const* which : {static_cast<Surface const*>(&surface), surface.getBasisSurface()}) {
    Envelope widened;
    EXPECT_EQ(which->getEnvelope(&widened), ERR_SUCCESS);
    EXPECT_EQ(widened[1][0], 0.8);
  }

  // Files of the first version may hold an envelope on one of the two alone.
  for (bool const isOnBasis : {false, true}) {
    OffsetSurf old(&quarter, 1, true);
    auto* const basis = const_cast<Surface*>(old.getBasisSurface());
    if (!isOnBasis) old.setEnvelope(envelope);
    // Must come after setEnvelope on the offset surface, which sets the basis too; unsetting the
    // basis then leaves the envelope on the offset surface alone.
    basis->unsetEnvelope();
    if (isOnBasis) basis->setEnvelope(envelope);
    for (ADDUpgrader const& upgrader : old.getRuntimeClass()->getTable().m_upgraders)
      if (upgrader.m_version >= 1) upgrader.m_upgrade(&old);
    EXPECT_TRUE(old.isEnvelopeSet() && basis->isEnvelopeSet()) << isOnBasis;
  }
}

TEST(OffsetSurfTest, CoincidesWhereBasisAndDistanceAgree) {
  RuledSurf const quarter = makeQuarter();
  RuledSurf reversed = quarter;
  reversed.reverseOrientation();
  // A reversed basis turns its normal, so -0.5 on it reaches the same place as 0.5 on the
  // original, radius 2.5, with opposite orientation. With 0.5 it gives radius 1.5 and lies apart.
  struct {
    char const* name;
    Surface const* basis;
    double distance;
    bool isTurned, coincides, orientationsAgree;
  } const cases[] = {{"same", &quarter, 0.5, false, true, true},
                     {"turned", &quarter, 0.5, true, true, false},
                     {"farther", &quarter, 0.6, false, false, false},
                     {"from the other side", &reversed, -0.5, false, true, false},
                     {"to the other side", &reversed, 0.5, false, false, false}};
  OffsetSurf const surface(&quarter, 0.5, true);
  for (auto const& c : cases) {
    OffsetSurf other(c.basis, c.distance, true);
    if (c.isTurned) other.reverseOrientation();
    bool agree = false;
    EXPECT_EQ(surfacesAreCoincident(&surface, &other, nullptr, nullptr, nullptr, &agree), c.coincides) << c.name;
    EXPECT_EQ(agree, c.orientationsAgree) << c.name;
  }
}

}
