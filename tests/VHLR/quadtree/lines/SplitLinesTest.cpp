/*
 * Checks the two ways of cutting a line: pieces that share its node and differ only in their
 * parameter range, and pieces for which the curve, the edge of the solid or the mesh is really
 * cut. The tests compare the ends of the pieces, then look at what the cut did to the owner, such
 * as the nodes in a group, the edges in a loop or the facets of a mesh. FoldedSquare supplies the
 * mesh, and its edges share one SharedMeshVHLR, whose edge map has to follow the cuts.
 */
#include "VHLR/quadtree/lines/SplitLines.h"

#include <gtest/gtest.h>

#include "VHLR/quadtree/SampleView.h"
#include "VHLR/quadtree/lines/LinePoints.h"
#include "VHLR/quadtree/lines/MeshEdgeSilhouettes.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleSolids.h"

namespace {

Arr<double> makeParams(std::vector<double> const& values) {
  Arr<double> params;
  for (double value : values) params.append(value);
  return params;
}

// The points are evenly spaced from x = 0 to 4, so parameter t lies at x = 4t.
GPolyLine* makeStraightPolyline() {
  Arr<XYZ> pnts;
  for (int i = 0; i < 5; ++i) pnts.append(XYZ(i, 0, 0));
  auto* const polyline = new GPolyLine;
  polyline->setCoord(pnts);
  return polyline;
}

TEST(SplitLinesTest, ParametricPieces) {
  SampleView const view;
  Owner<GPolyLine> const polyline(makeStraightPolyline());
  Owner<GPolyLineVHLR> const line = createGPolyLineVHLR(nullptr, nullptr, nullptr, polyline.get(), nullptr);
  line->setFlag(LineVHLR::STARTS_LINE | LineVHLR::ENDS_LINE);
  line->m_start = 0.125;  // x = 0.5, with three corners in between up to x = 3.5
  line->m_end = 0.875;
  // Parameters closer than 1e-10 or so make one cut, not two. Local ones count over the segments
  // of the shortened line, whose points are x = 0.5, 1, 2, 3 and 3.5: 0.125 is half of the first
  // segment, x = 0.75, which is 0.1875 on the full line, and 0.875 is half of the last, x = 3.25
  // or 0.8125. A local 1 is the end itself and adds no piece.
  struct {
    std::vector<double> params;
    bool isLocal;
    std::vector<double> ends;
  } const cases[] = {
      {{0.3, 0.3 + 1e-10, 0.6}, false, {0.125, 0.3, 0.6, 0.875}},
      // Over the five points of the piece.
      {{0.125, 0.5, 0.875, 1}, true, {0.125, 0.1875, 0.5, 0.8125, 0.875}},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    OwnerArr<LineVHLR> pieces;
    makePieces(*line, makeParams(test.params), pieces, /*perspective=*/false, /*forceParametric=*/false, test.isLocal);
    int const count = pieces.size();
    ASSERT_EQ(count + 1, int(test.ends.size()));
    for (int i = 0; i < count; ++i) {
      EXPECT_NEAR(pieces[i]->m_start, test.ends[i], 1e-12);
      EXPECT_NEAR(pieces[i]->m_end, test.ends[i + 1], 1e-12);
      EXPECT_EQ(pieces[i]->hasFlag(LineVHLR::STARTS_LINE), i == 0);
      EXPECT_EQ(pieces[i]->hasFlag(LineVHLR::ENDS_LINE), i == count - 1);
      EXPECT_NEAR(pieces[i]->m_viewBox.m_max[0], 4 * test.ends[i + 1], 1e-4);
      EXPECT_EQ(pieces[i]->getGNode(), polyline.get());
    }
    Arr<double[3]> middles;
    // The test point of a piece is its middle: between 0.125 and 0.3 that is 0.2125, or x = 0.85.
    pieceTestPoints(*line, makeParams(test.params), middles, test.isLocal);
    ASSERT_EQ(middles.size(), count);
    EXPECT_NEAR(middles[0][0], 2 * (test.ends[0] + test.ends[1]), 1e-12);
  }
}

// The x coordinates at which the pieces start and end.
std::vector<double> getEnds(OwnerArr<LineVHLR> const& pieces) {
  std::vector<double> ends;
  for (int i = 0; i < pieces.size(); ++i) {
    Arr<double[3]> pnts;
    pieces[i]->getPoints(pnts, /*perspective=*/false, /*toView=*/false);
    // Puts the lower x first, so the direction of a piece doesn't matter, while the order of the
    // pieces still does.
    auto const [low, high] = std::minmax(pnts.front()[0], pnts.back()[0]);
    ends.insert(ends.end(), {low, high});
  }
  return ends;
}

TEST(SplitLinesTest, GeometryIsCut) {
  SampleView const view;
  std::vector<double> const expected = {0, 1.2, 1.2, 2.4, 2.4, 4};
  GGroup group;
  group.attachSubNode(new GLine(XYZ(0, 0, 0), XYZ(4, 0, 0)));
  group.attachSubNode(makeStraightPolyline());
  for (int i : {0, 1}) {
    // Index 0 serves both rounds, because the first cut takes the line out of the group and adds
    // its three pieces, which moves the polyline to the front. The group so grows from 2 nodes to
    // 4 and then to 6. The cut at 1 - 1e-10 is too close to the end to make a piece.
    Owner<LineVHLR> const line = createFromGCurveOrGPoly(nullptr, nullptr, group.getSubNode(0), &group);
    line->setFlag(LineVHLR::ENGINE_MADE);
    OwnerArr<LineVHLR> pieces;
    makePieces(*line, makeParams({0.3, 0.6, 1 - 1e-10}), pieces, false, /*forceParametric=*/false, false);
    std::vector<double> const ends = getEnds(pieces);
    ASSERT_EQ(ends.size(), expected.size());
    for (int k = 0; k < 6; ++k) EXPECT_NEAR(ends[k], expected[k], 1e-12);
    EXPECT_EQ(group.numSubNodes(), i == 0 ? 4 : 6);
  }

  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 1})});
  Face* const face = getFace(*sheet, 0);
  Owner<FaceFaceVHLR> const faceObject = createFaceFaceVHLR(nullptr, nullptr, face, sheet.get());
  Edge* const edge = face->getFirstLoop()->first();
  edge->setTag(42);
  Owner<EdgeVHLR> const line = createEdgeVHLR(nullptr, nullptr, faceObject.get(), edge, sheet.get());
  OwnerArr<LineVHLR> pieces;
  splitAtParams(*line, makeParams({0.3, 0.6}), pieces, false, /*computeBoxes=*/true);
  ASSERT_EQ(pieces.size(), 3);
  double length = 0;
  for (int i = 0; i < 3; ++i) {
    EXPECT_EQ(pieces[i]->getNodeTag(), 42);
    length += getPolylineLength(*pieces[i]);
  }
  EXPECT_NEAR(length, getPolylineLength(*line), 1e-9);
  int numEdges = 0;
  // The count of zero lets the walk pass its starting edge once. Two cuts turn one of the four
  // sides into three edges, which makes six.
  for (Edge* e = face->getFirstLoop()->first(); numEdges == 0 || e != face->getFirstLoop()->first(); e = e->next(face))
    ++numEdges;
  EXPECT_EQ(numEdges, 6);
}

// A square of two facets, folded along the diagonal from vertex 0 to vertex 1.
struct FoldedSquare {
  SampleView m_view;
  GPolyMesh m_mesh;
  RefPtr<SharedMeshVHLR> m_shared;

  explicit FoldedSquare(double fold = 0, bool perspective = false) : m_view(perspective) {
    FacetedTopology& topology = *m_mesh.getFacetedTopologyForWrite();
    // Only vertex 2 moves with the fold, so the facet 0, 2, 1 tilts while 0, 1, 3 stays flat. Both
    // run counterclockwise seen from above.
    for (XYZ const& pnt : {XYZ(0, 0, 0), XYZ(4, 4, 0), XYZ(4, 0, fold), XYZ(0, 4, 0)}) topology.addPoint(pnt);
    int const facets[2][3] = {{0, 2, 1}, {0, 1, 3}};
    for (auto const& facet : facets) topology.addFacet(facet);
    m_shared = new SharedMeshVHLR(&m_mesh);
  }
  Owner<FacetEdgeVHLR> makeEdge(int a, int b) { return createFacetEdgeVHLR(nullptr, nullptr, a, b, m_shared.get()); }
};

double getArea(FacetedTopology const& topology) {
  double area = 0;
  for (int i = 0; i < topology.numFacets(); ++i) {
    double p[3][3];
    topology.getFacetPnts(i, p);
    XYZ normal;
    vecCross(XYZ(p[1]) - XYZ(p[0]), XYZ(p[2]) - XYZ(p[0]), normal);
    // Half the z of the cross product is the signed area seen from above, so a facet that was
    // turned over would lower the sum.
    area += normal.z / 2;
  }
  return area;
}

TEST(SplitLinesTest, MeshesAreCutAlongTheEdge) {
  FoldedSquare square;
  Owner<FacetEdgeVHLR> const edge = square.makeEdge(1, 0);
  OwnerArr<LineVHLR> pieces;
  splitAtParams(*edge, makeParams({0.25, 0.5, 0.75}), pieces, false, /*computeBoxes=*/false);
  std::vector<double> const expected = {0, 1, 1, 2, 2, 3, 3, 4}, ends = getEnds(pieces);
  ASSERT_EQ(ends.size(), expected.size());
  for (int k = 0; k < 8; ++k) EXPECT_NEAR(ends[k], expected[k], 1e-12);

  FacetedTopology const& topology = *square.m_mesh.getTopology();
  // Three cuts add three points to the four, and divide either facet beside the diagonal into
  // four.
  EXPECT_EQ(topology.numPoints(), 7);
  EXPECT_EQ(topology.numFacets(), 8);
  EXPECT_NEAR(getArea(topology), 16, 1e-12);  // all facets look up

  // Drawn are the parts of the edge, from both sides, and the four sides of the square.
  int numDrawn = 0;
  for (int i = 0; i < topology.numFacets(); ++i)
    for (int k = 0; k < 3; ++k) numDrawn += topology.getEdgeFlags(i) >> k & 1;
  // The four parts of the diagonal count twice and the four outer sides once, 8 + 4. Sides that
  // the cuts add inside the old facets must stay undrawn, or the sum would be higher.
  EXPECT_EQ(numDrawn, 12);
  PolyMeshEdgeMap rebuilt;
  buildPolyMeshEdgeMap(rebuilt, square.m_mesh);
  // The shared map has to match the mesh after the cuts, so its entries are looked up in a map
  // built afresh. One side can belong to several facets, hence the range.
  for (auto const& [side, facet] : square.m_shared->m_edgeMap.m_facets) {
    auto const [first, last] = rebuilt.m_facets.equal_range(side);
    EXPECT_TRUE(std::any_of(first, last, [&](auto const& entry) { return entry.second == facet; }));
  }
}

TEST(SplitLinesTest, MeshesKeepNormalsAndParameters) {
  for (auto const distribution : {FacetedTopology::AtEachPoint, FacetedTopology::OnEachFacet}) {
    SCOPED_TRACE(distribution);
    FoldedSquare square;
    FacetedTopology& topology = *square.m_mesh.getFacetedTopologyForWrite();
    Arr<double[3]> const pnts = topology.getPoints();
    Arr<double[3]> normals;
    Arr<double[2]> uvs;
    for (auto const& pnt : pnts) {
      // The normals differ from point to point so that blending shows: a quarter of the way from
      // (0, 0, 1) to (4, 4, 1) is (1, 1, 1), not scaled to unit length. With OnEachFacet the new
      // facets must instead have the normal of the flat square.
      normals.append(XYZ(pnt[0], pnt[1], 1));
      uvs.append(UV(pnt[0] / 4, pnt[1] / 4));
    }
    topology.setDistributionOfNormals(distribution);
    topology.setPoints(pnts, &normals, nullptr, &uvs);
    OwnerArr<LineVHLR> pieces;
    splitAtParams(*square.makeEdge(0, 1), makeParams({0.25}), pieces, false, /*computeBoxes=*/false);
    EXPECT_EQ(topology.validate(), 0);
    ASSERT_EQ(topology.numPoints(), 5);
    EXPECT_TRUE(vecAlmostEqual2d(topology.getInternalUVsDouble()[4], UV(0.25, 0.25)));
    ASSERT_EQ(topology.numFacets(), 4);
    if (distribution == FacetedTopology::AtEachPoint)
      EXPECT_TRUE(vecAlmostEqual(topology.getNormals()[4], XYZ(1, 1, 1)));
    if (distribution == FacetedTopology::OnEachFacet)
      for (auto const& normal : topology.getNormals()) EXPECT_TRUE(vecAlmostEqual(normal, XYZ(0, 0, 1)));
  }
}

TEST(SplitLinesTest, MeshEdgesAreDrawnAtFoldsAndBoundaries) {
  // A side with one facet is a silhouette even in a flat mesh, while a fold is none as long as
  // both of its facets look up.
  struct {
    double fold;
    int a, b;
    bool isSilhouette;
  } const cases[] = {
      {0, 0, 1, false}, {0, 0, 2, true}, {-1, 0, 1, false},  // both facets look up
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    FoldedSquare square(test.fold);
    Owner<FacetEdgeVHLR> const edge = square.makeEdge(test.a, test.b);
    EXPECT_EQ(isSilhouetteMeshEdge(*edge, /*perspective=*/false), test.isSilhouette);
    EXPECT_EQ(edge->hasFlag(LineVHLR::OUTLINE), test.isSilhouette);
  }

  // From below the eye sees one side of a roof whose other side it doesn't, though both face a distant viewer.
  FoldedSquare roof(-4, /*perspective=*/true);
  GRep rep;
  for (bool const isOverhead : {true, false}) {
    Trf trf;
    trf.t[2] = -10;
    // The tilted facet has a normal along (1, -1, 1). From the shifted mesh the origin lies
    // towards (-40, 40, 10), which gives a product of -70 with it but 10 with the flat facet's (0,
    // 0, 1), so just one is seen. Right overhead, towards (0, 0, 10), both products are positive.
    if (!isOverhead) trf.t[0] = 40, trf.t[1] = -40;
    Owner<GInstanceVHLR> const record = makeSampleInstance(roof.m_view, rep, SiftModelDefault, trf);
    Owner<FacetEdgeVHLR> const edge = createFacetEdgeVHLR(record.get(), nullptr, 0, 1, roof.m_shared.get());
    EXPECT_EQ(isSilhouetteMeshEdge(*edge, /*perspective=*/true), !isOverhead);
  }
}

}
