// What several crossings found near each other amount to: one point, two, or the place where curves touch.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class GCurve;
class TessEpsCntrl;

// Adds n points at equal steps of the normalised parameter, between the natural ends of an unbound curve.
Err tessellateCurveAtEqualParams(GCurve const* curve, int n, Arr<double[3]>* points);

// Entry k of the arrays is one intersection; either array of parameters may be null. *verdict: 0 the points i and j are
// distinct, 1 they are close but apart along a curve, 2 they are one.
Err intersectionPointsAreDuplicates(GCurve const* c1, GCurve const* c2, Arr<double[3]> const* points,
                                    Arr<double> const* params1, Arr<double> const* params2, bool normalized1,
                                    bool normalized2, int i, int j, int* verdict, TessEpsCntrl const* tol);

// Whether the points i and j = i + 1 are two sides of one place where the curves touch. The merged outputs may be null.
// ERR_FAILURE for duplicates.
Err intersectionIsANearTangency(GCurve const* c1, GCurve const* c2, Arr<double[3]> const* points,
                                Arr<double> const* params1, Arr<double> const* params2, bool normalized1,
                                bool normalized2, int i, int j, bool* isNearTangency, double* mergedPoint,
                                double* mergedParam1, double* mergedParam2, TessEpsCntrl const* tol);

// Whether the curves run within the tolerance of each other all the way between two places at which they meet, each a raw
// parameter on either curve.
bool curvesStayTogether(GCurve const& c1, GCurve const& c2, double const from[2], double const to[2], double tol);
