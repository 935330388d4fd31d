#include "surfaces/hermite/HermiteSurf.h"

#include <algorithm>
#include <cmath>

#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "HermiteSurf";

A_CLASS(HermiteSurf,
        ADDTable{8,
                 1,
                 {A_FIELD(HermiteSurf, m_periodic), A_FIELD(HermiteSurf, m_constructedOK),
                  A_FIELD(HermiteSurf, m_NodeArray), A_FIELD(HermiteSurf, m_uParams), A_FIELD(HermiteSurf, m_vParams)}})

Owner<HermiteSurf> HermiteSurf::copy(bool copyEnvelope) const {
  return Owner<HermiteSurf>(static_cast<HermiteSurf*>(copyVirtual(copyEnvelope)));
}
Owner<HermiteSurf> HermiteSurf::copyHermiteSurf() const { return Owner<HermiteSurf>(new HermiteSurf(*this)); }
Surface* HermiteSurf::copyVirtual() const { return new HermiteSurf(*this); }

Surface* HermiteSurf::copyVirtual(bool copyEnvelope) const {
  if (!m_constructedOK) return A_FAIL(nullptr, 5, "Invalid HermiteSurf for copy.");
  auto* result = new HermiteSurf(*this);
  if (!copyEnvelope) result->unsetEnvelope();
  return result;
}

bool HermiteSurf::isNegligible(double const* vec) {
  return std::all_of(vec, vec + 3, [](double x) { return std::abs(x) < DOUBLE_EPS; });
}

SurfaceType HermiteSurf::surfaceType() const { return SURF_TYPE_HERMITESURF; }

bool HermiteSurf::isPeriodic(int dir) const {
  if (dir < 0 || dir > 1) return A_FAIL(false, 8, "Invalid input for HermiteSurf::isPeriodic.");
  return m_periodic[dir];
}

bool HermiteSurf::isParamCyclic(int index, double* period) const {
  if (!isPeriodic(index) || getParamArr(index).empty()) return false;
  if (period) *period = getParamArr(index).back() - getParamArr(index).front();
  return true;
}

Err HermiteSurf::getParams(int dir, Arr<double>& params) const {
  params.clear();
  if (dir < 0 || dir > 1) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for HermiteSurf::getParams.");
  params = getParamArr(dir);
  return ERR_SUCCESS;
}

SplineSrfNode const* HermiteSurf::getSplineSrfNode(int i, int j) const {
  int const numColumns = getNumNodes(0), numRows = getNumNodes(1);
  if (i < 0 || i >= numColumns || j < 0 || j >= numRows) return A_FAIL(nullptr, 8, "Invalid node index.");
  int const k = numColumns * j + i;
  if (k >= m_NodeArray.size()) return A_FAIL(nullptr, 8, "Inconsistent Hermite Surface Params.");
  return &m_NodeArray[k];
}

Err HermiteSurf::transformWithHints(Trf const& trf, bool conformal, bool mirrors, double scale, TrfUV* trfUV) {
  if (!conformal || !(scale > DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for HermiteSurf::transformWithHints");
  if (trfUV) trfUV->identity();
  for (SplineSrfNode& node : m_NodeArray) node.transform(trf);
  if (mirrors) m_orientFlag = !m_orientFlag;
  releaseTessGrid();
  return ERR_SUCCESS;
}
