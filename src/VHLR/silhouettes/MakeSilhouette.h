// Silhouettes that are known in closed form, traced on their face.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class GEdge;
class GPolyLine;
class SilhouetteGeometry;

// Appends a polyline for each stretch of the silhouette on the face, and the (u, v) of its points to uvLoops, if given. edges
// and params are emptied and receive the places where the silhouette crosses the boundary, if both are given. After an error
// the outputs are of no use.
Err makeSilhouette(SilhouetteGeometry const& geom, Face const* face, OwnerArr<GPolyLine>* polylines, Arr<GEdge*>* edges,
                   Arr<double>* params, Arr<Arr<double[2]>>* uvLoops);
