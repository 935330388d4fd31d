#include "VHLR/silhouettes/HLRFindSplit.h"

#include "VHLR/silhouettes/SilhouetteGenerator.h"
#include "basalt/diagnostics/Reports.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SilhouetteGenerator";

namespace {

constexpr int MAX_ITS = 15;

}

HLRFindSplit::HLRFindSplit(SilhouetteGenerator* generator, UV const& uv, XYZ const& xyz, UV const& duv, XYZ const& dxyz)
    : m_pGen(generator), m_uv0(uv), m_xyz0(xyz), m_duv(duv), m_dxyz(dxyz) {
  A_REQUIRE(generator && generator->getFace() && generator->getFace()->getSurface());
  m_pSurface = generator->getFace()->getSurface();
}

bool HLRFindSplit::pointAt(double t, double uvOut[2]) {
  UV const guess = m_uv0 + m_duv * t;
  std::copy_n(&guess[0], 2, uvOut);
  XYZ dir = m_dxyz * t;
  if (dir.unit()) return true;  // no step, no plane across it
  SilSolver& solver = m_pGen->getSolver();
  if (!solver.set(m_pGen, m_xyz0 + m_dxyz * t, dir, m_pGen->getScaleU(), m_pGen->getScaleV(), MAX_ITS)) {
    (void)solver.solveForUV(guess, uvOut);
  }
  return true;
}

Err HLRFindSplit::f(double t, double* value) {
  if (!value) return ERR_BAD_ARGUMENTS;
  *value = 0;
  UV uv, dir;
  XYZ view;
  pointAt(t, uv);
  if (m_pGen->getViewVecAndFaceData(uv, view, /*xyz=*/nullptr, /*D1=*/nullptr, /*D2=*/nullptr, /*normal=*/nullptr)) {
    return ERR_FAILURE;
  }
  return m_pSurface->findSilhouetteDir(view, uv, dir, value) ? ERR_FAILURE : ERR_SUCCESS;
}
