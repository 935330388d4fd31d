// A NURBS curve, and read access to foreign NURBS data.
#pragma once

#include "pictor/curves/GCurve.h"

struct WPoint {
  double x = 0, y = 0, z = 0, w = 1;
};  // Cartesian point, NOT multiplied by the weight
class GNurbSpline : public GCurve {
 public:
  explicit GNurbSpline(int tag = -1);
  GNurbSpline(int degree, bool rational, bool periodic, Arr<WPoint> const& ctrlPnts, Arr<double> const& knots,
              int tag = -1);
  bool isConstructed() const;  // knots = points + degree + 1, not descending, weights > 0, degree 1 to 25
  int getDegree() const;
  bool isRational() const;
  bool isPeriodic() const;
  Arr<WPoint> const& getCtrlPnts() const;
  Arr<double> const& getKnots() const;
  Err getDefinitionBounds(double r[2]) const;  // knots[degree], knots[count - degree - 1]
  Err findC2Discontinuities(Arr<ContinuityInfo>*, int* minContinuity = 0, double const range[2] = 0,
                            SplineContinuityToleranceInfo const* = 0, bool checkG2 = false) const;
  Err split(double t, Owner<GCurve>* before, Owner<GCurve>* after) const;  // raw t, inner; parameters kept
};
class NurbsCurveDataAccessor {  // read access to foreign data; subclassed by the module
 public:                        // slots 0 to 6
  virtual ~NurbsCurveDataAccessor();
  virtual bool isRational() const = 0;
  virtual int getDegree() const = 0;
  virtual int getNumKnots() const = 0;
  virtual int getNumControlPoints() const = 0;
  virtual WPoint const& getCtrlPoint(int) const = 0;
  virtual double getKnot(int) const = 0;
  // services
  Owner<GNurbSpline> constructCurve() const;  // null for unusable data
  bool isDegenerate(double p[3]) const;       // all control points within v of one point p
  bool isCircularOrElliptical(double* centre, double* normal, double* radiusVec, double* ratio, double ends[2]) const;
};
