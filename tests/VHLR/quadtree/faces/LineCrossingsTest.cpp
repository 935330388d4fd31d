/*
 * Checks where lines cross faces, meshes, surfaces and planes. A crossing is a parameter over the
 * whole polyline, not over one segment: a hit at t on segment s of n points gives (s - 1 + t) / (n
 * - 1). findCrossings looks at one face at a time and adds to the array it is given, so the tests
 * can gather the hits of a whole body and see that shared edges are neither missed nor counted
 * wrongly.
 */
#include <gtest/gtest.h>

#include "VHLR/quadtree/SampleView.h"
#include "VHLR/quadtree/faces/SurfaceHits.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "topology/SampleSolids.h"

namespace {

// Hits are compared index by index, so their order counts. The size is asserted first because the
// loop reads expected[i].
void expectParams(Arr<double> const& params, std::vector<double> const& expected) {
  ASSERT_EQ(params.size(), int(expected.size()));
  for (int i = 0; i < params.size(); ++i) EXPECT_NEAR(params[i], expected[i], 1e-9) << i;
}

// A frame of 4 x 4 at height 10 in the view.
TEST(LineCrossingsTest, LinesPassThroughFaces) {
  SampleView const view;
  GRep rep;
  Trf trf;
  trf.t[2] = 10;
  Owner<GInstanceVHLR> const record = makeSampleInstance(view, rep, SiftModelDefault, trf);
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 3})});
  Owner<FaceFaceVHLR> const face = createFaceFaceVHLR(record.get(), record.get(), getFace(*sheet, 0), sheet.get());
  // The face lies at z = 10, so a line from 9 to 13 meets it at t = 0.25; on segment 2 of 3 points
  // that is (1 + 0.25) / 2 = 0.625. A hit at the very start or end of the polyline doesn't count,
  // but one at the end of an inner segment does. The line of length 1e-5 reports its end before
  // its start: (1 + 1) / 3, then (1 + 0) / 3.
  struct {
    XYZ start, end;
    int segment, numPnts;
    std::vector<double> params;
  } const cases[] = {
      {{0.5, 0.5, 9}, {0.5, 0.5, 13}, 1, 2, {0.25}},
      {{0.5, 0.5, 9}, {0.5, 0.5, 13}, 2, 3, {0.625}},
      {{2, 2, 9}, {2, 2, 11}, 1, 2, {}},      // through the hole
      {{0, 0.5, 9}, {0, 0.5, 11}, 1, 2, {}},  // through the boundary
      {{0.5, 0.5, 10}, {0.5, 0.5, 11}, 1, 3, {}},
      {{0.5, 0.5, 9}, {0.5, 0.5, 10}, 2, 3, {}},
      {{0.5, 0.5, 9}, {0.5, 0.5, 10}, 1, 3, {0.5}},
      {{0.5, 0.5, 10}, {0.5, 0.5, 10 + 1e-5}, 2, 4, {2. / 3, 1. / 3}},  // too short for a line
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Arr<double> params;
    face->findCrossings(test.start, test.end, test.segment, test.numPnts, params);
    expectParams(params, test.params);
  }
}

// Where faces meet, all of them report the line that leaves or enters the body.
TEST(LineCrossingsTest, LinesPassThroughEdges) {
  SampleView const view;
  Owner<Geometry> const box = makeBox(), column = makeCylinder();
  // The lines meet the edge, corner or seam at their middle, hence 0.5 once per face that reports.
  // The line along the top runs within a face, which makes the combined result false.
  struct {
    char const* name;
    Owner<Geometry> const& body;
    XYZ start, end;
    int numFaces;
    bool crossesFilling = true;
  } const cases[] = {{"out through an edge", box, {0.5, 0.5, 0.5}, {1.5, 0.5, 1.5}, 2},
                     {"into it", box, {1.5, 0.5, 1.2}, {0.5, 0.5, 0.8}, 2},
                     {"out through a corner", box, {0.5, 0.5, 0.5}, {1.5, 1.5, 1.5}, 3},
                     {"out through a seam", column, {0.5, 0, 0.5}, {1.5, 0, 0.5}, 2},
                     {"touching an edge", box, {0.5, 0.5, 1.5}, {1.5, 0.5, 0.5}, 0},
                     {"touching a corner", box, {0.5, 0.5, 1.5}, {1.5, 1.5, 0.5}, 0},
                     {"along the top", box, {0.5, 0.5, 1}, {1.5, 0.5, 1}, 1, false},
                     {"along the foot, close to a seam", column, {0.5, 4e-5, 1e-5}, {1.5, 4e-5, 1e-5}, 0}};
  for (auto const& test : cases) {
    SCOPED_TRACE(test.name);
    Arr<double> params;
    bool crossesFilling = true;
    // Unlike &&, the &= still makes the call when the flag is already false, so the hits of later
    // faces reach params.
    for (int i = 0; i < test.body->m_faces.size(); ++i)
      crossesFilling &= createFaceFaceVHLR(nullptr, nullptr, getFace(*test.body, i), test.body.get())
                            ->findCrossings(test.start, test.end, 1, 2, params);
    expectParams(params, std::vector<double>(test.numFaces, 0.5));
    EXPECT_EQ(crossesFilling, test.crossesFilling);
  }
}

TEST(LineCrossingsTest, HitsMoveIntoThePeriodOfTheFace) {
  SampleView const view;
  Owner<Geometry> const cylinder = makeCylinder();
  // The line x = 0.1 meets the full cylinder at y = -0.995 and 0.995, near parameters 0.25 and
  // 0.75. Face 0 must keep the second hit and face 1 the first.
  for (int i : {0, 1}) {
    Owner<FaceFaceVHLR> const shell = createFaceFaceVHLR(nullptr, nullptr, getFace(*cylinder, i), cylinder.get());
    Arr<double> params;
    shell->findCrossings(XYZ(0.1, -2, 0.5), XYZ(0.1, 2, 0.5), 1, 2, params);
    ASSERT_EQ(params.size(), 1);
    EXPECT_EQ(params[0] > 0.5, i == 0);
  }
}

// The lid of a cylinder ends at chords, its wall at the circle.
TEST(LineCrossingsTest, LinesDontSlipThroughARim) {
  SampleView const view;
  Owner<Geometry> const cylinder = makeCylinder();
  Edge const* const rim = getFace(*cylinder, 3)->getFirstLoop()->first();
  for (int i = 0; i + 1 < rim->numPnts(); ++i) {
    XYZ start, end;
    ASSERT_FALSE(rim->getEdgePntXyz(i, 0, start) || rim->getEdgePntXyz(i + 1, 0, end));
    XYZ const middle = (start + end) * 0.5, inwards(-middle.x, -middle.y, 0.5 - middle.z);
    // Halfway between chord and circle: if the chord's middle is 0.98 from the axis, this point is
    // at 0.99. The slanted line through it passes outside the lid's polygon but inside the round
    // wall, and must still be counted exactly once.
    XYZ const gap = middle - XYZ(inwards.x, inwards.y, 0) * 0.5 * (1 / std::hypot(middle.x, middle.y) - 1);
    Arr<double> params;
    for (int k = 0; k < cylinder->m_faces.size(); ++k)
      createFaceFaceVHLR(nullptr, nullptr, getFace(*cylinder, k), cylinder.get())
          ->findCrossings(gap + inwards * 0.5, gap - inwards * 0.5, 1, 2, params);
    expectParams(params, {0.5});
  }
}

TEST(LineCrossingsTest, LinesPassThroughMeshes) {
  SampleView const view;
  GPolyMesh mesh;
  FacetedTopology& topology = *mesh.getFacetedTopologyForWrite();
  for (XYZ const& pnt : {XYZ(0, 0, 0), XYZ(4, 0, 0), XYZ(4, 4, 0), XYZ(0, 4, 0), XYZ(4, 0, 1e-5)})
    topology.addPoint(pnt);
  // The first two facets share the diagonal from (0, 0) to (4, 4). The third stands upright on the
  // side x = 4 and is just 1e-5 high.
  int const facets[][3] = {{0, 1, 2}, {0, 2, 3}, {1, 4, 2}};
  for (int const(&facet)[3] : facets) topology.addFacet(facet);
  GRep rep;
  Trf trf;
  trf.t[2] = 10;
  Owner<GInstanceVHLR> const record = makeSampleInstance(view, rep, SiftModelDefault, trf);
  Owner<FacetFaceVHLR> const face = createFacetFaceVHLR(record.get(), &mesh);
  // At (2, 2) the line runs through the shared diagonal, so both triangles report 0.75. A hit
  // between two segments belongs to the one that ends there, not to the one that starts there.
  struct {
    XYZ start, end;
    std::vector<double> params;
    int segment = 1, numPnts = 2;
  } const cases[] = {
      {{3, 1, 9}, {3, 1, 13}, {0.25}},      {{2, 2, 13}, {2, 2, 9}, {0.75, 0.75}},  // between two triangles
      {{3, 1, 10}, {3, 1, 13}, {}},         {{3, 1, 9}, {3, 1, 10}, {}},
      {{3, 1, 9}, {3, 1, 10}, {0.5}, 1, 3},  // at the point between two segments
      {{3, 1, 10}, {3, 1, 13}, {}, 2, 3},   {{5, 1, 9}, {5, 1, 13}, {}}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Arr<double> params;
    face->findCrossings(test.start, test.end, test.segment, test.numPnts, params);
    expectParams(params, test.params);
  }
  EXPECT_EQ(face->m_extent, 4);
  GFastArray triangles;
  face->m_triangleTree->collect(triangles);
  // The upright facet isn't in the tree.
  EXPECT_EQ(triangles.size(), 2);
  face->deleteTriangleTree();
  EXPECT_FALSE(face->m_triangleTree);

  GPolyMesh empty;
  Arr<double> params;
  createFacetFaceVHLR(nullptr, &empty)->findCrossings(XYZ(0, 0, -1), XYZ(0, 0, 1), 1, 2, params);
  EXPECT_TRUE(params.empty());
}

TEST(LineCrossingsTest, TheNormalChoosesAmongHits) {
  Owner<Geometry> const cylinder = makeCylinder();
  Face const* const shell = getFace(*cylinder, 0);
  // Both hits, x = 1 and x = -1, are equally far from the start, so the normal has to decide, and
  // flip reverses the choice. A direction along the axis favours neither normal; then x = -1 is
  // expected.
  struct {
    XYZ towards;
    bool flip;
    double x;
  } const cases[] = {{{1, 0, 0}, false, 1}, {{1, 0, 0}, true, -1}, {{0, 0, 1}, false, -1}};
  for (auto const& test : cases) {
    XYZ hit;
    EXPECT_EQ(findNearestSurfaceHit(XYZ(0, 0, 0.5), XYZ(1, 0, 0), hit, nullptr, shell, test.towards, test.flip),
              ERR_SUCCESS);
    EXPECT_TRUE(almostEqual(hit, XYZ(test.x, 0, 0.5)));
  }
  XYZ hit;
  EXPECT_EQ(findNearestSurfaceHit(XYZ(0, 3, 0), XYZ(1, 0, 0), hit, nullptr, shell, XYZ(1, 0, 0), false), ERR_FAILURE);
}

TEST(LineCrossingsTest, PolylinesMeetPlanes) {
  // Heights are relative to the plane z = 5. From 3 down to -1 the hit is at (1 + 0.75) / 2 =
  // 0.875. A point on the plane counts as the start of a segment, so {0, 0, 0} gives 0 and 0.5 but
  // not 1, and a single point gives nothing.
  struct {
    std::vector<double> heights;
    std::vector<double> params;
  } const cases[] = {{{1, -1, 0, 0, 2}, {0.125, 0.5, 0.75}}, {{0, 0, 0}, {0, 0.5}}, {{1, 3, -1}, {0.875}}, {{0}, {}}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Arr<double[3]> pnts;
    for (double const height : test.heights) pnts.append(XYZ(pnts.size(), 0, 5 + height));
    Arr<double> params;
    findPlaneCrossings(pnts, XYZ(7, 7, 5), XYZ(0, 0, 1), params);
    expectParams(params, test.params);
  }
}

}
