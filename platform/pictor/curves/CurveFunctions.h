// Free functions on curves.
#pragma once

#include "pictor/curves/GCurve.h"
#include "pictor/curves/Tolerances.h"

class GArc;
class GCylindricalHelix;
class GHermiteSpline;
class GLine;
class GNurbSpline;

Err getNumTessPntsFromDeriv2Bnd(double tol, double bound, double span, int* count, bool = false);
// max(2, 1 + ceil(|span| sqrt(bound / (7.98 tol)) - 1e-6)); bound 0: 2; tol <= 1e-9 or anything not finite: 1, count unchanged
Err tessellateCurve(GCurve const*, TessellationTols const&, Arr<double>* params, Arr<double[3]>* pnts = 0,
                    double const range[2] = 0, bool oldRule = false);
// count as above; raw parameters, equal steps, first and last exactly the range's ends; points evaluated there; either array null ok
Err getSecondDerivBoundForCurve(GCurve const*, double tol, bool passOn,
                                double* bound);  // bound of |C''|, raw; tol and flag unused

Err lineXline(GLine const*, GLine const*, double* s1, double* s2, double* dist = 0, double* pnt = 0);
// nearest points of the INFINITE lines, raw parameters; pnt = their middle; bounds ignored. Parallel (sine <= 1e-9): 2, dist still
// valid, s1 = 0 and s2 its foot
Owner<GHermiteSpline> convertGNurbSplineToHermiteSpline(
    GNurbSpline const*);  // same raw parameter and bounds, within 0.1 v; else null
bool convertSplineToLine(GCurve const* spline,
                         GLine* line);  // straight within v and not turning back: line = start to end
Err hermiteSplinesAreParallel(GHermiteSpline const* c1, GHermiteSpline const* c2, bool* parallel, double* offset,
                              bool bounded);
Err nurbSplinesAreParallel(GNurbSpline const* c1, GNurbSpline const* c2, bool* parallel, double* offset, bool bounded);
Err cylindricalHelixesAreParallel(GCylindricalHelix const* c1, GCylindricalHelix const* c2, bool* parallel,
                                  double* offset, bool bounded);
// c2 = c1 + offset point for point at equal parameters; bounded: bounds must agree too
bool cylindricalHelixesAreCoincident(GCylindricalHelix const* h1, GCylindricalHelix const* h2, Trf const* h1Trf,
                                     bool* mapValid, TrfParam* t1ToT2, TessEpsCntrl const*, bool* tight = 0);
// same carrier within v after h1Trf (null ok); the map shifts by an angle, its scale is -1 for opposite senses; tight: within 1e-9
Owner<GArc> projectCylindricalHelixOntoBasePlane(
    GCylindricalHelix const*);  // same parameter and bounds; over a turn: full circle, unbound
Err constructRationalQuadraticSplineCurve(double const* c0, double const* c1, double const* c2, double const w[3],
                                          double t0, double t1, Owner<GCurve>*);
// C(t) = (c0 + c1 t + c2 t²) / (w0 + w1 t + w2 t²), w null: 1. A GNurbSpline of degree 2 with one span [t0, t1] whose parameter IS t:
// weights w(t0), w0 + w1 (t0 + t1)/2 + w2 t0 t1, w(t1), numerators alike. A weight <= 1e-9 or t1 <= t0: 1
Err findMultipleInteriorKnots(Arr<double> const& knots, int degree, double const range[2], Arr<double>* values,
                              Arr<int>* mults,
                              Arr<int>* knotIdxs);  // repeated knots strictly inside; index of the first copy
Err computeNurbsDerivTolerances(Arr<double> const& knots, int degree, int knotIdx, SplineContinuityToleranceInfo const&,
                                double* d1Tol, double* d2Tol);
// with h the shorter of the two spans that meet at the knot: multiplier1 tol / h, multiplier2 tol / h²; no inner knot: 5
char const* getCurveTypeStr(
    int curveType);  // "Line", "Arc", "Ellipse", "HermiteSpline", "NurbSpline", "Helix", "Unknown"

struct PolycurveParam {  // place on a chain; ordered by curve, then parameter
  int curve = -1;
  double param = 0;  // names
  PolycurveParam();
  PolycurveParam(int curve, double param);
  bool operator==(PolycurveParam const&) const;
  bool operator<(PolycurveParam const&) const;
};
Err makePolycurve(OwnerArr<GCurve> const&, Arr<GCurve const*>&);  // borrowed pointers, same order; null entry: 1
Err invertPointOnPolycurve(Arr<GCurve const*> const&, double const* pnt, PolycurveParam& raw);
// 0: on the chain within v. 113: farther away, raw = nearest place. 1, 5: real failures, the caller warns. At a joint always the
// start of the later curve, except at the chain's end
Err tightenPolycurveInterval(OwnerArr<GCurve> const&, bool open, bool normalized, PolycurveParam& start,
                             PolycurveParam& end, bool* collapsed, bool* moved = 0);  // last output
