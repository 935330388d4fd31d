/*
 * Checks Edge::convertToCrv, which turns an edge into a line, an arc or a spline in space. Each
 * test builds an edge on one or two surfaces, converts it and compares the curve with the edge at
 * a few places, with regard to the direction that was asked for. The cases vary the kind of
 * surface, the flip, the arc mark and the spacing of points, since these decide whether a simple
 * curve is found or a spline has to do. The last test looks at the reports and outputs when there
 * is no curve.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/revolved/SurfRev.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/SampleSolids.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

void expectNear(XYZ const& found, XYZ const& expected, double tol, char const* what) {
  EXPECT_LE(vecDist(found, expected), tol) << what << ": " << found.x << ' ' << found.y << ' ' << found.z;
}

// The curve's places are the edge's, counted in stored order or against it.
void expectCurveOfEdge(GCurve const& curve, Edge const& edge, bool inStoredOrder, double tol) {
  // 0.25 is there for the direction: on a closed curve the ends coincide and the middle is the
  // same both ways, but a quarter of the way round is not.
  for (double const t : {0.0, 0.25, 1.0}) {
    XYZ onCurve, onEdge;
    curve.evaluate(/*normalized=*/true, t, onCurve);
    // Against the stored order, t = 0.25 on the curve is compared with 0.75 on the edge.
    ASSERT_EQ(edge.evalxyz(inStoredOrder ? t : 1 - t, onEdge, nullptr, nullptr), ERR_SUCCESS);
    expectNear(onCurve, onEdge, tol, "point on the curve");
  }
}

TEST(EdgeToCurve, runsAsAsked) {
  for (bool const isFlipped : {false, true}) {
    for (int const missing : {-1, 0, 1}) {
      for (bool const isArc : {true, false}) {
        SCOPED_TRACE(testing::Message() << "flipped " << isFlipped << ", no face " << missing << ", arc " << isArc);
        Geometry geom{TessEpsCntrl()};
        Edge* const edge = addQuarterCircle(geom, 2, isFlipped);
        // -1 keeps both faces; 0 or 1 takes that one away, and the curve must then come from the
        // other.
        if (missing >= 0) edge->setFace(missing, nullptr);
        // Without the mark the arc has to be recognised from the points or the surface.
        if (!isArc) edge->m_edgeFlags &= ~EF_ARC;
        // The mark has nothing to do with arcs. It is varied along with isArc to see that the
        // curve gets it exactly when the edge has it.
        edge->setFlag(GF_CUT_MARK, isArc);
        // The side expected when no face is named: 1 as long as that face is there, otherwise 0.
        int const ownSide = missing == 0 || missing == -1 ? 1 : 0;  // on the cylinder it is straight
        for (int const sideForDir : {-1, 0, 1}) {
          if (sideForDir >= 0 && sideForDir == missing) continue;
          // Neither 0 nor 1, so that a side left unset would be noticed.
          int side = 7;
          Owner<GCurve> const curve =
              edge->convertToCrv(sideForDir < 0 ? nullptr : edge->getFace(sideForDir), /*simpleCurvesOnly=*/true,
                                 /*tightFitTol=*/missing == -1, /*orientAlongEdge=*/sideForDir < 0,
                                 /*noLineOrArcFit=*/false, &side);
          ASSERT_TRUE(curve);
          ASSERT_EQ(curve->curveType(), GCT_ARC);
          EXPECT_NEAR(static_cast<GArc const&>(*curve).getRadius(), 2, 1e-9);
          EXPECT_EQ(side, sideForDir < 0 ? ownSide : sideForDir);
          expectCurveOfEdge(*curve, *edge, sideForDir < 0 || edge->runsWithLoop(sideForDir), 1e-6);
          EXPECT_EQ(curve->isFlagSet(GF_CUT_MARK), isArc);
        }
      }
    }
  }
}

// One face on the surface, and an edge of it with evenly spaced places in (u, v).
struct SurfaceWithEdge {
  // Places go from one end to the other, both included: with 3 points at 0, 1/2 and 1. With
  // numPnts 0 the loop does nothing and from and to don't matter, which is how some tests start an
  // empty edge and add their own points.
  SurfaceWithEdge(Surface* surface, UV const& from, UV const& to, int numPnts, bool isFlipped, bool is3DArc)
      : m_edge(add(surface, isFlipped, is3DArc)) {
    for (int i = 0; i < numPnts; ++i) addPnt(from + (to - from) * (double(i) / (numPnts - 1)), is3DArc);
  }
  // A run around a circle in (u, v).
  SurfaceWithEdge(Surface* surface, UV const& centre, double radius, double start, double sweep, int numPnts,
                  bool isFlipped, bool is3DArc)
      : m_edge(add(surface, isFlipped, is3DArc)) {
    for (int i = 0; i < numPnts; ++i) {
      double const angle = start + sweep * i / (numPnts - 1);
      addPnt(centre + UV(std::cos(angle), std::sin(angle)) * radius, is3DArc);
    }
  }

  // The edge has a face on side 0 only, so the curve can come from no surface but this one.
  Edge* add(Surface* surface, bool isFlipped, bool is3DArc) {
    auto* const face = new Face(/*hist=*/nullptr, surface, &m_geom, /*normalFlipped=*/false);
    return new Edge(&m_geom, /*hist=*/nullptr, face, /*face1=*/nullptr, isFlipped, is3DArc);
  }
  void addPnt(UV const& uv, bool is3DArc) {
    // The second entry is null because side 1 has no face, and there is nothing for a consistency
    // check to compare.
    EXPECT_EQ(m_edge->addEdgePnt(EdgePnt(uv, nullptr), /*updateEnvelopes=*/false, /*skipConsistencyCheck=*/true),
              ERR_SUCCESS);
    // Set again after each point, so that the mark stands whatever the adding did to it.
    if (is3DArc) m_edge->m_edgeFlags |= EF_ARC;
  }
  // The curve is asked to follow the loop of face 0, so a flipped edge gives a curve against its
  // stored order. That is why the callers compare with !isFlipped.
  Owner<GCurve> convert(bool simpleCurvesOnly) const {
    return m_edge->convertToCrv(m_edge->getFace(0), simpleCurvesOnly, /*tightFitTol=*/false, /*orientAlongEdge=*/false,
                                /*noLineOrArcFit=*/false);
  }

  // Declared before m_edge, because add() already puts the face and the edge into it while m_edge
  // is being initialised.
  Geometry m_geom{TessEpsCntrl()};
  Edge* m_edge;
};

TEST(EdgeToCurve, keepsTheKindThatTheSurfaceGives) {
  // A circle around (3, 0, 0) in the plane y = 0, cut down to one radian on either side of its
  // outermost point (4, 0, 0). Turned about Z it gives the outer part of a torus.
  GArc bow(XYZ(3, 0, 0), Y, X, 1);  // from the outer equator downwards
  bow.boundCurve(-1, 1);
  GLine const spoke(XYZ(1, 0, 0), XYZ(3, 0, 0));
  GArc rim(XYZ(), Z, X, 2);
  rim.boundCurve(0, 2);
  // These four points don't lie in one plane, so neither a line nor an arc can pass for the curve
  // through them.
  Arr<XYZ> bends;
  for (XYZ const& pnt : {XYZ(0, 0, 0), XYZ(1, 1, 0), XYZ(2, 0, 0), XYZ(3, 1, 1)}) bends.append(pnt);
  GHermiteSpline const wave(bends, nullptr, nullptr, /*periodic=*/false);
  auto const raise = [](GCurve const& curve) {
    Owner<GCurve> top = curve.copy();
    EXPECT_EQ(top->move(Z), ERR_SUCCESS);
    return top;
  };
  // The raised copy lives only until the end of this statement, so the wall must not depend on
  // that pointer afterwards.
  auto const makeWall = [&](GCurve const& curve) { return new RuledSurf(&curve, raise(curve).get()); };

  // On cylinders, cones and surfaces of revolution u is the angle. A fixed u therefore gives a
  // ruling or a meridian, a fixed v gives a circle, and a change in both gives a helix. {5, 3} to
  // {1, 3} sweeps 4 radians backwards, more than PI, so the short way round would be wrong. On the
  // walls u is a fraction along the curve, and v goes from 0 at the bottom to 1 at the top.
  struct {
    char const* what;
    Surface* surface;
    UV from, to;
    int numPnts;
    bool is3DArc;
    // The kind expected when splines are allowed. isSimple tells whether a curve still comes out
    // when they aren't, which is so for the lines and arcs.
    int type;
    bool isSimple;
  } const cases[] = {
      {"line on a plane", new Plane, {1, 2}, {4, 0}, 3, false, GCT_LINE, true},
      {"ruling of a cylinder", new CylSurf(X, Y, Z, XYZ(), 2), {1, 3}, {1, 0}, 2, false, GCT_LINE, true},
      {"more than half a cylinder", new CylSurf(X, Y, Z, XYZ(), 2), {5, 3}, {1, 3}, 9, false, GCT_ARC, true},
      {"left-handed cylinder", new CylSurf(X, Y, -Z, XYZ(), 2), {1, 3}, {2, 3}, 9, false, GCT_ARC, true},
      {"helix", new CylSurf(X, Y, Z, XYZ(), 2), {0, 0}, {2, 1}, 20, false, GCT_HERMITE, false},
      {"ruling of a cone", new ConeSurf(X, Y, Z, XYZ(), 0.5), {1, 3}, {1, 1}, 2, false, GCT_LINE, true},
      {"circle of a cone", new ConeSurf(X, Y, Z, XYZ(), 0.5), {3, 3}, {1, 3}, 9, false, GCT_ARC, true},
      {"meridian of a torus", new SurfRev(X, Y, Z, XYZ(), &bow), {2, 0.5}, {2, -0.5}, 9, true, GCT_ARC, true},
      {"parallel of a torus", new SurfRev(X, Y, Z, XYZ(), &bow), {2, 0.5}, {0, 0.5}, 9, true, GCT_ARC, true},
      {"parallel of a disc", new SurfRev(X, Y, Z, XYZ(), &spoke), {0, 1}, {2, 1}, 9, true, GCT_ARC, true},
      {"bottom of a round wall", makeWall(rim), {0.75, 0}, {0.25, 0}, 9, false, GCT_ARC, true},
      {"top of a round wall", makeWall(rim), {0.25, 1}, {0.75, 1}, 9, false, GCT_ARC, true},
      {"half way up a wavy wall", makeWall(wave), {0.75, 0.5}, {0.25, 0.5}, 40, false, GCT_HERMITE, false},
  };
  for (auto const& c : cases) {
    for (bool const isFlipped : {false, true}) {
      SCOPED_TRACE(testing::Message() << c.what << ", flipped " << isFlipped);
      // Each sample gets its own copy of the surface, since the one in the table serves both flips
      // and is deleted after them.
      SurfaceWithEdge const sample(c.surface->copyVirtual(), c.from, c.to, c.numPnts, isFlipped, c.is3DArc);
      Owner<GCurve> const curve = sample.convert(/*simpleCurvesOnly=*/false);
      ASSERT_TRUE(curve);
      EXPECT_EQ(curve->curveType(), c.type);
      expectCurveOfEdge(*curve, *sample.m_edge, !isFlipped, 1e-3);
      EXPECT_EQ(!!sample.convert(/*simpleCurvesOnly=*/true), c.isSimple);
    }
    delete c.surface;
  }
}

TEST(EdgeToCurve, closedEdgesGiveWholeCircles) {
  for (bool const isFlipped : {false, true}) {
    for (bool const isBackwards : {false, true}) {
      for (double const start : {0.0, 0.3, 2.5}) {
        SCOPED_TRACE(testing::Message() << isFlipped << isBackwards << ' ' << start);
        double const sweep = isBackwards ? -TWO_PI : TWO_PI;
        // The same circle of radius 2 in three forms: marked as an arc, as bare points that must
        // be fitted, and as a ring whose roundness follows from the cylinder.
        SurfaceWithEdge const arc(new Plane, {1, 1}, 2, start, sweep, 20, isFlipped, /*is3DArc=*/true);
        SurfaceWithEdge const points(new Plane, {1, 1}, 2, start, sweep, 20, isFlipped, /*is3DArc=*/false);
        SurfaceWithEdge const ring(new CylSurf(X, Y, Z, XYZ(), 2), {start, 1}, {start + sweep, 1}, 20, isFlipped,
                                   false);
        for (SurfaceWithEdge const* sample : {&arc, &points, &ring}) {
          Owner<GCurve> const curve = sample->convert(/*simpleCurvesOnly=*/true);
          ASSERT_TRUE(curve);
          // The ends coincide, so a curve made from them alone might have no length. A whole turn
          // of radius 2 measures 4 PI, about 12.57.
          EXPECT_NEAR(curve->approxLength(), 2 * TWO_PI, 1e-9);
          expectCurveOfEdge(*curve, *sample->m_edge, !isFlipped, 1e-3);
        }
      }
    }
  }
}

TEST(EdgeToCurve, fitsOnlyWhatIsRoundAllTheWay) {
  // A fit is accepted up to a radius somewhere between 99 and 101. The spacing counts too: 4
  // radians in 3 steps are 1.33 each, too far apart to prove that the edge is round, while 0.4 in
  // 4 steps are 0.1 each and will do.
  struct {
    char const* what;
    double radius, sweep;
    int numPnts;
    bool isArc;
  } const cases[] = {
      {"wide", 99, 1, 200, true},
      {"too wide", 101, 1, 200, false},
      {"few points, far apart", 2, 4, 4, false},
      {"few points, close together", 2, 0.4, 5, true},
  };
  for (auto const& c : cases) {
    SurfaceWithEdge const sample(new Plane, {0, 0}, c.radius, 0, c.sweep, c.numPnts, false, /*is3DArc=*/false);
    EXPECT_EQ(!!sample.convert(/*simpleCurvesOnly=*/true), c.isArc) << c.what;
    // Where no arc fits, a spline takes its place once it is allowed.
    Owner<GCurve> const curve = sample.convert(/*simpleCurvesOnly=*/false);
    ASSERT_TRUE(curve) << c.what;
    EXPECT_EQ(curve->curveType(), c.isArc ? GCT_ARC : GCT_HERMITE) << c.what;
  }
}

// Its centre isn't on the axis.
TEST(EdgeToCurve, arcsOnADiscNeedNotBeParallels) {
  // Turned about Z this gives a flat ring between the radii 1 and 9, on which the circles of fixed
  // v are centred on the axis.
  GLine const spoke(XYZ(1, 0, 0), XYZ(9, 0, 0));
  SurfaceWithEdge sample(new SurfRev(X, Y, Z, XYZ(), &spoke), {0, 0}, {0, 0}, 0, false, true);
  for (int i = 0; i < 20; ++i) {
    // Points on a circle of radius 1 around (5, 0, 0), over 1.9 radians. Both u and v change along
    // it, so its centre can't be read off the surface.
    XYZ const pnt(5 + std::cos(i * 0.1), std::sin(i * 0.1), 0);
    UV uv;
    ASSERT_EQ(sample.m_edge->getFace(0)->projectPntToSurf(pnt, uv), ERR_SUCCESS);
    sample.addPnt(uv, /*is3DArc=*/true);
  }
  Owner<GCurve> const curve = sample.convert(/*simpleCurvesOnly=*/false);
  ASSERT_TRUE(curve);
  expectCurveOfEdge(*curve, *sample.m_edge, true, 1e-3);
}

// The first points coincide, so that only the middle tells the way round.
TEST(EdgeToCurve, arcsMayStartWithoutDirection) {
  for (bool const isFlipped : {false, true})
    for (double const sweep : {2.0, -2.0}) {
      SurfaceWithEdge sample(new Plane, {0, 0}, {0, 0}, 0, isFlipped, true);
      // Index 0 comes twice, which makes the first step zero; the other points are a quarter of a
      // radian apart.
      for (int const i : {0, 0, 1, 2, 3, 4, 5, 6, 7, 8})
        sample.addPnt(UV(std::cos(sweep * i / 8), std::sin(sweep * i / 8)) * 3, /*is3DArc=*/true);
      Owner<GCurve> const curve = sample.convert(/*simpleCurvesOnly=*/false);
      ASSERT_TRUE(curve);
      ASSERT_EQ(curve->curveType(), GCT_ARC);
      // Radius 3 times 2 radians. The wrong way round would measure about 12.85.
      EXPECT_NEAR(curve->approxLength(), 6, 1e-3);
      XYZ start, expected;
      curve->evaluate(/*normalized=*/true, 0, start);
      // The curve of a flipped edge begins at the edge's stored end.
      ASSERT_EQ(sample.m_edge->evalxyz(isFlipped ? 1 : 0, expected, nullptr, nullptr), ERR_SUCCESS);
      expectNear(start, expected, 1e-9, "start");
    }
}

TEST(EdgeToCurve, tellsWhyThereIsNone) {
  Geometry geom{TessEpsCntrl()};
  Edge* const edge = addQuarterCircle(geom, 2, /*isFlipped=*/false);
  // A face of the same geometry, but not one of the edge's own two.
  Face* const stranger = addQuarterCircle(geom, 2, /*isFlipped=*/false)->getFace(0);
  int side = 7;
  DbgReportCapture reports;
  // Two things are wrong here: a face is named although the curve shall run along the edge, and
  // the face isn't the edge's. Each has its own report, and side is still set although no curve
  // comes back.
  EXPECT_FALSE(edge->convertToCrv(stranger, true, true, /*orientAlongEdge=*/true, false, &side));
  EXPECT_EQ(reports.count("will orient along topo dir"), 1);
  EXPECT_EQ(reports.count("Invalid input for Edge::convertToCrv"), 1);
  EXPECT_EQ(side, 0);
  edge->setFace(0, nullptr);
  edge->setFace(1, nullptr);
  EXPECT_FALSE(edge->convertToCrv(nullptr, true, true, true, false));
  EXPECT_EQ(reports.count("Edge has no faces."), 1);
}

}
