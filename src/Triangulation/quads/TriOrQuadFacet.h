// A facet with three or four corners.
#pragma once

#include <algorithm>

#include "basalt/Containers.h"
#include "basalt/Objects.h"
#include "basalt/geometry/XYZ.h"

class TriOrQuadFacet {
  A_RUNTIME_PLAIN(TriOrQuadFacet)

  TriOrQuadFacet() = default;
  Owner<TriOrQuadFacet> copy() const { return Owner<TriOrQuadFacet>(new TriOrQuadFacet(*this)); }

  // Unit length. It stays as it is when the corners change.
  XYZ getNormal() const { return m_facetNormal; }
  XYZ getNormalForAPI() const { return m_facetNormal; }

  // 3 or 4 corners; 0 for a facet that isn't used.
  int getNumVerts() const { return std::min(m_validNum, MAX_CORNERS); }
  int getNumVertsForAPI() const { return getNumVerts(); }
  bool isValidTriOrQuadFacetIndex(int index) const { return index >= 0 && index < getNumVerts(); }

  // The index of a vertex in the triangulation. Without such a corner this one reports it and answers 0, the other throws.
  int getVertexIndex(int corner) const;
  int getVertexIndexForAPI(int index) const;

  void setVertexIndex(int corner, int vertexIndex);  // the number of corners stays
  // A negative index is refused and leaves no corners.
  Err setToTriangle(int const triangleVertIndices[3]);
  void reverseOrientation();

 private:
  friend class FacetingUtils;

  static constexpr int MAX_CORNERS = 4;

  Err setToTriangle_(int const triangleVertIndices[3]);

  XYZ m_facetNormal;
  int m_validNum = 0;  // a file may bring any number
  int m_vertices[MAX_CORNERS] = {0, 0, 0, 0};
};
