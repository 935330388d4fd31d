// An ellipse or elliptical arc: P(t) = centre + rx cos t x + ry sin t y.
#pragma once

#include "pictor/curves/GCurve.h"

class GEllipse : public GCurve {
 public:
  explicit GEllipse(int tag = -1);
  GEllipse(double const* centre, double rx, double ry, double const* x, double const* y, double const* range = 0,
           int tag = -1);
  GEllipse(double const* centre, double const* axisX, double const* axisY, double const* range = 0,
           int tag = -1);                                    // vectors carry the radii
  void getVecs(double* x, double* y, double* centre) const;  // unit; CENTRE THIRD, no normal
  void getNorm(double* normal) const;
  void getRadii(double* rx, double* ry) const;
};
