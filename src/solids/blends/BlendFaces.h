// The faces between two profiles.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "solids/blends/BlendHistInfo.h"
#include "solids/blends/VertexPair.h"

class BlendSection;
class CreateSweptSolidOptions;
class CurveLoop;
class GCurve;
class Geometry;
class Transport;

// Side faces alone, an open shell. Null pairs: closed loops are joined with the least twist, open ones from their
// starts on. ERR_REFUSED: the pairs are no mapping between the vertices of the loops.
Err createBlendSolidSideFaces(CurveLoop const* bottomLoop, CurveLoop const* topLoop, BlendHistInfo const& histInfo,
                              Geometry* geom, crs::Set<VertexPair> const* vertexPairs);

// One side face for each pair of neighbouring connections, and planar end faces on request. The pairs must be a valid mapping.
// Path and transport are both given, for a swept blend, or both null. Options may be null. ERR_SINGULAR: a side face can't
// have a regular surface. Faces made before a failure stay in the geometry.
Err createBlendFaces(GCurve const* path, Transport const* transport, BlendSection const* bottom,
                     BlendSection const* top, crs::Set<VertexPair> const* vertexPairs, bool createEndFaces,
                     Geometry* geom, BlendHistInfo const& histInfo, CreateSweptSolidOptions const* options);
