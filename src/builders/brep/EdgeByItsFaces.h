// Better points for an edge between two faces, from the faces' surfaces.
#pragma once

#include "basalt/Codes.h"
#include "gensrc/PublicEnums.h"

class Edge;
class Geometry;
class TessEpsCntrl;
struct EdgePnt;

// Replaces the points by the intersection of the two surfaces between the edge's refined ends.
Err refineEdgeByIntersectingFaces(Geometry* geom, Edge* edge, BRepType::Enum geomType);

// Where the edge's two faces and the next one around the vertex meet.
Err computeRefinedStartOrEndPntOfAnEdge(Edge const* edge, bool atStart, BRepType::Enum geomType,
                                        TessEpsCntrl const* tols, EdgePnt* refined);

// Moves each point to where the faces agree. A failure leaves the edge as it was.
Err refineEdgePnts(Edge* edge);
