// Outer loops that pass through a point more than once, made one loop a region.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class EdgeLoop;
class Face;
class Geometry;

// Splits each outer loop of the face where one of its vertices lies on another edge or vertex of it. All loops stay on the
// face, which must not have holes. The map, if given, leads from each closed loop to those that its splits touched or made.
// A failure leaves the loops as far as they got.
Err splitSelfIntersectingEdgeLoopsOfFace(Face* pFace, Geometry* pGeom,
                                         crs::Map<EdgeLoop*, crs::Set<EdgeLoop*>>* pLoopMap, bool* pDidSplit);
