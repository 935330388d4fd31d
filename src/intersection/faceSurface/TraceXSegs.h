// Intersection curves of a face and a surface, traced from one of their points on the boundary to the next.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "intersection/faceSurface/FaceSurfXSeg.h"

class Face;
class GCurve;
class Surface;
class TessEpsCntrl;
struct EdgePntVec;

// Entry i of each array belongs to one direction that leads from the boundary into the face. Entry kinds: 1 the oriented
// curve enters the face there, -1 it leaves, 0 unknown. Directions that lead nowhere are left out, with a warning.
Err traceXSegsFromEPVs(Surface const* faceSurface, Surface const* surface, TessEpsCntrl const& tols,
                       Arr<Edge*> const& edges, Arr<double> const& edgeParams, Arr<EdgePnt> const& edgePnts,
                       Arr<EdgePntVec> const& dirs, Arr<int> const& entryKinds, Arr<FaceSurfXSeg>* xSegs);

// The same for directions that the caller has found, as curves in space, which are appended.
Err traceCurvesFromEPVs(Face const* face, Surface const* surface, TessEpsCntrl const& tols, Arr<EdgePntVec> const& dirs,
                        OwnerArr<GCurve>* curves);
