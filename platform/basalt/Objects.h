// Persistent objects: runtime classes and field tables.
#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

#include "basalt/Containers.h"
#include "basalt/Text.h"

class ADumpContext;
class AObject;
class AObject {  // first base of every class that has it
 public:
  virtual ~AObject();                                     // slot 0
  virtual void dump(ADumpContext& context) const;         // slot 1; here: the class name
  virtual ARuntimeClass const* getRuntimeClass_() const;  // slot 2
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
  ADT_NESTED = 13,
  ADT_OBJECT = 14
};
enum APointerType : uint8_t { APT_VALUE = 0, APT_PLAIN = 1, APT_OWNED = 2 };
enum ACollType : uint8_t {
  ACT_SINGLE = 0,
  ACT_FIXED = 1,
  ACT_SET = 3,
  ACT_MAP = 4,
  ACT_ARRAY = 5
};  // 1, 4, 7, 13, 14 and 0, 1, 5 are the text's; rest
struct FieldType {
  ADataType m_data;
  APointerType m_pointer;
  ACollType m_coll;
};
struct FieldIo;  // one member function per C++ type reads, writes, compares and measures a field
struct ADDEntry {
  char const* m_name;
  int m_offset;
  FieldType m_type;
  int m_count;  // m_count: elements of a fixed array, all dimensions together
  ARuntimeClass const* (*m_dataClass)();
  void (*m_io)(FieldIo&, void* field);
};
struct ADDUpgrader {
  int m_version;
  void (*m_upgrade)(void* object);
};
struct ADDTable;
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
  bool (*m_check)(void const* object) = nullptr;
};  // m_check +: false refuses the stream
class ARuntimeClass {
 public:
  using Getter = ARuntimeClass const* (*)();
  ARuntimeClass(char const* name, size_t size, void* (*create)(), void (*destroy)(void*), Getter base, ADDTable table,
                bool listed = true);
  char const* getName() const;
  int getVersion() const;  // 0 throughout
  ARuntimeClass const* getBase() const;
  bool isKindOf(ARuntimeClass const* cls) const;
  ADDTable const& getTable() const;
  void* createObject() const;
  void destroyObject(void* p) const;                      // null for an abstract class; null p ignored
  static ARuntimeClass const* find(AString const& name);  // only listed classes
};
