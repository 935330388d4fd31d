/*
 * Tests the records kept while a shape is built: meshes, counted issues and the log. Meshes are
 * joined and then spoiled one fault at a time; issues pass through the counters and an optional
 * log, and are then asked for their meaning.
 */
#include <gtest/gtest.h>

#include "basalt/Host.h"
#include "basalt/diagnostics/Reports.h"
#include "builders/SampleFaceSets.h"
#include "builders/tessellated/PolymeshData.h"
#include "builders/tessellated/ShapeBuildLog.h"

namespace {

using Issue = TessellatedBuildIssueType;

PolymeshData makeTriangle(double z) {
  PolymeshData mesh;
  for (XYZ const& pnt : {XYZ(0, 0, z), XYZ(1, 0, z), XYZ(0, 1, z)}) mesh.m_points.append(pnt);
  int const facet[3] = {0, 1, 2};
  mesh.m_facets.append(facet);
  mesh.m_visibilityFlags.append(7);
  return mesh;
}

TEST(BuildRecordsTest, MeshesAreAddedAndChecked) {
  PolymeshData mesh = makeTriangle(0);
  absorbPolymeshData(mesh, makeTriangle(1), /*compress=*/false);
  // The first mesh has three points, so index 2 of the added facet becomes 2 + 3 = 5.
  EXPECT_EQ(mesh.m_facets[1][2], 5);
  bool isAllUsed = false;
  EXPECT_TRUE(checkPolymeshData(mesh, &isAllUsed));
  EXPECT_TRUE(isAllUsed);
  // A point that no facet uses leaves the mesh valid and clears just the flag.
  mesh.m_points.append(XYZ());
  EXPECT_TRUE(checkPolymeshData(mesh, &isAllUsed));
  EXPECT_FALSE(isAllUsed);

  // Each fault breaks a fresh mesh in one way: a flag without a facet, a flag above 7, a repeated
  // corner, an index past the end or below 0, and a coordinate that is huge or not a number.
  void (*const faults[])(PolymeshData&) = {
      [](PolymeshData& m) { m.m_visibilityFlags.append(0); },  [](PolymeshData& m) { m.m_visibilityFlags[0] = 8; },
      [](PolymeshData& m) { m.m_facets[0][2] = 0; },           [](PolymeshData& m) { m.m_facets[0][2] = 3; },
      [](PolymeshData& m) { m.m_facets[0][1] = -1; },          [](PolymeshData& m) { m.m_points[2].z = 6e29; },
      [](PolymeshData& m) { m.m_points[2].z = std::nan(""); },
  };
  for (auto const& spoil : faults) {
    SCOPED_TRACE(&spoil - faults);
    PolymeshData spoilt = makeTriangle(0);
    spoil(spoilt);
    EXPECT_FALSE(checkPolymeshData(spoilt));
  }
}

TEST(BuildRecordsTest, IssuesAreCountedAndKept) {
  Arr<TessellatedBuildIssue> counters = makeIssueCounters();
  ShellBuildLog log;
  recordBuildIssue({Issue::EmptyLoop, {1, 2}}, &log, &counters);
  // Without a log the issue is still counted, which gives two counts but one detail.
  recordBuildIssue({Issue::EmptyLoop, {1, 3}}, nullptr, &counters);
  EXPECT_EQ(getCountedTypes(counters), (std::vector<int>{Issue::EmptyLoop, Issue::EmptyLoop}));
  ASSERT_EQ(log.m_details.size(), 1);
  EXPECT_EQ(log.m_details[0].m_values.back(), 2);

  // Leaves indices 0 to EmptyLoop - 1, so the next issue has no counter. It must be reported, and
  // logged as an internal error instead.
  counters.resize(Issue::EmptyLoop);
  DbgReportCapture const reports;
  recordBuildIssue({Issue::EmptyLoop, {}}, &log, &counters);
  EXPECT_EQ(reports.count("Badly set set issues. Not critical."), 1);
  EXPECT_EQ(log.m_details.back().m_type, Issue::InternalLightError);

  ShapeBuildLog whole;
  Arr<int> codes;
  // Five codes leave two entries: 4 comes first, then the repeated 9 with a count of 2. Neither 0
  // nor 51 gets an entry.
  for (int const code : {9, 0, 4, 9, 51}) codes.append(code);
  setChopValidity(whole, 0, 1, codes);
  ASSERT_EQ(whole.m_chopIssues.size(), 2);
  EXPECT_EQ(whole.m_chopIssues[0].m_code, 4);
  EXPECT_EQ(whole.m_chopIssues[1].m_count, 2);
}

TEST(BuildRecordsTest, IssuesTellWhatTheyMean) {
  HostResources::setText(54132, "%s %d in set %d");
  TessellatedBuildIssue issue;
  issue.setFaceSetIndex(4);
  issue.setNumberEncountered(3);
  EXPECT_FALSE(issue.isValidIssue_());  // of no type yet
  EXPECT_TRUE(issue.getIssueDescription_().isEmpty());
  issue.setType_(Issue::TooFewOriginalVertices);
  // Changing the type drops the number 3 set before, so a number has to be set after its type.
  // Setting the same type again, as below, keeps the 2, and the index of the set survives both.
  EXPECT_EQ(issue.getNumberEncountered(), 0);
  issue.setNumberEncountered(2);
  issue.setType_(Issue::TooFewOriginalVertices);
  EXPECT_TRUE(issue.makesDataUnusable());
  EXPECT_TRUE(issue.reportIssueToDataSource());
  EXPECT_EQ(issue.getIssueDescription_(), "TooFewOrigVertices 2 in set 4");
  issue.setType_(Issue::LostAllLoops);
  issue.setNumberEncountered(1);
  EXPECT_FALSE(issue.makesDataUnusable());
  EXPECT_TRUE(issue.reportIssueToDataSource());
}

}
