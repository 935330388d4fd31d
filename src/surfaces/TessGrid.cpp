#include "surfaces/TessGrid.h"

#include "basalt/Vectors.h"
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
