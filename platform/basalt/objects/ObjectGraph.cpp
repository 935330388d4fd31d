#include "basalt/objects/ObjectGraph.h"

#include <exception>

namespace {
// An operation that looks at pointers alone.
struct PointerVisitor : FieldIo {
  void numbers(ADataType, void*, size_t) override {}
  void text(AString&) override {}
  void object(void* value, ARuntimeClass const* cls) override { visitFields(*this, {value, cls}); }
  void* owned(void* target, ARuntimeClass const*) override { return target; }
  void* plain(void* target, ARuntimeClass const*) override { return target; }
  size_t collection(size_t size, size_t) override { return size; }
};
}

void visitFields(FieldIo& io, GraphObject object) {
  if (ARuntimeClass const* base = object.m_class->getBase()) visitFields(io, {object.m_object, base});
  for (ADDEntry const& field : object.m_class->getTable().m_fields) {
    field.m_io(io, static_cast<char*>(object.m_object) + field.m_offset);
  }
}

// Gathering

struct ObjectGraph::Gatherer : PointerVisitor {
  explicit Gatherer(ObjectGraph& graph) : m_graph(graph) {}

  void* owned(void* target, ARuntimeClass const* cls) override {
    if (target) m_graph.add({target, cls});
    return target;
  }
  void object(void* value, ARuntimeClass const* cls) override { gather({value, cls}); }
  // Long arrays of points and numbers own nothing: their elements are not visited.
  void gather(GraphObject object) {
    if (ARuntimeClass const* base = object.m_class->getBase()) gather({object.m_object, base});
    for (ADDEntry const& field : object.m_class->getTable().m_fields) {
      if (field.mayOwn()) field.m_io(*this, static_cast<char*>(object.m_object) + field.m_offset);
    }
  }

  ObjectGraph& m_graph;
};

ObjectGraph::ObjectGraph(std::span<GraphObject const> roots) {
  Gatherer gatherer(*this);
  for (GraphObject const& root : roots) add(root);
  for (size_t i = 0; i < m_objects.size(); ++i) gatherer.gather(m_objects[i]);
}

void ObjectGraph::add(GraphObject object) {
  if (m_numbers.emplace(object.m_object, m_objects.size() + 1).second) {
    m_objects.push_back(object);
  } else {
    m_isSound = false;
  }
}

uint32_t ObjectGraph::getNumber(void const* target, ARuntimeClass const* cls) const {
  if (!target) return 0;
  auto found = m_numbers.find(target);
  if (found == m_numbers.end()) return 0;
  return m_objects[found->second - 1].m_class->isKindOf(cls) ? found->second : 0;
}

void clearPlainPointers(ObjectGraph const& graph, ObjectGraph const* targets) {
  struct Clearer : PointerVisitor {
    void* plain(void* target, ARuntimeClass const* declared) override {
      return !m_targets || m_targets->getNumber(target, declared) ? nullptr : target;
    }
    ObjectGraph const* m_targets;
  } clearer;
  clearer.m_targets = targets;
  for (GraphObject const& object : graph.getObjects()) visitFields(clearer, object);
}

size_t measureObjects(ObjectGraph const& graph) {
  struct StorageCounter : PointerVisitor {
    void text(AString& value) override {
      size_t const capacity = value.str().capacity();
      if (capacity > std::string().capacity()) m_bytes += capacity + 1;
    }
    size_t collection(size_t size, size_t elementSize) override {
      m_bytes += size * elementSize;
      return size;
    }
    size_t m_bytes = 0;
  } counter;
  for (GraphObject const& object : graph.getObjects()) {
    counter.m_bytes += object.m_class->getSize();
    visitFields(counter, object);
  }
  return counter.m_bytes;
}

// Construction

// Destructors may follow plain pointers, and here these may lead to objects that are gone before.
NewObjects::~NewObjects() {
  try {
    for (size_t i = 0; i < m_objects.size(); ++i) {
      if (!m_isOwned[i]) clearPlainPointers(ObjectGraph(m_objects[i]));
    }
  } catch (std::exception const&) {
    // Out of memory: there is nothing left to try.
  }
  for (size_t i = 0; i < m_objects.size(); ++i) {
    if (!m_isOwned[i]) m_objects[i].m_class->destroyObject(m_objects[i].m_object);
  }
}

void* NewObjects::create(ARuntimeClass const* cls) {
  m_isOwned.push_back(true);  // first: memory may end in between, and every object needs its flag
  m_objects.push_back({nullptr, cls});
  void* object = cls ? cls->createObject() : nullptr;
  m_objects.back().m_object = object;
  m_isOwned.back() = !object;
  return object;
}

void* NewObjects::handOver(size_t i) {
  m_isOwned[i] = true;
  return m_objects[i].m_object;
}
