// Whether the nodes of a geometry point to one another only.
#pragma once

class Geometry;

// Active edges have faces of the geometry, and the loops of its active faces hold edges of the geometry.
bool validateGeometryPointers(Geometry const& geometry);
