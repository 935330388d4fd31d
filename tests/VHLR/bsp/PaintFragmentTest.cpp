#include <gtest/gtest.h>

#include <map>
#include <random>

#include "VHLR/bsp/SampleScene.h"

namespace {

GBspTreeObjVhlrBase const* getNearestFace(SampleScene const& scene, XYZ const& p) {
  GBspTreeObjVhlrBase const* nearest = nullptr;
  for (int i = 0; i < scene.m_faces.size(); ++i) {
    GBspTreeObjVhlrBase const* const face = scene.m_faces[i];
    if (face->isPointInside(p) && (!nearest || face->getDepthAt(p) > nearest->getDepthAt(p))) nearest = face;
  }
  return nearest;
}

TEST(PaintFragmentTest, NearerFacesHideFartherOnes) {
  for (bool const paintObjects : {true, false}) {
    SampleScene scene(paintObjects);
    GBspTreeObjVhlrBase const *farther = scene.addSquare(10, 1), *nearer = scene.addSquare(15, 2);
    scene.paint();
    EXPECT_NEAR(scene.m_output.getVisibleArea(nearer), 100, 1e-9);
    EXPECT_NEAR(scene.m_output.getVisibleArea(farther), 75, 1e-9);
    // The paper itself is in its own colour and of no element, so that it isn't painted.
    EXPECT_NEAR(scene.m_output.getVisibleArea(nullptr), 175, 1e-9);
  }
}

// Triangles in any position, through one another: every place is painted once, by the face that is nearest there.
TEST(PaintFragmentTest, FacesShareThePage) {
  for (bool const paintObjects : {true, false}) {
    std::mt19937 random(7);
    std::uniform_real_distribution<double> place(0, 100), depth(0, 40);
    SampleScene scene(paintObjects);
    while (scene.m_faces.size() < 60) {
      std::vector<XYZ> corners;
      for (int k = 0; k < 3; ++k) corners.emplace_back(place(random), place(random), depth(random));
      XYZ normal;
      vecCross(corners[1] - corners[0], corners[2] - corners[0], normal);
      if (normal.z > 100) scene.add(makeConvex(scene.makeAttr(0xFF).get(), corners));
    }
    scene.paint();
    int numPainted = 0;
    for (int i = 0; i < 2000; ++i) {
      XYZ const p(place(random), place(random), 0);
      GBspTreeObjVhlrBase const* const expected = getNearestFace(scene, p);
      int numHere = 0;
      for (int k = 0; k < scene.m_output.m_polygons.size(); ++k) {
        GPolygonVhlr const& polygon = *scene.m_output.m_polygons[k];
        if (!polygon.isPointInside(p)) continue;
        ++numHere;
        EXPECT_EQ(polygon.getFace(), expected) << p.x << " " << p.y;
      }
      EXPECT_EQ(numHere, expected != nullptr) << p.x << " " << p.y;
      numPainted += numHere;
    }
    EXPECT_GT(numPainted, 1000);
  }
}

// The plane of the first triangle cuts off a corner of the square, but where the triangle itself lies it is nearer. The box
// of the second one, which lies above, reaches into the square, but the triangle doesn't.
TEST(PaintFragmentTest, FacesDivideNothingBesideThem) {
  SampleScene scene;
  GBspTreeObjVhlrBase const* const square = scene.addSquare(10, 5);
  GBspTreeObjVhlrBase const* const triangle =
      scene.add(makeConvex(scene.makeAttr().get(), {{18, 10, 9}, {30, 10, 1}, {18, 14, 6}}));
  scene.add(makeConvex(scene.makeAttr().get(), {{31, 11, 20}, {31, 31, 20}, {11, 31, 20}}));
  scene.paint();
  EXPECT_NEAR(scene.m_output.getVisibleArea(triangle), 24, 1e-9);
  EXPECT_NEAR(scene.m_output.getVisibleArea(square), 100 - 24 * (1 - 100. / 144), 1e-9);
  EXPECT_EQ(scene.m_output.m_polygons.size(), 5);
}

// The lower right quarter of a red square lies under a green one; the paper isn't painted.
TEST(PaintFragmentTest, TransparentFacesTintWhatLiesUnderThem) {
  constexpr uint32_t RED = 0x0000FF, GREEN = 0x00FF00;
  struct {
    bool paintObjects;
    uint32_t lower, upper;
    std::map<uint32_t, double> expected;  // areas by colour
  } const cases[] = {
      {true, RED, GREEN | 0x80000000, {{RED, 75}, {0x007F80, 25}, {0x80FF80, 100}}},  // over white paper
      {true, RED | 0x80000000, GREEN, {{0x8080FF, 75}, {GREEN, 100}}},
      {false, RED, GREEN | 0x80000000, {{RED, 75}, {0x007F80, 25}, {0x80FF80, 75}}},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(&c - cases);
    SampleScene scene(c.paintObjects);
    scene.addSquare(10, 1, c.lower);
    scene.addSquare(15, 2, c.upper);
    scene.paint();
    std::map<uint32_t, double> areas;
    for (int i = 0; i < scene.m_output.m_polygons.size(); ++i) {
      GPolygonVhlr const& polygon = *scene.m_output.m_polygons[i];
      areas[polygon.m_color] += getArea(polygon);
    }
    EXPECT_EQ(areas.size(), c.expected.size());
    for (auto const& [color, area] : c.expected) EXPECT_NEAR(areas[color], area, 1e-9) << std::hex << color;
  }
}

// A pane runs through a slab at x = 20 and tints each fragment as it lies to the centre. There the box of a third face ends,
// which lies beside the slab: without that cut all of it would take one colour.
TEST(PaintFragmentTest, WhereAnythingIsTransparentBackgroundsAreCutBesideFacesToo) {
  SampleScene scene(/*paintObjects=*/false);
  scene.add(makeConvex(scene.makeAttr(0x8000FF00).get(), {{0, 0, -10}, {50, 0, 40}, {50, 50, 40}, {0, 50, -10}}));
  GBspTreeObjVhlrBase const* const slab = scene.add(makeRectangle(scene.makeAttr().get(), {4, 0}, {35, 20}, 10));
  scene.add(makeConvex(scene.makeAttr().get(), {{40, 18, 12}, {40, 30, 12}, {20, 30, 12}}));
  scene.paint();
  EXPECT_NEAR(scene.m_output.getVisibleArea(slab), 16 * 20, 1e-9);
}

// The host may want to see what was there without the glass.
TEST(PaintFragmentTest, WhatKeepsItsBackgroundIsAlsoPaintedUntinted) {
  for (uint32_t const upperFlags : {0u, uint32_t(GElementAttrVhlr::EF_IN_FRONT)}) {
    SampleScene scene(/*paintObjects=*/false);
    RefPtr<GPolymeshAttrVhlr> const lower = scene.makeAttr(0xFF, GPolymeshAttrVhlr::PF_KEEP_BACKGROUND);
    GBspTreeObjVhlrBase const* const face = scene.add(makeRectangle(lower.get(), {10, 10}, {20, 20}, 1));
    RefPtr<GPolymeshAttrVhlr> const upper = scene.makeAttr(0x8000FF00, 0, upperFlags);
    GBspTreeObjVhlrBase const* const glass = scene.add(makeRectangle(upper.get(), {10, 10}, {20, 20}, 2));
    scene.paint();
    EXPECT_NEAR(scene.m_output.getVisibleArea(glass), 100, 1e-9);
    EXPECT_NEAR(scene.m_output.getVisibleArea(face), upperFlags ? 100 : 0, 1e-9);
    EXPECT_EQ(scene.m_output.m_polygons[0]->m_color, upperFlags ? 0xFFu : 0x7F80u);
  }
}

// They are cut along the outline, the box and the plane of a slope. Here u, v is x, y.
TEST(PaintFragmentTest, FragmentsKeepTheirSurfaceParameters) {
  SampleScene scene;
  XYZ const corners[4] = {{10, 10, 5}, {30, 10, 5}, {30, 30, 5}, {10, 30, 5}};
  UV const uvs[4] = {{10, 10}, {30, 10}, {30, 30}, {10, 30}};
  scene.add(Owner<GQuadVhlr>(new GQuadVhlr(corners, uvs, XYZ(0, 0, 1), scene.makeAttr().get())));
  scene.add(makeConvex(scene.makeAttr().get(), {{15, 15, 0}, {25, 17, 10}, {15, 25, 0}}));
  scene.paint();
  int numFragments = 0;
  for (int i = 0; i < scene.m_output.m_polygons.size(); ++i) {
    GPolygonVhlr const& polygon = *scene.m_output.m_polygons[i];
    if (polygon.getFace() != scene.m_faces[0]) continue;
    ++numFragments;
    for (int k = 0; k < polygon.getNumPoints(); ++k) EXPECT_LT(vecDist2d(polygon.getPoint(k), polygon.getUV(k)), 1e-9);
  }
  EXPECT_EQ(numFragments, 6);
}

TEST(PaintFragmentTest, SomeFacesOnlyHide) {
  constexpr uint32_t WHITE = 0xFFFFFF;
  struct {
    uint32_t color, flags, elementFlags;
    double area;
  } const cases[] = {
      {0xFF, 0, 0, 100},
      {WHITE, 0, 0, 0},
      {WHITE, GPolymeshAttrVhlr::PF_KEEP_BACKGROUND, 0, 100},
      {0xFF, GPolymeshAttrVhlr::PF_IMAGE, 0, 0},
      {0xFF, 0, GElementAttrVhlr::EF_NOT_PAINTED, 0},
      {0xFF, GPolymeshAttrVhlr::PF_KEEP_BACKGROUND, GElementAttrVhlr::EF_NOT_PAINTED, 100},
      {0xFF, GPolymeshAttrVhlr::PF_PROBE, 0, 0},
  };
  for (auto const& c : cases) {
    SampleScene scene(/*paintObjects=*/true);
    GBspTreeObjVhlrBase const* farther = scene.addSquare(10, 1);
    RefPtr<GPolymeshAttrVhlr> const attr = scene.makeAttr(c.color, c.flags, c.elementFlags);
    GBspTreeObjVhlrBase const* face = scene.add(makeRectangle(attr.get(), {15, 15}, {25, 25}, 2));
    scene.paint();
    EXPECT_NEAR(scene.m_output.getVisibleArea(face), c.area, 1e-9) << &c - cases;
    EXPECT_NEAR(scene.m_output.getVisibleArea(farther), 75, 1e-9);
  }
}

// A face from outside the tree. A probe paints nothing and learns the same.
TEST(PaintFragmentTest, FacesAreTriedAgainstTheTree) {
  struct {
    double low, z;
    bool isVisible;
  } const cases[] = {{10, 9, true}, {10, 1, false}, {12, 1, true}, {70, 1, true}};
  for (auto const& c : cases) {
    for (bool const isProbe : {false, true}) {
      SampleScene scene(/*paintObjects=*/false);
      scene.addSquare(10, 5);
      scene.paint();
      scene.m_output.m_polygons.clear();
      RefPtr<GPolymeshAttrVhlr> const attr = scene.makeAttr(0xFF, isProbe * GPolymeshAttrVhlr::PF_PROBE);
      scene.m_tree.paintPolygon(*makeRectangle(attr.get(), {c.low, c.low}, {c.low + 10, c.low + 10}, c.z));
      EXPECT_EQ((attr->m_flags & GPolymeshAttrVhlr::PF_HAS_OUTPUT) != 0, c.isVisible);
      EXPECT_EQ(scene.m_output.m_polygons.empty(), isProbe || !c.isVisible);
      EXPECT_EQ(scene.m_output.m_numFlushes, isProbe ? 0 : 1);
    }
  }
}

// Their planes cross, but less than splits take notice of. Neither hides the other.
TEST(PaintFragmentTest, FacesMayNearlyCoincideWhereDepthsAreExact) {
  SampleScene scene;
  scene.m_viewport->m_depthTolerance = 1e-6;
  scene.addSquare(10, 1);
  constexpr double LOW = 1 - 2e-5, HIGH = 1 + 2e-5;
  scene.add(makeConvex(scene.makeAttr().get(), {{10, 10, LOW}, {20, 10, HIGH}, {20, 20, HIGH}, {10, 20, LOW}}));
  scene.paint();
  EXPECT_NEAR(scene.m_output.getVisibleArea(nullptr), 200, 1e-9);
}

// All in one leaf, and each a part of what is seen.
TEST(PaintFragmentTest, ThousandsOfFacesMayLieOverOneAnother) {
  SampleScene scene(/*paintObjects=*/false);
  for (int i = 0; i < 20000; ++i) {
    std::vector<XYZ> const corners = {{10.1, 10.1, 0.1 * i}, {10.2, 10.1, 0.1 * i}, {10.1, 10.2, 0.1 * i}};
    scene.add(makeConvex(scene.makeAttr(0x80000000).get(), corners));
  }
  scene.paint();
  EXPECT_NEAR(scene.m_output.getVisibleArea(scene.m_faces[0]), 0.005, 1e-9);
  EXPECT_EQ(scene.m_output.m_polygons[0]->m_color, 0u);
}

}
