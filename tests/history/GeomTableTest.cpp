/*
 * Fills tables of node records and checks that compressing by blocks, copying and storing change
 * no answer except for ids whose block was dropped. DocumentStep fills a Document, whose
 * getAnswers turns node pointers into numbers, so that a table, its copy and its reloaded form can
 * be compared. StoredTable works the other way: it writes chosen, even contradictory, fields and
 * loads them as a GeomTable. The remaining cases build small tables directly and follow clearing,
 * markers, growth reports and the dump.
 */
#include "history/GeomTable.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "history/LocalGeomGenerator.h"
#include "history/SampleNodes.h"
#include "pictor/nodes/GPoint.h"

namespace {

// A table with the nodes that it leads to.
struct Document {
  A_RUNTIME_PLAIN(Document)
  OwnerArr<GPoint> m_nodes;
  // Declared after the nodes, so the table is destroyed before the nodes it points to.
  GeomTable m_table;

  // For each id the number of its node, -1 without one, and its generator.
  std::vector<std::pair<int, int>> getAnswers(GeomTable const& table) const {
    // The lookup with at() throws for a node that isn't in this document, so a reloaded document
    // must be asked about its own table.
    std::map<GNode const*, int> numbers{{nullptr, -1}};
    for (int i = 0; i < m_nodes.size(); ++i) numbers[m_nodes[i]] = i;
    std::vector<std::pair<int, int>> answers;
    // Starting at -5 still has to give exactly one answer for each id from 0 on.
    for (GeomTableIterator it(table, -5); !it.isDone(); it.increment())
      answers.emplace_back(numbers.at(it.getGNode()), it.getGeomGeneratorId());
    return answers;
  }
};

// A generator that fills the table of a document. Its history names some of the tags.
struct DocumentStep : GeomGenerator {
  DocumentStep(Document& document, int ids, std::vector<int> const& namedTags) : m_document(document) {
    GeomStepList::setId(*this, 7);
    for (int i = 0; i < 5; ++i) document.m_nodes.append(new GPoint);
    // Each id has its own key and so takes a new tag, while the five nodes are shared in turn: id
    // 38 leads to node 3.
    for (int id = 0; id < ids; ++id) updateForPoint(document.m_nodes[id % 5], CurveHist(1, id, 0, 0, 0));
    crs::SlowCompactSet<EdgeHistEntry> named;
    for (int tag : namedTags) named.insert(EdgeHistEntry(tag, EdgeHist(1, tag, 0, 0)));
    // Only the named tags go into m_later. The step's own history names every id and so has a tag
    // in each block.
    GeomStepList::swapEdgeHists(m_later, named);
  }
  GeomTable const& getGeomTable() const override { return m_document.m_table; }
  GeomTable* getGeomTableForWrite() override { return &m_document.m_table; }

  Document& m_document;
  LocalGeomGenerator m_later;  // the history that is left when the table is compressed
};

}
A_CLASS(Document, ADDTable{8, 0, {A_FIELD(Document, m_nodes), A_FIELD(Document, m_table)}})
namespace {

TEST(GeomTable, compressedAndCopiedAndStoredTablesAnswerAsBefore) {
  struct {
    char const* form;
    int ids;
    bool isCompressed;
  } const cases[] = {{"plain", 41, false}, {"blocks", 41, true}, {"blocks and a big array", 150041, true}};
  for (auto const& c : cases) {
    SCOPED_TRACE(c.form);
    Document document;
    DocumentStep const step(document, c.ids, {3, 25, 38});
    GeomTable& table = document.m_table;
    auto expected = document.getAnswers(table);
    ASSERT_EQ(expected.size(), c.ids);
    if (c.isCompressed) {
      Arr<int> divisors;
      divisors.append(10);
      Arr<Arr<bool>> flags(1);
      for (int i = 0; i < 3; ++i) flags[0].append(true);
      // A flag that stays true lets its block go. Tag 3 saves block 0 and tag 25 saves block 2,
      // while 38 lies in block 3, which has no flag. That leaves block 1 to be dropped.
      step.m_later.markCompressedTagsArrayFromHistTables(divisors, flags);
      EXPECT_TRUE(table.compressPerSequence(10, flags[0]));
      // Dropped ids 10 to 19 have no node and answer with generator -2.
      std::fill_n(expected.begin() + 10, 10, std::make_pair(-1, -2));
      // All three flagged blocks leave the plain array, whether kept or dropped: of 41 ids 11
      // remain there.
      EXPECT_EQ(table.uncompressedSize(), c.ids - 30);
    }
    EXPECT_EQ(document.getAnswers(table), expected);
    Owner<GeomTable> const copy(table.copy());
    EXPECT_EQ(document.getAnswers(*copy), expected);

    std::vector<uint8_t> bytes;
    ASSERT_EQ(storeObject(&document, Document::s_GetARunTimeClass(), &bytes), ERR_SUCCESS);
    void* object = nullptr;
    ASSERT_EQ(loadObject(bytes, Document::s_GetARunTimeClass(), &object), ERR_SUCCESS);
    Owner<Document> const stored(static_cast<Document*>(object));
    EXPECT_EQ(stored->getAnswers(stored->m_table), expected);

    // The last reserved id is returned. With 41 ids the maximum goes from 40 to 42, then
    // compress(3) takes three ids off the end, giving 39, and compress(-1) empties the table.
    EXPECT_EQ(copy->reserveId(2), c.ids + 1);
    copy->compress(3);
    EXPECT_EQ(copy->getMaxId(), c.ids - 2);
    copy->compress(-1);
    EXPECT_EQ(copy->getMaxId(), -1);
  }
}

TEST(GeomTable, compressionThatCannotBeChangesNothing) {
  Document document;
  DocumentStep const step(document, 41, {});
  auto const before = document.getAnswers(document.m_table);
  // Block sizes 1 and 0 are refused, 10 * 5 reaches past the 41 ids, and (1 << 30) * 4 is 2^32,
  // which doesn't fit into an int.
  for (auto [blockSize, blocks] : {std::pair(1, 3), {0, 0}, {10, 5}, {1 << 30, 4}}) {
    DbgReportCapture reports;
    Arr<bool> flags(blocks);
    EXPECT_FALSE(document.m_table.compressPerSequence(blockSize, flags));
    EXPECT_EQ(reports.get().size(), 1);
  }
  EXPECT_EQ(document.getAnswers(document.m_table), before);
}

TEST(GeomTable, blocksHaveASecondNameInFiles) {
  EXPECT_EQ(ARuntimeClass::find("BigArrGeomTabEntryWrapper"), BigArrOrSparseLargeTable::s_GetARunTimeClass());
}

// Stored tables, written through a twin whose fields can be set.
struct StoredTable {
  bool m_cacheIsCurrent = false;
  Arr<GeomTabEntry> m_table;
  Owner<BigArrOrSparseLargeTable> m_bigTableOwner{new BigArrOrSparseLargeTable};
  OwnerArr<GeomMaterialMarker> m_materialMarkers;

  Owner<GeomTable> read() const {
    // The twin bears the name of the real class, so bytes written from these fields can be loaded
    // as a GeomTable.
    ARuntimeClass const twin("GeomTable", sizeof(StoredTable), AClassFactory<StoredTable>::create,
                             AClassFactory<StoredTable>::destroy, nullptr,
                             ADDTable{8,
                                      3,
                                      {A_FIELD(StoredTable, m_cacheIsCurrent), A_FIELD(StoredTable, m_table),
                                       A_FIELD(StoredTable, m_bigTableOwner), A_FIELD(StoredTable, m_materialMarkers)}},
                             false);
    std::vector<uint8_t> bytes;
    EXPECT_EQ(storeObject(this, &twin, &bytes), ERR_SUCCESS);
    // The error code is ignored because refusal is an expected outcome; the returned owner is then
    // empty.
    void* table = nullptr;
    (void)loadObject(bytes, GeomTable::s_GetARunTimeClass(), &table);
    return Owner<GeomTable>(static_cast<GeomTable*>(table));
  }
};

TEST(GeomTable, missingAndShortBlocksCountAsDropped) {
  StoredTable stored;
  stored.m_table.append({nullptr, 9});
  // Thirty ids in blocks of 10 need three blocks, but only one is there, with four entries. Ids 0
  // to 3 are found in it, 4 to 29 count as dropped, and the plain entry with generator 9 is id 30.
  stored.m_bigTableOwner->m_startIndex = 30;
  stored.m_bigTableOwner->m_filledBase = 10;
  stored.m_bigTableOwner->m_filledTables.append(new FilledGeomTable);
  for (int i = 0; i < 4; ++i) stored.m_bigTableOwner->m_filledTables[0]->m_table.append({nullptr, i});
  Owner<GeomTable> const table = stored.read();
  ASSERT_TRUE(table);
  GPoint node;
  // The second round asks again after ids 7 and 25 were written: their neighbours 4, 9, 24 and 29
  // must still answer -2.
  for (int round = 0; round < 2; ++round) {
    EXPECT_EQ(table->getMaxId(), 30);
    for (auto [id, generator] : {std::pair(3, 3), {4, -2}, {9, -2}, {10, -2}, {24, -2}, {29, -2}, {30, 9}})
      EXPECT_EQ(table->getGeomGeneratorId(id), generator) << id;
    table->updateGNodeRecord(nullptr, 7, &node);  // writing brings the block back, without its entries
    table->updateGNodeRecord(nullptr, 25, &node);
    EXPECT_TRUE(table->getGNode(7) == &node && table->getGNode(25) == &node);
  }
}

TEST(GeomTable, tablesThatCannotBeCountedAreRefused) {
  // Thirty ids can't be split into blocks of 0, a start can't be negative, and INT_MAX plus the
  // one plain entry exceeds an int. The last case is there for its null marker.
  struct {
    int start, blockSize;
    bool hasNullMarker;
  } const cases[] = {{30, 0, false}, {-1, 10, false}, {INT_MAX, 10, false}, {0, -1, true}};
  for (auto const& c : cases) {
    StoredTable stored;
    stored.m_table.resize(1);
    stored.m_bigTableOwner->m_startIndex = c.start;
    stored.m_bigTableOwner->m_filledBase = c.blockSize;
    stored.m_materialMarkers.resize(c.hasNullMarker);
    EXPECT_FALSE(stored.read()) << c.start;
  }
}

TEST(GeomTable, nodesAreForgotten) {
  // Before each clearing, ids 0, 1, 4 and 5 have the node, and the odd ones belong to generator 7.
  // Clearing by that generator empties ids 1 and 5 but notifies once, as both lead to the same
  // node.
  struct {
    char const* name;
    std::function<void(GeomTable&)> clear;
    std::vector<int> left;  // ids with a node
    int notified;
  } const cases[] = {
      {"all", [](GeomTable& table) { table.clearAllGeomPointers(); }, {}, 0},
      {"one", [](GeomTable& table) { table.clearGeomPointerForId(1); }, {0, 4, 5}, 1},
      {"of a generator", [](GeomTable& table) { table.clearGeomPointersForGeneratorId(7); }, {0, 4}, 1},
      {"of others", [](GeomTable& table) { table.clearGeomPointersExceptStepIdSet({7}); }, {1, 5}, 0},
  };
  for (auto const& c : cases) {
    SCOPED_TRACE(c.name);
    GeomTable table;
    LocalGeomGenerator generators[2];
    GeomStepList::setId(generators[1], 7);
    GPoint node;
    CountingWatcher watcher;
    table.reserveId(6);
    for (int id = 0; id < 6; ++id) table.updateGNodeRecord(&generators[id % 2], id, &node);
    Arr<bool> flags(2);
    flags[1] = true;  // ids 2 and 3 go
    table.compressPerSequence(2, flags);
    // Attached only now, so that filling and compressing aren't counted.
    node.setWatcher(&watcher);
    c.clear(table);
    std::vector<int> left;
    for (int id = 0; id < 6; ++id)
      if (table.getGNode(id)) left.push_back(id);
    EXPECT_EQ(left, c.left);
    EXPECT_EQ(watcher.m_count, c.notified);
    // Forgetting a node leaves the generator id in the record.
    EXPECT_EQ(table.getGeomGeneratorId(5), 7);
  }
}

TEST(GeomTable, markersFollowTheirTags) {
  GeomTable table;
  SampleFace face;
  table.reserveId(10);
  table.updateGNodeRecord(nullptr, 3, &face);
  // The setters return whether something changed, so clearing a material that was never set gives
  // false.
  EXPECT_FALSE(table.setMaterialForTag(3, ElementId()));
  for (int tag : {3, 8, 9}) {
    EXPECT_TRUE(table.setMaterialForTag(tag, ElementId(77)));
    EXPECT_TRUE(table.setFaceTypeForTag(tag, FaceType(2)));
    EXPECT_FALSE(table.setMaterialForTag(tag, ElementId(77)));
    EXPECT_FALSE(table.setFaceTypeForTag(tag, FaceType(2)));
  }
  face.setRenderStyleId(ElementId(77));
  // Clearing the material also resets the style of the face behind the tag.
  EXPECT_TRUE(table.setMaterialForTag(3, ElementId()));
  EXPECT_EQ(face.getRenderStyleId(), ElementId());

  // Tag 9 may come back for the same element, which keeps what the host said about it.
  table.compress(1);
  EXPECT_TRUE(table.setMaterialForTag(9, ElementId()));
  EXPECT_EQ(table.getFaceTypeForTag(9), FaceType(2));
  EXPECT_EQ(table.getFaceTypeForTag(8), FaceType(2));
  EXPECT_TRUE(table.setMaterialForTag(20, ElementId(5)));  // not in the table
  EXPECT_TRUE(table.setMaterialForTag(20, ElementId()));
  Owner<GeomTable> const copy(table.copy());
  EXPECT_EQ(copy->getFaceTypeForTag(8), FaceType(2));
  // Tags 3, 9 and 20 have lost their material, so the one marker in the copy is that of tag 8.
  EXPECT_EQ(copy->getMaterialMarkers().size(), 1);
}

TEST(GeomTable, emptyGrowthIsReportedNowAndThen) {
  GeomTable table;
  DbgReportCapture reports;
  auto const reserve = [&](int count, bool skipCheck = false) {
    int const before = reports.count("Fewer than 1/3");
    table.reserveId(count, skipCheck);
    return reports.count("Fewer than 1/3") - before;
  };
  // A report comes when the last id passes 150000 and again when it passes 200000. The 49999 ids
  // in between end exactly on 200000 and stay silent.
  EXPECT_EQ(reserve(150001), 0);  // the last one is 150000
  EXPECT_EQ(reserve(1), 1);
  EXPECT_EQ(reserve(49999), 0);
  EXPECT_EQ(reserve(1), 1);
  EXPECT_EQ(reserve(50000, true), 0);
  GPoint node;
  // With 100000 nodes among 250002 ids, more than a third are in use, so further growth is silent.
  for (int id = 0; id < 100000; ++id) table.updateGNodeRecord(nullptr, id, &node);
  EXPECT_EQ(reserve(50000), 0);
  EXPECT_EQ(reports.get().size(), 2);
  EXPECT_EQ(table.reserveId(0), 300002);  // at least one
}

TEST(GeomTable, dumpShowsBlocksAndMarkers) {
  GeomTable table;
  table.reserveId(5);
  table.setMaterialForTag(1, ElementId(44));
  // Ids 0 and 1 are dropped, 2 and 3 move into a block, and 4 stays in the plain array. The marker
  // of tag 1 outlives its record.
  Arr<bool> flags(2);
  flags[0] = true;
  table.compressPerSequence(2, flags);
  AString text;
  ADumpContext context(&text);
  table.dump(context);
  context.flush();
  EXPECT_EQ(text.str(),
            "Geom Table:\n"
            " no pointers for stretch from 0 to 1\n"
            "Id: 2, Geom Pointer: 0000000000000000 (<null>), GeomStep Id: -1\n"
            "Id: 3, Geom Pointer: 0000000000000000 (<null>), GeomStep Id: -1\n"
            "Id: 4, Geom Pointer: 0000000000000000 (<null>), GeomStep Id: -1\n"
            "\n"
            "   1 material markers\n"
            "   GeomMaterialMarker :  geomTag=1 material=44\n");
}

}
