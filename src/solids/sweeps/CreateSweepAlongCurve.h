// The piece of a swept solid that belongs to one path curve, with the mitres at its joints.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "basalt/system/ElementId.h"
#include "solids/sweeps/SweepSegmentFaces.h"

class CreateSweptSolidOptions;
class CurveLoop;
class GCurve;
class Geometry;
class SweepValidator;
class Surface;
class Transport;

// Adds the piece along pathSeg, between the neighbours of the path, which may be null at its ends.
//
// The loops stand at the start of pathSeg, in the plane of x and z of the frame, and reach as far as profileRadius from its
// origin. The mitre surfaces are the caller's or null; both flags, which may be null, tell whether a mitre made here is exact,
// and aren't to be had without curved mitres. ERR_SINGULAR: the piece would cut itself.
Err createSweepAlongCurve(OwnerArr<CurveLoop>* profileLoops, double profileRadius, Frame const* frame,
                          GCurve const* prevSeg, GCurve const* pathSeg, GCurve const* nextSeg,
                          Transport const* prevTransport, Transport const* transport, Transport const* nextTransport,
                          SweepValidator* validator, bool isFirstSeg, bool isLastSeg, SweepSegmentFaces* pSegFaces,
                          bool keepEndCapIds, Geometry* geom, ElementId gStyleId, ElementId materialId,
                          Surface* pStartMiterSurf, Surface* pEndMiterSurf, bool allowCurvedMiterSurfs,
                          bool* pStartMiterSurfIsAccurate, bool* pEndMiterSurfIsAccurate,
                          CreateSweptSolidOptions const* options);

// For both joints of pathSeg the unit normal of the plane in which the path turns, and how far the profile reaches to the
// inner side of the turn (radius1) and to the outer one (radius2): defaultRadius where the path doesn't turn.
Err getRadii(OwnerArr<CurveLoop>* profileLoops, double defaultRadius, Frame const* frame, GCurve const* prevSeg,
             GCurve const* pathSeg, GCurve const* nextSeg, Transport const* prevTransport, Transport const* transport,
             Transport const* nextTransport, SweepValidator* validator, double* startRadius1, double* startRadius2,
             double* startNormVec, double* endRadius1, double* endRadius2, double* endNormVec);
