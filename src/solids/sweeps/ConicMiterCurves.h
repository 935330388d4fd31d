// Exact mitre curves where lines and arcs of one plane meet: parabolas, hyperbolas and ellipses.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class GArc;
class GCurve;
class GLine;

// Both: the profile reaches as far as radius1 to the side of normVec x path, and as far as radius2 to the other; normVec is
// normal to the plane of the curves. The result reaches a little further. pMiterParam, which may be null, receives its
// parameter at the joint. After a failure *pMiterCurve is empty.

// arcFirst: the path runs from the arc to the line.
Err getMiterCurveForLineArc(GLine const* line, GArc const* arc, double radius1, double radius2, double const* normVec,
                            bool arcFirst, Owner<GCurve>* pMiterCurve, double* pMiterParam);

Err getMiterCurveForArcArc(GArc const* prevArc, GArc const* arc, double radius1, double radius2, double const* normVec,
                           Owner<GCurve>* pMiterCurve, double* pMiterParam);

// The root that isn't negative, of c0 + c1 t + c2 t^2. ERR_BAD_ARGUMENTS: there is none, or both are.
Err findUniqueNonNegativeRoot(double const* coefs, double* root);
