/*
 * Intersects a bounded domain, which is either a face or a surface with an envelope, with a second
 * surface or with a chain of curves extruded along the normal of a plane. The constructor takes
 * the domain and the option that says what bounds it; the compute calls then fill loops of curves,
 * and for chains also the places on the chain where each loop starts and ends. The samples are
 * simple enough that lengths can be worked out by hand, and most checks compare those. Extruded
 * wraps the calls with chains and checks each loop it gets.
 */
#include "intersection/faceSurface/FaceDomainSurfaceIntersection.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/SampleTextSolids.h"
#include "curves/loops/CurveLoop.h"
#include "faceops/construction/EnvelopeFace.h"
#include "pictor/curves/PolycurveFunctions.h"
#include "surfaces/SurfaceKinds.h"
#include "topology/SampleSolids.h"

namespace {

TessEpsCntrl const TOLS;
XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1);

XYZ getStart(CurveLoop const& loop) {
  XYZ pnt;
  loop.first()->getEnd(0, pnt);
  return pnt;
}
XYZ getEnd(CurveLoop const& loop) {
  XYZ pnt;
  loop.last()->getEnd(1, pnt);
  return pnt;
}

// Adds up the curves, so the result does not depend on how many pieces a loop is made of.
double getLength(CurveLoop const& loop) {
  double length = 0;
  for (Owner<GCurve> const& curve : loop.getCurves()) length += curve->lengthSlowlyComputed();
  return length;
}

TEST(FaceDomainSurfaceIntersectionTest, UnusableInputIsReported) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4})});
  Face const* const face = getFace(*sheet, 0);
  Plane const plane;
  // The second envelope is just 1e-9 high, which is too flat for its corners to count as lower
  // left and upper right.
  Envelope const box(UV(0, 0), UV(1, 1)), flat(UV(0, 0), UV(1, 1e-9));
  struct {
    Face const* face;
    Surface const* surface;
    FaceBoundaryOption option;
    Envelope const* envelope;
    char const* report;
  } const cases[] = {
      {face, nullptr, FaceBoundaryEnvelope, &box, nullptr},
      {nullptr, &plane, FaceBoundaryEnvelope, &box, nullptr},
      {nullptr, nullptr, FaceBoundaryAllLoops, nullptr, "exactly one of pFace and pSurf"},
      {face, &plane, FaceBoundaryAllLoops, nullptr, "exactly one of pFace and pSurf"},
      {nullptr, &plane, FaceBoundaryOuterLoops, nullptr, "Invalid boundary option"},
      {nullptr, &plane, FaceBoundarySurfaceEnvelope, nullptr, "Invalid surface or envelope"},
      {face, nullptr, FaceBoundaryEnvelope, nullptr, "Envelope is not given"},
      {face, nullptr, FaceBoundaryEnvelope, &flat, "Corners do not form lower left"},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.report ? c.report : "usable");
    // Has to exist before the domain, whose constructor makes the reports.
    DbgReportCapture const reports;
    FaceDomainSurfaceIntersection const domain(c.face, c.surface, TOLS, c.option, c.envelope);
    EXPECT_EQ(domain.isConstructedOK(), !c.report);
    if (!c.report) continue;
    EXPECT_EQ(reports.count(c.report), 1);
    OwnerArr<CurveLoop> loops;
    // A domain that failed to construct can still be called, and answers with an error.
    EXPECT_EQ(domain.computeIntersection(plane, loops, true, false, false), ERR_BAD_ARGUMENTS);
  }
}

// A plane through a face with a hole.
TEST(FaceDomainSurfaceIntersectionTest, OptionsChooseWhatBoundsTheDomain) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 3})});
  Face const* const face = getFace(*sheet, 0);
  Plane const plane(Y, XYZ(0, 2, 0));
  Envelope const box(UV(2, 0), UV(7, 4));
  // The plane y = 2 runs through the middle of the hole. With all loops that leaves x = 0 to 1 and
  // 3 to 4, and with the outer loop alone the full 4. The given envelope replaces the face, so its
  // 5 units from 2 to 7 reach beyond x = 4. The envelope of the surface gives 4 again, although
  // the box is passed there too.
  struct {
    FaceBoundaryOption option;
    int numLoops;
    double length;  // of each
  } const cases[] = {{FaceBoundaryAllLoops, 2, 1},
                     {FaceBoundaryOuterLoops, 1, 4},
                     {FaceBoundaryEnvelope, 1, 5},
                     {FaceBoundarySurfaceEnvelope, 1, 4}};
  for (auto const& c : cases) {
    SCOPED_TRACE(c.option);
    FaceDomainSurfaceIntersection made(face, nullptr, TOLS, c.option, &box);
    // The computation runs on the moved object, so a move has to carry over what it needs.
    FaceDomainSurfaceIntersection const domain(std::move(made));
    OwnerArr<CurveLoop> loops;
    ASSERT_EQ(domain.computeIntersection(plane, loops, true, false, false), ERR_SUCCESS);
    ASSERT_EQ(loops.size(), c.numLoops);
    for (int i = 0; i < loops.size(); ++i) {
      EXPECT_TRUE(loops[i]->isOpen());
      EXPECT_EQ(loops[i]->numCurves(), 1);
      EXPECT_NEAR(getLength(*loops[i]), c.length, 1e-9);
    }
    // Closed loops cannot be asked for. The array still holds the loops of the call before, and
    // the refusal has to empty it.
    EXPECT_EQ(domain.computeIntersection(plane, loops, /*openOnly=*/false, false, false), ERR_BAD_ARGUMENTS);
    EXPECT_TRUE(loops.empty());
  }
  EXPECT_TRUE(face->getFirstLoop()->nextLoop());  // the face itself keeps its hole
}

TEST(FaceDomainSurfaceIntersectionTest, CurvesAreTrimmedToTheFace) {
  Owner<Geometry> const triangle = makeSheet({{{0, 0}, {4, 0}, {0, 4}}});
  Face const* const face = getFace(*triangle, 0);
  // The domain is the square around the triangle, so without trimming both lines would run on to x
  // = 4.
  FaceDomainSurfaceIntersection const domain(face, nullptr, TOLS, FaceBoundarySurfaceEnvelope, nullptr);
  // Two lines, at y = 1 and y = 3: each ends where it leaves the triangle itself.
  CylSurf const cylinder(Y, Z, X, XYZ(0, 2, 0), 1);
  OwnerArr<CurveLoop> loops;
  ASSERT_EQ(domain.computeIntersection(cylinder, loops, true, /*trimToFace=*/true, false), ERR_SUCCESS);
  ASSERT_EQ(loops.size(), 2);
  for (int i = 0; i < 2; ++i) {
    // Either line may come first, so the length is derived from the y that is found: 3 at y = 1
    // and 1 at y = 3.
    double const y = getStart(*loops[i]).y;
    EXPECT_NEAR(std::abs(y - 2), 1, 1e-9);
    EXPECT_NEAR(getLength(*loops[i]), 4 - y, 1e-6);
  }

  // A line with both ends outside, and one in the box alone.
  Owner<Geometry> const diamond = makeSheet({{{2, 0}, {4, 2}, {2, 4}, {0, 2}}});
  // Again the domain is the square from 0 to 4 around the face. At y = 1 the diamond spans x = 1
  // to 3, which leaves 2 of the 4 units.
  FaceDomainSurfaceIntersection const around(getFace(*diamond, 0), nullptr, TOLS, FaceBoundarySurfaceEnvelope, nullptr);
  ASSERT_EQ(around.computeIntersection(Plane(Y, XYZ(0, 1, 0)), loops, true, true, false), ERR_SUCCESS);
  ASSERT_EQ(loops.size(), 1);
  EXPECT_NEAR(getLength(*loops[0]), 2, 1e-9);
  // The line x + y = 1 cuts a corner off the square, but the diamond begins at x + y = 2. An empty
  // result is a success, and the loop of the call before has to be gone.
  ASSERT_EQ(around.computeIntersection(Plane(XYZ(1, 1, 0), XYZ(0.5, 0.5, 0)), loops, true, true, false), ERR_SUCCESS);
  EXPECT_TRUE(loops.empty());

  // Without a face there is nothing to trim to.
  Plane const surface;
  Envelope const box(UV(0, 0), UV(1, 1));
  FaceDomainSurfaceIntersection const noFace(nullptr, &surface, TOLS, FaceBoundaryEnvelope, &box);
  // The plane does cross the box; the call fails because trimming is asked for.
  EXPECT_EQ(noFace.computeIntersection(Plane(Y, XYZ(0, 0.5, 0)), loops, true, true, false), ERR_FAILURE);
}

// A line over two arches, which it touches.
TEST(FaceDomainSurfaceIntersectionTest, TouchesTrimOnRequest) {
  TaggedSolid const arches =
      makeSolid("prism 0 0 1 5 line 0 -1 0 line 4 -1 0 arc 4 0 0 3 1 0 arc 2 0 0 1 1 0 line 0 0 0");
  Envelope const box(UV(-9, -9), UV(9, 9));
  FaceDomainSurfaceIntersection const domain(getFace(*arches.m_geom, 0), nullptr, TOLS, FaceBoundaryEnvelope, &box);
  // The plane y = 1 is taken with its normal either way, as the result must not depend on the side
  // it faces. With touching points omitted no loop may be left, otherwise there is exactly one.
  for (double const sense : {1, -1}) {
    for (bool const omitTouchingPnts : {false, true}) {
      OwnerArr<CurveLoop> loops;
      ASSERT_EQ(domain.computeIntersection(Plane(sense * Y, Y), loops, /*openOnly=*/true, /*trimToFace=*/true,
                                           omitTouchingPnts),
                ERR_SUCCESS);
      EXPECT_EQ(loops.size(), omitTouchingPnts ? 0 : 1);
    }
  }
}

// Joins each vertex to the next, so n vertices give n - 1 lines, and the index of a line is that
// of its first vertex.
OwnerArr<GCurve> makeLines(std::vector<XYZ> const& vertices) {
  OwnerArr<GCurve> lines;
  for (std::size_t i = 1; i < vertices.size(); ++i)
    lines.append(Owner<GCurve>(new GLine(vertices[i - 1], vertices[i])));
  return lines;
}

// What a chain gives that is extruded along the normal of a plane.
struct Extruded {
  // The two arrays are parallel: params[i][0] is the place on the chain where loop i starts,
  // params[i][1] the one where it ends.
  OwnerArr<CurveLoop> loops;
  Arr<PolycurveParam[2]> params;
  Err err;

  // Does the whole computation and checks what comes out, whatever the result code is. The code is
  // kept in err for the test to judge.
  Extruded(FaceDomainSurfaceIntersection const& domain, OwnerArr<GCurve> const& curves, Plane const& plane) {
    Arr<GCurve const*> chain;
    EXPECT_EQ(makePolycurve(curves, chain), ERR_SUCCESS);
    err = domain.computeIntersectionWithPolyCurveExtrusion(chain, plane, loops, params, /*openOnly=*/true, false);
    EXPECT_EQ(loops.size(), params.size());
    for (int i = 0; i < loops.size(); ++i) {
      checkContinuity(*loops[i]);
      checkEnd(getStart(*loops[i]), curves, params[i][0], plane);
      checkEnd(getEnd(*loops[i]), curves, params[i][1], plane);
    }
  }

  // Compares each curve with the one before it. The step from the last back to the first is left
  // out, because a loop may be open.
  static void checkContinuity(CurveLoop const& loop) {
    for (int k = 1; k < loop.numCurves(); ++k) {
      XYZ end, start;
      loop.getCurves()[k - 1]->getEnd(1, end);
      loop.getCurves()[k]->getEnd(0, start);
      EXPECT_LT(vecDist(end, start), TOLS.getVertexEps());
    }
  }
  // It lies above or below its place on the chain.
  static void checkEnd(XYZ const& end, OwnerArr<GCurve> const& curves, PolycurveParam const& place,
                       Plane const& plane) {
    XYZ onChain, off;
    // The parameter is the curve's own, not one from 0 to 1; on a line it is the distance from its
    // start.
    curves[place.curve]->evaluate(/*normalized=*/false, place.param, onChain);
    // The cross product drops the part of the offset that runs along the normal, so just the
    // distance sideways counts. A face at z = 0 under a chain at z = 5 gives an offset of (0, 0,
    // 5) and a result of zero.
    vecCross(end - onChain, plane.getNorm(), off);
    EXPECT_LT(off.length(), TOLS.getVertexEps());
  }
};

// Beside the apex they turn within a small part of one step.
TEST(FaceDomainSurfaceIntersectionTest, CurvesFollowTightBends) {
  ConeSurf cone(X, Y, Z, XYZ(), 0.2 * PI);
  cone.setEnvelope(Envelope(UV(-2, 0), UV(2, 10)));
  FaceDomainSurfaceIntersection const domain(nullptr, &cone, TOLS, FaceBoundarySurfaceEnvelope, nullptr);
  // The nearer the plane passes to the apex, the sharper the curve bends; through the apex itself
  // it would break into straight lines.
  for (double const x : {0.001, 0.02, 0.5}) {
    SCOPED_TRACE(x);
    Plane const plane(X, X * x);
    OwnerArr<CurveLoop> loops;
    ASSERT_EQ(domain.computeIntersection(plane, loops, /*openOnly=*/true, /*trimToFace=*/false,
                                         /*omitTouchingPnts=*/false),
              ERR_SUCCESS);
    ASSERT_EQ(loops.size(), 1);
    // A point of the intersection lies on both surfaces, so the curve is sampled densely and its
    // largest distance from either one is held below the tolerance.
    for (Surface const* surface : std::initializer_list<Surface const*>{&cone, &plane}) {
      double farthest = 0;
      for (int i = 0; i <= 2000; ++i) {
        XYZ pnt;
        UV uv;
        double dist = 0;
        loops[0]->first()->evaluate(true, i / 2000.0, pnt);
        EXPECT_EQ(surface->projectPntToSurf(pnt, uv, &dist), ERR_SUCCESS);
        farthest = std::max(farthest, dist);
      }
      EXPECT_LT(farthest, TOLS.getVertexEps());
    }
  }
}

TEST(FaceDomainSurfaceIntersectionTest, ExtrudedChainsRunOnFromStripToStrip) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4})});
  FaceDomainSurfaceIntersection const domain(getFace(*sheet, 0), nullptr, TOLS, FaceBoundaryAllLoops, nullptr);
  Plane const plane(Z, XYZ(0, 0, 5));
  // The first line starts at y = -1 and enters the face after 1 unit; the second starts at x = 1
  // and leaves at x = 4 after 3 units. Those are the parameters expected below, on curves 0 and 1,
  // and the loop is 2 + 3 = 5 long.
  Extruded const found(domain, makeLines({{1, -1, 5}, {1, 2, 5}, {5, 2, 5}}), plane);
  ASSERT_EQ(found.err, ERR_SUCCESS);
  ASSERT_EQ(found.loops.size(), 1);
  CurveLoop const& loop = *found.loops[0];
  ASSERT_EQ(loop.numCurves(), 2);
  EXPECT_LT(vecDist(getStart(loop), XYZ(1, 0, 0)), 1e-6);
  EXPECT_LT(vecDist(getEnd(loop), XYZ(4, 2, 0)), 1e-6);
  EXPECT_NEAR(getLength(loop), 5, 1e-6);
  EXPECT_EQ(found.params[0][0].curve, 0);
  EXPECT_NEAR(found.params[0][0].param, 1, 1e-6);
  EXPECT_EQ(found.params[0][1].curve, 1);
  EXPECT_NEAR(found.params[0][1].param, 3, 1e-6);

  // The chain bends just before it leaves the face: the piece ends a little beyond its strip.
  Extruded const atBoundary(domain, makeLines({{1, 1, 5}, {4 - 2e-7, 1, 5}, {9, 1, 5}}), plane);
  EXPECT_EQ(atBoundary.err, ERR_SUCCESS);
  // The last 2e-7 before the boundary must not become a loop of its own.
  ASSERT_EQ(atBoundary.loops.size(), 1);
  EXPECT_NEAR(getLength(*atBoundary.loops[0]), 3, 1e-6);

  // An arc inside the face, and a line that leaves it.
  double const range[2] = {-2.5, 2.5};
  // Spans 5 radians at radius 1, so it is 5 long. The line then starts at arcEnd.x, about 1.2, and
  // runs towards smaller x until it leaves the face at x = 0, which adds arcEnd.x to the length.
  Owner<GCurve> arc(new GArc(XYZ(2, 2, 5), 1, X, Y, range));
  XYZ arcEnd;
  arc->getEnd(1, arcEnd);
  OwnerArr<GCurve> curves;
  curves.append(std::move(arc));
  curves.append(Owner<GCurve>(new GLine(arcEnd, arcEnd - X * 9)));
  Extruded const curved(domain, curves, plane);
  EXPECT_EQ(curved.err, ERR_SUCCESS);
  ASSERT_EQ(curved.loops.size(), 1);
  EXPECT_EQ(curved.loops[0]->numCurves(), 2);
  EXPECT_NEAR(getLength(*curved.loops[0]), 5 + arcEnd.x, 1e-6);
}

TEST(FaceDomainSurfaceIntersectionTest, FailuresKeepTheLoopsBeforeThem) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4})});
  FaceDomainSurfaceIntersection const domain(getFace(*sheet, 0), nullptr, TOLS, FaceBoundaryAllLoops, nullptr);
  GLine const line(XYZ(1, 1, 0), XYZ(2, 1, 0));
  Arr<GCurve const*> chain;
  chain.append(&line);
  // The line before it lies wholly inside the face and gives one loop. The null entry then makes
  // the call fail, and that loop has to stay.
  chain.append(nullptr);
  OwnerArr<CurveLoop> loops;
  Arr<PolycurveParam[2]> params;
  EXPECT_EQ(domain.computeIntersectionWithPolyCurveExtrusion(chain, Plane(), loops, params, true, false), ERR_FAILURE);
  EXPECT_EQ(loops.size(), 1);
  EXPECT_EQ(domain.computeIntersectionWithPolyCurveExtrusion(chain, Plane(), loops, params, /*openOnly=*/false, false),
            ERR_BAD_ARGUMENTS);
  // Refused arguments leave loops and params as they were, unlike in computeIntersection, which
  // empties its loops.
  EXPECT_EQ(loops.size(), 1);
  EXPECT_EQ(params.size(), 1);
  chain.clear();
  EXPECT_EQ(domain.computeIntersectionWithPolyCurveExtrusion(chain, Plane(), loops, params, true, false),
            ERR_BAD_ARGUMENTS);
}

// The plane y = 1 cuts a half sphere of radius 2 in a circle that never meets its boundary. Its strips are cut out along x.
TEST(FaceDomainSurfaceIntersectionTest, PiecesOfACircleAreJoined) {
  Frame const frame(XYZ(), X, Y, Z);
  // Stops short of PI / 2 at both ends, so the surface does not reach its poles.
  double const range[2] = {-1.5, 1.5};
  GArc const profile(XYZ(), 2, X, Z, range);
  Owner<Surface> sphere = revolve(frame, profile);
  Geometry geom{TOLS};
  Envelope const box(UV(0, -1.5), UV(PI, 1.5));
  Face const* const face = makeFaceForEnvelope(sphere, &geom, &box);
  ASSERT_TRUE(face);
  FaceDomainSurfaceIntersection const domain(face, nullptr, TOLS, FaceBoundaryAllLoops, nullptr);
  // The circle has the radius sqrt(4 - 1). The strip beyond x = 0.5 holds the arc of half angle
  // acos(0.5 / radius), about 4.43 long.
  double const radius = std::sqrt(3.0), right = radius * 2 * std::acos(0.5 / radius);
  // Each vertex between the ends of a chain cuts the circle at its x. The strip from -0.5 to 0.5
  // holds two separate arcs, above and below, of about 1.01 each. In the last case these start two
  // loops, and the arc on the right joins them into one that stays open: 4.43 + 2.03 = 6.46.
  struct {
    std::vector<double> xs;
    int numCurves;
    double length;
  } const cases[] = {
      {{-3, 0.5, 3}, 2, radius * 2 * PI},                                     // two parts that close the circle
      {{-3, -0.5, 0.5, 3}, 4, radius * 2 * PI},                               // the last one closes it
      {{-0.5, 0.5, 3}, 3, right + 2 * radius * 2 * std::asin(0.5 / radius)},  // the last one joins two loops
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.numCurves);
    std::vector<XYZ> vertices;
    for (double const x : c.xs) vertices.push_back({x, 1, 0});
    Extruded const found(domain, makeLines(vertices), Plane(Z, XYZ()));
    ASSERT_EQ(found.err, ERR_SUCCESS);
    // However many strips there are, the pieces have to end up in a single loop, and numCurves
    // tells how many were joined.
    ASSERT_EQ(found.loops.size(), 1);
    EXPECT_EQ(found.loops[0]->numCurves(), c.numCurves);
    EXPECT_NEAR(getLength(*found.loops[0]), c.length, 1e-3);
  }
}

}
