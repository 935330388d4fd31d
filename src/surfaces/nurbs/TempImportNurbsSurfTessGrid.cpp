/*
 * Finds the sample nearest to a point without visiting them all. The samples, stored with u
 * running fastest, are grouped into tiles with bounding boxes, and tiles whose box is too far away
 * are skipped. Tiles hold index ranges, so grouping must follow filling the points and precede a
 * search.
 */
#include "surfaces/nurbs/TempImportNurbsSurfTessGrid.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"

void TempImportNurbsSurfTessGrid::groupPnts() {
  constexpr int LENGTH = 16;
  int const numU = getNumUPnts(), numV = getNumVPnts();
  m_tiles.clear();
  for (int j = 0; j < numV; j += LENGTH)
    for (int i = 0; i < numU; i += LENGTH) {
      // Ends are exclusive, and the last tiles may be shorter: 20 points give 0 to 16 and 16 to
      // 20.
      Tile& tile = m_tiles.append({{i, j}, {std::min(i + LENGTH, numU), std::min(j + LENGTH, numV)}, Outline()});
      for (int v = j; v < tile.m_end[1]; ++v)
        for (int u = i; u < tile.m_end[0]; ++u) tile.m_box.addPoint(m_pnts[v * numU + u]);
    }
}

// Never more than to a point in the box, also after rounding.
static double getDistSqrToBox(double const* pnt, Outline const& box) {
  double nearest[3];
  for (int i = 0; i < 3; ++i) nearest[i] = std::max(box.m_min[i], std::min(pnt[i], box.m_max[i]));
  return vecDistSqr(nearest, pnt);
}

int TempImportNurbsSurfTessGrid::findNearestPnt(double const* pnt, double const* except) const {
  int const numU = getNumUPnts();
  double const(*const pnts)[3] = m_pnts.data();
  int nearest = 0;
  double nearestDistSqr = INFINITY;
  auto const searchTile = [&](Tile const& tile) {
    for (int v = tile.m_first[1]; v < tile.m_end[1]; ++v)
      for (int i = v * numU + tile.m_first[0]; i < v * numU + tile.m_end[0]; ++i) {
        double const distSqr = vecDistSqr(pnts[i], pnt);
        // Of equally near points the lowest index wins, whatever the order of the tiles.
        if (!(distSqr < nearestDistSqr || (distSqr == nearestDistSqr && i < nearest))) continue;
        if (except && vecDist(pnts[i], except) <= DOUBLE_EPS) continue;
        nearest = i;
        nearestDistSqr = distSqr;
      }
  };

  // A good start spares most of the others.
  auto const nearestTile = std::min_element(m_tiles.begin(), m_tiles.end(), [&](Tile const& a, Tile const& b) {
    return getDistSqrToBox(pnt, a.m_box) < getDistSqrToBox(pnt, b.m_box);
  });
  searchTile(*nearestTile);
  // A box exactly as far as the best point may still hold an equal one of lower index.
  for (Tile const& tile : m_tiles)
    if (&tile != nearestTile && getDistSqrToBox(pnt, tile.m_box) <= nearestDistSqr) searchTile(tile);
  return nearest;
}
