// Solids between two profiles.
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

// The faces go into the geometry, all or none unless making them fails halfway. Pairs that are given join a vertex of the
// bottom to one of the top each, in the numbers of the caller's loops; null: the loops are joined with the least twist. They
// may run either way. ERR_BAD_ARGUMENTS: the input can't make a solid; ERR_REFUSED: the pairs are no mapping; ERR_FAILURE:
// anything else, profiles that cross the plane of the other one among it.

// Between two closed planar loops. Without the flag loops in one plane are refused; with it the first version of blends makes
// a flat body of them, from straight parallel sides alone.
Err createBlendSolid(CurveLoop const* bottom, CurveLoop const* top, Geometry* geometry, BlendHistInfo const& histInfo,
                     crs::Set<VertexPair> const* vertexPairs, bool useFirstGenerationIfCoplanar,
                     CreateSweptSolidOptions const* options);

// From a closed planar loop to a point outside its plane.
Err createConicalBlendSolid(CurveLoop const* base, double const* apex, Geometry* geometry,
                            BlendHistInfo const& histInfo);

// Along a bounded path that starts and ends at right angles to the planes of the profiles.
Err createSweptBlendSolid(GCurve const* path, Transport const& transport, CurveLoop const* bottom, CurveLoop const* top,
                          Geometry* geometry, BlendHistInfo const& histInfo, crs::Set<VertexPair> const* vertexPairs,
                          CreateSweptSolidOptions const* options);

// What all of them come down to. Closed sections are turned counter-clockwise about the direction of the blend. Path and
// transport are both given or both null.
Err createBlendInternal(GCurve const* path, Transport const* transport, BlendSection* bottom, BlendSection* top,
                        Geometry* geometry, BlendHistInfo const& histInfo, crs::Set<VertexPair> const* vertexPairs,
                        CreateSweptSolidOptions const* options);
