/*
 * Computes how surfaces bend at a point, from their first and second derivatives and their normal.
 * Everything builds on the two fundamental forms: normal curvature is their quotient in a
 * direction, principal directions are the zeros of a quadratic form made from their entries, and
 * derivatives of the normal come from the same six numbers. Overloads that take a surface evaluate
 * it and pass the derivatives on to those that do the arithmetic. Most functions zero their
 * outputs before checking the input, so an early error leaves zeros rather than old values.
 */
#include "intersection/DifferentialGeometry.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "basalt/Planar.h"
#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/IsNearlyNull.h"
#include "pictor/curves/GCurve.h"
#include "pictor/nodes/brep/GEdge.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/Orientation.h"

static char const A_SOURCE[] = "SurfaceUtil";

namespace {

void zeroForm(double (*form)[2]) {
  if (form) std::fill(&form[0][0], &form[0][0] + 4, 0.0);
}

// The value of the form for d taken twice: for d = (1, 2) and the form {{1, 0}, {0, 4}} it is 1 +
// 16 = 17.
double applyForm(double const (*form)[2], double const* d) {
  return d[0] * (form[0][0] * d[0] + form[0][1] * d[1]) + d[1] * (form[1][0] * d[0] + form[1][1] * d[1]);
}

}

Err computeFundamentalForms(Surface const* surface, double const* uv, double (*first)[2], double (*second)[2]) {
  double D1[2][3], D2[2][2][3], norm[3];
  // Second derivatives and the normal are asked of the surface just when the second form is
  // wanted.
  surface->evaluate(uv, nullptr, D1, second ? D2 : nullptr, second ? norm : nullptr);
  return computeFundamentalForms(D1, second ? D2 : nullptr, second ? norm : nullptr, first, second);
}

Err computeFundamentalForms(double const (*D1)[3], double const (*D2)[2][3], double const* norm, double (*first)[2],
                            double (*second)[2]) {
  zeroForm(first);
  zeroForm(second);
  if ((first && !D1) || (second && (!D1 || !D2 || !norm)))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for computeFundamentalForms.");
  if (first) {
    first[0][0] = vecDot(D1[0], D1[0]);
    first[0][1] = first[1][0] = vecDot(D1[0], D1[1]);
    first[1][1] = vecDot(D1[1], D1[1]);
  }
  if (!second) return ERR_SUCCESS;

  double n[3];
  // Without a usable normal the second form stays zero, but the first one has already been filled
  // in and holds.
  if (vecUnit(norm, n)) return ERR_SINGULAR;
  // The second form measures bending along the normal. With a vector that leans into the tangent
  // plane, it would also pick up how the parameters speed up or slow down.
  if (!vecsAreOrthogonal(n, D1[0]) || !vecsAreOrthogonal(n, D1[1]))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Input \"norm\" is inconsistent with the other input.");
  second[0][0] = vecDot(n, D2[0][0]);
  // The mixed derivatives Suv and Svu are taken as equal, so one of them fills both places.
  second[0][1] = second[1][0] = vecDot(n, D2[0][1]);
  second[1][1] = vecDot(n, D2[1][1]);
  return ERR_SUCCESS;
}

Err computeNormalCurvature(Surface const* surface, double const* uv, double const* uvDir, double* curvature) {
  double D1[2][3], D2[2][2][3], norm[3];
  surface->evaluate(uv, nullptr, D1, D2, norm);
  return computeNormalCurvature(uvDir, D1, D2, norm, curvature);
}

Err computeNormalCurvature(double const* uvDir, double const (*D1)[3], double const (*D2)[2][3], double const* norm,
                           double* curvature) {
  if (curvature) *curvature = 0;
  if (!uvDir || !D1 || !D2 || !curvature)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for computeNormalCurvature.");
  if (vecLength2d(uvDir) < DOUBLE_EPS) return ERR_BAD_ARGUMENTS;
  double first[2][2], second[2][2];
  if (computeFundamentalForms(D1, D2, norm, first, second)) return ERR_FAILURE;
  return computeNormalCurvature(uvDir, first, second, curvature);
}

Err computeNormalCurvature(double const* uvDir, double const (*first)[2], double const (*second)[2],
                           double* curvature) {
  if (curvature) *curvature = 0;
  if (!uvDir || !first || !second || !curvature)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for computeNormalCurvature.");
  // Dividing by the squared speed makes the result independent of the length of uvDir. On a
  // cylinder of radius 2 with the angle as u and the normal outwards, the forms are {{4, 0}, {0,
  // 1}} and {{-2, 0}, {0, 0}}: direction (1, 0) gives -2 / 4 = -0.5, and (3, 0) gives -18 / 36,
  // the same.
  double const speedSqr = applyForm(first, uvDir);
  if (std::abs(speedSqr) <= DOUBLE_EPS) return ERR_SINGULAR;
  *curvature = applyForm(second, uvDir) / speedSqr;
  return ERR_SUCCESS;
}

bool isSaddlePoint(Surface const& surface, double const* uv) {
  double metric[2][2], bend[2][2];
  if (computeFundamentalForms(&surface, uv, metric, bend)) return false;
  double const area = metric[0][0] * metric[1][1] - metric[0][1] * metric[1][0];
  // The quotient of the two determinants is the Gaussian curvature, which is negative at a saddle.
  // Multiplying the bound by the area term avoids a division that would fail where the parameters
  // collapse.
  return bend[0][0] * bend[1][1] - bend[0][1] * bend[1][0] < -DOUBLE_EPS * area;
}

Err findZerosOf2x2QuadForm(double const* coeffs, UV* zeros, int* count) {
  if (zeros) zeros[0] = zeros[1] = UV();
  if (count) *count = 0;
  if (!coeffs || !zeros) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for findZerosOf2x2QuadForm.");
  double const a = coeffs[0], b = coeffs[1], c = coeffs[2];
  // With all coefficients zero every direction is a solution, so there is no pair to return.
  if (std::abs(a) < DOUBLE_EPS && std::abs(b) < DOUBLE_EPS && std::abs(c) < DOUBLE_EPS) return ERR_SINGULAR;

  double discriminant = b * b - 4 * a * c;
  // A clearly negative discriminant is also set to 0 here; isZero sorts out its candidates later.
  // For x^2 + y^2 they are the two axes, where the form is 1, so none is found.
  if (discriminant < DOUBLE_EPS) discriminant = 0;
  // The sign of the root follows b, so the two terms add up and don't cancel. The solutions are
  // then the directions (q, a) and (c, q), with no division even for a = 0. For 1, -3, 2 the
  // discriminant is 1 and q = 2, giving (2, 1) and (2, 2), and both make the form zero.
  double const q = -0.5 * (b + (b < 0 ? -1 : 1) * std::sqrt(discriminant));
  UV candidates[2] = {UV(q, a), UV(c, q)};
  bool usable[2];
  for (int i = 0; i < 2; ++i) usable[i] = !candidates[i].makeUnit();
  // A candidate can be the null vector: for c y^2 alone q is 0 and so is (q, a). The usable one
  // moves to the front, so that the test for parallel directions compares against a real
  // direction.
  if (!usable[0]) {
    std::swap(candidates[0], candidates[1]);
    std::swap(usable[0], usable[1]);
  }
  auto const isZero = [&](UV const& z) { return std::abs(a * z.u * z.u + b * z.u * z.v + c * z.v * z.v) < DOUBLE_EPS; };
  int found = 0;
  bool const firstCounts = usable[0] && isZero(candidates[0]);
  if (firstCounts) zeros[found++] = candidates[0];
  // A double root yields the same direction twice and is counted once: 1, -2, 1 gives (1, 1) from
  // both formulas.
  if (usable[1] && isZero(candidates[1]) && !vecsAreParallel2d(candidates[0], candidates[1]))
    zeros[found++] = candidates[1];
  if (count) *count = found;
  return ERR_SUCCESS;
}

namespace {

void zeroCurvatures(double* curvatures, UV* uvDirs, double (*dirs)[3]) {
  for (int i = 0; i < 2; ++i) {
    if (curvatures) curvatures[i] = 0;
    if (uvDirs) uvDirs[i] = UV();
    if (dirs) vecZero(dirs[i]);
  }
}

// Whether the normal curvature is the same all round, but for rounding. That grows with the surface: on a large sphere it
// would leave one direction or the other.
bool isUmbilic(double const (*first)[2], double const (*second)[2]) {
  double const speeds[2] = {std::sqrt(first[0][0]), std::sqrt(first[1][1])};
  // Written as a negation so that NaN is turned away as well.
  if (!(speeds[0] > 0 && speeds[1] > 0)) return false;
  // Divided by the speeds, the mixed terms no longer depend on the parametrisation; slant is the
  // cosine of the angle between the parameter directions.
  double const slant = first[0][1] / (speeds[0] * speeds[1]), twist = second[0][1] / (speeds[0] * speeds[1]);
  double const bends[2] = {second[0][0] / first[0][0], second[1][1] / first[1][1]};
  double const noise = DOUBLE_EPS * std::max({std::abs(bends[0]), std::abs(bends[1]), std::abs(twist)});
  // The curvature is the same all round when the second form is a multiple of the first, which
  // means equal bends and a twist of that bend times slant. On a plane all of these are 0 and so
  // is the noise, hence <= and not <.
  return std::abs(bends[1] - bends[0]) <= noise && std::abs(twist - bends[0] * slant) <= noise;
}

// The principal directions make the derivative of the normal curvature vanish. Where it is the same all round, any two
// orthogonal directions serve.
Err findPrincipalUVDirs(double const (*first)[2], double const (*second)[2], UV* uvDirs) {
  double const E = first[0][0], F = first[0][1], G = first[1][1];
  double const L = second[0][0], M = second[0][1], N = second[1][1];
  // For the cylinder of radius 2, with E = 4, G = 1, L = -2 and the rest 0, this gives {0, 2, 0},
  // that is 2xy = 0: the directions along the two parameters.
  double const coeffs[3] = {E * M - L * F, E * N - L * G, F * N - M * G};
  int count = 0;
  Err const err = isUmbilic(first, second) ? ERR_SUCCESS : findZerosOf2x2QuadForm(coeffs, uvDirs, &count);
  // ERR_SINGULAR means that all coefficients vanish, which is the umbilic case again, so it falls
  // through to the free choice of directions below.
  if (err && err != ERR_SINGULAR) return ERR_FAILURE;
  if (count == 2) return ERR_SUCCESS;
  if (count == 1) return A_FAIL(ERR_FAILURE, 5, "Unexpected: only one solution for principal direction.");
  uvDirs[0] = UV(1, 0);
  // This is orthogonal to (1, 0) on the surface, though in general not in the parameter plane: E *
  // -F + F * E = 0. It has no length when Su has collapsed, as E and F are both 0 then.
  uvDirs[1] = UV(-F, E);
  return uvDirs[1].makeUnit() ? ERR_SINGULAR : ERR_SUCCESS;
}

}

Err computePrincipalCurvatures(Surface const* surface, UV const& uv, double* curvatures, UV* uvDirs,
                               double (*dirs)[3]) {
  zeroCurvatures(curvatures, uvDirs, dirs);
  double D1[2][3], D2[2][2][3], norm[3], first[2][2], second[2][2];
  surface->evaluate(uv, nullptr, D1, D2, norm);
  if (computeFundamentalForms(D1, D2, norm, first, second)) return ERR_FAILURE;
  return computePrincipalCurvatures(surface, D1, first, second, curvatures, uvDirs, dirs);
}

Err computePrincipalCurvatures(Surface const* surface, double const (*D1)[3], double const (*first)[2],
                               double const (*second)[2], double* curvatures, UV* uvDirs, double (*dirs)[3]) {
  zeroCurvatures(curvatures, uvDirs, dirs);
  if (!surface || !first || !second || (dirs && !D1))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for computePrincipalCurvatures.");
  UV d[2];
  if (Err const err = findPrincipalUVDirs(first, second, d)) return err;
  double const det = vecCross2d(d[0], d[1]);
  if (std::abs(det) <= DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 5, "Principal directions are not linearly independent.");
  // The two directions and the oriented normal are right-handed.
  if (isNormalAlongParameters(*surface) != (det > 0)) d[1] = d[1] * -1;

  for (int i = 0; i < 2; ++i) {
    if (curvatures && computeNormalCurvature(d[i], first, second, &curvatures[i])) return ERR_FAILURE;
    if (uvDirs) uvDirs[i] = d[i];
    if (!dirs) continue;
    vecLinCom(d[i].u, D1[0], d[i].v, D1[1], dirs[i]);
    // Directions of unit length in the parameters can still map to a null vector where the
    // surface's parameters collapse.
    if (vecUnit(dirs[i])) return ERR_FAILURE;
  }
  return ERR_SUCCESS;
}

Err computePrincipalCurvaturesAtSingularPoint(Surface const* surface, double const* uv, double* curvatures,
                                              double (*dirs)[3]) {
  zeroCurvatures(curvatures, nullptr, dirs);
  if (!surface || !uv || !curvatures || !dirs)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for computePrincipalCurvaturesAtSingularPoint.");
  if (!surface->isSingularPoint(uv))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5,
                  "Invalid input for computePrincipalCurvaturesAtSingularPoint: non-singular point.");
  if (surface->surfaceType() != SURF_TYPE_SURFREV) return A_FAIL(ERR_FAILURE, 5, "Unhandled type of singularity.");
  // The cast below is unchecked, so the run-time class has to confirm what surfaceType() says.
  if (!surface->isKindOf(SurfRev::s_GetARunTimeClass()))
    return A_FAIL(ERR_FAILURE, 5, "Inconsistency between surfaceType() and downcast().");
  auto const& revolved = static_cast<SurfRev const&>(*surface);
  GCurve const* profile = revolved.getProfile();
  if (!profile) return A_FAIL(ERR_FAILURE, 5, "oProfCrvISRF is null.");

  // A pole is smooth when the profile meets the axis at a right angle; the surface then bends all round as the profile.
  double d1[3], d2[3], tangent[3], curvature = 0;
  profile->evaluate(false, uv[1], nullptr, d1, d2, tangent);
  // The profile lives in the canonical frame, where the axis of revolution is the third basis
  // vector.
  if (!vecsAreOrthogonal(tangent, vecGetBasis(2))) return A_FAIL(ERR_FAILURE, 5, "Unhandled type of singularity.");
  if (GCurve::curvature(d1, d2, nullptr, &curvature)) return ERR_FAILURE;
  Trf toCanonical;
  double normal[3];
  revolved.evaluate(uv, nullptr, nullptr, nullptr, normal);
  if (revolved.getTrfToCanonical(&toCanonical)) return ERR_FAILURE;
  // The normal has to be in the profile's frame before it is compared with d2. At the pole it is
  // perpendicular to the profile's tangent, so the sign of the product tells the side to which the
  // profile bends, even if the profile is not passed at constant speed.
  toCanonical.transformVector(normal);
  if (vecDot(d2, normal) < 0) curvature = -curvature;
  curvatures[0] = curvatures[1] = curvature;
  revolved.getVecs(dirs[0], dirs[1], nullptr, nullptr);
  return ERR_SUCCESS;
}

// Above the first determinant the division is done at once. Between the two it depends on the
// length of the result, and below the second the point counts as degenerate.
static constexpr double REGULAR_DET = 1e-9, SMALLEST_DET = 1e-14, LONGEST_DERIV = 1e6;

Err computeSurfaceNormalDerivatives(double const (*D1)[3], double const (*D2)[2][3], double const* norm,
                                    double (*normalDerivs)[3], bool* degenerate) {
  if (normalDerivs) {
    vecZero(normalDerivs[0]);
    vecZero(normalDerivs[1]);
  }
  if (degenerate) *degenerate = false;
  if (!D1 || !D2 || !norm || !normalDerivs)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for computeSurfaceNormalDerivatives.");
  double first[2][2], second[2][2];
  if (computeFundamentalForms(D1, D2, norm, first, second)) return ERR_FAILURE;
  double const E = first[0][0], F = first[0][1], G = first[1][1];
  double const L = second[0][0], M = second[0][1], N = second[1][1];
  double const det = E * G - F * F;
  // Row i holds, times det, the parts of the normal's derivative along Su and Sv. On the cylinder
  // of radius 2 the first row is (2, 0) and det is 4, so the outward normal changes by Su / 2.
  double const coeffs[2][2] = {{M * F - L * G, L * F - M * E}, {N * F - M * G, M * F - N * E}};

  // A small determinant may just come from short parameter steps: Su and Sv of length 1e-3 at a
  // right angle give 1e-12 on a perfectly regular surface. So the size of the resulting terms
  // decides, compared without dividing by det.
  auto const staysShort = [&] {
    if (det < SMALLEST_DET) return false;
    for (auto const& row : coeffs)
      for (int i = 0; i < 2; ++i)
        if (std::abs(row[i]) * vecLength(D1[i]) / LONGEST_DERIV > det) return false;
    return true;
  };
  if (det > REGULAR_DET || staysShort()) {
    for (int i = 0; i < 2; ++i) vecLinCom(coeffs[i][0] / det, D1[0], coeffs[i][1] / det, D1[1], normalDerivs[i]);
    return ERR_SUCCESS;
  }

  // One parameter direction has collapsed: the normal turns with the other one alone.
  if (degenerate) *degenerate = true;
  // The length of the other direction is checked first, since it is the divisor. If neither case
  // applies the derivatives stay zero, and degenerate tells the caller so.
  if (G > DOUBLE_EPS && isNearlyNull(D1[0])) {
    vecScale(D1[1], -M / G, normalDerivs[0]);
    vecScale(D1[1], -N / G, normalDerivs[1]);
  } else if (E > DOUBLE_EPS && isNearlyNull(D1[1])) {
    vecScale(D1[0], -L / E, normalDerivs[0]);
    vecScale(D1[0], -M / E, normalDerivs[1]);
  }
  return ERR_SUCCESS;
}

namespace {

// A surface along its intersection curve, which is passed at unit speed.
struct CurveOnSurface {
  double pnt[3], D1[2][3], D2[2][2][3], norm[3];
  double tangent[3];
  double acceleration[3];  // what the surface's bending alone gives the curve

  void evaluate(Surface const& surface, double const* uv) { surface.evaluate(uv, pnt, D1, D2, norm); }

  // Needs evaluate first, because it reads D1 and D2. The tangent keeps the length that uvDir
  // gives it, while the acceleration is for unit speed: with orthonormal D1 and uvDir (3, 4) the
  // speed is 5 and w is (0.6, 0.8).
  Err setDirection(double const* uvDir) {
    vecLinCom(uvDir[0], D1[0], uvDir[1], D1[1], tangent);
    double const speed = vecLength(tangent);
    if (speed <= DOUBLE_EPS) return ERR_SINGULAR;
    double const w[2] = {uvDir[0] / speed, uvDir[1] / speed};
    for (int i = 0; i < 3; ++i)
      acceleration[i] =
          w[0] * (w[0] * D2[0][0][i] + w[1] * D2[0][1][i]) + w[1] * (w[0] * D2[1][0][i] + w[1] * D2[1][1][i]);
    return ERR_SUCCESS;
  }
};

}

Err computeCurvatureOfSurfInt(Surface const* s1, Surface const* s2, EdgePntVec const& pntVec, TessEpsCntrl const& tols,
                              double* curvature, double* geodesic1, double* geodesic2) {
  if (curvature) vecZero(curvature);
  if (geodesic1) *geodesic1 = 0;
  if (geodesic2) *geodesic2 = 0;
  if (!s1 || !s2) return ERR_BAD_ARGUMENTS;
  // Two planes meet in a straight line, so the zeros set above are already the answer.
  if (s1->surfaceType() == SURF_TYPE_PLANE && s2->surfaceType() == SURF_TYPE_PLANE) return ERR_SUCCESS;

  CurveOnSurface on[2];
  on[0].evaluate(*s1, pntVec.m_pnt[0]);
  on[1].evaluate(*s2, pntVec.m_pnt[1]);
  // The two parameter pairs must name one point in space, within the vertex tolerance; otherwise
  // the equations below would mix two places.
  if (vecDist(on[0].pnt, on[1].pnt) > tols.getVertexEps())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input for computeCurvatureOfSurfInt.");
  if (vecIsNull(on[0].norm) || vecIsNull(on[1].norm)) return ERR_SINGULAR;
  for (int i = 0; i < 2; ++i)
    if (Err const err = on[i].setDirection(pntVec.m_dir[i])) return err;
  double tangent[3];
  // From here on the first surface's tangent stands for both. A direction of opposite sign on the
  // second one does no harm, as its acceleration is quadratic in the direction.
  if (vecUnit(on[0].tangent, tangent)) return ERR_SINGULAR;

  // Both surfaces see one second derivative: each adds what it needs of its own tangent plane.
  Matrix system(3, 4);
  Arr<double> rhs(3), x;
  // Row i is one coordinate of x0 Su1 + x1 Sv1 + a1 = x2 Su2 + x3 Sv2 + a2, with a1 and a2 the
  // accelerations. Four unknowns in three equations leave a shift along the common tangent open,
  // which the decomposition further down takes out again.
  for (int i = 0; i < 3; ++i) {
    system[i][0] = on[0].D1[0][i];
    system[i][1] = on[0].D1[1][i];
    system[i][2] = -on[1].D1[0][i];
    system[i][3] = -on[1].D1[1][i];
    rhs[i] = on[1].acceleration[i] - on[0].acceleration[i];
  }
  if (solveOrLsq(system, rhs, &x)) return ERR_FAILURE;
  double second[3];
  vecLinCom(x[0], on[0].D1[0], x[1], on[0].D1[1], second);
  vecAdd(second, on[0].acceleration, second);

  double along[3], across[3];
  // At unit speed the curvature vector is perpendicular to the tangent, so the part along it is
  // dropped. The triple products below can take the undivided vector, since a part along the
  // tangent adds nothing to them.
  vecDecompose(second, tangent, along, across);
  if (curvature) vecScale(across, 1, curvature);
  if (geodesic1) *geodesic1 = vecVolume(tangent, second, on[0].norm);
  if (geodesic2) *geodesic2 = vecVolume(tangent, second, on[1].norm);
  return ERR_SUCCESS;
}

Err computeUVTransformBetweenSurfsAtPnt(UV const& uv1, XYZ const& Su1, XYZ const& Sv1, UV const& uv2, XYZ const& Su2,
                                        XYZ const& Sv2, TrfUV* trf) {
  if (!trf) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for computeUVTransformBetweenSurfsAtPnt.");
  trf->identity();
  UV u, v;
  // Writes the first surface's derivatives in terms of the second's. If that fails, trf remains
  // the identity.
  if (findVecComponents2(Su1, Su2, Sv2, u) || findVecComponents2(Sv1, Su2, Sv2, v)) return ERR_FAILURE;
  // The offset makes uv1 land on uv2. With Su1 = 2 Su2, Sv1 = Sv2, uv1 = (1, 1) and uv2 = (5, 5),
  // the vectors are (2, 0) and (0, 1) and the offset is (3, 4).
  trf->setVectors(u, v, uv2 - (u * uv1.u + v * uv1.v));
  return ERR_SUCCESS;
}
