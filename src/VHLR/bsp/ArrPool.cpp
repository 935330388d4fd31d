#include "VHLR/bsp/ArrPool.h"

#include <algorithm>

#include "basalt/containers/Immortal.h"

static constexpr int POOL_CAPACITY = 256;
static constexpr int USUAL_SIZE = 16;  // for which the arrays keep their storage

void PooledArr::empty() {
  if (m_lines.size() > USUAL_SIZE) {
    OwnerArr<GLineVhlr>().swap(m_lines);
  } else {
    m_lines.clear();
  }
}

ArrPool::ArrPool(int capacity) : m_records(new PooledArr[capacity]) {
  m_freeSlots.reserve(capacity);
  for (int i = 0; i < capacity; ++i) {
    m_records[i].m_poolSlot = i;
    m_freeSlots.append(i);
  }
}

void ArrPool::acquire(int n, PooledArr** out) {
  int numLent = 0;
  {
    std::scoped_lock const lock(m_lock);
    while (numLent < n && !m_freeSlots.empty()) {
      out[numLent++] = &m_records[m_freeSlots.back()];
      m_freeSlots.resize(m_freeSlots.size() - 1);
    }
  }
  std::generate(out + numLent, out + n, [] { return new PooledArr; });
}

void ArrPool::release(int n, PooledArr* const* records) {
  std::for_each(records, records + n, [](PooledArr* record) { record->empty(); });
  {
    std::scoped_lock const lock(m_lock);
    for (int i = 0; i < n; ++i)
      if (records[i]->m_poolSlot >= 0) m_freeSlots.append(records[i]->m_poolSlot);
  }
  for (int i = 0; i < n; ++i)
    if (records[i]->m_poolSlot < 0) delete records[i];
}

int ArrPool::getNumFree() const {
  std::scoped_lock const lock(m_lock);
  return m_freeSlots.size();
}

ArrPool& getArrPool() {
  struct Pool : ArrPool {
    Pool() : ArrPool(POOL_CAPACITY) {}
  };
  return getImmortal<Pool>();
}

ArrCache::~ArrCache() {
  m_pool.release(BATCH - m_numTaken, m_fresh + m_numTaken);
  m_pool.release(m_numReturned, m_returned);
}

PooledArr* ArrCache::take() {
  PooledArr* record = nullptr;
  if (m_numTaken == BATCH && m_numReturned > 0) {
    record = m_returned[--m_numReturned];
  } else {
    if (m_numTaken == BATCH) refill();
    record = m_fresh[m_numTaken++];
  }
  record->m_next = nullptr;
  record->m_flags = 0;
  record->m_lines.reserve(USUAL_SIZE);
  return record;
}

void ArrCache::give(PooledArr* record) {
  record->empty();
  if (m_numTaken > 0) {
    m_fresh[--m_numTaken] = record;
    return;
  }
  if (m_numReturned == BATCH) flush();
  m_returned[m_numReturned++] = record;
}

void ArrCache::refill() {
  m_pool.acquire(BATCH, m_fresh);
  m_numTaken = 0;
}

void ArrCache::flush() {
  m_pool.release(BATCH, m_returned);
  m_numReturned = 0;
}

ArrCache& getArrCache() {
  static thread_local ArrCache cache(getArrPool());
  return cache;
}
