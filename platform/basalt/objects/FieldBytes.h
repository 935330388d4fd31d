// The fields of objects as a row of bytes: the common ground of storing, copying and comparing.
#pragma once

#include <bit>
#include <cstring>
#include <string_view>
#include <vector>

#include "basalt/objects/ObjectGraph.h"

static_assert(std::endian::native == std::endian::little, "stored numbers are little-endian");

constexpr size_t sizeOfNumber(ADataType type) {
  switch (type) {
    case ADT_BOOL:
    case ADT_INT8:
      return 1;
    case ADT_INT:
      return 4;
    case ADT_INT64:
    case ADT_DOUBLE:
      return 8;
    default:
      return 0;
  }
}

// Objects mark what is unset or unbounded by finite numbers, so no file holds infinity or NaN.
inline bool areDoublesFinite(void const* from, size_t count) {
  constexpr uint64_t EXPONENT = 0x7FF0000000000000;
  bool areFinite = true;
  for (size_t i = 0; i < count; ++i) {
    uint64_t bits;
    std::memcpy(&bits, static_cast<uint8_t const*>(from) + i * sizeof bits, sizeof bits);
    areFinite &= (bits & EXPONENT) != EXPONENT;
  }
  return areFinite;
}

using Bytes = std::vector<uint8_t>;

inline void putBytes(Bytes& out, void const* from, size_t count) {
  auto const* first = static_cast<uint8_t const*>(from);
  out.insert(out.end(), first, first + count);
}
template <class T>
void put(Bytes& out, T value) {
  putBytes(out, &value, sizeof(T));
}
inline void putText(Bytes& out, std::string_view text) {
  put(out, static_cast<uint32_t>(text.size()));
  putBytes(out, text.data(), text.size());
}

// Numbers in a row, texts and counts with 32 bits before them, pointers as numbers in the graph.
struct FieldWriter : FieldIo {
  FieldWriter(Bytes& out, ObjectGraph const& graph) : m_out(out), m_graph(graph) {}

  void numbers(ADataType type, void* values, size_t count) override {
    putBytes(m_out, values, count * sizeOfNumber(type));
  }
  void text(AString& value) override { putText(m_out, value.str()); }
  void object(void* value, ARuntimeClass const* cls) override { visitFields(*this, {value, cls}); }
  void* owned(void* target, ARuntimeClass const* cls) override {
    put(m_out, m_graph.getNumber(target, cls));
    return target;
  }
  void* plain(void* target, ARuntimeClass const* declared) override {
    put(m_out, m_graph.getNumber(target, declared));
    return target;
  }
  size_t collection(size_t size, size_t) override {
    put(m_out, static_cast<uint32_t>(size));
    return size;
  }

  Bytes& m_out;
  ObjectGraph const& m_graph;
};

// Takes the bytes as they come: for what has been checked or has never left the process.
class ByteReader {
 public:
  explicit ByteReader(uint8_t const* from = nullptr) : m_at(from) {}

  void takeBytes(void* to, size_t count) {
    if (count) std::memcpy(to, m_at, count);
    m_at += count;
  }
  template <class T>
  T take() {
    T value;
    takeBytes(&value, sizeof(T));
    return value;
  }
  std::string_view takeText() {
    size_t const size = take<uint32_t>();
    m_at += size;
    return {reinterpret_cast<char const*>(m_at) - size, size};
  }
  uint8_t const* position() const { return m_at; }

 private:
  uint8_t const* m_at;
};

// The reading side of the writer above, but for what pointers and objects mean.
struct FieldReader : FieldIo {
  explicit FieldReader(uint8_t const* from = nullptr) : FieldIo(true), m_in(from) {}

  void numbers(ADataType type, void* values, size_t count) override {
    m_in.takeBytes(values, count * sizeOfNumber(type));
  }
  void text(AString& value) override { value = AString(std::string(m_in.takeText())); }
  size_t collection(size_t, size_t) override { return m_in.take<uint32_t>(); }

  ByteReader m_in;
};
