/*
 * Checks how DisjointIntSets joins numbers from a fixed range into sets, and how it answers input
 * outside that range. Kings are given as positions counted from the lower bound, so with a range
 * from -2 to 3 king 4 is the number 2.
 */
#include "regions/DisjointIntSets.h"

#include <gtest/gtest.h>

#include "basalt/diagnostics/Reports.h"

namespace {

using Sets = std::vector<std::set<int>>;

Sets getSets(DisjointIntSets& sets, int mode) {
  OwnerArr<crs::Set<int>> owned;
  sets.getAllSets(owned, mode);
  Sets copies;
  // ByKing leaves an empty place at positions that are no king; a null entry there is read as an
  // empty set.
  for (int i = 0; i < owned.size(); ++i) copies.push_back(owned[i] ? *owned[i] : std::set<int>());
  return copies;
}

TEST(DisjointIntSetsTest, UnionsMergeSetsUnderOneKing) {
  DisjointIntSets sets(-2, 3);
  EXPECT_EQ(getSets(sets, DisjointIntSets::AllSets), Sets());
  EXPECT_EQ(getSets(sets, DisjointIntSets::ByKing), Sets(6));

  sets.makeUnion(-2, 2);  // each time the second one's king reigns on
  sets.makeUnion(3, 0);
  sets.makeUnion(0, -2);
  sets.makeUnion(1, 1);
  EXPECT_EQ(sets.findKing(0), 4);
  // The number -1 was in no union, yet it is listed as a set of its own; UnionSetsOnly leaves it
  // out, but keeps {1}, which was joined with itself.
  EXPECT_EQ(getSets(sets, DisjointIntSets::AllSets), (Sets{{-1}, {1}, {-2, 0, 2, 3}}));
  EXPECT_EQ(getSets(sets, DisjointIntSets::UnionSetsOnly), (Sets{{1}, {-2, 0, 2, 3}}));
  EXPECT_EQ(getSets(sets, DisjointIntSets::ByKing), (Sets{{}, {-1}, {}, {1}, {-2, 0, 2, 3}, {}}));

  sets.makeUnion(-1, 3);  // the higher set keeps its king, whichever is named first
  // The argument is a position too: 1 means the number -1, which has just joined king 4.
  EXPECT_EQ(sets.findKing(1), 4);
}

TEST(DisjointIntSetsTest, BadInputIsReportedAndChangesNothing) {
  DbgReportCapture reports;
  // The range from 5 down to 2 is the first of the five reports; the two unions and two findKing
  // calls make the others.
  DisjointIntSets sets(3), none(5, 2);
  sets.makeUnion(0, 3);
  sets.makeUnion(-1, 0);
  EXPECT_EQ(sets.findKing(3), -1);
  EXPECT_EQ(none.findKing(0), -1);
  EXPECT_EQ(reports.count("Invalid input for DisjointIntSets"), 5);
  EXPECT_EQ(getSets(sets, DisjointIntSets::AllSets), Sets());
}

}
