// The cached rulings of ruled surfaces and the steps at which they are sampled.
#include "surfaces/ruled/RuledSurfTessGrid.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceQueries.h"
#include "pictor/curves/CurveFunctions.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "RuledSurf";

// Rulings are straight, so their ends bound them.
void RuledSurfTessGrid::fillBins() {
  int const count = getNumUPnts();
  m_bins.clear();
  m_bins.resize(count > 64 ? 8 : count > 36 ? 6 : count < 13 ? 0 : 4);
  for (int bin = 0; bin < m_bins.size(); ++bin)
    for (int i = getFirstRuling(bin); i <= getLastRuling(bin); ++i) {
      m_bins[bin].addPoint(m_pnts[i]);
      m_bins[bin].addPoint(m_pnts[count + i]);
    }
}

bool RuledSurfTessGrid::serves(double tol, double const (*box)[2], bool gridMode) const {
  if (m_tolerance > tol + DOUBLE_EPS || m_flag != gridMode) return false;
  for (int i = 0; i < 2; ++i)
    if (!(box[0][i] > m_box[0][i] - DOUBLE_EPS && box[1][i] < m_box[1][i] + DOUBLE_EPS)) return false;
  return true;
}

bool RuledSurf::tessGridIsOk(double tol, double const (*box)[2], bool gridMode) const {
  double corners[2][2];
  (void)getWorkingCorners(corners);
  std::shared_ptr<RuledSurfTessGrid const> const grid = m_ruledTessGrid.get();
  return grid && grid->serves(tol, box ? box : corners, gridMode);
}

// Counts stay doubles until they are clamped: an extent over a tiny step exceeds every integer.
static int getSampleCount(double extent, double step) {
  double const count = extent / step;
  return count > 3 ? static_cast<int>(std::min(std::trunc(count), 1000.0)) : 3;
}

std::shared_ptr<RuledSurfTessGrid const> RuledSurf::findTessGrid(double tol, bool gridMode) const {
  double corners[2][2], steps[2];
  (void)getWorkingCorners(corners);
  std::shared_ptr<RuledSurfTessGrid const> const kept = m_ruledTessGrid.get();
  if (kept && kept->serves(tol, corners, gridMode)) return kept;
  if (getMeshStep(tol, TWO_PI, false, gridMode, steps)) return nullptr;
  int count = getSampleCount(corners[1][0] - corners[0][0], steps[0]);
  count += count % 2;

  auto const grid = std::make_shared<RuledSurfTessGrid>(gridMode);
  grid->m_pnts.resize(2 * count);
  for (int i = 0; i < count; ++i) {
    double const u = std::lerp(corners[0][0], corners[1][0], static_cast<double>(i) / (count - 1));
    for (int end = 0; end < 2; ++end) evaluate(UV(u, corners[end][1]), grid->m_pnts[end * count + i]);
  }
  grid->m_numV = getSampleCount(corners[1][1] - corners[0][1], steps[1]);
  grid->m_tolerance = tol;
  std::copy_n(&corners[0][0], 4, &grid->m_box[0][0]);
  grid->fillBins();
  m_ruledTessGrid.set(grid);
  return grid;
}

bool RuledSurf::initTessGrid(double tol, bool gridMode, int* numU, int* numV) const {
  if (numU) *numU = 0;
  if (numV) *numV = 0;
  if (tol < 0 || !numU || !numV) return A_FAIL(false, 5, "Invalid input for RuledSurf::initTessGrid.");
  std::shared_ptr<RuledSurfTessGrid const> const grid = findTessGrid(tol, gridMode);
  if (!grid) return false;
  *numU = grid->getNumUPnts();
  *numV = grid->getNumVPnts();
  return true;
}

Err RuledSurf::getTessGridPnt(int ruling, double v, double* P) const {
  if (std::shared_ptr<RuledSurfTessGrid const> const grid = m_ruledTessGrid.get())
    return grid->getTessGridPnt(ruling, v, P);
  return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to RuledSurf::getTessGridPnt.");
}

void RuledSurf::releaseTessGrid() const { m_ruledTessGrid.set(nullptr); }

bool RuledSurf::shouldKeepTessGrid() const { return isSpline(0) || isSpline(1); }

namespace {

// The sine by which the profiles turn against each other about the ruling between them, and the longest ruling.
Err estimateMaxAbsSinAngle(GCurve const& curve1, GCurve const& curve2, double u0, double u1, int count, double* maxSin,
                           double* maxLength) {
  *maxSin = *maxLength = 0;
  if (u1 < u0 || count < 2) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to estimateMaxAbsSinAngle.");
  for (int i = 0; i < count; ++i) {
    double const u = std::lerp(u0, u1, static_cast<double>(i) / (count - 1));
    double pnts[2][3], tangents[2][3], ruling[3];
    curve1.evaluate(true, u, pnts[0], nullptr, nullptr, tangents[0]);
    curve2.evaluate(true, u, pnts[1], nullptr, nullptr, tangents[1]);
    vecSub(pnts[1], pnts[0], ruling);
    *maxLength = std::max(*maxLength, vecLength(ruling));
    if (!vecUnit(ruling)) *maxSin = std::max(*maxSin, std::abs(vecVolume(tangents[0], tangents[1], ruling)));
  }
  *maxSin = std::min(*maxSin, 1.0);
  return ERR_SUCCESS;
}

// How much the first derivative of a curve changes along it, at most.
class DerivChanges {
 public:
  explicit DerivChanges(GCurve const& curve) : m_params{curve.getEndParam(0)}, m_sums{0} {
    for (double const end = curve.getEndParam(1); m_params.back() < end;) {
      double const start = m_params.back(), next = std::min(curve.getNextKnot(start), end), length = next - start;
      // Where a periodic curve starts anew, rounding may take a knot into the span beside it.
      double const hair = 1e-3 * length;
      m_params.push_back(next);
      m_sums.push_back(m_sums.back() + length * curve.getBendBound(start + hair, next - hair));
    }
  }

  double getLength() const { return m_params.back() - m_params.front(); }

  // Within any stretch of that length. Where it changes most, the stretch starts or ends at a knot.
  double getMostWithin(double length) const {
    double most = 0;
    size_t from = 0, to = 0;
    for (size_t i = 0; i < m_params.size(); ++i)
      most = std::max(
          {most, m_sums[i] - getSum(m_params[i] - length, &from), getSum(m_params[i] + length, &to) - m_sums[i]});
    return most;
  }

 private:
  // Up to a parameter, which lies no lower than in the calls before.
  double getSum(double t, size_t* span) const {
    if (t <= m_params.front()) return 0;
    if (t >= m_params.back()) return m_sums.back();
    while (m_params[*span + 1] < t) ++*span;
    double const share = (t - m_params[*span]) / (m_params[*span + 1] - m_params[*span]);
    return std::lerp(m_sums[*span], m_sums[*span + 1], share);
  }

  std::vector<double> m_params, m_sums;
};

// The second derivative that steps of even length must heed, given its bound. Fitted splines have tiny spans where their speed
// changes at once, with second derivatives thousands of times as large as elsewhere: what a chord misses there is at most a
// quarter of its length times the change of the first derivative within it.
double getBendForSteps(GCurve const& curve, double tolerance, double bound) {
  if (curve.isC3Continuous()) return bound;
  DerivChanges const changes(curve);
  auto const isWithinTolerance = [&](double step) { return step * changes.getMostWithin(step) <= 4 * tolerance; };
  double step = std::sqrt(8 * tolerance / bound), tooLong = changes.getLength();
  if (!(step > 0 && step < tooLong && isWithinTolerance(step))) return bound;
  while (tooLong > 1.01 * step) {
    double const middle = std::sqrt(step * tooLong);
    (isWithinTolerance(middle) ? step : tooLong) = middle;
  }
  return 8 * tolerance / (step * step);
}

// The most spans that a profile needs for an angle between neighbouring chords; 1 without such a limit.
int getSpansForAngle(GCurve const* const* curves, double tolerance, double maxAngle) {
  int spans = 1;
  if (maxAngle >= TWO_PI - DOUBLE_EPS) return spans;
  for (int i = 0; i < 2; ++i) {
    int count = 2;
    if (curves[i] && curves[i]->getNumTessPnts(TessellationTols(tolerance, 0, maxAngle), &count))
      return A_FAIL(1, 5, "RuledSurf::getMeshStep may not satisfy maxAngle constraint.");
    spans = std::max(spans, count - 1);
  }
  return spans;
}

}

Err RuledSurf::getMeshStep(double tolerance, double maxAngle, bool useTessGrid, bool gridMode, double* steps,
                           bool* straight) const {
  if (straight) straight[0] = straight[1] = false;
  if (!steps || !(tolerance > DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for RuledSurf::getMeshStep.");
  steps[0] = steps[1] = UNSET_DOUBLE;
  double corners[2][2];
  (void)getWorkingCorners(corners);
  double const extentU = corners[1][0] - corners[0][0], extentV = corners[1][1] - corners[0][1];

  // The deviation of chords grows with the square of the step.
  std::shared_ptr<RuledSurfTessGrid const> const grid = useTessGrid ? m_ruledTessGrid.get() : nullptr;
  if (grid && shouldKeepTessGrid() && grid->serves(tolerance, corners, gridMode)) {
    double const factor = std::sqrt(tolerance / grid->m_tolerance);
    steps[0] = factor * extentU / grid->getNumUPnts();
    steps[1] = factor * extentV / grid->m_numV;
    return ERR_SUCCESS;
  }

  GCurve const* const curves[2] = {curveAt(0), curveAt(1)};
  int count = 2;
  double bend = 0;  // bounds the second derivatives by u
  for (GCurve const* curve : curves) {
    if (!curve) continue;
    double const length = curve->getEndParam(1) - curve->getEndParam(0);
    double bound = 0;
    if (getSecondDerivBoundForCurve(curve, tolerance, gridMode, &bound)) {
      A_WARN(5, "getDeriv2Bound failed; using parametric bound.");
      bound = curve->getDerivBound(2);
    }
    bound = getBendForSteps(*curve, tolerance, bound);
    int needed = 2;
    if (getNumTessPntsFromDeriv2Bnd(tolerance, bound, length, &needed)) return ERR_FAILURE;
    count = std::max(count, needed);
    bend = std::max(bend, length * length * bound);
  }
  // Splines that all but have a cusp ask for millions of steps, long wavy walls for more than ten thousand.
  constexpr int MOST_STEPS = 20000;
  count = std::min(count, MOST_STEPS);
  bend = std::min(bend, 8 * tolerance * MOST_STEPS * MOST_STEPS);
  int const spansForAngle = getSpansForAngle(curves, tolerance, maxAngle);
  // The counts hold for the profiles' own ranges, whatever the extent in u.
  if (!curves[0] || !curves[1]) {
    steps[0] = 1.0 / std::max(count - 1, spansForAngle);
    steps[1] = extentV;
    return ERR_SUCCESS;
  }

  double sine = 0, longestRuling = 0;
  if (estimateMaxAbsSinAngle(*curves[0], *curves[1], corners[0][0], corners[1][0], count, &sine, &longestRuling))
    return ERR_FAILURE;
  double const twist = std::asin(sine);
  double numV = std::max(1.0, std::ceil(twist / std::min(maxAngle, TessDefaults::TessAngleTol)));
  if (bend < DOUBLE_EPS) numV = std::max(numV, std::ceil(std::sqrt(longestRuling * twist / (8 * tolerance))));
  double const sag = std::max(curves[0]->approxLength(), curves[1]->approxLength()) * twist / (8 * numV);
  double const numU = std::ceil((sag + std::sqrt(sag * sag + tolerance * bend / 2)) / (2 * tolerance)) + 1;
  if (!(numU >= 1)) return A_FAIL(ERR_FAILURE, 5, "Invalid computation in RuledSurf::getMeshStep.");
  steps[0] = 1 / std::max(numU, static_cast<double>(spansForAngle));
  steps[1] = extentV / numV;
  return ERR_SUCCESS;
}

Err RuledSurf::getUVGridDimsFor3DSizeBound(double const* sizeBound, double* steps, Envelope const* env) const {
  if (steps) steps[0] = steps[1] = 0;
  if (!sizeBound || !steps || !(sizeBound[0] > DOUBLE_EPS) || !(sizeBound[1] > DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for RuledSurf::getUVGridDimsFor3DSizeBound.");
  Envelope used;
  double extent[2], translation[3];
  if (getEnvToUse(this, env, &used, extent)) return ERR_BAD_ARGUMENTS;
  if (extent[0] <= DOUBLE_EPS || extent[1] <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Degenerate ruled surface.");
  bool extruded = false;
  if (isExtrudedRuledSurf(&extruded, nullptr, translation)) return ERR_FAILURE;
  if (!extruded) return ERR_UNSUPPORTED;
  double const rulingLength = vecLength(translation);
  if (rulingLength <= DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 5,
                  "maxRulingLengthBetweenProfiles was not set correctly, or the ruled surface is degenerate.");
  double speed = 0;
  for (int i = 0; i < 2; ++i) {
    GCurve const& curve = *curveAt(i);
    speed = std::max(speed, (curve.getEndParam(1) - curve.getEndParam(0)) * curve.getDerivBound(1));
  }
  if (speed <= DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 5, "maxNormalizedSpeed was not set correctly, or the ruled surface is degenerate.");
  steps[0] = sizeBound[0] / speed;
  steps[1] = sizeBound[1] / rulingLength;
  return ERR_SUCCESS;
}
