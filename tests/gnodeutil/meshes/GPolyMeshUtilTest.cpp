/*
 * Tests heights sampled over a floor and heights interpolated from triangles. For the first,
 * points of a grid on the floor are matched with ceiling faces, and each result goes to a reporter
 * that can end the search. For the second, a quadtree finds the triangle around a point in plan.
 */
#include "gnodeutil/meshes/GPolyMeshUtil.h"

#include <gtest/gtest.h>

#include <vector>

#include "VHLR/quadtree/GQuadTree.h"
#include "VHLR/quadtree/GQuadTreeTriangle.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/SampleSolids.h"

namespace {

class Recorder : public FaceHitReporter {
 public:
  struct Hit {
    Face const* face;
    int facet;
    XYZ pnt, normal;
  };
  std::vector<Hit> m_hits;
  size_t m_limit = 1000;

  bool reportFaceHit(Face const* face, int facet, double const pnt[3], double const normal[3]) override {
    m_hits.push_back({face, facet, pnt, normal});
    // The hit is stored before the limit is checked, so a limit of 1 records one hit and then
    // stops the search.
    return m_hits.size() < m_limit;
  }
};

std::vector<UV> makeSquare(double lo, double hi) { return {{lo, lo}, {hi, lo}, {hi, hi}, {lo, hi}}; }

// The ceilings start at z = 3 and z = 5. m_faces points into the solids that m_ceilings owns, so
// those must live as long as the faces are used.
class RoomHeightsTest : public testing::Test {
 protected:
  RoomHeightsTest() {
    for (double const z : {3., 5.}) {
      m_ceilings.push_back(makeBoxBetween({0, 0, z}, {4, 4, z + 10}));
      m_faces.append(getFace(*m_ceilings.back(), 0));
    }
  }
  std::vector<Recorder::Hit> find(bool downward, double defaultHeight, size_t limit = 1000) {
    Recorder recorder;
    recorder.m_limit = limit;
    EXPECT_EQ(GPolyMeshUtil::roomHeightsAtGrid(getFace(*m_floor, 0), 1, m_faces, downward, defaultHeight, &recorder),
              ERR_SUCCESS);
    return recorder.m_hits;
  }

  // With a spacing of 1 the grid has points at 1, 2 and 3 both ways, 9 in all.
  Owner<Geometry> m_floor = makeSheet({makeSquare(0.5, 3.5)});
  std::vector<Owner<Geometry>> m_ceilings;
  Arr<Face const*> m_faces;
};

TEST_F(RoomHeightsTest, TheFarthestFaceBeyondTheDefaultCounts) {
  struct Case {
    bool downward;
    double defaultHeight, height;
    int face;
  };
  // Upward from 0 the face at 5 wins, and downward from 6 the one at 3. Upward from 6 both faces
  // lie short of the default, so the height is 6 with a null face and a negative facet.
  for (Case const c : {Case{false, 0, 5, 1}, {true, 6, 3, 0}, {false, 6, 6, -1}}) {
    auto const hits = find(c.downward, c.defaultHeight);
    ASSERT_EQ(hits.size(), 9u);
    for (size_t i = 0; i < hits.size(); ++i) {
      // x runs fastest: hit 5 is at (3, 2).
      EXPECT_TRUE(almostEqual(hits[i].pnt, {double(i % 3 + 1), double(i / 3 + 1), c.height}));
      EXPECT_EQ(hits[i].face, c.face < 0 ? nullptr : m_faces[c.face]);
      EXPECT_EQ(hits[i].facet < 0, c.face < 0);
    }
  }
  EXPECT_EQ(find(false, 0, /*limit=*/1).size(), 1u);
  m_faces.clear();
  for (Recorder::Hit const& hit : find(/*downward=*/true, 2)) {
    EXPECT_EQ(hit.pnt.z, 2);
    EXPECT_TRUE(almostEqual(hit.normal, {0, 0, -1}));
  }
}

TEST_F(RoomHeightsTest, ASpacingBelowTheToleranceIsRefused) {
  DbgReportCapture const reports;
  Recorder recorder;
  EXPECT_EQ(GPolyMeshUtil::roomHeightsAtGrid(getFace(*m_floor, 0), 1e-5, m_faces, false, 0, &recorder),
            ERR_BAD_ARGUMENTS);
  EXPECT_EQ(reports.count("Invalid input for roomHeightsAtGrid."), 1);
}

TEST(BarycentricCoordsTest, PointsTakeTheHeightOfTheirTriangle) {
  double const box[2][3] = {{0, 0, 0}, {4, 4, 0}};
  GQuadTree tree(box, 8, 12, 16, 2, 1e-9, true, -1);
  // On the triangle a, b, c the height is z = x + y, which makes 4 at (3, 1).
  XYZ const a(0, 0, 0), b(4, 0, 4), c(4, 4, 8), d(0, 4, 0);
  EXPECT_TRUE(tree.append(new GQuadTreeTriangle(a, b, c)));
  EXPECT_TRUE(tree.append(new GQuadTreeTriangle(a, d, c)));  // clockwise: never chosen
  XYZ out;
  ASSERT_TRUE(GPolyMeshUtil::evaluateWithProjectiveInterpolant(XYZ(3, 1, 0), &tree, out));
  EXPECT_TRUE(almostEqual(out, {3, 1, 4}));
  EXPECT_FALSE(GPolyMeshUtil::evaluateWithProjectiveInterpolant(XYZ(1, 3, 0), &tree, out));
  // A miss leaves the output as it was.
  EXPECT_TRUE(almostEqual(out, {3, 1, 4}));
}

}
