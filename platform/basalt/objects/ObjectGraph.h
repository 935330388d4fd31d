// Persistent objects as a graph: what one object owns, and new objects on their way to their owners.
#pragma once

#include <cstdint>
#include <span>
#include <unordered_map>
#include <vector>

#include "basalt/Objects.h"

struct GraphObject {
  void* m_object;
  ARuntimeClass const* m_class;
};

// Hands every field of an object to an operation, those of the base classes first.
void visitFields(FieldIo& io, GraphObject object);

// Objects with all that they own, directly or through others. Owners stand before their parts, and a chain of owners
// of any length needs no recursion.
class ObjectGraph {
 public:
  explicit ObjectGraph(GraphObject root) : ObjectGraph(std::span(&root, 1)) {}
  explicit ObjectGraph(std::span<GraphObject const> roots);

  bool isSound() const { return m_isSound; }  // no object has two owners
  std::vector<GraphObject> const& getObjects() const { return m_objects; }
  // From 1; 0: null or outside. An object's first member has the same address and another class.
  uint32_t getNumber(void const* target, ARuntimeClass const* cls) const;

 private:
  struct Gatherer;
  void add(GraphObject object);

  std::vector<GraphObject> m_objects;
  std::unordered_map<void const*, uint32_t> m_numbers;
  bool m_isSound = true;
};

// Sets plain pointers to null: all in the graph, or those to the given targets.
void clearPlainPointers(ObjectGraph const& graph, ObjectGraph const* targets = nullptr);

// The bytes of all objects with the storage of their arrays and texts.
size_t measureObjects(ObjectGraph const& graph);

// Objects under construction. Those that found no owner are destroyed with this list.
class NewObjects {
 public:
  NewObjects() = default;
  ~NewObjects();
  NewObjects(NewObjects const&) = delete;
  NewObjects& operator=(NewObjects const&) = delete;

  void* create(ARuntimeClass const* cls);  // null, as for a null or an abstract class, takes a place too
  size_t size() const { return m_objects.size(); }
  GraphObject operator[](size_t i) const { return m_objects[i]; }
  std::span<GraphObject const> from(size_t i) const { return std::span(m_objects).subspan(i); }
  void* handOver(size_t i);

 private:
  std::vector<GraphObject> m_objects;
  std::vector<bool> m_isOwned;
};
