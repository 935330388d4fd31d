/*
 * Gives index-checked access to the components, vertices and triangles of a tessellated solid or
 * shell. The index is tested before the array is read.
 */
#include "solids/tessellation/TriangulatedSolidOrShell.h"

#include "gensrc/PublicCall.h"

TriangulatedShellComponent* TriangulatedSolidOrShell::getShellComponent(int componentIndex) {
  PublicCall().checkArgument(isValidComponentIndex(componentIndex), "componentIndex",
                             "Shell component index componentIndex is out of range.");
  // The pointer leads into this object's own storage, so the caller must not delete it.
  return &m_shellComponents[componentIndex];
}

XYZ TriangulatedShellComponent::getVertex(int vertexIndex) const {
  PublicCall().checkArgument(isValidVertexIndex(vertexIndex), "vertexIndex", "vertexIndex is out of range.");
  return m_vertices[vertexIndex];
}

TriangleInShellComponent* TriangulatedShellComponent::getTriangleForAPI(int triangleIndex) {
  PublicCall().checkArgument(isValidTriangleIndex(triangleIndex), "triangleIndex", "triangleIndex is out of range.");
  return &m_triangles[triangleIndex];
}
