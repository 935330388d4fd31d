// Nearest points on imported NURBS surfaces.
#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/nurbs/ControlCurveConversion.h"
#include "surfaces/nurbs/TempImportNurbsSurf.h"
#include "surfaces/nurbs/TempImportNurbsSurfTessGrid.h"

static char const A_SOURCE[] = "TempImportNurbsSurf";

// As many steps in each span as the degree. Within a span they run downwards, and of equally near points the first wins.
static Arr<double> getSamples(Arr<double> knots, int degree) {
  NurbsSurfaceSimplificationUtils::removeDuplicates(knots);
  Arr<double> samples;
  samples.append(knots[0]);
  for (int a = 0; a + 1 < knots.size(); ++a) {
    for (int i = 1; i < degree; ++i) {
      double const t = double(i) / degree;
      samples.append((1 - t) * knots[a + 1] + t * knots[a]);
    }
    samples.append(knots[a + 1]);
  }
  return samples;
}

void TempImportNurbsSurf::initTessGrid() const {
  if (isEmpty()) return A_WARN(8, "Invalid input for TempImportNurbsSurf::initTessGrid.");
  auto const grid = std::make_shared<TempImportNurbsSurfTessGrid>();
  for (int i = 0; i < 2; ++i) {
    grid->m_samples[i] = getSamples(m_knots[i], m_degrees[i]);
    grid->m_box[0][i] = grid->m_samples[i].front();
    grid->m_box[1][i] = grid->m_samples[i].back();
  }
  grid->m_pnts.reserve(grid->getNumUPnts() * grid->getNumVPnts());
  for (double const v : grid->m_samples[1])
    for (double const u : grid->m_samples[0]) evaluate(UV(u, v), grid->m_pnts.extend());
  grid->groupPnts();
  std::lock_guard const lock(m_gridMutex);
  m_grid = grid;
}

static UV findNearestSample(TempImportNurbsSurfTessGrid const& grid, double const* pnt,
                            double const* except = nullptr) {
  int const nearest = grid.findNearestPnt(pnt, except), numU = grid.getNumUPnts();
  return UV(grid.m_samples[0][nearest % numU], grid.m_samples[1][nearest / numU]);
}

Err TempImportNurbsSurf::projectPntToSurf_(double const* pnt, double* uv, double* dist) const {
  if (isEmpty()) return A_FAIL(ERR_FAILURE, 8, "Invalid input for TempImportNurbsSurf::projectPntToSurf.");
  auto const getGrid = [&] {
    std::lock_guard const lock(m_gridMutex);
    return m_grid;
  };
  std::shared_ptr<TempImportNurbsSurfTessGrid const> grid = getGrid();
  if (!grid) {
    initTessGrid();
    grid = getGrid();
  }
  UV const start = findNearestSample(*grid, pnt);
  double P[3], D1[2][3];
  evaluate(start, P, D1);
  double const startDist = vecDist(P, pnt);
  // At a pole the distance doesn't tell which way to go. Unless the pole itself is nearest, a sample beside it does.
  if (startDist > DOUBLE_EPS && (vecLength(D1[0]) <= DOUBLE_EPS || vecLength(D1[1]) <= DOUBLE_EPS)) {
    double found = 0;
    if (!projectPntToSurfwGuess(pnt, uv, &found, findNearestSample(*grid, pnt, P)) && found < startDist - DOUBLE_EPS &&
        Envelope(grid->m_box).pntInside(uv, DOUBLE_EPS)) {
      if (dist) *dist = found;
      return ERR_SUCCESS;
    }
  }
  double found = 0;
  Err err = projectPntToSurfwGuess(pnt, uv, &found, start);
  UV before = start;
  if (err || found > DOUBLE_EPS)
    before = UV(findStartBeforeCrease(pnt, start, 0), findStartBeforeCrease(pnt, start, 1));
  for (UV const& other : {UV(before.u, start.v), UV(start.u, before.v), before}) {
    if (other == start || (!err && found <= DOUBLE_EPS)) continue;
    UV otherUV;
    double otherDist = 0;
    if (projectPntToSurfByNewton(pnt, other, otherUV, &otherDist) || (!err && otherDist >= found - DOUBLE_EPS) ||
        !Envelope(grid->m_box).pntInside(otherUV, DOUBLE_EPS))
      continue;
    err = ERR_SUCCESS;
    found = otherDist;
    std::copy_n(&otherUV.u, 2, uv);
  }
  if (dist) *dist = found;
  return err;
}

// A search from a crease follows the span behind it. If the way down leads into the one before: its middle. Else the start.
double TempImportNurbsSurf::findStartBeforeCrease(double const* pnt, double const* start, int dir) const {
  Arr<double> const& knots = m_knots[dir];
  double const* const first = std::lower_bound(knots.begin(), knots.end(), start[dir] - DOUBLE_EPS);
  double const* const next = std::upper_bound(first, knots.end(), start[dir] + DOUBLE_EPS);
  if (next - first < m_degrees[dir] || first == knots.begin() || next == knots.end()) return start[dir];
  bool const fromLeft[2] = {dir == 0, dir == 1};
  double P[3], D1[2][3];
  eval(start, fromLeft, P, D1);
  return vecDot(XYZ(pnt) - XYZ(P), D1[dir]) < 0 ? (first[-1] + start[dir]) / 2 : start[dir];
}

Err TempImportNurbsSurf::projectPntToSurfwGuess(double const* pnt, double* uv, double* dist,
                                                double const* guessUV) const {
  if (dist) *dist = 0;
  if (!pnt || !uv || !guessUV || isEmpty())
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for TempImportNurbsSurf::projectPntToSurfwGuess.");
  UV const guess = guessUV;  // may be the array of the result
  double found = 0;
  Err err = projectPntToSurfByNewton(pnt, guess, uv, &found);
  if (err) err = minimizeDistance(pnt, guess, /*withinKnots=*/false, uv, &found);
  // Beyond the knots the minimum may lie at infinity.
  if (err)
    err = minimizeDistance(pnt, guess, /*withinKnots=*/true, uv, &found);
  else if (isDoubtful(pnt, guess, uv, found))
    findNearerPlace(pnt, guess, uv, &found);
  if (dist) *dist = found;
  return err;
}

// Newton's method ends wherever the distance is stationary: also at the far side of a tube or, where the weights are
// uneven, far beyond the knots. Then the surface may have a nearer place.
bool TempImportNurbsSurf::isDoubtful(double const* pnt, double const* guess, double const* uv, double dist) const {
  double domain[2][2], P[3], D1[2][3], D2[2][2][3];
  if (dist <= TessEpsCntrl().getVertexEps() || getKnotDomain(domain)) return false;
  if (!Envelope(domain).pntInside(uv, DOUBLE_EPS)) return true;
  evaluate(guess, P);
  if (dist > vecDist(P, pnt) + DOUBLE_EPS) return true;

  evaluate(uv, P, D1, D2);
  XYZ const gap = XYZ(P) - XYZ(pnt);
  auto const getCurvature = [&](int i, int j) { return vecDot(gap, D2[i][j]) + vecDot(D1[i], D1[j]); };
  double const mixed = getCurvature(0, 1), along = getCurvature(0, 0);
  return along < 0 || along * getCurvature(1, 1) < mixed * mixed;
}

// Looks between the knots: a point beside the surface keeps its place beyond them unless there is a nearer one.
void TempImportNurbsSurf::findNearerPlace(double const* pnt, double const* guess, double* uv, double* dist) const {
  if (!m_controlBox.isEmpty() && !m_controlBox.contains(pnt, *dist)) return;
  UV between, refined;
  double betweenDist = 0, refinedDist = 0;
  if (minimizeDistance(pnt, guess, /*withinKnots=*/true, between, &betweenDist) || betweenDist >= *dist - DOUBLE_EPS)
    return;
  bool const isRefined = !projectPntToSurfByNewton(pnt, between, refined, &refinedDist) && refinedDist < betweenDist;
  std::copy_n(isRefined ? &refined.u : &between.u, 2, uv);
  *dist = isRefined ? refinedDist : betweenDist;
}

// For where Newton's method fails, as at creases and singular points.
Err TempImportNurbsSurf::minimizeDistance(double const* pnt, double const* guess, bool withinKnots, double* uv,
                                          double* dist) const {
  constexpr int MAX_ITERATIONS = 1000;
  constexpr double ON_SURFACE = 1e-10, VALUE_TOL = 1e-10, LARGEST_PARAM_TOL = 1e-11;
  double P[3], D1[2][3], N[3];
  evaluate(guess, P, D1, nullptr, N);
  *dist = vecDist(P, pnt);
  if (*dist < ON_SURFACE) {
    std::copy_n(guess, 2, uv);
    return ERR_SUCCESS;
  }

  double steps[2], paramTols[2];
  if (vecIsNull(N))
    A_WARN(5,
           "Singular point in TempImportNurbsSurf::projectPntToSurfwGuess - cannot compute surface normal; result may "
           "be incorrect.");
  for (int i = 0; i < 2; ++i) {
    double const speed = vecLength(D1[i]);
    steps[i] = 0.001 * std::abs(m_knots[i].back() - m_knots[i].front());
    paramTols[i] = speed > DOUBLE_EPS ? std::min(LARGEST_PARAM_TOL, VALUE_TOL / speed) : LARGEST_PARAM_TOL;
    double components[2];
    if (vecIsNull(N) || findVecComponents2(XYZ(P) - XYZ(pnt), D1[i], N, components)) continue;
    double const half = components[0] / 2;
    if (std::abs(components[0]) > DOUBLE_EPS && steps[i] > std::abs(half)) steps[i] = half;
  }

  // Mirrored at the end knots, since a simplex that may not cross them collapses there.
  auto const getPlace = [&](int i, double t) {
    if (!withinKnots) return t;
    double const first = m_knots[i].front(), length = m_knots[i].back() - first, way = std::abs(t - first);
    return first + (way <= length ? way : std::abs(std::remainder(way, 2 * length)));
  };
  NelderMeadSimplexMethod method(2, [&](double const* at, double* value) {
    double foot[3];
    evaluate(UV(getPlace(0, at[0]), getPlace(1, at[1])), foot);
    *value = vecDist(foot, pnt);
    return ERR_SUCCESS;
  });
  double best[2];
  Err const err = method.minimize(guess, steps, paramTols, VALUE_TOL, MAX_ITERATIONS, best, dist);
  for (int i = 0; i < 2; ++i) best[i] = getPlace(i, best[i]);
  // A coordinate that doesn't move the point is as good where it was.
  for (int i = 0; i < 2; ++i) {
    if (vecLength(D1[i]) > DOUBLE_EPS) continue;
    UV other = best;
    other[i] = guess[i];
    evaluate(other, P);
    if (vecDist(P, pnt) <= *dist + DOUBLE_EPS) best[i] = guess[i];
  }
  std::copy_n(best, 2, uv);
  return err;
}
