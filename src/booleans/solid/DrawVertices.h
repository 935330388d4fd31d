// Debug drawing of the intersection graph.
#pragma once

#include "basalt/Containers.h"

class Face;
struct EdgePntVec;
struct VertexInfo;

void dbgDrawVertex(VertexInfo const& vertex);
void dbgDrawVertexWithEdges(VertexInfo const& vertex);
void dbgDrawVertices(Arr<VertexInfo> const& vertices);
void dbgDrawVerticesWithEdges(Arr<VertexInfo> const& vertices);
// The point and its direction on the face of one side.
void dbgDrawEPV(EdgePntVec const& epv, Face const* face0, Face const* face1, int side);
