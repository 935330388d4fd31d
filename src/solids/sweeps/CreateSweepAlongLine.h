// Straight pieces of swept solids.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "basalt/system/ElementId.h"
#include "solids/sweeps/SweepSegmentFaces.h"

class CurveLoop;
class FaceHist;
class GCurve;
class Geometry;
class SweepValidator;
class Surface;

// Extrudes the loops, which stand in the frame, along the line from one mitre surface to the other. noUserMiters: both were
// made for this sweep. ERR_SINGULAR: they meet within the profile.
Err createSweepAlongLine(OwnerArr<CurveLoop>* profileLoops, Frame const* frame, GCurve const* line,
                         FaceHist const* startFaceHist, FaceHist const* endFaceHist, Surface* startMiterSurf,
                         Surface* endMiterSurf, SweepSegmentFaces* pSegFaces, SweepValidator* validator, Geometry* geom,
                         ElementId gStyleId, ElementId materialId, bool noUserMiters);
