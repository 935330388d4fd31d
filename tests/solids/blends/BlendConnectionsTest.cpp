// How the vertices of two profiles are put into the order of the side faces.
#include <gtest/gtest.h>

#include "MakeArr.h"
#include "pictor/curves/analytic/GLine.h"
#include "solids/blends/BlendSection.h"
#include "solids/blends/CurveBlender.h"
#include "solids/blends/OrderVertexPairs.h"
#include "solids/blends/VertexMapping.h"
#include "topology/SampleProfiles.h"

namespace {

using Pairs = crs::Set<VertexPair>;
using Lists = std::vector<std::vector<int>>;

std::vector<int> toVector(Arr<int> const& list) { return {list.begin(), list.end()}; }

TEST(BlendConnectionsTest, StretchesOfVerticesAreSortedAlongTheProfile) {
  // A start of -1 leaves the choice to the function, which begins after the gap: of {0, 3} on a
  // closed profile of 4, vertex 3 comes first because 0 follows it. When the whole ring is listed
  // there is no gap, and the given start decides, as in {1, 2, 0}. Repeated indices and a start
  // outside the profile are refused with an empty result.
  struct {
    std::vector<int> indices;
    int numVerts;
    bool isClosed;
    int start;
    Err err;
    std::vector<int> sorted;
  } const cases[] = {
      {{0, 3}, 4, true, -1, ERR_SUCCESS, {3, 0}},        {{2, 0, 1}, 3, true, 1, ERR_SUCCESS, {1, 2, 0}},
      {{2, 0, 1}, 4, false, -1, ERR_SUCCESS, {0, 1, 2}}, {{2, 0, 2}, 4, true, -1, ERR_BAD_ARGUMENTS, {}},
      {{0, 1}, 4, true, 4, ERR_BAD_ARGUMENTS, {}},
  };
  for (auto const& test : cases) {
    Arr<int> sorted;
    EXPECT_EQ(sortVertexIndices(makeArr(test.indices), test.numVerts, test.isClosed, &sorted, test.start), test.err);
    EXPECT_EQ(toVector(sorted), test.sorted);
  }
}

// The vertices lie on the parabola y = x * x, so a chain of n curves has n + 1 vertices and no two
// of its lines are parallel.
Owner<CurveLoop> makeChain(int numCurves, double z) {
  Owner<CurveLoop> chain(new CurveLoop(/*open=*/true));
  for (int i = 0; i < numCurves; ++i) chain->append(new GLine(XYZ(i, i * i, z), XYZ(i + 1, (i + 1) * (i + 1), z)));
  return chain;
}

// Each list starts where the one before it ended, also around the last vertex.
TEST(BlendConnectionsTest, ConnectionsGoAroundTheBlend) {
  auto const square = makePolygonLoop({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}}),
             triangle = makePolygonLoop({{0, 0, 1}, {1, 0, 1}, {0, 1, 1}});
  XYZ const apex(0, 0, 2);
  BlendSection const four(square.get(), nullptr), three(triangle.get(), nullptr),
      point = BlendSection::createPoint(apex);
  // List i holds the top vertices joined to bottom vertex i. In "one to all" vertex 0 is joined to
  // the whole square, so its list shows no gap to start after. It begins at 2, where the list of
  // bottom vertex 2 ended, and runs 2, 3, 0, 1. Points need no pairs.
  struct {
    char const* name;
    BlendSection const *bottom, *top;
    Pairs pairs;
    Lists lists;
  } const cases[] = {
      {"to fewer", &four, &three, {{0, 0}, {1, 1}, {2, 2}, {3, 2}}, {{0}, {1}, {2}, {2}}},
      {"to more", &three, &four, {{0, 0}, {0, 3}, {1, 1}, {2, 2}}, {{3, 0}, {1}, {2}}},
      {"one to all", &three, &four, {{0, 0}, {0, 1}, {0, 2}, {0, 3}, {1, 2}, {2, 2}}, {{2, 3, 0, 1}, {2}, {2}}},
      {"to a point", &three, &point, {}, {{0}, {0}, {0}}},
      {"from a point", &point, &three, {}, {{0, 1, 2}}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Arr<Arr<int>> ordered;
    ASSERT_EQ(extractOrderedVertexPairs(&test.pairs, test.bottom, test.top, &ordered), ERR_SUCCESS);
    Lists found;
    for (Arr<int> const& list : ordered) found.push_back(toVector(list));
    EXPECT_EQ(found, test.lists);
  }

  Arr<Arr<int>> ordered;
  ASSERT_EQ(extractOrderedVertexPairs(&cases[0].pairs, &four, &three, &ordered), ERR_SUCCESS);
  CurveBlender const blender(&four, &three, ordered);
  EXPECT_EQ(blender.getNumFaces(), 4);
  GCurve const *bottom, *top;
  // Bottom vertices 2 and 3 both go to top vertex 2, so face 2 is a triangle without a top curve.
  // Face 3 then takes top curve 2, which leads back to vertex 0.
  ASSERT_EQ(blender.getCurvesForFace(2, &bottom, &top), ERR_SUCCESS);
  EXPECT_EQ(bottom, four.getCurve(2));
  EXPECT_EQ(top, nullptr);
  ASSERT_EQ(blender.getCurvesForFace(3, &bottom, &top), ERR_SUCCESS);
  EXPECT_EQ(bottom, four.getCurve(3));
  EXPECT_EQ(top, three.getCurve(2));
  EXPECT_EQ(blender.getCurvesForFace(4, &bottom, &top), ERR_BAD_ARGUMENTS);
}

TEST(BlendConnectionsTest, OpenProfilesAreJoinedFromTheirStarts) {
  auto const chain2 = makeChain(2, 0), chain4 = makeChain(4, 1);
  BlendSection const two(chain2.get(), nullptr), four(chain4.get(), nullptr);
  Pairs pairs;
  ASSERT_EQ(createDefaultVertexMappingForBlendSections(&two, &four, &pairs), ERR_SUCCESS);
  // Vertices are paired by index until the shorter chain runs out. Its last vertex then takes the
  // rest of the longer one, which makes two faces with four sides and two triangles.
  EXPECT_EQ(pairs, (Pairs{{0, 0}, {1, 1}, {2, 2}, {2, 3}, {2, 4}}));
  Arr<Arr<int>> ordered;
  ASSERT_EQ(extractOrderedVertexPairs(&pairs, &two, &four, &ordered), ERR_SUCCESS);
  EXPECT_EQ(CurveBlender(&two, &four, ordered).getNumFaces(), 4);
  XYZ end;
  ASSERT_EQ(two.getVertex(2, end), ERR_SUCCESS);
  EXPECT_EQ(end, XYZ(2, 4, 0));
  EXPECT_EQ(two.getVertex(3, end), ERR_BAD_ARGUMENTS);
}

}
