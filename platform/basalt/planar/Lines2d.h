// Directions and lines in the plane. Where a metric {{E, F}, {F, G}} is given, tolerances and angles are those in
// space.
#pragma once

#include "basalt/Codes.h"

// 1 same sense, -1 opposite, 0 not parallel or a null vector.
int vecsAreParallel2d(double const* a, double const* b, double const (*metric)[2] = nullptr);
// Counter-clockwise from a to b, in [0, TWO_PI).
double vecAngle2d(double const* a, double const* b);

enum VecBetweenType { VBT_INSIDE = 0, VBT_OUTSIDE = 1, VBT_ALONG_FIRST = 2, VBT_ALONG_SECOND = 3 };
// Where a direction lies against the sector swept counter-clockwise from `first` to `second`. Within the tolerance of
// both bounds it is along the first; equal bounds sweep the full turn.
VecBetweenType vecBetween2d(double const* first, double const* second, double const* tested, double angleTol,
                            double const (*metric)[2] = nullptr);

enum CurveIntersectionType { CIT_NONE = 0, CIT_POINT = 1, CIT_OVERLAP = 2, CIT_FAILURE = 3 };
// The segments a0 a1 and b0 b1 meet in a point when they cross or come within tol; they overlap when they are parallel
// and within tol over a stretch longer than tol. The parameters run from 0 to 1; overlap: ta0, ta1, tb0, tb1.
CurveIntersectionType boundLinesIntersect2d(double const* a0, double const* a1, double const* b0, double const* b1,
                                            double tol, double const (*metric)[2] = nullptr, double* ta = nullptr,
                                            double* tb = nullptr, double overlap[4] = nullptr);
// Never for parallel segments; the parameters are accepted, and handed out unclamped, from -relTol to 1 + relTol.
bool boundLinesIntersect2dOLD(double const* a0, double const* a1, double const* b0, double const* b1, double relTol,
                              double* ta, double* tb);
// Whole lines p + s d and q + t e. False only when they are parallel to rounding.
bool linesIntersect2d(double const* p, double const* d, double const* q, double const* e, double* out);

// t in units of dir as passed, not clamped.
void projectPointToLine2d(double const* pnt, double const* linePnt, double const* dir, double* t,
                          double* dist = nullptr);

// The line a u + b v + c = 0 against a box: 0 misses, 1 touches a corner, 2 runs inside from t0 to t1, also along an
// edge, 3 no line or no box. idx is the coordinate to run along, chosen by the line alone so that it is the same for
// every box.
int lineOverlapsBoxIn2D(double a, double b, double c, double const box[2][2], int& idx, double& t0, double& t1);

// Where the line origin + s dir crosses the circle or the ellipse about (0, 0): how often, ascending. A tangent within
// tol touches once.
int circXLine2d(double r, double const* origin, double const* dir, double tol, double s[2]);
int ellipseXLine2d(double rx, double ry, double const* origin, double const* dir, double s[2], double tol = DOUBLE_EPS);
