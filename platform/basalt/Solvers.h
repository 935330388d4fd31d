// Linear systems, root finders, quadrature and fits.
#pragma once

#include <functional>

#include "basalt/BracketedRoot.h"
#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "basalt/Matrix.h"
#include "basalt/NewtonSolver.h"
#include "basalt/Roots.h"

class NelderMeadSimplexMethod {
 public:
  NelderMeadSimplexMethod(int numVars, std::function<Err(double const* x, double* value)> f);
  Err minimize(double const* start, double const* steps, double const* paramTols, double valueTol, int maxIts,
               double* best, double* bestValue);
};                                                                        // signed steps
int integrate(crs::Closure2<double, double*, int> const& f, int components, double t0, double t1, double* result,
              double tol);  // adaptive; t1 < t0 changes the sign

template <class T>
class VecAccessorByValue {
 public:
  virtual int size() const = 0;
  virtual T operator[](int i) const = 0;

 protected:
  ~VecAccessorByValue();
};  // slots 0, 1
template <class T>
class ConstVecAccessorFromArray : public VecAccessorByValue<T> {
 public:
  explicit ConstVecAccessorFromArray(Arr<T> const& a);
  explicit ConstVecAccessorFromArray(Arr<double[3]> const& a) requires std::is_same_v<T, XYZ>;
  int size() const override;
  T operator[](int i) const override;
};
template <class E, class T>
class ConstVecAccessorFromArrayOfOther : public VecAccessorByValue<T> {
 public:
  ConstVecAccessorFromArrayOfOther(Arr<E> const& a, T (*get)(E const&));
  int size() const override;
  T operator[](int i) const override;
};
Err computeEigenMatrixForLeastSquaresFit(VecAccessorByValue<XYZ> const& pnts, int first, int last, int sortOrder, bool,
                                         double centroid[3], double m[3][3]);
Err findLeastSquaresLineOfPoints(Arr<double[3]> const& pnts, double p[3],
                                 double dir[3]);  // unit dir, its first non-zero component positive
Err findAffineSpanOfPoints(VecAccessorByValue<XYZ> const& pnts, double tol, AffineSpan* span, double* maxDist);
Err getMinMaxSurfScaleAtPoint(
    double const firstForm[2][2], double* smallest,
    double* largest);  // square roots of the eigenvalues; ERR_BAD_ARGUMENTS when one is below -1e-9
bool uvPntSequenceIsIsoparametric(VecAccessorByValue<UV> const& pnts, int* which, double* value, bool* degenerate,
                                  double tol);  // which: 0 u constant, 1 v constant
void evalHermitePolynomials(double t, double* value, double* d1 = nullptr,
                            double* d2 = nullptr);  // [4] each: value at 0, value at 1, slope at 0, slope at 1
enum ParamSide { PS_ABOVE = 0, PS_BELOW = 1 };      //; at an inner knot: the span that starts there, that ends there
Err findSpanForParameter(VecAccessorByValue<double> const& params, double t, ParamSide side,
                         int* span);  // clamped to 0..n-2; fewer than 2 parameters: ERR_BAD_ARGUMENTS
