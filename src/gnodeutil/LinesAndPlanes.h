// Lines in the plane as equations, lines in space, and planes: small questions about them.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/geometry/XYZ.h"

class Plane;

// The coefficients of a u + b v + c = 0 for the line through `pnt` along `dir`. They stay as they are for a null direction.
Err getParametricEquationForLine(double const pnt[2], double const dir[2], double& a, double& b, double& c);

// A point of the line a u + b v + c = 0 and its direction, (0, 1) or with u = 1. They stay as they are when a and b are 0.
Err parametric2dLineToVec(double a, double b, double c, double* pnt, double* dir);

// The point of the line a u + b v + c = 0 whose coordinate `index` has the given value. Where the line doesn't determine the
// other coordinate, that one becomes 0 and the call fails.
Err getUvForPntOnALine(int index, double value, double a, double b, double c, double uv[2]);

// Whether two rays, each from its point along its direction, cross; the crossing of their lines is set unless they are
// parallel. A crossing at the start of either ray counts.
bool raysIntersect2d(double const* p1, double const* d1, double const* p2, double const* d2, double* crossing);

// The distance of two infinite lines. The parameters of the closest points, in units of the directions, stay as they are
// for parallel lines.
double lineLineMinDist(double const* p1, double const* d1, double const* p2, double const* d2,
                       bool* areParallel = nullptr, double* t1 = nullptr, double* t2 = nullptr);

// Components of a vector along e1 and e2, and on request along their cross product, which isn't made unit.
Err findVecComponents3(double const* v, double const* e1, double const* e2, double* c1, double* c2,
                       double* c3 = nullptr);

// Same axes, same normal, same origin.
bool arePlanesEqual(Plane const* a, Plane const* b);

// The plane that fits the points best, and how far the farthest of them is from it.
Err mock_computeBestFitPlane(Arr<XYZ> const& pnts, Plane* plane, double* largestDeviation = nullptr);
