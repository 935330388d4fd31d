/*
 * Checks how a generator gives tags to faces, edges and curves. The update methods look up a
 * history key, take its old tag or a new one, and put the node under that tag into the GeomTable,
 * while the append methods record a key with a given tag and no node. The table also keeps which
 * generator owns a tag, by the id that GeomStepList::setId() sets, so a test that checks owners
 * sets the id first. Faces, edges and curves have separate key tables but share one range of tags.
 */
#include <gtest/gtest.h>

#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Reports.h"
#include "history/HistTypes.h"
#include "history/LocalGeomGenerator.h"
#include "history/SampleNodes.h"
#include "pictor/nodes/GPoint.h"

namespace {

TEST(GeomGenerator, keyMetAgainGivesItsOldTag) {
  LocalGeomGenerator generator;
  GeomStepList::setId(generator, 7);
  SampleFace faces[2];
  Edge edges[2];
  GPoint points[2];
  FaceHist const faceHist(CopiedFace, 4, -1);
  EdgeHist const edgeHist(BooleanEdge, 4, 5, 0);
  CurveHist const curveHist(CopiedPoint, 4, 5, 6, 7);
  CountingWatcher watcher;
  points[0].setWatcher(&watcher);
  // The second round brings new nodes with the old keys. The tags have to stay, and the nodes in
  // the table are replaced.
  for (int round = 0; round < 2; ++round) {
    SCOPED_TRACE(round);
    EXPECT_EQ(generator.updateForFace(&faces[round], faceHist), 0);
    EXPECT_EQ(generator.updateForEdge(&edges[round], edgeHist), 1);
    EXPECT_EQ(generator.updateForPoint(&points[round], curveHist), 2);
    EXPECT_EQ(generator.updateForFace(nullptr, faceHist), 0);  // asks for the tag alone
    EXPECT_EQ(generator.getFaceForHist(faceHist), &faces[round]);
    EXPECT_EQ(generator.getEdgeForHistForWrite(edgeHist), &edges[round]);
    EXPECT_EQ(generator.getGNodeForHist(curveHist), &points[round]);
  }
  // Told once, when the second point took the place of the first.
  EXPECT_EQ(watcher.m_count, 1);
  EXPECT_EQ(generator.getGeomTable().getMaxId(), 2);
  EXPECT_EQ(generator.getGeomTable().getGeomGeneratorId(2), 7);

  FaceHist face;
  EdgeHist edge;
  CurveHist curve;
  EXPECT_EQ(generator.getFaceHistForId(0, &face), ERR_SUCCESS);
  EXPECT_EQ(generator.getEdgeHistForIdAndType(1, BooleanEdge, &edge), ERR_SUCCESS);
  EXPECT_EQ(generator.getCurveHistForId(2, &curve), ERR_SUCCESS);
  EXPECT_TRUE(face == faceHist && edge == edgeHist && curve.isSame(curveHist));
  // The tag is right but the type isn't, and both have to match.
  EXPECT_EQ(generator.getEdgeHistForIdAndType(1, CopiedEdge, nullptr), ERR_FAILURE);
  // Tag 1 belongs to an edge, so it isn't found among the faces.
  EXPECT_EQ(generator.getFaceHistForId(1, &face), ERR_FAILURE);
  EXPECT_EQ(generator.getFaceHistForIdAndType(0, FaceHistType(-1), nullptr), ERR_FAILURE);  // -1 isn't any type
  EXPECT_EQ(generator.getFaceId(FaceHist(CopiedFace, 4, 0)), -1);
  EXPECT_EQ(generator.getFaceForHist(FaceHist(CopiedFace, 4, 0)), nullptr);

  DbgReportCapture reports;
  // Only the node goes. The key keeps its tag, and asking for the missing node gives null without
  // a report.
  generator.clearGeomTableEntry(0);
  EXPECT_EQ(generator.getFaceForHist(faceHist), nullptr);
  // Tag 1 holds an edge. Recording a face key for it is accepted silently, and the mismatch is
  // reported when the face is asked for.
  generator.appendFaceHist(1, FaceHist(JoinFace, 0, 0));
  EXPECT_EQ(reports.get().size(), 0);
  EXPECT_EQ(generator.getFaceForHist(FaceHist(JoinFace, 0, 0)), nullptr);
  EXPECT_EQ(reports.count("Not a face GNode"), 1);
}

TEST(GeomGenerator, recordedKeysKeepTheirTag) {
  LocalGeomGenerator generator;
  GPoint point;
  // Makes tags 0 to 2 before the id is set, so that a later change of owner can be seen.
  for (int key = 0; key < 3; ++key) generator.updateForPoint(&point, CurveHist(CopiedPoint, key, 0, 0, 0));
  GeomStepList::setId(generator, 5);

  DbgReportCapture reports;
  generator.appendEdgeHist(-1, EdgeHist());
  EXPECT_EQ(reports.count("Invalid id"), 1);
  generator.appendEdgeHist(1, EdgeHist());
  // The key already has tag 1 and keeps it, and the second request is reported.
  generator.appendEdgeHist(2, EdgeHist());
  EXPECT_EQ(reports.count("Change request was ignored"), 1);
  EXPECT_EQ(generator.getEdgeId(EdgeHist()), 1);
  EXPECT_EQ(generator.getGeomTable().getGeomGeneratorId(2), 5);  // claimed all the same
}

// Whoever comes first: a new element or the one whose tag was dropped.
TEST(GeomGenerator, tagsDroppedFromTheTableStayWithTheirKeys) {
  auto const key = [](int i) { return CurveHist(CopiedPoint, i, 0, 0, 0); };
  for (int dropped : {2, -1}) {
    for (int first : {1, 3}) {
      SCOPED_TRACE(testing::Message() << "dropped " << dropped << ", first " << first);
      LocalGeomGenerator recorded, generator;
      GPoint points[4];
      for (int i = 0; i < 3; ++i) recorded.updateForPoint(&points[i], key(i));
      // Keys 0 to 2 come with their tags but without nodes, so only the history knows that these
      // tags are taken.
      generator.copyHistory(recorded);
      generator.getGeomTableForWrite()->compress(dropped);
      // Key i has to get tag i in either order. If a new element looked at the shortened table
      // alone, key 3 could get the tag of a recorded key.
      EXPECT_EQ(generator.updateForPoint(&points[first], key(first)), first);
      EXPECT_EQ(generator.updateForPoint(&points[1], key(1)), 1);
      EXPECT_EQ(generator.updateForPoint(&points[3], key(3)), 3);
      EXPECT_EQ(generator.getGNodeForHist(key(1)), &points[1]);
      generator.getGeomTableForWrite()->compress(2);
      // Shortened once more, but tag 3 still belongs to key 3, so the new key gets 4.
      EXPECT_EQ(generator.updateForPoint(&points[0], key(4)), 4);
    }
  }
}

TEST(GeomGenerator, onlyTagsOfKnownKeysArePassedOver) {
  LocalGeomGenerator generator;
  for (int tag : {4, 1, 2}) generator.appendEdgeHist(tag, EdgeHist(CopiedEdge, tag, 0, 0));
  Edge edge;
  std::vector<int> tags;
  for (int key = 10; key < 16; ++key) {
    if (key == 14) generator.appendEdgeHist(8, EdgeHist(CopiedEdge, 8, 0, 0));
    tags.push_back(generator.updateForEdge(&edge, EdgeHist(CopiedEdge, key, 0, 0)));
  }
  // 1, 2 and 4 are taken, so the first four keys get 0, 3, 5 and 6. Tag 8 is recorded before the
  // fifth key, which still gets 7, and the last one has to pass over 8 to 9.
  EXPECT_EQ(tags, std::vector({0, 3, 5, 6, 7, 9}));
}

// The tags of keys (3, i, 0, 0), and for each tag the key that is found for it.
std::vector<std::pair<int, int>> getEdgeTags(GeomGenerator const& generator) {
  std::vector<std::pair<int, int>> tags;
  for (int key = 0; key < 6; ++key) {
    int const tag = generator.getEdgeId(EdgeHist(CopiedEdge, key, 0, 0));
    EdgeHist found;
    // Looking up by tag must work exactly for the keys that have one. For the others the tag is -1
    // and the key stays at its default, which gives the pair (-1, -1).
    EXPECT_EQ(generator.getEdgeHistForId(tag, &found) == ERR_SUCCESS, tag >= 0);
    tags.emplace_back(tag, found.getKeys()[1]);
  }
  return tags;
}

TEST(GeomGenerator, editedEdgesAreFoundByTag) {
  // Runs with and without the separate lookup from tags to keys. Both must give the same answers,
  // so a change to the key table has to reach that lookup too.
  for (bool isReverse : {false, true}) {
    SCOPED_TRACE(isReverse);
    LocalGeomGenerator generator(isReverse);
    DbgReportCapture reports;
    Edge edge;
    auto const key = [](int i) { return EdgeHist(CopiedEdge, i, 0, 0); };
    // Tags go by the order of arrival: key 3 gets 0, key 1 gets 1, key 0 gets 2 and key 2 gets 3.
    for (int i : {3, 1, 0, 2}) generator.updateForEdge(&edge, key(i));
    // Key 5 takes over tag 1, so key 1 is unknown in the next call.
    EXPECT_TRUE(generator.replaceEdgeHist(key(1), key(5)));
    EXPECT_FALSE(generator.replaceEdgeHist(key(1), key(4)));
    EXPECT_TRUE(generator.replaceEdgeHist(key(3), key(2)));  // recorded: the tag of key 3 is lost
    EXPECT_TRUE(generator.replaceEdgeHist(key(0), key(0)));
    // Tag 0 has no key any more but isn't given out again.
    EXPECT_EQ(generator.updateForEdge(&edge, key(4)), 4);
    using Tags = std::vector<std::pair<int, int>>;
    EXPECT_EQ(getEdgeTags(generator), Tags({{2, 0}, {-1, -1}, {3, 2}, {-1, -1}, {4, 4}, {1, 5}}));
    EXPECT_EQ(generator.getEdgeHistForId(0, nullptr), ERR_FAILURE);
    LocalGeomGenerator other;
    // Brings tag 0 back under key 3. After the merge it has to be found in both directions.
    other.appendEdgeHist(0, key(3));
    generator.appendHistory(other);
    EXPECT_EQ(getEdgeTags(generator)[3], std::make_pair(0, 3));
    EXPECT_EQ(reports.get().size(), 0);

    // Two keys for one tag: the smaller one is found, whatever the order of the tags knows.
    generator.appendEdgeHist(4, key(1));
    EXPECT_EQ(getEdgeTags(generator)[4], std::make_pair(4, 1));
    EXPECT_EQ(reports.count("corrupt reverse edge lookup") > 0, isReverse);
    EXPECT_TRUE(generator.replaceEdgeHist(key(4), key(1)));  // now the numbers of both agree again
    EXPECT_EQ(getEdgeTags(generator)[1], std::make_pair(4, 1));

    crs::SlowCompactSet<EdgeHistEntry> others;
    // Key 5 gets tag 0, key 4 gets 1, key 3 gets 2 and key 2 gets 3. After the swap nothing of the
    // old keys may be found, by tag either.
    for (int i = 0; i < 4; ++i) others.insert(EdgeHistEntry(i, key(5 - i)));
    GeomStepList::swapEdgeHists(generator, others);
    EXPECT_EQ(getEdgeTags(generator), Tags({{-1, -1}, {-1, -1}, {3, 2}, {2, 3}, {1, 4}, {0, 5}}));
  }
}

TEST(GeomGenerator, curvesChangeTheirTags) {
  LocalGeomGenerator generator;
  GPoint point;
  CurveHist const a(CopiedPoint, 1, 0, 0, 0), b(CopiedPoint, 2, 0, 0, 0), unknown;
  generator.updateForPoint(&point, a);
  generator.updateForPoint(&point, b);
  // Both keys must be known, or nothing is changed.
  EXPECT_FALSE(generator.swapCurveHists(a, unknown));
  EXPECT_TRUE(generator.swapCurveHists(a, b));
  EXPECT_EQ(generator.getCurveId(a), 1);
  EXPECT_EQ(generator.getCurveId(b), 0);

  CurveHist const line(CopiedCurve, 1, 0, 0, 0);
  EXPECT_FALSE(generator.replaceCurveHist(unknown, line));
  // After the swap b has tag 0, which now goes to a key of another type. The old type no longer
  // finds it.
  EXPECT_TRUE(generator.replaceCurveHist(b, line));
  CurveHist found;
  EXPECT_EQ(generator.getCurveHistForIdAndType(0, CopiedPoint, &found), ERR_FAILURE);
  EXPECT_EQ(generator.getCurveHistForIdAndType(0, CopiedCurve, &found), ERR_SUCCESS);
  EXPECT_TRUE(found.isSame(line));
  // Only a is left, with tag 1. Tag 0 goes with the key of the line.
  EXPECT_TRUE(generator.replaceCurveHist(line, a));  // recorded: it keeps its own tag
  EXPECT_EQ(generator.getCurveId(a), 1);
  EXPECT_EQ(generator.getCurveTableSize(), 1);
}

// Two steps on one table.
struct Step : GeomGenerator {
  explicit Step(GeomTable& geomTable) : m_geomTable(geomTable) {}
  GeomTable const& getGeomTable() const override { return m_geomTable; }
  GeomTable* getGeomTableForWrite() override { return &m_geomTable; }
  using GeomGenerator::temporarilySetCurrentGeomGeneratorId;

  GeomTable& m_geomTable;
};

TEST(GeomGenerator, appendedHistoryClaimsItsTags) {
  GeomTable geomTable;
  Step first(geomTable), second(geomTable);
  GeomStepList::setId(first, 1);
  GeomStepList::setId(second, 2);
  SampleFace face;
  Edge edge;
  auto const key = [](int i) { return EdgeHist(CopiedEdge, i, 0, 0); };
  first.updateForFace(&face, FaceHist(CopiedFace, 0, 0));           // tag 0
  for (int i = 0; i < 3; ++i) first.updateForEdge(&edge, key(i));   // tags 1 to 3
  for (int i = 0; i < 3; ++i) second.updateForEdge(&edge, key(i));  // tags 4 to 6
  second.updateForEdge(&edge, key(3));                              // tag 7
  // Tag 12 lies beyond the table, which ends at 7, and is reported when the histories are joined.
  second.appendFaceHist(12, FaceHist(CopiedFace, 1, 0));
  first.clearGeomTableEntry(1);  // the appended edge has a node, the present one hasn't
  first.clearGeomTableEntry(5);  // the other way round

  DbgReportCapture reports;
  first.appendHistory(second);
  EXPECT_EQ(reports.count("Tag not in GeomTable"), 1);
  // Keys 0 to 2 are in both histories, but only key 2 has a node on both sides. The two cleared
  // entries are passed over silently.
  EXPECT_EQ(reports.count("Edge entry already there"), 1);
  std::vector<int> tags, owners;
  for (int i = 0; i < 4; ++i) tags.push_back(first.getEdgeId(key(i)));
  for (int id = 0; id < 8; ++id) owners.push_back(geomTable.getGeomGeneratorId(id));
  // Keys that were there keep their tags, and only key 3 brings its own.
  EXPECT_EQ(tags, std::vector({1, 2, 3, 7}));
  // The first step claims the tags of the second that have a node, even 4 and 6, whose keys it
  // didn't take over. Tag 5 is empty and stays with its owner.
  EXPECT_EQ(owners, std::vector({1, 1, 1, 1, 1, 2, 1, 1}));

  // Kept in a variable so that the first step stays the current one while the second tries to add
  // an edge.
  auto const atWork = first.temporarilySetCurrentGeomGeneratorId();
  second.updateForEdge(&edge, key(9));
  EXPECT_EQ(reports.count("by the wrong GeomGenerator 2. It should be 1"), 1);
}

TEST(GeomGenerator, copiedHistoryFindsItsTagsInTheTable) {
  LocalGeomGenerator source, copy;
  GeomStepList::setId(copy, 3);
  source.appendFaceHist(4, FaceHist());
  source.appendEdgeHist(2, EdgeHist());
  source.appendCurveHist(0, CurveHist());
  copy.copyHistory(source);
  EXPECT_EQ(copy.getFaceId(FaceHist()), 4);
  EXPECT_EQ(copy.getEdgeId(EdgeHist()), 2);
  EXPECT_EQ(copy.getCurveId(CurveHist()), 0);
  // The table is extended to the highest tag copied, and the gaps get the new owner as well: tag 1
  // has no key but belongs to 3.
  EXPECT_EQ(copy.getGeomTable().getMaxId(), 4);
  EXPECT_EQ(copy.getGeomTable().getGeomGeneratorId(1), 3);

  DbgReportCapture reports;
  copy.copyHistory(source);
  EXPECT_EQ(reports.count("GeomTable not empty"), 1);
  LocalGeomGenerator empty;
  // Exchanges the key tables, so the copy is left with the empty ones. Its id isn't part of the
  // history and stays.
  empty.swapHistory(copy);
  EXPECT_EQ(empty.getFaceId(FaceHist()), 4);
  EXPECT_EQ(copy.getFaceTableSize() + copy.getEdgeTableSize() + copy.getCurveTableSize(), 0);
  EXPECT_EQ(copy.id(), 3);
}

TEST(GeomGenerator, dumpTellsWhatTheTagsLeadTo) {
  LocalGeomGenerator generator;
  GeomStepList::setId(generator, 7);
  SampleBody body;
  GFace* const face = body.addFace(0, {1});
  generator.updateForFace(face, FaceHist(SplitFace, 2, -1));
  generator.updateForEdge(body.getEdgeList()[0], EdgeHist(CopiedEdge, 1, 2, 3));
  generator.appendCurveHist(5, CurveHist(CopiedCurve, 1, 2, 3, 4));
  std::string const faceName = face->getRuntimeClass()->getName(),
                    edgeName = body.getEdgeList()[0]->getRuntimeClass()->getName();
  // -1 stands for the whole table, and other numbers for the entry with that tag. Tag 4 is below
  // the highest one but has no key. The curve was only recorded, so its node is NULL.
  struct {
    int tag;
    std::string text;
  } const cases[] = {{-1, "FaceHist = 15 : 2 : -1 | Tag = 0 | " + faceName + " = present, <None> +\n" +
                              "EdgeHist: 3 : 1 : 2 : 3 | Tag = 1 | " + edgeName + " = present, faces = 0, -1 +\n" +
                              "CurveHist: 1 : 1 : 2 : 3 : 4 | Tag = 5 | GNode = NULL\n"},
                     {5, "CurveHist: 1 : 1 : 2 : 3 : 4 | Tag = 5 | GNode = NULL\n"},
                     {4, "geom Tag not found\n"}};
  for (auto const& c : cases) {
    // Takes away earlier output, so that the comparison sees this dump alone.
    takeDbgOutText();
    generator.dumpHistTable(c.tag, true);
    EXPECT_EQ(takeDbgOutText().str(), ":::GeomGenerator::: gstepId = 7\n" + c.text);
  }
}

TEST(GeomGenerator, manyElementsAreReported) {
  LocalGeomGenerator generator;
  // The keys differ but share tag 0, so the key table grows without a node or a tag for each
  // entry.
  for (int i = 0; i < 47999; ++i) generator.appendEdgeHist(0, EdgeHist(CopiedEdge, i, 0, 0));
  Edge edge;
  DbgReportCapture reports;
  // The 48000th key brings the report. Tag 0 is the only one taken, so the edge gets 1.
  EXPECT_EQ(generator.updateForEdge(&edge, EdgeHist()), 1);
  EXPECT_EQ(reports.count("m_edgeHistTable is getting full"), 1);
  // Starts as true to show that the check writes its answer. 48000 keys are still allowed, and the
  // next one is too many.
  bool isOverflow = true;
  EXPECT_FALSE(generator.tableOverflowCheck(nullptr, &isOverflow));
  EXPECT_FALSE(isOverflow);
  generator.updateForEdge(&edge, EdgeHist(SplitEdge, 0, 0, 0));
  EXPECT_TRUE(generator.tableOverflowCheck());
}

}
