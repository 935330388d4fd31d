/*
 * Checks what decides whether a line is drawn: which way its faces look, whether it shrinks to a
 * point in the view, whether its node or mesh side is hidden, and how it lies to planes and faces.
 * Besides the answers, the tests read what the calls leave behind, such as the OUTLINE flag after
 * isDrawnInView and the flags in the curve or the mesh after setVisible.
 */
#include <gtest/gtest.h>

#include "VHLR/quadtree/SampleView.h"
#include "VHLR/quadtree/lines/CropClipping.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/SampleSolids.h"

namespace {

// Compares the normals of both faces at the middle of the edge with dir. A face that is exactly
// edge-on has a product of zero and isn't counted.
int countFacesTowards(Edge const& edge, XYZ const& dir) {
  int count = 0;
  for (int side : {0, 1}) {
    XYZ pnt, normal;
    EdgePnt edgePnt;
    EXPECT_EQ(edge.evalUV(0.5, &edgePnt), ERR_SUCCESS);
    edge.getFace(side)->evaluate(edgePnt[side], pnt, nullptr, nullptr, normal);
    if (vecDot(normal, dir) > 0) ++count;
  }
  return count;
}

TEST(LineVisibilityTest, FacesDecideWhetherAnEdgeIsDrawn) {
  SampleView const view;
  GRep rep;
  Trf trf;
  XYZ const corner(1, 1, 1);
  // Turns the box so that its diagonal (1, 1, 1) points along z of the view. No face is edge-on
  // then: three look at the viewer and three look away.
  ASSERT_EQ(trf.setToMinimalTransform(corner, XYZ(0, 0, 1)), ERR_SUCCESS);
  Owner<GInstanceVHLR> const record = makeSampleInstance(view, rep, SiftModelDefault, trf);
  Owner<Geometry> const box = makeBox();
  int numEdges[3] = {0, 0, 0};
  for (int i = 0; i < 6; ++i) {
    Face* const face = getFace(*box, i);
    Owner<FaceFaceVHLR> const object = createFaceFaceVHLR(record.get(), record.get(), face, box.get());
    Edge* edge = face->getFirstLoop()->first();
    for (int k = 0; k < 4; ++k, edge = edge->next(face)) {
      int const numFront = countFacesTowards(*edge, corner);
      ++numEdges[numFront];
      for (bool const isSmooth : {false, true}) {
        edge->setVisibleType(isSmooth ? VT_HIDDEN : VT_VISIBLE);
        for (bool const keepBetweenBackFaces : {false, true}) {
          SCOPED_TRACE(testing::Message() << numFront << isSmooth << keepBetweenBackFaces);
          // Made anew for each combination, so that no flag set on an earlier line shows up in
          // this one.
          Owner<EdgeVHLR> const line = createEdgeVHLR(record.get(), record.get(), object.get(), edge, box.get());
          EXPECT_EQ(line->isDrawnInView(/*perspective=*/false, keepBetweenBackFaces),
                    numFront > 0 || keepBetweenBackFaces);
          // One front and one back face make an outline. Between two front faces the flag appears
          // only if the edge is marked VT_HIDDEN, and between two back faces it stays off even
          // when the edge is kept.
          EXPECT_EQ(line->hasFlag(LineVHLR::OUTLINE), numFront == 1 || (numFront == 2 && isSmooth));
        }
      }
    }
  }
  // The walk meets an edge once from either of its faces, so 12 edges give 24 visits: the 3
  // between back faces count 6, the 6 on the outline 12, and the 3 between front faces the
  // remaining 6.
  EXPECT_EQ(numEdges[0], 6);
  EXPECT_EQ(numEdges[1], 12);
}

TEST(LineVisibilityTest, WhatIsSeenAsAPointIsNotDrawn) {
  SampleView const view;
  XYZ const top(1, 0, -1000), bottom(1, 0, -2000);
  // Along z, upright falls on a single spot, but in perspective its ends lie at different depths
  // and land apart. The arc stands edge-on to the view and still has a width along x.
  GLine const upright(top, bottom), flat(top, XYZ(2, 0, -1000));
  GArc const arc(XYZ(0, 0, -1000), XYZ(1, 0, 0), XYZ(0, 0, 1), 2);
  struct {
    GCurve const& curve;
    bool perspective, isDrawn;
  } const cases[] = {{upright, false, false}, {upright, true, true}, {flat, false, true}, {arc, false, true}};
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    Owner<GCurve> const curve = test.curve.copy();
    Owner<GCurveVHLR> const line = createGCurveVHLR(nullptr, nullptr, curve.get(), nullptr);
    EXPECT_EQ(line->isDrawnInView(test.perspective, /*keepBetweenBackFaces=*/false), test.isDrawn);
  }

  GPolyLine polyline;
  Owner<GPolyLineVHLR> const line = createGPolyLineVHLR(nullptr, nullptr, nullptr, &polyline, nullptr);
  for (bool const isLong : {false, true}) {
    Arr<double[3]> pnts;
    // The points span 2e-7 or 2 units. The line is used again, so it has to notice the points
    // newly set on its polyline.
    for (int i = 0; i < 3; ++i) pnts.append(XYZ(0, i * (isLong ? 1.0 : 1e-7), 0));
    polyline.setCoord(pnts);
    EXPECT_EQ(line->isDrawnInView(/*perspective=*/false, /*keepBetweenBackFaces=*/false), isLong);
  }
}

TEST(LineVisibilityTest, HiddenNodesStayHidden) {
  SampleView const view;
  GLine curve(XYZ(0, 0, 0), XYZ(1, 0, 0));
  Owner<GCurveVHLR> const line = createGCurveVHLR(nullptr, nullptr, &curve, nullptr);
  EXPECT_TRUE(line->isVisible());
  line->setVisible(false);
  EXPECT_EQ(curve.m_info.m_flags & 0x1e0, 0xe0u);
  // Showing a curve doesn't undo that it was hidden, unlike for the mesh edges below.
  line->setVisible(true);
  EXPECT_FALSE(line->isVisible());

  // Has to be in place before the line is asked without its node, which answers false and reports
  // the missing node once.
  DbgReportCapture const reports;
  line->release();
  EXPECT_FALSE(line->isVisible());
  EXPECT_EQ(reports.count("NULL pGNode"), 1);
}

TEST(LineVisibilityTest, MeshEdgesAreHiddenOnEachOfTheirFacets) {
  SampleView const view;
  GPolyMesh mesh;
  FacetedTopology& topology = *mesh.getFacetedTopologyForWrite();
  for (XYZ const& pnt : {XYZ(0, 0, 0), XYZ(1, 0, 0), XYZ(1, 1, 0), XYZ(0, 1, 0)}) topology.addPoint(pnt);
  // Corners 2 and 0 bound the third side of both facets, which is bit 2 of their edge flags: 7 has
  // all three sides on, and 3 leaves out the diagonal.
  int const facets[2][3] = {{0, 1, 2}, {2, 3, 0}};
  for (auto const& facet : facets) topology.addFacet(facet);
  topology.dropEdgeFlags();
  Owner<FacetEdgeVHLR> const diagonal = createFacetEdgeVHLR(nullptr, nullptr, 2, 0, new SharedMeshVHLR(&mesh));
  EXPECT_TRUE(diagonal->isVisible());

  for (bool const isClassified : {false, true}) {
    if (isClassified) EXPECT_FALSE(diagonal->isDrawnInView(/*perspective=*/false, /*keepBetweenBackFaces=*/false));
    diagonal->setVisible(false);
    EXPECT_FALSE(diagonal->isVisible());
    for (int facet : {0, 1}) EXPECT_EQ(mesh.getTopology()->getEdgeFlags(facet), 3);  // it runs from corner 2 to 0
    diagonal->setVisible(true);
    for (int facet : {0, 1}) EXPECT_EQ(mesh.getTopology()->getEdgeFlags(facet), 7);
    diagonal->setVisible(false);
  }
}

TEST(LineVisibilityTest, PlanesKeepWhatTouchesThem) {
  SampleView const view;
  GLine curve(XYZ(0, 0, 0), XYZ(1, 0, 0));
  Owner<GCurveVHLR> const line = createGCurveVHLR(nullptr, nullptr, &curve, nullptr);
  // The line at z = 0 is behind the plane only if the plane lies more than 1e-9 above it, so
  // 0.9e-9 still counts as touching and 1.1e-9 doesn't.
  for (double const z : {-1.0, 0.0, 0.9e-9, 1.1e-9, 1.0})
    EXPECT_EQ(isTestPointBehindPlane(*line, XYZ(5, 5, z), XYZ(0, 0, 1)), z > 1e-9) << z;
}

TEST(LineVisibilityTest, LinesLieOnTheirFaces) {
  SampleView const view;
  // Two squares side by side, and one that rises from them.
  std::vector<XYZ> const corners = {{0, 0, 0}, {1, 0, 0}, {2, 0, 0}, {2, 1, 0},
                                    {1, 1, 0}, {0, 1, 0}, {2, 0, 1}, {2, 1, 1}};
  Owner<Geometry> const sheet = makePolyhedron(corners, {{{0, 1, 4, 5}}, {{1, 2, 3, 4}}, {{2, 6, 7, 3}}});
  OwnerArr<FaceFaceVHLR> faces;
  for (int i : {0, 1, 2}) faces.append(createFaceFaceVHLR(nullptr, nullptr, getFace(*sheet, i), sheet.get()));

  GPolyLine polyline;
  // The polyline has no points, so its face has to answer for it: it lies on face 0 and on face 1
  // in the same plane, but not on the upright face 2.
  Owner<GPolyLineVHLR> const onFirst = createGPolyLineVHLR(nullptr, nullptr, faces[0], &polyline, nullptr);
  GLine curve(XYZ(0, 0, 0), XYZ(1, 0, 0));
  Owner<GCurveVHLR> const curveOnFirst = createGCurveVHLR(nullptr, faces[0], &curve, nullptr);
  // Finds the side shared with face 1; the walk ends only because the two faces are neighbours.
  Edge* edge = getFace(*sheet, 0)->getFirstLoop()->first();
  while (edge->getOtherFace(getFace(*sheet, 0)) != getFace(*sheet, 1)) edge = edge->next(getFace(*sheet, 0));
  Owner<EdgeVHLR> const between = createEdgeVHLR(nullptr, nullptr, faces[0], edge, sheet.get());
  EXPECT_FALSE(curveOnFirst->liesOnFace(*faces[0]));
  // The face given to a curve counts only with this flag, and then for that very face, not for its
  // coplanar neighbour.
  curveOnFirst->setFlag(LineVHLR::HAS_OWNER_FACE);
  for (int i : {0, 1, 2}) {
    EXPECT_EQ(onFirst->liesOnFace(*faces[i]), i < 2) << i;
    EXPECT_EQ(between->liesOnFace(*faces[i]), i < 2) << i;
    EXPECT_EQ(curveOnFirst->liesOnFace(*faces[i]), i == 0) << i;
  }
  EXPECT_TRUE(between->isSameHostEdge(*between->clone()));
  EXPECT_FALSE(between->isSameHostEdge(*onFirst));
}

}
