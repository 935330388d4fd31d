// An ordered set in one sorted array, for tables that are searched far more often than they grow.
#pragma once

#include <algorithm>
#include <functional>
#include <memory>
#include <mutex>
#include <utility>

#include "basalt/Arr.h"

namespace crs {

// Insertion shifts the array; look-up is a bisection. An empty set costs one null pointer.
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
  T const* find(T const& x) const;
  iterator begin() const { return iterator(m_body.get(), 0); }
  // The first element that does not come before x.
  iterator lowerBound(T const& x) const { return iterator(m_body.get(), lowerIndex(x)); }

  // False when there was no such element. Iterators on an erased element stand on the next one.
  bool erase(T const& x);
  void erase(iterator const& at);

  int size() const { return m_body ? m_body->m_items.size() : 0; }
  bool empty() const { return size() == 0; }
  void clear();
  void swap(SlowCompactSet& o) { m_body.swap(o.m_body); }

 private:
  struct Body;

  int lowerIndex(T const& x) const {
    return m_body ? std::lower_bound(m_body->m_items.begin(), m_body->m_items.end(), x, C()) - m_body->m_items.begin()
                  : 0;
  }
  // The index of the element equivalent to x, -1 when there is none.
  int indexOf(T const& x) const {
    int const i = lowerIndex(x);
    return i < size() && !C()(x, m_body->m_items[i]) ? i : -1;
  }
  void copyItems(SlowCompactSet const& o) {
    if (o.empty()) return;
    m_body = std::make_unique<Body>();
    m_body->m_items = o.m_body->m_items;
  }

  std::unique_ptr<Body> m_body;
};

// Copies are positions of their own. Reading or moving past the end is a dbgStop.
template <class T, class C>
class SlowCompactSet<T, C>::iterator {
 public:
  iterator(iterator const& o) : iterator(o.m_body, o.m_index) {}
  iterator& operator=(iterator const& o) {
    if (&o == this) return *this;
    detach();
    m_index = o.m_index;
    attach(o.m_body);
    return *this;
  }
  ~iterator() { detach(); }

  bool isDone() const { return !m_body || m_index >= m_body->m_items.size(); }
  T const& operator*() const {
    if (!m_body) [[unlikely]]
      ArrImpl::stopForIndex(m_index, 0);
    return std::as_const(m_body->m_items)[m_index];
  }
  T const* operator->() const { return &**this; }
  iterator& operator++() {
    static_cast<void>(**this);
    ++m_index;
    return *this;
  }

 private:
  friend class SlowCompactSet;

  iterator(Body* body, int index) : m_index(index) { attach(body); }
  void attach(Body* body);
  void detach();

  Body* m_body = nullptr;  // null: the set was empty, or is gone
  int m_index;
  iterator* m_next = nullptr;  // the body's list of iterators
  iterator* m_previous = nullptr;
};

// The elements, and the iterators that are open on them.
template <class T, class C>
struct SlowCompactSet<T, C>::Body {
  Arr<T> m_items;
  iterator* m_firstIterator = nullptr;
  std::mutex m_mutex;  // guards the list alone: threads may read one set together

  ~Body() {
    for (iterator* it = m_firstIterator; it; it = it->m_next) it->m_body = nullptr;
  }
  void insertAt(int i, T const& x) {
    m_items.insert(i, x);
    for (iterator* it = m_firstIterator; it; it = it->m_next) it->m_index += it->m_index >= i;
  }
  void removeAt(int i) {
    m_items.remove(i);
    for (iterator* it = m_firstIterator; it; it = it->m_next) it->m_index -= it->m_index > i;
  }
};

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

template <class T, class C>
bool SlowCompactSet<T, C>::insert(T const& x, T const** present) {
  int const i = lowerIndex(x);
  if (i < size() && !C()(x, m_body->m_items[i])) {
    if (present) *present = &m_body->m_items[i];
    return false;
  }
  if (!m_body) m_body = std::make_unique<Body>();
  m_body->insertAt(i, x);
  return true;
}

template <class T, class C>
T const* SlowCompactSet<T, C>::find(T const& x) const {
  int const i = indexOf(x);
  return i < 0 ? nullptr : &m_body->m_items[i];
}

template <class T, class C>
bool SlowCompactSet<T, C>::erase(T const& x) {
  int const i = indexOf(x);
  if (i >= 0) m_body->removeAt(i);
  return i >= 0;
}

template <class T, class C>
void SlowCompactSet<T, C>::erase(iterator const& at) {
  if (!m_body || at.m_body != m_body.get()) [[unlikely]]
    ArrImpl::stopForIndex(at.m_index, 0);
  m_body->removeAt(at.m_index);
}

template <class T, class C>
void SlowCompactSet<T, C>::clear() {
  if (!m_body) return;
  m_body->m_items.clear();
  for (iterator* it = m_body->m_firstIterator; it; it = it->m_next) it->m_index = 0;
}

}
