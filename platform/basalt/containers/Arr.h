// Dynamic arrays.
#pragma once

#include <algorithm>
#include <cstddef>
#include <initializer_list>
#include <memory>
#include <type_traits>
#include <utility>
#include <vector>

// What the array templates share.
struct ArrImpl {
  // Most elements of a given size that an array of the stored format can hold: 2^31-1 bytes of them.
  static int max_size(int elementSize);

  [[noreturn]] static void stopForIndex(std::ptrdiff_t index, std::size_t size);
  [[noreturn]] static void stopForCount(int count);

  // Elements that are C arrays are neither assignable nor comparable as a whole.
  template <class T, class From>
  static void assignItem(T& to, From const& from) {
    if constexpr (std::is_array_v<T>) {
      for (std::size_t i = 0; i < std::extent_v<T>; ++i) assignItem(to[i], from[i]);
    } else {
      to = from;
    }
  }
  template <class T, class Other>
  static bool itemsEqual(T const& a, Other const& b) {
    if constexpr (std::is_array_v<T>) {
      for (std::size_t i = 0; i < std::extent_v<T>; ++i)
        if (!itemsEqual(a[i], b[i])) return false;
      return true;
    } else {
      return a == b;
    }
  }
};

// A contiguous array whose elements may also be C arrays (double[2], int[3]), bool, owners or arrays.
// Running out of memory throws std::bad_alloc. Never keep a reference to an element over an append or a resize.
// A moved-from array is empty.
template <class T>
class Arr {
 public:
  // How one element is passed: a C array as a pointer to its first entry, anything else by reference.
  using Item = std::conditional_t<std::is_array_v<T>, std::remove_extent_t<T> const*, T const&>;

  Arr() = default;
  explicit Arr(int n) : m_cells(toCount(n)) {}

  int size() const { return static_cast<int>(m_cells.size()); }
  bool empty() const { return m_cells.empty(); }

  // An index outside the array is a dbgStop, here and below.
  T& operator[](int i) { return const_cast<T&>(std::as_const(*this)[i]); }
  T const& operator[](int i) const {
    // Compared in bytes: the offset is needed anyway, the number of elements would cost a division.
    std::size_t const offset = static_cast<std::size_t>(i) * sizeof(Cell);
    if (offset >= sizeInBytes()) [[unlikely]]
      ArrImpl::stopForIndex(i, m_cells.size());
    return m_cells.data()[i].v;
  }
  T& front() { return (*this)[0]; }
  T const& front() const { return (*this)[0]; }
  T& back() { return (*this)[size() - 1]; }
  T const& back() const { return (*this)[size() - 1]; }

  T* data() { return reinterpret_cast<T*>(m_cells.data()); }
  T const* data() const { return reinterpret_cast<T const*>(m_cells.data()); }
  T* begin() { return data(); }
  T* end() { return data() + m_cells.size(); }
  T const* begin() const { return data(); }
  T const* end() const { return data() + m_cells.size(); }

  // Adds one value-initialised element at the end.
  T& extend() { return m_cells.emplace_back().v; }
  T& append(Item x) {
    if constexpr (std::is_array_v<T>) {
      return m_cells.emplace_back(toCell(x)).v;
    } else {
      return m_cells.emplace_back(x).v;
    }
  }
  T& append(T&& x) requires(!std::is_array_v<T>) { return m_cells.emplace_back(std::move(x)).v; }
  void appendAll(Arr const& other) {
    if (&other == this) return appendAll(Arr(other));
    m_cells.insert(m_cells.end(), other.m_cells.begin(), other.m_cells.end());
  }

  // Inserting at size() appends.
  T& insert(int i, Item x) {
    if constexpr (std::is_array_v<T>) {
      return m_cells.emplace(position(i), toCell(x))->v;
    } else {
      return m_cells.emplace(position(i), x)->v;
    }
  }
  T& insert(int i, T&& x) requires(!std::is_array_v<T>) { return m_cells.emplace(position(i), std::move(x))->v; }
  void remove(int i) { removeRange(i, 1); }
  void removeRange(int first, int count) {
    auto const from = position(first);
    if (count < 0 || count > m_cells.end() - from) ArrImpl::stopForIndex(std::ptrdiff_t(first) + count, m_cells.size());
    m_cells.erase(from, from + count);
  }

  // New elements are value-initialised. Resizing and clearing keep the storage.
  void resize(int n) { m_cells.resize(toCount(n)); }
  void reserve(int n) { m_cells.reserve(toCount(n)); }
  void clear() { m_cells.clear(); }
  void swap(Arr& other) { m_cells.swap(other.m_cells); }

  // Index of the first equal element, -1 when there is none.
  int find(Item x) const {
    for (int i = 0; i < size(); ++i)
      if (ArrImpl::itemsEqual(m_cells[i].v, x)) return i;
    return -1;
  }

 private:
  // std::vector takes no C arrays, and packs bool: a record around each element lifts both limits.
  struct Cell {
    T v;
  };

  static Cell toCell(Item x) {
    Cell cell;
    ArrImpl::assignItem(cell.v, x);
    return cell;
  }
  static std::size_t toCount(int n) {
    if (n < 0) [[unlikely]]
      ArrImpl::stopForCount(n);
    return static_cast<std::size_t>(n);
  }
  std::size_t sizeInBytes() const {
    return reinterpret_cast<char const*>(std::to_address(m_cells.end())) -
           reinterpret_cast<char const*>(std::to_address(m_cells.begin()));
  }
  auto position(int i) {
    if (i < 0 || i > size()) [[unlikely]]
      ArrImpl::stopForIndex(i, m_cells.size());
    return m_cells.begin() + i;
  }

  std::vector<Cell> m_cells;
};

// For the largest tables.
template <class T>
class BigArr : public Arr<T> {
 public:
  void resize(int n, T const& fill = T()) {
    T const value = fill;  // may lie in this array
    int const before = this->size();
    Arr<T>::resize(n);
    if (n > before) std::fill(this->begin() + before, this->end(), value);
  }
};

// At most N values, stored in place. The count may claim more than N, when too many were given, or be negative:
// whoever takes the values over can tell, and no reader leaves the array.
template <class T, int N>
class BoundedArr {
 public:
  int m_count = 0;
  T m_items[N] = {};

  BoundedArr() = default;
  BoundedArr(std::initializer_list<T> items) : m_count(static_cast<int>(items.size())) {
    std::copy_n(items.begin(), size(), m_items);
  }

  // The values that are really there: 0 to N.
  int size() const { return std::clamp(m_count, 0, N); }
  T const& operator[](int i) const {
    if (i < 0 || i >= size()) [[unlikely]]
      ArrImpl::stopForIndex(i, size());
    return m_items[i];
  }
  // False when full.
  bool append(T const& x) {
    if (m_count >= N) return false;
    int const at = size();
    m_items[at] = x;
    m_count = at + 1;
    return true;
  }
};
