/*
 * Collects the closest pairs of two curves in one list of raw parameters, points and distances,
 * then spreads them over the caller's arrays. Each curve is wrapped first, so that the later steps
 * see it with just the bounds to be kept. Intersections come first, since nothing is nearer than
 * distance 0; a further search runs when there are none or keepAllMinima is set. It solves two
 * lines directly, answers equidistant curves with ERR_PARALLEL and leaves the rest to
 * findClosestPairs.
 */
#include "curves/distance/ClosestPoints.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/compare/CurveComparison.h"
#include "curves/crossings/IntersectCurves.h"
#include "curves/distance/ClosestPairSearch.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"

static char const A_SOURCE[] = "CurveUtil";

namespace {

// A curve with the bounds that the search is to keep to.
class SearchedCurve {
 public:
  // Keeps a pointer to the given curve, which must outlive this object. Only a bound curve whose
  // bounds are to be ignored is copied and unbound; afterwards isBound() on the searched curve
  // tells the later steps whether bounds count.
  SearchedCurve(GCurve const& curve, bool withinBounds) : m_curve(&curve), m_original(&curve) {
    if (withinBounds || !curve.isBound()) return;
    m_unbound = curve.copy();
    m_unbound->unBoundCurve();
    m_curve = m_unbound.get();
  }
  GCurve const& operator*() const { return *m_curve; }
  GCurve const* operator->() const { return m_curve; }
  GCurve const* getOriginal() const { return m_original; }

  bool hasRange() const {
    double range[2];
    return m_curve->curveType() == GCT_LINE || !m_curve->getGeomParamRange(range);
  }

 private:
  GCurve const *m_curve, *m_original;
  Owner<GCurve> m_unbound;
};

// A planar curve that was moved across its plane.
bool isMovedAcross(GCurve const& curve1, GCurve const& curve2) {
  // True when one curve is the other shifted at right angles to its plane: a circle lifted by 5 is
  // 5 away at all its places. A shift within the plane doesn't count, as the distance then varies
  // along the curve.
  bool parallel = false, isAcross = false;
  double offset[3];
  AffineSpan span;
  if (curvesAreParallel(&curve1, &curve2, &parallel, offset, curve1.isBound() && curve2.isBound()))
    A_WARN(5, "curvesAreParallel failed in closestPointsOnCurves.");
  // The order matters: offset and span are read only once the calls that fill them have succeeded.
  return parallel && !curve1.findAffineSpan(&span) && !span.isVecOrthogonalOrTangentToSpan(offset, &isAcross) &&
         isAcross;
}

Err haveCommonAxis(GCurve const& curve1, GCurve const& curve2, bool* answer) {
  // Leaves answer as it was unless both are arcs, so the caller must have set it to false before.
  // Circles of radii 2 and 5 about one centre in one plane, for example, are 3 apart all round.
  if (curve1.curveType() != GCT_ARC || curve2.curveType() != GCT_ARC) return ERR_SUCCESS;
  auto const *arc1 = dynamic_cast<GArc const*>(&curve1), *arc2 = dynamic_cast<GArc const*>(&curve2);
  if (!arc1 || !arc2) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inconsisteny between curveType() and downcast.");
  if (arcsAreParallel(arc1, arc2, arc1->isBound() && arc2->isBound(), answer))
    A_WARN(5, "arcsAreParallel failed in closestPointsOnCurves.");
  return ERR_SUCCESS;
}

Err findPairOnLines(GCurve const& curve1, GCurve const& curve2, Arr<ClosestPair>* pairs) {
  double params[2];
  // A failed cast gives null, which closestPointsOnLines turns away. ERR_PARALLEL is passed on
  // without a pair, though the call has filled in params.
  Err const err =
      closestPointsOnLines(dynamic_cast<GLine const*>(&curve1), dynamic_cast<GLine const*>(&curve2), curve1.isBound(),
                           curve2.isBound(), /*normalized1=*/false, /*normalized2=*/false, &params[0], &params[1]);
  if (!err) pairs->append(ClosestPair(curve1, curve2, params[0], params[1]));
  return err;
}

Err closestPointsOnGenericCurves(SearchedCurve const& curve1, SearchedCurve const& curve2, bool keepAllMinima,
                                 Arr<ClosestPair>* pairs) {
  if (curve1->isDegenerate(DOUBLE_EPS) || curve2->isDegenerate(DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Degenerate input curve for closestPointsOnGenericCurves.");
  if (!curve1.hasRange() || !curve2.hasRange())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inappropriate call to getEndParams.");
  GCurve const* const curves[2] = {&*curve1, &*curve2};
  GCurve const* const originals[2] = {curve1.getOriginal(), curve2.getOriginal()};
  return findClosestPairs(curves, originals, keepAllMinima, pairs);
}

Err findPairs(SearchedCurve const& curve1, SearchedCurve const& curve2, bool keepAllMinima, Arr<ClosestPair>* pairs) {
  if (curve1->curveType() == GCT_LINE && curve2->curveType() == GCT_LINE)
    return findPairOnLines(*curve1, *curve2, pairs);
  bool isEquidistant = isMovedAcross(*curve1, *curve2);
  if (!isEquidistant)
    if (Err const err = haveCommonAxis(*curve1, *curve2, &isEquidistant)) return err;
  if (isEquidistant) return ERR_PARALLEL;
  return closestPointsOnGenericCurves(curve1, curve2, keepAllMinima, pairs);
}

// ERR_PARALLEL: the curves share a stretch.
Err findIntersections(GCurve const& curve1, GCurve const& curve2, Arr<ClosestPair>* pairs) {
  Arr<double> params1, params2;
  Arr<double[3]> pnts;
  CompareSetResult const result =
      intersectCurves(&curve1, &curve2, curve1.isBound(), curve2.isBound(), /*normalized1=*/false,
                      /*normalized2=*/false, &params1, &params2, &pnts);
  if (result == CSR_WHOLE_A || result == CSR_WHOLE_B || result == CSR_OVERLAP) return ERR_PARALLEL;
  for (int i = 0; i < pnts.size() && result == CSR_POINTS; ++i) {
    ClosestPair& pair = pairs->append(ClosestPair(curve1, curve2, params1[i], params2[i]));
    // Both points are set to the one intersection and the distance to exactly 0, so rounding in
    // the two parameters can't leave a small gap.
    pair.pnts[0] = pair.pnts[1] = pnts[i];
    pair.dist = 0;
  }
  return ERR_SUCCESS;
}

}

Err closestPointsOnCurves(GCurve const* curve1, GCurve const* curve2, bool withinBounds1, bool withinBounds2,
                          bool normalized1, bool normalized2, Arr<double>* params1, Arr<double>* params2,
                          Arr<double[3]>* points1, Arr<double[3]>* points2, Arr<double>* distances,
                          bool keepAllMinima) {
  for (Arr<double>* const numbers : {params1, params2, distances})
    if (numbers) numbers->clear();
  for (Arr<double[3]>* const points : {points1, points2})
    if (points) points->clear();
  if (!curve1 || !curve2 || curve1 == curve2 || (withinBounds1 && !curve1->isBound()) ||
      (withinBounds2 && !curve2->isBound()))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for closestPointsOnCurves.");

  SearchedCurve const searched1(*curve1, withinBounds1), searched2(*curve2, withinBounds2);
  Arr<ClosestPair> pairs;
  if (Err const err = findIntersections(*searched1, *searched2, &pairs)) return err;
  // Counted before the search appends more, because selectClosestPairs leaves this many leading
  // pairs unchanged.
  int const numIntersections = pairs.size();
  if (pairs.empty() || keepAllMinima)
    if (Err const err = findPairs(searched1, searched2, keepAllMinima, &pairs)) return err;
  selectClosestPairs(*searched1, *searched2, keepAllMinima, numIntersections, &pairs);

  // The caller's own curve, not the unbound copy, adjusts and normalizes. The adjustment works on
  // the raw parameter, so it has to come first.
  auto const appendParam = [](GCurve const& curve, bool normalized, double param, Arr<double>* params) {
    curve.adjustParamForPeriodicities(&param);
    if (params) params->append(normalized ? curve.normalizeParam(param) : param);
  };
  for (ClosestPair const& pair : pairs) {
    appendParam(*curve1, normalized1, pair.params[0], params1);
    appendParam(*curve2, normalized2, pair.params[1], params2);
    if (points1) points1->append(pair.pnts[0]);
    if (points2) points2->append(pair.pnts[1]);
    if (distances) distances->append(pair.dist);
  }
  return ERR_SUCCESS;
}
