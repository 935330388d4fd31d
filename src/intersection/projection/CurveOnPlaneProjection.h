// The projection of arcs, ellipses, helices and splines onto planes.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class GCurve;
class Plane;
class TessEpsCntrl;

// projDir null: along the plane's normal. A range replaces the curve's own bounds. arcOrLineOnly: an image that is an
// ellipse gives ERR_NOT_APPLICABLE. One of projCurve and isArc at least is given. The image runs as the curve does, point
// for point at equal normalised parameters unless it is a line. ERR_SINGULAR: the image is a point, covers itself or
// doesn't exist.
Err projectArcOrEllipseToPlane(GCurve const* curve, double const* bounds, Plane const* plane, TessEpsCntrl const* tol,
                               double const* projDir, bool arcOrLineOnly, Owner<GCurve>* projCurve, bool* isArc);
Err projectCylindricalHelixToPlane(GCurve const* curve, double const* bounds, Plane const* plane,
                                   TessEpsCntrl const* tol, double const* projDir, bool arcOrLineOnly,
                                   Owner<GCurve>* projCurve, bool* isArc);

// The parallel projection onto a plane as a map of space. ERR_SINGULAR for a direction that lies in the plane.
Err getProjectionOntoPlane(double const* origin, double const* normal, double const* dir, Trf* projection);
// A line or spline under such a map, over a range of its parameter or whole. A spline that comes out straight becomes a
// line, any other keeps its kind and its parameter, even where all of it falls on one point. Null: a line that does, or a
// curve of another kind.
Owner<GCurve> projectLineOrSpline(GCurve const& curve, double const* range, Trf const& projection);

// For debugging. Without bounds an unbounded curve is drawn whole.
void dbgDrawArcOrEllipse(GCurve const* curve, double const* bounds);
