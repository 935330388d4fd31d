// A solid or an open shell as triangles.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class TriangleInShellComponent : public ReferenceableClass {
 public:
  TriangleInShellComponent() = default;
  explicit TriangleInShellComponent(int const indices[3]) { std::copy_n(indices, 3, m_vertexIndices); }

  // Counter-clockwise seen from outside.
  int getVertexIndex0() const { return m_vertexIndices[0]; }
  int getVertexIndex1() const { return m_vertexIndices[1]; }
  int getVertexIndex2() const { return m_vertexIndices[2]; }
  void getVertexIndices(int indices[3]) const { std::copy_n(m_vertexIndices, 3, indices); }

 private:
  int m_vertexIndices[3] = {0, 0, 0};
};

// One connected piece. Pointers to triangles are good until it changes.
class TriangulatedShellComponent : public ReferenceableClass {
 public:
  TriangulatedShellComponent() = default;
  // Doesn't tell yet whether the mesh is closed.
  TriangulatedShellComponent(Arr<XYZ> vertices, Arr<int[3]> const& triangles);

  bool getIsClosed() const { return m_isClosed; }
  int getVertexCount() const { return m_vertices.size(); }
  int getTriangleCount() const { return m_triangles.size(); }
  bool isValidVertexIndex(int i) const { return i >= 0 && i < getVertexCount(); }
  bool isValidTriangleIndex(int i) const { return i >= 0 && i < getTriangleCount(); }

  XYZ getVertex(int vertexIndex) const;
  TriangleInShellComponent const& getTriangle(int i) const { return m_triangles[i]; }
  TriangleInShellComponent* getTriangleForAPI(int triangleIndex);
  Arr<XYZ> const& getVertices() const { return m_vertices; }
  Arr<TriangleInShellComponent> const& getTriangles() const { return m_triangles; }

  void clear();
  // Closed: each side is used as often in one direction as in the other. Repeated edges are used twice in one direction.
  bool computeClosedFlag(bool* pHasRepeatedEdges = nullptr);

 private:
  bool m_isClosed = false;
  Arr<XYZ> m_vertices;
  Arr<TriangleInShellComponent> m_triangles;
};

class TriangulatedSolidOrShell : public ReferenceableClass {
 public:
  int getShellComponentCount() const { return m_shellComponents.size(); }
  bool isValidComponentIndex(int i) const { return i >= 0 && i < getShellComponentCount(); }
  TriangulatedShellComponent* getShellComponent(int componentIndex);
  Arr<TriangulatedShellComponent> const& getTriangulation() const { return m_shellComponents; }

  void reserve(int numComponents) { m_shellComponents.reserve(numComponents); }
  // References to others are good as long as there is room.
  TriangulatedShellComponent& addShellComponent() { return m_shellComponents.extend(); }
  void clear() { m_shellComponents.clear(); }

 private:
  Arr<TriangulatedShellComponent> m_shellComponents;
};
