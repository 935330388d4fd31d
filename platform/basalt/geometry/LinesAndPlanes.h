// Distances and projections between points, lines, planes and boxes. Directions and normals may have any length.
#pragma once

#include "basalt/Codes.h"

double linePntDist(double const* pnt, double const* linePnt, double const* dir);
void projectOnLine(double const* pnt, double const* linePnt, double const* dir, double* foot);

// Never negative.
double planePntDist(double const* pnt, double const* origin, double const* normal);
void projectOnPlane(double const* pnt, double const* origin, double const* normal, double* foot);
// 0 for planes that cross.
double planePlaneDist(double const* o1, double const* n1, double const* o2, double const* n2);
// A point on the plane counts to either side.
bool pntsOnSameSideOfPlane(double const* p, double const* q, double const* origin, double const* normal);
// Unit, right-handed about p0, p1, p2. ERR_SINGULAR when a height is below 1e-9.
Err computeNormalToTriangle(double const* p0, double const* p1, double const* p2, double* normal);

// Where the line runs inside the box widened by tol, in units of dir: the higher parameter comes first.
bool lineIntersectBox(double const* origin, double const* dir, double tol, double const* lo, double const* hi,
                      double* tHigh, double* tLow = nullptr);
// 1 wholly on the normal's side, -1 wholly behind, 0 cut.
int bboxPositionWithRespectToPlane(double const* lo, double const* hi, double const* point, double const* normal);
