/*
 * Checks a sorted set that refuses duplicates and whose iterators stay attached to their elements
 * while the set changes around them. Small hand-made tables pin down lookup, erasing and swapping,
 * and a seeded random run compares a large table with std::set step by step. The last tests cover
 * iterators that outlive their set and several threads walking one const table at once.
 */
#include "basalt/containers/SlowCompactSet.h"

#include <gtest/gtest.h>

#include <optional>
#include <random>
#include <set>
#include <thread>
#include <vector>

#include "basalt/diagnostics/Exceptions.h"

namespace {

struct Entry {
  int m_key;
  int m_tag = 0;
  // Only the key takes part in the order, so {4, 40} and {4, 41} are the same element to the set.
  // The tag then shows which of the two was kept.
  bool operator<(Entry const& o) const { return m_key < o.m_key; }
};
using Table = crs::SlowCompactSet<Entry>;

Table makeTable(std::initializer_list<int> keys) {
  Table table;
  for (int key : keys) table.insert({key});
  return table;
}

TEST(SlowCompactSet, keepsThePresentElement) {
  Table table = makeTable({5, 1, 3});
  Entry const* present = nullptr;
  EXPECT_TRUE(table.insert({4, 40}, &present));
  EXPECT_EQ(present, nullptr);
  EXPECT_FALSE(table.insert({4, 41}, &present));
  ASSERT_EQ(present, table.find({4}));
  EXPECT_EQ(present->m_tag, 40);
  EXPECT_EQ(table.lowerBound({2})->m_key, 3);
  EXPECT_TRUE(table.lowerBound({6}).isDone());
  EXPECT_TRUE(table.erase({4}));
  EXPECT_FALSE(table.erase({4}));
  EXPECT_EQ(table.size(), 3);
}

TEST(SlowCompactSet, iteratorsStayOnTheirElements) {
  Table table = makeTable({10, 20, 30});
  Table::iterator it = table.lowerBound({20});
  // No key reaches 99, so this iterator is done from the start. It has to stay done even when 99
  // itself is inserted below.
  Table::iterator const end = table.lowerBound({99});
  Table::iterator copy = it;
  for (int key : {25, 5, 15, 99, 20}) table.insert({key});
  table.erase({10});
  EXPECT_EQ(it->m_key, 20);
  EXPECT_TRUE(end.isDone());
  ++copy;
  EXPECT_EQ(copy->m_key, 25);
  table.erase(it);  // stands on the next one now
  EXPECT_EQ(it->m_key, 25);
  copy = table.begin();
  EXPECT_EQ(copy->m_key, 5);

  Table other = makeTable({1});
  Table::iterator const fromOther = other.begin();
  // Iterators go with their elements, not with the table object: it now stands in other, and
  // fromOther in table. That is why clearing table ends fromOther.
  table.swap(other);
  other.insert({24});
  EXPECT_EQ(it->m_key, 25);
  EXPECT_EQ(fromOther->m_key, 1);
  table.clear();
  table.insert({2});
  EXPECT_TRUE(fromOther.isDone());
}

// Thousands of elements come and go in any order. Every 50th stays, with an iterator on it.
TEST(SlowCompactSet, largeSetsBehaveLikeSmallOnes) {
  std::mt19937 random(1);
  Table table;
  std::set<int> expected;
  std::vector<std::pair<int, Table::iterator>> iterators;
  // The comma operator inserts 4000 before end() is taken. Random keys stop at 3999, so this
  // element is never drawn, and expected gets it only after the loop.
  Table::iterator const end = (table.insert({4000}), table.end());
  for (int round = 0; round < 20000; ++round) {
    int const key = random() % 4000;
    // Each cycle of 4000 rounds has 2600 inserts followed by 1400 attempts to erase.
    if (round % 4000 < 2600) {
      bool const isNew = expected.insert(key).second;
      EXPECT_EQ(table.insert({key}), isNew);
      if (isNew && key % 50 == 0) iterators.emplace_back(key, table.lowerBound({key}));
    } else if (key % 50 != 0) {
      EXPECT_EQ(table.erase({key}), expected.erase(key) == 1);
    }
  }
  expected.insert(4000);
  ASSERT_GT(expected.size(), 1000);
  EXPECT_EQ(table.size(), static_cast<int>(expected.size()));
  Table::iterator it = table.begin();
  for (int key : expected) {
    EXPECT_EQ(it->m_key, key);
    ++it;
  }
  EXPECT_TRUE(it.isDone() && end.isDone());
  for (auto const& [key, living] : iterators) EXPECT_EQ(living->m_key, key);
  while (!table.empty()) table.erase(table.begin());
  EXPECT_TRUE(iterators[0].second.isDone());
}

TEST(SlowCompactSet, iteratorsOutliveTheSet) {
  std::optional<Table> table = makeTable({1, 2});
  Table::iterator it = table->begin();
  Table::iterator const second = ++table->begin();
  table.reset();
  EXPECT_TRUE(it.isDone() && second.isDone());
  EXPECT_THROW(++it, InternalException);
  EXPECT_THROW(*it, InternalException);
  EXPECT_TRUE(Table().begin().isDone());
}

TEST(SlowCompactSet, threadsReadTogether) {
  Table const table = makeTable({1, 2, 3, 4});
  std::jthread threads[4];
  for (std::jthread& thread : threads) {
    // The threads are declared after the table, so their destructors join them before the captured
    // reference dies.
    thread = std::jthread([&table] {
      for (int round = 0; round < 500; ++round) {
        int sum = 0;
        for (Table::iterator it = table.begin(); !it.isDone(); ++it) sum += it->m_key;
        EXPECT_EQ(sum, 10);
      }
    });
  }
}

}
