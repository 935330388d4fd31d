// Whether two curves are parallel, coincident, equal or congruent.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class GArc;
class GCurve;
class TessEpsCntrl;

// offset: curve 2 minus curve 1. bounded compares the bounded curves, else their unbounded carriers.
Err curvesAreParallel(GCurve const* curve1, GCurve const* curve2, bool* parallel, double* offset, bool bounded);
Err arcsAreParallel(GArc const* arc1, GArc const* arc2, bool bounded, bool* parallel);

// Whether both have one carrier, wherever their bounds are. transform moves curve 1 before the comparison. paramMap takes
// a parameter of curve 2 to the moved curve 1 and is valid when mapValid says so; a negative scale tells opposite senses.
// Without tolerances they must agree within 1e-9; tight tells whether they do.
bool curvesAreCoincident(GCurve const* curve1, GCurve const* curve2, Trf const* transform = nullptr,
                         bool* mapValid = nullptr, TrfParam* paramMap = nullptr,
                         TessEpsCntrl const* tolerances = nullptr, bool* tight = nullptr);

// Both false for other kinds of curve.
bool linesAreTheSame(GCurve const* curve1, GCurve const* curve2, bool checkEnds, double tolerance);
bool arcsAreTheSame(GCurve const* curve1, GCurve const* curve2, bool checkEnds, double tolerance);  // in any planes
bool arcsOrLinesAreTheSame(GCurve const* curve1, GCurve const* curve2, double tolerance);
bool curveEndsCoincide(GCurve const* curve1, GCurve const* curve2, double tolerance);  // start with start, end with end
// Tells the halves of a circle apart, which have the same ends. transform moves curve 1.
bool curveMiddlesCoincide(GCurve const* curve1, GCurve const* curve2, double tolerance, Trf const* transform = nullptr);
bool curvesAreEqual(GCurve const* curve1, GCurve const* curve2);  // every stored field

struct CurveCongruenceInfo {
  Trf m_trf;                // takes curve 1 onto curve 2
  bool m_mapValid = false;  // whether m_paramMap holds
  TrfParam m_paramMap;      // parameter of curve 2 to that of the same point on the moved curve 1
};
Err curvesAreCongruent(GCurve const* curve1, GCurve const* curve2, bool allowReflection, TessEpsCntrl const& tolerances,
                       bool* congruent, Arr<CurveCongruenceInfo>* infos = nullptr);
