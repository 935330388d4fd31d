#include "Triangulation/quads/TriOrQuadFacet.h"

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "FacetingUtils";

A_CLASS(TriOrQuadFacet, ADDTable{8,
                                 1,
                                 {A_FIELD(TriOrQuadFacet, m_facetNormal), A_FIELD(TriOrQuadFacet, m_validNum),
                                  A_FIELD(TriOrQuadFacet, m_vertices)}})

int TriOrQuadFacet::getVertexIndex(int corner) const {
  if (!isValidTriOrQuadFacetIndex(corner)) return A_FAIL(0, 8, "Invalid input for TriOrQuadFacet::getVertexIndex_.");
  return m_vertices[corner];
}

void TriOrQuadFacet::setVertexIndex(int corner, int vertexIndex) {
  if (corner < 0 || corner >= MAX_CORNERS) return A_WARN(8, "Invalid input for TriOrQuadFacet::setVertexIndex_().");
  m_vertices[corner] = vertexIndex;
}

Err TriOrQuadFacet::setToTriangle_(int const triangleVertIndices[3]) {
  m_validNum = 3;
  for (int k = 0; k < 3; ++k) {
    if (triangleVertIndices[k] < 0) {
      m_validNum = 0;
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for TriOrQuadFacet::setToTriangle_(): negative vertex index.");
    }
    m_vertices[k] = triangleVertIndices[k];
  }
  return ERR_SUCCESS;
}

void TriOrQuadFacet::reverseOrientation() {
  if (m_validNum > MAX_CORNERS) return A_WARN(8, "Unexected value for TriOrQuadFacet:m_validNum.");
  if (m_validNum >= 3) std::reverse(m_vertices, m_vertices + m_validNum);
}
