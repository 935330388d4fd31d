/*
 * Checks that consolidateEdgeIvls joins stretches of an edge that overlap or nearly touch, and
 * that their end points move along with their parameters.
 */
#include "geomops/compare/EdgeIvl.h"

#include <gtest/gtest.h>

#include <vector>

// The points carry the parameters that they belong to.
TEST(EdgeIvl, StretchesAreJoined) {
  using Ranges = std::vector<std::pair<double, double>>;
  struct Case {
    char const* name;
    Ranges ivls, joined;
  };
  // The stretches come unsorted and leave in ascending order. The gap of 5e-10 after 0.4 is
  // closed, while the one from 0.7 to 0.9 stays.
  Case const cases[] = {
      {"none", {}, {}},
      {"touching and apart", {{0.9, 1}, {0, 0.4}, {0.4 + 5e-10, 0.7}}, {{0, 0.7}, {0.9, 1}}},
      {"one inside another", {{0, 0.8}, {0.2, 0.5}, {0.7, 0.9}}, {{0, 0.9}}},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.name);
    Arr<EdgeIvl> ivls;
    for (auto const& [start, end] : c.ivls) {
      EdgeIvl& ivl = ivls.extend();
      ivl.m_startParam = ivl.m_startPnt[0][0] = start;
      ivl.m_endParam = ivl.m_endPnt[0][0] = end;
    }
    int numIvls = -1;
    ASSERT_EQ(consolidateEdgeIvls(&ivls, &numIvls), ERR_SUCCESS);
    EXPECT_EQ(numIvls, ivls.size());
    Ranges joined;
    for (EdgeIvl const& ivl : ivls) {
      joined.emplace_back(ivl.m_startParam, ivl.m_endParam);
      EXPECT_EQ(ivl.m_startPnt[0][0], ivl.m_startParam);
      EXPECT_EQ(ivl.m_endPnt[0][0], ivl.m_endParam);
    }
    EXPECT_EQ(joined, c.joined);
  }
}
