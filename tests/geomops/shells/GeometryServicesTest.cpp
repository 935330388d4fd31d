/*
 * Tests helpers that work on a geometry as a whole: they judge whether it is empty, drop its nodes
 * from a table, compare, tag, restyle or hide its parts, and build one from a bounded space. Each
 * test makes its own sample bodies and reads the effect back from the faces, edges and tables. The
 * table tests need a generator that is attached to the geometry before the call.
 */
#include "geomops/shells/GeometryServices.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "history/LocalGeomGenerator.h"
#include "pictor/draw/BoundedSpace.h"
#include "pictor/nodes/TransparencyFlags.h"
#include "topology/SampleSolids.h"
#include "topology/loops/EdgeLoopIter.h"

namespace {

// Goes through the ids up to and including the highest and skips those without a node, so gaps in
// the numbering don't matter.
int countNodes(GeomTable const& table) {
  int count = 0;
  for (int id = 0; id <= table.getMaxId(); ++id) count += table.getGNode(id) != nullptr;
  return count;
}

TEST(GeometryServicesTest, InactiveFacesDontCount) {
  Owner<Geometry> const sheet = makeSheet({makeCircle(3)});
  EXPECT_FALSE(geomIsEmpty(sheet.get()));
  // The face stays in the sheet; emptiness is judged by active faces alone.
  getFace(*sheet, 0)->setInactive();
  EXPECT_TRUE(geomIsEmpty(sheet.get()));
}

// Two boxes with the same tags; the table has the first one.
TEST(GeometryServicesTest, TablesForgetTheNodesOfAGeometry) {
  Owner<Geometry> const box = makeBox(), twin = makeBox();
  LocalGeomGenerator generator;
  auto const fill = [&] {
    // Assigning in place keeps the address that both boxes were given, so their pointers remain
    // good after the table is renewed.
    generator = LocalGeomGenerator();
    EXPECT_EQ(generator.addFacesAndEdgesToGeomTable(box.get(), false, false, false), ERR_SUCCESS);
    // 6 faces and 12 edges.
    EXPECT_EQ(countNodes(generator.getGeomTable()), 18);
  };
  box->setCurGeomGenerator(&generator);
  twin->setCurGeomGenerator(&generator);
  fill();
  // The twin's tags are in the table but the nodes there belong to the box, so the check keeps all
  // 18.
  cleanGeometryFromGeomTableWithCheck(twin.get());
  EXPECT_EQ(countNodes(generator.getGeomTable()), 18);
  cleanGeometryFromGeomTableWithCheck(box.get());
  EXPECT_EQ(countNodes(generator.getGeomTable()), 0);
  fill();
  // Without the check equal tags are enough, and the twin empties the table of the box.
  cleanGeometryFromGeomTable(twin.get());
  EXPECT_EQ(countNodes(generator.getGeomTable()), 0);
}

TEST(GeometryServicesTest, ChangedFacesAreNamed) {
  Owner<Geometry> const box = makeBox(), same = makeBox(), higher = makeBox({1, 1, 2});
  // The 77 is there beforehand to show that changed tags are added to the set and nothing is
  // removed from it.
  crs::Set<int> tags = {77};
  getGeometryFaceChanges(box.get(), same.get(), &tags);
  EXPECT_EQ(tags, crs::Set<int>({77}));
  getGeometryFaceChanges(box.get(), higher.get(), &tags);
  // The top and the four sides differ in the taller box; only the face with the tag 1 stays as it
  // was.
  EXPECT_EQ(tags, crs::Set<int>({2, 3, 4, 5, 6, 77}));
}

TEST(GeometryServicesTest, CutFacesAreTagged) {
  Owner<Geometry> const box = makeBox();
  Face* const cutFace = getFace(*box, 1);
  // An edge counts as untagged at -1, and tagCutFaceAndEdges takes no others.
  for (EdgeLoopIter it(cutFace); !it.isDone(); it.increment()) it.data()->setTag(-1);
  Owner<Geometry> const region = makeSheet({makeCircle(3)});
  for (EdgeLoopIter it(getFace(*region, 0)); !it.isDone(); it.increment()) it.data()->setTag(-1);
  Owner<GFace> const taken(region->m_faces.take(0));
  Face* const sideFace = getFace(*box, 2);
  // The region is lent to the side face while taken still owns it. It has to be released again
  // below, or two owners would hold the same face.
  sideFace->m_regions.append(taken.get());

  // 50 is for the face, 51 for the edges of its loop and 52 for those of the region on the other
  // face.
  EXPECT_EQ(tagCutFaceAndEdges(*cutFace, 50, 51, 52), ERR_SUCCESS);
  EXPECT_EQ(cutFace->getTag(), 50);
  for (EdgeLoopIter it(cutFace); !it.isDone(); it.increment()) EXPECT_EQ(it.data()->getTag(), 51);
  for (EdgeLoopIter it(taken.get()); !it.isDone(); it.increment()) EXPECT_EQ(it.data()->getTag(), 52);
  sideFace->m_regions.release(0);

  DbgReportCapture const reports;
  // The edges have the tag 51 by now, so the call fails. The face has its new tag all the same,
  // since it is tagged before the edges are refused.
  EXPECT_EQ(tagCutFaceAndEdges(*cutFace, 60, 61, 62), ERR_FAILURE);
  EXPECT_EQ(cutFace->getTag(), 60);
  EXPECT_EQ(reports.count("Cut edge should be untagged."), 1);
}

TEST(GeometryServicesTest, StylesAreCleared) {
  for (bool const clearsFaceFlag : {false, true}) {
    Owner<Geometry> const box = makeBox();
    Face* const face = getFace(*box, 2);
    Edge* const edge = face->getFirstLoop()->first();
    box->setGStyleId(ElementId(5));
    face->setGStyleId(ElementId(6));
    face->setRenderStyleId(ElementId(7));
    face->setFlag(GF_TRANSPARENT, true);
    edge->setGStyleId(ElementId(8));
    // The styles go in both rounds; the second argument only decides whether the face loses its
    // transparency flag as well.
    clearGeometryOfCategoriesAndStyles(box.get(), clearsFaceFlag);
    for (GNode const* node : std::initializer_list<GNode const*>{box.get(), face, edge})
      EXPECT_EQ(node->getGStyleId(), ElementId());
    EXPECT_EQ(face->getRenderStyleId(), ElementId());
    EXPECT_EQ(face->isFlagSet(GF_TRANSPARENT), !clearsFaceFlag);
  }
}

TEST(GeometryServicesTest, SeamsAreHidden) {
  Owner<Geometry> const cylinder = makeCylinder();
  crs::Set<int> const noTags;
  // An empty set allows no edge to be hidden, whereas the null pointer further down puts no limit
  // on the edges.
  hideEdgesBetweenTangentFaces(cylinder.get(), &noTags, TENTH_DEGREE);
  auto const countHidden = [&] {
    int count = 0;
    for (int i = 0; i < cylinder->allEdgeCount(); ++i) {
      count += cylinder->getEdgeList()[i]->getVisibleType() == VT_HIDDEN;
    }
    return count;
  };
  EXPECT_EQ(countHidden(), 0);
  Edge* const seam = getFace(*cylinder, 0)->getFirstLoop()->last();
  // An edge with VT_TAG keeps it, which leaves one other seam for the call to hide.
  seam->setVisibleType(VT_TAG);
  hideEdgesBetweenTangentFaces(cylinder.get(), /*edgeTags=*/nullptr, TENTH_DEGREE);
  EXPECT_EQ(countHidden(), 1);
  EXPECT_EQ(seam->getVisibleType(), VT_TAG);
}

TEST(GeometryServicesTest, BoundedSpacesBecomeBoxes) {
  double const low[3] = {0, 0, 0}, high[3] = {2, 3, 4};
  LocalGeomGenerator generator;
  Geometry geom{TessEpsCntrl()};
  geom.setCurGeomGenerator(&generator);
  ASSERT_EQ(createGeometryFromBoundedSpace(BoundedSpace(Outline(low, high)), &geom), ERR_SUCCESS);
  EXPECT_EQ(geom.getNumActiveFaces(), 6);
  ASSERT_EQ(geom.allEdgeCount(), 12);
  // Collects the ends of all edges; together they must span just the box from low to high.
  Outline box;
  for (int i = 0; i < 12; ++i) {
    XYZ start, end;
    EXPECT_EQ(geom.getEdgeList()[i]->getEndsXyz(start, end), ERR_SUCCESS);
    box.addPoint(start);
    box.addPoint(end);
  }
  EXPECT_TRUE(almostEqual(box.getMinimumPoint(), low));
  EXPECT_TRUE(almostEqual(box.getMaximumPoint(), high));
  EXPECT_FALSE(geom.isGeometryOpen());
  double volume = 0;
  // Open geometries aren't allowed here, so the faces must close up to give 2 * 3 * 4 = 24.
  EXPECT_EQ(geom.computeVolume(&volume, /*allowOpen=*/false), ERR_SUCCESS);
  EXPECT_NEAR(volume, 24, 1e-9);

  // The missing geometry is refused as an argument. With a geometry to fill, the same default
  // space is a failure instead.
  EXPECT_EQ(createGeometryFromBoundedSpace(BoundedSpace(), nullptr), ERR_BAD_ARGUMENTS);
  Geometry flat{TessEpsCntrl()};
  EXPECT_EQ(createGeometryFromBoundedSpace(BoundedSpace(), &flat), ERR_FAILURE);
}

}
