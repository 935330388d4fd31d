/*
 * Checks how a geometry is divided into connected parts and how faces are picked by direction.
 * Faces belong together if a path over shared edges and active faces joins them;
 * splitGeometryComponents makes a geometry of each part, but leaves cavities with the body around
 * them. Further tests give each outer loop of a face a face of its own and look for faces that
 * point along a vector. Faces are mostly recognised by their tags, which on a plain box are 1 to 6
 * in the order of getFace.
 */
#include "geomops/shells/GeomComponents.h"

#include <gtest/gtest.h>

#include "pictor/nodes/GNode.h"
#include "topology/BodyMeasures.h"
#include "topology/SampleSolids.h"
#include "topology/copying/GeomCopyData.h"

namespace {

std::vector<int> getTags(Arr<Face const*> const& faces) {
  std::vector<int> tags;
  for (Face const* face : faces) tags.push_back(face->getTag());
  return tags;
}

// The second box has the tags 11 to 16 on its faces.
Owner<Geometry> makeTwoBoxes() {
  Owner<Geometry> geom = makeBox(), other = makeBox();
  // The components are sets ordered by tag, in which faces with equal tags would count as one, so
  // the second box needs tags of its own.
  for (int i = 0; i < 6; ++i) getFace(*other, i)->setTag(11 + i);
  geom->transferContent(other.get());
  return geom;
}

TEST(GeomComponentsTest, FacesAreJoinedByEdges) {
  Owner<Geometry> const geom = makeTwoBoxes();
  Arr<crs::Set<Face const*, CompareGNodesByTags>> components;
  ASSERT_EQ(findGeomComponents(geom.get(), components), ERR_SUCCESS);
  ASSERT_EQ(components.size(), 2);
  EXPECT_EQ(components[0].size(), 6u);
  EXPECT_TRUE(components[1].count(getFace(*geom, 6)));

  // A ring of inactive faces is a border.
  for (int i : {2, 3, 4, 5}) getFace(*geom, i)->setInactive();
  ASSERT_EQ(findGeomComponents(geom.get(), components), ERR_SUCCESS);
  EXPECT_EQ(components.size(), 3);
  EXPECT_EQ(components[0].size(), 1u);
  crs::Set<Face const*, CompareGNodesByTags> faces;
  // Starting from an inactive face is no error, but finds nothing, not even the face itself.
  EXPECT_EQ(findConnectedFaces(getFace(*geom, 2), faces), ERR_SUCCESS);
  EXPECT_TRUE(faces.empty());
}

TEST(GeomComponentsTest, ComponentsBecomeGeometries) {
  Owner<Geometry> const geom = makeTwoBoxes();
  // Both pieces must still have six faces, so the splitting may not take faces with equal tags for
  // the same one.
  getFace(*geom, 7)->setTag(1);  // the tag of a face of the first box
  OwnerArr<Geometry> pieces;
  // Already in the list to show that pieces are appended: the results are at 1 and 2.
  pieces.append(makeSheet({makeCircle(3)}));
  ASSERT_EQ(splitGeometryComponents(geom.get(), pieces, GeomCopyData(/*generator=*/nullptr)), ERR_SUCCESS);
  ASSERT_EQ(pieces.size(), 3);
  for (int i : {1, 2}) {
    EXPECT_EQ(pieces[i]->getNumActiveFaces(), 6);
    EXPECT_EQ(pieces[i]->allEdgeCount(), 12);
    EXPECT_EQ(getFace(*pieces[i], 0)->getTag(), i == 1 ? 1 : 11);
  }
  // The pieces are copies; the source keeps its twelve faces.
  EXPECT_EQ(geom->getNumActiveFaces(), 12);
}

TEST(GeomComponentsTest, CavitiesStayInTheirBodies) {
  // A hollow body, whose cavity touches its side, in the cavity of another one; and a body inside out in nobody's.
  Owner<Geometry> const geom = makeBoxBetween({4, 4, 3}, {5, 5, 4}, /*isInsideOut=*/true);
  // The small cavity was put in before the body that holds it, so the matching can't depend on the
  // order of the shells.
  geom->transferContent(makeBoxBetween({0, 0, 0}, {9, 9, 9}).get());
  geom->transferContent(makeBoxBetween({3, 3, 3}, {6, 6, 6}).get());
  geom->transferContent(makeBoxBetween({2, 2, 2}, {7, 7, 7}, /*isInsideOut=*/true).get());
  geom->transferContent(makeBoxBetween({10, 0, 0}, {11, 1, 1}, /*isInsideOut=*/true).get());
  OwnerArr<Geometry> pieces;
  ASSERT_EQ(splitGeometryComponents(geom.get(), pieces, GeomCopyData(/*generator=*/nullptr)), ERR_SUCCESS);
  ASSERT_EQ(pieces.size(), 3);
  // The cavity from 2 to 7 belongs to the large box: 729 - 125 = 604. The small one lies within
  // both the large box and the box from 3 to 6, and goes to the inner of the two: 27 - 1 = 26. The
  // last body has nothing around it and stays a piece of its own, with a negative volume.
  expectSolid(*pieces[0], 9 * 9 * 9 - 5 * 5 * 5);
  expectSolid(*pieces[1], 3 * 3 * 3 - 1);
  EXPECT_NEAR(getVolume(*pieces[2]), -1, 1e-9);
}

TEST(GeomComponentsTest, EachOuterLoopGetsAFace) {
  Owner<Geometry> const geom = makeSheet({makeRectangle({0, 0}, {9, 9}), makeHole({3, 3}, {6, 6}),
                                          makeRectangle({20, 0}, {29, 9}), makeRectangle({4, 4}, {5, 5})});
  // Of the four loops only the one from 3 to 6 is a hole. The square from 4 to 5 is an island in
  // it and gets a face like the other two outer loops.
  ASSERT_EQ(splitFacesWithMultipleOuterLoops(geom.get()), ERR_SUCCESS);
  EXPECT_EQ(geom->getNumActiveFaces(), 3);
}

TEST(GeomComponentsTest, FacesAreFoundByDirection) {
  // The second face fills the hole of the first one.
  Owner<Geometry> const plate =
      makePolyhedron({{0, 0, 0}, {9, 0, 0}, {9, 9, 0}, {0, 9, 0}, {3, 3, 0}, {6, 3, 0}, {6, 6, 0}, {3, 6, 0}},
                     {{{0, 1, 2, 3}, {4, 7, 6, 5}}, {{4, 5, 6, 7}}});
  Owner<Geometry> const box = makeBox(), flaggedBox = makeBox(), cylinder = makeCylinder(), flagged = makeCylinder();
  getFace(*flaggedBox, 1)->setFlag(GF_TWO_SIDED, true);
  getFace(*flagged, 0)->setFlag(GF_TWO_SIDED, true);
  // The length of the direction doesn't matter, and any face leaning towards it counts: (1, 1, 1)
  // finds three sides of the box. With twoSided, a flagged face is also found from behind, as the
  // top is for (0, 0, -1). Without it, the flagged top of the box is left out even from the front,
  // while the flagged face of the cylinder is still found. withoutPlugs drops face 2 of the plate,
  // which fills the hole of face 1.
  struct {
    Geometry const* geom;
    XYZ direction;
    bool withoutPlugs, twoSided;
    std::vector<int> tags;
  } const cases[] = {
      {box.get(), {0, 0, 1}, false, false, {2}},           {box.get(), {0, 0, 5}, false, true, {2}},
      {box.get(), {1, 1, 1}, false, false, {2, 4, 5}},     {flaggedBox.get(), {0, 0, 1}, false, false, {}},
      {flaggedBox.get(), {0, 0, -1}, false, true, {1, 2}}, {cylinder.get(), {0, 1, 0}, false, false, {1}},
      {flagged.get(), {0, 1, 0}, false, false, {1}},       {flagged.get(), {0, -1, 0}, false, true, {1, 2}},
      {plate.get(), {0, 0, 1}, false, false, {1, 2}},      {plate.get(), {0, 0, 1}, true, false, {1}},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(&c - cases);
    Arr<Face const*> faces;
    EXPECT_EQ(findDirectedFaces(c.geom, c.direction, c.withoutPlugs, c.twoSided, &faces), ERR_SUCCESS);
    EXPECT_EQ(getTags(faces), c.tags);
  }
  Arr<Face const*> faces;
  // XYZ() is refused as a direction, with an error rather than an empty result.
  EXPECT_EQ(findDirectedFaces(box.get(), XYZ(), false, false, &faces), ERR_BAD_ARGUMENTS);
}

}
