/*
 * Checks that a snapshot of a body can bring back its former geometry after later steps have
 * changed it. takeSnapshot records the body under a representation, notifyBeforeGNodeChange puts
 * aside a copy of a node that is about to change, and the reconstruct methods join the record,
 * these copies and the nodes that the table finds by tag into a body. So the order is to take,
 * announce, change and rebuild; an announcement after the change would save the wrong state.
 */
#include "topology/BodyMeasures.h"
#include "topology/snapshots/SnapshotData.h"

#include <gtest/gtest.h>

#include "DamagedBodies.h"
#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Journal.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "history/LocalGeomGenerator.h"
#include "topology/SampleProfiles.h"
#include "topology/SampleSolids.h"
#include "topology/geometry/NormalizeGeometryPredicate.h"
#include "topology/snapshots/GeometryExtractor.h"
#include "topology/validation/GeomValidationOptions.h"

namespace {

constexpr int CHANGING_ID = 5;
XYZ const UP(0, 0, 1);

bool journalHas(char const* text) {
  for (AString const& line : Journal::getLines())
    if (std::string(line.c_str()).find(text) != std::string::npos) return true;
  return false;
}

// A unit cube under the representation of an element, with its tags in a table.
struct SnapshotDataTest : testing::Test {
  // The table is a reference taken from the generator, so the generator must be declared first.
  LocalGeomGenerator generator;
  GeomTable const& table = generator.getGeomTable();
  GRep grep;
  Geometry* const cube = new Geometry(TessEpsCntrl());
  GeometryExtractor const extractor;
  NormalizeGeometryPredicate const order;
  SnapshotData snapshot;
  std::vector<std::vector<int>> tagsBefore;

  SnapshotDataTest() {
    grep.attachSubNode(cube);
    // Set before the extrusion, so that the table can find the new faces and edges by their tags.
    cube->setCurGeomGenerator(&generator);
    Owner<CurveLoop> const square = makePolygonLoop({{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0}});
    EXPECT_EQ(cube->extrudeCurveLoop(square.get(), UP, 1, -1, -1, 7, 8, ElementId(), ElementId()), ERR_SUCCESS);
    // Rebuilt bodies are given the same order, so their tags can be compared with tagsBefore one
    // by one. It has to be filled after this call.
    cube->normalize(order, /*keepFaceOrder=*/false);
    tagsBefore = getLoopTags(*cube);
  }

  Err take(crs::Map<int, NodeGeometry const*> const* excluded = nullptr) {
    return snapshot.takeSnapshot(grep, extractor, table, excluded);
  }
  // Every face and edge, as the host does before a step.
  bool announceAll() {
    // One flag runs through both passes: the faces must leave it false, and the edges decide the
    // result.
    bool edgesChange = false;
    for (int i = 0; i < cube->m_faces.size(); ++i)
      snapshot.notifyBeforeGNodeChange(cube->m_faces[i], CHANGING_ID, &edgesChange);
    EXPECT_FALSE(edgesChange);
    for (int i = 0; i < cube->allEdgeCount(); ++i)
      snapshot.notifyBeforeGNodeChange(cube->getEdgeList()[i], CHANGING_ID, &edgesChange);
    return edgesChange;
  }
  // Searches by the normal, since normalize may have moved the faces. Gives null if no face looks
  // up.
  Face* findTop() {
    for (int i = 0; i < 6; ++i) {
      XYZ pnt, normal;
      getFace(*cube, i)->evaluate(UV(0, 0), pnt, nullptr, nullptr, normal);
      if (normal.z > 0.5) return getFace(*cube, i);
    }
    return nullptr;
  }
  // Changes every surface and every edge.
  void scaleCube() {
    Trf scaling;
    scaling.scaleLeft(2);
    ASSERT_EQ(cube->transform(scaling), ERR_SUCCESS);
    ASSERT_NEAR(getVolume(*cube), 8, 1e-9);
  }
  void expectOldCube() {
    Owner<Geometry> rebuilt;
    ASSERT_EQ(snapshot.reconstructBRepGeometry(table, order, rebuilt), ERR_SUCCESS);
    EXPECT_EQ(getLoopTags(*rebuilt), tagsBefore);
    EXPECT_EQ(rebuilt->allEdgeCount(), 12);
    EXPECT_NEAR(getVolume(*rebuilt), 1, 1e-9);
    EXPECT_TRUE(rebuilt->validate(GeomValidationType(1)));
  }
  int countBackups() const {
    int geoms, faces, edgeEntries, backedFaces, backedEdges;
    snapshot.gatherStatistics(geoms, faces, edgeEntries, backedFaces, backedEdges);
    return backedFaces + backedEdges;
  }
};

TEST_F(SnapshotDataTest, FormerGeometryIsRebuilt) {
  for (SnapshotData::Type type :
       {SnapshotData::TopologyOnly, SnapshotData::TopologyWithBackups, SnapshotData::CopiedGeometry}) {
    SCOPED_TRACE(type);
    snapshot.setSnapshotType(type);
    ASSERT_EQ(take(), ERR_SUCCESS);
    EXPECT_TRUE(snapshot.isValid());
    expectOldCube();
  }
  // Going over to another type drops the snapshot held so far, so it has to be taken anew. After
  // the scaling the nodes in the table have the wrong size, and the old one can only come from the
  // backups.
  snapshot.setSnapshotType(SnapshotData::TopologyOnly);
  EXPECT_FALSE(snapshot.isValid());
  ASSERT_EQ(take(), ERR_SUCCESS);
  EXPECT_TRUE(announceAll());
  scaleCube();
  expectOldCube();
}

TEST_F(SnapshotDataTest, CubeWithAnExtrudedTopIsRebuilt) {
  ASSERT_EQ(take(), ERR_SUCCESS);
  EXPECT_TRUE(announceAll());
  Arr<Face*> tops;
  tops.append(findTop());
  Arr<double> distances;
  distances.append(1);
  ASSERT_EQ(cube->extrudeFacesByVariousDistances(tops, distances, UP), ERR_SUCCESS);
  EXPECT_NEAR(getVolume(*cube), 2, 1e-9);
  expectOldCube();
}

TEST_F(SnapshotDataTest, RemovedFacesNeedABackup) {
  ASSERT_EQ(take(), ERR_SUCCESS);
  Face* const top = findTop();
  int const tag = top->getTag();
  SnapshotData edgesOnly;
  ASSERT_EQ(edgesOnly.takeSnapshot(grep, extractor, table, nullptr), ERR_SUCCESS);
  // This snapshot hears of the edges alone. Once the top is gone from the table, it has neither a
  // node nor a copy for it, and must fail without leaving a body.
  for (int i = 0; i < 12; ++i) edgesOnly.notifyBeforeGNodeChange(cube->getEdgeList()[i], -1, nullptr);
  announceAll();
  cube->removeFace(top, /*makeInactive=*/false);
  ASSERT_FALSE(table.getGNode(tag));
  expectOldCube();

  Owner<Geometry> rebuilt;
  EXPECT_EQ(edgesOnly.reconstructBRepGeometry(table, order, rebuilt), ERR_FAILURE);
  EXPECT_FALSE(rebuilt);
  EXPECT_TRUE(journalHas(AString::format("Snapshot - Null face had no backup copy (tag %d)", tag).c_str()));
}

TEST_F(SnapshotDataTest, NodesMustBeFoundByTheirTags) {
  EXPECT_TRUE(SnapshotData::geomIsSuitableForSnapshot(table, *cube));
  Face* const face = getFace(*cube, 3);
  Edge* const edge = cube->getEdgeList()[5];
  int const otherFace = getFace(*cube, 0)->getTag();
  struct {
    GNode* node;
    int tag;
    char const* comment;
  } const cases[] = {
      {face, -1, "Snapshot - Trying to store topology of Face with invalid tag -1."},
      {face, otherFace, "Snapshot - Duplicate Face tag"},
      {edge, table.getMaxId() + 1, "Snapshot - Trying to store topology of GNode with invalid tag"},
      {edge, otherFace, "Snapshot - Duplicate edge tag"},
  };
  for (auto const& test : cases) {
    SCOPED_TRACE(test.comment);
    int const tag = test.node->getTag();
    // A good snapshot is taken first to show that the failed attempt with the wrong tag throws it
    // away: the dump then counts nothing. The old tag is put back at the end, as the cases share
    // one cube.
    ASSERT_EQ(take(), ERR_SUCCESS);
    test.node->setTag(test.tag);
    EXPECT_FALSE(SnapshotData::geomIsSuitableForSnapshot(table, *cube));
    EXPECT_EQ(take(), ERR_FAILURE);
    EXPECT_FALSE(snapshot.isValid());
    AString text;
    ADumpContext context(&text);
    snapshot.dump(context);
    context.flush();
    EXPECT_NE(std::string(text.c_str()).find("Geoms[0] Face[0] Edge[0] BkpFace[0] BkpEdge[0]"), std::string::npos);
    EXPECT_TRUE(journalHas(test.comment));
    test.node->setTag(tag);
  }
}

TEST_F(SnapshotDataTest, BackupsGoWhenNothingHasChanged) {
  ASSERT_EQ(take(), ERR_SUCCESS);
  announceAll();
  // Six faces and twelve edges. One of each is then changed and announced again; if the second
  // copy replaced the first, it would equal the changed node, and clearUnnecessaryBackups would
  // leave none instead of two.
  EXPECT_EQ(countBackups(), 18);
  Edge* const edge = cube->getEdgeList()[0];
  getFace(*cube, 0)->flipNormal();
  edge->m_first[0][0] += 0.5;
  EXPECT_TRUE(announceAll());  // the first backup stays
  snapshot.clearUnnecessaryBackups(table);
  EXPECT_EQ(countBackups(), 2);
  getFace(*cube, 0)->flipNormal();
  edge->m_first[0][0] -= 0.5;
  snapshot.clearUnnecessaryBackups(table);
  EXPECT_EQ(countBackups(), 0);
}

TEST_F(SnapshotDataTest, RepresentationsAreKept) {
  ASSERT_EQ(take(), ERR_SUCCESS);
  GRep const *first, *second, *own;
  Owner<GRep> owner;
  ASSERT_EQ(snapshot.reconstructGRep(40, table, &order, &first, nullptr), ERR_SUCCESS);
  EXPECT_EQ(first->getElementId(), 40);
  Outline box;
  EXPECT_TRUE(first->getBBox(&box));
  EXPECT_EQ(getLoopTags(static_cast<Geometry const&>(*first->getGeometry())), tagsBefore);
  // Without an owner the snapshot keeps the representation, and the next call hands out the same
  // geometry for another id. With an owner the caller gets a representation of its own.
  GBRep const* const geom = first->getGeometry();
  ASSERT_EQ(snapshot.reconstructGRep(41, table, &order, &second, nullptr), ERR_SUCCESS);
  EXPECT_EQ(second->getGeometry(), geom);
  ASSERT_EQ(snapshot.reconstructGRep(42, table, &order, &own, &owner), ERR_SUCCESS);
  EXPECT_EQ(own, owner.get());
  EXPECT_NE(own, second);

  // The map makes a difference even when empty: with a snapshot taken this way, the call succeeds
  // while the owner still holds a representation, and fails with both results empty once it holds
  // none.
  crs::Map<int, NodeGeometry const*> const excluded;
  ASSERT_EQ(take(&excluded), ERR_SUCCESS);
  EXPECT_EQ(snapshot.reconstructGRep(43, table, &order, &first, &owner), ERR_SUCCESS);  // the owner's is complete
  owner.reset();
  EXPECT_EQ(snapshot.reconstructGRep(43, table, &order, &first, &owner), ERR_FAILURE);
  EXPECT_FALSE(owner);
  EXPECT_FALSE(first);

  snapshot.setParseForGeometry(true);
  ASSERT_EQ(take(), ERR_SUCCESS);
  Owner<Geometry> rebuilt;
  EXPECT_EQ(snapshot.reconstructBRepGeometry(table, order, rebuilt), ERR_NOT_APPLICABLE);
}

TEST_F(SnapshotDataTest, AreStoredWithTheirBackups) {
  ASSERT_EQ(take(), ERR_SUCCESS);
  announceAll();
  std::vector<uint8_t> bytes;
  void* object = nullptr;
  // Stored before the scaling, of which the loaded snapshot is never told. The volume of 1 must
  // come from the backups among the bytes, as the table now leads to scaled nodes.
  ASSERT_EQ(storeObject(&snapshot, SnapshotData::s_GetARunTimeClass(), &bytes), ERR_SUCCESS);
  ASSERT_EQ(loadObject(bytes, SnapshotData::s_GetARunTimeClass(), &object), ERR_SUCCESS);
  Owner<SnapshotData> const loaded(static_cast<SnapshotData*>(object));
  EXPECT_TRUE(loaded->isValid());
  scaleCube();
  Owner<Geometry> rebuilt;
  ASSERT_EQ(loaded->reconstructBRepGeometry(table, order, rebuilt), ERR_SUCCESS);
  EXPECT_EQ(getLoopTags(*rebuilt), tagsBefore);
  EXPECT_NEAR(getVolume(*rebuilt), 1, 1e-9);
}

TEST_F(SnapshotDataTest, FailedCopiesAreNoSnapshot) {
  Face* const bad = getFace(*cube, 5);
  EdgeLoop* const loop = bad->getFirstLoop();
  // Face 5 keeps a loop that names face 4 as its face and starts at an edge of face 4. Copying
  // such a body fails, and no half-made snapshot may remain.
  loop->m_pFace = getFace(*cube, 4);
  loop->setNext(getFace(*cube, 4)->getFirstLoop()->first());
  snapshot.setSnapshotType(SnapshotData::CopiedGeometry);
  EXPECT_EQ(take(), ERR_FAILURE);
  EXPECT_FALSE(snapshot.isValid());
}

struct IsDeleted : crs::Closure1<ElementId, bool> {
  bool operator()(ElementId id) const override { return id == 30; }
};

TEST_F(SnapshotDataTest, DeletedElementsAreForgotten) {
  // Set before the snapshot, which remembers the style as a parent. updateForDeletion has to
  // strike out the ids that the closure confirms.
  cube->setGStyleId(ElementId(30));
  ASSERT_EQ(take(), ERR_SUCCESS);
  crs::Set<ElementId> parents;
  snapshot.addDeletionParents(nullptr, &parents);
  EXPECT_EQ(parents, crs::Set<ElementId>{ElementId(30)});
  snapshot.updateForDeletion(nullptr, IsDeleted());
  parents.clear();
  snapshot.addDeletionParents(nullptr, &parents);
  EXPECT_TRUE(parents.empty());
}

// The old tag goes to a new edge with the saved start, and the changed edge stays in the table
// under another tag. The new edge belongs to the body but borders no face yet.
TEST_F(SnapshotDataTest, ChangedEdgesAreMadeAnew) {
  Edge* const edge = cube->getEdgeList()[0];
  int const tag = edge->getTag();
  EdgePnt const start = edge->m_first;
  EdgeBackupMgr backups;
  backups.saveEdge(*edge);
  edge->m_first[0][0] += 0.5;
  Arr<Geometry*> geoms;
  geoms.append(cube);
  backups.remakeOriginalEdges(generator, geoms);
  auto const* const remade = static_cast<Edge const*>(table.getGNode(tag));
  ASSERT_NE(remade, edge);
  EXPECT_EQ(remade->getTag(), tag);
  EXPECT_EQ(remade->m_first[0][0], start[0][0]);
  EXPECT_FALSE(remade->getFace(0) || remade->getFace(1));
  EXPECT_NE(edge->getTag(), tag);
  EXPECT_EQ(table.getGNode(edge->getTag()), edge);
  EXPECT_TRUE(cube->ownsEdge(remade));
}

TEST(SnapshotOrderTest, ChangedStepsComeFirst) {
  SnapshotData snapshot;
  EXPECT_FALSE(snapshot.getResortOrder() || snapshot.getChangingGIds());
  // A changed step goes in front of the step that changes it. After 2, 1 the pair (3, 2) only
  // appends 3, and (1, 4) puts 4 right before 1: 2, 4, 1, 3. A pair that is in order already moves
  // nothing.
  struct {
    int changing, changed;
    std::vector<int> order;
  } const steps[] = {{1, 2, {2, 1}}, {3, 2, {2, 1, 3}}, {1, 4, {2, 4, 1, 3}}, {1, 2, {2, 4, 1, 3}}};
  for (auto const& step : steps) {
    snapshot.markAsOtherEdgesChanged(step.changing, step.changed);
    EXPECT_EQ(std::vector(snapshot.getResortOrder()->begin(), snapshot.getResortOrder()->end()), step.order);
  }
  EXPECT_EQ(*snapshot.getChangingGIds(), crs::Set<int>({1, 3}));
  EXPECT_EQ(snapshot.idxChangeEdgesOfOthers(4), 1);
  DbgReportCapture const reports;
  // In 2, 4, 1, 3 the changed step 3 already stands behind 2, which contradicts the pair, so it is
  // reported.
  snapshot.markAsOtherEdgesChanged(2, 3);
  EXPECT_EQ(reports.count("Unexpected: changed step after changing in SnapshotData?"), 1);
}

TEST_F(SnapshotDataTest, DamagedSnapshotsAreRefusedOrJudged) {
  ASSERT_EQ(take(), ERR_SUCCESS);
  announceAll();
  // A damaged snapshot may refuse to rebuild, but a body that it does hand out has to stand use.
  judgeDamaged(snapshot, [&](SnapshotData const& loaded) {
    Owner<Geometry> rebuilt;
    if (loaded.reconstructBRepGeometry(table, order, rebuilt) == ERR_SUCCESS) useBody(*rebuilt);
  });
}

}
