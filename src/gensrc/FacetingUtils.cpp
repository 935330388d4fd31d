#include "Triangulation/quads/FacetingUtils.h"

#include "Triangulation/quads/TriangulationInterface.h"
#include "gensrc/PublicCall.h"

Err FacetingUtils::convertTrianglesToQuads(TriangulationInterface const& triangulation, Arr<TriOrQuadFacet>* facets) {
  PublicCall const call;
  call.checkNotNull(facets, "facets");
  return call.translate([&] { return convertTrianglesToQuads_(triangulation, facets); });
}

XYZ TriangulationInterface::getVertex(int vertexIndex) const {
  PublicCall().checkArgument(isValidVertexIndex(vertexIndex), "vertexIndex", "vertexIndex is out of range.");
  return getVertex_(vertexIndex);
}

int TriOrQuadFacet::getVertexIndexForAPI(int index) const {
  PublicCall().checkArgument(isValidTriOrQuadFacetIndex(index), "index", "index is out of range..");
  return m_vertices[index];
}

Err TriOrQuadFacet::setToTriangle(int const triangleVertIndices[3]) {
  PublicCall().checkNotNull(triangleVertIndices, "triangleVertIndices");
  return setToTriangle_(triangleVertIndices);
}
