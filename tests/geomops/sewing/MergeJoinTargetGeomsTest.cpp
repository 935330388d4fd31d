/*
 * Joins the tops of two bars where their centre lines meet and looks at the sorted areas of the
 * active faces that result. A bar that runs into another is cut back to its side, one at a corner
 * is lengthened to fill it, and tops at the same height become a single face. The join line starts
 * at the meeting point, and its direction decides which piece of a divided bar is kept.
 */
#include "geomops/sewing/MergeJoinTargetGeoms.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/FaceIter.h"

namespace {

// A box of width 1 about a line on z = 0.
struct Bar {
  Bar(XYZ const& start, XYZ const& end, double height) : m_line(start, end) {
    XYZ const dir = (end - start) * (1 / vecDist(start, end));
    // Half the width, square to the line. This works for lines along x or y that run towards
    // larger values; the slanted wall below therefore gets its corners one by one.
    XYZ const half(std::abs(dir.y) / 2, std::abs(dir.x) / 2, 0);
    m_geom = makeBoxBetween(start - half, end + half + XYZ(0, 0, height));
    m_top.insert(getFace(*m_geom, 1));
  }

  GLine m_line;
  Owner<Geometry> m_geom;
  crs::Set<Face const*> m_top;
};

}

static std::vector<double> getAreas(Geometry& geom) {
  std::vector<double> areas;
  for (ActiveFaceIter it(&geom); !it.isDone(); it.increment())
    areas.push_back(it.data()->computeArea(/*allowNegative=*/false));
  std::sort(areas.begin(), areas.end());
  return areas;
}

TEST(MergeJoinTargetGeoms, joinsBarsAtTsAndCorners) {
  struct Case {
    char const* name;
    XYZ start, end;  // of the second bar
    double height;
    WhichEnd end1;
    std::vector<double> areas;
  };
  // In the T the first bar loses the half width of the second: 10 - 0.5 = 9.5. At the corner the
  // second also grows by 0.5 to 8.5. With equal heights both tops unite to 9.5 + 8.5 = 18.
  for (Case const& c : {Case{"T", {10, -5, 0}, {10, 5, 0}, 1, NOT_AN_ENDPOINT, {9.5, 10}},
                        Case{"corner", {10, 0, 0}, {10, 8, 0}, 1, START_OF_EDGE, {8.5, 9.5}},
                        Case{"level corner", {10, 0, 0}, {10, 8, 0}, 0.5, START_OF_EDGE, {18}},
                        Case{"in line", {10, 0, 0}, {16, 0, 0}, 1, START_OF_EDGE, {6, 10}}}) {
    SCOPED_TRACE(c.name);
    Bar const first({0, 0, 0}, {10, 0, 0}, 0.5), second(c.start, c.end, c.height);
    GLine const joinLine(XYZ(10, 0, 0), XYZ(13, 3, 0));
    Geometry result{TessEpsCntrl()};
    ASSERT_EQ(mergeJoinTargetGeoms(first.m_geom.get(), first.m_top, &first.m_line, END_OF_EDGE, second.m_geom.get(),
                                   second.m_top, &second.m_line, c.end1, &joinLine, START_OF_EDGE, &result),
              ERR_SUCCESS);
    std::vector<double> const areas = getAreas(result);
    ASSERT_EQ(areas.size(), c.areas.size());
    for (size_t i = 0; i < areas.size(); ++i) EXPECT_NEAR(areas[i], c.areas[i], 1e-6);
  }
}

// Past a slanted wall, a corner of the extended bar sticks out.
TEST(MergeJoinTargetGeoms, keepsThePieceOnTheSideOfTheJoinCurve) {
  Owner<Geometry> const wall = makePolyhedron(
      {{7.5, -5, 0}, {8.5, -5, 0}, {12.5, 5, 0}, {11.5, 5, 0}, {7.5, -5, 1}, {8.5, -5, 1}, {12.5, 5, 1}, {11.5, 5, 1}},
      {{{0, 3, 2, 1}}, {{4, 5, 6, 7}}, {{0, 1, 5, 4}}, {{1, 2, 6, 5}}, {{2, 3, 7, 6}}, {{3, 0, 4, 7}}});
  crs::Set<Face const*> wallTop;
  wallTop.insert(getFace(*wall, 1));
  GLine const wallLine(XYZ(8, -5, 0), XYZ(12, 5, 0));
  Bar const bar({0, 0, 0}, {10, 0, 0}, 0.5);
  for (double const side : {-1.0, 1.0}) {
    GLine const joinLine(XYZ(10, 0, 0), XYZ(10 + side, 0, 0));
    Geometry result{TessEpsCntrl()};
    ASSERT_EQ(mergeJoinTargetGeoms(bar.m_geom.get(), bar.m_top, &bar.m_line, END_OF_EDGE, wall.get(), wallTop,
                                   &wallLine, NOT_AN_ENDPOINT, &joinLine, START_OF_EDGE, &result),
              ERR_SUCCESS);
    std::vector<double> const areas = getAreas(result);
    ASSERT_EQ(areas.size(), 2u);
    // The wall's near side is x = 9.5 + 0.4y, which leaves 9.5 on average over the bar's width.
    // The far side x = 10.5 + 0.4y meets the bar's side y = -0.5 at x = 10.3, and only a small
    // triangle of the lengthened bar lies beyond it.
    EXPECT_NEAR(areas[0], side < 0 ? 9.5 : 0.0215, 1e-4);
    EXPECT_NEAR(areas[1], 10, 1e-6);
  }
}
