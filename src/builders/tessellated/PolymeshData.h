// The mesh that face sets contribute to.
#pragma once

#include "basalt/Geometry.h"

struct PolymeshData {
  Arr<XYZ> m_points;
  Arr<int[3]> m_facets;
  Arr<int8_t> m_visibilityFlags;  // one a facet: its edges' bits, 0 to 7
};

// Appends the second mesh to the first. There is no compression.
void absorbPolymeshData(PolymeshData& first, PolymeshData const& second, bool compress);

// Whether the mesh is fit for use. Without a fault also tells whether every point is used.
bool checkPolymeshData(PolymeshData const& data, bool* areAllPointsUsed = nullptr);
