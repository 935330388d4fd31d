// An ordered set in sorted blocks, for tables that are searched far more often than they grow.
#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <mutex>
#include <utility>

#include "basalt/containers/Arr.h"

namespace crs {

// Look-up is a bisection; insertion shifts one block at most. An empty set costs one null pointer.
// Iterators live: each stays on its element while others come and go, and goes along when two sets are swapped.
template <class T, class C = std::less<T>>
class SlowCompactSet {
 public:
  class iterator;

  SlowCompactSet() = default;
  SlowCompactSet(SlowCompactSet const& o) { copyItems(o); }
  SlowCompactSet(SlowCompactSet&&) noexcept = default;
  SlowCompactSet& operator=(SlowCompactSet o) {
    swap(o);
    return *this;
  }

  // An equivalent element stays as it is: the answer is false, and *present is that element.
  bool insert(T const& x, T const** present = nullptr);
  T const* find(T const& x) const { return getEquivalent(lowerPlace(x), x); }
  iterator begin() const { return iterator(m_body.get(), {}); }
  iterator end() const { return iterator(m_body.get(), getEnd()); }
  // The first element that does not come before x.
  iterator lowerBound(T const& x) const { return iterator(m_body.get(), lowerPlace(x)); }

  // False when there was no such element. Iterators on an erased element stand on the next one.
  bool erase(T const& x);
  void erase(iterator const& at);

  int size() const { return m_body ? m_body->m_size : 0; }
  bool empty() const { return size() == 0; }
  void clear();
  void swap(SlowCompactSet& o) { m_body.swap(o.m_body); }

 private:
  struct Body;
  struct Place {
    int m_block = 0;  // the end is the start of the block behind the last one
    int m_item = 0;
  };

  Place getEnd() const { return {m_body ? m_body->m_blocks.size() : 0, 0}; }
  Place lowerPlace(T const& x) const;
  // The element there if it is equivalent to x, else null.
  T const* getEquivalent(Place at, T const& x) const {
    T const* const found = m_body ? m_body->get(at) : nullptr;
    return found && !C()(x, *found) ? found : nullptr;
  }
  void copyItems(SlowCompactSet const& o) {
    if (o.empty()) return;
    m_body = std::make_unique<Body>();
    m_body->m_blocks = o.m_body->m_blocks;
    m_body->m_size = o.m_body->m_size;
  }

  std::unique_ptr<Body> m_body;
};

// Copies are positions of their own. Reading or moving past the end is a dbgStop.
template <class T, class C>
class SlowCompactSet<T, C>::iterator {
 public:
  iterator(iterator const& o) : iterator(o.m_body, o.m_at) {}
  iterator& operator=(iterator const& o) {
    if (&o == this) return *this;
    detach();
    m_at = o.m_at;
    attach(o.m_body);
    return *this;
  }
  ~iterator() { detach(); }

  bool isDone() const { return !m_body || !m_body->get(m_at); }
  T const& operator*() const {
    T const* const item = m_body ? m_body->get(m_at) : nullptr;
    if (!item) [[unlikely]]
      ArrImpl::stopForIndex(m_at.m_item, 0);
    return *item;
  }
  T const* operator->() const { return &**this; }
  iterator& operator++() {
    static_cast<void>(**this);
    ++m_at.m_item;
    m_body->leaveBlockEnd(m_at);
    return *this;
  }

 private:
  friend class SlowCompactSet;

  iterator(Body* body, Place at) : m_at(at) { attach(body); }
  void attach(Body* body);
  void detach();

  Body* m_body = nullptr;  // null: the set was empty, or is gone
  Place m_at;
  iterator* m_next = nullptr;  // the body's list of iterators
  iterator* m_previous = nullptr;
};

// The elements, and the iterators that are open on them.
template <class T, class C>
struct SlowCompactSet<T, C>::Body {
  static constexpr int BLOCK_SIZE = 512;  // shifting it takes about as long as finding the place in a large set

  Arr<Arr<T>> m_blocks;  // none is empty
  int m_size = 0;
  iterator* m_firstIterator = nullptr;
  std::mutex m_mutex;  // guards the list alone: threads may read one set together

  ~Body() {
    for (iterator* it = m_firstIterator; it; it = it->m_next) it->m_body = nullptr;
  }
  template <class Move>
  void moveIterators(Move move) {
    for (iterator* it = m_firstIterator; it; it = it->m_next) move(it->m_at);
  }

  T const* get(Place at) const { return at.m_block < m_blocks.size() ? &m_blocks[at.m_block][at.m_item] : nullptr; }
  void leaveBlockEnd(Place& at) const {
    if (at.m_block < m_blocks.size() && at.m_item == m_blocks[at.m_block].size()) at = {at.m_block + 1, 0};
  }
  void insertAt(Place at, T const& x);
  void removeAt(Place at);

 private:
  Place makeRoomAtEnd();
  Place splitBlock(Place at);
};

template <class T, class C>
auto SlowCompactSet<T, C>::lowerPlace(T const& x) const -> Place {
  if (empty()) return {};
  // The last block that starts before x, or else the first one. Most sets have no other, and nothing is compared.
  Arr<Arr<T>> const& blocks = m_body->m_blocks;
  auto const startsBefore = [&x](Arr<T> const& block) { return C()(*block.begin(), x); };
  auto const block = std::partition_point(blocks.begin() + 1, blocks.end(), startsBefore) - 1;
  auto const item = std::lower_bound(block->begin(), block->end(), x, C());
  Place at{static_cast<int>(block - blocks.begin()), static_cast<int>(item - block->begin())};
  m_body->leaveBlockEnd(at);
  return at;
}

template <class T, class C>
bool SlowCompactSet<T, C>::insert(T const& x, T const** present) {
  Place const at = lowerPlace(x);
  if (T const* const found = getEquivalent(at, x)) {
    if (present) *present = found;
    return false;
  }
  if (!m_body) m_body = std::make_unique<Body>();
  m_body->insertAt(at, x);
  return true;
}

template <class T, class C>
bool SlowCompactSet<T, C>::erase(T const& x) {
  Place const at = lowerPlace(x);
  if (!getEquivalent(at, x)) return false;
  m_body->removeAt(at);
  return true;
}

template <class T, class C>
void SlowCompactSet<T, C>::erase(iterator const& at) {
  if (!m_body || at.m_body != m_body.get() || at.isDone()) [[unlikely]]
    ArrImpl::stopForIndex(at.m_at.m_item, 0);
  m_body->removeAt(at.m_at);
}

template <class T, class C>
void SlowCompactSet<T, C>::clear() {
  if (!m_body) return;
  m_body->m_blocks.clear();
  m_body->m_size = 0;
  m_body->moveIterators([](Place& place) { place = {}; });
}

template <class T, class C>
void SlowCompactSet<T, C>::Body::insertAt(Place at, T const& x) {
  if (at.m_block == m_blocks.size())
    at = makeRoomAtEnd();
  else if (m_blocks[at.m_block].size() == BLOCK_SIZE)
    at = splitBlock(at);
  m_blocks[at.m_block].insert(at.m_item, x);
  ++m_size;
  moveIterators([at](Place& place) { place.m_item += place.m_block == at.m_block && place.m_item >= at.m_item; });
}

// Elements that come in ascending order leave full blocks behind.
template <class T, class C>
auto SlowCompactSet<T, C>::Body::makeRoomAtEnd() -> Place {
  int const last = m_blocks.size() - 1;
  if (last >= 0 && m_blocks[last].size() < BLOCK_SIZE) return {last, m_blocks[last].size()};
  m_blocks.extend();
  moveIterators([last](Place& place) { place.m_block += place.m_block > last; });
  return {last + 1, 0};
}

template <class T, class C>
auto SlowCompactSet<T, C>::Body::splitBlock(Place at) -> Place {
  constexpr int HALF = BLOCK_SIZE / 2;
  Arr<T> upper;
  upper.reserve(BLOCK_SIZE);
  for (int i = HALF; i < BLOCK_SIZE; ++i) upper.append(m_blocks[at.m_block][i]);
  m_blocks.insert(at.m_block + 1, std::move(upper));  // first: without memory for it, all stays as it was
  m_blocks[at.m_block].removeRange(HALF, HALF);

  auto const follow = [block = at.m_block](Place& place) {
    if (place.m_block > block)
      ++place.m_block;
    else if (place.m_block == block && place.m_item >= HALF)
      place = {block + 1, place.m_item - HALF};
  };
  moveIterators(follow);
  follow(at);
  return at;
}

template <class T, class C>
void SlowCompactSet<T, C>::Body::removeAt(Place at) {
  m_blocks[at.m_block].remove(at.m_item);
  --m_size;
  bool const isBlockGone = m_blocks[at.m_block].empty();
  if (isBlockGone) m_blocks.remove(at.m_block);
  moveIterators([&](Place& place) {
    if (isBlockGone) {
      place.m_block -= place.m_block > at.m_block;
    } else if (place.m_block == at.m_block) {
      place.m_item -= place.m_item > at.m_item;
      leaveBlockEnd(place);
    }
  });
}

template <class T, class C>
void SlowCompactSet<T, C>::iterator::attach(Body* body) {
  m_body = body;
  if (!body) return;
  std::scoped_lock const lock(body->m_mutex);
  m_previous = nullptr;
  m_next = body->m_firstIterator;
  if (m_next) m_next->m_previous = this;
  body->m_firstIterator = this;
}

template <class T, class C>
void SlowCompactSet<T, C>::iterator::detach() {
  if (!m_body) return;
  std::scoped_lock const lock(m_body->m_mutex);
  (m_previous ? m_previous->m_next : m_body->m_firstIterator) = m_next;
  if (m_next) m_next->m_previous = m_previous;
}

}
