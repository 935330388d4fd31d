// Triangles and their vertices by number, wherever they are kept.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Objects.h"
#include "basalt/geometry/XYZ.h"

class FacetedTopology;
class TriangulatedShellComponent;
class TriangulatedSolidOrShell;

// Reads a source that must outlive it and stay as it is.
class TriangulationInterface : public AObject, public ReferenceableClass {
  A_RUNTIME(TriangulationInterface, AObject)

  void dump(ADumpContext& context) const override { dump_(context); }

  int getVertexCount() const { return m_vertexCount; }
  int getTriangleCount() const { return m_triangleCount; }
  bool isValidVertexIndex(int i) const { return i >= 0 && i < m_vertexCount; }
  bool isValidTriangleIndex(int i) const { return i >= 0 && i < m_triangleCount; }

  XYZ getVertex(int vertexIndex) const;
  // Three vertices and their points, in the order of the corners. Either output may be null.
  virtual Err getTriangleData(int triIdx, int* vertIndices, XYZ* points) const = 0;

 protected:
  TriangulationInterface() = default;

  virtual XYZ getVertex_(int vertIdx) const = 0;
  virtual void dump_(ADumpContext& context) const = 0;

  int m_vertexCount = 0;
  int m_triangleCount = 0;
};

class TriangulationInterfaceForFacetedTopology : public TriangulationInterface {
 public:
  explicit TriangulationInterfaceForFacetedTopology(FacetedTopology const& topology);

  Err getTriangleData(int triIdx, int* vertIndices, XYZ* points) const override;

 protected:
  XYZ getVertex_(int vertIdx) const override;
  void dump_(ADumpContext& context) const override;

 private:
  FacetedTopology const* m_pTopology;
};

class TriangulationInterfaceForTriangulatedShellComponent : public TriangulationInterface {
  A_RUNTIME(TriangulationInterfaceForTriangulatedShellComponent, TriangulationInterface)

  explicit TriangulationInterfaceForTriangulatedShellComponent(TriangulatedShellComponent const& component);

  Err getTriangleData(int triIdx, int* vertIndices, XYZ* points) const override;

 protected:
  XYZ getVertex_(int vertIdx) const override;
  void dump_(ADumpContext& context) const override;

 private:
  TriangulatedShellComponent const* m_pShellComponent;
};

// Numbers the vertices and the triangles of all components one after the other.
class TriangulationInterfaceForTriangulatedSolidOrShell : public TriangulationInterface {
  A_RUNTIME(TriangulationInterfaceForTriangulatedSolidOrShell, TriangulationInterface)

  explicit TriangulationInterfaceForTriangulatedSolidOrShell(TriangulatedSolidOrShell const& solidOrShell);

  Err getTriangleData(int triIdx, int* vertIndices, XYZ* points) const override;

 protected:
  XYZ getVertex_(int vertIdx) const override;
  void dump_(ADumpContext& context) const override;

 private:
  TriangulatedSolidOrShell const* m_pSolidOrShell;
  Arr<int> m_componentOfVertex;
  Arr<int> m_componentOfTriangle;
  Arr<int> m_vertexOffsets;  // of each component
  Arr<int> m_triangleOffsets;
};
