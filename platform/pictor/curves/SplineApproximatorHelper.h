// Functions that a Hermite spline is fitted to.
#pragma once

#include "basalt/Geometry.h"
#include "pictor/curves/Tolerances.h"

class GCurve;

class SplineApproximatorHelper {  // slots 0 to 3; many classes of the module derive from it
 public:
  explicit SplineApproximatorHelper(TessEpsCntrl const* = 0);  // null: default set
  virtual ~SplineApproximatorHelper();
  virtual Err evaluateFcn(double t, double* pnt, double* deriv) = 0;  // derivative by t; deriv null ok; NOT const
  virtual Err checkFcn(double t, double const* pnt, double const* deriv,
                       bool* bad);                  // spline's point and derivative at t
  virtual Err periodicityCheckFcn(bool* periodic);  // base: false, 0
  Err reduceInitParamSet(Arr<double[3]> const& unitTangents, Arr<double> const& curvatures);
  void setTangencyTolFactor(double);  // > 0, else ignored; default 1
  Arr<double> m_InitParamSet;         // ascending, at least two; filled by the subclass
  Err m_err = ERR_SUCCESS;            // last evaluation error
 protected:
  TessEpsCntrl m_tessEpsCntrl;
  double m_tangencyTolFactor = 1;
};
class OffsetCurveApproximator : public SplineApproximatorHelper {
 public:
  OffsetCurveApproximator(double dist, double const* normal,
                          GCurve const* curve);  // side as GCurve::offset; m_InitParamSet by the caller
  Err evaluateFcn(double t, double* pnt, double* deriv) override;
};
