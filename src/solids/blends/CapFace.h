// The single faces of which caps are made.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CurveLoop;
class Edge;
class Face;
class GeomGenerator;
class Geometry;
struct CappingHistInfo;

// The tag of the edge that a cap has along a whole curve, which is also that of the side face's edge there.
int reserveCapEdgeTag(GeomGenerator& generator, CappingHistInfo const& histInfo, int curveTag);

// The edge of this geometry that has the tag, or null.
Edge* findCapEdge(int tag, Geometry const& geometry);

// A face on the surface that the first loop spans, which looks to where that loop runs counter-clockwise. The tags of the
// curves are those of its edges: an edge that bounds one other face is shared. The loops stay the caller's. A failure leaves
// no face behind. The output may be null.
Err makeCapFace(OwnerArr<CurveLoop> const& loops, CappingHistInfo const& histInfo, int faceSubKey, Geometry* geometry,
                Face** capFace);
