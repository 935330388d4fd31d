// Straight segments and lines that meet within a tolerance.
#pragma once

#include "basalt/geometry/XYZ.h"
#include "curves/CompareSetResult.h"

class GLine;

// Where a segment lies, kept by callers who compare it with many others.
struct SegmentRecord {
  bool isFilled = false;
  XYZ middle;
  double halfLength = 0;

  SegmentRecord() = default;
  explicit SegmentRecord(GLine const& line);
};

// The common stretch of two collinear segments: on the first line, and where its low and its high end lie on the second.
struct SegmentOverlap {
  double low1, high1, atLow2, atHigh2;
};

// CSR_POINTS: they meet where s1 and s2 say, those of the infinite lines unless they are parallel. CSR_WHOLE_A: they run
// along each other. Either record may be null.
CompareSetResult linesIntersect3d(GLine const* line1, GLine const* line2, bool bounded1, bool bounded2, double tol,
                                  double* s1 = nullptr, double* s2 = nullptr, SegmentOverlap* overlap = nullptr,
                                  SegmentRecord const* record1 = nullptr, SegmentRecord const* record2 = nullptr);
