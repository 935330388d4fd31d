/*
 * Sweeps a profile along one single curve and checks the solid, its history and the refusals.
 * makeProfile sets polygons across the start of a path, and Segment::make creates the transport,
 * runs createSweepSegment and keeps both caps. The keys 7 and 8 passed there are part of the
 * history lookups, so they have to change together. Volumes are expected as profile area times
 * path length, which holds because the profiles measured are centred on the path.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GCylindricalHelix.h"
#include "pictor/curves/analytic/GEllipse.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/sweeps/CreateSweepSegment.h"
#include "solids/transports/TransportFactory.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"

namespace {

XYZ const X(1, 0, 0), Y(0, 1, 0), Z(0, 0, 1), O;

struct Segment {
  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()};
  Face *startCap = nullptr, *endCap = nullptr;

  Segment() { geom.setCurGeomGenerator(&generator); }

  Err make(OwnerArr<CurveLoop> const& loops, TransportType type, GCurve const& path, double const* range = nullptr) {
    Owner<Transport> transport;
    // EXPECT and not ASSERT, since a fatal assertion can't be used in a function that returns a
    // value.
    EXPECT_EQ(getTransport(type, TessEpsCntrl(), transport), ERR_SUCCESS);
    return createSweepSegment(loops, transport.get(), &path, range, &geom, &startCap, &endCap, /*faceKey=*/7,
                              /*edgeKey=*/8, ElementId(), ElementId(), /*options=*/nullptr);
  }
};

// Polygons in the plane across the start of the path, counter-clockwise seen along the path.
OwnerArr<CurveLoop> makeProfile(GCurve const& path, std::vector<std::vector<UV>> const& polygons) {
  XYZ start, tangent, right, up;
  path.evaluate(/*normalized=*/true, 0, start, nullptr, nullptr, tangent);
  // The path mustn't start along z, or this product vanishes. For a path along Y, right is X and
  // up is Z.
  vecCross(tangent, Z, right);
  (void)right.unit();
  vecCross(tangent, right, up);
  up = -up;
  OwnerArr<CurveLoop> loops;
  for (std::vector<UV> const& polygon : polygons) {
    std::vector<XYZ> corners;
    for (UV const& corner : polygon) corners.push_back(start + corner.u * right + corner.v * up);
    // Each loop gets its own range of ids, 11 onwards for the first and 21 onwards for the second,
    // which holds as long as no polygon has more than ten sides.
    loops.append(makePolygonLoop(corners, 11 + 10 * loops.size()));
  }
  return loops;
}

Owner<GCurve> makeArc(double end) {
  double const range[2] = {0, end};
  return Owner<GCurve>(new GArc(O, 3, X, Y, range, 5));
}

TEST(SweepSegmentTest, Solids) {
  std::vector<UV> const square = makeRectangle({-0.2, -0.2}, {0.2, 0.2}), hole = makeHole({-0.1, -0.1}, {0.1, 0.1});
  Owner<GCurve> ellipse(new GEllipse(O, 3, 2, X, Y));
  // Bounded before its length is taken and before the table copies it.
  ellipse->boundCurve(0.5, 2);
  double const ellipseLength = ellipse->approxLength();
  // The helix is √(3² + 1²) · π/2 = 4.967294 long. The triangle has the area 0.6 · 0.3 / 2 = 0.09
  // and its centroid at (0, 0), on the path. In the tube the hole leaves 0.16 - 0.04 = 0.12.
  struct {
    char const* name;
    Owner<GCurve> path;
    TransportType transport;
    std::vector<std::vector<UV>> polygons;
    int numFaces, numEdges;
    double volume;
  } const cases[] = {
      {"helix", GCylindricalHelix::create(O, X, Z, 3, 1, 0, HALF_PI), TRANSPORT_FRENET, {square}, 6, 12, 0.794767},
      {"helix, triangle",
       GCylindricalHelix::create(O, X, Z, 3, 1, 0, HALF_PI),
       TRANSPORT_CLOSEST_FRAME,
       {{{0, -0.2}, {0.3, 0.1}, {-0.3, 0.1}}},
       5,
       9,
       0.09 * 4.967294},
      {"tube along ellipse", ellipse->copy(), TRANSPORT_CLOSEST_FRAME, {square, hole}, 10, 24, 0.12 * ellipseLength},
      {"arc", makeArc(HALF_PI), TRANSPORT_CLOSEST_FRAME, {square}, 6, 12, 0.16 * 3 * HALF_PI},
      {"circle", makeArc(TWO_PI), TRANSPORT_FRENET, {square}, 8, 16, 0.16 * 3 * TWO_PI},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    DbgReportCapture const reports;
    Segment made;
    ASSERT_EQ(made.make(makeProfile(*test.path, test.polygons), test.transport, *test.path), ERR_SUCCESS);
    EXPECT_EQ(made.geom.getNumActiveFaces(), test.numFaces);
    EXPECT_EQ(made.geom.allEdgeCount(), test.numEdges);
    // The full circle has no caps and is the only case with eight faces: four sides in two halves
    // each, with four edges along and four across per half.
    EXPECT_EQ(made.startCap == nullptr, test.numFaces == 8);
    EXPECT_EQ(made.endCap == nullptr, test.numFaces == 8);
    expectSolid(made.geom, test.volume);
    for (DbgReport const& report : reports.get()) ADD_FAILURE() << report.source << ": " << report.message;
  }
}

TEST(SweepSegmentTest, HistoryOfFacesAndEdges) {
  Owner<GCurve> const path = GCylindricalHelix::create(O, X, Z, 3, 1, 0, 1);
  Segment made;
  ASSERT_EQ(made.make(makeProfile(*path, {{{0, 0}, {1, 0}, {0, 1}}}), TRANSPORT_FRENET, *path), ERR_SUCCESS);
  EXPECT_EQ(made.startCap, made.generator.getFaceForHist({ExtrusionEnd0, 7, -1}));
  EXPECT_EQ(made.endCap, made.generator.getFaceForHist({ExtrusionEnd1, 7, -1}));
  // The triangle's sides have the ids 11 to 13 from makeProfile.
  for (int id = 11; id < 14; ++id) {
    Edge const* const start = made.generator.getEdgeForHist({CurveProjection, id, 0, 8});
    Edge const* const end = made.generator.getEdgeForHist({CurveProjection, id, 1, 8});
    ASSERT_TRUE(start && end);
    // The side face is filed under the tag of its start edge, not under the profile's id, so that
    // edge has to be found first.
    Face const* const side = made.generator.getFaceForHist({ExtrusionOfCurve, start->getTag(), 7});
    ASSERT_TRUE(side);
    EXPECT_EQ(start->getOtherFace(side), made.startCap);
    EXPECT_EQ(end->getOtherFace(side), made.endCap);
    Edge const* const between = made.generator.getEdgeForHist({SweptEdge, start->getTag(), 1, -1});
    ASSERT_TRUE(between);
    EXPECT_EQ(between->getFace(1), side);  // that of the curve which ends there
  }
}

TEST(SweepSegmentTest, Refusals) {
  Owner<GCurve> const arc = makeArc(1);
  GLine const line(O, X);
  double const emptyRange[2] = {2, 2};
  struct {
    GCurve const& path;
    double const* range;
    Err err;
    char const* message;
  } const cases[] = {
      {line, nullptr, ERR_FAILURE, "createSweepSegment called for a line. Call createSweepAlongLine instead."},
      {*arc, emptyRange, ERR_BAD_ARGUMENTS, "Invalid extendedPathParams input for createSweepSegment."},
  };
  for (auto const& test : cases) {
    DbgReportCapture const reports;
    Segment made;
    // The profile stands across the arc even when the line is passed, as neither call is expected
    // to get as far as sweeping it.
    EXPECT_EQ(made.make(makeProfile(*arc, {makeRectangle({0, 0}, {1, 1})}), TRANSPORT_FRENET, test.path, test.range),
              test.err);
    // Fatal, because the next line reads the first report.
    ASSERT_EQ(reports.get().size(), 1u);
    EXPECT_EQ(reports.get()[0].message, test.message);
  }
}

}
