#include "Triangulation/quads/TriangulationInterface.h"

#include "basalt/diagnostics/DumpContext.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "solids/tessellation/TriangulatedSolidOrShell.h"

static char const A_SOURCE[] = "FacetingUtils";

A_CLASS_NO_FACTORY(TriangulationInterface)
A_CLASS_NO_FACTORY(TriangulationInterfaceForTriangulatedShellComponent)
A_CLASS_NO_FACTORY(TriangulationInterfaceForTriangulatedSolidOrShell)

namespace {

// The vertices are numbered from the offset on.
void readTriangle(TriangulatedShellComponent const& component, int triIdx, int vertexOffset, int* vertIndices,
                  XYZ* points) {
  int corners[3];
  component.getTriangle(triIdx).getVertexIndices(corners);
  for (int k = 0; k < 3; ++k) {
    if (vertIndices) vertIndices[k] = vertexOffset + corners[k];
    if (points) points[k] = component.getVertex(corners[k]);
  }
}

}

// --- A mesh

TriangulationInterfaceForFacetedTopology::TriangulationInterfaceForFacetedTopology(FacetedTopology const& topology)
    : m_pTopology(&topology) {
  m_vertexCount = topology.numPoints();
  m_triangleCount = topology.numFacets();
}

Err TriangulationInterfaceForFacetedTopology::getTriangleData(int triIdx, int* vertIndices, XYZ* points) const {
  if (triIdx < 0 || triIdx >= m_pTopology->numFacets())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for TriangulationInterfaceForFacetedTopology::getTriangleData.");
  int corners[3];
  m_pTopology->getFacet(triIdx, corners);
  for (int k = 0; k < 3; ++k) {
    if (vertIndices) vertIndices[k] = corners[k];
    if (points) m_pTopology->getPoint(corners[k], points[k]);
  }
  return ERR_SUCCESS;
}

XYZ TriangulationInterfaceForFacetedTopology::getVertex_(int vertIdx) const {
  if (vertIdx < 0 || vertIdx >= m_pTopology->numPoints())
    return A_FAIL(XYZ(), 5, "Invalid input for TriangulationInterfaceForFacetedTopology::getVertex_.");
  XYZ point;
  m_pTopology->getPoint(vertIdx, point);
  return point;
}

void TriangulationInterfaceForFacetedTopology::dump_(ADumpContext& context) const { m_pTopology->dump(context); }

// --- One connected piece of a body

TriangulationInterfaceForTriangulatedShellComponent::TriangulationInterfaceForTriangulatedShellComponent(
    TriangulatedShellComponent const& component)
    : m_pShellComponent(&component) {
  m_vertexCount = component.getVertexCount();
  m_triangleCount = component.getTriangleCount();
}

Err TriangulationInterfaceForTriangulatedShellComponent::getTriangleData(int triIdx, int* vertIndices,
                                                                         XYZ* points) const {
  if (!m_pShellComponent->isValidTriangleIndex(triIdx))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "Invalid input for TriangulationInterfaceForTriangulatedShellComponent::getTriangleData.");
  readTriangle(*m_pShellComponent, triIdx, /*vertexOffset=*/0, vertIndices, points);
  return ERR_SUCCESS;
}

XYZ TriangulationInterfaceForTriangulatedShellComponent::getVertex_(int vertIdx) const {
  return m_pShellComponent->getVertex(vertIdx);
}

void TriangulationInterfaceForTriangulatedShellComponent::dump_(ADumpContext& context) const {
  context.printf("TriangulationInterfaceForTriangulatedShellComponent::dump_ has not yet been implemented.");
}

// --- A whole body

TriangulationInterfaceForTriangulatedSolidOrShell::TriangulationInterfaceForTriangulatedSolidOrShell(
    TriangulatedSolidOrShell const& solidOrShell)
    : m_pSolidOrShell(&solidOrShell) {
  for (TriangulatedShellComponent const& component : solidOrShell.getTriangulation()) {
    m_vertexOffsets.append(m_vertexCount);
    m_triangleOffsets.append(m_triangleCount);
    m_vertexCount += component.getVertexCount();
    m_triangleCount += component.getTriangleCount();
  }
  m_componentOfVertex.reserve(m_vertexCount);
  m_componentOfTriangle.reserve(m_triangleCount);
  int index = 0;
  for (TriangulatedShellComponent const& component : solidOrShell.getTriangulation()) {
    for (int i = 0; i < component.getVertexCount(); ++i) m_componentOfVertex.append(index);
    for (int i = 0; i < component.getTriangleCount(); ++i) m_componentOfTriangle.append(index);
    ++index;
  }
}

Err TriangulationInterfaceForTriangulatedSolidOrShell::getTriangleData(int triIdx, int* vertIndices,
                                                                       XYZ* points) const {
  if (!isValidTriangleIndex(triIdx))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "Invalid input for TriangulationInterfaceForTriangulatedSolidOrShell::getTriangleData.");
  int const index = m_componentOfTriangle[triIdx];
  if (!m_pSolidOrShell->isValidComponentIndex(index))
    return A_FAIL(ERR_FAILURE, 5,
                  "Inconsistency in TriangulationInterfaceForTriangulatedSolidOrShell::getTriangleData.");
  readTriangle(m_pSolidOrShell->getTriangulation()[index], triIdx - m_triangleOffsets[index], m_vertexOffsets[index],
               vertIndices, points);
  return ERR_SUCCESS;
}

XYZ TriangulationInterfaceForTriangulatedSolidOrShell::getVertex_(int vertIdx) const {
  int const index = m_componentOfVertex[vertIdx];
  int const localIdx = vertIdx - m_vertexOffsets[index];
  if (!m_pSolidOrShell->isValidComponentIndex(index) ||
      !m_pSolidOrShell->getTriangulation()[index].isValidVertexIndex(localIdx))
    return A_FAIL(XYZ(), 5, "Inconsistency in TriangulationInterfaceForTriangulatedSolidOrShell::getVertex_.");
  return m_pSolidOrShell->getTriangulation()[index].getVertex(localIdx);
}

void TriangulationInterfaceForTriangulatedSolidOrShell::dump_(ADumpContext& context) const {
  context.printf("TriangulationInterfaceForTriangulatedSolidOrShell::dump_ has not yet been implemented.");
}
