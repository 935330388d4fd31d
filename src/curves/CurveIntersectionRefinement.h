// Newton refinement of a crossing, and the merging of near-tangent and repeated ones.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class GCurve;
class TessEpsCntrl;

// t1 and t2 carry the raw start in and the refined raw parameters out; projDir (unit) null: chosen by the solver.
Err refineProjectedCurveIntersection(GCurve const* curve1, GCurve const* curve2, double const* projDir, double* t1,
                                     double* t2, TessEpsCntrl const* tol = nullptr, double* point = nullptr,
                                     double* dist = nullptr);

Err tessellateCurveAtEqualParams(GCurve const* curve, int n, Arr<double[3]>* points);

// verdict: 0 distinct, 1 close but apart along a curve, 2 one intersection.
Err intersectionPointsAreDuplicates(GCurve const* c1, GCurve const* c2, Arr<double[3]> const* points,
                                    Arr<double> const* params1, Arr<double> const* params2, bool normalized1,
                                    bool normalized2, int i, int j, int* verdict, TessEpsCntrl const* tol);
Err intersectionIsANearTangency(GCurve const* c1, GCurve const* c2, Arr<double[3]> const* points,
                                Arr<double> const* params1, Arr<double> const* params2, bool normalized1,
                                bool normalized2, int i, int j, bool* isNearTangency, double* mergedPoint,
                                double* mergedParam1, double* mergedParam2, TessEpsCntrl const* tol);
