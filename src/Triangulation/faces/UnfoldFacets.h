// Clean-up after a triangulation in the parameter plane.
#pragma once

class FacetedTopology;

// What is straight in the parameter plane may be bent in the surface, as a circle is on a cone. A triangle that is less high
// than its side bends stands upright then, or lies upside down on its neighbour: the two get the other diagonal. Meshes without
// such facets stay as they are. `isClockwise` says how facets run in the parameter plane.
void unfoldFacets(FacetedTopology* topology, bool isClockwise);
