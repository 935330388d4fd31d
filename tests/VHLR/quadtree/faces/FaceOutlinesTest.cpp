/*
 * Checks the boxes that faces report: one of the whole face in view coordinates, and one of what
 * the view shows after cropping and perspective division. Square offers the same area as an exact
 * face and as a mesh, so that both kinds must give equal boxes. Curved faces, texts, tags and
 * whole holders follow, and the last test covers the near plane, which cuts segments, points and
 * boxes in perspective views. Crop planes are appended as pairs of a point and a normal, followed
 * by computeClipDists.
 */
#include <gtest/gtest.h>

#include "VHLR/quadtree/SampleView.h"
#include "VHLR/quadtree/lines/NearPlane.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "VHLR/quadtree/run/HolderVHLR.h"
#include "VHLR/shared/CurvePoints.h"
#include "basalt/diagnostics/Reports.h"
#include "topology/SampleRevolutions.h"
#include "topology/SampleSolids.h"

namespace {

void expectBox(Outline const& box, XYZ const& lo, XYZ const& hi) {
  EXPECT_LT(vecDist(box.m_min, lo), 1e-6) << box.m_min[0] << " " << box.m_min[1] << " " << box.m_min[2];
  EXPECT_LT(vecDist(box.m_max, hi), 1e-6) << box.m_max[0] << " " << box.m_max[1] << " " << box.m_max[2];
}

// A sheet or a mesh from (0, 0) to (4, 4).
struct Square {
  Owner<Geometry> m_sheet = makeSheet({makeRectangle({0, 0}, {4, 4})});
  GPolyMesh m_mesh;
  Owner<FaceVHLR> m_faces[2];

  // The record may be null; the faces then depend on a living SampleView.
  explicit Square(GInstanceVHLR* record) {
    FacetedTopology& topology = *m_mesh.getFacetedTopologyForWrite();
    for (XYZ const& pnt : {XYZ(0, 0, 0), XYZ(4, 0, 0), XYZ(4, 4, 0), XYZ(0, 4, 0)}) topology.addPoint(pnt);
    int const facets[2][3] = {{0, 1, 2}, {2, 3, 0}};
    for (auto const& facet : facets) topology.addFacet(facet);
    m_faces[0] = createFaceFaceVHLR(record, record, getFace(*m_sheet, 0), m_sheet.get());
    m_faces[1] = createFacetFaceVHLR(record, &m_mesh);
  }
};

TEST(FaceOutlinesTest, WhatTheViewShowsIsCroppedAndDivided) {
  for (bool const perspective : {false, true}) {
    SampleView const view(perspective);
    AuxDataVHLR& record = view.getRecord();
    // The first pair keeps x >= 1, the second z <= -1, which is the near plane of the perspective
    // view.
    for (XYZ const& v : {XYZ(1, 0, 0), XYZ(1, 0, 0), XYZ(0, 0, -1), XYZ(0, 0, -1)}) record.getCropPlanesFW().append(v);
    record.computeClipDists(Trf());
    GRep rep;
    Trf trf;
    trf.t[2] = -2000;
    Owner<GInstanceVHLR> const instance = makeSampleInstance(view, rep, SiftModelDefault, trf);
    Square const square(instance.get());
    // At a depth of 2000 the perspective halves x and y. Cropping comes before the division: x
    // from 1 to 4 becomes 0.5 to 2, whereas dividing first would have left 1 to 2.
    double const scale = perspective ? 0.5 : 1;
    for (Owner<FaceVHLR> const& face : square.m_faces) {
      Outline whole, shown;
      face->addViewPointsToOutline(whole);
      expectBox(whole, XYZ(0, 0, -2000), XYZ(4, 4, -2000));
      face->addProjectedPointsToOutline(shown);
      expectBox(shown, XYZ(scale, 0, -2000), XYZ(4 * scale, 4 * scale, -2000));
    }
  }
}

TEST(FaceOutlinesTest, DetailsAreRaisedByTheirPlace) {
  SampleView const view;
  GRep rep;
  Owner<GInstanceVHLR> const instance = makeSampleInstance(view, rep, SiftDetailForeground);
  Square const square(instance.get());
  for (Owner<FaceVHLR> const& face : square.m_faces) {
    // In a detail layer the sequence number becomes the height of the box, here z = 5 for a face
    // that lies at 0.
    face->m_sequence = 5;
    Outline box;
    face->addViewPointsToOutline(box);
    expectBox(box, XYZ(0, 0, 5), XYZ(4, 4, 5));
  }
}

// The edges of half a sphere lie in a plane.
TEST(FaceOutlinesTest, SpheresReachBeyondTheirEdges) {
  // Looks unused, but the faces below have no instance and are served by the current view.
  SampleView const view;
  Owner<Geometry> const sphere = makeSphere(2);
  Owner<FaceFaceVHLR> const face = createFaceFaceVHLR(nullptr, nullptr, getFace(*sphere, 0), sphere.get());
  Outline whole, shown;
  face->addViewPointsToOutline(whole);
  face->addProjectedPointsToOutline(shown);
  for (Outline const& box : {whole, shown}) {
    XYZ const size = box.getMaximumPoint() - box.getMinimumPoint();
    // Half a ball of radius 2 measures 2 x 4 x 4, whichever way it is turned. A box of the edges
    // alone would be flat, with the product 0.
    EXPECT_NEAR(size.x * size.y * size.z, 2 * 4 * 4, 0.1);
  }
}

TEST(FaceOutlinesTest, TiltedRingsReachBeyondTheirEdges) {
  SampleView const view;
  GRep rep;
  // Tilted by 45 degrees, the middle circle reaches 2 * 0.7071 = 1.414 in y and z, and the tube
  // adds 1 in each direction: 2.414. Along x, the axis of the tilt, it stays 2 + 1 = 3.
  double const c = std::sqrt(0.5), half = 2 * c + 1;  // the middle circle has the radius 2, the tube 1
  Trf const tilt(XYZ(1, 0, 0), XYZ(0, c, c), XYZ(0, -c, c), XYZ());
  Owner<GInstanceVHLR> const instance = makeSampleInstance(view, rep, SiftModelDefault, tilt);
  Owner<Geometry> const ring = makeTorus(2, 1);
  // Both boxes gather all the faces of the ring, so they are declared outside the loop.
  Outline whole, shown;
  for (int i = 0; i < ring->m_faces.size(); ++i) {
    Owner<FaceFaceVHLR> const face = createFaceFaceVHLR(instance.get(), instance.get(), getFace(*ring, i), ring.get());
    face->addViewPointsToOutline(whole);
    face->addProjectedPointsToOutline(shown);
  }
  for (Outline const& box : {whole, shown}) {
    EXPECT_LT(vecDist(box.getMaximumPoint(), XYZ(3, half, half)), 0.01);
    EXPECT_LT(vecDist(box.getMinimumPoint(), -XYZ(3, half, half)), 0.01);
  }
}

TEST(FaceOutlinesTest, TextsAndTagsAreSinglePoints) {
  SampleView const view;
  AuxDataVHLR& record = view.getRecord();
  // Keeps x >= 1, so the place at x = 0 is cropped away and the one at x = 2 stays.
  for (XYZ const& v : {XYZ(1, 0, 0), XYZ(1, 0, 0)}) record.getCropPlanesFW().append(v);
  record.computeClipDists(Trf());
  for (double const x : {0.0, 2.0}) {
    XYZ const place(x, 3, 4);
    GText text;
    text.setCoord(place);
    XYZ centre;
    text.getCenterPoint(centre);
    GGTag tag(place);
    Owner<FaceVHLR> const faces[] = {createTextFaceVHLR(nullptr, &text), createGTagFaceVHLR(nullptr, &tag)};
    for (int i : {0, 1}) {
      // A text is represented by its centre, a tag by the place it was given.
      XYZ const pnt = i == 0 ? centre : place;
      Outline whole, shown;
      faces[i]->addViewPointsToOutline(whole);
      faces[i]->addProjectedPointsToOutline(shown);
      expectBox(whole, pnt, pnt);
      EXPECT_EQ(shown.isEmpty(), x < 1);
    }
  }
}

TEST(FaceOutlinesTest, HoldersSpanTheirFaces) {
  SampleView const view;
  GRep rep;
  HolderVHLR holder(&rep, SiftModelDefault, &view.getRecord());
  // Starts filled to show that computeFacesBox resets the box: without faces it must come back
  // empty.
  Outline box(XYZ(7, 7, 7), XYZ(8, 8, 8));
  computeFacesBox(holder, box);
  EXPECT_TRUE(box.isEmpty());

  Square square(nullptr);
  GPolyMesh emptyMesh;
  holder.m_faces.append(std::move(square.m_faces[0]));
  // A mesh without points must not stretch the box.
  holder.m_faces.append(createFacetFaceVHLR(nullptr, &emptyMesh));
  computeFacesBox(holder, box);
  double const eps = getDefaultVertexEps();
  // The box is widened by the vertex tolerance on each side, which also gives a flat face some
  // thickness.
  expectBox(box, XYZ(-eps, -eps, -eps), XYZ(4 + eps, 4 + eps, eps));
}

TEST(FaceOutlinesTest, NearPlanesCutPerspectiveViewsOnly) {
  for (bool const perspective : {false, true}) {
    SampleView const view(perspective);
    AuxDataVHLR& record = view.getRecord();
    DbgReportCapture const reports;
    XYZ start(0, 0, -1000), end(0, 0, 1000);
    EXPECT_TRUE(clipSegmentToNearPlane(record, start, end));
    // Without crop planes there is no near plane. The perspective view reports that once and
    // leaves the segment whole; the parallel view never asks for the plane.
    EXPECT_EQ(reports.count("Invalid znear clipping plane."), perspective);

    for (XYZ const& v : {XYZ(0, 0, -10), XYZ(0, 0, -1)}) record.getCropPlanesFW().append(v);
    record.computeClipDists(Trf());
    EXPECT_TRUE(clipSegmentToNearPlane(record, start, end));
    EXPECT_EQ(start, XYZ(0, 0, -1000));
    // The near plane stands at z = -10 and keeps what lies below it, so only the end at 1000
    // moves.
    EXPECT_TRUE(almostEqual(end, XYZ(0, 0, perspective ? -10 : 1000)));
    XYZ behind(0, 0, 5), farBehind(0, 0, 6);
    // With both ends behind the plane nothing is left, and the call returns false.
    EXPECT_EQ(clipSegmentToNearPlane(record, behind, farBehind), !perspective);
    EXPECT_EQ(isPointInsideNearPlane(record, behind), !perspective);
    EXPECT_TRUE(isPointInsideNearPlane(record, start));

    GRep rep;
    Owner<GInstanceVHLR> const instance = makeSampleInstance(view, rep);
    Square const square(instance.get());
    Outline empty, box(XYZ(1, 1, -2000), XYZ(2, 2, -500)), boxBehind(XYZ(1, 1, 0), XYZ(2, 2, 1));
    EXPECT_FALSE(isBoxInFrontOfNearPlane(*square.m_faces[0], empty));
    EXPECT_TRUE(isBoxInFrontOfNearPlane(*square.m_faces[0], box));
    // The call also projects the box. Coordinates are scaled by 1000 / depth: the low corner gives
    // 1 * 1000 / 2000 = 0.5, the high one 2 * 1000 / 500 = 4.
    expectBox(box, perspective ? XYZ(0.5, 0.5, -2000) : XYZ(1, 1, -2000),
              perspective ? XYZ(4, 4, -500) : XYZ(2, 2, -500));
    EXPECT_EQ(isBoxInFrontOfNearPlane(*square.m_faces[0], boxBehind), !perspective);
  }
}

}
