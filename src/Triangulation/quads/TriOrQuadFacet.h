// A facet with three or four corners.
#pragma once

#include "basalt/geometry/XYZ.h"

class TriOrQuadFacet {
 public:
  static ARuntimeClass const* s_GetARunTimeClass();

  XYZ m_facetNormal;
  int m_validNum = 0;  // corners; 0 for a facet that isn't used
  int m_vertices[4] = {0, 0, 0, 0};
};
