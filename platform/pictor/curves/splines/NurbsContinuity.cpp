// Where a NURBS curve breaks.
#include <algorithm>

#include "basalt/Vectors.h"
#include "pictor/curves/splines/GNurbSpline.h"
#include "pictor/curves/splines/SplineFunctions.h"

namespace {
// A run of knots that lie within DOUBLE_EPS of its first one counts as a single knot. The value is
// that of the first, and the last of the run sits at firstIdx + multiplicity - 1.
struct InnerKnot {
  double value;
  int firstIdx, multiplicity;
};

// Knots strictly inside the definition range and the given one, if any.
Arr<InnerKnot> findInnerKnots(Arr<double> const& knots, int degree, double const* range) {
  Arr<InnerKnot> found;
  // The definition range goes from knots[degree] to knots[last]. For degree 3 and the knots 0 0 0
  // 0 1 1 2 2 2 2, last is 6, the loop looks at indices 4 and 5, and the result is one entry {1,
  // 4, 2}.
  int const last = knots.size() - degree - 1;
  double const start = range ? std::max(range[0], knots[degree]) : knots[degree];
  double const end = range ? std::min(range[1], knots[last]) : knots[last];
  for (int i = degree + 1; i < last; ++i) {
    double const value = knots[i];
    if (value <= start + DOUBLE_EPS || value >= end - DOUBLE_EPS) continue;
    // Compared with the first knot of the run, not the previous one, so a chain of tiny steps
    // can't stretch a run.
    if (!found.empty() && value <= found.back().value + DOUBLE_EPS) {
      ++found.back().multiplicity;
    } else {
      found.append({value, i, 1});
    }
  }
  return found;
}

bool isKnotVector(Arr<double> const& knots, int degree) {
  // The ascending order matters: the searches here take equal knots to be neighbours.
  return degree >= 1 && knots.size() >= 2 * (degree + 1) && std::is_sorted(knots.begin(), knots.end());
}

// Curvatures count as equal within a tenth of a degree per unit length, and whenever they are small.
bool areCurvaturesAlike(double const* a, double const* b) {
  // The second test lets nearly straight sides pass: curvatures 0.008 and 0 are alike, though
  // their gap is far above the relative slack. With 0.008 in opposite directions the gap is 0.016,
  // and they differ.
  constexpr double small = 0.01, slack = 1e-5;
  double const largest = std::max(vecLength(a), vecLength(b));
  double const gap = vecDist(a, b);
  return gap <= largest * TENTH_DEGREE + slack || (largest <= small && gap <= small);
}

using Derivatives = double const (*)[3];

int getParametricContinuity(Derivatives before, Derivatives after, double d1Tol, double d2Tol) {
  // Two null first derivatives agree as well, and then the second derivatives decide between 1 and
  // 2.
  bool const standsStill = vecIsNull(before[1]) && vecIsNull(after[1]);
  bool const goesOn = vecDist(before[1], after[1]) < d1Tol && vecsAreParallel(before[1], after[1]) == 1;
  if (!standsStill && !goesOn) return 0;
  return vecDist(before[2], after[2]) < d2Tol ? 2 : 1;
}

int getGeometricContinuity(Derivatives before, Derivatives after) {
  // Only direction and curvature count, not speed. A straight line that goes from derivative (1,
  // 0, 0) to (2, 0, 0) gets 2 here, but 0 from the parametric test with a small tolerance.
  if (vecsAreParallel(before[1], after[1]) != 1) return 0;
  double curvatures[2][3];
  (void)GCurve::curvature(before[1], before[2], nullptr, nullptr, curvatures[0]);
  (void)GCurve::curvature(after[1], after[2], nullptr, nullptr, curvatures[1]);
  return areCurvaturesAlike(curvatures[0], curvatures[1]) ? 2 : 1;
}
}  // namespace

// The three outputs run in parallel. They are cleared only once the arguments are accepted, so
// after ERR_BAD_ARGUMENTS they keep their old content. A null range means the whole definition
// range.
Err findMultipleInteriorKnots(Arr<double> const& knots, int degree, double const range[2], Arr<double>* values,
                              Arr<int>* mults, Arr<int>* knotIdxs, int minMultiplicity) {
  if (!values || !mults || !knotIdxs || !isKnotVector(knots, degree)) return ERR_BAD_ARGUMENTS;
  values->clear();
  mults->clear();
  knotIdxs->clear();
  for (InnerKnot const& knot : findInnerKnots(knots, degree, range)) {
    if (knot.multiplicity < minMultiplicity) continue;
    values->append(knot.value);
    mults->append(knot.multiplicity);
    knotIdxs->append(knot.firstIdx);
  }
  return ERR_SUCCESS;
}

Err computeNurbsDerivTolerances(Arr<double> const& knots, int degree, int knotIdx,
                                SplineContinuityToleranceInfo const& tols, double* d1Tol, double* d2Tol) {
  if (!d1Tol || !d2Tol || !isKnotVector(knots, degree) || knotIdx <= degree || knotIdx >= knots.size() - degree - 1)
    return ERR_BAD_ARGUMENTS;
  double const value = knots[knotIdx];
  // Walks off the run in both directions, so knotIdx may be any knot of it.
  int before = knotIdx, after = knotIdx;
  while (before >= degree && knots[before] >= value - DOUBLE_EPS) --before;
  while (after < knots.size() - degree && knots[after] <= value + DOUBLE_EPS) ++after;
  if (before < degree || after >= knots.size() - degree) return ERR_BAD_ARGUMENTS;  // an end of the curve
  // A position tolerance becomes one for derivatives through the shorter neighbouring span. With
  // neighbours at 0 and 3 around a knot at 0.5 the step is 0.5, which doubles the first tolerance
  // and makes the second four times as large. The loops above ensure that the step isn't zero.
  double const step = std::min(value - knots[before], knots[after] - value);
  *d1Tol = tols.getDerivTolMultiplier() * tols.getTol() / step;
  *d2Tol = tols.getDeriv2TolMultiplier() * tols.getTol() / (step * step);
  return ERR_SUCCESS;
}

Err GNurbSpline::findC2Discontinuities(Arr<ContinuityInfo>* infos, int* minContinuity, double const range[2],
                                       SplineContinuityToleranceInfo const* tols, bool checkG2) const {
  if (!infos) return ERR_BAD_ARGUMENTS;
  if (!isConstructed()) return ERR_FAILURE;
  SplineContinuityToleranceInfo const defaultTols;
  if (!tols) tols = &defaultTols;
  double own[2];
  (void)getGeomParamRange(own);

  infos->clear();
  // Stays 2 if no break is found, and this is what the caller then gets in minContinuity.
  int lowest = 2;
  for (InnerKnot const& knot : findInnerKnots(m_knots, m_degree, range ? range : own)) {
    // A knot of multiplicity m keeps degree - m derivatives continuous. In a cubic a single knot
    // is skipped, and a double one is evaluated.
    if (knot.multiplicity < m_degree - 1) continue;  // smooth by construction
    double d1Tol, d2Tol, before[3][3], after[3][3];
    if (computeNurbsDerivTolerances(m_knots, m_degree, knot.firstIdx, *tols, &d1Tol, &d2Tol)) return ERR_FAILURE;
    evaluateSide(knot.value, PS_BELOW, 2, before);
    // The upper side starts at the last knot of the run. At the first one the evaluation could
    // fall into a tiny span between knots that are only almost equal.
    evaluateSide(m_knots[knot.firstIdx + knot.multiplicity - 1], PS_ABOVE, 2, after);
    // A gap in position gives -1 whatever the derivatives are. The derivative tolerances matter
    // only for the parametric test.
    int const continuity = vecDist(before[0], after[0]) >= tols->getTol() ? -1
                           : checkG2                                      ? getGeometricContinuity(before, after)
                                     : getParametricContinuity(before, after, d1Tol, d2Tol);
    if (continuity == 2) continue;
    infos->append({knot.value, continuity});
    lowest = std::min(lowest, continuity);
  }
  if (minContinuity) *minContinuity = lowest;
  return ERR_SUCCESS;
}
