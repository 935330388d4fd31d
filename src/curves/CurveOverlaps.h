// Where curves run along each other, and the intersection of line segments.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "curves/CompareSetResult.h"

class GCurve;
class GLine;

// Entry i of both arrays is one common stretch.
Err findCurveOverlaps(GCurve const* curve1, GCurve const* curve2, double tol, bool normalized, Arr<Interval>* overlaps1,
                      Arr<Interval>* overlaps2);

struct SegmentSphere {  // filled on first use, so that a segment tested often is measured once
  bool isSet = false;
  double centre[3] = {0, 0, 0};
  double radius = 0;
};
// overlap: low and high parameter on line 1, then line 2's parameters of these two points.
CompareSetResult linesIntersect3d(GLine const* line1, GLine const* line2, bool bounded1, bool bounded2, double tol,
                                  double* s1 = nullptr, double* s2 = nullptr, double* overlap = nullptr,
                                  SegmentSphere* sphere1 = nullptr, SegmentSphere* sphere2 = nullptr);

Err closestPointsOnNonParallelLines(GLine const* line1, GLine const* line2, bool bounded1, bool bounded2, double t1,
                                    double t2, double* u1, double* u2, double* dist = nullptr);
double findClosestParamInLineBounds(GCurve const* curve, double t);

// Whether two curves of one kind overlap, seen along viewDir when given; reversed: they run in opposite senses.
bool curvesOverlap(GCurve const* c1, GCurve const* c2, double const* viewDir, bool* reversed, double tol);
