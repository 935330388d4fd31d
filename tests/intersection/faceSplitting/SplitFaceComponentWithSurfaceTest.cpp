/*
 * Cuts faces made of several separate components with a plane and checks which parts end up in
 * which piece. With nearestOnly, the cut closest to a given point decides which component is
 * split, and other components that the plane crosses are dropped. The second test covers the check
 * whether two points on a face's loop are the same place topologically, at a vertex or along one
 * edge.
 */
#include "intersection/faceSplitting/SplitFaceComponentWithSurface.h"

#include <gtest/gtest.h>

#include "surfaces/analytic/Plane.h"
#include "topology/BodyMeasures.h"
#include "topology/SampleSolids.h"

namespace {

TEST(SplitFaceComponentWithSurfaceTest, FarComponentsAreRemoved) {
  std::vector<UV> const square = makeRectangle({0, 0}, {4, 4}), farSquare = makeRectangle({6, 0}, {8, 4});
  std::vector<UV> const hole = makeHole({1, 1}, {2, 1.5}), farHole = makeHole({6.5, 3}, {7, 3.5});
  struct {
    std::vector<std::vector<UV>> polygons;
    bool nearestOnly;
    Err err;
    double areas[2];
    // In the first case y = 2 halves the 4 by 4 square into 8 and 8, and the hole takes 0.5 from
    // the lower half. The pieces have 4 + 4 and 4 edges and share the cut, which gives 11. Without
    // nearestOnly the far square adds 4 and 3.75 and another 11 edges. In the third case the far
    // rectangle lies wholly above the plane, so it stays and adds its area of 2 to the upper
    // piece.
    int numEdges;
  } const cases[] = {
      {{square, hole, farSquare, farHole}, true, ERR_SUCCESS, {7.5, 8}, 11},
      {{farSquare, farHole, square, hole}, false, ERR_SUCCESS, {11.5, 11.75}, 22},
      {{square, hole, makeRectangle({6, 3}, {8, 4})}, true, ERR_SUCCESS, {7.5, 10}, 15},  // only one is cut
      // The nearest cut goes from the boundary to a hole, or across the mouth of one.
      {{square, makeHole({1, 1}, {3, 3})}, true, ERR_FAILURE, {12, 0}, 8},
      {{makeRectangle({-9, -9}, {9, 9}), {{0, 1}, {0, 3}, {3, 3}, {3, 2.5}, {1, 2.5}, {1, 1.5}, {3, 1.5}, {3, 1}}},
       true,
       ERR_FAILURE,
       {320, 0},
       12},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<Geometry> const sheet = makeSheet(test.polygons);
    Face* const face = getFace(*sheet, 0);
    bool const isAcrossMouth = &test - cases == 4;
    Plane const plane = isAcrossMouth ? Plane(XYZ(1, 0, 0), XYZ(2, 0, 0)) : Plane(XYZ(0, 1, 0), XYZ(0, 2, 0));
    // The original face stays the first piece. After a failure the second is still null and the
    // face keeps its area and edges.
    Face* pieces[2] = {face, nullptr};
    ASSERT_EQ(splitFaceComponentWithSurface(sheet.get(), face, plane, pieces, test.nearestOnly, XYZ(2, 2, 3)),
              test.err);
    EXPECT_EQ(pieces[0], face);
    for (int i : {0, 1}) EXPECT_NEAR(pieces[i] ? pieces[i]->computeArea(true) : 0, test.areas[i], 1e-9);
    EXPECT_EQ(countActiveEdges(*sheet), test.numEdges);
  }
}

TEST(SplitFaceComponentWithSurfaceTest, NeighboursMeetAtOneVertex) {
  Owner<Geometry> const box = makeBox();
  for (int i = 0; i < 6; ++i) {
    Face const* const face = getFace(*box, i);
    Edge const *const edge = face->getFirstLoop()->first(), *const next = edge->next(face);
    struct {
      Edge const* edge2;
      double t1, t2;  // along the loop
      // Two points on the same edge are equivalent even at opposite ends. On neighbours it takes
      // the end of one and the start of the next, and opposite edges share no vertex.
      bool isEquivalent;
    } const cases[] = {
        {edge, 0, 1, true},
        {next, 1, 0, true},
        {next, 0, 0, false},
        {next, 1, 1, false},
        {next, 0.5, 0, false},
        {next, 1, 0.5, false},
        {next->next(face), 1, 0, false},
    };
    for (auto const& test : cases) {
      UV uv1, uv2;
      ASSERT_EQ(edge->evalUVAlongFaceLoop(test.t1, edge->getSide(face), uv1), ERR_SUCCESS);
      ASSERT_EQ(test.edge2->evalUVAlongFaceLoop(test.t2, test.edge2->getSide(face), uv2), ERR_SUCCESS);
      for (bool const swapped : {false, true}) {
        // Starts with the wrong answer, so a call that leaves the result unset fails the test.
        bool result = !test.isEquivalent;
        if (swapped) {
          isTopologicallyEquivalent(face, test.edge2, uv2, edge, uv1, 1e-6, &result);
        } else {
          isTopologicallyEquivalent(face, edge, uv1, test.edge2, uv2, 1e-6, &result);
        }
        EXPECT_EQ(result, test.isEquivalent) << i << ' ' << &test - cases;
      }
    }
  }
}

}
