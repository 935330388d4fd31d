// Two curves to be intersected, and what the caller wants to hear.
#pragma once

#include "curves/crossings/IntersectCurves.h"

class TessEpsCntrl;

struct IntersectedCurve {
  GCurve const* curve;
  bool withinBounds;
  bool normalized;
  Arr<double>* params;            // may be null
  CurvePointsMap* pMapForPoints;  // null: the curve's points are not to be kept

  // Whether it matters where on the curve a crossing lies.
  bool needsParam() const { return withinBounds || params; }

  // Whether a crossing at this raw parameter counts.
  bool accepts(double param) const;
};

struct CurvePair {
  IntersectedCurve first, second;
  Arr<double[3]>* points;  // may be null
  TessEpsCntrl const* tols;

  CurvePair swapped() const { return {second, first, points, tols}; }

  // The vertex tolerance that the caller asked for, else the worker's own.
  double getTol(double own) const;

  // For curves that run along each other where both count.
  CompareSetResult getOverlapResult() const;

  void clearOutput() const;
  void append(double param1, double param2, double const* point) const;  // raw
};
