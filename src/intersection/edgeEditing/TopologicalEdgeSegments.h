// The stretches where edges of two faces on one surface run along each other.
#pragma once

#include <utility>

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "intersection/edgeEditing/OverlappingSegments.h"
#include "pictor/nodes/brep/EdgePnt.h"

class EdgeLoopWithChainEnvelopes;

struct OverlapSegment {
  double m_start, m_end;  // ascending, in stored order
  EdgePnt m_startPnt, m_endPnt;
};

struct TopologicalEdgeSegments {
  // Of the edges of both faces, ascending and apart from each other.
  crs::Map<Edge const*, Arr<OverlapSegment>> m_segments;
  // Only for the first face: its edges among them, each with its place in the search, and their loops that keep chains.
  Arr<std::pair<int, Edge const*>> m_edges;
  crs::Set<EdgeLoopWithChainEnvelopes const*> m_loopsWithChains;
};

// Without testNeighbours the faces beyond the edges don't count, else they have to be tangent and, with oppositeNormals, to
// face opposite ways. Edge counts that are given save a walk; those below 0 are filled in. ERR_BAD_ARGUMENTS: the faces
// aren't on one surface.
Err computeTopologicalEdgeSegments(Geometry const* geom, Face const* face, Geometry const* otherGeom,
                                   Face const* otherFace, bool testNeighbours, FacePairs const* excludedPairs,
                                   bool oppositeNormals, int* edgeCount, int* otherEdgeCount,
                                   TopologicalEdgeSegments* out);
