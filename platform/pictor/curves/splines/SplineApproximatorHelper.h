// Functions that a Hermite spline is fitted to.
#pragma once

#include "basalt/Geometry.h"
#include "pictor/curves/Tolerances.h"

class GCurve;

class SplineApproximatorHelper {
 public:
  explicit SplineApproximatorHelper(TessEpsCntrl const* tols = 0);  // null: default set
  virtual ~SplineApproximatorHelper();

  // The derivative is by t; deriv may be null. Called only within the initial parameters.
  virtual Err evaluateFcn(double t, double* pnt, double* deriv) = 0;

  // Is the spline, with this point and derivative at t, still too far from the function?
  virtual Err checkFcn(double t, double const* pnt, double const* deriv, bool* bad);
  virtual Err periodicityCheckFcn(bool* periodic);

  // Thins the initial parameters where neither the unit tangent nor the curvature changes much.
  Err reduceInitParamSet(Arr<double[3]> const& unitTangents, Arr<double> const& curvatures);
  Err reduceInitParamSet(Arr<XYZ> const& unitTangents, Arr<double> const& curvatures);
  void setTangencyTolFactor(double factor);  // above 0, else ignored

  Arr<double> m_InitParamSet;  // ascending, at least two; filled by the subclass
  Err m_err = ERR_SUCCESS;     // last evaluation error

 protected:
  TessEpsCntrl m_tessEpsCntrl;
  double m_tangencyTolFactor = 1;
};

// The offset of a curve: each point moves by the distance towards tangent x normal. The caller fills the initial parameters.
class OffsetCurveApproximator : public SplineApproximatorHelper {
 public:
  OffsetCurveApproximator(double dist, double const* normal, GCurve const* curve);
  Err evaluateFcn(double t, double* pnt, double* deriv) override;
  Err periodicityCheckFcn(bool* periodic) override;  // that of the curve, when its whole turn is offset

 private:
  double m_dist;
  XYZ m_normal;
  GCurve const* m_pCurve;
};
