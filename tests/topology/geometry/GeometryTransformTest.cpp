/*
 * Puts geometries into order, turns them inside out and moves them, then checks the result by
 * independent means. Order is judged by the tags. For orientation, expectOutwardFaces compares
 * normals with a point inside the body and loop directions with the normals. For transforms,
 * getEnds records the edge ends before the call; these are moved by the same matrix and compared
 * with what the edges give afterwards.
 */
#include <gtest/gtest.h>

#include "basalt/Vectors.h"
#include "topology/Orientation.h"
#include "topology/SampleSolids.h"
#include "topology/edges/Edge.h"
#include "topology/geometry/Geometry.h"
#include "topology/geometry/NormalizeGeometryPredicate.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

std::vector<int> getTags(OwnerArr<Edge> const& nodes) {
  std::vector<int> tags;
  for (int i = 0; i < nodes.size(); ++i) tags.push_back(nodes[i]->getTag());
  return tags;
}

TEST(GeometryTransformTest, EdgesAreOrderedByTag) {
  struct {
    std::vector<int> tags, sorted;
  } const cases[] = {
      {{1, 4, 9, 2, 6}, {1, 2, 4, 6, 9}},
      {{3, 5, -1}, {-1, 3, 5}},
      {{5, -1, 2, 7}, {2, 5, 7, -1}},
      {{1, 2, 3}, {1, 2, 3}},
  };
  for (auto const& test : cases) {
    Geometry geom{TessEpsCntrl()};
    for (int tag : test.tags) {
      auto* const edge = new Edge;
      edge->setTag(tag);
      geom.acquireEdge(edge);
    }
    // Tagged edges come out ascending, but the place of the tag -1 depends on the input: it comes
    // first out of {3, 5, -1} and last out of {5, -1, 2, 7}.
    geom.normalize(NormalizeGeometryPredicate(), /*keepFaceOrder=*/false);
    EXPECT_EQ(getTags(geom.getEdgeList()), test.sorted);
  }
}

TEST(GeometryTransformTest, FacesAreOrderedByTag) {
  Owner<Geometry> const box = makeBox();
  int const tags[] = {5, -1, 2, 9, 7, 1}, sorted[] = {1, 2, 5, 7, 9, -1};
  for (int i = 0; i < 6; ++i) getFace(*box, i)->setTag(tags[i]);
  box->normalize(NormalizeGeometryPredicate(), /*keepFaceOrder=*/true);
  for (int i = 0; i < 6; ++i) EXPECT_EQ(getFace(*box, i)->getTag(), tags[i]);
  box->normalize(NormalizeGeometryPredicate(), /*keepFaceOrder=*/false);
  // Unlike with the edges above, the tag -1 goes last here although it is the smallest number.
  for (int i = 0; i < 6; ++i) EXPECT_EQ(getFace(*box, i)->getTag(), sorted[i]);
}

// Whether each face still looks away from the point inside, with its loops counter-clockwise about its normal.
void expectOutwardFaces(Geometry const& geom, XYZ const& inside, bool outward = true) {
  for (int i = 0; i < geom.m_faces.size(); ++i) {
    Face const& face = *getFace(geom, i);
    XYZ pnt, normal;
    Edge const& edge = *face.getFirstLoop()->first();
    face.evaluate(edge.getPnt(0)[edge.getSide(&face)], pnt, nullptr, nullptr, normal);
    // One point per face is enough for a convex body, since the way from inside to any point of a
    // face has a positive part along its outward normal. For the top of the unit box the product
    // is 0.5.
    EXPECT_EQ(vecDot(pnt - inside, normal) > 0, outward) << i;
    bool const isCCW = face.getFirstLoop()->signedAreaOfPolygonWRTCoordSys() > 0;
    EXPECT_EQ(isCCW, isOuterLoopCCWInParameters(&face)) << i;
  }
}

TEST(GeometryTransformTest, OrientationIsReversed) {
  Owner<Geometry> const box = makeBox();
  expectOutwardFaces(*box, {0.5, 0.5, 0.5});
  box->flipOrientation();
  expectOutwardFaces(*box, {0.5, 0.5, 0.5}, /*outward=*/false);
  box->flipOrientation();
  expectOutwardFaces(*box, {0.5, 0.5, 0.5});
}

// The ends of the edges, as seen from both faces.
std::vector<XYZ> getEnds(Geometry const& geom) {
  // Four points are added per edge: first and last on side 0, then the same on side 1. Index 5 is
  // therefore the last point of edge 1 on side 0.
  std::vector<XYZ> ends;
  for (int i = 0; i < geom.allEdgeCount(); ++i) {
    Edge const& edge = *geom.getEdgeList()[i];
    for (int side : {0, 1})
      for (int pnt : {0, edge.numPnts() - 1})
        EXPECT_EQ(edge.getEdgePntXyz(pnt, side, ends.emplace_back()), ERR_SUCCESS);
  }
  return ends;
}

TEST(GeometryTransformTest, BodiesAreScaledAndMirrored) {
  Trf twice, mirror, shear;
  twice.scaleLeft(2);
  mirror.setMirrorTrf(XYZ(0, 0, 0), XYZ(1, 0, 0));
  // A single entry off the diagonal changes angles, and transform refuses such a matrix.
  shear.m[0][1] = 0.5;
  struct {
    Owner<Geometry> geom;
    XYZ inside;
    double volume, area;  // of twice the size
  } bodies[] = {{makeBox({1, 2, 3}), {0.5, 0.5, 0.5}, 48, 88}, {makeCylinder(1, 2), {0.1, 0.1, 1}, 16 * PI, 24 * PI}};
  // geom and inside are references, so the steps build on each other: the mirror acts on the body
  // already doubled. The numbers fit both steps, as 1 * 2 * 3 * 8 = 48 and 22 * 4 = 88, and a
  // mirror image keeps volume and area.
  for (auto& [geom, inside, expectedVolume, expectedArea] : bodies) {
    std::vector<XYZ> expected = getEnds(*geom);
    for (Trf const* trf : {&twice, &mirror}) {
      std::vector<bool> flipped;
      for (int i = 0; i < geom->m_faces.size(); ++i) flipped.push_back(getFace(*geom, i)->isNormalFlipped());
      EXPECT_EQ(geom->transform(*trf), ERR_SUCCESS);
      for (XYZ& end : expected) trf->transformPoint(end);
      trf->transformPoint(inside);

      std::vector<XYZ> const ends = getEnds(*geom);
      ASSERT_EQ(ends.size(), expected.size());
      for (size_t i = 0; i < ends.size(); ++i) EXPECT_TRUE(vecAlmostEqual(ends[i], expected[i])) << i;
      expectOutwardFaces(*geom, inside);
      EXPECT_TRUE(geom->validate(GVT_SOLID));
      double volume;
      EXPECT_EQ(geom->computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
      EXPECT_NEAR(volume, expectedVolume, 1e-6 * expectedVolume);
      EXPECT_NEAR(geom->computeTotalArea(), expectedArea, 1e-6 * expectedArea);
      // A mirror reverses handedness, so each face has to change its flipped flag to go on looking
      // outward, while scaling leaves the flags alone.
      for (int i = 0; i < geom->m_faces.size(); ++i)
        EXPECT_EQ(getFace(*geom, i)->isNormalFlipped() != flipped[i], trf == &mirror) << i;
    }
    EXPECT_EQ(geom->transform(shear), ERR_BAD_ARGUMENTS);
    // The refused call must not have moved the edges before it gave up.
    EXPECT_TRUE(vecAlmostEqual(getEnds(*geom)[5], expected[5]));
  }
}

}
