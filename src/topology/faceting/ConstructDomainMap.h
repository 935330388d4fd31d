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

// Puts a scale map in the place of a quadratic one that bends sides of the boundary, whose points stand loop by loop, or in
// which the limits of triangles don't hold along the parameters: one that draws lines of constant v together into points, or
// in which lines of constant u lean far over. In the scale map such poles are lines; the array gets their v.
Err replaceUnfitMap(Surface const* surface, Arr<int> const& pntsPerLoop, Arr<double[2]> const& uvs,
                    Owner<DomainMap>* map, Arr<double>* poles);
