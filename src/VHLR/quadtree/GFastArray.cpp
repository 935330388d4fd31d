/*
 * Keeps a growable array of pointers in memory from the base library. Growing and trimming both go
 * through reallocList, which moves the pointers to a new block, so an address taken from
 * elements() is invalid afterwards. The pointed-to objects are not touched by such a move.
 */
#include "VHLR/quadtree/GFastArray.h"

#include <algorithm>

#include "basalt/Objects.h"

GCollectable::~GCollectable() = default;
void* GCollectable::operator new(std::size_t size) { return Allor::Native::allo(1, size); }
void GCollectable::operator delete(void* p) { Allor::Native::deallo(p); }

static GCollectable** allocate(int count) {
  // At least one slot, so that an array trimmed to no elements still has storage.
  return static_cast<GCollectable**>(Allor::Native::allo(std::max(count, 1), sizeof(GCollectable*)));
}

void GFastArray::init(int capacity, int growthStep) {
  m_count = 0;
  m_growthStep = growthStep;
  m_capacity = capacity;
  m_storage = allocate(capacity);
}

void GFastArray::finit() {
  Allor::Native::deallo(m_storage);
  m_storage = nullptr;
}

void GFastArray::reallocList(int delta) {
  m_capacity += delta;
  GCollectable** const storage = allocate(m_capacity);
  std::copy_n(m_storage, m_count, storage);
  Allor::Native::deallo(m_storage);
  m_storage = storage;
}

void GFastArray::reallocByRealSize() {
  if (m_capacity != m_count) reallocList(m_count - m_capacity);
}

void GFastArray::append(GCollectable* const* p, int n) {
  // An exact fit also reallocates: 200 elements in 256 slots plus 56 more give a capacity of 312.
  if (m_count + n >= m_capacity) {
    // The elements may be this array's own.
    std::ptrdiff_t const own = p >= m_storage && p < m_storage + m_count ? p - m_storage : -1;
    reallocList(n);
    if (own >= 0) p = m_storage + own;
  }
  std::copy_n(p, n, m_storage + m_count);
  m_count += n;
}

void GFastArray::assign(GFastArray const& o) {
  if (&o == this) return;
  m_count = 0;
  // With m_count already 0, reallocList doesn't copy the old elements, which are about to be
  // overwritten.
  if (o.m_count >= m_capacity) reallocList(o.m_count);
  std::copy_n(o.m_storage, o.m_count, m_storage);
  m_count = o.m_count;
}

void GFastArray::extend(int n) {
  if (m_count + n >= m_capacity) reallocList(n);
  m_count += n;
}

void GFastArray::remove(GCollectable const* p) {
  for (int i = m_count - 1; i >= 0; --i)
    if (m_storage[i] == p) return remove(i);
}

void GFastArray::remove2(int i) {
  delete m_storage[i];
  remove(i);
}

void GFastArray::remove2(GCollectable* p) {
  remove(p);
  delete p;
}

void GFastArray::shrink2(int n) {
  for (; n > 0; --n) delete m_storage[--m_count];
}

void GFastArray::clear2() { shrink2(m_count); }
