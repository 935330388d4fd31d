// The intersection of a surface with a curve.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "curves/crossings/IntersectCurves.h"

class GCurve;
class Surface;

// Output arrays may be null; entry i of each belongs to one intersection, in the order found. bounded: only within the
// curve's bounds; normalized: normalised curve parameters. The last two are stores that callers may keep over many calls;
// no surface needs them.
CompareSetResult intersectSurfWithCurve(Surface const* surface, GCurve const* curve, bool bounded, bool normalized,
                                        Arr<double[2]>* uvs, Arr<double>* params, Arr<double[3]>* pnts,
                                        Err* err = nullptr, CurvePointsMap* pMapForPoints = nullptr,
                                        Owner<GCurve>* profile = nullptr);
Err intersectSurfWithCurveNearEnd(Surface const* surface, GCurve const* curve, int end, double* param, double* pnt,
                                  bool bounded);
