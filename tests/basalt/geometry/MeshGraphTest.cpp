/*
 * Builds small graphs of triangles with addFace and asks the edges which faces they know. Both
 * directions between two vertices lead to one shared MeshEdge. It takes two faces, so a third is
 * refused there yet still recorded at its free edges. A triangle with a repeated vertex leaves no
 * trace in the graph.
 */
#include "basalt/geometry/MeshGraph.h"

#include <gtest/gtest.h>

namespace {

using Access = MeshGraphFaceAccessor;

TEST(MeshGraph, knowsTheFacesAtAnEdge) {
  MeshGraph g;
  EXPECT_EQ(MeshGraphUtil::addFace(g, 0, 1, 2, 10), ERR_SUCCESS);
  EXPECT_EQ(MeshGraphUtil::addFace(g, 2, 1, 3, 11), ERR_SUCCESS);
  EXPECT_EQ(g.at(1).at(2), g.at(2).at(1));
  MeshEdge const& shared = *g.at(1).at(2);
  EXPECT_FALSE(Access::isBoundary(shared));
  EXPECT_TRUE(Access::isBoundary(*g.at(0).at(1)));
  int slot = -1;
  ASSERT_TRUE(Access::isFaceIdOnEdge(shared, 11, &slot));
  EXPECT_EQ(Access::getThirdVertex(shared, slot), 3);

  // A third face at the edge is known only beside it.
  EXPECT_EQ(MeshGraphUtil::addFace(g, 1, 2, 4, 12), ERR_FAILURE);
  EXPECT_FALSE(Access::isFaceIdOnEdge(shared, 12));
  EXPECT_TRUE(Access::isFaceIdOnEdge(*g.at(4).at(2), 12));
  EXPECT_EQ(MeshGraphUtil::addFace(g, 5, 5, 6, 13), ERR_BAD_ARGUMENTS);
  EXPECT_EQ(g.count(5), 0u);
}

TEST(MeshGraph, removesOneOfTwoEqualTriangles) {
  MeshGraph g;
  EXPECT_EQ(MeshGraphUtil::addFace(g, 0, 1, 2, 10), ERR_SUCCESS);
  EXPECT_EQ(MeshGraphUtil::addFace(g, 1, 0, 2, 11), ERR_SUCCESS);
  // Rotating 0, 1, 2 gives 2, 0, 1, so the order fits face 10; face 11 runs the other way round
  // and must stay.
  MeshGraphUtil::removeEdgeFace(g, 2, 0, 1);
  for (auto const& [vertex, neighbours] : g) {
    for (auto const& [neighbour, edge] : neighbours) {
      EXPECT_FALSE(Access::isFaceIdOnEdge(*edge, 10));
      EXPECT_TRUE(Access::isFaceIdOnEdge(*edge, 11));
    }
  }
  MeshGraphUtil::removeEdgeFace(g, 7, 8, 9);
  EXPECT_EQ(g.size(), 3u);
}

}
