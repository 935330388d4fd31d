#include "curves/crossings/LinesIntersect3d.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/distance/LineSegments.h"
#include "curves/projection/LineExtent.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GLine.h"

static char const A_SOURCE[] = "CurveUtil";

SegmentRecord::SegmentRecord(GLine const& line) : isFilled(true), halfLength(0.5 * line.approxLength()) {
  line.evaluate(true, 0.5, middle);
}

namespace {

// Parallel segments that don't overlap meet at most end to end.
CompareSetResult compareFacingEnds(GLine const& line1, GLine const& line2, bool isBehind, double tol, double* s1,
                                   double* s2) {
  double const end1 = line1.getEndParam(isBehind ? 1 : 0);
  double const ends2[2] = {line2.getEndParam(0), line2.getEndParam(1)};
  auto const getGap = [&](double end2) { return std::abs(getLineParam(line1, line2, end2) - end1); };
  double const end2 = getGap(ends2[0]) <= getGap(ends2[1]) ? ends2[0] : ends2[1];
  XYZ pnts[2];
  line1.evaluate(false, end1, pnts[0]);
  line2.evaluate(false, end2, pnts[1]);
  if (vecDist(pnts[0], pnts[1]) > tol) return CSR_DISJOINT;
  if (s1) *s1 = end1;
  if (s2) *s2 = end2;
  return CSR_POINTS;
}

CompareSetResult compareParallelSegments(GLine const& line1, GLine const& line2, double tol, double* s1, double* s2,
                                         SegmentOverlap* overlap) {
  double const start1 = line1.getEndParam(0), end1 = line1.getEndParam(1);
  double const seen[2] = {getLineParam(line1, line2, line2.getEndParam(0)),
                          getLineParam(line1, line2, line2.getEndParam(1))};
  double const start2 = std::min(seen[0], seen[1]), end2 = std::max(seen[0], seen[1]);
  double const eps = TessEpsCntrl().getVertexEps();
  if (!(start1 + eps <= end2 && start2 <= end1 - eps))
    return compareFacingEnds(line1, line2, start2 > end1 - eps, tol, s1, s2);
  if (!overlap) return CSR_WHOLE_A;
  double const low = std::max(start1, start2), high = std::min(end1, end2);
  if (!(high > low)) return A_FAIL(CSR_FAILURE, 5, "Inconsistency in closestPointsOnLines.");
  *overlap = {low, high, getLineParam(line2, line1, low), getLineParam(line2, line1, high)};
  return CSR_WHOLE_A;
}

}

CompareSetResult linesIntersect3d(GLine const* line1, GLine const* line2, bool bounded1, bool bounded2, double tol,
                                  double* s1, double* s2, SegmentOverlap* overlap, SegmentRecord const* record1,
                                  SegmentRecord const* record2) {
  if (s1) *s1 = 0;
  if (s2) *s2 = 0;
  if (!line1 || !line2 || (bounded1 && !line1->isBound()) || (bounded2 && !line2->isBound()) ||
      (record1 && !record1->isFilled) || (record2 && !record2->isFilled))
    return A_FAIL(CSR_FAILURE, 5, "Invalid input for linesIntersect3d.");
  if (bounded1 && bounded2) {
    SegmentRecord const first = record1 ? *record1 : SegmentRecord(*line1);
    SegmentRecord const second = record2 ? *record2 : SegmentRecord(*line2);
    double const reach = first.halfLength + second.halfLength + tol;
    if (vecDistSqr(first.middle, second.middle) > reach * reach) return CSR_DISJOINT;
  }

  double t1, t2, dist;
  Err const err = lineXline(line1, line2, &t1, &t2, &dist);
  if ((err && err != ERR_PARALLEL) || dist > tol) return CSR_DISJOINT;
  if (err) return bounded1 && bounded2 ? compareParallelSegments(*line1, *line2, tol, s1, s2, overlap) : CSR_WHOLE_A;
  double u1, u2;
  if (closestPointsOnNonParallelLines(line1, line2, bounded1, bounded2, t1, t2, &u1, &u2, &dist) || dist > tol)
    return CSR_DISJOINT;
  if (s1) *s1 = t1;
  if (s2) *s2 = t2;
  return CSR_POINTS;
}
