// The nearest point of a bicubic spline surface: a pass over the tessellation grid, refined by Newton's method.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/TessGrid.h"
#include "surfaces/hermite/HermiteSurf.h"

static char const A_SOURCE[] = "HermiteSurf";

namespace {

bool isWithin(double x, double lo, double hi) { return x >= lo - DOUBLE_EPS && x <= hi + DOUBLE_EPS; }

}

// Two triangles fill each cell of the grid. One above which the point stands gives a start for the refinement.
class HermiteSurf::PointProjector {
 public:
  PointProjector(HermiteSurf const& surface, double const* pnt, double tessTol)
      : m_surface(surface),
        m_grid(*surface.m_tessGrid),
        m_gridPnts(reinterpret_cast<XYZ const*>(m_grid.m_pnts.data())),
        m_pnt(pnt),
        m_tessTol(tessTol) {
    m_counts[0] = m_grid.getNumUPnts();
    m_counts[1] = m_grid.getNumVPnts();
  }

  Err project(double* uv, double* dist) {
    if (m_counts[0] < 2 || m_counts[1] < 2) return A_FAIL(ERR_FAILURE, 5, "Invalid number of tessellation points.");
    // The grid may have been made for a larger envelope: its own box tells where its points are.
    for (int i = 0; i < 2; ++i) m_steps[i] = (m_grid.m_box[1][i] - m_grid.m_box[0][i]) / (m_counts[i] - 1);
    // The order of the cells decides between feet that are equally near.
    if (Err const err = m_grid.visitCellsNear(m_pnt, [this](int i, int j) { return searchCell(i, j); })) return err;
    if (m_bestSq >= UNSET_DOUBLE) return A_FAIL(ERR_FAILURE, 5, "minDistSq is unset.");

    if (m_hasRefined) {
      vecScale2d(m_refined, 1, uv);
      if (dist) *dist = std::sqrt(m_bestSq);
    } else if (Err const err = refineBestCorner(uv, dist)) {
      return err;
    }
    m_surface.adjustUVForPeriodicities(uv, uv);
    return m_surface.moveOntoPole(uv) || m_surface.isSingularPoint(uv) ? ERR_SINGULAR : ERR_SUCCESS;
  }

 private:
  struct Cell {
    int at[2];
    XYZ const* pnts[4];  // at (0, 0), (1, 0), (0, 1), (1, 1)
    double nearestSq;
    bool improved;  // one of its corners is the best so far
  };

  Err searchCell(int i, int j) {
    XYZ const* const low = m_gridPnts + i + j * m_counts[0];
    Cell cell{{i, j}, {low, low + 1, low + m_counts[0], low + m_counts[0] + 1}, UNSET_DOUBLE, false};
    for (int k = 0; k < 4; ++k) {
      double const distSq = vecDistSqr(*cell.pnts[k], m_pnt);
      cell.nearestSq = std::min(cell.nearestSq, distSq);
      if (!(distSq < m_bestSq)) continue;
      m_bestSq = distSq;
      m_bestCorner = getCorner(cell, k);
      m_hasRefined = false;
      cell.improved = true;
    }
    if (cell.nearestSq >= UNSET_DOUBLE) return A_FAIL(ERR_FAILURE, 5, "minDistSqToCellCorners is unset.");
    for (bool const isSecond : {false, true}) searchTriangle(cell, isSecond);
    return ERR_SUCCESS;
  }

  UV getCorner(Cell const& cell, int k) const {
    return UV(m_grid.m_box[0]) + UV((cell.at[0] + k % 2) * m_steps[0], (cell.at[1] + k / 2) * m_steps[1]);
  }

  // The first triangle stands at the cell's low corner, the second at the high one.
  void searchTriangle(Cell const& cell, bool isSecond) {
    int const base = isSecond ? 3 : 0, first = isSecond ? 2 : 1, second = isSecond ? 1 : 2;
    XYZ const edges[2] = {*cell.pnts[first] - *cell.pnts[base], *cell.pnts[second] - *cell.pnts[base]};
    XYZ const way = m_pnt - *cell.pnts[base];
    if (!isAtBorder(cell) && isClearlyOutside(way, edges)) return;
    double place[2];
    if (findVecComponents2(way, edges[0], edges[1], place)) return;
    if (!(place[0] + place[1] <= 1 + DOUBLE_EPS)) return;
    if ((place[0] < -DOUBLE_EPS || place[1] < -DOUBLE_EPS) && !isJustBeyondBorder(cell, isSecond, edges, place)) return;

    double const sign = isSecond ? -1 : 1;
    UV const start = getCorner(cell, base) + UV(place[0] * m_steps[0], place[1] * m_steps[1]) * sign;
    if (m_hasRefined) {
      double P[3];
      m_surface.evaluate(start, P);
      if (!(vecDistSqr(P, m_pnt) <= cell.nearestSq + DOUBLE_EPS)) return;
    }
    refine(cell, start);
  }

  bool isAtBorder(Cell const& cell) const {
    return cell.at[0] == 0 || cell.at[1] == 0 || cell.at[0] == m_counts[0] - 2 || cell.at[1] == m_counts[1] - 2;
  }

  // Spares most triangles the exact components. False where those have to decide.
  static bool isClearlyOutside(XYZ const& way, XYZ const* edges) {
    constexpr double MARGIN = 1e-3, SLIMMEST = 1e-6;
    double const aa = vecDot(edges[0], edges[0]), ab = vecDot(edges[0], edges[1]), bb = vecDot(edges[1], edges[1]);
    double const det = aa * bb - ab * ab;
    if (!(det > SLIMMEST * aa * bb)) return false;
    double const wa = vecDot(way, edges[0]), wb = vecDot(way, edges[1]);
    double const a = wa * bb - wb * ab, b = wb * aa - wa * ab;  // times det
    return a < -MARGIN * det || b < -MARGIN * det || a + b > (1 + MARGIN) * det;
  }

  // A point up to two tessellation tolerances outside the grid belongs to the triangle at the border.
  bool isJustBeyondBorder(Cell const& cell, bool isSecond, XYZ const* edges, double const* place) {
    bool atLow[2], atHigh[2], isBorder[2];
    for (int i = 0; i < 2; ++i) {
      atLow[i] = cell.at[i] == 0;
      atHigh[i] = cell.at[i] == m_counts[i] - 2;
      isBorder[i] = isSecond ? atHigh[i] : atLow[i];
    }
    if (!isBorder[0] && !isBorder[1]) return false;
    double const lengths[2] = {edges[0].length(), edges[1].length()};
    if (lengths[0] < DOUBLE_EPS || lengths[1] < DOUBLE_EPS) {
      if (!std::exchange(m_hasWarned, true)) A_WARN(5, "Degenerate cell.");
      return false;
    }
    for (int i = 0; i < 2; ++i) {
      double const slack = 2 * m_tessTol / lengths[i];
      bool const reachesBeyondEnd = isSecond && atLow[i] && atHigh[1 - i];
      if (!isWithin(place[i], isBorder[i] ? -slack : 0, reachesBeyondEnd ? 1 + slack : 1)) return false;
    }
    return true;
  }

  void refine(Cell const& cell, UV const& start) {
    UV uv;
    double dist = 0;
    Err const err = m_surface.projectPntToSurfByNewton(m_pnt, start, uv, &dist);
    if ((err && err != ERR_SINGULAR) || !(dist * dist < m_bestSq + DOUBLE_EPS)) return;
    if (cell.improved && !Envelope(m_grid.m_box).pntInside(uv, DOUBLE_EPS)) {
      UV other;
      double otherDist = 0;
      if (!m_surface.projectPntToSurfByNewton(m_pnt, m_bestCorner, other, &otherDist) && otherDist < dist) {
        uv = other;
        dist = otherDist;
      }
    }
    m_bestSq = dist * dist;
    m_refined = uv;
    m_hasRefined = true;
  }

  // When no triangle lies under the point. A point beside the surface may have no foot at all: then the corner remains in
  // the outputs, although that is a failure.
  Err refineBestCorner(double* uv, double* dist) const {
    double found = UNSET_DOUBLE;
    refineFrom(m_bestCorner, uv, &found);
    refineAroundPole(uv, &found);
    bool const hasFoot = found < UNSET_DOUBLE;
    if (!hasFoot || found * found > m_bestSq + DOUBLE_EPS) {
      double P[3];
      vecScale2d(m_bestCorner, 1, uv);
      m_surface.evaluate(uv, P);
      found = vecDist(P, m_pnt);
    }
    if (dist) *dist = found;
    return hasFoot ? ERR_SUCCESS : ERR_FAILURE;
  }

  // Changes the outputs only for a foot that is nearer than theirs.
  void refineFrom(UV const& start, double* uv, double* dist) const {
    UV foot;
    double footDist = 0;
    Err const err = m_surface.projectPntToSurfByNewton(m_pnt, start, foot, &footDist);
    if ((err && err != ERR_SINGULAR) || footDist >= *dist - DOUBLE_EPS) return;
    vecScale2d(foot, 1, uv);
    *dist = footDist;
  }

  // Newton's method doesn't get away from a best corner that is a pole, but the foot may lie on any side of it.
  void refineAroundPole(double* uv, double* dist) const {
    double D1[2][3];
    m_surface.evaluate(m_bestCorner, nullptr, D1);
    for (int const around : {0, 1}) {
      if (vecLength(D1[around]) >= DOUBLE_EPS) continue;
      int const away = 1 - around;
      bool const isAtStart = m_bestCorner[away] < m_grid.m_box[0][away] + m_steps[away] / 2;
      UV start = m_bestCorner;
      start[away] += isAtStart ? m_steps[away] : -m_steps[away];
      for (int k = 0; k < m_counts[around]; ++k) {
        start[around] = m_grid.m_box[0][around] + k * m_steps[around];
        refineFrom(start, uv, dist);
      }
    }
  }

  HermiteSurf const& m_surface;
  TessGrid const& m_grid;
  XYZ const* m_gridPnts;  // row by row
  XYZ m_pnt;
  double m_tessTol;
  int m_counts[2];
  double m_steps[2];
  bool m_hasWarned = false;

  double m_bestSq = UNSET_DOUBLE;
  UV m_bestCorner;
  bool m_hasRefined = false;  // the best is a refined point, else a corner
  UV m_refined;
};

Err HermiteSurf::projectPntToSurf_(double const* pnt, double* uv, double* dist) const {
  if (uv) uv[0] = uv[1] = 0;
  if (dist) *dist = UNSET_DOUBLE;
  if (!pnt || !uv) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for HermiteSurf::projectPntToSurf.");
  double const tessTol = TessEpsCntrl().getTessTol();
  if (!initTessGrid(tessTol, false, nullptr, nullptr) || !m_tessGrid)
    return A_FAIL(ERR_FAILURE, 5, "initTessGrid failed in HermiteSurf::projectPntToSurf.");
  return PointProjector(*this, pnt, tessTol).project(uv, dist);
}

Err HermiteSurf::projectPntToSurfwGuess(double const* pnt, double* uv, double* dist, double const* guessUV) const {
  if (!guessUV) return projectPntToSurf(pnt, uv, dist);
  Err const err = projectPntToSurfByNewton(pnt, guessUV, uv, dist);
  if (err && err != ERR_SINGULAR) return ERR_FAILURE;
  return moveOntoPole(uv) ? ERR_SINGULAR : err;
}

// Newton's method may stop just beside a pole, with any value of the parameter that is free there.
bool HermiteSurf::moveOntoPole(double* uv) const {
  for (int const across : {0, 1})
    for (bool const isAtEnd : {false, true}) {
      SplineSrfNode const& tip = isAtEnd ? m_NodeArray.back() : m_NodeArray.front();
      if (!isNegligible(tip.m_iTangent[1 - across])) continue;
      double foot[3];
      evaluate(uv, foot);
      if (vecDist(foot, tip.m_iPoint) > DOUBLE_EPS) continue;
      UV pole(uv);
      pole[across] = isAtEnd ? getParamArr(across).back() : getParamArr(across).front();
      if (!isSingularPoint(pole)) continue;
      uv[across] = pole[across];
      return true;
    }
  return false;
}
