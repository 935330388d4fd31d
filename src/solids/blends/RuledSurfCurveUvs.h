// Where the profiles of a ruled surface lie in its parameters.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/geometry/UV.h"
#include "surfaces/ruled/RuledSurf.h"

// The images of both profiles on the surface between them, which createRuledSurf made with this type, each in the direction
// of its curve. One curve may be null: that side is its point. isArc, which may be null, tells of curves that are arcs.
Err getTopBottomEdgeUvs(RuledSurf::RuledSurfGeomType type, Surface const* surface, GCurve const* const curves[2],
                        double const points[2][3], TessEpsCntrl const& tol, Arr<UV> uvs[2], bool isArc[2]);

// The same for one curve of a surface that is no simpler than a ruled one: as many points as the curve needs, at least two.
Err getRuledSurfCurveUvs(int side, GCurve const* curve, TessEpsCntrl const& tol, Arr<UV>* uvs, bool* isArc);
