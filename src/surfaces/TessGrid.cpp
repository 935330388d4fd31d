#include "surfaces/TessGrid.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "Surface";

TessGrid::TessGrid(bool flag) : m_flag(flag) {}
TessGrid::~TessGrid() = default;

Err TessGrid::getTessGridPntByIdx(int i, int j, double* P) const {
  if (i < 0 || j < 0 || !P) {
    A_WARN(5, "Bad input to TessGrid::getTessGridPntByIdx.");
    return ERR_BAD_ARGUMENTS;
  }
  if (i >= getNumUPnts() || j >= getNumVPnts()) {
    A_WARN(5, "Invalid index passed to TessGrid::getTessGridPntByIdx.");
    return ERR_BAD_ARGUMENTS;
  }
  vecScale(m_pnts[i + j * getNumUPnts()], 1, P);
  return ERR_SUCCESS;
}

Err TessGrid::getTessGridPnt(int i, double v, double* P) const {
  if (i < 0 || !P) {
    A_WARN(5, "Bad input to TessGrid::getTessGridPnt.");
    return ERR_BAD_ARGUMENTS;
  }
  if (i >= getNumUPnts()) {
    A_WARN(5, "Invalid index passed to TessGrid::getTessGridPnt.");
    return ERR_BAD_ARGUMENTS;
  }
  double const vMin = m_box[0][1], span = m_box[1][1] - vMin;
  if (!(span > DOUBLE_EPS)) {
    A_WARN(5, "Invalid span in TessGrid::getTessGridPnt.");
    return ERR_BAD_ARGUMENTS;
  }
  double const t = (v - vMin) / span;
  vecLinCom(1 - t, m_pnts[i], t, m_pnts[i + getNumUPnts()], P);
  return ERR_SUCCESS;
}
