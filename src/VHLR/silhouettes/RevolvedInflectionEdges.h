// The circles of a surface of revolution where its profile has an inflection.
#pragma once

#include "basalt/Containers.h"

class Edge;
class Face;
class GCurve;
class SurfRev;

// Silhouettes have their turns there, and loops that never meet the boundary of the face pass through them. The edges lie on the
// face but belong to no ring and no geometry: the caller deletes them.
void collectRevolvedInflectionEdges(Arr<Edge*>& out, Face const* face, SurfRev const* surfRev, GCurve const* profile);
