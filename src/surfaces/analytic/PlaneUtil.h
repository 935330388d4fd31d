// Planes through points and lines, their transforms, and where they meet curves and boxes.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class GCurve;
class GLine;
class Plane;

Err computeBestFitPlane(Arr<double[3]> const& pnts, Plane* plane, bool orient);

// The crossing of plane and curve that is nearest to a point, or to the plane's origin; on request only where the curve
// passes at a right angle.
Err computeBestIntersection(Plane const& plane, GCurve const* curve, bool perpendicularOnly, bool bounded,
                            XYZ const* refPnt, double* dist, bool normalized, double* param);

// The plane through a bound line that is normal to a bound curve; ERR_NONE_FOUND when there is none.
Err computePlaneThruLineAndPerpToCurve(GLine const* line, GCurve const* curve, double* param, Owner<Plane>* plane);

double distPointToPlane(double const* pnt, Plane const& plane);
// The plane is the image of the world's x-y plane; the transform may mirror, but not scale.
Err getPlaneFromTrf(Trf const* trf, Plane* plane);
Err getTrfFromPlane(Plane const* plane, Trf* trf);
bool planeIntersectsBox(Plane const& plane, double const (*box)[3]);  // lowest and highest corner
