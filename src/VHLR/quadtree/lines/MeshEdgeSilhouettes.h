// Which edges of a mesh are drawn.
#pragma once

#include "VHLR/quadtree/lines/FacetEdgeVHLR.h"

// Whether the mesh folds away from the viewer along the edge or ends there, which the edge keeps as its outline flag, or
// the mesh marks the edge visible.
bool isSilhouetteMeshEdge(FacetEdgeVHLR& edge, bool perspective);

using FacetRange = std::pair<crs::MultiMap<PolyMeshEdgeMap::Edge, int>::const_iterator,
                             crs::MultiMap<PolyMeshEdgeMap::Edge, int>::const_iterator>;
FacetRange getFacetsOfEdge(FacetEdgeVHLR const& edge);

// Of the triangle from the edge to the facet's third vertex, so that two facets in one plane have opposite normals.
// Outputs may be null: the edge, the side to the third vertex, their unit cross product, that vertex. Fails without area.
Err getFacetNormal(FacetEdgeVHLR const& edge, int facet, double* e1, double* e2, double* normal, double* third);
// The corner of the facet that isn't on the edge, from 0 to 2, and its vertex.
int getThirdFacetVertex(FacetEdgeVHLR const& edge, int facet, int* vertex);
