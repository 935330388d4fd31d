// Faces of two geometries that carry the same tag.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "geomops/compare/CompareEdges.h"

struct ChangedGeomIdInfo;

// Whether the faces differ, and where: in boxes around each portion of an edge that the other face doesn't have, or around
// both faces when their surfaces, their sides or their kinds don't agree. boxes and ids may be null; without them the first
// difference settles the matter. The ids are added to.
//
// Each array of maps has an entry for either geometry. After a failure the faces count as different.
Err compareFaceGeoms(Face const* faceA, Face const* faceB, TessEpsCntrl const& tol, FacesByTag const* faceMaps,
                     EdgesByTag const* edgeMaps, EdgePairOverlapMap* overlaps, bool* facesDiffer, Arr<Outline>* boxes,
                     ChangedGeomIdInfo* ids);

// Reports both faces as changed entirely, with all their edges.
Err setOutputForDifferentFaces(Face const* faceA, Face const* faceB, TessEpsCntrl const& tol,
                               EdgesByTag const* edgeMaps, Arr<Outline>* boxes, ChangedGeomIdInfo* ids);

// Adds the box of the edge's parameters on that side, mapped by uvMap. Without a map both flags must be set.
Err calculateEdgeOutline2d(Edge const* edge, int side, TrfUV const* uvMap, bool isIdentity, bool isTranslation,
                           Outline2d* box);
