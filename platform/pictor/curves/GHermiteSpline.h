// A spline of cubic Hermite spans.
#pragma once

#include "pictor/curves/GCurve.h"

class GLine;
class SplineApproximatorHelper;

class GHermiteSpline : public GCurve {
 public:
  explicit GHermiteSpline(int tag = -1);  // empty; isConstructed() true, so that it can be filled
  GHermiteSpline(Arr<double[3]> const& pnts, double const* startTangent, double const* endTangent, bool periodic,
                 Arr<double> const* params = 0, int tag = -1);  // interpolates; tangents null ok
  GHermiteSpline(Arr<double[3]> const& pnts, Arr<double[3]> const& tangents, Arr<double> const& params, bool periodic,
                 int tag = -1);  // takes the data as given
  bool isConstructed() const;    // false after unusable input
  bool isPeriodic() const;
  int getNumParams() const;  // nodes
  Arr<double> const& getParams() const;
  Arr<double[3]> const& getPnts() const;
  Arr<double[3]> const& getTangents() const;
  Arr<double>& getParamsFW();
  Arr<double[3]>& getPntsFW();
  Arr<double[3]>& getTangentsFW();                                // for writing
  Err assign(Arr<double[3]> const& pnts);                         // interpolate again, free ends, chord parameters
  Err compute(double const* startDeriv, double const* endDeriv);  // new inner tangents for the present nodes
  Err approximateFcn(SplineApproximatorHelper&, Err* evalErr = 0);
  Err approximateHelix(double radius, double rise, double angle0, double angle1, double tol);
  Owner<GLine> convertToLine(double tol = 0) const;  // null unless straight within tol (0: v) and never turning back
};
