// Geometries in several pieces. Only active faces count.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class GeomCopyData;
class Geometry;
struct CompareGNodesByTags;

// Adds the face and all that are reached from it across edges. Faces already in the set are a border.
Err findConnectedFaces(Face const* start, crs::Set<Face const*, CompareGNodesByTags>& faces);

// In the order in which the first face of each comes up. A set holds only one of several faces that share a tag.
Err findGeomComponents(Geometry const* geom, Arr<crs::Set<Face const*, CompareGNodesByTags>>& components);
// All faces of each, in the order of their tags.
Err findGeomComponents(Geometry const* geom, Arr<Arr<Face const*>>& components);

// Appends a copy of each component. The walls of a cavity go with the body around it. The geometry stays as it is.
Err splitGeometryComponents(Geometry const* geom, OwnerArr<Geometry>& pieces, GeomCopyData const& copyData);

// Gives each outer loop a face of its own. After a failure the geometry is empty.
Err splitFacesWithMultipleOuterLoops(Geometry* geom);

// The faces whose normal points along the direction. twoSided: those marked as two-sided count from behind too.
// withoutPlugs leaves faces out that fill a hole of a neighbour.
Err findDirectedFaces(Geometry const* geom, double const direction[3], bool withoutPlugs, bool twoSided,
                      Arr<Face const*>* faces);
// Whether the face turns its back to a viewer who looks along the unit vector.
bool isBackFacingEnvlp(Face const* face, double const viewDir[3], bool twoSided);
