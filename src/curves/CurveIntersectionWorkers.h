// The intersections of single pairs of curve kinds, behind intersectCurves.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "curves/IntersectCurves.h"

class GArc;
class GCylindricalHelix;
class GLine;
class TessEpsCntrl;

// Arguments are those of intersectCurves; a null tolerance set stands for each worker's own tolerances.
CompareSetResult intersectTwoLines(GLine const* line1, GLine const* line2, bool withinBounds1, bool withinBounds2,
                                   bool normalized1, bool normalized2, double* param1, double* param2, double* point,
                                   bool findLineOverlaps, TessEpsCntrl const* tol, bool* wrote = nullptr);
CompareSetResult intersectLineWithCircle(GLine const* line, GArc const* arc, bool withinBounds1, bool withinBounds2,
                                         bool normalized1, bool normalized2, Arr<double>* params1,
                                         Arr<double>* params2, Arr<double[3]>* points, TessEpsCntrl const* tol);
CompareSetResult intersectLineWithConic(GLine const* line, GCurve const* conic, bool withinBounds1, bool withinBounds2,
                                        bool normalized1, bool normalized2, Arr<double>* params1, Arr<double>* params2,
                                        Arr<double[3]>* points, TessEpsCntrl const* tol);
Err intersectCoplanarLineAndArc(GLine const* line, GArc const* arc, bool withinLine, bool withinArc, double tol,
                                CompareSetResult* result, Arr<double>* lineParams, Arr<double>* arcParams);
double putAngleInRange(double angle);  // into the turn about 3.14159265358979

CompareSetResult intersectTwoArcs(GArc const* arc1, GArc const* arc2, bool withinBounds1, bool withinBounds2,
                                  bool normalized1, bool normalized2, Arr<double>* params1, Arr<double>* params2,
                                  Arr<double[3]>* points, TessEpsCntrl const* tol);
CompareSetResult intersectArcsOrEllipses(GCurve const* curve1, GCurve const* curve2, bool withinBounds1,
                                         bool withinBounds2, bool normalized1, bool normalized2, Arr<double>* params1,
                                         Arr<double>* params2, Arr<double[3]>* points, TessEpsCntrl const* tol);

CompareSetResult intersectCylindricalHelixWithCurve(GCylindricalHelix const* helix, GCurve const* curve,
                                                    bool withinBounds1, bool withinBounds2, bool normalized1,
                                                    bool normalized2, Arr<double>* params1, Arr<double>* params2,
                                                    Arr<double[3]>* points, CurvePointsMap* pMapForPoints,
                                                    TessEpsCntrl const* tol);

CompareSetResult intersectLineOrArcWithSpline(GCurve const* curve1, GCurve const* curve2, bool withinBounds1,
                                              bool withinBounds2, bool normalized1, bool normalized2,
                                              Arr<double>* params1, Arr<double>* params2, Arr<double[3]>* points,
                                              CurvePointsMap* pMapForPoints, TessEpsCntrl const* tol);
CompareSetResult intersectComplexCurveWithCurve(GCurve const* curve1, GCurve const* curve2, bool withinBounds1,
                                                bool withinBounds2, bool normalized1, bool normalized2,
                                                Arr<double>* params1, Arr<double>* params2, Arr<double[3]>* points,
                                                CurvePointsMap* pMapForPoints, bool dontCacheCurve1,
                                                TessEpsCntrl const* tol);
