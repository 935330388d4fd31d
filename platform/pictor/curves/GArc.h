// A circle or circular arc: P(t) = centre + r cos t x + r sin t y.
#pragma once

#include "pictor/curves/GCurve.h"

class GArc : public GCurve {
 public:
  explicit GArc(int tag = -1);                                                                        // unit circle
  GArc(double const* centre, double const* normal, double const* xVec, double radius, int tag = -1);  // y = normal × x
  GArc(double const* centre, double radius, double const* x, double const* y, double const* range = 0, int tag = -1);
  void getVecs(double* x, double* y, double* normal, double* centre) const;  // each null ok; unit
  Err setVecs(double const* x, double const* y,
              double const* centre = 0);  // made unit and orthogonal; radius and bounds stay
  double const* getCenter() const;
  void setCenter(double const*);
  double getRadius() const;
  void setRadius(double);  // names
};
