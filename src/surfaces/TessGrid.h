// A regular grid of surface points over a surface's working parameter box, from which searches start.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class TessGrid {
 public:
  static constexpr int MAX_PNTS = 1000;  // in each direction

  explicit TessGrid(bool gridMode);
  virtual ~TessGrid();
  virtual int getNumUPnts() const = 0;
  virtual int getNumVPnts() const = 0;

  Err getTessGridPntByIdx(int i, int j, double* P) const;  // column i (u), row j (v)
  Err getTessGridPnt(int i, double v, double* P) const;    // between the two rows of a ruled surface's grid

  double m_box[2][2] = {{UNSET_DOUBLE, UNSET_DOUBLE}, {-UNSET_DOUBLE, -UNSET_DOUBLE}};
  double m_tolerance = -1.0;  // negative: never built
  bool m_flag;                // handed on to getMeshStep by the builder; a grid serves only requests with the same flag
  Arr<double[3]> m_pnts;      // row by row: element i + j * getNumUPnts()
};

class SurfaceTessGrid : public TessGrid {
 public:
  using TessGrid::TessGrid;
  int getNumUPnts() const override { return m_numU; }
  int getNumVPnts() const override { return m_numV; }

  int m_numU = 0;
  int m_numV = 0;
};
