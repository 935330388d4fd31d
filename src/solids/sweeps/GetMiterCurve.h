// The curve in the plane of a sweep path on which the pieces along two of its curves meet.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "pictor/curves/Tolerances.h"

class GCurve;

// Makes the bounded curve whose points are equally far from both path curves, or a line where there is none such.
//
// The arguments are those of getMiterSurface. lineOnly: always a line. Each output from pAccurate on may be null:
// pPlaneNormal receives a unit normal of the path's plane, pMiterParam the curve's parameter at the joint.
Err getMiterCurve(GCurve const* pPrevPath, GCurve const* pPath, double radius1, double radius2, double const* normVec,
                  TessEpsCntrl const* pTol, bool lineOnly, Owner<GCurve>* pMiterCurve, bool* pAccurate,
                  double* pPlaneNormal, double* pMiterParam, double* pPrevPathParam, double* pPathParam);

// Makes the line of length 1 that starts at the joint and halves its corner, or stands across the path where that doesn't
// turn or ends.
Err getMiterLine(GCurve const* pPrevPath, GCurve const* pPath, double radius, TessEpsCntrl const* pTol,
                 Owner<GCurve>* pMiterCurve, double* pPlaneNormal, double* pMiterParam);
