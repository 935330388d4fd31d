// Arcs from points and tangents.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class CylSurf;
class GArc;
class GLine;

GArc* create3PntArc(double const* start, double const* end, double const* onArc);  // the caller's; null: no such arc
// Through the middle point when there is one, else clockwise about the normal, by default the z axis. Angles count from
// xVec, by default the x axis if it is orthogonal to the normal.
Owner<GArc> createArcBetweenPoints(double const* centre, double const* start, double const* end,
                                   double const* middle = nullptr, double const* normal = nullptr,
                                   double const* xVec = nullptr);
// The fillet of corner b; the flags tell whether a tangent point lies on its segment.
Owner<GArc> createArcTangent2Lines(XYZ const& a, XYZ const& b, XYZ const& c, double radius, XYZ* tangentAB = nullptr,
                                   bool* insideAB = nullptr, XYZ* tangentBC = nullptr, bool* insideBC = nullptr);
void setCircleForCylSurf(GArc* arc, CylSurf const& surf, double angle1, double angle2, double height);
int lineXlineLoc(GLine const* a, GLine const* b, double* ta, double* tb, double* dist = nullptr,
                 double* midpoint = nullptr);  // 0 found, 1 degenerate, 2 parallel
