// Outlines at a distance from those of planar faces.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CurveLoop;
class EdgeLoop;
class GeomGenerator;

// Offsets a loop within the plane of its face: a positive distance enlarges the loop, whether it runs around the face or
// around a hole. The result may be several loops or, where nothing is left, none.
//
// fixedEdges: the tags of edges that stay where they are. edgeOffsets: a distance for each edge by its tag, in place of the
// common one; other edges stay. At most one of the two. The generator is needed. It gives the curves their tags, by histories
// of the three keys and the tag of the edge; with ignoreTags, or where tags are missing, by the place of the edge in the loop.
Err offsetPlanarFaceEdgeLoop(EdgeLoop const* loop, double offset, OwnerArr<CurveLoop>& result, GeomGenerator* generator,
                             int hA, int hB, int hC, bool ignoreTags = false, crs::Set<int> const* fixedEdges = nullptr,
                             crs::Map<int, double> const* edgeOffsets = nullptr);

// Whether the loop is too narrow for the offset, judged by its box alone.
Err offsetCollapsesLoop(EdgeLoop const* loop, double offset, crs::Set<int> const* fixedEdges,
                        crs::Map<int, double> const* edgeOffsets, bool* collapses);
