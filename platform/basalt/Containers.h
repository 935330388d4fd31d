// Arrays, owners, counted objects, maps and sets.
#pragma once

#include <atomic>
#include <functional>
#include <initializer_list>
#include <map>
#include <memory>
#include <set>
#include <stdexcept>
#include <type_traits>
#include <vector>

template <class T>
class Arr {  // T may be a C array (double[2], int[3], bool[2]), bool, Owner<...>, Arr<...>
 public:
  using Item = std::conditional_t<std::is_array_v<T>, std::remove_extent_t<T> const*, T const&>;
  Arr();
  explicit Arr(int n);  // copyable, movable; a moved-from array is empty
  int size() const;
  bool empty() const;
  T& operator[](int i);
  T const& operator[](int i) const;  // checked: outside 0..size-1 is dbgStop. Real bool& and double(&)[2]
  T& front();
  T const& front() const;
  T& back();
  T const& back() const;
  T* data();
  T const* data() const;
  T* begin();
  T* end();
  T const* begin() const;
  T const* end() const;  // contiguous, unchecked
  T& extend();           // one value-initialised element at the end
  T& append(Item x);
  T& append(T&& x) requires(!std::is_array_v<T>);
  void appendAll(Arr const& other);
  T& insert(int i, Item x);
  void remove(int i);
  void removeRange(int first, int count);  // order kept; insert at size() appends
  void resize(int n);
  void reserve(int n);
  void clear();  // new elements value-initialised; resize and clear keep the storage
  void swap(Arr& other);
  int find(Item x) const;  // -1 when absent
};
struct ArrImpl {
  static int max_size(int elementSize);
};  // 2^31-1 bytes / elementSize: 89478485 for 24 bytes
template <class T>
class BigArr : public Arr<T> {
 public:
  void resize(int n, T const& fill = T());
};  // contiguous is enough
template <class T, int N>
class BoundedArr {
 public:
  int m_count = 0;
  T m_items[N] = {};
  BoundedArr();
  BoundedArr(std::initializer_list<T>);
  int size() const;
  T const& operator[](int i) const;
  bool append(T const& x);
};  // false when full. Readers survive any m_count

struct DualOwnership : std::logic_error {
  DualOwnership();
};  // passes every exception translation
template <class T>
class Owner {  // move-only; T may be incomplete where it is only declared
 public:
  Owner();
  explicit Owner(T* p);
  Owner(std::nullptr_t);
  Owner(Owner&& o) noexcept;
  template <class U>
  requires std::is_convertible_v<U*, T*> Owner(Owner<U>&& o)
  noexcept;  // Owner<Geometry> to Owner<GBRep>
  ~Owner();
  Owner& operator=(Owner&& o);  // o is this: nothing. Takes the pointer out of o, then as reset
  void reset(T* p = nullptr);   // non-null p already held: DualOwnership, nothing changed; else deletes the old object
  T* release();
  T* get() const;
  T* operator->() const;
  T& operator*() const;
  explicit operator bool() const;
  void swap(Owner& o) noexcept;
};
template <class T>
class OwnerArr {  // null slots are legal everywhere
 public:
  int size() const;
  bool empty() const;
  T* operator[](int i) const;
  Owner<T>& slot(int i);  // slots are consecutive Owner<T> objects, so &slot serves as an array of them
  void append(T* p);
  void append(Owner<T>&& o);
  void insert(int i, Owner<T>&& o);
  void set(int i, T* p);  // deletes the old occupant; the same pointer again: DualOwnership
  T* release(int i);      // slot becomes null, the length stays
  T* take(int i);         // slot goes, object handed out
  void remove(int i);     // deletes object and slot; order kept
  void resize(int n);     // new slots null, dropped objects deleted
  void clear();
  void swap(OwnerArr& o);
  void reserve(int n);
};
class Counted {  // base of counted objects; the count is atomic, first, starts at 0, is never copied
 public:
  Counted();
  Counted(Counted const&);
  Counted& operator=(Counted const&);
  virtual ~Counted();
  void addRef() const;
  void release() const;
  int getRefCount() const;
};  // release: 0 deletes; below 0 is dbgCrash
template <class T>
class RefPtr {  // any T with addRef() and release(), also a plain record without virtuals
 public:
  RefPtr();
  RefPtr(T* p);
  RefPtr(RefPtr const&);
  RefPtr(RefPtr&&) noexcept;
  ~RefPtr();
  RefPtr& operator=(RefPtr);
  T* get() const;
  T* operator->() const;
  T& operator*() const;
  explicit operator bool() const;
};
class ReferenceableClass {  // second (or only) base of public result objects: one virtual slot, a fresh count per copy
 public:
  ReferenceableClass();
  ReferenceableClass(ReferenceableClass const&);
  ReferenceableClass& operator=(ReferenceableClass const&);
  virtual ~ReferenceableClass();
  void addRef() const;
  void release() const;
};

namespace crs {
template <class K, class V, class C = std::less<K>>
using Map = std::map<K, V, C>;  // node-based: pointers to values stay valid
template <class K, class C = std::less<K>>
using Set = std::set<K, C>;  // insert never overwrites and says whether it was new
template <class K, class V, class C = std::less<K>>
using MultiMap = std::multimap<K, V, C>;  // equal keys in insertion order
template <class K, class C = std::less<K>>
using MultiSet = std::multiset<K, C>;

template <class T, class C = std::less<T>>
class SlowCompactSet {  // one sorted array, bisection; the history tables
 public:
  class iterator;  // registers with the body: stays on its element while others come and go; follows a swap
  bool insert(T const& x,
              T const** present = nullptr);  // an equivalent element stays as it is: false, and *present is it
  T const* find(T const& x) const;
  iterator begin() const;
  iterator lowerBound(T const& x) const;
  bool erase(T const& x);
  void erase(iterator const&);
  int size() const;
  bool empty() const;
  void clear();
  void swap(SlowCompactSet& o);
};
template <class T, class C>
class SlowCompactSet<T, C>::iterator {
 public:  // copyable; assigning gives an independent position
  bool isDone() const;
  T const& operator*() const;
  T const* operator->() const;
  iterator& operator++();
};  // past the end: dbgStop

template <class A>
using Par =
    std::conditional_t<std::is_array_v<A>, std::remove_extent_t<A> const*, A>;  // double[2] is passed as double const*
template <class R>
class Closure0 {
 public:
  virtual ~Closure0();
  virtual R operator()() const = 0;
};
template <class A, class R>
class Closure1 {
 public:
  virtual ~Closure1();
  virtual R operator()(Par<A>) const = 0;
};
template <class A, class B, class R>
class Closure2 {
 public:
  virtual ~Closure2();
  virtual R operator()(Par<A>, Par<B>) const = 0;
};
}
template <class T>
class FriendOf {
  friend T;
  FriendOf() {}
};  // key that only T can make
template <class T>
class TemporaryValueSetter {
 public:
  TemporaryValueSetter(T& target, T value);  // restores once, also after being moved
  TemporaryValueSetter(TemporaryValueSetter&&) noexcept;
  ~TemporaryValueSetter();
};
