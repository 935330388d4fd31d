// Points of edges against the curves that callers give.
#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "builders/brep/BRepBuilderInternals.h"
#include "intersection/edgeCrossings/SampleEdge.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/parameters/SurfParamSpaceCurve.h"

namespace {

// The limit for both kinds of deviation lies between 150 and 250 vertex tolerances. Half a
// tolerance passes in silence, 150 passes with a report, and 250 makes the edge inaccurate.
TEST(EdgeCurveAccuracyTest, SmallDeviationsAreLeftToRefinement) {
  double const tol = TessEpsCntrl().getVertexEps();
  struct {
    double middle, overrun;  // how far the edge leaves the curve in the middle and beyond its end, in tolerances
    bool accurate;
    char const* warning;  // null: none at all
  } const cases[] = {
      {0.5, 0.5, true, nullptr},
      {150, 0, true, "Informational message: inaccurate edge-curve, but"},
      {250, 0, false, "(evaluated on face[0]) has distance"},
      {0, 150, true, "does not lie within curve's domain"},
      {0, 250, false, "(evaluated on face[0]) lies outside the curve's domain."},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    // The curve runs along x from 0 to 1. The middle point leaves it sideways in y, while the last
    // point stays on its line but passes the end at x = 1, so each case exercises one kind of
    // deviation.
    SampleEdge const edge(Owner<Surface>(new Plane), nullptr,
                          {{0, 0, 0}, {0.5, test.middle * tol, 0}, {1 + test.overrun * tol, 0, 0}});
    DbgReportCapture const reports;
    // Starts as the opposite of the expected value, so a call that leaves the flag unset fails the
    // test.
    bool accurate = !test.accurate;
    EXPECT_EQ(BRepBuilderInternals().checkEdgeCurveAccuracy(GLine(XYZ(0, 0, 0), XYZ(1, 0, 0)), edge.get(),
                                                            /*faceIdx=*/-1, &accurate),
              ERR_SUCCESS);
    EXPECT_EQ(accurate, test.accurate);
    if (test.warning)
      EXPECT_EQ(reports.count(test.warning), 1);
    else
      EXPECT_EQ(reports.get().size(), 0);
  }
}

// The quarter of a circle on a cylinder from angle 0, as an arc and in the parameters of the cylinder.
class CoEdgeCurveTest : public testing::Test {
 protected:
  static Owner<Surface> makeCylinder() {
    Owner<Surface> surface(new CylSurf(XYZ(1, 0, 0), XYZ(0, 1, 0), XYZ(0, 0, 1), XYZ(), 1.0));
    // The envelope covers u from 0 to pi/2. This is what lets the tests tell u = 0 from u = 2 pi,
    // which give the same point in space.
    surface->setEnvelope(Envelope(UV(0, 0), UV(HALF_PI, 2)));
    return surface;
  }
  // Takes x of the line as u and y as v, so a straight line in the plane z = 0 becomes a curve in
  // surface parameters.
  static Owner<SurfParamSpaceCurve> makeLine(UV const& from, UV const& to) {
    return SurfParamSpaceCurve::createFrom3DCurve(GLine(XYZ(from.u, from.v, 0), XYZ(to.u, to.v, 0)));
  }

  GArc const m_arc{XYZ(), 1.0, XYZ(1, 0, 0), XYZ(0, 1, 0), UV(0, HALF_PI)};
  // Side 0 runs with the edge, side 1 against it.
  SampleEdge const m_edge{makeCylinder(), makeCylinder(), {{1, 0, 0}, {0, 1, 0}}};
  BRepBuilderInternals m_builder;
};

// The curve must start and end where the edge does, in the direction in which the given side uses
// the edge. That is why the same curve from pi/2 to 0 fits side 1 but not side 0.
TEST_F(CoEdgeCurveTest, EndsMustMatchTheEdge) {
  // On this cylinder v is a length along the axis, so an offset of v in tolerances is the same
  // distance in space: 0.5 is accepted and 2 is refused.
  double const tol = TessEpsCntrl().getVertexEps();
  struct {
    int side;
    UV from, to;
    bool fits;
  } const cases[] = {
      {0, {0, 0}, {HALF_PI, 0}, true},
      {0, {0, 0.5 * tol}, {HALF_PI, 0}, true},
      {0, {0, 2 * tol}, {HALF_PI, 0}, false},
      {0, {HALF_PI, 0}, {0, 0}, false},
      {1, {HALF_PI, 0}, {0, 0}, true},
      {1, {0, 0}, {HALF_PI, 0}, false},
      {0, {TWO_PI, 0}, {TWO_PI + HALF_PI, 0}, true},  // only constant parameters are held to the envelope
  };
  for (auto const& test : cases)
    EXPECT_EQ(m_builder.shouldUseCoEdgeUVCurve(m_edge.get(), test.side, m_arc, *makeLine(test.from, test.to)),
              test.fits)
        << &test - cases;
}

// A ruling has constant u, and a shift by 2 pi does not change its points in space. Comparing ends
// can't tell the three curves apart; the envelope of the face does, and it admits u = 0 alone.
TEST_F(CoEdgeCurveTest, SeamsStayInThePeriodOfTheFace) {
  SampleEdge const ruling(makeCylinder(), nullptr, {{1, 0, 0}, {1, 0, 1}});
  GLine const line(XYZ(1, 0, 0), XYZ(1, 0, 1));
  for (double const u : {0.0, TWO_PI, -TWO_PI})
    EXPECT_EQ(m_builder.shouldUseCoEdgeUVCurve(ruling.get(), 0, line, *makeLine({u, 0}, {u, 1})), u == 0) << u;
}

// The half circle in (u, v) runs from (0, 0) to (pi/2, 0) and rises to v = pi/4 in the middle.
// Points taken from it would show that height, whereas the edge itself stays at v = 0.
TEST_F(CoEdgeCurveTest, PointsFollowTheEdgeBetweenTheEndsOfTheCurve) {
  // The curve bulges between its right ends: the inner points must not.
  Owner<SurfParamSpaceCurve> const bulge = SurfParamSpaceCurve::createFrom3DCurve(
      GArc(XYZ(HALF_PI / 2, 0, 0), HALF_PI / 2, XYZ(-1, 0, 0), XYZ(0, 1, 0), UV(0, PI)));
  Arr<UV> const pnts = m_builder.computeCoEdgeUVsFromUVCurve(m_edge.get(), 0, m_arc, *bulge, 5);
  ASSERT_EQ(pnts.size(), 5);
  for (int i = 0; i < 5; ++i) {
    // Five points divide the quarter turn into four equal steps of pi/8.
    EXPECT_NEAR(pnts[i].u, i * HALF_PI / 4, 1e-9);
    EXPECT_NEAR(pnts[i].v, 0, 1e-9);
  }

  // With 0 as the number of points, the call below must choose as many as the arc's own
  // tessellation needs at the same tolerances.
  int numNeeded = 0;
  ASSERT_EQ(m_arc.getNumTessPnts(TessellationTols(TessEpsCntrl()), &numNeeded), ERR_SUCCESS);
  Arr<UV> const against =
      m_builder.computeCoEdgeUVsFromUVCurve(m_edge.get(), 1, m_arc, *makeLine({HALF_PI, 0}, {0, 0}), 0);
  ASSERT_EQ(against.size(), numNeeded);
  // The curve for side 1 runs from pi/2 down to 0, but the points come back in the direction of
  // the edge, from 0 up to pi/2.
  EXPECT_NEAR(against[0].u, 0, 1e-9);
  EXPECT_NEAR(against.back().u, HALF_PI, 1e-9);
}

// The middle of the chord is about 0.29 inside the cylinder of radius 1, so inner points can't be
// found by projection. The call reports this and falls back to the given curve for them.
TEST_F(CoEdgeCurveTest, EdgesOffTheSurfaceTakeAllPointsFromTheCurve) {
  GLine const chord(XYZ(1, 0, 0), XYZ(0, 1, 0));
  DbgReportCapture const reports;
  Arr<UV> const pnts =
      m_builder.computeCoEdgeUVsFromUVCurve(m_edge.get(), 0, chord, *makeLine({0, 0}, {HALF_PI, 0.4}), 5);
  EXPECT_EQ(reports.count("could not compute all the edge's interior uv coordinates by projection"), 1);
  ASSERT_EQ(pnts.size(), 5);
  // The curve climbs from v = 0 to 0.4, so five even samples are 0.1 apart. Points of the edge's
  // arc would have v = 0 instead.
  for (int i = 0; i < 5; ++i) EXPECT_NEAR(pnts[i].v, 0.1 * i, 1e-9);
}

// Along y = 0 to x = 1, then up, as the loop runs.
TEST(CoEdgeGapTest, ReportsTellWhereAGapComesFrom) {
  struct {
    // Offsets in y between the end of the first edge and the start of the second, set separately
    // for the curves in space and for those in parameters.
    double inCurves, inCoEdgeCurves;
  } const gaps[] = {{0, 0}, {0.1, 0}, {0, 0.1}};
  for (auto const& gap : gaps)
    for (bool const isReversed : {false, true}) {
      SCOPED_TRACE(testing::Message() << &gap - gaps << (isReversed ? " reversed" : ""));
      Face face(nullptr, new Plane, nullptr, /*normalFlipped=*/false);
      Edge first(nullptr, nullptr, &face, nullptr, isReversed, /*is3DArc=*/false);
      Edge second(nullptr, nullptr, &face, nullptr, isReversed, /*is3DArc=*/false);
      BRepBuilderInternals builder;
      // Registers an edge with both of its curves. The curve in space is turned round for a
      // reversed edge, while the parameter curve keeps the direction of the loop. The last
      // argument shifts the start of the parameter curve alone.
      auto const add = [&](Edge& edge, XYZ const& from, XYZ const& to, double coEdgeGap) {
        builder.addEdge(&edge, *BRepBuilderEdgeGeometry::create(isReversed ? to : from, isReversed ? from : to),
                        SurfParamSpaceCurve::createFrom3DCurve(GLine(from + XYZ(0, coEdgeGap, 0), to)));
      };
      add(first, {0, 0, 0}, {1, 0, 0}, 0);
      // The parameter curve starts from the shifted edge curve, so that shift is subtracted again.
      // For gaps {0.1, 0} the edge curve starts at y = 0.1 and the parameter curve at 0.1 - 0.1 =
      // 0.
      add(second, {1, gap.inCurves, 0}, {1, 1, 0}, gap.inCoEdgeCurves - gap.inCurves);

      DbgReportCapture const reports;
      builder.dbgCheckEdgeGap(&first, &second, &face);
      // One report concerns the edge curves and one the co-edge curves. Both appear even when
      // neither kind has a gap, and their wording then says so.
      EXPECT_EQ(reports.get().size(), 2);
      EXPECT_EQ(reports.count(gap.inCurves > 0 ? "Gap between input edge-curves for two consecutive edges."
                                               : "but not between their input edge-curves."),
                1);
      EXPECT_EQ(reports.count(gap.inCoEdgeCurves > 0 ? "Gap between input co-edge-curves for two consecutive edges."
                                                     : "but not between their input co-edge-curves"),
                1);
    }
}

// The side is chosen by which faces the edge already has: side 0 while it has none, then side 1.
TEST(CoEdgeSlotsTest, SecondCoEdgeRunsTheOtherWay) {
  Face face(nullptr, new Plane, nullptr, /*normalFlipped=*/false);
  for (bool const isReversed : {false, true}) {
    Edge edge;
    BRepBuilderInternals builder;
    for (int const expectedSide : {0, 1}) {
      bool isFirst = false, flipped = false;
      int side = -1;
      EXPECT_EQ(builder.getCoEdgeFaceIdxAndFlippedFlag(&edge, isReversed, &isFirst, &side, &flipped), ERR_SUCCESS);
      EXPECT_EQ(isFirst, expectedSide == 0);
      EXPECT_EQ(side, expectedSide);
      // For a co-edge that isn't reversed, the first gets flipped = false and the second true; for
      // a reversed one it is the other way round.
      EXPECT_EQ(flipped, isReversed == isFirst);
      // Occupies the side just handed out. Without this the next call would find the edge as empty
      // as before.
      edge.setFace(side, &face);
    }
    bool isFirst, flipped;
    int side;
    // With both sides taken, a third co-edge is refused.
    EXPECT_EQ(builder.getCoEdgeFaceIdxAndFlippedFlag(&edge, isReversed, &isFirst, &side, &flipped), ERR_BAD_ARGUMENTS);
  }
}

}
