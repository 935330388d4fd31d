// A regular grid of surface points over a surface's working parameter box, from which searches start. Neighbouring cells
// form a tile with a box, so that most of the grid needs no look when a place near a point is searched.
#pragma once

#include <algorithm>

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Vectors.h"
#include "basalt/geometry/Outline.h"

class TessGrid {
 public:
  static constexpr int MAX_PNTS = 1000;  // in each direction

  explicit TessGrid(bool gridMode);
  virtual ~TessGrid();
  virtual int getNumUPnts() const = 0;
  virtual int getNumVPnts() const = 0;

  Err getTessGridPntByIdx(int i, int j, double* P) const;  // column i (u), row j (v)
  Err getTessGridPnt(int i, double v, double* P) const;    // between the two rows of a ruled surface's grid

  void groupPnts();  // once they are all there
  // These need grouped points. Of equally near points the first. Passes over those at one place, if given.
  int findNearestPnt(double const* pnt, double const* except = nullptr) const;
  bool mayReach(Outline const& box) const;
  // Column by column, the cells that may come as near to a point as the nearest point of the grid. visit(i, j) ends the
  // visits with an error.
  template <class Visit>
  Err visitCellsNear(double const* pnt, Visit visit) const;

  double m_box[2][2] = {{UNSET_DOUBLE, UNSET_DOUBLE}, {-UNSET_DOUBLE, -UNSET_DOUBLE}};
  double m_tolerance = -1.0;  // negative: never built
  bool m_flag;                // handed on to getMeshStep by the builder; a grid serves only requests with the same flag
  Arr<double[3]> m_pnts;      // row by row: element i + j * getNumUPnts()

 private:
  // The points from the first to the last one in u and in v, which neighbours share.
  struct Tile {
    int m_first[2], m_last[2];
    Outline m_box;
    double m_slack;  // how far the surface may leave the box between the points

    double getDistSqr(double const* pnt) const;
    bool mayReach(double const* pnt, double distance) const;
  };

  Arr<Tile> m_tiles;  // column by column
};

template <class Visit>
Err TessGrid::visitCellsNear(double const* pnt, Visit visit) const {
  double const distance = vecDist(m_pnts[findNearestPnt(pnt)], pnt);
  auto const isNear = [&](Tile const& tile) { return tile.mayReach(pnt, distance); };
  Tile const* const end = m_tiles.end();
  for (Tile const* first = m_tiles.begin(); (first = std::find_if(first, end, isNear)) != end;) {
    int const low = first->m_first[0], high = first->m_last[0];
    Tile const* const next = std::find_if(first, end, [=](Tile const& tile) { return tile.m_first[0] != low; });
    for (int i = low; i < high; ++i)
      for (Tile const* tile = first; tile != next; ++tile)
        if (isNear(*tile))
          for (int j = tile->m_first[1]; j < tile->m_last[1]; ++j)
            if (Err const err = visit(i, j)) return err;
    first = next;
  }
  return ERR_SUCCESS;
}

class SurfaceTessGrid : public TessGrid {
 public:
  using TessGrid::TessGrid;
  int getNumUPnts() const override { return m_numU; }
  int getNumVPnts() const override { return m_numV; }

  int m_numU = 0;
  int m_numV = 0;
};
