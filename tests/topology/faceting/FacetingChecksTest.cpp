/*
 * Checks the tools that help to examine faceting: figures on the shape of triangles, printed
 * statistics, measured deviations, debug drawings and the switches that validate faces. Small
 * topologies are built by hand, so the expected numbers can be worked out. Results are read from
 * return values, from the text that takeDbgOutText hands over, from captured reports and from a
 * count of draw calls.
 */
#include "topology/faceting/FacetingChecks.h"

#include <gtest/gtest.h>

#include <atomic>

#include "basalt/Debug.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"
#include "topology/faceting/FacetingAlgorithm.h"

extern std::atomic<int> dbgDrawCount;  // of the graphics library

namespace {

FacetedTopology makeTriangle(XYZ const& a, XYZ const& b, XYZ const& c) {
  FacetedTopology topology;
  for (XYZ const& pnt : {a, b, c}) topology.addPoint(pnt);
  int const corners[3] = {0, 1, 2};
  topology.addFacet(corners);
  return topology;
}

TEST(FacetingChecksTest, ShapesOfTriangles) {
  // For the first two the ratio is the longest side over the height above it: sqrt(2) / sqrt(0.5)
  // = 2 and 1 / sqrt(0.75). A nearly flat triangle gets 1e30 and the last bin, while a tiny one
  // with its corners in a line counts as 1.
  struct {
    XYZ b, c;  // a is the origin
    double ratio;
    int bin;
  } const cases[] = {
      {{1, 0, 0}, {0, 1, 0}, 2, 1},
      {{1, 0, 0}, {0.5, std::sqrt(0.75), 0}, 2 / std::sqrt(3), 0},
      {{1, 0, 0}, {0.5, 1e-8, 0}, 1e30, 19},
      {{2e-5, 0, 0}, {1e-5, 0, 0}, 1, 0},
  };
  for (auto const& test : cases) {
    FacetedTopology const triangle = makeTriangle({}, test.b, test.c);
    double average, maximum;
    Arr<int> histogram;
    ASSERT_EQ(gatherTriangulationStatistics(&triangle, FA_DELAUNAY, nullptr, /*print=*/false, nullptr, &average,
                                            &maximum, &histogram),
              ERR_SUCCESS);
    EXPECT_DOUBLE_EQ(average, test.ratio);
    EXPECT_DOUBLE_EQ(maximum, test.ratio);
    // There is a single triangle, so the bin that holds 1 is the one it was put in.
    EXPECT_EQ(histogram.find(1), test.bin);
  }

  // With all corners in one point there is nothing to measure, and the call fails.
  FacetedTopology const point = makeTriangle({}, {}, {});
  EXPECT_EQ(
      gatherTriangulationStatistics(&point, FA_DELAUNAY, nullptr, /*print=*/false, nullptr, nullptr, nullptr, nullptr),
      ERR_FAILURE);
}

TEST(FacetingChecksTest, Reports) {
  FacetedTopology const triangle = makeTriangle({}, {1, 0, 0}, {0, 1, 0});
  // Throws away what was printed earlier, so that only the statistics are searched.
  takeDbgOutText();
  ASSERT_EQ(gatherTriangulationStatistics(&triangle, FA_DELAUNAY, nullptr, /*print=*/true, nullptr, nullptr, nullptr,
                                          nullptr),
            ERR_SUCCESS);
  std::string const statistics = takeDbgOutText().str();
  // No face was passed, hence the null address, the tag -1 and the unknown surface. A ratio of
  // exactly 2 belongs to the bin that starts at 2.
  for (char const* line : {"face 0x0 (tag = -1, surface type = Unknown).\n", "type = Delaunay (no refinement)\n",
                           "\n[1.000000, 2.000000)\t0\n[2.000000, 3.000000)\t1\n", "\n[20.000000, Infinity)\t0\n\n"}) {
    EXPECT_NE(statistics.find(line), std::string::npos) << line << "isn't in\n" << statistics;
  }

  // A half cylinder of radius 1: at the middle of its width a facet is that far inside.
  Owner<Geometry> const cylinder = makeCylinder(1, 3);
  // The facet spans a quarter turn, so the middle of its chord is 1 - cos(PI / 4) = 0.292893
  // inside the cylinder.
  Arr<double[2]> uvs;
  for (UV const& uv : {UV(0, 0), UV(HALF_PI, 0), UV(0, 3)}) uvs.append(uv);
  Arr<int[3]> triangles;
  triangles.append(std::initializer_list<int>{1, 2, 3}.begin());
  ASSERT_EQ(facetToleranceCheck(getFace(*cylinder, 0), uvs, triangles, FacetCntrl(), /*print=*/true, /*oneBased=*/true),
            ERR_SUCCESS);
  std::string const tolerances = takeDbgOutText().str();
  EXPECT_NE(tolerances.find("Maximum achieved deviation = 0.292893\n"), std::string::npos) << tolerances;
  // Counted from zero, index 3 is past the end of the three points.
  EXPECT_EQ(facetToleranceCheck(getFace(*cylinder, 0), uvs, triangles, FacetCntrl(), false, /*oneBased=*/false),
            ERR_FAILURE);
}

TEST(FacetingChecksTest, Drawings) {
  Plane const plane;
  Err err;
  // Both constructors write to err, and lost is the later one, so the failure seen below is that
  // of the missing surface.
  FacetDebugDrawer const drawer(&plane, /*map=*/nullptr, &err), lost(nullptr, /*map=*/nullptr, &err);
  EXPECT_EQ(err, ERR_FAILURE);
  EXPECT_EQ(lost.debugDrawTriPoint(UV()), ERR_BAD_ARGUMENTS);
  // The counter belongs to the whole program, so only its growth is compared: one for the point,
  // one for the edge and three for the sides of the triangle.
  int const before = dbgDrawCount;
  EXPECT_EQ(drawer.debugDrawTriPoint(UV(1, 2)), ERR_SUCCESS);
  EXPECT_EQ(drawer.debugDrawTriEdge(UV(1, 2), UV(3, 2)), ERR_SUCCESS);
  EXPECT_EQ(drawer.debugDrawTriangle(UV(1, 2), UV(3, 2), UV(3, 4)), ERR_SUCCESS);
  EXPECT_EQ(dbgDrawCount - before, 1 + 1 + 3);
}

TEST(FacetingChecksTest, SwitchesCheckFacesBeforeAndAfter) {
  // The switches are global and are turned off again at the end, so that later tests run without
  // them.
  dbgValidateFaceBeforeFaceting = dbgValidateFacetingResult = true;
  struct {
    std::vector<UV> outline;
    bool isValid;
  } const cases[] = {{makeRectangle({0, 0}, {4, 4}), true}, {{{0, 0}, {4, 4}, {4, 0}, {0, 3}}, false}};
  // The second outline crosses itself: the side from (0, 0) to (4, 4) cuts the one from (4, 0) to
  // (0, 3).
  for (auto const& test : cases) {
    Owner<Geometry> const sheet = makeSheet({test.outline});
    DbgReportCapture const reports;
    Owner<FacetedTopology> topology = FacetedTopology::createFacetedTopology();
    (void)getFace(*sheet, 0)->facet(FacetCntrl(), topology);
    EXPECT_EQ(reports.count("An invalid face is being faceted."), test.isValid ? 0 : 1);
    // A valid face must also pass the check of its facets, so there may be no report of any kind.
    if (test.isValid) EXPECT_EQ(reports.get().size(), 0);
  }
  dbgValidateFaceBeforeFaceting = dbgValidateFacetingResult = false;
}

}
