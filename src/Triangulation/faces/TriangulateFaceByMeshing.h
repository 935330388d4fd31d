// Facets of a curved face by strips between isolines, without a domain map.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class FacetCntrl;
class FacetedTopology;

// Fills the topology, if the owner holds one, anew, and the outlines of the quads, if they are asked for; one of them is
// needed. Both are empty when the strips can't be triangulated, which is ERR_TRIANGULATION.
Err triangulateFaceByMeshing(Face const* face, FacetCntrl const* control, Owner<FacetedTopology>* topology,
                             OwnerArr<Arr<double[2]>>* outlines);
