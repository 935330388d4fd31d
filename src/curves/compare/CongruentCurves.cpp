// Rigid motions, and reflections if allowed, that take one curve onto another.
#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/compare/CurveComparison.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/GNurbSpline.h"

// Finds the motions that carry curve 1 onto curve 2 by deriving a few from local features and
// testing each in full. CurveEnds supplies end points and inward tangents; setCandidateTrfs
// matches the start of curve 1 with either end of curve 2 and, for curves that aren't straight,
// fixes the remaining turn with a sample point. curvesAreCongruent then keeps the candidates for
// which curvesAreCoincident holds. Both curves must be bound, and closed ones are refused.
static char const A_SOURCE[] = "CurveUtil";

namespace {

struct CurveEnds {
  XYZ pnts[2], inwards[2];  // with the tangents into the curve

  explicit CurveEnds(GCurve const& curve) {
    for (int end = 0; end < 2; ++end)
      curve.evaluate(true, end, pnts[end], /*D1=*/nullptr, /*D2=*/nullptr, inwards[end]);
    // At the end the tangent points out of the curve; turned round, it lets both ends be matched
    // in the same way.
    inwards[1] = -inwards[1];
  }
};

int getNumSamples(GCurve const& curve) {
  switch (curve.curveType()) {
    case GCT_ARC:
    case GCT_ELLIPSE:
    case GCT_HELIX:
      return 1;
    case GCT_HERMITE:
      return static_cast<GHermiteSpline const&>(curve).getNumParams() - 1;
    case GCT_NURBS: {
      auto const& nurbs = static_cast<GNurbSpline const&>(curve);
      // A clamped spline of degree 3 with 10 knots gets 10 - 6 - 1 = 3 samples, one for each span
      // if the inner knots are simple.
      return std::max(1, nurbs.getKnots().size() - 2 * nurbs.getDegree() - 1);
    }
    default:
      return 0;
  }
}

// A place beside the line along which the curve starts tells how the curve is turned about that line.
Err findSamplePlace(GCurve const& curve, CurveEnds const& ends, double* place) {
  int const numSamples = getNumSamples(curve);
  if (numSamples == 0) return A_FAIL(ERR_FAILURE, 5, "numSamples was not set.");
  // Samples sit in the middle of equal parts: two of them lie at 0.25 and 0.75. The first that is
  // off the start tangent is taken.
  for (int i = 0; i < numSamples; ++i) {
    *place = 0.5 / numSamples + double(i) / numSamples;
    XYZ pnt;
    curve.evaluate(true, *place, pnt);
    XYZ const way = pnt - ends.pnts[0];
    if (vecIsNull(way)) return A_FAIL(ERR_FAILURE, 5, "Curve intersects itself.");
    if (!vecsAreParallel(way, ends.inwards[0])) return ERR_SUCCESS;
  }
  return A_FAIL(ERR_FAILURE, 5, "Cannot find a good sample point.");
}

// Motions that take the start of curve 1 to an end of curve 2, its direction there and a sample point to those of curve 2.
Err setCandidateTrfs(GCurve const& curve1, GCurve const& curve2, CurveEnds const& ends1, CurveEnds const& ends2,
                     bool allowReflection, double eps, Arr<Trf>* candidates) {
  AffineSpan span1, span2;
  if (curve1.findAffineSpan(&span1) || curve2.findAffineSpan(&span2)) return ERR_FAILURE;
  if (span1.dimension() != span2.dimension()) return ERR_SUCCESS;
  if (span1.dimension() <= 0) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Degenerate curves in setCandidateTrfs.");
  bool const isStraight = span1.dimension() == 1;
  double place = 0;
  if (!isStraight)
    if (Err const err = findSamplePlace(curve1, ends1, &place)) return err;

  auto const addIfEndsMeet = [&](Trf const& candidate, XYZ const& otherEnd) {
    XYZ last;
    candidate.transformPoint(ends1.pnts[1], last);
    if (vecDist(last, otherEnd) <= eps) candidates->append(candidate);
  };
  for (int end = 0; end < 2; ++end) {
    XYZ const &corner = ends2.pnts[end], &inward = ends2.inwards[end];
    Trf motion;
    // Of the half turns that reverse a direction any will do: the sample point decides.
    Err const err = motion.setToMinimalTransform(ends1.inwards[0], inward, ends1.pnts[0], corner);
    if (err && err != ERR_SINGULAR) return ERR_FAILURE;
    // Turning a straight curve about itself changes nothing, so no sample is needed; the caller
    // has already compared the chords.
    if (isStraight) {
      candidates->append(motion);
      continue;
    }
    XYZ sample, target;
    curve1.evaluate(true, place, sample);
    // Seen from its other end curve 2 runs backwards, so place 0.25 corresponds to 0.75.
    curve2.evaluate(true, end ? 1 - place : place, target);
    motion.transformPoint(sample);
    XYZ const way = target - corner;
    if (vecsAreParallel(way, inward)) continue;
    Trf turn;
    // The axis passes through the corner along the inward tangent, so the turn keeps the matched
    // start and direction and moves only the rest.
    if (turn.setToRotationAtPoint(vecAngle(sample - corner, way, inward), inward, corner)) return ERR_FAILURE;
    Trf::concatTrf(turn, motion, &motion);
    addIfEndsMeet(motion, ends2.pnts[1 - end]);
    // The mirror image of a planar curve is a motion of it.
    if (!allowReflection || span1.dimension() < 3) continue;
    // The mirror plane holds the corner, the tangent and the sample point, so all three matches
    // survive the reflection.
    XYZ normal;
    vecCross(way, inward, normal);
    Trf mirror;
    mirror.setMirrorTrf(corner, normal);
    addIfEndsMeet(*Trf::concatTrf(mirror, motion, &motion), ends2.pnts[1 - end]);
  }
  return ERR_SUCCESS;
}

}

Err curvesAreCongruent(GCurve const* curve1, GCurve const* curve2, bool allowReflection, TessEpsCntrl const& tolerances,
                       bool* congruent, Arr<CurveCongruenceInfo>* infos) {
  if (congruent) *congruent = false;
  if (infos) infos->clear();
  if (!curve1 || !curve2 || !congruent || !curve1->isBound() || !curve2->isBound())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for curvesAreCongruent");
  // Unlike in the coincidence test, a Hermite spline and a NURBS count as different here.
  if (curve1->curveType() != curve2->curveType()) return ERR_SUCCESS;
  CurveEnds const ends1(*curve1), ends2(*curve2);
  double const chord = vecDist(ends1.pnts[0], ends1.pnts[1]), eps = tolerances.getVertexEps();
  if (std::abs(vecDist(ends2.pnts[0], ends2.pnts[1]) - chord) > eps) return ERR_SUCCESS;
  if (chord <= eps) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Closed curve in curvesAreCongruent.");

  Arr<Trf> candidates;
  if (setCandidateTrfs(*curve1, *curve2, ends1, ends2, allowReflection, eps, &candidates)) return ERR_FAILURE;
  int numFound = 0;
  for (Trf const& candidate : candidates) {
    CurveCongruenceInfo info;
    info.m_trf = candidate;
    if (!curvesAreCoincident(curve1, curve2, &candidate, &info.m_mapValid, &info.m_paramMap, &tolerances)) continue;
    *congruent = true;
    // Two are normal, since a line or a circular arc fits both ways round; more than that is an
    // error.
    if (++numFound > 2) return A_FAIL(ERR_FAILURE, 5, "Invalid coincidence count in curvesAreCongruent.");
    if (infos) infos->append(info);
  }
  return ERR_SUCCESS;
}
