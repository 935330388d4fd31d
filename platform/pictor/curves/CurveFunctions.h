// Free functions on curves.
#pragma once

#include "pictor/curves/GCurve.h"
#include "pictor/curves/SplineFunctions.h"
#include "pictor/curves/Tolerances.h"

class GArc;
class GCylindricalHelix;
class GLine;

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
Err cylindricalHelixesAreParallel(GCylindricalHelix const* c1, GCylindricalHelix const* c2, bool* parallel,
                                  double* offset, bool bounded);
// c2 = c1 + offset point for point at equal parameters; bounded: bounds must agree too
bool cylindricalHelixesAreCoincident(GCylindricalHelix const* h1, GCylindricalHelix const* h2, Trf const* h1Trf,
                                     bool* mapValid, TrfParam* t1ToT2, TessEpsCntrl const*, bool* tight = 0);
// same carrier within v after h1Trf (null ok); the map shifts by an angle, its scale is -1 for opposite senses; tight: within 1e-9
Owner<GArc> projectCylindricalHelixOntoBasePlane(
    GCylindricalHelix const*);  // same parameter and bounds; over a turn: full circle, unbound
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
