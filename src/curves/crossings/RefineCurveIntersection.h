// The last step of every intersection that starts from an approximation.
#pragma once

#include "basalt/Codes.h"

class GCurve;
class TessEpsCntrl;

// Moves two raw parameters that are near an intersection until the curves meet there, seen along the unit vector projDir or,
// without it, in a plane that suits both. ERR_FAILURE when they don't meet within the vertex tolerance; the parameters may
// have moved all the same. `point` lies on the first curve; `dist` is what remains between the curves.
Err refineProjectedCurveIntersection(GCurve const* curve1, GCurve const* curve2, double const* projDir, double* t1,
                                     double* t2, TessEpsCntrl const* tol = nullptr, double* point = nullptr,
                                     double* dist = nullptr);

// Whether two curves run in one direction, or in opposite ones, to a tenth of a degree.
bool curvesAreTangentAt(GCurve const& curve1, GCurve const& curve2, double t1, double t2,
                        double (*tangents)[3] = nullptr);
