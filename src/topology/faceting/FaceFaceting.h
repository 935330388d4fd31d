// Facets of a whole face by one algorithm. Face::facet chooses it and falls back to another.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class FacetCntrl;
class FacetedTopology;
struct FacetingInfo;

// The code is a FacetingAlgorithm. True: done. A failure may leave some of the facets behind.
bool facetFaceWithSpecifiedAlgorithm(Face const* face, FacetCntrl const& cntrl, Owner<FacetedTopology>& topology,
                                     int code, bool* usedSeidel, FacetingInfo* info);

// Whether the parameters of the face span next to nothing. It then gets no facets.
bool spansNoArea(Face const& face);

// Whether a face of revolution is so long and thin that even its short edges need a least number of points.
Err shouldUseMinNumUVsForShortEdges(Face const* face, FacetCntrl const& cntrl, bool* result);
