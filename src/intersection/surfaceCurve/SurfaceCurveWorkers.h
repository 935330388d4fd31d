// The intersections of single kinds of surfaces and curves, behind intersectSurfWithCurve.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "curves/crossings/IntersectCurves.h"

class ConeSurf;
class CylSurf;
class GArc;
class GCurve;
class GCylindricalHelix;
class GEllipse;
class GLine;
class Outline;
class Plane;
class RuledSurf;
class Surface;
class SurfRev;
struct CurveStations;

// At most one point.
CompareSetResult intersectPlaneWithLine(Plane const* plane, GLine const* line, bool bounded, bool normalized,
                                        double* uv = nullptr, double* param = nullptr, double* pnt = nullptr);
CompareSetResult intPlaneWithConic(Plane const* plane, GCurve const* arcOrEllipse, bool bounded, bool normalized,
                                   Arr<double[2]>* uvs, Arr<double>* params, Arr<double[3]>* pnts);

CompareSetResult intCylSurfWithLine(CylSurf const* cyl, GLine const* line, bool bounded, bool normalized,
                                    Arr<double[2]>* uvs, Arr<double>* params, Arr<double[3]>* pnts);
// In the order of the lines or the ellipse in which the arc's plane cuts the cylinder.
CompareSetResult intCylSurfWithCircle(CylSurf const* cyl, GArc const* arc, bool bounded, bool normalized,
                                      Arr<double[2]>* uvs, Arr<double>* params, Arr<double[3]>* pnts,
                                      Err* err = nullptr);
CompareSetResult intCylSurfWithEllipse(CylSurf const* cyl, GEllipse const* ellipse, bool bounded, bool normalized,
                                       Arr<double[2]>* uvs, Arr<double>* params, Arr<double[3]>* pnts);
CompareSetResult intCylSurfWithCylindricalHelix(CylSurf const* cyl, GCylindricalHelix const* helix, bool bounded,
                                                bool normalized, Arr<double[2]>* uvs, Arr<double>* params,
                                                Arr<double[3]>* pnts, Err* err = nullptr);

// Only points on one nappe count: that of the envelope, else v >= 0.
CompareSetResult intConeSurfWithLine(ConeSurf const* cone, GLine const* line, bool bounded, bool normalized,
                                     Arr<double[2]>* uvs, Arr<double>* params, Arr<double[3]>* pnts,
                                     Err* err = nullptr);

// Lines and arcs as profiles count beyond their ends, but only on their own side of the axis.
CompareSetResult intSurfRevWithLine(SurfRev const* surf, GLine const* line, bool bounded, bool normalized,
                                    Arr<double[2]>* uvs, Arr<double>* params, Arr<double[3]>* pnts, Err* err = nullptr);

// Holds the surface along its profiles up to their natural ends, which only splines, arcs and ellipses have.
Err computeBBoxOfExtendedRuledSurf(RuledSurf const* surf, Outline* box);

// Any surface with any curve but a line. A bounded curve of which only a stretch lies on the surface gives CSR_FAILURE with
// ERR_ON_BOUNDARY. stations: the curve's own, with its span, from callers that keep them.
CompareSetResult intersectSurfWithCurveGeneric(Surface const* surface, GCurve const* curve, bool bounded,
                                               bool normalized, Arr<double[2]>* uvs, Arr<double>* params,
                                               Arr<double[3]>* pnts, Err* err, CurveStations const* stations = nullptr);
