// How far boxes, curves and edge loops reach: in a plane's frame, along a line, after a transform.
#pragma once

#include "basalt/Codes.h"

class EdgeLoop;
class GCurve;
class Plane;
class TessEpsCntrl;
class Trf;

// Boxes are the lowest and the highest corner. In a plane's frame the coordinates are distances from its origin along
// x, y and the normal.

// The longest diagonal of a box, seen along the plane's normal. 0 on bad input.
double maxDiagonalLengthOfBBoxProjection(Plane const* plane, double const (*box)[3], Err* err = nullptr);

// The extents of a loop in the oblique frame whose second axis is the second one given, turned by the angle towards minus
// the first. The axes given are orthogonal, the angle is below a right one.
Err mockFindEdgeLoopAngledEnvelope(EdgeLoop const* loop, double const (*axes)[3], double angle,
                                   TessEpsCntrl const& tols, double (*ranges)[2], double const* origin = nullptr);

// The box of a bound curve in the plane's frame, or in the world's without a plane. The parameters are those of the curve
// at each face of the box; they are written only when the plane's axes aren't the world's.
Err mockProjectCurveOnCoordinateSystem(GCurve const* curve, Plane const* plane, double (*box)[3],
                                       double (*params)[3] = nullptr);
// The same for the stretch between two raw parameters.
Err mockProjectCurveSegmentOnCoordinateSystem(GCurve const* curve, double t0, double t1, Plane const* plane,
                                              double (*box)[3], double (*params)[3] = nullptr);

// The parameters of the line, in units of dir, that the box covers.
Err projectBoxToLine2d(double const (*box)[2], double const* pnt, double const* dir, double* range);

// The box around the transformed box.
Err transformBBox(Trf const* trf, double* minCorner, double* maxCorner);
