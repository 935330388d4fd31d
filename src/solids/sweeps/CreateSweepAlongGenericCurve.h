// Curved pieces of swept solids.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "basalt/system/ElementId.h"
#include "pictor/curves/Tolerances.h"
#include "solids/sweeps/SweepSegmentFaces.h"

class CreateSweptSolidOptions;
class CurveLoop;
class GCurve;
class Geometry;
class SweepValidator;
class Surface;
class Transport;

// Sweeps the loops, which stand in the frame, along the curve and cuts the result with the mitre surfaces, which may be null.
//
// params: the range of the curve that the mitres reach. openEnds: null, or whether the path starts and whether it ends with
// this curve. noUserMiters: the surfaces were made for this sweep. ERR_SINGULAR: the piece would cut itself.
Err createSweepAlongGenericCurve(OwnerArr<CurveLoop>* profileLoops, Frame const* frame, Transport const* transport,
                                 GCurve const* pathCurve, double const* params, Surface* startMiterSurf,
                                 Surface* endMiterSurf, SweepValidator* validator, SweepSegmentFaces* pSegFaces,
                                 Geometry* geom, ElementId gStyleId, ElementId materialId, bool noUserMiters,
                                 bool const* openEnds, CreateSweptSolidOptions const* options);

// Whether the surface's normal looks along the curve where the curve, at a raw parameter, meets it. pSameDir may be null.
Err compareSurfCrvOrientation(Surface const* surface, GCurve const* curve, double param, TessEpsCntrl const* tol,
                              bool* pSameDir);
