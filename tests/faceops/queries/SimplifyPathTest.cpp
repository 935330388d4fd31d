/*
 * Checks the reduction of paths to the indices of the points that matter, for open and closed
 * paths, in the plane and in space. One table feeds the same points to all four variants, which
 * shows where they differ. The other tests cover ranges that wrap around the end of a closed path,
 * and paths whose ends coincide, so that no chord exists to measure from.
 */
#include "MakeArr.h"
#include "faceops/queries/SimplifyPath.h"

#include <gtest/gtest.h>

#include <vector>

#include "basalt/diagnostics/Reports.h"

namespace {

std::vector<int> toVector(Arr<int> const& kept) { return {kept.begin(), kept.end()}; }

// Points 1, 3 and 5 are equally far from the chord between the ends. With a tolerance of 0.6 in
// space, point 5 stays because its u is the largest; the others are then at most 0.555 away from
// the chord to it and go.
std::vector<UV> const STAIRCASE = {{0, 0}, {1, 0}, {1, 1}, {2, 1}, {2, 2}, {3, 2}, {3, 3}};

TEST(SimplifyPathTest, KeepsThePointsThatCarryTheShape) {
  using Indices = std::vector<int>;
  struct {
    char const* name;
    std::vector<UV> pnts;
    double tolerance;
    Indices kept2d, kept3d, keptClosed;  // closed paths of less than four points stay
  } const cases[] = {
      {"nothing", {}, 0, {}, {}, {}},
      {"two points", {{0, 0}, {1, 0}}, 9, {0, 1}, {0, 1}, {0, 1}},
      {"three points", {{0, 0}, {1, 0}, {2, 0}}, 9, {0, 2}, {0, 2}, {0, 1, 2}},
      {"coarse staircase", STAIRCASE, 1, {0, 6}, {0, 6}, {0, 6}},
      // In the plane the square of the distance counts: here 0.5, in space 0.707.
      {"between the two measures", STAIRCASE, 0.6, {0, 6}, {0, 5, 6}, {0, 6}},
      {"straight run with a corner", {{0, 0}, {1, 0}, {2, 0}, {2, 1}, {2, 2}}, 0.1, {0, 2, 4}, {0, 2, 4}, {0, 2, 4}},
      {"equal distances: larger u", {{0, 0}, {1, 1}, {3, 1}, {4, 0}}, 0.5, {0, 2, 3}, {0, 1, 2, 3}, {0, 2, 3}},
      {"equal distances: larger v", {{0, 0}, {1, 1}, {1, -1}, {4, 0}}, 0.9, {0, 1, 2, 3}, {0, 1, 2, 3}, {0, 1, 2, 3}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Arr<XYZ> inSpace;
    // The same height for all points leaves the distances as they are in the plane.
    for (UV const& pnt : test.pnts) inSpace.append(XYZ(pnt.u, pnt.v, 5));
    EXPECT_EQ(toVector(simplifyPath(makeArr(test.pnts), test.tolerance)), test.kept2d);
    EXPECT_EQ(toVector(simplifyPath3D(inSpace, test.tolerance)), test.kept3d);
    EXPECT_EQ(toVector(simplifyClosedPath(makeArr(test.pnts), test.tolerance)), test.keptClosed);
    // Closed paths in space have no column of their own: short ones stay whole as in the plane,
    // longer ones give the result of the open path in space.
    EXPECT_EQ(toVector(simplifyClosedPath3D(inSpace, test.tolerance)),
              test.pnts.size() < 4 ? test.keptClosed : test.kept3d);
  }
}

TEST(SimplifyPathTest, RangesRunPastTheEndOfClosedPaths) {
  Arr<UV> const square = makeArr<UV>({{0, 0}, {1, 0}, {2, 0}, {2, 2}, {0, 2}, {0, 1}});
  // The range covers the points 4, 5, 0, 1, 2. Point 0 is farthest from the chord (0, 2) to (2, 0)
  // and is returned as 6, counted on past the six points, while simplifyRange() gives indices
  // within the array.
  EXPECT_EQ(findDominantPoint(square, 4, 2, 0.1), 6);
  EXPECT_EQ(toVector(simplifyRange(square, 4, 2, 0.1)), (std::vector<int>{4, 0, 2}));
}

TEST(SimplifyPathTest, PathsWithoutChordCollapse) {
  Arr<UV> const closed = makeArr<UV>({{1, 1}, {5, 1}, {5, 5}, {1, 1}});
  Arr<XYZ> closedInSpace;
  for (UV const& pnt : closed) closedInSpace.append(XYZ(pnt.u, pnt.v, 0));
  DbgReportCapture const reports;
  EXPECT_EQ(toVector(simplifyPath(closed, 0)), (std::vector<int>{0, 3}));
  // This must come before the call in space, which does report the missing direction.
  EXPECT_EQ(reports.get().size(), 0);
  EXPECT_EQ(toVector(simplifyPath3D(closedInSpace, 0)), (std::vector<int>{0, 3}));
  EXPECT_EQ(reports.count("Can't unitize line direction vector in findDominantPoint()"), 1);
  EXPECT_EQ(toVector(simplifyPath(makeArr<UV>({{1, 1}}), 0)), (std::vector<int>{0, 0}));
  EXPECT_EQ(reports.count("Wrong arguments to findDominantPoint()."), 1);
}

}
