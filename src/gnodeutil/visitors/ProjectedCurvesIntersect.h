// Where curves cross as seen along a direction.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "curves/CompareSetResult.h"

class GCurve;
class Plane;

// The curves are projected onto the plane; the second one has a band of the given half width around it there. Entry i of
// each output belongs to one crossing. Parameters are those of the curves themselves; on the first curve they lie by the
// half width beyond the place where it enters or leaves the band. Fails also when the first curve runs along the normal of
// the plane there, or ends too early.
Err projectedCurvesIntersect(GCurve const* curve1, GCurve const* curve2, bool withinBounds1, bool withinBounds2,
                             Plane const& plane, CompareSetResult* result, bool normalized1, bool normalized2,
                             Arr<double>* params1, Arr<double>* params2, Arr<double[3]>* points, double bandHalfWidth);

// The border of the band around a curve in the plane. None when the width is 0, or for other curves than lines, arcs and
// ellipses.
void buildCurveOffsetBand(GCurve const* curve, OwnerArr<GCurve>& band, Plane const& plane, double halfWidth);

// intersectCurves, but ends that touch the other curve count too. The points are required.
CompareSetResult intersectCurvesWithEndTouches(GCurve const* curve1, GCurve const* curve2, bool withinBounds1,
                                               bool withinBounds2, bool normalized1, bool normalized2,
                                               Arr<double>* params1, Arr<double>* params2, Arr<double[3]>* points);

// The straight line between its projected ends stands in for a curve that has no projection. Null: there is none either.
Owner<GCurve> projectCurveOntoPlaneOrChord(GCurve const* curve, Plane const& plane);
