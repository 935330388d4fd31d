// The plane in which a face is triangulated.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class DomainMap;
class FacetCntrl;
class Surface;

// Makes the map from the surface's parameters to a plane where distances are nearer to those in space. The type of the
// triangulation is a FacetingAlgorithm. After a failure the map must not be used.
Err constructDomainMap(FacetCntrl const& facetCntrl, int triangulationType, Surface const* surface,
                       Owner<DomainMap>* map);
