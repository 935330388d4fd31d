/*
 * Checks the Jacobian of the tangent contact solver for an arc against central differences of its
 * values, on each kind of surface in getSurfaceKinds().
 */
#include "intersection/surfaceCurve/TangentContactSolvers.h"

#include <gtest/gtest.h>

#include "pictor/curves/analytic/GArc.h"
#include "surfaces/SurfaceKinds.h"

namespace {

// A wrong derivative only slows Newton's method down, or keeps it from the last digits.
TEST(TangentContactSolvers, JacobianMatchesDifferences) {
  double const range[2] = {0, 2};
  GArc const arc(XYZ(0.3, -1, 0.5), 2.5, XYZ(0.6, 0.8, 0), XYZ(0, 0, 1), range);
  for (SurfaceKind const& kind : getSurfaceKinds()) {
    Owner<Surface> const surface = kind.make();
    Err err = ERR_FAILURE;
    TangentSurfCurveOrEdgeIntSolver solver(surface.get(), &arc, &err);
    ASSERT_EQ(err, ERR_SUCCESS);
    Arr<double> x(3), values(3), before(3), after(3);
    x[0] = 0.7;
    // The unknowns are the curve's parameter and then the surface's two. The point lies off the
    // middle, at 0.4 of each range, where symmetry is less likely to hide a wrong term.
    for (int i = 0; i < 2; ++i) x[i + 1] = 0.6 * kind.lo[i] + 0.4 * kind.hi[i];
    Matrix jacobian(3, 3);
    EXPECT_EQ(solver.eval(x, &values, nullptr, nullptr), ERR_SUCCESS);
    EXPECT_EQ(solver.eval(x, nullptr, &jacobian, nullptr), ERR_SUCCESS);
    for (int column = 0; column < 3; ++column) {
      // The error of a central difference shrinks with h squared, about 1e-10 here, which leaves
      // ample room below the 1e-6 allowed.
      double const h = 1e-5;
      Arr<double> moved = x;
      moved[column] = x[column] - h;
      EXPECT_EQ(solver.eval(moved, &before, nullptr, nullptr), ERR_SUCCESS);
      moved[column] = x[column] + h;
      EXPECT_EQ(solver.eval(moved, &after, nullptr, nullptr), ERR_SUCCESS);
      for (int row = 0; row < 3; ++row)
        EXPECT_NEAR(jacobian[row][column], (after[row] - before[row]) / (2 * h), 1e-6) << kind.name;
    }
  }
}

}
