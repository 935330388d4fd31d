// Booleans of faces that lie on one surface.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "booleans/faceBooleans/FaceBooleanOptions.h"
#include "booleans/faceBooleans/FaceBooleanType.h"
#include "pictor/nodes/brep/GEdgeBase.h"

class Face;
class Geometry;

// From edges to those that they stem from.
using EdgeOriginMap = crs::Map<GEdgeBase const*, GEdgeBase const*, CompareGNodesByTagsOnly>;
// From the faces of one geometry to those of another.
using FaceToFaceMap = crs::Map<Face const*, Face*, CompareGNodesByTagsOnly>;

// Combines two faces, which stay as they are. The result geometry is emptied and receives the resulting face, which
// *resultFace names; null when nothing is left. The edge map, if any, then leads from each edge of the result to the edge of
// the first or second face from which it stems.
Err faceBoolean(Face const* face0, Face const* face1, FaceBooleanType type, Geometry* resultGeom, Face** resultFace,
                EdgeOriginMap* resultToInputEdges = nullptr, FaceBooleanOptions const* options = nullptr);

// Splits the faces of a geometry, in place, where faces of the other one lie on them.
//
// copyHistAux: goes into the history keys of what is copied from the other geometry. opposingOnly: faces count only where
// they look at each other. geom1ToCopies: the other geometry's faces and their copies. copiesToPartners: each copy that
// found a face on its surface, and that face. edgeOrigins: the edges of the geometry and those that they stem from.
Err splitGeometriesFacesAtOverlap(Geometry* geom, Geometry const* other, int copyHistAux, bool opposingOnly,
                                  FaceToFaceMap* geom1ToCopies = nullptr, FaceToFaceMap* copiesToPartners = nullptr,
                                  EdgeOriginMap* edgeOrigins = nullptr, FaceBooleanOptions const* options = nullptr);
