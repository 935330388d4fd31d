// Silhouettes of surfaces of revolution in parallel views.
#pragma once

#include "basalt/Containers.h"

class Face;
class GEdge;
class GPolyLine;
class SilhouetteViewInfo;

// The outputs are those of Face::computeSilhouetteEdges. False: there is nothing left to finish. After a failure of the closed
// form for tori the outputs are empty.
bool computeRevolvedFaceSilhouettes(Face const* face, SilhouetteViewInfo const& view, OwnerArr<GPolyLine>* polylines,
                                    Arr<GEdge*>* edges, Arr<double>* params, Arr<Arr<double[2]>>* uvLoops);

// For faces whose silhouettes are straight.
void computeOrthoLineSilhouettes(Face const* face, SilhouetteViewInfo const& view, bool convexOnly,
                                 OwnerArr<GPolyLine>* polylines, Arr<GEdge*>* edges, Arr<double>* params,
                                 Arr<Arr<double[2]>>* uvLoops);
