// Newton refinement of points common to surfaces and curves.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Geometry.h"

class GCurve;
class Surface;

// The parameter points carry the start in and the solution out.
Err intersectThreeSurfsLoc(Surface const* s1, Surface const* s2, Surface const* s3, double* uv1, double* uv2,
                           double* uv3, bool* rankDeficient = nullptr);
Err refineSurfIntPoint(Surface const* s1, Surface const* s2, double const* uv1, double const* uv2, double* out1,
                       double* out2, bool* coincide = nullptr, double const* dir = nullptr);
void refineSurfIntUVPair(Surface const* s1, Surface const* s2, UV& uv1, UV& uv2);
Err refineSurfCurveIntersection(Surface const* surface, GCurve const* curve, double* uv, double* t, XYZ* pnt = nullptr);
bool sameSingularPoint(Surface const* surface, double const* uv1, double const* uv2, double tol);
