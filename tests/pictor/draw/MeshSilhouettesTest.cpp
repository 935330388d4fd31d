/*
 * Counts the boundary and silhouette edges that a small folded mesh yields from several view
 * directions. The calculator takes the mesh, the direction and a tolerance, and the iterator then
 * walks its edges, with or without the inner ones.
 */
#include "pictor/draw/MeshSilhouettes.h"

#include <gtest/gtest.h>

namespace {

// A roof over the square 0..2, its ridge along y at x = 1. The two sides have ridge points of their own.
FacetedTopology makeRoof() {
  FacetedTopology mesh;
  // The last ridge point is 0.00001 too high, within the tolerance of 3e-5, so the ridge counts as
  // one inner edge and not as two boundaries.
  double const pnts[][3] = {{0, 0, 0}, {1, 0, 1}, {1, 2, 1}, {0, 2, 0},
                            {2, 0, 0}, {2, 2, 0}, {1, 0, 1}, {1, 2, 1.00001}};
  for (auto const& pnt : pnts) mesh.addPoint(pnt);
  for (auto const& facet : {XYZ(0, 1, 2), XYZ(0, 2, 3), XYZ(4, 5, 6), XYZ(5, 7, 6)}) {
    int const idx[3] = {int(facet.x), int(facet.y), int(facet.z)};
    mesh.addFacet(idx);
  }
  return mesh;
}

TEST(MeshSilhouettesTest, EdgesFollowTheView) {
  FacetedTopology const mesh = makeRoof();
  struct Case {
    XYZ towards;
    bool alsoInner;
    int count, silhouettes;
  };
  // From (1, 0, 0.5) one side faces the viewer and the other does not, which makes the ridge a
  // silhouette. The inner edges are the ridge and two diagonals: 6 + 3 = 9.
  for (Case const& c :
       {Case{{0, 0, 1}, false, 6, 0}, {{1, 0, 0.5}, false, 7, 1}, {{0, 0, 1}, true, 9, 0}, {{0, 0, 0}, false, 6, 0}}) {
    FacetedTopolSilhouettesCalculator const edges(&mesh, ProjectionParallel, c.towards, 3e-5f);
    int count = 0, silhouettes = 0;
    for (FacetedTopolBoundaryOrSilhouetteEdgeIterator it(edges, c.alsoInner); !it.isDone(); it.increment()) {
      XYZ p0, p1;
      EXPECT_TRUE(it.getData(p0, p1));
      ++count;
      if (!it.isSilhouette()) continue;
      ++silhouettes;
      EXPECT_TRUE(almostEqual(p0, {1, 0, 1}) && almostEqual(p1, {1, 2, 1}));
    }
    EXPECT_EQ(count, c.count);
    EXPECT_EQ(silhouettes, c.silhouettes);
  }
}

}
