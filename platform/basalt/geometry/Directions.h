// Comparisons of directions, angles and components.
#pragma once

#include "basalt/Codes.h"
#include "basalt/geometry/XYZ.h"

// Sines and cosines up to which directions count as parallel or at right angles. EXACT is rounding alone; TOLERANT lies
// above the noise of single-precision input and refined tangents: over 50 feet such a tilt moves an end by a vertex
// tolerance.
constexpr double EXACT_DIRECTION_TOL = 1e-9;
constexpr double DIRECTION_TOL = 1e-6;

// 1 same sense, -1 opposite, 0 not parallel or a null vector. *exact: also parallel to rounding.
int vecsAreParallel(double const* a, double const* b, bool* exact = nullptr);
int vecsAreParallelExact(double const* a, double const* b);
// To a tenth of a degree.
int vecsAreParallelApprox(double const* a, double const* b);
// True when one is null: a vanishing derivative at a pole is orthogonal to everything.
bool vecsAreOrthogonal(double const* a, double const* b);
bool vecsAreOrthogonalExact(double const* a, double const* b);
bool vecsAreDependent(double const* a, double const* b);

// Fails when an input is null or both are parallel to rounding, whatever their lengths.
Err vecCrossUnit(double const* a, double const* b, double* out);

// Without axis from 0 to PI; with it counter-clockwise from a to b about it, both projected across it, in [0, TWO_PI).
// 0 when a vector is null.
double vecAngle(double const* a, double const* b, double const* axis = nullptr);

// The parts of v along and across a direction of any length; a null direction leaves all of it across.
void vecDecompose(double const* v, double const* dir, double* along, double* across = nullptr,
                  double* signedLength = nullptr);
// v = c[0] a + c[1] b, by least squares when v leaves their plane. ERR_SINGULAR when a and b are dependent.
Err findVecComponents2(double const* v, double const* a, double const* b, double c[2]);
Err findVecComponents2(double const* v, double const* a, double const* b, double* ca, double* cb);

// A unit vector orthogonal to v, always the same one: stored planes stand on it, so it must never change.
XYZ getOrientedOrthoVecFrom(double const* v);
void getOrientedOrthoVecFrom(double const* v, double* out);

double const* vecGetBasis(int i);
double const* vecGetZero();
void snapVecComponentsToZero(double* v, double tol);
