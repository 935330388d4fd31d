// Mitre curves between any two path curves of one plane.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "pictor/curves/Tolerances.h"

class GCurve;

// Approximates the mitre curve by a spline. The arguments are those of getMiterCurve; pTol isn't read. Both path parameters
// tell how far the mitre reaches past the ends of the path curves. ERR_SINGULAR: it reaches a centre of curvature.
Err getMiterCurveGeneric(GCurve const* pPrevPath, GCurve const* pPath, double radius1, double radius2,
                         double const* normVec, TessEpsCntrl const* pTol, Owner<GCurve>* pMiterCurve,
                         double* pMiterParam, double* pPrevPathParam, double* pPathParam);
