#include "intersection/surfaceSurface/TangentContactDirections.h"

#include <algorithm>
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/DifferentialGeometry.h"
#include "pictor/curves/GCurve.h"
#include "pictor/nodes/brep/EdgePnt.h"
#include "surfaces/revolved/SurfRev.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

struct PrincipalFrame {
  double curvatures[2];
  double dirs[2][3];
};

// Half of how much more the second surface bends towards the normal than the first, as a quadratic form in the principal
// directions of the first. Where it vanishes the surfaces stay together.
struct SeparationForm {
  double m[2][2];

  SeparationForm(PrincipalFrame const& first, PrincipalFrame const& second) {
    for (int i = 0; i < 2; ++i)
      for (int j = 0; j < 2; ++j) {
        m[i][j] = i == j ? -0.5 * first.curvatures[i] : 0;
        for (int k = 0; k < 2; ++k)
          m[i][j] += 0.5 * vecDot(first.dirs[i], second.dirs[k]) * second.curvatures[k] *
                     vecDot(first.dirs[j], second.dirs[k]);
      }
  }

  // In the order in which a single Jacobi rotation leaves them on the diagonal.
  void getEigenvalues(double* values) const {
    double const off = m[0][1];
    double shift = 0;
    if (std::abs(off) > 1e-13) {
      double const cotangent = (m[1][1] - m[0][0]) / (2 * off);
      shift = off * (cotangent > 0 ? 1 : -1) / (std::abs(cotangent) + std::hypot(cotangent, 1));
    }
    values[0] = m[0][0] - shift;
    values[1] = m[1][1] + shift;
  }

  Err findZeros(UV* zeros, int* count) const {
    double const coeffs[3] = {m[0][0], m[0][1] + m[1][0], m[1][1]};
    return findZerosOf2x2QuadForm(coeffs, zeros, count);
  }
};

// How a direction in the tangent plane leaves the pole of a surface of revolution: along the profile turned towards it.
Err findPoleDir(Surface const& surface, double const* uv, double const* dir, double* poleUV, double* uvDir) {
  if (surface.surfaceType() != SURF_TYPE_SURFREV) return A_FAIL(ERR_FAILURE, 5, "Unhandled type of singularity.");
  if (!surface.isKindOf(SurfRev::s_GetARunTimeClass()))
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency between surfaceType() and downcast().");
  auto const& revolved = static_cast<SurfRev const&>(surface);
  GCurve const* profile = revolved.getProfile();
  if (!profile) return A_FAIL(ERR_FAILURE, 5, "oProfileCurvInSurfRevXYZ is null.");
  double deriv[3], x[3], y[3];
  profile->evaluate(false, uv[1], nullptr, deriv);
  double const speed = vecLength(deriv);
  if (speed <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "SurfRev's profile curve is singular.");
  if (std::abs(deriv[0]) < DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 5, "Expected SurfRev's profile curve to be orthogonal to axis of revolution.");
  revolved.getVecs(x, y, nullptr, nullptr);
  poleUV[0] = intoTurn(std::atan2(vecDot(y, dir), vecDot(x, dir)));
  poleUV[1] = uv[1];
  revolved.adjustUVForPeriodicities(poleUV, poleUV);
  uvDir[0] = 0;
  uvDir[1] = (deriv[0] > 0 ? 1 : -1) / speed;
  return ERR_SUCCESS;
}

Err findRegularDir(double const (*D1)[3], double const* dir, double* uvDir) {
  if (findVecComponents2(dir, D1[0], D1[1], uvDir)) return ERR_FAILURE;
  if (std::abs(uvDir[0]) < DOUBLE_EPS && std::abs(uvDir[1]) < DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 5, "Unhandled type of singularity.");
  return ERR_SUCCESS;
}

}

// Where a surface bends sharply, as at the corners of a hollow section, the rounding of the point alone turns its normal.
bool areSurfacesTangent(SurfacePnt const (&pnts)[2], double const* normal0, double const* normal1) {
  constexpr double POINT_ROUNDING = 1e-10;  // some thousand feet away from the origin
  if (vecsAreParallelExact(normal0, normal1)) return true;
  if (!vecsAreParallel(normal0, normal1)) return false;
  double sharpest = 0;
  for (SurfacePnt const& pnt : pnts) {
    double curvatures[2];
    if (computePrincipalCurvatures(pnt.surface, UV(pnt.uv[0], pnt.uv[1]), curvatures)) return false;
    sharpest = std::max({sharpest, std::abs(curvatures[0]), std::abs(curvatures[1])});
  }
  double cross[3];
  vecCross(normal0, normal1, cross);
  return vecLength(cross) <= sharpest * POINT_ROUNDING;
}

Err findTangentSurfIntDirs(SurfacePnt const (&pnts)[2], Arr<EdgePntVec>* pntVecs, Arr<double[3]>* dirs,
                           TangentSurfIntInfo* info) {
  pntVecs->clear();
  if (dirs) dirs->clear();
  if (info) info->clear();
  double places[2][3], D1[2][2][3], normals[2][3];
  bool isSingular[2];
  for (int i = 0; i < 2; ++i) {
    pnts[i].surface->evaluate(pnts[i].uv, places[i], D1[i], nullptr, normals[i]);
    isSingular[i] = pnts[i].surface->isSingularPoint(pnts[i].uv);
  }
  if (vecDist(places[0], places[1]) > TessEpsCntrl().getVertexEps())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input points for findTangentSurfIntDirs are not coincident.");
  int const sense = vecsAreParallel(normals[0], normals[1]);
  if (sense == 0 || (isSingular[0] && isSingular[1]))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for findTangentSurfIntDirs.");

  int const a = isSingular[0] ? 1 : 0, b = 1 - a;  // a is regular
  PrincipalFrame frameA, frameB;
  if (computePrincipalCurvatures(pnts[a].surface, UV(pnts[a].uv[0], pnts[a].uv[1]), frameA.curvatures, nullptr,
                                 frameA.dirs))
    return ERR_FAILURE;
  if (isSingular[b]
          ? computePrincipalCurvaturesAtSingularPoint(pnts[b].surface, pnts[b].uv, frameB.curvatures, frameB.dirs)
          : computePrincipalCurvatures(pnts[b].surface, UV(pnts[b].uv[0], pnts[b].uv[1]), frameB.curvatures, nullptr,
                                       frameB.dirs))
    return ERR_FAILURE;
  for (double& curvature : frameB.curvatures) curvature *= sense;

  SeparationForm const form(frameA, frameB);
  UV zeros[2];
  int count = 0;
  Err const err = form.findZeros(zeros, &count);
  if (err && err != ERR_SINGULAR) return ERR_FAILURE;
  if (info) {
    double eigenvalues[2];
    form.getEigenvalues(eigenvalues);
    (void)info->set(true, eigenvalues);
  }
  if (err) return err;

  for (int i = 0; i < 2 * count; ++i) {
    UV const zero = i % 2 == 0 ? zeros[i / 2] : zeros[i / 2] * -1;
    double dir[3];
    vecLinCom(zero.u, frameA.dirs[0], zero.v, frameA.dirs[1], dir);
    EdgePntVec pntVec;
    pntVec.m_pnt = EdgePnt(pnts[0].uv, pnts[1].uv);
    if (findRegularDir(D1[a], dir, pntVec.m_dir[a]) ||
        (isSingular[b] ? findPoleDir(*pnts[b].surface, pnts[b].uv, dir, pntVec.m_pnt[b], pntVec.m_dir[b])
                       : findRegularDir(D1[b], dir, pntVec.m_dir[b]))) {
      pntVecs->clear();
      if (dirs) dirs->clear();
      return ERR_FAILURE;
    }
    pntVecs->append(pntVec);
    if (dirs) dirs->append(dir);
  }
  return ERR_SUCCESS;
}

void TangentSurfIntInfo::clear() { *this = TangentSurfIntInfo(); }

Err TangentSurfIntInfo::set(bool tangent, double const* coeffs) {
  if (!coeffs) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for TangentSurfIntInfo::set.");
  m_tangent = tangent;
  std::copy(coeffs, coeffs + 2, m_coeffs);
  return ERR_SUCCESS;
}

bool TangentSurfIntInfo::degenerateIntersection() const {
  return m_tangent && std::abs(m_coeffs[0]) < DOUBLE_EPS && std::abs(m_coeffs[1]) < DOUBLE_EPS;
}

Err TangentSurfIntInfo::estimateDeviations(double step, double* deviation1, double* deviation2) const {
  if (deviation1) *deviation1 = 0;
  if (deviation2) *deviation2 = 0;
  if (!m_tangent || !(step >= 0) || !deviation1 || !deviation2)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for TangentSurfIntInfo::estimateDeviation.");
  if (step < DOUBLE_EPS) return ERR_SUCCESS;
  *deviation1 = std::abs(0.5 * step * step * m_coeffs[0]);
  *deviation2 = std::abs(0.5 * step * step * m_coeffs[1]);
  return ERR_SUCCESS;
}
