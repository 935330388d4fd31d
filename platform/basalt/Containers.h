// Arrays, owners, counted objects, maps and sets.
#pragma once

#include <functional>
#include <map>
#include <set>
#include <utility>

#include "basalt/containers/Arr.h"
#include "basalt/containers/Closure.h"
#include "basalt/containers/Counted.h"
#include "basalt/containers/Owner.h"
#include "basalt/containers/SlowCompactSet.h"

namespace crs {

// Pointers to values stay valid while others come and go.
template <class K, class V, class C = std::less<K>>
using Map = std::map<K, V, C>;

// Insertion never overwrites and says whether the key was new.
template <class K, class C = std::less<K>>
using Set = std::set<K, C>;

// Equal keys stay in the order of their insertion.
template <class K, class V, class C = std::less<K>>
using MultiMap = std::multimap<K, V, C>;

template <class K, class C = std::less<K>>
using MultiSet = std::multiset<K, C>;

}

// A key that only T can make, for functions that only T may call.
template <class T>
class FriendOf {
  friend T;
  FriendOf() {}
};

// Sets a variable for a scope and restores it once, also after the setter was moved.
template <class T>
class TemporaryValueSetter {
 public:
  TemporaryValueSetter(T& target, T value) : m_target(&target), m_before(std::exchange(target, std::move(value))) {}
  TemporaryValueSetter(TemporaryValueSetter&& o) noexcept
      : m_target(std::exchange(o.m_target, nullptr)), m_before(std::move(o.m_before)) {}
  ~TemporaryValueSetter() {
    if (m_target) *m_target = std::move(m_before);
  }

 private:
  T* m_target;
  T m_before;
};
