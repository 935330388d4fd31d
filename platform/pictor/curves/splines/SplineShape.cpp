// Affine spans and partition of splines.
#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/solvers/Fitting.h"
#include "pictor/curves/CurveParams.h"
#include "pictor/curves/splines/GSpline.h"

// Collects one point for each parameter that getParamsByPiece gives, then fits the span to the
// points. The output is written only after the fit has succeeded, so a failure leaves the caller's
// span as it was.
Err GSpline::findSpanBetween(double t0, double t1, double tol, AffineSpan* span) const {
  constexpr int stepsPerSpan = 8;
  Arr<XYZ> pnts;
  double pnt[1][3];
  for (double const t : getParamsByPiece(*this, t0, t1, stepsPerSpan)) {
    // At a knot the two sides can differ. The last sample is taken from below, so that nothing
    // beyond t1 enters the fit.
    evaluateSide(t, t < t1 ? PS_ABOVE : PS_BELOW, 0, pnt);
    pnts.append(pnt[0]);
  }
  ConstVecAccessorFromArray<XYZ> const accessor(pnts);
  AffineSpan found;
  if (Err const err = findAffineSpanOfPoints(accessor, tol, &found, nullptr)) return err;
  // The origin becomes the first sample, so the frame starts on the curve at t0 wherever the fit
  // had put it.
  found.m_frame.m_origin = pnts[0];
  *span = found;
  return ERR_SUCCESS;
}

Err GSpline::findAffineSpan(AffineSpan* span) const {
  double range[2];
  if (!span) return ERR_BAD_ARGUMENTS;
  (void)getGeomParamRange(range);
  return findSpanBetween(range[0], range[1], TessDefaults::VertexEps, span);
}

namespace {
struct Stretch {
  double start, end;
  bool isStraight;
};
}  // namespace

// Only spans without any bend count as straight: the spans of a fine spline are all nearly so.
Err GSpline::findEquidimensionalPartition(TessEpsCntrl const& tols, Arr<EquidimensionalCurveSegment>* segments,
                                          double const range[2], bool withFrames, bool beyondBounds) const {
  constexpr double noTurn = 1e-6;
  double covered[2];
  if (!segments) return ERR_BAD_ARGUMENTS;
  if (Err const err = getPartitionRange(range, beyondBounds, covered)) return err;

  Arr<Stretch> stretches;
  for (double t0 = covered[0], t1; t0 < covered[1]; t0 = t1) {
    // The last piece ends at the covered range, even when the next knot lies beyond it.
    t1 = std::min(getNextKnot(t0), covered[1]);
    double start[2][3], end[2][3], before[2][3];
    // The direction in which the previous span arrives. It is compared with the one that leaves
    // t0, so that two straight spans with a corner between them stay apart.
    evaluateSide(t0, PS_BELOW, 1, before);
    evaluateSide(t0, PS_ABOVE, 1, start);
    evaluateSide(t1, PS_BELOW, 1, end);
    // A span whose ends lie within the vertex tolerance of each other, such as a closed one,
    // counts as bent.
    bool const isStraight = vecDist(start[0], end[0]) > tols.getVertexEps() && getTurning(t0, t1) <= noTurn;
    // Bent spans join without a look at the corner. Straight, straight around a corner, bent, bent
    // gives three stretches.
    bool const goesOn = !stretches.empty() && stretches.back().isStraight == isStraight &&
                        (!isStraight || vecsAreParallel(before[1], start[1]) == 1);
    if (goesOn) {
      stretches.back().end = t1;
    } else {
      stretches.append({t0, t1, isStraight});
    }
  }
  // An empty range never enters the loop; it still gets one segment.
  if (stretches.empty()) stretches.append({covered[0], covered[1], false});

  Arr<EquidimensionalCurveSegment> found;
  for (Stretch const& stretch : stretches) {
    // A bend that is tiny as a whole still has its plane.
    Outline box;
    if (Err const err = computeSegmentBBox(stretch.start, stretch.end, box.m_min, box.m_max)) return err;
    // A box with a diagonal of 0.02 allows at most 0.0002, so a small arc isn't taken for a line
    // or a point.
    double const tol = std::min(tols.getVertexEps(), box.getDiagonalLength() / 100);
    EquidimensionalCurveSegment segment{stretch.start, stretch.end, {}};
    if (Err const err = findSpanBetween(segment.start, segment.end, tol, &segment.span)) return err;
    if (withFrames) moveFrameTo(segment.start, &segment.span);
    found.append(segment);
  }
  // Swapped in last: after an error the caller's segments are unchanged.
  segments->swap(found);
  return ERR_SUCCESS;
}
