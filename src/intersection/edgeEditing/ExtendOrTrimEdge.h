// An edge's end moved onto a surface.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Edge;
class GCurve;
class Geometry;
class Surface;
struct EdgePnt;

// How the edge has to cross the surface.
enum ProjEdgeDirFlag : int { PED_ANY = 0, PED_AGAINST_NORMAL = 1, PED_WITH_NORMAL = 2 };

// Finds where the edge, straight on beyond its end, meets the surface. Changes nothing; outputs may be null and are
// written on success and with ERR_FALLBACK_HIT, the best of several doubtful places.
//   moveStart          the start of the edge moves, else its end; below, the curve runs towards the end that moves
//   forbidBeyondEnd    the side on which meetings count as beyond: after the curve's end, else before its start
//   useEnvelope        the target's set envelope may decide between places
//   tightFitTol        for the curve of the edge
//   nearestToEnd       the place nearest to the end, else the first along the curve
// isBeyond tells whether the place found is on the forbidden side.
Err extendOrTrimEdgeToSurface(Geometry const* geom, Edge const* edge, Surface const* target, bool moveStart,
                              bool forbidBeyondEnd, ProjEdgeDirFlag direction, bool useEnvelope, EdgePnt* pnt,
                              double* surfUV, double* dir, bool* isBeyond, bool tightFitTol, bool nearestToEnd);

// Where a bounded curve meets the target beyond its end. Its tangent leads there, or where that passes a free-form target by, the
// curve itself.
Err extendRayToTargetSurf(GCurve const* curve, bool atStart, bool normalized, Surface const* target,
                          Arr<double[2]>* surfUVs, Arr<double>* curveParams, Arr<double[3]>* pnts);
