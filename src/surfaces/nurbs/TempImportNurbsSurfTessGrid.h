// The points of an imported NURBS surface from which projections start.
#pragma once

#include "basalt/geometry/Outline.h"
#include "surfaces/TessGrid.h"

class TempImportNurbsSurfTessGrid : public TessGrid {
 public:
  TempImportNurbsSurfTessGrid() : TessGrid(false) {}
  int getNumUPnts() const override { return m_samples[0].size(); }
  int getNumVPnts() const override { return m_samples[1].size(); }

  void groupPnts();  // once they are all there
  // Of equally near points the first. Passes over those at one place, if given.
  int findNearestPnt(double const* pnt, double const* except) const;

  Arr<double> m_samples[2];  // of u and of v, not everywhere ascending

 private:
  // Neighbouring points, with their box.
  struct Tile {
    int m_first[2], m_end[2];
    Outline m_box;
  };

  Arr<Tile> m_tiles;
};
