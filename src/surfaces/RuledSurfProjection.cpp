// Nearest points on ruled surfaces: Newton's method from the best of many rulings, and what helps where it can't end.
#include <algorithm>
#include <cmath>

#include "basalt/Reports.h"
#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "pictor/curves/GCurve.h"
#include "surfaces/RuledSurf.h"

static char const A_SOURCE[] = "RuledSurf";

namespace {

// The nearest point of a segment; t goes from 0 at its start to 1 at its end.
struct SegmentFoot {
  double pnt[3], t = 0, dist = 0;

  SegmentFoot() = default;
  SegmentFoot(double const* target, double const* start, double const* end, double minLength) {
    double dir[3], toTarget[3];
    vecSub(end, start, dir);
    vecSub(target, start, toTarget);
    double const lengthSqr = vecDot(dir, dir);
    if (lengthSqr >= minLength * minLength) t = std::clamp(vecDot(toTarget, dir) / lengthSqr, 0.0, 1.0);
    vecLinCom(1, start, t, dir, pnt);
    dist = vecDist(target, pnt);
  }
};

// Looks at the rulings in their order. Between two of them the foot is guessed from the line through their own feet; a
// cell that the point lies far beside is left out, unless the next one lies on the other side of it.
class GuessSearch {
 public:
  GuessSearch(RuledSurf const& surface, double const* pnt, double const (*corners)[2], int count)
      : m_surface(surface),
        m_pnt(pnt),
        m_corners(corners),
        m_count(count),
        m_stepU((corners[1][0] - corners[0][0]) / (count - 1)) {}

  void addRuling(double const* start, double const* end) {
    SegmentFoot const foot(m_pnt, start, end, m_eps);
    if (m_index == 0)
      m_first = foot;
    else
      examineCell(m_index - 1, m_last, foot);
    m_last = foot;
    ++m_index;
  }

  void getGuess(double* uv) const {
    if (m_bestDistSqr < UNSET_DOUBLE) {
      std::copy_n(m_best, 2, uv);
      return;
    }
    bool const isFirst = m_last.dist > m_first.dist;
    uv[0] = m_corners[isFirst ? 0 : 1][0];
    uv[1] = vAt(isFirst ? m_first.t : m_last.t);
  }

 private:
  double vAt(double t) const { return m_corners[0][1] + t * (m_corners[1][1] - m_corners[0][1]); }

  void examineCell(int cell, SegmentFoot const& from, SegmentFoot const& to) {
    double dir[3], toTarget[3], s = 0;
    vecSub(to.pnt, from.pnt, dir);
    vecSub(m_pnt, from.pnt, toTarget);
    double const lengthSqr = vecDot(dir, dir);
    if (lengthSqr >= m_eps * m_eps) {
      s = vecDot(toTarget, dir) / lengthSqr;
      int const side = s < -1 - DOUBLE_EPS ? -1 : s > 2 + DOUBLE_EPS ? 1 : 0;
      bool const isPassedBy = (side < 0 && cell > 0 && m_side != 1) || (side > 0 && cell < m_count - 2 && m_side != -1);
      m_side = side;
      if (isPassedBy) return;
    }
    double const uv[2] = {m_corners[0][0] + (cell + s) * m_stepU, vAt(from.t + s * (to.t - from.t))};
    double candidate[3];
    m_surface.evaluate(uv, candidate);
    double const distSqr = vecDistSqr(candidate, m_pnt);
    if (distSqr >= m_bestDistSqr) return;
    m_bestDistSqr = distSqr;
    std::copy_n(uv, 2, m_best);
  }

  RuledSurf const& m_surface;
  double const* m_pnt;
  double const (*m_corners)[2];
  int m_count;
  double m_stepU;
  double m_eps = TessEpsCntrl().getVertexEps();

  int m_index = 0, m_side = 0;  // m_side: where the point lay beside the cell before
  SegmentFoot m_first, m_last;
  double m_bestDistSqr = UNSET_DOUBLE, m_best[2] = {0, 0};
};

}

Err RuledSurf::findProjectionGuess(double const* pnt, double* uv) const {
  constexpr double MIN_RULINGS = 10, MAX_RULINGS = 500;
  double const tol = TessEpsCntrl().getTessTol();
  double corners[2][2];
  getWorkingCorners(corners);
  int count = 0, numV = 0;
  if (shouldKeepTessGrid() && initTessGrid(tol, false, &count, &numV)) {
    GuessSearch search(*this, pnt, corners, count);
    for (int i = 0; i < count; ++i) {
      double start[3], end[3];
      getTessGridPnt(i, corners[0][1], start);
      getTessGridPnt(i, corners[1][1], end);
      search.addRuling(start, end);
    }
    search.getGuess(uv);
    return ERR_SUCCESS;
  }

  double steps[2];
  if (getMeshStep(tol, TWO_PI, true, false, steps)) return ERR_FAILURE;
  if (steps[0] < DOUBLE_EPS) {
    A_WARN(5, "Very small mesh for RuledSurf.");
    return ERR_FAILURE;
  }
  double const extent = corners[1][0] - corners[0][0];
  count = static_cast<int>(std::clamp(std::trunc(extent / steps[0]), MIN_RULINGS, MAX_RULINGS));
  count += count % 2;
  GuessSearch search(*this, pnt, corners, count);
  for (int i = 0; i < count; ++i) {
    double const u = corners[0][0] + i * extent / (count - 1);
    double ends[2][3], start[3], end[3];
    for (int k = 0; k < 2; ++k) evaluateProfile(k, u, ends[k]);
    vecLinCom(1 - corners[0][1], ends[0], corners[0][1], ends[1], start);
    vecLinCom(1 - corners[1][1], ends[0], corners[1][1], ends[1], end);
    search.addRuling(start, end);
  }
  search.getGuess(uv);
  return ERR_SUCCESS;
}

namespace {

// Follows the foot on the straight line along each ruling to where it is nearest, wherever that may be. Slower than
// Newton's method, but it always arrives, unless the distance shrinks without end.
class FootFollower : public BracketedRoot {
 public:
  FootFollower(RuledSurf const& surface, double const* pnt) : m_surface(surface), m_pnt(pnt) {}

  Err f(double u, double* value) override {
    if (!value) return ERR_BAD_ARGUMENTS;
    double uv[2], foot[3], D1[2][3], toFoot[3];
    findFootOnRuling(u, uv);
    m_surface.evaluate(uv, foot, D1);
    vecSub(foot, m_pnt, toFoot);
    *value = vecDot(toFoot, D1[0]);  // half the derivative of the squared distance
    return ERR_SUCCESS;
  }

  Err find(double startU, double* uv) {
    constexpr int MAX_STEPS = 30;
    double slope = 0, nextSlope = 0, u = startU;
    f(u, &slope);
    double step = slope > 0 ? -0.01 : 0.01;
    for (int i = 0; i < MAX_STEPS; ++i, step *= 1.5) {
      f(u + step, &nextSlope);
      if (slope * nextSlope <= 0) {
        double root = u;
        Err const err = solve(u, u + step, &root);
        findFootOnRuling(root, uv);
        return err;
      }
      u += step;
    }
    return ERR_FAILURE;
  }

 private:
  void findFootOnRuling(double u, double* uv) const {
    double start[3], D1[2][3], toPnt[3];
    uv[0] = u;
    uv[1] = 0;
    m_surface.evaluate(uv, start, D1);
    vecSub(m_pnt, start, toPnt);
    double const lengthSqr = vecDot(D1[1], D1[1]);
    if (lengthSqr > DOUBLE_EPS * DOUBLE_EPS) uv[1] = vecDot(toPnt, D1[1]) / lengthSqr;
  }

  RuledSurf const& m_surface;
  double const* m_pnt;
};

// Where a point lies on the first or the last ruling; ERR_SINGULAR at a place where that ruling meets all others.
Err projectPntToEndRulings(RuledSurf const& surface, double const* pnt, double tol, double* uv) {
  double ends[2][2][3];
  for (int u = 0; u < 2; ++u)
    for (int v = 0; v < 2; ++v) surface.evaluate(UV(u, v), ends[u][v]);
  auto const isDegenerate = [&](int u) { return vecDist(ends[u][0], ends[u][1]) < tol; };
  for (int u = 0; u < 2; ++u)
    if (isDegenerate(u) && vecDist(pnt, ends[u][0]) < tol) return ERR_SINGULAR;
  for (int u = 0; u < 2; ++u) {
    SegmentFoot const foot(pnt, ends[u][0], ends[u][1], tol);
    if (isDegenerate(u) || foot.dist > tol) continue;
    for (int v = 0; v < 2; ++v)
      if (surface.isPoint(v) && vecDist(pnt, ends[u][v]) <= tol) return ERR_SINGULAR;
    uv[0] = u;
    uv[1] = foot.t;
    return ERR_SUCCESS;
  }
  return ERR_FAILURE;
}

}

Err RuledSurf::projectPntToSurf_(double const* pnt, double* uv, double* dist) const {
  double const target[3] = {pnt[0], pnt[1], pnt[2]}, eps = TessEpsCntrl().getVertexEps();
  uv[0] = uv[1] = 0;
  if (dist) *dist = UNSET_DOUBLE;
  double apex[3], apexV = 0;
  if (findApex(apex, &apexV) && vecDist(target, apex) <= eps) {
    uv[1] = apexV;
    return ERR_SINGULAR;
  }
  double guess[2];
  if (findProjectionGuess(target, guess)) return ERR_FAILURE;
  Err const err = projectPntToSurfByNewton(target, guess, uv);
  if (err == ERR_SINGULAR) {
    if (Err const endErr = projectPntToEndRulings(*this, target, eps, uv))
      return endErr == ERR_SINGULAR ? ERR_SINGULAR : ERR_FAILURE;
  } else if (err && FootFollower(*this, target).find(guess[0], uv)) {
    return ERR_FAILURE;
  }
  if (dist) {
    double foot[3];
    evaluate(uv, foot);
    *dist = vecDist(target, foot);
  }
  return ERR_SUCCESS;
}

Err RuledSurf::projectPntToSurfwGuess(double const* pnt, double* uv, double* dist, double const* guessUV) const {
  if (dist) *dist = 0;
  if (!pnt || !uv) {
    A_WARN(5, "Invalid input for RuledSurf::projectPntToSurfwGuess.");
    return ERR_BAD_ARGUMENTS;
  }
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
  isIsoparametricCurveLinear(1, start[1], &isStraight);
  if (!isStraight) {
    double ends[2][3];
    for (int i = 0; i < 2; ++i) evaluateProfile(i, start[0], ends[i]);
    double const eps = TessEpsCntrl().getVertexEps();
    SegmentFoot const onRuling(pnt, ends[0], ends[1], eps);
    if (onRuling.dist < eps && vecDist(ends[0], ends[1]) >= eps) start[1] = onRuling.t;
  }
  if (projectPntToSurfByNewton(pnt, start, uv)) return projectPntToSurf(pnt, uv, dist);
  if (dist) {
    evaluate(uv, foot);
    *dist = vecDist(foot, pnt);
  }
  return ERR_SUCCESS;
}
