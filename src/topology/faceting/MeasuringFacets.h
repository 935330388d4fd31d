// Facets for areas, volumes and centroids.
#pragma once

#include "basalt/Containers.h"

class Face;
class FacetedTopology;

// They keep to the surface on the boundary too. A face too small or too thin to be faceted gets fans, which may overlap but
// have the right sum with signs. Null when another face can't be faceted.
Owner<FacetedTopology> makeMeasuringFacets(Face const& face, bool* areFans = nullptr);
