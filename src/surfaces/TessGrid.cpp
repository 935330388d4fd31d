#include "surfaces/TessGrid.h"

#include <algorithm>
#include <cmath>

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "Surface";

TessGrid::TessGrid(bool gridMode) : m_flag(gridMode) {}
TessGrid::~TessGrid() = default;

Err TessGrid::getTessGridPntByIdx(int i, int j, double* P) const {
  if (i < 0 || j < 0 || !P) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to TessGrid::getTessGridPntByIdx.");
  if (i >= getNumUPnts() || j >= getNumVPnts())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid index passed to TessGrid::getTessGridPntByIdx.");
  vecScale(m_pnts[i + j * getNumUPnts()], 1, P);
  return ERR_SUCCESS;
}

Err TessGrid::getTessGridPnt(int i, double v, double* P) const {
  if (i < 0 || !P) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to TessGrid::getTessGridPnt.");
  if (i >= getNumUPnts()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid index passed to TessGrid::getTessGridPnt.");
  double const vMin = m_box[0][1], span = m_box[1][1] - vMin;
  if (!(span > DOUBLE_EPS)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid span in TessGrid::getTessGridPnt.");
  double const t = (v - vMin) / span;
  vecLinCom(1 - t, m_pnts[i], t, m_pnts[i + getNumUPnts()], P);
  return ERR_SUCCESS;
}

void TessGrid::groupPnts() {
  constexpr int LENGTH = 16;
  int const numU = getNumUPnts(), numV = getNumVPnts();
  m_tiles.clear();
  // A degenerate surface may have a single row or column.
  for (int i = 0; i < std::max(numU - 1, 1); i += LENGTH)
    for (int j = 0; j < std::max(numV - 1, 1); j += LENGTH) {
      Tile& tile =
          m_tiles.append({{i, j}, {std::min(i + LENGTH, numU - 1), std::min(j + LENGTH, numV - 1)}, Outline(), 0});
      for (int v = j; v <= tile.m_last[1]; ++v)
        for (int u = i; u <= tile.m_last[0]; ++u) {
          double const* const pnt = m_pnts[v * numU + u];
          tile.m_box.addPoint(pnt);
          if (u > i) tile.m_slack = std::max(tile.m_slack, vecDist(pnt, m_pnts[v * numU + u - 1]) / 2);
          if (v > j) tile.m_slack = std::max(tile.m_slack, vecDist(pnt, m_pnts[(v - 1) * numU + u]) / 2);
        }
    }
}

// Never more than to a point in the box, also after rounding.
double TessGrid::Tile::getDistSqr(double const* pnt) const {
  double nearest[3];
  for (int i = 0; i < 3; ++i) nearest[i] = std::max(m_box.m_min[i], std::min(pnt[i], m_box.m_max[i]));
  return vecDistSqr(nearest, pnt);
}

bool TessGrid::Tile::mayReach(double const* pnt, double distance) const {
  return !(std::sqrt(getDistSqr(pnt)) > distance + m_slack);
}

bool TessGrid::mayReach(Outline const& box) const {
  return std::any_of(m_tiles.begin(), m_tiles.end(),
                     [&](Tile const& tile) { return tile.m_box.intersects(box, tile.m_slack); });
}

int TessGrid::findNearestPnt(double const* pnt, double const* except) const {
  int const numU = getNumUPnts();
  double const(*const pnts)[3] = m_pnts.data();
  int nearest = 0;
  double nearestDistSqr = INFINITY;
  auto const searchTile = [&](Tile const& tile) {
    for (int v = tile.m_first[1]; v <= tile.m_last[1]; ++v)
      for (int i = v * numU + tile.m_first[0]; i <= v * numU + tile.m_last[0]; ++i) {
        double const distSqr = vecDistSqr(pnts[i], pnt);
        if (!(distSqr < nearestDistSqr || (distSqr == nearestDistSqr && i < nearest))) continue;
        if (except && vecDist(pnts[i], except) <= DOUBLE_EPS) continue;
        nearest = i;
        nearestDistSqr = distSqr;
      }
  };

  // A good start spares most of the others.
  auto const nearestTile = std::min_element(m_tiles.begin(), m_tiles.end(), [&](Tile const& a, Tile const& b) {
    return a.getDistSqr(pnt) < b.getDistSqr(pnt);
  });
  searchTile(*nearestTile);
  for (Tile const& tile : m_tiles)
    if (&tile != nearestTile && tile.getDistSqr(pnt) <= nearestDistSqr) searchTile(tile);
  return nearest;
}
