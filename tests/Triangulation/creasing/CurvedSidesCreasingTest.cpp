/*
 * Runs the auto-creasing on regions whose sides may be curves and checks the sub-regions, loops,
 * vertices and corners that come out. A test builds a CurvedRegion from its loops, adds the points
 * in the order of their indices and then calls crease(), which passes the stored lists to
 * computeAutoCreasingCurvedEdges() and receives the results in the same object. The last test
 * looks at the error and its report instead.
 */
#include <gtest/gtest.h>

#include "Triangulation/creasing/ComputeAutoCreasing.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"

namespace {

using Loops = std::vector<std::vector<int>>;

// The input lists run in parallel: entry i of uvs, heights and curves belongs to point i. A curve
// leads from its own point to the next one in the loop, and null stands for a straight side.
struct CurvedRegion {
  Arr<double[2]> uvs;
  Arr<double> heights;
  OwnerArr<GCurve> curves;
  Arr<Arr<int>> contours;
  OwnerArr<ACCurvedEdgeVertex> vertices;
  Arr<Arr<Arr<int>>> subRegions;

  explicit CurvedRegion(Loops const& loops) {
    for (std::vector<int> const& loop : loops) {
      Arr<int>& contour = contours.extend();
      for (int const id : loop) contour.append(id);
    }
  }
  CurvedRegion& add(double u, double v, double height, GCurve* curve = nullptr) {
    uvs.append(UV(u, v));
    heights.append(height);
    curves.append(curve);
    return *this;
  }
  Err crease(bool mergeFixedQuads = false, ACDiagonalSwapCriteria criteria = ACDiagonalSwapNone) {
    Arr<int[2]> const segments;
    Arr<int[2]> innerSegments;
    return computeAutoCreasingCurvedEdges(uvs, heights, curves, contours, segments, vertices, subRegions, innerSegments,
                                          TessEpsCntrl(), mergeFixedQuads, criteria,
                                          /*useExactArithmetic=*/false, /*version=*/nullptr);
  }
  int countCorners() const {
    int count = 0;
    for (int i = 0; i < vertices.size(); ++i) count += vertices[i]->m_isCorner;
    return count;
  }
};

// Around (0, 0).
GArc* makeArc(double from, double to, double height = 0) {
  // The angle grows from the u axis towards the v axis, so makeArc(0, PI) runs from (1, 0) over
  // (0, 1) to (-1, 0). The points added next to an arc have to match its ends.
  double const centre[3] = {0, 0, height}, x[3] = {1, 0, 0}, y[3] = {0, 1, 0}, range[2] = {from, to};
  return new GArc(centre, 1, x, y, range);
}

TEST(CurvedSidesCreasing, MergesAlongCurves) {
  double const x[3] = {1, 0, 0}, down[3] = {0, 0, -1}, centre[3] = {0, 0, 0};
  struct {
    char const* name;
    CurvedRegion region;
    std::vector<int> loopCounts;  // of each sub-region
    int cornerCount;
  } cases[] = {
      {"hole", CurvedRegion(Loops{{0, 1, 2, 3}, {4}}), {2}, 0},
      {"half disc", CurvedRegion(Loops{{0, 1}}), {1}, 0},
      {"sector of a cone", CurvedRegion(Loops{{0, 1, 2}}), {1}, 0},
      // A crease on either side of the apex: one of them ends within the circle.
      {"cone", CurvedRegion(Loops{{0}}), {1, 1}, 1},
  };
  // The axis of the circle points down, so it runs clockwise seen from above, against the sense of
  // the square around it.
  cases[0].region.add(-3, -3, 0).add(3, -3, 0).add(3, 3, 0).add(-3, 3, 0).add(1, 0, 0, new GArc(centre, down, x, 1));
  cases[1].region.add(1, 0, 0, makeArc(0, PI)).add(-1, 0, 0);
  cases[2].region.add(0, 0, 1).add(1, 0, 0, makeArc(0, HALF_PI)).add(0, 1, 0);
  // The apex is point 1 and stands in no loop, only inside the circle.
  cases[3].region.add(1, 0, 0, makeArc(0, TWO_PI)).add(0, 0, 1);
  for (auto& [name, region, loopCounts, cornerCount] : cases) {
    SCOPED_TRACE(name);
    // Taken before the call, because crease() appends the new vertices to uvs.
    int const givenCount = region.uvs.size();
    ASSERT_EQ(region.crease(), ERR_SUCCESS);
    std::vector<int> counts;
    for (Arr<Arr<int>> const& loops : region.subRegions) counts.push_back(loops.size());
    EXPECT_EQ(counts, loopCounts);
    EXPECT_GT(region.vertices.size(), 4);
    EXPECT_EQ(region.uvs.size(), givenCount + region.vertices.size());
    EXPECT_EQ(region.countCorners(), cornerCount);
  }
}

TEST(CurvedSidesCreasing, MergesAcrossQuadsOnlyWhenAsked) {
  for (bool const mergeFixedQuads : {false, true}) {
    CurvedRegion region(Loops{{0, 1, 2, 3}});
    // One corner at height 1 keeps the four points off a common plane, so a crease along a
    // diagonal remains unless quads are merged.
    region.add(-1, 0, 0, makeArc(PI, TWO_PI)).add(1, 0, 0).add(1, 2, 0).add(-1, 2, 1);
    ASSERT_EQ(region.crease(mergeFixedQuads, ACDiagonalSwapShorter), ERR_SUCCESS);
    EXPECT_EQ(region.subRegions.size(), mergeFixedQuads ? 1 : 2);
    EXPECT_EQ(region.countCorners(), 0);
  }
}

TEST(CurvedSidesCreasing, RefusesBadInput) {
  struct {
    CurvedRegion region;
    char const* report;
  } cases[] = {
      {CurvedRegion(Loops{{0, 2}}), "Invalid input for auto-creasing"},
      {CurvedRegion(Loops{{0, 1}}), "Failure in tessellateCurve()"},
  };
  // The loop names point 2, but only points 0 and 1 exist.
  cases[0].region.add(1, 0, 0, makeArc(0, PI)).add(-1, 0, 0);
  cases[1].region.add(1, 0, 0, new GLine()).add(-1, 0, 0);
  for (auto& [region, report] : cases) {
    DbgReportCapture reports;
    EXPECT_EQ(region.crease(), ERR_FAILURE);
    EXPECT_EQ(reports.count(report), 1);
  }
}

}
