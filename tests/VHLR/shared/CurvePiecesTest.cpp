/*
 * Tests helpers that work on pieces of curves and meshes: splitting a curve at a relative
 * parameter, collecting the facets at each edge of a mesh, and counting the faces at an edge that
 * look away from the viewer. The tests are independent of each other and use small shapes whose
 * results can be counted by hand.
 */
#include <gtest/gtest.h>

#include "VHLR/shared/CurvePoints.h"
#include "VHLR/shared/FacingViewer.h"
#include "VHLR/shared/PolyMeshEdgeMap.h"
#include "VHLR/shared/SplitAtRelativeParam.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/GPolyMesh.h"
#include "pictor/nodes/brep/LoopEdges.h"
#include "topology/SampleSolids.h"

namespace {

TEST(SplitAtRelativeParamTest, PartsTakeThePlaceOfTheWhole) {
  struct Case {
    double r;
    int first, second;
  };
  // The counts add up to 5 each time: the three points, and the cut as the end of one part and the
  // start of the other. This holds too where the cut meets the middle point, at 0.5, or the start,
  // at 0, where the first part has no length.
  for (Case const c : {Case{0.25, 2, 3}, {0.5, 3, 2}, {0, 2, 3}}) {
    Arr<XYZ> pnts;
    for (int i = 0; i < 3; ++i) pnts.append({double(i), 0, 0});
    GGroup group;
    auto* polyline = new GPolyLine(5);
    polyline->setCoord(pnts);
    group.attachSubNode(polyline);
    GPolyLine *first = nullptr, *second = nullptr;
    ASSERT_EQ(splitGPolyLineAtRelativeParam(polyline, c.r, &group, &first, &second), ERR_SUCCESS);
    EXPECT_EQ(group.numSubNodes(), 2);
    EXPECT_EQ(group.getSubNode(1), second);
    EXPECT_EQ(first->getTag(), 5);
    EXPECT_EQ(first->getNumCoords(), c.first);
    EXPECT_EQ(second->getNumCoords(), c.second);
    EXPECT_TRUE(vecAlmostEqual(second->getCoord(0), XYZ(2 * c.r, 0, 0)));
  }
  GCurve *first = nullptr, *second = nullptr;
  // No group is passed that could take the parts, so the caller has to own them.
  ASSERT_EQ(splitGCurveAtRelativeParam(new GLine(XYZ(0, 0, 0), XYZ(8, 0, 0)), 0.25, nullptr, &first, &second),
            ERR_SUCCESS);
  Owner<GCurve> const ownFirst(first), ownSecond(second);
  EXPECT_DOUBLE_EQ(first->approxLength(), 2);
  EXPECT_DOUBLE_EQ(second->approxLength(), 6);
}

TEST(PolyMeshEdgeMapTest, InnerEdgesHaveTwoFacets) {
  GPolyMesh mesh;
  FacetedTopology& topology = *mesh.getFacetedTopologyForWrite();
  for (XYZ const& pnt : {XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(1, 1, 0), XYZ(0, 1, 0)}) topology.addPoint(pnt);
  // Two triangles make up a square, and the third facet has no extent and must add nothing: 2 * 3
  // = 6 entries. The diagonal is found twice under {0, 2}, though the triangles run along it in
  // opposite directions.
  int const facets[3][3] = {{0, 1, 2}, {2, 3, 0}, {0, 0, 0}};
  for (auto const& facet : facets) topology.addFacet(facet);
  PolyMeshEdgeMap map;
  buildPolyMeshEdgeMap(map, mesh);
  EXPECT_EQ(map.m_facets.size(), 6u);
  EXPECT_EQ(map.m_facets.count({0, 2}), 2u);
  EXPECT_EQ(map.m_facets.count({0, 3}), 1u);
}

// Seen along (1, 1, 1) the three faces around the far corner of a box look to the viewer, the others away. Two-sided ones
// never do, but the outline stays.
TEST(FacingViewerTest, OutlinesOfABoxSeparateFrontAndBack) {
  XYZ right(-1, 1, 0), up(-1, -1, 2), towards(1, 1, 1);
  for (XYZ* axis : {&right, &up, &towards}) ASSERT_EQ(axis->unit(), ERR_SUCCESS);
  Trf const viewToModel(right, up, towards, XYZ());
  for (bool const isTwoSided : {false, true}) {
    Owner<Geometry> const box = makeBox();
    // Neighbouring faces share their edges, so the set reduces 6 * 4 visits to 12 edges.
    std::set<GEdge const*> edges;
    for (int i = 0; i < box->m_faces.size(); ++i) {
      getFace(*box, i)->setFlag(GF_TWO_SIDED, isTwoSided);
      for (GEdge const* edge : LoopEdges(*box->m_faces[i]->getFirstGLoop())) edges.insert(edge);
    }
    int counts[3] = {0, 0, 0};
    // The index is the number of faces at the edge that look away: 0 for the three edges at the
    // near corner, 1 for the six of the outline, 2 for the three at the far corner. With two-sided
    // faces the last three move to 0.
    for (GEdge const* edge : edges)
      ++counts[countFacesNotFacingViewerAtEdgeParam(edge, Trf(), viewToModel, 0.5, false)];
    EXPECT_EQ(counts[0], isTwoSided ? 6 : 3);
    EXPECT_EQ(counts[1], 6);
    EXPECT_EQ(counts[2], isTwoSided ? 0 : 3);
  }
}

}
