// Read access to foreign NURBS curve data.
#pragma once

#include "basalt/Containers.h"

class GNurbSpline;
struct WPoint;

class NurbsCurveDataAccessor {
 public:
  virtual ~NurbsCurveDataAccessor();
  virtual bool isRational() const = 0;
  virtual int getDegree() const = 0;
  virtual int getNumKnots() const = 0;
  virtual int getNumControlPoints() const = 0;
  virtual WPoint const& getCtrlPoint(int i) const = 0;
  virtual double getKnot(int i) const = 0;

  Owner<GNurbSpline> constructCurve() const;  // null for unusable data
  bool isDegenerate(double p[3]) const;       // all control points within the vertex tolerance of one point p

  // Within the vertex tolerance over the whole curve. The curve runs counter-clockwise about the normal, between ascending
  // angles from radiusVec, the first radius; `ratio` is the second radius to it, 1 for a circle.
  bool isCircularOrElliptical(double* centre, double* normal, double* radiusVec, double* ratio, double ends[2]) const;
};
