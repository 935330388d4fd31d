// How members of each C++ type stand in a field table. Comes with Objects.h.
#pragma once

#include <string>
#include <utility>

#include "basalt/Objects.h"

// One operation on the fields of an object: storing, loading, comparing, measuring. A field hands over its value and
// takes what comes back, so that an operation that only looks changes nothing.
struct FieldIo {
  explicit FieldIo(bool loads = false) : m_loads(loads) {}
  virtual ~FieldIo() = default;

  virtual void numbers(ADataType type, void* values, size_t count) = 0;  // booleans, integers, doubles in a row
  virtual void text(AString& value) = 0;
  virtual void object(void* value, ARuntimeClass const* cls) = 0;        // held by value
  virtual void* owned(void* target, ARuntimeClass const* cls) = 0;       // cls: of the target itself
  virtual void* plain(void* target, ARuntimeClass const* declared) = 0;  // the target may be gone: never followed
  virtual size_t collection(size_t size, size_t elementSize) = 0;        // answers the size that it shall have
  virtual void refuse() {}                                               // a loaded value can't be taken

  bool const m_loads;
};

namespace Fields {
consteval int checkedOffset(size_t offset) { return offset <= INT_MAX ? static_cast<int>(offset) : throw "too large"; }

template <class X, class Base>
ptrdiff_t baseOffset() {
  alignas(X) static char room[sizeof(X)];
  return reinterpret_cast<char*>(static_cast<Base*>(reinterpret_cast<X*>(room))) - room;
}

// Describes the elements of a collection that are collections themselves. The name tells all of the one nameless field.
struct NestedClass {
  NestedClass(size_t size, ADDEntry const& field);
  static std::string makeName(FieldType type, int count, char const* dataClass);

  std::string const m_name;
  ARuntimeClass const m_class;
};

template <class T>
concept HasRuntimeClass = requires {
  T::s_GetARunTimeClass();
};

// A class that only inherits its registration would be stored as its base, without its own members.
template <class T>
ARuntimeClass const* ownClass() {
  if constexpr (requires { typename T::Registered_; })
    static_assert(std::is_same_v<typename T::Registered_, std::remove_const_t<T>>, "register the class of this member");
  return T::s_GetARunTimeClass();
}

template <class T>
ARuntimeClass const* classOf(T const* target) {
  if constexpr (std::is_base_of_v<AObject, T>)
    return target ? target->getRuntimeClass() : nullptr;
  else
    return ownClass<T>();
}

template <class T>
struct Numeric {
  static constexpr bool IS = std::is_arithmetic_v<T> || std::is_enum_v<T>;
  static constexpr ADataType type() {
    if constexpr (std::is_same_v<T, bool>)
      return ADT_BOOL;
    else if constexpr (std::is_same_v<T, double>)
      return ADT_DOUBLE;
    else {
      static_assert(!std::is_floating_point_v<T> && (sizeof(T) == 1 || sizeof(T) == 4 || sizeof(T) == 8),
                    "a field holds double, bool or integers of 8, 32 or 64 bits");
      return sizeof(T) == 1 ? ADT_INT8 : sizeof(T) == 4 ? ADT_INT : ADT_INT64;
    }
  }
};

// Numbers, texts, objects by value.
template <class T>
struct Field {
  static_assert(Numeric<T>::IS || std::is_same_v<T, AString> || HasRuntimeClass<T>,
                "a member of this type can't stand in a field table: register its class");
  static constexpr ADataType data() {
    if constexpr (Numeric<T>::IS)
      return Numeric<T>::type();
    else
      return std::is_same_v<T, AString> ? ADT_STRING : ADT_OBJECT;
  }
  static constexpr FieldType TYPE{data(), APT_VALUE, ACT_SINGLE};
  static constexpr int COUNT = 1;
  static constexpr bool IS_NUMERIC = Numeric<T>::IS;
  static ARuntimeClass const* dataClass() {
    if constexpr (TYPE.m_data == ADT_OBJECT)
      return ownClass<T>();
    else
      return nullptr;
  }
  static void visit(FieldIo& io, T& value) {
    if constexpr (IS_NUMERIC)
      io.numbers(TYPE.m_data, &value, 1);
    else if constexpr (TYPE.m_data == ADT_STRING)
      io.text(value);
    else
      io.object(&value, ownClass<T>());
  }
};

template <class T>
struct Field<T*> {
  static constexpr FieldType TYPE{ADT_OBJECT, APT_PLAIN, ACT_SINGLE};
  static constexpr int COUNT = 1;
  static constexpr bool IS_NUMERIC = false;
  static ARuntimeClass const* dataClass() { return ownClass<T>(); }
  static void visit(FieldIo& io, T*& pointer) {
    void* old = const_cast<std::remove_const_t<T>*>(pointer);
    void* now = io.plain(old, dataClass());
    if (now != old) pointer = static_cast<T*>(now);
  }
};

// A counted object belongs to no file: copies share it, a loaded owner has none.
template <class T>
struct Field<RefPtr<T>> : Field<T*> {
  static void visit(FieldIo& io, RefPtr<T>& reference) {
    T* pointer = reference.get();
    Field<T*>::visit(io, pointer);
    if (pointer != reference.get()) reference = RefPtr<T>(pointer);
  }
};

template <class T>
struct Field<Owner<T>> {
  static constexpr FieldType TYPE{ADT_OBJECT, APT_OWNED, ACT_SINGLE};
  static constexpr int COUNT = 1;
  static constexpr bool IS_NUMERIC = false;
  static ARuntimeClass const* dataClass() { return ownClass<T>(); }
  static void visit(FieldIo& io, Owner<T>& owner) {
    void* old = const_cast<std::remove_const_t<T>*>(owner.get());
    void* now = io.owned(old, classOf(owner.get()));
    if (now != old) owner.reset(static_cast<T*>(now));
  }
};

// What an array, a set or a map holds: values in a row, or collections as objects of a nameless class.
template <class T>
struct Element {
  static constexpr bool NESTED = Field<T>::TYPE.m_coll > ACT_FIXED;
  static constexpr bool IS_NUMERIC = Field<T>::IS_NUMERIC;
  static constexpr ADataType DATA = NESTED ? ADT_NESTED : Field<T>::TYPE.m_data;
  static constexpr APointerType POINTER = NESTED ? APT_VALUE : Field<T>::TYPE.m_pointer;
  static constexpr int COUNT = NESTED ? 1 : Field<T>::COUNT;
  static ARuntimeClass const* dataClass();
  static void visitRow(FieldIo& io, T* first, size_t count) {
    if constexpr (IS_NUMERIC) {
      if (count) io.numbers(DATA, first, count * COUNT);
    } else {
      for (size_t i = 0; i < count; ++i) Field<T>::visit(io, first[i]);
    }
  }
};

template <class T, size_t N>
struct Field<T[N]> {
  static constexpr FieldType TYPE{Element<T>::DATA, Element<T>::POINTER, ACT_FIXED};
  static constexpr int COUNT = static_cast<int>(N) * Element<T>::COUNT;
  static constexpr bool IS_NUMERIC = Element<T>::IS_NUMERIC;
  static ARuntimeClass const* dataClass() { return Element<T>::dataClass(); }
  static void visit(FieldIo& io, T (&values)[N]) { Element<T>::visitRow(io, values, N); }
};

template <class T, ACollType COLL>
struct CollectionField {
  static constexpr FieldType TYPE{Element<T>::DATA, Element<T>::POINTER, COLL};
  static constexpr int COUNT = Element<T>::COUNT;
  static constexpr bool IS_NUMERIC = false;
  static ARuntimeClass const* dataClass() { return Element<T>::dataClass(); }
};

template <class T>
struct Field<Arr<T>> : CollectionField<T, ACT_ARRAY> {
  static void visit(FieldIo& io, Arr<T>& values) {
    size_t count = io.collection(values.size(), sizeof(T));
    if (io.m_loads) {
      values.clear();
      values.resize(static_cast<int>(count));
    }
    Element<T>::visitRow(io, values.data(), count);
  }
};
template <class T>
struct Field<BigArr<T>> : Field<Arr<T>> {};

template <class T>
struct Field<OwnerArr<T>> : CollectionField<Owner<T>, ACT_ARRAY> {
  static void visit(FieldIo& io, OwnerArr<T>& values) {
    int count = static_cast<int>(io.collection(values.size(), sizeof(Owner<T>)));
    if (io.m_loads) {
      values.clear();
      values.resize(count);
    }
    for (int i = 0; i < count; ++i) Field<Owner<T>>::visit(io, values.slot(i));
  }
};

template <class T, int N>
struct Field<BoundedArr<T, N>> : CollectionField<T, ACT_ARRAY> {
  static void visit(FieldIo& io, BoundedArr<T, N>& values) {
    size_t count = io.collection(values.size(), 0);
    if (count > N) return io.refuse();
    if (io.m_loads) values.m_count = static_cast<int>(count);
    Element<T>::visitRow(io, values.m_items, count);
  }
};

// Stored in ascending order of the keys, which a file is checked for.
template <class V>
struct Field<std::map<int, V>> : CollectionField<V, ACT_MAP> {
  static void visit(FieldIo& io, std::map<int, V>& values) {
    size_t count = io.collection(values.size(), sizeof(std::pair<int const, V>));
    if (!io.m_loads) {
      for (auto& [key, value] : values) {
        int copy = key;
        io.numbers(ADT_INT, &copy, 1);
        Field<V>::visit(io, value);
      }
      return;
    }
    values.clear();
    for (size_t i = 0; i < count; ++i) {
      int key = 0;
      io.numbers(ADT_INT, &key, 1);
      Field<V>::visit(io, values[key]);
    }
  }
};

// Elements of sets stay as they are while an operation looks at them; loaded ones are finished before they go in.
template <class T, class Set>
void loadSet(FieldIo& io, Set& values, size_t count) {
  values.clear();
  for (size_t i = 0; i < count; ++i) {
    T value{};
    Field<T>::visit(io, value);
    values.insert(value);
    if (static_cast<size_t>(values.size()) == i) io.refuse();  // it was there already
  }
}

template <class T, class C>
struct Field<std::set<T, C>> : CollectionField<T, ACT_SET> {
  static_assert(Element<T>::POINTER == APT_VALUE, "a set in a field table holds values");
  static void visit(FieldIo& io, std::set<T, C>& values) {
    size_t count = io.collection(values.size(), sizeof(T));
    if (io.m_loads) return loadSet<T>(io, values, count);
    for (T const& value : values) Field<T>::visit(io, const_cast<T&>(value));
  }
};
template <class T, class C>
struct Field<crs::SlowCompactSet<T, C>> : CollectionField<T, ACT_SET> {
  static_assert(Element<T>::POINTER == APT_VALUE, "a set in a field table holds values");
  static void visit(FieldIo& io, crs::SlowCompactSet<T, C>& values) {
    size_t count = io.collection(values.size(), sizeof(T));
    if (io.m_loads) return loadSet<T>(io, values, count);
    for (auto i = values.begin(); !i.isDone(); ++i) Field<T>::visit(io, const_cast<T&>(*i));
  }
};

template <class T>
struct OwnedPointer;
template <class T>
struct OwnedPointer<T*> {
  static void visit(FieldIo& io, T*& pointer) {
    void* old = const_cast<std::remove_const_t<T>*>(pointer);
    void* now = io.owned(old, classOf(pointer));
    if (now != old) delete std::exchange(pointer, static_cast<T*>(now));
  }
};

template <class T>
ADDEntry entry(char const* name, int offset) {
  return {name, offset, Field<T>::TYPE, Field<T>::COUNT, Field<T>::dataClass, [](FieldIo& io, void* field) {
            Field<T>::visit(io, *static_cast<T*>(field));
          }};
}
template <class T>
ADDEntry ownedEntry(char const* name, int offset) {
  return {name, offset, {ADT_OBJECT, APT_OWNED, ACT_SINGLE}, 1, Field<T>::dataClass, [](FieldIo& io, void* field) {
            OwnedPointer<T>::visit(io, *static_cast<T*>(field));
          }};
}

template <class T>
ARuntimeClass const* Element<T>::dataClass() {
  if constexpr (NESTED) {
    static NestedClass const nested(sizeof(T), entry<T>(" ", 0));
    return &nested.m_class;
  } else {
    return Field<T>::dataClass();
  }
}
}
