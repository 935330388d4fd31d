/*
 * Tests three queries: whether two faces lie on the same surface, whether a face fills a hole of
 * its neighbour, and whether a face has collapsed to a line. Coincidence is checked through its
 * optional outputs too, by mapping a point from one face to the other and comparing positions in
 * space. The other two run on small polyhedra and sheets.
 */
#include "faceops/queries/FaceCoincidence.h"

#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"

// Disabled tests wait for the comparison of edges.
namespace {

// Normals agree when the direction of the plane and the flip flag reverse together or not at all:
// -1 with a flip agrees, -1 without one doesn't. Turning never affects coincidence, but a height
// of 0.1 does, and agree is then false.
TEST(FaceCoincidenceTest, NormalsAgreeWhicheverWayTheyAreTurned) {
  Face const first(nullptr, new Plane, nullptr, /*normalFlipped=*/false);
  struct {
    double normalZ, height;
    bool isFlipped, coincide, agree;
  } const cases[] = {{1, 0, false, true, true},
                     {1, 0, true, true, false},
                     {-1, 0, true, true, true},
                     {-1, 0, false, true, false},
                     {1, 0.1, false, false, false}};
  for (auto const& test : cases) {
    SCOPED_TRACE(testing::Message() << test.normalZ << ' ' << test.height << ' ' << test.isFlipped);
    // The origin is moved to (2, 3), so the uv map between the planes can't be the identity.
    auto* const plane = new Plane(XYZ(0, 0, test.normalZ), XYZ(2, 3, test.height));
    Face const second(nullptr, plane, nullptr, test.isFlipped);
    bool agree = false, hasMap = false;
    TrfUV second2first;
    EXPECT_EQ(facesAreCoincident(&first, &second, &agree, &hasMap, &second2first), test.coincide);
    EXPECT_EQ(agree, test.agree);
    EXPECT_EQ(facesAreCoincident(&first, &second), test.coincide);
    if (!test.coincide) continue;
    ASSERT_TRUE(hasMap);
    UV uv(5, 7);
    XYZ there, here;
    // Must come before the transform, which changes uv in place from the second face's parameters
    // to the first's.
    second.evaluate(uv, there);
    ASSERT_EQ(second2first.transformPoint(uv), ERR_SUCCESS);
    first.evaluate(uv, here);
    EXPECT_NEAR(vecDist(there, here), 0, 1e-9);
  }
  DbgReportCapture const reports;
  EXPECT_FALSE(facesAreCoincident(&first, nullptr));
  EXPECT_EQ(reports.count("Invalid input for facesAreCoincident"), 1);
}

TEST(FaceCoincidenceTest, FacesInHolesOfNeighbours) {
  // A frame, the panel in its opening, and a leaf beside the frame.
  Owner<Geometry> const geom = makePolyhedron(
      {{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 9, 0}, {3, 3, 0}, {6, 3, 0}, {6, 6, 0}, {3, 6, 0}, {12, 0, 0}, {12, 9, 0}},
      {{{0, 1, 2, 3}, {4, 7, 6, 5}}, {{4, 5, 6, 7}}, {{1, 8, 9, 2}}});
  // Only the panel's edges are on an inner loop of the frame. The leaf shares edge 1-2 with the
  // outer loop, and the frame itself borders just outer loops of the other two.
  for (int i = 0; i < 3; ++i) {
    bool isOnInnerLoop = false;
    EXPECT_EQ(faceIsOnInnerLoopOfAnAdjacentFace(getFace(*geom, i), &isOnInnerLoop), ERR_SUCCESS);
    EXPECT_EQ(isOnInnerLoop, i == 1) << i;
  }
}

// The first outline has two sides of length 1 joined by one of 1e-12, so it encloses nothing. With
// all three sides tiny there is no line to run along, and the answer is false with a report.
TEST(FaceCoincidenceTest, FacesThatRunOutAndBackAreDegenerate) {
  struct {
    char const* name;
    std::vector<UV> polygon;
    bool isDegenerate;
    int numReports;
  } const cases[] = {{"there and back", {{0, 0}, {1, 0}, {1, 1e-12}}, true, 0},
                     {"triangle", {{0, 0}, {1, 0}, {0, 1}}, false, 0},
                     {"point", {{0, 0}, {0, 1e-12}, {1e-12, 0}}, false, 2}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Owner<Geometry> const geom = makeSheet({test.polygon});
    // Stays open over both calls below, so the expected number of reports is their sum.
    DbgReportCapture const reports;
    EXPECT_EQ(faceIsDegenerate(getFace(*geom, 0), TessEpsCntrl()), test.isDegenerate);
    // However the edges are stored.
    ASSERT_EQ(getFace(*geom, 0)->getFirstLoop()->first()->reverseParametrization(), ERR_SUCCESS);
    EXPECT_EQ(faceIsDegenerate(getFace(*geom, 0), TessEpsCntrl()), test.isDegenerate);
    EXPECT_EQ(reports.count("Inconsistency in faceIsDegenerate."), test.numReports);
  }
}

}
