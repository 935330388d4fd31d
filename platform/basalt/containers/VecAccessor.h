// Read-only views of any container as a sequence of values.
#pragma once

#include <type_traits>

#include "basalt/containers/Arr.h"
#include "basalt/geometry/XYZ.h"

template <class T>
class VecAccessorByValue {
 public:
  virtual int size() const = 0;
  virtual T operator[](int i) const = 0;

 protected:
  ~VecAccessorByValue() = default;
};

// Only for as long as the array stays as it is. Points in space may also stand in an array of double[3].
template <class T>
class ConstVecAccessorFromArray : public VecAccessorByValue<T> {
 public:
  explicit ConstVecAccessorFromArray(Arr<T> const& a) : m_values(a.data()), m_size(a.size()) {}
  explicit ConstVecAccessorFromArray(Arr<double[3]> const& a) requires std::is_same_v<T, XYZ>
      : m_values(reinterpret_cast<XYZ const*>(a.data())), m_size(a.size()) {}

  int size() const override { return m_size; }
  T operator[](int i) const override { return m_values[i]; }

 private:
  T const* m_values;
  int m_size;
};

// One property of the elements of an array, which is kept by reference.
template <class E, class T>
class ConstVecAccessorFromArrayOfOther : public VecAccessorByValue<T> {
 public:
  ConstVecAccessorFromArrayOfOther(Arr<E> const& a, T (*get)(E const&)) : m_elements(a), m_get(get) {}

  int size() const override { return m_elements.size(); }
  T operator[](int i) const override { return m_get(m_elements[i]); }

 private:
  Arr<E> const& m_elements;
  T (*m_get)(E const&);
};
