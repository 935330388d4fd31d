// The pointer array of the quad-tree.
#pragma once

#include <cstddef>
#include <cstdint>

// Common base of the quad-tree, its nodes, objects and arrays. All are allocated by the base library.
class GCollectable {
 public:
  virtual ~GCollectable();
  static void* operator new(std::size_t size);
  static void operator delete(void* p);
};

// Doesn't own its elements, but the operations whose names end in 2 delete them. Removing moves the last element into the
// hole. Indices aren't checked.
class GFastArray : public GCollectable {
 public:
  GFastArray() : GFastArray(256, 1024) {}
  GFastArray(int capacity, int growthStep) { init(capacity, growthStep); }
  ~GFastArray() override { finit(); }
  GFastArray(GFastArray const&) = delete;
  GFastArray& operator=(GFastArray const&) = delete;

  void init(int capacity, int growthStep);  // on an array without storage
  void finit();                             // frees the storage
  void reallocList(int delta);              // room for so many more
  void reallocByRealSize();                 // no spare room

  void appendOne(GCollectable* p) {
    if (m_count >= m_capacity) reallocList(m_growthStep > 0 ? m_growthStep : 1);
    m_storage[m_count++] = p;
  }
  void append(GCollectable* const* p, int n);
  void concat(GFastArray const& o) { append(o.m_storage, o.m_count); }
  void assign(GFastArray const& o);
  void extend(int n);  // new elements have no value

  void remove(int i) { m_storage[i] = m_storage[--m_count]; }
  void remove(GCollectable const* p);  // the last one that is equal; nothing when absent
  void remove2(int i);
  void remove2(GCollectable* p);  // deletes it also when it isn't here
  void shrink() { --m_count; }
  void shrink(int n) { m_count -= n; }
  void shrink2() { shrink2(1); }
  void shrink2(int n);
  void clear() { m_count = 0; }
  void clear2();

  GCollectable* first() const { return m_storage[0]; }
  GCollectable* last() const { return m_storage[m_count - 1]; }
  GCollectable* get(int i) const { return m_storage[i]; }
  GCollectable*& operator[](int i) { return m_storage[i]; }
  GCollectable* operator[](int i) const { return m_storage[i]; }
  void put(int i, GCollectable* p) { m_storage[i] = p; }
  GCollectable** elements() const { return m_storage; }
  int size() const { return m_count; }
  bool isEmpty() const { return m_count == 0; }

 private:
  int32_t m_count = 0, m_growthStep = 0, m_capacity = 0;
  GCollectable** m_storage = nullptr;
};
