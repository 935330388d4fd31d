/*
 * Checks how hatch patterns become lines on a face. trimLineSystem cuts one family of parallel
 * lines to the face in its parameter plane, while convertModelFillingToLines turns a placed
 * pattern into nodes. The fixture's draw puts a single grid on a face and sums up what comes back,
 * so the cases compare a count and a total length.
 */
#include "pictor/draw/FillingLines.h"

#include <gtest/gtest.h>

#include <numbers>

#include "basalt/Planar.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleSolids.h"

namespace {

std::vector<UV> makeRectangle(double u0, double v0, double u1, double v1) {
  return {{u0, v0}, {u1, v0}, {u1, v1}, {u0, v1}};
}

TEST(TrimLineSystemTest, LinesAreCutToTheClosedFace) {
  std::vector<UV> hole = makeRectangle(1, 1, 3, 2.5);
  // The outer loop runs counterclockwise, so the hole has to run the other way round.
  std::reverse(hole.begin(), hole.end());
  Owner<Geometry> const sheet = makeSheet({makeRectangle(0, 0, 4, 3), hole});
  // These vectors lead from one line to the next, and the lines run at right angles to them: (0,
  // 1) gives lines at v = 0, 1, 2 and 3.
  double const origin[2] = {0, 0}, along[2] = {0, 1}, across[2] = {2, 0};
  Arr<double[2]> found;
  ASSERT_TRUE(trimLineSystem(origin, along, getFace(*sheet, 0), &found, false, nullptr, 1e-9));
  // Two of the lines run along the border, one along a side of the hole.
  double const expected[][2] = {{0, 0}, {4, 0}, {0, 1}, {4, 1}, {0, 2}, {1, 2}, {3, 2}, {4, 2}, {0, 3}, {4, 3}};
  ASSERT_EQ(found.size(), int(std::size(expected)));
  for (int i = 0; i < found.size(); ++i) EXPECT_TRUE(vecAlmostEqual2d(found[i], expected[i])) << i;

  // The line at u = 2 is split by the hole into 0 to 1 and 2.5 to 3. The second piece is 0.5 long
  // and falls below the limit of 0.6. Each piece that is left takes two entries.
  ASSERT_TRUE(trimLineSystem(origin, across, getFace(*sheet, 0), &found, false, nullptr, 0.6));
  EXPECT_EQ(found.size(), 2 * 3);  // the piece above the hole is too short
}

class FillingLinesTest : public testing::Test {
 protected:
  // The number of lines and their length, all families together.
  std::pair<int, double> draw(Face* face, FillGrid const& grid, uint32_t flags = GFilling::ModelPattern) {
    FillPattern pattern;
    pattern.m_grids.append(grid);
    GFilling* filling = face->getFillingForWrite();
    filling->setFlags(flags);
    EXPECT_EQ(filling->placeFaceHatching(m_origin, m_dir, 1, false, &pattern, ElementId(3), 0, false), ERR_SUCCESS);
    Arr<OwnerArr<GNode>> families;
    EXPECT_EQ(convertModelFillingToLines(*filling, 1e-4, m_paperToModel, families), ERR_SUCCESS);
    EXPECT_EQ(families.size(), 1);
    double length = 0;
    for (int i = 0; i < families[0].size(); ++i) {
      GNode const* node = families[0][i];
      // A curve node is taken for a GLine and any other node for a polyline, so the helper suits
      // patterns that yield just these two.
      if (node->getGNodeType() == GNT_CURVE) {
        length += static_cast<GLine const*>(node)->approxLength();
        continue;
      }
      Arr<double[3]> const& pnts = static_cast<GPolyLine const*>(node)->getCoords();
      for (int k = 0; k + 1 < pnts.size(); ++k) length += vecDist(pnts[k], pnts[k + 1]);
    }
    return {families[0].size(), length};
  }

  XYZ m_origin, m_dir = {1, 0, 0};
  Trf m_paperToModel;
};

TEST_F(FillingLinesTest, PatternsLieInThePlaneOfTheFace) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle(0, 0, 4, 3)});
  m_paperToModel.m[0][0] = m_paperToModel.m[1][1] = m_paperToModel.m[2][2] = 2;
  double const angle = std::numbers::pi / 2;
  struct Case {
    char const* name;
    FillGrid grid;
    uint32_t flags;
    int count;
    double length;
  };
  // The first line lies half a step inside the border, so none runs along an edge: 0.5, 1.5 and
  // 2.5 give three lines of length 4. The model patterns ignore the paper's scale of 2, whereas
  // the drafting pattern doubles its offset of 0.25 and its spacing of 0.5 to reach the same
  // lines.
  for (Case const& c : {
           Case{"along", {0, {0, 0.5}, 1, 0, {}}, GFilling::ModelPattern, 3, 12},
           {"across", {angle, {0.5, 0}, 1, 0, {}}, GFilling::ModelPattern, 4, 12},
           {"drafting, twice as large", {0, {0, 0.25}, 0.5, 0, {}}, 0, 3, 12},
       }) {
    auto const [count, length] = draw(getFace(*sheet, 0), c.grid, c.flags);
    EXPECT_EQ(count, c.count) << c.name;
    EXPECT_NEAR(length, c.length, 1e-9) << c.name;
  }

  // Each line starts its dashes 0.5 further on than the one before, and the dashes repeat after 2.
  FillGrid dashed{0, {0, 0.5}, 1, 0.5, {}};
  dashed.dashes.append(1);
  dashed.dashes.append(1);
  // 0-1 2-3, then 0.5-1.5 2.5-3.5, then 1-2 3-4.
  auto const [count, length] = draw(getFace(*sheet, 0), dashed);
  EXPECT_EQ(count, 6);
  EXPECT_NEAR(length, 6, 1e-9);
}

TEST_F(FillingLinesTest, PatternsWrapCylinders) {
  Owner<Geometry> const cylinder = makeCylinder(2, 3);
  m_origin = {2, 0, 0};
  m_dir = {0, 0, 1};
  // The quarter turn lays the lines around the axis, at heights 0.5, 1.5 and 2.5. Half a turn at
  // radius 2 is 2 * pi long, as the face covers half of the cylinder. Chords are a little shorter
  // than the arc, hence the wider tolerance.
  auto const [count, length] = draw(getFace(*cylinder, 0), {std::numbers::pi / 2, {0.5, 0}, 1, 0, {}});
  EXPECT_EQ(count, 3);
  EXPECT_NEAR(length, 3 * 2 * std::numbers::pi, 0.01);
}

TEST_F(FillingLinesTest, WithoutFamiliesThereIsNothingToDraw) {
  Owner<Geometry> const sheet = makeSheet({makeRectangle(0, 0, 4, 3)});
  Arr<OwnerArr<GNode>> families;
  // A filling without a pattern is an error, not a success with an empty result.
  EXPECT_EQ(convertModelFillingToLines(*getFace(*sheet, 0)->getFillingForWrite(), 1e-4, Trf(), families), ERR_FAILURE);
}

}
