/*
 * Checks that getGeometry turns a grid into faces on a plane, one for each region, with
 * neighbouring faces joined at common edges. The face tags come from the generator by way of the
 * region id, so a second call on the same geometry must replace the faces and still give the same
 * tags. The planes include a tilted one and a left-handed one, as neither may turn the faces over.
 */
#include <gtest/gtest.h>

#include "history/LocalGeomGenerator.h"
#include "regions/grid/RectangularGrid.h"
#include "regions/grid/SampleGrid.h"
#include "surfaces/analytic/Plane.h"
#include "topology/SampleSolids.h"

// Three regions: the left one is divided at half its height, where the third one's side is cut in two.
TEST(GridGeometryTest, regionsBecomeFacesThatShareEdges) {
  using enum RectangularGridSegmentOrientation::Enum;
  RectangularGrid grid;
  ASSERT_EQ(ERR_SUCCESS, grid.splitRegion(0, 0.4, Vertical, nullptr, nullptr));
  ASSERT_EQ(ERR_SUCCESS, grid.splitRegion(0, 0.5, Horizontal, nullptr, nullptr));
  crs::Map<int, ElementId> styles;
  styles[1] = ElementId(7);
  XYZ const x(1, 0, 0), y(0, 1, 0), z(0, 0, 1), origin(3, 4, 5);
  for (Plane const& plane : {Plane(), Plane(XYZ(1, 2, 3), origin), Plane(x, y, -z, origin)}) {
    // Declared before the geometry, which is given its address, so that it is destroyed after it.
    LocalGeomGenerator generator;
    Owner<Geometry> const geom(new Geometry(TessEpsCntrl()));
    geom->setCurGeomGenerator(&generator);
    ASSERT_EQ(ERR_SUCCESS, grid.getGeometry(plane, styles, geom.get()));
    ASSERT_EQ(ERR_SUCCESS, grid.getGeometry(plane, styles, geom.get()));  // in place of the first
    ASSERT_EQ(3, geom->m_faces.size());
    Arr<Edge*> edges;
    geom->getAllEdges(&edges);
    // One edge per segment, not one per side of a face: two halves of the line at 0.4 and the line
    // at 0.5 serve two faces each, which makes the three shared ones.
    EXPECT_EQ(10, edges.size());
    int numShared = 0;
    for (Edge const* edge : edges) numShared += edge->getFace(1) != nullptr;
    EXPECT_EQ(3, numShared);
    for (int i = 0; i < 3; ++i) {
      Face const* const face = getFace(*geom, i);
      int const regionId = grid.getRegions()[i].getId();
      FaceHist const hist(27, regionId, -1);
      EXPECT_EQ(generator.getFaceId(hist), face->getTag());
      EXPECT_EQ(regionId == 1 ? 7 : -1, face->getRenderStyleId());
      EXPECT_EQ(regionId == 1 ? 5 : 4, getBoundary(face).size());
      EXPECT_TRUE(face->validate(TessEpsCntrl(), nullptr));
      // Region 1 measures 0.6 by 1, the others 0.4 by 0.5. With negative areas allowed, a face
      // that is turned over fails here.
      EXPECT_NEAR(regionId == 1 ? 0.6 : 0.2, face->computeArea(/*allowNegative=*/true), 1e-9);
    }
  }
  EXPECT_EQ(ERR_FAILURE, grid.getGeometry(Plane(), styles, nullptr));

  using S = SampleGrid;
  Geometry geom{TessEpsCntrl()};
  // Segment 1 occurs twice in the boundary of the one region.
  RectangularGrid const twice =
      S::make({{S::V, 0, 0, -1}, {S::H, 0, 0, -1}, {S::V, 1, 0, -1}, {S::H, 1, 0, -1}}, {{0, 1, 2, 1, 3}});
  EXPECT_EQ(ERR_FAILURE, twice.getGeometry(Plane(), styles, &geom));
}
