/*
 * Answers what counts as a hit on each curve and writes hits to the caller's lists, where those
 * are given.
 */
#include "curves/crossings/CurvePair.h"

#include "pictor/curves/GCurve.h"

bool IntersectedCurve::accepts(double param) const { return !withinBounds || curve->isParamWithin(param); }

double CurvePair::getTol(double own) const {
  if (!tols) return own;
  return tols->getTripleVertexEps() ? 3 * tols->getVertexEps() : tols->getVertexEps();
}

CompareSetResult CurvePair::getOverlapResult() const {
  // Equal settings, both bounded or both not, give a plain overlap. Otherwise the bounded curve is
  // the one reported as whole.
  if (first.withinBounds == second.withinBounds) return CSR_OVERLAP;
  return first.withinBounds ? CSR_WHOLE_A : CSR_WHOLE_B;
}

void CurvePair::clearOutput() const {
  if (first.params) first.params->clear();
  if (second.params) second.params->clear();
  if (points) points->clear();
}

void CurvePair::append(double param1, double param2, double const* point) const {
  auto const appendParam = [](IntersectedCurve const& side, double param) {
    // Parameters arrive raw and are normalized separately for each side, as its caller asked.
    if (side.params) side.params->append(side.normalized ? side.curve->normalizeParam(param) : param);
  };
  appendParam(first, param1);
  appendParam(second, param2);
  if (points) points->append(point);
}
