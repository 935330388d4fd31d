// The points of an imported NURBS surface from which projections start.
#pragma once

#include "surfaces/TessGrid.h"

class TempImportNurbsSurfTessGrid : public TessGrid {
 public:
  TempImportNurbsSurfTessGrid() : TessGrid(false) {}
  int getNumUPnts() const override { return m_samples[0].size(); }
  int getNumVPnts() const override { return m_samples[1].size(); }

  Arr<double> m_samples[2];  // of u and of v, not everywhere ascending
};
