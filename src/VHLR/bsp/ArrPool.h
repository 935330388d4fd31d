// The arrays in which traced lines travel from task to task. They keep their storage from one batch to the next.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <mutex>

#include "VHLR/bsp/GLineVhlr.h"

// Belongs to whoever holds it, with its lines.
struct PooledArr {
  OwnerArr<GLineVhlr> m_lines;
  // The pipes' own; they clear them when they take the record.
  PooledArr* m_next = nullptr;
  std::atomic<uint32_t> m_flags{0};
  int m_poolSlot = -1;  // -1: made on the heap, because the pool had none left

  void empty();  // deletes the lines, and gives up the storage of unusually many
};

// Lends a fixed number of records, the last returned first, and makes more when it has none left. Safe on any thread.
class ArrPool {
 public:
  explicit ArrPool(int capacity);

  void acquire(int n, PooledArr** out);
  // Deletes the lines that are still in the records.
  void release(int n, PooledArr* const* records);
  int getNumFree() const;

 private:
  std::unique_ptr<PooledArr[]> const m_records;
  // The slots of the free records. They have an array of their own: the records belong to other threads while lent.
  Arr<int> m_freeSlots;
  mutable std::mutex m_lock;
};
ArrPool& getArrPool();

// Stands between one thread and the pool, and trades with it by the batch. Gives everything back when the thread ends.
class ArrCache {
 public:
  explicit ArrCache(ArrPool& pool) : m_pool(pool) {}
  ~ArrCache();
  ArrCache(ArrCache const&) = delete;

  // Empty, with cleared fields and room for a few lines.
  PooledArr* take();
  void give(PooledArr* record);

 private:
  static constexpr int BATCH = 16;

  void refill();
  void flush();

  ArrPool& m_pool;
  int m_numTaken = BATCH;
  PooledArr* m_fresh[BATCH] = {};
  int m_numReturned = 0;
  PooledArr* m_returned[BATCH] = {};
};
ArrCache& getArrCache();  // of the calling thread
