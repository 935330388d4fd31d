// Planarity of curves and their distance from points, lines and planes.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class GCurve;
class Plane;

// Within the vertex tolerance. maxDist is an upper estimate of how far the curve strays, 0 unless it lies in the plane.
Err curveLiesInPlane(GCurve const* curve, Plane const& plane, bool* lies, double* maxDist = nullptr);
Err curveWithSpanLiesInPlane(GCurve const* curve, AffineSpan const& span, Plane const& plane, bool* lies,
                             double* maxDist = nullptr);

// collinear: both lie on one line or point, and the plane stays as it is.
Err curvesAreCoplanar(GCurve const* c1, GCurve const* c2, bool* coplanar, bool* collinear = nullptr,
                      Plane* plane = nullptr, double* maxDist = nullptr);

// Upper estimates of the greatest distance of the curve's points from another span, by what defines the curve; `span` is
// the curve's own, at most a plane. Strata: from the other span, then from what contains it, up to all of space.
Err estimateDistOfCrvWithSpanToOtherSpan(GCurve const* curve, AffineSpan const& span, AffineSpan const& other,
                                         double* dist);
Err estimateDistOfCrvWithSpanToOtherSpanStrata(GCurve const* curve, AffineSpan const& span, AffineSpan const& other,
                                               Arr<double>* dists);
