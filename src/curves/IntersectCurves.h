// The intersection of two curves of any kinds.
#pragma once

#include "basalt/Containers.h"
#include "curves/CompareSetResult.h"

class GCurve;

// Tessellations at equal steps of the normalised parameter, kept by the caller over many calls.
using CurvePointsMap = crs::Map<GCurve const*, Arr<double[3]>>;

struct IntersectCurvesOptionsForDividedSurfaces {
  bool useCoarseTolerance = false;  // the default vertex tolerance in place of the workers' own
};

// Output arrays may be null; entry i of each belongs to one intersection. Within bounds: only crossings inside that
// curve count, else it goes on beyond its ends. Parameters are raw unless asked for normalised.
CompareSetResult intersectCurves(GCurve const* curve1, GCurve const* curve2, bool withinBounds1, bool withinBounds2,
                                 bool normalized1, bool normalized2, Arr<double>* params1, Arr<double>* params2,
                                 Arr<double[3]>* points, bool findLineOverlaps = false,
                                 CurvePointsMap* pMapForPoints = nullptr, bool reserved = false,
                                 bool dontCacheCurve1 = false,
                                 IntersectCurvesOptionsForDividedSurfaces const* options = nullptr);

struct IntersectCurvesNearPntOptions {
  bool preferWithinBounds = false;  // prefer crossings inside both curves' bounds
  bool extendAtEnds = false;        // without a crossing, look just beyond the ends of two bound splines
  double maxExtension = -1.0;       // farthest extension; up to the vertex tolerance: no limit
};

// The crossing nearest to a point; parameters raw. False: none.
bool intersectCurvesNearPnt(GCurve const* curve1, GCurve const* curve2, double const* pnt, double* nearestPnt,
                            double* param1, double* param2, bool withinBounds1, bool withinBounds2,
                            IntersectCurvesNearPntOptions const* options = nullptr);
