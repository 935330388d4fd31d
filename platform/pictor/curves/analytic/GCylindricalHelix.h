// A helix on a cylinder.
#pragma once

#include "pictor/curves/GCurve.h"

class CircularMotion;
class GHermiteSpline;

// P(t) = base + r cos t x + r sin t y + h t axis, with axis = x × y. The rise h per radian is signed: positive for a
// right-handed helix.
class GCylindricalHelix : public GCurve {
  A_RUNTIME(GCylindricalHelix, GCurve)

 public:
  explicit GCylindricalHelix(int tag = -1);  // radius and rise 1 about z, unbound

  // All three give null for a radius below 0, a direction that vanishes, an empty angle range or a point on the axis.
  // Bound. Descending angles are legal: the helix runs from angle0 to angle1, with its axis and parameters reversed.
  static Owner<GCylindricalHelix> create(double const* base, double const* xDir, double const* axis, double radius,
                                         double rise, double angle0, double angle1);
  // base = origin + heightOffset axis; null for a frame that is scaled or mirrored.
  static Owner<GCylindricalHelix> create(double radius, double angle0, double angle1, double heightOffset, double rise,
                                         Trf const& frame);
  // Unbound, with t = 0 at the point.
  static Owner<GCylindricalHelix> create(double const* axisBase, double const* axisDir, double const* pntOnHelix,
                                         double rise);

  void getVecs(double* x, double* y, double* axis, double* base) const;  // unit; each may be null
  double getRadius() const { return m_radius; }
  double getRise() const { return m_rise; }
  Err computeHeight(double* height) const;  // never negative; unbound: ERR_FAILURE
  // Within the vertex tolerance, with the angle as its parameter and with the same bounds; null when unbound.
  Owner<GHermiteSpline> approximateByHermite(TessEpsCntrl const& tols) const;
  Owner<GCylindricalHelix> copy() const;

  using GCurve::findAffineSpan;
  void evaluate(bool normalized, double t, double* P, double* D1 = 0, double* D2 = 0,
                double* unitTangent = 0) const override;
  Err evaluateThirdDerivative(bool normalized, double t, double* d3) const override;
  Err projectPoint(double const* pnt, double* foot, double* t, bool normalized = false, double* dist = 0,
                   bool* inside = 0, bool extended = false) const override;
  Err move(double const* vec) override;
  double approxLength(double const range[2] = 0, bool* exact = 0) const override;
  Err computeSegmentBBox(double t0, double t1, double* min, double* max) const override;
  Err findAffineSpan(AffineSpan* span) const override;
  bool isParamCyclic(double* period = 0) const override;
  void flip(TrfParam* oldToNew = 0) override;
  GCylindricalHelix* copyVirtual() const override;
  Err transform(Trf const& trf, TrfParam* oldToNew = 0) override;
  double getDerivBound(int order) const override;
  int curveType() const override;

 protected:
  double getTurning(double t0, double t1) const override;
  Err getRangeNearLine(double const* pnt, double const* unitDir, double range[2]) const override;

 private:
  CircularMotion getMotion() const;

  double m_base[3] = {0, 0, 0};
  double m_x[3] = {1, 0, 0}, m_y[3] = {0, 1, 0}, m_axis[3] = {0, 0, 1};
  double m_radius = 1, m_rise = 1;
};
