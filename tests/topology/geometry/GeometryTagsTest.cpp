/*
 * Follows tags from the nodes of a geometry to the table that finds nodes by tag, and back. A
 * face's tag is its index plus 1 and an edge's its index plus 101, so the expected indices can be
 * worked out by hand. Beyond plain lookups, the tests cover what happens to tags and table entries
 * when nodes clash, turn inactive or are deleted.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "history/GeomTable.h"
#include "history/LocalGeomGenerator.h"
#include "history/SampleNodes.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/Geometry.h"

namespace {

// The faces of a box have the tags 1 to 6, its edges 101 to 112.
constexpr int LAST_TAG = 112;

TEST(GeometryTagsTest, TableLeadsToTheNodes) {
  Owner<Geometry> const box = makeBox();
  GeomTable table;
  table.reserveId(LAST_TAG + 1);
  // Consistent means all or none: an empty table passes here and a full one below, while one
  // missing entry out of 18 gives GeneratedMixed.
  EXPECT_EQ(box->checkGeneratedStatus(table), GeneratedConsistent);
  box->putGeomInTable(&table);
  EXPECT_EQ(table.getGNode(6), getFace(*box, 5));
  EXPECT_EQ(table.getGNode(112), box->getEdgeList()[11]);

  crs::Set<int> tags;
  int duplicate = 0;
  EXPECT_EQ(box->checkGeneratedStatus(table, &duplicate, &tags), GeneratedConsistent);
  EXPECT_EQ(duplicate, -1);
  // The set still holds the tags of the first call, so the first face already clashes and its tag
  // 1 is reported. -1 means no duplicate.
  EXPECT_EQ(box->checkGeneratedStatus(table, &duplicate, &tags), GeneratedDuplicateTag);
  EXPECT_EQ(duplicate, 1);

  table.clearGeomPointerForId(105);
  EXPECT_EQ(box->checkGeneratedStatus(table), GeneratedMixed);
  box->clearGeomTableOfMembers(&table);
  EXPECT_EQ(table.getGNode(6), nullptr);
}

TEST(GeometryTagsTest, NodesAreFoundByTag) {
  Owner<Geometry> const box = makeBox();
  int maxTag = 0, maxLoopTag = 0;
  box->getMaxTag(maxTag, maxLoopTag);
  EXPECT_EQ(maxTag, LAST_TAG);
  EXPECT_EQ(box->getFaceWithTag(4), getFace(*box, 3));
  EXPECT_EQ(box->getFaceWithTag(104), nullptr);

  Arr<int> indices(maxTag), loopIndices(maxLoopTag + 1);
  box->fillInFaceAndEdgeTagIndices(indices, loopIndices);
  EXPECT_EQ(indices[6], 5);
  EXPECT_EQ(indices[111], 10);

  box->getEdgeList()[0]->setTag(2);
  DbgReportCapture const reports;
  crs::Map<int, GNode*> nodes;
  box->collectAllNodes(nodes);
  // Edge 101 now has the tag of face 1. The face keeps the entry and the edge is reported, so 18
  // nodes give 17 entries.
  EXPECT_EQ(nodes.size(), 17u);
  EXPECT_EQ(nodes[2], getFace(*box, 1));
  EXPECT_EQ(reports.count("Duplicate Edge id 2"), 1);
}

TEST(GeometryTagsTest, GeneratorDeletesItsOwnInactiveNodes) {
  LocalGeomGenerator generator;
  GeomStepList::setId(generator, 7);
  Owner<Geometry> const box = makeBox();
  box->setCurGeomGenerator(&generator);
  GeomTable& table = *generator.getGeomTableForWrite();
  table.reserveId(LAST_TAG + 1);
  // Face 0 is recorded under the generator, face 1 under none. Both become inactive below, but
  // just the first is the generator's to delete.
  for (int i : {0, 1}) table.updateGNodeRecord(i == 0 ? &generator : nullptr, i + 1, getFace(*box, i));
  for (int i : {0, 1}) box->removeFace(getFace(*box, i), /*makeInactive=*/true);

  box->markEdgesBasedOnActiveStatus();
  box->deleteInactiveGNodes(&generator);
  EXPECT_EQ(box->m_faces.size(), 5);
  EXPECT_EQ(getFace(*box, 0)->getTag(), 2);
  EXPECT_EQ(table.getGNode(1), nullptr);
  // Faces 0 and 1 lie opposite each other, so each edge still has one of the four side faces.
  EXPECT_EQ(box->allEdgeCount(), 12);
}

TEST(GeometryTagsTest, EdgesThatBecameInactiveAreReportedOnce) {
  Owner<Geometry> const sheet = makeSheet({{{0, 0}, {1, 0}, {0, 1}}});
  sheet->markEdgesBasedOnActiveStatus();
  sheet->getEdgeList()[1]->removeFromLoop(getFace(*sheet, 0), /*updateFaceEnvelope=*/false);
  crs::Set<int> tags;
  sheet->getTagsOfInactivedEdgesSinceMark(tags);
  EXPECT_EQ(tags, crs::Set<int>{102});
  // Asking also renews the marks, so the same edge isn't reported again.
  tags.clear();
  sheet->getTagsOfInactivedEdgesSinceMark(tags);
  EXPECT_TRUE(tags.empty());
}

}
