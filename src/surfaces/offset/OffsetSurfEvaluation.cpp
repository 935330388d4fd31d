// Points, derivatives and normals of offset surfaces, from those of the basis surface.
#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "surfaces/offset/OffsetSurf.h"

static char const A_SOURCE[] = "OffsetSurf";

namespace {

// The vector in the plane of a and b with the given dot products.
Err solveForVecInTangentPlane(double const* a, double const* b, double dotA, double dotB, double* out) {
  double const aa = vecDot(a, a), ab = vecDot(a, b), bb = vecDot(b, b), det = aa * bb - ab * ab;
  if (!(std::abs(det) >= DOUBLE_EPS)) return ERR_FAILURE;
  vecLinCom((bb * dotA - ab * dotB) / det, a, (aa * dotB - ab * dotA) / det, b, out);
  return ERR_SUCCESS;
}

// The second derivatives follow from N.N = 1 and N.Su = N.Sv = 0, differentiated twice.
Err computeSurfaceNormalSecondDerivatives(double const (*D1)[3], double const (*D2)[2][3], double const (*D3)[2][2][3],
                                          double const* N, double const (*N1)[3], double (*N2)[2][3]) {
  for (int i = 0; i < 2; ++i)
    for (int j = i; j < 2; ++j) {
      double dots[2], inPlane[3];
      for (int k = 0; k < 2; ++k) dots[k] = -vecDot(N1[i], D2[k][j]) - vecDot(N1[j], D2[k][i]) - vecDot(N, D3[k][i][j]);
      if (Err const err = solveForVecInTangentPlane(D1[0], D1[1], dots[0], dots[1], inPlane)) return err;
      vecLinCom(-vecDot(N1[i], N1[j]), N, 1, inPlane, N2[i][j]);
    }
  vecScale(N2[0][1], 1, N2[1][0]);
  return ERR_SUCCESS;
}

}

void OffsetSurf::evaluate(double const* uv, double* P, double (*D1)[3], double (*D2)[2][3], double* N) const {
  if (P) vecZero(P);
  if (D1) std::fill_n(&D1[0][0], 6, 0.0);
  if (D2) std::fill_n(&D2[0][0][0], 12, 0.0);
  if (N) vecZero(N);
  if (!isConstructed()) return A_WARN(8, "Invalid offset surface");
  if (!uv) return A_WARN(8, "Invalid uv");

  double basisP[3], basisN[3], basisD1[2][3], basisD2[2][2][3];
  bool const needsDerivs = D1 || D2;
  m_pBasisSurface->evaluate(uv, basisP, needsDerivs ? basisD1 : nullptr, needsDerivs ? basisD2 : nullptr, basisN);
  if (needsDerivs) evaluateDerivatives(uv, basisD1, basisD2, basisN, D1, D2);
  if (P) vecLinCom(1, basisP, m_distance, basisN, P);
  if (N) vecScale(basisN, isOrientationSameAsBasisSurface() ? 1 : -1, N);
}

// What can't be computed stays zero.
void OffsetSurf::evaluateDerivatives(double const* uv, double const (*basisD1)[3], double const (*basisD2)[2][3],
                                     double const* basisN, double (*D1)[3], double (*D2)[2][3]) const {
  double basisD3[2][2][2][3], N1[2][3], N2[2][2][3];
  if (D2 && m_pBasisSurface->evaluateThirdOrderPartialDerivatives(uv, basisD3)) {
    A_WARN(8, "Failure in evaluateThirdOrderPartialDerivatives");
    D2 = nullptr;
  }
  bool isSingular = false;
  if (computeSurfaceNormalDerivatives(basisD1, basisD2, basisN, N1, &isSingular))
    return A_WARN(8, "Failed to compute first order derivatives of N");
  if (isSingular) A_WARN(8, "OffsetSurf::evaluate encountered singularity.");
  for (int i = 0; i < 2 && D1; ++i) vecLinCom(1, basisD1[i], m_distance, N1[i], D1[i]);
  if (!D2 || computeSurfaceNormalSecondDerivatives(basisD1, basisD2, basisD3, basisN, N1, N2)) return;
  for (int i = 0; i < 2; ++i)
    for (int j = 0; j < 2; ++j) vecLinCom(1, basisD2[i][j], m_distance, N2[i][j], D2[i][j]);
}
