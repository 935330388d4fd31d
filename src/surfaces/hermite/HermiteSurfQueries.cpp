// How finely bicubic spline surfaces are sampled, and whether they are swept along a direction.
#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "surfaces/TessGrid.h"
#include "surfaces/hermite/HermiteSurf.h"

static char const A_SOURCE[] = "HermiteSurf";

Err HermiteSurf::getMeshStep(double tolerance, double, bool useTessGrid, bool forFacets, double* steps,
                             bool* straight) const {
  if (steps) steps[0] = steps[1] = 0;
  if (straight) straight[0] = straight[1] = false;
  if (!(tolerance >= 0) || !steps) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for HermiteSurf::getMeshStep.");
  if (m_uParams.size() < 2 || m_vParams.size() < 2)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "HermiteSurf has too few parameters.");
  if (useTessGrid && shouldKeepTessGrid() && getMeshStepOfTessGrid(tolerance, forFacets, steps)) return ERR_SUCCESS;
  return getMeshStepFromDerivs(tolerance, forFacets, steps);
}

// A grid of this many steps may be too coarse for its tolerance, and doesn't tell how much longer steps may get.
int HermiteSurf::getMostMeshSteps(int dir, bool forFacets) const {
  constexpr int MOST = 60;  // long surfaces bend more often than a fixed number can follow
  int const mostPerSpan = forFacets ? 8 : 2;
  return std::max(MOST, mostPerSpan * (getParamArr(dir).size() - 1));
}

// The chord error grows with the square of the step.
bool HermiteSurf::getMeshStepOfTessGrid(double tolerance, bool forFacets, double* steps) const {
  double corners[2][2];
  if (getWorkingCorners(corners)) return A_FAIL(false, 5, "Error using tessellation grid; it will be ignored.");
  if (!m_tessGrid && !initTessGrid(tolerance, forFacets, nullptr, nullptr)) return false;
  if (!tessGridIsOk(tolerance, corners, forFacets)) return false;
  int const counts[2] = {m_tessGrid->getNumUPnts(), m_tessGrid->getNumVPnts()};
  if (counts[0] <= 0 || counts[1] <= 0)
    return A_FAIL(false, 5, "Invalid tessellation grid dimensions; the grid will be ignored.");
  double const coarser = guardedSqrt(tolerance / m_tessGrid->m_tolerance);
  for (int i = 0; i < 2; ++i)
    if (coarser > 1 && counts[i] >= std::min(getMostMeshSteps(i, forFacets), TessGrid::MAX_PNTS)) return false;
  for (int i = 0; i < 2; ++i) steps[i] = coarser * (getParamArr(i).back() - getParamArr(i).front()) / counts[i];
  return true;
}

Err HermiteSurf::getMeshStepFromDerivs(double tolerance, bool forFacets, double* steps) const {
  double bounds[2] = {0, 0};
  auto const lookAt = [&](double u, double v) {
    double D2[2][2][3];
    evaluate(UV(u, v), nullptr, nullptr, D2);
    double const twist = vecLength(D2[0][1]);
    for (int i = 0; i < 2; ++i) bounds[i] = std::max({bounds[i], vecLength(D2[i][i]), twist});
  };
  for (int i = 0; i < m_uParams.size(); ++i)
    for (int j = 0; j < m_vParams.size(); ++j) {
      lookAt(m_uParams[i], m_vParams[j]);
      if (i > 0 && j > 0) lookAt((m_uParams[i - 1] + m_uParams[i]) / 2, (m_vParams[j - 1] + m_vParams[j]) / 2);
    }
  for (int i = 0; i < 2; ++i) {
    double const extent = getParamArr(i).back() - getParamArr(i).front();
    int count = 2;
    if (getNumTessPntsFromDeriv2Bnd(tolerance, bounds[i], extent, &count)) return ERR_FAILURE;
    steps[i] = extent / std::min(count, getMostMeshSteps(i, forFacets));
  }
  return ERR_SUCCESS;
}

Err HermiteSurf::getIsoLineDerivBound(int fixedIndex, double value, int order, double* bound) const {
  if (bound) *bound = 0;
  if (fixedIndex < 0 || fixedIndex > 1 || order < 1 || !bound)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for HermiteSurf::getIsoLineDerivBound.");
  if (order >= 4) return ERR_SUCCESS;

  int const varying = 1 - fixedIndex;
  Arr<double> const& params = getParamArr(varying);
  Arr<double[3]> pnts(params.size()), tangents(params.size());
  for (int i = 0; i < params.size(); ++i) {
    double uv[2], D1[2][3];
    uv[fixedIndex] = value;
    uv[varying] = params[i];
    evaluate(uv, pnts[i], D1);
    vecScale(D1[varying], 1, tangents[i]);
  }
  GHermiteSpline const spline(pnts, tangents, params, m_periodic[varying]);
  if (!spline.isConstructed())
    return A_FAIL(ERR_FAILURE, 8, "HermiteSurf::getIsoLineDerivBound cannot construct a Hermite spline curve.");
  *bound = spline.getDerivBound(order);
  return ERR_SUCCESS;
}

bool HermiteSurf::isParallelToVec(double const* vec) const {
  if (!vec || isNegligible(vec)) return A_FAIL(false, 5, "Invalid input for HermiteSurf::isParallelToVec.");
  if (getNumNodes(0) < 2 || getNumNodes(1) < 2) return A_FAIL(false, 8, "Too few parameters for HermiteSurf.");
  if (int64_t(getNumNodes(0)) * getNumNodes(1) > m_NodeArray.size()) return A_FAIL(false, 8, "Invalid node index.");
  return isSweptAlong(vec, 0) || isSweptAlong(vec, 1);
}

// Whether the lines of nodes across a direction are copies of the first one, moved along the vector.
bool HermiteSurf::isSweptAlong(double const* vec, int dir) const {
  auto const nodeAt = [&](int along, int across) -> SplineSrfNode const& {
    return m_NodeArray[dir == 0 ? across * getNumNodes(0) + along : along * getNumNodes(0) + across];
  };
  for (int k = 1; k < getNumNodes(dir); ++k) {
    double shift[3];
    for (int m = 0; m < getNumNodes(1 - dir); ++m) {
      SplineSrfNode const &node = nodeAt(k, m), &first = nodeAt(0, m);
      double moved[3];
      vecSub(node.m_iPoint, first.m_iPoint, moved);
      if (m == 0) {
        vecScale(moved, 1, shift);
        if (!isNegligible(shift) && !vecsAreParallel(shift, vec)) return false;
      } else if (!vecAlmostEqual(moved, shift)) {
        return false;
      }
      for (int i = 0; i < 2; ++i)
        if (!vecAlmostEqual(node.m_iTangent[i], first.m_iTangent[i])) return false;
      if (!isNegligible(node.m_iTangent[dir]) && !vecsAreParallel(node.m_iTangent[dir], vec)) return false;
    }
  }
  return true;
}
