// Free functions on curves.
#pragma once

#include "pictor/curves/GCurve.h"
#include "pictor/curves/PolycurveFunctions.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/splines/SplineFunctions.h"

class GArc;
class GCylindricalHelix;
class GLine;

char const* getCurveTypeStr(int curveType);  // name of a kind as `GCurve::curveType` numbers it

// The number of points, at least 2, that keep chords within tol of a curve whose second derivative stays below the bound.
// ERR_FAILURE, with the count unchanged, for a tolerance of 1e-9 or less and for numbers that aren't finite.
Err getNumTessPntsFromDeriv2Bnd(double tol, double bound, double span, int* count, bool = false);

// As many points as `GCurve::getNumTessPnts` says, at equal steps of the raw parameter between the range's ends. Either
// array may be null. ERR_FAILURE for an open curve without a range.
Err tessellateCurve(GCurve const* curve, TessellationTols const& tols, Arr<double>* params, Arr<double[3]>* pnts = 0,
                    double const range[2] = 0, bool oldRule = false);

// A bound of the raw second derivative. The tolerance and the flag change nothing.
Err getSecondDerivBoundForCurve(GCurve const* curve, double tol, bool passOn, double* bound);

// The nearest points of the two infinite lines: raw parameters, distance and the middle between them. ERR_PARALLEL for
// parallel lines: the distance is valid, s1 is 0 and s2 its foot.
Err lineXline(GLine const* line1, GLine const* line2, double* s1, double* s2, double* dist = 0, double* pnt = 0);

// Parallel: c2 = c1 + offset, point for point at equal parameters. Bounded: the bounds must agree too.
Err cylindricalHelixesAreParallel(GCylindricalHelix const* c1, GCylindricalHelix const* c2, bool* parallel,
                                  double* offset, bool bounded);

// One carrier for both, once the transform has moved the first helix, within the vertex tolerance (no set: 1e-9). The map
// leads from a parameter of the second helix to the same point of the first. Tight: within 1e-9.
bool cylindricalHelixesAreCoincident(GCylindricalHelix const* h1, GCylindricalHelix const* h2, Trf const* h1Trf,
                                     bool* mapValid, TrfParam* t2ToT1, TessEpsCntrl const* tols, bool* tight = 0);

// The helix seen along its axis, with the same parameter and bounds; a full unbound circle when it is longer than a turn.
Owner<GArc> projectCylindricalHelixOntoBasePlane(GCylindricalHelix const* helix);
