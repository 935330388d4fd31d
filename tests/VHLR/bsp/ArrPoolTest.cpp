/*
 * Exercises the stock of reusable records and the caches that sit between it and its users.
 * Records move in arrays through acquire and release, or singly through a cache's take and give,
 * and the count of free records shows where they are. A cache holds records back for its next
 * take, so it has to die before that count can be whole again.
 */
#include "VHLR/bsp/ArrPool.h"

#include <gtest/gtest.h>

#include <thread>
#include <vector>

#include "VHLR/bsp/SampleDrawing.h"

namespace {

TEST(ArrPoolTest, WhatThePoolLacksComesFromTheHeap) {
  ArrPool pool(4);
  PooledArr* records[6];
  pool.acquire(6, records);
  EXPECT_EQ(pool.getNumFree(), 0);
  EXPECT_GE(records[3]->m_poolSlot, 0);
  EXPECT_EQ(records[4]->m_poolSlot, -1);

  // Lines that are still in a record go with it.
  RefPtr<GLineAttrVhlr> const attr = makeLineAttr(makeElementAttr().get());
  for (PooledArr* record : records)
    for (int i = 0; i < 40; ++i) record->m_lines.append(new GLineVhlr(attr.get(), XYZ(), XYZ(1, 0, 0), 0, 1));
  PooledArr* const last = records[3];
  pool.release(6, records);
  EXPECT_EQ(attr->getRefCount(), 1);
  EXPECT_EQ(pool.getNumFree(), 4);
  pool.acquire(1, records);
  // The last pooled record to come back leaves first. Of the six released that is records[3],
  // since 4 and 5 came from the heap.
  EXPECT_EQ(records[0], last);
  EXPECT_TRUE(records[0]->m_lines.empty());
  pool.release(1, records);
}

TEST(ArrPoolTest, CachesTradeByTheBatch) {
  ArrPool pool(64);
  std::vector<PooledArr*> records;
  {
    ArrCache cache(pool);
    for (int round = 0; round < 3; ++round) {
      for (int i = 0; i < 16; ++i) records.push_back(cache.take());
      EXPECT_EQ(pool.getNumFree(), 48);
      for (; !records.empty(); records.pop_back()) cache.give(records.back());
      EXPECT_EQ(pool.getNumFree(), 48);
    }
    // Sixteen takes empty the cache and the seventeenth fetches another 16, so the pool falls from
    // 48 to 32 and 15 records stay in the cache.
    for (int i = 0; i < 17; ++i) records.push_back(cache.take());
    EXPECT_EQ(pool.getNumFree(), 32);
  }
  EXPECT_EQ(pool.getNumFree(), 64 - 17);  // the cache gave back the rest
  pool.release(17, records.data());
}

// One thread takes, another one gives: both caches flush and refill.
TEST(ArrPoolTest, RecordsTravelBetweenThreads) {
  ArrPool pool(64);
  std::vector<std::thread> threads;
  for (int t = 0; t < 4; ++t) {
    threads.emplace_back([&pool] {
      ArrCache taker(pool), giver(pool);
      std::vector<PooledArr*> records;
      for (int i = 0; i < 20000; ++i) {
        records.push_back(taker.take());
        // A record has to come back with its flags cleared and belong to one thread at a time, or
        // the exchange would find the 1 of another user.
        EXPECT_EQ(records.back()->m_flags.exchange(1), 0u);
        if (records.size() < 40) continue;
        for (PooledArr* record : records) giver.give(record);
        records.clear();
      }
      for (PooledArr* record : records) giver.give(record);
    });
  }
  for (std::thread& thread : threads) thread.join();
  EXPECT_EQ(pool.getNumFree(), 64);
}

}
