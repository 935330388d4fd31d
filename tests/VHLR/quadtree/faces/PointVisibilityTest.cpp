/*
 * Checks whether a face or mesh hides a point from the viewer, who looks along -z, in parallel and
 * in perspective views. A point is hidden if its line of sight meets the face in front of it, so
 * points on the face or nearer stay visible. The faces need their view box before they are asked;
 * most tests set it by hand, the last one computes it. Points on a boundary depend on whose face
 * it is and on whether the caller wants to know about a touch.
 */
#include <gtest/gtest.h>

#include "VHLR/quadtree/SampleView.h"
#include "VHLR/quadtree/objects/MakeObjects.h"
#include "VHLR/shared/CurvePoints.h"
#include "topology/SampleSolids.h"

namespace {

// A face parallel to the view has a box without depth, and the margin gives it some.
void setViewBox(FaceVHLR& face, XYZ const& low, XYZ const& high) {
  face.m_viewBox = Outline(low, high);
  face.m_viewBox.addMargin(getDefaultVertexEps());
}

// A frame of 4 x 4, as a face and as a mesh, below an eye at the origin. What is nearer than 1 isn't drawn.
class PointVisibilityTest : public testing::TestWithParam<bool> {
 protected:
  PointVisibilityTest() {
    for (int i = 0; i < 2; ++i) m_view.getRecord().getCropPlanesFW().append(XYZ(0, 0, -1));
    m_view.getRecord().computeClipDists(Trf());
    FacetedTopology& topology = *m_mesh.getFacetedTopologyForWrite();
    // Points 0 to 3 are the outer corners and 4 to 7 the inner ones in the same order, so corner i
    // + 4 lies opposite corner i.
    for (int const inset : {0, 1})
      for (UV const& uv : makeRectangle(UV(inset, inset), UV(4 - inset, 4 - inset)))
        topology.addPoint(XYZ(uv.u, uv.v, 0));
    for (int i = 0; i < 4; ++i) {
      // Each side of the frame is a quad cut into two triangles. For i = 3, j wraps to 0 and
      // closes the ring, and no triangle covers the hole.
      int const j = (i + 1) % 4, lower[3] = {i, j, j + 4}, upper[3] = {i, j + 4, i + 4};
      topology.addFacet(lower);
      topology.addFacet(upper);
    }
    // The wall rises by 5 over a depth of 1e-6. Above (0.5, 5e-7) it is 2.5 high, so with the
    // frame at -10 it passes at z = -7.5 over the tested point at -9, which must still be visible.
    int const wall[3] = {0, 1, topology.addPoint(XYZ(0, 1e-6, 5))};  // too steep to hide
    topology.addFacet(wall);
  }

  bool isVisible(XYZ const& pnt, bool perspective, double frameHeight) {
    Trf trf;
    trf.t[2] = frameHeight;
    Owner<GInstanceVHLR> const record = makeSampleInstance(m_view, m_rep, SiftModelDefault, trf);
    Owner<FaceVHLR> face;
    if (GetParam())
      face = createFacetFaceVHLR(record.get(), &m_mesh);
    else
      face = createFaceFaceVHLR(record.get(), record.get(), getFace(*m_sheet, 0), m_sheet.get());
    setViewBox(*face, {0, 0, frameHeight}, {4, 4, frameHeight});
    return face->isPointVisible(pnt, perspective, /*isOwnFace=*/false, /*touchesOutline=*/nullptr);
  }

  SampleView m_view{/*perspective=*/true};
  GRep m_rep;
  Owner<Geometry> m_sheet = makeSheet({makeRectangle({0, 0}, {4, 4}), makeHole({1, 1}, {3, 3})});
  GPolyMesh m_mesh;
};

TEST_P(PointVisibilityTest, FacesHideWhatLiesBehind) {
  // In perspective a point is judged where its line to the eye meets the frame: (1, 1, -20) passes
  // z = -10 at (0.5, 0.5) and is hidden, while (4, 4, -20) passes at (2, 2), through the hole.
  // With the frame at -0.5 the line from (0.8, 0.8, -2) meets it at (0.2, 0.2), but that is nearer
  // than 1 and hides nothing.
  struct {
    XYZ pnt;
    bool perspective;
    double frameHeight;
    bool isVisible;
  } const cases[] = {
      {{0.5, 0.5, -11}, false, -10, false}, {{0.5, 0.5, -1e6}, false, -10, false}, {{0.5, 0.5, -10}, false, -10, true},
      {{0.5, 0.5, -9}, false, -10, true},   {{0.5, 5e-7, -9}, false, -10, true},   {{2, 2, -11}, false, -10, true},
      {{5, 2, -11}, false, -10, true},      {{1, 1, -20}, true, -10, false},       {{0.4, 0.4, -8}, true, -10, true},
      {{4, 4, -20}, true, -10, true},       {{10, 1, -20}, true, -10, true},       {{0.8, 0.8, -2}, true, -1.5, false},
      {{0.8, 0.8, -2}, true, -0.5, true},
  };
  for (auto const& test : cases)
    EXPECT_EQ(isVisible(test.pnt, test.perspective, test.frameHeight), test.isVisible) << &test - cases;
}

INSTANTIATE_TEST_SUITE_P(, PointVisibilityTest, testing::Bool(),
                         [](auto const& info) { return info.param ? "Mesh" : "Face"; });

// Modelled in another unit than that of the view.
TEST(OutlineVisibilityTest, ScaledInstancesHideAsWell) {
  SampleView const view;
  GRep rep;
  for (double const scale : {0.001, 1 / 0.3048, 1000.}) {
    Trf trf;
    trf.scaleLeft(scale);
    // Set after the scaling, so that the height stays -10 in units of the view. The sheet is 4 /
    // scale wide and thus 4 in the view for any scale, and 0.001 behind it must be enough to be
    // hidden.
    trf.t[2] = -10;
    Owner<GInstanceVHLR> const record = makeSampleInstance(view, rep, SiftModelDefault, trf);
    Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4 / scale, 4 / scale})});
    Owner<FaceFaceVHLR> const face = createFaceFaceVHLR(record.get(), record.get(), getFace(*sheet, 0), sheet.get());
    setViewBox(*face, {0, 0, -10}, {4, 4, -10});
    for (bool const perspective : {false, true}) {
      SCOPED_TRACE(testing::Message() << scale << " " << perspective);
      auto const isVisible = [&](double z) {
        return face->isPointVisible(XYZ(1, 1, z), perspective, /*isOwnFace=*/false, /*touchesOutline=*/nullptr);
      };
      EXPECT_FALSE(isVisible(-19));
      EXPECT_FALSE(isVisible(-10.001));
      EXPECT_TRUE(isVisible(-10));
      EXPECT_TRUE(isVisible(-9.999));
    }
  }
}

TEST(OutlineVisibilityTest, LinesDontHideBehindTheirOwnFace) {
  SampleView const view;
  Owner<Geometry> const sheet = makeSheet({makeRectangle({0, 0}, {4, 4})});
  Owner<FaceFaceVHLR> const face = createFaceFaceVHLR(nullptr, nullptr, getFace(*sheet, 0), sheet.get());
  setViewBox(*face, {0, 0, 0}, {4, 4, 0});
  XYZ const inside(2, 2, -1), onBoundary(0, 2, -1);
  // Starts as false and is shared by two calls, so the inner point has to be checked before the
  // boundary point sets it.
  bool touches = false;
  EXPECT_TRUE(face->isPointVisible(onBoundary, false, /*isOwnFace=*/false, nullptr));
  EXPECT_FALSE(face->isPointVisible(onBoundary, false, /*isOwnFace=*/true, nullptr));
  EXPECT_FALSE(face->isPointVisible(inside, false, /*isOwnFace=*/false, &touches));
  EXPECT_FALSE(touches);
  // With a flag to fill, a boundary point is reported as hidden and the touch is left for the
  // caller to judge. Without one, above, it is visible unless the face is its own.
  EXPECT_FALSE(face->isPointVisible(onBoundary, false, /*isOwnFace=*/false, &touches));
  EXPECT_TRUE(touches);

  Owner<EdgeVHLR> const edge =
      createEdgeVHLR(nullptr, nullptr, face.get(), face->m_face->getFirstLoop()->first(), sheet.get());
  EXPECT_TRUE(edge->isVisibleAgainstFace(*face, inside, false, nullptr));
  // The edge spares the very object it was created with. A clone hides it like any other face.
  Owner<FaceVHLR> const other = face->clone();
  EXPECT_FALSE(edge->isVisibleAgainstFace(*other, inside, false, nullptr));
}

// The lid of a cylinder ends at chords, its wall at the circle.
TEST(OutlineVisibilityTest, SolidsHaveNoGapsAlongTheirRims) {
  SampleView const view;
  GRep rep;
  Trf tilt;
  ASSERT_EQ(tilt.setToRotation(-PI / 4, XYZ(1, 0, 0)), ERR_SUCCESS);
  Owner<GInstanceVHLR> const record = makeSampleInstance(view, rep, SiftModelDefault, tilt);
  Owner<Geometry> const body = makeCylinder();
  OwnerArr<FaceVHLR> faces;
  for (int i = 0; i < body->m_faces.size(); ++i) {
    faces.append(createFaceFaceVHLR(record.get(), record.get(), getFace(*body, i), body.get()));
    ASSERT_TRUE(updateFaceViewBox(*faces[i]));
  }
  // In this range the wall's normal has a positive z after the tilt, as does the lid's; the 0.5 at
  // both ends keeps away from the silhouette.
  for (double angle = PI + 0.5; angle < TWO_PI - 0.5; angle += 0.01) {  // where both are seen
    XYZ pnt(0.999 * std::cos(angle), 0.999 * std::sin(angle), 1);
    tilt.transformPoint(pnt);
    // Moved along the line of sight, after the tilt, so the point stays under the same spot close
    // to the rim. At least one face has to hide it.
    pnt.z -= 0.5;  // inside
    bool isHidden = false;
    for (int i = 0; i < faces.size(); ++i)
      isHidden |=
          !faces[i]->isPointVisible(pnt, /*perspective=*/false, /*isOwnFace=*/false, /*touchesOutline=*/nullptr);
    EXPECT_TRUE(isHidden) << angle;
  }
}

}
