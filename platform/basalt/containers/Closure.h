// Functions as objects: argument types first, the result's type last.
#pragma once

#include <type_traits>

namespace crs {

// How a closure gets an argument: double[2] comes as double const*.
template <class A>
using Par = std::conditional_t<std::is_array_v<A>, std::remove_extent_t<A> const*, A>;

template <class R>
class Closure0 {
 public:
  virtual ~Closure0() = default;
  virtual R operator()() const = 0;
};

template <class A, class R>
class Closure1 {
 public:
  virtual ~Closure1() = default;
  virtual R operator()(Par<A>) const = 0;
};

template <class A, class B, class R>
class Closure2 {
 public:
  virtual ~Closure2() = default;
  virtual R operator()(Par<A>, Par<B>) const = 0;
};

}
