// Shared ownership by reference count.
#pragma once

#include <atomic>
#include <utility>

// The count of one object. It starts at 0 and belongs to the object, not to its value: a copy counts afresh.
class RefCount {
 public:
  RefCount() = default;
  RefCount(RefCount const&) {}
  RefCount& operator=(RefCount const&) { return *this; }

  int get() const { return m_count.load(std::memory_order_relaxed); }
  void add() { m_count.fetch_add(1, std::memory_order_relaxed); }
  // True when the last reference went. One release too many is a dbgCrash, and the count stays.
  bool drop() {
    int const before = m_count.fetch_sub(1, std::memory_order_acq_rel);
    if (before < 1) [[unlikely]]
      undoDrop();
    return before == 1;
  }

 private:
  void undoDrop();

  std::atomic<int> m_count{0};
};

// Base of counted objects: releasing the last reference deletes the object.
class Counted {
 public:
  Counted() = default;
  Counted(Counted const&) = default;
  Counted& operator=(Counted const&) = default;
  virtual ~Counted();

  void addRef() const { m_refCount.add(); }
  void release() const {
    if (m_refCount.drop()) delete this;
  }
  int getRefCount() const { return m_refCount.get(); }

 private:
  mutable RefCount m_refCount;
};

// Second (or only) base of the public interface's result objects. It adds one virtual function, the destructor.
class ReferenceableClass {
 public:
  ReferenceableClass() = default;
  ReferenceableClass(ReferenceableClass const&) = default;
  ReferenceableClass& operator=(ReferenceableClass const&) = default;
  virtual ~ReferenceableClass();

  void addRef() const { m_refCount.add(); }
  void release() const {
    if (m_refCount.drop()) delete this;
  }

 private:
  mutable RefCount m_refCount;
};

// Holds a reference to any object that has addRef() and release(), with or without virtual functions.
template <class T>
class RefPtr {
 public:
  RefPtr() = default;
  RefPtr(T* p) : m_p(p) {
    if (m_p) m_p->addRef();
  }
  RefPtr(RefPtr const& o) : RefPtr(o.m_p) {}
  RefPtr(RefPtr&& o) noexcept : m_p(std::exchange(o.m_p, nullptr)) {}
  ~RefPtr() {
    if (m_p) m_p->release();
  }
  RefPtr& operator=(RefPtr o) {
    std::swap(m_p, o.m_p);
    return *this;
  }

  T* get() const { return m_p; }
  T* operator->() const { return m_p; }
  T& operator*() const { return *m_p; }
  explicit operator bool() const { return m_p != nullptr; }

 private:
  T* m_p = nullptr;
};
