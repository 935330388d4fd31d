/*
 * Fits centroids, main directions and low-dimensional spans to points, and measures spread and
 * scale in the parameter plane. The line fit and the affine span both take their axes from the
 * eigenvectors of one scatter matrix and then check the points themselves, since directions alone
 * don't show whether the points coincide or how far they stray. The two parameter-plane functions
 * stand alone: one compares the extents in u and v, the other takes the eigenvalues of a 2 by 2
 * form.
 */
#include "basalt/solvers/Fitting.h"

#include <Eigen/Eigenvalues>
#include <algorithm>
#include <cmath>

#include "basalt/geometry/Directions.h"

namespace {

// Makes a direction, which has no sense of its own, independent of how it was computed.
void makeFirstComponentPositive(double* dir) {
  for (int i = 0; i < 3; ++i) {
    // Components within DOUBLE_EPS of zero don't decide, as their sign may be rounding: (1e-12,
    // -1, 0) becomes (-1e-12, 1, 0).
    if (std::abs(dir[i]) <= DOUBLE_EPS) continue;
    if (dir[i] < 0) vecScale(dir, -1, dir);
    return;
  }
}

XYZ findCentroid(VecAccessorByValue<XYZ> const& pnts, int first, int last) {
  XYZ sum;
  for (int i = first; i <= last; ++i) sum = sum + pnts[i];
  return sum * (1.0 / (last - first + 1));
}

}

Err computeEigenMatrixForLeastSquaresFit(VecAccessorByValue<XYZ> const& pnts, int first, int last, int sortOrder, bool,
                                         double centroid[3], double m[3][3]) {
  // Also catches an empty set, which the callers below pass as last = -1, before the centroid
  // divides by the count.
  if (!m || first < 0 || last < first || last >= pnts.size() || sortOrder < 0 || sortOrder > 2)
    return ERR_BAD_ARGUMENTS;
  XYZ const centre = findCentroid(pnts, first, last);
  Eigen::Matrix3d scatter = Eigen::Matrix3d::Zero();
  for (int i = first; i <= last; ++i) {
    XYZ const offset = pnts[i] - centre;
    Eigen::Vector3d const v(offset.x, offset.y, offset.z);
    // The sum isn't divided by the number of points, because that would change only the
    // eigenvalues and not the directions.
    scatter += v * v.transpose();
  }
  if (!scatter.allFinite()) return ERR_FAILURE;
  Eigen::Matrix3d const directions = Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d>(scatter).eigenvectors();

  // The rows follow each other cyclically as greatest, middle, least: a sortOrder of 2 puts them
  // in rows 0, 1, 2, a sortOrder of 0 in rows 1, 2, 0.
  double *least = m[sortOrder], *most = m[(sortOrder + 1) % 3], *middle = m[(sortOrder + 2) % 3];
  std::copy_n(directions.col(2).data(), 3, most);  // ascending eigenvalues
  std::copy_n(directions.col(1).data(), 3, middle);
  makeFirstComponentPositive(most);
  makeFirstComponentPositive(middle);
  // Computed rather than copied from the first eigenvector, whose sign could make the axes
  // left-handed. Its own sign therefore follows from the other two and isn't normalised.
  vecCross(most, middle, least);
  if (centroid) std::copy_n(&centre.x, 3, centroid);
  return ERR_SUCCESS;
}

Err findLeastSquaresLineOfPoints(Arr<double[3]> const& pnts, double p[3], double dir[3]) {
  ConstVecAccessorFromArray<XYZ> const accessor(pnts);
  double centre[3], axes[3][3];
  if (Err err = computeEigenMatrixForLeastSquaresFit(accessor, 0, pnts.size() - 1, 2, false, centre, axes)) return err;
  // Without any spread the eigenvectors are arbitrary and no direction is meaningful.
  if (std::all_of(pnts.begin(), pnts.end(), [&](auto const& q) { return vecAlmostEqual(q, centre); }))
    return ERR_SINGULAR;
  if (p) std::copy_n(centre, 3, p);
  if (dir) std::copy_n(axes[0], 3, dir);
  return ERR_SUCCESS;
}

Err findAffineSpanOfPoints(VecAccessorByValue<XYZ> const& pnts, double tol, AffineSpan* span, double* maxDist) {
  double centre[3], axes[3][3];
  if (Err err = computeEigenMatrixForLeastSquaresFit(pnts, 0, pnts.size() - 1, 2, false, centre, axes)) return err;
  AffineSpan found;
  found.m_frame = Frame(centre, axes[0], axes[1], axes[2]);
  double farthest = INFINITY;
  while (farthest > tol && found.m_dimension < 3) {
    ++found.m_dimension;
    farthest = 0;
    // One point beyond tol shows that this dimension is too low, so the rest are skipped. A round
    // that ends within tol has seen all points, and farthest is then the true maximum.
    for (int i = 0; i < pnts.size() && farthest <= tol; ++i) {
      double dist = 0;
      if (Err err = projectPointToAffineSpan(pnts[i], found, &dist)) return err;
      farthest = std::max(farthest, dist);
    }
  }
  if (span) *span = found;
  if (maxDist) *maxDist = farthest;
  return ERR_SUCCESS;
}

bool uvPntSequenceIsIsoparametric(VecAccessorByValue<UV> const& pnts, int* which, double* value, bool* degenerate,
                                  double tol) {
  if (degenerate) *degenerate = false;
  if (pnts.size() == 0) return false;
  UV lo = pnts[0], hi = lo;
  for (int i = 1; i < pnts.size(); ++i) {
    UV const uv = pnts[i];
    lo = UV(std::min(lo.u, uv.u), std::min(lo.v, uv.v));
    hi = UV(std::max(hi.u, uv.u), std::max(hi.v, uv.v));
  }
  UV const extent = hi - lo;
  int const constant = extent.u <= extent.v ? 0 : 1;
  // The value reported is the middle of the range, so an extent of 2 tol keeps each point within
  // tol: u from 1.00 to 1.02 with tol = 0.02 and v from 0 to 5 gives which = 0 and value = 1.01.
  if (!(extent[constant] <= 2 * tol)) return false;
  if (which) *which = constant;
  if (value) *value = (lo[constant] + hi[constant]) / 2;
  if (degenerate) *degenerate = extent[1 - constant] <= 2 * tol;
  return true;
}

Err getMinMaxSurfScaleAtPoint(double const firstForm[2][2], double* smallest, double* largest) {
  double const mean = (firstForm[0][0] + firstForm[1][1]) / 2;
  // The larger eigenvalue of the symmetric form: {{5, 2}, {2, 2}} has mean 3.5 and hypot(1.5, 2) =
  // 2.5, so high is 6, low is 6 / 6 = 1, and the scales are 1 and sqrt(6).
  double const high = mean + std::hypot((firstForm[0][0] - firstForm[1][1]) / 2, firstForm[0][1]);
  // From the determinant: a difference would lose the small one beside a large one.
  double const determinant = firstForm[0][0] * firstForm[1][1] - firstForm[0][1] * firstForm[1][0];
  // An all-zero form has high = 0 and takes the second branch, which gives 0 instead of dividing
  // by it.
  double const low = high > 0 ? determinant / high : 2 * mean - high;
  // Rounding may push low slightly under zero; that much is accepted and clamped below. A NaN
  // fails the comparison and is refused.
  if (!(low >= -DOUBLE_EPS) || !std::isfinite(high)) return ERR_BAD_ARGUMENTS;
  if (smallest) *smallest = std::sqrt(std::max(low, 0.0));
  if (largest) *largest = std::sqrt(std::max(high, 0.0));
  return ERR_SUCCESS;
}
