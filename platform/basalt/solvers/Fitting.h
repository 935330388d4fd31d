// Lines, planes and main directions of sets of points.
#pragma once

#include "basalt/Codes.h"
#include "basalt/containers/Arr.h"
#include "basalt/containers/VecAccessor.h"
#include "basalt/geometry/AffineSpan.h"
#include "basalt/geometry/UV.h"
#include "basalt/geometry/XYZ.h"

// The main directions of points first..last as the rows of m, unit and right-handed: row `sortOrder` (0 to 2) has the
// least spread, the next row (0 after 2) the greatest. The centroid may be null.
Err computeEigenMatrixForLeastSquaresFit(VecAccessorByValue<XYZ> const& pnts, int first, int last, int sortOrder, bool,
                                         double centroid[3], double m[3][3]);

// A line through the centroid; unit direction, its first component that isn't zero positive. ERR_SINGULAR: all points
// coincide.
Err findLeastSquaresLineOfPoints(Arr<double[3]> const& pnts, double p[3], double dir[3]);

// The point, line, plane or space of the lowest dimension from which no point is farther than tol. *maxDist is the
// distance of the farthest.
Err findAffineSpanOfPoints(VecAccessorByValue<XYZ> const& pnts, double tol, AffineSpan* span, double* maxDist);

// Whether one parameter stays within tol of a constant *value: *which is 0 for u, 1 for v. Points that keep within tol in
// both directions are *degenerate and count as constant where they vary less.
bool uvPntSequenceIsIsoparametric(VecAccessorByValue<UV> const& pnts, int* which, double* value, bool* degenerate,
                                  double tol);

// Shortest and longest image of a unit vector of the parameter plane under a first fundamental form.
// ERR_BAD_ARGUMENTS when the form is negative in some direction.
Err getMinMaxSurfScaleAtPoint(double const firstForm[2][2], double* smallest, double* largest);
