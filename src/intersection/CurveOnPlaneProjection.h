// The projection of arcs, ellipses and helices onto planes.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class GCurve;
class Plane;
class TessEpsCntrl;

// projDir null: along the plane's normal. arcOrLineOnly: an image that is an ellipse gives ERR_NOT_APPLICABLE.
// One of projCurve and isArc at least is given.
Err projectArcOrEllipseToPlane(GCurve const* curve, double const* bounds, Plane const* plane, TessEpsCntrl const* tol,
                               double const* projDir, bool arcOrLineOnly, Owner<GCurve>* projCurve, bool* isArc);
Err projectCylindricalHelixToPlane(GCurve const* curve, double const* bounds, Plane const* plane,
                                   TessEpsCntrl const* tol, double const* projDir, bool arcOrLineOnly,
                                   Owner<GCurve>* projCurve, bool* isArc);
