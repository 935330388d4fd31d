// A helix: P(t) = base + r cos t x + r sin t y + h t axis.
#pragma once

#include "pictor/curves/GCurve.h"

class GHermiteSpline;

class GCylindricalHelix : public GCurve {
 public:
  explicit GCylindricalHelix(int tag = -1);
  static Owner<GCylindricalHelix> create(double const* base, double const* xDir, double const* axis, double radius,
                                         double rise, double angle0, double angle1);  // bound
  static Owner<GCylindricalHelix> create(
      double radius, double angle0, double angle1, double heightOffset, double rise,
      Trf const& frame);  // base = origin + heightOffset axis; frame scaled or mirrored: null
  static Owner<GCylindricalHelix> create(double const* axisBase, double const* axisDir, double const* pntOnHelix,
                                         double rise);  // unbound, t = 0 at the point
  void getVecs(double* x, double* y, double* axis, double* base) const;
  double getRadius() const;
  double getRise() const;                   // names
  Err computeHeight(double* height) const;  // |h (t1 - t0)|; unbound: 1
  Owner<GHermiteSpline> approximateByHermite(
      TessEpsCntrl const&) const;  // parameter = the angle, within v, same bounds
};
