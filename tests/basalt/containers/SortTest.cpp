/*
 * Checks that the insertion sort is stable and that it keeps all elements even when the comparison
 * contradicts itself.
 */
#include "basalt/containers/Sort.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace {

TEST(StableInsertionSort, keepsEqualsInOrder) {
  for (int count : {0, 1, 64, 65, 1000}) {
    std::vector<std::pair<int, int>> items;
    // 7919 leaves 2 modulo 13, so the keys run 0, 2, 4 and repeat after 13 items. The index in
    // second makes is_sorted fail if equals change places.
    for (int i = 0; i < count; ++i) items.emplace_back(i * 7919 % 13, i);
    stableInsertionSort(items.begin(), items.end(), [](auto const& a, auto const& b) { return a.first < b.first; });
    EXPECT_TRUE(std::is_sorted(items.begin(), items.end())) << count;
  }
}

TEST(StableInsertionSort, losesNothingToAnInconsistentComparison) {
  for (int count : {40, 500}) {
    std::vector<std::string> items;
    for (int i = 0; i < count; ++i) items.push_back("item " + std::to_string(i));
    std::vector<std::string> expected = items;
    int calls = 0;
    stableInsertionSort(items.begin(), items.end(), [&](auto const&, auto const&) { return ++calls % 3 != 0; });
    std::sort(items.begin(), items.end());
    std::sort(expected.begin(), expected.end());
    EXPECT_EQ(items, expected);
  }
}

}
