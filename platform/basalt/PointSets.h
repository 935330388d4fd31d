// Coincident, collinear and concyclic points.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/XYZ.h"

// Groups of two or more points closer than tol to each other, ascending; in the plane closer than 1e-9. `duplicates`
// are all but the first of each group.
Err findDuplicate2DPoints(Arr<double[2]> const& p, crs::Set<int>* duplicates, Arr<Arr<int>>* groups = nullptr);
Err findDuplicate3DPoints(Arr<XYZ> const& p, Arr<Arr<int>>* groups, double tol);

bool areUVPointsCollinear(Arr<double[2]> const& p);
// By least squares; *maxDeviation is the greatest distance from the circle. Collinear points: ERR_SINGULAR.
Err fitCircleToPoints2d(Arr<double[2]> const& p, double centre[2], double* radius, double* maxDeviation = nullptr);
