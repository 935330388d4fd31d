// Small operations on whole geometries.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class BoundedSpace;
class Face;
class GBRep;
class Geometry;

bool geomIsEmpty(Geometry const* geom);  // no active face

// Forget the tags of the faces, their regions and the edges in the table of the geometry's generator. WithCheck: only where
// the table still has this geometry's nodes.
void cleanGeometryFromGeomTable(Geometry* geom);
void cleanGeometryFromGeomTableWithCheck(Geometry* geom);

// Of the geometry, its faces and its edges.
void clearGeometryOfCategoriesAndStyles(Geometry* geom, bool clearFaceFlag);

// Adds the tags of faces that the new geometry has and the old one doesn't have in that shape.
void getGeometryFaceChanges(Geometry const* oldGeom, Geometry const* newGeom, crs::Set<int>* tags);

Err tagCutFaceAndEdges(Face& cutFace, int faceTag, int cutEdgeTag, int sideEdgeTag);

// Edges where two faces meet smoothly, such as the seams of a cylinder, are no longer drawn. The angle is the largest between
// their normals. Null tags: all edges.
void hideEdgesBetweenTangentFaces(GBRep const* brep, crs::Set<int> const* edgeTags, double angleTol);

// Fills the geometry with the box.
Err createGeometryFromBoundedSpace(BoundedSpace const& space, Geometry* geom);
