// Copying, comparing and measuring objects through their field tables.
#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "basalt/objects/Archive.h"
#include "basalt/objects/FieldBytes.h"

static char const A_SOURCE[] = "ObjectTools";

namespace {
GraphObject rootOf(AObject const& object) { return {const_cast<AObject*>(&object), object.getRuntimeClass()}; }

// Keeps the address of a target outside the graph.
struct TransferWriter : FieldWriter {
  using FieldWriter::FieldWriter;
  void* plain(void* target, ARuntimeClass const* declared) override {
    uint32_t const number = m_graph.getNumber(target, declared);
    put(m_out, number);
    if (number == 0) put(m_out, target);
    return target;
  }
};

struct CopyReader : FieldReader {
  CopyReader(Bytes const& in, NewObjects& copies) : FieldReader(in.data()), m_copies(copies) {}

  void object(void* value, ARuntimeClass const* cls) override { visitFields(*this, {value, cls}); }
  void* owned(void*, ARuntimeClass const*) override {
    uint32_t const number = m_in.take<uint32_t>();
    return number ? m_copies.handOver(number - 1) : nullptr;
  }
  void* plain(void*, ARuntimeClass const*) override {
    uint32_t const number = m_in.take<uint32_t>();
    return number ? m_copies[number - 1].m_object : m_in.take<void*>();
  }

  NewObjects& m_copies;
};

// Goes over one object with the bytes of the other. After the first difference the two no longer run in step, and
// nothing more is read.
struct Matcher : FieldIo {
  Matcher(Bytes const& other, ObjectGraph const& graph, double tol)
      : m_other(other.data()), m_graph(graph), m_tol(tol) {}

  void numbers(ADataType type, void* values, size_t count) override {
    size_t const size = count * sizeOfNumber(type);
    if (!m_isSame) return;
    ByteReader other = m_other;
    m_isSame = std::memcmp(other.position(), values, size) == 0 ||
               (type == ADT_DOUBLE && areClose(static_cast<double const*>(values), count));
    m_other = ByteReader(other.position() + size);
  }
  void text(AString& value) override { m_isSame = m_isSame && m_other.takeText() == value.str(); }
  void object(void* value, ARuntimeClass const* cls) override { visitFields(*this, {value, cls}); }
  void* owned(void* target, ARuntimeClass const* cls) override {
    m_isSame = m_isSame && m_other.take<uint32_t>() == m_graph.getNumber(target, cls);
    return target;
  }
  void* plain(void* target, ARuntimeClass const* declared) override {
    uint32_t const number = m_graph.getNumber(target, declared);
    m_isSame = m_isSame && m_other.take<uint32_t>() == number && (number || m_other.take<void*>() == target);
    return target;
  }
  size_t collection(size_t size, size_t) override {
    m_isSame = m_isSame && m_other.take<uint32_t>() == size;
    return size;
  }

  bool areClose(double const* values, size_t count) {
    ByteReader other = m_other;
    for (size_t i = 0; i < count; ++i) {
      double const x = other.take<double>();
      if (!(x == values[i] || std::abs(x - values[i]) <= m_tol)) return false;
    }
    return true;
  }

  ByteReader m_other;
  ObjectGraph const& m_graph;
  double const m_tol;
  bool m_isSame = true;
};
}

AObject* copyObject(AObject const* object) {
  if (!object) return nullptr;
  ObjectGraph const graph(rootOf(*object));
  auto const& originals = graph.getObjects();
  NewObjects copies;
  bool isSound = graph.isSound();
  for (size_t i = 0; isSound && i < originals.size(); ++i) isSound = copies.create(originals[i].m_class);
  if (!isSound) return A_FAIL(nullptr, 8, "Object cannot be copied.");
  Bytes bytes;
  TransferWriter writer(bytes, graph);
  for (size_t i = 0; i < originals.size(); ++i) {
    bytes.clear();
    visitFields(writer, originals[i]);
    CopyReader reader(bytes, copies);
    visitFields(reader, copies[i]);
  }
  return static_cast<AObject*>(copies.handOver(0));
}

bool areObjectsSame(AObject const& a, AObject const& b, ARuntimeClass const* cls, double tol) {
  if (&a == &b) return a.isKindOf(cls);
  if (a.getRuntimeClass() != b.getRuntimeClass() || !a.isKindOf(cls)) return false;
  ObjectGraph const graphA(rootOf(a));
  ObjectGraph const graphB(rootOf(b));
  auto const& objectsA = graphA.getObjects();
  auto const& objectsB = graphB.getObjects();
  if (objectsA.size() != objectsB.size()) return false;
  Bytes bytes;
  TransferWriter writer(bytes, graphA);
  for (size_t i = 0; i < objectsA.size(); ++i) {
    if (objectsA[i].m_class != objectsB[i].m_class) return false;
    bytes.clear();
    visitFields(writer, objectsA[i]);
    Matcher matcher(bytes, graphB, tol);
    visitFields(matcher, objectsB[i]);
    if (!matcher.m_isSame) return false;
  }
  return true;
}

size_t accumulateObjectMemoryUsage(void const* object, ARuntimeClass const* cls) {
  return object && cls ? measureObjects(ObjectGraph({const_cast<void*>(object), cls})) : 0;
}
