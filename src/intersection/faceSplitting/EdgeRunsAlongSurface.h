// Edges that a surface meets at a very small angle.
#pragma once

class Edge;
class Surface;

// Whether the edge meets the surface, or comes as near to it as edges do that touch, at an angle of a few degrees or less.
// The intersection of the surface with the edge's faces may then run along the edge within the tolerance. Quick: the answer
// may also be true for an edge that stays a little away from the surface.
bool edgeRunsAlongSurface(Edge const& edge, Surface const& surface, double vertexTol);
