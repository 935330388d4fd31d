// Silhouettes of faces without a closed form of their own.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;
class Face;
class GEdge;
class GPolyLine;
class SilhouetteViewInfo;

// The outputs are those of Face::computeSilhouetteEdges. extraEdges, which may be null, lie inside the face and cut
// silhouettes that never meet its boundary.
Err computeSilhouettes(Face const* face, SilhouetteViewInfo const& view, OwnerArr<GPolyLine>* polylines,
                       Arr<GEdge*>* edges, Arr<double>* params, Arr<Arr<double[2]>>* uvLoops,
                       Arr<Edge*> const* extraEdges);

// For faces whose silhouettes are straight, in a perspective view.
void computePerspectiveLineSilhouettes(Face const* face, SilhouetteViewInfo const& view, bool convexOnly,
                                       OwnerArr<GPolyLine>* polylines, Arr<GEdge*>* edges, Arr<double>* params,
                                       Arr<Arr<double[2]>>* uvLoops);
