// Matrices and linear systems of any size.
#pragma once

#include <vector>

#include "basalt/Codes.h"
#include "basalt/containers/Arr.h"

// Rows of doubles, one after the other. New and resized matrices are all zero.
class Matrix {
 public:
  Matrix() = default;
  Matrix(int rows, int cols) { resize(rows, cols); }

  // Also clears entries that were there. Keeps the storage.
  void resize(int rows, int cols);
  void setIdentity();
  int rows() const { return m_rows; }
  int cols() const { return m_cols; }

  // The row's first entry; neither index is checked.
  double* operator[](int row) { return m_values.data() + row * m_cols; }
  double const* operator[](int row) const { return m_values.data() + row * m_cols; }

  // Solves a square system; rhs and x may be one array. A singular matrix fails with ERR_SINGULAR.
  Err solveLU(Arr<double> const& rhs, Arr<double>* x) const;

 private:
  int m_rows = 0;
  int m_cols = 0;
  std::vector<double> m_values;
};

// The solution of m x = rhs: exact where there is one, else by least squares, and the shortest of all when there are
// many. Also succeeds for a singular matrix; *singular tells whether m has less than full rank: with its columns made
// unit, a singular value below 1e-9 of the largest. rhs and x may be one array.
Err solveOrLsq(Matrix const& m, Arr<double> const& rhs, Arr<double>* x, bool* singular = nullptr);
