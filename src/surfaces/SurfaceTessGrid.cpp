// The cached grid of surface points from which searches on free-form surfaces start.
#include <algorithm>
#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "surfaces/Surface.h"
#include "surfaces/TessGrid.h"

static char const A_SOURCE[] = "Surface";

namespace {

constexpr double MIN_PNTS = 3, MAX_PNTS = TessGrid::MAX_PNTS;

// Counts stay doubles until they are clamped: an extent over a tiny step exceeds every integer, and 0 / 0 is no number.
double clampCount(double count) { return count > MIN_PNTS ? std::min(std::trunc(count), MAX_PNTS) : MIN_PNTS; }

void findGridCounts(double const (*corners)[2], double const* steps, int* counts) {
  double n[2];
  for (int i = 0; i < 2; ++i) n[i] = clampCount((corners[1][i] - corners[0][i]) / steps[i]);

  double const capacity = 0.95 * ArrImpl::max_size(sizeof(double[3]));
  if (n[0] * n[1] > capacity) {
    double const reduction = guardedSqrt(capacity / n[0] / n[1]);
    for (double& count : n) count = std::trunc(count * reduction) - 1;
  }
  for (int i = 0; i < 2; ++i) {
    counts[i] = static_cast<int>(n[i]);
    counts[i] += counts[i] % 2;
  }
}

void fillGrid(Surface const& surface, double const (*corners)[2], SurfaceTessGrid* grid) {
  double const stepU = (corners[1][0] - corners[0][0]) / (grid->m_numU - 1);
  double const stepV = (corners[1][1] - corners[0][1]) / (grid->m_numV - 1);
  grid->m_pnts.resize(grid->m_numU * grid->m_numV);
  for (int i = 0; i < grid->m_numU; ++i)
    for (int j = 0; j < grid->m_numV; ++j) {
      double const uv[2] = {corners[0][0] + i * stepU, corners[0][1] + j * stepV};
      surface.evaluate(uv, grid->m_pnts[i + j * grid->m_numU]);
    }
  grid->groupPnts();
}

}

bool Surface::initTessGrid(double tol, bool gridMode, int* nu, int* nv) const {
  if (nu) *nu = 0;
  if (nv) *nv = 0;
  if (tol < 0) return A_FAIL(false, 5, "Invalid tolerance for Surface::initTessGrid.");
  double corners[2][2];
  if (getWorkingCorners(corners)) return false;

  auto const report = [&](TessGrid const& grid) {
    if (nu) *nu = grid.getNumUPnts();
    if (nv) *nv = grid.getNumVPnts();
    return true;
  };
  if (!m_tessGrid) m_tessGrid.reset(new SurfaceTessGrid(gridMode));
  if (tessGridIsOk(tol, nullptr, gridMode)) return report(*m_tessGrid);

  double steps[2];
  if (getMeshStep(tol, TWO_PI, false, gridMode, steps, nullptr)) return false;
  int counts[2];
  findGridCounts(corners, steps, counts);
  if (counts[0] <= 1 || counts[1] <= 1) return A_FAIL(false, 5, "Too few tessellation points.");

  auto* grid = static_cast<SurfaceTessGrid*>(m_tessGrid.get());
  grid->m_numU = counts[0];
  grid->m_numV = counts[1];
  fillGrid(*this, corners, grid);
  grid->m_tolerance = tol;
  grid->m_flag = gridMode;
  std::copy(&corners[0][0], &corners[0][0] + 4, &grid->m_box[0][0]);
  return report(*grid);
}

bool Surface::tessGridIsOk(double tol, double const (*box)[2], bool gridMode) const {
  if (!m_tessGrid || m_tessGrid->m_tolerance < 0 || m_tessGrid->m_tolerance - DOUBLE_EPS > tol ||
      m_tessGrid->m_flag != gridMode)
    return false;
  double corners[2][2];
  if (!box) {
    if (getWorkingCorners(corners)) return true;
    box = corners;
  }
  double const(*grid)[2] = m_tessGrid->m_box;
  for (int i = 0; i < 2; ++i)
    if (!(box[0][i] > grid[0][i] - DOUBLE_EPS && grid[1][i] + DOUBLE_EPS > box[1][i])) return false;
  return true;
}

bool Surface::shouldKeepTessGrid() const { return true; }
void Surface::releaseTessGrid() const { m_tessGrid.reset(); }

Err Surface::getTessGridPnt(int i, int j, double* P) const {
  if (!m_tessGrid) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input to Surface::getTessGridPnt.");
  return m_tessGrid->getTessGridPntByIdx(i, j, P);
}
