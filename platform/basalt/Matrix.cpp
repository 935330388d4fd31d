#include "basalt/Matrix.h"

#include <Eigen/QR>
#include <Eigen/SVD>
#include <algorithm>
#include <cmath>
#include <utility>

namespace {

constexpr int MAX_SMALL = 6;                 // systems up to this size are solved on the stack
constexpr double ROUNDING_NOISE = 1e-14;     // an entry this small beside its peers is only rounding
constexpr double MIN_SINGULAR_VALUE = 1e-9;  // relative to the largest one, for columns of unit length

// Fills `unit` (row by row) with the columns of m divided by their lengths. False when a column vanishes beside the
// others or is not finite.
bool makeColumnsUnit(Matrix const& m, double* unit, double* lengths) {
  int const rows = m.rows(), cols = m.cols();
  std::fill_n(lengths, cols, 0.0);
  for (int i = 0; i < rows; ++i)
    for (int j = 0; j < cols; ++j) lengths[j] += m[i][j] * m[i][j];
  double longest = 0, shortest = INFINITY;
  for (int j = 0; j < cols; ++j) {
    lengths[j] = std::sqrt(lengths[j]);
    longest = std::max(longest, lengths[j]);
    shortest = std::min(shortest, lengths[j]);
  }
  if (!(shortest > ROUNDING_NOISE * longest) || !std::isfinite(longest)) return false;
  for (int i = 0; i < rows; ++i)
    for (int j = 0; j < cols; ++j) *unit++ = m[i][j] / lengths[j];
  return true;
}

// Gaussian elimination with row exchanges. Overwrites both inputs, b with the solution. Returns the size of the
// determinant, 0 when a pivot is only rounding noise; the columns of a must be of unit length for that.
double eliminate(int n, double* a, double* b) {
  double determinant = 1;
  for (int k = 0; k < n; ++k) {
    int pivot = k;
    for (int i = k + 1; i < n; ++i)
      if (std::abs(a[i * n + k]) > std::abs(a[pivot * n + k])) pivot = i;
    double const size = std::abs(a[pivot * n + k]);
    if (!(size > ROUNDING_NOISE)) return 0;
    determinant *= size;
    if (pivot != k) {
      std::swap_ranges(a + k * n + k, a + k * n + n, a + pivot * n + k);
      std::swap(b[k], b[pivot]);
    }
    for (int i = k + 1; i < n; ++i) {
      double const factor = a[i * n + k] / a[k * n + k];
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

// The common case: a small square matrix that is clearly regular. Its singular values have the mean square 1, so their
// ratio is at least |determinant| / n^(n/2), and no decomposition is needed to tell the rank.
bool solveSmallRegular(Matrix const& m, Arr<double> const& rhs, Arr<double>* x) {
  static constexpr double SURELY_REGULAR[MAX_SMALL + 1] = {0, 1, 2, 5.2, 16, 56, 216};  // n^(n/2)
  int const n = m.rows();
  if (n != m.cols() || n > MAX_SMALL) return false;
  double unit[MAX_SMALL * MAX_SMALL], lengths[MAX_SMALL], solution[MAX_SMALL];
  if (!makeColumnsUnit(m, unit, lengths)) return false;
  std::copy_n(rhs.data(), n, solution);
  if (!(eliminate(n, unit, solution) > MIN_SINGULAR_VALUE * SURELY_REGULAR[n])) return false;
  for (int j = 0; j < n; ++j)
    if (!std::isfinite(solution[j] /= lengths[j])) return false;
  x->resize(n);
  std::copy_n(solution, n, x->data());
  return true;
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
  std::vector<double> unit(m_values.size()), lengths(m_rows);
  if (!makeColumnsUnit(*this, unit.data(), lengths.data())) return ERR_SINGULAR;
  Arr<double> solution = rhs;
  if (eliminate(m_rows, unit.data(), solution.data()) == 0) return ERR_SINGULAR;
  for (int j = 0; j < m_cols; ++j) solution[j] /= lengths[j];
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
