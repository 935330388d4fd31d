// Edges of two bodies cut where they run along each other, so that neighbours share whole edges.
#pragma once

#include <utility>

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/system/ElementId.h"

class Edge;
class Face;
class Geometry;

// Faces whose edges are not compared: one of the larger face's neighbours, one of the smaller's.
using FacePairs = Arr<std::pair<Face const*, Face const*>>;
// For each face, the element it belongs to and its number of edges, -1 until counted.
using FaceEdgeCounts = crs::Map<Face const*, std::pair<ElementId, int>>;

// Splits the edges of the face where edges of the other face coincide with them. ERR_NONE_FOUND: nowhere.
//   elementId           what the new edges are marked with, -1: nothing
//   tags                takes the tags of the new edges
//   useVisibility10     in mark mode, the visibility of new edges is 10 instead of 9
//   oppositeNormals     the faces beyond the edges have to face opposite ways, instead of the same
//   markMode            without an element, new edges are marked by their visibility, and no tags are copied
//   ignoreNeighbours    the faces beyond the edges don't count; outside mark mode new edges keep the source's tag
//   includeVisibility7  such edges take part, and the marks 7, 9 and 10 of new edges are cleared
Err convertOverlappingSegmentsToEdges(Geometry* geom, Face* face, Geometry const* otherGeom, Face const* otherFace,
                                      ElementId elementId, crs::Set<int>* tags, bool useVisibility10,
                                      FacePairs const* excludedPairs, bool oppositeNormals, bool markMode,
                                      bool ignoreNeighbours, bool includeVisibility7, int* edgeCount,
                                      int* otherEdgeCount, FaceEdgeCounts* edgeCounts);
