// Faces divided by curves that are drawn on them.
#pragma once

#include <utility>

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class AutoCreasingVersion;
class Edge;
class Face;
class GCurve;
class Geometry;

// Makes a face of each region into which open curves divide a face. They are projected onto it and cut at its boundary.
//
// asFaceRegions: the face owns the new ones as its regions; else they are faces of the geometry, beside the face. Curves are
// known by their entry in curveIds, by their index or by their tag, and the same curve ids on a face with the same tag give
// the new faces and edges the same tags again. edgeToCurveIds needs a generator; it leads from each active edge that was
// ever made on a curve on this face to the curve's id and the edge's place there: 0 for its first section, 1 for the next,
// and 1000 more for each piece in which the curve lies on the face.
//
// After a failure the faces that were already made stay.
Err createFaceRegionsbyCurves(Arr<GCurve const*> const& curves, Geometry* geometry, Face* face, Arr<Face*>* newFaces,
                              bool asFaceRegions, crs::Map<Edge const*, std::pair<int, int>>* edgeToCurveIds,
                              Arr<int> const* curveIds, bool useCurveIndexAsId, AutoCreasingVersion const* version);
Err createFaceRegionsbyCurves(OwnerArr<GCurve> const& curves, Geometry* geometry, Face* face, Arr<Face*>* newFaces,
                              bool asFaceRegions, crs::Map<Edge const*, std::pair<int, int>>* edgeToCurveIds,
                              Arr<int> const* curveIds, bool useCurveIndexAsId, AutoCreasingVersion const* version);

// The map alone. newFaces must be given and isn't changed.
Err computeFaceRegionToCurveTagsMap(Geometry* geometry, Face* face, Arr<Face*>* newFaces,
                                    crs::Map<Edge const*, std::pair<int, int>>* map);
