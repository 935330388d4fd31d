/*
 * Tests the extrusion of closed curve loops into bodies, from plain prisms to sides that run
 * between two given faces. The fixture lends its generator to the geometry, and the tests find
 * caps, sides and edges again through histories made of a kind, a curve's id and the keys of the
 * call. Simple bodies are checked by whether both sides of each edge agree in space, harder ones
 * by their volume. Refused input is checked by its error code, and in places by the report or by
 * what remains.
 */
#include <gtest/gtest.h>

#include "MakeArr.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/ArcConstruction.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/ConeSurf.h"
#include "surfaces/analytic/CylSurf.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

constexpr int CAP_KEY = 7, EDGE_KEY = 8;
XYZ const UP(0, 0, 1);

// Members are destroyed in reverse order, so the geometry goes before the generator that it points
// to.
struct ExtrudeCurveLoopsTest : testing::Test {
  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()};
  Owner<CurveLoop> const square = makePolygonLoop({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});

  ExtrudeCurveLoopsTest() { geom.setCurGeomGenerator(&generator); }

  Err extrude(CurveLoop* loop, double height, int bottomType = -1, int topType = -1) {
    return geom.extrudeCurveLoop(loop, UP, height, bottomType, topType, CAP_KEY, EDGE_KEY, ElementId(), ElementId());
  }
  Face const* findFace(int type, int key1, int key2) { return generator.getFaceForHist({type, key1, key2}); }
};

// Each edge lies between two faces and has the same points on both, and the faces are valid.
void expectClosed(Geometry const& geom) {
  for (int i = 0; i < geom.getEdgeList().size(); ++i) {
    Edge const& edge = *geom.getEdgeList()[i];
    for (int pnt = 0; pnt < edge.numPnts(); ++pnt) {
      XYZ onFaces[2];
      for (int side : {0, 1}) {
        // A fatal assertion leaves only this function, so the test that called it goes on.
        ASSERT_TRUE(edge.getFace(side));
        edge.getFace(side)->evaluate(edge.getPnt(pnt)[side], onFaces[side]);
      }
      EXPECT_LT(vecDist(onFaces[0], onFaces[1]), geom.getVertexTol());
    }
  }
  for (GFaceIter it(&geom); !it.isDone(); it.increment()) {
    EXPECT_TRUE(static_cast<Face*>(it.current())->validate(geom.getTessEpsCntrl(), nullptr));
  }
}

void expectPlane(Face const* face, XYZ const& normal, double height) {
  ASSERT_TRUE(face);
  XYZ pnt, faceNormal;
  face->evaluate(UV(0, 0), pnt, nullptr, nullptr, faceNormal);
  EXPECT_TRUE(almostEqual(faceNormal, normal));
  // All points of a level plane have the same z, so the one at (0, 0) will do. The check suits
  // only planes square to UP.
  EXPECT_NEAR(vecDot(pnt, UP), height, 1e-9);
}

TEST_F(ExtrudeCurveLoopsTest, PolygonsBecomePrisms) {
  ASSERT_EQ(extrude(square.get(), 2), ERR_SUCCESS);
  // Four sides and two caps, with four edges on top, four below and four upright.
  EXPECT_EQ(geom.getNumActiveFaces(), 6);
  EXPECT_EQ(geom.allEdgeCount(), 12);
  expectClosed(geom);
  expectPlane(findFace(ExtrusionEnd1, CAP_KEY, -1), UP, 2);
  expectPlane(findFace(ExtrusionEnd0, CAP_KEY, -1), -UP, 0);
  for (int id = 11; id < 15; ++id) {
    Face const* const side = findFace(ExtrusionOfCurve, id, CAP_KEY);
    ASSERT_TRUE(side);
    for (int cap : {0, 1}) {
      // In an edge's history 0 stands for the top and 1 for the bottom, the other way round from
      // the numbers in ExtrusionEnd1 and ExtrusionEnd0.
      Edge const* const edge = generator.getEdgeForHist({CurveProjection, id, cap, EDGE_KEY});
      ASSERT_TRUE(edge);
      EXPECT_EQ(edge->getFace(0), findFace(cap == 0 ? ExtrusionEnd1 : ExtrusionEnd0, CAP_KEY, -1));
      EXPECT_EQ(edge->getFace(1), side);
    }
    // An upright edge is known by the two curves that meet at it. The last one joins 14 to 11,
    // where the loop closes.
    EXPECT_TRUE(generator.getEdgeForHist({CurveProjConnection, id, id == 14 ? 11 : id + 1, EDGE_KEY}));
  }
}

TEST_F(ExtrudeCurveLoopsTest, CirclesBecomeCylinders) {
  Owner<CurveLoop> const halves = makeCircleLoop(1);
  ASSERT_EQ(extrude(halves.get(), 3, 5, 6), ERR_SUCCESS);
  EXPECT_EQ(geom.getNumActiveFaces(), 4);
  EXPECT_EQ(geom.allEdgeCount(), 6);
  expectClosed(geom);
  EXPECT_TRUE(findFace(6, CAP_KEY, -1) && findFace(5, CAP_KEY, -1));

  Owner<CurveLoop> const circle(new CurveLoop(/*open=*/false));
  circle->append(new GArc(11));
  DbgReportCapture const reports;
  EXPECT_EQ(extrude(circle.get(), 3), ERR_FAILURE);
  EXPECT_EQ(reports.count("Only one curve in CurveLoop."), 1);
}

// The middle of the arc lies higher than its ends: by a trace where points are rounded, else on purpose.
TEST_F(ExtrudeCurveLoopsTest, ArcsThroughRoundedPointsSweepCylindersAlongTheDirection) {
  struct {
    double halfWidth, rise, height;
    bool isCylinder;
  } const cases[] = {{1, 1, 1e-7, true}, {1, 1, 1e-5, true}, {100, 100, 0.05, false}, {1, 0.01, 0.01, false}};
  // The arc lies in a plane through the x axis that climbs by height / rise: 1e-7 and 1e-5 in the
  // first two cases, 0.05 / 100 = 5e-4 and 0.01 / 0.01 = 1 in the others, which must not become
  // cylinders.
  for (auto const& test : cases) {
    SCOPED_TRACE(testing::Message() << test.halfWidth << " " << test.height);
    XYZ const right(test.halfWidth, 0, 0), top(0, test.rise, test.height);
    CurveLoop arch(/*open=*/false);
    arch.append(new GLine(-right, right, 11));
    arch.append(create3PntArc(right, -right, top));
    arch.last()->setTag(12);
    ASSERT_EQ(extrude(&arch, 2), ERR_SUCCESS);
    auto const* const cylinder = surfaceCast<CylSurf>(findFace(ExtrusionOfCurve, 12, CAP_KEY)->getSurface());
    ASSERT_EQ(cylinder != nullptr, test.isCylinder);
    if (!cylinder) continue;
    EXPECT_TRUE(vecsAreParallelExact(cylinder->getAxis(), UP));
    for (XYZ const& pnt : {right, -right, top}) {
      UV uv;
      // Starts far off, so that a call that leaves it alone fails the test.
      double dist = 1;
      EXPECT_EQ(cylinder->projectPntToSurf(pnt, uv, &dist), ERR_SUCCESS);
      EXPECT_LT(dist, 1e-9);
    }
  }
}

// Drawing programs put control points on the ends of curves.
TEST_F(ExtrudeCurveLoopsTest, CurvesMayRestAtTheirEnds) {
  XYZ const left(-1, 0, 0), right(1, 0, 0);
  CurveLoop leaf(/*open=*/false);
  // A zero tangent makes a curve rest at that end. The first curve leaves the left corner that way
  // and dips below the x axis. The second returns above it and comes to rest in the same corner.
  for (auto const& [pnts, tangents] : {std::pair(makeArr({left, right}), makeArr<XYZ>({{}, {1, 3, 0}})),
                                       std::pair(makeArr({right, left}), makeArr<XYZ>({{-1, 3, 0}, {}}))}) {
    leaf.append(
        new GHermiteSpline(pnts, tangents, makeArr<double>({0, 1}), /*periodic=*/false, leaf.getCurves().size() + 11));
    leaf.last()->boundCurve(0, 1);
  }
  ASSERT_EQ(extrude(&leaf, 2), ERR_SUCCESS);
  expectClosed(geom);
  EXPECT_TRUE(geom.validate(GVT_SOLID));
}

// A spline that climbs to a level piece. The loop is made of the piece and its chord. Stored patterns lie along the start of
// the spline, unless it starts upright.
TEST_F(ExtrudeCurveLoopsTest, PiecesOfSplinesStandAtTheirOwnHeight) {
  XYZ const along(1, 1, 0), across(1, -1, 0);
  // The level part of the start tangent gives the axis, (1, 0, 0) for (1, 0, 3). As (0, 0, 3) has
  // no level part, the tangent where the piece begins is expected instead.
  for (auto const& [tangent, axis] : {std::pair(XYZ(1, 0, 3), XYZ(1, 0, 0)), std::pair(XYZ(0, 0, 3), along)}) {
    GHermiteSpline spline(makeArr<XYZ>({{0, 0, 0}, {1, 0, 5}, {2, 0, 5}}), makeArr({tangent, along, across}),
                          makeArr<double>({0, 1, 2}), /*periodic=*/false, 11);
    spline.boundCurve(1, 2);
    CurveLoop loop(/*open=*/false);
    loop.append(spline.copy().release());
    loop.append(new GLine(XYZ(2, 0, 5), XYZ(1, 0, 5), 12));
    ASSERT_EQ(extrude(&loop, 2), ERR_SUCCESS);
    // The piece lies at z = 5, so the caps are at 5 and 5 + 2 = 7, although the whole spline
    // starts at z = 0.
    expectPlane(findFace(ExtrusionEnd1, CAP_KEY, -1), UP, 7);
    expectPlane(findFace(ExtrusionEnd0, CAP_KEY, -1), -UP, 5);
    XYZ place;
    double axes[2][3];
    findFace(ExtrusionEnd1, CAP_KEY, -1)->evaluate(UV(0, 0), place, axes);
    EXPECT_TRUE(almostEqual(place, XYZ(0, 0, 7)));
    EXPECT_EQ(vecsAreParallelExact(axes[0], axis), 1);
  }
}

// Stored patterns lie along the axes of the caps. The second half ends where a closed spline starts.
TEST_F(ExtrudeCurveLoopsTest, ClosedSplinesGiveCapsTheAxesOfTheirStart) {
  GHermiteSpline ring(makeArr<XYZ>({{1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, -1, 0}, {1, 0, 0}}), /*startTangent=*/nullptr,
                      /*endTangent=*/nullptr, /*periodic=*/true);
  Arr<double> const& nodes = ring.getParams();
  CurveLoop loop(/*open=*/false);
  // The loop begins with the half from (-1, 0, 0), where the ring runs towards -y. The expected
  // axis (0, 1, 0) is the ring's direction at its own start, (1, 0, 0).
  for (int const first : {2, 0}) {
    loop.append(ring.copy().release());
    loop.last()->boundCurve(nodes[first], nodes[first + 2]);
    loop.last()->setTag(11 + first);
  }
  ASSERT_EQ(extrude(&loop, 2), ERR_SUCCESS);
  double axes[2][3];
  findFace(ExtrusionEnd1, CAP_KEY, -1)->evaluate(UV(0, 0), nullptr, axes);
  EXPECT_TRUE(almostEqual(axes[0], XYZ(0, 1, 0)));
}

// Stored documents refer to the tags.
TEST_F(ExtrudeCurveLoopsTest, RegenerationGivesTheSameTags) {
  ASSERT_EQ(extrude(square.get(), 2), ERR_SUCCESS);
  Geometry again{TessEpsCntrl()};
  again.setCurGeomGenerator(&generator);
  // A height of 3 instead of 2 changes the shape but not the histories, and these lead to the
  // tags.
  ASSERT_EQ(again.extrudeCurveLoop(square.get(), UP, 3, -1, -1, CAP_KEY, EDGE_KEY, ElementId(), ElementId()),
            ERR_SUCCESS);
  for (int i = 0; i < 6; ++i) EXPECT_EQ(getFace(again, i)->getTag(), getFace(geom, i)->getTag());
  for (int i = 0; i < 12; ++i) EXPECT_EQ(again.getEdgeList()[i]->getTag(), geom.getEdgeList()[i]->getTag());
}

TEST_F(ExtrudeCurveLoopsTest, HolesGoThrough) {
  OwnerArr<CurveLoop> loops;
  loops.append(makePolygonLoop({{0, 0, 0}, {4, 0, 0}, {4, 4, 0}, {0, 4, 0}}));
  // Clockwise, as holes run, and with ids apart from the 11 to 14 of the outer loop.
  loops.append(makePolygonLoop({{1, 1, 0}, {1, 2, 0}, {2, 2, 0}}, 21));
  ASSERT_EQ(geom.extrudeCurveLoops(loops, UP, 1, -1, -1, CAP_KEY, EDGE_KEY, ElementId(3), ElementId(4)), ERR_SUCCESS);
  expectClosed(geom);
  Face const* const top = findFace(ExtrusionEnd1, CAP_KEY, -1);
  EXPECT_EQ(top->numLoops(), 2);
  EXPECT_EQ(top->getGStyleId(), 3);
  EXPECT_EQ(findFace(ExtrusionOfCurve, 21, CAP_KEY)->getRenderStyleId(), 4);
}

// The caps follow the curve's tangent, and the sides run along the direction.
TEST_F(ExtrudeCurveLoopsTest, ReferenceCurveTiltsTheCaps) {
  OwnerArr<CurveLoop> loops;
  loops.append(makePolygonLoop({{0, 0, 0}, {1, 0, 1}, {1, 1, 1}, {0, 1, 0}}));
  GCurve* const tilted = loops[0]->first();
  ASSERT_EQ(geom.extrudeCurveLoops(loops, UP, 1, -1, -1, CAP_KEY, EDGE_KEY, ElementId(), ElementId(), tilted),
            ERR_SUCCESS);
  expectClosed(geom);
  XYZ pnt, normal;
  findFace(ExtrusionEnd1, CAP_KEY, -1)->evaluate(UV(0, 0), pnt, nullptr, nullptr, normal);
  // The reference curve climbs at 45 degrees and the height of 1 is measured square to the caps.
  // Along UP that makes 1 / cos(45 degrees) = sqrt(2).
  EXPECT_TRUE(almostEqual(pnt, XYZ(0, 0, std::sqrt(2.0))));
  EXPECT_TRUE(almostEqual(normal, XYZ(-std::sqrt(0.5), 0, std::sqrt(0.5))));
  // Along the reference curve itself the sides would run within the planes of the caps and enclose
  // nothing.
  XYZ const along(1, 0, 1);
  EXPECT_EQ(geom.extrudeCurveLoops(loops, along, 1, -1, -1, 1, 1, ElementId(), ElementId(), tilted), ERR_FAILURE);
}

TEST_F(ExtrudeCurveLoopsTest, ProjectedLoopsStandBetweenGivenPlanes) {
  OwnerArr<CurveLoop> loops;
  // The heights 5 and 6 drop out: the loop is projected onto the level plane through the base at z
  // = 1, and the body reaches from there to 1 + 2 = 3.
  loops.append(makePolygonLoop({{0, 0, 5}, {1, 0, 5}, {1, 1, 6}, {0, 1, 6}}));
  XYZ const base(0, 0, 1);
  for (bool flip : {false, true}) {
    int const key = flip ? 1 : 2;
    ASSERT_EQ(geom.extrudeProjCurveLoops(loops, UP, 2, UP, base, -1, -1, key, key, ElementId(), ElementId(),
                                         /*xAxis=*/nullptr, flip),
              ERR_SUCCESS);
    expectPlane(findFace(ExtrusionEnd1, key, -1), UP, 3);
    expectPlane(findFace(ExtrusionEnd0, key, -1), -UP, 1);
    // The flip shows in the flag, while the cap looks down in both cases.
    EXPECT_EQ(findFace(ExtrusionEnd0, key, -1)->isNormalFlipped(), flip);
  }
  expectClosed(geom);
}

// Between planes that aren't parallel the sides are ruled, unless a direction makes them straight.
TEST_F(ExtrudeCurveLoopsTest, SidesSpanTheGapBetweenFaces) {
  XYZ const tilted(-0.1, 0, 1);
  int key = 0;
  for (double const* direction : {static_cast<double const*>(nullptr), static_cast<double const*>(UP)}) {
    for (bool isRound : {false, true}) {
      SCOPED_TRACE(++key);
      // The top rises by 0.1 for each unit of x: from 1 to 1.1 over the square and from 0.9 to 1.1
      // over the circle.
      auto* const top = new Face(nullptr, new Plane(tilted, UP), &geom, /*normalFlipped=*/false);
      auto* const bottom = new Face(nullptr, new Plane(-UP, XYZ()), &geom, /*normalFlipped=*/false);
      OwnerArr<CurveLoop> loops;
      loops.append(isRound ? makeCircleLoop(1) : makePolygonLoop({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}));
      Arr<EdgeLoop*> topLoops, bottomLoops;
      ASSERT_EQ(geom.extrudeCurveLoopsBetweenFaces(top, bottom, direction, loops, key, key, &topLoops, &bottomLoops,
                                                   ElementId(), ElementId()),
                ERR_SUCCESS);
      ASSERT_EQ(topLoops.size(), 1);
      EXPECT_EQ(topLoops[0], top->getFirstLoop());
      EXPECT_EQ(bottomLoops[0], bottom->getFirstLoop());
      expectClosed(geom);
    }
  }
}

// Within this namespace the name hides makeCircle() from SampleSolids.h, so makeCircle(0) is a
// circle at height 0 and not a polygon without corners.
Owner<CurveLoop> makeCircle(double height, double radius = 1, int numArcs = 4, double start = 0) {
  Owner<CurveLoop> circle(new CurveLoop(/*open=*/false));
  double const angle = TWO_PI / numArcs;
  for (int i = 0; i < numArcs; ++i) {
    double const range[2] = {start + i * angle, start + (i + 1) * angle};
    circle->append(new GArc(height * UP, radius, XYZ(1, 0, 0), XYZ(0, 1, 0), range, 11 + i));
  }
  return circle;
}

// The column's lowest line runs through the origin.
TEST_F(ExtrudeCurveLoopsTest, BarsHangFromRoundColumns) {
  // Over a point at x the level column begins at z = 2 - sqrt(4 - x * x), and the ground lies at z
  // = -5. So a bar holds 7 times the area of its profile less the integral of sqrt(4 - x * x),
  // which makes 7 * 4 - TWO_PI for the 4 x 1 rectangle. The height of the profile makes no
  // difference, as the first two cases show.
  struct {
    char const* name;
    double slope;
    Owner<CurveLoop> profile;
    double volume;  // 0: refused
    double radius = 2;
  } const cases[] = {
      {"profile touches the column", 0, makeCircle(0), 15.911},
      {"profile below the column", 0, makeCircle(-1), 15.911},
      {"as wide as the column", 0, makePolygonLoop({{-2, 0, 0}, {2, 0, 0}, {2, 1, 0}, {-2, 1, 0}}), 28 - TWO_PI},
      {"partly nearer to the top of the column", 1, makePolygonLoop({{-1, -4, 0}, {1, -4, 0}, {1, -1, 0}, {-1, -1, 0}}),
       0},
      {"as thick as the column", 0.3, makeCircle(0, 0.25, 2, HALF_PI), 0, 0.25},
  };
  for (auto const& test : cases) {
    XYZ const axis(0, std::cos(test.slope), std::sin(test.slope)), down(0, axis.z, -axis.y), aside(-1, 0, 0);
    for (XYZ const& direction : {UP, -UP}) {
      for (bool hasSeamBelow : {true, false}) {
        SCOPED_TRACE(testing::Message() << test.name << (direction.z > 0 ? ", upwards" : ", downwards")
                                        << (hasSeamBelow ? ", seam below" : ", seam beside"));
        Geometry bar{TessEpsCntrl()};
        // Both pairs form a right-handed frame with the axis. They only move the line u = 0,
        // either to the lowest line of the column, in the way of the bar, or to its side.
        XYZ const x = hasSeamBelow ? down : -aside, y = hasSeamBelow ? aside : down;
        auto* const column = new Face(nullptr, new CylSurf(x, y, axis, -test.radius * down, test.radius), &bar,
                                      /*normalFlipped=*/true);
        column->updateEnvelopeForEnv(Envelope(UV(0, -20), UV(TWO_PI, 20)), /*force=*/true);
        auto* const ground = new Face(nullptr, new Plane(-UP, -5 * UP), &bar, /*normalFlipped=*/false);
        OwnerArr<CurveLoop> loops;
        // The list takes over its loops, but the profile is needed for four runs. The tags must go
        // along, as an extrusion fails without curve ids.
        loops.append(test.profile->copy(/*keepTags=*/true));
        ASSERT_EQ(bar.extrudeCurveLoopsBetweenFaces(column, ground, direction, loops, 1, 1, nullptr, nullptr,
                                                    ElementId(), ElementId()),
                  test.volume > 0 ? ERR_SUCCESS : ERR_TOPOLOGY);
        if (test.volume > 0) expectSolid(bar, test.volume);
      }
    }
  }
}

// Two faces meet at the tip. The corners of the second tower come from rounded sides.
TEST_F(ExtrudeCurveLoopsTest, TowersStandAroundTheTipOfACone) {
  XYZ const x(1, 0, 0), y(0, 1, 0), tip(0, 0, 5);
  GLine const side(5 * x, tip);
  ConeSurf const cone(x, -y, -UP, tip, PI / 4);
  SurfRev const turned(x, y, UP, XYZ(), &side);
  std::vector<XYZ> const square = {{1, 1, 0}, {-1, 1, 0}, {-1, -1, 0}, {1, -1, 0}};
  // The square without its quarter where x and y are positive. This puts a corner right under the
  // tip and leaves 0.75 of the volume.
  std::vector<XYZ> const angle = {{0, 0, 0}, {0, 1, 0}, {-1, 1, 0}, {-1, -1, 0}, {1, -1, 0}, {1, 0, 0}};
  struct {
    char const* name;
    Surface const* roof;
    std::vector<XYZ> const& corners;
    double trace;
    bool hasShaft;
    double share;  // of the first tower's volume; 0: refused
  } const cases[] = {{"cone", &cone, square, 0, false, 1},
                     {"cone over rounded sides", &cone, square, 3e-7, false, 1},
                     {"cone beside a shaft", &cone, square, 0, true, 0},
                     {"other surface", &turned, square, 0, false, 0},
                     {"other surface, its tip over a corner", &turned, angle, 0, false, 0.75}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Geometry tower{TessEpsCntrl()};
    XYZ pnt, normal;
    // The normal is looked up because the two kinds of roof need not agree on where it points. The
    // face is flipped if it looks down.
    test.roof->evaluate(UV(0, 1), pnt, nullptr, nullptr, normal);
    auto* const top = new Face(nullptr, test.roof->copy(/*copyEnvelope=*/false).release(), &tower, normal.z < 0);
    auto* const ground = new Face(nullptr, new Plane(-UP, XYZ()), &tower, /*normalFlipped=*/false);
    OwnerArr<CurveLoop> loops;
    loops.append(new CurveLoop(/*open=*/false));
    int const numCorners = test.corners.size();
    for (int i = 0; i < numCorners; ++i) {
      // Only the end of a side is moved, while the next one starts at the exact corner. With a
      // trace of 3e-7 the gaps in x and in y are 0, 3e-7, 6e-7 and 9e-7.
      XYZ const end = test.corners[(i + 1) % numCorners] + test.trace * i * XYZ(1, 1, 0);
      loops[0]->append(new GLine(test.corners[i], end, 11 + i));
    }
    if (test.hasShaft) loops.append(makePolygonLoop({{0.2, 0.6, 0}, {0.4, 0.7, 0}, {0.4, 0.5, 0}}, 21));
    ASSERT_EQ(
        tower.extrudeCurveLoopsBetweenFaces(top, ground, UP, loops, 1, 1, nullptr, nullptr, ElementId(), ElementId()),
        test.share > 0 ? ERR_SUCCESS : ERR_TOPOLOGY);
    // The roof stands at 5 - r over a point at the distance r from the axis. Over the 2 x 2 square
    // this gives 5 * 4 = 20 less the integral of r, which is about 3.06, so about 16.94.
    if (test.share > 0) expectSolid(tower, test.share * (20 - 4.0 / 3 * (std::sqrt(2) + std::asinh(1))));
  }
}

TEST_F(ExtrudeCurveLoopsTest, OpenCurvesAreThickened) {
  GArc const arc(XYZ(), 1, XYZ(1, 0, 0), XYZ(0, 1, 0), std::data({0.0, 1.0}), 1);
  Owner<GCurve> const curve = arc.copy();
  curve->setGStyleId(ElementId(9));
  ASSERT_EQ(geom.thickenAndExtrudeCurve(curve.get(), UP, 1, UP, 0.5, /*flag0=*/true, /*flag1=*/true, nullptr),
            ERR_SUCCESS);
  // Two sides along the arc, two at its ends and two caps.
  EXPECT_EQ(geom.getNumActiveFaces(), 6);
  expectClosed(geom);
  EXPECT_EQ(curve->getGStyleId(), 9);
}

TEST_F(ExtrudeCurveLoopsTest, FailuresNameTheirReason) {
  EXPECT_EQ(geom.extrudeCurveLoops({}, UP, 1, -1, -1, 1, 1, ElementId(), ElementId()), ERR_BAD_ARGUMENTS);
  // The histories are built from the curves' ids, so curves with the tag -1 are refused.
  for (Owner<GCurve> const& curve : square->getCurves()) curve->setTag(-1);
  DbgReportCapture const reports;
  EXPECT_EQ(extrude(square.get(), 1), ERR_FAILURE);
  EXPECT_EQ(reports.count("Bad curve ids in Geometry::extrudeFromFaceToFace."), 1);
}

TEST_F(ExtrudeCurveLoopsTest, CapsKnowTheirExtentWhenALaterLoopIsRefused) {
  OwnerArr<CurveLoop> loops;
  loops.append(makeCircleLoop(2));
  loops.append(new CurveLoop(/*open=*/true));
  // The circle has already been built when the open loop is refused. Its caps stay in the geometry
  // and must have an envelope as wide as the circle, 2 * 2 = 4.
  EXPECT_EQ(geom.extrudeCurveLoops(loops, UP, 1, -1, -1, CAP_KEY, EDGE_KEY, ElementId(), ElementId()),
            ERR_BAD_ARGUMENTS);
  Envelope envelope;
  ASSERT_EQ(findFace(ExtrusionEnd1, CAP_KEY, -1)->getEnvelope(&envelope), ERR_SUCCESS);
  EXPECT_NEAR(envelope[1][0] - envelope[0][0], 4, 1e-9);
}

}
