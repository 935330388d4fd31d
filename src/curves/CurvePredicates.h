// Removal of overlaps, extents and small tests on curves.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CurveLoop;
class Envelope;
class GCurve;
class TessEpsCntrl;

// True: they overlapped, and pieces holds the caller's new curves that are left.
bool removeCurveOverlaps(GCurve const* c1, GCurve const* c2, double tol, Arr<GCurve*>* pieces);
Err computeCurveLoopExtents(CurveLoop const* loop, double const* origin, double const* dir1, TessEpsCntrl const& tols,
                            double* below1, double* above1, double const* dir2 = nullptr, double* below2 = nullptr,
                            double* above2 = nullptr, double* radius = nullptr);
Err getXyPolyApproxAndBBox(GCurve const* curve, Arr<double[2]>* polygon, Envelope* box);
bool pointProjectsWithinCurve(GCurve const* curve, double const* pnt);
bool isPntToLeftOfCurve(double const* pnt, GCurve const* curve, double const* normal);
bool isNonEditableGCurve(GCurve const* curve, bool flag);
bool doPolygonsIntersect(Arr<double[2]> const& a, Arr<double[2]> const& b);
void ShiftCurveToHeihghtOfOther(GCurve* curve, GCurve const* other, double const* dir = nullptr);
