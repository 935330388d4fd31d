// Persistent objects: runtime classes and field tables.
//
// A class is registered in two places. In its header:
//
//   class Plane : public Surface {
//     A_RUNTIME(Plane, Surface)      // what follows is public until the class says otherwise
//    private:
//     XYZ m_origin;                  // every member needs a stated default
//     Owner<GCurve> m_profile;
//     GFace* m_face[2] = {nullptr, nullptr};
//   };
//
// and in one source file, with the alignment, the version of the table and the fields in their stored order:
//
//   A_CLASS(Plane, ADDTable{8, 3, {A_FIELD(Plane, m_origin), A_FIELD(Plane, m_profile), A_FIELD(Plane, m_face)}})
//
// Behind the fields: upgraders, each with the last version that needs it, fields that only older versions had, and a
// check for what later code trusts:  ADDTable{8, 7, {...}, {{1, clearId}, {6, setValid}}, &LEGACY_FIELDS, isSound}
//
// The base that the macro names comes first in the base list: an object and its bases have one address.
//   A_RUNTIME_PLAIN(VertexPair)         in a class without base and without virtual functions
//   A_FIELD_OWNED(GFace, m_pFirstLoop)  a plain pointer member that owns its object
//   A_CLASS_NO_FACTORY(BRepBuilder)     a class that has no fields and is never made by the archive
//   A_VALUE_CLASS(XYZ, ADDTable{...})   a value class that declares nothing but s_GetARunTimeClass
#pragma once

#include <atomic>
#include <climits>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <new>
#include <type_traits>
#include <vector>

#include "basalt/Containers.h"
#include "basalt/Text.h"

class ADumpContext;
class ARuntimeClass;
struct FieldIo;

// First base of every class that has it.
class AObject {
 public:
  virtual ~AObject();
  virtual void dump(ADumpContext& context) const;  // here: the class name
  virtual ARuntimeClass const* getRuntimeClass_() const;

  ARuntimeClass const* getRuntimeClass() const;
  bool isKindOf(ARuntimeClass const* cls) const;  // along the base chain; null cls: false
  static ARuntimeClass const* s_GetARunTimeClass();
};

enum ADataType : uint8_t {
  ADT_BOOL = 1,
  ADT_INT8 = 2,
  ADT_INT = 4,
  ADT_INT64 = 5,
  ADT_DOUBLE = 7,
  ADT_STRING = 8,
  ADT_NESTED = 13,  // a collection inside a collection
  ADT_OBJECT = 14
};
enum APointerType : uint8_t { APT_VALUE = 0, APT_PLAIN = 1, APT_OWNED = 2 };
enum ACollType : uint8_t { ACT_SINGLE = 0, ACT_FIXED = 1, ACT_SET = 3, ACT_MAP = 4, ACT_ARRAY = 5 };

struct FieldType {
  ADataType m_data;
  APointerType m_pointer;
  ACollType m_coll;
  bool operator==(FieldType const& o) const = default;
};

struct ADDEntry {
  char const* m_name;
  int m_offset;
  FieldType m_type;
  int m_count;                            // elements of a fixed array, all dimensions together
  ARuntimeClass const* (*m_dataClass)();  // answers null for numbers and texts
  void (*m_io)(FieldIo&, void* field);

  char const* getDataClassName() const;  // empty: none
  bool mayOwn() const;                   // itself or through an object that it holds
};

// Runs on objects whose stored table has at most this version. Those for INT_MAX mend damaged links: they run on all
// objects of the class, before the other upgrades follow a link. Objects held by value are upgraded as they are read and
// have no such mends.
struct ADDUpgrader {
  int m_version;
  void (*m_upgrade)(void* object);
};

struct ADDTable;

// Fields that older tables had: read into a scratch object, from which the conversion fills the present object.
struct ADetached {
  void* (*m_create)();
  void (*m_destroy)(void* scratch);
  ADDTable const* m_table;
  void (*m_convert)(void* scratch, void* object);
};

struct ADDTable {
  int m_alignment = 8;
  int m_version = 0;
  std::vector<ADDEntry> m_fields;
  std::vector<ADDUpgrader> m_upgraders = {};
  ADetached const* m_detached = nullptr;
  bool (*m_check)(void const* object) = nullptr;  // false refuses the file
};

class ARuntimeClass {
 public:
  using Getter = ARuntimeClass const* (*)();

  ARuntimeClass(char const* name, size_t size, void* (*create)(), void (*destroy)(void*), Getter base, ADDTable table,
                bool listed = true);
  ~ARuntimeClass();
  ARuntimeClass(ARuntimeClass const&) = delete;
  ARuntimeClass& operator=(ARuntimeClass const&) = delete;

  char const* getName() const { return m_name; }
  int getVersion() const { return 0; }
  size_t getSize() const { return m_size; }
  ARuntimeClass const* getBase() const { return m_base ? m_base() : nullptr; }
  bool isKindOf(ARuntimeClass const* cls) const;
  ADDTable const& getTable() const { return m_table; }

  bool mayOwn() const;  // some field owns objects

  bool canCreate() const { return m_create != nullptr; }
  void* createObject() const;         // null for an abstract class
  void destroyObject(void* p) const;  // null p ignored

  static ARuntimeClass const* find(AString const& name);  // only listed classes

 private:
  char const* m_name;
  size_t m_size;
  void* (*m_create)();
  void (*m_destroy)(void*);
  Getter m_base;
  ADDTable m_table;
  bool m_listed;
  mutable std::atomic<int8_t> m_mayOwn{-1};  // -1 while unknown
};

// Completes a class when its source file starts up, so that the archive finds it by name.
struct ARuntimeClassInit {
  explicit ARuntimeClassInit(ARuntimeClass::Getter getter) { getter(); }
};

// Reports a table that can't work: a field named twice, a base that doesn't come first.
struct ARuntimeClassMemberInit {
  ARuntimeClassMemberInit(ARuntimeClass::Getter getter, ptrdiff_t baseOffset);
};

namespace Allor {
struct Native {
  static void* allo(size_t count, size_t size, void* none = nullptr);
  static void* dbg_allo(size_t count, size_t size, void* none, char const* file, int line);
  static void deallo(void* p);
};
}

// Asks `new` for a block that is filled with 0xCD before the constructor runs.
struct WithFill {
  static constexpr int PATTERN = 0xCD;
};

// Makes and destroys objects for the archive, also with a private constructor.
template <class X>
struct AClassFactory {
  static void* create() {
    if constexpr (std::is_abstract_v<X>) {
      return nullptr;
    } else {
      void* place = std::memset(Allor::Native::allo(1, sizeof(X)), WithFill::PATTERN, sizeof(X));
      try {
        return ::new (place) X;
      } catch (...) {
        Allor::Native::deallo(place);
        throw;
      }
    }
  }
  static void destroy(void* object) {
    if constexpr (!std::is_abstract_v<X>) {
      if (!object) return;
      static_cast<X*>(object)->~X();
      Allor::Native::deallo(object);
    }
  }
};

#define A_RUNTIME_STATICS_(X)                                                          \
 public:                                                                               \
  using Registered_ = X;                                                               \
  static ARuntimeClass const* s_GetARunTimeClass();                                    \
  static void* createObject();                                                         \
  static void destroyObject(void* object);                                             \
  static char const* hasPersistentName(void*) { return nullptr; }                      \
  static void _ASuperCheck() {}                                                        \
  static void* operator new(size_t size) { return Allor::Native::allo(1, size); }      \
  static void* operator new(size_t size, WithFill) {                                   \
    return std::memset(Allor::Native::allo(1, size), WithFill::PATTERN, size);         \
  }                                                                                    \
  static void* operator new(size_t, void* place) noexcept { return place; }            \
  static void* operator new(size_t size, char const* file, int line) {                 \
    return Allor::Native::dbg_allo(1, size, nullptr, file, line);                      \
  }                                                                                    \
  static void operator delete(void* p) { Allor::Native::deallo(p); }                   \
  static void operator delete(void* p, WithFill) { Allor::Native::deallo(p); }         \
  static void operator delete(void*, void*) noexcept {}                                \
  static void operator delete(void* p, char const*, int) { Allor::Native::deallo(p); } \
  static ARuntimeClass const& _runtimeClass;                                           \
  static ADDTable const& _DataDict;                                                    \
  static std::vector<ADDEntry> const& _DDTable;                                        \
  static ARuntimeClassInit const _init;                                                \
  static ARuntimeClassMemberInit const _initmembers;                                   \
  friend struct AClassFactory<X>;

#define A_RUNTIME(X, BASE)                                                                \
  A_RUNTIME_STATICS_(X)                                                                   \
  ARuntimeClass const* getRuntimeClass_() const override { return s_GetARunTimeClass(); } \
  static ARuntimeClass const* getBaseClass() { return BASE::s_GetARunTimeClass(); }       \
  static ptrdiff_t _baseOffset() { return Fields::baseOffset<X, BASE>(); }

#define A_RUNTIME_PLAIN(X)                                                       \
  A_RUNTIME_STATICS_(X)                                                          \
  ARuntimeClass const* getRuntimeClass_() const { return s_GetARunTimeClass(); } \
  static ARuntimeClass const* getBaseClass() { return nullptr; }                 \
  static ptrdiff_t _baseOffset() { return 0; }

#define A_CLASS_STATICS_(X)                                                               \
  ARuntimeClassInit const X::_init(X::s_GetARunTimeClass);                                \
  ARuntimeClassMemberInit const X::_initmembers(X::s_GetARunTimeClass, X::_baseOffset()); \
  ARuntimeClass const& X::_runtimeClass = *X::s_GetARunTimeClass();

#define A_CLASS(X, ...)                                                                                                \
  ARuntimeClass const* X::s_GetARunTimeClass() {                                                                       \
    static ARuntimeClass const cls(#X, sizeof(X), std::is_abstract_v<X> ? nullptr : X::createObject, X::destroyObject, \
                                   X::getBaseClass, __VA_ARGS__);                                                      \
    return &cls;                                                                                                       \
  }                                                                                                                    \
  void* X::createObject() { return AClassFactory<X>::create(); }                                                       \
  void X::destroyObject(void* object) { AClassFactory<X>::destroy(object); }                                           \
  A_CLASS_STATICS_(X)                                                                                                  \
  ADDTable const& X::_DataDict = X::s_GetARunTimeClass()->getTable();                                                  \
  std::vector<ADDEntry> const& X::_DDTable = X::s_GetARunTimeClass()->getTable().m_fields;

#define A_CLASS_NO_FACTORY(X)                                                                                      \
  ARuntimeClass const* X::s_GetARunTimeClass() {                                                                   \
    static ARuntimeClass const cls(#X, sizeof(X), nullptr, nullptr, X::getBaseClass, ADDTable{alignof(X), 0, {}}); \
    return &cls;                                                                                                   \
  }                                                                                                                \
  void* X::createObject() { return nullptr; }                                                                      \
  void X::destroyObject(void*) {}                                                                                  \
  A_CLASS_STATICS_(X)

#define A_VALUE_CLASS(X, ...)                                                                                   \
  ARuntimeClass const* X::s_GetARunTimeClass() {                                                                \
    static ARuntimeClass const cls(#X, sizeof(X), AClassFactory<X>::create, AClassFactory<X>::destroy, nullptr, \
                                   __VA_ARGS__);                                                                \
    return &cls;                                                                                                \
  }                                                                                                             \
  static ARuntimeClassInit const init##X(X::s_GetARunTimeClass);

// Offsets in classes with bases or private members are well defined on every compiler that builds this.
#define A_FIELD(X, MEMBER) Fields::entry<decltype(X::MEMBER)>(#MEMBER, Fields::checkedOffset(offsetof(X, MEMBER)))
#define A_FIELD_OWNED(X, MEMBER) \
  Fields::ownedEntry<decltype(X::MEMBER)>(#MEMBER, Fields::checkedOffset(offsetof(X, MEMBER)))

#include "basalt/objects/Fields.h"
