/*
 * Checks that incorporateOutline merges boxes until those left are apart by more than the
 * tolerance, with the same cases for boxes in space and in the plane. The boxes differ in their
 * first coordinate alone, so a case can be written as ranges on a line.
 */
#include "geomops/compare/IncorporateOutline.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

// From low to high in u, and from 0 to 1 in the other coordinates.
struct Range {
  double low, high;
  bool operator==(Range const&) const = default;
};

template <class Box>
std::vector<Range> merge(std::vector<Range> const& ranges, bool dropThin) {
  Arr<Box> boxes, merged;
  for (Range const& range : ranges) {
    double const low[] = {range.low, 0, 0}, high[] = {range.high, 1, 1};
    Box& box = boxes.extend();
    box.addPoint(low);
    box.addPoint(high);
  }
  EXPECT_EQ(incorporateOutline(&boxes, &merged, dropThin, 1e-9), ERR_SUCCESS);
  std::vector<Range> result;
  for (Box const& box : merged) result.push_back({box.m_min[0], box.m_max[0]});
  return result;
}

}

TEST(IncorporateOutline, BoxesThatHangTogetherBecomeOne) {
  struct Case {
    char const* name;
    std::vector<Range> boxes;
    bool dropsThin;
    std::vector<Range> merged;
  };
  // A late box can join groups that were apart: {1, 2} touches both {0, 1} and {2, 3}, which
  // become {0, 3} at the place of the first. The order of the others, {8, 9} before {5, 6}, is
  // kept, and the comparison depends on it.
  Case const cases[] = {
      {"no boxes", {}, true, {}},
      {"gap within the tolerance", {{0, 1}, {1 + 5e-10, 2}}, true, {{0, 2}}},
      {"gap beyond it", {{0, 1}, {1 + 2e-9, 2}}, true, {{0, 1}, {1 + 2e-9, 2}}},
      {"joined by a later box", {{0, 1}, {8, 9}, {2, 3}, {5, 6}, {1, 2}}, true, {{0, 3}, {8, 9}, {5, 6}}},
      {"inside a gap of a group", {{0, 1}, {5, 6}, {1, 5}, {3, 4}}, true, {{0, 6}}},
      {"thin boxes", {{0, 0}, {2, 3}, {3, 3}}, true, {{2, 3}}},
      {"thin boxes kept", {{0, 0}, {2, 3}}, false, {{0, 0}, {2, 3}}},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.name);
    EXPECT_EQ(merge<Outline>(c.boxes, c.dropsThin), c.merged);
    EXPECT_EQ(merge<Outline2d>(c.boxes, c.dropsThin), c.merged);
  }
}
