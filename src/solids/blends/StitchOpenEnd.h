// Closes a blend from closed profiles to an open one. The open profile takes part as a closed loop that runs along it and
// back, and the side faces are sewn together along it.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class BlendSection;
class Edge;
class Geometry;

// Whether the section runs along a chain and back.
Err isBlendSectionOpenEndOfClosedToOpenBlend(BlendSection const* section, bool* result);

// Makes one edge of the two that lie on the same curve of the open profile. The edges are those of the side faces along the
// section, null where a face has none.
Err stitchEdgesAtOpenEndOfClosedToOpenBlend(BlendSection const* section, Arr<Edge*>* edges, Geometry* geometry);
