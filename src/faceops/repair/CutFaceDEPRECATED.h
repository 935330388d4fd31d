// Slits in faces, for the older way of cutting holes into open shells.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;
class EdgeHist;
class Face;
class Geometry;

// Cuts the face along a line with two new edges in one place: cutEdge runs from the end of edgeFrom to the start of
// edgeTo, returnEdge back. Both given edges lie in closed loops of the face. Between two points of one loop this makes
// two loops, between two loops one. With one edge missing the slit ends inside the face, without both it is a loop of its
// own.
//
// uvPnts: the line from its start to its end; null leaves the new edges without points. reversed: the flipped flag of
// cutEdge, which returnEdge has the other way. Envelopes are not updated. After ERR_BAD_ARGUMENTS the face is as before.
Err cutFaceDEPRECATED(Face* face, Geometry* geom, Edge* edgeFrom, Edge* edgeTo, bool reversed, bool is3DArc,
                      Arr<double[2]>* uvPnts, EdgeHist const* cutHist, EdgeHist const* returnHist, Edge** cutEdge,
                      Edge** returnEdge);
