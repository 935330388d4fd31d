// The faces between two profiles.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "solids/blends/BlendHistInfo.h"
#include "solids/blends/VertexPair.h"

class CurveLoop;
class Geometry;

// Side faces alone, an open shell. Null pairs: the vertices are matched by their places.
Err createBlendSolidSideFaces(CurveLoop const* bottomLoop, CurveLoop const* topLoop, BlendHistInfo const& histInfo,
                              Geometry* geom, crs::Set<VertexPair> const* vertexPairs);
