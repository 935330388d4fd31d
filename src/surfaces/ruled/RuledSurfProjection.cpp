// Nearest points on ruled surfaces: Newton's method from the best of many rulings, and what helps where it can't end.
#include <algorithm>
#include <cmath>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/ruled/RuledSurf.h"
#include "surfaces/ruled/RuledSurfTessGrid.h"

static char const A_SOURCE[] = "RuledSurf";

namespace {

// The nearest point of the line through a ruling, which the point may lie far beyond: t is 0 at the ruling's start and 1 at
// its end.
struct LineFoot {
  double pnt[3], t = 0;

  LineFoot(double const* target, double const* start, double const* end, double minLength) {
    double dir[3], toTarget[3];
    vecSub(end, start, dir);
    vecSub(target, start, toTarget);
    double const lengthSqr = vecDot(dir, dir);
    if (lengthSqr >= minLength * minLength) t = vecDot(toTarget, dir) / lengthSqr;
    vecLinCom(1, start, t, dir, pnt);
  }
};

// The search among the rulings of a grid.
class RulingSearch {
 public:
  RulingSearch(RuledSurf const& surface, double const* pnt, RuledSurfTessGrid const& grid)
      : m_surface(surface), m_pnt(pnt), m_grid(grid) {}

  // The best of the guesses in the cells between neighbouring rulings. Of cells that lie well to one side of the point, only
  // those at the ends and where the side changes count.
  void findGuess(double* uv) const {
    int const count = m_grid.getNumUPnts();
    auto const getFoot = [&](int ruling) {
      return LineFoot(m_pnt, m_grid.m_pnts[ruling], m_grid.m_pnts[count + ruling], m_eps);
    };
    double bestDistSqr = UNSET_DOUBLE;
    int side = 0;  // -1: the point lies well before the cell, 1: well behind it
    LineFoot from = getFoot(0);
    for (int cell = 0; cell + 1 < count; ++cell) {
      LineFoot const to = getFoot(cell + 1);
      double s = 0;
      bool counts = true;
      if (vecDistSqr(from.pnt, to.pnt) >= m_eps * m_eps) {
        s = LineFoot(m_pnt, from.pnt, to.pnt, m_eps).t;
        int const sideBefore = side;
        side = s < -1 - DOUBLE_EPS ? -1 : s > 2 + DOUBLE_EPS ? 1 : 0;
        if (side == -1) counts = cell == 0 || sideBefore == 1;
        if (side == 1) counts = cell + 2 == count || sideBefore == -1;
      }
      if (counts) guessInCell(cell, s, std::lerp(from.t, to.t, s), &bestDistSqr, uv);
      from = to;
    }
  }

 private:
  void guessInCell(int cell, double s, double t, double* bestDistSqr, double* best) const {
    double const(*const box)[2] = m_grid.m_box;
    double const stepU = m_grid.getStepU();
    double const uv[2] = {box[0][0] + cell * stepU + s * stepU, std::lerp(box[0][1], box[1][1], t)};
    double candidate[3];
    m_surface.evaluate(uv, candidate);
    double const distSqr = vecDistSqr(candidate, m_pnt);
    if (distSqr >= *bestDistSqr) return;
    *bestDistSqr = distSqr;
    std::copy_n(uv, 2, best);
  }

  RuledSurf const& m_surface;
  double const* m_pnt;
  RuledSurfTessGrid const& m_grid;
  double m_eps = TessEpsCntrl().getVertexEps();
};

}

std::shared_ptr<RuledSurfTessGrid const> RuledSurf::findProjectionGrid() const {
  constexpr double MIN_RULINGS = 10, MAX_RULINGS = 500;
  double const tol = TessEpsCntrl().getTessTol();
  if (shouldKeepTessGrid())
    if (std::shared_ptr<RuledSurfTessGrid const> grid = findTessGrid(tol, false)) return grid;
  double corners[2][2], steps[2];
  (void)getWorkingCorners(corners);
  std::shared_ptr<RuledSurfTessGrid const> const kept = m_projectionGrid.get();
  if (kept && std::equal(&corners[0][0], &corners[0][0] + 4, &kept->m_box[0][0])) return kept;

  if (getMeshStep(tol, TWO_PI, /*useTessGrid=*/true, /*gridMode=*/false, steps)) return nullptr;
  if (steps[0] < DOUBLE_EPS) return A_FAIL(nullptr, 5, "Very small mesh for RuledSurf.");
  int count = static_cast<int>(std::clamp((corners[1][0] - corners[0][0]) / steps[0], MIN_RULINGS, MAX_RULINGS));
  count += count % 2;
  auto const grid = std::make_shared<RuledSurfTessGrid>(/*gridMode=*/false);
  std::copy_n(&corners[0][0], 4, &grid->m_box[0][0]);
  grid->m_pnts.resize(2 * count);
  for (int i = 0; i < count; ++i) {
    double ends[2][3];
    for (int k = 0; k < 2; ++k) evaluateProfile(k, corners[0][0] + i * grid->getStepU(), ends[k]);
    for (int k = 0; k < 2; ++k)
      vecLinCom(1 - corners[k][1], ends[0], corners[k][1], ends[1], grid->m_pnts[k * count + i]);
  }
  m_projectionGrid.set(grid);
  return grid;
}

namespace {

// Follows the foot on the straight line along each ruling to where it is nearest, wherever that may be. Slower than
// Newton's method, but it always arrives, unless the distance shrinks without end.
class FootFollower : public BracketedRoot {
 public:
  FootFollower(RuledSurf const& surface, double const* pnt) : m_surface(surface), m_pnt(pnt) {}

  Err f(double u, double* value) override {
    if (!value) return ERR_BAD_ARGUMENTS;
    *value = Foot(*this, u).slope;
    return ERR_SUCCESS;
  }

  Err find(double startU, double* uv) {
    constexpr int MAX_STEPS = 30;
    double slope = 0, nextSlope = 0, u = startU;
    (void)f(u, &slope);
    double step = slope > 0 ? -0.01 : 0.01;
    for (int i = 0; i < MAX_STEPS; ++i, step *= 1.5) {
      (void)f(u + step, &nextSlope);
      if (slope * nextSlope <= 0) {
        double root = u;
        Err const err = solve(u, u + step, &root);
        std::copy_n(Foot(*this, root).uv, 2, uv);
        return err;
      }
      u += step;
    }
    return ERR_FAILURE;
  }

  // Whether the domain holds a place nearer than a known one. Where rulings turn quickly it lies between two of those from
  // which the search began. Past a ruling that is far away the next ones can't be near yet.
  bool findNearer(double const (*corners)[2], double const* known, double dist, double* uv) {
    constexpr int MAX_STEPS = 80;  // between lines at random, one point in 40,000 still slips through
    if (!rulingsTurn(corners)) return false;
    double const endU = corners[1][0], minStep = (endU - corners[0][0]) / MAX_STEPS, speed = boundSpeed(corners);
    bool isFound = false;
    for (Foot foot(*this, corners[0][0]); foot.uv[0] < endU;) {
      double const u = foot.uv[0], skip = (foot.getDistToDomain(corners) - dist) / speed;
      Foot const next(*this, std::min(u + std::max(skip, minStep), endU));
      bool const isKnown = known[0] >= u && known[0] <= next.uv[0];
      if (skip < minStep && foot.slope <= 0 && next.slope >= 0 && !isKnown &&
          takeIfNearer(u, next.uv[0], corners, &dist, uv))
        isFound = true;
      foot = next;
    }
    return isFound;
  }

 private:
  // On the straight line along a ruling.
  struct Foot {
    double uv[2], dist = 0, rulingLength = 0;
    double slope = 0;  // half the derivative of the squared distance by u

    Foot(FootFollower const& follower, double u) : uv{u, 0} {
      double start[3], D1[2][3], D2[2][2][3], toFoot[3], alongU[3];
      follower.m_surface.evaluate(uv, start, D1, D2);
      vecSub(start, follower.m_pnt, toFoot);
      double const lengthSqr = vecDot(D1[1], D1[1]);
      if (lengthSqr > DOUBLE_EPS * DOUBLE_EPS) uv[1] = -vecDot(toFoot, D1[1]) / lengthSqr;
      vecLinCom(1, toFoot, uv[1], D1[1], toFoot);
      vecLinCom(1, D1[0], uv[1], D2[0][1], alongU);
      dist = vecLength(toFoot);
      rulingLength = std::sqrt(lengthSqr);
      slope = vecDot(toFoot, alongU);
    }

    double getDistToDomain(double const (*corners)[2]) const {
      return std::hypot(dist, (std::clamp(uv[1], corners[0][1], corners[1][1]) - uv[1]) * rulingLength);
    }
  };

  // Else no two stretches of the surface come close to each other, and the search would only cost time.
  bool rulingsTurn(double const (*corners)[2]) const {
    constexpr int NUM_STEPS = 4;
    constexpr double COSINE = 0.8660254037844387;  // 30 degrees
    double first[2][3], other[2][3];
    m_surface.evaluate(corners[0], nullptr, first);
    for (int i = 1; i <= NUM_STEPS; ++i) {
      double const u = std::lerp(corners[0][0], corners[1][0], static_cast<double>(i) / NUM_STEPS);
      m_surface.evaluate(UV(u, corners[0][1]), nullptr, other);
      if (vecDot(first[1], other[1]) < COSINE * vecLength(first[1]) * vecLength(other[1])) return true;
    }
    return false;
  }

  // No place of the domain moves faster with u.
  double boundSpeed(double const (*corners)[2]) const {
    double speeds[2] = {0, 0}, bound = DOUBLE_EPS;
    for (int i = 0; i < 2; ++i) (void)m_surface.getIsoLineDerivBound(1, i, 1, &speeds[i]);
    for (int i = 0; i < 2; ++i)
      bound = std::max(bound, std::abs(1 - corners[i][1]) * speeds[0] + std::abs(corners[i][1]) * speeds[1]);
    return bound;
  }

  // The nearest place of the rulings between two.
  bool takeIfNearer(double startU, double endU, double const (*corners)[2], double* dist, double* uv) {
    double root = startU;
    if (solve(startU, endU, &root)) return false;
    Foot const foot(*this, root);
    if (foot.dist >= *dist - DOUBLE_EPS || !Envelope(corners).pntInside(foot.uv, DOUBLE_EPS)) return false;
    *dist = foot.dist;
    std::copy_n(foot.uv, 2, uv);
    return true;
  }

  RuledSurf const& m_surface;
  double const* m_pnt;
};

// The closed form for a parallelogram, which may be too slim for Newton's method. ERR_NOT_APPLICABLE: it is none.
Err projectPntToPlanarRuledSurf(RuledSurf const& surface, double const* pnt, double* uv) {
  XYZ starts[2], sides[2];
  for (int i = 0; i < 2; ++i) {
    GCurve const* const profile = surface.getProfileCurve(i);
    if (!profile || profile->curveType() != GCT_LINE) return ERR_NOT_APPLICABLE;
    profile->getEnds(starts[i], sides[i]);
    sides[i] = sides[i] - starts[i];
  }
  double const length = sides[0].length();
  if (length < DOUBLE_EPS || !almostEqual(length, sides[1].length()) || !vecsAreParallel(sides[0], sides[1]) ||
      vecDot(sides[0], sides[1]) < 0)
    return ERR_NOT_APPLICABLE;

  XYZ const ruling = starts[1] - starts[0], toPnt = XYZ(pnt) - starts[0];
  XYZ across;
  vecDecompose(ruling, sides[0], nullptr, across);
  if (across.unit()) return ERR_SINGULAR;
  uv[1] = vecDot(toPnt, across) / vecDot(ruling, across);
  uv[0] = vecDot(toPnt - ruling * uv[1], sides[0]) / (length * length);
  return ERR_SUCCESS;
}

// Where a point lies on the first or the last ruling; ERR_SINGULAR at a place where that ruling meets all others.
Err projectPntToEndRulings(RuledSurf const& surface, double const* pnt, double tol, double* uv) {
  double ends[2][2][3];
  for (int u = 0; u < 2; ++u)
    for (int v = 0; v < 2; ++v) surface.evaluate(UV(u, v), ends[u][v]);
  auto const isDegenerate = [&](int u) { return vecDist(ends[u][0], ends[u][1]) < tol; };
  for (int u = 0; u < 2; ++u)
    if (isDegenerate(u) && vecDist(pnt, ends[u][0]) < tol) return ERR_SINGULAR;
  for (int u = 0; u < 2; ++u) {
    LineFoot const foot(pnt, ends[u][0], ends[u][1], tol);
    if (isDegenerate(u) || vecDist(pnt, foot.pnt) > tol) continue;
    for (int v = 0; v < 2; ++v)
      if (surface.isPoint(v) && vecDist(pnt, ends[u][v]) <= tol) return ERR_SINGULAR;
    uv[0] = u;
    uv[1] = foot.t;
    return ERR_SUCCESS;
  }
  return ERR_FAILURE;
}

// Beyond an end at which they rest profiles run back, beside their own points. True for a place there; the other one is as
// far before the end.
bool isPastRest(RuledSurf const& surface, double const* uv, double* beforeEnd) {
  constexpr double REST = 1e-3;  // of the speed halfway
  if (std::abs(uv[0] - 0.5) <= 0.5 + DOUBLE_EPS) return false;
  double const end = uv[0] < 0 ? 0 : 1;
  double atEnd[2][3], halfway[2][3];
  surface.evaluate(UV(end, uv[1]), nullptr, atEnd);
  surface.evaluate(UV(0.5, uv[1]), nullptr, halfway);
  beforeEnd[0] = 2 * end - uv[0];
  beforeEnd[1] = uv[1];
  return vecLength(atEnd[0]) < REST * vecLength(halfway[0]);
}

}

Err RuledSurf::projectPntToSurf_(double const* pnt, double* uv, double* dist) const {
  double const target[3] = {pnt[0], pnt[1], pnt[2]}, eps = TessEpsCntrl().getVertexEps();
  uv[0] = uv[1] = 0;
  if (dist) *dist = UNSET_DOUBLE;
  double apex[3], apexV = 0;
  if (findApex(apex, &apexV) && vecDist(target, apex) <= eps) {
    uv[1] = apexV;
    if (dist) *dist = vecDist(target, apex);
    return ERR_SINGULAR;
  }
  double guess[2] = {0, 0}, foot[3], newtonDist = 0;
  std::shared_ptr<RuledSurfTessGrid const> const grid = findProjectionGrid();
  if (!grid) return ERR_FAILURE;
  RulingSearch(*this, target, *grid).findGuess(guess);
  evaluate(guess, foot);
  double const guessDist = vecDist(target, foot);

  // Newton's method may be drawn to an apex, or to where the distance is greatest.
  Err err = projectPntToSurfByNewton(target, guess, uv, &newtonDist);
  if (err && !projectPntToPlanarRuledSurf(*this, target, uv)) {
    writeFoot(target, uv, nullptr, dist);
    return ERR_SUCCESS;
  }
  if (err == ERR_SINGULAR) err = projectPntToEndRulings(*this, target, eps, uv);
  if (err == ERR_SINGULAR) {
    if (dist) *dist = newtonDist;
    return err;
  }
  FootFollower follower(*this, target);
  auto const refineGuess = [&] {
    if (projectPntToSurfByNewton(target, guess, uv)) std::copy_n(guess, 2, uv);
  };
  if (err || newtonDist > guessDist + DOUBLE_EPS) {
    if (follower.find(guess[0], guess)) return ERR_FAILURE;
    refineGuess();
  }
  double corners[2][2], found = 0;
  (void)getWorkingCorners(corners);
  writeFoot(target, uv, nullptr, &found);
  if (found > eps && follower.findNearer(corners, uv, found, guess)) refineGuess();
  if (dist) writeFoot(target, uv, nullptr, dist);
  return ERR_SUCCESS;
}

Err RuledSurf::projectPntToSurfwGuess(double const* pnt, double* uv, double* dist, double const* guessUV) const {
  if (dist) *dist = 0;
  if (!pnt || !uv) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for RuledSurf::projectPntToSurfwGuess.");
  double apex[3], apexV = 0;
  if (findApex(apex, &apexV) && vecDist(pnt, apex) <= DOUBLE_EPS) {
    uv[1] = apexV;
    return ERR_SINGULAR;
  }
  if (!guessUV) return projectPntToSurf(pnt, uv, dist);

  double start[2] = {guessUV[0], guessUV[1]}, foot[3];
  evaluate(start, foot);
  if (vecDist(foot, pnt) < DOUBLE_EPS) {
    std::copy_n(start, 2, uv);
    return ERR_SUCCESS;
  }
  // A point on the ruling through the guess is found there, but on a straight isoline Newton's method is as quick.
  bool isStraight = false;
  (void)isIsoparametricCurveLinear(1, start[1], &isStraight);
  if (!isStraight) {
    double ends[2][3];
    for (int i = 0; i < 2; ++i) evaluateProfile(i, start[0], ends[i]);
    double const eps = TessEpsCntrl().getVertexEps();
    LineFoot const onRuling(pnt, ends[0], ends[1], eps);
    if (vecDist(pnt, onRuling.pnt) < eps && vecDist(ends[0], ends[1]) >= eps) start[1] = onRuling.t;
  }
  if (projectPntToSurfByNewton(pnt, start, uv, dist)) return projectPntToSurf(pnt, uv, dist);
  double within[2], distBeyond = 0, distWithin = 0;
  if (isPastRest(*this, uv, within)) {
    writeFoot(pnt, uv, nullptr, &distBeyond);
    if (!projectPntToSurfByNewton(pnt, within, within, &distWithin) && distWithin <= distBeyond + DOUBLE_EPS)
      writeFoot(pnt, within, uv, dist);
  }
  return ERR_SUCCESS;
}
