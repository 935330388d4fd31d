#include "basalt/solvers/Matrix.h"

#include <Eigen/QR>
#include <Eigen/SVD>
#include <algorithm>
#include <cmath>
#include <type_traits>
#include <utility>

namespace {

constexpr double ROUNDING_NOISE = 1e-14;     // an entry this small beside its peers is only rounding
constexpr double MIN_SINGULAR_VALUE = 1e-9;  // relative to the largest one, for columns of unit length

// False when a column vanishes beside the others.
template <class Size>
bool measureColumns(Size n, double const* a, double* lengths) {
  double longest = 0, shortest = INFINITY;
  for (int j = 0; j < n; ++j) {
    double sum = 0;
    for (int i = 0; i < n; ++i) sum += a[i * n + j] * a[i * n + j];
    lengths[j] = std::sqrt(sum);
    longest = std::max(longest, lengths[j]);
    shortest = std::min(shortest, lengths[j]);
  }
  return shortest > ROUNDING_NOISE * longest;
}

// Gaussian elimination with row exchanges; a and b are overwritten, b with the solution. Returns the size of the
// determinant that the matrix would have with columns of unit length, 0 when it is only rounding noise.
template <class Size>
double eliminate(Size n, double* a, double* b, double const* lengths) {
  double determinant = 1;
  for (int k = 0; k < n; ++k) {
    int pivot = k;
    for (int i = k + 1; i < n; ++i)
      if (std::abs(a[i * n + k]) > std::abs(a[pivot * n + k])) pivot = i;
    double const size = std::abs(a[pivot * n + k]) / lengths[k];
    if (!(size > ROUNDING_NOISE)) return 0;
    determinant *= size;
    if (pivot != k) {
      for (int j = k; j < n; ++j) std::swap(a[k * n + j], a[pivot * n + j]);
      std::swap(b[k], b[pivot]);
    }
    double const inverse = 1 / a[k * n + k];
    for (int i = k + 1; i < n; ++i) {
      double const factor = a[i * n + k] * inverse;
      for (int j = k + 1; j < n; ++j) a[i * n + j] -= factor * a[k * n + j];
      b[i] -= factor * b[k];
    }
  }
  for (int k = n - 1; k >= 0; --k) {
    for (int j = k + 1; j < n; ++j) b[k] -= a[k * n + j] * b[j];
    b[k] /= a[k * n + k];
  }
  return determinant;
}

// The common case: a small square matrix that is clearly regular. With columns of unit length its singular values have
// the mean square 1, so their ratio is at least |determinant| / n^(n/2), and no decomposition is needed for the rank.
template <int N>
bool solveRegular(Matrix const& m, Arr<double> const& rhs, Arr<double>* x) {
  static constexpr double SURELY_REGULAR[] = {0, 1, 2, 5.2, 16, 56, 216};  // n^(n/2)
  constexpr std::integral_constant<int, N> n;  // a size known to the compiler halves the time
  double a[N * N], solution[N], lengths[N];
  std::copy_n(m[0], N * N, a);
  std::copy_n(rhs.data(), N, solution);
  if (!measureColumns(n, a, lengths)) return false;
  if (!(eliminate(n, a, solution, lengths) > MIN_SINGULAR_VALUE * SURELY_REGULAR[N])) return false;
  if (!std::all_of(solution, solution + N, [](double value) { return std::isfinite(value); })) return false;
  x->resize(N);
  std::copy_n(solution, N, x->data());
  return true;
}

bool solveSmallRegular(Matrix const& m, Arr<double> const& rhs, Arr<double>* x) {
  if (m.rows() != m.cols()) return false;
  switch (m.rows()) {
    case 1:
      return solveRegular<1>(m, rhs, x);
    case 2:
      return solveRegular<2>(m, rhs, x);
    case 3:
      return solveRegular<3>(m, rhs, x);
    case 4:
      return solveRegular<4>(m, rhs, x);
    case 6:
      return solveRegular<6>(m, rhs, x);
    default:
      return false;
  }
}

// Any matrix. The rank is judged with columns of unit length, as it must not depend on the units of the variables; the
// shortest solution is then sought in the variables themselves.
bool solveByRank(Eigen::MatrixXd m, Eigen::VectorXd const& rhs, Arr<double>* x) {
  Eigen::VectorXd lengths = m.colwise().norm();
  double const longest = lengths.maxCoeff();
  for (int j = 0; j < m.cols(); ++j) {
    if (lengths[j] > ROUNDING_NOISE * longest) {
      m.col(j) /= lengths[j];
    } else {
      m.col(j).setZero();
      lengths[j] = 1;
    }
  }
  Eigen::JacobiSVD<Eigen::MatrixXd> svd(m, Eigen::ComputeThinU | Eigen::ComputeFullV);
  svd.setThreshold(MIN_SINGULAR_VALUE);
  Eigen::VectorXd solution = svd.solve(rhs).cwiseQuotient(lengths);
  auto const nullity = m.cols() - svd.rank();
  if (nullity > 0) {
    Eigen::MatrixXd const free = lengths.cwiseInverse().asDiagonal() * svd.matrixV().rightCols(nullity);
    solution -= free * free.colPivHouseholderQr().solve(solution);
  }
  x->resize(static_cast<int>(solution.size()));
  std::copy_n(solution.data(), solution.size(), x->data());
  return svd.rank() == std::min(m.rows(), m.cols());
}

}

void Matrix::resize(int rows, int cols) {
  m_rows = std::max(rows, 0);
  m_cols = std::max(cols, 0);
  m_values.assign(static_cast<std::size_t>(m_rows) * m_cols, 0.0);
}

void Matrix::setIdentity() {
  std::fill(m_values.begin(), m_values.end(), 0.0);
  for (int i = 0; i < std::min(m_rows, m_cols); ++i) (*this)[i][i] = 1;
}

Err Matrix::solveLU(Arr<double> const& rhs, Arr<double>* x) const {
  if (!x || m_rows == 0 || m_rows != m_cols || rhs.size() != m_rows) return ERR_BAD_ARGUMENTS;
  std::vector<double> a = m_values, lengths(m_rows);
  Arr<double> solution = rhs;
  if (!measureColumns(m_rows, a.data(), lengths.data())) return ERR_SINGULAR;
  if (eliminate(m_rows, a.data(), solution.data(), lengths.data()) == 0) return ERR_SINGULAR;
  x->swap(solution);
  return ERR_SUCCESS;
}

Err solveOrLsq(Matrix const& m, Arr<double> const& rhs, Arr<double>* x, bool* singular) {
  if (!x || m.rows() == 0 || m.cols() == 0 || rhs.size() != m.rows()) return ERR_BAD_ARGUMENTS;
  bool fullRank = solveSmallRegular(m, rhs, x);
  if (!fullRank) {
    using Rows = Eigen::Matrix<double, Eigen::Dynamic, Eigen::Dynamic, Eigen::RowMajor>;
    Eigen::MatrixXd const values = Eigen::Map<Rows const>(m[0], m.rows(), m.cols());
    Eigen::VectorXd const right = Eigen::Map<Eigen::VectorXd const>(rhs.data(), rhs.size());
    if (!values.allFinite() || !right.allFinite()) return ERR_FAILURE;
    fullRank = solveByRank(values, right, x);
  }
  if (singular) *singular = !fullRank;
  return ERR_SUCCESS;
}
