/*
 * Checks the three kinds of transport on single curves: each yields a rigid map that carries a
 * frame from one parameter to another and, on request, the derivative of that map by the end
 * parameter. expectTravels holds the rules common to the kinds; other tests compare with results
 * known from geometry, such as the roll along a helix. Transports are reused for several curves,
 * because their answers must not depend on what they handled before.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <optional>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "solids/transports/MaintainHorizontalTransport.h"
#include "solids/transports/SampleTransport.h"
#include "solids/transports/TransportFactory.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), O;
constexpr TransportType ALL_KINDS[] = {TRANSPORT_FRENET, TRANSPORT_CLOSEST_FRAME, TRANSPORT_HORIZONTAL};

GArc makeArc(double radius, double end) {
  double const range[2] = {0, end};
  return GArc(O, radius, X, Y, range);
}
// Starts at (1, 0, 0) and rises by 1 for each radian, so a full turn ends TWO_PI above the start.
Owner<GCylindricalHelix> makeHelix(double end) { return GCylindricalHelix::create(O, X, Z, 1, 1, 0, end); }

GHermiteSpline makeSpline(std::initializer_list<XYZ> pnts, std::initializer_list<XYZ> tangents) {
  Arr<XYZ> nodes, derivs;
  Arr<double> params;
  for (XYZ const& pnt : pnts) {
    // Read before the point is added, so the nodes get the parameters 0, 1, 2; swapping the two
    // appends would start at 1.
    params.append(nodes.size());
    nodes.append(pnt);
  }
  for (XYZ const& tangent : tangents) derivs.append(tangent);
  GHermiteSpline spline(nodes, derivs, params, false);
  spline.boundCurve(0, params.back());
  return spline;
}

void expectNear(XYZ const& found, XYZ const& expected, double tol = 1e-9) {
  EXPECT_LE((found - expected).length(), tol) << found.x << ' ' << found.y << ' ' << found.z;
}

XYZ apply(Trf const& trf, XYZ const& pnt) {
  XYZ moved;
  trf.transformPoint(pnt, moved);
  return moved;
}

// Against second-order differences on the inner side, which also suit the ends.
void expectTravels(Transport const& transport, GCurve const& path, double from, double to) {
  Trf trf, back, deriv, near[3];
  ASSERT_EQ(transport.getCurveTransportTrf(&path, from, to, &trf, &deriv), ERR_SUCCESS);
  ASSERT_EQ(transport.getCurveTransportTrf(&path, to, from, &back, nullptr), ERR_SUCCESS);

  XYZ pnts[2], tangents[2], turned;
  path.evaluate(false, from, pnts[0], nullptr, nullptr, tangents[0]);
  path.evaluate(false, to, pnts[1], nullptr, nullptr, tangents[1]);
  trf.transformVector(tangents[0], turned);
  expectNear(apply(trf, pnts[0]), pnts[1]);
  expectNear(turned, tangents[1]);
  EXPECT_NEAR(trf.determinant(), 1, 1e-9);

  // Steps towards the middle, so that all three samples stay on the curve even when the travel
  // stops at one of its ends. The sign of the step carries into the division below, so one formula
  // serves both directions.
  double const step = to < (path.getEndParam(0) + path.getEndParam(1)) / 2 ? 1e-4 : -1e-4;
  for (int i = 0; i < 3; ++i)
    ASSERT_EQ(transport.getCurveTransportTrf(&path, from, to + i * step, &near[i], nullptr), ERR_SUCCESS);
  // Four points that are not in one plane fix an affine map, so agreement here is agreement
  // everywhere.
  for (XYZ const& pnt : {pnts[0], pnts[0] + X, pnts[0] + Y, pnts[0] + Z}) {
    expectNear(apply(back, apply(trf, pnt)), pnt);
    // Exact up to second order: for t * t at t = 1 and step h it gives (4 * (1 + h)^2 - 3 - (1 +
    // 2h)^2) / 2h = 2. The error left on other curves needs the wider tolerance.
    XYZ const difference = (4 * apply(near[1], pnt) - 3 * apply(near[0], pnt) - apply(near[2], pnt)) * (0.5 / step);
    expectNear(apply(deriv, pnt), difference, 2e-6);
  }
}

TEST(TransportKindsTest, FramesTravelWithTheirDerivatives) {
  GLine const line(XYZ(1, 0, 2), XYZ(4, 1, 3));
  GArc const arc = makeArc(2, 3);
  GEllipse ellipse(XYZ(1, 1, 1), 3, 1, XYZ(0.6, 0, 0.8), Y);
  ellipse.boundCurve(0.2, 2.8);
  Owner<GCylindricalHelix> const helix = makeHelix(3);
  // wave stays in the plane z = 0. straightFirst runs straight along x up to parameter 1, where no
  // curvature gives a normal, then bends and at last leaves the plane.
  GHermiteSpline const wave = makeSpline({O, XYZ(2, 1, 0), XYZ(4, 0, 0)}, {XYZ(2, 3, 0), XYZ(2, -1, 0), XYZ(2, 2, 0)}),
                       twisted =
                           makeSpline({O, XYZ(2, 1, 1), XYZ(3, 3, 3)}, {XYZ(3, 0, 0), XYZ(1, 2, 1), XYZ(1, 1, 3)}),
                       straightFirst = makeSpline({O, X, XYZ(2, 1, 0), XYZ(2, 2, 1)}, {X, X, Y, Y + Z});
  struct {
    char const* name;
    GCurve const* path;
    bool isPlanar;
  } const cases[] = {{"line", &line, true},
                     {"arc", &arc, true},
                     {"ellipse", &ellipse, true},
                     {"helix", helix.get(), false},
                     {"wave", &wave, true},
                     {"twisted", &twisted, false},
                     {"straight first", &straightFirst, false}};
  for (TransportType const type : ALL_KINDS) {
    Owner<Transport> const transport = makeTransport(type);
    for (auto const& c : cases) {
      SCOPED_TRACE(testing::Message() << c.name << ", kind " << type);
      // Asked before and after the travels, to show that work on the curve does not change the
      // answer.
      bool parallelBefore = false, parallelAfter = false;
      EXPECT_EQ(transport->isParallel(c.path, &parallelBefore), ERR_SUCCESS);
      double const start = c.path->getEndParam(0), end = c.path->getEndParam(1);
      // Travels run both ways: on the helix, with its range 0 to 3, the pair 0.45 and 0.1 leads
      // from 1.35 back to 0.3.
      for (double const from : {0.0, 0.45})
        for (double const to : {0.1, 0.8})
          expectTravels(*transport, *c.path, std::lerp(start, end, from), std::lerp(start, end, to));
      EXPECT_EQ(transport->isParallel(c.path, &parallelAfter), ERR_SUCCESS);
      EXPECT_EQ(parallelBefore, parallelAfter);
      if (type != TRANSPORT_HORIZONTAL) EXPECT_EQ(parallelBefore, c.isPlanar);
    }
  }
}

TEST(TransportKindsTest, ArcsAndHelicesTurnFramesAboutTheirAxes) {
  GArc const arc = makeArc(2, HALF_PI);
  Owner<GCylindricalHelix> const helix = makeHelix(PI);
  // Points off the path turn with the frame: on the helix half a turn takes (2, 0, 0) to (-2, 0,
  // PI), where the turn gives the velocity (0, -2) in x and y and the rise gives 1 in z.
  struct {
    TransportType type;
    GCurve const* path;
    XYZ from, to, velocity;
  } const cases[] = {{TRANSPORT_FRENET, &arc, XYZ(3, 0, 1), XYZ(0, 3, 1), XYZ(-3, 0, 0)},
                     {TRANSPORT_CLOSEST_FRAME, &arc, XYZ(3, 0, 1), XYZ(0, 3, 1), XYZ(-3, 0, 0)},
                     {TRANSPORT_FRENET, helix.get(), XYZ(2, 0, 0), XYZ(-2, 0, PI), XYZ(0, -2, 1)}};
  for (auto const& c : cases) {
    Trf trf, deriv;
    ASSERT_EQ(makeTransport(c.type)->getCurveTransportTrf(c.path, 0, c.path->getEndParam(1), &trf, &deriv),
              ERR_SUCCESS);
    expectNear(apply(trf, c.from), c.to);
    expectNear(apply(deriv, c.from), c.velocity);
  }
}

TEST(TransportKindsTest, ClosestFramesRollAsLittleAsPossible) {
  Owner<Transport> const transport = makeTransport(TRANSPORT_CLOSEST_FRAME);
  Owner<GCylindricalHelix> const helix = makeHelix(TWO_PI);
  Trf trf;
  ASSERT_EQ(transport->getCurveTransportTrf(helix.get(), 0, TWO_PI, &trf, nullptr), ERR_SUCCESS);
  XYZ side;
  trf.transformVector(X, side);  // at right angles to the tangent, which is the same at both ends
  // The helix has torsion 1 / 2 and length TWO_PI * sqrt(2) per turn, so a frame without roll ends
  // PI * sqrt(2), about 4.44, away from the Frenet frame, which comes back to itself. The smaller
  // angle is 6.28 - 4.44 = 1.84.
  EXPECT_NEAR(vecAngle(X, side), TWO_PI - PI * std::sqrt(2), 1e-2);

  GLine const endless(false, O, X);
  DbgReportCapture reports;
  EXPECT_EQ(transport->getCurveTransportTrf(&endless, 0, 1, &trf, nullptr), ERR_FAILURE);
  EXPECT_EQ(transport->getCurveTransportTrf(helix.get(), 0, 1, nullptr, nullptr), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.get().size(), 2);
}

// Sweeps free the copies of their paths, and transports outlive them.
TEST(TransportKindsTest, AnotherCurveAtTheSameAddressIsRecognised) {
  for (TransportType const type : ALL_KINDS) {
    Owner<Transport> const transport = makeTransport(type);
    // emplace destroys the old spline and builds the next in the same storage, so the address and
    // the parameter range 0 to 2 stay the same while the shape changes.
    std::optional<GHermiteSpline> path;
    for (XYZ const& end : {XYZ(3, 3, 3), XYZ(3, 3, 0), XYZ(-3, 3, 5)}) {
      path.emplace(makeSpline({O, XYZ(2, 1, end.z / 3), end}, {XYZ(3, 0, 0), XYZ(1, 2, 1), XYZ(1, 1, 3)}));
      Trf found, expected;
      ASSERT_EQ(transport->getCurveTransportTrf(&*path, 0, 2, &found, nullptr), ERR_SUCCESS);
      ASSERT_EQ(makeTransport(type)->getCurveTransportTrf(&*path, 0, 2, &expected, nullptr), ERR_SUCCESS);
      // Compared exactly: a fresh transport does the same calculation, so anything left over from
      // the previous curve would show.
      for (XYZ const& pnt : {O, X, Y, Z}) EXPECT_TRUE(apply(found, pnt) == apply(expected, pnt)) << type;
    }
  }
}

TEST(MaintainHorizontalTransportTest, LevelFrames) {
  Owner<GCylindricalHelix> const helix = makeHelix(TWO_PI);
  std::vector<uint8_t> stored;
  void* loaded = nullptr;
  Owner<Transport> const made = makeTransport(TRANSPORT_HORIZONTAL);
  ASSERT_EQ(storeObject(made.get(), made->getRuntimeClass(), &stored), ERR_SUCCESS);
  ASSERT_EQ(loadObject(stored, made->getRuntimeClass(), &loaded), ERR_SUCCESS);
  Owner<Transport> const read(static_cast<Transport*>(loaded));
  for (Transport const* transport : {made.get(), read.get()}) {
    Trf trf;
    ASSERT_EQ(transport->getCurveTransportTrf(helix.get(), 0, TWO_PI, &trf, nullptr), ERR_SUCCESS);
    // After a full turn the tangent is the same again and a level frame has not rolled, unlike the
    // closest frame, so only the rise of TWO_PI remains.
    EXPECT_TRUE(trf.isTranslation());
    expectNear(trf.t, XYZ(0, 0, TWO_PI));
  }
}

TEST(MaintainHorizontalTransportTest, UprightTangents) {
  Owner<GCylindricalHelix> const helix = makeHelix(2);
  for (double const upright : {0.0, 1.0, 2.0}) {
    for (double const sense : {1, -1}) {
      SCOPED_TRACE(testing::Message() << upright << ' ' << sense);
      XYZ up;
      // Takes the tangent at this parameter as the vertical, so that the two give no level side
      // direction there.
      helix->evaluate(false, upright, nullptr, nullptr, nullptr, up);
      up = sense * up;
      MaintainHorizontalTransport const transport(TessEpsCntrl(), &up);
      // At either end of the range 0 to 2 the frame must still be found, with its derivative; 2 -
      // upright is the opposite end. At the inner parameter 1 the travel must fail.
      if (upright != 1) {
        expectTravels(transport, *helix, 2 - upright, upright);
        continue;
      }
      DbgReportCapture reports;
      Trf trf;
      EXPECT_EQ(transport.getCurveTransportTrf(helix.get(), 0, upright, &trf, nullptr), ERR_FAILURE);
      EXPECT_EQ(reports.count("at an interior point of the curve"), 1);
    }
  }
  GArc const level = makeArc(1, 1);
  // Its tangent is vertical all along, yet it counts as parallel just as the level arc does.
  GLine const upright(O, Z);
  for (GCurve const* path : {static_cast<GCurve const*>(&level), static_cast<GCurve const*>(&upright)}) {
    bool parallel = false;
    EXPECT_EQ(makeTransport(TRANSPORT_HORIZONTAL)->isParallel(path, &parallel), ERR_SUCCESS);
    EXPECT_TRUE(parallel);
  }
}

}
