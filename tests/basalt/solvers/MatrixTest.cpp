/*
 * Checks the direct solution of square systems and a solver that falls back to least squares. The
 * first refuses singular matrices and leaves the result alone; the second still succeeds on them,
 * reports the deficiency in a flag and returns the shortest of the best solutions.
 */
#include "MakeArr.h"
#include "basalt/solvers/Matrix.h"

#include <gtest/gtest.h>

#include <cmath>
#include <vector>

namespace {

// Needs at least one row, and rows no longer than the first, whose length sets the number of
// columns.
Matrix makeMatrix(std::vector<std::vector<double>> const& rows) {
  Matrix m(static_cast<int>(rows.size()), static_cast<int>(rows[0].size()));
  for (int i = 0; i < m.rows(); ++i) std::copy(rows[i].begin(), rows[i].end(), m[i]);
  return m;
}

void expectNear(Arr<double> const& x, std::vector<double> const& expected, double tol = 1e-12) {
  ASSERT_EQ(x.size(), static_cast<int>(expected.size()));
  for (int i = 0; i < x.size(); ++i) EXPECT_NEAR(x[i], expected[i], tol) << "entry " << i;
}

TEST(Matrix, solvesSquareSystemsAndRefusesSingularOnes) {
  Arr<double> x = makeArr<double>({7, 4, 3});
  // The right side is also the result, so the solver must not overwrite it while still reading it.
  EXPECT_EQ(makeMatrix({{0, 2, 1}, {1, 0, 1}, {1, 1, 0}}).solveLU(x, &x), ERR_SUCCESS);
  expectNear(x, {1, 2, 3});

  Arr<double> const before = x;
  EXPECT_EQ(makeMatrix({{1, 2, 3}, {4, 5, 6}, {7, 8, 9}}).solveLU(before, &x), ERR_SINGULAR);
  EXPECT_EQ(makeMatrix({{1, 0}, {0, 1}}).solveLU(before, &x), ERR_BAD_ARGUMENTS);
  expectNear(x, {1, 2, 3});
}

TEST(Matrix, findsTheExactTheNearestOrTheShortestSolution) {
  struct Case {
    char const* name;
    std::vector<std::vector<double>> rows;
    std::vector<double> rhs, expected;
    // Tells whether the rank falls short of the smaller dimension, so a full-rank matrix that is
    // not square is not singular. The contradiction x = 1 and x = 3 gives the mean 2, and the free
    // variable becomes 0.
    bool singular;
  } const cases[] = {
      {"regular", {{0, 2}, {1, 1}}, {4, 5}, {3, 2}, false},
      {"columns in very different units", {{1e6, 1e-5}, {1e6, -1e-5}}, {2e6, 0}, {1, 1e11}, false},
      {"one equation twice", {{1, 2}, {2, 4}}, {5, 10}, {1, 2}, true},
      {"contradiction", {{1, 0}, {1, 0}}, {1, 3}, {2, 0}, true},
      {"variable without effect", {{2, 1e-17}, {0, 0}}, {4, 0}, {2, 0}, true},
      {"more variables than equations", {{1, 1, 0}, {0, 0, 2}}, {2, 4}, {1, 1, 2}, false},
      {"more equations than variables", {{1}, {1}, {1}}, {1, 2, 6}, {3}, false},
      {"all zero", {{0, 0}, {0, 0}}, {1, 1}, {0, 0}, true},
  };
  for (Case const& c : cases) {
    SCOPED_TRACE(c.name);
    Arr<double> x;
    bool singular = !c.singular;
    EXPECT_EQ(solveOrLsq(makeMatrix(c.rows), makeArr(c.rhs), &x, &singular), ERR_SUCCESS);
    // The tolerance grows with the last entry: 1e11 allows 0.1.
    expectNear(x, c.expected, 1e-12 * std::abs(c.expected.back()) + 1e-12);
    EXPECT_EQ(singular, c.singular);
  }
  Arr<double> x;
  EXPECT_NE(solveOrLsq(makeMatrix({{1, NAN}, {0, 1}}), makeArr<double>({1, 1}), &x), ERR_SUCCESS);
}

}
