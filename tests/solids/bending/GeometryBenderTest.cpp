/*
 * Checks that benders carry points and curves from a straight guide line onto a bent one. The
 * sample benders, one onto an arc and one onto a helix, go through bend(), which maps a single
 * point. The first test compares its results with positions worked out by hand, and later tests
 * use bend() as the measure for derivatives, copies and bent curves. Tests that provoke errors
 * hold a report capture meanwhile. The extension of curve bounds is tested on its own, without a
 * bender.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "solids/bending/SampleBenders.h"

// What a document keeps.
class BenderHolder : public AObject {
  A_RUNTIME(BenderHolder, AObject)
  Owner<GeometryBender> m_bender;
};
A_CLASS(BenderHolder, ADDTable{8, 0, {A_FIELD(BenderHolder, m_bender)}})

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), O;

// Passes one object as both input and output, so mapPoint has to read the point before it
// overwrites it. The check is an EXPECT because a fatal gtest assertion can't stand in a function
// that returns a value.
XYZ bend(GeometryBender const& bender, XYZ const& pnt) {
  XYZ bent = pnt;
  EXPECT_EQ(bender.mapPoint(bent, bent), ERR_SUCCESS);
  return bent;
}

TEST(GeometryBenderTest, MapsCrossSections) {
  GeometryBender const bender = makeArcBender();
  // The arc has radius 10, so x along the line becomes the angle x / 10 and y points towards the
  // centre (0, 10, 0). At x = 5 pi the arc has reached (10, 10, 0), and y = 2 leads back to (8,
  // 10, 3) with z kept. Outside the line the same circle goes on: x = 10 pi gives half a turn, (0,
  // 20, 0), less 2 towards the centre.
  struct {
    XYZ pnt, bent;
  } const cases[] = {{O, O},
                     {XYZ(5 * PI, 2, 3), XYZ(8, 10, 3)},
                     {XYZ(0, -2, 1), XYZ(0, -2, 1)},
                     {XYZ(10 * PI, 2, 0), XYZ(0, 18, 0)},     // beyond the end of the line
                     {XYZ(-5 * PI, 0, 1), XYZ(-10, 10, 1)}};  // before its start
  for (auto const& c : cases) EXPECT_LT(vecDist(bend(bender, c.pnt), c.bent), 1e-9) << c.pnt.x;
}

TEST(GeometryBenderTest, DerivativeFollowsTheMap) {
  constexpr double STEP = 1e-5;
  GeometryBender const benders[] = {makeArcBender(), makeHelixBender()};
  for (GeometryBender const& bender : benders) {
    ASSERT_TRUE(bender.constructedOk());
    for (XYZ const& pnt : {XYZ(3, 0, 0), XYZ(7, 2, -1), XYZ(14, -3, 2), XYZ(-1, 1, 1)}) {
      Trf deriv;
      XYZ bent;
      ASSERT_EQ(bender.getBendingMapDeriv(pnt, &deriv, bent), ERR_SUCCESS);
      EXPECT_LT(vecDist(bent, bend(bender, pnt)), 1e-12);
      for (XYZ const& dir : {X, Y, Z}) {
        XYZ image;
        deriv.transformVector(dir, image);
        // The central difference has an error of the order of STEP squared, about 1e-10, and
        // rounding adds about as much, so 1e-6 leaves ample room. The point at x = -1 tests the
        // derivative before the start of the line.
        XYZ const difference = (bend(bender, pnt + STEP * dir) - bend(bender, pnt - STEP * dir)) * (0.5 / STEP);
        EXPECT_LT(vecDist(image, difference), 1e-6) << pnt.x << ' ' << dir.x << dir.y << dir.z;
      }
    }
  }
}

TEST(GeometryBenderTest, RefusesInputsThatDontFit) {
  GLine const line(O, XYZ(5 * PI, 0, 0));
  GArc const arc = makeBendingArc();
  // At radius 10 the missing 1e-6 radians leave a gap of only 1e-5, which already counts as
  // closed.
  double const nearlyFull[2] = {0, TWO_PI - 1e-6};
  GArc const closed(XYZ(0, 10, 0), 10, -Y, X, nearlyFull);
  Trf mirror, doubled, moved, turned;
  mirror.setMirrorTrf(O, Z);
  doubled.scaleLeft(2);
  moved.setToTranslation(XYZ(0, 0, 1e-3));
  (void)turned.setToRotation(PI, Z);
  // The second case has a line that is too short and a mirroring transform as well, yet expects
  // the warning about the curve, so curves are checked before trfAtStart. The last two are rigid
  // motions that miss the start of the arc: one by 1e-3 in position, the other by running against
  // its direction.
  struct {
    GLine line;
    GArc arc;
    Trf atStart;
    char const* warning;
  } const cases[] = {
      {GLine(/*bounded=*/false, O, X), arc, Trf(), "Invalid input for GeometryBender constructor."},
      {GLine(O, XYZ(1e-5, 0, 0)), arc, mirror, "Invalid input for GeometryBender constructor (degenerate curve)."},
      {line, arc, mirror, "Invalid trfAtStart input for GeometryBender constructor."},
      {line, arc, doubled, "Invalid trfAtStart input for GeometryBender constructor."},
      {line, closed, Trf(), "Invalid input for GeometryBender constructor (closed bending curve)."},
      {line, arc, moved, "Input trfAtStart is inaccurate."},
      {line, arc, turned, "Input trfAtStart is inaccurate."}};
  for (auto const& c : cases) {
    SCOPED_TRACE(c.warning);
    DbgReportCapture const reports;
    Err err = ERR_SUCCESS;
    GeometryBender const bender(c.line, c.arc, c.atStart, TessEpsCntrl(), &err);
    EXPECT_EQ(err, ERR_BAD_ARGUMENTS);
    EXPECT_EQ(reports.count(c.warning), 1);
    // Starts away from the origin, to show that a refused call resets the output.
    XYZ bent = Y;
    EXPECT_EQ(bender.mapPoint(X, bent), ERR_BAD_ARGUMENTS);
    EXPECT_EQ(bent, O);
    EXPECT_EQ(bender.getTransporter(), nullptr);
  }
}

TEST(GeometryBenderTest, AMovedBenderWorksOn) {
  GeometryBender first = makeArcBender();
  (void)bend(first, X);
  GeometryBender const second(std::move(first));
  EXPECT_LT(vecDist(bend(second, XYZ(5 * PI, 2, 3)), XYZ(8, 10, 3)), 1e-9);
  DbgReportCapture const reports;
  XYZ bent;
  EXPECT_EQ(first.mapPoint(X, bent), ERR_BAD_ARGUMENTS);
}

TEST(GeometryBenderTest, AStoredBenderBendsAlike) {
  BenderHolder holder;
  holder.m_bender.reset(new GeometryBender(makeHelixBender()));
  Owner<BenderHolder> const stored(static_cast<BenderHolder*>(copyObject(&holder)));
  ASSERT_TRUE(stored && stored->m_bender && stored->m_bender->constructedOk());
  XYZ const pnt(7, 2, -1);
  EXPECT_EQ(bend(*stored->m_bender, pnt), bend(*holder.m_bender, pnt));
}

TEST(GeometryBenderTest, ExtendsCurvesWithinTheirPeriod) {
  // Each end grows by a tenth of the curve's length while the circle has room. At 0.9 of a turn
  // that would be 0.09 per end, but just 0.1 is free, so each end gets 0.025 and half the gap
  // stays open. A full circle can't grow.
  struct {
    double end, extension;
  } const cases[] = {{1, 0.1}, {PI, 0.1 * PI}, {0.9 * TWO_PI, 0.025 * TWO_PI}, {TWO_PI, 0}};
  for (auto const& c : cases) {
    double const bounds[2] = {0, c.end};
    double range[2];
    ASSERT_EQ(computeExtendedCurveBounds(std::make_unique<GArc>(O, 1, X, Y, bounds).get(), 0.1, range), ERR_SUCCESS);
    EXPECT_NEAR(range[0], -c.extension, 1e-12);
    EXPECT_NEAR(range[1], c.end + c.extension, 1e-12);
  }
}

// Curves

TEST(GeometryBenderTest, BendsCurves) {
  double const range[2] = {0.5, 3};
  Arr<XYZ> pnts;
  for (XYZ const& pnt : {XYZ(1, 0, 0), XYZ(3, 1, 1), XYZ(6, -1, 2), XYZ(9, 1, 0)}) pnts.append(pnt);
  GHermiteSpline spline(pnts, nullptr, nullptr, /*periodic=*/false);
  spline.boundCurve(0, spline.getParams().back());
  GLine const along(XYZ(1, 2, 1), XYZ(12, 2, 1)), back(XYZ(12, 2, 1), XYZ(1, 2, 1)), across(XYZ(3, 0, 1), XYZ(3, 4, 2)),
      oblique(XYZ(1, 2, 1), XYZ(12, -2, 1));
  GArc const inSection(XYZ(4, 1, 0), 1.5, Y, Z, range);
  struct {
    char const* name;
    GCurve const* curve;
    int typeByArc, typeByHelix;
  } const cases[] = {{"along", &along, GCT_ARC, GCT_HELIX},     {"back", &back, GCT_ARC, GCT_HELIX},
                     {"across", &across, GCT_LINE, GCT_LINE},   {"oblique", &oblique, GCT_HERMITE, GCT_HERMITE},
                     {"section", &inSection, GCT_ARC, GCT_ARC}, {"spline", &spline, GCT_HERMITE, GCT_HERMITE}};
  GeometryBender const benders[] = {makeArcBender(), makeHelixBender()};
  for (GeometryBender const& bender : benders) {
    for (auto const& c : cases) {
      SCOPED_TRACE(c.name);
      Owner<GCurve> bent;
      ASSERT_EQ(bender.bendCurve(c.curve, bent), ERR_SUCCESS);
      // Tells the benders apart by address, so the loop variable must stay a reference into the
      // array.
      EXPECT_EQ(bent->curveType(), &bender == benders ? c.typeByArc : c.typeByHelix);
      // Comparing at equal normalized parameters also checks direction and pace: a bent curve has
      // to pass the image of each source point at the same fraction of its range.
      for (double const t : {0.0, 0.3, 0.8, 1.0}) {
        XYZ source, image;
        c.curve->evaluate(/*normalized=*/true, t, source);
        bent->evaluate(/*normalized=*/true, t, image);
        EXPECT_LT(vecDist(image, bend(bender, source)), TessDefaults::VertexEps) << t;
      }
    }
  }
  // Lines farther inside the bend than its centre would run backwards.
  DbgReportCapture const reports;
  Owner<GCurve> bent;
  EXPECT_EQ(benders[0].bendCurve(std::make_unique<GLine>(XYZ(1, 11, 0), XYZ(5, 11, 0)).get(), bent), ERR_SINGULAR);
}

}
