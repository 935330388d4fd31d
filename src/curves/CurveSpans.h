// Planarity of curves and their distance from points, lines and planes.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class GCurve;
class Plane;

Err curveLiesInPlane(GCurve const* curve, Plane const& plane, bool* lies, double* maxDist = nullptr);
Err curveWithSpanLiesInPlane(GCurve const* curve, AffineSpan const& span, Plane const& plane, bool* lies,
                             double* maxDist = nullptr);
// Upper estimates of the greatest distance of the curve's points from the other span.
Err estimateDistOfCrvWithSpanToOtherSpan(GCurve const* curve, AffineSpan const& span, AffineSpan const& other,
                                         double* dist);
Err estimateDistOfCrvWithSpanToOtherSpanStrata(GCurve const* curve, AffineSpan const& span, AffineSpan const& other,
                                               Arr<double>* dists);
Err curvesAreCoplanar(GCurve const* c1, GCurve const* c2, bool* coplanar, bool* collinear = nullptr,
                      Plane* plane = nullptr, double* maxDist = nullptr);
Err determineSamplingStepForPolyline(Arr<double[3]> const& points, double tol, double* step);
Err approximateAverageDistanceBetweenCurves(GCurve const* c1, GCurve const* c2, double const* p1, double const* p2,
                                            double& average);
