// Clean-up after a triangulation in the parameter plane.
#pragma once

class FacetedTopology;

// What is straight in the parameter plane may be bent in the surface, as a circle is on a cone. A triangle that is less high
// than its side bends lies upside down on its neighbour then. Gives the two the other diagonal, from that facet on. Silhouettes
// among the sides would get lost.
void unfoldFacets(int firstFacet, FacetedTopology* topology);
