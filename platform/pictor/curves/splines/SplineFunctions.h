// Free functions on splines.
#pragma once

#include "pictor/curves/GCurve.h"

class GHermiteSpline;
class GLine;
class GNurbSpline;

// Same raw parameter and bounds, within a tenth of the vertex tolerance; else null.
Owner<GHermiteSpline> convertGNurbSplineToHermiteSpline(GNurbSpline const* spline);

// True when the curve is straight within the tolerance and never turns back; the line then runs from its start to its end.
bool convertSplineToLine(GCurve const* spline, GLine* line, double tol = TessDefaults::VertexEps);

// Parallel: c2 = c1 + offset point for point at equal parameters. Bounded: the bounds must agree too.
Err hermiteSplinesAreParallel(GHermiteSpline const* c1, GHermiteSpline const* c2, bool* parallel, double* offset,
                              bool bounded);
Err nurbSplinesAreParallel(GNurbSpline const* c1, GNurbSpline const* c2, bool* parallel, double* offset, bool bounded);

// C(t) = (c0 + c1 t + c2 t²) / (w0 + w1 t + w2 t²) on [t0, t1] as a NURBS curve whose parameter is t; w null: 1.
// ERR_FAILURE for a weight that isn't positive or an empty range.
Err constructRationalQuadraticSplineCurve(double const* c0, double const* c1, double const* c2, double const w[3],
                                          double t0, double t1, Owner<GCurve>* curve);

// Knots of at least a multiplicity strictly inside the range, with their multiplicity and the index of the first copy.
Err findMultipleInteriorKnots(Arr<double> const& knots, int degree, double const range[2], Arr<double>* values,
                              Arr<int>* mults, Arr<int>* knotIdxs, int minMultiplicity = 2);

// The jumps of the first and second derivative at an inner knot that leave the curve within the tolerance.
Err computeNurbsDerivTolerances(Arr<double> const& knots, int degree, int knotIdx,
                                SplineContinuityToleranceInfo const& tols, double* d1Tol, double* d2Tol);
