// The intersection of two curves of any kinds.
#pragma once

#include "basalt/Containers.h"
#include "curves/CompareSetResult.h"

class GCurve;

// Tessellations at equal steps of the normalised parameter, kept by the caller over many calls on one thread.
using CurvePointsMap = crs::Map<GCurve const*, Arr<double[3]>>;

struct IntersectCurvesOptionsForDividedSurfaces {
  bool useCoarseTolerance = false;  // curves that pass within the vertex tolerance meet, whatever their kinds
};

// Output arrays may be null; entry i of each belongs to one intersection. They are filled for CSR_POINTS, and for segments
// of one line that touch end to end. Within bounds: only crossings inside that curve count. Else it goes on beyond its
// ends: lines and helices endlessly, what closes all around, other curves by a tenth of a foot. Parameters are raw unless
// asked for normalised. Parallel lines are disjoint unless findLineOverlaps asks how they overlap. dontCacheCurve1: the
// first curve won't outlive the map.
CompareSetResult intersectCurves(GCurve const* curve1, GCurve const* curve2, bool withinBounds1, bool withinBounds2,
                                 bool normalized1, bool normalized2, Arr<double>* params1, Arr<double>* params2,
                                 Arr<double[3]>* points, bool findLineOverlaps = false,
                                 CurvePointsMap* pMapForPoints = nullptr, bool reserved = false,
                                 bool dontCacheCurve1 = false,
                                 IntersectCurvesOptionsForDividedSurfaces const* options = nullptr);

struct IntersectCurvesNearPntOptions {
  bool preferWithinBounds = false;  // prefer crossings inside both curves' bounds
  bool extendAtEnds = false;        // without a crossing, look just beyond the ends of two bound splines
  double maxExtension = -1.0;       // from an end to where the end tangents meet; up to the vertex tolerance: no limit
};

// The crossing nearest to a point; parameters raw. False: none.
bool intersectCurvesNearPnt(GCurve const* curve1, GCurve const* curve2, double const* pnt, double* nearestPnt,
                            double* param1, double* param2, bool withinBounds1, bool withinBounds2,
                            IntersectCurvesNearPntOptions const* options = nullptr);
