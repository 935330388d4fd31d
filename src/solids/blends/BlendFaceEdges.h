// The edges that the side faces of a blend share.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/geometry/UV.h"

class Edge;
class EdgeHist;
class Face;
class Geometry;

// Gives the face an edge with these points, which isn't in its loop yet. An edge of a neighbour is shared: the face takes its
// free side. Where there is none yet, a new one is made from the history. ERR_FAILURE leaves *edge as it is.
Err provideBlendFaceEdge(Geometry* geom, Face* face, Arr<UV> const& uvs, EdgeHist const* hist, bool flip, bool isArc,
                         Edge** edge);
