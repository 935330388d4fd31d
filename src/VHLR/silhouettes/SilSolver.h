// The corrector of the silhouette tracers.
#pragma once

#include "basalt/Geometry.h"
#include "basalt/Solvers.h"

class SilhouetteGenerator;
class Surface;

// Finds the point where a silhouette passes through a plane, from a guess nearby. Reused from point to point; solving then
// allocates nothing.
class SilSolver final : public NewtonSolver {
 public:
  SilSolver();

  // The plane goes through `point`, across `dir`. The scales turn the parameters into the variables of the iteration.
  Err set(SilhouetteGenerator const* generator, double const point[3], double const dir[3], double scaleU,
          double scaleV, int maxIts);
  // As often as needed for one plane. uvOut is written only on success, and may be the guess.
  Err solveForUV(double const uvGuess[2], double uvOut[2]);

  Err eval(Arr<double> const& vars, Arr<double>* values, Matrix* jacobian, double* scale) override;

 private:
  Err evalValues(double const* uv, Arr<double>* values, double* scale);
  Err evalJacobian(double const* uv, Matrix* jacobian) const;
  void reportSingularJacobian(Err err, double const* uv) const;

  SilhouetteGenerator const* m_pGen = nullptr;
  XYZ m_dir, m_point;
  Surface const* m_pSurface = nullptr;
  Arr<double> m_result;
  double m_scaleU = 1, m_scaleV = 1;
  bool m_valid = false;

  // At the point evaluated last: the derivatives are asked for right after the values.
  double m_D1[2][3] = {};
  double m_D2[2][2][3] = {};
  XYZ m_normal, m_view;
};
