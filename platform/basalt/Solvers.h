// Linear systems, root finders, quadrature and fits.
#pragma once

#include <complex>
#include <functional>

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class Matrix {
 public:
  Matrix();
  Matrix(int rows, int cols);
  void resize(int rows, int cols);
  void setIdentity();
  int rows() const;
  int cols() const;
  double* operator[](int row);
  double const* operator[](int row) const;
  Err solveLU(Arr<double> const& rhs, Arr<double>* x) const;
};  // square; singular fails
Err solveOrLsq(Matrix const& m, Arr<double> const& rhs, Arr<double>* x,
               bool* singular = nullptr);  // exact, else minimum-norm least squares; 0 also when singular

enum MatrixRankType { MRT_UNSET = 0, MRT_FULL = 1, MRT_SUBMAXIMAL = 2 };  // names
class NewtonSolver {
 public:
  NewtonSolver(int numVars, int numEqns, int maxNumIts,
               int maxHalvings);  // every caller passes 10 and 2; the last name and meaning are
  virtual ~NewtonSolver();        // slot 0
  virtual Err eval(Arr<double> const& x, Arr<double>* values, Matrix* jacobian,
                   double* scale) = 0;  // slot 1; outputs null ok
  virtual Err solveLinearEquationSystem(Matrix const& jacobian, Arr<double> const& values, Arr<double>* deltas,
                                        MatrixRankType* rank);  // slots 2, 3: never overridden
  virtual void subtractDeltasFromVars(Arr<double> const& deltas, Arr<double>* x);
  Err solve(Arr<double> const& start, Arr<double>* result, void* = nullptr, void* = nullptr, void* = nullptr,
            MatrixRankType* rank = nullptr);
  int getMaxNumIts() const;
  void setMaxNumIts(int n);
  void setSize(int numVars, int numEqns);
  static double maxScaledCoordinateOfVectors(
      double const* a, double const* b, int n = 3,
      double const* weights = nullptr);  // largest |coordinate| (x |weight|); null b ok
};
class BracketedRoot {
 public:
  virtual ~BracketedRoot();
  virtual Err f(double t, double* value) = 0;  // slot 1, whatever a Part calls it; null value: ERR_BAD_ARGUMENTS
  Err solve(double a, double b, double* root);
};  // either order of a and b
class FindBracketedRoot {
 public:
  virtual ~FindBracketedRoot();
  virtual Err f(double t, double* value) = 0;
  Err go(double a, double b, double* root);
};  // a: the end with the larger value
class NelderMeadSimplexMethod {
 public:
  NelderMeadSimplexMethod(int numVars, std::function<Err(double const* x, double* value)> f);
  Err minimize(double const* start, double const* steps, double const* paramTols, double valueTol, int maxIts,
               double* best, double* bestValue);
};                                                                        // signed steps
int quadraticEqnRoots(double c0, double c1, double c2, double roots[2]);  // c0 + c1 t + c2 t^2 = 0: CONSTANT FIRST
Err polyEqnRoots(int degree, double const* coeffs, std::complex<double>* roots, int* count);  // constant first
Err linearTrigonometricEqnRoots(double a, double b, double c,
                                Arr<double>* roots);  // a cos t + b sin t + c = 0; in [0, TWO_PI), ascending; 0, 1 or 2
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
