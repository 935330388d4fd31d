/*
 * Checks which end of an edge a point belongs to, and whether an edge is too short to keep. Points
 * are given in space, as edge points or as edge parameters, and the edges are small samples in the
 * plane z = 0. Where a wrong input or a short edge should be reported, a capture is set up before
 * the call and its messages are counted afterwards.
 */
#include "intersection/edgeCrossings/EdgeEnds.h"

#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/SampleEdge.h"

namespace {

TEST(EdgeEndsTest, PointsNearEndsAreRecognised) {
  SampleEdge const line(plane(Z, O)(), nullptr, {O, XYZ(10, 0, 0)});
  SampleEdge const closed(plane(Z, O)(), nullptr, {O, XYZ(1, 0, 0), XYZ(1, 1, 0), O});
  struct {
    Edge const* edge;
    XYZ pnt;
    double tol;
    WhichEnd end;
    // Distance to the nearer end. It is written even when the tolerance is missed, but stays unset
    // for a null edge or a negative tolerance.
    double dist;
  } const cases[] = {
      {line.get(), {0.25, 0, 0}, 0.25, START_OF_EDGE, 0.25}, {line.get(), {10, 0, 0.5}, 0.5, END_OF_EDGE, 0.5},
      {line.get(), {10, 0, 0.5}, 0.4, NOT_AN_ENDPOINT, 0.5}, {line.get(), {4, 0, 0}, 7, START_OF_EDGE, 4},
      {line.get(), {6, 0, 0}, 7, START_OF_EDGE, 4},          {closed.get(), O, 0, START_OF_EDGE, 0},
      {line.get(), O, -1, NOT_AN_ENDPOINT, UNSET_DOUBLE},    {nullptr, O, 1, NOT_AN_ENDPOINT, UNSET_DOUBLE},
  };
  // The tolerance is inclusive: 0.25 away with a tolerance of 0.25 is a hit. The start wins
  // whenever it is within reach: (6, 0, 0) is 6 from the start and 4 from the end, and with a
  // tolerance of 7 the answer is the start, with distance 4.
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    double dist = 0;
    EXPECT_EQ(isEndpointOfEdge(test.pnt, test.edge, test.tol, &dist), test.end);
    EXPECT_DOUBLE_EQ(dist, test.dist);
    EXPECT_EQ(isEndpointOfEdge(test.pnt, test.edge, test.tol), test.end);
  }
  // Parameter 0.99 on an edge of length 10 lies 0.1 before the end.
  EXPECT_EQ(isEndpointOfEdge(0.99, line.get(), 0.2), END_OF_EDGE);
}

TEST(EdgeEndsTest, PointsAreTakenFromTheFaceThatIsThere) {
  SampleEdge line(plane(Z, O)(), nullptr, {O, XYZ(10, 0, 0)});
  // The only face moves from side 0 to side 1.
  line->swapSides();
  EdgePnt const end = line->getPnt(1);
  // Side -1 leaves the choice of side to the function, which must then find the face on side 1.
  for (int const side : {-1, 1}) EXPECT_EQ(isEndpointOfEdge(end, line.get(), 0.1, side), END_OF_EDGE);
  DbgReportCapture const reports;
  // Side 0 has no face now, and there is no side 2. Both give one report each.
  for (int const side : {0, 2}) EXPECT_EQ(isEndpointOfEdge(end, line.get(), 0.1, side), NOT_AN_ENDPOINT);
  EXPECT_EQ(reports.count("Invalid input for isEndpointOfEdge."), 2);
}

TEST(EdgeEndsTest, ShortEdgesAreReported) {
  double const tol = TessDefaults::ShortCurveTol;
  struct {
    std::vector<XYZ> pnts;
    bool isShort;
    double length;  // 0: not measured
    char const* report;
  } const cases[] = {
      {{O, XYZ(1, 0, 0)}, false, 0, nullptr},
      {{O, XYZ(tol / 2, 0, 0)}, true, tol / 2, "Edge is too short"},
      {{O, XYZ(1e-5, 0, 0)}, true, 1e-5, "Edge is degenerate"},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    SampleEdge const edge(plane(Z, O)(), nullptr, test.pnts);
    DbgReportCapture const reports;
    bool isShort = !test.isShort;
    // A start of -1 shows that the length is set to 0 when the ends alone prove the edge long
    // enough.
    double length = -1, usedTol = 0;
    EXPECT_EQ(isEdgeTooShort(edge.get(), nullptr, /*warn=*/true, &isShort, &length, &usedTol), ERR_SUCCESS);
    EXPECT_EQ(isShort, test.isShort);
    EXPECT_NEAR(length, test.length, 1e-12);
    EXPECT_EQ(usedTol, tol);
    EXPECT_EQ(reports.get().size(), test.report ? 1 : 0);
    EXPECT_EQ(reports.count(test.report ? test.report : ""), test.report ? 1 : 0);
  }
}

// The ends say nothing about the length of a closed edge.
TEST(EdgeEndsTest, ClosedEdgesAreMeasured) {
  // The lengths are about 0.063 and 0.00063, on either side of the tolerance, though the ends
  // coincide in both.
  for (double const radius : {0.01, 1e-4}) {
    std::vector<XYZ> const circle =
        samplePnts(25, 0, TWO_PI, [&](double t) { return XYZ(std::cos(t), std::sin(t), 0) * radius; });
    SampleEdge const edge(plane(Z, O)(), nullptr, circle);
    bool isShort = false;
    double length = 0;
    EXPECT_EQ(isEdgeTooShort(edge.get(), nullptr, /*warn=*/false, &isShort, &length), ERR_SUCCESS);
    EXPECT_EQ(isShort, radius < 0.001);
    // Straight chords between the samples would add up to nearly 0.02 radii too little, so the
    // measure has to follow the curve.
    EXPECT_NEAR(length, TWO_PI * radius, 1e-3 * radius);
  }
}

}
