// The class list of a stored file, and how its fields meet those of the present classes.
#pragma once

#include <memory>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "basalt/objects/DataDictionary.h"
#include "basalt/objects/FieldBytes.h"

constexpr char ARCHIVE_MARK[4] = {'B', 'A', 'R', 'C'};
constexpr uint32_t ARCHIVE_VERSION = 1;
constexpr size_t GUID_SIZE = 36;
constexpr int MAX_NESTING = 24;  // of objects held by value

// Reads outside input: past the end it answers zeros and has failed.
class CheckedReader {
 public:
  CheckedReader(uint8_t const* from, uint8_t const* end) : m_at(from), m_end(end) {}

  template <class T>
  T take() {
    T value{};
    if (uint8_t const* from = skip(sizeof(T))) std::memcpy(&value, from, sizeof(T));
    return value;
  }
  std::string_view takeText() {
    size_t const size = take<uint32_t>();
    uint8_t const* from = skip(size);
    return from ? std::string_view(reinterpret_cast<char const*>(from), size) : std::string_view();
  }
  // A count of things that take at least so many bytes each.
  uint32_t takeCount(size_t smallest = 1) {
    uint32_t const count = take<uint32_t>();
    if (count <= left() / smallest) return count;
    fail();
    return 0;
  }
  uint8_t const* skip(uint64_t count) {
    if (count > left()) {
      fail();
      return nullptr;
    }
    m_at += count;
    return m_at - count;
  }

  uint8_t const* position() const { return m_at; }
  size_t left() const { return m_end - m_at; }
  bool hasFailed() const { return m_failed; }
  void fail() {
    m_failed = true;
    m_at = m_end;
  }

 private:
  uint8_t const* m_at;
  uint8_t const* m_end;
  bool m_failed = false;
};

struct StoredField {
  std::string_view m_name;
  FieldType m_type;
  uint32_t m_count;
  std::string_view m_dataClass;
  int m_valueClass = -1;  // in the list, of objects held by value and of nested collections

  ADDEntry const* m_entry = nullptr;  // where it goes; null: nowhere
  bool m_isDetached = false;          // the entry is one of the legacy fields

  bool isNumber() const { return sizeOfNumber(m_type.m_data) != 0; }
};

struct StoredClass {
  std::string_view m_name;
  int m_version;
  int m_base;  // -1 none
  std::vector<StoredField> m_fields;

  ARuntimeClass const* m_class = nullptr;    // the present one; null for nested collections
  std::unique_ptr<ARuntimeClass> m_scratch;  // holds the legacy fields
  std::vector<void (*)(void*)> m_mends;      // upgraders for INT_MAX: they mend damaged links before others follow them
  std::vector<void (*)(void*)> m_upgrades;   // due for this version, in order
};

class StoredClasses {
 public:
  // Takes the beginning of the file, up to the objects. False: not sound, or a class is unknown.
  bool read(CheckedReader& in);

  int size() const { return static_cast<int>(m_classes.size()); }
  StoredClass const& operator[](int i) const { return m_classes[i]; }
  int find(std::string_view name) const;              // -1: not stored
  int getValueClass(StoredField const& field) const;  // of the objects in it, also inside nested collections

 private:
  static StoredField readField(CheckedReader& in);
  bool connect(StoredClass& cls, std::vector<std::string> const& guids);
  bool connectNested(StoredClass const& cls) const;
  void connectFields(StoredClass& cls, ADDTable const& table, bool isDetached);

  std::vector<StoredClass> m_classes;
  std::unordered_map<std::string_view, int> m_byName;
};
