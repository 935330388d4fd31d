// The projection of curves onto lines and planes.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CurveLoop;
class GCurve;
class GEdge;
class GLine;
class Plane;
class TessEpsCntrl;

// The range of line parameters that a curve projects onto, and the curve's parameters there; one output at least.
Err projectCurveOnLine(GCurve const* curve, GLine const* line, double* tMin, double* tMax, double* atMin = nullptr,
                       double* atMax = nullptr);
// For a curve or an edge: one of the two is null. range replaces the curve's own bounds when given.
Err projectGenericCurveOrEdgeOnLine(GCurve const* curve, double const* range, GEdge const* edge, GLine const* line,
                                    TessEpsCntrl const& tols, double* tMin, double* tMax, double* atMin = nullptr,
                                    double* atMax = nullptr);
// From the lowest to the highest projection of the loop; left unbound on failure.
Err boundLineByCurveProjections(CurveLoop const* loop, GLine* line);

// Null: no projection; arcsOnly: none but circular images of arcs and ellipses.
Owner<GCurve> projectCurveOnToPlane(GCurve const* curve, Plane const& plane, bool arcsOnly);
Owner<GCurve> projectCurveOnToPlane(GCurve const* curve, double const* origin, double const* normal, bool arcsOnly);
Owner<GCurve> findShadowOfPlanarCurve(GCurve const* curve, Plane const& plane);
Err intersect2Planes(Plane const& plane1, Plane const& plane2, GLine* line);
Err intersect2Planes(double const* origin1, double const* normal1, double const* origin2, double const* normal2,
                     GLine* line);
