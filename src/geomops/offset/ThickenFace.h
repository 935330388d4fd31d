// Slabs: a face that becomes a closed body.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "geomops/offset/SurfaceAlongEdge.h"
#include "history/HistTypes.h"

class Face;
class GEdgeBase;
class Geometry;
class SurfaceOffsetOptions;

// Adds to the geometry the slab between two offsets of the face, which stays as it is. The top must lie above the bottom, and
// their history types must differ. The geometry needs a generator. A failure leaves it unchanged.
//
// outFaces: an array of two, or null, for the bottom and the top face; both are null after a failure. edgeMap: null, or
// receives, on success, the copy on the top face of each edge of the face. useFaceTagInHistories: the slabs of several faces
// with common edges get different tags.
Err thickenFace(Face const& face, Geometry& geom, double bottomDist, double topDist, Face** outFaces,
                SurfaceOffsetOptions const* offsetOptions, SurfaceMakerType surfaceMakerType,
                FaceHistType bottomHistType, FaceHistType topHistType, crs::Map<GEdgeBase const*, GEdgeBase*>* edgeMap,
                bool useFaceTagInHistories);
