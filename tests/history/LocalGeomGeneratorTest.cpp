/*
 * Checks how generators take tags from bodies, copy tables, work without a table and look up
 * parents. getUsedTags lists the ids that have a node and also checks that each node carries its
 * id as its tag. The bodies and faces come from SampleNodes.h, and GeomStepList gives generators
 * the ids by which table records are told apart.
 */
#include "history/LocalGeomGenerator.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Reports.h"
#include "history/GeomGeneratorData.h"
#include "history/GeomGeneratorUtil.h"
#include "history/SampleNodes.h"
#include "pictor/nodes/GPoint.h"

namespace {

std::vector<int> getUsedTags(GeomGenerator const& generator) {
  std::vector<int> tags;
  for (GeomTableIterator it(generator.getGeomTable(), 0); !it.isDone(); it.increment()) {
    if (!it.getGNode()) continue;
    EXPECT_EQ(it.getGNode()->getTag(), it.getId());
    tags.push_back(it.getId());
  }
  return tags;
}

TEST(LocalGeomGenerator, takesOverTheTagsOfBodies) {
  SampleBody first, second;
  first.addFace(2, {3, 4});
  first.addFace(5, {});
  // An inactive face, whose tag 9 and edge 8 are taken only when inactive faces are asked for.
  first.addFace(9, {8})->setInactive();
  second.addFace(1, {0, -1});
  // Tag -1 means untagged. Edge 7 hangs on an untagged face and is left out together with it.
  second.addFace(-1, {7});
  Arr<Geometry const*> both, sound;
  both.append(&first);
  both.append(&second);
  sound.append(&second);
  // The null body costs one report, but the bodies after it are still read.
  sound.append(nullptr);
  sound.append(&first);
  struct {
    Arr<Geometry const*> const& bodies;
    bool inactiveFaces, skipUntagged;
    Err err;
    std::vector<int> tags;
    int reports;
  } const cases[] = {{both, false, true, ERR_SUCCESS, {0, 1, 2, 3, 4, 5}, 0},
                     {sound, true, true, ERR_SUCCESS, {0, 1, 2, 3, 4, 5, 8, 9}, 1},
                     {both, false, false, ERR_FAILURE, {}, 2}};
  for (auto const& c : cases) {
    LocalGeomGenerator generator;
    DbgReportCapture reports;
    EXPECT_EQ(generator.addFacesAndEdgesToGeomTable(c.bodies, c.inactiveFaces, false, c.skipUntagged), c.err);
    EXPECT_EQ(getUsedTags(generator), c.tags);
    EXPECT_EQ(reports.get().size(), c.reports);
    EXPECT_EQ(generator.getGeomTable().getMaxId(), c.tags.empty() ? -1 : c.tags.back());
    if (c.err) continue;
    // A table that already has entries is refused and keeps its tags.
    EXPECT_EQ(generator.addFacesAndEdgesToGeomTable(&second, false, false, true), ERR_BAD_ARGUMENTS);
    EXPECT_EQ(getUsedTags(generator), c.tags);
  }
}

TEST(LocalGeomGenerator, copiedTableGivesNoTagTwice) {
  GPoint point;
  LocalGeomGenerator source, generator;
  source.updateForPoint(&point, CurveHist(1, 0, 0, 0, 0));
  for (int i = 0; i < 3; ++i) generator.updateForPoint(&point, CurveHist(2, i, 0, 0, 0));
  DbgReportCapture reports;
  generator.copyGeomTable(source.getGeomTable());
  EXPECT_EQ(reports.count("non-empty GeomTable"), 1);
  // The copied table ends at id 0, but the generator's history already uses tags 0 to 2, so the
  // next tag must be 3 and not 1.
  EXPECT_EQ(generator.updateForPoint(&point, CurveHist(2, 3, 0, 0, 0)), 3);
}

TEST(GeomGeneratorData, worksWithoutATable) {
  GeomGeneratorData generator;
  GPoint point;
  CurveHist const hist(1, 0, 0, 0, 0);
  // Without a table no new tag can be given, so an unknown key yields -1; once its history is
  // there, the same call finds tag 4.
  EXPECT_EQ(generator.updateForPoint(&point, hist), -1);
  generator.appendCurveHist(4, hist);
  EXPECT_EQ(generator.updateForPoint(&point, hist), 4);
  EXPECT_EQ(generator.getGNodeForHist(hist), nullptr);
  EXPECT_EQ(generator.getGNodeForHistForWrite(hist), nullptr);
  // Discards earlier output, so that the text read below holds only the dump.
  takeDbgOutText();
  generator.dumpHistTable(4, /*hidePointers=*/true);
  EXPECT_NE(takeDbgOutText().str().find("\nCurveHist: 1 : 0 : 0 : 0 : 0 | Tag = 4\n"), std::string::npos);
  generator.clearGeomTableEntry(4);
  // Its destructor runs at the end of the test and must also cope with the missing table.
  ClearGeomTablePointersOnExitScope const guard(&generator);
  GeomGeneratorData copy;
  generator.setNextTag(6);
  copy = generator;
  copy.copyHistory(generator);
  EXPECT_EQ(copy.getNextTag(), 6);
  EXPECT_EQ(copy.getCurveId(hist), 4);
}

// Each face has the parents that its key names: one in element 1 and one elsewhere.
struct StepWithParents : LocalGeomGenerator {
  using GeomGenerator::getParentNodes;
  bool getParentNodes(FaceHist const& hist, Arr<ElementIdIntPair>& parents) const override {
    for (int element : {1, 2}) parents.append({ElementId(element), hist.getKeys()[1]});
    return true;
  }
};

TEST(GeomGeneratorUtil, parentsJoinTheirChildren) {
  StepWithParents generator;
  GeomStepList::setId(generator, 3);
  SampleFace face;
  for (int i = 0; i < 3; ++i) generator.updateForFace(&face, FaceHist(1, 10 + i, 0));
  LocalGeomGenerator other;
  GeomStepList::setId(other, 4);
  // Tag 2 now belongs to step 4 in the table, although the history of step 3 still names it.
  generator.getGeomTableForWrite()->updateGNodeRecord(&other, 2, &face);
  crs::Set<ElementIdIntPair> nodes = {{ElementId(1), 0}, {ElementId(2), 1}, {ElementId(1), 2}, {ElementId(1), 99}};
  getAllParentNodes(generator, ElementId(1), nodes);
  std::vector<std::pair<int, int>> found;
  for (ElementIdIntPair const& node : nodes) found.emplace_back(node.m_id, node.m_int);
  // Only {1, 10} is added, from tag 0. Its other parent lies in element 2, {2, 1} isn't in the
  // element asked about, tag 2 belongs to another step, and 99 has no record.
  EXPECT_EQ(found, (std::vector<std::pair<int, int>>{{1, 0}, {1, 2}, {1, 10}, {1, 99}, {2, 1}}));

  DbgReportCapture reports;
  // Tag 0 now has two face histories; the lookup keeps (0, 0, 0), which sorts before (1, 10, 0),
  // and reports the other.
  generator.appendFaceHist(0, FaceHist(0, 0, 0));
  GeomHistReverseLookup const keys(generator);
  FaceHist hist;
  EXPECT_TRUE(keys.findFaceHistForTag(0, hist));
  EXPECT_EQ(hist, FaceHist(0, 0, 0));
  EXPECT_EQ(reports.count("Duplicate Face tag in history table."), 1);
  { ClearGeomTablePointersOnExitScope const guard(&generator); }
  EXPECT_EQ(getUsedTags(other).size(), 0);
  // The guard cleared the records of step 3 only, so tag 2 of step 4 keeps its face.
  EXPECT_EQ(generator.getGeomFromId(1), nullptr);
  EXPECT_EQ(generator.getGeomFromId(2), &face);
}

}
