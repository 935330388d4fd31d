// The circles of a surface of revolution where its profile has an inflection.
#pragma once

#include "basalt/Containers.h"

class Edge;
class Face;
class GCurve;
class SurfRev;
struct XYZ;

// Silhouettes have their turns there, and loops that never meet the boundary of the face pass through them. The edges lie on the
// face but belong to no ring and no geometry: the caller deletes them.
void collectRevolvedInflectionEdges(Arr<Edge*>& out, Face const* face, SurfRev const* surfRev, GCurve const* profile);

// The circle through the place next to the eye, if the face has that. Of a bulge, an eye close by sees only what is around it: the
// outline of that may meet no edge.
void collectRevolvedEdgeNextToEye(Arr<Edge*>& out, Face const* face, SurfRev const* surfRev, XYZ const& eye);
