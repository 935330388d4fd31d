// Lets a Hermite spline follow a curve.
#pragma once

#include "pictor/curves/CurveParams.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/splines/SplineApproximatorHelper.h"

// The spline gets the curve's raw parameter. A cyclic curve must be followed over whole turns.
class CurveFollower : public SplineApproximatorHelper {
 public:
  CurveFollower(GCurve const& curve, double const range[2], int stepsPerPiece, TessEpsCntrl const* tols = nullptr)
      : SplineApproximatorHelper(tols), m_curve(curve) {
    m_InitParamSet = getParamsByPiece(curve, range[0], range[1], stepsPerPiece);
  }

  Err evaluateFcn(double t, double* pnt, double* deriv) override {
    m_curve.evaluate(false, t, pnt, deriv);
    return ERR_SUCCESS;
  }
  Err periodicityCheckFcn(bool* periodic) override {
    *periodic = m_curve.isParamCyclic();
    return ERR_SUCCESS;
  }

 private:
  GCurve const& m_curve;
};
