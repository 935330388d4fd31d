/*
 * Checks that FaceTopology reads a record of counts and signed edge entries no further than it
 * goes, whatever the counts claim.
 */
#include "topology/snapshots/FaceTopology.h"

#include <gtest/gtest.h>

#include <climits>

#include "basalt/diagnostics/Reports.h"

namespace {

// As a damaged file may hold it.
FaceTopology makeRecord(std::vector<int> const& entries) {
  FaceTopology face;
  auto& edges = const_cast<Arr<int>&>(face.getArr());
  for (int entry : entries) edges.append(entry);
  return face;
}

TEST(FaceTopologyTest, CountsStayInsideTheRecord) {
  // A count stands before the entries of a loop, and an entry n stands for the tag |n| - 1: {2, 5,
  // -6, 0, 1, 8} holds loops of two, no and one edges with the tags 4, 5 and 7. INT_MIN gives
  // INT_MAX, though negating it first would overflow.
  struct {
    std::vector<int> entries;
    bool isConsistent;
    crs::Set<int> tags;  // with that of the face
  } const cases[] = {
      {{}, true, {-1}},
      {{2, 5, -6, 0, 1, 8}, true, {-1, 4, 5, 7}},
      {{1, 0}, false, {-1}},
      {{2, 5}, false, {-1, 4}},
      {{INT_MAX, 5}, false, {-1, 4}},
      {{1, 5, -1}, false, {-1, 4}},
      {{1, INT_MIN}, true, {-1, INT_MAX}},
  };
  DbgReportCapture const reports;
  for (auto const& test : cases) {
    SCOPED_TRACE(&test - cases);
    FaceTopology const face = makeRecord(test.entries);
    EXPECT_EQ(face.isConsistent(/*warn=*/false), test.isConsistent);
    crs::Set<int> tags;
    face.addStoredTags(tags);
    EXPECT_EQ(tags, test.tags);
  }
  EXPECT_EQ(reports.count("Trying to get edge tag outside of array"), 2);
  EXPECT_EQ(reports.count("Inconsistent FaceTopology."), 1);
}

}
