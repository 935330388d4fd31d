// The whole intersection of two surfaces as curves.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class ConeSurf;
class CylSurf;
class GCurve;
class Plane;
class Surface;
class SurfRev;

// The lines, circles and ellipses in which planes, cylinders, cones and surfaces of revolution meet, and what a ruled
// surface has in common with a plane; analyticOnly concerns that alone. Envelopes don't count, except that they choose a
// cone's nappe. Any failure means that another method has to be used.
Err intersectSurfaces(Surface const* s1, Surface const* s2, OwnerArr<GCurve>* curves, bool analyticOnly);

Err intersectPlanes(Plane const* plane1, Plane const* plane2, OwnerArr<GCurve>* curves);
Err intersectCylSurfPlane(CylSurf const* cyl, Plane const* plane, OwnerArr<GCurve>* curves);
Err intersectCylSurfs(CylSurf const* cyl1, CylSurf const* cyl2, OwnerArr<GCurve>* curves);
Err intersectCylSurfSurfRev(CylSurf const* cyl, SurfRev const* surf, OwnerArr<GCurve>* curves);
Err intersectPlaneSurfRev(Plane const* plane, SurfRev const* surf, OwnerArr<GCurve>* curves);
// ERR_UNSUPPORTED for parabolas and hyperbolas, ERR_SINGULAR when the plane touches the cone at its apex alone.
Err intersectConeSurfPlane(ConeSurf const* cone, Plane const* plane, OwnerArr<GCurve>* curves);
