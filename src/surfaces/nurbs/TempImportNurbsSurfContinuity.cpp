// Where imported NURBS surfaces break.
#include <algorithm>
#include <cmath>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "pictor/curves/splines/SplineFunctions.h"
#include "surfaces/nurbs/TempImportNurbsSurf.h"

// Lists the interior knots where a surface is less than C2, or on request less than G2, and tests
// control nets for separable weights and for similar control curves. Multiple knots are
// candidates; for each, the surface is evaluated from both sides and the two sets of derivatives
// are compared. The curvature test reuses those derivatives and can lift a verdict to 2. The
// control net tests don't evaluate the surface; the similarity test relies on the weight test.
static char const A_SOURCE[] = "TempImportNurbsSurf";

// The breaks across u knots go to infos[0], those across v knots to infos[1]. ERR_NONE_FOUND means
// that the search succeeded without a break, and minContinuity is then 2; after ERR_FAILURE it is
// 0.
Err TempImportNurbsSurf::findC2Discontinuities(Arr<ContinuityInfo> (&infos)[2], int* minContinuity, bool checkG2,
                                               SplineContinuityToleranceInfo const* tols) const {
  for (Arr<ContinuityInfo>& breaks : infos) breaks.clear();
  if (minContinuity) *minContinuity = 0;
  SplineContinuityToleranceInfo const defaultTols;
  if (!tols) tols = &defaultTols;
  Envelope domain;
  bool usedEnvelope = false;
  if (getEnvelopeOrKnotDomain(&domain, &usedEnvelope)) return ERR_FAILURE;

  int lowest = 2;
  for (int dir = 0; dir < 2; ++dir) {
    double const range[2] = {domain[0][dir], domain[1][dir]};
    Arr<double> values;
    Arr<int> multiplicities, knotIndices;
    // At degree 1 even a single knot may be a fold.
    int const fewest = m_degrees[dir] == 1 ? 1 : 2;
    if (findMultipleInteriorKnots(m_knots[dir], m_degrees[dir], range, &values, &multiplicities, &knotIndices, fewest))
      return ERR_FAILURE;
    for (int i = 0; i < values.size(); ++i) {
      int continuity = -1;
      // The preset -1 stays if the tolerances can't be computed, so such a knot is listed like a
      // gap.
      if (isNurbsSurfC2AtMultipleKnot(dir, knotIndices[i], multiplicities[i], checkG2, &continuity, *tols)) continue;
      infos[dir].append({values[i], continuity});
      lowest = std::min(lowest, continuity);
    }
  }
  if (minContinuity) *minContinuity = lowest;
  return infos[0].empty() && infos[1].empty() ? ERR_NONE_FOUND : ERR_SUCCESS;
}

bool TempImportNurbsSurf::isNurbsSurfC2AtMultipleKnot(int direction, int knotIndex, int multiplicity, bool checkG2,
                                                      int* continuity,
                                                      SplineContinuityToleranceInfo const& tols) const {
  // A knot leaves degree minus multiplicity continuous derivatives: degree 5 with multiplicity 3
  // leaves two and passes here, multiplicity 4 leaves one and is tested below.
  if (multiplicity < m_degrees[direction] - 1) return true;  // smooth by construction
  double d1Tol = 0, d2Tol = 0;
  if (computeNurbsDerivTolerances(m_knots[direction], m_degrees[direction], knotIndex, tols, &d1Tol, &d2Tol))
    return A_FAIL(false, 8, "computeNurbsDerivTolerances failed in TempImportNurbsSurf::isNurbsSurfC2AtMultipleKnot.");

  auto const findContinuityAt = [&](double across) {
    double P[2][3], D1[2][2][3], D2[2][2][2][3];
    UV uv;
    uv[direction] = m_knots[direction][knotIndex];
    uv[1 - direction] = across;
    // Only the tested direction switches sides, so any difference between the two evaluations
    // comes from this knot.
    for (int side = 0; side < 2; ++side) {
      bool fromLeft[2] = {false, false};
      fromLeft[direction] = side == 0;
      eval(uv, fromLeft, P[side], D1[side], D2[side]);
    }
    if (vecDist(P[0], P[1]) >= tols.getTol()) return -1;

    // First derivatives across the knot, before and after it.
    double const *const left = D1[0][direction], *const right = D1[1][direction];
    auto const vanishes = [](double const* vec) {
      return std::all_of(vec, vec + 3, [](double x) { return std::abs(x) < DOUBLE_EPS; });
    };
    bool const goesOn = vecDist(left, right) < d1Tol && vecsAreParallel(left, right) == 1;
    // Where both derivatives vanish, as at a pole, they have no direction to compare, yet they
    // agree.
    bool const isSmooth = goesOn || (vanishes(left) && vanishes(right));
    // The mixed derivative crosses the knot only once, hence the tolerance of first derivatives.
    if (isSmooth && vecDist(D2[0][direction][direction], D2[1][direction][direction]) < d2Tol &&
        vecDist(D2[0][0][1], D2[1][0][1]) < d1Tol)
      return 2;
    // Asked even if the first derivatives differ: a change of speed at the knot breaks C1 but not
    // the shape.
    if (checkG2 && isNurbsSurfG2AtMultipleKnot(D1, D2)) return 2;
    return isSmooth ? 1 : 0;
  };
  Arr<double> const& across = m_knots[1 - direction];
  *continuity = 2;
  // The worst place decides. Repeated knots are skipped, as they would give the same place again.
  for (int i = 0; i < across.size(); ++i)
    if (i == 0 || across[i] != across[i - 1]) *continuity = std::min(*continuity, findContinuityAt(across[i]));
  return *continuity == 2;
}

// Within a tenth of a degree per unit length, and whenever all is small.
static bool areCurvaturesAlike(double a, double b) {
  constexpr double SMALL = 0.01, SLACK = 1e-5;
  double const gap = std::abs(a - b), largest = std::max(std::abs(a), std::abs(b));
  // 0.002 and 0.009 are alike by the second condition, as both and their gap stay within 0.01.
  // With 0.008 and -0.008 the gap is 0.016, so that condition fails.
  return gap <= largest * TENTH_DEGREE + SLACK || (largest <= SMALL && gap <= SMALL);
}

bool TempImportNurbsSurf::isNurbsSurfG2AtMultipleKnot(double const (*D1)[2][3], double const (*D2)[2][2][3]) const {
  XYZ normals[2];
  for (int side = 0; side < 2; ++side) vecCross(D1[side][0], D1[side][1], normals[side]);
  if (vecsAreParallelExact(normals[0], normals[1]) != 1) return false;  // opposite ones: a fold

  double curvatures[2][2], dirs[2][2][3];
  for (int side = 0; side < 2; ++side) {
    double first[2][2], second[2][2];
    // A null normal, as at a pole, counts as not G2.
    if (normals[side].unit() || computeFundamentalForms(D1[side], D2[side], normals[side], first, second) ||
        computePrincipalCurvatures(this, D1[side], first, second, curvatures[side], nullptr, dirs[side]))
      return false;
  }
  // Principal directions have no sense, so unlike the normals they may also be opposite.
  for (int k = 0; k < 2; ++k)
    if (!areCurvaturesAlike(curvatures[0][k], curvatures[1][k]) || !vecsAreParallel(dirs[0][k], dirs[1][k]))
      return false;
  return true;
}

// Weights are separable if each is a factor of its row times a factor of its column. With rows (1,
// 2) and (3, 6), 6 * 1 equals 3 * 2. The first row and column fulfil this trivially, so the loops
// start at 1.
bool TempImportNurbsSurf::hasSeparableWeights() const {
  int const numU = getNumControlPoints(0), numV = getNumControlPoints(1);
  auto const weight = [&](int i, int j) { return m_controlPoints[i * numV + j].w; };
  for (int i = 1; i < numU; ++i)
    for (int j = 1; j < numV; ++j)
      if (!almostEqual(weight(i, j) * weight(0, 0), weight(i, 0) * weight(0, j))) return false;
  return true;
}

// Tests whether the other control curves, once transformed, lie at constant z and are the
// reference curve scaled about the z axis. Separable weights are required first, since only then
// do the curves have the same weights up to a factor.
bool TempImportNurbsSurf::areControlCurvesSimilarToReferenceCurve(Trf const& trf, int direction,
                                                                  int referenceIndex) const {
  if (direction != 0 && direction != 1)
    return A_FAIL(false, 8, "Invalid input to TempImportNurbsSurf::areControlCurvesSimilarToReferenceCurve.");
  int const across = 1 - direction, count = getNumControlPoints(direction);
  int const steps[2] = {getNumControlPoints(1), 1};  // from one control point to the next in u and in v
  auto const place = [&](int i, int curve) {
    XYZ pnt;
    trf.transformPoint(&m_controlPoints[i * steps[direction] + curve * steps[across]].x, pnt);
    return pnt;
  };

  if (!hasSeparableWeights()) return false;
  Arr<XYZ> reference;
  for (int i = 0; i < count; ++i) {
    reference.append(place(i, referenceIndex));
    // The radii of the reference are divisors below, so none may be on the axis.
    if (std::hypot(reference[i].x, reference[i].y) <= DOUBLE_EPS)
      return A_FAIL(false, 8, "Invalid reference point in isNurbsSurfaceASurfRev.");
  }
  for (int curve = 0; curve < getNumControlPoints(across); ++curve) {
    if (curve == referenceIndex) continue;
    XYZ const start = place(0, curve);
    // The first point sets the scale that the others must repeat: radii 1, 1.4, 1 against 2, 2.8,
    // 2 give 0.5 throughout. A curve shrunk onto the axis has scale 0 and skips the test of
    // directions.
    double const scale = std::hypot(start.x, start.y) / std::hypot(reference[0].x, reference[0].y);
    for (int i = 0; i < count; ++i) {
      XYZ const pnt = place(i, curve);
      double const radius = std::hypot(pnt.x, pnt.y);
      if (!almostEqual(pnt.z, start.z) || !almostEqual(radius / std::hypot(reference[i].x, reference[i].y), scale) ||
          (radius > DOUBLE_EPS && !vecsAreParallel2d(pnt, reference[i])))
        return false;
    }
  }
  return true;
}
