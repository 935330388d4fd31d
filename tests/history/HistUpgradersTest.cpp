/*
 * Checks that histories survive the archive and that older forms and changed key rules are brought
 * up to date without losing tags needlessly. OldGenerator writes bytes in the earlier layout under
 * the present class names, and load reads them back as GeomGeneratorData, which sets off the
 * upgrade. Other cases derive an upgrader, override upgradeKeys and run go on a generator in
 * memory. getEdges turns the edge history into a map from keys to tags for comparison.
 */
#include "history/HistUpgraders.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "history/GeomGeneratorData.h"
#include "history/HistTypes.h"

namespace {

using Edges = std::map<std::array<int, 4>, int>;

Edges getEdges(GeomGenerator& generator) {
  Edges edges;
  crs::SlowCompactSet<EdgeHistEntry> const& entries = *EdgeHistUpgrader::getEdgeHistEntrySetFW(&generator);
  for (auto it = entries.begin(); !it.isDone(); ++it) {
    int const* const keys = it->getEdgeHist().getKeys();
    edges[{keys[0], keys[1], keys[2], keys[3]}] = it->getId();
  }
  return edges;
}

Owner<GeomGeneratorData> load(std::vector<uint8_t> const& bytes) {
  void* generator = nullptr;
  // An ASSERT would return without a value, which a function with a result can't do, so a failed
  // load is only recorded here.
  EXPECT_EQ(loadObject(bytes, GeomGeneratorData::s_GetARunTimeClass(), &generator), ERR_SUCCESS);
  return Owner<GeomGeneratorData>(static_cast<GeomGeneratorData*>(generator));
}

TEST(HistUpgraders, historyComesBackFromTheArchive) {
  GeomGeneratorData generator;
  generator.setNextTag(12);
  // As 7 and 2000 have no common factor, the 2000 keys are all different, yet they don't arrive in
  // order: tag 286 gets key 2002 % 2000 = 2. The lookups below use tag 1 with key 7 and tag 2 with
  // key 14.
  for (int tag = 0; tag < 2000; ++tag) {
    generator.appendFaceHist(tag, FaceHist(CopiedFace, 7 * tag % 2000, -1));
    generator.appendEdgeHist(tag, EdgeHist(BooleanEdge, 7 * tag % 2000, 3, 5));
    generator.appendCurveHist(tag, CurveHist(CopiedCurve, 7 * tag % 2000, 3, 5, -4));
  }
  std::vector<uint8_t> bytes;
  ASSERT_EQ(storeObject(&generator, GeomGeneratorData::s_GetARunTimeClass(), &bytes), ERR_SUCCESS);
  Owner<GeomGeneratorData> const stored = load(bytes);
  EXPECT_TRUE(areObjectsSame(generator, *stored, GeomGeneratorData::s_GetARunTimeClass(), 0));
  EXPECT_EQ(stored->getNextTag(), 12);
  EXPECT_EQ(stored->getCurveId(CurveHist(CopiedCurve, 7, 3, 5, -4)), 1);
  EXPECT_EQ(stored->getEdgeId(EdgeHist(BooleanEdge, 14, 3, 5)), 2);
}

// A generator as it was stored before: the curves in an array, Boolean edges with gaps in their numbers.
struct OldGenerator {
  Arr<CurveHistEntry> m_curveHistTable;
  crs::SlowCompactSet<EdgeHistEntry> m_edgeHistTable;
  int m_nNextTag = 3;

  // The twin takes its base as a plain function pointer, so the version has to come in as a
  // template argument. Each version gets its own static class.
  template <int VERSION>
  static ARuntimeClass const* getBase() {
    static ARuntimeClass const base(
        "GeomGenerator", sizeof(OldGenerator), nullptr, nullptr, nullptr,
        ADDTable{8, VERSION, {A_FIELD(OldGenerator, m_curveHistTable), A_FIELD(OldGenerator, m_edgeHistTable)}},
        /*listed=*/false);
    return &base;
  }

  template <int VERSION>
  Owner<GeomGeneratorData> read() const {
    // Base and twin both describe fields of the same OldGenerator object: the histories belong to
    // the base, the next tag to the derived class.
    ARuntimeClass const twin("GeomGeneratorData", sizeof(OldGenerator), AClassFactory<OldGenerator>::create,
                             AClassFactory<OldGenerator>::destroy, getBase<VERSION>,
                             ADDTable{8, 1, {A_FIELD(OldGenerator, m_nNextTag)}}, false);
    std::vector<uint8_t> bytes;
    EXPECT_EQ(storeObject(this, &twin, &bytes), ERR_SUCCESS);
    return load(bytes);
  }
};

TEST(HistUpgraders, booleanEdgesAreRenumbered) {
  // Among edges that share their first three keys, the fourth is numbered anew from 0 in its old
  // order: -1, 0, 8, 20 become 0, 1, 2, 3. Only first key 17 is affected, and tags stay.
  Edges const before = {{{17, 5, 6, -1}, 10}, {{17, 5, 6, 0}, 11}, {{17, 5, 6, 8}, 12}, {{17, 5, 6, 20}, 13},
                        {{17, 5, 7, 4}, 14},  {{17, 6, 7, 2}, 15}, {{16, 5, 6, 9}, 16}, {{18, 6, 7, 9}, 17}};
  Edges const after = {{{17, 5, 6, 0}, 10}, {{17, 5, 6, 1}, 11}, {{17, 5, 6, 2}, 12}, {{17, 5, 6, 3}, 13},
                       {{17, 5, 7, 0}, 14}, {{17, 6, 7, 0}, 15}, {{16, 5, 6, 9}, 16}, {{18, 6, 7, 9}, 17}};
  OldGenerator old;
  for (auto const& [k, tag] : before) old.m_edgeHistTable.insert(EdgeHistEntry(tag, EdgeHist(k[0], k[1], k[2], k[3])));
  EXPECT_EQ(getEdges(*old.read<2>()), after);
  // Version 3 data is already numbered by the new rule, so its gaps are left alone.
  EXPECT_EQ(getEdges(*old.read<3>()), before);
}

TEST(HistUpgraders, storedArraysOfCurvesBecomeSets) {
  OldGenerator old;
  CurveHist const a(CopiedCurve, 1, 0, 0, 0), b(CopiedCurve, 0, 0, 0, 0);
  // Keys a come twice and b, which sorts lower, comes last. The first tag of a duplicate wins, so
  // a keeps 3 and tag 4 is dropped with a report.
  old.m_curveHistTable.append(CurveHistEntry(3, a));
  old.m_curveHistTable.append(CurveHistEntry(4, a));
  old.m_curveHistTable.append(CurveHistEntry(5, b));
  DbgReportCapture reports;
  Owner<GeomGeneratorData> const generator = old.read<3>();
  EXPECT_EQ(reports.count("Duplicate CurveHist found during upgrade"), 1);
  EXPECT_EQ(generator->getCurveId(a), 3);
  EXPECT_EQ(generator->getCurveId(b), 5);
  EXPECT_EQ(generator->getCurveTableSize(), 2);
}

TEST(HistUpgraders, rulesOfTheHostAreAppliedOnce) {
  struct Upgrader : EdgeHistUpgrader {
    using EdgeHistUpgrader::EdgeHistUpgrader;
    // 1 and 2 become 3, which was there; 4 becomes 5, and 5 becomes 6.
    bool upgradeKeys(int&, int& key1, int&, int&) override {
      if (key1 == 3) return false;
      key1 = key1 < 3 ? 3 : key1 + 1;
      return true;
    }
  };
  GeomGeneratorData generator;
  for (int i = 1; i <= 5; ++i) generator.appendEdgeHist(i, EdgeHist(CopiedEdge, i, 0, 0));
  Upgrader(&generator).go();
  // Tags 1, 2 and 3 all end at key 3, where tag 1 survives. Tag 4 moves to 5 and must not be
  // carried on to 6 by a second pass over the new keys.
  EXPECT_EQ(getEdges(generator), Edges({{{3, 3, 0, 0}, 1}, {{3, 5, 0, 0}, 4}, {{3, 6, 0, 0}, 5}}));
}

TEST(HistUpgraders, facesKeepTheirTagsUnderNewKeys) {
  struct Upgrader : FaceHistUpgrader {
    using FaceHistUpgrader::FaceHistUpgrader;
    bool upgradeKeys(int&, int& key1, int& key2) override {
      // Tags 1 and 2 trade keys, (0, 1) against (1, 0), so each new key equals an old one that is
      // still in use. Neither may push the other out.
      std::swap(key1, key2);
      return key1 != key2;
    }
  };
  GeomGeneratorData generator;
  for (int i = 0; i < 4; ++i) generator.appendFaceHist(i, FaceHist(JoinFace, i / 2, i % 2));
  Upgrader(&generator).go();
  for (int i = 0; i < 4; ++i) EXPECT_EQ(generator.getFaceId(FaceHist(JoinFace, i % 2, i / 2)), i);
}

}
