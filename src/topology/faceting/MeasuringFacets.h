// Facets for areas, volumes and centroids.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class FacetedTopology;

// They keep to the surface on the boundary too. A face that spans next to nothing gets fans. Null when the face can't be
// faceted.
Owner<FacetedTopology> makeMeasuringFacets(Face const& face);
