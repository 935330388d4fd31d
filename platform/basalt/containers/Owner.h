// Sole ownership of objects on the heap.
#pragma once

#include <cstddef>
#include <stdexcept>
#include <type_traits>
#include <utility>

#include "basalt/containers/Arr.h"

// An object was about to get a second owner. No translation of exceptions may swallow it.
struct DualOwnership : std::logic_error {
  DualOwnership();
};

// Owns one object or none. Move-only. T may be incomplete where an owner is only declared.
template <class T>
class Owner {
 public:
  Owner() = default;
  explicit Owner(T* p) : m_p(p) {}
  Owner(std::nullptr_t) {}
  Owner(Owner&& o) noexcept : m_p(o.release()) {}
  template <class U, std::enable_if_t<std::is_convertible_v<U*, T*>, int> = 0>
  Owner(Owner<U>&& o) noexcept : m_p(o.release()) {}
  ~Owner() { destroy(m_p); }

  // Takes the object out of o first, then holds it as reset does. Assigning an owner to itself does nothing.
  Owner& operator=(Owner&& o) {
    if (&o != this) reset(o.release());
    return *this;
  }

  // Deletes the old object and holds p. When p is the object already held: DualOwnership, and nothing changes.
  void reset(T* p = nullptr) {
    if (p && p == m_p) throw DualOwnership();
    destroy(std::exchange(m_p, p));
  }
  // Hands the object out; the caller owns it now.
  T* release() { return std::exchange(m_p, nullptr); }

  T* get() const { return m_p; }
  T* operator->() const { return m_p; }
  T& operator*() const { return *m_p; }
  explicit operator bool() const { return m_p != nullptr; }
  void swap(Owner& o) noexcept { std::swap(m_p, o.m_p); }

 private:
  static void destroy(T* p) {
    static_assert(sizeof(T) > 0, "include the header of the owned class");
    delete p;
  }

  T* m_p = nullptr;
};

// An array that owns its objects. Slots may be null. An index outside the array is a dbgStop.
template <class T>
class OwnerArr {
 public:
  int size() const { return m_slots.size(); }
  bool empty() const { return m_slots.empty(); }
  T* operator[](int i) const { return m_slots[i].get(); }
  // The slots lie one after the other, so that &slot(0) serves as an array of owners.
  Owner<T>& slot(int i) { return m_slots[i]; }

  void append(T* p) { m_slots.append(Owner<T>(p)); }
  void append(Owner<T>&& o) { m_slots.append(std::move(o)); }
  // Takes over all slots of another array, which is empty then.
  void appendAll(OwnerArr&& more) {
    for (Owner<T>& o : more.m_slots) append(std::move(o));
    more.clear();
  }
  void insert(int i, Owner<T>&& o) { m_slots.insert(i, std::move(o)); }
  // Deletes the old occupant. The same object again: DualOwnership.
  void set(int i, T* p) { m_slots[i].reset(p); }

  // Hands the object out; its slot stays, null.
  T* release(int i) { return m_slots[i].release(); }
  // Hands the object out and removes its slot.
  T* take(int i) {
    T* const p = m_slots[i].release();
    m_slots.remove(i);
    return p;
  }
  // Deletes the object and removes its slot; the object goes last, so that its destructor finds the array in order.
  void remove(int i) { Owner<T> const gone(take(i)); }

  void resize(int n) { m_slots.resize(n); }
  void clear() { m_slots.clear(); }
  void swap(OwnerArr& o) { m_slots.swap(o.m_slots); }
  void reserve(int n) { m_slots.reserve(n); }

 private:
  Arr<Owner<T>> m_slots;
};
